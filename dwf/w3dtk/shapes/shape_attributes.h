#pragma once

// What the vertices, faces and edges of a shape may carry besides their place.
//
// An array is empty, or has room for every element of its kind. Which of the elements really carry the attribute is
// said by a bit in their exists word; the values of the others mean nothing. Without exists words, all elements carry
// it. Readers and the setters of a shape make them, for all attributes at once: whoever assigns a further array then
// sets its bits too, or uses its setter.

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace w3d {

enum class Element : uint8_t { vertex, face, edge };

enum Vertex_Bit : uint32_t {
    Vertex_Normal = 0x001,
    Vertex_Parameter = 0x002,
    Vertex_Face_Color = 0x004,
    Vertex_Edge_Color = 0x008,
    Vertex_Marker_Color = 0x010,
    Vertex_Face_Index = 0x020,
    Vertex_Edge_Index = 0x040,
    Vertex_Marker_Index = 0x080,
    Marker_Visibility = 0x100,
    Marker_Size = 0x200,
    Marker_Symbol = 0x400,
};

enum Face_Bit : uint32_t {
    Face_Color = 0x01,
    Face_Index = 0x02,
    Face_Normal = 0x04,
    Face_Visibility = 0x08,
    Face_Pattern = 0x10,
};

enum Edge_Bit : uint32_t {
    Edge_Color = 0x01,
    Edge_Index = 0x02,
    Edge_Normal = 0x04,
    Edge_Visibility = 0x08,
    Edge_Pattern = 0x10,
    Edge_Weight = 0x20,
};

// The marker symbol or edge pattern that stands for the element's string, of up to 255 bytes.
constexpr uint8_t named_by_string = 255;

// Normals and colours take three floats for each element. An "index" is a place in the colour map.
struct ShapeAttributes {
    std::vector<uint32_t> vertex_exists;
    std::vector<float> normals;
    std::vector<float> parameters;
    uint8_t parameter_width = 3;  // 1 to 3
    std::vector<float> vertex_face_colors, vertex_edge_colors, vertex_marker_colors;
    std::vector<float> vertex_face_indices, vertex_edge_indices, vertex_marker_indices;
    std::vector<uint8_t> marker_visibilities, marker_symbols;
    std::vector<float> marker_sizes;
    std::vector<std::string> marker_symbol_strings;

    std::vector<uint32_t> face_exists;
    std::vector<float> face_colors, face_indices, face_normals;
    std::vector<uint8_t> face_visibilities, face_patterns;
    std::vector<int32_t> face_regions;  // of all faces or none, so there is no bit

    std::vector<uint32_t> edge_exists;
    std::vector<float> edge_colors, edge_indices, edge_normals, edge_weights;
    std::vector<uint8_t> edge_visibilities, edge_patterns;
    std::vector<std::string> edge_pattern_strings;

    std::vector<uint32_t>& exists(Element element) { return this->*exists_words[size_t(element)]; }
    const std::vector<uint32_t>& exists(Element element) const { return this->*exists_words[size_t(element)]; }

    // Which of `count` elements carry the attribute. REQUIRES: there is an array for it, which fits them.
    std::vector<int32_t> carriers(Element element, uint32_t bit, size_t count) const;

    // Whether there is any array for elements of that kind.
    bool has_arrays(Element element) const;
    // Whether those that there are, and the exists words, have room for exactly `count` elements.
    bool arrays_fit(Element element, size_t count) const;

    // The exists words that mean the same as having none.
    std::vector<uint32_t> implied_exists(Element element, size_t count) const;

    // Element i gets what element map[i] had. REQUIRES: the arrays fit a count that is above every entry.
    void mangle(Element element, std::span<const int32_t> map);

private:
    static constexpr std::array exists_words{&ShapeAttributes::vertex_exists, &ShapeAttributes::face_exists,
                                             &ShapeAttributes::edge_exists};
};

// Items map[0], map[1], ... of `width` values each.
template <class T>
std::vector<T> picked(const std::vector<T>& values, size_t width, std::span<const int32_t> map) {
    std::vector<T> result(map.size() * width);
    for (size_t i = 0; i < map.size(); ++i) {
        for (size_t k = 0; k < width; ++k) result[i * width + k] = values[map[i] * width + k];
    }
    return result;
}

// Vectors of any length as two angles each: the azimuth from x towards z, and the angle from y. And back, as unit
// vectors.
std::vector<float> normals_cartesian_to_polar(std::span<const float> vectors);
std::vector<float> normals_polar_to_cartesian(std::span<const float> angles);

}  // namespace w3d

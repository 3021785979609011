/*
 * Keeps the attribute arrays of vertices, faces and edges in step with their elements and exists
 * words, and turns normals into angles and back. for_each_array holds the list of which arrays
 * belong to which kind of element and how wide they are, and the checks and mangle reach the
 * arrays through it. carriers decides which elements have an attribute, by the exists words or,
 * without them, by taking all but zero normals; implied_exists turns its answers into words.
 */
#include "dwf/w3dtk/shapes/shape_attributes.h"

#include <algorithm>
#include <cmath>

#include "dwf/w3dtk/mesh/quantize.h"
#include "dwf/w3dtk/shapes/attribute_codings.h"

namespace w3d {
namespace {

// Calls visit(array, values for each element) on those that are not empty.
void for_each_array(auto& shape, Element element, auto visit) {
    // Both arms of the choice are void, so visit has to return nothing. Passing over empty arrays
    // keeps an absent one absent in mangle, where picked would otherwise index into it.
    const auto each = [&](size_t width, auto&... arrays) { ((arrays.empty() ? void() : visit(arrays, width)), ...); };
    switch (element) {
        case Element::vertex:
            each(shape.parameter_width, shape.parameters);
            each(3, shape.normals, shape.vertex_face_colors, shape.vertex_edge_colors, shape.vertex_marker_colors);
            each(1, shape.vertex_face_indices, shape.vertex_edge_indices, shape.vertex_marker_indices,
                 shape.marker_visibilities, shape.marker_symbols, shape.marker_sizes, shape.marker_symbol_strings);
            break;
        case Element::face:
            each(3, shape.face_colors, shape.face_normals);
            each(1, shape.face_indices, shape.face_visibilities, shape.face_patterns, shape.face_regions);
            break;
        case Element::edge:
            each(3, shape.edge_colors, shape.edge_normals);
            each(1, shape.edge_indices, shape.edge_weights, shape.edge_visibilities, shape.edge_patterns,
                 shape.edge_pattern_strings);
            break;
    }
}

}  // namespace

std::vector<int32_t> ShapeAttributes::carriers(Element element, uint32_t bit, size_t count) const {
    const std::vector<uint32_t>& words = exists(element);
    const bool of_normals = element == Element::vertex && bit == Vertex_Normal;
    const auto is_zero = [](std::span<const float> normal) { return std::ranges::count(normal, 0) == 3; };
    std::vector<int32_t> numbers;
    for (size_t i = 0; i < count; ++i) {
        // A vertex whose normal is 0, 0, 0 has none.
        const bool carries =
            words.empty() ? !of_normals || !is_zero(std::span(normals).subspan(3 * i, 3)) : words[i] & bit;
        if (carries) numbers.push_back(int32_t(i));
    }
    return numbers;
}

bool ShapeAttributes::has_arrays(Element element) const {
    bool any = false;
    for_each_array(*this, element, [&](const auto&, size_t) { any = true; });
    return any;
}

bool ShapeAttributes::arrays_fit(Element element, size_t count) const {
    bool fit = exists(element).empty() || exists(element).size() == count;
    for_each_array(*this, element, [&](const auto& array, size_t width) { fit &= array.size() == count * width; });
    return fit;
}

std::vector<uint32_t> ShapeAttributes::implied_exists(Element element, size_t count) const {
    std::vector<uint32_t> words(count);
    for (const AttributeCoding& coding : attribute_codings()) {
        const size_t size = std::visit([&](auto values) { return (this->*values).size(); }, coding.values);
        // carriers reads normals up to 3 * count, so an array that is too short has to be passed
        // over before it is asked.
        if (coding.element != element || size == 0 || size < count * coding.width) continue;
        for (const int32_t i : carriers(element, coding.bit, count)) words[i] |= coding.bit;
    }
    return words;
}

void ShapeAttributes::mangle(Element element, std::span<const int32_t> map) {
    // The arrays end up with map.size() elements: a map of 2, 0, 2 makes three of them and drops
    // element 1.
    for_each_array(*this, element, [&](auto& array, size_t width) { array = picked(array, width, map); });
    if (!exists(element).empty()) exists(element) = picked(exists(element), 1, map);
}

std::vector<float> normals_cartesian_to_polar(std::span<const float> vectors) {
    constexpr float on_axis = 0.00001f;
    std::vector<float> angles(vectors.size() / 3 * 2);
    for (size_t i = 0; 2 * i < angles.size(); ++i) {
        const std::span normal = vectors.subspan(3 * i).first<3>();
        const double length = normal_length(normal), x = normal[0] / length, y = normal[1] / length,
                     z = normal[2] / length;
        // Near the y axis, x and z are little more than rounding noise and would give an arbitrary
        // azimuth, so it is set to 0.
        angles[2 * i] = std::abs(x) <= on_axis && std::abs(z) <= on_axis ? 0 : float(std::atan2(z, x));
        // Rounding can leave y just beyond 1, where acos gives NaN. The vector 0, 0, 2 has y = 0
        // and becomes the angles pi/2 and pi/2, which come back as 0, 0, 1.
        angles[2 * i + 1] = float(std::acos(std::clamp(y, -1.0, 1.0)));
    }
    return angles;
}

std::vector<float> normals_polar_to_cartesian(std::span<const float> angles) {
    std::vector<float> vectors(angles.size() / 2 * 3);
    for (size_t i = 0; 3 * i < vectors.size(); ++i) {
        const double azimuth = angles[2 * i], polar = angles[2 * i + 1];
        vectors[3 * i] = float(std::cos(azimuth) * std::sin(polar));
        vectors[3 * i + 1] = float(std::cos(polar));
        vectors[3 * i + 2] = float(std::sin(azimuth) * std::sin(polar));
    }
    return vectors;
}

}  // namespace w3d

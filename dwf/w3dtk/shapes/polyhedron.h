#pragma once

// What shells, meshes and polycylinders share: points, attributes of vertices, faces and edges, and a collection of
// further objects. `Write` changes none of them.

#include <optional>

#include "dwf/w3dtk/coding/handler.h"
#include "dwf/w3dtk/shapes/attribute_entries.h"

namespace w3d {

// Tells whether an array is still as it was.
template <class T>
size_t fingerprint(const std::vector<T>& values) {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)});
}

}  // namespace w3d

class TK_Polyhedron : public w3d::FieldHandler, public w3d::ShapeAttributes {
public:
    enum Suboption : uint8_t {
        Quantized_Points = 0x01,
        Compressed_Faces = 0x02,  // only carried
        Strips = 0x04,            // the form of a shell's face list
        Has_Attributes = 0x08,
        No_Index = 0x10,
        Bounding_Only = 0x20,
        Edgebreaker = 0x40,
        Has_Suboptions2 = 0x80,
    };
    enum Suboption2 : uint16_t {
        Collection = 0x01,  // a shell is only its collection
        Null = 0x02,        // a shell has no geometry
        Negative_Runs = 0x04,
        Global_Quantization = 0x08,  // against the scene's bounds, which are not stored with the points
    };

    explicit TK_Polyhedron(uint8_t opcode) : FieldHandler(opcode) {}

    uint8_t suboptions = 0;  // a writer leaves out or adds those that the data and the target demand
    uint16_t suboptions2 = 0;
    int key = -1;               // -1: none
    std::vector<float> points;  // x, y, z
    // Quantised points are moved into it. All zeros stand for their own box, and so does a box that was read, once the
    // points are no longer those that were read with it.
    w3d::Box bounding{};
    w3d::Objects collection;

    // Two point indices for each edge, once `ListEdges` has run. Edge attributes are in this order. What sets or writes
    // them has the edges listed again if the faces have changed.
    std::optional<std::vector<int32_t>> edges;

    size_t point_count() const { return points.size() / 3; }
    virtual size_t face_count() const { return 0; }

    // Answers 1 for a shape that has no edges, else 0.
    virtual int ListEdges() { return 1; }

    void SetPoints(int count, const float* points = nullptr) { this->points = w3d::copied(points, int64_t{3} * count); }

    // --- Attributes, to be set after points and faces. With values, every element gets the attribute; without, there
    // is only room for it afterwards. Those of edges answer as `ListEdges` does.

    void SetVertexExists(const uint32_t* words = nullptr) { vertex_exists = w3d::copied(words, point_count()); }
    void SetFaceExists(const uint32_t* words = nullptr) { face_exists = w3d::copied(words, face_count()); }
    int SetEdgeExists(const uint32_t* words = nullptr);

    // A vertex whose normal is 0, 0, 0 has none.
    void SetVertexNormals(const float* values = nullptr);
    // A width of 0 is the present one.
    void SetVertexParameters(const float* values = nullptr, int width = 3);
    void SetVertexFaceColors(const float* values = nullptr) {
        set(w3d::Vertex_Face_Color, vertex_face_colors, values, 3);
    }
    void SetVertexEdgeColors(const float* values = nullptr) {
        set(w3d::Vertex_Edge_Color, vertex_edge_colors, values, 3);
    }
    void SetVertexMarkerColors(const float* values = nullptr) {
        set(w3d::Vertex_Marker_Color, vertex_marker_colors, values, 3);
    }
    void SetVertexFaceIndices(const float* values = nullptr) {
        set(w3d::Vertex_Face_Index, vertex_face_indices, values);
    }
    void SetVertexEdgeIndices(const float* values = nullptr) {
        set(w3d::Vertex_Edge_Index, vertex_edge_indices, values);
    }
    void SetVertexMarkerIndices(const float* values = nullptr) {
        set(w3d::Vertex_Marker_Index, vertex_marker_indices, values);
    }
    // For faces, edges and markers alike.
    void SetVertexColors(const float* values = nullptr);
    void SetVertexIndices(const float* values = nullptr);
    void SetVertexMarkerVisibilities(const uint8_t* values = nullptr) {
        set(w3d::Marker_Visibility, marker_visibilities, values);
    }
    void SetVertexMarkerSizes(const float* values = nullptr) { set(w3d::Marker_Size, marker_sizes, values); }
    void SetVertexMarkerSymbols(const uint8_t* values = nullptr) { set(w3d::Marker_Symbol, marker_symbols, values); }
    void SetVertexMarkerSymbolStrings() { marker_symbol_strings.resize(point_count()); }

    void SetFaceColors(const float* values = nullptr) { set(w3d::Face_Color, face_colors, values, 3); }
    void SetFaceIndices(const float* values = nullptr) { set(w3d::Face_Index, face_indices, values); }
    void SetFaceNormals(const float* values = nullptr) { set(w3d::Face_Normal, face_normals, values, 3); }
    void SetFaceVisibilities(const uint8_t* values = nullptr) { set(w3d::Face_Visibility, face_visibilities, values); }
    void SetFacePatterns(const uint8_t* values = nullptr) { set(w3d::Face_Pattern, face_patterns, values); }
    void SetFaceRegions(const int32_t* values = nullptr) { set(w3d::Face_Bit{}, face_regions, values); }

    int SetEdgeColors(const float* values = nullptr) { return set(w3d::Edge_Color, edge_colors, values, 3); }
    int SetEdgeIndices(const float* values = nullptr) { return set(w3d::Edge_Index, edge_indices, values); }
    int SetEdgeNormals(const float* values = nullptr) { return set(w3d::Edge_Normal, edge_normals, values, 3); }
    int SetEdgeVisibilities(const uint8_t* values = nullptr) {
        return set(w3d::Edge_Visibility, edge_visibilities, values);
    }
    int SetEdgePatterns(const uint8_t* values = nullptr) { return set(w3d::Edge_Pattern, edge_patterns, values); }
    int SetEdgeWeights(const float* values = nullptr) { return set(w3d::Edge_Weight, edge_weights, values); }
    int SetEdgePatternStrings() { return set<std::string>(w3d::Edge_Bit{}, edge_pattern_strings, nullptr); }

    // Whether an attribute section would have anything to hold.
    bool HasOptionals() const;
    bool MayBeInstance(const BStreamFileToolkit& toolkit) const;

    // Also marks the shape as a `Collection`.
    void AppendObject(std::unique_ptr<BBaseOpcodeHandler> object);
    // The last one, or null.
    std::unique_ptr<BBaseOpcodeHandler> PopObject();

protected:
    enum Scheme : uint8_t { Trivial = 1, Exact = 4, Advanced = 5 };

    // The suboptions as they stand in the stream.
    struct Options {
        uint8_t first = 0;
        uint16_t second = 0;
    };

    // Called when there are new exists words for the edges.
    virtual int EdgeArraysChanged() { return 0; }
    // Tells faces that have changed from those whose edges are listed.
    virtual size_t faces_fingerprint() const { return 0; }
    // How many edges `ListEdges` may have to sort.
    virtual size_t most_edges() const { return 0; }

    // Without a quantisation that the points or the target cannot have, and with the second word announced.
    Options options_to_write(const BStreamFileToolkit& toolkit) const;
    Options option_fields(w3d::Coder& io, Options written);

    // To be called when `bounding` and `points` are as the stream has them.
    void note_bounding() { m_read = {bounding, w3d::fingerprint(points)}; }
    // `bounding`, or what it stands for in its place.
    w3d::Box bounding_to_write() const;

    void uncompressed_points(w3d::Coder& io, const char* bad_count);
    // In binary, the block of quantised points behind its scheme byte. As text they are exact, in a group.
    void trivial_points(w3d::Coder& io, bool global, const char* bad_count);

    void attribute_section(w3d::Coder& io);
    // Writes `attributes` in place of the shape's own, for that many points.
    void write_section(w3d::Coder& io, w3d::ShapeAttributes& attributes, size_t points);

    std::vector<uint8_t> m_workspace;  // the block of points or faces that is under way

private:
    static w3d::Element element_of(w3d::Vertex_Bit) { return w3d::Element::vertex; }
    static w3d::Element element_of(w3d::Face_Bit) { return w3d::Element::face; }
    static w3d::Element element_of(w3d::Edge_Bit) { return w3d::Element::edge; }

    template <class T>
    int set(auto bit, std::vector<T>& array, const T* values, size_t width = 1) {
        if (!make_exists(element_of(bit))) return 1;
        std::vector<uint32_t>& words = exists(element_of(bit));
        array.resize(words.size() * width);
        if (!values) return 0;
        std::copy_n(values, array.size(), array.begin());
        for (uint32_t& word : words) word |= bit;
        return 0;
    }

    // Nothing for the edges of a shape that has none.
    std::optional<size_t> count_of(w3d::Element element);
    bool make_exists(w3d::Element element);
    bool read_section_entry(w3d::Coder& io);
    void count_elements(w3d::Coder& io, w3d::Element element);
    // What a reader takes for counting them, and for their exists words.
    void charge_elements(w3d::Coder& io, w3d::Element element);
    void section_collection(w3d::Coder& io);

    struct Read_Points {
        w3d::Box bounding{};
        size_t fingerprint = 0;
    };

    Read_Points m_read;
    size_t m_listed_faces = 0;  // the fingerprint of those that `edges` belong to
    w3d::EntryBuffers m_entry;
    std::array<bool, 3> m_counted{};  // for each kind of element, whether a reader has made its exists words
};

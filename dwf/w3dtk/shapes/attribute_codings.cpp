/*
 * Holds the constant table that drives the reading and writing of a shape's attributes. A row ties
 * two sub-opcodes, one for values of all elements and one for listed elements, to the kind of
 * coding, the bit that marks an element as having the attribute, the vector that holds the values,
 * and the tags and messages. A reader searches the rows by sub-opcode; a writer goes through them
 * from first to last, once for the older kinds and once for the late ones. Rows may share a bit
 * and a vector, as the three for vertex normals do.
 */
#include "dwf/w3dtk/shapes/attribute_codings.h"

namespace w3d {
namespace {

using Shape = ShapeAttributes;
using enum AttributeCoding::Kind;
using enum Element;

// These messages do more than name a fault. A row that has one gets a count as narrow as its
// indices, limited to the number of elements: with 300 vertices the count of listed normals takes
// two bytes in binary and may be at most 300. A row without one has a count of four bytes. Adding
// or removing a message therefore changes the form of the entry in the stream.
constexpr const char* bad_normal_count = "invalid vertex normal count in TK_Polyhedron::read_vertex_normals";
// Shared by the packed and the exact parameters. In the exact row the sub-opcode for all vertices
// is 28 and the one for listed vertices 27, the other way round from the rest, so the form of an
// entry has to be taken from `all` and `some` and not from which number is lower.
constexpr const char* bad_parameter_count = "invalid vertex parameter count in TK_Polyhedron::read_vertex_parameters";
// Shared by the vertex colours for faces, edges and markers; the colours of the faces themselves
// have a message of their own.
constexpr const char* bad_color_count = "invalid vertex color count in TK_Polyhedron::read_vertex_colors";
// Shared by the three rows of colour indices on vertices. Indices of a packed kind must be held as
// floats, because packing works on the buffer of floats alone.
constexpr const char* bad_index_count = "invalid vertex index count in TK_Polyhedron::read_vertex_indices";

// The odd spellings, and the group of the edge colours, are the format's.
// clang-format off
constexpr AttributeCoding codings[] = {
    {1, 2, Packed_Normals, vertex, Vertex_Normal, &Shape::normals, 3,
     "Vertex_Normals", "Vertex_Normal_Count", "Vertex_Normals", nullptr,
     "invalid vertex normal index (2)", "invalid vertex normal count in TK_Polyhedron::read_vertex_normals_compressed"},
    {17, 18, Exact_Normals, vertex, Vertex_Normal, &Shape::normals, 3,
     "Vertex_Normals", "Normal_Count", "Normals", "Normals",
     "invalid vertex normal index", bad_normal_count},
    {19, 20, Exact_Angles, vertex, Vertex_Normal, &Shape::normals, 3,
     "Vertex_Normals", "Normal_Count", "Normals", "Normals",
     "invalid vertex normal index", bad_normal_count},
    {3, 4, Packed_Parameters, vertex, Vertex_Parameter, &Shape::parameters, 0,
     "Parameters", "Parameter_Count", "All_Parameters", nullptr,
     "invalid vertex parameter index", bad_parameter_count},
    {28, 27, Exact_Parameters, vertex, Vertex_Parameter, &Shape::parameters, 0,
     "Parameters", "Parameter_Count", "All_Parameters", "Parameters",
     "invalid vertex parameter index", bad_parameter_count},
    {5, 6, Packed_Colors, vertex, Vertex_Face_Color, &Shape::vertex_face_colors, 3,
     "Vertex_Color", "Count", "Vertex_Face_Color", "Vertex_Face_Color",
     "invalid vertex index during set color", bad_color_count},
    {7, 8, Packed_Colors, vertex, Vertex_Edge_Color, &Shape::vertex_edge_colors, 3,
     "Vertex_Color", "Count", "Vertex_Edge_Color", "Vertex_Edge_Color",
     "invalid vertex index during set color", bad_color_count},
    {9, 10, Packed_Colors, vertex, Vertex_Marker_Color, &Shape::vertex_marker_colors, 3,
     "Vertex_Color", "Count", "Vertex_Marker_Color", "Vertex_Marker_Color",
     "invalid vertex index during set color", bad_color_count},
    {11, 12, Packed_Indices, vertex, Vertex_Face_Index, &Shape::vertex_face_indices, 1,
     "Vertex_Indices", "Count", "Vertex_Face_Index", "Vertex_Face_Index",
     "invalid vertex index during set color by index", bad_index_count},
    {13, 14, Packed_Indices, vertex, Vertex_Edge_Index, &Shape::vertex_edge_indices, 1,
     "Vertex_Indices", "Count", "Vertex_Edge_Index", "Vertex_Edge_Index",
     "invalid vertex index during set color by index", bad_index_count},
    {15, 16, Packed_Indices, vertex, Vertex_Marker_Index, &Shape::vertex_marker_indices, 1,
     "Vertex_Indices", "Count", "Vertex_Marker_Index", "Vertex_Marker_Index",
     "invalid vertex index during set color by index", bad_index_count},
    {33, 34, Packed_Colors, face, Face_Color, &Shape::face_colors, 3,
     "Face_Color", "Count", "Face_Color", nullptr,
     "invalid face index during set color", "invalid face color count in TK_Polyhedron::read_face_colors"},
    {35, 36, Packed_Indices, face, Face_Index, &Shape::face_indices, 1,
     "Face_Indices", "Count", "Face_Colors_by_Index", "Face_Colors_by_Index",
     "invalid face index during set color by index", "invalid face index count in TK_Polyhedron::read_face_indices"},

    {21, 22, Plain, vertex, Marker_Visibility, &Shape::marker_visibilities, 1,
     "Vertex_Marker_Visibilities", "Visibilities", "Visibilities", "Visibilities",
     "invalid vertex index during read vertex marker visibility"},
    {23, 24, Named, vertex, Marker_Symbol, &Shape::marker_symbols, 1,
     "Vertex_Marker_Symbols", "Symbol_Count", "Symbols", "Symbols",
     "invalid vertex index during read vertex marker symbol"},
    {25, 26, Plain, vertex, Marker_Size, &Shape::marker_sizes, 1,
     "Vertex_Marker_Sizes", "Size_Count", "Sizes", "Sizes",
     "invalid vertex index during read vertex marker sizes"},
    {39, 40, Plain, face, Face_Visibility, &Shape::face_visibilities, 1,
     "Face_Visibilities", "Visiblity_Count", "Visibilities", "Visibilities",
     "invalid face index during read face visibility"},
    {41, 42, Plain, face, Face_Pattern, &Shape::face_patterns, 1,
     "Face_Patterns", "Pattern_Count", "Face_Patterns", "Face_Pattern",
     "invalid face index during read face pattern"},
    {37, 38, Angles, face, Face_Normal, &Shape::face_normals, 3,
     "Face_Normals", "Face_Normal_Count", "Face_Normals", "Face_Normals",
     "invalid face index during read face normals"},
    {77, 78, Plain, edge, Edge_Visibility, &Shape::edge_visibilities, 1,
     "Edge_Visibilities", "Visiblity_Count", "Visibilities", "Visibilities",
     "invalid edge index during read edge visibility"},
    {79, 80, Named, edge, Edge_Pattern, &Shape::edge_patterns, 1,
     "Edge_Patterns", "PatternCount", "Patterns", "Patterns",
     "invalid edge index during read edge patterns"},
    {71, 72, Plain, edge, Edge_Color, &Shape::edge_colors, 3,
     "Face_Color", "Color_Count", "Colors", "Colors",
     "invalid edge index during read edge colors"},
    {73, 74, Plain, edge, Edge_Index, &Shape::edge_indices, 1,
     "Edge_Indices", "Index_Count", "Indices", "Indices",
     "invalid edge index during read edge indices"},
    {81, 82, Plain, edge, Edge_Weight, &Shape::edge_weights, 1,
     "Edge_Weights", "WeightCount", "Weights", "Weights",
     "invalid edge index during read edge weights"},
    {75, 76, Angles, edge, Edge_Normal, &Shape::edge_normals, 3,
     "Edge_Normals", "Edge_Normal_Count", "Edge_Normals", "Edge_Normals",
     "invalid edge index during read edge normals"},
};
// clang-format on

}  // namespace

// The span looks into a constant that lives as long as the program, so pointers to its rows may be
// kept. No sub-opcode stands in two rows, which makes the search for one unambiguous. A new row
// that shares its vector with another also needs a case in `is_chosen`, or both would be written.
std::span<const AttributeCoding> attribute_codings() { return codings; }

}  // namespace w3d

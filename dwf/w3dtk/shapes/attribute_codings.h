#pragma once

// The table of the attribute section: for each pair of sub-opcodes, which attribute it brings and how.

#include <variant>

#include "dwf/w3dtk/shapes/shape_attributes.h"

namespace w3d {

struct AttributeCoding {
    enum Kind : uint8_t {
        // Quantised, in binary.
        Packed_Normals,
        Packed_Parameters,
        Packed_Colors,
        Packed_Indices,
        // Exact forms of the first two, which the write flags choose.
        Exact_Normals,
        Exact_Angles,
        Exact_Parameters,
        // Not quantised, behind a scheme byte that says nothing; written from version 1105 on.
        Plain,
        Angles,
        Named,  // bytes, of which `named_by_string` is followed by a string
    };
    template <class T>
    using Member = std::vector<T> ShapeAttributes::*;

    uint8_t all, some;  // the sub-opcodes
    Kind kind;
    Element element;
    uint32_t bit;
    std::variant<Member<float>, Member<uint8_t>> values;
    uint8_t width;  // of a value in memory; 0 for the shape's parameter width

    // Of the text form: the group, the count of a some-form, a line of many values, and a line of one.
    const char *group, *count_tag, *array_tag, *line_tag;

    const char* bad_index;
    // Where there is this message, the count is as narrow as an index and may not exceed the elements.
    const char* bad_count = nullptr;

    bool is_packed() const { return kind <= Packed_Indices; }
    bool is_late() const { return kind >= Plain; }
};

// In the order in which they are written.
std::span<const AttributeCoding> attribute_codings();

}  // namespace w3d

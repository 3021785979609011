#pragma once

// The entries of a shape's attribute section: a sub-opcode, and then one attribute of all elements or of some.

#include <functional>
#include <optional>

#include "dwf/w3dtk/coding/coder.h"
#include "dwf/w3dtk/shapes/shape_attributes.h"

namespace w3d {

// Holds an entry as the stream has it. It must last from one `Read` to the next.
struct EntryBuffers {
    std::vector<int32_t> numbers;  // of the elements that have the attribute
    std::vector<float> floats;
    std::vector<uint8_t> bytes, packed;
    std::string text;
};

inline uint8_t sub_opcode_field(Coder& io, uint8_t sub_opcode) {
    return io.value<uint8_t>("Optional_Opcode", sub_opcode, Hex);
}

// Whose attribute the sub-opcode brings, if it brings one.
std::optional<Element> element_of(uint8_t sub_opcode);

// Reads what follows the sub-opcode. REQUIRES: there is an exists word for each of its elements.
void read_entry(Coder& io, uint8_t sub_opcode, ShapeAttributes& shape, EntryBuffers& buffers);

using ElementCounts = std::array<size_t, 3>;  // of vertices, faces and edges

// Writes an entry for each attribute that the target version can hold, and changes nothing in `shape`.
// Calls `before(element)` ahead of each. REQUIRES: the arrays fit the elements.
void write_entries(Coder& io, ShapeAttributes& shape, const ElementCounts& counts, const Box& bounding,
                   const std::function<void(Element)>& before);

}  // namespace w3d

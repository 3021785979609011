/*
 * Turns group opcodes into selections of object nodes. Reading a begin looks its name up in the
 * file's node list, and reading an end looks up number 0; either way a node that is lacking is
 * made and listed. This happens in `read_operands`, so it does not wait for the opcode to be
 * processed.
 */
#include "dwf/duzizu/navigation/group.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/navigation/object_node.h"

using namespace w2d;

namespace {

// Makes `known` the current node; without one, a new node of that number and name.
WT_Result select_node(WT_File& file, const WT_Object_Node* known, int32_t number, const WT_Counted_String& name) {
    // A known node is only copied, incarnation included. The list and the budget stay as they are.
    if (known) {
        current<WT_Object_Node>(file) = *known;
        return WT_Result::Success;
    }
    WT_Object_Node node(file, number, name);
    return WT_Object_Node::default_callback(node, file);
}

}  // namespace

WT_Result WT_Group_Begin::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, m_name, closing(opcode));
}

WT_Result WT_Group_Begin::read_operands(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(WT_Class::read_operands(opcode, file));
    const WT_Object_Node_List& nodes = file.object_node_list();
    // The lookup finds nothing for an empty name, so such a group gets a new node. With 0 and 7 as
    // the numbers in use, it becomes 8.
    return select_node(file, nodes.object_node_named(m_name), nodes.next_number(), m_name);
}

WT_Result WT_Group_Begin::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    return write_ascii(file, preamble, new_line, "(GroupBegin ", m_name, ')');
}

WT_Result WT_Group_End::read(const WT_Opcode& opcode, WT_File& file) { return opcode.skip_past_matching_paren(file); }

WT_Result WT_Group_End::read_operands(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(WT_Class::read_operands(opcode, file));
    // Without a node 0, a nameless one is added, and the next new group is then numbered from 1 or
    // above.
    return select_node(file, file.object_node_list().object_node_at_index(0), 0, {});
}

WT_Result WT_Group_End::serialize(WT_File& file) const {
    if (targets_package(file)) return WT_Result::Usage_Error;
    return write_ascii(file, preamble, new_line, "(GroupEnd)");
}

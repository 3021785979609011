/*
 * Keeps track of which node the drawables belong to, and gives each node its name in the stream
 * only when the list does not hold it yet. Reading yields a number and perhaps a name, and the
 * callback makes that node current and lists it. Writing consults the same list to choose between
 * the full form and a bare number, which may be a step from the last number written.
 */
#include "dwf/duzizu/navigation/object_node.h"

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

// An empty name becomes null, so that `!m_name` is a full test for having no name.
std::shared_ptr<const WT_Counted_String> shared(WT_Counted_String name) {
    return name.empty() ? nullptr : std::make_shared<WT_Counted_String>(std::move(name));
}

}  // namespace

const WT_Counted_String& WT_Object_Node::name() const {
    // Static, because callers get a reference that must outlive the call.
    static const WT_Counted_String none;
    return m_name ? *m_name : none;
}

void WT_Object_Node::set(WT_File& file, int32_t number, const WT_Counted_String& name) {
    m_incarnation = file.new_incarnation();
    m_number = number;
    // `name` may be this node's own text, as when only a number is set. `shared` copies it before
    // the old text is let go.
    m_name = shared(name);
}

void WT_Object_Node::set(WT_File& file, int32_t number) {
    if (const WT_Object_Node* known = file.object_node_list().object_node_at_index(number)) {
        *this = *known;
    } else {
        set(file, number, name());
    }
}

WT_Result WT_Object_Node::read(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Extended_ASCII) {
        WT_Counted_String text;
        WT_TRY(read_ascii(file, m_number, text, closing(opcode)));
        m_name = shared(std::move(text));
        return WT_Result::Success;
    }
    m_name = {};
    if (opcode.byte() == 'N') return file.read(m_number);
    int16_t step = 1;
    if (opcode.byte() == 'n') WT_TRY(file.read(step));
    // The short forms count from the current node: after node 7, the byte 0x0E means 8, and 'n'
    // with -3 means 4.
    m_number = wrapping_add(current<WT_Object_Node>(file).number(), step);
    return WT_Result::Success;
}

WT_Result WT_Object_Node::serialize(WT_File& file) const {
    // A drawable that is still held back belongs to the node before this one, so it has to go out
    // first, even where no node is written.
    WT_TRY(file.flush_deferred_drawable());
    if (!targets_package(file)) return WT_Result::Success;
    enter_force(*this, file);
    const WT_Object_Node* const known = file.object_node_list().object_node_at_index(m_number);
    if (!m_name || (known && known->name() == name())) {
        WT_TRY(write_number(file));
    } else {
        WT_TRY(write_ascii(file, new_line, "(Node ", m_number, ' ', name(), ')'));
        // A name given inside a macro is not recorded, so outside it the node is written with its
        // name again.
        if (!file.in_macro) file.object_node_list().add_object_node(*this);
    }
    if (!file.in_macro) file.last_written_node = m_number;
    return WT_Result::Success;
}

WT_Result WT_Object_Node::write_number(WT_File& file) const {
    if (!file.options.allow_binary_data) return write_ascii(file, new_line, "(Node ", m_number, ')');
    // Taken in 64 bits, as the difference of two 32-bit numbers can overflow. After node 10, node
    // 11 takes the single byte, node 4 takes 'n' with -6, and node 40000 takes 'N'.
    const int64_t step = int64_t{m_number} - file.last_written_node;
    // A macro may be drawn behind any node.
    if (file.in_macro || file.last_written_node < 0 || std::abs(step) > INT16_MAX)
        return write_binary(file, 'N', m_number);
    return step == 1 ? file.write('\x0E') : write_binary(file, 'n', static_cast<int16_t>(step));
}

WT_Result WT_Object_Node::default_callback(WT_Object_Node& node, WT_File& file) {
    current<WT_Object_Node>(file) = node;
    WT_Object_Node_List& nodes = file.object_node_list();
    // A node that only refers to a known one has no name, or shares that one's. It is not paid for again.
    const WT_Object_Node* const known = nodes.object_node_at_index(node.m_number);
    // Compares pointers, not texts: a name that was read anew counts as a new node even if it is
    // spelled the same.
    if (known && (!node.m_name || node.m_name == known->m_name)) return WT_Result::Success;
    WT_TRY(file.budget.keep(sizeof node + (node.m_name ? sizeof *node.m_name + node.m_name->footprint() : 0)));
    nodes.add_object_node(node);
    return WT_Result::Success;
}

const WT_Object_Node* WT_Object_Node_List::object_node_at_index(int32_t number) const {
    const auto found = m_by_number.find(number);
    return found == m_by_number.end() ? nullptr : &m_nodes[found->second];
}

const WT_Object_Node* WT_Object_Node_List::object_node_named(const WT_Counted_String& name) const {
    // `position` refers to the stored count, so each node is hashed once, and a later call goes on
    // where this one stopped. Later nodes overwrite earlier ones of the same name.
    for (size_t& position = m_names_covered; position < count(); ++position) {
        if (const auto& known = m_nodes[position].name(); !known.empty()) m_by_name[known] = position;
    }
    const auto found = m_by_name.find(name);
    return found == m_by_name.end() ? nullptr : &m_nodes[found->second];
}

int32_t WT_Object_Node_List::next_number() const {
    // The map is sorted, so its last key is the greatest. A greatest number of -5 gives 0, and so
    // does INT32_MAX, which wraps to a negative one.
    return is_empty() ? 0 : std::max(wrapping_add(m_by_number.rbegin()->first, 1), 0);
}

void WT_Object_Node_List::add_object_node(const WT_Object_Node& node) {
    if (node.name().empty() && m_by_number.contains(node.number())) return;
    const size_t position = count();
    m_nodes.add(node);
    // A named node takes over a number that is in use. The earlier node stays in the list and can
    // still be found by its own name.
    m_by_number[node.number()] = position;
}

#pragma once

#include <map>
#include <memory>
#include <unordered_map>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/item_list.h"
#include "dwf/duzizu/object.h"

// The thing that the following drawables are a part of. A stream gives a node's name once, and after that only its
// number. Streams below version 6.00 have no nodes: nothing is written there.
class WT_Object_Node : public WT_Attribute_Of<WT_Object_Node> {
public:
    static constexpr WT_Opcodes opcodes{.bytes = "\x0EnN", .tokens = {"(Node"}};

    WT_Object_Node() = default;
    WT_Object_Node(WT_File& file, int32_t number, const WT_Counted_String& name) { set(file, number, name); }

    int32_t number() const { return m_number; }
    const WT_Counted_String& name() const;
    int32_t incarnation() const { return m_incarnation; }
    void set(WT_File& file, int32_t number, const WT_Counted_String& name);
    // Becomes the file's node of that number. If there is none, the name stays.
    void set(WT_File& file, int32_t number);

    auto fields() const { return std::tie(m_incarnation, m_number, name()); }
    WT_Result serialize(WT_File& file) const override;
    // Also adds the node to the file's list.
    static WT_Result default_callback(WT_Object_Node& node, WT_File& file);

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result write_number(WT_File& file) const;

    int32_t m_incarnation = -1;
    int32_t m_number = 0;
    // Shared by the copies, since each end of a group selects a node again. Null for the empty name.
    std::shared_ptr<const WT_Counted_String> m_name;
};

// The nodes of a stream. Where several fit a lookup, the one that was added last is meant. Not thread-safe, even for
// reading.
class WT_Object_Node_List : public w2d::List_Object<WT_Object::Object_Node_List_ID> {
public:
    size_t count() const { return m_nodes.count(); }
    bool is_empty() const { return m_nodes.is_empty(); }
    // The newest first.
    auto items() const { return m_nodes.items() | std::views::reverse; }

    // Both answer null when there is none. No node has the empty name.
    const WT_Object_Node* object_node_at_index(int32_t number) const;
    const WT_Object_Node* object_node_named(const WT_Counted_String& name) const;
    // One above the greatest number, and at least 0.
    int32_t next_number() const;

    // Adds a copy, unless it is a nameless reference to a number that is known.
    void add_object_node(const WT_Object_Node& node);
    void remove_all() { *this = {}; }

private:
    WT_Item_List<WT_Object_Node> m_nodes;
    std::map<int32_t, size_t> m_by_number;
    // Filled by the lookup: most streams never ask for a node by its name.
    mutable std::unordered_map<WT_Counted_String, size_t> m_by_name;
    mutable size_t m_names_covered = 0;
};

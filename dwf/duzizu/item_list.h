#pragma once

#include <memory>
#include <ranges>
#include <vector>

#include "dwf/duzizu/object.h"

// A list that owns its items. They keep their addresses while it grows, so an index may point at them.
// A copy of the list holds copies of the items.
template <class Item>
class WT_Item_List {
public:
    WT_Item_List() = default;
    WT_Item_List(const WT_Item_List& other) {
        for (const Item& item : other.items()) add(item);
    }
    WT_Item_List(WT_Item_List&&) = default;
    WT_Item_List& operator=(WT_Item_List other) {
        m_items.swap(other.m_items);
        return *this;
    }

    size_t count() const { return m_items.size(); }
    bool is_empty() const { return m_items.empty(); }
    Item& operator[](size_t index) { return *m_items[index]; }
    const Item& operator[](size_t index) const { return *m_items[index]; }
    auto items() {
        return m_items | std::views::transform([](auto& item) -> Item& { return *item; });
    }
    auto items() const {
        return m_items | std::views::transform([](auto& item) -> const Item& { return *item; });
    }

    // Both append, and return the item in the list.
    Item& add(const Item& item) { return adopt(std::make_unique<Item>(item)); }
    Item& adopt(std::unique_ptr<Item> item) { return *m_items.emplace_back(std::move(item)); }
    void remove_all() { m_items.clear(); }

private:
    std::vector<std::unique_ptr<Item>> m_items;
};

namespace w2d {

// The object side of the lists that a file keeps. They have a class id, but are never in a stream.
template <WT_Object::WT_ID id>
class List_Object : public WT_Object {
public:
    WT_Type object_kind() const override { return Definition; }
    WT_ID class_id() const override { return id; }
    WT_Result read_operands(const WT_Opcode&, WT_File&) override { return WT_Result::Internal_Error; }
    WT_Result skip_over(const WT_Opcode&, WT_File&) override { return WT_Result::Internal_Error; }
    WT_Result process(WT_File&) override { return WT_Result::Internal_Error; }
    WT_Result serialize(WT_File&) const override { return WT_Result::Internal_Error; }
};

}  // namespace w2d

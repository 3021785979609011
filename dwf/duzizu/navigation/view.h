#pragma once

// Views: the rectangles of a drawing that a viewer offers to show.

#include <optional>
#include <unordered_map>

#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/item_list.h"
#include "dwf/duzizu/object.h"

// What to show first: a box, or the name of a named view. Only the boxes count in a comparison.
class WT_View : public WT_Attribute_Of<WT_View> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(View"}};

    WT_View() = default;
    explicit WT_View(const WT_Logical_Box& box) : m_box(box) {}
    explicit WT_View(const char* name) : m_name(name), m_named(true) {}
    WT_View(const WT_View&) = default;
    // Takes box and name. It goes by the name only where the other's box is not known.
    WT_View& operator=(const WT_View& other);

    const WT_Logical_Box& box() const { return m_box; }
    const WT_Counted_String& name() const { return m_name; }
    // Whether the name is written instead of the box. The setters do not change that.
    bool is_named() const { return m_named; }
    void set(const WT_Logical_Box& box) { m_box = box; }
    void set_name(const WT_Counted_String& name) { m_name = name; }

    auto fields() const { return std::tie(m_box); }
    WT_Result serialize(WT_File& file) const override;
    // A name must be among the named views of the wanted rendition, else `Named_View_Not_Found`. That view is written
    // before the first reference to it.
    WT_Result sync(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    WT_Result read_name(WT_File& file);

    WT_Logical_Box m_box;
    WT_Counted_String m_name;
    bool m_named = false;
};

// A box with a name. It writes itself only once, until it is changed; a copy counts as not written.
class WT_Named_View : public WT_Class<WT_Named_View> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(NamedView"}};

    WT_Named_View() = default;
    WT_Named_View(const WT_Logical_Box& box, const WT_Counted_String& name) : m_box(box), m_name(name) {}
    WT_Named_View(const WT_Named_View& other) : WT_Class(other), m_box(other.m_box), m_name(other.m_name) {}
    WT_Named_View& operator=(const WT_Named_View& other);
    std::unique_ptr<WT_Named_View> clone() const { return std::make_unique<WT_Named_View>(*this); }

    // Null until one is set; the view cannot be written then (`Usage_Error`).
    const WT_Logical_Box* box() const { return m_box ? &*m_box : nullptr; }
    const WT_Counted_String& name() const { return m_name; }
    void set(const WT_Named_View& other) { *this = other; }
    void set(const WT_Logical_Box& box);
    void set_name(const WT_Counted_String& name);
    void set_name(int32_t length, const char16_t* name) { set_name({length, name}); }
    void forget_written() { m_written = false; }

    WT_Result serialize(WT_File& file) const override;
    static WT_Result default_callback(WT_Named_View& view, WT_File& file);

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;

private:
    std::optional<WT_Logical_Box> m_box;
    WT_Counted_String m_name;
    mutable bool m_written = false;
};

// The named views of a drawing. A copy of the list has them in reverse order.
class WT_Named_View_List : public w2d::List_Object<WT_Object::Named_View_List_ID> {
public:
    static constexpr uint32_t pending_bit = 0x200;

    WT_Named_View_List() = default;
    WT_Named_View_List(const WT_Named_View_List& other) : List_Object(other) { *this = other; }
    WT_Named_View_List& operator=(const WT_Named_View_List& other);

    size_t count() const { return m_views.count(); }
    bool is_empty() const { return m_views.is_empty(); }
    auto items() const { return m_views.items(); }
    // The first of that name, or null.
    const WT_Named_View* find_named_view(const WT_Counted_String& name) const;

    // Appends a copy.
    void add_named_view(const WT_Named_View& view);
    void remove_all();
    void forget_written();

    // Writes the views that have not been written yet.
    WT_Result serialize(WT_File& file) const override;
    // No opcode leads here.
    static WT_Result default_callback(WT_Named_View_List&, WT_File&) { return WT_Result::Success; }

private:
    WT_Item_List<WT_Named_View> m_views;
    std::unordered_map<WT_Counted_String, const WT_Named_View*> m_by_name;
};

#include "dwf/duzizu/rendition.h"

#include <utility>

#include "dwf/duzizu/file.h"

#define WT_MEMBER(Name, field, id, bit)      \
    template <>                              \
    WT_##Name& w2d::current(WT_File& file) { \
        return file.rendition().field();     \
    }
#define WT_PAGE_MEMBER(Name, field, id, bit)                           \
    template <>                                                        \
    WT_##Name& w2d::current(WT_File& file) {                           \
        WT_Rendition_Page_Group& page = file.rendition().page_group(); \
        page.changed |= bit;                                           \
        return page.field;                                             \
    }
#include "dwf/duzizu/classes.def"

WT_Result WT_Rendition_Page_Group::sync(WT_File& file) {
    const uint32_t pending = changed;
    changed = 0;
    WT_Result result;
#define WT_PAGE_MEMBER(Name, field, id, bit) \
    if (pending & bit) result.keep_first(field.sync(file));
#include "dwf/duzizu/classes.def"
    return result;
}

WT_Rendition& WT_Rendition::operator=(const WT_Rendition& other) {
    changed = other.changed;
    m_page_group = other.m_page_group;
    m_drawing_info = other.m_drawing_info;
    m_plot_info = other.m_plot_info;
    m_url_list = other.m_url_list;
#define WT_MEMBER(Name, field, id, bit) m_##field = other.m_##field;
#include "dwf/duzizu/classes.def"
    m_font.replace(other.m_font);
    return *this;
}

uint32_t WT_Rendition::differences(const WT_Rendition& other) const {
    uint32_t bits = 0;
#define WT_MEMBER(Name, field, id, bit) \
    if (!(field() == other.field())) bits |= bit;
#include "dwf/duzizu/classes.def"
    return bits;
}

WT_Result WT_Rendition::sync(WT_File& file, uint32_t mask) {
    if (m_page_group.changed != 0) WT_TRY(page_group().sync(file));
    const WT_Result result = sync_members(file, mask & All_Bits & ~Projection_Bit);
    changed &= ~mask;
    return result;
}

WT_Result WT_Rendition::sync_members(WT_File& file, uint32_t bits) {
    const WT_Rendition& members = *this;
    const bool markers = file.options.target_version < w2d::first_macro_version;
    WT_Result result;
    // Each bit is looked at in its own turn: an earlier member may write a later one ahead of itself, or undo it.
    while (const uint32_t pending = changed & bits) {
        const uint32_t bit = pending & -pending;
        changed &= ~bit;
        bits &= ~(2 * bit - 1);
        const WT_Attribute* attribute = &member(bit);
        const bool has_link = members.attribute_url().attribute_id() == attribute->class_id();
        if (markers && bit == Marker_Size_Bit) attribute = &members.marker_size();
        if (markers && bit == Marker_Symbol_Bit) attribute = &members.marker_symbol();

        if (has_link) result.keep_first(members.attribute_url().sync(file));
        result.keep_first(attribute->sync(file));
        if (has_link) clear_attribute_url();
    }
    return result;
}

// Of two that share the bit, the macro's.
const WT_Attribute& WT_Rendition::member(uint32_t wanted) const {
#define WT_MEMBER(Name, field, id, bit) \
    if (wanted == bit) return field();
#include "dwf/duzizu/classes.def"
    throw WT_Result(WT_Result::Internal_Error);
}

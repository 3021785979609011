#include "dwf/duzizu/rendition.h"

#include <utility>

#include "dwf/duzizu/file.h"

namespace {

using R = WT_Rendition;

// The members that can insist. The others act together: a colour map with its indexes, a line pattern with the dashes,
// a font with its extension.
constexpr uint32_t independent =
    R::Color_Bit | R::Visibility_Bit | R::URL_Bit | R::Line_Weight_Bit | R::Macro_Scale_Bit | R::Macro_Index_Bit |
    R::Layer_Bit | R::Fill_Pattern_Bit | R::Merge_Control_Bit | R::Pen_Pattern_Bit | R::Object_Node_Bit |
    R::Text_Background_Bit | R::Text_HAlign_Bit | R::Text_VAlign_Bit | R::Contrast_Color_Bit;

template <class Attribute>
void enter(const Attribute& attribute, WT_File& file, Attribute& (WT_Rendition::*edit)(),
           const Attribute& (WT_Rendition::*get)() const, uint32_t bit) {
    WT_Rendition &in_force = file.rendition(), &wanted = file.wanted_rendition();
    if (file.in_macro) return;
    const bool is_new = !attribute.equals((in_force.*get)());
    if (wanted.insists(attribute, in_force)) {
        if (is_new) wanted.changed |= bit;
    } else {
        if (is_new || !attribute.equals((std::as_const(wanted).*get)())) (wanted.*edit)() = attribute;
        wanted.settle(attribute);
    }
    if (is_new) (in_force.*edit)() = attribute;
}

}  // namespace

#define WT_MEMBER(Name, field, id, bit)                                          \
    template <>                                                                  \
    WT_##Name& w2d::current(WT_File& file) {                                     \
        return file.rendition().field();                                         \
    }                                                                            \
    template <>                                                                  \
    void w2d::enter_force(const WT_##Name& attribute, WT_File& file) {           \
        enter(attribute, file, &WT_Rendition::field, &WT_Rendition::field, bit); \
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

WT_Rendition::WT_Rendition(const WT_Rendition& other)
    : m_page_group(other.m_page_group), m_drawing_info(other.m_drawing_info), m_plot_info(other.m_plot_info) {
    take(other, UINT32_MAX);
    changed = other.changed;
    m_touched = other.m_touched;
    m_insisting = other.m_insisting;
    m_original = other.m_original;
}

WT_Rendition& WT_Rendition::operator=(const WT_Rendition& other) {
    if (this == &other) return *this;
    uint32_t to_write = changed | differences(other);
    // A line pattern ends the dashes before it.
    if (to_write & Line_Pattern_Bit || other.will_end_dashes()) to_write |= Dash_Pattern_Bit;
    take(other, UINT32_MAX);
    changed = to_write;
    // What another file has, the program has not set here.
    if (m_original != this || other.m_original == this) {
        m_original = other.m_original;
        m_touched = other.m_touched;
        // The copy does not know what became of the members that were not written yet.
        m_insisting = other.m_insisting | (m_insisting & other.m_touched);
    }
    // The link of an attribute that needs no writing has been used up.
    if (!(to_write & bit_of(attribute_url().attribute_id()))) clear_attribute_url();
    m_page_group = other.m_page_group;
    m_drawing_info = other.m_drawing_info;
    m_plot_info = other.m_plot_info;
    return *this;
}

void WT_Rendition::take(const WT_Rendition& other, uint32_t bits) {
    if (bits & Viewport_Bit && viewport().has_units()) viewport().set_units(other.viewport().units());
    if (bits & Line_Style_Bit) line_style().replace(other.line_style());
    if (bits & Font_Bit) font().replace(other.font());
#define WT_MEMBER(Name, field, id, bit) \
    if (bits & bit) field() = other.field();
#include "dwf/duzizu/classes.def"
    if (bits & Dash_Pattern_Bit && other.will_end_dashes()) dash_pattern() = WT_Dash_Pattern::null();
    m_touched &= ~bits;
}

bool WT_Rendition::will_end_dashes() const {
    if (!m_file || (changed & (Line_Pattern_Bit | Dash_Pattern_Bit)) != Line_Pattern_Bit) return false;
    const WT_Rendition& in_force = m_file->rendition();
    // Between two streams no dashes are in force, and the next one gets the wanted ones too.
    return !(line_pattern() == in_force.line_pattern()) && dash_pattern() == in_force.dash_pattern();
}

bool WT_Rendition::insists(const WT_Attribute& attribute, const WT_Rendition& in_force) {
    const uint32_t bit = bit_of(attribute.class_id()) & independent;
    if (m_touched & bit && !member(bit).operator==(in_force.member(bit))) m_insisting |= bit;
    return m_insisting & bit;
}

uint32_t WT_Rendition::bit_of(int32_t class_id) {
    switch (class_id) {
#define WT_MEMBER(Name, field, id, bit) \
    case WT_Object::Name##_ID: return bit;
#include "dwf/duzizu/classes.def"
        default: return 0;
    }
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
        const auto written_member = [&](const WT_Rendition& from) -> const WT_Attribute& {
            if (markers && bit == Marker_Size_Bit) return from.marker_size();
            if (markers && bit == Marker_Symbol_Bit) return from.marker_symbol();
            return from.member(bit);
        };
        const WT_Attribute& attribute = written_member(*this);
        const bool has_link = members.attribute_url().attribute_id() == attribute.class_id();
        const auto is_new = [&] { return !attribute.operator==(written_member(file.rendition())); };
        if (bit & independent & m_touched & ~m_insisting && is_new()) m_insisting |= bit;
        m_touched &= ~bit;
        // A line pattern ends the dashes, unless others have been set since.
        if (bit == Line_Pattern_Bit && !(changed & Dash_Pattern_Bit) && is_new()) {
            dash_pattern() = WT_Dash_Pattern::null();
            changed &= ~Dash_Pattern_Bit;
        }

        if (has_link) result.keep_first(members.attribute_url().sync(file));
        result.keep_first(attribute.sync(file));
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

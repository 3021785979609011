/*
 * Syncs in a fixed order: a changed view of the page group, then the viewport, then the other
 * members that the mask allows. A failure of the view ends the sync at once, while a failed
 * viewport still lets the rest be tried. The caller gets the first failure.
 */
#include "dwf/XAML/rendition.h"

#include "dwf/XAML/definitions/views.h"

namespace {

using R = WT_Rendition;

constexpr uint32_t written_bits = (R::All_Bits | R::Attribute_URL_Bit) & ~(R::Projection_Bit | R::BlockRef_Bit);

WT_Result sync_page_group(WT_Rendition_Page_Group& page, WT_File& file) {
    const bool view_changed = page.changed & WT_Rendition_Page_Group::View_Bit;
    page.changed = 0;
    // A named view is written even if it equals the one in force.
    if (!view_changed || (!page.view.is_named() && page.view == file.rendition().page_group().view)) {
        return WT_Result::Success;
    }
    return WT_XAML_View(page.view).serialize(file);
}

}  // namespace

WT_Result WT_XAML_Rendition::sync(WT_File& file, uint32_t mask) {
    if (mask == 0) return WT_Result::Success;
    if (page_group().changed != 0) WT_TRY(sync_page_group(page_group(), file));
    WT_Result result = sync_members(file, Viewport_Bit);
    result.keep_first(sync_members(file, mask & written_bits));
    // The bits are cleared even when a member has failed.
    changed &= ~(mask | Viewport_Bit);
    return result;
}

void WT_XAML_Rendition::take_attributes(const WT_XAML_Rendition& other) {
    m_members = other.m_members;
    m_members.font.replace(other.m_members.font);
    m_members.line_style.replace(other.m_members.line_style);
    changed = other.changed;
    m_touched = other.m_touched;
    m_insisting = other.m_insisting;
    readers_color = other.readers_color;
}

// What the attributes of a rendition look like in the markup.

#include <cmath>

#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/markup/pattern_brushes.h"
#include "dwf/XAML/rendition.h"
#include "dwfcore/Truncate.h"

using namespace xaml;

namespace {

// The dashes and gaps of the line patterns from 2 on, up to the first 0.
// clang-format off
constexpr uint8_t line_patterns[][10] = {
    {8, 4}, {1, 5, 1, 5}, {7, 2, 1, 2}, {6, 10}, {8, 8}, {12, 4}, {12, 20}, {16, 16}, {24, 8}, {12, 4},
    {10, 4, 4, 4, 4, 4}, {12, 4, 4, 4}, {12, 2, 1, 2, 1, 2}, {12, 2, 1, 2}, {8, 2, 1, 2, 4, 2, 1, 2}, {1, 16},

    {47, 12}, {47, 71}, {94, 12, 1, 12}, {94, 12, 1, 12, 1, 12}, {94, 12, 1, 12, 1, 12, 1, 12}, {1, 79},
    {94, 12, 24, 12}, {94, 12, 24, 12, 24, 12}, {47, 12, 1, 12}, {47, 12, 47, 12, 1, 12}, {47, 12, 1, 12, 1, 12},
    {47, 12, 47, 12, 1, 12, 1, 12}, {47, 12, 1, 12, 1, 12, 1, 12}, {47, 12, 47, 12, 1, 12, 1, 12, 1, 12},
};
// clang-format on
constexpr int32_t first_line_pattern = 2;
// Sixteen rows come before this id, so 18 is the row {47, 12}. From here on the lengths are scaled
// by 0.5 instead of 2.
constexpr int32_t first_iso_line_pattern = 18;
constexpr uint16_t usual_miter_length = 6;

// At least what is 1/96 inch on the paper.
int32_t thickness(int32_t weight, const Page_Transform& page) {
    // The weight becomes a double before `abs`, so the lowest int32_t cannot overflow. Zero counts
    // as 1.
    const double width = std::max(std::abs(1. * weight), 1.);
    const double on_paper = static_cast<float>(page.transformLength(width));
    // Dividing by the length on paper widens the line until it measures 1 there: a width of 10
    // that comes out as 0.25 becomes 40. A length of 0 is kept out of the division and leaves the
    // width as it is.
    return DWFCore::trunc_i32(on_paper > 0 && on_paper < 1 ? width / on_paper : width);
}

// The markup counts dashes in thicknesses of the line.
void provide_line_pattern(XamlPath& path, int32_t id, int32_t weight) {
    // Solid and unknown ids find no row in the table. With id 2 and weight 4, the row {8, 4} gives
    // dashes of 8 * 2 / 4 = 4 and 4 * 2 / 4 = 2.
    std::vector<float>& dashes = path.get<attr::StrokeDashArray>();
    float period = 0;
    if (id == WT_Line_Pattern::Solid) {
        // A dash of 1 with a gap of 0 still draws an unbroken line.
        if (weight <= 0) dashes = {1, 0};
        period = 2;
    } else if (id >= first_line_pattern && id - first_line_pattern < std::ssize(line_patterns)) {
        const float scale = id < first_iso_line_pattern ? 2 : 0.5f;
        for (const uint8_t length : line_patterns[id - first_line_pattern]) {
            if (length > 0) dashes.push_back(length * scale / std::max(std::abs(1.f * weight), 1.f));
            period += length * scale;
        }
    }
    // Only weights of zero or less get an offset, one period backwards. For id 2 at weight 0 that
    // is -(16 + 8) = -24.
    if (weight <= 0) path.get<attr::StrokeDashOffset>() = -period;
}

void provide_dash_pattern(XamlPath& path, const WT_Dash_Pattern& pattern) {
    // Dashes and gaps go in pairs, so an odd last value is dropped: of five values four are taken.
    // Unlike the line patterns, they are not divided by the weight.
    const auto pairs = pattern.values().first(pattern.count() / 2 * 2);
    path.get<attr::StrokeDashArray>().assign(pairs.begin(), pairs.end());
}

Line_Cap cap_for(WT_Line_Cap cap) {
    // The cast needs both enums to keep the same numbers from Butt to Diamond. A value outside
    // that range becomes Flat.
    return cap >= WT_Line_Cap::Butt && cap <= WT_Line_Cap::Diamond ? static_cast<Line_Cap>(cap) : Line_Cap::Flat;
}

Line_Join join_for(WT_Line_Join join, uint16_t miter_length) {
    switch (join) {
        // A miter of the usual length is passed as None, like an unknown join. Only another length
        // asks for Miter by name.
        case WT_Line_Join::Miter: return miter_length == usual_miter_length ? Line_Join::None : Line_Join::Miter;
        case WT_Line_Join::Bevel: return Line_Join::Bevel;
        case WT_Line_Join::Round: return Line_Join::Round;
        default: return Line_Join::None;
    }
}

void provide_line_style(XamlPath& path, const WT_Line_Style& style, int32_t weight) {
    const uint16_t miter_length = style.miter_length().value();
    path.get<attr::StrokeEndLineCap>() = cap_for(style.line_end_cap().value());
    path.get<attr::StrokeStartLineCap>() = cap_for(style.line_start_cap().value());
    path.get<attr::StrokeDashCap>() = cap_for(style.dash_end_cap().value());
    path.get<attr::StrokeLineJoin>() = join_for(style.line_join().value(), miter_length);
    // Weight 0 would divide by zero, so it sets no limit. A miter length of 6 at weight 4 gives 12
    // / 4 = 3.
    if (weight != 0) path.get<attr::StrokeMiterLimit>() = static_cast<float>(2 * miter_length / weight);
}

// The order decides which filling wins: hatches, then the user's bitmap, then the plain colour or
// the numbered pattern. The hatches are counted first because `hatch_brush(0)` needs a pattern at
// index 0.
XamlBrush area_brush(const WT_XAML_Rendition& rendition) {
    const WT_Color_RGBA color = rendition.color().rgba();
    if (rendition.shown_hatches() > 0) return rendition.hatch_brush(0);
    if (const auto& bitmap = rendition.user_fill_pattern().fill_pattern())
        return XamlUserFillPatternBrush(bitmap, color);
    const WT_Fill_Pattern& pattern = rendition.fill_pattern();
    if (pattern.pattern_id() == WT_Fill_Pattern::Solid) return color;
    return XamlFillPatternBrush(pattern.pattern_id(), pattern.scale(), color);
}

template <class Element>
void provide_link_and_visibility(Element& element, const WT_XAML_Rendition& rendition) {
    // The links of the attribute go before those of the drawable, which count only if the
    // attribute has none.
    const WT_Links &of_attribute = rendition.attribute_url(), &of_drawable = rendition.url();
    element.template get<attr::NavigateUri>() =
        first_address(of_attribute.url_list().is_empty() ? of_drawable : of_attribute);
    // An invisible drawable stays in the markup, fully transparent.
    if (!rendition.visibility().visible()) element.template get<attr::Opacity>() = 0;
}

}  // namespace

size_t WT_XAML_Rendition::shown_hatches() const {
    // A user fill pattern with an id other than -1 hides the hatches, even if some are set.
    return user_fill_pattern().pattern_id() == -1 ? user_hatch_pattern().patterns().size() : 0;
}

// The index has to be below the number of user hatch patterns; nothing here checks it.
XamlBrush WT_XAML_Rendition::hatch_brush(size_t index) const {
    return XamlUserHatchPatternBrush(user_hatch_pattern().pattern(index), color().rgba(), line_weight().weight());
}

void WT_XAML_Rendition::providePathAttributes(XamlPath& path, const Page_Transform& page) const {
    // An area gets a Fill and no Stroke, a line the reverse. The pen attributes below are set for
    // both.
    if (fill().fill()) {
        path.get<attr::Fill>() = area_brush(*this);
    } else {
        path.get<attr::Stroke>() = color().rgba();
    }
    const int32_t weight = line_weight().weight();
    path.get<attr::StrokeThickness>() = thickness(weight, page);
    provide_line_pattern(path, line_pattern().pattern_id(), weight);
    // Has to follow the line pattern, since it replaces the dashes set there. An id of -1 leaves
    // those in place.
    if (dash_pattern().pattern_id() != -1) provide_dash_pattern(path, dash_pattern());
    provide_line_style(path, line_style(), weight);
    provideLinkAndVisibility(path);
}

void WT_XAML_Rendition::provideLinkAndVisibility(XamlPath& path) const { provide_link_and_visibility(path, *this); }

void WT_XAML_Rendition::provideLinkAndVisibility(XamlGlyphs& glyphs) const {
    provide_link_and_visibility(glyphs, *this);
}

#pragma once

// The attributes that each kind of drawable depends on, and that are brought up to date before it is written.

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

namespace w2d::needs {

using R = WT_Rendition;

constexpr uint32_t any =
    R::Visibility_Bit | R::URL_Bit | R::Layer_Bit | R::Viewport_Bit | R::BlockRef_Bit | R::Object_Node_Bit;
constexpr uint32_t line = R::Line_Weight_Bit | R::Line_Pattern_Bit | R::Dash_Pattern_Bit | R::Pen_Pattern_Bit;
constexpr uint32_t paint = R::Fill_Pattern_Bit | R::Merge_Control_Bit;
constexpr uint32_t area = R::User_Fill_Pattern_Bit | R::User_Hatch_Pattern_Bit | R::Contrast_Color_Bit;

constexpr uint32_t gouraud_polyline = any | line | paint | R::Line_Style_Bit;
constexpr uint32_t outline_ellipse = gouraud_polyline | R::Color_Bit;
constexpr uint32_t polyline = outline_ellipse | R::Fill_Bit | R::Delineate_Bit;

constexpr uint32_t gouraud_polytriangle = any | area | paint | R::Delineate_Bit;
constexpr uint32_t filled_ellipse = any | area | paint | R::Color_Bit;
constexpr uint32_t polytriangle = filled_ellipse | R::Pen_Pattern_Bit;
constexpr uint32_t polygon = polytriangle | R::Delineate_Bit;

constexpr uint32_t contour_set = any | line | area | R::Color_Bit | R::Fill_Bit | R::Delineate_Bit;
constexpr uint32_t polymarker = any | R::Color_Bit | R::Pen_Pattern_Bit | R::Marker_Size_Bit;
constexpr uint32_t text = any | R::Color_Bit | R::Pen_Pattern_Bit | R::Contrast_Color_Bit | R::Font_Bit |
                          R::Font_Extension_Bit | R::Text_Background_Bit | R::Text_HAlign_Bit | R::Text_VAlign_Bit;

}  // namespace w2d::needs

namespace w2d {

// As `sync`, for a shape that a reader knows only by the fill in force.
inline WT_Result sync_with_fill(WT_File& file, uint32_t mask, bool filled) {
    const auto is_wrong = [filled](const WT_Rendition& rendition) { return rendition.fill().fill() != filled; };
    if (is_wrong(file.rendition()) || (mask & WT_Rendition::Fill_Bit && is_wrong(file.wanted_rendition()))) {
        file.wanted_rendition().fill().set(filled);
        mask |= WT_Rendition::Fill_Bit;
    }
    return sync(file, mask);
}

}  // namespace w2d

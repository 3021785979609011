#pragma once

// The fill patterns of the 2D stream as "VisualBrush" tiles: small drawings in one colour, repeated over an area.

#include "dwf/XAML/markup/brush.h"
#include "dwf/duzizu/attributes/user_fill_pattern.h"
#include "dwf/duzizu/attributes/user_hatch_pattern.h"

// One of the predefined patterns of `WT_Fill_Pattern`. A scale that is not above 0 counts as 1.
class XamlFillPatternBrush : public XamlResource {
public:
    XamlFillPatternBrush(int32_t pattern_id, double scale, WT_Color_RGBA color);

    void serializeResource(std::string_view key, DWFCore::DWFXMLSerializer& xml) const override;

private:
    int32_t m_id;
    int64_t m_size;
    WT_Color_RGBA m_color;
};

// One family of lines of a hatch. Its origin and its skew are not shown.
class XamlUserHatchPatternBrush : public XamlResource {
public:
    // REQUIRES: `pattern` is not null.
    XamlUserHatchPatternBrush(WT_User_Hatch_Pattern::Shared_Pattern pattern, WT_Color_RGBA color, int32_t line_weight);

    void serializeResource(std::string_view key, DWFCore::DWFXMLSerializer& xml) const override;
    // A dash without its gap cannot be written.
    std::optional<WT_Color_RGBA> substitute() const override;

private:
    WT_User_Hatch_Pattern::Shared_Pattern m_pattern;
    WT_Color_RGBA m_color;
    uint32_t m_thickness;
};

// A bitmap whose rows each begin with a byte of their own. Bytes that the data lacks count as 0.
class XamlUserFillPatternBrush : public XamlResource {
public:
    // REQUIRES: `pattern` is not null.
    XamlUserFillPatternBrush(WT_User_Fill_Pattern::Shared_Pattern pattern, WT_Color_RGBA color);

    void serializeResource(std::string_view key, DWFCore::DWFXMLSerializer& xml) const override;

private:
    WT_User_Fill_Pattern::Shared_Pattern m_pattern;
    WT_Color_RGBA m_color;
};

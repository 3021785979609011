#include "dwf/XAML/attributes/viewport.h"

#include <ranges>

#include "dwf/XAML/definitions/views.h"
#include "dwf/XAML/drawables/shapes.h"
#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"

using namespace xaml;

WT_Result WT_XAML_Viewport::write(WT_XAML_File& file) const {
    WT_TRY(write_element(file));
    if (!clips()) return file.replace_group_canvas(nullptr);
    XamlCanvas canvas;
    add_contours(canvas.get<attr::Clip>(), *contour(), file);
    // A link of its own, but not that of a layer, which the Canvas may outlast.
    const WT_XAML_Attribute_URL& link = file.wanted().attribute_url();
    if (link.attribute_id() == Viewport_ID) canvas.get<attr::NavigateUri>() = first_address(link);
    return file.replace_group_canvas(&canvas);
}

WT_Result WT_XAML_Viewport::write_content(WT_XAML_File& file) const {
    write_value(file.w2x(), "Name", name());
    write_value(file.w2x(), "End", only_if(!clips(), 1));
    return has_units() ? WT_XAML_Units(units()).write_content(file) : WT_Result();
}

WT_Result WT_XAML_Viewport::parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
    set_name(value_of<WT_Counted_String>(map, "Name"));
    if (const auto matrix = units_matrix(map)) set_units({*matrix, value_of<WT_Counted_String>(map, "Label")});
    materialized = map.find("End").has_value();
    return WT_Result::Success;
}

WT_Result WT_XAML_Viewport::consumeClip(const XamlPathGeometry& clip, WT_XAML_File& file) {
    std::vector<int32_t> counts;
    std::vector<WT_Logical_Point> points;
    for (const XamlPathFigure& figure : clip.figures()) {
        if (figure.is_arc()) return WT_Result::Corrupt_Data;
        for (const WT_Point_Double point : clip.points(figure) | std::views::reverse)
            points.push_back(round_point(point));
        if (figure.closed) points.push_back(points.back());
        counts.push_back(figure.count + figure.closed);
    }
    if (counts.empty()) return WT_Result::Success;
    const WT_Contour_Set contours(file, std::ssize(counts), counts.data(), std::ssize(points), points.data(), false);
    return set(&contours);
}

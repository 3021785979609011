/*
 * Writes the page elements as markup through the tuple code they share in XamlDrawable, and joins
 * two paths into one.
 */
#include "dwf/XAML/markup/elements.h"

#include "dwf/XAML/limits.h"

WT_Result XamlPath::serialize(xaml::Markup_Output out) const { return write("Path", out); }

bool XamlPath::merge(const XamlPath& other) {
    // Each test comes before the first change, so a refusal leaves both paths as they were.
    XamlPathGeometry& figures = get<attr::Data>();
    const XamlPathGeometry& more = other.get<attr::Data>();
    if (figures.point_count() + more.point_count() > xaml::limits::merged_points) return false;
    // A Path is filled even-odd: where two of its areas cross, there is a hole.
    if (get<attr::Fill>() && figures.overlaps(more)) return false;
    // Data has to be left out, because geometries with figures in them compare as unequal.
    if (!equal_but_for<attr::Name, attr::Data>(other)) return false;
    figures.append(more);
    return true;
}

WT_Result XamlGlyphs::serialize(xaml::Markup_Output out) const { return write("Glyphs", out); }

WT_Result XamlCanvas::serializeStartElement(xaml::Markup_Output out) const { return start("Canvas", out); }

#include "dwf/XAML/reader/converter.h"

#include <cmath>
#include <numbers>
#include <ranges>

#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"

#define XAML_INCLUDE_CLASSES
#include "dwf/XAML/classes.def"

using namespace xaml;

namespace {

using Figures = std::span<const XamlPathFigure>;
using Points = std::vector<WT_Logical_Point>;

constexpr int ghosts_of_a_text = 4;

// The drawables that a Canvas may stand for. All others are figures of a Path, even of one in a Canvas.
constexpr WT_Object::WT_ID canvas_classes[] = {WT_Object::Text_ID, WT_Object::Polymarker_ID,
                                               WT_Object::Gouraud_Polyline_ID, WT_Object::Gouraud_Polytriangle_ID};

// A closed figure has its first point once more.
size_t length_of(const XamlPathFigure& figure) { return figure.count + figure.closed; }

// REQUIRES: `out` has the figure's length.
void copy_points(const XamlPathGeometry& geometry, const XamlPathFigure& figure, std::span<WT_Logical_Point> out) {
    std::ranges::transform(geometry.points(figure), out.begin(), round_point);
    if (figure.closed) out.back() = out.front();
}

void set_points(WT_Point_Set_Data& set, const XamlPathGeometry& geometry, const XamlPathFigure& figure) {
    copy_points(geometry, figure, set.overwrite(length_of(figure)));
}

// In rows, every other one backwards, so that the way through them all is short.
void sort_by_place(std::span<XamlPathFigure> figures, const XamlPathGeometry& geometry) {
    const auto start = [&](const XamlPathFigure& figure) { return geometry.points(figure).front(); };
    const auto height = [&](const XamlPathFigure& figure) { return start(figure).y; };
    const auto [lowest, highest] = std::ranges::minmax(figures | std::views::transform(height));
    const double row_height = (highest - lowest) / std::sqrt(figures.size()) + 1;
    std::ranges::sort(figures, {}, [&, lowest = lowest](const XamlPathFigure& figure) {
        const double row = std::floor((height(figure) - lowest) / row_height);
        return std::pair(row, std::fmod(row, 2) == 0 ? start(figure).x : -start(figure).x);
    });
}

// One outline for figures that may lie over one another, as a hole does: the way from each to the next is also the way
// back, so that it encloses nothing.
Points seamed(const XamlPathGeometry& geometry, Figures island) {
    std::vector<XamlPathFigure> figures;
    std::ranges::copy_if(island, std::back_inserter(figures), [](const auto& figure) { return figure.count > 2; });
    if (figures.empty()) return {};
    sort_by_place(figures, geometry);
    Points outline, starts;
    for (XamlPathFigure& figure : figures) {
        figure.closed = true;
        outline.resize(outline.size() + length_of(figure));
        copy_points(geometry, figure, std::span(outline).last(length_of(figure)));
        starts.push_back(outline.back());
    }
    outline.insert(outline.end(), starts.rbegin() + 1, starts.rend());
    return outline;
}

// Whether the strip that has this outline fills it, which is so if its triangles all lie on the same side.
bool is_outline_of_strip(std::span<const WT_Logical_Point> outline) {
    const auto corner = [&](size_t i) { return outline[place_in_outline(i, outline.size())]; };
    bool turns_left = false, turns_right = false;
    for (size_t i = 2; i < outline.size(); ++i) {
        const WT_Logical_Point a = corner(i - 2), b = corner(i - 1), c = corner(i);
        const double turn = (1. * b.x - a.x) * (1. * c.y - a.y) - (1. * b.y - a.y) * (1. * c.x - a.x);
        (i % 2 ? turns_left : turns_right) |= turn > 0;
        (i % 2 ? turns_right : turns_left) |= turn < 0;
    }
    return !(turns_left && turns_right);
}

// Of a closed outline. Turning one way only is not enough, for a star does that too; it also goes left and right once.
bool is_convex(std::span<const WT_Logical_Point> outline) {
    std::vector<WT_Point_Double> edges;
    for (size_t i = 1; i < outline.size(); ++i) {
        const WT_Logical_Point from = outline[i - 1], to = outline[i];
        if (from != to) edges.push_back({1. * to.x - from.x, 1. * to.y - from.y});
    }
    bool turns_left = false, turns_right = false;
    int reversals = 0;
    double heading = 0;
    for (size_t i = 0; i < edges.size(); ++i) {
        const WT_Point_Double edge = edges[i], next = edges[(i + 1) % edges.size()];
        const double turn = edge.x * next.y - edge.y * next.x;
        turns_left |= turn > 0;
        turns_right |= turn < 0;
        reversals += edge.x * heading < 0;
        if (edge.x != 0) heading = edge.x;
    }
    return !(turns_left && turns_right) && reversals <= 2;
}

// The line pattern that looks most like these dashes and gaps, which are counted in thicknesses of the line.
int32_t pattern_like(std::span<const float> dashes) {
    enum { Solid = WT_Line_Pattern::Solid, Dashed, Dotted, Dash_Dot, Dash_Dot_Dot = 14 };
    constexpr float longest_dot = 2;
    size_t dots = 0, gaps = 0;
    for (size_t i = 0; i + 1 < dashes.size(); i += 2) {
        dots += dashes[i] <= longest_dot;
        gaps += dashes[i + 1] > 0;
    }
    const size_t long_dashes = dashes.size() / 2 - dots;
    if (gaps == 0) return Solid;
    if (dots == 0) return Dashed;
    if (long_dashes == 0) return Dotted;
    return dots <= long_dashes ? Dash_Dot : Dash_Dot_Dot;
}

// Takes the arc at the front of `rest`, and the second one that a whole ellipse has.
void take_arc(WT_Ellipse& ellipse, const XamlPathGeometry& geometry, Figures& rest) {
    const XamlArcSegment& arc = geometry.arc(rest.front());
    ellipse.set_major(arc.majorRadius);
    ellipse.set_minor(arc.minorRadius);
    ellipse.set_tilt(static_cast<uint16_t>(round_i32(arc.tilt * (WT_Ellipse::full_turn / (2 * std::numbers::pi)))));
    const bool whole = ellipse.start() == ellipse.end() % WT_Ellipse::full_turn;
    rest = rest.subspan(std::min<size_t>(1 + whole, rest.size()));
}

// Each of these takes its figures from the front of `rest`, and tells whether it has found them.
bool take_figures(WT_Filled_Ellipse& ellipse, const XamlPathGeometry& geometry, Figures& rest) {
    rest = {std::ranges::find_if(rest, &XamlPathFigure::is_arc), rest.end()};
    if (rest.empty()) return false;
    take_arc(ellipse, geometry, rest);
    return true;
}

bool take_figures(WT_Polygon& polygon, const XamlPathGeometry& geometry, Figures& rest) {
    if (rest.empty() || rest.front().is_arc()) return false;
    polygon.set_winding(geometry.is_winding());
    XamlPathFigure figure = rest.front();
    figure.closed &= figure.count > 2;
    set_points(polygon, geometry, figure);
    rest = rest.subspan(1);
    return true;
}

bool take_figures(WT_XAML_Contour_Set& contours, const XamlPathGeometry& geometry, Figures& rest, WT_File& file) {
    if (std::ssize(rest) < contours.announced_contours()) return false;
    std::vector<int32_t> counts;
    Points points;
    for (const XamlPathFigure& figure : rest.first(contours.announced_contours())) {
        if (figure.is_arc()) return false;
        points.resize(points.size() + counts.emplace_back(length_of(figure)));
        copy_points(geometry, figure, std::span(points).last(counts.back()));
    }
    rest = rest.subspan(counts.size());
    const WT_Result result = contours.set(file.new_incarnation(), std::ssize(counts), counts.data(), std::ssize(points),
                                          points.data(), true);
    return unless_out_of_memory(result) == WT_Result::Success;
}

}  // namespace

bool XamlConverter::pair(const XamlCanvas& canvas) {
    if (complete_viewport(canvas)) return false;
    WT_Object* const drawable = m_queue.findFirstDrawable();
    if (!drawable || std::ranges::count(canvas_classes, drawable->class_id()) == 0) return drawable;
    m_open = drawable;
    const WT_XAML_Text_Background background = m_file.latest<WT_Text_Background>(m_file.in_force().text_background());
    m_ghosts_left = background.has_ghosts() && open_class() == WT_Object::Text_ID ? ghosts_of_a_text : 0;
    return true;
}

bool XamlConverter::has_pattern() const {
    const WT_XAML_Rendition& in_force = m_file.in_force();
    return m_is_named &&
           (m_file.latest<WT_Fill_Pattern>(in_force.fill_pattern()).pattern_id() != WT_Fill_Pattern::Solid ||
            m_file.latest<WT_User_Fill_Pattern>(in_force.user_fill_pattern()).fill_pattern() ||
            !m_file.latest<WT_User_Hatch_Pattern>(in_force.user_hatch_pattern()).patterns().empty());
}

void XamlConverter::convert(const XamlCanvas& canvas) {
    if (!canvas.get<attr::Clip>().empty()) complete_viewport(canvas);
}

void XamlConverter::convert(const XamlGlyphs& glyphs) {
    if (m_ghosts_left > 0 && m_open) {
        --m_ghosts_left;
    } else {
        convert_color(glyphs.get<attr::Fill>());
        convert_visibility(glyphs.get<attr::Opacity>());
    }
    WT_Object* const text = open_class() == WT_Object::Text_ID ? m_open : m_queue.findFirst(WT_Object::Text_ID);
    if (!text || text->materialized) return;
    note_font_part(glyphs.get<attr::FontUri>());
    read_value(glyphs.get<attr::UnicodeString>(), static_cast<WT_Text*>(text)->string());
    m_file.updateQueuedObject(*text);
}

// The side file names the part of a face only where the name changes, and never that of an extension.
void XamlConverter::note_font_part(std::string_view uri) {
    const WT_Font &in_force = m_file.in_force().font(), &latest = m_file.latest<WT_Font>(in_force);
    const bool is_named = latest.fields_defined() & latest.font_name().bit();
    const auto& extension = m_file.latest<WT_Font_Extension>(m_file.in_force().font_extension());
    for (const WT_Counted_String* name : {&extension.canonical_name(), &extension.logfont_name(),
                                          &(is_named ? latest : in_force).font_name().value()}) {
        if (name->empty()) continue;
        if (m_file.fontUri(name->units()).empty()) m_file.registerFontName(name->units(), uri);
        return;
    }
}

void XamlConverter::convert(const XamlPath& path) {
    const WT_Object::WT_ID open = open_class();
    // Its background or its underline.
    if (open == WT_Object::Text_ID) return;
    if (open == WT_Object::Gouraud_Polyline_ID || open == WT_Object::Gouraud_Polytriangle_ID) {
        convert_visibility(path.get<attr::Opacity>());
        return feed_open_object(path);
    }

    // What an earlier Path of the same Canvas has completed keeps its attributes.
    if (std::exchange(m_has_path, true)) m_queue.keep_order();
    const XamlBrush &fill = path.get<attr::Fill>(), &stroke = path.get<attr::Stroke>();
    const bool frames_image = fill.is_reference() && m_turn.image == m_turn.number;
    const bool filled = fill && !frames_image, stroked = static_cast<bool>(stroke);
    if (filled || stroked) convert_color(filled ? fill : stroke);
    if (filled && !m_is_named) borrow_solid_fill();
    if (stroked && !m_is_named) borrow_pen(path);
    complete_dash_pattern(path);
    convert_visibility(path.get<attr::Opacity>());
    complete_line_style(path);

    if (m_open) return feed_open_object(path);
    const XamlPathGeometry& geometry = path.get<attr::Data>();
    if (filled) {
        convert_fill(true);
        m_queue.has_drawables() ? complete_areas(geometry, stroked) : convert_areas(geometry, stroked);
    }
    if (filled && stroked) {
        m_queue.keep_order();
        convert_color(stroke);
    }
    if (stroked) {
        convert_fill(false);
        convert_outlines(geometry);
    }
}

void XamlConverter::queue_complete(std::unique_ptr<WT_Object> object) {
    object->materialized = true;
    m_queue.insert(std::move(object));
}

// The colour of a pattern comes from the side file, which does not know those of elements without a name.
void XamlConverter::convert_color(const XamlBrush& brush) {
    const WT_Color_RGBA before = m_file.latest<WT_Color>(m_file.in_force().color()).rgba();
    WT_Color_RGBA color = before;
    if (const XamlSolidColorBrush* const solid = brush.solid()) {
        color = solid->color;
    } else if (m_is_named && m_color_loan && before == m_color_loan->lent && !m_queue.findById(WT_Object::Color_ID)) {
        color = m_color_loan->owner;
    }
    if (m_is_named) {
        m_color_loan.reset();
    } else if (color != before) {
        m_color_loan = {m_color_loan && m_color_loan->lent == before ? m_color_loan->owner : before, color};
    }
    if (color == before) return;
    auto object = std::make_unique<WT_XAML_Color>(color);
    object->matchColorMap(m_file.latest<WT_Color_Map>(m_file.in_force().color_map()));
    queue_complete(std::move(object));
}

void XamlConverter::begin_turn(bool is_named) {
    m_open = nullptr;
    m_is_named = is_named;
    m_has_path = false;
    if (!is_named) return;
    // A new line pattern ends the dashes before it. One that is given back doesn't.
    if (m_queue.findById(WT_Object::Line_Pattern_ID)) std::get<std::optional<Loan<WT_Dash_Pattern>>>(m_loans).reset();
    give_back<WT_Line_Weight>(m_file.in_force().line_weight());
    give_back<WT_Line_Pattern>(m_file.in_force().line_pattern());
    give_back<WT_Dash_Pattern>(m_file.in_force().dash_pattern());
    give_back<WT_Fill_Pattern>(m_file.in_force().fill_pattern());
    give_back<WT_User_Fill_Pattern>(m_file.in_force().user_fill_pattern());
    give_back<WT_User_Hatch_Pattern>(m_file.in_force().user_hatch_pattern());
}

template <class Attribute>
void XamlConverter::borrow(const Attribute& in_force, const Attribute& value) {
    const Attribute& before = m_file.latest(in_force);
    if (before == value) return;
    auto& loan = std::get<std::optional<Loan<Attribute>>>(m_loans);
    loan = Loan<Attribute>{loan && loan->lent == before ? loan->owner : before, value};
    queue_complete(std::make_unique<Class_For<Attribute>>(value));
}

// Unless the side file has a new one for the turn that begins.
template <class Attribute>
void XamlConverter::give_back(const Attribute& in_force) {
    auto& loan = std::get<std::optional<Loan<Attribute>>>(m_loans);
    if (loan && !m_queue.findById(in_force.class_id()))
        queue_complete(std::make_unique<Class_For<Attribute>>(loan->owner));
    loan.reset();
}

// The patterns of the side file are for the areas that it names.
void XamlConverter::borrow_solid_fill() {
    borrow<WT_Fill_Pattern>(m_file.in_force().fill_pattern(), {});
    borrow<WT_User_Fill_Pattern>(m_file.in_force().user_fill_pattern(), {});
    borrow<WT_User_Hatch_Pattern>(m_file.in_force().user_hatch_pattern(), {});
}

// The side file knows only the pens of the elements that it names.
void XamlConverter::borrow_pen(const XamlPath& path) {
    const int32_t thickness = path.get<attr::StrokeThickness>();
    borrow<WT_Line_Weight>(m_file.in_force().line_weight(), thickness > 1 ? thickness : 0);
    borrow<WT_Line_Pattern>(m_file.in_force().line_pattern(), pattern_like(path.get<attr::StrokeDashArray>()));
    borrow<WT_Dash_Pattern>(m_file.in_force().dash_pattern(), WT_Dash_Pattern::null());
}

void XamlConverter::convert_fill(bool filled) {
    // A delineation on its way turns the fill off, and any fill behind it would end the delineation.
    const auto* const delineate = static_cast<const WT_Delineate*>(m_queue.findById(WT_Object::Delineate_ID));
    const WT_Fill before(m_file.in_force().fill().fill() && !(delineate && delineate->delineate()));
    if (m_file.latest(before).fill() != filled) queue_complete(std::make_unique<WT_XAML_Fill>(filled));
}

void XamlConverter::convert_visibility(float opacity) { WT_XAML_Visibility::queue_for_drawable(opacity != 0, m_file); }

void XamlConverter::complete_dash_pattern(const XamlPath& path) {
    if (path.get<attr::StrokeDashArray>().empty()) return;
    // A pattern that was announced before a text or a viewport has gone out without its values, and comes again.
    const WT_Dash_Pattern& in_force = m_file.in_force().dash_pattern();
    const bool replaced = m_queue.findById(WT_Object::Dash_Pattern_ID) || m_queue.findById(WT_Object::Line_Pattern_ID);
    if (!replaced && in_force.pattern_id() != -1 && in_force.count() == 0) {
        auto again = std::make_unique<WT_XAML_Dash_Pattern>(in_force);
        again->materialized = false;
        m_queue.insert(std::move(again));
    }
    // Of several, the Path shows the last.
    auto* const pattern = static_cast<WT_Dash_Pattern*>(m_queue.findById(WT_Object::Dash_Pattern_ID));
    if (!pattern || pattern->materialized) return;
    if (pattern->pattern_id() != -1) {
        std::vector<int16_t> values;
        for (const float length : path.get<attr::StrokeDashArray>())
            values.push_back(std::clamp(round_i32(length), INT16_MIN, INT16_MAX));
        unless_out_of_memory(pattern->set(pattern->pattern_id(), std::ssize(values), values.data()));
    }
    m_file.updateQueuedObject(*pattern);
}

void XamlConverter::complete_line_style(const XamlPath& path) {
    auto* const style = waiting<WT_Line_Style>(WT_Object::Line_Style_ID);
    if (!style) return;
    style->dash_end_cap().set(static_cast<WT_Line_Cap>(path.get<attr::StrokeDashCap>()));
    style->line_end_cap().set(static_cast<WT_Line_Cap>(path.get<attr::StrokeEndLineCap>()));
    style->line_start_cap().set(static_cast<WT_Line_Cap>(path.get<attr::StrokeStartLineCap>()));
    switch (path.get<attr::StrokeLineJoin>()) {
        case Line_Join::None: break;
        case Line_Join::Miter: style->line_join().set(WT_Line_Join::Miter); break;
        case Line_Join::Bevel: style->line_join().set(WT_Line_Join::Bevel); break;
        case Line_Join::Round: style->line_join().set(WT_Line_Join::Round); break;
    }
    m_file.updateQueuedObject(*style);
}

bool XamlConverter::complete_viewport(const XamlCanvas& canvas) {
    auto* const viewport = waiting<WT_XAML_Viewport>(WT_Object::Viewport_ID);
    if (!viewport) return false;
    unless_out_of_memory(viewport->consumeClip(canvas.get<attr::Clip>(), m_file));
    m_file.updateQueuedObject(*viewport);
    return true;
}

void XamlConverter::convert_outlines(const XamlPathGeometry& geometry) {
    m_queue.expect_points(geometry.figures().size(), geometry.point_count() + geometry.figures().size());
    for (Figures rest = geometry.figures(); !rest.empty();) {
        if (const XamlPathFigure& figure = rest.front(); !figure.is_arc()) {
            copy_points(geometry, figure, m_queue.insert_points(WT_Object::Polyline_ID, length_of(figure)));
            rest = rest.subspan(1);
        } else if (auto* const ellipse = waiting<WT_Outline_Ellipse>(WT_Object::Outline_Ellipse_ID)) {
            take_arc(*ellipse, geometry, rest);
            m_file.updateQueuedObject(*ellipse);
        } else {
            rest = rest.subspan(1);
        }
    }
}

void XamlConverter::convert_areas(const XamlPathGeometry& geometry, bool outlined) {
    const auto add_polygon = [&](Figures figures) {
        const Points outline = seamed(geometry, figures);
        const auto polygon = m_queue.insert_points(WT_Object::Polygon_ID, outline.size(), geometry.is_winding());
        std::ranges::copy(outline, polygon.begin());
    };
    if (geometry.may_overlap_itself()) return add_polygon(geometry.figures());
    for (const XamlPathFigure& figure : geometry.figures()) {
        if (!convert_strip(geometry, figure, outlined)) add_polygon({&figure, 1});
    }
}

// False for a figure that is neither a strip of triangles nor a line.
bool XamlConverter::convert_strip(const XamlPathGeometry& geometry, const XamlPathFigure& figure, bool outlined) {
    const size_t count = figure.is_arc() ? 0 : length_of(figure);
    if (count <= 2) {
        if (count > 0 && !outlined) copy_points(geometry, figure, m_queue.insert_points(WT_Object::Polyline_ID, count));
        return true;
    }
    Points outline(count);
    copy_points(geometry, figure, outline);
    const bool is_triangle = is_one_triangle(outline);
    if (!is_triangle && !(figure.closed ? is_convex(outline) : is_outline_of_strip(outline))) return false;
    const auto strip = m_queue.insert_points(WT_Object::Polytriangle_ID, count);
    for (size_t i = 0; i < count; ++i) strip[i] = outline[is_triangle ? i : place_in_outline(i, count)];
    return true;
}

void XamlConverter::complete_areas(const XamlPathGeometry& geometry, bool outlined) {
    Figures rest = geometry.figures();
    const auto fill = [&](WT_Object& area) {
        switch (area.class_id()) {
            case WT_Object::Polygon_ID: return take_figures(static_cast<WT_Polygon&>(area), geometry, rest);
            case WT_Object::Filled_Ellipse_ID:
                return take_figures(static_cast<WT_Filled_Ellipse&>(area), geometry, rest);
            default: return take_figures(static_cast<WT_XAML_Contour_Set&>(area), geometry, rest, m_file);
        }
    };
    // The side file may announce an ellipse once, as an area.
    const bool lacks_rims = outlined && !m_queue.findFirst(WT_Object::Outline_Ellipse_ID);
    WT_Object* next = nullptr;
    for (WT_Object* area = m_queue.findFirstArea(); area; area = next) {
        const Figures from_here = rest;
        if (!fill(*area)) return;
        m_file.updateQueuedObject(*area);
        next = m_queue.findFirstArea();
        // The last polygon has all that is left, be it holes or islands.
        if (!next && !rest.empty() && area->class_id() == WT_Object::Polygon_ID) {
            const Points outline = seamed(geometry, from_here);
            std::ranges::copy(outline, static_cast<WT_Polygon&>(*area).overwrite(outline.size()).begin());
        }
        if (!lacks_rims || area->class_id() != WT_Object::Filled_Ellipse_ID) continue;
        const auto& ellipse = static_cast<const WT_Filled_Ellipse&>(*area);
        m_queue.insert(
            std::make_unique<WT_XAML_Outline_Ellipse>(ellipse.centre(), 0, 0, ellipse.start(), ellipse.end()));
    }
}

void XamlConverter::feed_open_object(const XamlPath& path) {
    if (m_open->materialized) return;
    const XamlPathGeometry& geometry = path.get<attr::Data>();
    const Figures figures = geometry.figures();
    if (std::ranges::any_of(figures, &XamlPathFigure::is_arc)) return;
    const XamlLinearGradientBrush *fill = path.get<attr::Fill>().gradient(),
                                  *stroke = path.get<attr::Stroke>().gradient();

    if (open_class() == WT_Object::Polymarker_ID) {
        feed_markers(geometry);
    } else if (open_class() == WT_Object::Gouraud_Polytriangle_ID && fill && figures.size() == 1) {
        static_cast<WT_XAML_Gouraud_Polytriangle*>(m_open)->addPoint(fill->startPoint, fill->startColor, m_file);
    } else if (open_class() == WT_Object::Gouraud_Polyline_ID && stroke) {
        auto& line = static_cast<WT_XAML_Gouraud_Polyline&>(*m_open);
        for (const XamlPathFigure& figure : figures) {
            const auto ends = geometry.points(figure);
            line.addPoint(ends[0], ends[1], stroke->startColor, stroke->endColor, m_file);
        }
    }
}

void XamlConverter::feed_markers(const XamlPathGeometry& geometry) {
    const int32_t weight = m_file.latest<WT_Line_Weight>(m_file.in_force().line_weight()).weight();
    // Without a weight a dash begins half a unit before its marker, which is too near to where rounding tips over.
    const double to_middle = weight != 0 ? m_file.page_transform().transformLength(weight) / 2 : 0.25;
    auto marker = static_cast<WT_Polymarker&>(*m_open).overwrite(geometry.figures().size()).begin();
    for (const XamlPathFigure& figure : geometry.figures()) {
        const WT_Point_Double start = geometry.points(figure).front();
        *marker++ = round_point({start.x + to_middle, start.y});
    }
    m_file.updateQueuedObject(*m_open);
}

/*
 * Writes fill patterns as tiled VisualBrush resources. The constructors take the pattern and pass
 * what tells it from others to identify_by, and serializeResource later writes the brush under the
 * key it is given. All three brushes go through write_tile, which sets up the frame and calls back
 * twice, first for the attributes that lay out the tile and then for its content.
 */
#include "dwf/XAML/markup/pattern_brushes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <span>
#include <utility>

#include "dwf/duzizu/attributes/fill_pattern.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/Truncate.h"

using DWFCore::DWFXMLSerializer;
using std::to_string;

namespace {

using Attributes = std::initializer_list<std::pair<std::string_view, std::string>>;

void add(DWFXMLSerializer& xml, Attributes attributes) {
    for (const auto& [name, value] : attributes) xml.addAttribute(name, value);
}

void write_path(DWFXMLSerializer& xml, Attributes attributes) {
    xml.startElement("Path");
    add(xml, attributes);
    xml.endElement();
}

void in_canvas(DWFXMLSerializer& xml, auto&& draw) {
    xml.startElement("Canvas");
    draw();
    xml.endElement();
}

// The frame of all patterns: `place` adds the attributes that lay the tile out, and `draw` its content.
void write_tile(DWFXMLSerializer& xml, std::string_view key, auto&& place, auto&& draw) {
    xml.startElement("VisualBrush");
    xml.addAttribute("x:Key", key);
    // `place` may add nothing but attributes. They belong to the start tag of the brush, which is
    // finished once the child element below begins.
    place();
    add(xml, {{"TileMode", "Tile"}, {"ViewboxUnits", "Absolute"}, {"ViewportUnits", "Absolute"}});
    xml.startElement("VisualBrush.Visual");
    draw();
    xml.endElement();
    xml.endElement();
}

std::string color_text(WT_Color_RGBA color) {
    // One '#', eight hex digits and the closing zero. The color's bytes are printed as one
    // integer, so its layout in memory decides which pair of digits stands for which channel.
    char text[10];
    std::snprintf(text, sizeof text, "#%08x", std::bit_cast<uint32_t>(color));
    return text;
}

// Infinities and NaN have no place in a list of coordinates, so they become 0.
std::string fixed(double value) { return DWFCore::formatFixed(std::isfinite(value) ? value : 0, 3); }

std::string linear_map(double xx, double xy, double yx, double yy) {
    return fixed(xx) + "," + fixed(xy) + "," + fixed(yx) + "," + fixed(yy) + ",0,0";
}

// With y pointing down, a positive angle turns clockwise. 0.785 gives 0.707, 0.707, -0.707, 0.707,
// which takes the downward direction (0,1) to (-0.707,0.707), so an upright line leans to the
// right.
std::string rotation(double angle) {
    return linear_map(std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle));
}

// For the predefined patterns that are made of lines: by how much an upright one is turned.
std::optional<double> line_angle(int32_t pattern_id) {
    // Callers ask whether there is an angle, not whether it is zero: Vertical_Bars has the angle 0
    // and still counts as a line pattern. Crosshatch draws an upright and a level line, so one
    // turn makes both of them diagonals.
    switch (pattern_id) {
        case WT_Fill_Pattern::Crosshatch:
        case WT_Fill_Pattern::Slant_Left: return -0.7853981635;
        case WT_Fill_Pattern::Slant_Right: return 0.7853981635;
        case WT_Fill_Pattern::Horizontal_Bars: return 1.570796327;
        case WT_Fill_Pattern::Vertical_Bars: return 0;
        default: return std::nullopt;
    }
}

void place_predefined(DWFXMLSerializer& xml, int32_t id, int64_t size) {
    if (const auto angle = line_angle(id)) {
        // The tile is as long as the line in it, and equal boxes mean no scaling. The 64-bit size
        // keeps the product from overflowing.
        const std::string box = "0,0," + to_string(10 * size) + "," + to_string(10 * size);
        return add(xml, {{"Transform", rotation(*angle)}, {"Viewbox", box}, {"Viewport", box}});
    }
    // These patterns are drawn in a unit square, which the viewport stretches and the transform
    // then scales. With size 9, a checkerboard tile is 8 * 9 = 72 wide and each of its fields 36.
    // Diamonds are the same fields, turned and made wider than they are high.
    const std::string transform = id == WT_Fill_Pattern::Diamonds
                                      ? linear_map(0.8 * size, 0.707 * size, -0.8 * size, 0.707 * size)
                                      : to_string(size) + ",0,0," + to_string(size) + ",0,0";
    const char* const viewport = id == WT_Fill_Pattern::Square_Dots ? "0,0,5,5" : "0,0,8,8";
    add(xml, {{"Viewbox", "0,0,1,1"}, {"Viewport", viewport}, {"Transform", transform}});
}

void draw_predefined(DWFXMLSerializer& xml, int32_t id, int64_t size, const std::string& color) {
    const std::string length = to_string(10 * size), upright = "M0,0L0," + length + "Z";
    if (id == WT_Fill_Pattern::Checkerboard || id == WT_Fill_Pattern::Diamonds) {
        write_path(xml, {{"Fill", color}, {"Data", "M0,0L.5,0 .5,.5 0,.5ZM.5,.5L1,.5 1,1 .5,1Z"}});
    } else if (id == WT_Fill_Pattern::Square_Dots) {
        write_path(xml, {{"Fill", color}, {"Data", "M.1,.1L.9,.1 .9,.9 .1,.9Z"}});
    } else if (id == WT_Fill_Pattern::Crosshatch) {
        write_path(xml, {{"Stroke", color}, {"StrokeThickness", "2"}, {"Data", upright + "M0,0L" + length + ",0Z"}});
    } else if (line_angle(id)) {
        in_canvas(xml, [&] { write_path(xml, {{"Stroke", color}, {"StrokeThickness", "1"}, {"Data", upright}}); });
    } else if (id == WT_Fill_Pattern::User_Defined) {
        // A path without attributes draws nothing, but gives the brush a visual.
        write_path(xml, {});
    }
}

// The lengths of the runs of set and of clear bits in turn, as dashes and gaps. Empty when no bit is set.
std::string runs_of(std::span<const uint8_t> row, size_t columns) {
    // The list begins with a dash, so a row that begins with a clear bit gets a dash of length 0
    // first. The bits 00111000 give " 0 2 3 3": no dash, a gap of 2, a dash of 3, a gap of 3. A
    // row that ends in a dash gets a gap of 0, which keeps the count even.
    std::string runs;
    bool in_dash = true, any_set = false;
    size_t run_start = 0;
    for (size_t column = 0; column < columns; ++column) {
        // The highest bit of a byte is the leftmost column. Columns past the end of the data count
        // as clear.
        const bool set = column / 8 < row.size() && (row[column / 8] << column % 8 & 0x80);
        any_set |= set;
        if (set == std::exchange(in_dash, set)) continue;
        runs += " " + to_string(column - std::exchange(run_start, column));
    }
    return any_set ? runs + " " + to_string(columns - run_start) + (in_dash ? " 0" : "") : "";
}

}  // namespace

XamlFillPatternBrush::XamlFillPatternBrush(int32_t pattern_id, double scale, WT_Color_RGBA color)
    : m_id(pattern_id), m_size(scale > 0 ? std::max(DWFCore::trunc_i32(scale * 9), 1) : 9), m_color(color) {
    // The letter keeps the three kinds of brush apart when their numbers agree. A scale of 1 gives
    // size 9, a tiny one at least 1, and zero, negative or NaN the default of 9.
    identify_by('P', pattern_id, scale, color);
}

void XamlFillPatternBrush::serializeResource(std::string_view key, DWFXMLSerializer& xml) const {
    write_tile(
        xml, key, [&] { place_predefined(xml, m_id, m_size); },
        [&] { draw_predefined(xml, m_id, m_size, color_text(m_color)); });
}

XamlUserHatchPatternBrush::XamlUserHatchPatternBrush(WT_User_Hatch_Pattern::Shared_Pattern pattern, WT_Color_RGBA color,
                                                     int32_t line_weight)
    : m_pattern(std::move(pattern)), m_color(color), m_thickness(line_weight ? line_weight : 1) {
    // `pattern` has been moved from, so the body must read m_pattern. The thickness goes in after
    // 0 has become 1, and so line weights 0 and 1 make the same brush.
    identify_by('H', m_pattern->x, m_pattern->y, m_pattern->angle, m_pattern->spacing, m_pattern->skew);
    identify_by(color, m_thickness);
    for (const double dash : m_pattern->dashes) identify_by(dash);
}

std::optional<WT_Color_RGBA> XamlUserHatchPatternBrush::substitute() const {
    // Dashes and gaps come in pairs. With an odd number of them, say 3, the plain color is offered
    // in place of the pattern; with 4 or none there is no substitute.
    return m_pattern->dashes.size() % 2 ? std::optional(m_color) : std::nullopt;
}

void XamlUserHatchPatternBrush::serializeResource(std::string_view key, DWFXMLSerializer& xml) const {
    constexpr double scale = 100;
    std::string dashes;
    double period = 0;
    for (const double dash : m_pattern->dashes) {
        // A length that truncates to 0 becomes 1, so each entry takes up room. The period sums
        // these whole lengths, not the original ones, so that the tile ends where the list does:
        // 0.25 and 0.125 give "25 12 " and a width of 37.
        const int32_t scaled = DWFCore::trunc_i32(dash * scale), length = scaled ? scaled : 1;
        dashes += to_string(length) + " ";
        period += length;
    }
    // Without dashes the period is 0, and a tile must have some width.
    const std::string width = fixed(period ? period : 1);
    const std::string box = "0, 0, " + width + ", " + fixed(std::abs(m_pattern->spacing * scale));

    const auto place = [&] {
        add(xml, {{"Viewbox", box}, {"Viewport", box}, {"Transform", rotation(m_pattern->angle)}});
    };
    const auto draw_line = [&] {
        write_path(xml, {{"Stroke", color_text(m_color)},
                         {"StrokeThickness", fixed(m_thickness)},
                         {"StrokeDashArray", dashes},
                         {"Data", "M 0,0 L " + width + ",0"}});
    };
    write_tile(xml, key, place, [&] { in_canvas(xml, draw_line); });
}

XamlUserFillPatternBrush::XamlUserFillPatternBrush(WT_User_Fill_Pattern::Shared_Pattern pattern, WT_Color_RGBA color)
    : m_pattern(std::move(pattern)), m_color(color) {
    identify_by('B', m_pattern->rows, m_pattern->columns, color);
    // The raw bits tell apart patterns of equal size and color.
    m_identity.append(m_pattern->data.begin(), m_pattern->data.end());
}

void XamlUserFillPatternBrush::serializeResource(std::string_view key, DWFXMLSerializer& xml) const {
    const int rows = m_pattern->rows, columns = m_pattern->columns;
    // The lower bound of 1 keeps a pattern with a single row or column from getting a tile without
    // extent.
    const std::string box = "0, 0, " + to_string(std::max(columns - 1, 1)) + ", " + to_string(std::max(rows - 1, 1));

    const auto place = [&] { add(xml, {{"Viewbox", box}, {"Viewport", box}, {"Transform", "1,0,0,1,0,0"}}); };
    const auto draw_rows = [&] {
        std::span<const uint8_t> rest = m_pattern->data;
        // Data that is too short ends the drawing early; the rows it lacks stay blank.
        for (int row = 0; row < rows && !rest.empty(); ++row) {
            const std::string runs = runs_of(rest, columns), y = to_string(row);
            // Rows begin on whole bytes, so 10 columns take 2. This step must come before the
            // `continue`, or a blank row would be read again as the next one.
            rest = rest.subspan(std::min<size_t>((columns + 7) / 8, rest.size()));
            if (runs.empty()) continue;
            // Dash lengths are multiples of the stroke thickness, so with a thickness of 1 a run
            // of 3 bits is 3 columns long.
            write_path(xml, {{"Stroke", color_text(m_color)},
                             {"StrokeThickness", "1"},
                             {"StrokeDashArray", runs},
                             {"Data", "M0," + y + "L" + to_string(columns) + "," + y}});
        }
    };
    write_tile(xml, key, place, [&] { in_canvas(xml, draw_rows); });
}

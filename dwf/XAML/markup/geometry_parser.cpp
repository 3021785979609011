#include <numbers>

#include "dwf/XAML/limits.h"
#include "dwf/XAML/markup/geometry.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwfcore/Refusal.h"

class XamlPathGeometry::Parser {
public:
    Parser(XamlPathGeometry& geometry, std::string_view text, const xaml::Page_Transform& page)
        : m_geometry(geometry),
          m_text(text),
          m_page(page),
          m_most_points(geometry.m_room / sizeof(WT_Point_Double)),
          m_first_point(geometry.m_points.size()) {}

    WT_Result run() {
        while (!m_text.at_end()) {
            WT_TRY(obey(m_text.take()));
            if (m_geometry.bytes() > m_geometry.m_room) return DWFCore::refused(WT_Result::Out_Of_Memory);
        }
        end_figure(false);
        return WT_Result::Success;
    }

private:
    // Whatever is no command is passed over, and so are the numbers that a command leaves.
    WT_Result obey(char command) {
        m_relative = command >= 'a';
        const char letter = command | ('a' - 'A');
        switch (letter) {
            case 'm': return move();
            case 'l': return lines(1);
            case 'q':
            case 's': return lines(2);
            case 'c': return lines(3);
            case 'h':
            case 'v': return lines_along(letter == 'h' ? &WT_Point_Double::x : &WT_Point_Double::y);
            case 'a': return arcs();
            case 'z': return close();
            case 'f': return fill_rule();
            default: return WT_Result::Success;
        }
    }

    // One letter may have many steps. Those that there is no room for are left.
    bool has_more_steps() { return m_geometry.m_points.size() <= m_most_points && m_text.at_number(); }

    WT_Result read(WT_Point_Double& point) {
        if (!m_text.read(point)) return WT_Result::Internal_Error;
        if (m_relative) point = {m_current.x + point.x, m_current.y + point.y};
        return WT_Result::Success;
    }

    WT_Result move() {
        end_figure(false);
        WT_TRY(read(m_start));
        m_current = m_start;
        return lines(1);
    }

    // Of the points of a segment, the last is where it ends.
    WT_Result lines(int points_per_segment) {
        while (has_more_steps()) {
            WT_Point_Double point;
            for (int i = 0; i < points_per_segment; ++i) WT_TRY(read(point));
            line_to(point);
        }
        return WT_Result::Success;
    }

    WT_Result lines_along(double WT_Point_Double::*axis) {
        for (double value = 0; has_more_steps() && m_text.read(value);) {
            WT_Point_Double point = m_current;
            point.*axis = m_relative ? point.*axis + value : value;
            line_to(point);
        }
        return WT_Result::Success;
    }

    WT_Result arcs() {
        end_figure(false);
        do {
            WT_TRY(arc());
        } while (m_geometry.bytes() <= m_geometry.m_room && m_text.at_number());
        return WT_Result::Success;
    }

    WT_Result arc() {
        WT_Point_Double radii, end;
        double degrees = 0, flag = 0;
        if (!(m_text.read(radii) && m_text.read(degrees) && m_text.read(flag) && m_text.read(flag))) {
            return WT_Result::Internal_Error;
        }
        WT_TRY(read(end));
        m_current = end;
        const auto tilt = static_cast<float>(-degrees * (std::numbers::pi / 180));
        m_geometry.add_figure({xaml::round_i32(radii.x), xaml::round_i32(radii.y), tilt});
        return WT_Result::Success;
    }

    WT_Result fill_rule() {
        double rule = 0;
        m_geometry.m_is_winding = m_text.read(rule) && rule == 1;
        return WT_Result::Success;
    }

    WT_Result close() {
        end_figure(true);
        m_current = m_start;
        return m_geometry.empty() ? WT_Result::Corrupt_Data : WT_Result::Success;
    }

    void line_to(WT_Point_Double point) {
        std::vector<WT_Point_Double>& points = m_geometry.m_points;
        if (points.size() == m_first_point) points.push_back(m_page.transformFromXaml(m_current));
        points.push_back(m_page.transformFromXaml(point));
        m_current = point;
    }

    void end_figure(bool closed) {
        const size_t count = m_geometry.m_points.size() - m_first_point;
        if (count) m_geometry.m_figures.push_back({uint32_t(m_first_point), uint32_t(count), closed});
        m_first_point += count;
    }

    XamlPathGeometry& m_geometry;
    xaml::Number_Reader m_text;
    const xaml::Page_Transform m_page;  // a copy, which no store of a point can change
    const size_t m_most_points;
    size_t m_first_point;  // of the figure that is being drawn
    WT_Point_Double m_current, m_start;
    bool m_relative = false;
};

// In one piece, the parser's state stays in registers.
[[gnu::flatten]] WT_Result XamlPathGeometry::parse(std::string_view text, const xaml::Page_Transform& page) {
    // Room that is never touched costs nothing, while growing by steps would touch all of it twice. A point takes at
    // least two bytes of text.
    const size_t most_points = std::min(text.size() / 2, m_room / sizeof(WT_Point_Double));
    m_points.reserve(most_points);
    m_figures.reserve(most_points / 2);
    return Parser(*this, text, page).run();
}

#pragma once

#include "dwf/XAML/attributes/fill.h"
#include "dwf/XAML/attributes/line.h"
#include "dwf/XAML/file.h"
#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/reader/parser.h"

// Turns the elements of a page into objects in the file's queue. It makes the colours, fills and visibilities that
// differ from what the caller will have, and the drawables that nothing announces; and it completes the objects that
// wait. What does not fit them is passed over. It serves one turn at a time.
class XamlConverter {
public:
    XamlConverter(WT_XAML_File& file, const xaml::Turn& turn)
        : m_file(file), m_turn(turn), m_queue(file.object_list()) {}

    // The queue has been emptied. An element without a name may have a turn of its own.
    void begin_turn(bool is_named);

    // At the start of a named Canvas. It stands for the viewport that waits, or else for the first drawable that does,
    // if that is of a kind that has a Canvas. Such a drawable then takes the Paths and Glyphs of this turn.
    // Answers whether any drawable waits for what is in the Canvas.
    bool pair(const XamlCanvas& canvas);
    // The class of that drawable, or `Unknown_ID`.
    WT_Object::WT_ID open_class() const { return m_open ? m_open->class_id() : WT_Object::Unknown_ID; }

    // Whether the side file has told of a pattern in which the areas of this turn may be filled.
    bool has_pattern() const;

    // At their end tags.
    void convert(const XamlPath& path);
    void convert(const XamlGlyphs& glyphs);
    void convert(const XamlCanvas& canvas);

private:
    void note_font_part(std::string_view uri);
    void convert_color(const XamlBrush& brush);
    void borrow_solid_fill();
    void borrow_pen(const XamlPath& path);
    void convert_fill(bool filled);
    void convert_visibility(float opacity);
    void complete_dash_pattern(const XamlPath& path);
    void complete_line_style(const XamlPath& path);
    bool complete_viewport(const XamlCanvas& canvas);

    void convert_outlines(const XamlPathGeometry& geometry);
    void convert_areas(const XamlPathGeometry& geometry, bool outlined);
    bool convert_strip(const XamlPathGeometry& geometry, const XamlPathFigure& figure, bool outlined);
    void complete_areas(const XamlPathGeometry& geometry, bool outlined);
    void feed_open_object(const XamlPath& path);
    void feed_markers(const XamlPathGeometry& geometry);

    template <class Attribute>
    void borrow(const Attribute& in_force, const Attribute& value);
    template <class Attribute>
    void give_back(const Attribute& in_force);
    template <class Class>
    Class* waiting(WT_Object::WT_ID id) {
        return static_cast<Class*>(m_queue.findFirst(id));
    }
    void queue_complete(std::unique_ptr<WT_Object> object);

    WT_XAML_File& m_file;
    const xaml::Turn& m_turn;
    xaml::Object_List& m_queue;
    WT_Object* m_open = nullptr;
    bool m_is_named = true, m_has_path = false;
    // What an element without a name has in place of an attribute of the named ones, which the next of those gets back.
    template <class Value>
    struct Loan {
        Value owner, lent;
    };
    std::optional<Loan<WT_Color_RGBA>> m_color_loan;
    std::tuple<std::optional<Loan<WT_Line_Weight>>, std::optional<Loan<WT_Line_Pattern>>,
               std::optional<Loan<WT_Dash_Pattern>>, std::optional<Loan<WT_Fill_Pattern>>,
               std::optional<Loan<WT_User_Fill_Pattern>>, std::optional<Loan<WT_User_Hatch_Pattern>>>
        m_loans;
    int m_ghosts_left = 0;  // the Glyphs of the open text that are only copies of it
};

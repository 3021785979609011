#pragma once

#include <map>
#include <string>
#include <variant>

#include "dwf/XAML/reader/converter.h"
#include "dwf/XAML/reader/parser.h"

namespace xaml {

// The markup of a page. Where nothing has been drawn it may be empty, which stands for an empty Canvas.
class Markup_Input final : public DWFCore::DWFFilterInputStream {
public:
    explicit Markup_Input(DWFCore::DWFInputStream& stream) : DWFFilterInputStream(&stream, false) {}

    // REQUIRES: room for that Canvas.
    size_t read(void* buffer, size_t count) override;
    int64_t seek(int origin, int64_t offset) override { return m_source->seek(origin, offset); }

private:
    bool m_begun = false;
};

}  // namespace xaml

// Reads the markup of a page, and hands each Path, Glyphs and Canvas to the conversion at its end tag. An element whose
// turn has been passed is skipped with all that it holds. Each Path and each Glyphs without a name has a turn of its
// own, unless it belongs to a named drawable. Without a side file the names mean nothing.
class WT_XAML_Xaml_Parser final : public xaml::Parser {
public:
    WT_XAML_Xaml_Parser(WT_XAML_File& file, xaml::Turn& turn);

private:
    // One for each level, kept for its memory when the element has ended.
    struct Level {
        std::variant<std::monostate, XamlPath, XamlGlyphs, XamlCanvas> element;
        size_t drawable = 0;  // the level of the innermost element that is one of the three
        size_t paid_geometry = 0;
        int64_t drawable_turn = -1;  // of the Canvas around it that stands for objects of the side file
        bool is_dictionary = false;
    };

    int64_t number_of(std::string_view name, const xaml::Attribute_Map& attributes) override;
    void processStartElement(std::string_view name, const xaml::Attribute_Map& attributes, int64_t number) override;
    void processEndElement() override;

    void enter_page(std::string_view name, const xaml::Attribute_Map& attributes);
    bool continues_hatch(const xaml::Attribute_Map& attributes) const;
    Level& descend();
    template <class Element>
    Element& open(const xaml::Attribute_Map& attributes, const char16_t* failure);
    template <class Element>
    Element* innermost() {
        return std::get_if<Element>(&m_levels[m_levels[m_depth].drawable].element);
    }
    bool read_property(std::string_view name, const xaml::Attribute_Map& attributes);
    void note_resource(std::string_view name, const xaml::Attribute_Map& attributes);
    void read_dictionaries();
    bool look_up(XamlBrush& brush, const std::optional<std::string_view>& text);
    void read_color(const xaml::Attribute_Map& attributes);
    void read_gradient(const xaml::Attribute_Map& attributes);
    void read_gradient_stop(const xaml::Attribute_Map& attributes);

    WT_XAML_File& m_file;
    xaml::Markup_Input m_markup;
    XamlConverter m_converter;
    const bool m_has_side_file;
    bool m_in_page;                                           // and not outside the Canvas that is the page
    bool m_in_page_dictionary = false;                        // which stands outside
    size_t m_page_depth = 0;                                  // of that Canvas
    std::map<std::string, XamlBrush, std::less<>> m_brushes;  // by their keys
    std::vector<std::string> m_dictionaries;                  // that have not been read for `m_brushes`
    std::string m_latest_dictionary;                          // unless other brushes have come since
    std::vector<Level> m_levels{1};                           // the first stands for the document
    size_t m_depth = 0;
    bool m_in_stroke = false;  // of the property elements for brushes, the last is for the stroke
    int64_t m_converter_turn = 0;
};

#pragma once

// Macros and overposts. The markup has nothing of the kind: a definition and an overpost stand in the side file only,
// as a small ASCII stream in Base64. Their objects may be of any class, and are read back as plain ones.

#include <map>

#include "dwf/XAML/object.h"
#include "dwf/duzizu/drawables/macro.h"
#include "dwf/duzizu/drawables/overpost.h"

namespace xaml {

template <class Self, class Plain>
class Object_Stream : public Object<Self, Plain> {
public:
    using Object<Self, Plain>::Object;

    // Takes the objects of the first opcode of its own class in the stream. Without one, it stays empty.
    WT_Result parseCData(std::string_view text, WT_XAML_File& file);
    bool acts_outside() const override { return false; }

protected:
    // The element. `head` is the beginning of the opcode, up to its objects.
    WT_Result write_stream(WT_XAML_File& file, std::string_view head) const;
};

// What a page remembers of the macros and overposts that were written into it.
class Macros {
public:
    using Objects = std::vector<std::unique_ptr<WT_Object>>;
    struct Macro {
        int32_t scale_units = 0;
        Objects objects;
        bool playing = false;
    };

    // Keeps copies of the objects, in place of an earlier macro of that index.
    void registerMacroDefinition(const WT_Macro_Definition& definition);
    // Null when there is none.
    Macro* findMacroDefinition(int32_t index);

    // Boxes that touch are not free of each other.
    bool isOverpostBoxFree(const WT_Logical_Box& box) const;
    void addOverpostBox(const WT_Logical_Box& box);

    size_t depth = 0;   // of the macro draws that are being written
    size_t played = 0;  // drawables, for the present point of the outermost of these

private:
    std::map<int32_t, Macro> m_macros;
    std::multimap<int64_t, WT_Logical_Box> m_boxes;  // by their left edge
    int64_t m_widest_box = 0;
};

}  // namespace xaml

// The file keeps a copy for the macro draws that follow. Points and data that the objects have borrowed must outlive
// it.
class WT_XAML_Macro_Definition : public xaml::Object_Stream<WT_XAML_Macro_Definition, WT_Macro_Definition> {
public:
    using Object_Stream::Object_Stream;
    static constexpr xaml::Element element{"Macro_Definition", xaml::Element::Alone};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// Puts nothing into the markup unless it is played. It takes a name all the same, which keeps its attributes apart from
// those of the next drawable.
class WT_XAML_Overpost : public xaml::Object_Stream<WT_XAML_Overpost, WT_Overpost> {
public:
    using Object_Stream::Object_Stream;
    static constexpr xaml::Element element{"Overpost", xaml::Element::Names_Next};

    // Writes those of the drawables that the accept mode lets through, as objects of the page.
    // `Internal_Error` for a mode that is none.
    WT_Result play(WT_XAML_File& file) const;

    WT_Result write(WT_XAML_File& file) const;
    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// For viewers, a Canvas at each point with the macro's drawables in it. A reader skips those and takes the element.
// `Usage_Error` for a macro that the page has not defined, that has scale units of 0, or that draws itself.
class WT_XAML_Macro_Draw : public xaml::Object<WT_XAML_Macro_Draw, WT_Macro_Draw> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Macro_Draw", xaml::Element::Alone};

    WT_Result write(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

#pragma once

// The attributes that leave no trace in the markup, and the visibility.

#include "dwf/XAML/object.h"

// Has no element: what is invisible has an "Opacity" of 0.
class WT_XAML_Visibility : public xaml::Object<WT_XAML_Visibility, WT_Visibility> {
public:
    using Object::Object;

    // While reading: queues the visibility of the object that follows, if it is another than that before.
    static void queue(bool visible, WT_XAML_File& file);
    // The same for a drawable of the page, whose visibility a macro draw behind it shares.
    static void queue_for_drawable(bool visible, WT_XAML_File& file);
};

class WT_XAML_Code_Page : public xaml::Object<WT_XAML_Code_Page, WT_Code_Page> {
public:
    using Object::Object;
    static constexpr xaml::Element element{.name = "Code_Page", .is_read = false};
    static constexpr auto side_attributes = xaml::value_named<WT_Code_Page>("Type");
};

class WT_XAML_Delineate : public xaml::Object<WT_XAML_Delineate, WT_Delineate> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Delineate"};
    static constexpr auto side_attributes = xaml::value_named<WT_Delineate>("Delineate");
};

class WT_XAML_Macro_Index : public xaml::Object<WT_XAML_Macro_Index, WT_Macro_Index> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Macro_Index"};
    static constexpr auto side_attributes = xaml::value_named<WT_Macro_Index>("Index");
};

class WT_XAML_Macro_Scale : public xaml::Object<WT_XAML_Macro_Scale, WT_Macro_Scale> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Macro_Scale"};
    static constexpr auto side_attributes = xaml::value_named<WT_Macro_Scale>("Scale");
};

class WT_XAML_Projection : public xaml::Object<WT_XAML_Projection, WT_Projection> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Projection", xaml::Element::Names_Next};
    static constexpr auto side_attributes = xaml::value_named<WT_Projection>("Type");
};

class WT_XAML_Merge_Control : public xaml::Object<WT_XAML_Merge_Control, WT_Merge_Control> {
    // Empty for a mode that has no word. Any other word leaves the mode as it is.
    static WT_Counted_String word(const WT_Merge_Control& control);
    static void set_word(WT_Merge_Control& control, const WT_Counted_String& word);

public:
    using Object::Object;
    static constexpr xaml::Element element{"Merge_Control"};
    static constexpr std::tuple side_attributes{xaml::Field{"Style", word, set_word, xaml::Required}};
};

// As in any stream, only the first element with a number has the name.
class WT_XAML_Layer : public xaml::Object<WT_XAML_Layer, WT_Layer> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Layer"};

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

// The same. A node that is read by its number alone gets the name from the file's list.
class WT_XAML_Object_Node : public xaml::Object<WT_XAML_Object_Node, WT_Object_Node> {
public:
    using Object::Object;
    static constexpr xaml::Element element{"Object_Node"};

    WT_Result write_content(WT_XAML_File& file) const;
    WT_Result parseAttributeList(const xaml::Attribute_Map& map, WT_XAML_File& file);
};

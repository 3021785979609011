/*
 * Handles visibility, merge control, layers and object nodes. Visibility is queued as an object
 * while reading, and merge modes travel as words. Layers and nodes are named once: the file's
 * lists record which numbers are known, and later elements have the number alone.
 */
#include "dwf/XAML/attributes/state.h"

#include "dwf/XAML/reader/reader.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/keywords.h"

using namespace xaml;

namespace {

constexpr w2d::Keyword merge_modes[] = {{WT_Merge_Control::Opaque, "Opaque"},
                                        {WT_Merge_Control::Merge, "Merge"},
                                        {WT_Merge_Control::Transparent, "Transparent"}};

}  // namespace

void WT_XAML_Visibility::queue(bool visible, WT_XAML_File& file) {
    if (file.latest<WT_Visibility>(file.in_force().visibility()).visible() == visible) return;
    auto visibility = std::make_unique<WT_XAML_Visibility>(visible);
    // Set by hand, since no element is parsed for this object.
    visibility->materialized = true;
    file.object_list().insert(std::move(visibility));
}

void WT_XAML_Visibility::queue_for_drawable(bool visible, WT_XAML_File& file) {
    // The reader is told even if the visibility itself does not change and nothing gets queued.
    if (Reader* const reader = file.reader()) reader->shows_drawables = visible;
    queue(visible, file);
}

WT_Counted_String WT_XAML_Merge_Control::word(const WT_Merge_Control& control) {
    return w2d::word_for(merge_modes, control.value()).value_or("");
}

void WT_XAML_Merge_Control::set_word(WT_Merge_Control& control, const WT_Counted_String& word) {
    // A word that is unknown or not ASCII leaves the mode as it was.
    if (word.is_ascii()) control.set(w2d::value_for(merge_modes, word.ascii()).value_or(control.value()));
}

WT_Result WT_XAML_Layer::write_content(WT_XAML_File& file) const {
    // Layer 3 gets its "Name" the first time and is then listed, so its next element has just the
    // "Number" 3.
    if (!file.layer_list().layer_at_index(layer_number())) {
        write_value(file.w2x(), "Name", layer_name());
        file.layer_list().add_layer(*this);
    }
    write_value(file.w2x(), "Number", layer_number());
    return WT_Result::Success;
}

WT_Result WT_XAML_Layer::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    set_layer_number(value_of<int32_t>(map, "Number"));
    set(value_of<WT_Counted_String>(map, "Name"), file);
    return Object::parseAttributeList(map, file);
}

WT_Result WT_XAML_Object_Node::write_content(WT_XAML_File& file) const {
    // A node without a name is not listed, so a name that it gets later is still written.
    if (!name().empty() && !file.object_node_list().object_node_at_index(number())) {
        write_value(file.w2x(), "Name", name());
        file.object_node_list().add_object_node(*this);
    }
    write_value(file.w2x(), "Number", number());
    return WT_Result::Success;
}

WT_Result WT_XAML_Object_Node::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    // Without a "Number" the node is left as it was, even if there is a "Name".
    if (map.find("Number")) {
        const auto number = value_of<int32_t>(map, "Number");
        map.find("Name") ? set(file, number, value_of<WT_Counted_String>(map, "Name")) : set(file, number);
    }
    return Object::parseAttributeList(map, file);
}

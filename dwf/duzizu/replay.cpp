#include "dwf/duzizu/replay.h"

#include <utility>

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/drawables/object_stream.h"
#include "dwf/duzizu/drawables/text.h"

namespace w2d {
namespace {

bool is_framing(const WT_Object& object) {
    const WT_Object::WT_ID id = object.class_id();
    return id == WT_Object::DWF_Header_ID || id == WT_Object::End_Of_DWF_ID ||
           id == WT_Object::Compressed_Data_Moniker_ID || id == WT_Object::Directory_ID;
}

void take_attribute(const WT_Object& object, WT_Rendition& rendition) {
    switch (object.class_id()) {
#define WT_MEMBER(Name, field, id, bit) \
    case WT_Object::Name##_ID: rendition.field() = static_cast<const WT_##Name&>(object); return;
#define WT_PAGE_MEMBER(Name, field, id, bit) \
    case WT_Object::Name##_ID: rendition.page_group().field = static_cast<const WT_##Name&>(object); return;
#include "dwf/duzizu/classes.def"
        default: return;
    }
}

// A reader acts on all objects of an overpost, wherever that stands, but of a macro's own only on the fills.
void take_list(const WT_Object_Stream& list, WT_Rendition& rendition) {
    const bool macro = list.class_id() == WT_Object::Macro_Definition_ID;
    const WT_Fill fill = std::as_const(rendition).fill();
    for (size_t i = 0; i < list.count(); ++i) {
        const bool inert = macro && list[i].object_kind() == WT_Object::Attribute;
        if (!inert || list[i].class_id() == WT_Object::Fill_ID) take_effect(list[i], rendition);
    }
    if (macro) rendition.fill() = fill;
}

WT_Result replay_attribute(const WT_Object& attribute, WT_File& file) {
    WT_Rendition& wanted = file.wanted_rendition();
    if (attribute.class_id() == WT_Object::Font_ID) {
        // The file's transform may add a field that this font does not carry, whose value must be the one in force.
        take_effect(attribute, wanted);
        WT_TRY(wanted.font().serialize(file));
    } else {
        WT_TRY(attribute.serialize(file));
        take_effect(attribute, wanted);
    }
    // A delineation has seen to that itself, and knows what it does to the fill inside a macro.
    if (attribute.class_id() != WT_Object::Delineate_ID) take_effect(attribute, file.rendition());
    return WT_Result::Success;
}

}  // namespace

void take_effect(const WT_Object& object, WT_Rendition& rendition) {
    take_attribute(object, rendition);
    switch (object.class_id()) {
        case WT_Object::Fill_ID: return rendition.delineate().set(false);
        case WT_Object::Delineate_ID:
            if (rendition.delineate().delineate()) rendition.fill().set(false);
            return;
        case WT_Object::Line_Pattern_ID: rendition.dash_pattern() = WT_Dash_Pattern::null(); return;
        case WT_Object::Text_ID:
            if (const WT_Font* font = static_cast<const WT_Text&>(object).carried_font()) rendition.font() = *font;
            return;
        case WT_Object::Macro_Definition_ID:
        case WT_Object::Overpost_ID: return take_list(static_cast<const WT_Object_Stream&>(object), rendition);
        default: return;
    }
}

WT_Result replay(const WT_Object& object, WT_File& file) {
    if (is_framing(object)) return WT_Result::Success;
    if (object.object_kind() == WT_Object::Attribute) return replay_attribute(object, file);

    WT_Rendition& wanted = file.wanted_rendition();
    const WT_Object::WT_ID id = object.class_id();
    const bool is_text = id == WT_Object::Text_ID;
    const bool is_list = id == WT_Object::Macro_Definition_ID || id == WT_Object::Overpost_ID;
    const WT_Fill fill = std::as_const(wanted).fill();
    if (is_text) take_effect(object, wanted);
    WT_TRY(object.serialize(file));
    if (!object.materialized) return WT_Result::Success;
    // What follows must look as in the stream that it was read from. There the fill stayed, which a line or a macro
    // turns off for itself, and so did the attributes inside an overpost, unless that stood on a page.
    if (!fill.equals(std::as_const(wanted).fill())) wanted.fill() = fill;
    if (is_list && static_cast<const WT_Object_Stream&>(object).acts_outside()) take_effect(object, wanted);
    return WT_Result::Success;
}

void want_members(const WT_Rendition& from, uint32_t bits, WT_File& file) {
    WT_Rendition& wanted = file.wanted_rendition();
    wanted.take(from, bits);
    if (bits & WT_Rendition::Line_Style_Bit) wanted.line_style().cover(file.rendition().line_style());
}

}  // namespace w2d

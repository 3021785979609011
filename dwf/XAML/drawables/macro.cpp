/*
 * Writes macro definitions, overposts and macro draws, and reads them back. Definitions and
 * overposts go through `Object_Stream`, which serializes their objects into a memory file and puts
 * that into the element as Base64; `parseCData` undoes this. A definition is also registered in
 * the file's `Macros`, and has to be there before a macro draw can find it. The draw plays the
 * stored objects at each point through `expand`, and then writes an element that tells a reader
 * which names the played drawables took. `Macros` also holds the nesting depth, the count of
 * played drawables and the boxes that overposts have occupied.
 */
#include "dwf/XAML/drawables/macro.h"

#include <cmath>

#include "dwf/XAML/class_factory.h"
#include "dwf/XAML/limits.h"
#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/memory_file.h"
#include "dwf/XAML/reader/reader.h"
#include "dwf/duzizu/replay.h"
#include "dwfcore/Override.h"

using namespace xaml;
using DWFCore::Override;

namespace {

bool has_all(const Attribute_Map& map, std::initializer_list<std::string_view> names) {
    return std::ranges::all_of(names, [&](std::string_view name) { return map.find(name).has_value(); });
}

// Objects of the page's classes, as far as they can be played.
Macros::Objects copies_of(const WT_Object_Stream& list) {
    Macros::Objects copies;
    for (size_t i = 0; i < list.count(); ++i) {
        if (auto copy = copy_for_page(list[i])) copies.push_back(std::move(copy));
    }
    return copies;
}

void make_wanted(const WT_Object& attribute, WT_Rendition& wanted) {
    const WT_Object::WT_ID id = attribute.class_id();
    // These three are left out when objects are played, so a projection, URL or view inside a
    // macro or an overpost has no effect on the page.
    if (id == WT_Object::Projection_ID || id == WT_Object::Attribute_URL_ID || id == WT_Object::View_ID) return;
    w2d::take_effect(attribute, wanted);
}

WT_Result play(const Macros::Objects& objects, WT_XAML_File& file) {
    for (const auto& object : objects) {
        // Attributes only change what is wanted; nothing is written until a drawable that follows
        // is serialized.
        if (object->object_kind() == WT_Object::Attribute) {
            make_wanted(*object, file.wanted_rendition());
        } else {
            // Nested macro draws add to the same counter, so the limit holds for the whole tree of
            // draws under one point and not for each macro by itself.
            if (++file.macros().played > limits::macro_drawables) return WT_Result::Usage_Error;
            WT_TRY(object->serialize(file));
        }
    }
    return WT_Result::Success;
}

// The first object of that class in the stream.
WT_Result find_object(WT_XAML_Memory_File& stream, WT_Object::WT_ID id, std::unique_ptr<WT_Object>& object) {
    WT_TRY(stream.open());
    // Leaves it only its share.
    WT_TRY(stream.budget.keep(stream.budget.left() - limits::nested_stream_bytes));
    do {
        const WT_Result result = stream.read_and_dispatch_next();
        // Takes the object over from the stream, which must then forget it, or both would own it.
        // This comes before the check of `result`, so that an object left by a failed read is
        // freed as well.
        object.reset(stream.current_object());
        stream.set_current_object(nullptr);
        WT_TRY(result);
    } while (object->class_id() != id);
    return WT_Result::Success;
}

// A Canvas at each point. What the macro does to the attributes ends with the last of them.
WT_Result expand(Macros::Macro& macro, std::span<const WT_Logical_Point> points, WT_XAML_File& file) {
    Macros& macros = file.macros();
    // Both overrides are undone on leaving the method, whatever the result. While `playing` is
    // set, a draw of the same macro is refused, even one reached by way of another macro.
    const Override playing(macro.playing, true);
    const Override deeper(macros.depth, macros.depth + 1);
    // A macro scale of 200 with 100 scale units draws at double size. The sign is dropped, and
    // `WT_XAML_Macro_Draw::write` has already refused units of 0.
    const double scale = std::abs(1. * file.in_force().macro_scale().scale() / macro.scale_units);
    // The drawables pass through both transforms like any others, and so does the point that they are drawn around.
    const WT_Logical_Point zero;
    const WT_Point_Double origin = file.page_transform().transformToXaml(
        file.options.apply_transform ? zero.transform(file.options.transform) : zero);

    const auto draw_at = [&](WT_Logical_Point point) {
        // The outermost draw starts the count anew for each point. A nested one adds 1 per point,
        // so that points of a macro without drawables also use up the limit.
        macros.played = macros.depth == 1 ? 0 : macros.played + 1;
        const auto [x, y] = file.page_transform().transformToXaml(point);
        XamlCanvas canvas;
        // Scales around `origin` and moves it to the point. With scale 2, origin (10,500) and a
        // point at (300,200), the translation is (280,-800), and 2 * 10 + 280 = 300, 2 * 500 - 800
        // = 200.
        canvas.get<attr::RenderTransform>() =
            WT_Matrix2D({scale, 0, 0, 0, scale, 0, x - scale * origin.x, y - scale * origin.y, 1});
        return file.write_canvas(std::move(canvas),
                                 [&] { return file.without_side_file([&] { return play(macro.objects, file); }); });
    };
    // Both renditions are saved, the one in force and the wanted one, since playing changes both.
    const auto before = std::make_unique<std::array<WT_XAML_Rendition, 2>>();
    (*before)[0].take_attributes(file.in_force());
    (*before)[1].take_attributes(file.wanted());
    WT_Result result;
    // A failure ends the loop rather than the method, because the saved attributes have to be put
    // back in that case too.
    for (size_t i = 0; i < points.size() && result == WT_Result::Success; ++i) result = draw_at(points[i]);
    static_cast<WT_XAML_Rendition&>(file.rendition()).take_attributes((*before)[0]);
    static_cast<WT_XAML_Rendition&>(file.wanted_rendition()).take_attributes((*before)[1]);
    return result;
}

}  // namespace

void Macros::registerMacroDefinition(const WT_Macro_Definition& definition) {
    // The new entry starts with `playing` false. Entries of a `std::map` stay in place when others
    // are added, so a pointer from `findMacroDefinition` survives the definition of further
    // indices.
    m_macros[definition.index()] = {definition.scale_units(), copies_of(definition)};
}

Macros::Macro* Macros::findMacroDefinition(int32_t index) {
    const auto found = m_macros.find(index);
    return found == m_macros.end() ? nullptr : &found->second;
}

bool Macros::isOverpostBoxFree(const WT_Logical_Box& box) const {
    // No box is wider than `m_widest_box`, so one that starts further left than this ends before
    // `box` begins. With a widest box of 50 and `box` starting at 100, a left edge of 49 reaches
    // 99 at most.
    for (auto next = m_boxes.lower_bound(box.min.x - m_widest_box); next != m_boxes.end() && next->first <= box.max.x;
         ++next) {
        const WT_Logical_Box& taken = next->second;
        if (box.min.x <= taken.max.x && box.min.y <= taken.max.y && box.max.y >= taken.min.y) return false;
    }
    return true;
}

void Macros::addOverpostBox(const WT_Logical_Box& box) {
    m_boxes.emplace(box.min.x, box);
    // In 64 bits, since the distance between two 32-bit coordinates may not fit into 32.
    m_widest_box = std::max(m_widest_box, int64_t{box.max.x} - box.min.x);
}

template <class Self, class Plain>
WT_Result Object_Stream<Self, Plain>::write_stream(WT_XAML_File& file, std::string_view head) const {
    WT_XAML_Memory_File stream;
    WT_TRY(stream.open());
    stream.list_depth = 1;
    stream.in_macro = std::same_as<Plain, WT_Macro_Definition>;
    // The objects are transformed as the page is. Its font has been already.
    stream.options.apply_transform = file.options.apply_transform;
    stream.options.transform = file.options.transform;
    stream.rendition().font().follow_transform(stream);
    // `head` opens the parenthesis that is closed below. The call between them is qualified, so it
    // runs the base class's `serialize` and not an override of it.
    WT_TRY(stream.write(head));
    WT_TRY(this->WT_Object_Stream::serialize(stream));
    WT_TRY(stream.write(')'));
    // Has to come before `bytes()` is read. The stream is complete before the element is begun, so
    // a failure up to here leaves no element behind.
    WT_TRY(stream.flush());
    return file.write_element(Self::element, [&] {
        const WT_Result result = this->self().write_content(file);
        file.w2x().addCData(to_base64(stream.bytes()));
        return result;
    });
}

template <class Self, class Plain>
WT_Result Object_Stream<Self, Plain>::parseCData(std::string_view text, WT_XAML_File& file) {
    this->materialized = true;
    const std::vector<uint8_t> bytes = from_base64(text);
    WT_XAML_Memory_File stream(bytes);
    std::unique_ptr<WT_Object> object;
    const WT_Result result = find_object(stream, this->class_id(), object);
    // The cost is charged before `result` is looked at, so a stream that fails is paid for like
    // any other.
    if (Reader* const reader = file.reader()) {
        // The stream may be compressed once more, so its text does not tell what it has cost.
        const size_t bytes = limits::cost_per_nested_byte * stream.bytes_consumed();
        reader->side_parser().spend(limits::cost_per_stream + bytes);
        reader->pay_for_work(limits::work_per_stream + bytes);
        reader->side_parser().charge(stream.budget.held());
    }
    WT_TRY(result);

    // The objects have one owner at any time, should memory run out.
    auto& found = static_cast<Plain&>(*object);
    this->owns_objects = false;
    for (size_t i = 0; i < found.count(); ++i) WT_TRY(this->add(&found[i]));
    // Until here `found` has kept its ownership flag while this list had none. The exchange passes
    // it on in one step, once all objects are in the list.
    std::swap(this->owns_objects, found.owns_objects);
    return WT_Result::Success;
}

// The template's methods are defined in this file and only declared in the header, so each class
// that uses them needs its instantiation here.
template class xaml::Object_Stream<WT_XAML_Macro_Definition, WT_Macro_Definition>;
template class xaml::Object_Stream<WT_XAML_Overpost, WT_Overpost>;

WT_Result WT_XAML_Macro_Definition::write(WT_XAML_File& file) const {
    file.wanted_rendition().fill().set(false);
    WT_TRY(sync_without_markup(file, WT_Rendition::All_Bits));
    // For index 7 and 100 scale units the stream begins with `(Macro 7 100 `, and the objects
    // follow.
    WT_TRY(write_stream(file, "(Macro " + std::to_string(index()) + ' ' + std::to_string(scale_units()) + ' '));
    // Only after the element has been written, so that a definition that failed cannot be drawn.
    file.macros().registerMacroDefinition(*this);
    return WT_Result::Success;
}

WT_Result WT_XAML_Macro_Definition::write_content(WT_XAML_File& file) const {
    write_value(file.w2x(), "Index", index());
    write_value(file.w2x(), "Scale", scale_units());
    return WT_Result::Success;
}

WT_Result WT_XAML_Macro_Definition::parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
    if (!has_all(map, {"Index", "Scale"})) return WT_Result::Corrupt_Data;
    WT_Macro_Definition::operator=({value_of<uint16_t>(map, "Index"), value_of<int32_t>(map, "Scale")});
    return WT_Result::Success;
}

WT_Result WT_XAML_Overpost::write(WT_XAML_File& file) const {
    WT_TRY(sync_without_markup(file, WT_Rendition::All_Bits));
    const auto word = [](bool flag) { return flag ? " True" : " False"; };
    const std::string mode = enum_to_string(accept_mode());
    WT_TRY(write_stream(file, "(Overpost " + mode + word(render_entities()) + word(add_extents()) + ' '));
    file.take_name();
    return WT_Result::Success;
}

WT_Result WT_XAML_Overpost::write_content(WT_XAML_File& file) const {
    write_value(file.w2x(), "Mode", accept_mode());
    write_value(file.w2x(), "Render", render_entities());
    write_value(file.w2x(), "Extent", add_extents());
    // The visibility in force goes into the element, and `parseAttributeList` queues it again. It
    // may be missing there, unlike the other three.
    write_value(file.w2x(), "Visible", file.in_force().visibility().visible());
    return WT_Result::Success;
}

WT_Result WT_XAML_Overpost::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (!has_all(map, {"Mode", "Render", "Extent"})) return WT_Result::Corrupt_Data;
    WT_Overpost::operator=(
        {value_of<int32_t>(map, "Mode"), value_of<bool>(map, "Render"), value_of<bool>(map, "Extent")});
    if (map.find("Visible")) WT_XAML_Visibility::queue(value_of<bool>(map, "Visible"), file);
    return WT_Result::Success;
}

WT_Result WT_XAML_Overpost::play(WT_XAML_File& file) const {
    // The mode may come straight from a file, where any integer can stand, so it is checked before
    // anything is written.
    if (accept_mode() < All || accept_mode() > First_Fit) return WT_Result::Internal_Error;
    return file.guarded([&]() -> WT_Result {
        for (const auto& object : copies_of(*this)) {
            if (object->object_kind() == Attribute) {
                // Attributes take effect in their place in the list, and so apply to the drawables
                // after them.
                make_wanted(*object, file.wanted_rendition());
                continue;
            }
            const WT_Logical_Box box = static_cast<WT_Drawable&>(*object).bounds(&file);
            const bool fits = accept_mode() != All && file.macros().isOverpostBoxFree(box);
            if (accept_mode() == All_Fit && !fits) continue;
            if (add_extents()) file.macros().addOverpostBox(box);
            WT_TRY(object->serialize(file));
            if (accept_mode() == First_Fit && fits) break;
        }
        return file.flush_deferred_drawable();
    });
}

WT_Result WT_XAML_Macro_Draw::write(WT_XAML_File& file) const {
    if (count() == 0) return WT_Result::Success;
    WT_TRY(sync_without_markup(file, WT_Rendition::All_Bits));
    // The index is taken from the rendition in force, which is up to date only after the sync
    // above.
    Macros::Macro* const macro = file.macros().findMacroDefinition(file.in_force().macro_index().index());
    // `expand` relies on these checks: it divides by the scale units and takes it for granted that
    // the macro is not being played already.
    if (!macro || macro->scale_units == 0 || macro->playing || file.macros().depth == limits::macro_depth) {
        return WT_Result::Usage_Error;
    }

    // Read before `expand`, since the played drawables take names of their own. `refName` and
    // `End` thus enclose them: the first name before playing, the object count after it.
    const std::string first_name = file.nameString();
    const w2d::Outgoing_Points outgoing(file, *this);
    WT_Result result = expand(*macro, outgoing.points(), file);
    // After a failure too, or a reader would take what has been drawn for objects of their own.
    result.keep_first(file.write_element(element, [&] {
        std::string text;
        // The points (1,2) and (3,4) become `1,2 3,4`, from which `parseAttributeList` reads four
        // numbers and makes two points.
        for (const auto [x, y] : outgoing.points())
            text += (text.empty() ? "" : " ") + std::to_string(x) + ',' + std::to_string(y);
        file.w2x().addAttribute("refName", first_name);
        write_value(file.w2x(), "End", file.object_count());
        file.w2x().addAttribute("Points", text);
        return WT_Result();
    }));
    return result;
}

WT_Result WT_XAML_Macro_Draw::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    if (map.empty()) return WT_Result::Success;
    if (!has_all(map, {"Points", "End"})) return WT_Result::Corrupt_Data;
    const std::vector<double> numbers = numbers_in(*map.find("Points"));
    // Each point takes two numbers, so an odd count leaves a coordinate without its partner, and
    // the loop below would read past the end.
    if (numbers.size() % 2 != 0) return WT_Result::Internal_Error;
    const double* next = numbers.data();
    for (WT_Logical_Point& point : overwrite(numbers.size() / 2)) {
        point = {round_i32(next[0]), round_i32(next[1])};
        next += 2;
    }
    if (Reader* const reader = file.reader()) {
        // The drawables up to `End` are the played copies. The reader passes over them, as this
        // object already stands for them all.
        reader->skip_below(Turn().of_name(*map.find("End")));
        WT_XAML_Visibility::queue(reader->shows_drawables, file);
    }
    materialized = true;
    return WT_Result::Success;
}

/*
 * Reads and writes the box a viewer shows first and the named boxes it may refer to. A named view
 * is transformed as it is read, then stored by its callback in the drawing info of the rendition,
 * where a later view that gives only a name looks up its box. On output a box stays untransformed
 * until the moment it is written. Each named view carries a mark that it has been written, so the
 * list, and a view that refers to it by name, can both ask for its definition without writing it
 * twice.
 */
#include "dwf/duzizu/navigation/view.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

WT_Logical_Box transformed(const WT_Logical_Box& box, const WT_File_Options& options) {
    if (!options.apply_transform) return box;
    return {box.min.transform(options.transform), box.max.transform(options.transform)};
}

// As a stream has it: transformed, and the lesser corner first.
WT_Logical_Box for_writing(const WT_Logical_Box& box, const WT_File_Options& options) {
    // The corners are sorted after the transform, because a turn or a negative scale can swap
    // them. Each axis is sorted by itself: (5, 0) and (2, 9) become (2, 0) and (5, 9).
    const auto [a, b] = transformed(box, options);
    return {{std::min(a.x, b.x), std::min(a.y, b.y)}, {std::max(a.x, b.x), std::max(a.y, b.y)}};
}

// Unlike all other points, those of a named view are first moved and then scaled, and never turned.
WT_Logical_Point moved_and_scaled(WT_Logical_Point point, const WT_Transform& transform) {
    // The order matters: x = 10 with a translation of 5 and a scale of 2 gives 30, whereas scaling
    // first would give 25. The sum is formed in double so that it cannot overflow an int32_t.
    return {trunc_i32((double(point.x) + transform.translation.x) * transform.x_scale),
            trunc_i32((double(point.y) + transform.translation.y) * transform.y_scale)};
}

WT_Named_View_List& named_views(WT_Rendition& rendition) { return rendition.drawing_info().edit<WT_Named_View_List>(); }

}  // namespace

WT_View& WT_View::operator=(const WT_View& other) {
    if (this == &other) return *this;
    m_box = other.m_box;
    m_name = other.m_name;
    // A default box stands for one that is not known. A view read by name has had its box filled
    // in, so what is assigned from it is normally written as a box.
    m_named = other.m_named && other.m_box == WT_Logical_Box();
    return *this;
}

WT_Result WT_View::read(const WT_Opcode& opcode, WT_File& file) {
    uint8_t first = 0;
    WT_TRY(file.peek_past_blanks(first));
    // A quote or a brace starts a name, and anything else is read as a box. The byte is only
    // peeked at, so the reader chosen here still gets it.
    m_named = first == '\'' || first == '"' || first == '{';
    m_box = {};
    WT_TRY(m_named ? read_name(file) : file.read_text(m_box));
    // The box of a named view was transformed when that was read.
    if (!m_named) m_box = transformed(m_box, file.options);
    return opcode.skip_past_matching_paren(file);
}

// The definition must come before the reference: a name that is not yet in the list, or whose view
// has no box, makes the data corrupt. An empty name is accepted and leaves the default box.
WT_Result WT_View::read_name(WT_File& file) {
    const WT_Named_View_List& views = named_views(file.rendition());
    if (views.is_empty()) return WT_Result::Corrupt_Data;
    WT_TRY(m_name.read_operands(file));
    if (m_name.empty()) return WT_Result::Success;
    const WT_Named_View* view = views.find_named_view(m_name);
    if (!view || !view->box()) return WT_Result::Corrupt_Data;
    m_box = *view->box();
    return WT_Result::Success;
}

WT_Result WT_View::serialize(WT_File& file) const {
    if (m_named) return write_ascii(file, preamble, new_line, "(View ", quoted(m_name), ')');
    return write_ascii(file, preamble, new_line, "(View ", for_writing(m_box, file.options), ')');
}

WT_Result WT_View::sync(WT_File& file) const {
    if (!m_named) return WT_Attribute_Of::sync(file);
    const WT_Named_View* definition = named_views(file.wanted_rendition()).find_named_view(m_name);
    if (!definition || !definition->box()) return WT_Result::Named_View_Not_Found;

    WT_View& shown = current<WT_View>(file);
    // Boxes are compared, not names, so a second name for the box already shown writes nothing.
    if (shown.m_box == *definition->box()) return WT_Result::Success;
    // This does nothing if the definition is already written. Otherwise it has to precede the
    // reference, since read_name rejects a name it does not know.
    WT_TRY(definition->serialize(file));
    // The fields are set one by one because assigning this view would bring its own box, which may
    // be unset, instead of that of the definition.
    shown.m_box = *definition->box();
    shown.m_name = m_name;
    return serialize(file);
}

WT_Named_View& WT_Named_View::operator=(const WT_Named_View& other) {
    // Assigning equal contents keeps the written mark, so the definition is not repeated. Any real
    // change ends in set_name, which clears it.
    if (m_box && m_box == other.m_box && m_name == other.m_name) return *this;
    m_box = other.m_box;
    set_name(other.m_name);
    return *this;
}

void WT_Named_View::set(const WT_Logical_Box& box) {
    m_box = box;
    m_written = false;
}

void WT_Named_View::set_name(const WT_Counted_String& name) {
    m_name = name;
    m_written = false;
}

WT_Result WT_Named_View::read(const WT_Opcode& opcode, WT_File& file) {
    WT_Logical_Box box;
    // The box goes through a local and replaces the old one only after a successful read, but the
    // name is read in place. The call of set below clears the written mark for both.
    WT_TRY(read_ascii(file, box, m_name, closing(opcode)));
    if (file.options.apply_transform) {
        box = {moved_and_scaled(box.min, file.options.transform), moved_and_scaled(box.max, file.options.transform)};
    }
    set(box);
    return WT_Result::Success;
}

WT_Result WT_Named_View::serialize(WT_File& file) const {
    if (m_written) return WT_Result::Success;
    if (!m_box) return WT_Result::Usage_Error;
    const WT_Logical_Box box = for_writing(*m_box, file.options);
    WT_TRY(preamble(file));
    // A view that was waiting in the preamble may have had this definition written.
    if (!m_written) WT_TRY(write_ascii(file, new_line, "(NamedView ", box, ' ', m_name, ')'));
    m_written = true;
    return WT_Result::Success;
}

WT_Result WT_Named_View::default_callback(WT_Named_View& view, WT_File& file) {
    // The budget is charged before the view is kept, so a refused view never enters the list. The
    // name is counted a second time for the key in the map.
    WT_TRY(file.budget.keep(sizeof view + sizeof view.m_name + view.m_name.footprint()));
    named_views(file.rendition()).add_named_view(view);
    return WT_Result::Success;
}

WT_Named_View_List& WT_Named_View_List::operator=(const WT_Named_View_List& other) {
    if (this == &other) return *this;
    remove_all();
    // Lookups find the first of several equal names, so reversing changes which one that is: A1,
    // B, A2 is copied as A2, B, A1, and A then means A2.
    for (const WT_Named_View& view : other.items() | std::views::reverse) add_named_view(view);
    return *this;
}

const WT_Named_View* WT_Named_View_List::find_named_view(const WT_Counted_String& name) const {
    const auto found = m_by_name.find(name);
    return found == m_by_name.end() ? nullptr : found->second;
}

void WT_Named_View_List::add_named_view(const WT_Named_View& view) {
    // The view is appended even if its name is taken, but try_emplace keeps the earlier entry. The
    // map points into m_views, so a stored view must not move while it is listed.
    m_by_name.try_emplace(view.name(), &m_views.add(view));
}

void WT_Named_View_List::remove_all() {
    m_by_name.clear();
    m_views.remove_all();
}

void WT_Named_View_List::forget_written() {
    for (WT_Named_View& view : m_views.items()) view.forget_written();
}

WT_Result WT_Named_View_List::serialize(WT_File& file) const {
    WT_TRY(preamble(file));
    for (const WT_Named_View& view : items()) WT_TRY(view.serialize(file));
    return WT_Result::Success;
}

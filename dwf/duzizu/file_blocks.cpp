// The directory of blocks, the two modes that begin with it, and the copying between files.

#include <map>

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/drawables/origin.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/duzizu/replay.h"
#include "dwf/duzizu/stream/header.h"

using namespace w2d;

namespace {

// Whether the object's own writer would drop or change what it shows, and yet succeed.
bool would_be_lost(const WT_Object& object, const WT_File& target) {
    switch (object.class_id()) {
        case WT_Object::Gouraud_Polytriangle_ID: return !targets_package(target);
        case WT_Object::Marker_Size_ID: return targets_macros(target);
        case WT_Object::Viewport_ID: {
            const WT_Contour_Set* contours = static_cast<const WT_Viewport&>(object).contour();
            return contours && contours->contour_count() > 1 &&
                   target.options.target_version < first_version_with_contour_sets;
        }
        default: return false;
    }
}

WT_Result copy_objects(WT_File& source, WT_File& target) {
    WT_Result result;
    while (result == WT_Result::Success) result = source.read_and_dispatch_next_into(target);
    for (WT_Rendition* rendition : {&target.rendition(), &target.wanted_rendition()}) {
        rendition->drawing_info() = source.rendition().drawing_info();
        rendition->plot_info() = source.rendition().plot_info();
    }
    return result == WT_Result::End_Of_Drawing ? target.note_failure(WT_Result::Success) : result;
}

WT_Result copy_bytes(WT_File& source, size_t count, WT_File& target) {
    while (count > 0) {
        WT_TRY(source.input().require(1));
        const std::span<const uint8_t> bytes = source.input().bytes();
        const size_t part = std::min(count, bytes.size());
        WT_TRY(target.write_uncompressed({reinterpret_cast<const char*>(bytes.data()), part}));
        source.input().consume(part);
        count -= part;
    }
    return WT_Result::Success;
}

// Reads what lies before `end`, to learn what is in force there. It uses the stream actions of `source`, but none of
// its state, and none of the application's other actions.
WT_Result read_up_to(int64_t end, WT_File& source, WT_File& reader) {
    struct Stretch {
        WT_File& source;
        int64_t left;
    } stretch{source, end + 1};  // a number ends only at the byte behind it
    reader.host = &stretch;
    reader.stream_open_callback = [](WT_File& file) { return file.set_stream_user_data(&file), WT_Result(); };
    reader.stream_close_callback = [](WT_File& file) { return file.set_stream_user_data(nullptr), WT_Result(); };
    reader.stream_read_callback = [](WT_File& file, size_t wanted, size_t& got, void* buffer) -> WT_Result {
        auto& [source, left] = *static_cast<Stretch*>(file.host);
        if (left <= 0) return WT_Result::End_Of_Stream;
        WT_TRY(source.stream_read_callback(source, std::min<uint64_t>(wanted, left), got, buffer));
        left -= got;
        return WT_Result::Success;
    };
    reader.stream_seek_callback = [](WT_File& file, int64_t distance, int64_t& moved) {
        auto& [source, left] = *static_cast<Stretch*>(file.host);
        const WT_Result result = source.stream_seek_callback(source, distance, moved);
        left -= moved;
        return result;
    };
    reader.options.dictionary = source.options.dictionary;
    reader.options.stored_bytes = source.options.stored_bytes;
    reader.set_file_mode(WT_File::Read);
    WT_TRY(source.seek_to(0));
    WT_TRY(reader.open());
    WT_Result result;
    while (result == WT_Result::Success) result = reader.read_and_dispatch_next();
    // Behind damage a block has only what came before that. But a limit must not change what it shows.
    return result == WT_Result::Out_Of_Memory ? result : WT_Result();
}

// Under just the numbers that they have in the list.
WT_Result define_links(const WT_URL_List& links, WT_File& target) {
    WT_URL_List& known = target.wanted_rendition().url_list();
    known = links;
    WT_TRY(write_ascii(target, new_line, "(URL"));
    for (const WT_URL_Item& link : links.items()) {
        WT_TRY(write_ascii(target, " (", link.index(), ' ', link.address(), ' ', link.friendly_name(), ')'));
        known.set_emitted(link.index());
    }
    return target.write(')');
}

// What the bytes of a block that begins where `reader` stands count on: attributes, the layers and links that they only
// name by number, and the point that their steps start from.
WT_Result write_lead_in(WT_File& reader, WT_File& target) {
    constexpr uint32_t defined = WT_Rendition::Layer_Bit | WT_Rendition::URL_Bit;
    constexpr uint32_t plain = WT_Rendition::All_Bits & ~WT_Rendition::BlockRef_Bit & ~defined;
    const WT_Rendition& in_force = reader.rendition();
    want_members(in_force, plain, target);
    WT_TRY(sync(target, plain));
    // Black counts as said too: a stream that names no background may be shown on white.
    const WT_Rendition_Page_Group& page = reader.rendition().page_group();
    if (page.changed & WT_Rendition_Page_Group::Background_Bit) WT_TRY(replay(page.background, target));

    for (const auto& [number, layer] : reader.layer_list().by_number()) WT_TRY(layer.serialize(target));
    if (!reader.layer_list().is_empty()) WT_TRY(replay(in_force.layer(), target));
    if (const WT_URL_List& links = reader.rendition().url_list(); !links.is_empty()) {
        WT_TRY(define_links(links, target));
        WT_TRY(replay(in_force.url(), target));
    }
    if (reader.last_point() == target.last_point()) return WT_Result::Success;
    return WT_Origin(reader.last_point()).serialize(target);
}

WT_Result copy_block(WT_File& source, const WT_BlockRef& entry, WT_File& target) {
    int64_t position = 0;
    WT_TRY(source.tell(position));
    WT_File reader;
    WT_Result result = read_up_to(entry.file_offset, source, reader);
    if (result == WT_Result::Success) result = source.seek_to(entry.file_offset);
    // From 6.00 on there is no background, and some of the bytes mean something else.
    const int32_t wanted = target.options.target_version;
    const Override version(target.options.target_version, targets_package(target) ? source.stream_version() : wanted);
    target.set_file_mode(WT_File::Write);
    if (result == WT_Result::Success) result = target.open();
    if (result == WT_Result::Success) {
        result = write_lead_in(reader, target);
        if (result == WT_Result::Success) result = copy_bytes(source, entry.block_size, target);
        result.keep_first(target.close());
    }
    result.keep_first(source.seek_to(position));
    return result;
}

WT_Result or_open_failed(WT_Result result) {
    return result == WT_Result::Success ? result : WT_Result(WT_Result::Open_Failed);
}

// Reads the directory that must begin here.
WT_Result read_directory(WT_File& file, WT_Directory& directory) {
    WT_Opcode opcode;
    WT_TRY(opcode.read_opcode(file));
    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    if (binary ? opcode.number() != directory.opcodes.numbers[0] : opcode.token() != directory.opcodes.tokens[0]) {
        return WT_Result::Open_Failed;
    }
    return directory.read_operands(opcode, file);
}

// Whether a directory and the end are all that follows, so that writing from here loses nothing.
bool at_last_directory(WT_File& file) {
    WT_Directory directory;
    WT_Opcode next;
    const Override level(file.nesting_level, 0);
    return read_directory(file, directory) == WT_Result::Success && next.read_opcode(file) == WT_Result::Success &&
           next.token() == WT_End_Of_DWF::opcodes.tokens[0];
}

}  // namespace

WT_Result WT_File::read_next_object_into(WT_File& other) {
    WT_TRY(read_next_object());
    return guarded([&] { return copy_current_object(other); });
}

// It goes by the object, not by this file's rendition, which the application's actions need not keep up.
WT_Result WT_File::copy_current_object(WT_File& target) {
    const WT_Object& object = *current_object();
    const WT_Object::WT_ID id = object.class_id();
    if (std::exchange(target.m_copy_source, this) != this || id == WT_Object::DWF_Header_ID) {
        // The source counts on the attributes that it has so far, such as the palette of its version.
        want_members(rendition(), WT_Rendition::All_Bits & ~WT_Rendition::BlockRef_Bit, target);
    }
    // The attributes end up in the target's renditions, where an incarnation must name one thing only.
    target.next_incarnation = next_incarnation = std::max(next_incarnation, target.next_incarnation);

    if (would_be_lost(object, target)) return WT_Result::Usage_Error;
    // Text has no relative points for an origin to act on.
    if (id == WT_Object::Origin_ID && !target.options.allow_binary_data) return WT_Result::Success;
    WT_TRY(replay(object, target));
    if (id != WT_Object::Color_Map_ID || stream_version() >= first_version_with_background) return WT_Result::Success;
    const auto& map = static_cast<const WT_Color_Map&>(object);
    return map.size() > 0 ? replay(WT_Background(WT_Color(map[0])), target) : WT_Result();
}

WT_Result WT_File::read_and_dispatch_next_into(WT_File& other) {
    WT_TRY(read_next_object_into(other));
    return guarded([this] { return current_object()->process(*this); });
}

WT_Result WT_File::copy_objects_from(WT_File& source) {
    if (!is_writing()) return WT_Result::Usage_Error;
    if (options.target_version < first_directory_version) return WT_Result::Internal_Error;
    WT_File reader;
    reader.set_filename(source.filename());
    reader.set_file_mode(Read);
    WT_TRY(reader.open());
    WT_Result result = guarded([&] { return copy_objects(reader, *this); });
    result.keep_first(reader.close());
    return result;
}

WT_Result WT_File::copy_blocks_into(WT_File& other, const WT_BlockRef& block) {
    if (m_mode != Block_Read && m_mode != Block_Append) return WT_Result::Usage_Error;
    if (options.target_version < first_directory_version) return WT_Result::Internal_Error;
    for (const WT_BlockRef& entry : m_directory->items()) {
        if (entry == block) WT_TRY(guarded([&] { return copy_block(*this, entry, other); }));
    }
    return WT_Result::Success;
}

WT_Result WT_File::set_block_size(int64_t position) {
    if (m_directory->is_empty()) return WT_Result::Success;
    WT_BlockRef& last = (*m_directory)[m_directory->count() - 1];
    last.block_size = static_cast<uint32_t>(position - last.file_offset);
    return WT_Result::Success;
}

WT_Result WT_File::find_end_tail(End_Tail& tail) {
    // What follows the directory's closing bracket. The longest is that of a stream written through a text-mode file.
    constexpr std::string_view ends[] = {"\r\r\n(EndOfDWF)\r\r\n", "\r\n(EndOfDWF)\r\n", "(EndOfDWF)\r\n"};
    constexpr int64_t text_offset_bytes = 11;

    int64_t position = 0, size = 0;
    std::string last(ends[0].size() + 1, 0);
    WT_TRY(or_open_failed(tell(position)));
    WT_TRY(or_open_failed(seek_to_end(size)));
    WT_TRY(or_open_failed(seek_to(size - std::ssize(last))));
    WT_TRY(or_open_failed(read(last.size(), last.data())));
    tail = {};
    for (const std::string_view end : ends) {
        const char bracket = last[last.size() - end.size() - 1];
        if (!last.ends_with(end) || (bracket != ')' && bracket != '}')) continue;
        tail.binary = bracket == '}';
        tail.step_back = std::ssize(end) + 1 + (tail.binary ? int64_t{sizeof(uint32_t)} : text_offset_bytes);
    }
    return or_open_failed(seek_to(position));
}

WT_Result WT_File::seek_to_directory() { return seek_to(m_directory->file_offset()); }

WT_Result WT_File::load_directory_from_tail() {
    WT_TRY(read_next_object());
    if (options.target_version < first_directory_version) return WT_Result::Open_Failed;
    End_Tail tail;
    WT_TRY(find_end_tail(tail));
    options.allow_binary_data = tail.binary;

    int64_t size = 0;
    uint32_t offset = 0;
    WT_TRY(or_open_failed(seek_to_end(size)));
    WT_TRY(or_open_failed(seek_to(size - tail.step_back)));
    WT_TRY(tail.binary ? read(offset) : read_text(offset));
    WT_TRY(or_open_failed(seek_to(offset)));
    WT_TRY(read_directory(*this, *m_directory));
    return seek_to_directory();
}

WT_Result WT_File::read_all_and_load_directory() {
    if (m_mode != Block_Append) return WT_Result::Usage_Error;
    std::map<int64_t, bool> binary_by_end;  // of each block reference in the stream
    WT_Result result;
    while ((result = read_and_dispatch_next()) == WT_Result::Success) {
        if (current_object()->class_id() != WT_Object::BlockRef_ID) continue;
        int64_t end = 0;
        WT_TRY(tell(end));
        binary_by_end[end] = m_opcode.type() == WT_Opcode::Extended_Binary;
    }
    if (result != WT_Result::End_Of_Drawing || options.target_version < first_directory_version) {
        return WT_Result::Open_Failed;
    }
    WT_TRY(seek_to_directory());
    if (!at_last_directory(*this)) return WT_Result::Open_Failed;

    for (WT_BlockRef& entry : m_directory->items()) {
        if (const auto found = binary_by_end.upper_bound(entry.file_offset); found != binary_by_end.end()) {
            entry.layout = {found->second, tab_level, static_cast<size_t>(found->first - entry.file_offset)};
        }
    }
    // What is appended has the attributes that are wanted, and its links take numbers that are still free.
    wanted_rendition().changed |= wanted_rendition().differences(rendition()) & WT_Rendition::All_Bits;
    wanted_rendition().url_list() = rendition().url_list();
    wanted_rendition().drawing_info().forget_written();

    End_Tail tail;
    WT_TRY(find_end_tail(tail));
    options.allow_binary_data = tail.binary;
    return seek_to_directory();
}

WT_Result WT_File::cover_old_end() {
    int64_t end = 0, size = 0;
    WT_TRY(tell(end));
    WT_TRY(seek_to_end(size));
    if (size <= end) return WT_Result::Success;
    WT_TRY(seek_to_directory());
    for (; end < size; ++end) WT_TRY(write(' '));
    return write_ascii(*this, *m_directory, WT_End_Of_DWF());
}

WT_Result WT_File::rewrite_block_references() {
    for (const WT_BlockRef& entry : m_directory->items()) {
        if (!entry.layout) continue;
        const Override form(options.allow_binary_data, entry.layout->binary);
        const Override indentation(tab_level, entry.layout->tab_level);
        std::string opcode;
        WT_TRY(capture(opcode, [&] { return entry.serialize_fields(*this, false, true); }));
        if (opcode.size() != entry.layout->length) continue;
        WT_TRY(seek_to(entry.file_offset));
        WT_TRY(write_uncompressed(opcode));
    }
    int64_t end = 0;
    return seek_to_end(end);
}

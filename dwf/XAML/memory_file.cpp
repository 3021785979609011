/*
 * Turns the callbacks of a file object into virtual calls, and builds on that a file that lives in
 * memory. The constructor points the callbacks at small functions that cast the file and call its
 * member; a `process_` function that is not overridden passes its object on to the default action.
 * Reads and seeks share one position in the source, while writes append to a separate buffer.
 */
#include "dwf/XAML/memory_file.h"

#include <algorithm>

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

namespace {

// The action that calls a virtual function of the file, for the streams and for the objects.
template <auto function, class... Arguments>
WT_Result stream_action(WT_File& file, Arguments... arguments) {
    // The cast is unchecked, so these actions may be installed in a `WT_XAML_Virtual_File` and in
    // nothing else.
    return (static_cast<WT_XAML_Virtual_File&>(file).*function)(arguments...);
}

template <auto function, class Object>
WT_Result object_action(Object& object, WT_File& file) {
    return stream_action<function, Object&>(file, object);
}

const WT_Object_Actions& default_actions() {
    // A separate set, since the callbacks of the file itself lead back to the virtual functions
    // and would recurse without end.
    static const WT_Object_Actions actions;
    return actions;
}

}  // namespace

WT_XAML_Virtual_File::WT_XAML_Virtual_File() {
    using File = WT_XAML_Virtual_File;
#define WT_CLASS(Name, field, id, kind) field##_callback = object_action<&File::process_##field>;
#include "dwf/duzizu/classes.def"
    drawing_info_callback = object_action<&File::process_drawing_info>;

    // `m_defaults` has copied the former callbacks by now, as member initializers run before this
    // body. Otherwise the base `stream_` functions would call themselves.
    stream_open_callback = stream_action<&File::stream_open>;
    stream_close_callback = stream_action<&File::stream_close>;
    stream_read_callback = stream_action<&File::stream_read, size_t, size_t&, void*>;
    stream_write_callback = stream_action<&File::stream_write, size_t, const void*>;
    stream_seek_callback = stream_action<&File::stream_seek, int64_t, int64_t&>;
    stream_end_seek_callback = stream_action<&File::stream_end_seek>;
    stream_tell_callback = stream_action<&File::stream_tell, int64_t&>;
}

#define WT_CLASS(Name, field, id, kind)                                  \
    WT_Result WT_XAML_Virtual_File::process_##field(WT_##Name& object) { \
        return default_actions().field##_callback(object, *this);        \
    }
#include "dwf/duzizu/classes.def"

WT_Result WT_XAML_Virtual_File::process_drawing_info(WT_Drawing_Info& object) {
    return default_actions().drawing_info_callback(object, *this);
}

WT_Result WT_XAML_Memory_File::stream_open() {
    if (file_mode() == Read) {
        options.deferred_delete = true;
        set_stream_user_data(this);
    } else if (file_mode() == Write) {
        // The user data stays null, so that `close` writes no end.
        options.allow_data_compression = options.allow_binary_data = options.allow_drawable_merging = false;
    } else {
        return WT_Result::Internal_Error;
    }
    return WT_Result::Success;
}

WT_Result WT_XAML_Memory_File::stream_close() {
    set_stream_user_data(nullptr);
    return WT_Result::Success;
}

WT_Result WT_XAML_Memory_File::stream_read(size_t wanted, size_t& got, void* buffer) {
    WT_TRY(require(Read));
    // With 10 bytes, position 8 and 4 wanted, `got` is 2; the next call gets 0 and reports the
    // end.
    got = std::min(wanted, m_source.size() - m_position);
    std::copy_n(m_source.begin() + m_position, got, static_cast<uint8_t*>(buffer));
    m_position += got;
    return got > 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
}

WT_Result WT_XAML_Memory_File::stream_write(size_t count, const void* bytes) {
    WT_TRY(require(Write));
    const auto* const first = static_cast<const uint8_t*>(bytes);
    // Growth can move the buffer, so a span from `bytes` must not be kept across a write.
    m_written.insert(m_written.end(), first, first + count);
    return WT_Result::Success;
}

WT_Result WT_XAML_Memory_File::stream_seek(int64_t distance, int64_t& moved) {
    WT_TRY(require(Read));
    // Keeps the position between 0 and the size, on which the subtraction in `stream_read` relies.
    // At 8 of 10 bytes, a distance of 5 moves 2, and -20 moves -8.
    moved = std::clamp<int64_t>(distance, -m_position, std::ssize(m_source) - m_position);
    m_position += moved;
    return WT_Result::Success;
}

WT_Result WT_XAML_Memory_File::stream_end_seek() {
    int64_t moved = 0;
    // The clamp shortens this to what is left of the source.
    return stream_seek(INT64_MAX, moved);
}

WT_Result WT_XAML_Memory_File::stream_tell(int64_t& position) {
    position = m_position;
    return require(Read);
}

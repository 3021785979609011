#pragma once

// A 2D opcode stream, open for reading or for writing. Not thread-safe. docs/w2d.md describes the format.
//
// Reading: name the file or replace the stream actions, replace the actions of the classes that you want to see,
// `open`, and call `read_and_dispatch_next` until it answers anything but `Success`; `End_Of_Drawing` is the good end.
// An action finds the attributes to draw with in `rendition()`, and may keep nothing of its object.
//
// Writing: `open`, set attributes in `wanted_rendition()`, `serialize` drawables, and `close`. Bytes are collected
// into blocks, so a failure of the stream may show in a later write or only in `close`. An object that is
// refused leaves nothing in the stream. Any other failure is kept: every later write and `close` answer it.

#include <concepts>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "dwf/duzizu/budget.h"
#include "dwf/duzizu/counted_string.h"
#include "dwf/duzizu/object.h"
#include "dwf/duzizu/stream/compression_dictionary.h"
#include "dwf/duzizu/stream/input.h"
#include "dwf/duzizu/stream/number_text.h"
#include "dwf/duzizu/stream/output.h"
#include "dwf/duzizu/versions.h"
#include "dwfcore/Override.h"

class WT_Dash_Pattern_List;
class WT_Layer_List;
class WT_Object_Node_List;
class WT_Rendition;

// Versions are major * 100 + minor. Choices that shape a stream are made before it is opened.
struct WT_File_Options {
    bool allow_data_compression = false;  // may be switched between any two opcodes
    bool allow_indexed_colors = true;
    bool allow_binary_data = true;
    bool allow_drawable_merging = true;
    // Geometry and fonts pass through `transform` when they are read or written; but only a writer turns the fonts.
    bool apply_transform = false;
    bool rotate_units = true;  // and the units are turned with it
    WT_Transform transform;
    int32_t target_version = 601;
    bool deferred_delete = false;     // the caller owns each object that is read, and none is resumed
    bool old_creator_fixups = false;  // found while reading: the creator is known to store wrong plot information
    bool w2d_stream = false;          // found while reading: the header is "(W2D V"
    std::span<const uint8_t> dictionary = w2d::compression_dictionary();  // what compressed sections are primed with
    // For a read action that expands its bytes itself, as out of an archive: at most how many are really stored.
    int64_t stored_bytes = INT64_MAX;

    // With a file, also gives its current rendition the palette that readers of that version start with.
    void set_target_version(int32_t version, WT_File* file = nullptr);
};

// What `process` calls for an object of each class. All start as the class's `default_callback`.
struct WT_Object_Actions {
    WT_Object_Actions();

#define WT_CLASS(Name, field, id, kind) WT_Result (*field##_callback)(WT_##Name & object, WT_File & file);
#include "dwf/duzizu/classes.def"
    WT_Result (*drawing_info_callback)(WT_Drawing_Info& object, WT_File& file);
};

namespace w2d {

struct Stream_Class;

// A value whose bytes in a stream are its bytes in memory.
template <class T>
concept Plain = (std::integral<T> && !std::same_as<T, bool>) || std::same_as<T, WT_Logical_Point> ||
                std::same_as<T, WT_Logical_Point_16> || std::same_as<T, WT_Logical_Box>;

}  // namespace w2d

class WT_File : public WT_Object_Actions {
public:
    enum WT_File_Mode {
        Closed,
        Read,
        Write,
        Block_Write,   // as Write, but needs a target version with a directory
        Block_Read,    // reads the directory first and stands at it
        Block_Append,  // reads everything, then writes in place of the old directory and end
    };

    WT_File();
    WT_File(const WT_File&) = delete;
    WT_File& operator=(const WT_File&) = delete;
    virtual ~WT_File();

    // ---- Opening and closing

    void set_filename(const WT_Counted_String& name) { m_filename = name; }
    // An 8-bit name goes to the file system byte for byte, a 16-bit one as UTF-8.
    void set_filename(const char* name);
    void set_filename(int32_t length, const char16_t* name) { m_filename.set(length, name); }
    const WT_Counted_String& filename() const { return m_filename; }
    // Stores the mode, then throws `Usage_Error` for `Block_Append` with a target version of 600 or more.
    void set_file_mode(WT_File_Mode mode);
    WT_File_Mode file_mode() const { return m_mode; }
    bool is_writing() const { return m_mode == Write || m_mode == Block_Write || m_mode == Block_Append; }

    virtual WT_Result open();
    // Does nothing while the user data is null. Otherwise all its steps run and the first failure is the answer.
    // The file can be opened again; the wanted rendition stays.
    virtual WT_Result close();

    virtual int32_t toolkit_revision_major() const { return 6; }
    virtual int32_t toolkit_revision_minor() const { return 1; }
    int32_t toolkit_revision() const { return toolkit_revision_major() * 100 + toolkit_revision_minor(); }

    WT_File_Options options;
    void* context = nullptr;  // both are the application's, for its actions
    void* host = nullptr;

    // ---- The stream actions. By default they work on the named file.
    // An open action must leave the user data non-null. Plain reading needs only open, close, read and seek.

    WT_Result (*stream_close_callback)(WT_File& file);
    WT_Result (*stream_end_seek_callback)(WT_File& file);
    WT_Result (*stream_open_callback)(WT_File& file);
    // Asked for large blocks, it gives what it has. With nothing: `End_Of_Stream`, `Need_More_Data` or a failure.
    WT_Result (*stream_read_callback)(WT_File& file, size_t wanted, size_t& got, void* buffer);
    WT_Result (*stream_seek_callback)(WT_File& file, int64_t distance, int64_t& moved);
    WT_Result (*stream_tell_callback)(WT_File& file, int64_t& position);
    WT_Result (*stream_write_callback)(WT_File& file, size_t count, const void* bytes);

    virtual void set_stream_user_data(void* data) { m_stream_user_data = data; }
    virtual void* stream_user_data() const { return m_stream_user_data; }

    // Where the next byte is read or written. Unlike the actions, these allow for what was read ahead or collected.
    WT_Result tell(int64_t& position);
    // `Internal_Error` when the stream moves by another distance than it was asked to.
    WT_Result seek_to(int64_t position);
    WT_Result seek_to_end(int64_t& position);
    // Hands what has been written to the write action.
    WT_Result flush() { return m_output.flush(); }
    // For a writer that had to leave an opcode unfinished. Answers the first failure of the stream, if there is one.
    WT_Result note_failure(WT_Result result) { return m_output.note(result); }

    // ---- The read loop. Nothing that the stream's objects throw passes through it.

    virtual WT_Result read_and_dispatch_next();
    // Reads the next object whole, or goes on with one that ran out of data. Does not process it.
    virtual WT_Result read_next_object();
    // Reads the next opcode and makes its empty object. An operand that is then left unread is skipped.
    virtual WT_Result read_next_object_shell();
    // The file's, until the next opcode is read, unless `options.deferred_delete` is on.
    virtual WT_Object* current_object() const { return m_current_object; }
    virtual void set_current_object(WT_Object* object);
    const WT_Opcode& current_opcode() const { return m_opcode; }

    // ---- Copying between files, and the directory of blocks

    // A copy shows what its source shows, and leaves the source's attributes in the wanted rendition. An object that
    // the target version cannot show is a `Usage_Error`.

    // As `read_next_object`, and writes the object into `other` too; not the header, the end or a moniker. Unless it is
    // processed as well, the fill is never in force, and polygons are read and copied as lines.
    WT_Result read_next_object_into(WT_File& other);
    WT_Result read_and_dispatch_next_into(WT_File& other);
    // Writes all objects of the file that `source` names into this one.
    WT_Result copy_objects_from(WT_File& source);
    // Writes each block that equals `block` into `other`, as a stream of its own.
    WT_Result copy_blocks_into(WT_File& other, const WT_BlockRef& block);
    WT_Directory& directory() { return *m_directory; }
    // The directory's last block ends at `position`.
    WT_Result set_block_size(int64_t position);

    // ---- The state of the stream

    // The attributes in force: as read so far, or as last written.
    virtual WT_Rendition& rendition() { return *m_rendition; }
    // The attributes that the next drawable is to be written with.
    virtual WT_Rendition& wanted_rendition() { return *m_wanted_rendition; }
    virtual WT_Layer_List& layer_list() { return *m_layers; }
    virtual WT_Object_Node_List& object_node_list() { return *m_object_nodes; }
    virtual WT_Dash_Pattern_List& item_list() { return *m_dash_patterns; }
    // The version in the header that was read.
    int32_t stream_version();
    int64_t bytes_consumed() const { return m_input.position(); }

    // Binary points are steps from the point before. Both conversions make the absolute point the last point.
    virtual WT_Logical_Point last_point() const { return m_last_point; }
    virtual WT_Logical_Point from_relative(WT_Logical_Point step) { return m_last_point = m_last_point + step; }
    virtual WT_Logical_Point to_relative(WT_Logical_Point point) { return point - std::exchange(m_last_point, point); }

    bool header_seen = false;
    int nesting_level = 0;           // of parentheses, while reading
    int list_depth = 0;              // of macros and overposts
    bool in_macro = false;           // while writing: the innermost list is a macro's, whose attributes readers ignore
    int tab_level = 0;               // the indentation of ASCII output
    int32_t last_written_node = -1;  // object nodes are written as steps from it
    int32_t next_incarnation = 1;    // objects that change take the next number, by which their copies are known
    int32_t new_incarnation() { return std::exchange(next_incarnation, next_incarnation % INT32_MAX + 1); }
    w2d::Budget budget;  // while reading

    // ---- Joining neighbouring drawables

    // Writes the drawable, or holds a copy back in case the next one continues it.
    WT_Result merge_or_delay_drawable(const WT_Drawable& drawable);
    // Writes the drawable that is held back. Whatever else is written calls this first.
    virtual WT_Result flush_deferred_drawable();
    bool is_flushing_drawable() const { return m_flushing_drawable; }
    std::unique_ptr<WT_Drawable> delayed_drawable;

    // ---- Reading values. A read that fails consumes no part of its value. codec.h strings them together.

    // Runs `read`; if that fails, takes back all that it consumed since it began or last called `keep_progress`.
    template <class Reader>
    WT_Result all_or_nothing(Reader&& read);
    // For a reader that knows how to go on from here: the bytes so far are not kept and not read again.
    void keep_progress() {
        m_input.set_mark();
        m_marked = {nesting_level, m_last_point, budget.held()};
    }
    WT_Input& input() { return m_input; }

    WT_Result read(size_t count, void* bytes) {
        WT_TRY(m_input.require(count));
        if (count > 0) std::memcpy(bytes, m_input.bytes().data(), count);
        m_input.consume(count);
        return WT_Result::Success;
    }
    WT_Result read(w2d::Plain auto& value) { return read(sizeof value, &value); }
    WT_Result read(WT_Color_RGBA& color);
    WT_Result read_count(int32_t& count) {
        WT_TRY(m_input.require(1));
        if (m_input.bytes()[0] == 0) return read_long_count(count);
        count = m_input.bytes()[0];
        m_input.consume(1);
        return WT_Result::Success;
    }
    // Reads binary points, each a `Step` from the one before, as absolute points.
    // REQUIRES: their bytes have arrived; see `WT_Input::require`.
    template <class Step>
    void read_relative_points(std::span<WT_Logical_Point> points);

    WT_Result peek(uint8_t& byte) {
        WT_TRY(m_input.require(1));
        byte = m_input.bytes()[0];
        return WT_Result::Success;
    }
    WT_Result put_back(size_t count, const void* bytes);
    WT_Result skip(uint64_t count);
    WT_Result skip_blanks();
    // The same, and tells the byte that follows them, which stays in the stream.
    WT_Result peek_past_blanks(uint8_t& byte);
    // Consumes up to and including the ")" that brings `nesting_level` down to `level`.
    WT_Result skip_past_matching_paren(int level);

    // Text forms. Each may follow blanks.
    WT_Result read_text(int32_t& value);
    WT_Result read_text(uint32_t& value);
    WT_Result read_text(int16_t& value);
    WT_Result read_text(uint16_t& value);
    WT_Result read_text(uint8_t& value);
    WT_Result read_text(double& value);  // with "." or ","
    WT_Result read_text(WT_Logical_Point& point);
    WT_Result read_text(WT_Logical_Box& box);
    WT_Result read_text(WT_Color_RGBA& color);
    // With `allow_index`, a lone number names an entry of the current colour map.
    WT_Result read_text(WT_Color& color, bool allow_index);
    // A bare or quoted word of fewer than `maximum` bytes, and of no more than `limits::text_bytes`.
    WT_Result read_text(std::string& word, size_t maximum = SIZE_MAX, bool allow_initial_paren = false);
    WT_Result read_hex(uint8_t& byte);

    // ---- Writing values

    // Every other write ends here.
    virtual WT_Result write(size_t count, const void* bytes);
    WT_Result write(std::string_view text) { return emit(text.size(), text.data()); }
    WT_Result write(w2d::Plain auto value) { return emit(sizeof value, &value); }
    WT_Result write(WT_Color_RGBA color);
    WT_Result write_bytes(std::span<const std::byte> bytes) { return emit(bytes.size(), bytes.data()); }
    // Outside any compressed section.
    WT_Result write_uncompressed(std::string_view bytes);
    // `Usage_Error` outside 1 to `limits::count`.
    WT_Result write_count(int32_t count);

    template <std::integral T>
    WT_Result write_text(T value) {
        return write_integer(value, {});
    }
    // `Usage_Error` unless it is finite, in the padded form too.
    WT_Result write_text(double value);
    WT_Result write_text(WT_Logical_Point point);
    WT_Result write_text(const WT_Logical_Box& box);
    WT_Result write_text(WT_Color_RGBA color);
    // Up to its first zero: counted units, or hexadecimal ones where binary data is not allowed.
    WT_Result write_text(const char16_t* text);
    // Of a fixed width, so that another number can be written in its place.
    template <std::integral T>
    WT_Result write_padded_text(T value) {
        return write_integer(value, sizeof value > 2 ? w2d::Padding{11, '0'} : w2d::Padding{6, ' '});
    }
    WT_Result write_padded_text(double value);
    WT_Result write_padded_text(WT_Logical_Point point);
    WT_Result write_quoted_string(std::string_view text, bool force_quotes = false);
    WT_Result write_hex(uint8_t byte);
    // Thirty bytes to a line.
    WT_Result write_hex(std::span<const uint8_t> bytes);
    // A new, indented line; nothing where binary data is allowed. Geometry is indented further.
    WT_Result write_tab_level();
    WT_Result write_geom_tab_level();
    // How doubles are written: one "%e", "%f" or "%g" conversion with width and precision, else `Usage_Error`.
    WT_Result set_double_format(std::string_view format);

    // Runs `write` with all that it writes going to `bytes` instead of the stream.
    template <class Writer>
    WT_Result capture(std::string& bytes, Writer&& write);

private:
    friend struct WT_Named_File;

    WT_Result emit(size_t count, const void* bytes) {
        return m_capture ? WT_File::write(count, bytes) : write(count, bytes);
    }
    WT_Result write_integer(int64_t value, w2d::Padding padding);
    WT_Result read_long_count(int32_t& count);
    void each_from_relative(std::span<WT_Logical_Point> steps);
    void reset_stream_state();
    WT_Result replace_current_object();
    void drop_current_object();
    WT_Result start_writing();
    WT_Result finish_writing();
    WT_Result copy_current_object(WT_File& target);

    struct End_Tail {
        bool binary = true;
        int64_t step_back = 0;  // from the end of the stream to the directory's offset; 0 without a tail
    };
    WT_Result find_end_tail(End_Tail& tail);
    WT_Result seek_to_directory();
    WT_Result load_directory_from_tail();
    WT_Result read_all_and_load_directory();
    // Writes each block reference again where it stands, now with its size, and returns to the end.
    WT_Result rewrite_block_references();
    // After appending: a stream cannot be cut, so an end that falls short of the old one is moved there.
    WT_Result cover_old_end();

    WT_Counted_String m_filename;
    WT_File_Mode m_mode = Closed;
    void* m_stream_user_data = nullptr;
    std::FILE* m_named_file = nullptr;  // of the default stream actions

    WT_Input m_input{*this};
    WT_Opcode m_opcode;
    WT_Object* m_current_object = nullptr;
    const w2d::Stream_Class* m_current_class = nullptr;  // null for an object that the caller has set
    std::unique_ptr<WT_Object> m_spare_object;           // the last one of a reusable class, to be read into again
    const w2d::Stream_Class* m_spare_class = nullptr;
    WT_Logical_Point m_last_point;
    bool m_plain = false;  // known not to be of a derived class, so that busy paths can avoid virtual calls
    struct {
        int nesting_level = 0;
        WT_Logical_Point last_point;
        size_t held = 0;
    } m_marked;

    WT_Output m_output{*this};
    std::string* m_capture = nullptr;
    w2d::Double_Format m_double_format;
    bool m_flushing_drawable = false;
    const WT_File* m_copy_source = nullptr;  // whose attributes the wanted rendition follows; only ever compared

    std::unique_ptr<WT_Rendition> m_rendition;
    std::unique_ptr<WT_Rendition> m_wanted_rendition;
    std::unique_ptr<WT_Layer_List> m_layers;
    std::unique_ptr<WT_Object_Node_List> m_object_nodes;
    std::unique_ptr<WT_Dash_Pattern_List> m_dash_patterns;
    std::unique_ptr<WT_Directory> m_directory;
};

namespace w2d {

using DWFCore::Override;

}  // namespace w2d

template <class Reader>
WT_Result WT_File::all_or_nothing(Reader&& read) {
    // Inside another one, it is for that to go back.
    if (m_input.has_mark()) return read();

    struct Unmark {
        WT_Input& input;
        ~Unmark() { input.clear_mark(); }
    } const unmark{m_input};
    keep_progress();
    const WT_Result result = w2d::guarded(read);
    if (result != WT_Result::Success) [[unlikely]] {
        m_input.rewind();
        nesting_level = m_marked.nesting_level;
        m_last_point = m_marked.last_point;
        budget.release_to(m_marked.held);
    }
    return result;
}

template <class Step>
inline void WT_File::read_relative_points(std::span<WT_Logical_Point> points) {
    const uint8_t* next = m_input.bytes().data();
    const auto step = [&next] {
        Step value;
        std::memcpy(&value, std::exchange(next, next + sizeof value), sizeof value);
        return WT_Logical_Point(value);
    };
    m_input.consume(points.size() * sizeof(Step));
    if (!m_plain) [[unlikely]] {
        for (WT_Logical_Point& point : points) point = step();
        return each_from_relative(points);
    }
    WT_Logical_Point last = m_last_point;
    for (WT_Logical_Point& point : points) point = last = last + step();
    m_last_point = last;
}

template <class Writer>
WT_Result WT_File::capture(std::string& bytes, Writer&& write) {
    const w2d::Override diverted(m_capture, &bytes);
    return write();
}

// Opening and closing, the default stream actions, the read loop and the delayed drawable. Values are read in
// file_read.cpp and written in file_write.cpp; file_blocks.cpp has the directory and the copying between files.

#include "dwf/duzizu/file.h"

#include <typeinfo>

#include "dwf/duzizu/blocks/directory.h"
#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/dispatch.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/duzizu/stream/header.h"
#include "dwfcore/String.h"

using namespace w2d;

namespace {

void prepare_for_reuse(WT_Object& drawable) {
    drawable.materialized = static_cast<WT_Drawable&>(drawable).bounds_set = false;
}

}  // namespace

// The default stream actions. They keep their handle apart from the user data, which may be the application's.
struct WT_Named_File {
    static WT_Result open(WT_File& file) {
        if (file.m_named_file) return WT_Result::Already_Open;
        const WT_File::WT_File_Mode mode = file.file_mode();
        if (mode < WT_File::Read || mode > WT_File::Block_Append) return WT_Result::Open_Failed;
        const WT_Counted_String& held = file.filename();
        const std::string name =
            held.is_ascii() ? std::string(held.ascii(), held.length()) : DWFCore::DWFString(held.units()).utf8();
        if (name.find('\0') != std::string::npos) return WT_Result::Open_Failed;

        const char* const access = mode == WT_File::Block_Append ? "r+be" : file.is_writing() ? "wbe" : "rbe";
        file.m_named_file = std::fopen(name.c_str(), access);
        if (!file.m_named_file) return WT_Result::Open_Failed;
        file.set_stream_user_data(file.m_named_file);
        return WT_Result::Success;
    }

    static WT_Result close(WT_File& file) {
        if (!file.m_named_file) return WT_Result::Not_Open;
        file.set_stream_user_data(nullptr);
        return std::fclose(std::exchange(file.m_named_file, nullptr)) == 0 ? WT_Result::Success
                                                                           : WT_Result::Write_Failed;
    }

    static WT_Result read(WT_File& file, size_t wanted, size_t& got, void* buffer) {
        got = 0;
        if (!file.m_named_file) return WT_Result::Not_Open;
        got = std::fread(buffer, 1, wanted, file.m_named_file);
        if (std::ferror(file.m_named_file)) return WT_Result::Read_Failed;
        return got > 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
    }

    static WT_Result write(WT_File& file, size_t count, const void* bytes) {
        const bool written = file.m_named_file && std::fwrite(bytes, 1, count, file.m_named_file) == count;
        return written ? WT_Result::Success : WT_Result::Write_Failed;
    }

    static WT_Result seek(WT_File& file, int64_t distance, int64_t& moved) {
        const WT_Result result = move(file, distance, SEEK_CUR);
        moved = result == WT_Result::Success ? distance : 0;
        return result;
    }

    static WT_Result end_seek(WT_File& file) { return move(file, 0, SEEK_END); }

    static WT_Result tell(WT_File& file, int64_t& position) {
        if (!file.m_named_file) return WT_Result::Not_Open;
        position = std::ftell(file.m_named_file);
        return position >= 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
    }

    static WT_Result move(WT_File& file, int64_t distance, int origin) {
        if (!file.m_named_file) return WT_Result::Not_Open;
        return std::fseek(file.m_named_file, distance, origin) == 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
    }
};

void WT_File_Options::set_target_version(int32_t version, WT_File* file) {
    target_version = version;
    if (!file) return;
    file->rendition().color_map() = WT_Color_Map(version);
    file->wanted_rendition().changed |= WT_Rendition::Color_Map_Bit;
}

WT_File::WT_File()
    : stream_close_callback(WT_Named_File::close),
      stream_end_seek_callback(WT_Named_File::end_seek),
      stream_open_callback(WT_Named_File::open),
      stream_read_callback(WT_Named_File::read),
      stream_seek_callback(WT_Named_File::seek),
      stream_tell_callback(WT_Named_File::tell),
      stream_write_callback(WT_Named_File::write),
      m_rendition(std::make_unique<WT_Rendition>()),
      m_wanted_rendition(std::make_unique<WT_Rendition>(WT_Rendition::Wanted{*this})),
      m_layers(std::make_unique<WT_Layer_List>()),
      m_object_nodes(std::make_unique<WT_Object_Node_List>()),
      m_dash_patterns(std::make_unique<WT_Dash_Pattern_List>()),
      m_directory(std::make_unique<WT_Directory>()) {}

WT_File::~WT_File() {
    WT_File::close();
    drop_current_object();
    if (m_named_file) std::fclose(m_named_file);
}

void WT_File::set_filename(const char* name) { m_filename.set_bytes(name ? name : ""); }

void WT_File::set_file_mode(WT_File_Mode mode) {
    m_mode = mode;
    if (mode == Block_Append && targets_package(*this)) {
        throw WT_Result(WT_Result::Usage_Error);
    }
}

int32_t WT_File::stream_version() { return rendition().drawing_info().version(); }

WT_Result WT_File::open() {
    return guarded([this]() -> WT_Result {
        // Only afterwards: a second `open` of an open file must not disturb it.
        WT_TRY(stream_open_callback(*this));
        reset_stream_state();
        if (m_mode == Write || m_mode == Block_Write) return start_writing();
        if (m_mode == Block_Read) return load_directory_from_tail();
        if (m_mode != Block_Append) return WT_Result::Success;

        const WT_Result result = guarded([this] { return read_all_and_load_directory(); });
        // Or closing would write an end into the middle of the stream.
        if (result != WT_Result::Success) m_mode = Read;
        return result;
    });
}

void WT_File::reset_stream_state() {
    drop_current_object();
    m_spare_object.reset();
    m_input.reset();
    m_output.reset();
    m_last_point = {};
    m_plain = typeid(*this) == typeid(WT_File);
    header_seen = false;
    nesting_level = 0;
    list_depth = 0;
    last_written_node = -1;
    delayed_drawable.reset();
    budget = {};
    m_copy_source = nullptr;
}

// The wanted rendition may have served another stream before; this one has heard nothing of it.
WT_Result WT_File::start_writing() {
    options.set_target_version(options.target_version, this);
    WT_Rendition& wanted = wanted_rendition();
    // Only what differs: a pending default would later undo an attribute that the application writes by itself.
    wanted.changed |= wanted.differences(rendition()) & WT_Rendition::All_Bits & ~WT_Rendition::BlockRef_Bit;
    if (!targets_package(*this)) wanted.changed |= WT_Rendition::BlockRef_Bit;
    WT_Rendition_Page_Group& page = wanted.page_group();
#define WT_PAGE_MEMBER(Name, field, id, bit) \
    if (!(page.field == rendition().page_group().field)) page.changed |= bit;
#include "dwf/duzizu/classes.def"
    if (page.view.is_named()) page.changed |= WT_Rendition_Page_Group::View_Bit;
    wanted.url_list().forget_written();
    wanted.drawing_info().forget_written();
    return WT_DWF_Header().serialize(*this);
}

WT_Result WT_File::close() {
    if (!stream_user_data() || m_mode == Closed) return WT_Result::Success;

    WT_Result result;
    const auto step = [&](auto&& work) { result.keep_first(guarded(work)); };
    if (m_mode >= Block_Write && options.target_version < first_directory_version) {
        result = WT_Result::Version_Too_Old_For_Mode;
    } else if (is_writing()) {
        result = finish_writing();
    }
    step([this] { return flush(); });
    step([this] { return stream_close_callback(*this); });

    m_mode = Closed;
    reset_stream_state();
    *m_directory = {};
    m_layers->remove_all();
    m_object_nodes->remove_all();
    m_dash_patterns->remove_all();
    step([this] {
        m_rendition = std::make_unique<WT_Rendition>();
        return WT_Result();
    });
    return result;
}

WT_Result WT_File::finish_writing() {
    WT_Result result;
    const auto step = [&](auto&& work) { result.keep_first(guarded(work)); };
    // Nothing may be left to come between the directory and the end.
    step([this] { return preamble(*this); });
    if (options.target_version >= first_directory_version && !targets_package(*this)) {
        step([this] { return m_directory->serialize(*this); });
    }
    const Override uncompressed(options.allow_data_compression, false);
    step([this] { return WT_End_Of_DWF().serialize(*this); });
    if (m_mode == Block_Append) step([this] { return cover_old_end(); });
    if (!m_directory->is_empty()) step([this] { return rewrite_block_references(); });
    return result;
}

WT_Result WT_File::tell(int64_t& position) {
    WT_TRY(flush());
    WT_TRY(stream_tell_callback(*this, position));
    if (position < 0) return WT_Result::End_Of_Stream;
    position -= m_input.read_ahead();
    return WT_Result::Success;
}

WT_Result WT_File::seek_to(int64_t position) {
    int64_t here = 0, moved = 0;
    WT_TRY(flush());
    WT_TRY(stream_tell_callback(*this, here));
    WT_TRY(stream_seek_callback(*this, position - here, moved));
    m_input.reset(here + moved);
    return here + moved == position ? WT_Result::Success : WT_Result::Internal_Error;
}

WT_Result WT_File::seek_to_end(int64_t& position) {
    WT_TRY(flush());
    WT_TRY(stream_end_seek_callback(*this));
    WT_TRY(stream_tell_callback(*this, position));
    m_input.reset(position);
    return position >= 0 ? WT_Result::Success : WT_Result::End_Of_Stream;
}

// A plain file overrides none of the steps, so they can be one piece of code without a call between them.
[[gnu::flatten]] WT_Result WT_File::read_and_dispatch_next() {
    WT_TRY(m_plain ? WT_File::read_next_object() : read_next_object());
    return guarded([this] { return m_current_object->process(*this); });
}

WT_Result WT_File::read_next_object() {
    // An object that is the caller's may be gone.
    if (options.deferred_delete || !m_current_object || m_current_object->materialized) {
        WT_TRY(m_plain ? WT_File::read_next_object_shell() : read_next_object_shell());
    }
    return guarded([this] { return m_current_object->read_operands(m_opcode, *this); });
}

// Most of a drawing is long runs of one kind of drawable, so those have the shortest way.
WT_Result WT_File::read_next_object_shell() {
    const bool reusable = !options.deferred_delete && m_current_object && m_current_object->materialized &&
                          m_current_class && m_current_class->reusable;
    const std::span<const uint8_t> next = m_input.bytes();
    if (!reusable || next.empty() || class_for_byte(next[0], rendition()) != m_current_class) {
        return replace_current_object();
    }
    m_opcode.set_single_byte(next[0]);
    m_input.consume(1);
    prepare_for_reuse(*m_current_object);
    return WT_Result::Success;
}

[[gnu::noinline]] WT_Result WT_File::replace_current_object() {
    return guarded([this]() -> WT_Result {
        if (!options.deferred_delete && m_current_object && !m_current_object->materialized) {
            WT_TRY(m_current_object->skip_over(m_opcode, *this));
        }
        drop_current_object();
        budget.release_to(0);
        WT_TRY(m_opcode.read_opcode(*this));

        const Stream_Class* const named = class_for_opcode(m_opcode, rendition());
        if (!named) return WT_Result::Unknown_Opcode;
        if (named == m_spare_class && m_spare_object) {
            m_current_object = m_spare_object.release();
            prepare_for_reuse(*m_current_object);
        } else {
            m_current_object = named->make(m_opcode).release();
        }
        m_current_class = named;
        return WT_Result::Success;
    });
}

void WT_File::set_current_object(WT_Object* object) {
    m_current_object = object;
    m_current_class = nullptr;
}

void WT_File::drop_current_object() {
    WT_Object* const object = std::exchange(m_current_object, nullptr);
    if (!object || options.deferred_delete) return;
    std::unique_ptr<WT_Object> owned(object);
    if (m_current_class && m_current_class->reusable) {
        m_spare_object = std::move(owned);
        m_spare_class = m_current_class;
    }
}

WT_Result WT_File::merge_or_delay_drawable(const WT_Drawable& drawable) {
    WT_TRY(m_output.failure());
    const bool merging = options.allow_drawable_merging;
    if (merging && delayed_drawable && delayed_drawable->class_id() == drawable.class_id() &&
        delayed_drawable->merge(drawable)) {
        return WT_Result::Success;
    }
    WT_TRY(flush_deferred_drawable());
    return merging ? drawable.defer(*this) : drawable.flush_deferred(*this);
}

WT_Result WT_File::flush_deferred_drawable() {
    // Taken out first, because writing it comes by here again.
    if (const auto drawable = std::move(delayed_drawable)) {
        const Override flushing(m_flushing_drawable, true);
        note_failure(guarded([&] { return drawable->flush_deferred(*this); }));
    }
    return m_output.failure();
}

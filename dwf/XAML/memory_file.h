#pragma once

// The plain 2D streams that a page carries inside its side file.

#include "dwf/duzizu/file.h"

// A file whose actions are virtual functions. Each does what the action of a new `WT_File` does.
// A subclass that overrides `stream_close` closes the file in its own destructor.
class WT_XAML_Virtual_File : public WT_File {
public:
    WT_XAML_Virtual_File();

    // One for each class, such as `process_polyline`.
#define WT_CLASS(Name, field, id, kind) virtual WT_Result process_##field(WT_##Name& object);
#include "dwf/duzizu/classes.def"
    virtual WT_Result process_drawing_info(WT_Drawing_Info& object);

    virtual WT_Result stream_open() { return m_defaults.open(*this); }
    virtual WT_Result stream_close() { return m_defaults.close(*this); }
    virtual WT_Result stream_read(size_t wanted, size_t& got, void* buffer) {
        return m_defaults.read(*this, wanted, got, buffer);
    }
    virtual WT_Result stream_write(size_t count, const void* bytes) { return m_defaults.write(*this, count, bytes); }
    virtual WT_Result stream_seek(int64_t distance, int64_t& moved) { return m_defaults.seek(*this, distance, moved); }
    virtual WT_Result stream_end_seek() { return m_defaults.end_seek(*this); }
    virtual WT_Result stream_tell(int64_t& position) { return m_defaults.tell(*this, position); }

    ~WT_XAML_Virtual_File() override { WT_File::close(); }

private:
    const struct {
        decltype(stream_open_callback) open, close, end_seek;
        decltype(stream_read_callback) read;
        decltype(stream_write_callback) write;
        decltype(stream_seek_callback) seek;
        decltype(stream_tell_callback) tell;
    } m_defaults{stream_open_callback,  stream_close_callback, stream_end_seek_callback, stream_read_callback,
                 stream_write_callback, stream_seek_callback,  stream_tell_callback};
};

// A stream in memory. The objects that are read from it are the caller's. What is written to it is ASCII, unmerged,
// and has no end opcode. An action of the other direction is a `Usage_Error`.
class WT_XAML_Memory_File : public WT_XAML_Virtual_File {
public:
    // For writing.
    WT_XAML_Memory_File() { set_file_mode(Write); }
    // For reading. REQUIRES: the bytes outlive the file.
    explicit WT_XAML_Memory_File(std::span<const uint8_t> source) : m_source(source) { set_file_mode(Read); }
    ~WT_XAML_Memory_File() override { WT_File::close(); }

    // What has been written up to the last `flush`.
    std::span<const uint8_t> bytes() const { return m_written; }

    WT_Result stream_open() override;
    WT_Result stream_close() override;
    WT_Result stream_read(size_t wanted, size_t& got, void* buffer) override;
    WT_Result stream_write(size_t count, const void* bytes) override;
    WT_Result stream_seek(int64_t distance, int64_t& moved) override;
    WT_Result stream_end_seek() override;
    WT_Result stream_tell(int64_t& position) override;

private:
    WT_Result require(WT_File_Mode mode) const {
        return file_mode() == mode ? WT_Result::Success : WT_Result::Usage_Error;
    }

    std::span<const uint8_t> m_source;
    int64_t m_position = 0;
    std::vector<uint8_t> m_written;
};

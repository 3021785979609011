#pragma once

// The reading side of a `WT_File`: the stream's bytes, fetched in large blocks, with compressed sections already
// expanded. Every read either succeeds or consumes nothing. Views of the bytes last until the next fetch.
// A failure of the read action is answered when the bytes before it are used up, and from then on. A stream that asks
// for more memory or work than limits.h allows gets `Out_Of_Memory`.

#include <cstdint>
#include <memory>
#include <span>

#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/result.h"

class WT_Decompressor;
class WT_File;

// Bytes that have arrived and are not yet consumed.
class WT_Byte_Queue {
public:
    std::span<const uint8_t> bytes() const { return {m_next, m_end}; }
    size_t size() const { return static_cast<size_t>(m_end - m_next); }
    // REQUIRES: count <= size().
    void consume(size_t count) { m_next += count; }
    // REQUIRES: the last `count` consumed bytes were kept.
    void unconsume(size_t count) { m_next -= count; }
    void push_front(std::span<const uint8_t> bytes, size_t keep = 0);

    // Space behind the bytes; the more they take, the more of it. Of the consumed bytes only the last `keep` stay.
    std::span<uint8_t> make_room(size_t keep);
    // The first `count` bytes of that space have been filled.
    void extend(size_t count) { m_end += count; }
    void truncate() { m_end = m_next; }

private:
    void rearrange(size_t keep, size_t gap, size_t capacity);

    std::unique_ptr<uint8_t[]> m_buffer;
    size_t m_capacity = 0;
    uint8_t* m_next = nullptr;
    uint8_t* m_end = nullptr;
};

class WT_Input {
public:
    explicit WT_Input(WT_File& file);
    ~WT_Input();

    // Makes bytes() at least `count` long. Memory is taken as bytes arrive, not for the count.
    WT_Result require(size_t count) {
        while (m_window.size() < count) [[unlikely]]
            WT_TRY(fetch());
        return WT_Result::Success;
    }
    std::span<const uint8_t> bytes() const { return m_window.bytes(); }
    // REQUIRES: count <= bytes().size().
    void consume(size_t count) { m_window.consume(count); }

    // For values whose length shows only in their bytes. `parse(next, end)` moves `next` behind the value, or answers
    // `Need_More_Data` to be run again from the same start with more bytes.
    template <class Parse>
    WT_Result scan(Parse&& parse) {
        for (;;) {
            const uint8_t* const start = bytes().data();
            const uint8_t* next = start;
            const WT_Result result = parse(next, start + m_window.size());
            if (result == WT_Result::Success) [[likely]]
                consume(static_cast<size_t>(next - start));
            if (result != WT_Result::Need_More_Data) [[likely]]
                return result;
            WT_TRY(fetch());
        }
    }

    void count_opcode() { m_work += w2d::limits::work_per_opcode; }

    void put_back(std::span<const uint8_t> bytes);
    // Bytes beyond those that have arrived are not fetched, so there is no way back: the mark moves behind them.
    void skip(uint64_t count);

    // The number of expanded bytes consumed, counted from the last reset.
    int64_t position() const { return m_fetched - static_cast<int64_t>(m_window.size()) + m_pending_skip; }
    // How far the stream actions have run ahead of the reader.
    int64_t read_ahead() const;
    // Forgets all that was fetched, after the stream has been opened or moved to `position`.
    void reset(int64_t position = 0);

    // While a mark is set, the bytes consumed since are kept, and `rewind` hands them out again.
    void set_mark() { m_mark = position(); }
    void clear_mark() { m_mark = no_mark; }
    bool has_mark() const { return m_mark != no_mark; }
    void rewind() { m_window.unconsume(kept()); }
    std::span<const uint8_t> since_mark() const { return {bytes().data() - kept(), kept()}; }

    // The bytes from here on are a section of this kind, an opcode number. `Corrupt_Data` inside a section.
    WT_Result begin_section(int32_t kind);
    // 0 outside a section.
    int32_t compression_kind() const { return m_compression_kind; }
    // For the decompressor: bytes as the stream has them, and a request for more.
    WT_Byte_Queue& raw() { return m_raw; }
    WT_Result fetch_raw();

private:
    static constexpr int64_t no_mark = INT64_MAX;

    size_t kept() const { return m_mark < position() ? static_cast<size_t>(position() - m_mark) : 0; }
    bool is_overworked() const;
    WT_Result fetch();
    WT_Result seek_over_pending_skip();
    WT_Result produce(std::span<uint8_t> room, size_t& count);
    WT_Result end_section();
    WT_Result read_stream(std::span<uint8_t> room, size_t& count);

    WT_File& m_file;
    WT_Byte_Queue m_window;
    WT_Byte_Queue m_raw;  // read ahead within a section, and left over behind it
    int64_t m_fetched = 0;
    int64_t m_pending_skip = 0;
    int64_t m_mark = no_mark;
    int64_t m_work = 0;
    int64_t m_stream_bytes = 0;  // that the read action has given
    WT_Result m_failure;
    int32_t m_compression_kind = 0;
    std::unique_ptr<WT_Decompressor> m_decompressor;
};

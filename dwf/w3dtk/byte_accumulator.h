#pragma once

// What stands between the handlers and the buffers that a caller lends: it joins requests that straddle two buffers,
// keeps output that does not fit, and inflates and deflates the compressed stretches of a stream.
// Running out of input or room is never an error, but TK_NeedMoreData: the same request is made again later.

#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "dwf/w3dtk/status.h"

class ByteAccumulator {
public:
    ByteAccumulator();
    ~ByteAccumulator();

    // Forgets the lent buffers, the bytes that wait and the total, and ends compression.
    void Reset();

    // --- Reading

    // The bytes must stay until `KeepRemainder`, or until they are consumed.
    void SetInput(std::string_view bytes) { m_input = bytes; }

    // Takes over what is left of the lent input, so that the caller may reuse it.
    void KeepRemainder();

    // How many bytes of the lent input have not been looked at.
    size_t Unconsumed() const { return m_input.size(); }

    // The next bytes in one piece: at least `count` of them, or fewer if no more have come yet.
    // The view lasts until the next call.
    std::string_view Peek(size_t count) {
        if (m_waiting.size() >= count) return m_waiting;
        return m_waiting.empty() && !m_inflater && m_input.size() >= count ? m_input : Gather(count);
    }

    // REQUIRES: the last Peek() returned at least `count` bytes.
    void Consume(size_t count) { (m_waiting.empty() ? m_input : m_waiting).remove_prefix(count); }

    // Why `Peek` returned too few: TK_NeedMoreData, or TK_Error when compressed data is damaged.
    TK_Status Shortage() const { return m_damaged ? TK_Error : TK_NeedMoreData; }

    // All `count` bytes, or none.
    TK_Status TakeBytes(void* destination, size_t count) {
        const std::string_view bytes = Peek(count);
        if (bytes.size() < count) return Shortage();
        if (count) std::memcpy(destination, bytes.data(), count);
        Consume(count);
        return TK_Ok;
    }

    TK_Status PeekByte(unsigned char& byte);

    // What follows is inflated, up to the end of the compressed data. TK_Error inside a compressed stretch.
    TK_Status StartDecompression();
    // A stretch ends by itself; `end` breaks it off.
    TK_Status StopDecompression(bool end);
    bool IsDecompressing() const { return m_inflater && !m_at_last_byte; }
    // How many bytes of compressed stretches were read since the last call.
    size_t TakeDeflatedCount() { return std::exchange(m_deflated_count, 0); }

    // --- Writing

    // Lends room for output and moves the bytes that wait into it. TK_NeedMoreData when some are still left.
    TK_Status PrepareBuffer(std::span<char> room);
    TK_Status FlushPending();

    // How much of that room is filled.
    size_t OutputLength() const { return m_room.size() - m_free.size(); }

    // The offset in the stream of the next byte. In a compressed stretch, only what deflate has given out counts.
    int64_t Total() const { return m_total + int64_t(m_deflater ? 0 : m_unit.size()); }

    // Takes all bytes while there is any room at all, and none otherwise. What does not fit waits for the next buffer.
    TK_Status AppendBytes(const void* bytes, size_t count);

    // Runs `write`, whose appends never lack room and reach the output all together if it answers TK_Ok, else not at
    // all. Without any room nothing is run, and the answer is TK_NeedMoreData. Such units may nest.
    template <class Write>
    TK_Status AppendWhole(Write write);

    // The bytes of the unit under way, for appending to them. REQUIRES: called from inside `AppendWhole`.
    std::string& Unit() { return m_unit; }
    bool InUnit() const { return m_unit_depth > 0; }

    // What is appended from now on is deflated. TK_Error inside a compressed stretch.
    TK_Status StartCompression();
    // With `flush`, ends the compressed data properly; outside a unit it is then called until all of that is out.
    TK_Status StopCompression(bool flush);

private:
    class Inflater;
    class Deflater;

    std::string_view Gather(size_t count);
    void Inflate();
    void EmitUnit(bool last);

    std::string_view m_input;
    std::string m_store;
    std::string_view m_waiting;  // the unread end of m_store: ready bytes that come before m_input
    std::unique_ptr<Inflater> m_inflater;
    // The compressed data has ended, but its last byte stays in the input until all that came out is read: so what is
    // left of the input tells a stop inside a stretch from one behind it.
    bool m_at_last_byte = false;
    size_t m_deflated_count = 0;
    bool m_damaged = false;

    std::span<char> m_room;
    std::span<char> m_free;  // the end of m_room
    std::string m_unit;
    int m_unit_depth = 0;
    std::string m_pending;  // bytes of the stream that found no room, from m_flushed on
    size_t m_flushed = 0;
    int64_t m_total = 0;
    std::unique_ptr<Deflater> m_deflater;
    bool m_stopping = false;
};

template <class Write>
TK_Status ByteAccumulator::AppendWhole(Write write) {
    if (!InUnit() && m_free.empty()) return TK_NeedMoreData;
    struct Attempt {
        ByteAccumulator& owner;
        size_t start;
        TK_Status status = TK_Error;
        ~Attempt() {
            --owner.m_unit_depth;
            if (status != TK_Ok && start < owner.m_unit.size()) owner.m_unit.resize(start);
        }
    };
    {
        Attempt attempt{*this, m_unit.size()};
        ++m_unit_depth;
        attempt.status = write();
        TK_TRY(attempt.status);
    }
    if (!InUnit()) EmitUnit(false);
    return TK_Ok;
}

/*
 * Queues bytes between lent buffers and the callers, with zlib in between where a stretch is
 * compressed. On input, `Gather` brings plain or inflated bytes into `m_store`, whose unread end
 * is `m_waiting`. On output, appends collect in `m_unit`; `EmitUnit` moves them, deflated if need
 * be, to `m_pending`, and `FlushPending` copies from there into the lent room.
 */
#include "dwf/w3dtk/byte_accumulator.h"

#include <new>

#include "dwfcore/Stream.h"
#include "dwfcore/Zlib.h"

using DWFCore::kStreamBlockBytes;

class ByteAccumulator::Inflater : public DWFCore::ZlibEngine<inflate, inflateEnd> {
public:
    Inflater() {
        if (inflateInit(&m_stream) != Z_OK) throw std::bad_alloc();
    }
};

class ByteAccumulator::Deflater : public DWFCore::ZlibEngine<deflate, deflateEnd> {
public:
    Deflater() {
        if (deflateInit(&m_stream, Z_BEST_COMPRESSION) != Z_OK) throw std::bad_alloc();
    }

    // `flush` as for deflate, which cannot fail on a sound stream with room to write to.
    void append_to(std::string& out, std::string_view bytes, int flush) {
        char block[kStreamBlockBytes];
        // Runs at least once, as Z_FINISH has work to do even without new bytes. `flush` goes with
        // the last part alone.
        do {
            const std::string_view part = bytes.substr(0, kStreamBlockBytes);
            bytes.remove_prefix(part.size());
            feed(part.data(), part.size());
            // A full block may mean that more output is held back, so deflate runs again until one
            // comes out short.
            for (size_t produced = sizeof block; produced == sizeof block;) {
                produced = run(block, sizeof block, bytes.empty() ? flush : Z_NO_FLUSH).produced;
                out.append(block, produced);
            }
        } while (!bytes.empty());
    }
};

ByteAccumulator::ByteAccumulator() = default;
ByteAccumulator::~ByteAccumulator() = default;

void ByteAccumulator::Reset() {
    m_input = m_waiting = {};
    m_room = m_free = {};
    m_pending.clear();
    m_flushed = 0;
    m_total = 0;
    m_inflater.reset();
    m_deflater.reset();
    m_at_last_byte = m_damaged = m_stopping = false;
}

// Plain input is moved over only as far as the request needs it, so that nothing waits here when a stretch begins or
// the parse stops.
std::string_view ByteAccumulator::Gather(size_t count) {
    // Drops what was consumed. The view must then be set anew, since its bytes have moved.
    m_store.erase(0, m_store.size() - m_waiting.size());
    m_waiting = m_store;
    // `before` starts at a size no store has, so that empty input does not end the loop before
    // Inflate has run once: the inflater may still hold output.
    for (size_t before = SIZE_MAX; m_inflater && !m_damaged && m_store.size() < count;) {
        if (m_input.empty() && m_store.size() == before) break;
        before = m_store.size();
        Inflate();
    }
    if (!m_inflater && m_store.size() < count) {
        const std::string_view part = m_input.substr(0, count - m_store.size());
        m_store += part;
        m_input.remove_prefix(part.size());
    }
    return m_waiting = m_store;
}

// What came out before damage was met is kept: a stream then gives the same objects however it is cut into buffers.
void ByteAccumulator::Inflate() {
    // A request wants more than the compressed data gave, so the byte kept back goes and plain
    // input follows. That byte was counted already.
    if (m_at_last_byte) {
        if (m_input.empty()) return;
        m_input.remove_prefix(1);
        m_at_last_byte = false;
        m_inflater.reset();
        return;
    }
    char block[kStreamBlockBytes];
    const size_t offered = std::min(m_input.size(), kStreamBlockBytes);
    m_inflater->feed(m_input.data(), offered);
    const auto [code, produced] = m_inflater->run(block, sizeof block, Z_NO_FLUSH);
    const size_t taken = offered - m_inflater->unconsumed();
    m_input.remove_prefix(taken);
    m_deflated_count += taken;
    if (code == Z_MEM_ERROR) throw std::bad_alloc();
    // The whole store is unread here, because Gather has cut off the consumed front.
    m_waiting = m_store.append(block, produced);
    m_damaged = code != Z_OK && code != Z_BUF_ERROR && code != Z_STREAM_END;
    if (code != Z_STREAM_END) return;
    // Steps back onto the last byte taken: if 7 of 10 were taken, 3 are left, and then 4. With
    // nothing taken, the view has no such byte before it.
    m_at_last_byte = taken > 0;
    if (m_at_last_byte) {
        m_input = {m_input.data() - 1, m_input.size() + 1};
    } else {
        m_inflater.reset();
    }
}

// Inflated output can meet the requested count while input is left, hence the loop. Behind damage
// the rest is dropped.
void ByteAccumulator::KeepRemainder() {
    while (!m_input.empty() && !m_damaged) Gather(m_waiting.size() + m_input.size());
    m_input = {};
}

TK_Status ByteAccumulator::PeekByte(unsigned char& byte) {
    const std::string_view bytes = Peek(1);
    if (bytes.empty()) return Shortage();
    byte = bytes[0];
    return TK_Ok;
}

TK_Status ByteAccumulator::StartDecompression() {
    // Plain bytes that wait would be handed out as they are, although they belong to the
    // compressed data.
    if (m_inflater || m_deflater || !m_waiting.empty()) return TK_Error;
    m_inflater = std::make_unique<Inflater>();
    return TK_Ok;
}

TK_Status ByteAccumulator::StopDecompression(bool end) {
    if (end) {
        if (std::exchange(m_at_last_byte, false) && !m_input.empty()) m_input.remove_prefix(1);
        m_inflater.reset();
        m_waiting = {};
        m_damaged = false;
    }
    return TK_Ok;
}

TK_Status ByteAccumulator::PrepareBuffer(std::span<char> room) {
    m_room = m_free = room;
    return FlushPending();
}

TK_Status ByteAccumulator::FlushPending() {
    // With 100 bytes pending and room for 60, 60 are copied and m_flushed marks the place; a later
    // buffer gets the other 40.
    const size_t count = m_pending.copy(m_free.data(), m_free.size(), m_flushed);
    m_free = m_free.subspan(count);
    m_flushed += count;
    if (m_flushed < m_pending.size()) return TK_NeedMoreData;
    m_pending.clear();
    m_flushed = 0;
    return TK_Ok;
}

TK_Status ByteAccumulator::AppendBytes(const void* bytes, size_t count) {
    if (count == 0) return TK_Ok;
    return AppendWhole([&] {
        m_unit.append(static_cast<const char*>(bytes), count);
        return TK_Ok;
    });
}

void ByteAccumulator::EmitUnit(bool last) {
    const size_t before = m_pending.size();
    if (m_deflater) {
        m_deflater->append_to(m_pending, m_unit, last ? Z_FINISH : Z_NO_FLUSH);
    } else if (m_pending.empty()) {
        m_pending.swap(m_unit);
    } else {
        m_pending += m_unit;
    }
    m_unit.clear();
    m_total += m_pending.size() - before;
    // Comes after the total is taken, since it may empty m_pending. What finds no room stays
    // there.
    FlushPending();
}

TK_Status ByteAccumulator::StartCompression() {
    if (m_inflater || m_deflater) return TK_Error;
    // What the unit holds so far is to stay plain, so it must leave before the deflater exists.
    EmitUnit(false);
    m_deflater = std::make_unique<Deflater>();
    m_stopping = false;
    return TK_Ok;
}

TK_Status ByteAccumulator::StopCompression(bool flush) {
    // A repeated call finds no deflater, but m_stopping lets it through to flush the rest.
    if (!m_deflater && !m_stopping) return TK_Error;
    if (m_deflater && flush) EmitUnit(true);
    m_deflater.reset();
    m_stopping = flush && !InUnit() && FlushPending() != TK_Ok;
    return m_stopping ? TK_NeedMoreData : TK_Ok;
}

#include "dwf/duzizu/stream/input.h"

#include <algorithm>
#include <cstring>

#include "dwf/duzizu/file.h"
#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/stream/compression.h"

using namespace w2d;

namespace {

// Deflate blocks may hold nothing but their code tables, which take long to read. So a byte of a section that has
// itself been expanded, out of an archive, costs as much as an opcode.
int64_t section_work(size_t bytes, int64_t stream_bytes, const WT_File& file) {
    return stream_bytes > file.options.stored_bytes ? static_cast<int64_t>(bytes) * limits::work_per_opcode : 0;
}

// The room for one long operand is not kept for the rest of the stream.
bool is_oversized(size_t capacity, size_t needed) { return capacity / 16 > std::max(needed, limits::block_bytes); }

}  // namespace

// Moves the kept and the unconsumed bytes to the start of a buffer of `capacity`, with `gap` bytes between the two.
void WT_Byte_Queue::rearrange(size_t keep, size_t gap, size_t capacity) {
    std::unique_ptr<uint8_t[]> other;
    if (capacity > m_capacity || is_oversized(m_capacity, capacity))
        other = std::make_unique_for_overwrite<uint8_t[]>(capacity);
    uint8_t* const start = other ? other.get() : m_buffer.get();
    const size_t unconsumed = size();
    if (m_buffer) {
        std::memmove(start, m_next - keep, keep);
        std::memmove(start + keep + gap, m_next, unconsumed);
    }
    m_next = start + keep;
    m_end = m_next + gap + unconsumed;
    if (other) {
        m_buffer = std::move(other);
        m_capacity = capacity;
    }
}

std::span<uint8_t> WT_Byte_Queue::make_room(size_t keep) {
    const size_t used = keep + size();
    const auto room = [this] { return m_capacity - static_cast<size_t>(m_end - m_buffer.get()); };
    const size_t ample = std::max(2 * used, limits::block_bytes);
    if (room() < limits::block_bytes / 2 || is_oversized(m_capacity, ample)) rearrange(keep, 0, ample);
    return {m_end, std::min(room(), std::max(used, limits::block_bytes))};
}

void WT_Byte_Queue::push_front(std::span<const uint8_t> bytes, size_t keep) {
    if (keep == 0 && bytes.size() <= static_cast<size_t>(m_next - m_buffer.get())) {
        m_next -= bytes.size();
    } else {
        rearrange(keep, bytes.size(), keep + bytes.size() + size());
    }
    std::ranges::copy(bytes, m_next);
}

WT_Input::WT_Input(WT_File& file) : m_file(file) {}

WT_Input::~WT_Input() = default;

void WT_Input::reset(int64_t position) {
    m_window.truncate();
    m_raw.truncate();
    m_fetched = position;
    m_pending_skip = 0;
    m_work = m_stream_bytes = 0;
    m_failure = WT_Result::Success;
    m_compression_kind = 0;
    m_decompressor.reset();
    if (has_mark()) set_mark();
}

int64_t WT_Input::read_ahead() const {
    return static_cast<int64_t>(m_raw.size()) + (m_compression_kind != 0 ? 0 : m_fetched - position());
}

void WT_Input::put_back(std::span<const uint8_t> bytes) {
    const size_t keep = kept();
    m_window.push_front(bytes, keep > bytes.size() ? keep - bytes.size() : 0);
    if (has_mark()) m_mark = std::min(m_mark, position());
}

void WT_Input::skip(uint64_t count) {
    const size_t arrived = std::min<uint64_t>(count, m_window.size());
    consume(arrived);
    m_pending_skip += static_cast<int64_t>(count - arrived);
    if (has_mark() && m_pending_skip > 0) set_mark();
}

WT_Result WT_Input::begin_section(int32_t kind) {
    if (m_compression_kind != 0) return WT_Result::Corrupt_Data;
    m_decompressor = WT_Decompressor::create(kind, m_file);
    WT_TRY(m_decompressor->start());
    m_compression_kind = kind;
    m_raw.push_front(bytes());
    m_work += section_work(m_window.size(), m_stream_bytes, m_file);
    m_fetched -= static_cast<int64_t>(m_window.size());
    m_window.truncate();
    return WT_Result::Success;
}

bool WT_Input::is_overworked() const {
    const int64_t stored = std::min(m_stream_bytes, m_file.options.stored_bytes);
    return m_work > limits::free_work + limits::work_per_stored_byte * stored;
}

WT_Result WT_Input::fetch() {
    if (m_pending_skip > 0 && m_compression_kind == 0 && m_raw.size() == 0) WT_TRY(seek_over_pending_skip());
    const size_t held = kept() + m_window.size(), most = std::min(limits::operand_bytes, m_file.budget.left());
    if (held > most || is_overworked()) return WT_Result::Out_Of_Memory;

    size_t count = 0;
    const std::span<uint8_t> room = m_window.make_room(kept());
    WT_TRY(produce(room.first(std::min(room.size(), most - held + limits::block_bytes)), count));
    m_work += static_cast<int64_t>(count);
    m_window.extend(count);
    m_fetched += static_cast<int64_t>(count);

    const int64_t skipped = std::min(m_pending_skip, static_cast<int64_t>(m_window.size()));
    consume(static_cast<size_t>(skipped));
    m_pending_skip -= skipped;
    return WT_Result::Success;
}

WT_Result WT_Input::seek_over_pending_skip() {
    int64_t moved = 0;
    const WT_Result result = m_file.stream_seek_callback(m_file, m_pending_skip, moved);
    moved = std::clamp<int64_t>(moved, 0, m_pending_skip);
    m_fetched += moved;
    m_pending_skip -= moved;
    WT_TRY(result);
    return m_pending_skip > 0 ? WT_Result::Need_More_Data : WT_Result::Success;
}

WT_Result WT_Input::produce(std::span<uint8_t> room, size_t& count) {
    if (m_compression_kind != 0) {
        const WT_Result result = m_decompressor->decompress(room.size(), count, room.data());
        // The end of the section, or a fault in it, counts only when the reader has come that far.
        if (count > 0) return WT_Result::Success;
        return result == WT_Result::Decompression_Ended ? end_section() : result;
    }
    if (m_raw.size() == 0) return read_stream(room, count);

    // Only a little at first: the next section may be near, and what lies behind its start has to go back.
    count = std::min({m_raw.size(), room.size(), std::max<size_t>(m_window.size(), 256)});
    std::ranges::copy(m_raw.bytes().first(count), room.data());
    m_raw.consume(count);
    m_work -= section_work(count, m_stream_bytes, m_file);  // they lay behind the section after all
    return WT_Result::Success;
}

WT_Result WT_Input::end_section() {
    if (m_raw.size() == 0) WT_TRY(fetch_raw());
    if (m_raw.bytes()[0] != '}') return WT_Result::Corrupt_Data;
    m_raw.consume(1);
    m_compression_kind = 0;
    m_decompressor.reset();
    return WT_Result::Success;
}

WT_Result WT_Input::fetch_raw() {
    if (is_overworked()) return WT_Result::Out_Of_Memory;
    size_t count = 0;
    WT_TRY(read_stream(m_raw.make_room(0), count));
    m_raw.extend(count);
    m_work += section_work(count, m_stream_bytes, m_file);
    return WT_Result::Success;
}

// Takes all that the stream has, so that a stream which gives little at a time is not parsed again for each piece.
WT_Result WT_Input::read_stream(std::span<uint8_t> room, size_t& count) {
    WT_TRY(m_failure);
    WT_Result result;
    size_t got = 0;
    do {
        got = 0;
        result = m_file.stream_read_callback(m_file, room.size() - count, got, room.data() + count);
        count += got;
    } while (result == WT_Result::Success && got > 0 && count < room.size());
    m_stream_bytes += static_cast<int64_t>(count);
    if (result != WT_Result::Need_More_Data && result != WT_Result::End_Of_Stream) m_failure = result;
    if (count > 0) return WT_Result::Success;
    return result == WT_Result::Success ? WT_Result(WT_Result::Need_More_Data) : result;
}

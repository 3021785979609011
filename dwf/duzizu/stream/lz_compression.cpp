/*
 * Codes and decodes a section as tokens, each a run of literals followed, perhaps, by a copy of
 * bytes from the last 65,536. The compressor appends its input to a history, codes all but the
 * tail and passes the tokens to the output; `stop` codes the tail and ends the section. The
 * decompressor rebuilds that history token by token and hands out the part not yet delivered.
 */
#include "dwf/duzizu/stream/lz_compression.h"

#include <algorithm>
#include <utility>

#include "dwf/duzizu/stream/output.h"

namespace {

constexpr size_t window = 65'536;
constexpr size_t extended = 15;  // a half of the header with this value is continued by a byte
constexpr size_t most_literals = extended + 255;
constexpr size_t length_bias = 3;
// A length code of 0 means no match, so the least that can be coded is 1, for 4 bytes.
constexpr size_t shortest = length_bias + 1;
constexpr size_t longest = length_bias + extended + 255;
constexpr int most_candidates = 65;

std::span<const uint8_t> without_terminator(std::span<const uint8_t> dictionary) {
    return dictionary.empty() ? dictionary : dictionary.first(dictionary.size() - 1);
}

// The result stays below 65,536, so it can index `m_newest` directly.
size_t hash(const uint8_t* four) { return ((four[3] * 8 ^ four[2]) * 4 ^ four[1]) * 8 ^ four[0]; }

}  // namespace

WT_LZ_Compressor::WT_LZ_Compressor(WT_Output& output, std::span<const uint8_t> dictionary, int32_t version)
    : m_output(output), m_newest(window), m_older(window) {
    auto primed = without_terminator(dictionary);
    // Readers of these versions may lack the start of the table.
    if (version < 37) primed = primed.subspan(std::min<size_t>(primed.size(), 65));
    m_bytes.assign(primed.begin(), primed.end());
    // The dictionary is only history to copy from; coding begins behind it.
    m_next = primed.size();
}

WT_Result WT_LZ_Compressor::start() {
    m_started = true;
    return WT_Result::Success;
}

WT_Result WT_LZ_Compressor::compress(size_t count, const void* bytes) {
    // Positions count from the start of the history and stay valid when old bytes go; `m_dropped`
    // tells how many went. Waiting for two windows means that a whole window of new bytes pays for
    // each move.
    if (const size_t history = m_next - m_dropped; history > 2 * window) {
        m_bytes.erase(m_bytes.begin(), m_bytes.begin() + (history - window));
        m_dropped = m_next - window;
    }
    const auto* first = static_cast<const uint8_t*>(bytes);
    m_bytes.insert(m_bytes.end(), first, first + count);
    // The last bytes wait, since a match among them may go on in the next ones.
    return code_until(end() - std::min(end(), longest));
}

WT_Result WT_LZ_Compressor::stop() {
    m_started = false;
    WT_TRY(code_until(end()));
    // Without literals this token would have a zero header, which is the end mark.
    if (m_literals > 0) put_token({});
    m_tokens.insert(m_tokens.end(), {0, '}'});
    return m_output.write_to_stream(m_tokens);
}

WT_Result WT_LZ_Compressor::code_until(size_t limit) {
    while (m_next < limit) {
        if (const Match match = longest_match(); match.length >= shortest) {
            put_token(match);
            m_next += match.length;
        } else {
            ++m_next;
            if (++m_literals == most_literals) put_token({});
        }
    }
    const WT_Result result = m_output.write_to_stream(m_tokens);
    m_tokens.clear();
    return result;
}

WT_LZ_Compressor::Match WT_LZ_Compressor::longest_match() {
    // Only positions whose four bytes all lie before `m_next` are chained. Those inside a match
    // just coded are caught up here.
    for (; m_chained + shortest <= m_next; ++m_chained) {
        m_older[m_chained % window] = std::exchange(m_newest[hash(at(m_chained))], m_chained);
    }
    Match best;
    const size_t wanted = std::min(end() - m_next, longest);
    if (wanted < shortest) return best;

    // An unused slot leads to position 0, which does no harm because the bytes themselves are
    // compared.
    size_t start = m_newest[hash(at(m_next))];
    for (int tried = 0; tried < most_candidates && m_next - start <= window; ++tried) {
        const uint8_t* const from = at(start);
        // A match stops short of `m_next`, since the reader refuses a copy that overlaps its own
        // output.
        const size_t length = std::mismatch(from, from + std::min(wanted, m_next - start), at(m_next)).first - from;
        if (length > best.length) best = {start, length};
        if (length == wanted || start == 0) break;
        start = m_older[start % window];
    }
    return best;
}

// Codes the waiting literals, which end at `m_next`, and then the match. With 20 literals and 30
// bytes from 100 back, the header is 0xFF, then come 5, the literals, 12 (30 - 3 - 15), and 99 as
// the two bytes 99 and 0.
void WT_LZ_Compressor::put_token(Match match) {
    const size_t code = match.length > 0 ? match.length - length_bias : 0;
    m_tokens.push_back(std::min(code, extended) << 4 | std::min(m_literals, extended));
    if (m_literals >= extended) m_tokens.push_back(m_literals - extended);
    m_tokens.insert(m_tokens.end(), at(m_next - m_literals), at(m_next));
    m_literals = 0;
    if (code == 0) return;
    if (code >= extended) m_tokens.push_back(code - extended);
    const size_t place = m_next - 1 - match.start;
    m_tokens.insert(m_tokens.end(), {uint8_t(place), uint8_t(place >> 8)});
}

WT_LZ_Decompressor::WT_LZ_Decompressor(WT_Input& input, std::span<const uint8_t> dictionary, int32_t version)
    : m_input(input), m_counts_backwards(version >= w2d::first_version_compressed) {
    const auto primed = without_terminator(dictionary);
    if (m_counts_backwards) m_history.assign(primed.begin(), primed.end());
}

// The last `m_undelivered` bytes of the history are still owed to the caller. An end or a fault is
// kept in `m_end` and answered only after the bytes before it have been handed out.
WT_Result WT_LZ_Decompressor::decompress(size_t wanted, size_t& got, void* buffer) {
    for (got = 0;;) {
        const size_t count = std::min(wanted - got, m_undelivered);
        std::copy_n(m_history.end() - m_undelivered, count, static_cast<uint8_t*>(buffer) + got);
        m_undelivered -= count;
        got += count;
        if (got == wanted) return WT_Result::Success;
        WT_TRY(m_end);

        // Nothing is undelivered at this point, so trimming loses no output.
        if (m_history.size() > 2 * window) m_history.erase(m_history.begin(), m_history.end() - window);
        const WT_Result result = decode_token();
        if (result == WT_Result::Need_More_Data) {
            WT_TRY(m_input.fetch_raw());
        } else {
            m_end = result;
        }
    }
}

// Consumes nothing until the whole token has arrived.
WT_Result WT_LZ_Decompressor::decode_token() {
    const auto token = m_input.raw().bytes();
    size_t size = 0;
    // Past the bytes at hand this gives 0 but still counts, so one check of `size` at the end
    // covers the whole token.
    const auto next = [&]() -> size_t { return ++size <= token.size() ? token[size - 1] : 0; };
    const auto continued = [&](size_t half) { return half == extended ? half + next() : half; };

    const size_t header = next();
    const size_t literals = continued(header & 0x0F);
    const size_t literals_at = std::exchange(size, size + literals);
    const size_t code = continued(header >> 4);
    size_t place = code > 0 ? next() : 0;
    if (code > 0) place |= next() << 8;
    if (size > token.size()) return WT_Result::Need_More_Data;

    // Consuming moves no bytes, so `token` can still be read below.
    m_input.raw().consume(size);
    if (header == 0) return WT_Result::Decompression_Ended;
    m_history.insert(m_history.end(), token.begin() + literals_at, token.begin() + literals_at + literals);
    m_undelivered = literals;
    if (code == 0) return WT_Result::Success;

    // The literals of this token are already in the history and count towards the distance.
    const size_t known = std::min(m_history.size(), window);
    if (place >= known) return WT_Result::Corrupt_Data;
    // Older streams count the place from the start of the window: with 1,000 bytes known, place 99
    // is 901 back there, but 100 back in newer ones.
    const size_t distance = m_counts_backwards ? place + 1 : known - place;
    const size_t length = code + length_bias;
    if (length > distance) return WT_Result::Corrupt_Data;
    m_history.resize(m_history.size() + length);
    // Growing the history may move it, so both ends of the copy are found from the new end.
    std::copy_n(m_history.end() - length - distance, length, m_history.end() - length);
    m_undelivered += length;
    return WT_Result::Success;
}

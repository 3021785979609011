/*
 * Takes single values off the stream in binary, text or hex form. Text numbers and words go
 * through the input's scan, which hands a parser a span of bytes to move through; the two longer
 * parsers here answer Need_More_Data when that span ends before the value does. Blanks and hex
 * digits are instead looked at in place and consumed step by step. Skipping a group also lowers
 * nesting_level, so that count has to be right beforehand.
 */
#include "dwf/duzizu/codec.h"
#include "dwfcore/Refusal.h"

using namespace w2d;

namespace {

// A text number that must lie within `least` and the greatest value of its type.
template <class Narrow>
WT_Result read_narrow(WT_Input& input, Narrow& value, int32_t least) {
    return input.scan([&](const uint8_t*& next, const uint8_t* end) -> WT_Result {
        int32_t wide = 0;
        WT_TRY(parse_integer(next, end, wide));
        // Checked while still wide, as the cast would wrap: 256 for a uint8_t is refused instead
        // of becoming 0, and `value` keeps what it had.
        if (wide < least || wide > std::numeric_limits<Narrow>::max()) return WT_Result::Corrupt_Data;
        value = static_cast<Narrow>(wide);
        return WT_Result::Success;
    });
}

// A closing quote is consumed, but the blank or ")" that ends a bare word is left for the next
// read. Reaching `maximum` is a failure, so the longest word accepted has one byte less.
WT_Result parse_word(const uint8_t*& next, const uint8_t* end, std::string& word, size_t maximum, bool allow_paren) {
    WT_TRY(parse_blanks(next, end));
    const uint8_t quote = *next == '"' || *next == '\'' ? *next++ : 0;
    for (word.clear(); next < end && word.size() < maximum; word += static_cast<char>(*next++)) {
        const uint8_t c = *next;
        // The byte behind a backslash skips the tests below and joins the word as it is, so "\)"
        // gives ")".
        if (c == '\\') {
            if (++next == end) break;
        } else if (quote) {
            if (c == quote) return ++next, WT_Result::Success;
        } else if (c == ')' || (c != 0 && WT_Opcode::is_blank(c))) {
            return WT_Result::Success;
        } else if (c == '\'' || c == '{' || (c == '(' && !(allow_paren && word.empty()))) {
            return WT_Result::Corrupt_Data;
        }
    }
    // Even a bare word is unfinished here, since the next byte could still belong to it.
    if (word.size() < maximum) return WT_Result::Need_More_Data;
    return maximum > limits::text_bytes ? DWFCore::refused(WT_Result::Corrupt_Data) : WT_Result::Corrupt_Data;
}

// Up to and including the ")" that closes the `open` groups.
WT_Result parse_rest_of_groups(const uint8_t*& next, const uint8_t* end, int64_t open) {
    // With one group open, "a (b) c)" counts 2, 1, 0 and stops at the last bracket. Brackets
    // within apostrophes do not count, nor does a byte behind a backslash.
    for (bool quoted = false; next < end;) {
        const uint8_t c = *next++;
        if (c == '\\' && next < end) ++next;
        if (c == '\'') quoted = !quoted;
        if (quoted) continue;
        if (c == '(') ++open;
        if (c == ')' && --open <= 0) return WT_Result::Success;
        // A binary block is stepped over by its size, which does not include the size field
        // itself, because its bytes may look like brackets or quotes.
        if (c == '{') {
            uint32_t size = 0;
            if (end - next < int64_t{sizeof size}) break;
            std::memcpy(&size, next, sizeof size);
            if (size == 0) return WT_Result::Corrupt_Data;
            next += sizeof size;
            if (end - next < size) break;
            next += size;
        }
    }
    return WT_Result::Need_More_Data;
}

}  // namespace

WT_Result WT_File::read(WT_Color_RGBA& color) {
    uint8_t bytes[4];
    WT_TRY(read(sizeof bytes, bytes));
    color = {bytes[0], bytes[1], bytes[2], bytes[3]};
    // Older streams have blue in the first byte and red in the third.
    if (stream_version() < first_version_red_first) std::swap(color.r, color.b);
    return WT_Result::Success;
}

WT_Result WT_File::read_long_count(int32_t& count) {
    uint8_t bytes[3];
    WT_TRY(read(sizeof bytes, bytes));
    // The low byte comes first, and the first of the three bytes adds nothing: 1 and 2 in the
    // others give 256 + 513 = 769.
    count = 256 + (bytes[1] | bytes[2] << 8);
    return WT_Result::Success;
}

void WT_File::each_from_relative(std::span<WT_Logical_Point> steps) {
    for (WT_Logical_Point& point : steps) point = from_relative(point);
}

WT_Result WT_File::put_back(size_t count, const void* bytes) {
    return guarded([&] {
        m_input.put_back({static_cast<const uint8_t*>(bytes), count});
        return WT_Result();
    });
}

WT_Result WT_File::skip(uint64_t count) {
    m_input.skip(count);
    return WT_Result::Success;
}

// Not by a scan, which would hold any number of blanks in memory.
WT_Result WT_File::peek_past_blanks(uint8_t& byte) {
    for (;; m_input.consume(1)) {
        WT_TRY(peek(byte));
        if (!WT_Opcode::is_blank(byte)) return WT_Result::Success;
    }
}

// Succeeds only on seeing a byte that is not blank, which stays in the input.
WT_Result WT_File::skip_blanks() {
    uint8_t next = 0;
    return peek_past_blanks(next);
}

WT_Result WT_File::skip_past_matching_paren(int level) {
    // From nesting level 3 to level 1, two groups must close. At least one is closed even if
    // `level` is not below the current one.
    const int open = std::max(nesting_level - level, 1);
    WT_TRY(m_input.scan([&](auto& next, auto end) { return parse_rest_of_groups(next, end, open); }));
    nesting_level -= open;
    return WT_Result::Success;
}

WT_Result WT_File::read_text(int32_t& value) {
    return m_input.scan([&](auto& next, auto end) { return parse_integer(next, end, value); });
}

WT_Result WT_File::read_text(uint32_t& value) {
    return m_input.scan([&](auto& next, auto end) -> WT_Result {
        WT_TRY(parse_blanks(next, end));
        return parse_digits(next, end, value);
    });
}

// The lower bound leaves out -32768, although the type could hold it.
WT_Result WT_File::read_text(int16_t& value) { return read_narrow(m_input, value, -INT16_MAX); }

WT_Result WT_File::read_text(uint16_t& value) { return read_narrow(m_input, value, 0); }

WT_Result WT_File::read_text(uint8_t& value) { return read_narrow(m_input, value, 0); }

WT_Result WT_File::read_text(double& value) {
    return m_input.scan([&](auto& next, auto end) { return parse_double(next, end, value); });
}

WT_Result WT_File::read_text(WT_Logical_Point& point) {
    return m_input.scan([&](auto& next, auto end) { return parse_point(next, end, point); });
}

WT_Result WT_File::read_text(WT_Logical_Box& box) {
    return all_or_nothing([&] { return read_ascii(*this, box.min, box.max); });
}

WT_Result WT_File::read_text(WT_Color_RGBA& color) {
    // Red comes first here at every stream version, so nothing is swapped as it is for the binary
    // form.
    return all_or_nothing([&] { return read_ascii(*this, color.r, ',', color.g, ',', color.b, ',', color.a); });
}

WT_Result WT_File::read_text(std::string& word, size_t maximum, bool allow_initial_paren) {
    // One above the limit, so that a word of exactly text_bytes bytes still passes parse_word.
    maximum = std::min(maximum, limits::text_bytes + 1);
    WT_TRY(
        m_input.scan([&](auto& next, auto end) { return parse_word(next, end, word, maximum, allow_initial_paren); }));
    // Cuts the word at its first zero byte, which parse_word lets through; what lay behind it is
    // consumed all the same.
    word.resize(std::strlen(word.c_str()));
    return WT_Result::Success;
}

WT_Result WT_File::read_hex(uint8_t& byte) {
    WT_TRY(skip_blanks());
    WT_TRY(m_input.require(2));
    const int high = hex_digit(m_input.bytes()[0]), low = hex_digit(m_input.bytes()[1]);
    // Blanks may precede the pair but not split it: "4F" gives 79, "4 F" is corrupt. Both digits
    // are still in the input on this failure.
    if (high < 0 || low < 0) return WT_Result::Corrupt_Data;
    byte = static_cast<uint8_t>(high << 4 | low);
    m_input.consume(2);
    return WT_Result::Success;
}

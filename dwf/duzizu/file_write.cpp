/*
 * Formats operands as the bytes or text of a stream. Raw bytes end in `write(count, bytes)`, which
 * passes them to `m_output` or, while `m_capture` is set, collects them in memory.
 * `options.allow_binary_data` picks the binary or the readable form of a text, and
 * `options.target_version` the byte order of a colour. An operand that is refused here with
 * `Usage_Error` is refused before any of it is written.
 */
#include <cmath>

#include "dwf/duzizu/codec.h"

using namespace w2d;

namespace {

constexpr size_t hex_bytes_per_line = 30;

void append_hex(std::string& text, uint8_t byte) {
    // The high half comes first and there are always two digits: 0x0A gives "0A".
    constexpr char digits[] = "0123456789ABCDEF";
    text += {digits[byte >> 4], digits[byte & 15]};
}

}  // namespace

WT_Result WT_File::write(size_t count, const void* bytes) {
    if (!m_capture) return m_output.write({static_cast<const uint8_t*>(bytes), count});
    m_capture->append(std::string_view(static_cast<const char*>(bytes), count));
    return WT_Result::Success;
}

WT_Result WT_File::write(WT_Color_RGBA color) {
    // `color` is a copy, so the swap does not reach the caller's value.
    if (options.target_version < first_version_red_first) std::swap(color.r, color.b);
    const uint8_t bytes[] = {color.r, color.g, color.b, color.a};
    return emit(sizeof bytes, bytes);
}

// Goes straight to `m_output`, even while `m_capture` is set.
WT_Result WT_File::write_uncompressed(std::string_view bytes) {
    return m_output.write_uncompressed({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

WT_Result WT_File::write_count(int32_t count) {
    if (!fits_count(count)) return WT_Result::Usage_Error;
    // A count below 256 takes one byte. A larger one is a 0 byte and then 16 bits that hold the
    // count less 256, so 300 is written as 0 and 44.
    if (count < 256) return write(static_cast<uint8_t>(count));
    return write_binary(*this, uint8_t{0}, static_cast<uint16_t>(count - 256));
}

WT_Result WT_File::write_integer(int64_t value, Padding padding) {
    // Just enough for the longest value, -9223372036854775808. `to_chars` adds no terminator, so
    // the view is bounded by the pointer that it returns.
    char digits[20];
    const std::string_view number(digits, std::to_chars(digits, std::end(digits), value).ptr);
    return padding.width == 0 ? write(number) : write(padding.apply(number));
}

WT_Result WT_File::write_text(double value) {
    if (!std::isfinite(value)) return WT_Result::Usage_Error;
    return write(m_double_format.apply(value));
}

WT_Result WT_File::write_text(WT_Logical_Point point) { return write_ascii(*this, point.x, ',', point.y); }

WT_Result WT_File::write_text(const WT_Logical_Box& box) { return write_ascii(*this, box.min, ' ', box.max); }

WT_Result WT_File::write_text(WT_Color_RGBA color) {
    return write_ascii(*this, color.r, ',', color.g, ',', color.b, ',', color.a);
}

WT_Result WT_File::write_text(const char16_t* text) {
    // Null is written like an empty text.
    const std::u16string_view units(text ? text : u"");
    const size_t unit_bytes = options.allow_binary_data ? 2 : 4;
    if (units.size() * unit_bytes > limits::text_bytes) return note_failure(WT_Result::Usage_Error);
    if (options.allow_binary_data) {
        // The count is of 16-bit units, not of bytes or characters; a surrogate pair counts as
        // two.
        return write_binary(*this, '{', static_cast<int32_t>(units.size()), all_of(units), '}');
    }
    std::string digits;
    for (char16_t unit : units) {
        // High byte first, whatever the machine's byte order: 'A' becomes 0041.
        append_hex(digits, unit >> 8);
        append_hex(digits, unit & 0xFF);
    }
    return write_ascii(*this, '"', digits, '"');
}

// Uses a fixed format, so `set_double_format` has no effect here.
WT_Result WT_File::write_padded_text(double value) {
    if (!std::isfinite(value)) return WT_Result::Usage_Error;
    return write(Double_Format{.precision = 6, .padding = {11, '0'}}.apply(value));
}

WT_Result WT_File::write_padded_text(WT_Logical_Point point) {
    return write_ascii(*this, padded(point.x), ',', padded(point.y));
}

WT_Result WT_File::write_quoted_string(std::string_view text, bool force_quotes) {
    if (text.size() > limits::text_bytes) return note_failure(WT_Result::Usage_Error);
    // An empty text needs quotes to be visible at all. A double quote matters only in front, where
    // `write_text` opens its hexadecimal form with it.
    const bool bare = !text.empty() && text[0] != '"' && text.find_first_of(" \t\n\r(){}\\'") == text.npos;
    if (bare && !force_quotes) return write(text);
    std::string quoted = "'";
    for (char c : text) {
        // For example, it's becomes 'it\'s'.
        if (c == '\\' || c == '\'') quoted += '\\';
        quoted += c;
    }
    return write(quoted += '\'');
}

WT_Result WT_File::write_hex(uint8_t byte) {
    std::string digits;
    append_hex(digits, byte);
    return write(digits);
}

WT_Result WT_File::write_hex(std::span<const uint8_t> bytes) {
    // Two digits, and a share of the line breaks.
    if (3 * bytes.size() > limits::operand_bytes) return note_failure(WT_Result::Usage_Error);
    std::string line;
    // 70 bytes give lines of 30, 30 and 10; no bytes give no line.
    for (size_t first = 0; first < bytes.size(); first += hex_bytes_per_line) {
        line = '\t';
        for (uint8_t byte : bytes.subspan(first, std::min(hex_bytes_per_line, bytes.size() - first))) {
            append_hex(line, byte);
        }
        WT_TRY(write_ascii(*this, new_line, line));
    }
    return WT_Result::Success;
}

WT_Result WT_File::write_tab_level() {
    // A negative level counts as 0, since as a string length it would turn into a huge size.
    return options.allow_binary_data ? WT_Result() : write("\r\n" + std::string(std::max(tab_level, 0), ' '));
}

WT_Result WT_File::write_geom_tab_level() {
    const Override deeper(tab_level, tab_level + 3);
    return write_tab_level();
}

WT_Result WT_File::set_double_format(std::string_view format) {
    const auto parsed = Double_Format::parse(format);
    // A format that cannot be parsed leaves the former one in force.
    if (!parsed) return WT_Result::Usage_Error;
    m_double_format = *parsed;
    return WT_Result::Success;
}

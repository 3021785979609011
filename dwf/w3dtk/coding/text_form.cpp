/*
 * Writes opcodes as indented lines of text and takes such text apart again. The writer turns the
 * bytes of a field into words by its kind and form, and the reader turns words back by the
 * matching rules, so a change on one side needs its counterpart on the other. The reader peeks at
 * a token and consumes it once it is whole; with the phase and count that the caller keeps, a call
 * that ran short of input can be repeated. A field of numbers is read by `open_field`, `values`
 * and `close_field`, in that order.
 */
#include "dwf/w3dtk/coding/text_form.h"

#include <algorithm>
#include <charconv>

#include "dwf/w3dtk/limits.h"
#include "platform/text/ascii.h"

namespace w3d {
namespace {

constexpr std::string_view document_start = "<HSX>";
constexpr std::string_view document_end = "</HSX>";
constexpr std::string_view element_start = "<TKE_";
constexpr std::string_view line_end = "\r\n";
constexpr std::string_view closing_quote = "\" ";

constexpr auto is_blank = [](char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == '\0'; };
// Quotes count as blanks here, so those around numbers need no step of their own.
constexpr auto is_between_values = [](char c) { return is_blank(c) || c == '"'; };

// Whether `tag` is `opening`, `name` and ">".
bool is_tag(std::string_view tag, std::string_view opening, std::string_view name) {
    return tag.starts_with(opening) && tag.substr(opening.size(), tag.size() - opening.size() - 1) == name;
}

template <class T>
std::optional<T> leading(std::string_view word, auto format) {
    T value{};
    // `from_chars` does not take a plus sign. It stops at the first character that does not fit,
    // so what follows the number in the word is ignored.
    if (word.starts_with('+')) word.remove_prefix(1);
    if (std::from_chars(word.data(), word.data() + word.size(), value, format).ec != std::errc()) return std::nullopt;
    return value;
}

std::optional<int64_t> parse_whole(std::string_view word, Form form) {
    // The prefix makes any form hexadecimal and is required for `Hex`. Without it "10" is 16 for
    // `Hex_Bytes`, 10 for `Decimal` and refused for `Hex`.
    if (word.starts_with("0x")) return leading<int64_t>(word.substr(2), 16);
    if (form == Hex) return std::nullopt;
    return leading<int64_t>(word, form == Hex_Bytes ? 16 : 10);
}

// Of a whole number, as many of the low bytes as the field has.
bool store(const Field& field, std::string_view word, char* out) {
    const auto put = [&](const auto& value) { return value && std::memcpy(out, &*value, field.width); };
    return field.kind == Field::Float ? put(ParseFloat(word)) : put(parse_whole(word, field.form));
}

int64_t whole_at(const Field& field, const char* value) {
    uint64_t bits = 0;
    std::memcpy(&bits, value, field.width);
    // Moves the sign bit of the field to the top and back: with 56 unused bits the byte FF becomes
    // -1, where an unsigned field gives 255.
    const int unused = 64 - 8 * field.width;
    return field.kind == Field::Signed ? int64_t(bits << unused) >> unused : int64_t(bits);
}

void append_hex(std::string& out, uint32_t value, int digits) {
    while (digits--) out += "0123456789ABCDEF"[value >> 4 * digits & 0xF];
}

}  // namespace

void FormatFloat(std::string& out, float value, bool single) {
    char text[64];
    const auto format = single ? std::chars_format::fixed : std::chars_format::general;
    char* end = std::to_chars(text, std::end(text), value, format, 6).ptr;
    // 1e-7 in fixed form is "0.000000" and reads back as 0, so it is written again with nine
    // digits, which tell any two floats apart. A NaN is unequal to everything and takes this path
    // too.
    if (ParseFloat({text, end}) != value) {
        end = std::to_chars(text, std::end(text), value, std::chars_format::general, 9).ptr;
    }
    out.append(text, end);
}

std::optional<float> ParseFloat(std::string_view word) {
    if (const auto value = leading<float>(word, std::chars_format::general)) return value;
    const auto wide = leading<long double>(word, std::chars_format::general);
    return wide ? std::optional(float(*wide)) : std::nullopt;
}

template <class... Parts>
void TextWriter::begin_line(const Parts&... parts) {
    m_out.append(std::max(m_toolkit.GetIndent(), 0), '\t');
    ((m_out += parts), ...);
}

void TextWriter::open_document() { m_out.append(document_start).append(line_end); }
void TextWriter::close_document() { m_out.append(document_end).append(line_end); }

void TextWriter::open_element(uint8_t opcode) {
    begin_line(element_start, opcode_name(opcode), is_bare(opcode) ? "/>" : ">");
    if (opcode != TKE_Comment) m_out += line_end;
}

void TextWriter::close_element(uint8_t opcode) { begin_line("</TKE_", opcode_name(opcode), '>', line_end); }
void TextWriter::open_group(std::string_view tag) { begin_line('<', tag, '>', line_end); }
void TextWriter::close_group(std::string_view tag) { begin_line("</", tag, '>', line_end); }

void TextWriter::field(const Field& field, const void* values, size_t count) {
    const char* bytes = static_cast<const char*>(values);
    begin_line('<', field.tag, "> \"");
    // Raw bytes go out unescaped, so the reader counts exact characters: a blank and a quote
    // before them, a quote and a blank behind them. This spacing must agree with `open_field` and
    // `close_field`.
    if (field.form == Raw) {
        m_out += std::string_view(bytes, count * field.width);
    } else {
        for (size_t i = 0; i < count; ++i) {
            if (i > 0) m_out += ' ';
            number(field, bytes + i * field.width);
        }
    }
    m_out.append(closing_quote).append("</").append(field.tag).append(">").append(line_end);
}

void TextWriter::number(const Field& field, const char* value) {
    if (field.kind == Field::Float) {
        float real;
        std::memcpy(&real, value, sizeof real);
        FormatFloat(m_out, real, field.single);
    } else if (field.form == Decimal) {
        m_out += std::to_string(whole_at(field, value));
    } else if (field.form == Hex) {
        // Eight digits whatever the width. A signed byte of -1 becomes 0xFFFFFFFF, and `store`
        // takes only the low byte back.
        append_hex(m_out += "0x", uint32_t(whole_at(field, value)), 8);
    } else {
        append_hex(m_out, uint32_t(whole_at(field, value)), 2 * field.width);
    }
}

template <class Predicate>
TK_Status TextReader::skip_while(Predicate skipped) {
    while (true) {
        const std::string_view bytes = m_input.Peek(1);
        if (bytes.empty()) return m_input.Shortage();
        const size_t count = std::ranges::find_if_not(bytes, skipped) - bytes.begin();
        // Skipped bytes are consumed at once, so a repeated call goes on where the input ended. On
        // TK_Ok a byte that was not skipped is waiting, which `open_element` and `rest_of_line`
        // rely on.
        m_input.Consume(count);
        if (count < bytes.size()) return TK_Ok;
    }
}

// The token includes the character that ends it, and is not consumed.
template <class Predicate>
TK_Status TextReader::peek_until(Predicate ends, std::string_view& token) {
    for (size_t seen = 0; seen < limits::token_bytes; seen = token.size()) {
        token = m_input.Peek(seen + 1).substr(0, limits::token_bytes);
        if (token.size() <= seen) return m_input.Shortage();
        if (const auto end = std::find_if(token.begin() + seen, token.end(), ends); end != token.end()) {
            token = {token.begin(), end + 1};
            return TK_Ok;
        }
    }
    return m_toolkit.Error("tag or number too long");
}

TK_Status TextReader::peek_tag(std::string_view& tag) {
    TK_TRY(skip_while(is_blank));
    return peek_until([](char c) { return c == '>'; }, tag);
}

TK_Status TextReader::expected(std::string_view what) {
    return m_toolkit.Error(("expected " + std::string(what) + " not found").c_str());
}

TK_Status TextReader::open_element(uint8_t& opcode) {
    while (true) {
        TK_TRY(skip_while(is_blank));
        if (m_input.Peek(1)[0] == ';') return m_input.TakeBytes(&opcode, 1);

        std::string_view tag;
        TK_TRY(peek_tag(tag));
        // One name has brackets of its own: "<TKE_<Streaming_Mode>>".
        const size_t brackets = tag.size() > element_start.size() && tag[element_start.size()] == '<';
        // `peek_tag` stops at the first ">", which here is the inner one; the outer one is a byte
        // further. Nothing of the tag is consumed before that byte has come.
        if (brackets) {
            const size_t size = tag.size() + 1;
            tag = m_input.Peek(size).substr(0, size);
            if (tag.size() < size) return m_input.Shortage();
        }
        m_input.Consume(tag.size());
        if (ascii::equal_ignoring_case(tag, document_start)) continue;
        if (ascii::equal_ignoring_case(tag, document_end)) return TK_Done;
        if (!ascii::equal_ignoring_case(tag.substr(0, element_start.size()), element_start)) {
            return m_toolkit.Error(" error, expected <OPCODE\n");
        }

        std::string_view name = tag.substr(element_start.size());
        name.remove_suffix(1);
        // Drops the end of a bare tag, as in "Name /". If nothing else is left, `npos + 1` is 0
        // and the name is empty.
        name = name.substr(0, name.find_last_not_of("/ ") + 1);
        const std::optional<uint8_t> named = opcode_named(name);
        if (!named) return m_toolkit.Error(("unknown element " + std::string(tag)).c_str());
        opcode = *named;
        return TK_Ok;
    }
}

TK_Status TextReader::opening_line() {
    std::string_view tag;
    TK_TRY(peek_tag(tag));
    m_input.Consume(tag.size());
    return tag.starts_with('<') ? TK_Ok : expected("an opening tag");
}

TK_Status TextReader::closing_line() {
    std::string_view tag;
    TK_TRY(peek_tag(tag));
    if (!tag.starts_with("</")) return expected("a closing tag");
    m_input.Consume(tag.size());
    return TK_Ok;
}

TK_Status TextReader::rest_of_line() {
    TK_TRY(skip_while([](char c) { return c != '\n'; }));
    m_input.Consume(1);
    return TK_Ok;
}

TK_Status TextReader::try_field(std::string_view tag, Phase& phase, bool& found) {
    std::string_view next;
    TK_TRY(peek_tag(next));
    // A tag that does not match stays in the input for whoever reads next.
    found = next.starts_with('<') && ascii::equal_ignoring_case(next.substr(1, next.size() - 2), tag);
    if (found) {
        m_input.Consume(next.size());
        phase = Phase::Opening_Quote;
    }
    return TK_Ok;
}

TK_Status TextReader::open_field(const Field& field, Phase& phase) {
    // Each part that has been consumed moves the phase on, so a repeated call does not look for it
    // again. After `try_field` the tag is already behind.
    if (phase == Phase::Opening_Tag) {
        std::string_view tag;
        TK_TRY(peek_tag(tag));
        if (!is_tag(tag, "<", field.tag)) return expected(field.tag);
        m_input.Consume(tag.size());
        phase = Phase::Opening_Quote;
    }
    if (phase == Phase::Opening_Quote) {
        char blank_and_quote[2];
        // Exactly two characters, since the raw bytes may themselves begin with blanks or quotes.
        // For other forms `values` skips them.
        if (field.form == Raw) TK_TRY(m_input.TakeBytes(blank_and_quote, sizeof blank_and_quote));
        phase = Phase::Values;
    }
    return TK_Ok;
}

TK_Status TextReader::values(const Field& field, char* out, size_t count, size_t& taken) {
    // Words that were taken are consumed, and the count starts from 0 in each call. After a
    // shortage the caller must move `out` on and lower `count` by `taken`.
    for (taken = 0; taken < count; ++taken) {
        std::string_view word;
        TK_TRY(skip_while(is_between_values));
        // A number is complete only when the character behind it has come, since "12" may still
        // become "123". That character stays in the input.
        TK_TRY(peek_until([](char c) { return is_between_values(c) || c == '<'; }, word));
        word.remove_suffix(1);
        if (!store(field, word, out + taken * field.width)) return m_toolkit.Error();
        m_input.Consume(word.size());
    }
    return TK_Ok;
}

TK_Status TextReader::close_field(const Field& field, Phase& phase) {
    if (phase != Phase::Closing_Tag) {
        if (field.form == Raw) {
            char ending[2];
            TK_TRY(m_input.TakeBytes(ending, sizeof ending));
            if (std::string_view(ending, sizeof ending) != closing_quote) return expected(closing_quote);
        } else {
            TK_TRY(skip_while(is_between_values));
        }
        phase = Phase::Closing_Tag;
    }
    std::string_view tag;
    TK_TRY(peek_tag(tag));
    // Only raw fields have their name compared. A value beyond the count is refused for the other
    // forms too: the token is then `8" </Index>`, which does not begin with "</".
    if (field.form == Raw ? !is_tag(tag, "</", field.tag) : !tag.starts_with("</")) return expected(field.tag);
    m_input.Consume(tag.size());
    return TK_Ok;
}

}  // namespace w3d

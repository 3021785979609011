/*
 * Turns each field of a font into its text or binary form and back. `Font_Option` picks the form,
 * by the opcode when reading and by the file's options when writing, and leaves the value to
 * overloads chosen by its type. Where fields share a type, the field's id selects the keywords and
 * the treatment under the file's transform. Height is scaled in both directions.
 */
#include "dwf/duzizu/attributes/font_options.h"

#include <charconv>
#include <cmath>

#include "dwf/duzizu/keywords.h"

namespace w2d {
namespace {

constexpr size_t word_bytes = 80;
// Four of these make 65,536, so a full turn is exactly the range of a 16-bit value.
constexpr int32_t quarter_turn = 16'384;

constexpr Keyword charsets[] = {
    {0, "ANSI"},       {1, "DEFAULT"},   {2, "SYMBOL"},       {77, "MAC"},         {87, "UNICODE"},
    {128, "SHIFTJIS"}, {129, "HANGEUL"}, {130, "JOHAB"},      {134, "GB2312"},     {136, "CHINESEBIG5"},
    {161, "GREEK"},    {162, "TURKISH"}, {163, "VIETNAMESE"}, {177, "HEBREW"},     {178, "ARABIC"},
    {186, "BALTIC"},   {204, "RUSSIAN"}, {222, "THAI"},       {238, "EASTEUROPE"}, {255, "OEM"},
};
constexpr Keyword pitches[] = {{0, "default"}, {1, "fixed"}, {2, "variable"}};
// Steps of 16, because the old binary layout keeps the family in bits 4 to 6 of the word whose
// lowest two bits are the pitch.
constexpr Keyword families[] = {{0, "unknown"}, {16, "roman"},  {32, "swiss"},
                                {48, "modern"}, {64, "script"}, {80, "decorative"}};
// By their bits in the binary form.
constexpr Keyword styles[] = {{1, "bold"}, {2, "italic"}, {4, "underlined"}};

Keyword_Table keywords_of(WT_Object::WT_ID id) {
    if (id == WT_Object::Font_Option_Charset_ID) return charsets;
    // The conversion is needed: two arrays of different lengths would decay to plain pointers in
    // this expression.
    return id == WT_Object::Font_Option_Pitch_ID ? Keyword_Table(pitches) : families;
}

// The number that `text` begins with: 0 without digits, -1 when it is too large to hold.
int32_t leading_number(std::string_view text) {
    // For text of blanks alone the search finds nothing, and the minimum then removes the whole
    // text.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    // `from_chars` accepts a minus sign but no plus.
    if (text.starts_with('+')) text.remove_prefix(1);
    int32_t number = 0;
    const std::errc error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
    return error == std::errc::result_out_of_range ? -1 : number;
}

// ---- The text form of each type of value. The writers begin with the blank behind the token.

WT_Result read_text_value(WT_File& file, WT_Object::WT_ID, auto& value) { return read_ascii(file, value); }
// Serves the types without an overload of their own, such as `int32_t` and `uint16_t`. An overload
// below wins where its type matches exactly.
WT_Result write_text_value(WT_File& file, WT_Object::WT_ID, const auto& value) { return write_ascii(file, ' ', value); }

// The flags are spelt with a sign.
WT_Result read_text_value(WT_File& file, WT_Object::WT_ID, uint32_t& flags) {
    int32_t number = 0;
    WT_TRY(file.read_text(number));
    // The text -1 becomes 0xFFFFFFFF, and the writer's cast turns that into -1 again.
    flags = static_cast<uint32_t>(number);
    return WT_Result::Success;
}
WT_Result write_text_value(WT_File& file, WT_Object::WT_ID, uint32_t flags) {
    return write_ascii(file, ' ', static_cast<int32_t>(flags));
}

WT_Result read_text_value(WT_File& file, WT_Object::WT_ID id, uint8_t& value) {
    std::string word;
    WT_TRY(file.read_text(word, word_bytes));
    // Keywords come first, then numbers: for a charset, "SYMBOL" gives 2 and "134" gives 134,
    // while an unknown word without digits gives 0. "300", a negative number or one too large to
    // hold fails the range check below.
    const int32_t number = value_for(keywords_of(id), word).value_or(leading_number(word));
    if (!std::in_range<uint8_t>(number)) return WT_Result::Corrupt_Data;
    value = static_cast<uint8_t>(number);
    return WT_Result::Success;
}
WT_Result write_text_value(WT_File& file, WT_Object::WT_ID id, uint8_t value) {
    const auto word = word_for(keywords_of(id), value);
    // A value without a keyword, such as charset 200, goes out as a number, which the reader
    // accepts in place of a word.
    return word ? write_ascii(file, ' ', *word) : write_ascii(file, ' ', value);
}

WT_Result read_text_value(WT_File& file, WT_Object::WT_ID, WT_Font_Style& style) {
    WT_Option_Opcode word;
    uint8_t bits = 0;
    WT_TRY(read_options(file, word, [&]() -> WT_Result {
        if (word.type() == WT_Opcode::Extended_Binary) return WT_Result::Corrupt_Data;
        // Bits add up in whatever order the words come: bold and underlined make 1 | 4 = 5. An
        // unknown word adds nothing and is skipped.
        bits |= value_for(styles, word.token()).value_or(0);
        return skip_option(file, word);
    }));
    style = WT_Font_Style::from_bits(bits);
    return WT_Result::Success;
}
WT_Result write_text_value(WT_File& file, WT_Object::WT_ID, WT_Font_Style style) {
    for (const auto& [bit, word] : styles) {
        if (style.bits() & bit) WT_TRY(write_ascii(file, ' ', word));
    }
    return WT_Result::Success;
}

// ---- The binary form

WT_Result read_binary_value(WT_File& file, auto& value) { return read_binary(file, value); }
WT_Result write_binary_value(WT_File& file, const auto& value) { return file.write(value); }

// A bare word would have no end.
WT_Result write_binary_value(WT_File& file, const WT_Counted_String& name) { return name.serialize(file, true); }

WT_Result read_binary_value(WT_File& file, WT_Font_Style& style) {
    uint8_t bits = 0;
    WT_TRY(file.read(bits));
    style = WT_Font_Style::from_bits(bits);
    return WT_Result::Success;
}
WT_Result write_binary_value(WT_File& file, WT_Font_Style style) { return file.write(style.bits()); }

// ---- The file's transform

double scaled_height(int32_t height, const WT_File_Options& options) {
    return options.apply_transform ? height * options.transform.y_scale : height;
}

template <class Value>
Value as_written(const Value& value, WT_Object::WT_ID id, const WT_File_Options& options) {
    // Strings and styles have no arithmetic, so this part must not be compiled for them. The
    // integer types are shared by several fields, which is why the id is checked as well.
    if constexpr (std::is_integral_v<Value>) {
        // The stream gets a height without sign or fraction: 7 under a `y_scale` of -1.5 is -10.5
        // and goes out as 10.
        if (id == WT_Object::Font_Option_Height_ID) return trunc_i32(std::abs(scaled_height(value, options)));
        if (id == WT_Object::Font_Option_Rotation_ID && options.apply_transform) {
            // The cast wraps at a full turn: 20,000 under a rotation of 270 is 20,000 + 3 * 16,384
            // = 69,152, which becomes 3,616.
            return static_cast<Value>(value + options.transform.rotation / 90 % 4 * quarter_turn);
        }
    }
    return value;
}

}  // namespace

template <class Value>
WT_Result Font_Option<Value>::read_operands(WT_Object&, const WT_Option_Opcode& opcode, WT_File& file) {
    Value& value = this->m_value;
    if (opcode.type() == WT_Opcode::Extended_ASCII) {
        WT_TRY(read_text_value(file, m_id, value));
        // The text form wraps each field in parentheses, whose end must be consumed here. A binary
        // field ends with its value.
        WT_TRY(opcode.skip_past_matching_paren(file));
    } else {
        WT_TRY(read_binary_value(file, value));
    }
    if constexpr (std::is_integral_v<Value>) {
        if (m_id == WT_Object::Font_Option_Height_ID) value = trunc_i32(scaled_height(value, file.options));
    }
    // Reached only after a complete read, as each failure above returns first.
    this->materialized = true;
    return WT_Result::Success;
}

template <class Value>
WT_Result Font_Option<Value>::serialize(const WT_Object&, WT_File& file) const {
    // The transform touches this copy alone, so the same font can be written again under another
    // one.
    const Value value = as_written(this->m_value, m_id, file.options);
    // No token is written here, as the font's mask already tells the reader which fields follow.
    if (file.options.allow_binary_data) return write_binary_value(file, value);
    WT_TRY(write_ascii(file, ' ', this->token()));
    WT_TRY(write_text_value(file, m_id, value));
    return file.write(')');
}

// The members are defined in this source file, so other files can link only to the instances
// listed here. A field with a new type of value needs a line of its own.
template class Font_Option<WT_Counted_String>;
template class Font_Option<WT_Font_Style>;
template class Font_Option<uint8_t>;
template class Font_Option<uint16_t>;
template class Font_Option<int32_t>;
template class Font_Option<uint32_t>;

}  // namespace w2d

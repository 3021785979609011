/*
 * Reads and writes three text attributes through one pair of templates, `read_choice` and
 * `write_choice`, each working on a table of words and values. The binary form holds the value as
 * one byte, the text form its word. The background passes its offset as an extra operand, which
 * follows the choice in both forms. The first entry of a table is the fallback for what the table
 * lacks.
 */
#include "dwf/duzizu/attributes/text_alignment.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

constexpr size_t word_bytes = 256;

// The default stands first.
constexpr Keyword horizontal[] = {
    {WT_Text_HAlign::Left, "Left"}, {WT_Text_HAlign::Center, "Center"}, {WT_Text_HAlign::Right, "Right"}};
// `Baseline` has to stay first although its value is 1: the fallback goes by position, not by the
// lowest value.
constexpr Keyword vertical[] = {{WT_Text_VAlign::Baseline, "Baseline"},
                                {WT_Text_VAlign::Descentline, "Descentline"},
                                {WT_Text_VAlign::Halfline, "Halfline"},
                                {WT_Text_VAlign::Capline, "Capline"},
                                {WT_Text_VAlign::Ascentline, "Ascentline"}};
constexpr Keyword backgrounds[] = {
    {WT_Text_Background::None, "None"}, {WT_Text_Background::Ghosted, "Ghosted"}, {WT_Text_Background::Solid, "Solid"}};

// A value outside the table gets the default's word: 9 among the horizontal ones gives "Left".
std::string_view to_word(Keyword_Table table, int32_t value) { return word_for(table, value).value_or(table[0].word); }

bool to_value(Keyword_Table table, std::string_view text, int32_t& value) {
    value = value_for_prefix(table, text).value_or(table[0].value);
    return true;
}

// An operand of either form: a value of the table, then the `rest`.
WT_Result read_choice(const WT_Opcode& opcode, WT_File& file, Keyword_Table table, int32_t& value, auto&... rest) {
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        uint8_t byte = 0;
        WT_TRY(read_binary(file, byte, rest..., '}'));
        // The check comes after the other operands and the closing brace have been read, so an
        // unknown byte costs only the choice: a horizontal 9 becomes `Left`, and reading succeeds.
        value = word_for(table, byte) ? byte : table[0].value;
        return WT_Result::Success;
    }
    std::string word;
    WT_TRY(file.read_text(word, word_bytes));
    to_value(table, word, value);
    return read_ascii(file, rest..., closing(opcode));
}

// Puts the blank in front of each extra operand, so that a choice without any ends right after its
// word: `(TextHAlign Left)`, but `(TextBackground Ghosted 5)`.
auto after_blank(auto number) {
    return [number](WT_File& file) { return write_ascii(file, ' ', number); };
}

template <class Attribute>
WT_Result write_choice(const Attribute& attribute, WT_File& file, Keyword_Table table, int32_t value, auto... rest) {
    constexpr const WT_Opcodes& opcodes = Attribute::opcodes;
    WT_TRY(preamble(file));
    enter_force(attribute, file);
    if (file.options.allow_binary_data) {
        // The number itself goes out here, not the default in its place as in the text form. A 9
        // is written as 9 and becomes the default when `read_choice` meets it.
        return write_extended(file, opcodes.numbers[0], static_cast<uint8_t>(value), rest...);
    }
    return write_ascii(file, new_line, opcodes.tokens[0], ' ', to_word(table, value), after_blank(rest)..., ')');
}

}  // namespace

std::string_view WT_Text_HAlign::enum_to_string(int32_t alignment) { return to_word(horizontal, alignment); }

bool WT_Text_HAlign::string_to_enum(std::string_view text, int32_t& alignment) {
    return to_value(horizontal, text, alignment);
}

WT_Result WT_Text_HAlign::read(const WT_Opcode& opcode, WT_File& file) {
    return read_choice(opcode, file, horizontal, m_value);
}

WT_Result WT_Text_HAlign::serialize(WT_File& file) const { return write_choice(*this, file, horizontal, m_value); }

// A positive result puts the baseline above the insertion point, a negative one below. With ascent
// 80 and descent 20, `Descentline` gives 20, `Halfline` -40, `Capline` -80 and `Ascentline` -100.
// `Baseline` and unknown values give 0.
double WT_Text_VAlign::baseline_rise(double ascent, double descent) const {
    switch (m_value) {
        case Descentline: return descent;
        case Halfline: return -ascent / 2;
        case Capline: return -ascent;
        case Ascentline: return -(ascent + descent);
        default: return 0;
    }
}

std::string_view WT_Text_VAlign::enum_to_string(int32_t alignment) { return to_word(vertical, alignment); }

bool WT_Text_VAlign::string_to_enum(std::string_view text, int32_t& alignment) {
    return to_value(vertical, text, alignment);
}

WT_Result WT_Text_VAlign::read(const WT_Opcode& opcode, WT_File& file) {
    return read_choice(opcode, file, vertical, m_value);
}

WT_Result WT_Text_VAlign::serialize(WT_File& file) const { return write_choice(*this, file, vertical, m_value); }

std::string_view WT_Text_Background::enum_to_string(int32_t background) { return to_word(backgrounds, background); }

bool WT_Text_Background::string_to_enum(std::string_view text, int32_t& background) {
    return to_value(backgrounds, text, background);
}

WT_Result WT_Text_Background::read(const WT_Opcode& opcode, WT_File& file) {
    // `m_offset` travels as the `rest` of the helper, so it is read after the choice and ahead of
    // the closing mark.
    return read_choice(opcode, file, backgrounds, m_background, m_offset);
}

WT_Result WT_Text_Background::serialize(WT_File& file) const {
    return write_choice(*this, file, backgrounds, m_background, m_offset);
}

/*
 * Reads and writes the head of an overpost, a mode and two flags given as words, and leaves the
 * list of objects to the base class. Both directions share the two keyword tables.
 */
#include "dwf/duzizu/drawables/overpost.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

constexpr Keyword modes[] = {
    {WT_Overpost::All, "All"}, {WT_Overpost::All_Fit, "AllFit"}, {WT_Overpost::First_Fit, "FirstFit"}};
constexpr Keyword flags[] = {{true, "True"}, {false, "False"}};

constexpr size_t word_bytes = 256;

template <class Value>
bool look_up(Keyword_Table table, std::string_view word, Value& value) {
    const std::optional<int32_t> found = value_for(table, word);
    if (found) value = static_cast<Value>(*found);
    return found.has_value();
}

}  // namespace

const char* WT_Overpost::enum_to_string(int32_t accept_mode) {
    // The first entry doubles as the fallback, so a mode of 7 gives "All". The words are literals,
    // which keeps the pointer valid and terminated after the return.
    return word_for(modes, accept_mode).value_or(modes[0].word).data();
}

bool WT_Overpost::string_to_enum(std::string_view text, int32_t& accept_mode) {
    return look_up(modes, text, accept_mode);
}

bool WT_Overpost::string_to_boolean(std::string_view text, bool& flag) { return look_up(flags, text, flag); }

// All three words are read before a member changes. An unknown word leaves its member as it was.
WT_Result WT_Overpost::read_head(WT_File& file) {
    std::string words[3];
    for (std::string& word : words) WT_TRY(file.read_text(word, word_bytes));
    string_to_enum(words[0], m_accept_mode);
    string_to_boolean(words[1], m_render_entities);
    string_to_boolean(words[2], m_add_extents);
    // The list's reader looks for its opening bracket without passing blanks.
    return file.skip_blanks();
}

WT_Result WT_Overpost::serialize(WT_File& file) const {
    if (!targets_macros(file)) return WT_Result::Usage_Error;
    return write_with_head(file);
}

WT_Result WT_Overpost::write_head(WT_File& file) const {
    return write_ascii(file, new_line, "(Overpost ", enum_to_string(m_accept_mode), ' ',
                       *word_for(flags, m_render_entities), ' ', *word_for(flags, m_add_extents), ' ');
}

#pragma once

// The syntax of the text form: an element for each opcode, a line for each field.
//
//     <TKE_Reopen_Segment>
//         <Index> "7" </Index>
//     </TKE_Reopen_Segment>
//
// It looks like XML and is not: there are no escapes, and a text is found by the length that stands before it.

#include <cstddef>
#include <string>

#include "dwf/w3dtk/coding/field.h"
#include "dwf/w3dtk/toolkit.h"

namespace w3d {

// While it lives, lines get that many more tabs, or fewer down to none.
class IndentScope {
public:
    explicit IndentScope(BStreamFileToolkit& toolkit, int tabs = 1)
        : m_toolkit(toolkit), m_before(toolkit.GetIndent()) {
        toolkit.SetIndent(std::max(m_before + tabs, 0));
    }
    IndentScope(const IndentScope&) = delete;
    ~IndentScope() { m_toolkit.SetIndent(m_before); }

private:
    BStreamFileToolkit& m_toolkit;
    int m_before;
};

class OutdentScope : IndentScope {
public:
    explicit OutdentScope(BStreamFileToolkit& toolkit, int tabs = 1) : IndentScope(toolkit, -tabs) {}
};

// Appends lines to the opcode that is being written. REQUIRES: inside `ByteAccumulator::AppendWhole`.
class TextWriter {
public:
    explicit TextWriter(BStreamFileToolkit& toolkit) : m_toolkit(toolkit), m_out(toolkit.accumulator.Unit()) {}

    void open_document();
    void close_document();
    void open_element(uint8_t opcode);
    void close_element(uint8_t opcode);
    void open_group(std::string_view tag);
    void close_group(std::string_view tag);
    void field(const Field& field, const void* values, size_t count);

private:
    template <class... Parts>
    void begin_line(const Parts&... parts);
    void number(const Field& field, const char* value);

    BStreamFileToolkit& m_toolkit;
    std::string& m_out;
};

// Takes the text apart. Every operation may answer TK_NeedMoreData, and is then called again with the same arguments.
class TextReader {
public:
    explicit TextReader(BStreamFileToolkit& toolkit) : m_toolkit(toolkit), m_input(toolkit.accumulator) {}

    // The opening tag of the next element. A line that begins with ";" is a comment; the document's end is TK_Done.
    TK_Status open_element(uint8_t& opcode);
    // The line of a group's start, or of the end of a group or an element. The name is not compared.
    TK_Status opening_line();
    TK_Status closing_line();
    TK_Status rest_of_line();

    // A field in three parts. `values` reads as many of the `count` as have come, and says in `taken` how many.
    TK_Status open_field(const Field& field, Phase& phase);
    TK_Status values(const Field& field, char* out, size_t count, size_t& taken);
    TK_Status close_field(const Field& field, Phase& phase);

    // Opens the next field if its tag is this one in any case of letters; `open_field` then goes on from there.
    TK_Status try_field(std::string_view tag, Phase& phase, bool& found);

private:
    template <class Predicate>
    TK_Status skip_while(Predicate skipped);
    template <class Predicate>
    TK_Status peek_until(Predicate ends, std::string_view& token);
    TK_Status peek_tag(std::string_view& tag);
    TK_Status expected(std::string_view what);

    BStreamFileToolkit& m_toolkit;
    ByteAccumulator& m_input;
};

// Takes the next opcode in the toolkit's form.
inline TK_Status read_opcode(BStreamFileToolkit& toolkit, uint8_t& opcode) {
    return toolkit.GetHsxMode() ? TextReader(toolkit).open_element(opcode) : toolkit.accumulator.TakeBytes(&opcode, 1);
}

// Six decimals for a single value and six digits in an array; or nine digits, where those would not read back the same.
void FormatFloat(std::string& out, float value, bool single);
// The number at the start of `word`. Values beyond a float become infinite or 0.
std::optional<float> ParseFloat(std::string_view word);

}  // namespace w3d

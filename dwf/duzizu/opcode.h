#pragma once

// The head of an opcode: what a reader sees before it knows which class the operand belongs to.

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>

#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/result.h"

class WT_File;
class WT_Object;
class WT_Rendition;

class WT_Opcode {
public:
    enum WT_Type {
        Single_Byte,      // P
        Extended_ASCII,   // (Layer ... )
        Extended_Binary,  // { size number ... }
        Bare_Word,        // among options only
        End_Of_Options,   // the ")" behind the last option, which stays in the stream
    };

    virtual ~WT_Opcode() = default;

    // Passes over blanks and reads the next head. The first of a stream must be its header's.
    // With `options` on it reads one of the options inside an operand.
    WT_Result read_opcode(WT_File& file, bool options = false);

    // A new, empty object of the class that this opcode names under `rendition`; null with a failure in `result`.
    std::unique_ptr<WT_Object> make_object_for_opcode(const WT_Rendition& rendition, WT_Result& result) const;

    // Consumes the rest of the operand, up to and including the ")" that closes this opcode.
    virtual WT_Result skip_past_matching_paren(WT_File& file) const;

    WT_Type type() const { return m_type; }
    // The file's nesting level before this opcode.
    int start_level() const { return m_start_level; }
    // With its "(" for the extended ASCII form; "{" for the extended binary form.
    std::string_view token() const { return {m_token.data(), m_size}; }
    size_t size() const { return m_size; }

    // The first byte: the whole opcode in the single-byte form, "(" or "{" in the others.
    uint8_t byte() const { return m_token[0]; }
    void set_single_byte(uint8_t byte) {
        m_token[0] = static_cast<char>(byte);
        m_size = 1;
    }

    // REQUIRES: the extended binary form. The size counts the number, the operand and the "}".
    uint16_t number() const { return m_number; }
    uint32_t binary_size() const { return m_binary_size; }

    static constexpr bool is_token_char(uint8_t c) { return c >= 0x21 && c <= 0x7A && c != '(' && c != ')'; }
    static constexpr bool is_blank(uint8_t c) { return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == 0; }
    static constexpr bool is_terminator(uint8_t c) { return is_blank(c) || c == '(' || c == ')'; }

private:
    WT_Result read_header(WT_File& file);
    WT_Result read_token(WT_File& file, WT_Type type);
    WT_Result read_binary_head(WT_File& file);

    std::array<char, w2d::limits::token_bytes> m_token{};
    size_t m_size = 0;
    WT_Type m_type = Single_Byte;
    int m_start_level = 0;
    uint32_t m_binary_size = 0;
    uint16_t m_number = 0;
};

// An option inside an operand, such as "(Height" in a font. Until one is read it has the single-byte form, by which
// an option knows that its value stands in a binary operand.
class WT_Option_Opcode : public WT_Opcode {
public:
    WT_Result read_option(WT_File& file) { return read_opcode(file, true); }

    // The number that the enclosing class gives to the option just read; 0 when it knows none such.
    int option_id() const { return option_id_from_token(); }
    virtual int option_id_from_token() const { return 0; }
};

// The opcodes that name a class. Each class states its own, as `static constexpr WT_Opcodes opcodes`.
struct WT_Opcodes {
    // Decides between two classes that name the same opcode.
    enum Condition { Always, Fill_On, Fill_Off, With_Markers, With_Macros };

    std::string_view bytes{};                  // each one a single-byte opcode
    std::array<std::string_view, 2> tokens{};  // extended ASCII, with the "("
    std::array<uint16_t, 16> numbers{};        // extended binary
    Condition when = Always;

    // Whether the class has the opcode's form; for a single byte, that very byte.
    bool has_form_of(const WT_Opcode& opcode) const {
        switch (opcode.type()) {
            case WT_Opcode::Single_Byte:
                for (char byte : bytes) {
                    if (static_cast<uint8_t>(byte) == opcode.byte()) return true;
                }
                return false;
            case WT_Opcode::Extended_ASCII: return !tokens[0].empty();
            case WT_Opcode::Extended_Binary: return numbers[0] != 0;
            default: return false;
        }
    }
};

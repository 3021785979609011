#pragma once

// Operands as lists of fields, so that the reader and the writer of a class mirror one another:
//
//     read_ascii(file, m_number, m_name, closing(opcode));
//     write_ascii(file, new_line, "(Layer ", m_number, ' ', m_name, ')');
//
// The fields are taken in order, up to the first failure. A field is
//   - a number, point, box or colour, in its text form (`_ascii`) or little-endian (`_binary`);
//   - a `WT_Counted_String` or a matrix;
//   - a `char`: that very byte, and when reading `Corrupt_Data` for any other; when writing also a literal text;
//   - anything that can be called with the file, such as the small steps below.

#include <algorithm>
#include <type_traits>

#include "dwf/duzizu/file.h"
#include "dwf/duzizu/limits.h"

namespace w2d {

enum class Form { ASCII, Binary };

WT_Result expect(WT_File& file, char wanted);

template <Form form, class Field>
WT_Result read_field(WT_File& file, Field&& field) {
    if constexpr (std::is_same_v<std::decay_t<Field>, char>)
        return expect(file, field);
    else if constexpr (std::is_invocable_v<Field, WT_File&>)
        return field(file);
    else if constexpr (requires { field.read_operands(file); })
        return field.read_operands(file);
    else if constexpr (form == Form::ASCII)
        return file.read_text(field);
    else
        return file.read(field);
}

template <Form form, class Field>
WT_Result write_field(WT_File& file, const Field& field) {
    if constexpr (std::is_same_v<Field, char> || std::is_convertible_v<Field, std::string_view>)
        return file.write(field);
    else if constexpr (std::is_invocable_v<const Field&, WT_File&>)
        return field(file);
    else if constexpr (requires { field.serialize(file); })
        return field.serialize(file);
    else if constexpr (form == Form::ASCII)
        return file.write_text(field);
    else
        return file.write(field);
}

template <Form form, class... Fields>
WT_Result read_fields(WT_File& file, Fields&&... fields) {
    WT_Result result;
    (void)(((result = read_field<form>(file, fields)) == WT_Result::Success) && ...);
    return result;
}

template <Form form, class... Fields>
WT_Result write_fields(WT_File& file, const Fields&... fields) {
    WT_Result result;
    (void)(((result = write_field<form>(file, fields)) == WT_Result::Success) && ...);
    return result;
}

WT_Result read_ascii(WT_File& file, auto&&... fields) { return read_fields<Form::ASCII>(file, fields...); }
WT_Result read_binary(WT_File& file, auto&&... fields) { return read_fields<Form::Binary>(file, fields...); }
WT_Result write_ascii(WT_File& file, const auto&... fields) { return write_fields<Form::ASCII>(file, fields...); }
WT_Result write_binary(WT_File& file, const auto&... fields) { return write_fields<Form::Binary>(file, fields...); }

WT_Result write_extended_frame(WT_File& file, uint16_t number, std::string_view operand);

// A whole extended binary opcode: "{", the size, `number`, the fields and "}". Nothing is out if a field fails.
WT_Result write_extended(WT_File& file, uint16_t number, const auto&... fields) {
    std::string operand;
    WT_TRY(file.capture(operand, [&] { return write_binary(file, fields...); }));
    return write_extended_frame(file, number, operand);
}

// As `write_ascii`, but nothing is out if a field is refused. REQUIRES: the `preamble` has been written.
WT_Result write_whole(WT_File& file, const auto&... fields) {
    std::string opcode;
    WT_TRY(file.capture(opcode, [&] { return write_ascii(file, fields...); }));
    return file.write(opcode);
}

// ---- Before an opcode is written

// Whether the stream is one for a package. Those have object nodes, but neither blocks nor groups.
inline bool targets_package(const WT_File& file) { return file.options.target_version >= first_package_version; }

// Whether the stream has macros in place of markers.
inline bool targets_macros(const WT_File& file) { return file.options.target_version >= first_macro_version; }

// Writes the members of the wanted rendition that `mask` names (`WT_Rendition::Color_Bit` and so on), if they changed.
WT_Result sync(WT_File& file, uint32_t mask);

// What precedes nearly every opcode: the drawable that is held back, then the block reference if it changed.
WT_Result preamble(WT_File& file);

// ---- Steps for reading

inline WT_Result blanks(WT_File& file) { return file.skip_blanks(); }

// Blanks and a "(" that raises the nesting level.
WT_Result opening(WT_File& file);

// The end of an extended opcode or of an option: the "}", or everything up to the matching ")".
inline auto closing(const WT_Opcode& opcode) {
    return [&opcode](WT_File& file) {
        return opcode.type() == WT_Opcode::Extended_Binary ? expect(file, '}') : opcode.skip_past_matching_paren(file);
    };
}

// A binary number in the count form.
inline auto count_into(int32_t& count) {
    return [&count](WT_File& file) { return file.read_count(count); };
}

// Replaces `items` by `count` fields. The count is looked at only when this step's turn comes, so it may be an earlier
// field of the same list. A negative one is `Corrupt_Data`, and none takes memory before its bytes have arrived.
template <Form form, class Items>
WT_Result read_items(WT_File& file, Items& items, int64_t count) {
    using Item = typename Items::value_type;
    if (count < 0 || count > INT32_MAX) return WT_Result::Corrupt_Data;
    items.clear();
    if constexpr (form == Form::Binary && Plain<Item>) {
        WT_TRY(file.input().require(count * sizeof(Item)));
        items.resize(count);
        return file.read(count * sizeof(Item), items.data());
    } else {
        // While it grows, a vector takes up to three times the room of its items.
        const int64_t affordable = file.budget.left() / (3 * sizeof(Item));
        for (int64_t i = 0; i < std::min(count, affordable); ++i) WT_TRY(read_field<form>(file, items.emplace_back()));
        return count <= affordable ? WT_Result::Success : WT_Result::Out_Of_Memory;
    }
}
auto array(auto& items, const std::integral auto& count) {
    return [&](WT_File& file) { return read_items<Form::Binary>(file, items, count); };
}
auto text_array(auto& items, const std::integral auto& count) {
    return [&](WT_File& file) { return read_items<Form::ASCII>(file, items, count); };
}
// The same for bytes of two hexadecimal digits each.
WT_Result read_hex_bytes(WT_File& file, std::vector<uint8_t>& bytes, int64_t count);
auto hex_array(std::vector<uint8_t>& bytes, const std::integral auto& count) {
    return [&](WT_File& file) { return read_hex_bytes(file, bytes, count); };
}

// Calls `read_option()` for each option up to the ")" of the enclosing opcode, which stays in the stream.
WT_Result read_options(WT_File& file, WT_Option_Opcode& option, auto&& read_option) {
    for (;;) {
        WT_TRY(option.read_option(file));
        if (option.type() == WT_Opcode::End_Of_Options) return WT_Result::Success;
        WT_TRY(read_option());
    }
}
// Passes over an option that means nothing to the reader.
WT_Result skip_option(WT_File& file, const WT_Opcode& option);

// ---- Steps for writing

inline WT_Result new_line(WT_File& file) { return file.write_tab_level(); }
inline WT_Result new_geometry_line(WT_File& file) { return file.write_geom_tab_level(); }

// REQUIRES: fits_count(count).
inline auto as_count(int32_t count) {
    return [count](WT_File& file) { return file.write_count(count); };
}
constexpr bool fits_count(int64_t count) { return count >= 1 && count <= limits::count; }

inline auto quoted(const WT_Counted_String& text) {
    return [&text](WT_File& file) { return text.serialize(file, true); };
}
auto padded(auto number) {
    return [number](WT_File& file) { return file.write_padded_text(number); };
}
inline auto hex(std::span<const uint8_t> bytes) {
    return [bytes](WT_File& file) { return file.write_hex(bytes); };
}

// All of `items` in their binary form.
template <class Items>
auto all_of(const Items& items) {
    return [&items](WT_File& file) -> WT_Result {
        if constexpr (Plain<typename Items::value_type>) {
            return file.write_bytes(std::as_bytes(std::span(items)));
        } else {
            for (const auto& item : items) WT_TRY(write_field<Form::Binary>(file, item));
            return WT_Result::Success;
        }
    };
}
// All of `items` in their text form, with `separator` between them.
auto joined(const auto& items, char separator) {
    return [&items, separator](WT_File& file) -> WT_Result {
        bool first = true;
        for (const auto& item : items) {
            if (!std::exchange(first, false)) WT_TRY(file.write(separator));
            WT_TRY(write_field<Form::ASCII>(file, item));
        }
        return WT_Result::Success;
    };
}

}  // namespace w2d

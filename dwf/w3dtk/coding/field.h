#pragma once

// What the coder and the text form say to each other about one field.

#include <cstdint>
#include <string_view>
#include <type_traits>

namespace w3d {

// How the text form shows whole numbers. Floats have one form, and the binary form holds all as they are in memory.
enum Form : uint8_t {
    Decimal,
    Hex,        // 0x000000FF
    Hex_Bytes,  // 01 AB
    Raw,        // bytes as they are, with nothing between them
};

template <class T>
concept Number = (std::is_integral_v<T> && !std::is_same_v<T, bool> && sizeof(T) <= 4) || std::is_same_v<T, float>;

struct Field {
    enum Kind : uint8_t { Unsigned, Signed, Float };

    template <Number T>
    static constexpr Field of(std::string_view tag, Form form, bool single = false) {
        return {tag, form,
                std::is_same_v<T, float> ? Float
                : std::is_signed_v<T>    ? Signed
                                         : Unsigned,
                sizeof(T), single};
    }

    std::string_view tag;
    Form form;
    Kind kind;
    uint8_t width;  // of one value, in bytes
    bool single;    // not an array: a float then has six decimals rather than six digits
};

// How far the reading of a field has got, between two buffers.
enum class Phase : uint8_t { Opening_Tag, Opening_Quote, Values, Closing_Tag };

}  // namespace w3d

#pragma once

// How XPS hides an embedded font: its first 32 bytes are combined with a key that the name of its part spells.

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "dwf/duzizu/result.h"

class XamlFont {
public:
    using Key = std::array<uint8_t, 16>;

    // The first 32 hexadecimal digits of the file name, last pair first. `Internal_Error` when it has fewer.
    static WT_Result keyFromPartName(Key& key, std::u16string_view part_name);
    // Is its own inverse.
    static void obfuscate(std::span<char> font, const Key& key);
};

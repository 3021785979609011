/*
 * Derives the 16-byte key from a part's file name and XORs it over the start of the font.
 */
#include "dwf/XAML/fonts/obfuscation.h"

#include "dwf/duzizu/stream/number_text.h"

WT_Result XamlFont::keyFromPartName(Key& key, std::u16string_view name) {
    // Without a separator npos + 1 is 0, and the whole name stays.
    name.remove_prefix(name.find_last_of(u"/\\") + 1);
    key = {};
    size_t digits = 0;
    for (const char16_t character : name.substr(0, name.rfind(u'.'))) {
        const int digit = character < 128 ? w2d::hex_digit(character) : -1;
        // Hyphens and other characters that are no digits are skipped.
        if (digit < 0) continue;
        uint8_t& byte = key.rbegin()[digits / 2];
        byte = byte << 4 | digit;
        if (++digits == 2 * key.size()) return WT_Result::Success;
    }
    return WT_Result::Internal_Error;
}

void XamlFont::obfuscate(std::span<char> font, const Key& key) {
    for (size_t i = 0; i < font.size() && i < 2 * key.size(); ++i) font[i] ^= key[i % key.size()];
}

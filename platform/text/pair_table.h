#pragma once

// Remembers what the shaper makes of each pair of printable ASCII characters in one font. A drawing has thousands of
// labels but only hundreds of pairs, and shaping a label takes longer than painting it. Thread-safe.

#include <atomic>
#include <cstdint>
#include <optional>

struct hb_font_t;

namespace text {

class PairTable {
public:
    // Stands for the character after the last.
    static constexpr char16_t kEnd = 0x7F;

    struct Step {
        uint16_t glyph;
        uint16_t advance;  // font units, kerning included
    };

    explicit PairTable(hb_font_t* font) : m_font(font) {}

    // How `character` is set before `next`. Nothing when the font does more to the pair than kern it.
    std::optional<Step> find(char16_t character, char16_t next) const;

private:
    static constexpr int kCharacters = kEnd - ' ' + 1;

    hb_font_t* m_font;
    mutable std::atomic<Step> m_steps[kCharacters][kCharacters]{};
};

}  // namespace text

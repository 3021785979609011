#pragma once

// Installed fonts as files, for embedding them in a document. Thread-safe.

#include <cstdint>
#include <string>
#include <vector>

namespace text {
class Font;
}

// The font file of the regular face of that name, or of the nearest one installed; a single font, never a collection.
// False when there is no font at all.
bool LoadFontFile(const char16_t* face, std::vector<uint8_t>& file);
// The same for a font that has been found.
bool LoadFontFile(const text::Font& font, std::vector<uint8_t>& file);

// A font file cut down to what `characters` need. Glyphs keep their numbers. False when `file` is no usable font.
bool SubsetFont(const std::vector<uint8_t>& file, const std::u16string& characters, std::vector<uint8_t>& subset);

#pragma once

// The fonts of a saved page: the ones that the painter would use for the drawing's texts, each cut down to the
// characters that it has to show, and three common faces in any case.

#include <map>
#include <set>

#include "Common/OpcHelper.h"
#include "Common/TextFaces.h"

class WT_Rendition;
class WT_XAML_File;

namespace dwffilter {

class PageFonts {
public:
    // FLT_NO_FONT when none is installed.
    int Collect(Vector& vector);
    int Embed(OpcHelper& parts, WT_XAML_File& file) const;

    // Makes the wanted font lead to the part of that text. REQUIRES: it was among those collected.
    void Select(const ObjectRecord& text, WT_Rendition& wanted) const;

private:
    struct Entry {
        const text::Font* font;
        std::u16string name;  // no other entry has it
        std::set<char32_t> characters = {};
    };

    int Note(const TextFace& face, std::u16string_view characters);
    Entry& EntryFor(const text::Font& font, const TextFace& face);

    std::vector<Entry> m_entries;                       // no more than there are fonts on the machine
    std::map<char32_t, const text::Font*> m_fallbacks;  // for what the face of some text lacks
};

}  // namespace dwffilter

#include "platform/text/font_finder.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <span>
#include <string_view>
#include <tuple>
#include <vector>

#include "platform/text/ascii.h"
#include "platform/text/limits.h"
#include "platform/text/owned.h"
#include "platform/text/unicode.h"

namespace text {
namespace {

using Pattern = Owned<FcPattern, FcPatternDestroy>;

enum class Kind { Sans, Serif, Fixed };

// The low two bits give the pitch and the high four the family, and fixed pitch wins: 0x11 is
// Fixed although its family is roman, 0x12 is Serif, and 0x22 falls through to Sans.
Kind kindOf(uint8_t pitchFamily) {
    const int pitch = pitchFamily & 0x03, family = pitchFamily & 0xF0;
    return pitch == 0x01 || family == 0x30 ? Kind::Fixed : family == 0x10 ? Kind::Serif : Kind::Sans;
}

void addFamily(FcPattern* pattern, const char* name) {
    if (*name) FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(name));
}

bool namesFamily(const FcPattern* pattern, std::string_view name) {
    FcChar8* family;
    for (int i = 0; FcPatternGetString(pattern, FC_FAMILY, i, &family) == FcResultMatch; ++i) {
        if (reinterpret_cast<const char*>(family) == name) return true;
    }
    return false;
}

// A property that is missing reads as 0, which for the slant is the same as FC_SLANT_ROMAN.
int integerOf(const FcPattern* pattern, const char* property) {
    int value = 0;
    FcPatternGetInteger(pattern, property, 0, &value);
    return value;
}

class FontFinder {
public:
    const Font* find(const TextFace& face) {
        const std::lock_guard lock(m_mutex);
        return choiceFor(face).font;
    }

    const Font* fallback(const TextFace& face, char32_t character) {
        const std::lock_guard lock(m_mutex);
        Choice& choice = choiceFor(face);
        // The remembered font may be null: that no font has the character is worth keeping too,
        // since finding it out takes a walk through the whole list.
        if (const auto known = choice.fallbacks.find(character); known != choice.fallbacks.end()) return known->second;
        // The count runs over all faces together and is an upper bound, as it stays when choices
        // are dropped. Just the inner maps are emptied here, so `choice` remains a valid
        // reference.
        if (++m_fallbackCount > limits::kRememberedFallbacks) {
            for (auto& [key, other] : m_choices) other.fallbacks.clear();
            m_fallbackCount = 1;
        }
        const auto hasIt = [&](const Candidate& font) {
            return font.characters && FcCharSetHasChar(font.characters, character);
        };
        const Font* font = firstUsable(face, choice, hasIt);
        return choice.fallbacks[character] = font;
    }

private:
    // Both belong to the configuration.
    struct Candidate {
        const FcPattern* installed;
        FcCharSet* characters;
    };
    struct Choice {
        std::vector<Candidate> candidates;  // the nearest first
        const Font* font = nullptr;
        std::map<char32_t, const Font*> fallbacks;
    };

    // The reference holds until the next call, which may empty the map. Charset and underline are
    // not in the key, as they do not affect the choice, and the pitch byte enters as its kind, so
    // 0x20 and 0x22 share an entry.
    Choice& choiceFor(const TextFace& face) {
        const Kind kind = kindOf(face.pitch_family);
        // A tuple of references: with the transparent std::less<> of the map, a lookup copies no
        // name.
        const auto key = std::tie(face.name, kind, face.bold, face.italic);
        if (const auto known = m_choices.find(key); known != m_choices.end()) return known->second;
        // This has to come before the insertion, or the entry about to be returned would go as
        // well.
        if (m_choices.size() >= limits::kRememberedFaces) m_choices.clear();
        Choice choice;
        choice.candidates = candidatesFor(face);
        choice.font = firstUsable(face, choice, [](const Candidate&) { return true; });
        return m_choices.emplace(key, std::move(choice)).first->second;
    }

    std::vector<Candidate> candidatesFor(const TextFace& face) const {
        const Pattern pattern = patternFor(face);
        FcResult result;
        // FcFalse keeps fonts whose characters are all covered by earlier ones. They are still
        // needed when the file of an earlier one does not open.
        const Owned<FcFontSet, FcFontSetDestroy> sorted(
            pattern ? FcFontSort(m_config.get(), pattern.get(), FcFalse, nullptr, &result) : nullptr);
        if (!sorted) return {};
        std::vector<Candidate> candidates;
        for (const FcPattern* installed : std::span(sorted->fonts, sorted->nfont)) {
            Candidate& candidate = candidates.emplace_back(Candidate{installed, nullptr});
            FcPatternGetCharSet(installed, FC_CHARSET, 0, &candidate.characters);
        }
        return candidates;
    }

    // Drawings were laid out with these three faces, so a missing one is best replaced by a font with their widths,
    // and not by the desktop's favourite.
    const char* standIn(const std::string& name, Kind kind) const {
        const Pattern relatives(FcPatternCreate());
        if (!relatives) return "";
        addFamily(relatives.get(), name.c_str());
        // The kind decides only for a name that the configuration does not know to be without serifs.
        if (kind == Kind::Serif) addFamily(relatives.get(), "serif");
        // The rules add the names that the configuration relates to this one, generic families
        // among them. Those generic names are what the tests below look for.
        FcConfigSubstitute(m_config.get(), relatives.get(), FcMatchPattern);
        if (namesFamily(relatives.get(), "monospace") || kind == Kind::Fixed) return "Courier New";
        const bool serifs = namesFamily(relatives.get(), "serif") && !namesFamily(relatives.get(), "sans-serif");
        return serifs ? "Times New Roman" : "Arial";
    }

    // The three go by these names too. What the configuration prefers for them may have a taller cell, so that a text
    // of the same height comes out smaller.
    static bool isSecondName(std::string_view name) {
        return std::ranges::any_of(std::array{"Helvetica", "Times", "Courier"},
                                   [&](std::string_view second) { return ascii::equal_ignoring_case(name, second); });
    }

    Pattern patternFor(const TextFace& face) const {
        // When the configuration could not be loaded, the pattern is null, the list of candidates
        // comes out empty and every request gets null.
        Pattern pattern(m_config ? FcPatternCreate() : nullptr);
        if (!pattern) return nullptr;
        // In front of a name, "@" only asks for vertical writing.
        const std::string name = unicode::to_utf8(std::u16string_view(face.name).substr(face.name.starts_with(u'@')));
        const bool isSecond = isSecondName(name);
        if (!isSecond) addFamily(pattern.get(), name.c_str());
        addFamily(pattern.get(), standIn(name, kindOf(face.pitch_family)));
        FcPatternAddInteger(pattern.get(), FC_WEIGHT, face.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
        FcPatternAddInteger(pattern.get(), FC_SLANT, face.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        FcPatternAddBool(pattern.get(), FC_OUTLINE, FcTrue);
        FcConfigSubstitute(m_config.get(), pattern.get(), FcMatchPattern);
        // A font that really has the name goes first all the same.
        const FcValue family{FcTypeString, {.s = reinterpret_cast<const FcChar8*>(name.c_str())}};
        // FcFalse puts the value in front of the others. Added before the substitution, the name
        // would have brought in the configuration's preferred replacements for it.
        if (isSecond) FcPatternAdd(pattern.get(), FC_FAMILY, family, FcFalse);
        FcDefaultSubstitute(pattern.get());
        return pattern;
    }

    template <class Accept>
    const Font* firstUsable(const TextFace& face, const Choice& choice, Accept accept) {
        for (const Candidate& candidate : choice.candidates) {
            // The test comes before the opening, so that a search for a character does not open
            // fonts that lack it.
            if (!accept(candidate)) continue;
            if (const Font* font = open(face, candidate.installed)) return font;
        }
        return nullptr;
    }

    const Font* open(const TextFace& face, const FcPattern* installed) {
        FcChar8* path;
        if (FcPatternGetString(installed, FC_FILE, 0, &path) != FcResultMatch) return nullptr;
        // Bold and slant are imitated just where the installed face lacks them: a regular face
        // (80) asked for as bold is below FC_WEIGHT_DEMIBOLD (180) and gets emboldened, while an
        // oblique face passes for italic as it is.
        const FontSource source = {reinterpret_cast<const char*>(path), integerOf(installed, FC_INDEX),
                                   face.bold && integerOf(installed, FC_WEIGHT) < FC_WEIGHT_DEMIBOLD,
                                   face.italic && integerOf(installed, FC_SLANT) == FC_SLANT_ROMAN};
        const auto [entry, isNew] = m_fonts.try_emplace(source);
        // A failed opening leaves null in the map, so the same file is not tried again for that
        // style.
        if (isNew) entry->second = Font::open(source);
        return entry->second.get();
    }

    std::mutex m_mutex;
    Owned<FcConfig, FcConfigDestroy> m_config{FcInitLoadConfigAndFonts()};
    std::map<FontSource, std::unique_ptr<Font>> m_fonts;
    // Name, kind, bold and italic, in the order in which choiceFor ties them.
    std::map<std::tuple<std::u16string, Kind, bool, bool>, Choice, std::less<>> m_choices;
    size_t m_fallbackCount = 0;
};

FontFinder& finder() {
    static FontFinder instance;
    return instance;
}

}  // namespace

const Font* findFont(const TextFace& face) { return finder().find(face); }

const Font* findFallback(const TextFace& face, char32_t character) { return finder().fallback(face, character); }

}  // namespace text

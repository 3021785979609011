/*
 * Finds out which fonts and characters the texts of a vector need and embeds those fonts in the
 * package. `Collect` has to run first: it fills `m_entries`, one for each font, and `m_fallbacks`,
 * one font for each character that some face lacks. `Embed` writes a part for each entry and
 * registers it under the entry's name, and `Select` leads a text to that same name.
 */
#include "Common/PageFonts.h"

#include "Common/Kernel.h"
#include "Common/Results.h"
#include "dwf/XAML/file.h"
#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/fonts/obfuscation.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/package/GraphicResource.h"
#include "dwfcore/MIME.h"
#include "platform/text/font_file.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

constexpr const char16_t* kCommonFaces[] = {u"Arial", u"Times New Roman", u"Courier New"};
constexpr std::u16string_view kCommonCharacters = u"().,0123456789-=_";

// A font that cannot be cut down is embedded whole.
int EmbedSubsetFont(OpcHelper& parts, const text::Font& font, const DWFString& face, const std::u16string& characters,
                    DWFString& partName) {
    std::vector<uint8_t> whole, subset;
    if (!LoadFontFile(font, whole)) return FLT_NO_FONT;
    const std::vector<uint8_t>& chosen = SubsetFont(whole, characters, subset) ? subset : whole;
    std::string bytes(chosen.begin(), chosen.end());

    auto resource =
        std::make_unique<DWFFontResource>(0, DWFFontResource::eEditable, DWFFontResource::eUnicode, face, face);
    resource->setMIME(DWFMIME::kObfuscatedOpenType);
    const OpcHelper::Output stream = parts.AddPart(std::move(resource), partName);
    XamlFont::Key key;
    FLT_TRY(ResultCode(XamlFont::keyFromPartName(key, partName)));
    XamlFont::obfuscate(bytes, key);
    writeAll(*stream, bytes);
    return FLT_SUCCESS;
}

}  // namespace

int PageFonts::Collect(Vector& vector) {
    // These come before the texts, so a font that a text shares with them keeps the common face's
    // name.
    for (const char16_t* name : kCommonFaces) FLT_TRY(Note({name}, kCommonCharacters));
    const auto noteText = [](Vector* vector, ObjectHandle object, void* self) -> int {
        if (Vectiq_GetObjectType(object) != VECTIQ_TEXT) return FLT_SUCCESS;
        const ObjectData text(vector, object);
        FLT_TRY(text.result);
        return Guarded([&] { return static_cast<PageFonts*>(self)->Note(FaceOf(text.font), text.text); });
    };
    return Vectiq_EnumObjects(&vector, noteText, this, 0);
}

int PageFonts::Note(const TextFace& face, std::u16string_view characters) {
    const text::Font* const font = text::findFont(face);
    if (!font) return FLT_NO_FONT;
    std::vector<char32_t> lacking;
    // The reference lives only as long as this loop. `EntryFor` may grow the vector of entries and
    // leave it dangling, which is why fallbacks are sought only afterwards.
    for (Entry& entry = EntryFor(*font, face); !characters.empty();) {
        const char32_t c = unicode::take(characters);
        // A character is looked up only when it is new to the entry. Control characters are noted
        // but get no fallback.
        if (entry.characters.insert(c).second && c >= ' ' && !font->has(c)) lacking.push_back(c);
    }
    // One stand-in serves all styles, so it is a regular one.
    for (const char32_t c : lacking) {
        const TextFace regular{.name = face.name, .pitch_family = face.pitch_family};
        const text::Font* const fallback = text::findFallback(regular, c);
        // The first fallback found for a character serves the whole page. A character that no font
        // has is passed over.
        if (!fallback || !m_fallbacks.emplace(c, fallback).second) continue;
        EntryFor(*fallback, {u"Fallback"}).characters.insert(c);
    }
    return FLT_SUCCESS;
}

PageFonts::Entry& PageFonts::EntryFor(const text::Font& font, const TextFace& face) {
    if (const auto known = std::ranges::find(m_entries, &font, &Entry::font); known != m_entries.end()) return *known;
    // The first face that leads to a font names its entry, such as "Arial Bold Italic". A name
    // that is empty or taken gets plus signs: a second fallback font becomes "Fallback+".
    std::u16string name = face.name + (face.bold ? u" Bold" : u"") + (face.italic ? u" Italic" : u"");
    while (name.empty() || std::ranges::count(m_entries, name, &Entry::name)) name += u'+';
    // A blank holds the place of each character that comes from another font.
    return m_entries.emplace_back(Entry{&font, name, {U' '}});
}

int PageFonts::Embed(OpcHelper& parts, WT_XAML_File& file) const {
    std::map<const text::Font*, DWFString> partNames;
    for (const Entry& entry : m_entries) {
        std::u16string characters;
        for (const char32_t c : entry.characters) unicode::append(characters, c);
        FLT_TRY(EmbedSubsetFont(parts, *entry.font, entry.name, characters, partNames[entry.font]));
        FLT_TRY(ResultCode(file.registerFontName(entry.name, partNames[entry.font])));
    }
    // `Note` makes an entry for each fallback font, so the loop above has already filled in its
    // part name.
    for (const auto& [character, font] : m_fallbacks) file.fonts().register_fallback(character, partNames[font]);
    return FLT_SUCCESS;
}

// The font keeps the name that the drawing gave it; the extension says where it really is.
void PageFonts::Select(const ObjectRecord& text, WT_Rendition& wanted) const {
    const TextFace face = FaceOf(text.font);
    const std::u16string_view name = std::ranges::find(m_entries, text::findFont(face), &Entry::font)->name;
    // A bold Arial has the entry "Arial Bold", which differs from the face's name and is therefore
    // passed on.
    wanted.font_extension().set_canonical_name(name == face.name ? u"" : name);
}

}  // namespace dwffilter

/*
 * Reads and writes the descriptive texts and files each one that was read under its class in the
 * current drawing information. The creator's text also decides whether paper sizes that are read
 * later get corrected.
 */
#include "dwf/duzizu/info/informational.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"

using namespace w2d;

namespace {

// These releases stored paper sizes in inches and called them millimetres.
bool stores_wrong_paper_sizes(const WT_Counted_String& creator) {
    constexpr std::u16string_view releases[] = {u"Genuine VadoZID 2000i (15.05", u"Genuine VadoZID 2000 (15.0",
                                                u"Genuine VadoZID 2000i (U", u"Genuine VadoZID 2000 (T"};
    const std::u16string_view text = creator.units();
    // A release may stand anywhere in the text, and its unfinished number matches whatever
    // follows.
    return std::ranges::any_of(releases, [text](auto release) { return text.find(release) != text.npos; });
}

}  // namespace

WT_Result WT_Info_Text::read(const WT_Opcode& opcode, WT_File& file) {
    return read_ascii(file, m_text, closing(opcode));
}

WT_Result WT_Info_Text::serialize_named(WT_File& file, std::string_view token) const {
    if (m_text.empty()) return WT_Result::Success;
    return write_ascii(file, preamble, new_line, '(', token, ' ', m_text, ')');
}

template <class Self>
WT_Result WT_Info_Text_Of<Self>::default_callback(Self& info, WT_File& file) {
    // `edit` also marks the text as pending, so the next `serialize_pending` writes it out.
    file.rendition().drawing_info().edit<Self>().set(info.text());
    if (std::is_same_v<Self, WT_Creator> && stores_wrong_paper_sizes(info.text())) {
        // Only ever switched on here; a later creator does not clear it.
        file.options.old_creator_fixups = true;
    }
    return WT_Result::Success;
}

// The callback's body is visible only here, so a new text class needs its own line in this list.
template class WT_Info_Text_Of<WT_Author>;
template class WT_Info_Text_Of<WT_Comments>;
template class WT_Info_Text_Of<WT_Copyright>;
template class WT_Info_Text_Of<WT_Creator>;
template class WT_Info_Text_Of<WT_Description>;
template class WT_Info_Text_Of<WT_Keywords>;
template class WT_Info_Text_Of<WT_Source_Filename>;
template class WT_Info_Text_Of<WT_Subject>;
template class WT_Info_Text_Of<WT_Title>;

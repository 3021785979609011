/*
 * Fills, compares, reads and writes a text that is held as bytes or as UTF-16. Which form it has
 * follows from the byte string alone: as long as that is not empty, the wide string is just a view
 * of it for `units`, made late or during reading. Whatever changes the bytes must therefore also
 * renew or clear the wide string. Equality and hash pick the form by the same test, so equal texts
 * have equal hashes.
 */
#include "dwf/duzizu/counted_string.h"

#include <algorithm>

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/rendition.h"
#include "dwfcore/Hash.h"
#include "dwfcore/Refusal.h"
#include "platform/text/ascii.h"
#include "platform/text/code_page.h"

using namespace w2d;

namespace {

// Masking works whether `char` is signed or not: a byte such as 0xE9 has bits above 0x7F either
// way, while `c < 128` would accept it as a negative number.
template <class Char>
bool is_plain(std::basic_string_view<Char> text) {
    return std::ranges::all_of(text, [](Char c) { return (c & ~0x7F) == 0; });
}

WT_Result read_counted_units(WT_File& file, std::u16string& units) {
    int32_t length = 0;
    WT_TRY(read_binary(file, '{', length));
    // A negative length gets past this test and is refused as `Corrupt_Data` by `read_items`.
    if (length > int32_t{limits::text_bytes / sizeof(char16_t)}) {
        // The text may be sound, or its length damaged. Then it hardly ends where that says.
        file.input().skip(sizeof(char16_t) * uint64_t(length));
        WT_TRY(file.input().require(1));
        const bool ends = file.input().bytes()[0] == '}';
        return ends ? DWFCore::refused(WT_Result::Corrupt_Data) : WT_Result::Corrupt_Data;
    }
    return read_binary(file, array(units, length), '}');
}

WT_Result units_from_hex(std::string_view digits, std::u16string& units) {
    if (digits.size() % 4 != 0) return WT_Result::Corrupt_Data;
    units.assign(digits.size() / 4, 0);
    for (size_t i = 0; i < digits.size(); ++i) {
        // The most significant digit comes first: "0041" gives 0, 0, 4 and then 0x41.
        units[i / 4] = static_cast<char16_t>(units[i / 4] * 16 + WT_Counted_String::hex_value(digits[i]));
    }
    return WT_Result::Success;
}

}  // namespace

void WT_Counted_String::set(std::string_view text) {
    const bool plain = is_plain(text);
    // The wide text is built before the bytes are replaced, because `text` may be a view of
    // `m_narrow`. The other overload has the reverse order for a view of `m_wide`.
    m_wide = plain ? std::u16string() : widen(text);
    m_narrow = plain ? text : std::string_view();
}

void WT_Counted_String::set(std::u16string_view text) {
    const bool plain = is_plain(text);
    m_narrow = plain ? narrow(text) : std::string();
    m_wide = plain ? std::u16string_view() : text;
}

void WT_Counted_String::set_bytes(std::string bytes) {
    m_narrow = std::move(bytes);
    m_wide.clear();
}

std::u16string_view WT_Counted_String::units() const {
    if (m_wide.empty()) m_wide = widen(m_narrow);
    return m_wide;
}

bool WT_Counted_String::is_equal(const WT_Counted_String& other, bool case_sensitive) const {
    if (is_ascii() != other.is_ascii()) return false;
    if (case_sensitive) return is_ascii() ? m_narrow == other.m_narrow : m_wide == other.m_wide;
    return ascii::equal_ignoring_case(units(), other.units());
}

size_t WT_Counted_String::hash() const {
    return is_ascii() ? DWFCore::KeyedHash()(m_narrow) : DWFCore::KeyedHash()(m_wide);
}

WT_Result WT_Counted_String::read_operands(WT_File& file) {
    return file.all_or_nothing([&]() -> WT_Result {
        uint8_t first = 0;
        WT_TRY(file.peek_past_blanks(first));
        m_narrow.clear();
        m_wide.clear();
        if (first == '{') return read_counted_units(file, m_wide);

        std::string word;
        WT_TRY(file.read_text(word));
        if (first == '"') return units_from_hex(word, m_wide);
        if (!is_plain<char>(word)) {
            // The code page in force now is applied at once, since a later `units` would only
            // widen byte by byte. The text still counts as 8-bit and is written back as its bytes.
            m_wide = unicode::from_code_page(std::as_const(file.rendition()).code_page().code_page(), word);
        }
        m_narrow = std::move(word);
        return WT_Result::Success;
    });
}

WT_Result WT_Counted_String::serialize(WT_File& file, bool force_quotes) const {
    return is_ascii() || empty() ? file.write_quoted_string(m_narrow, force_quotes) : file.write_text(m_wide.c_str());
}

std::string WT_Counted_String::narrow(std::u16string_view text) { return {text.begin(), text.end()}; }

std::u16string WT_Counted_String::widen(std::string_view text) {
    // Through unsigned bytes, 0xE9 becomes 0x00E9; a signed `char` would give 0xFFE9.
    const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
    return {bytes, bytes + text.size()};
}

int WT_Counted_String::hex_value(uint8_t digit) { return std::max(hex_digit(digit), 0); }

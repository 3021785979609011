/*
 * Keeps a UTF-16 text in a std::u16string and converts between UTF-16, UTF-8, Base64, XML and
 * number texts. Members that copy or grow the text do so inside allocating(), with a message for
 * the case that memory runs out. The UTF-8 and XML conversions build their whole result in a
 * temporary and pass it to deliver(), which checks the room before it writes. Base64 works
 * directly on the caller's buffer instead. The 8-bit and 16-bit forms of number formatting and
 * separator repair share one template each.
 */
#include "dwfcore/String.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "dwfcore/Encoding.h"
#include "dwfcore/NumberText.h"
#include "platform/text/ascii.h"
#include "platform/text/unicode.h"

namespace DWFCore {
namespace {

using std::source_location;

constexpr const char16_t* kNoBuffer = u"Failed to allocate buffer";
constexpr const char16_t* kNoDecodingBuffer = u"Failed to allocate decoding buffer";
constexpr const char16_t* kNoHeapBuffer = u"Failed to allocate new heap buffer";

template <class Char>
std::basic_string_view<Char> viewOf(const Char* text) {
    // A null pointer must not reach the view's constructor, which would look for its terminator.
    return text ? text : std::basic_string_view<Char>();
}

// Sizes the buffer for the worst case, encodes into it and then cuts it to what was written. Text
// after the first zero character is dropped.
std::string toUTF8(std::u16string_view text) {
    text = text.substr(0, text.find(u'\0'));
    size_t atMost = 0;
    // Three bytes are enough for any single unit from 0x80 on. A surrogate pair is counted as 6
    // and needs only 4.
    for (const char16_t unit : text) atMost += unit < 0x80 ? 1 : 3;
    std::string bytes(atMost, 0);
    char* out = bytes.data();
    while (!text.empty()) out = unicode::put_utf8(unicode::take_leniently(text), out);
    bytes.resize(out - bytes.data());
    return bytes;
}

// Hands a conversion's result to the caller, with a terminator. Returns its size in bytes.
template <class Char>
size_t deliver(std::basic_string_view<Char> text, Char* dst, size_t dstBytes, const char16_t* overflowMessage,
               source_location where = source_location::current()) {
    if (dst) {
        // Equality fails too, because the terminator needs a place: 4 UTF-16 characters fit into
        // 10 bytes but not into 8. An empty result still needs room for one character.
        if (text.size() >= dstBytes / sizeof(Char)) throw DWFOverflowException(overflowMessage, where);
        dst[text.copy(dst, text.size())] = 0;
    }
    return text.size() * sizeof(Char);
}

constexpr const char16_t* kXMLBufferTooSmall = u"XML buffer provided is too small";

void checkXMLArguments(const void* src, size_t srcBytes, const void* dst, size_t dstBytes,
                       source_location where = source_location::current()) {
    if (!src || srcBytes == 0) throw DWFInvalidArgumentException(u"Invalid argument", where);
    // This only refuses early. Escaping can make the result longer than the source, so deliver()
    // checks the real size again.
    if (dst && dstBytes < srcBytes) throw DWFOverflowException(kXMLBufferTooSmall, where);
}

// A digit's position in this string is its value, for encoding and decoding alike.
std::string_view base64Alphabet(bool standard) {
    return standard ? "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"
                    : "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+_";
}

int search(std::u16string_view text, std::u16string_view pattern, int offset, bool reverse) {
    if (offset < 0)
        throw DWFInvalidArgumentException(u"iOffset must be greater than or equal to zero.",
                                          "DWFCore::DWFString::Find");
    if (pattern.empty() || size_t(offset) >= text.size()) return -1;
    // The offset limits where a match may start, not where it ends. In reverse, "bc" in "abcabc"
    // with offset 1 may start at index 4 at the latest, and is found there. The check above keeps
    // the subtraction from wrapping.
    const size_t index = reverse ? text.rfind(pattern, text.size() - offset - 1) : text.find(pattern, offset);
    return index == text.npos ? -1 : int(index);
}

template <class Char>
Char* repairSeparators(Char* text) {
    const auto isDigit = [](Char c) { return c >= '0' && c <= '9'; };
    for (Char* at = text; at && *at; ++at) {
        // Where char is signed, bytes above 0x7F would be negative and fail the comparison with
        // the space.
        const auto between = std::make_unsigned_t<Char>(at[1]);
        // The order of the tests keeps the reads inside the text: at[2] is looked at only once
        // at[1] is known not to be the terminator. "1,5" becomes "1.5", while "1, 5" stays as it
        // is.
        if (isDigit(at[0]) && between > ' ' && between != 0x7F && !isDigit(at[1]) && isDigit(at[2])) {
            at[1] = '.';
            at += 2;
        }
    }
    return text;
}

// Formats into a string of its own first, so that a text too long for `dst` is cut and still
// terminated.
template <class Char>
void formatInto(Char* dst, size_t count, double value, short precision, short width) {
    if (!dst || count == 0) return;
    const int digits = std::min<int>(precision, 17);
    std::string text;
    if (width == -1) {
        text = formatGeneral(value, digits);
        for (char& c : text) c = ascii::upper(c);
    } else {
        text = formatFixed(value, digits);
        // As in printf, a negative width pads on the right.
        const size_t padded = std::abs(width);
        // "1.50" becomes "  1.50" for a width of 6 and "1.50  " for -6. A longer text is not
        // shortened to the width.
        if (text.size() < padded) text.insert(width < 0 ? text.size() : 0, padded - text.size(), ' ');
    }
    *std::copy_n(text.begin(), std::min(text.size(), count - 1), dst) = 0;
}

}  // namespace

DWFString::DWFString(std::u16string_view text)
    : m_text(allocating(kNoHeapBuffer, [&] { return std::u16string(text); })) {}

DWFString::DWFString(size_t chars) {
    // reserve() reports such a count as std::length_error, not as a lack of memory, so it is
    // refused beforehand.
    if (chars > m_text.max_size()) throw DWFMemoryException(kNoBuffer);
    allocating(kNoBuffer, [&] { m_text.reserve(chars); });
}

DWFString& DWFString::operator=(const DWFString& other) {
    allocating(kNoHeapBuffer, [&] { m_text = other.m_text; });
    return *this;
}

const DWFString& DWFString::Empty() {
    // Built on the first call; the language makes that happen once even if several threads arrive
    // together.
    static const DWFString empty;
    return empty;
}

DWFString& DWFString::append(const DWFString& text) {
    allocating(kNoHeapBuffer, [&] { m_text += text.m_text; });
    return *this;
}

DWFString& DWFString::append(char16_t character) {
    allocating(kNoHeapBuffer, [&] { m_text += character; });
    return *this;
}

DWFString& DWFString::append(const char16_t* text) {
    allocating(kNoHeapBuffer, [&] { m_text += viewOf(text); });
    return *this;
}

DWFString& DWFString::append(const char16_t* data, size_t bytes) {
    if (!data) return *this;
    // An odd last byte is a character of its own. It is read first, because `data` may point into this string.
    const char16_t odd = bytes % 2 ? reinterpret_cast<const uint8_t*>(data)[bytes - 1] : 0;
    allocating(kNoHeapBuffer, [&] { m_text.append(data, bytes / 2); });
    return bytes % 2 ? append(odd) : *this;
}

DWFString& DWFString::append(const char* utf8) { return append(utf8, viewOf(utf8).size()); }

DWFString& DWFString::append(const char* utf8, size_t bytes) {
    if (!utf8) return *this;
    // No character has more units than bytes.
    allocating(kNoDecodingBuffer, [&] { m_text.resize(m_text.size() + bytes); });
    // Taken after the resize, which may have moved the text. The new characters overwrite the
    // added room from its start.
    auto out = m_text.end() - bytes;
    for (std::string_view rest(utf8, bytes); !rest.empty();)
        out = unicode::put_utf16(unicode::take_leniently(rest), out);
    // Removes the room that was not needed: the two bytes of "é" reserve two units and fill one.
    m_text.erase(out, m_text.end());
    return *this;
}

std::string DWFString::utf8() const {
    return allocating(kNoBuffer, [&] { return toUTF8(m_text); });
}

size_t DWFString::getUTF8(char* buffer, size_t bytes) const {
    // Comes before the check of the buffer, so an empty string accepts even a null one.
    if (empty()) return 0;
    // EncodeUTF8() would take a null buffer as a question for the size; here it is an error.
    if (!buffer || bytes == 0) throw DWFInvalidArgumentException(u"No output buffer provided");
    return EncodeUTF8(c_str(), this->bytes(), buffer, bytes);
}

size_t DWFString::getUTF8(char** buffer) const {
    if (!buffer) throw DWFInvalidArgumentException(u"No output buffer provided");
    // Converting before allocating means that a failure in either step leaves `*buffer` as it was.
    const std::string text = utf8();
    *buffer = allocating(kNoBuffer, [&] { return new char[text.size() + 1](); });
    // copy() writes no terminator; the zero-filled extra byte of the allocation serves as one. An
    // empty string thus yields a buffer of one byte.
    return text.copy(*buffer, text.size());
}

// A length beyond the end is clamped, which is how kToEnd works. The result also ends before the
// first zero character in the range.
DWFString DWFString::substring(size_t start, size_t length) const {
    if (start >= chars()) throw DWFInvalidArgumentException(u"Invalid starting position");
    const std::u16string_view range = view().substr(start, length);
    return allocating(kNoBuffer, [&] { return std::u16string(range.substr(0, range.find(u'\0'))); });
}

int DWFString::find(char16_t character, int offset, bool reverse) const {
    // Searches the whole stored text, also behind a zero character, whereas the static forms see a
    // text only up to its terminator.
    return search(m_text, {&character, 1}, offset, reverse);
}

int DWFString::find(const char16_t* pattern, int offset, bool reverse) const {
    return search(m_text, viewOf(pattern), offset, reverse);
}

int DWFString::Find(const char16_t* text, char16_t character, int offset, bool reverse) {
    return search(viewOf(text), {&character, 1}, offset, reverse);
}

int DWFString::Find(const char16_t* text, const char16_t* pattern, int offset, bool reverse) {
    return search(viewOf(text), viewOf(pattern), offset, reverse);
}

size_t DWFString::DecodeUTF8(const char* src, size_t srcBytes, char16_t* dst, size_t dstBytes) {
    // The text is decoded completely before `dst` is touched, so an overflow leaves the buffer
    // unchanged.
    return deliver(DWFString(src, srcBytes).view(), dst, dstBytes, u"Buffer too small.");
}

size_t DWFString::EncodeUTF8(const char16_t* src, size_t srcBytes, char* dst, size_t dstBytes) {
    // An odd last byte is ignored, and a null source counts as empty whatever its size.
    return deliver<char>(toUTF8({src, src ? srcBytes / 2 : 0}), dst, dstBytes, u"Buffer too small");
}

size_t DWFString::EncodeBase64(const void* src, size_t srcBytes, char* dst, size_t dstBytes, bool standard) {
    // The number of 6-bit digits, rounded up: 1 byte gives 2, 2 give 3 and 3 give 4. Padding then
    // fills up to a multiple of 4.
    const size_t digits = (srcBytes * 4 + 2) / 3;
    const size_t size = standard ? (digits + 3) / 4 * 4 : digits;
    if (!dst) return size;
    if (size > dstBytes) throw DWFOverflowException(u"Buffer too small");

    const std::string_view alphabet = base64Alphabet(standard);
    const auto* bytes = static_cast<const uint8_t*>(src);
    for (size_t digit = 0; digit < digits; ++digit) {
        const size_t index = digit * 6 / 8;
        // Six bits can span two bytes, so a 16-bit window is read. Behind the last byte it is
        // filled with zeros.
        const unsigned pair = bytes[index] << 8 | (index + 1 < srcBytes ? bytes[index + 1] : 0);
        // The digit starts at bit digit * 6 % 8 of the window. For the single byte 0x4D the window
        // is 0x4D00: a shift by 10 gives 19, "T", and a shift by 4 gives 16, "Q", hence "TQ==".
        dst[digit] = alphabet[pair >> (10 - digit * 6 % 8) & 0x3F];
    }
    std::fill(dst + digits, dst + size, '=');
    return size;
}

size_t DWFString::DecodeBase64(const char* src, size_t srcChars, void* dst, size_t dstBytes, bool standard) {
    const std::string_view alphabet = base64Alphabet(standard);
    auto* bytes = static_cast<uint8_t*>(dst);
    // Clears the whole buffer, including what the result will not fill, so the source must not lie
    // in it.
    if (bytes) std::memset(bytes, 0, dstBytes);

    size_t size = 0;
    unsigned bits = 0;
    int bitCount = 0;
    for (const char digit : std::string_view(src, src ? srcChars : 0)) {
        const size_t value = alphabet.find(digit);
        // Padding ends the loop here as well, since "=" is not in the alphabet. Fewer than 8 bits
        // left over are dropped.
        if (value == alphabet.npos) break;
        bits = bits << 6 | unsigned(value);
        bitCount += 6;
        if (bitCount < 8) continue;
        bitCount -= 8;
        if (bytes && size == dstBytes) throw DWFOverflowException(u"Buffer too small");
        // The cast discards bits that were already used. "TQ" collects 12 bits, 0x4D0; shifted by
        // the 4 that remain, they give 0x4D.
        if (bytes) bytes[size] = uint8_t(bits >> bitCount);
        ++size;
    }
    return size;
}

size_t DWFString::EncodeXML(const char* src, size_t srcBytes, char* dst, size_t dstBytes) {
    checkXMLArguments(src, srcBytes, dst, dstBytes);
    std::string xml;
    // Unsigned, so that bytes above 0x7F stand for the characters 128 to 255 and not for negative
    // values.
    for (const uint8_t c : std::string_view(src, srcBytes)) {
        if (encoding::isPlainXML(c))
            xml += char(c);
        else if (const std::string_view entity = encoding::entityFor(c); !entity.empty())
            xml += entity;
        else if (encoding::isXMLCharacter(c))
            encoding::appendReference(xml, c, 2);
    }
    return deliver<char>(xml, dst, dstBytes, kXMLBufferTooSmall);
}

size_t DWFString::EncodeXML(const char16_t* src, size_t srcBytes, char16_t* dst, size_t dstBytes, bool escapeNonASCII) {
    checkXMLArguments(src, srcBytes, dst, dstBytes);
    std::u16string xml;
    encoding::appendEscapedXML(xml, {src, srcBytes / 2}, escapeNonASCII);
    return deliver<char16_t>(xml, dst, dstBytes, kXMLBufferTooSmall);
}

double DWFString::StringToDouble(const char* text) { return parseDouble(viewOf(text)); }
// A null pointer is parsed as an empty text.
double DWFString::StringToDouble(const char16_t* text) { return parseDouble(viewOf(text)); }

// Works in place; characters are replaced one for one, so the length stays the same.
char* DWFString::RepairDecimalSeparator(char* text) { return repairSeparators(text); }
char16_t* DWFString::RepairDecimalSeparator(char16_t* text) { return repairSeparators(text); }

void DWFString::FormatDouble(char* dst, size_t count, double value, short precision, short width) {
    formatInto(dst, count, value, precision, width);
}

void DWFString::FormatDouble(char16_t* dst, size_t count, double value, short precision, short width) {
    formatInto(dst, count, value, precision, width);
}

DWFString DWFString::DoubleToString(double value, short precision, short width) {
    char16_t text[64];
    // The count is in characters, not bytes. Fixed notation can exceed it: 1e300 has 301 digits
    // before the point, of which 63 are kept.
    FormatDouble(text, std::size(text), value, precision, width);
    return text;
}

}  // namespace DWFCore

/*
 * Turns text into UTF-8 or escaped XML on its way to another stream. A write first looks up the
 * target; UTF-16 is then joined to the bytes kept from the last write and cut to whole characters;
 * the encoded result goes through a temporary buffer to the target. Bytes that are kept back count
 * as written.
 */
#include "dwfcore/EncodingStream.h"

#include <algorithm>
#include <cstring>

#include "dwfcore/String.h"

namespace DWFCore {
namespace {

// Calls `encode` once for the size and once for the bytes.
template <class Char, class Encoder>
void writeEncoded(DWFOutputStream& target, size_t inputBytes, Encoder encode) {
    const size_t size = encode(static_cast<Char*>(nullptr), 0);
    // The XML encoders refuse a buffer that is smaller than their input, even where characters are left out.
    std::basic_string<Char> buffer(std::max(size, inputBytes) / sizeof(Char) + 1, 0);
    // With char16_t, 30 bytes of output from 10 of input give 30 / 2 + 1 = 16 units, or 32 bytes.
    // The spare unit is not passed on.
    encode(buffer.data(), buffer.size() * sizeof(Char));
    writeAll(target, {reinterpret_cast<const char*>(buffer.data()), size});
}

}  // namespace

DWFOutputStream& DWFEncodingOutputStream::targetToWrite(std::source_location where) const {
    if (!m_target) throw DWFNullPointerException(u"No stream to write to", where);
    return *m_target;
}

DWFOutputStream& DWFEncodingOutputStream::targetToFlush(std::source_location where) const {
    if (!m_target) throw DWFNullPointerException(u"No stream to flush", where);
    return *m_target;
}

// Keeps at most three bytes back: a high surrogate and an odd byte after it. Of the bytes 61 00 3D
// it returns one character and keeps 3D.
std::u16string DWFEncodingOutputStream::takeWhole(const void* text, size_t bytes) {
    m_unfinished.append(static_cast<const char*>(text), bytes);
    std::u16string whole(m_unfinished.size() / sizeof(char16_t), 0);
    // Copied, because bytes in a std::string need not be aligned for char16_t.
    std::memcpy(whole.data(), m_unfinished.data(), whole.size() * sizeof(char16_t));
    const bool endsInPair = !whole.empty() && (whole.back() & 0xFC00) == 0xD800;
    if (endsInPair) whole.pop_back();
    m_unfinished.erase(0, whole.size() * sizeof(char16_t));
    return whole;
}

size_t DWFUTF8EncodingOutputStream::write(const void* text, size_t bytes) {
    DWFOutputStream& target = targetToWrite();
    const std::u16string whole = takeWhole(text, bytes);
    writeEncoded<char>(target, whole.size(), [&](char* dst, size_t dstBytes) {
        return DWFString::EncodeUTF8(whole.data(), whole.size() * sizeof(char16_t), dst, dstBytes);
    });
    return bytes;
}

size_t DWFXMLEncodingOutputStream::write(const void* text, size_t bytes) {
    DWFOutputStream& target = targetToWrite();
    if (!m_wideText) {
        writeEncoded<char>(target, bytes, [&](char* dst, size_t dstBytes) {
            return DWFString::EncodeXML(static_cast<const char*>(text), bytes, dst, dstBytes);
        });
        return bytes;
    }
    const std::u16string whole = takeWhole(text, bytes);
    // A single byte may complete no character. It then waits in m_unfinished, and the encoder is
    // not called.
    if (whole.empty() && bytes > 0) return bytes;
    const size_t wholeBytes = whole.size() * sizeof(char16_t);
    writeEncoded<char16_t>(target, wholeBytes, [&](char16_t* dst, size_t dstBytes) {
        return DWFString::EncodeXML(whole.data(), wholeBytes, dst, dstBytes, true);
    });
    return bytes;
}

}  // namespace DWFCore

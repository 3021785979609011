#include "dwfcore/EncodingStream.h"

#include "dwfcore/String.h"

namespace DWFCore {
namespace {

// Calls `encode` once for the size and once for the bytes.
template <class Char, class Encoder>
size_t writeEncoded(DWFOutputStream& target, size_t inputBytes, Encoder encode) {
    const size_t size = encode(static_cast<Char*>(nullptr), 0);
    // The XML encoders refuse a buffer that is smaller than their input, even where characters are left out.
    std::basic_string<Char> buffer(std::max(size, inputBytes) / sizeof(Char) + 1, 0);
    encode(buffer.data(), buffer.size() * sizeof(Char));
    return target.write(buffer.data(), size);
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

size_t DWFUTF8EncodingOutputStream::write(const void* text, size_t bytes) {
    return writeEncoded<char>(targetToWrite(), bytes, [&](char* dst, size_t dstBytes) {
        return DWFString::EncodeUTF8(static_cast<const char16_t*>(text), bytes, dst, dstBytes);
    });
}

size_t DWFXMLEncodingOutputStream::write(const void* text, size_t bytes) {
    if (m_wideText) {
        return writeEncoded<char16_t>(targetToWrite(), bytes, [&](char16_t* dst, size_t dstBytes) {
            return DWFString::EncodeXML(static_cast<const char16_t*>(text), bytes, dst, dstBytes, true);
        });
    }
    return writeEncoded<char>(targetToWrite(), bytes, [&](char* dst, size_t dstBytes) {
        return DWFString::EncodeXML(static_cast<const char*>(text), bytes, dst, dstBytes);
    });
}

}  // namespace DWFCore

#pragma once

// Output streams that encode the text written to them and pass it on to a target, which may be attached later.
// write() counts the bytes that it is given, and not the encoded ones. A target that does not take all of those is a
// DWFIOException. UTF-16 may be cut anywhere: what ends inside a character waits for the next write.

#include <source_location>
#include <string>

#include "dwfcore/Stream.h"

namespace DWFCore {

class DWFEncodingOutputStream : public DWFOutputStream {
public:
    // Deletes the former target if it was owned.
    void attach(DWFOutputStream* target, bool ownsTarget) {
        m_target.reset(target, ownsTarget);
        m_unfinished.clear();
    }

protected:
    DWFEncodingOutputStream(DWFOutputStream* target, bool ownsTarget) : m_target(target, ownsTarget) {}

    // Both throw DWFNullPointerException without a target.
    DWFOutputStream& targetToWrite(std::source_location where = std::source_location::current()) const;
    DWFOutputStream& targetToFlush(std::source_location where = std::source_location::current()) const;

    // The characters of UTF-16 that are whole by now.
    std::u16string takeWhole(const void* text, size_t bytes);

private:
    std::string m_unfinished;
    MaybeOwned<DWFOutputStream> m_target;
};

// From UTF-16 to UTF-8.
class DWFUTF8EncodingOutputStream : public DWFEncodingOutputStream {
public:
    DWFUTF8EncodingOutputStream(DWFOutputStream* target, bool ownsTarget)
        : DWFEncodingOutputStream(target, ownsTarget) {}

    void flush() override { targetToFlush().flush(); }
    size_t write(const void* text, size_t bytes) override;
};

// Escapes as DWFString::EncodeXML does. UTF-16 (`wideText`) stays UTF-16, 8-bit text stays 8-bit.
class DWFXMLEncodingOutputStream : public DWFEncodingOutputStream {
public:
    DWFXMLEncodingOutputStream(DWFOutputStream* target, bool ownsTarget, bool wideText)
        : DWFEncodingOutputStream(target, ownsTarget), m_wideText(wideText) {}

    void flush() override { targetToFlush().flush(); }
    size_t write(const void* text, size_t bytes) override;

private:
    bool m_wideText;
};

}  // namespace DWFCore

#pragma once

// Readers that lead from the sequence of an XPS file down to the content and the fonts of its pages.
// Each is made over one part, parsed once, and then asked. Not thread-safe.

#include <vector>

#include "dwf/opc/reader/PartExtractor.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/String.h"

namespace DWFPackaging {

// Collects the values of one attribute of one element.
class XPSURIExtractor : public OPCPartExtractor {
public:
    // In document order and as they are spelled: not resolved, repeats kept.
    const std::vector<DWFCore::DWFString>& resourceURIs() const { return m_uris; }

    void notifyStartElement(const char* name, const char** attributes) override;

protected:
    struct Pattern {
        std::string_view element;
        std::string_view attribute;
        std::string_view valueSuffix;
    };

    XPSURIExtractor(DWFCore::DWFInputStream* stream, bool ownStream, Pattern pattern)
        : OPCPartExtractor(stream, ownStream), m_pattern(pattern) {}

private:
    Pattern m_pattern;
    std::vector<DWFCore::DWFString> m_uris;
};

// The documents of a fixed document sequence.
class XPSDocRefResourceExtractor : public XPSURIExtractor {
public:
    XPSDocRefResourceExtractor(DWFCore::DWFInputStream* stream, bool ownStream);
};

// The pages of a fixed document.
class XPSFixedDocumentResourceExtractor : public XPSURIExtractor {
public:
    XPSFixedDocumentResourceExtractor(DWFCore::DWFInputStream* stream, bool ownStream);
};

// The obfuscated fonts in the relationships part of a page.
class XPSFontResourceExtractor : public XPSURIExtractor {
public:
    XPSFontResourceExtractor(DWFCore::DWFInputStream* stream, bool ownStream);
};

// The content of a fixed page, fit to stand inside a Canvas of another page that has the fonts in its own folder.
class XPSFixedPageResourceExtractor : public OPCPartExtractor {
public:
    using OPCPartExtractor::OPCPartExtractor;

    // Null unless a "FixedPage" document has been parsed. The stream may outlive the extractor.
    std::unique_ptr<DWFCore::DWFInputStream> getFixedPageStream() const;

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;

private:
    enum class State { BeforeRoot, InPage, Done };

    State m_state = State::BeforeRoot;
    OPCMarkupCapture m_capture{*this};
    DWFCore::SharedBytes m_content;
};

}  // namespace DWFPackaging

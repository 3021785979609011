#pragma once

// What the readers that pull pieces out of one XML part have in common. Such a reader is made over the part's stream,
// parsed once, and then asked for what it found. Not thread-safe.

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "dwfcore/Stream.h"
#include "dwfcore/XMLParser.h"

namespace DWFPackaging {

class OPCPartExtractor : public DWFCore::DWFXMLFormatCallback {
public:
    OPCPartExtractor(DWFCore::DWFInputStream* stream, bool ownStream) : m_stream(stream, ownStream) {}

    // Reads the whole part and lets go of the stream. DWFIllegalStateException when there is none.
    virtual void parse();

protected:
    bool hasStream() const { return bool(m_stream); }

private:
    DWFCore::MaybeOwned<DWFCore::DWFInputStream> m_stream;
};

// Turns elements that the parser reports back into markup: fragments of UTF-8. A fragment is used without the elements
// around it, so where it needs a prefix that they declare it gets a declaration of its own.
// More markup than limits.h allows, in all fragments together, is a DWFOverflowException.
class OPCMarkupCapture {
public:
    // For what `callback` hears, which pays for the markup and must outlive the capture.
    explicit OPCMarkupCapture(DWFCore::DWFXMLCallback& callback) : m_callback(callback) {}

    void startElement(std::string_view name, const char** attributes);
    // REQUIRES for both: depth() > 0.
    void addText(std::string_view text);
    void endElement(std::string_view name);
    // How many elements of the fragment are open.
    size_t depth() const { return m_depth; }

    // Ends the fragment; the next element begins a new one.
    std::string take();
    // The size of all fragments taken.
    size_t bytesTaken() const { return m_bytesTaken; }

private:
    using Declarations = std::set<std::string, std::less<>>;

    void repeatDeclarationOf(std::string_view qualifiedName);
    void appendAttribute(std::string_view name, std::string_view value);
    void payForMarkup();

    DWFCore::DWFXMLCallback& m_callback;
    std::string m_markup;
    size_t m_bytesPaid = 0;
    size_t m_repeatedBytes = 0;  // of the outer declarations
    size_t m_bytesTaken = 0;
    size_t m_depth = 0;
    bool m_startTagOpen = false;
    size_t m_outerDepth = 0;  // how many elements are open around the fragment
    Declarations m_repeated;  // by open elements of the fragment, of those around it
    std::vector<std::pair<size_t, Declarations::iterator>> m_scopes;  // with the depths at which they were repeated
};

}  // namespace DWFPackaging

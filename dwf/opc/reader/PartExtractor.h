#pragma once

// What the readers that pull pieces out of one XML part have in common. Such a reader is made over the part's stream,
// parsed once, and then asked for what it found. Not thread-safe.

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "dwfcore/Stream.h"
#include "dwfcore/XMLParser.h"

namespace DWFPackaging {

class OPCPartExtractor : public DWFCore::DWFXMLCallback {
public:
    OPCPartExtractor(DWFCore::DWFInputStream* stream, bool ownStream) : m_stream(stream, ownStream) {}

    // Reads the whole part and lets go of the stream. DWFIllegalStateException when there is none.
    virtual void parse();

protected:
    bool hasStream() const { return bool(m_stream); }

private:
    DWFCore::MaybeOwned<DWFCore::DWFInputStream> m_stream;
};

// Turns elements that the parser reports back into markup: fragments of UTF-8 without declaration.
// More markup than limits.h allows, in all fragments together, is a DWFOverflowException.
class OPCMarkupCapture {
public:
    // The markup is paid for from `share`, which must outlive the capture.
    explicit OPCMarkupCapture(DWFCore::BudgetShare& share) : m_share(share) {}

    // Tell it of the elements that are not captured. A fragment is used without them, so where it needs a prefix
    // that they declare it gets a declaration of its own.
    void noteOuterElement(const char** attributes);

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

    bool enterScope(std::string_view declaration);
    void declareOuterPrefixes(std::string_view name, const char** attributes);
    void appendAttribute(std::string_view name, std::string_view value);
    void payForMarkup();

    DWFCore::BudgetShare& m_share;
    std::string m_markup;
    size_t m_bytesPaid = 0;
    size_t m_repeatedBytes = 0;  // of the outer declarations
    size_t m_bytesTaken = 0;
    size_t m_depth = 0;
    bool m_startTagOpen = false;
    std::map<std::string, std::string, std::less<>> m_outerNamespaces;  // by the declaring attribute, "xmlns:x"
    Declarations m_inScope;                                             // those of the fragment's open elements
    std::vector<std::pair<size_t, Declarations::iterator>> m_scopes;    // with the depths at which they were made
};

}  // namespace DWFPackaging

/*
 * Turns parser notifications into calls on a derived reader, tracking the nesting depth and
 * leaving out whatever lies inside a skipped element. A start raises the depth after its handler
 * has run and an end lowers it before, so both handlers of one element see the same depth(). An
 * exception from a handler resets the reader before it travels on.
 */
#include "dwfcore/XMLReader.h"

namespace DWFCore {

// Keeps all attributes, also those of other namespaces, and may be written into another document.
constexpr std::string_view kKeepingAttributes = "Property";

void DWFXMLReader::reset() {
    m_depth = 0;
    m_skippedDepth = kNotSkipping;
    onReset();
}

template <class Step>
void DWFXMLReader::resettingOnFailure(Step&& step) {
    try {
        step();
    } catch (...) {
        reset();
        throw;
    }
}

void DWFXMLReader::parse(DWFInputStream& document) {
    reset();
    resettingOnFailure([&] { DWFXMLParser(this).parseDocument(document); });
}

void DWFXMLReader::notifyStartElement(const char* name, const char** attributes) {
    if (m_depth == 0) reset();
    if (!skipping()) {
        const std::string_view element = withoutPrefix(name, m_prefixes);
        if (element == kKeepingAttributes) attributes = withDeclarations(attributes);
        resettingOnFailure([&] { onStartElement(element, attributes); });
    }
    ++m_depth;
}

void DWFXMLReader::notifyEndElement(const char* name) {
    if (m_depth == 0) return;
    --m_depth;
    // An element skipped at depth 2 sees its children end at 3; its own end brings 2 again, which
    // stops the skipping without a call to onEndElement().
    if (!skipping())
        resettingOnFailure([&] { onEndElement(withoutPrefix(name, m_prefixes)); });
    else if (m_depth == m_skippedDepth)
        m_skippedDepth = kNotSkipping;
}

void DWFXMLReader::notifyCharacterData(const char* characters, int length) {
    if (!skipping()) resettingOnFailure([&] { onText({characters, static_cast<size_t>(length)}); });
}

void parseInto(DWFXMLCallback& callback, DWFInputStream& document) {
    if (auto* const reader = dynamic_cast<DWFXMLReader*>(&callback))
        reader->parse(document);
    else
        DWFXMLParser(&callback).parseDocument(document);
}

}  // namespace DWFCore

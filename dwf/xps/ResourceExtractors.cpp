#include "dwf/xps/ResourceExtractors.h"

#include "dwf/opc/XML.h"
#include "dwf/opc/reader/Cost.h"
#include "dwf/xps/XML.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

using namespace DWFCore;

namespace {

// The dictionary of a page must become that of the Canvas, or viewers refuse the page that the content is put on.
std::string_view nameInsideCanvas(std::string_view element) {
    return element == "FixedPage.Resources" ? "Canvas.Resources" : element;
}

std::vector<const char*> withBareFontNames(const char** attributes) {
    std::vector<const char*> list;
    for (; *attributes; attributes += 2) {
        const bool isFont = std::string_view(attributes[0]) == "FontUri";
        const size_t folderLength = isFont ? std::string_view(attributes[1]).rfind('/') + 1 : 0;
        list.insert(list.end(), {attributes[0], attributes[1] + folderLength});
    }
    list.push_back(nullptr);
    return list;
}

}  // namespace

void XPSURIExtractor::notifyStartElement(const char* name, const char** attributes) {
    if (name != m_pattern.element) return;
    const char* uri = XMLAttributes(attributes).find(m_pattern.attribute);
    if (!uri || !std::string_view(uri).ends_with(m_pattern.valueSuffix)) return;
    budgetShare().spend(costOfItem(attributes));
    m_uris.emplace_back(uri);
}

XPSDocRefResourceExtractor::XPSDocRefResourceExtractor(DWFInputStream* stream, bool ownStream)
    : XPSURIExtractor(stream, ownStream, {XPSXML::Element::DocumentReference, XPSXML::Attribute::Source, ""}) {}

XPSFixedDocumentResourceExtractor::XPSFixedDocumentResourceExtractor(DWFInputStream* stream, bool ownStream)
    : XPSURIExtractor(stream, ownStream, {XPSXML::Element::PageContent, XPSXML::Attribute::Source, ""}) {}

XPSFontResourceExtractor::XPSFontResourceExtractor(DWFInputStream* stream, bool ownStream)
    : XPSURIExtractor(stream, ownStream, {OPCXML::Element::Relationship, OPCXML::Attribute::Target, "odttf"}) {}

std::unique_ptr<DWFInputStream> XPSFixedPageResourceExtractor::getFixedPageStream() const {
    return m_content ? std::make_unique<DWFBufferInputStream>(m_content) : nullptr;
}

void XPSFixedPageResourceExtractor::notifyStartElement(const char* name, const char** attributes) {
    if (m_state == State::InPage) {
        m_capture.startElement(nameInsideCanvas(name), withBareFontNames(attributes).data());
    } else if (m_state == State::BeforeRoot) {
        m_state = std::string_view(name) == XPSXML::Element::FixedPage ? State::InPage : State::Done;
    }
}

void XPSFixedPageResourceExtractor::notifyEndElement(const char* name) {
    if (m_state != State::InPage) return;
    if (m_capture.depth() > 0) return m_capture.endElement(nameInsideCanvas(name));

    m_content = std::make_shared<const std::string>(m_capture.take());
    m_state = State::Done;
}

}  // namespace DWFPackaging

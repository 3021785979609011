#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"

#include "dwf/dwfx/reader/XML.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/limits.h"

namespace DWFPackaging {

using namespace DWFCore;

bool namesPart(std::string_view attribute) {
    return attribute == "ImageSource" || attribute == "FontUri" || attribute == "Source";
}

void DWFXFixedPageResourceExtractor::parse() {
    if (!hasStream()) throw DWFIllegalStateException(u"No fixed page part stream to parse");
    OPCPartExtractor::parse();
}

std::unique_ptr<DWFInputStream> DWFXFixedPageResourceExtractor::getResourceStream(const DWFString& canvasName) const {
    const auto found = m_resources.find(canvasName);
    return found == m_resources.end() ? nullptr : std::make_unique<DWFBufferInputStream>(found->second);
}

void DWFXFixedPageResourceExtractor::notifyStartElement(const char* name, const char** attributes) {
    if (m_canvasName) return m_capture.startElement(name, withoutFolder(attributes));

    m_capture.noteOuterElement(attributes);
    if (std::string_view(name) != "Canvas") return;
    const char* canvasName = XMLAttributes(attributes).find("Name");
    if (!canvasName || !std::string_view(canvasName).starts_with(DWFXXML::kInternalIDPrefix)) return;
    budgetShare().spend(std::string_view(canvasName).size() * DWFCore::limits::kKeptTextCost);
    m_canvasName = canvasName;
}

const char** DWFXFixedPageResourceExtractor::withoutFolder(const char** attributes) {
    m_attributes.clear();
    for (const auto [name, value] : XMLAttributes(attributes)) {
        const std::string_view part = value;
        const bool isBeside = namesPart(name) && part.starts_with(m_folder) && part.rfind('/') + 1 == m_folder.size();
        m_attributes.insert(m_attributes.end(), {name.data(), value + (isBeside ? m_folder.size() : 0)});
    }
    m_attributes.push_back(nullptr);
    return m_attributes.data();
}

void DWFXFixedPageResourceExtractor::notifyEndElement(const char* name) {
    if (!m_canvasName) return;
    if (m_capture.depth() > 0) return m_capture.endElement(name);

    m_resources.try_emplace(*m_canvasName, std::make_shared<const std::string>(m_capture.take()));
    m_canvasName.reset();
}

}  // namespace DWFPackaging

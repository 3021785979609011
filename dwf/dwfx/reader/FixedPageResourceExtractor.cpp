#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"

#include "dwf/dwfx/reader/XML.h"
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
    if (m_canvasName) {
        const auto rename = [this](std::string_view part) { return movableName(part); };
        return m_capture.startElement(name, m_renamedParts.in(attributes, rename));
    }

    m_capture.noteOuterElement(attributes);
    if (std::string_view(name) != "Canvas") return;
    const char* canvasName = XMLAttributes(attributes).find("Name");
    if (!canvasName || !std::string_view(canvasName).starts_with(DWFXXML::kInternalIDPrefix)) return;
    budgetShare().spend(std::string_view(canvasName).size() * DWFCore::limits::kKeptTextCost);
    m_canvasName = canvasName;
}

std::string DWFXFixedPageResourceExtractor::movableName(std::string_view part) const {
    if (part.find_first_of(":{") != part.npos) return std::string(part);  // an address elsewhere, or an expression

    std::string_view folder = part.starts_with('/') ? std::string_view() : m_folder;
    for (;;) {
        if (part.starts_with("./")) {
            part.remove_prefix(2);
        } else if (part.starts_with("../")) {
            part.remove_prefix(3);
            if (folder.size() > 1) folder = folder.substr(0, folder.rfind('/', folder.size() - 2) + 1);
        } else {
            break;
        }
    }
    const std::string_view wayBack = std::string_view(m_folder).substr(folder.size());
    const bool isBeside = part.starts_with(wayBack) && part.rfind('/') + 1 == wayBack.size();
    return isBeside ? std::string(part.substr(wayBack.size())) : std::string(folder).append(part);
}

void DWFXFixedPageResourceExtractor::notifyEndElement(const char* name) {
    if (!m_canvasName) return;
    if (m_capture.depth() > 0) return m_capture.endElement(name);

    m_resources.try_emplace(*m_canvasName, std::make_shared<const std::string>(m_capture.take()));
    m_canvasName.reset();
}

}  // namespace DWFPackaging

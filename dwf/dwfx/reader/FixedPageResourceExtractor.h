#pragma once

// Takes the graphic resources back out of a fixed page: the children of each Canvas whose name is a resource's
// internal id. They come back with the same meaning, not always as the same bytes: parts in the folder of the page are
// named without it, so that the markup can move with them. Not thread-safe.

#include <map>
#include <optional>

#include "dwf/opc/reader/PartExtractor.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/String.h"

namespace DWFPackaging {

// Whether an attribute of page markup or of a resource dictionary names another part.
bool namesPart(std::string_view attribute);

class DWFXFixedPageResourceExtractor : public OPCPartExtractor {
public:
    // The folder is that of the page, such as "/dwf/documents/1/".
    DWFXFixedPageResourceExtractor(DWFCore::DWFInputStream* stream, bool ownStream, std::string folder = {})
        : OPCPartExtractor(stream, ownStream), m_folder(std::move(folder)) {}

    // What was complete before an exception stays available.
    void parse() override;

    // Null when the page has no such Canvas. The stream may outlive the extractor.
    std::unique_ptr<DWFCore::DWFInputStream> getResourceStream(const DWFCore::DWFString& canvasName) const;
    // The memory that the resources take.
    size_t capturedBytes() const { return m_capture.bytesTaken(); }

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;

private:
    const char** withoutFolder(const char** attributes);

    std::string m_folder;
    std::vector<const char*> m_attributes;  // of the element that is being captured
    OPCMarkupCapture m_capture{budgetShare()};
    std::optional<DWFCore::DWFString> m_canvasName;  // of the resource that is being captured
    std::map<DWFCore::DWFString, DWFCore::SharedBytes> m_resources;
};

}  // namespace DWFPackaging

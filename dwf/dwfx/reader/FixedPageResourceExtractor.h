#pragma once

// Takes the graphic resources back out of a fixed page: the children of each Canvas whose name is a resource's
// internal id, inside a Canvas with its dictionary if it has one. That of the page goes to the first. They come back
// with the same meaning, not always as the same bytes: parts in the folder of the page are named without it, so that
// the markup can move with them, and those in other folders by their whole names. Not thread-safe.

#include <deque>
#include <map>
#include <optional>

#include "dwf/opc/PartName.h"
#include "dwf/opc/reader/PartExtractor.h"
#include "dwf/package/utility/ResourceContainer.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/String.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

// Whether an attribute of page markup, of a resource dictionary or of a side file names another part.
bool namesPart(std::string_view attribute);

// The resource that page markup or a resource dictionary out of a package means by a name. A fragment is taken off the
// name where the part is not found with it. Null when `resources` lack the part.
DWFResource* findNamedPart(const DWFResourceContainer& resources, const DWFResource& document,
                           std::u16string_view& name);

// The attributes of an element, in which other parts get the names that `rename` returns.
class RenamedParts {
public:
    // The list lasts until the next call.
    template <class Rename>
    const char** in(const char** attributes, Rename&& rename) {
        m_names.clear();
        m_attributes.clear();
        for (const auto [name, value] : DWFCore::XMLAttributes(attributes)) {
            m_attributes.push_back(name.data());
            m_attributes.push_back(namesPart(name) ? m_names.emplace_back(rename(value)).c_str() : value);
        }
        m_attributes.push_back(nullptr);
        return m_attributes.data();
    }

private:
    std::deque<std::string> m_names;
    std::vector<const char*> m_attributes;
};

class DWFXFixedPageResourceExtractor : public OPCPartExtractor {
public:
    // The folder is that of the page, such as "/dwf/documents/1/".
    DWFXFixedPageResourceExtractor(DWFCore::DWFInputStream* stream, bool ownStream, DWFCore::DWFString folder = {})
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
    std::string movableName(std::string_view name) const;

    DWFCore::DWFString m_folder;
    RenamedParts m_renamedParts;
    OPCMarkupCapture m_capture{*this};
    std::optional<DWFCore::DWFString> m_canvasName;  // of the resource that is being captured
    size_t m_rootDepth = 0;                          // the Canvases that its markup has for dictionaries
    size_t m_skippedDepth = 0;
    bool m_inPageDictionary = false;
    std::map<DWFCore::DWFString, DWFCore::SharedBytes> m_resources;
};

}  // namespace DWFPackaging

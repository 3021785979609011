/*
 * Collects the resources and named parts of one section while a page is being written, and
 * supplies their bytes at the end. `AddResource` and `AddPart` hand the resource to the section
 * and return a stream to fill; `Finish` then turns what was collected into the resources' input
 * streams. The serializer's calls come down to `AddPart`, and a part can be read back by its name.
 */
#include "Common/OpcHelper.h"

#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/limits.h"
#include "dwf/package/GraphicResource.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/MIME.h"

namespace dwffilter {

using namespace DWFPackaging;
namespace Role = DWFXML::Role;

namespace {

class XamlResourceOutputStream : public DWFBufferOutputStream {
public:
    explicit XamlResourceOutputStream(std::shared_ptr<std::string> target)
        : DWFBufferOutputStream(1024), m_target(std::move(target)) {}
    // The bytes reach the shared string only here. A part that is read while its stream still
    // lives appears empty.
    ~XamlResourceOutputStream() override { *m_target = release(); }

private:
    std::shared_ptr<std::string> m_target;
};

std::unique_ptr<DWFResource> ResourceFor(const DWFString& type) {
    if (type == DWFMIME::kObfuscatedOpenType)
        return std::make_unique<DWFResource>(u"Obfuscated Font", Role::Font, type);
    if (type == DWFMIME::kOpenType) return std::make_unique<DWFResource>(u"Font", Role::Font, type);
    if (type == DWFMIME::kResourceDictionary) {
        return std::make_unique<DWFResource>(u"Remote Resource Dictionary", Role::GraphicsDictionary2D, type);
    }
    if (type == DWFMIME::kJPEG || type == DWFMIME::kPNG || type == DWFMIME::kTIFF) {
        return std::make_unique<DWFImageResource>(u"Image", Role::RasterReference, type);
    }
    return nullptr;
}

}  // namespace

void OpcHelper::GiveToSection(std::unique_ptr<DWFResource> resource) {
    // From here on the section owns the resource, and the pointers in `m_resources` and `m_parts`
    // only borrow it.
    DWFResource* const added = resource.release();
    DWFCore::adopt(added, [&] { m_section.addResource(added, true); });
}

OpcHelper::Output OpcHelper::AddResource(std::unique_ptr<DWFResource> resource) {
    // The returned stream keeps the address of this element, so the container has to be one that
    // never moves its elements, as a list does.
    SpillingOutputStream& bytes =
        m_resources.emplace_back(resource.get(), DWFPackaging::limits::kXMLPartMemoryBytes).second;
    GiveToSection(std::move(resource));
    return std::make_unique<DWFBufferOutputStream>(&bytes, false, DWFCore::kStreamBlockBytes);
}

OpcHelper::Output OpcHelper::AddPart(std::unique_ptr<DWFResource> resource, DWFString& name) {
    name = m_names.next(false) + u"." + DWFMIME::GetExtension(resource->mime());
    resource->setHRef(name);
    resource->setPublishedName(name);
    const Bytes bytes = std::make_shared<std::string>();
    m_parts[name] = {resource.get(), bytes};
    GiveToSection(std::move(resource));
    return std::make_unique<XamlResourceOutputStream>(bytes);
}

void OpcHelper::RelatePageTo(DWFResource& resource) {
    DWFResource& page = *m_section.findResourcesByRole(Role::Graphics2D)->get();
    page.addRelationship(&resource, DWFXXML::getRelationship(resource.role().c_str()));
}

void OpcHelper::Finish() {
    for (auto& [resource, bytes] : m_resources) resource->setInputStream(bytes.finish().release());
    // The string is shared, not moved, so `getPartInputStream` still works afterwards.
    for (const auto& [name, part] : m_parts) part.first->setInputStream(new DWFBufferInputStream(part.second));
}

WT_Result OpcHelper::getPartOutputStream(const DWFString& contentType, DWFString& name, Output& stream) {
    std::unique_ptr<DWFResource> resource = ResourceFor(contentType);
    // On this path `name` and `stream` stay as the caller passed them.
    if (!resource) return WT_Result::Usage_Error;
    // Has to precede `AddPart`, which takes the pointer and leaves `resource` null.
    RelatePageTo(*resource);
    stream = AddPart(std::move(resource), name);
    return WT_Result::Success;
}

WT_Result OpcHelper::getPartInputStream(const DWFString& name, std::unique_ptr<DWFInputStream>& stream) {
    const auto part = m_parts.find(name);
    if (part == m_parts.end()) return WT_Result::Named_View_Not_Found;
    stream = std::make_unique<DWFBufferInputStream>(part->second.second);
    return WT_Result::Success;
}

}  // namespace dwffilter

#include "dwf/package/writer/PartTree.h"

#include <algorithm>

#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/Checks.h"
#include "dwf/package/writer/ProtectedSection.h"

namespace DWFPackaging {

namespace {

namespace Role = DWFXML::Role;

// A viewer that reads the archive as it arrives meets first what it can show first, and what that depends on.
constexpr std::u16string_view kLeadingRoles[] = {
    Role::Thumbnail,       Role::Preview,    Role::Font,    Role::GraphicsDictionary2D,
    Role::RasterReference, Role::Graphics2D, Role::Texture, Role::Graphics3D,
};

// The section part is the descriptor.
bool isDescriptor(const DWFResource& resource) { return resource.role() == Role::Descriptor; }

bool isRequiredByPage(const DWFResource& resource) {
    const DWFString& role = resource.role();
    return role == Role::Font || role == Role::GraphicsDictionary2D || role == Role::RasterReference;
}

}  // namespace

DWFXPartTree::DWFXPartTree(DWFManifest& manifest, DWFString password) : m_password(std::move(password)) {
    auto* sequence = new DWFXDWFDocumentSequence;
    DWFCore::adopt(sequence, [&] { m_package.setDWFDocumentSequence(sequence, true); });
    m_document = new DWFXDWFDocument(&manifest);
    DWFCore::adopt(m_document, [&] { sequence->addDocument(m_document, true); });
}

DWFXPartTree::~DWFXPartTree() {
    const DWFString suffix = DWFXML::kProtectedSuffix;
    for (DWFResource* resource : m_protected) {
        const std::u16string_view mime = resource->mime();
        if (mime.ends_with(suffix.view())) resource->setMIME(mime.substr(0, mime.size() - suffix.chars()));
    }
}

bool DWFXPartTree::_hasPageGraphics(DWFSection& section) {
    if (dynamic_cast<DWFXProtectedSection*>(&section)) return false;
    for (const DWFResource* resource : section.findResourcesByRole(Role::Graphics2D))
        if (resource->mime() == DWFXXML::kFixedPageMIME) return true;
    return section.findResourcesByRole(Role::RasterOverlay)->valid();
}

void DWFXPartTree::addGlobalSection(DWFSection& section) {
    DWFXDWFSection& sectionPart = addSectionPart(section);
    for (DWFResource* resource : section.getResourcesByRole())
        if (!isDescriptor(*resource)) carry(*resource, sectionPart);
}

void DWFXPartTree::addOrdinarySection(DWFSection& section) {
    DWFSection& inner = DWFXProtectedSection::Unwrap(section);
    if (&inner != &section && !m_password.empty()) {
        const DWFString suffix = DWFXML::kProtectedSuffix;
        for (DWFResource* resource : inner.resources()) {
            if (isDescriptor(*resource)) continue;
            m_protected.add(resource, false);
            if (!resource->mime().endsWith(suffix)) resource->setMIME(resource->mime() + suffix);
        }
    }
    _addSectionParts(inner);
}

void DWFXPartTree::_addSectionParts(DWFSection& section) {
    DWFXDWFSection& sectionPart = addSectionPart(DWFXProtectedSection::Unwrap(section));
    DWFXFixedPage* page = _createFixedPage(section);

    for (const std::u16string_view role : kLeadingRoles) _addResourcePartsByRole(role, sectionPart, page);
    for (DWFResource* resource : sectionPart.section()->getResourcesByRole()) {
        const bool isLeading = std::ranges::find(kLeadingRoles, resource->role().view()) != std::end(kLeadingRoles);
        if (!isLeading && !isDescriptor(*resource)) _addResourcePart(*resource, sectionPart, page);
    }
}

DWFXDWFSection& DWFXPartTree::addSectionPart(DWFSection& section) {
    for (DWFResource* resource : section.getResourcesByRole())
        m_resourcesByID.try_emplace(resource->objectID(), resource);

    auto* part = new DWFXDWFSection(&section);
    DWFCore::adopt(part, [&] { m_document->addSection(part, true); });
    return *part;
}

DWFXFixedPage* DWFXPartTree::_createFixedPage(DWFSection& section) {
    if (!_hasPageGraphics(section)) return nullptr;
    // Protected images are not drawn, and without a paper not even an empty page can be shown.
    const auto isProtected = [this](DWFResource* resource) { return m_protected.contains(resource); };
    if (!dynamic_cast<DWFEPlotSection*>(&section) && std::ranges::any_of(section.resources(), isProtected))
        return nullptr;

    if (!m_fixedDocument) {
        auto* sequence = new DWFXFixedDocumentSequence;
        DWFCore::adopt(sequence, [&] { m_package.setFixedDocumentSequence(sequence, true); });
        m_fixedDocument = new DWFXFixedDocument(m_document->manifest());
        DWFCore::adopt(m_fixedDocument, [&] { sequence->addFixedDocument(m_fixedDocument, true); });
    }
    auto* page = new DWFXFixedPage(&section);
    DWFCore::adopt(page, [&] { m_fixedDocument->addFixedPage(page, true); });
    return page;
}

void DWFXPartTree::_addResourcePartsByRole(const DWFString& role, DWFXDWFSection& sectionPart, DWFXFixedPage* page) {
    for (DWFResource* resource : sectionPart.section()->findResourcesByRole(role))
        _addResourcePart(*resource, sectionPart, page);
}

void DWFXPartTree::_addResourcePart(DWFResource& resource, DWFXDWFSection& sectionPart, DWFXFixedPage* page) {
    const bool isDrawn = page && (DWFXFixedPage::IsGraphic(resource) || DWFXFixedPage::IsRaster(resource));
    // The page would find that out only when half of the archive is written.
    if (isDrawn && !dynamic_cast<DWFEPlotSection*>(page->section()))
        throw DWFInvalidTypeException(u"Only a sheet has a paper to place page graphics on [" +
                                      nameInMessages(*page->section(), resource) + u"]");

    if (page && DWFXFixedPage::IsGraphic(resource)) {
        auto* graphic = dynamic_cast<DWFGraphicResource*>(&resource);
        if (!graphic)
            throw DWFUnexpectedException(u"A resource with a graphics2D or related role should be a GraphicResource [" +
                                         nameInMessages(*sectionPart.section(), resource) + u"]");
        page->addGraphicResource(graphic);
        m_parts[&resource] = page;
        return;
    }

    DWFXResourcePart* part = carry(resource, sectionPart);
    if (!page) return;
    if (DWFXFixedPage::IsRaster(resource))
        page->addRasterPart(part);
    else if (isRequiredByPage(resource))
        page->addRequiredResourcePart(part);
    else if (DWFXFixedPage::IsThumbnail(resource))
        page->setThumbnailResourcePart(part);
}

DWFXResourcePart* DWFXPartTree::carry(DWFResource& resource, DWFXDWFSection& sectionPart) {
    const DWFSection* const section = sectionPart.section();
    DWFXResourcePart* part = m_protected.contains(&resource)
                                 ? new DWFXProtectedResourcePart(&resource, m_password, section)
                                 : new DWFXResourcePart(&resource, section);
    DWFCore::adopt(part, [&] { sectionPart.addResourcePart(part, true); });
    m_parts[&resource] = part;
    return part;
}

void DWFXPartTree::_addSectionRelationships(DWFSection& section) {
    DWFSection& inner = DWFXProtectedSection::Unwrap(section);
    for (const DWFResource* resource : inner.getResourcesByRole())
        if (!isDescriptor(*resource) && resource->mime() != DWFXXML::kFixedPageMIME)
            _addRelationships(inner, *resource);
}

void DWFXPartTree::_addRelationships(const DWFSection& section, const DWFResource& resource) {
    OPCPart* source = partOf(&resource);
    for (const DWFResourceRelationship* relationship : resource.relationships()) {
        const auto first = m_resourcesByID.find(relationship->resourceID());
        if (first == m_resourcesByID.end())
            throw DWFUnexpectedException(
                u"A relationship resource ID could not be mapped to its corresponding resource [" +
                nameInMessages(section, resource) + u"]");
        // Sections from different packages may use the same ids.
        const DWFResource* near = section.findResourceByObjectID(first->first);
        source->addRelationship(partOf(near ? near : first->second), relationship->type());
    }
}

OPCPart* DWFXPartTree::partOf(const DWFResource* resource) const {
    const auto found = m_parts.find(resource);
    if (found == m_parts.end())
        throw DWFUnexpectedException(u"A resource could not mapped to its corresponding OPC part");
    return found->second;
}

}  // namespace DWFPackaging

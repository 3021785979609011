/*
 * Gives the parts of a DWFx package their folders, names, ids and content types, and then has the
 * package written. The XPS pages are placed first and the DWF documents with their sections after
 * them, and a page shares the folder of its section. New names and addresses go into the parts and
 * also into the resources, because pages and descriptors cite them when they are written. Within a
 * section one set of claimed names settles who gets which file name: quoted names come first, then
 * requested ones, then derived ones.
 */
#include "dwf/dwfx/Package.h"

#include <limits>
#include <set>

#include "dwf/dwfx/FixedDocument.h"
#include "dwf/dwfx/FixedPage.h"
#include "dwf/package/content/Content.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

namespace {

template <class T>
T& required(T* object, const char16_t* message) {
    if (!object) throw DWFNullPointerException(message, "DWFPackaging::DWFXPackage::_updateURIsAndOPCContainment");
    return *object;
}

// The id is escaped because it becomes one segment of a part name. An id of A gives
// /dwf/documents/A, and a section S in it gives /dwf/documents/A/sections/S.
DWFString folderOf(const DWFManifest& manifest) {
    return u"/dwf/documents/" + OPCPartName::escaped(manifest.objectID());
}

DWFString folderOf(const DWFSection& section, const DWFString& documentFolder) {
    return documentFolder + u"/sections/" + OPCPartName::escaped(section.name());
}

// After an earlier pass the href is the part's whole name, and must not be taken for a file name.
template <class Document>
void nameByHRef(OPCPart& part, const DWFString& folder, Document& document, const DWFString& href) {
    part.setPath(folder);
    // On the first pass an href of c.xml names the part, and the document then gets the full
    // address. On the next pass the href equals that address, and the name is kept.
    if (part.name().empty() || href != part.uri()) part.setName(OPCPartName::escaped(href));
    document.setHRef(part.uri());
}

// A graphic that an earlier writer put on a page has the address of its Canvas there, which is no file name.
DWFString publishedFileName(const DWFResource& resource) {
    // placePage gives a graphic the same text as name and as href, and this recognizes it. The
    // empty result makes _updateResourcePartInfo derive a new name.
    const DWFString& name = resource.publishedName();
    if (name == resource.publishedHRef() && name.findFirst(u'?') >= 0) return {};
    // The name of such a font is its key.
    return resource.mime().startsWith(DWFMIME::kObfuscatedOpenType) ? name : OPCPartName::escaped(name);
}

// Markup from another package may name any part that lay beside it. Names that are taken already are left alone.
void keepQuotedNames(const DWFXDWFSection& section, OPCPartNameSet& names) {
    const auto folderOf = [](const DWFResource& resource) {
        const std::u16string_view href = resource.href();
        // The folder keeps its final slash: /a/b/pic.png gives /a/b/. Without a slash, rfind
        // returns npos, and npos + 1 is 0, which gives an empty folder.
        return href.substr(0, href.rfind(u'/') + 1);
    };
    std::set<std::u16string_view> folders;
    for (const DWFResource* resource : section.section()->resources())
        if (resource->packageReader() && resource->mime().startsWith(DWFXXML::kFixedPageMIME))
            folders.insert(folderOf(*resource));

    for (const DWFXResourcePart* part : section.resourceParts()) {
        DWFResource* const resource = part->resource();
        if (!resource || !resource->publishedName().empty() || !folders.contains(folderOf(*resource))) continue;
        const std::u16string_view name = OPCPartName::fileName(resource->href());
        const DWFString published = isKeyedByName(*resource) ? DWFString(name) : OPCPartName::escaped(name);
        // When the name is taken, the resource stays without one and gets it later from
        // makeFileName. openToPublish then puts the new name into the markup.
        if (names.tryClaim(published)) resource->setPublishedName(published);
    }
}

DWFString makeFileName(const DWFResource& resource, DWFUUID& uuid, OPCPartNameSet& names) {
    const std::u16string_view stored = OPCPartName::fileName(resource.href());
    // An href without a folder is not used as a file name, nor is one whose last segment starts
    // with two dots. If /x/pic.png and /y/pic.png meet in one section, the first to claim keeps
    // pic.png and the other gets a generated name with an extension for its type.
    const bool usable =
        stored != resource.href().view() && !stored.starts_with(u"..") && OPCPartName::isPortable(stored);
    if (usable && names.tryClaim(stored)) return stored;

    const char16_t* extension = DWFMIME::GetExtension(resource.mime());
    return extension ? uuid.next(false) + u"." + extension : uuid.next(false);
}

}  // namespace

void DWFXPackage::serialize(OPCPhysicalLayerWriter& writer) {
    // Has to come first, since pages write the addresses and ids that are assigned here.
    _updateURIsAndOPCContainment();
    OPCPackage::serialize(writer);
}

void DWFXPackage::_updateURIsAndOPCContainment() {
    if (XPSFixedDocumentSequence* sequence = fixedDocumentSequence()) {
        place(*sequence, u"/", DWFMIME::kFixedDocumentSequence);
        for (XPSFixedDocument* document : sequence->fixedDocuments()) {
            const auto* shown = dynamic_cast<DWFXFixedDocument*>(document);
            // A document of another class has no manifest to give a folder, and ends in the same
            // exception as one whose manifest is null.
            const DWFString folder =
                folderOf(required(shown ? shown->manifest() : nullptr,
                                  u"The DWFXFixedDocument returned a null pointer for the manifest."));
            place(*document, folder, DWFMIME::kFixedDocument);
            for (XPSFixedPage* page : document->fixedPages()) placePage(*page, folder);
        }
    }

    if (DWFXDWFDocumentSequence* sequence = dwfDocumentSequence()) {
        DWFUUID uuid;
        place(*sequence, u"/", DWFMIME::kDWFDocumentSequence);
        for (DWFXDWFDocument* document : sequence->documents()) {
            const DWFString folder = folderOf(
                required(document->manifest(), u"The DWFXDWFdocument returned a null pointer for the manifest."));
            placeDocument(*document, folder, uuid);
            for (DWFXDWFSection* section : document->sections()) placeSection(*section, folder, uuid);
            // Comes after the sections because it uses each part's resource unchecked. Placing a
            // section has by then thrown for any part without one.
            chooseThumbnail(*document);
        }
    }
}

void DWFXPackage::place(OPCPart& part, const DWFString& folder, const DWFString& contentType) {
    // The folder goes first, since the content type is registered under the full address. The part
    // needs its name before this call for the same reason.
    part.setPath(folder);
    addPart(&part, false);
    contentTypes().addPart(part.uri(), contentType);
}

void DWFXPackage::placePage(XPSFixedPage& page, const DWFString& documentFolder) {
    const auto* sheet = dynamic_cast<DWFXFixedPage*>(&page);
    const DWFSection* section = sheet ? sheet->section() : nullptr;
    place(page, section ? folderOf(*section, documentFolder) : documentFolder, DWFMIME::kFixedPage);
    if (!sheet) return;

    for (DWFGraphicResource* graphic : sheet->graphicResources()) {
        _updateInternalID(graphic);
        // The markup of a graphic lies inside the page, so its address is that of the page, a
        // question mark and the id of its Canvas. Both the placing and the new id must come before
        // this line.
        graphic->setPublishedHRef(page.uri() + u"?" + graphic->internalID());
        graphic->setPublishedName(graphic->publishedHRef());
    }
}

void DWFXPackage::placeDocument(DWFXDWFDocument& document, const DWFString& folder, DWFUUID& uuid) {
    const auto placeProperties = [&](OPCPart* part, const char16_t* suffix) {
        if (!part) return;
        // A new name is generated on each pass, and before place, which registers the address made
        // from it.
        part->setName(uuid.next(false) + suffix);
        place(*part, folder, DWFMIME::kXML);
    };
    place(document, folder, DWFMIME::kXML);
    placeProperties(document.dwfProperties(), u".DWFProperties.xml");
    placeProperties(document.customProperties(), u".CustomProperties.xml");

    for (DWFXContentPart* part : document.contentParts()) {
        DWFContent& content =
            required(part->content(), u"A content part was created with no reference to any content.");
        nameByHRef(*part, folder, content, content.getHRef());
        place(*part, folder, DWFMIME::kXML);
    }
    if (DWFXDocumentPresentationsPart* part = document.documentPresentationsPart()) {
        auto& presentations =
            required(part->presentations(),
                     u"A document presentations part was created with no reference to any presentations.");
        nameByHRef(*part, folder, presentations, presentations.href());
        place(*part, folder, DWFMIME::kXML);
    }
}

void DWFXPackage::placeSection(DWFXDWFSection& section, const DWFString& documentFolder, DWFUUID& uuid) {
    const DWFString folder = folderOf(*section.section(), documentFolder);
    place(section, folder, DWFMIME::kXML);

    // Names that were asked for go before those that are derived. Two equal ones are refused with all other names.
    OPCPartNameSet names;
    // The descriptor and the page lie in this same folder, and OPC keeps relationships in _rels,
    // so no resource may get one of these names.
    for (const DWFString& taken : {section.name(), DWFString(XPSFixedPage::kName), DWFString(u"_rels")})
        names.tryClaim(taken);
    keepQuotedNames(section, names);
    // The results are ignored, because a requested name is used even if it is taken. The claims
    // only keep makeFileName away from it, and for that all of them must be made before the first
    // name is derived in the next loop.
    for (const DWFXResourcePart* part : section.resourceParts())
        if (part->resource()) names.tryClaim(publishedFileName(*part->resource()));

    for (DWFXResourcePart* part : section.resourceParts()) _updateResourcePartInfo(part, folder, uuid, names);
}

void DWFXPackage::_updateResourcePartInfo(DWFXResourcePart* part, const DWFString& folder, DWFUUID& uuid,
                                          OPCPartNameSet& names) {
    DWFResource* resource = part->resource();
    if (!resource) throw DWFNullPointerException(u"The DWFXResourcePart returned a null pointer for the resource.");

    const DWFString name = publishedFileName(*resource);
    resource->setPublishedName(name.empty() ? makeFileName(*resource, uuid, names) : name);
    part->setName(resource->publishedName());
    place(*part, folder, resource->mime().empty() ? DWFString(u"application/octet-stream") : resource->mime());

    // An id that the resource already has is kept, as others may refer to it. The published
    // address, in contrast, is set on each pass, and only after place has given the part its
    // folder.
    if (resource->objectID().empty()) resource->setObjectID(uuid.next(true));
    resource->setPublishedHRef(part->uri());
    _updateInternalID(resource);
}

void DWFXPackage::_updateInternalID(DWFResource* resource) {
    if (!resource) throw DWFNullPointerException(u"The resource pointer was NULL.");
    // Pages and sections draw on one counter, so graphics and images that meet on a page never
    // share a Name. A resource gets a new id each time it is placed.
    resource->setInternalID(DWFXXML::kInternalIDPrefix + std::to_string(++m_internalIDCounter));
}

void DWFXPackage::chooseThumbnail(const DWFXDWFDocument& document) {
    DWFXResourcePart* candidate = nullptr;
    double lowestOrder = std::numeric_limits<double>::max();
    for (const DWFXDWFSection* section : document.sections()) {
        const double order = section->section()->plotOrder();
        for (DWFXResourcePart* part : section->resourceParts()) {
            // The strict comparison lets the first of equals win. With plot orders 3, 1 and 1 the
            // thumbnail comes from the second section, and from the first suitable part in it.
            // Without any candidate the thumbnail of the package is left as it is.
            if (order < lowestOrder && DWFXFixedPage::IsThumbnail(*part->resource())) {
                candidate = part;
                lowestOrder = order;
            }
        }
    }
    if (candidate) setThumbnail(candidate);
}

}  // namespace DWFPackaging

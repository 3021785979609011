// The operations of DWFPackageReader that only DWFx packages need.

#include <strings.h>

#include <algorithm>
#include <cmath>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFDocumentSequenceReader.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/opc/PhysicalLayer.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/limits.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {
namespace {

using Info = DWFPackageReader::tPackageInfo;
namespace Role = DWFXML::Role;

constexpr unsigned kFirstDWFxVersion = 700;
constexpr char16_t kSignatureOrigin[] = u"/package/services/digital-signature/origin.psdsor";
constexpr std::u16string_view kSignatureExtension = u"psdsxs";
constexpr std::string_view kXPSNamespaceRoot = "http://schemas.microsoft.com/xps";

// What a password is tested on: the graphics or, in a section with a rights document, one of the documents.
constexpr std::u16string_view kGraphicsRoles[] = {Role::Graphics3D, Role::Graphics2D};
constexpr std::u16string_view kDocumentRoles[] = {Role::ObjectDefinition, Role::MarkupContentPresentation,
                                                  Role::ContentDefinition, Role::GraphicsExtension2D,
                                                  Role::GraphicsDictionary2D};

struct FirstManifest : DWFXDWFDocumentSequenceReader {
    DWFString provideManifestURI(const DWFString& uri) override {
        if (!name) name = uri;
        return uri;
    }

    std::optional<DWFString> name;
};

std::optional<DWFString> firstTarget(const OPCRelationshipContainerInterface& source, std::u16string_view type) {
    for (const OPCRelationship* relationship : source.relationships())
        if (DWFXXML::sameType(relationship->type(), type)) return relationship->targetURI();
    return std::nullopt;
}

bool contains(std::string_view text, std::string_view piece) { return text.find(piece) != text.npos; }

bool contains(DWFInputStream& stream, std::string_view piece) {
    std::string window(piece.size() + kStreamBlockBytes, 0);
    // The end of one block stays in front of the next, so that a piece across both is found.
    char* const block = window.data() + piece.size();
    while (const size_t count = readFully(stream, block, kStreamBlockBytes)) {
        if (contains({window.data(), piece.size() + count}, piece)) return true;
        window.replace(0, piece.size(), window, count, piece.size());
    }
    return false;
}

DWFResource* findProbe(DWFSection& section) {
    std::span<const std::u16string_view> roles = kGraphicsRoles;
    if (section.findResourcesByRole(Role::RightsDocument)->valid()) roles = kDocumentRoles;
    for (DWFResource* resource : section.getResourcesByMIME())
        if (std::ranges::count(roles, resource->role().view())) return resource;
    return nullptr;
}

bool looksDeciphered(const DWFString& role, std::string_view start) {
    if (role == Role::Graphics3D) return contains(start, "HSF");
    if (start.starts_with("(W2D V") || start.starts_with("(DWF V")) return true;
    if (contains(start, "<") && contains(start, "/>")) return true;

    constexpr std::string_view kBlanksAndByteOrderMarks = " \t\r\n\xEF\xBB\xBF\xFF\xFE";
    const size_t first = start.find_first_not_of(kBlanksAndByteOrderMarks);
    return first != start.npos && start[first] == '<';
}

bool deciphers(DWFResource& resource) {
    const auto stream = resource.getInputStream(false);
    if (!stream) return true;
    try {
        char start[limits::kPasswordProbeBytes];
        return looksDeciphered(resource.role(), {start, readFully(*stream, start, sizeof start)});
    } catch (const DWFZlibDataException&) {
        return false;
    }
}

}  // namespace

void DWFPackageReader::classifyDWFx() {
    const auto archive = _open();
    if (!archive->locate(OPCXML::kPackageRelationshipsPart)) return;
    m_info.type = Info::eDWFXPackage;
    m_info.version = kFirstDWFxVersion;
    m_info.dwfSigned = archive->locate(kSignatureOrigin) && _hasDWFSignatures();

    DWFXDWFProperties* const properties = getDWFProperties();
    if (!properties) return;
    if (strcasecmp(properties->getPasswordEncryptedDocument().utf8().c_str(), "true") == 0)
        m_info.type = Info::eDWFXPackageEncrypted;

    const DWFString versionText = properties->getDWFFormatVersion();
    if (versionText.empty()) return;
    const double version = std::round(100 * parseDouble(versionText.view()));
    if (!(version >= kFirstDWFxVersion && version <= limits::kMaxFormatVersion))
        throw DWFUnexpectedException(u"Unexpected DWFx Package version < 7.00",
                                     "DWFPackaging::DWFPackageReader::getPackageInfo");
    m_info.version = unsigned(version);
}

std::unique_ptr<DWFInputStream> DWFPackageReader::openDWFxPart(const DWFString& name) {
    const size_t mark = name.view().find(u'?');
    if (mark == std::u16string_view::npos) return OPCZipFileReader(_open().release()).read(name, true);

    const DWFXFixedPageResourceExtractor* const page = parsedPage(name.view().substr(0, mark));
    return page ? page->getResourceStream(name.view().substr(mark + 1)) : nullptr;
}

DWFXFixedPageResourceExtractor* DWFPackageReader::parsedPage(const DWFString& name) {
    if (const auto page = m_pagesByName.find(name); page != m_pagesByName.end()) return page->second->extractor.get();

    auto stream = openDWFxPart(name);
    if (!stream) return nullptr;
    auto extractor = std::make_unique<DWFXFixedPageResourceExtractor>(stream.release(), true);
    extractor->parse();

    m_pageBytes += extractor->capturedBytes();
    for (; m_pageBytes > limits::kMaxCachedPageBytes && !m_pages.empty(); m_pages.pop_front()) {
        m_pageBytes -= m_pages.front().extractor->capturedBytes();
        m_pagesByName.erase(m_pages.front().name);
    }
    m_pagesByName[name] = m_pages.insert(m_pages.end(), {name, std::move(extractor)});
    return m_pages.back().extractor.get();
}

std::optional<DWFString> DWFPackageReader::findPackageTarget(std::u16string_view type) {
    OPCRelationshipContainer relationships;
    relationships.loadRelationships(openDocument(OPCXML::kPackageRelationshipsPart).get());
    return firstTarget(relationships, type);
}

DWFString DWFPackageReader::findDWFxManifest() {
    constexpr const char* kCaller = "DWFPackaging::DWFPackageReader::_getManifestFilename";
    const auto sequence = findPackageTarget(DWFXXML::Relationship::DocumentSequence);
    if (!sequence) throw DWFUnexpectedException(u"Unable to locate document sequence part", kCaller);

    FirstManifest manifest;
    DWFXMLParser(&manifest).parseDocument(*openDocument(*sequence));
    if (!manifest.name) throw DWFDoesNotExistException(u"No more elements", kCaller);
    if (manifest.name->empty()) throw DWFUnexpectedException(u"Unable to locate manifest", kCaller);
    return *manifest.name;
}

std::unique_ptr<OPCPart> DWFPackageReader::_getDWFXManifestPart(bool loadContent, bool loadRelationships) {
    if (packageInfo().type != Info::eDWFXPackage) return nullptr;
    const DWFString name = _getManifestFilename();
    const size_t slash = name.view().rfind(u'/');
    if (slash == std::u16string_view::npos) throw DWFUnexpectedException(u"Unable to parse manifest path");

    auto part = std::make_unique<OPCPart>();
    part->setPath(name.view().substr(0, slash));
    part->setName(name.view().substr(slash + 1));
    if (loadContent) part->setInputStream(openDocument(name).release(), 0, true);
    if (const auto stream = loadRelationships ? extract(part->relationshipUri()) : nullptr)
        part->loadRelationships(stream.get());
    return part;
}

template <class Part>
Part* DWFPackageReader::manifestProperties(std::unique_ptr<Part>& cached, std::u16string_view type) {
    if (packageInfo().type != Info::eDWFXPackage) return nullptr;
    if (cached) return cached.get();
    const auto target = firstTarget(*_getDWFXManifestPart(false, true), type);
    if (!target || target->empty()) return nullptr;

    auto part = std::make_unique<Part>();
    if (const auto stream = extract(*target)) DWFXMLParser(part.get()).parseDocument(*stream);
    cached = std::move(part);
    return cached.get();
}

DWFXDWFProperties* DWFPackageReader::getDWFProperties() {
    return manifestProperties(m_dwfProperties, DWFXXML::Relationship::DWFProperties);
}

DWFXCustomProperties* DWFPackageReader::getCustomProperties() {
    return manifestProperties(m_customProperties, DWFXXML::Relationship::CustomProperties);
}

OPCCoreProperties* DWFPackageReader::getCoreProperties() {
    if (packageInfo().type != Info::eDWFXPackage) return nullptr;
    if (m_coreProperties) return m_coreProperties.get();
    const auto target = findPackageTarget(OPCXML::Relationship::CoreProperties);
    if (!target) throw DWFUnexpectedException(u"Unable to locate CoreProperties part");
    const auto stream = target->empty() ? nullptr : extract(*target);
    if (!stream) return nullptr;

    auto part = std::make_unique<OPCCoreProperties>();
    DWFXMLParser(part.get()).parseDocument(*stream);
    m_coreProperties = std::move(part);
    return m_coreProperties.get();
}

bool DWFPackageReader::_hasDWFSignatures() {
    const auto stream = extract(OPCPartName::relationshipsOf(kSignatureOrigin));
    if (!stream) return false;
    OPCRelationshipContainer origin;
    origin.loadRelationships(stream.get());
    return _hasDWFSignaturesIn(origin);
}

bool DWFPackageReader::_hasDWFSignaturesIn(OPCRelationshipContainer& origin) {
    for (const OPCRelationship* relationship : origin.relationships()) {
        const DWFString target = relationship->targetURI();
        if (OPCPartName::extension(target) != kSignatureExtension) continue;
        const auto signature = extract(target);
        return !signature || !contains(*signature, kXPSNamespaceRoot);
    }
    return origin.relationshipCount() > 0;
}

void DWFPackageReader::probePassword() {
    DWFResource* const probe = findProbe(*getManifest()->getSections()->get());
    if (probe && !deciphers(*probe))
        throw DWFInvalidPasswordException(u"Bad password provided", "DWFPackaging::DWFPackageReader::getManifest");
}

}  // namespace DWFPackaging

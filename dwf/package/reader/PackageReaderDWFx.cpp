// The operations of DWFPackageReader that only DWFx packages need.

#include <algorithm>
#include <cmath>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFDocumentSequenceReader.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/opc/PartName.h"
#include "dwf/opc/PhysicalLayer.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/limits.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/Zlib.h"
#include "platform/text/ascii.h"

namespace DWFPackaging {
namespace {

using Info = DWFPackageReader::tPackageInfo;
namespace Role = DWFXML::Role;

// 7.00. It is the version of a DWFx package that states none, and the lowest that one may state.
constexpr unsigned kFirstDWFxVersion = 700;
constexpr char16_t kSignatureOrigin[] = u"/package/services/digital-signature/origin.psdsor";
constexpr std::u16string_view kSignatureExtension = u"psdsxs";
constexpr std::string_view kXPSNamespaceRoot = "http://schemas.microsoft.com/xps";

// In a section with a rights document, only these are sure to be under the password of the package.
constexpr std::u16string_view kDocumentRoles[] = {Role::ObjectDefinition, Role::MarkupContentPresentation,
                                                  Role::ContentDefinition, Role::GraphicsExtension2D,
                                                  Role::GraphicsDictionary2D};

// Keeps the first manifest URI of a document sequence and passes all of them on unchanged. The
// optional tells a sequence without manifests from one whose first URI is empty, which
// findDWFxManifest() reports differently.
struct FirstManifest : DWFXDWFDocumentSequenceReader {
    DWFString provideManifestURI(const DWFString& uri) override {
        if (!name) name = uri;
        return uri;
    }

    std::optional<DWFString> name;
};

// The first match in the order of the container wins. No match gives nullopt, while a relationship
// with an empty target gives an empty string, so callers have to check for both.
std::optional<DWFString> firstTarget(const OPCRelationshipContainerInterface& source, std::u16string_view type) {
    for (const OPCRelationship* relationship : source.relationships())
        if (DWFXXML::sameType(relationship->type(), type)) return relationship->targetURI();
    return std::nullopt;
}

bool contains(std::string_view text, std::string_view piece) { return text.find(piece) != text.npos; }

bool contains(DWFInputStream& stream, std::string_view piece) {
    // Layout: the tail of the data so far, as long as the piece, then one block. In the first
    // round the tail is zero bytes, which cannot be part of a match for a piece of plain text.
    std::string window(piece.size() + kStreamBlockBytes, 0);
    // The end of one block stays in front of the next, so that a piece across both is found.
    char* const block = window.data() + piece.size();
    while (const size_t count = readFully(stream, block, kStreamBlockBytes)) {
        // Looks at the tail and the bytes just read, so leftovers of a longer block before are not
        // searched.
        if (contains({window.data(), piece.size() + count}, piece)) return true;
        // The data ends at piece.size() + count, so its last piece.size() bytes begin at count.
        // With a piece of 3 and a block of 10, bytes 10 to 12 move to 0 to 2. The length of the
        // window does not change.
        window.replace(0, piece.size(), window, count, piece.size());
    }
    return false;
}

// The resources that a password can be tested on.
std::vector<DWFResource*> findProbes(const DWFManifest& manifest) {
    std::vector<DWFResource*> probes;
    for (const auto& sections : {manifest.getSections(), manifest.getGlobalSections()}) {
        for (DWFSection* section : sections) {
            // Decides for the section as a whole: with a rights document only the roles in
            // kDocumentRoles are tested, otherwise each protected resource is.
            const bool hasRights = section->findResourcesByRole(Role::RightsDocument)->valid();
            for (DWFResource* resource : section->resources())
                if (resource->isProtected() &&
                    (!hasRights || std::ranges::count(kDocumentRoles, resource->role().view())))
                    probes.push_back(resource);
        }
    }
    return probes;
}

// The deciphered start of a resource. Empty when it is blank, missing or damaged, which says nothing of the password.
std::string decipheredStart(DWFPackageReader& reader, const DWFResource& resource) try {
    std::unique_ptr<DWFInputStream> stored = reader.extract(resource.href());
    if (!stored) return {};
    DWFString password;
    // Goes through the virtual method, so a derived reader that has passwords for single resources
    // is tested with those.
    reader.getResourcePassword(resource, password);
    DWFDecryptingInputStream deciphered(stored.release(), password);
    std::string start(limits::kPasswordProbeBytes, 0);
    // A result shorter than the limit means that the resource ended there. isDeflated() relies on
    // this to tell a cut from an end.
    start.resize(readFully(deciphered, start.data(), start.size()));
    return start;
} catch (const DWFIOException&) {
    return {};
}

// Noise often inflates for a few bytes, but hardly ever for long, and hardly ever up to a proper end.
bool isDeflated(std::string_view start) {
    constexpr std::string_view kFlushMark("\0\0\xFF\xFF", 4);
    constexpr size_t kBeyondChance = 32;

    Inflater inflater;
    inflater.feed(start.data(), start.size());
    // The output is thrown away, only the outcome counts. Each round either yields bytes or leaves
    // the loop.
    for (char output[4096];;) {
        const auto [code, produced] = inflater.run(output, sizeof output, Z_SYNC_FLUSH);
        // An end is believed if it uses up the input or comes after at least 32 bytes. A resource
        // of 20 bytes that ends exactly passes; an end after 10 of 100 bytes is taken for chance.
        if (code == Z_STREAM_END)
            return inflater.unconsumed() == 0 || start.size() - inflater.unconsumed() >= kBeyondChance;
        // Z_BUF_ERROR only says that no progress was possible, which is normal once the input is
        // used up.
        if (code != Z_OK && code != Z_BUF_ERROR) return false;
        // The input has run out without an end. That is fine if the probe was cut at its limit, or
        // if the data stops at the empty stored block that a sync flush writes. Anything else is
        // an incomplete stream and counts as a failure.
        if (produced == 0) return start.size() == limits::kPasswordProbeBytes || start.ends_with(kFlushMark);
    }
}

}  // namespace

void DWFPackageReader::classifyDWFx() {
    const auto archive = _open();
    // Without package relationships this stays a plain ZIP file with version 0.
    if (!archive->locate(OPCXML::kPackageRelationshipsPart)) return;
    m_info.type = Info::eDWFXPackage;
    // Has to be set before anything is extracted: extract() asks packageInfo(), which would
    // otherwise start to classify again without end.
    m_info.version = kFirstDWFxVersion;
    m_info.dwfSigned = archive->locate(kSignatureOrigin) && _hasDWFSignatures();

    // Must come before the type can change to encrypted, because for that type the call gives
    // null.
    DWFXDWFProperties* const properties = getDWFProperties();
    if (!properties) return;
    if (ascii::equal_ignoring_case(properties->getPasswordEncryptedDocument(), u"true"))
        m_info.type = Info::eDWFXPackageEncrypted;

    const DWFString versionText = properties->getDWFFormatVersion();
    if (versionText.empty()) return;
    // Rounded because a product such as 100 * 7.01 may fall just below the whole number, and the
    // cast would then cut it to 700.
    const double version = std::round(100 * parseDouble(versionText.view()));
    // Written as a negation so that a value that is not a number is refused too. 6.9 gives 690 and
    // fails, 7.2 gives 720 and passes. The upper bound also keeps the cast to unsigned in range.
    if (!(version >= kFirstDWFxVersion && version <= limits::kMaxFormatVersion))
        throw DWFUnexpectedException(u"Unexpected DWFx Package version < 7.00",
                                     "DWFPackaging::DWFPackageReader::getPackageInfo");
    m_info.version = unsigned(version);
}

std::unique_ptr<DWFInputStream> DWFPackageReader::openDWFxPart(const DWFString& name) {
    const size_t mark = name.view().find(u'?');
    // Names without a mark are parts of the archive. "a/p?x" is split at the first mark into the
    // page "a/p" and its canvas "x".
    if (mark == std::u16string_view::npos) return OPCZipFileReader(_open().release()).read(name, true);

    const DWFXFixedPageResourceExtractor* const page = parsedPage(name.view().substr(0, mark));
    return page ? page->getResourceStream(name.view().substr(mark + 1)) : nullptr;
}

// The pointer holds until a later page pushes this one out of the cache, so it is for immediate
// use only.
DWFXFixedPageResourceExtractor* DWFPackageReader::parsedPage(const DWFString& name) {
    if (const auto page = m_pagesByName.find(name); page != m_pagesByName.end()) return page->second->extractor.get();

    // The name was cut before its first mark, so this call takes the archive branch and does not
    // come back here.
    auto stream = openDWFxPart(name);
    if (!stream) return nullptr;
    auto extractor = makeOver<DWFXFixedPageResourceExtractor>(std::move(stream), true, OPCPartName::folderOf(name));
    try {
        extractor->parse();
    } catch (...) {
        extractor->budgetShare().forfeit();  // any number of resources may name this page
        throw;
    }

    extractor->budgetShare().shrinkTo(extractor->capturedBytes());
    m_pageBytes += extractor->capturedBytes();
    // Evicts in the order of parsing; a page that is used again does not move back. With a limit
    // of 100 and pages of 40 and 50, a new one of 30 makes 120, so the 40 goes and 80 remain. The
    // new page is not in the list yet, so one above the limit is still kept, alone.
    for (; m_pageBytes > limits::kMaxCachedPageBytes && !m_pages.empty(); m_pages.pop_front()) {
        m_pageBytes -= m_pages.front().extractor->capturedBytes();
        m_pagesByName.erase(m_pages.front().name);
    }
    // List iterators stay valid while other pages come and go, which is what lets the map hold
    // them.
    m_pagesByName[name] = m_pages.insert(m_pages.end(), {name, std::move(extractor)});
    return m_pages.back().extractor.get();
}

std::optional<DWFString> DWFPackageReader::findPackageTarget(std::u16string_view type) {
    OPCRelationshipContainer relationships;
    // Parsed anew on each call. The callers remember what they derive from it.
    relationships.loadRelationships(openDocument(OPCXML::kPackageRelationshipsPart).get());
    return firstTarget(relationships, type);
}

DWFString DWFPackageReader::findDWFxManifest() {
    constexpr const char* kCaller = "DWFPackaging::DWFPackageReader::_getManifestFilename";
    const auto sequence = findPackageTarget(DWFXXML::Relationship::DocumentSequence);
    if (!sequence) throw DWFUnexpectedException(u"Unable to locate document sequence part", kCaller);

    FirstManifest manifest;
    // The path leads from the package relationships to the document sequence and from there to the
    // first manifest it names. Each missing link has its own exception.
    DWFXMLParser(&manifest).parseDocument(*openDocument(*sequence));
    if (!manifest.name) throw DWFDoesNotExistException(u"No more elements", kCaller);
    if (manifest.name->empty()) throw DWFUnexpectedException(u"Unable to locate manifest", kCaller);
    return *manifest.name;
}

std::unique_ptr<OPCPart> DWFPackageReader::_getDWFXManifestPart(bool loadContent, bool loadRelationships) {
    if (packageInfo().type != Info::eDWFXPackage) return nullptr;
    const DWFString name = _getManifestFilename();
    // "a/b/m.xml" becomes the path "a/b" and the name "m.xml".
    const size_t slash = name.view().rfind(u'/');
    if (slash == std::u16string_view::npos) throw DWFUnexpectedException(u"Unable to parse manifest path");

    auto part = std::make_unique<OPCPart>();
    part->setPath(name.view().substr(0, slash));
    part->setName(name.view().substr(slash + 1));
    if (loadContent) part->setInputStream(openDocument(name).release(), 0, true);
    // A manifest need not have relationships: if their part is missing, the container stays empty.
    // Missing content, in contrast, throws in openDocument().
    if (const auto stream = loadRelationships ? extract(part->relationshipUri()) : nullptr)
        part->loadRelationships(stream.get());
    return part;
}

template <class Part>
Part* DWFPackageReader::manifestProperties(std::unique_ptr<Part>& cached, std::u16string_view type) {
    if (packageInfo().type != Info::eDWFXPackage) return nullptr;
    if (cached) return cached.get();
    // The type was checked above, so the manifest part is not null here.
    const auto target = firstTarget(*_getDWFXManifestPart(false, true), type);
    if (!target || target->empty()) return nullptr;

    auto part = std::make_unique<Part>();
    // A part that is named but missing gives an object without any values read, and that is
    // remembered. Stored only after parsing, so a document that fails to parse is tried again next
    // time.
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
    // Core properties hang on the package itself, not on the manifest as the other two kinds do.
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

// The first target with the signature extension decides, and later ones are not read. It counts
// unless it can be read and mentions the XPS namespace. If no target has the extension, the mere
// presence of relationships gives true.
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
    // One resource that fails may only be damaged.
    size_t failures = 0;
    // The manifest is already in place when getManifest() has led here, so this call returns it
    // without parsing again.
    for (const DWFResource* probe : findProbes(*getManifest())) {
        const std::string start = decipheredStart(*this, *probe);
        // A blank or unreadable resource counts neither for nor against the password.
        if (start.empty()) continue;
        // One success is enough: if the first resource fails because it is damaged and the second
        // inflates, the password is accepted.
        if (isDeflated(start)) return;
        if (++failures == limits::kPasswordProbes) break;
    }
    // Reached without a success. If nothing could be tested, failures is 0 and the password passes
    // unchecked.
    if (failures > 0)
        throw DWFInvalidPasswordException(u"Bad password provided", "DWFPackaging::DWFPackageReader::getManifest");
}

}  // namespace DWFPackaging

/*
 * Reads and writes the XML attributes of graphics, images and fonts. Parsing and writing run along
 * the class chain: an override lets its base class go first and then handles its own members, so
 * the attributes of an image follow those of a graphic, and these follow those of a plain
 * resource. The word tables link the enum codes to the words in the document for both directions.
 */
#include "dwf/package/GraphicResource.h"

#include <algorithm>

#include "dwf/package/content/CoordinateSystem.h"
#include "dwfcore/Attributes.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

// Each for the codes from 1 on.
constexpr std::string_view kOrientations[] = {"alwaysInSync", "alwaysDifferent", "decoupled"};
// The position gives the code, so the order must match ePrivilege: "editable" is at index 1 and
// has code 2. A word added at the end would also change what unknown codes are written as.
constexpr std::string_view kPrivileges[] = {"previewPrint", "editable", "installable", "noEmbedding"};
constexpr std::string_view kCharacterCodes[] = {"unicode", "symbol", "glyphIdx"};

// The last word stands for every code that has none.
std::string_view wordFor(int code, std::span<const std::string_view> words) {
    // For the privileges, code 2 gives index 1, "editable", while 0, -1 and 5 give "noEmbedding".
    // The test against 1 goes first, as a negative code would turn into a huge size_t.
    return code >= 1 && size_t(code) <= words.size() ? words[code - 1] : words.back();
}

// The target sets the count: 16 values are read for a matrix and 4 for a rectangle, so the source
// must have as many.
void copyIfGiven(const double* source, std::span<double> target) {
    if (source) std::copy_n(source, target.size(), target.begin());
}

}  // namespace

DWFGraphicResource::DWFGraphicResource(DWFPackageReader* reader) : DWFResource(reader) {}

DWFGraphicResource::DWFGraphicResource(DWFString title, DWFString role, DWFString mime, DWFString author,
                                       DWFString description, DWFString creationTime, DWFString modificationTime)
    : DWFResource(std::move(title), std::move(role), std::move(mime)),
      m_author(std::move(author)),
      m_description(std::move(description)),
      m_creationTime(std::move(creationTime)),
      m_modificationTime(std::move(modificationTime)) {}

// Defined here, where DWFCoordinateSystem is a complete type, because the list may have to delete
// the systems it owns.
DWFGraphicResource::~DWFGraphicResource() = default;

void DWFGraphicResource::configureGraphic(const double* transform, const double* extents, const double* clip, bool show,
                                          int zOrder, int effectiveResolution, int orientation) {
    copyIfGiven(transform, m_transform);
    copyIfGiven(extents, m_extents);
    copyIfGiven(clip, m_clip);
    // From here on the settings are overwritten even if the call leaves them out: a second call
    // with just a transform shows a hidden resource again and puts its z order back to 0.
    m_show = show;
    m_zOrder = zOrder;
    m_effectiveResolution = effectiveResolution;
    // Not compared with the enum; writeAttributes() turns an unknown code such as 7 into
    // "decoupled".
    m_orientation = eOrientation(orientation);
}

void DWFGraphicResource::addCoordinateSystem(DWFCoordinateSystem* system) {
    if (system) adopt(system, [&] { m_coordinateSystems.add(system, true); });
}

void DWFGraphicResource::removeCoordinateSystem(DWFCoordinateSystem* system, bool deleteSystem) {
    // The list lets go without deleting, so that the object is deleted once at most.
    m_coordinateSystems.remove(system, false);
    if (deleteSystem) delete system;  // also one that was not held here
}

void DWFGraphicResource::parseAttributeList(const char** list) {
    DWFResource::parseAttributeList(list);
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::author, m_author);
    attributes.read(Attribute::description, m_description);
    attributes.read(Attribute::creationTime, m_creationTime);
    attributes.read(Attribute::modificationTime, m_modificationTime);
    attributes.readWord(Attribute::orientation, kOrientations, eAlwaysInSync, m_orientation);
    attributes.read(Attribute::show, m_show);
    attributes.read(Attribute::zOrder, m_zOrder);
    attributes.read(Attribute::clip, m_clip);
    attributes.read(Attribute::extents, m_extents);
    attributes.read(Attribute::transform, m_transform);
    attributes.read(Attribute::effectiveResolution, m_effectiveResolution);
}

void DWFGraphicResource::writeAttributes(DWFXMLSerializer& serializer) {
    DWFResource::writeAttributes(serializer);
    serializer.addAttribute(Attribute::author, m_author);
    serializer.addAttribute(Attribute::description, m_description);
    serializer.addAttribute(Attribute::creationTime, m_creationTime);
    serializer.addAttribute(Attribute::modificationTime, m_modificationTime);
    // eNotSet has to be skipped, since wordFor() would turn 0 into "decoupled".
    if (m_orientation != eNotSet)
        serializer.addAttribute(Attribute::orientation, wordFor(m_orientation, kOrientations));
    if (!m_show) serializer.addAttribute(Attribute::show, "false");
    if (m_zOrder != 0) serializer.addAttribute(Attribute::zOrder, m_zOrder);
    addUnlessZero(serializer, Attribute::clip, m_clip);
    addUnlessZero(serializer, Attribute::extents, m_extents);
    // Written even when it is the identity, unlike show and zOrder, which are left out at their
    // defaults.
    serializer.addAttribute(Attribute::transform, m_transform.data(), m_transform.size());
    if (m_effectiveResolution != 0) serializer.addAttribute(Attribute::effectiveResolution, m_effectiveResolution);
}

void DWFGraphicResource::writeChildren(DWFXMLSerializer& serializer, unsigned flags) {
    serializeProperties(serializer, flags);
    // Without coordinate systems the enclosing element is left out too. The list stands between
    // the properties and the relationships.
    if (!m_coordinateSystems.empty()) {
        serializer.startElement(Element::CoordinateSystems, namespaceXML(flags));
        for (DWFCoordinateSystem* system : m_coordinateSystems) system->serializeXML(serializer, flags);
        serializer.endElement();
    }
    writeRelationships(serializer, flags);
}

void DWFImageResource::configureImage(uint8_t colorDepth, bool invertColors, bool scanned, int scannedResolution,
                                      const double* originalExtents) {
    m_colorDepth = colorDepth;
    m_invertColors = invertColors;
    m_scanned = scanned;
    m_scannedResolution = scannedResolution;
    copyIfGiven(originalExtents, m_originalExtents);
}

void DWFImageResource::parseAttributeList(const char** list) {
    DWFGraphicResource::parseAttributeList(list);
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::scanned, m_scanned);
    attributes.read(Attribute::invertColors, m_invertColors);
    attributes.read(Attribute::scannedResolution, m_scannedResolution);
    // Read into a wider type first, since a bare conversion to 8 bits would wrap: 300 would become
    // 44, where the clamp gives 255, and -1 would become 255, where it gives 0.
    if (int32_t depth = 0; attributes.read(Attribute::colorDepth, depth)) m_colorDepth = std::clamp(depth, 0, 255);
    attributes.read(Attribute::originalExtents, m_originalExtents);
}

void DWFImageResource::writeAttributes(DWFXMLSerializer& serializer) {
    DWFGraphicResource::writeAttributes(serializer);
    if (m_scanned) serializer.addAttribute(Attribute::scanned, "true");
    if (m_invertColors) serializer.addAttribute(Attribute::invertColors, "true");
    if (m_scannedResolution > 0) serializer.addAttribute(Attribute::scannedResolution, m_scannedResolution);
    if (m_colorDepth > 0) serializer.addAttribute(Attribute::colorDepth, int(m_colorDepth));
    addUnlessZero(serializer, Attribute::originalExtents, m_originalExtents);
}

// The codes are taken as they come, and one outside its enum is written as the last word of its
// table: a privilege of 9 as "noEmbedding", a character code of 0 as "glyphIdx".
DWFFontResource::DWFFontResource(int request, int privilege, int characterCode, DWFString canonicalName,
                                 DWFString logfontName)
    : DWFResource({}, Role::Font, DWFMIME::kFont),
      m_request(request),
      m_privilege(ePrivilege(privilege)),
      m_characterCode(eCharacterCode(characterCode)),
      m_canonicalName(std::move(canonicalName)),
      m_logfontName(std::move(logfontName)) {}

void DWFFontResource::parseAttributeList(const char** list) {
    DWFResource::parseAttributeList(list);
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::request, m_request);
    attributes.readWord(Attribute::privilege, kPrivileges, ePreviewPrint, m_privilege);
    attributes.readWord(Attribute::characterCode, kCharacterCodes, eUnicode, m_characterCode);
    attributes.read(Attribute::logfontName, m_logfontName);
    attributes.read(Attribute::canonicalName, m_canonicalName);
}

// Unlike a graphic, a font hands all its own members to the serializer without a test for
// defaults, so a request of 0 is passed on as well.
void DWFFontResource::writeAttributes(DWFXMLSerializer& serializer) {
    DWFResource::writeAttributes(serializer);
    serializer.addAttribute(Attribute::request, m_request);
    serializer.addAttribute(Attribute::privilege, wordFor(m_privilege, kPrivileges));
    serializer.addAttribute(Attribute::characterCode, wordFor(m_characterCode, kCharacterCodes));
    serializer.addAttribute(Attribute::logfontName, m_logfontName);
    serializer.addAttribute(Attribute::canonicalName, m_canonicalName);
}

}  // namespace DWFPackaging

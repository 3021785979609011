/*
 * Translates resource roles to relationship types and back through one table, and compares types
 * without their scheme and host. Both lookups walk the table from the top and return the text
 * stored in it, not the caller's.
 */
#include "dwf/dwfx/reader/XML.h"

namespace DWFPackaging::DWFXXML {

namespace {

namespace Role = DWFXML::Role;

struct RoleRelationship {
    const char16_t* role;
    const char16_t* type;
};

// Each row serves both directions, so a role or type that came twice would hide the lower row from
// one of the lookups. Case counts in both columns, as in "RMLmarkupresource".
constexpr RoleRelationship kRelationships[] = {
    {Role::Graphics2D, kType<u"graphics2dresource">},
    {Role::Graphics3D, kType<u"3dstreaminggraphicsresource">},
    {Role::Descriptor, kType<u"descriptorresource">},
    {Role::Thumbnail, kType<u"thumbnailresource">},
    {Role::VectorOverlay2D, kType<u"2dvectoroverlayresource">},
    {Role::VectorMarkup2D, kType<u"2dvectormarkupresource">},
    {Role::RMLMarkup, kType<u"RMLmarkupresource">},
    {Role::Preview, kType<u"previewresource">},
    {Role::OverlayPreview, kType<u"overlaypreviewresource">},
    {Role::MarkupPreview, kType<u"markuppreviewresource">},
    {Role::RasterOverlay, kType<u"rasteroverlayresource">},
    {Role::RasterMarkup, kType<u"rastermarkupresource">},
    {Role::Font, kType<u"fontresource">},
    {Role::Metadata, kType<u"metadataresource">},
    {Role::ObjectDefinition, kType<u"objectdefinitionresource">},
    {Role::MarkupObjectDefinition, kType<u"markupobjectdefinitionresource">},
    {Role::Texture, kType<u"textureresource">},
    {Role::ContentPresentation, kType<u"contentpresentationresource">},
    {Role::MarkupContentPresentation, kType<u"markupcontentpresentationresource">},
    {Role::Animation, kType<u"animationresource">},
    {Role::Note, kType<u"noteresource">},
    {Role::MarkupGraphics3D, kType<u"3Dmarkupgraphicsresource">},
    {Role::ContentDefinition, kType<u"contentdefinitionresource">},
    {Role::Icon, kType<u"iconresource">},
    {Role::ObservationMesh, kType<u"observationmeshresource">},
    {Role::GeographicCoordinateSystem, kType<u"geographiccoordinatesystemresource">},
    {Role::GraphicsExtension2D, kType<u"graphics2dextensionresource">},
    {Role::GraphicsDictionary2D, kType<u"graphics2ddictionaryresource">},
    {Role::RasterReference, kType<u"rasterreferenceresource">},
};

std::u16string_view pathOf(std::u16string_view uri) {
    constexpr std::u16string_view kBeforeHost = u"://";
    const size_t host = uri.find(kBeforeHost);
    const size_t path = host == uri.npos ? uri.npos : uri.find(u'/', host + kBeforeHost.size());
    return path == uri.npos ? uri : uri.substr(path);
}

}  // namespace

bool sameType(std::u16string_view left, std::u16string_view right) { return pathOf(left) == pathOf(right); }

const char16_t* getRelationship(const char16_t* role) {
    // The null test in the loop has to come before the comparison, because a string_view cannot be
    // made from a null pointer.
    for (const RoleRelationship& entry : kRelationships)
        if (role && std::u16string_view(entry.role) == role) return entry.type;
    return nullptr;
}

// Matches by path, so a type with a different host in front still finds its role.
const char16_t* getRole(const char16_t* type) {
    for (const RoleRelationship& entry : kRelationships)
        if (type && sameType(entry.type, type)) return entry.role;
    return nullptr;
}

}  // namespace DWFPackaging::DWFXXML

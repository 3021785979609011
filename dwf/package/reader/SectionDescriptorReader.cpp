/*
 * Turns the XML of a section descriptor into values and objects and hands them to virtual provide
 * operations. One engine serves the five section kinds; a constant DescriptorFormat per kind names
 * the root element, the prefixes and the known names with their provider flags. The root's
 * attributes are provided as the root starts. From then on the depth, together with the open
 * container, resource or bookmark tree, decides what an element means. Paper, units and section
 * properties go out at once, while a resource or bookmark tree is held in a member, filled by the
 * elements inside it and provided when its element ends.
 */
#include "dwf/package/reader/SectionDescriptorReader.h"

#include <algorithm>

#include "dwf/package/DocumentResources.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/Metadata.h"
#include "dwf/package/content/CoordinateSystem.h"
#include "dwf/package/reader/Cost.h"

namespace DWFPackaging {

using namespace DWFXML;

// Holds views and a span but owns no storage, so the arrays behind it must outlive it. The kFormat
// constants below meet this by pointing at constexpr arrays of namespace scope.
struct DescriptorFormat {
    // An element, or an attribute of the root, with the provider flag that asks for it.
    struct Name {
        std::string_view text;
        uint32_t flag = 0;  // none: it comes with its resource
    };

    std::string_view root;
    Prefixes prefixes;
    // A name missing here is never wanted, whatever flags the caller passes, so this list also
    // says what a kind can contain.
    std::span<const Name> names;
    bool bindsContents;  // whether a "content definition" becomes a DWFSectionContentResource
};

namespace {

using Name = DescriptorFormat::Name;

namespace ePlot {
using enum DWFEPlotSectionDescriptorReader::ProviderFlags;
constexpr std::string_view kPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::ePlot};
// Attributes and elements share one list because wanted() looks up both. ContentResource has the
// flag of Resource, so the two are switched on and off together. The flag names come from this
// kind's own enum: eProvideResources is 0x80 here but 0x20 in the eModel reader, so a list works
// only with flags of its own kind.
constexpr Name kNames[] = {{Attribute::name, eProvideName},
                           {Attribute::version, eProvideVersion},
                           {Attribute::plotOrder, eProvidePlotOrder},
                           {Attribute::color, eProvideColor},
                           {Attribute::objectId, eProvideObjectID},
                           {Element::Paper, eProvidePaper},
                           {Element::Properties, eProvideProperties},
                           {Element::Resources, eProvideResources},
                           {Element::Resource, eProvideResource},
                           {Element::ContentResource, eProvideResource},
                           {Element::FontResource, eProvideFontResource},
                           {Element::GraphicResource, eProvideGraphicResource},
                           {Element::ImageResource, eProvideImageResource},
                           {Element::ContentPresentationResource, eProvideContentPresentationResource},
                           {Element::CoordinateSystem},
                           {Element::Relationship}};
constexpr DescriptorFormat kFormat = {Element::Page, kPrefixes, kNames, true};
}  // namespace ePlot

namespace eModel {
using enum DWFEModelSectionDescriptorReader::ProviderFlags;
constexpr std::string_view kPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::eModel};
// Has Units where ePlot has Paper, and lists neither color nor objectId, so these attributes are
// passed over even with eProvideAll.
constexpr Name kNames[] = {{Attribute::name, eProvideName},
                           {Attribute::version, eProvideVersion},
                           {Attribute::plotOrder, eProvidePlotOrder},
                           {Element::Units, eProvideUnits},
                           {Element::Properties, eProvideProperties},
                           {Element::Resources, eProvideResources},
                           {Element::Resource, eProvideResource},
                           {Element::ContentResource, eProvideResource},
                           {Element::FontResource, eProvideFontResource},
                           {Element::GraphicResource, eProvideGraphicResource},
                           {Element::ImageResource, eProvideImageResource},
                           {Element::ContentPresentationResource, eProvideContentPresentationResource},
                           {Element::CoordinateSystem},
                           {Element::Relationship}};
constexpr DescriptorFormat kFormat = {Element::Space, kPrefixes, kNames, true};
}  // namespace eModel

namespace data {
using enum DWFDataSectionDescriptorReader::ProviderFlags;
constexpr std::string_view kPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::Data};
// GraphicResource and CoordinateSystem are not listed, so a graphic resource in such a section is
// never built.
constexpr Name kNames[] = {{Attribute::name, eProvideName},
                           {Attribute::version, eProvideVersion},
                           {Attribute::plotOrder, eProvidePlotOrder},
                           {Attribute::objectId, eProvideObjectID},
                           {Element::Properties, eProvideProperties},
                           {Element::Resources, eProvideResources},
                           {Element::Resource, eProvideResource},
                           {Element::ContentResource, eProvideResource},
                           {Element::FontResource, eProvideFontResource},
                           {Element::ImageResource, eProvideImageResource},
                           {Element::ContentPresentationResource, eProvideContentPresentationResource},
                           {Element::Relationship}};
constexpr DescriptorFormat kFormat = {Element::Section, kPrefixes, kNames, true};
}  // namespace data

namespace signatures {
using enum DWFSignatureSectionDescriptorReader::ProviderFlags;
constexpr std::string_view kPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::Signatures};
// Without Relationship in the list, a relationship inside a resource of this kind is ignored.
constexpr Name kNames[] = {{Attribute::name, eProvideName},
                           {Attribute::version, eProvideVersion},
                           {Attribute::objectId, eProvideObjectID},
                           {Element::Properties, eProvideProperties},
                           {Element::Resources, eProvideResources},
                           {Element::Resource, eProvideResource},
                           {Element::SignatureResource, eProvideSignatureResource}};
// The root has the same element name as in the data format; the prefixes and the known names
// differ. As bindsContents is false, a "content definition" stays a plain DWFResource.
constexpr DescriptorFormat kFormat = {Element::Section, kPrefixes, kNames, false};
}  // namespace signatures

namespace global {
using enum DWFGlobalSectionDescriptorReader::ProviderFlags;
// The one list with Bookmark. GraphicResource is known but CoordinateSystem is not, so graphics
// arrive here without coordinate systems.
constexpr Name kNames[] = {{Attribute::name, eProvideName},
                           {Attribute::version, eProvideVersion},
                           {Element::Bookmark, eProvideBookmark},
                           {Element::Properties, eProvideProperties},
                           {Element::Resources, eProvideResources},
                           {Element::Resource, eProvideResource},
                           {Element::ContentResource, eProvideResource},
                           {Element::FontResource, eProvideFontResource},
                           {Element::GraphicResource, eProvideGraphicResource},
                           {Element::ImageResource, eProvideImageResource}};
constexpr DescriptorFormat kFormat = {Element::Global, kCommonPrefixes, kNames, false};
}  // namespace global

// The levels between these only group, and their names are not looked at.
enum Depth : unsigned { eRoot = 0, eTopLevel = 1, eItem = 2, eInResource = 4, eInCoordinateSystem = 6 };

}  // namespace

void DWFSectionDescriptorReader::notifyStartElement(const char* name, const char** attributes) {
    // These callbacks run before the base class takes the element, so what they provide comes
    // ahead of anything from the content.
    if (depth() == eRoot) {
        // The answer is dropped: a false from the filter or the reader does not stop the reading.
        if (m_rootFlags & eProvideRootElement) _provideRootElement(name);
        if (m_rootFlags & eProvideRootAttributes) provideRootAttributes(attributes);
    }
    DWFXMLReader::notifyStartElement(name, attributes);
}

bool DWFSectionDescriptorReader::_provideRootElement(const char* name) {
    // The filter has to be asked first, since && then leaves out the reader's own operation when
    // the filter answers false.
    return (!getFilter() || getFilter()->provideRootElement(name)) && provideRootElement(name);
}

DWFString DWFSectionDescriptorReader::_findAttributeValue(std::string_view name, const char** attributes) {
    // No prefixes are given here, unlike in DescriptorEngine::provideRootAttributes, so the caller
    // has to spell out the prefix as part of the name.
    return XMLAttributes(attributes).find(name);
}

// Both root flags are set regardless of providerFlags, because the base class calls
// provideRootAttributes only with eProvideRootAttributes. The format is kept by reference and must
// outlive the reader.
DescriptorEngine::DescriptorEngine(const DescriptorFormat& format, DWFPackageReader* reader, uint32_t providerFlags)
    : DWFSectionDescriptorReader(reader, eProvideRootElement | eProvideRootAttributes, format.prefixes),
      m_format(format),
      m_providerFlags(providerFlags) {}

// Defined here because destroying the unique_ptr members needs the complete resource and bookmark
// classes, which the header only declares.
DescriptorEngine::~DescriptorEngine() = default;

// An unknown name gives false. A name without a flag gives true, since (flags & 0) == 0 holds for
// any flags. With ePlot flags of 0x80, Resources (0x80) is wanted, FontResource (0x200) is not,
// and Relationship (0) is.
bool DescriptorEngine::wanted(std::string_view name) const {
    const auto known = std::ranges::find(m_format.names, name, &Name::text);
    return known != m_format.names.end() && (m_providerFlags & known->flag) == known->flag;
}

void DescriptorEngine::provideRootAttributes(const char** list) {
    const Attributes attributes(list, prefixes());
    // Null stands both for an attribute that is not wanted and for one that is not there, so the
    // callers below need a single test.
    const auto text = [&](const char* name) { return wanted(name) ? attributes.find(name) : nullptr; };
    const auto provideNumber = [&](const char* name, double (DescriptorEngine::*operation)(double)) {
        // When read() answers false nothing is provided, so the initial 0 is never mistaken for a
        // value from the document.
        if (double number = 0; wanted(name) && attributes.read(name, number)) _provide(operation, number);
    };

    provideNumber(Attribute::version, &DescriptorEngine::provideVersion);
    if (const char* const id = text(Attribute::objectId)) _provide(&DescriptorEngine::provideObjectID, id);
    if (const char* const name = text(Attribute::name)) _provide(&DescriptorEngine::provideName, name);
    provideNumber(Attribute::plotOrder, &DescriptorEngine::providePlotOrder);
    if (const char* const color = text(Attribute::color)) _provide(&DescriptorEngine::provideColor, parseColor(color));
}

void DescriptorEngine::onStartElement(std::string_view name, const char** attributes) {
    // Charged before any decision, so elements that are ignored further down count against the
    // budget too.
    budgetShare().spend(costOfElement(name, attributes));
    if (depth() == eRoot) {
        // With a foreign root nothing below it is read.
        if (name != m_format.root) skipElement();
    } else if (depth() == eTopLevel) {
        // An unwanted container leaves m_container at eNone. Its children then match no branch
        // below, which is how a missing eProvideResources also holds back each resource inside.
        if (wanted(name)) startTopLevel(name, attributes);
    } else if (m_rootBookmark) {
        // An open bookmark tree takes every element below it; those that are not bookmarks are
        // passed over.
        if (name == Element::Bookmark) startBookmark(attributes);
    } else if (m_resource) {
        // Has to come before the two item branches. While a resource is open, its inner elements
        // belong to it and not to the container.
        startInResource(name, attributes);
    } else if (depth() == eItem && m_container == Container::eResources) {
        // If this yields null, the elements inside are ignored, because without m_resource no
        // branch takes anything deeper than eItem.
        if (wanted(name)) m_resource = buildResource(name, attributes);
    } else if (depth() == eItem && m_container == Container::eProperties) {
        if (name == Element::Property)
            _provideBuilt(&DescriptorEngine::provideProperty, elementBuilder().buildProperty(attributes));
    }
}

// Expects a name that wanted() has accepted. Paper and Units are complete with their attributes
// and are provided here; the containers and the bookmark only set the state for the elements that
// follow.
void DescriptorEngine::startTopLevel(std::string_view name, const char** attributes) {
    if (name == Element::Properties) {
        m_container = Container::eProperties;
    } else if (name == Element::Resources) {
        m_container = Container::eResources;
    } else if (name == Element::Paper) {
        _provideBuilt(&DescriptorEngine::providePaper, elementBuilder().buildPaper(attributes));
    } else if (name == Element::Units) {
        _provideBuilt(&DescriptorEngine::provideUnits, elementBuilder().buildUnits(attributes));
    } else if (name == Element::Bookmark) {
        m_rootBookmark = elementBuilder().buildBookmark(attributes);
        // Replaces any path left from an earlier tree, whose pointers are no longer valid once
        // that tree has been provided.
        m_bookmarkPath = {m_rootBookmark.get()};
    }
}

// The class made for each name must match the cast that endResource() causes for the same name. A
// new resource element needs a line in both.
std::unique_ptr<DWFResource> DescriptorEngine::buildResource(std::string_view name, const char** attributes) {
    DWFXMLElementBuilder& builder = elementBuilder();
    if (name == Element::GraphicResource) return builder.buildGraphicResource(attributes, m_packageReader);
    if (name == Element::ImageResource) return builder.buildImageResource(attributes, m_packageReader);
    if (name == Element::FontResource) return builder.buildFontResource(attributes, m_packageReader);
    if (name == Element::SignatureResource) return builder.buildSignatureResource(attributes, m_packageReader);
    if (name == Element::ContentPresentationResource)
        return builder.buildContentPresentationResource(attributes, m_packageReader);
    // wanted() knows more than resources: a Paper or a Relationship directly inside "Resources"
    // passes it in ePlot and ends here as null.
    if (name != Element::Resource && name != Element::ContentResource) return nullptr;

    auto resource = builder.buildResource(attributes, m_packageReader);
    // The role is known only after the resource has read its attributes. A content definition is
    // therefore built a second time from the same attributes, and the first object is dropped.
    if (resource && m_format.bindsContents && resource->role() == Role::ContentDefinition)
        return builder.buildSectionContentResource(attributes, m_packageReader);
    return resource;
}

// Tells by depth whose child an element is. With the root at 0, a resource is at 2, its
// properties, relationships and coordinate systems are at 4, and the properties of a coordinate
// system are at 6.
void DescriptorEngine::startInResource(std::string_view name, const char** attributes) {
    DWFXMLElementBuilder& builder = elementBuilder();
    // Dealt with before wanted() is asked, because no format lists Property and it would be turned
    // away.
    if (name == Element::Property) {
        if (depth() == eInResource) m_resource->addProperty(builder.buildProperty(attributes).release(), true);
        // The null test matters for a resource without a coordinate system, where a property can
        // still turn up at this depth.
        if (depth() == eInCoordinateSystem && m_coordinateSystem)
            m_coordinateSystem->addProperty(builder.buildProperty(attributes).release(), true);
        return;
    }
    if (depth() != eInResource || !wanted(name)) return;

    // Null for any other class of resource, so a CoordinateSystem inside one of those is ignored.
    auto* const graphic = dynamic_cast<DWFGraphicResource*>(m_resource.get());
    if (name == Element::Relationship) {
        m_resource->addRelationship(builder.buildRelationship(attributes, m_packageReader).release());
    } else if (name == Element::CoordinateSystem && graphic) {
        // The graphic takes the object over; the plain pointer is kept so that the properties
        // which follow can still be added to it.
        m_coordinateSystem = builder.buildCoordinateSystem(attributes).release();
        graphic->addCoordinateSystem(m_coordinateSystem);
    }
}

// For example, the root R starts at depth 1 and the path is {R}. A child A at depth 2 has 1
// ancestor: it is added to R and the path becomes {R, A}. B at depth 3 has 2 and goes under A,
// giving {R, A, B}. A sibling C at depth 2 cuts the path back to {R} and makes it {R, C}.
void DescriptorEngine::startBookmark(const char** attributes) {
    const size_t ancestors = depth() - eTopLevel;
    // A path shorter than the number of ancestors means that no bookmark started on the level
    // directly above, so there is no parent to add to.
    DWFBookmark* const bookmark =
        m_bookmarkPath.size() < ancestors ? nullptr : elementBuilder().buildBookmark(attributes).release();
    // Skips the whole subtree, so that no bookmark inside it is added to the wrong parent.
    if (!bookmark) return skipElement();
    // Only ever shortens the path, as the size was checked above, and leaves at least the root, so
    // back() is valid.
    m_bookmarkPath.resize(ancestors);
    m_bookmarkPath.back()->addChildBookmark(bookmark);
    m_bookmarkPath.push_back(bookmark);
}

void DescriptorEngine::onEndElement(std::string_view name) {
    // At this depth the element that ends is the resource itself; the ends of its inner elements
    // lie deeper and change nothing.
    if (depth() == eItem && m_resource) endResource(name);
    if (depth() != eTopLevel) return;
    m_container = Container::eNone;
    // Held back until now because the nested elements add their bookmarks to the tree while it is
    // open.
    if (m_rootBookmark) _provideBuilt(&DescriptorEngine::provideBookmark, std::move(m_rootBookmark));
}

template <class Resource>
void DescriptorEngine::provideCurrent(Resource* (DescriptorEngine::*operation)(Resource*)) {
    // The static_cast relies on endResource() choosing the operation by the same name that chose
    // the class in buildResource(). release() empties m_resource, without which the next item
    // would be taken for a child of this resource.
    _provideBuilt(operation, std::unique_ptr<Resource>(static_cast<Resource*>(m_resource.release())));
}

void DescriptorEngine::endResource(std::string_view name) {
    // Cleared first, because the object it points to leaves with the resource and its new owner
    // may delete it.
    m_coordinateSystem = nullptr;
    if (name == Element::GraphicResource) return provideCurrent(&DescriptorEngine::provideGraphicResource);
    if (name == Element::ImageResource) return provideCurrent(&DescriptorEngine::provideImageResource);
    if (name == Element::FontResource) return provideCurrent(&DescriptorEngine::provideFontResource);
    if (name == Element::SignatureResource) return provideCurrent(&DescriptorEngine::provideSignatureResource);
    if (name == Element::ContentPresentationResource)
        return provideCurrent(&DescriptorEngine::provideContentPresentationResource);
    // Takes Resource and ContentResource, and so also a DWFSectionContentResource, which the
    // receiver gets as a DWFResource.
    provideCurrent(&DescriptorEngine::provideResource);
}

// Drops what a document that broke off midway has left open; a leftover m_resource would swallow
// the items of the next one. m_bookmarkPath can stay, since it is read only while m_rootBookmark
// is set and is refilled together with it.
void DescriptorEngine::onReset() {
    m_container = Container::eNone;
    m_coordinateSystem = nullptr;
    m_resource.reset();
    m_rootBookmark.reset();
}

// The five constructors differ only in the format. The same bit means different things in
// different kinds (0x20 is paper here and resources in eModel), so format and flags have to come
// from the same kind.
DWFEPlotSectionDescriptorReader::DWFEPlotSectionDescriptorReader(DWFPackageReader* reader, uint32_t providerFlags)
    : DescriptorEngine(ePlot::kFormat, reader, providerFlags) {}

DWFEModelSectionDescriptorReader::DWFEModelSectionDescriptorReader(DWFPackageReader* reader, uint32_t providerFlags)
    : DescriptorEngine(eModel::kFormat, reader, providerFlags) {}

DWFDataSectionDescriptorReader::DWFDataSectionDescriptorReader(DWFPackageReader* reader, uint32_t providerFlags)
    : DescriptorEngine(data::kFormat, reader, providerFlags) {}

DWFSignatureSectionDescriptorReader::DWFSignatureSectionDescriptorReader(DWFPackageReader* reader,
                                                                         uint32_t providerFlags)
    : DescriptorEngine(signatures::kFormat, reader, providerFlags) {}

DWFGlobalSectionDescriptorReader::DWFGlobalSectionDescriptorReader(DWFPackageReader* reader, uint32_t providerFlags)
    : DescriptorEngine(global::kFormat, reader, providerFlags) {}

}  // namespace DWFPackaging

/*
 * Reads and writes the descriptors of the section kinds, with one constant per kind for what
 * differs, so the shared template needs no branch per class. On reading, a section acts as its own
 * reader: the base class walks the descriptor, and the provide methods store what it finds,
 * several of them only if keepsEdit() does not hold on to a present value. On writing,
 * serializeXML() settles the flags, opens the root if the kind has one, then calls writeHead(),
 * the base class and writeTail() in that order.
 */
#include "dwf/package/SectionKinds.h"

#include "dwf/package/DocumentResources.h"
#include "dwf/package/GraphicResource.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFXML;

// Sections hold a reference to one of these, not a copy, so an instance must have static lifetime;
// a temporary would dangle once the constructor returns. The constants below set the fields by
// name, which C++ accepts only in the order of declaration, so moving a field here means moving it
// there.
struct SectionKind {
    const char* root = nullptr;  // the descriptor's root element
    unsigned flags = 0;          // what the kind adds to the flags of its descriptor
    bool writesObjectID = true;
    bool writesPlotOrder = false;
    // Lets provideProperty() copy the hidden label properties into the section's own members.
    bool readsLabels = false;
    // Null makes buildInterface() return null, as for the global kinds.
    const char* interfaceName = nullptr;
    const char* interfaceID = nullptr;
};

namespace {

using Flags = DWFXMLSerializable::Flags;

constexpr SectionKind kEPlot = {.root = Element::Page,
                                .flags = Flags::eEPlot,
                                .writesPlotOrder = true,
                                .readsLabels = true,
                                .interfaceName = "ePlot",
                                .interfaceID = "715941D4-1AC2-4545-8185-BC40E053B551"};
constexpr SectionKind kEModel = {.root = Element::Space,
                                 .flags = Flags::eEModel,
                                 .writesObjectID = false,
                                 .writesPlotOrder = true,
                                 .readsLabels = true,
                                 .interfaceName = "eModel",
                                 .interfaceID = "75E513A9-6C41-4C91-BAA6-81E593FAAC10"};
constexpr SectionKind kData = {.root = Element::Section,
                               .flags = Flags::eData,
                               .writesPlotOrder = true,
                               .readsLabels = true,
                               .interfaceName = "Data",
                               .interfaceID = "12D1F3EE-1178-4C8F-A706-F27E156F7522"};
// Shares its root element with kData, so the prefix tells the two descriptors apart.
constexpr SectionKind kSignatures = {.root = Element::Section,
                                     .flags = Flags::eSignatures,
                                     .interfaceName = "Signatures",
                                     .interfaceID = "22D1F3EE-1178-4C8F-A706-F27E156F7522"};
// Without a root, serializeXML() opens no element and leaves the caller's prefix flags in force,
// so the content falls into whatever element the caller has open.
constexpr SectionKind kGlobal = {.flags = Flags::eGlobal};
constexpr SectionKind kEPlotGlobal = {.root = Element::Global, .flags = Flags::eEPlot | Flags::eGlobal};
constexpr SectionKind kEModelGlobal = {.root = Element::Global, .flags = Flags::eEModel | Flags::eGlobal};

// The flags that choose the namespace. A root must carry only its own kind's, so serializeXML()
// clears all four first. eGlobal is not among them because it goes along with a prefix flag, as in
// kEPlotGlobal.
constexpr unsigned kPrefixFlags = Flags::eEPlot | Flags::eEModel | Flags::eData | Flags::eSignatures;

// The f suffix rounds to float first: widened to double this is about 1.21000004, which does not
// equal the literal 1.21. Compare with the constant instead.
constexpr double kEPlotVersion = 1.21f;
constexpr double kEModelVersion = 1.01f;
constexpr double kSignaturesVersion = 1.0;

template <class Value>
std::optional<Value> copyOf(const Value* value) {
    return value ? std::optional(*value) : std::nullopt;
}

// For the provide operations that keep a copy.
template <class Value>
Value* takeInto(std::optional<Value>& member, Value* value, bool keepFormer) {
    // A pointer to the member's own value must not reach the delete below, since that value does
    // not live on the heap. Null leaves the member as it is.
    if (!value || (member && value == &*member)) return nullptr;
    // Owned before the copy is made, so the argument is deleted even when the former value stays
    // or copying throws.
    const std::unique_ptr<Value> taken(value);
    if (!keepFormer) member = *taken;
    return nullptr;
}

}  // namespace

template <class Reader>
DWFResource* DescribedSection<Reader>::readDescriptor(DWFSectionDescriptorReader* reader) {
    if (!reader) reader = this;
    DWFResource* const descriptor = DWFSection::readDescriptor(reader);
    // Stays true once set. A pass for another reader does not set it, and a base call that throws
    // leaves it as it was.
    m_descriptorRead |= reader == this;
    return descriptor;
}

template <class Reader>
std::unique_ptr<DWFInterface> DescribedSection<Reader>::buildInterface() const {
    if (!m_kind.interfaceName) return nullptr;
    return std::make_unique<DWFInterface>(m_kind.interfaceName, DWFString(kFormatHost) + u"/viewers",
                                          m_kind.interfaceID);
}

template <class Reader>
bool DescribedSection<Reader>::writesDescriptorRoot() const {
    return m_kind.root != nullptr;
}

template <class Reader>
void DescribedSection<Reader>::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    // Outside a descriptor only eGlobal is passed on: an ePlot global section adds eGlobal here,
    // but not eEPlot.
    if (!(flags & eDescriptor)) return DWFSection::serializeXML(serializer, flags | (m_kind.flags & eGlobal));

    // A data section called with eDescriptor and eEPlot goes on with eDescriptor and eData. A kind
    // without a root keeps the caller's eEPlot.
    if (m_kind.root) flags &= ~kPrefixFlags;
    flags |= m_kind.flags;
    // The root must be open before writeHead(), which may add attributes to it, and attributes
    // have to precede child elements.
    if (m_kind.root) startRoot(serializer, flags);
    writeHead(serializer, flags);
    DWFSection::serializeXML(serializer, flags);
    writeTail(serializer, flags);
    if (m_kind.root) serializer.endElement();
}

template <class Reader>
void DescribedSection<Reader>::startRoot(DWFXMLSerializer& serializer, unsigned flags) {
    const std::string prefix = namespaceXML(flags).utf8();
    const std::string versionText = formatVersion(version());
    serializer.startElement(m_kind.root, prefix);
    // With the prefix "ePlot:" and the version text "1.21" this declares xmlns:ePlot as
    // "DWF-ePlot:1.21". The substr() drops the colon.
    serializer.addAttribute(prefix.substr(0, prefix.size() - 1), "DWF-" + prefix + versionText, Prefix::xmlns);
    serializer.addAttribute(Attribute::version, versionText);
    if (m_kind.writesObjectID) serializer.addAttribute(Attribute::objectId, objectID());
    const bool isUntitled = (m_kind.flags & eGlobal) && title().empty();
    serializer.addAttribute(Attribute::name, isUntitled ? name() : title());
    if (m_kind.writesPlotOrder) serializer.addAttribute(Attribute::plotOrder, plotOrder());
}

template <class Reader>
const char* DescribedSection<Reader>::provideName(const char* name) {
    // If keepsEdit() holds on to a title already set, the name read is dropped, yet still returned
    // to the reader.
    if (!keepsEdit(m_titleSet)) setTitle(name);
    return name;
}

template <class Reader>
const char* DescribedSection<Reader>::provideObjectID(const char* id) {
    m_objectID = id;
    return id;
}

template <class Reader>
double DescribedSection<Reader>::provideVersion(double version) {
    return m_version = version;
}

template <class Reader>
double DescribedSection<Reader>::providePlotOrder(double order) {
    setPlotOrder(order);
    return order;
}

template <class Reader>
DWFProperty* DescribedSection<Reader>::provideProperty(DWFProperty* property) {
    if (!property) return nullptr;
    // A name that wasCleared() reports counts as edited even though no such property is found;
    // otherwise reading would bring a cleared label back.
    const bool wasEdited =
        findProperty(property->name(), property->category()) || (m_kind.readsLabels && wasCleared(property->name()));
    if (keepsEdit(wasEdited)) {
        // Ownership came with the call, so a rejected property is deleted here, and the null
        // result keeps the reader from using it.
        const std::unique_ptr<DWFProperty> dropped(property);
        return nullptr;
    }
    if (m_kind.readsLabels) {
        // Each member is weighed on its own: a property can pass the test above and still leave a
        // present label untouched.
        const auto gives = [&](const char16_t* name, const DWFString& present) {
            return property->name() == name && !keepsEdit(!present.empty());
        };
        if (gives(HiddenProperty::Label, label())) setLabel(property->value());
        if (gives(HiddenProperty::LabelIconResourceID, labelIconResourceID()))
            setLabelIconResourceID(property->value());
        if (gives(HiddenProperty::InitialURI, initialURI())) setInitialURI(property->value());
    }
    // A label property is added as well, so its value lives both in the member and among the
    // properties.
    addProperty(property, true);
    return property;
}

template <class Reader>
template <class Resource>
Resource* DescribedSection<Reader>::keep(Resource* resource) {
    // The cast holds only if keepResource() returns the object it was given, or null; another
    // resource of the same href could have a different type.
    return static_cast<Resource*>(keepResource(resource));
}

template <class Reader>
DWFResource* DescribedSection<Reader>::provideResource(DWFResource* resource) {
    return keep(resource);
}

template <class Reader>
DWFFontResource* DescribedSection<Reader>::provideFontResource(DWFFontResource* resource) {
    return keep(resource);
}

template <class Reader>
DWFGraphicResource* DescribedSection<Reader>::provideGraphicResource(DWFGraphicResource* resource) {
    return keep(resource);
}

template <class Reader>
DWFImageResource* DescribedSection<Reader>::provideImageResource(DWFImageResource* resource) {
    return keep(resource);
}

template <class Reader>
DWFSignatureResource* DescribedSection<Reader>::provideSignatureResource(DWFSignatureResource* resource) {
    return keep(resource);
}

template <class Reader>
DWFContentPresentationResource* DescribedSection<Reader>::provideContentPresentationResource(
    DWFContentPresentationResource* resource) {
    return keep(resource);
}

// The member templates are defined only in this file, so a new reader type needs a line here and
// its extern twin in the header, or its users fail to link.
template class DescribedSection<DWFEPlotSectionDescriptorReader>;
template class DescribedSection<DWFEModelSectionDescriptorReader>;
template class DescribedSection<DWFDataSectionDescriptorReader>;
template class DescribedSection<DWFSignatureSectionDescriptorReader>;
template class DescribedSection<DWFGlobalSectionDescriptorReader>;

DWFEPlotSection::DWFEPlotSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DescribedSection(kEPlot, SectionType::EPlot, name, title, reader) {}

DWFEPlotSection::DWFEPlotSection(const DWFString& title, const DWFString& objectID, double plotOrder,
                                 const DWFSource& source, uint32_t color, const DWFPaper* paper)
    : DescribedSection(kEPlot, SectionType::EPlot, title, objectID, kEPlotVersion, plotOrder, source),
      m_color(color),
      m_paper(copyOf(paper)) {}

// Null removes the paper, whereas providePaper() ignores null.
void DWFEPlotSection::setPaper(const DWFPaper* paper) { m_paper = copyOf(paper); }

DWFPaper* DWFEPlotSection::providePaper(DWFPaper* paper) {
    return takeInto(m_paper, paper, keepsEdit(m_paper.has_value()));
}

void DWFEPlotSection::writeHead(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_color != DWFPaper::kWhite) serializer.addAttribute(Attribute::color, formatColor(m_color));
    if (m_paper) m_paper->serializeXML(serializer, flags);
}

DWFEModelSection::DWFEModelSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DescribedSection(kEModel, SectionType::EModel, name, title, reader) {}

DWFEModelSection::DWFEModelSection(const DWFString& title, const DWFString& objectID, double plotOrder,
                                   const DWFSource& source, const DWFUnits* units)
    : DescribedSection(kEModel, SectionType::EModel, title, objectID, kEModelVersion, plotOrder, source),
      m_units(copyOf(units)) {}

DWFUnits* DWFEModelSection::provideUnits(DWFUnits* units) {
    return takeInto(m_units, units, keepsEdit(m_units.has_value()));
}

void DWFEModelSection::writeHead(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_units) m_units->serializeXML(serializer, flags);
}

DWFDataSection::DWFDataSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DescribedSection(kData, SectionType::Data, name, title, reader) {}

DWFSignatureSection::DWFSignatureSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DescribedSection(kSignatures, SectionType::Signatures, name, title, reader) {
    // The reading constructor is given no version, so this one stands until provideVersion()
    // brings another.
    m_version = kSignaturesVersion;
    DWFSection::setPublishOptions({.bAssignName = false});
}

DWFSignatureSection::DWFSignatureSection(const DWFString& title, const DWFString& objectID, double plotOrder,
                                         const DWFSource& source)
    : DescribedSection(kSignatures, SectionType::Signatures, title, objectID, kSignaturesVersion, plotOrder, source) {
    DWFSection::setPublishOptions({.bAssignName = false});
}

DWFGlobalSection::DWFGlobalSection(const SectionKind& kind, const DWFString& type, const DWFString& name,
                                   const DWFString& title, DWFPackageReader* reader)
    : DescribedSection(kind, type, name, title, reader) {}

DWFGlobalSection::DWFGlobalSection(const DWFString& type, const DWFString& name, const DWFString& title,
                                   DWFPackageReader* reader)
    : DWFGlobalSection(kGlobal, type, name, title, reader) {}

DWFGlobalSection::DWFGlobalSection(const DWFString& type, const DWFString& name, const DWFString& title, double version,
                                   const DWFSource& source)
    : DescribedSection(kGlobal, type, title, {}, version, -1, source) {
    // The base constructor for writing has no parameter for the name, so it is set afterwards.
    m_name = name;
}

DWFBookmark* DWFGlobalSection::provideBookmark(DWFBookmark* bookmark) {
    // Unlike paper and units, the tree itself is kept and not a copy, so its pointer can be
    // returned. A rejected tree is deleted and null returned.
    if (keepsEdit(bool(m_bookmark))) {
        const std::unique_ptr<DWFBookmark> dropped(bookmark);
        return nullptr;
    }
    adopt(bookmark, [&] { m_bookmark.reset(bookmark, true); });
    return bookmark;
}

// Runs after the base class has written its part, and still inside the root where the kind has
// one.
void DWFGlobalSection::writeTail(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_bookmark) m_bookmark->serializeXML(serializer, flags);
}

DWFEPlotGlobalSection::DWFEPlotGlobalSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DWFGlobalSection(kEPlotGlobal, SectionType::EPlotGlobal, name, title, reader) {}

DWFEModelGlobalSection::DWFEModelGlobalSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader)
    : DWFGlobalSection(kEModelGlobal, SectionType::EModelGlobal, name, title, reader) {}

}  // namespace DWFPackaging

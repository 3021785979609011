/*
 * Reads and writes the presentations document of a package and indexes the nodes and views found
 * in it. The reader base calls the provide methods as elements end: views and nodes are entered in
 * an id index and handed back for their parents, while presentations go to keep(). load() extracts
 * the part that m_href names, so the manifest entry has to be read, or a name set, before it. On
 * writing, the manifest pass settles that name and the document pass puts the root element around
 * the container's own output.
 */
#include "dwf/presentation/ContentPresentationDocument.h"

#include "dwf/package/reader/PackageReader.h"
#include "dwf/presentation/ModelViewNode.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr double kVersion = 1.0;

template <class Indexed, class Item>
Item* observed(IdList<Indexed>& index, Item* item) {
    if (item) adopt(item, [&] { index.add(item->getID(), item, false); });
    return item;
}

}  // namespace

void DWFContentPresentationDocument::_Serializer::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSerializeDocument)) return;
    serializer.startElement(Element::ContentPresentation, descriptorPrefix(flags));
    serializer.addAttribute(Attribute::version, formatVersion(kVersion));
    m_document.DWFContentPresentationContainer::serializer().serializeXML(serializer, flags);
    serializer.endElement();
}

// Presentations gather in a local list, which m_waiting shows to providePresentation(), and move
// to keep() once parse() has returned. The pointer is cleared on both ways out because the list
// ends with this call.
void DWFContentPresentationDocument::parseWhole(DWFInputStream& document) {
    DWFHeldList<DWFContentPresentation> waiting;
    m_waiting = &waiting;
    try {
        parse(document);
    } catch (...) {
        m_waiting = nullptr;
        budgetShare().beginDocument(nullptr);  // what is dropped takes nothing
        throw;
    }
    m_waiting = nullptr;
    while (!waiting.empty()) {
        DWFContentPresentation* const presentation = waiting.front();
        // Let go without being deleted, since keep() takes it next and it must not have two
        // owners.
        waiting.remove(presentation, false);
        keep(presentation);
    }
}

DWFContentPresentation* DWFContentPresentationDocument::providePresentation(DWFContentPresentation* presentation) {
    if (m_waiting && presentation)
        adopt(presentation, [&] { m_waiting->add(presentation, true); });
    else
        keep(presentation);
    return presentation;
}

DWFContentPresentationView* DWFContentPresentationDocument::provideView(DWFContentPresentationView* view) {
    return observed(m_views, view);
}

DWFContentPresentationNode* DWFContentPresentationDocument::provideNode(DWFContentPresentationNode* node) {
    return observed(m_nodes, node);
}

// Shares m_nodes with the other two kinds, so findNode() finds a node of whichever kind.
DWFContentPresentationReferenceNode* DWFContentPresentationDocument::provideReferenceNode(
    DWFContentPresentationReferenceNode* node) {
    return observed(m_nodes, node);
}

DWFContentPresentationModelViewNode* DWFContentPresentationDocument::provideModelViewNode(
    DWFContentPresentationModelViewNode* node) {
    return observed(m_nodes, node);
}

void DWFPackageContentPresentations::setHRef(const DWFString& href) {
    m_href = href;
    // An empty name lifts the fixing, and the next manifest pass makes a new one again.
    m_hrefFixed = !href.empty();
}

void DWFPackageContentPresentations::load(DWFContentPresentationReader* filter) {
    if (!m_packageReader || m_loaded) return;
    if (const auto document = m_packageReader->extract(m_href)) {
        const ScopedFilter<DWFContentPresentationReader> scoped(*this, filter ? filter : getFilter());
        try {
            parseWhole(*document);
        } catch (const DWFOverflowException&) {
            m_tooLarge = true;
            throw;
        }
    }
    // Also reached when extract() gives nothing; a parse that throws skips it, so a later call
    // tries again.
    m_loaded = true;
    m_tooLarge = false;
}

void DWFPackageContentPresentations::load(DWFXMLCallback& callback) {
    if (!m_packageReader)
        throw DWFIllegalStateException(u"If a package reader is not set load cannot be called on the content");
    if (const auto document = m_packageReader->extract(m_href)) parseInto(callback, *document);
}

const DWFXMLNamespace& DWFPackageContentPresentations::addNamespace(const DWFString& prefix, const DWFString& xmlns) {
    return m_namespaces.add(prefix, xmlns);
}

void DWFPackageContentPresentations::parseAttributeList(const char** attributes) {
    if (attributes) Attributes(attributes, kManifestPrefixes).read(Attribute::href, m_href);
}

void DWFPackageContentPresentations::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (!(flags & eSerializeManifest))
        return DWFContentPresentationDocument::serializer().serializeXML(serializer, flags);
    if (presentationCount() == 0) return;

    // A new name stays in m_href, so that href() afterwards gives what the manifest says: a UUID
    // of 12ab gives 12ab.presentations.xml.
    if (!m_hrefFixed) m_href = makeHRef(serializer.nextUUID(true));
    serializer.startElement(Element::Presentations, Prefix::dwf);
    serializer.addAttribute(Attribute::href, m_href);
    serializer.endElement();
}

}  // namespace DWFPackaging

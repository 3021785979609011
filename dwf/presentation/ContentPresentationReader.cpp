/*
 * Turns the start and end events of the XML into presentations, views, nodes and property
 * references. A start builds the object from its attributes and parks it in a member or on the
 * stack m_nodes; the matching end offers it to the receiver and hangs what comes back into the
 * enclosing object, which is still open. Depth decides what an element can be, and inside a model
 * view node the scene elements go on to m_sceneReader.
 */
#include "dwf/presentation/ContentPresentationReader.h"

#include "dwf/package/limits.h"
#include "dwf/package/reader/Cost.h"
#include "dwf/presentation/ModelViewNode.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

using Reader = DWFContentPresentationReader;

// The levels between these hold the wrappers, whose names do not matter.
constexpr unsigned kPresentationDepth = 2;
// Counted from the root at 0: wrapper 1, presentation 2, wrapper 3, view 4.
constexpr unsigned kViewDepth = 4;

// Unchecked: the caller has to know the kind, here from the element name.
template <class Kind>
std::unique_ptr<Kind> as(std::unique_ptr<DWFContentPresentationNode> node) {
    return std::unique_ptr<Kind>(static_cast<Kind*>(node.release()));
}

}  // namespace

void Reader::onStartElement(std::string_view name, const char** attributes) {
    // Elements inside an open node that are not nodes themselves are charged at the scene rate,
    // before anything is built from them.
    const bool isInsideNode = !m_nodes.empty() && !name.ends_with(Element::Node);
    budgetShare().spend(isInsideNode ? costOfElement(name, attributes, limits::kSceneElementCost)
                                     : costOfElement(name, attributes));
    if (depth() > kViewDepth) {
        startInsideView(name, attributes);
    } else if (depth() == kViewDepth) {
        // Needs an open presentation, as nodes need an open view: without eProvidePresentations no
        // views and no nodes are built, whatever the other flags say.
        if (name == Element::View && (m_flags & eProvideViews) && m_presentation)
            m_view = elementBuilder().buildContentPresentationView(attributes);
    } else if (depth() == kPresentationDepth) {
        if (name == Element::Presentation && (m_flags & eProvidePresentations))
            m_presentation = elementBuilder().buildContentPresentation(attributes);
    } else if (depth() == 0 && name == Element::ContentPresentation && (m_flags & eProvideVersion)) {
        const char* const version = XMLAttributes(attributes).find(Attribute::version);
        _provide(&Reader::provideVersion, version ? parseDouble(version) : 0.0);
    }
}

void Reader::startInsideView(std::string_view name, const char** attributes) {
    if (name == Element::Node) {
        if (m_view && (m_flags & eProvideNodes))
            m_nodes.push_back({depth(), elementBuilder().buildContentPresentationNode(attributes)});
    } else if (name == Element::ReferenceNode) {
        if (m_view && (m_flags & eProvideReferenceNodes))
            m_nodes.push_back({depth(), elementBuilder().buildContentPresentationReferenceNode(attributes)});
    } else if (name == Element::PropertyReference) {
        if (m_flags & eProvidePropertyReferences) m_reference = elementBuilder().buildPropertyReference(attributes);
    } else if (name == Element::PropertyReferenceURI) {
        readPropertyReferenceURI(attributes);
    } else if (name == Element::ModelViewNode) {
        m_sceneReader.startNode(depth());
        if (m_view && (m_flags & eProvideModelViewNodes))
            m_nodes.push_back({depth(), elementBuilder().buildContentPresentationModelViewNode(attributes)});
    } else if (!m_nodes.empty()) {
        auto* const scene = dynamic_cast<DWFContentPresentationModelViewNode*>(m_nodes.back().node.get());
        m_sceneReader.startElement(scene, name, attributes, depth());
    }
}

void Reader::readPropertyReferenceURI(const char** attributes) {
    if (m_nodes.empty()) return;
    auto* const node = dynamic_cast<DWFContentPresentationReferenceNode*>(m_nodes.back().node.get());
    const char* const id = XMLAttributes(attributes).find(Attribute::propertyReferenceID);
    const char* const uri = XMLAttributes(attributes).find(Attribute::uri);
    if (node && id && uri) node->setPropertyReferenceURI(id, uri);
}

void Reader::onEndElement(std::string_view name) {
    // Comes first, so that a change still pending reaches its scene before the node is provided.
    m_sceneReader.endElement(depth());
    // The depth is compared because ends of other elements inside a node arrive here too: with a
    // node opened at 6, an end at 7 leaves it open.
    if (!m_nodes.empty() && m_nodes.back().depth == depth())
        endNode(name);
    else if (m_reference && name == Element::PropertyReference)
        endPropertyReference();
    else if (m_view && depth() == kViewDepth)
        endView();
    else if (m_presentation && depth() == kPresentationDepth)
        _provideBuilt(&Reader::providePresentation, std::move(m_presentation));
}

void Reader::endView() {
    // m_presentation is set here, as a view is built only inside one and ends before it.
    if (auto* const view = _provideBuilt(&Reader::provideView, std::move(m_view))) m_presentation->addView(view);
}

void Reader::endPropertyReference() {
    std::unique_ptr<DWFPropertyReference> reference(
        _provideBuilt(&Reader::providePropertyReference, std::move(m_reference)));
    if (reference && m_view) m_view->addPropertyReference(reference.release());
}

void Reader::endNode(std::string_view name) {
    std::unique_ptr<DWFContentPresentationNode> built = std::move(m_nodes.back().node);
    // Taken off before it is provided, so that the back of the stack is then the parent; with none
    // left, the parent is the view.
    m_nodes.pop_back();

    DWFContentPresentationNode* const node = provideByKind(name, std::move(built));
    if (!node) return;
    if (m_nodes.empty())
        m_view->addNode(node);
    else
        m_nodes.back().node->addNode(node);
}

DWFContentPresentationNode* Reader::provideByKind(std::string_view name,
                                                  std::unique_ptr<DWFContentPresentationNode> node) {
    if (name == Element::Node) return _provideBuilt(&Reader::provideNode, std::move(node));
    if (name == Element::ReferenceNode)
        return _provideBuilt(&Reader::provideReferenceNode, as<DWFContentPresentationReferenceNode>(std::move(node)));
    // What remains is a model view node, since startInsideView() stacks just three kinds. Closing
    // it ends an instance left open, so the receiver gets a finished scene.
    auto modelView = as<DWFContentPresentationModelViewNode>(std::move(node));
    modelView->close();
    return _provideBuilt(&Reader::provideModelViewNode, std::move(modelView));
}

void Reader::onReset() {
    // Its pending change has a scene in m_nodes as observer, so it goes first.
    m_sceneReader.reset();
    m_nodes.clear();
    m_reference.reset();
    m_view.reset();
    m_presentation.reset();
}

}  // namespace DWFPackaging

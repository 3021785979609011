#include "dwf/presentation/ContentPresentationReader.h"

#include "dwf/package/reader/Cost.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

using Reader = DWFContentPresentationReader;

// The levels between these hold the wrappers, whose names do not matter.
constexpr unsigned kPresentationDepth = 2;
constexpr unsigned kViewDepth = 4;

}  // namespace

void Reader::onStartElement(std::string_view name, const char** attributes) {
    budgetShare().spend(costOfElement(name, attributes));
    if (depth() > kViewDepth) {
        startInsideView(name, attributes);
    } else if (depth() == kViewDepth) {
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
        skipElement();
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
    if (auto* const view = _provideBuilt(&Reader::provideView, std::move(m_view))) m_presentation->addView(view);
}

void Reader::endPropertyReference() {
    std::unique_ptr<DWFPropertyReference> reference(
        _provideBuilt(&Reader::providePropertyReference, std::move(m_reference)));
    if (reference && m_view) m_view->addPropertyReference(reference.release());
}

void Reader::endNode(std::string_view name) {
    std::unique_ptr<DWFContentPresentationNode> built = std::move(m_nodes.back().node);
    m_nodes.pop_back();

    using ReferenceNode = DWFContentPresentationReferenceNode;
    DWFContentPresentationNode* const node =
        name == Element::Node
            ? _provideBuilt(&Reader::provideNode, std::move(built))
            : _provideBuilt(&Reader::provideReferenceNode,
                            std::unique_ptr<ReferenceNode>(static_cast<ReferenceNode*>(built.release())));
    if (!node) return;
    if (m_nodes.empty())
        m_view->addNode(node);
    else
        m_nodes.back().node->addNode(node);
}

void Reader::onReset() {
    m_nodes.clear();
    m_reference.reset();
    m_view.reset();
    m_presentation.reset();
}

}  // namespace DWFPackaging

#pragma once

// Reads a presentations document. Each object is provided when its element ends, so after those inside it.
//
// A presentation belongs to its receiver. Of all other objects the reader takes back what the operation returns and
// adds it to the enclosing one, or deletes it where there is none; to keep one, return null. Views and nodes that stand
// outside their place are passed over. Not thread-safe.

#include <memory>
#include <vector>

#include "dwf/package/reader/XMLElementBuilder.h"
#include "dwf/presentation/ModelSceneReader.h"
#include "dwf/presentation/Nodes.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

class DWFContentPresentationReader : public DWFXMLReader,
                                     public DWFFilterChain<DWFContentPresentationReader>,
                                     public BuildingReader {
public:
    enum ProviderFlags : unsigned {
        eProvideVersion = 0x01,
        eProvidePresentations = 0x02,
        eProvideViews = 0x04,
        eProvidePropertyReferences = 0x08,
        eProvideNodes = 0x10,
        eProvideReferenceNodes = 0x20,
        eProvideModelViewNodes = 0x40,
        eProvideAll = 0xFF,
    };

    explicit DWFContentPresentationReader(DWFPackageReader* reader = nullptr, unsigned providerFlags = eProvideAll)
        : m_packageReader(reader), m_flags(providerFlags) {
        budgetShare().setKind(BudgetShare::Kind::eAccompanying);
    }

    virtual double provideVersion(double version) { return version; }
    virtual DWFContentPresentation* providePresentation(DWFContentPresentation* presentation) { return presentation; }
    virtual DWFContentPresentationView* provideView(DWFContentPresentationView* view) { return view; }
    virtual DWFPropertyReference* providePropertyReference(DWFPropertyReference* reference) { return reference; }
    virtual DWFContentPresentationNode* provideNode(DWFContentPresentationNode* node) { return node; }
    virtual DWFContentPresentationReferenceNode* provideReferenceNode(DWFContentPresentationReferenceNode* node) {
        return node;
    }
    virtual DWFContentPresentationModelViewNode* provideModelViewNode(DWFContentPresentationModelViewNode* node) {
        return node;
    }

protected:
    DWFPackageReader* m_packageReader;

private:
    struct OpenNode {
        unsigned depth;
        std::unique_ptr<DWFContentPresentationNode> node;
    };

    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

    void startInsideView(std::string_view name, const char** attributes);
    void readPropertyReferenceURI(const char** attributes);
    void endView();
    void endPropertyReference();
    void endNode(std::string_view name);
    DWFContentPresentationNode* provideByKind(std::string_view name, std::unique_ptr<DWFContentPresentationNode> node);

    unsigned m_flags;
    std::unique_ptr<DWFContentPresentation> m_presentation;
    std::unique_ptr<DWFContentPresentationView> m_view;
    std::unique_ptr<DWFPropertyReference> m_reference;
    std::vector<OpenNode> m_nodes;
    ModelSceneReader m_sceneReader{*this};
};

}  // namespace DWFPackaging

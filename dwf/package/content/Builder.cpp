// The operations of the element builder that make contents, object definitions and presentations.

#include "dwf/package/content/Content.h"
#include "dwf/package/content/DefinedObject.h"
#include "dwf/package/reader/Build.h"
#include "dwf/package/reader/XMLElementBuilder.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwf/presentation/ModelViewNode.h"

namespace DWFPackaging {

using Builder = DWFXMLElementBuilder;

std::unique_ptr<DWFDefinedObject> Builder::buildDefinedObject(const char** attributes) {
    return _build<DWFDefinedObject>(attributes);
}

// The sequence comes from the caller, apart from the attributes.
std::unique_ptr<DWFDefinedObjectInstance> Builder::buildDefinedObjectInstance(const char** attributes,
                                                                              uint32_t sequence) {
    return _build<DWFDefinedObjectInstance>(attributes, sequence);
}

// The reader must not be null: DWFContent throws DWFInvalidArgumentException for that, and keeps
// the plain pointer for later loads. The elements come only with load().
std::unique_ptr<DWFContent> Builder::buildContent(const char** attributes, DWFPackageReader* reader) {
    return _build<DWFContent>(attributes, reader);
}

// The attributes may name elements that have not been read yet. The caller therefore passes a list
// of its own to this and the next five methods, and a list of the same type goes with the element
// to provideClass() and its kin in DWFContent. Base classes wait there for the end of the section,
// since one may stand later in it than the class that names it.
std::unique_ptr<DWFClass> Builder::buildClass(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFClass>(attributes, unresolved);
}

std::unique_ptr<DWFFeature> Builder::buildFeature(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFFeature>(attributes, unresolved);
}

std::unique_ptr<DWFEntity> Builder::buildEntity(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFEntity>(attributes, unresolved);
}

// The entity has to be known when the content takes the object in. DWFContent throws for an object
// whose entity names nothing, whereas it drops a feature's reference to a missing class.
std::unique_ptr<DWFObject> Builder::buildObject(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFObject>(attributes, unresolved);
}

std::unique_ptr<DWFGroup> Builder::buildGroup(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFGroup>(attributes, unresolved);
}

// The result can go to provideSharedProperty() or, together with its owner, to
// providePropertySet(). Both take the list as well.
std::unique_ptr<DWFPropertySet> Builder::buildPropertySet(const char** attributes, tUnresolvedList& unresolved) {
    return _buildReferring<DWFPropertySet>(attributes, unresolved);
}

// Takes no list although an instance refers to a renderable: provideInstance() gets the ids of the
// renderable and the resource as strings beside the instance.
std::unique_ptr<DWFInstance> Builder::buildInstance(const char** attributes) { return _build<DWFInstance>(attributes); }

std::unique_ptr<DWFContentPresentation> Builder::buildContentPresentation(const char** attributes) {
    return _build<DWFContentPresentation>(attributes);
}

std::unique_ptr<DWFContentPresentationView> Builder::buildContentPresentationView(const char** attributes) {
    return _build<DWFContentPresentationView>(attributes);
}

std::unique_ptr<DWFContentPresentationNode> Builder::buildContentPresentationNode(const char** attributes) {
    return _build<DWFContentPresentationNode>(attributes);
}

std::unique_ptr<DWFContentPresentationReferenceNode> Builder::buildContentPresentationReferenceNode(
    const char** attributes) {
    return _build<DWFContentPresentationReferenceNode>(attributes);
}

std::unique_ptr<DWFContentPresentationModelViewNode> Builder::buildContentPresentationModelViewNode(
    const char** attributes) {
    return _build<DWFContentPresentationModelViewNode>(attributes);
}

std::unique_ptr<DWFPropertyReference> Builder::buildPropertyReference(const char** attributes) {
    return _build<DWFPropertyReference>(attributes);
}

std::unique_ptr<DWFPackageContentPresentations> Builder::buildPackageContentPresentations(const char** attributes,
                                                                                          DWFPackageReader* reader) {
    return _build<DWFPackageContentPresentations>(attributes, reader);
}

}  // namespace DWFPackaging

/*
 * Puts a virtual build method behind each kind of element and gives readers a base class through
 * which they reach these methods. A reader asks elementBuilder() whenever it needs an object and
 * gets the builder set by setElementBuilder() or, without one, a plain builder of its own. The
 * object comes back in a unique_ptr, so the reader owns it until it passes it on.
 */
#pragma once

// Makes the object that an element stands for and lets it read its attributes. Readers make nothing themselves, so a
// derived builder can have them produce derived classes.

#include <cstdint>
#include <memory>

#include "dwf/package/XMLSerializable.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

// Declarations are enough here, as the classes appear only behind pointers and as arguments of
// unique_ptr. Code that calls a build method and may destroy the result has to include the header
// of the class.
class DWFBookmark;
class DWFClass;
class DWFContent;
class DWFContentPresentation;
class DWFContentPresentationModelViewNode;
class DWFContentPresentationNode;
class DWFContentPresentationReferenceNode;
class DWFContentPresentationResource;
class DWFContentPresentationView;
class DWFCoordinateSystem;
class DWFDefinedObject;
class DWFDefinedObjectInstance;
class DWFEntity;
class DWFFeature;
class DWFFontResource;
class DWFGraphicResource;
class DWFGroup;
class DWFImageResource;
class DWFInstance;
class DWFInterface;
class DWFObject;
class DWFPackageContentPresentations;
class DWFPackageReader;
class DWFPaper;
class DWFProperty;
class DWFPropertyReference;
class DWFPropertySet;
class DWFResource;
class DWFResourceRelationship;
class DWFSectionContentResource;
class DWFSignatureResource;
class DWFSource;
class DWFUnits;

// Stands for a "Dependency" element, of which nothing is kept.
class DWFDependency : public DWFXMLBuildable {
public:
    // Empty because nothing is kept. This override alone would hide the other overloads of the
    // base class, so the using declaration brings them back.
    void parseAttributeList(const char**) override {}
    using DWFXMLBuildable::parseAttributeList;
};

// Has no data members, so a derived class overrides just the methods whose class it wants to
// replace and inherits the rest. An override must return the declared class or one derived from
// it, since DescriptorEngine casts a resource back by the name of its element. For a resource or a
// bookmark it may also return null, and DescriptorEngine then leaves out that element with its
// content.
class DWFXMLElementBuilder {
public:
    virtual ~DWFXMLElementBuilder() = default;

    // Manifests and descriptors.
    virtual std::unique_ptr<DWFResource> buildResource(const char** attributes, DWFPackageReader* reader);
    virtual std::unique_ptr<DWFFontResource> buildFontResource(const char** attributes, DWFPackageReader* reader);
    virtual std::unique_ptr<DWFImageResource> buildImageResource(const char** attributes, DWFPackageReader* reader);
    virtual std::unique_ptr<DWFGraphicResource> buildGraphicResource(const char** attributes, DWFPackageReader* reader);
    // Separate from buildResource() so that an override can replace the class for content
    // definitions without touching other resources.
    virtual std::unique_ptr<DWFSectionContentResource> buildSectionContentResource(const char** attributes,
                                                                                   DWFPackageReader* reader);
    virtual std::unique_ptr<DWFContentPresentationResource> buildContentPresentationResource(const char** attributes,
                                                                                             DWFPackageReader* reader);
    virtual std::unique_ptr<DWFSignatureResource> buildSignatureResource(const char** attributes,
                                                                         DWFPackageReader* reader);
    // Takes the package reader like the resource methods, although the default implementation has
    // no use for it.
    virtual std::unique_ptr<DWFResourceRelationship> buildRelationship(const char** attributes,
                                                                       DWFPackageReader* reader);
    // Called once for each bookmark, root or nested, so one override changes the class throughout
    // the tree.
    virtual std::unique_ptr<DWFBookmark> buildBookmark(const char** attributes);
    virtual std::unique_ptr<DWFCoordinateSystem> buildCoordinateSystem(const char** attributes);
    virtual std::unique_ptr<DWFDependency> buildDependency(const char** attributes);
    virtual std::unique_ptr<DWFInterface> buildInterface(const char** attributes);
    virtual std::unique_ptr<DWFPaper> buildPaper(const char** attributes);
    virtual std::unique_ptr<DWFProperty> buildProperty(const char** attributes);
    virtual std::unique_ptr<DWFSource> buildSource(const char** attributes);
    virtual std::unique_ptr<DWFUnits> buildUnits(const char** attributes);

    // Object definitions.
    virtual std::unique_ptr<DWFDefinedObject> buildDefinedObject(const char** attributes);
    virtual std::unique_ptr<DWFDefinedObjectInstance> buildDefinedObjectInstance(const char** attributes,
                                                                                 uint32_t sequence);

    // Contents.
    virtual std::unique_ptr<DWFContent> buildContent(const char** attributes, DWFPackageReader* reader);
    // The list is taken by non-const reference, here and in the methods up to buildPropertySet(),
    // so a caller can carry one list through many calls and look at it afterwards.
    virtual std::unique_ptr<DWFClass> buildClass(const char** attributes, tUnresolvedList& unresolved);
    virtual std::unique_ptr<DWFFeature> buildFeature(const char** attributes, tUnresolvedList& unresolved);
    virtual std::unique_ptr<DWFEntity> buildEntity(const char** attributes, tUnresolvedList& unresolved);
    virtual std::unique_ptr<DWFObject> buildObject(const char** attributes, tUnresolvedList& unresolved);
    virtual std::unique_ptr<DWFGroup> buildGroup(const char** attributes, tUnresolvedList& unresolved);
    virtual std::unique_ptr<DWFPropertySet> buildPropertySet(const char** attributes, tUnresolvedList& unresolved);
    // Has no list of unresolved references, unlike the six methods above.
    virtual std::unique_ptr<DWFInstance> buildInstance(const char** attributes);

    // Presentations.
    virtual std::unique_ptr<DWFPackageContentPresentations> buildPackageContentPresentations(const char** attributes,
                                                                                             DWFPackageReader* reader);
    virtual std::unique_ptr<DWFContentPresentation> buildContentPresentation(const char** attributes);
    virtual std::unique_ptr<DWFContentPresentationView> buildContentPresentationView(const char** attributes);
    virtual std::unique_ptr<DWFContentPresentationNode> buildContentPresentationNode(const char** attributes);
    virtual std::unique_ptr<DWFContentPresentationReferenceNode> buildContentPresentationReferenceNode(
        const char** attributes);
    virtual std::unique_ptr<DWFContentPresentationModelViewNode> buildContentPresentationModelViewNode(
        const char** attributes);
    virtual std::unique_ptr<DWFPropertyReference> buildPropertyReference(const char** attributes);
};

// The base of a reader that builds its objects through a builder.
class BuildingReader {
public:
    // Null goes back to the reader's own. The builder stays the caller's.
    void setElementBuilder(DWFXMLElementBuilder* builder) { m_builder = builder; }

protected:
    // Decides anew on each call, so a builder set during reading takes effect with the next
    // object. Calls through the reference are virtual and reach the overrides of a derived
    // builder.
    DWFXMLElementBuilder& elementBuilder() { return m_builder ? *m_builder : m_ownBuilder; }

private:
    // Held by value, so a reader works without any setup and can return to the default classes at
    // any time.
    DWFXMLElementBuilder m_ownBuilder;
    // Not owned and never deleted here, so the builder has to stay alive for as long as it is set.
    // Null selects m_ownBuilder.
    DWFXMLElementBuilder* m_builder = nullptr;
};

}  // namespace DWFPackaging

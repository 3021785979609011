// The operations of a section on the documents that are read only when asked for.

#include <algorithm>

#include "dwf/package/DocumentResources.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/content/ObjectDefinition.h"
#include "dwf/package/signature/Signature.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

// Sorted, as resourcesToRead() requires.
constexpr std::initializer_list<const char16_t*> kPresentationRoles = {Role::ContentPresentation,
                                                                       Role::MarkupContentPresentation};

}  // namespace

// REQUIRES: `roles` is sorted, as the index of the resources is.
std::vector<DWFResource*> DWFSection::resourcesToRead(DWFResource* given,
                                                      std::initializer_list<const char16_t*> roles) {
    // A given resource is taken as it is, without a look at its role.
    if (given) return {given};
    // The pointers are collected before any document is opened, so callers do not walk the role
    // index while they parse.
    std::vector<DWFResource*> found;
    for (const char16_t* role : roles)
        for (DWFResource* resource : findResourcesByRole(role)) found.push_back(resource);
    return found;
}

DWFContent* DWFSection::getContentDefinition(DWFResource* resource, DWFContentResourceReader* filter, bool load) {
    if (!resource || resource->role() != Role::ContentDefinition) return nullptr;
    // Only the first content id counts for a definition, so there must be one.
    if (resource->contentIDs().empty())
        throw DWFUnexpectedException(u"Could not determine the content ID associated with resource.");
    // A section without a content manager ends in the same exception as an unknown content id.
    DWFContent* const content =
        contentManager() ? contentManager()->getContent(resource->contentIDs().front()) : nullptr;
    if (!content) throw DWFUnexpectedException(u"No content found for the content resource.");

    // Comes before the instances are read, because they go into a content that is already loaded.
    if (load) content->load();
    if (!content->isLoaded()) return nullptr;
    // Spares a second parse of the same instances. A filter passed with a complete resource
    // therefore sees nothing.
    if (content->isResourceComplete(resource->objectID())) return content;

    // A generated document would only tell the content what it knows already.
    auto* const generated = dynamic_cast<GeneratedResource*>(resource);
    // Null when the resource is not a generated one or has nothing stored; openDocument() then
    // supplies the stream or throws.
    std::unique_ptr<DWFInputStream> document = generated ? generated->storedStream() : nullptr;
    if (!document) document = openDocument(*resource);
    content->loadResourceInstances(resource->objectID(), *document, filter);
    return content;
}

// Contents that come back null, such as unloaded ones when `load` is false, are left out. An
// exception for one resource ends the loop, with the earlier contents already in the map.
void DWFSection::getContentDefinition(tContentMap& contents, DWFContentResourceReader* filter, bool load) {
    for (DWFResource* resource : resourcesToRead(nullptr, {Role::ContentDefinition}))
        if (DWFContent* const content = getContentDefinition(resource, filter, load))
            contents.insert(resource->objectID(), content);
}

IteratorPtr<DWFContent*> DWFSection::getContentDefinition(DWFContentResourceReader* filter, bool load) {
    tContentMap byResource;
    getContentDefinition(byResource, filter, load);
    // Copied out because the map dies on return. The contents themselves belong to the content
    // manager.
    std::vector<DWFContent*> contents;
    for (DWFContent* content : byResource.iterator()) contents.push_back(content);
    return iteratorUnlessEmpty(std::move(contents));
}

// Bypasses the content manager and the completeness check, so every call parses the documents
// again. The temporary stream lives until the end of its statement, which covers the whole parse.
void DWFSection::getContentDefinition(DWFContentResourceReader& reader, DWFResource* given) {
    for (DWFResource* resource : resourcesToRead(given, {Role::ContentDefinition}))
        reader.parseResource(resource->objectID(), *openDocument(*resource));
}

void DWFSection::getContentDefinition(DWFContentResourceReader& reader, DWFInputStream& stream) {
    reader.parse(stream);
}

void DWFSection::getResourceContentMapping(tContentMapping& mapping) const {
    // Pairs are added to what `mapping` already holds. A resource R with content ids A and B gives
    // (R, A) and (R, B), and one without content ids gives nothing.
    for (const DWFResource* resource : resources())
        for (const DWFString& contentID : resource->contentIDs()) mapping.emplace(resource->objectID(), contentID);
}

void DWFSection::updateResourceContentMapping(DWFResource* resource, const DWFString& contentID,
                                              const DWFString& newContentID) {
    if (!resource) throw DWFNullPointerException(u"The resource should not be null.");
    const DWFString added = newContentID;  // it may be an entry of the list that changes
    // Called once before and once after the change, since the first content id, and with it the
    // content, may differ.
    const auto contentOf = [&]() -> DWFContent* {
        const bool hasOne = resource->role() == Role::ContentDefinition && !resource->contentIDs().empty();
        return hasOne && contentManager() ? contentManager()->getContent(resource->contentIDs().front()) : nullptr;
    };
    // Must run while the resource still names its former content, which can no longer be found
    // through the list once the id is removed.
    if (DWFContent* const former = contentOf()) refreshInstances(*resource, *former);

    if (!contentID.empty()) resource->removeContentID(contentID);
    if (!added.empty()) resource->addContentID(added);
    // The instances move only if the new id is now the first. With the list [A], replacing A by B
    // leaves [B] and they move; if another id is in front, they stay where they are.
    if (DWFContent* const content = contentOf(); content && content->id() == added) moveInstances(*resource, *content);
}

void DWFSection::updateResourceContentMapping(const DWFString& objectID, const DWFString& contentID,
                                              const DWFString& newContentID) {
    DWFResource* const resource = findResourceByObjectID(objectID);
    if (!resource) throw DWFNullPointerException(u"A resource with the given object ID was not found.");
    updateResourceContentMapping(resource, contentID, newContentID);
}

std::unique_ptr<DWFObjectDefinition> DWFSection::getObjectDefinition() { return getObjectDefinition(nullptr); }

// One definition collects all the documents. If a parse throws, it is destroyed along with its
// filter setting, so no cleanup is needed on that path.
std::unique_ptr<DWFObjectDefinition> DWFSection::getObjectDefinition(DWFObjectDefinitionReader* filter,
                                                                     DWFResource* resource) {
    auto definition = std::make_unique<DWFObjectDefinition>(packageReader());
    definition->budgetShare().setKind(BudgetShare::Kind::eManyDocuments);
    definition->setFilter(filter);
    getObjectDefinition(*definition, resource);
    // The definition outlives this call but the caller's filter may not.
    definition->setFilter(nullptr);
    // Runs once, after the last document, so that it works on everything they delivered together.
    definition->linkInstances();
    return definition;
}

void DWFSection::getObjectDefinition(DWFObjectDefinitionReader& reader, DWFResource* given) {
    for (DWFResource* resource : resourcesToRead(given, {Role::MarkupObjectDefinition, Role::ObjectDefinition}))
        getObjectDefinition(reader, *openDocument(*resource));
}

void DWFSection::getObjectDefinition(DWFObjectDefinitionReader& reader, DWFInputStream& stream) {
    reader.parse(stream);
}

void DWFSection::readContentPresentations() {
    // Set only after a pass that met no plain resource and no exception. With two presentation
    // documents and one plain resource, the two are read and the flag stays false; the next call
    // skips those that hold their presentations and tries the third again.
    if (m_presentationsLoaded) return;
    bool all = true;
    for (DWFResource* resource : resourcesToRead(nullptr, kPresentationRoles)) {
        // The manifest makes plain resources; the descriptor may yet replace them.
        auto* const document = dynamic_cast<DWFContentPresentationResource*>(resource);
        if (!document)
            all = false;
        else if (!document->hasHeldPresentations())
            readContentPresentations(*document, resource);
    }
    m_presentationsLoaded = all;
}

void DWFSection::readContentPresentations(DWFContentPresentationReader* filter, DWFResource* resource) {
    // A null resource gives a null cast as well, and so the same exception. Here null does not
    // stand for all resources.
    auto* const document = dynamic_cast<DWFContentPresentationResource*>(resource);
    if (!document) throw DWFInvalidArgumentException(u"The resource must be a content presentation resource");
    // The document outlives the call, so the filter has to come off again even if reading throws.
    const ScopedFilter<DWFContentPresentationReader> scoped(*document, filter);
    // The same object is passed twice: as the reader to fill and as the resource whose bytes are
    // read.
    readContentPresentations(*document, resource);
}

void DWFSection::readContentPresentations(DWFContentPresentationReader& reader, DWFResource* given) {
    for (DWFResource* resource : resourcesToRead(given, kPresentationRoles))
        readContentPresentations(reader, *openDocument(*resource));
}

void DWFSection::readContentPresentations(DWFContentPresentationReader& reader, DWFInputStream& stream) {
    // A document that holds its presentations is parsed as a whole, so that a broken stream leaves
    // it as it was. Any other reader is fed directly and may have received part of the data before
    // a failure.
    if (auto* const document = dynamic_cast<DWFContentPresentationDocument*>(&reader))
        document->parseWhole(stream);
    else
        reader.parse(stream);
}

std::unique_ptr<DWFSignature> DWFSignatureSection::getSignature(DWFResource* resource, DWFSignatureReader* filter) {
    if (!resource || resource->role() != Role::Signature) return nullptr;
    auto signature = std::make_unique<DWFSignature>();
    signature->setFilter(filter);
    signature->parseResource(resource->objectID(), *openDocument(*resource));
    // The signature is handed to the caller and must not keep a pointer to a filter that was lent
    // for this call.
    signature->setFilter(nullptr);
    return signature;
}

}  // namespace DWFPackaging

/*
 * Checks how resources read and write their attributes, and how a container indexes, owns,
 * replaces and removes them. Most tests build resources in memory and compare the XML written for
 * the manifest or the descriptor, or the order of hrefs that an index yields. The container tests
 * turn on shared state: a resource that changes or dies must be refiled in or dropped from the
 * indexes by href, object ID, role and MIME type. Ownership decides who deletes a resource, so the
 * tests also pin down which calls hand it back.
 */
#include <gmock/gmock.h>

#include "dwf/package/DocumentResources.h"
#include "dwf/package/GraphicResource.h"
#include "tests/package/packages.h"

namespace DWFPackaging::test {
namespace {

using testing::HasSubstr;

// The container owns the new resource, so the returned pointer stays valid only until the
// container deletes it or goes away.
DWFResource* add(DWFResourceContainer& container, const char* href, const char* role = "role", const char* mime = "m") {
    auto* const resource = new DWFResource({}, role, mime, href);
    container.addResource(resource, true);
    return resource;
}

template <class Resources>
std::string hrefs(const Resources& resources) {
    return listed(resources, &DWFResource::href);
}

// Parses the attributes into a fresh resource and writes it back, so the result shows both what
// was accepted and which defaults were kept.
template <class Resource>
std::string rewritten(AttributeList attributes) {
    Resource resource(nullptr);
    resource.parseAttributeList(attributes);
    return written(resource, kInDescriptor);
}

// The prefix eplot is not a known one, so eModel:href wins and the later plain href is ignored. In
// the same way contentId beats contentIds. The size accepts a leading space, a plus sign and
// trailing text, and 5000000000 shows that it is wider than 32 bits. The MIME type loses its -p
// ending.
TEST(Resource, TakesTheFirstOfEachAttributeBehindAKnownPrefix) {
    EXPECT_EQ(rewritten<DWFResource>({"eplot:href", "no", "eModel:href", "h", "href", "no", "contentId", " a  b ",
                                      "contentIds", "no", "mime", "text/xml-p", "size", " +5000000000x"}),
              R"(<dwf:Resource mime="text/xml" href="h" size="5000000000" contentIds="a b "/>)");
    EXPECT_EQ(rewritten<DWFResource>({"size", "-1"}), "<dwf:Resource/>");
    EXPECT_EQ(failureOf([] { DWFResource(nullptr).parseAttributeList(nullptr); }),
              "DWFInvalidArgumentException: No attributes provided");
}

TEST(Resource, BadWordsAndNumbersLeaveTheDefaults) {
    // Only the 2 of the transform is usable, and the rest stays that of the identity matrix. A
    // colour depth of 300 is limited to 255 and not dropped, while the other values leave no trace
    // in the output.
    EXPECT_EQ(rewritten<DWFImageResource>({"transform", "2 x 1e999", "orientation", "sideways", "show", "Yes", "clip",
                                           "0 0 0 0 9", "colorDepth", "300", "scannedResolution", "-3"}),
              R"(<dwf:ImageResource transform="2 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1" colorDepth="255"/>)");
    EXPECT_EQ(rewritten<DWFFontResource>({"privilege", "Editable"}),
              R"(<dwf:FontResource request="0" privilege="noEmbedding" characterCode="unicode"/>)");
    // Zeros passed to the constructor give glyphIdx as the character code, whereas a font that was
    // only parsed above keeps unicode.
    DWFFontResource font(1, 0, 0, {}, {});
    EXPECT_THAT(written(font, kInDescriptor), HasSubstr(R"(privilege="noEmbedding" characterCode="glyphIdx")"));
}

// What is written depends on both the kind of resource and the target document. A descriptor is
// left out of the descriptor itself, a signature out of the manifest, and with no target given
// nothing is written.
TEST(Resource, EachDocumentListsOnlySomeKinds) {
    DWFGraphicResource graphic(u"title", u"role", u"m");
    DWFResource descriptor({}, DWFXML::Role::Descriptor, u"m", u"d");
    DWFSignatureResource signature;
    EXPECT_EQ(written(graphic, kInManifest), R"(<dwf:Resource role="role" mime="m"/>)");
    EXPECT_EQ(written(graphic, 0), "");
    EXPECT_EQ(written(descriptor, kInDescriptor), "");
    EXPECT_EQ(written(signature, kInManifest), "");

    DWFResource definition({}, DWFXML::Role::ObjectDefinition, {});
    // The added property must not show up in the descriptor's entry for an object definition.
    definition.addProperty(u"n", u"v");
    EXPECT_EQ(written(definition, kInDescriptor), R"(<dwf:Resource role="object definition"/>)");
}

TEST(Resource, HandsAnAttachedStreamOutOnceAndStillKnowsItsSize) {
    DWFResource resource({}, {}, {});
    EXPECT_EQ(written(resource, kInDescriptor), "<dwf:Resource/>");
    resource.setInputStream(new DWFBufferInputStream(std::string("replaced")));
    auto* const stream = new DWFBufferInputStream(std::string("12345"));
    // Setting the same stream twice must keep it. Code that deletes the old stream before storing
    // the new one would leave a dangling pointer here.
    resource.setInputStream(stream);
    resource.setInputStream(stream);

    EXPECT_EQ(readAll(*resource.getInputStream()), "12345");
    EXPECT_EQ(resource.getInputStream(), nullptr);
    // The stream has been handed out and is gone, but its length of 5 was remembered and is still
    // written.
    EXPECT_EQ(written(resource, kInDescriptor), R"(<dwf:Resource size="5"/>)");
}

TEST(Resource, ARelationshipFollowsItsTargetAndOutlivesIt) {
    DWFResource resource({}, {}, {});
    auto target = std::make_unique<DWFResource>(nullptr);
    resource.addRelationship(target.get(), u"type");
    DWFResourceRelationship* const relationship = resource.relationships()->get();
    // The relationship is already listed, so this must not add it again. The single removal at the
    // end of the test leaves the list empty.
    resource.addRelationship(relationship);
    // The ID is set after the relationship was made, so the relationship has to pick up the change
    // and not keep the value it started with.
    target->setObjectID(u"late");
    EXPECT_EQ(relationship->resourceID(), u"late");

    // After the target's death the pointer must be null, yet the last known ID survives and is
    // still written.
    target.reset();
    EXPECT_EQ(relationship->resource(), nullptr);
    EXPECT_EQ(written(resource, kInDescriptor),
              R"(<dwf:Resource><dwf:Relationships><dwf:Relationship objectId="late" type="type"/>)"
              "</dwf:Relationships></dwf:Resource>");
    resource.removeRelationship(relationship, true);
    EXPECT_FALSE(resource.relationships()->valid());
    // With neither a target nor a remembered ID there is nothing to return, so this throws.
    EXPECT_THROW(DWFResourceRelationship().resourceID(), DWFInvalidArgumentException);
}

TEST(ResourceContainer, OrdersByKeyAndThenByAddition) {
    DWFResourceContainer container;
    add(container, "t", "thumbnail", "image/png");
    add(container, "z", "2d streaming graphics", "application/x-w2d");
    add(container, "d", "descriptor", "");
    add(container, "a", "2d streaming graphics", "application/x-w2d");

    // The keys sort as text, and equal keys keep the order of addition: z comes before a because
    // it was added first. In the MIME order the empty type of d sorts ahead of the others.
    EXPECT_EQ(hrefs(container.getResourcesByRole()), "z a d t");
    EXPECT_EQ(hrefs(container.getResourcesByMIME()), "d z a t");
    EXPECT_EQ(hrefs(container.getResourcesByHREF()), "a d t z");
    EXPECT_EQ(hrefs(container.findResourcesByMIME(u"application/x-w2d")), "z a");
    // An unknown key still gives an iterator; the exception comes when an element is taken from
    // it.
    EXPECT_EQ(failureOf([&] { container.findResourcesByRole(u"none")->get(); }),
              "DWFDoesNotExistException: No more elements");

    // An empty href is replaced by a generated one of 36 characters, and the index must know the
    // resource under that text.
    DWFResource* const nameless = add(container, "");
    EXPECT_EQ(nameless->href().chars(), 36u);
    EXPECT_EQ(container.findResourceByHREF(nameless->href()), nameless);
}

TEST(ResourceContainer, ReplacesByHref) {
    DWFResourceContainer container;
    add(container, "h");
    DWFResource* const second = add(container, "h");
    EXPECT_EQ(container.addResource(second, true), nullptr);
    EXPECT_EQ(container.resources().size(), 1u);

    auto* const beside = new DWFResource({}, {}, {}, u"h");
    // The third argument false adds the resource without replacing the one that has the same href.
    // Lookup keeps finding the older one, before and after the newcomer is deleted.
    container.addResource(beside, true, false);
    EXPECT_EQ(container.findResourceByHREF(u"h"), second);
    delete beside;
    EXPECT_EQ(container.findResourceByHREF(u"h"), second);

    DWFResource observed({}, {}, {}, u"h");
    // The container only observes this resource, which lives on the stack. The last argument keeps
    // the replaced one from being deleted, so it comes back without an owner and the caller must
    // free it.
    const std::unique_ptr<DWFResource> replaced(container.addResource(&observed, false, true, false));
    EXPECT_EQ(replaced.get(), second);
    EXPECT_EQ(replaced->owner(), nullptr);
    // A different resource is filed under this href by now. Removing by the old object must fail
    // and not take out the new one.
    EXPECT_THROW(container.removeResource(*replaced, true), DWFTypeMismatchException);
    // Deletion is requested, but the container does not own this resource, so it returns the
    // pointer and leaves the object alone.
    EXPECT_EQ(container.removeResourceByHREF(u"h", true), &observed);
    EXPECT_EQ(container.removeResource(observed, true), nullptr);
    EXPECT_EQ(failureOf([&] { container.removeResourceByObjectID(u"h", true); }),
              "DWFDoesNotExistException: Resource not found");
}

TEST(ResourceContainer, FilesAResourceAnewWhenItsTextsChange) {
    DWFResourceContainer container;
    DWFResource* const resource = add(container, "old");
    resource->setObjectID(u"first");
    resource->setObjectID(u"second");
    resource->setMIME(u"new");
    // Parsing changes the href and the role at once, and it has to refile the resource just as the
    // setters do.
    resource->parseAttributeList(AttributeList{"href", "new", "role", "new"});

    EXPECT_EQ(container.findResourceByHREF(u"old"), nullptr);
    EXPECT_EQ(container.findResourceByHREF(u"new"), resource);
    EXPECT_EQ(container.findResourceByObjectID(u"first"), nullptr);
    EXPECT_EQ(container.findResourceByObjectID(u"second"), resource);
    EXPECT_EQ(container.getResourcesByMIME()->key(), u"new");
    EXPECT_EQ(container.getResourcesByRole()->key(), u"new");

    // The resource is deleted behind the container's back, so it must take itself out of all four
    // indexes. A stale entry would leave a dangling pointer for the lists that follow.
    delete resource;
    EXPECT_EQ(hrefs(container.getResourcesByHREF()) + hrefs(container.getResourcesByObjectID()) +
                  hrefs(container.getResourcesByRole()) + hrefs(container.getResourcesByMIME()),
              "");
}

TEST(ResourceContainer, AResourceSurvivesAContainerThatOnlyObservesIt) {
    DWFResourceContainer owner;
    auto former = std::make_unique<DWFResourceContainer>();
    DWFResource* const resource = add(*former, "h");
    // Ownership moves to this container, and the first one merely observes from here on. Its end
    // must neither delete the resource nor stop the new owner from hearing of the changed href.
    owner.addResource(resource, true);
    former.reset();
    resource->setHRef(u"moved");
    EXPECT_EQ(owner.findResourceByHREF(u"moved"), resource);
}

TEST(ResourceContainer, RemovesWholeGroups) {
    DWFResourceContainer container;
    add(container, "b", "x");
    add(container, "c", "y", "gone");
    add(container, "a", "x");
    // Null comes back when the group was deleted, and also when no resource matches. The next line
    // is such a case, since the only one with role y went with this call.
    EXPECT_EQ(container.removeResourcesByMIME(u"gone", true), nullptr);
    EXPECT_EQ(container.removeResourcesByRole(u"y", false), nullptr);

    const auto removed = container.removeResourcesByRole(u"x", false);
    EXPECT_EQ(container.resourceCount(), 0u);
    // The iterator arrives at its end, so it has to be reset before use.
    EXPECT_FALSE(removed->valid());
    removed->reset();
    EXPECT_EQ(hrefs(removed), "b a");
    removed->reset();
    // The group was removed without deletion, so the caller now owns its resources and must free
    // them.
    for (DWFResource* resource : removed) delete resource;
}

TEST(ResourceContainer, TheManifestGivesIdentitiesAndTiesChildrenToParents) {
    DWFResourceContainer container;
    container.setContainerName(u"folder");
    add(container, "descriptor.xml", "descriptor");
    EXPECT_EQ(written(container.serializer(), kInDescriptor), "");

    DWFResource* const parent = add(container, "p", "z", "image/png");
    // The child's role sorts before its parent's, so the manifest writes the child first. The
    // parent's object ID must already exist by then for the child to refer to it.
    auto *const child = new DWFResource({}, u"a", {}, u"c"), *const orphan = new DWFResource({}, u"a", {}, u"o");
    child->setPublishedName(u"name");
    container.addResource(child, true, true, true, parent);
    container.addResource(orphan, true, true, true, add(container, "dead"));
    // The orphan's parent is gone before anything is written, so the orphan must end up with no
    // parent ID and not with a stale one.
    container.removeResourceByHREF(u"dead", true);

    const std::string toc = written(container.serializer(), kInManifest);
    EXPECT_THAT(toc, HasSubstr(R"(href="c"/>)"));
    EXPECT_THAT(toc, HasSubstr(R"(href="descriptor.xml"/>)"));
    // The parent's href p is replaced by the container's folder, its object ID and an extension
    // that fits image/png. The child, which has a published name, and the descriptor keep their
    // hrefs.
    EXPECT_THAT(toc, HasSubstr(R"(href="folder\)" + parent->objectID().utf8() + R"(.png"/></dwf:Toc>)"));
    EXPECT_EQ(container.findResourceByObjectID(child->parentObjectID()), parent);
    EXPECT_TRUE(orphan->parentObjectID().empty());
}

}  // namespace
}  // namespace DWFPackaging::test

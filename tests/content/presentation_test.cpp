/*
 * Parses content presentations from short XML documents, edits them through the object model and
 * checks what is written back, mostly as exact strings. The shared document kTour is already in
 * the form the writer gives, so parsing it and writing it again must return it unchanged. The
 * helpers below wrap a fragment in the elements it needs and reduce a list of nodes to one line of
 * labels, so a mismatch shows order as well as content. The later tests build nodes directly, to
 * check replacement by id, ownership and references to resources that have gone.
 */
#include "dwf/package/DocumentResources.h"
#include "tests/content/library.h"
#include "tests/content/presentations.h"

namespace DWFPackaging::test {
namespace {

using Node = DWFContentPresentationNode;
using testing::HasSubstr;

std::string documentOf(DWFPackageContentPresentations& presentations) {
    return written(presentations, eSerializeDocument);
}

std::string inViews(const std::string& views) {
    return presentationsDocument(R"(<Presentation id="p"><Views>)" + views + "</Views></Presentation>");
}

std::string labels(const DWFContentPresentationNodeContainer& nodes) {
    return listed(nodes.getNodes(), &Node::getLabel);
}

TEST(Presentations, WriteWhatTheyRead) {
    DWFPackageContentPresentations presentations;
    parse(presentations, kTour);
    EXPECT_EQ(documentOf(presentations), kTour);
    // Children are listed before their parents, in the order in which their elements end: knob
    // closes first, then door around it, then top.
    EXPECT_EQ(listed(presentations.getNodes(), &Node::getID), "knob door top last cutaway marked");

    DWFPackageContentPresentations copy;
    // With the descriptor flag added, the list elements carry the dwf prefix while the nodes
    // inside them do not. The reader has to take both forms, so the copy is parsed from the
    // prefixed text and compared in the plain one.
    const std::string prefixed = written(presentations, eSerializeDocument | eSerializeDescriptor);
    EXPECT_THAT(prefixed, HasSubstr("<dwf:Nodes><Node "));
    parse(copy, prefixed);
    EXPECT_EQ(documentOf(copy), kTour);
}

TEST(Presentations, IndexesForgetWhatIsDeleted) {
    DWFPackageContentPresentations presentations;
    parse(presentations, kTour);
    // The second parse brings the same ids again. They must replace the first set, so the index
    // still lists six nodes and not twelve.
    parse(presentations, kTour);
    EXPECT_EQ(listed(presentations.getNodes(), &Node::getID), "knob door top last cutaway marked");

    // Taking out top also takes door and knob, which sit below it. All three have to leave the
    // index, or findNode would return a pointer to a deleted node.
    presentations.findView(u"v")->removeNode(presentations.findNode(u"top"), true);
    EXPECT_EQ(listed(presentations.getNodes(), &Node::getID), "last cutaway marked");
    EXPECT_EQ(presentations.findNode(u"knob"), nullptr);
    // The presentation is deleted directly, not through its container, so its destruction has to
    // detach it and clear its views and nodes from the indexes.
    delete presentations.getPresentations()->get();
    EXPECT_EQ(presentations.findView(u"v"), nullptr);
    EXPECT_EQ(documentOf(presentations), R"(<ContentPresentation version="1.0"/>)");
}

TEST(Presentations, PassOverWhatIsOutOfPlace) {
    const std::string view = R"(<View id="v"/>)";
    // Each pair holds the views as read and as they should be written. An unknown element takes
    // its whole subtree with it, even where the inner elements would be valid elsewhere. The
    // fourth pair shows that hidden="True" does not count as true and that a missing default flag
    // is written out as true; in the fifth, schemaId displaces setId and the flag becomes false.
    const std::pair<std::string, std::string> cases[] = {
        {view + R"(<Odd><Node/><ReferenceNode><Node/></ReferenceNode><PropertyReference name="n"/></Odd>)", view},
        {view + R"(<Odd><ModelViewNode id="m"><ModelScene><Color/></ModelScene></ModelViewNode></Odd>)", view},
        {R"(<View id="v"><View id="inner"/><PropertyReferenceURI propertyReferenceID="r" uri="u"/></View>)", view},
        {R"(<View id="v" setId="s" hidden="True"/>)", R"(<View id="v" setId="s" useDefaultPropertyIfMissing="true"/>)"},
        {R"(<View id="v" setId="s" schemaId="t"/>)",
         R"(<View id="v" schemaId="t" useDefaultPropertyIfMissing="false"/>)"},
    };
    for (const auto& [views, expected] : cases) {
        DWFPackageContentPresentations presentations;
        // This document holds a whole view below an unknown element. It must add nothing, and must
        // leave no state that would disturb the next parse into the same object.
        parse(presentations, presentationsDocument("<Odd><Views><View><Node/></View></Views></Odd>"));
        parse(presentations, inViews(views));
        EXPECT_EQ(documentOf(presentations), inViews(expected)) << views;
    }
}

TEST(Presentations, RefuseHostileDocumentsAndLoadTheNext) {
    // The first three stop at a value that is refused, before the parser reaches the mismatched
    // end tags. The fourth is well formed up to the closing Views tag, which does not match the
    // open nodes. The last tests depth: 200000 open nodes must end in an exception, not in an
    // exhausted stack.
    const std::pair<std::string, const char*> cases[] = {
        {R"(<View><Node id="half"/><Node id=""/></View>)",
         "A null id cannot be assigned to a content presentation node"},
        {R"(<View><PropertyReference setId="s"/></View>)", "A non-null property name must be provided"},
        {R"(<View><ReferenceNode><PropertyReferenceURI propertyReferenceID="r" uri=""/>)",
         "URI cannot be a null string"},
        {R"(<View><Node><Node id="half"/>)", "DWFIOException"},
        {"<View>" + repeated("<Node>", 200000), "DWFUnexpectedException"},
    };
    for (const auto& [views, failure] : cases) {
        Shelf shelf;
        shelf.documents["p.xml"] = inViews(views);
        DWFPackageContentPresentations presentations(&shelf);
        presentations.parseAttributeList(AttributeList{"dwf:href", "p.xml"});
        // The reader passed as filter lives until the end of this statement. The load without a
        // filter further down must therefore not go back to it.
        EXPECT_THAT(failureOf([&] { presentations.load(std::make_unique<DWFContentPresentationReader>().get()); }),
                    HasSubstr(failure));
        // Nodes completed before the failure, such as the one with the id half, must be gone as
        // well; otherwise they would mix with the next document.
        EXPECT_FALSE(presentations.getNodes()->valid());

        shelf.documents["p.xml"] = kTour;
        presentations.load();
        EXPECT_EQ(documentOf(presentations), kTour);
    }
}

TEST(Presentations, AFilterKeepsWhatItWithholds) {
    struct Filter : DWFContentPresentationReader {
        // The filter takes ownership of the node and returns null, so the node is not attached to
        // its parent. Its own children still go to it, which is why knob is found below the kept
        // node.
        DWFContentPresentationReferenceNode* provideReferenceNode(DWFContentPresentationReferenceNode* node) override {
            kept.reset(node);
            return nullptr;
        }
        std::unique_ptr<Node> kept;
    } filter;
    DWFPackageContentPresentations presentations;
    presentations.setFilter(&filter);
    parse(presentations, kTour);
    EXPECT_FALSE(presentations.findNode(u"top")->getChildren()->valid());
    EXPECT_EQ(listed(filter.kept->getChildren(), &Node::getID), "knob");
}

TEST(Presentations, GetANewNameUntilOneIsFixed) {
    DWFPackageContentPresentations presentations;
    EXPECT_EQ(written(presentations, eSerializeManifest), "");
    parse(presentations, kTour);
    // Without a fixed name, writing the manifest entry makes up a new one each time, so two writes
    // in a row differ.
    EXPECT_NE(written(presentations, eSerializeManifest), written(presentations, eSerializeManifest));
    EXPECT_TRUE(presentations.href().endsWith(u".presentations.xml"));
    presentations.setHRef(u"/a");
    // Once set, the name stays. With both flags given, the manifest entry is written and the
    // document is not.
    EXPECT_EQ(written(presentations, eSerializeManifest | eSerializeDocument), R"(<dwf:Presentations href="/a"/>)");
}

TEST(PresentationContainers, ReplaceByIdAndKeepTheOrder) {
    DWFContentPresentationView view;
    Node* const b = new Node(u"b", u"2");
    // The second argument is the id. A therefore takes the place of a, the nodes without an id do
    // not displace one another, and adding b a second time leaves it once, where it was.
    for (Node* node : {new Node(u"a", u"1"), b, new Node(u"c"), new Node(u"d"), new Node(u"A", u"1"), b})
        view.addNode(node);
    EXPECT_EQ(labels(view), "A b c d");
    view.insertAt(new Node(u"e"), 0);
    // The position counts in the list as it stands before the old node leaves. In "e A b c d", 3
    // is the place before c; A then goes because it shares the id 1, which gives "e b again c d".
    view.insertAt(new Node(u"again", u"1"), 3);
    EXPECT_EQ(labels(view), "e b again c d");
    // Position 5 is the end of the five nodes, so b moves last. Position 4 is then where b already
    // stands, and nothing changes. Position 6 lies past the end and is refused, with b still in
    // the list.
    view.insertAt(b, 5);
    view.insertAt(b, 4);
    EXPECT_EQ(labels(view), "e again c d b");
    EXPECT_THAT(failureOf([&] { view.insertAt(b, 6); }), HasSubstr("DWFUnexpectedException"));

    // A child takes the place of its own parent.
    Node* const child = new Node(u"child", u"2");
    // The child has the same id as b, so it is both a part of b and its replacement. It has to
    // leave b before b is given up. The attempt to put b below its own child would close a cycle
    // and is refused.
    b->addChild(child);
    EXPECT_THAT(failureOf([&] { child->addChild(b); }), HasSubstr("DWFInvalidArgumentException"));
    view.addNode(child);
    EXPECT_EQ(labels(view), "e again c d child");

    // Unlike nodes, a property reference with a known id goes to the end: 1, 2, 1 leaves "2 1".
    for (const char* id : {"1", "2", "1"}) view.addPropertyReference(new DWFPropertyReference(id));
    EXPECT_EQ(listed(view.getPropertyReferences(), &DWFPropertyReference::getID), "2 1");
    EXPECT_THAT(written(view, eSerializeDocument), HasSubstr("<PropertyReferences/>"));  // they have no names
}

TEST(PresentationContainers, NeverDeleteAnObservedPresentation) {
    DWFContentPresentation mine(u"mine", u"p");
    auto container = std::make_unique<DWFContentPresentationContainer>();
    // False means that the container merely observes the presentation, which lives on the stack.
    // The next one has the same id and replaces it, and this must not delete it; the same holds
    // when the container itself goes.
    container->addPresentation(&mine, false);
    container->addPresentation(new DWFContentPresentation(u"other", u"p"), true);
    EXPECT_EQ(listed(container->getPresentations(), &DWFContentPresentation::getLabel), "other");
    container->addPresentation(&mine, false);
    container.reset();
    EXPECT_EQ(mine.getContainer(), nullptr);
}

TEST(PresentationNodes, NameTheResourcesThatStillLive) {
    DWFSection section(u"type", u"S", u"title", nullptr);
    DWFResource icon(u"", u"icon", u"image/png");
    DWFContentPresentationReferenceNode node({}, u"n");
    // With a section given, the URI names the section first and then the resource. The ampersand
    // between them is escaped in the attribute.
    node.setDefaultIconResource(&icon, &section);
    // For this icon the text set earlier outlasts the resource set later, while for the resource
    // URI below the later resource replaces the text.
    node.setActiveIconURI(u"text");
    node.setActiveIconResource(&icon);
    // This resource is destroyed at the end of the statement, so no expandedIconURI may be
    // written.
    node.setExpandedIconResource(std::make_unique<DWFResource>(u"", u"icon", u"image/png").get());
    node.setResourceURI(u"dropped");
    node.setResource(&icon);

    DWFPropertyReference reference(u"z");
    // A URI can be filed under an id or under a reference object. The entry of a living object is
    // written with that object's id, here z, and the entry whose object has gone is left out. A
    // lookup by object also finds an entry filed under the same id.
    node.setPropertyReferenceURI(u"a", u"by id");
    node.setPropertyReferenceURI(&reference, u"by object");
    node.setPropertyReferenceURI(std::make_unique<DWFPropertyReference>(u"gone").get(), u"gone");
    EXPECT_EQ(node.getPropertyReferenceURI(std::make_unique<DWFPropertyReference>(u"a").get()), u"by id");

    const std::string element = written(node, eSerializeDocument);
    const std::string resource = "resource=" + icon.objectID().utf8();
    EXPECT_EQ(element, "<ReferenceNode resourceURI=\"" + resource + R"(" id="n" defaultIconURI="section=S&amp;)" +
                           resource +
                           R"(" activeIconURI="text"><PropertyReferenceURIs>)"
                           R"(<PropertyReferenceURI propertyReferenceID="z" uri="by object"/>)"
                           R"(<PropertyReferenceURI propertyReferenceID="a" uri="by id"/>)"
                           R"(</PropertyReferenceURIs></ReferenceNode>)");
}

TEST(PresentationNodes, TellTheirResourceWhichContentsTheyName) {
    Library library(kHouse);
    DWFContentPresentationResource resource(DWFXML::Role::ContentPresentation);
    parse(resource, kTour);
    auto& node = dynamic_cast<DWFContentPresentationReferenceNode&>(*resource.findNode(u"door"));
    node.setContentElement(library.loaded().findObject(u"leaf"));
    // Unloading destroys the element that the node refers to. The node must drop it, so the
    // resource no longer names any content; afterwards the object has to be looked up anew.
    library.content.unload();
    EXPECT_THAT(written(resource, kInDescriptor), testing::Not(HasSubstr("contentIds")));

    node.setContentElement(library.loaded().findObject(u"leaf"));
    EXPECT_THAT(written(resource, kInDescriptor), testing::EndsWith(R"( contentIds="c "/>)"));
}

}  // namespace
}  // namespace DWFPackaging::test

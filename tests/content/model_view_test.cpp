/*
 * Checks how a model view node of a content presentation records, reads, writes, copies and
 * replays the changes of its scene. Most tests fill a node by builder calls or by parsing XML,
 * write it out again and compare the text between its ModelScene tags. For parsed input,
 * documentWith wraps the changes in a whole document and ReadScene parses that and finds the node
 * again. Comparison is by exact string, so the helpers must produce the same spacing, attribute
 * order and self-closing tags as the writer.
 */
#include <random>

#include "dwf/presentation/ContentPresentationDocument.h"
#include "dwf/presentation/ModelViewNode.h"
#include "dwf/presentation/SceneChanges.h"
#include "tests/content/library.h"
#include "tests/content/presentations.h"

namespace DWFPackaging::test {
namespace {

using ViewNode = DWFContentPresentationModelViewNode;
using testing::HasSubstr;

const std::string kVisible = R"(<InstanceVisibility state="on"/>)";
const std::string kShaded = R"(<DisplayMode mode="Shaded"/>)";
constexpr char kNoInstance[] = "There is no currently instance to receive this change";

// Without changes the element closes itself, as the writer does it: under("A", "") gives
// <InstanceAttributes id="A"/>.
std::string under(const std::string& id, const std::string& changes) {
    return "<InstanceAttributes id=\"" + id + (changes.empty() ? "\"/>" : "\">" + changes + "</InstanceAttributes>");
}

// What stands between the tags of the last "ModelScene".
std::string insideScene(const std::string& xml) {
    constexpr std::string_view kStart = "<ModelScene>";
    const size_t start = xml.rfind(kStart);
    // A scene without changes is written as <ModelScene/>, which has no start tag to find, so the
    // result is then empty.
    return start == xml.npos ? ""
                             : xml.substr(start + kStart.size(), xml.rfind("</ModelScene>") - start - kStart.size());
}

std::string changesOf(DWFModelScene& scene) { return insideScene(written(scene, eSerializeDocument)); }

std::string documentWith(const std::string& changes) {
    return presentationsDocument(R"(<Presentation><Views><View><Nodes><ModelViewNode id="m"><ModelScene>)" + changes +
                                 "</ModelScene></ModelViewNode></Nodes></View></Views></Presentation>");
}

// Owns the document that node() refers into, so the reference must not be used after the ReadScene
// is gone.
struct ReadScene {
    explicit ReadScene(const std::string& changes) { parse(document, documentWith(changes)); }
    ViewNode& node() { return dynamic_cast<ViewNode&>(*document.findNode(u"m")); }

    DWFContentPresentationDocument document;
};

TEST(ModelViews, RecordThroughTheBuilders) {
    ViewNode node(u"", u"m");
    node.addNamespace(u"b", u"urn:b");
    // Both calls fill the same table of prefixes, whichever type they go through. That is why
    // giving "a" another URI on the node is refused next.
    static_cast<DWFModelScene&>(node).addNamespace(u"a", u"urn:a");
    EXPECT_THAT(failureOf([&] { node.addNamespace(u"a", u"urn:c"); }), HasSubstr("already been defined"));

    node.setCamera(W3DCamera(), false);
    node.setDisplayMode(0);
    node.setCurrentInstance(DWFInstance(u"A", nullptr, 1));
    node.lockAttribute(64);
    // Index -1 is not recorded: the expected XML has no GeometricVariation.
    node.setGeometricVariationIndex(-1);
    TK_Color& color = static_cast<DWFAttributeHandlerBuilder&>(node).getColorHandler();
    color.SetGeometry(0x100);
    color.SetChannelColor(TK_Color::Diffuse, 1, 1, 1);
    color.SetChannelName(TK_Color::Diffuse, "oak");
    auto& change = dynamic_cast<DWFModelSceneChangeHandler&>(color);
    change.addUserAttribute(u"n", u"first", u"a:");
    // The first value of a repeated name stays, so "second" never appears in the output. An empty
    // value counts as null and throws.
    change.addUserAttribute(u"n", u"second", u"a:");
    EXPECT_THAT(failureOf([&] { change.addUserAttribute(u"n", u"", u"a:"); }), HasSubstr("must all be non null"));
    // Each notification records the handler as it is now. The second element repeats the mask and
    // channel but has no UserAttributes, because the first notification used them up.
    color.NotifyObserver(nullptr);
    color.NotifyObserver(nullptr);

    // Mask 384 is 0x180, the 0x100 set above with 0x80 added. The channel is written by its name,
    // without the color set before it.
    const std::string oak = R"(<Color mask="384"><Channels><Channel type="diffuse" name="oak"/></Channels>)";
    EXPECT_EQ(written(static_cast<DWFModelScene&>(node), eSerializeDocument),
              R"(<ModelViewNode xmlns:a="urn:a" xmlns:b="urn:b" id="m"><ModelScene><Camera positionX="0" positionY="0")"
              R"( positionZ="0" targetX="0" targetY="0" targetZ="0" upVectorX="0" upVectorY="0" upVectorZ="0")"
              R"( fieldWidth="0" fieldHeight="0" projectionType="Perspective" smoothTransition="false"/>)"
              R"(<DisplayMode mode="ShadedWithEdges"/>)" +
                  under("A", "<AttributeLock/>" + oak + R"(<UserAttributes a:n="first"/></Color>)" + oak + "</Color>") +
                  "</ModelScene></ModelViewNode>");
}

TEST(ModelViews, RefuseWhatTheyCannotKeep) {
    ViewNode node;
    EXPECT_THAT(failureOf([&] { node.setVisibility(true); }), HasSubstr(kNoInstance));
    // The test takes ownership of this handler and deletes it, unlike the color handler above,
    // which is only borrowed.
    const std::unique_ptr<TK_Matrix> matrix(&node.getTextureMatrixHandler());
    EXPECT_THAT(failureOf([&] { matrix->NotifyObserver(nullptr); }), HasSubstr(kNoInstance));
    // A plain toolkit handler is not one that a scene hands out, so notify refuses it even before
    // an instance matters.
    TK_Color plain;
    EXPECT_THAT(failureOf([&] { node.notify(&plain, nullptr); }), HasSubstr("Bad handler observed"));
    EXPECT_EQ(changesOf(node), "");

    BStreamFileToolkit toolkit;
    EXPECT_THROW(DWFModelScene::_W3DDisplayMode(1).Read(toolkit), DWFUnexpectedException);
    EXPECT_THROW(DWFModelScene::_W3DDisplayMode(1).Write(toolkit), DWFUnexpectedException);

    const std::pair<std::function<void()>, std::string> refused[] = {
        {[&] { node.getCameraHandler(); }, "DWFAttributeHandlerBuilder::getCameraHandler"},
        {[&] { node.openLocalLightAttributes(); }, "DWFAttributeHandlerBuilder::openLocalLightAttributes"},
        {[&] { node.getShellHandler(); }, "DWFGeometryHandlerBuilder::getShellHandler"},
        {[&] { node.getTextureHandler(); }, "DWFFeatureHandlerBuilder::getTextureHandler"},
    };
    for (const auto& [call, name] : refused) {
        // The exception reports the qualified name of the function that threw, which shows that
        // the call ended in the builder interface.
        EXPECT_THAT(call, testing::Throws<DWFNotImplementedException>(
                              testing::Property(&DWFException::function, testing::StrEq("DWFPackaging::" + name))));
    }
}

TEST(ModelViews, OpenAnInstanceAgainBehindAChangeOfTheWholeScene) {
    ViewNode node;
    node.setCurrentInstanceID(u"A");
    node.setVisibility(true);
    node.setDisplayMode(DWFModelScene::eShaded);
    node.setVisibility(true);
    node.setDisplayMode(DWFModelScene::eShaded);
    node.setCurrentInstanceID(u"B");
    node.setVisibility(true);
    // A display mode belongs to the whole scene and so ends the open element. The next visibility
    // opens A again, though nobody sets the instance anew. After the second display mode A stays
    // closed, since B follows.
    EXPECT_EQ(changesOf(node), repeated(under("A", kVisible) + kShaded, 2) + under("B", kVisible));
}

// Each change carries the number of the instance that was current, so its place can be judged in the XML alone.
TEST(ModelViews, KeepEachChangeUnderItsInstanceWhateverTheOrder) {
    struct Judge : DWFXMLReader {
        void onStartElement(std::string_view name, const char** list) override {
            const Attributes attributes(list);
            if (name == "InstanceAttributes") instance = attributes.find("id");
            if (name == "InstanceAttributes" || name == "DisplayMode") {
                // At a start tag depth() counts the enclosing elements: ModelViewNode and
                // ModelScene make 2, and InstanceAttributes makes 3 for what it holds.
                EXPECT_EQ(depth(), 2u);
            } else if (name == "GeometricVariation") {
                EXPECT_EQ(depth(), 3u);
                EXPECT_EQ(attributes.find("index"), instance);
                ++judged;
            }
        }
        std::string instance;
        int judged = 0;
    } judge;

    // The fixed seed gives the same calls in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        ViewNode node;
        int current = 0;
        for (int call = 1; call <= 12; ++call) {
            // Of eight values, two set an instance, one sets the display mode, one ends the
            // instance and four try a variation. The call number serves as id, so no id occurs
            // twice in a round.
            switch (random() % 8) {
                case 0:
                case 1: node.setCurrentInstanceID(DWFString(std::to_string(current = call))); break;
                case 2: node.setDisplayMode(1); break;
                case 3:
                    // Closing the node and setting an empty id must have the same effect: no
                    // instance is current, and a variation throws until one is set.
                    call % 2 ? node.close() : node.setCurrentInstanceID({});
                    current = 0;
                    break;
                default:
                    if (current)
                        node.setGeometricVariationIndex(current);
                    else
                        EXPECT_THROW(node.setGeometricVariationIndex(0), DWFIllegalStateException);
            }
        }
        // Two rounds in three also append the scene to itself, by copy or by replay. The repeated
        // changes must still stand under their own instances.
        if (round % 3 == 1) node.insertSceneChanges(node);
        if (round % 3 == 2) node.getModelSceneChanges(node);
        parse(judge, written(static_cast<DWFModelScene&>(node), eSerializeDocument));
    }
    // Guards against a test that passes because hardly any variation was written.
    EXPECT_GT(judge.judged, 1000);
}

TEST(ModelViews, CopiesAndReplaysOutliveTheirSource) {
    const std::string changes = insideScene(kCutaway);
    ViewNode copied, replayed;
    copied.setResetFlags(1);
    copied.setCurrentInstanceID(u"own");
    {
        ReadScene source(changes);
        source.node().setResetFlags(4);
        // The replay comes before "left open" is set, so that instance must not appear in it.
        source.node().getModelSceneChanges(replayed);
        source.node().setCurrentInstanceID(u"left open");
        // Inserting also takes over the current instance of the source, so the visibility set
        // below goes under "left open" and not "own". Reset flags are combined: 1 and 4 give 5.
        copied.insertSceneChanges(source.node());
    }
    copied.setVisibility(true);
    EXPECT_EQ(changesOf(copied), under("own", "") + changes + under("left open", kVisible));
    EXPECT_EQ(copied.getResetFlags(), 5);
    EXPECT_EQ(changesOf(replayed), changes);

    // The list being read is the one that grows, so the copy must stop at the old end and double
    // the changes just once.
    replayed.insertSceneChanges(replayed);
    EXPECT_EQ(changesOf(replayed), changes + changes);
}

TEST(ModelViews, ReplayIntoASceneThatKeepsNothing) {
    struct Viewer : DWFModelScene {
        void open() override { calls += "open "; }
        void setCurrentInstanceID(const DWFString& id) override { calls += id.utf8() + " "; }
        void notify(BBaseOpcodeHandler* handler, void*) override { calls += std::to_string(handler->Opcode()) + " "; }
        void close() override { calls += "close"; }
        std::string calls;
    } viewer;
    // The temporary lives to the end of the statement, long enough for the replay. Color arrives
    // as opcode 34 and the display mode as 255. B is announced although no change follows it.
    ReadScene(under("A", "<Color/>") + kShaded + under("B", "")).node().getModelSceneChanges(viewer);
    EXPECT_EQ(viewer.calls, "open A 34 255 B close");
}

TEST(ModelViews, MakeSenseOfOddScenes) {
    const std::string plane = R"(<Plane a="1" b="0" c="0" d="0"/>)";
    const std::string onePlane = R"(<CuttingPlane count="1"><Planes>)" + plane + "</Planes></CuttingPlane>";
    // Pairs of what is read and what is written back. Unknown or incomplete changes vanish, and
    // nested instances are laid out one after another. A plane without "a" is dropped, and the
    // declared count is an upper limit: count 1 with two planes keeps one, -1 keeps none. Matrices
    // keep 16 numbers: of 99 the first 16 stay, while "7 -1e+99" is limited to the float range and
    // filled up from the identity matrix.
    const std::pair<std::string, std::string> cases[] = {
        {R"(<Camera/><DisplayMode mode="Odd"/><Plane a="1"/><Channel type="bump" name="n"/><UserAttributes a:b="c"/>)",
         ""},
        {under("A", R"(<Visibility mask="1"/><TextureMatrix/><GeometricVariation/><AttributeLock type="Odd"/>)"),
         under("A", "")},
        {under("A", "<InstanceVisibility/>"), under("A", R"(<InstanceVisibility state="off"/>)")},
        {under("A", "") + "<InstanceAttributes>" + kVisible + kShaded + "<Color/></InstanceAttributes>" +
             under("B", kVisible),
         under("A", "") + kShaded + under("B", kVisible)},
        {under("A", under("B", kShaded + kVisible)), under("A", "") + under("B", "") + kShaded + under("B", kVisible)},
        {R"(<CuttingPlane count="2147483647"><Plane b="1"/><Plane a="1"/></CuttingPlane>)", onePlane},
        {R"(<CuttingPlane count="1">)" + plane + plane + "</CuttingPlane>", onePlane},
        {R"(<CuttingPlane count="-1">)" + plane + "</CuttingPlane>",
         R"(<CuttingPlane count="0"><Planes/></CuttingPlane>)"},
        {under("A", R"(<TextureMatrix elements=" 7  -1e+99"/>)"),
         under("A", R"(<TextureMatrix elements="7 -3.40282347e+38 0 0 0 1 0 0 0 0 1 0 0 0 0 1"/>)")},
        {under("A", "<ModellingMatrix elements=\"" + repeated("2 ", 99) + "\"/>"),
         under("A", "<ModellingMatrix elements=\"" + repeated("2 ", 15) + "2\"/>")},
        {under("A", R"(<Color mask="1"><Color><Channel type="mirror" red="1"/><Channel type="odd" name="n"/>)"
                    R"(<Channel type="bump" red="1" green="1" blue="1"/><Plane a="1"/>)"
                    R"(<UserAttributes plain="x" a:b="1"/><UserAttributes a:b="2"/></Color></Color>)"),
         under("A", R"(<Color mask="0"><Channels/><UserAttributes a:b="1"/></Color>)")},
    };
    for (const auto& [changes, expected] : cases) EXPECT_EQ(changesOf(ReadScene(changes).node()), expected) << changes;

    ViewNode node;
    node.addNamespace(u"a", u"urn:first");
    // Unlike addNamespace, parsing does not throw on a known prefix but keeps the first URI. An
    // empty URI and the default namespace are left out.
    node.parseAttributeList(AttributeList{"xmlns:a", "urn:second", "xmlns:b", "", "xmlns", "urn:c", "id", "m"});
    EXPECT_EQ(written(static_cast<DWFModelScene&>(node), eSerializeDocument),
              R"(<ModelViewNode xmlns:a="urn:first" id="m"><ModelScene/></ModelViewNode>)");
}

TEST(ModelViews, WriteUserAttributesWithTheNamespacesThatTheyHad) {
    const auto marked = [](const std::string& declarations, const std::string& attributes) {
        // The declarations go on Visibility, which is written without them, so those still needed
        // have to move to UserAttributes.
        return "<Visibility" + declarations + R"( mask="1" value="0"><UserAttributes )" + attributes +
               "/></Visibility>";
    };
    const std::string all = R"(above:x="1" above:y="2" node:x="3" parent:x="4")";
    const std::string own = R"(xmlns:above="urn:own" above:x="1")";
    DWFContentPresentationDocument document;
    parse(
        document,
        presentationsDocument(
            R"(<Presentation xmlns:above="urn:above" xmlns:node="urn:hidden"><Views xmlns:unused="urn:u"><View><Nodes>)"
            R"(<ModelViewNode xmlns:parent="urn:parent"><ModelViewNode xmlns:node="urn:node" id="m">)" +
            under("A", marked(R"( xmlns:node="urn:inner")", R"(node:x="1")") + marked("", own) + marked("", all)) +
            "</ModelViewNode></ModelViewNode></Nodes></View></Views></Presentation>"));
    // A declaration is added where the node's own scope does not give the prefix its meaning. In
    // the first mark "node" meant urn:inner, not the node's urn:node. In the last, "above" came
    // from Presentation and is added once for two attributes, while "node" and "parent" need
    // nothing.
    EXPECT_EQ(changesOf(dynamic_cast<ViewNode&>(*document.findNode(u"m"))),
              under("A", marked("", R"(node:x="1" xmlns:node="urn:inner")") + marked("", own) +
                             marked("", all + R"( xmlns:above="urn:above")")));
}

TEST(ModelViews, RefuseHostileScenesAndReadTheNext) {
    // The fourth case leaves elements open when ModelScene ends. The fifth nests 15000 elements
    // and must fail for its depth, before the missing end tags are reached.
    const std::pair<std::string, const char*> cases[] = {
        {"<Color/>", kNoInstance},
        {under("A", "") + "<InstanceAttributes/>" + kVisible, kNoInstance},
        {under("A", R"(<Color><UserAttributes a:b=""/></Color>)"), "must all be non null strings"},
        {"<InstanceAttributes><CuttingPlane>", "DWFIOException"},
        {repeated(R"(<ModelViewNode><InstanceAttributes id="A"><Color>)", 5000), "DWFUnexpectedException"},
    };
    for (const auto& [changes, failure] : cases) {
        DWFPackageContentPresentations presentations;
        EXPECT_THAT(failureOf([&] { parse(presentations, documentWith(changes)); }), HasSubstr(failure));
        // The same object reads again after the failure, and the exact text shows that nothing of
        // the broken document stayed behind.
        parse(presentations, kTour);
        EXPECT_EQ(written(presentations, eSerializeDocument), kTour);
    }
}

TEST(ModelViews, AreBuiltOnlyWithTheirFlag) {
    struct Counter : DWFContentPresentationReader {
        using DWFContentPresentationReader::DWFContentPresentationReader;
        ViewNode* provideModelViewNode(ViewNode* node) override { return ++count, node; }
        DWFContentPresentation* providePresentation(DWFContentPresentation* presentation) override {
            // The reader hands over the presentation, so it is deleted here, and null is returned
            // because nothing is left to use.
            delete presentation;
            return nullptr;
        }
        int count = 0;
    } all, others(nullptr, Counter::eProvideAll & ~Counter::eProvideModelViewNodes);
    parse(all, kTour);
    parse(others, kTour);
    EXPECT_EQ(all.count, 2);
    EXPECT_EQ(others.count, 0);
}

}  // namespace
}  // namespace DWFPackaging::test

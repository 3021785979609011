// Packages that ask for more than their size warrants, and shapes that a careless walk pays dearly for.

#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/package/content/ObjectDefinition.h"
#include "dwf/presentation/ContentPresentationDocument.h"
#include "tests/content/library.h"
#include "tests/content/presentations.h"
#include "tests/dwfx/archive.h"
#include "tests/support/strings.h"

namespace DWFPackaging::test {
namespace {

// The tests compare failureOf with this text, or with an empty string where the work has to go
// through.
const std::string kRefusal = "DWFOverflowException: The package holds too much for its size";
constexpr int64_t kLittle = 200'000;

using testing_support::repeated;

// One sheet with a document of each kind, all empty but the one that is given.
Entries entriesWith(const std::string& name, const std::string& document) {
    // The manifest lists the object definition as 'objects' and as '/objects', so the same entry
    // is read twice.
    Entries entries = {
        {"manifest.xml",
         "<Manifest><Presentations href='tour'/><Contents><Content href='content' contentId='c'/></Contents><Sections>"
         "<Section type='com.rovuzoda.dwf.ePlot'><Toc><Resource role='descriptor' href='sheet'/>"
         "<Resource role='content definition' href='instances' objectId='i' contentIds='c'/>"
         "<Resource role='object definition' href='objects'/><Resource role='object definition' href='/objects'/>"
         "</Toc></Section></Sections></Manifest>"},
        {"sheet", "<Page/>"},
        {"content", contentDocument("<Features><Feature id='f'/></Features>")},
        {"instances", instancesDocument("")},
        {"objects", "<ObjectDefinition/>"},
        {"tour", presentationsDocument("")}};
    // Replaces one of the default documents, or adds an entry that the manifest does not name,
    // such as the page of the markup test.
    entries[name] = document;
    return entries;
}

// Using a budget up in earnest takes seconds and hundreds of megabytes, so these tests begin near its end.
struct PoorPackage : Package {
    explicit PoorPackage(const Entries& entries) : Package(entries) { leave(kLittle); }

    // Taking nothing changes nothing and returns what remains.
    int64_t left() { return budget->take(0); }
    // Takes the difference between what remains and what should remain. With 1,000,000 left,
    // leave(200'000) takes 800,000. Asking for more than is left takes a negative amount and so
    // gives bytes back, which some tests use to refill the budget.
    void leave(int64_t bytes) { budget->take(left() - bytes); }
    // An exception from one reading skips those after it, so a caller sees the first failure only.
    void readAll() {
        firstSection().readDescriptor();
        firstSection().getContentDefinition();
        firstSection().getObjectDefinition();
    }

    // Any extracted stream leads to the budget of the package. The pointer shares ownership
    // because the stream itself is gone at the end of this line. As a member it is set before the
    // constructor's body runs, which calls leave.
    const std::shared_ptr<Budget> budget = reader.extract(u"sheet")->budget();
};

// Each case builds a document from before, many times piece, and after. The number tooMany is a
// count that must be refused when kLittle bytes remain.
TEST(Budget, RefusesEveryKindOfPlenty) {
    const struct {
        const char *entry, *before, *piece, *after;
        int tooMany;
    } cases[] = {
        {"manifest.xml",
         "<Manifest><Sections><Section type='com.rovuzoda.dwf.ePlot'><Toc>"
         "<Resource role='descriptor' href='sheet'/></Toc></Section>",
         "<Section/>", "</Sections></Manifest>", 100},
        {"sheet", "<Page><Resources>", "<Resource/>", "</Resources></Page>", 150},
        {"sheet", "<Page><Properties>", "<Property/>", "</Properties></Page>", 500},
        {"sheet", "<Page><Properties><Property value='", "text", "'/></Properties></Page>", 10'000},
        {"sheet", "<Page><Resources><Resource contentIds='", "c ", "'/></Resources></Page>", 2000},
        {"sheet", "<Unknown>", "<a/>", "</Unknown>", 10'000},
        {"sheet", "<Page>", "    ", "</Page>", 60'000},
        {"content", "<Content><Entities>", "<Entity/>", "</Entities></Content>", 300},
        {"instances", "<SectionContent><Instances>", "<Instance id='1' renderableRef='f'/>",
         "</Instances></SectionContent>", 600},
        // Each of the two readings would fit.
        {"objects", "<ObjectDefinition><Instances>", "<Instance/>", "</Instances></ObjectDefinition>", 120},
    };
    for (const auto& [entry, before, piece, after, tooMany] : cases) {
        // A tenth of the count has to pass, so the test fails both when a piece costs too little
        // and when it costs far too much. Ten sections are read, for example, and a hundred are
        // refused.
        for (const int count : {tooMany / 10, tooMany}) {
            PoorPackage package(entriesWith(entry, before + repeated(piece, count) + after));
            EXPECT_EQ(failureOf([&] { package.readAll(); }), count == tooMany ? kRefusal : "") << before << piece;
        }
    }
}

TEST(Budget, IsOneForAllDocuments) {
    const std::string section =
        "<Section type='com.rovuzoda.dwf.ePlot'><Toc><Resource role='descriptor' href='sheet'/></Toc></Section>";
    // Both sections point to this sheet. Its 200 properties fit into the budget once, but not a
    // second time.
    Entries entries =
        entriesWith("sheet", "<Page><Properties>" + repeated("<Property/>", 200) + "</Properties></Page>");
    entries["manifest.xml"] = "<Manifest><Sections>" + section + section + "</Sections></Manifest>";
    PoorPackage package(entries);

    std::vector<std::string> failures;
    for (DWFSection* sheet : package.reader.getManifest()->getSections())
        failures.push_back(failureOf([&] { sheet->readDescriptor(); }));
    // The second reading fails although it is the same document, which shows that the sections
    // draw on one budget and do not start afresh.
    EXPECT_THAT(failures, testing::ElementsAre("", kRefusal));
}

TEST(Budget, DoesNotWearOutWhileAPackageIsViewed) {
    PoorPackage package(entriesWith("instances", instancesDocument("<Instance id='1' renderableRef='f'/>")));
    // Reads everything, unloads the instances and then the content, and returns what is left of
    // the budget.
    const auto view = [&] {
        package.readAll();
        DWFContent& content = *package.reader.getManifest()->getContentManager()->getContent(u"c");
        EXPECT_TRUE(content.unloadResourceInstances(u"i", true));
        EXPECT_TRUE(content.unload(true));
        return package.left();
    };
    // The first view may keep things that stay loaded, so its result is the baseline and not
    // kLittle. A second view has to give back all that it takes.
    const int64_t afterFirst = view();
    EXPECT_EQ(view(), afterFirst);
}

TEST(Budget, DropsPresentationsBeforeTheSheets) {
    // Only kLittle above half of the budget is left when the manifest is asked for. Ten nodes fit
    // into that and the presentation stays; a thousand do not, and it is dropped without an
    // exception.
    for (const int nodes : {10, 1000}) {
        PoorPackage package(entriesWith(
            "tour", presentationsDocument("<Presentation><Views><View><Nodes>" + repeated("<Node/>", nodes) +
                                          "</Nodes></View></Views></Presentation>")));
        package.leave(package.budget->total() / 2 + kLittle);
        EXPECT_EQ(package.reader.getManifest()->getContentPresentations()->presentationCount(), nodes == 10 ? 1u : 0u);
        // Presentations may not reach into the lower half of the budget, which remains for the
        // sheets. That is why readAll succeeds in both rounds.
        EXPECT_GE(package.left(), package.budget->total() / 2);
        EXPECT_EQ(failureOf([&] { package.readAll(); }), "");
    }
}

// Repeats the pattern and puts the number of the round in place of each '#'. For "<a id='#'/>" and
// a count of 2 the result is "<a id='0'/><a id='1'/>".
std::string numbered(const std::string& pattern, int count) {
    std::string all;
    for (int n = 0; n < count; ++n) {
        std::string piece = pattern;
        // Searches from the start again after each replacement. This ends because the digits put
        // in never contain a '#'.
        for (size_t at; (at = piece.find('#')) != piece.npos;) piece.replace(at, 1, std::to_string(n));
        all += piece;
    }
    return all;
}

// Copies sheets, contents and presentations. Returns the failure.
std::string copyTo(const DWFFile& file, DWFPackageReader& reader) {
    DWFXPackageWriter writer(file);
    writer.requestContentMerge(DWFPackageWriter::eGather);
    for (DWFSection* section : reader.getManifest()->getSections()) writer.addSection(section);
    for (auto* presentation : reader.getManifest()->getContentPresentations()->getPresentations())
        writer.addPresentation(presentation, false);
    // Only the writing is caught; an exception while the parts are being added would end the test.
    return failureOf([&] { testing_support::write(writer); });
}

TEST(Budget, SufficesToCopyWhatItSufficesToRead) {
    constexpr int kObjects = 55;
    Entries entries =
        entriesWith("content", contentDocument("<Entities><Entity id='e'/></Entities><Objects>" +
                                               numbered("<Object id='#' entityRef='e'><Property name='a' value='v'/>"
                                                        "<Property name='b' value='#'/></Object>",
                                                        kObjects) +
                                               "</Objects>"));
    // The numbers run from 0 to 54, and instance i0 refers to object 0, i1 to object 1 and so on.
    entries["instances"] = instancesDocument(numbered("<Instance id='i#' renderableRef='#'/>", kObjects));
    // The budget is filled up again for the manifest and then cut back to kLittle, so only the
    // documents that readAll reads have to fit into the small amount.
    PoorPackage package(entries);
    package.leave(package.budget->total());
    package.reader.getManifest();
    package.leave(kLittle);
    package.readAll();

    const testing_support::Scratch folder;
    const DWFFile copy((folder / "copy.dwfx").string());
    package.leave(kLittle / 10);
    // Writing starts with 20,000 bytes left, a tenth of what the reading began with, and still has
    // to succeed.
    EXPECT_EQ(copyTo(copy, package.reader), "");
    DWFPackageReader reader(copy);
    DWFSection& sheet = *reader.getManifest()->getSections()->get();
    sheet.readDescriptor();
    DWFContent& content = *sheet.getContentDefinition()->get();
    // The last instance leads to the last object, whose property b holds its own number. Finding
    // 54 there shows that the copy reaches to the end and that its references still match.
    EXPECT_EQ(content.findInstance(u"i54")->renderable()->findProperty(u"b")->value(), u"54");
}

TEST(Budget, PresentationsAreCopiedWholeOrTheWriterRefuses) {
    const testing_support::Scratch folder;
    const DWFFile copy((folder / "copy.dwfx").string());
    // A file already stands where the copy will go, so the test can tell whether a refused write
    // touches it.
    testing_support::writeFile(folder / "copy.dwfx", "precious");
    // The number goes into the id and into the last row of the matrix, so no two instances are
    // alike.
    const std::string placed =
        "<InstanceAttributes id='#'><ModellingMatrix elements='0.70710678118654757 0.70710678118654757 0 0 "
        "-0.70710678118654757 0.70710678118654757 0 0 0 0 1 0 # # # 1'/><InstanceVisibility state='on'/>"
        "</InstanceAttributes>";
    // The large count comes first, since the file holds its first content only until a copy
    // succeeds.
    for (const int instances : {1000, 100}) {
        PoorPackage package(entriesWith(
            "tour", presentationsDocument("<Presentation><Views><View><Nodes><ModelViewNode id='n'><ModelScene>" +
                                          numbered(placed, instances) +
                                          "</ModelScene></ModelViewNode></Nodes></View></Views></Presentation>")));
        package.leave(package.budget->total() / 2 + kLittle);
        const std::string failure = copyTo(copy, package.reader);
        if (instances == 1000) {
            // The presentations were dropped while reading. The writer refuses to make a copy that
            // silently lacks them, and does so before it changes the existing file.
            EXPECT_THAT(failure, testing::StartsWith("DWFUnexpectedException: The presentations of its package"));
            EXPECT_EQ(testing_support::readFile(folder / "copy.dwfx"), "precious");
            // The package began with kLittle above the half. At least half of that must still be
            // there, so the bytes taken for the dropped presentations have been given back.
            EXPECT_GT(package.left(), package.budget->total() / 2 + kLittle / 2) << "what was dropped takes nothing";
            package.reader.getManifest()->provideContentPresentations(new DWFPackageContentPresentations);
            // With an empty set in place of the dropped one, the same package can be copied.
            EXPECT_EQ(copyTo(copy, package.reader), "");
        } else {
            EXPECT_EQ(failure, "");
            EXPECT_EQ(DWFPackageReader(copy).getManifest()->getContentPresentations()->presentationCount(), 1u);
        }
    }
}

TEST(Budget, PaysForAllThatAModelViewKeepsOrWritesAgain) {
    const auto instance = [](const std::string& id, const std::string& changes) {
        return "<ModelViewNode><InstanceAttributes id='" + id + "'>" + changes +
               "</InstanceAttributes></ModelViewNode>";
    };
    // Each case pairs a function that builds the nodes for a given count with the count at which
    // the presentation must be dropped. What grows differs: elements, namespace declarations,
    // attributes, or the length of one string.
    const std::pair<std::function<std::string(int)>, int> cases[] = {
        {[](int n) { return repeated("<ModelViewNode/>", n); }, 120},
        {[&](int n) { return "<ModelViewNode" + numbered(" xmlns:p#='v'", n) + "/>"; }, 1500},
        {[&](int n) { return instance("i", "<Color><UserAttributes" + numbered(" p:a#='v'", n) + "/></Color>"); },
         1500},
        {[&](int n) {
             // Here the id grows and not the number of elements. There are 40 changes beneath it,
             // so 2,000 letters amount to 80,000 if each change carries the id.
             return instance(repeated("i", n), repeated("<DisplayMode mode='Edges'/><InstanceVisibility/>", 20));
         },
         2000},
        {[&](int n) {
             // The namespace is declared once, on the outer node, but 20 attributes beneath it use
             // the prefix. Repeating 2,000 letters for each of them makes 40,000.
             return "<Node xmlns:p='" + repeated("u", n) + "'>" +
                    instance("i", repeated("<Color><UserAttributes p:a='v'/></Color>", 20)) + "</Node>";
         },
         2000},
    };
    for (const auto& [nodes, tooMany] : cases) {
        for (const int count : {tooMany / 10, tooMany}) {
            PoorPackage package(
                entriesWith("tour", presentationsDocument("<Presentation><Views><View><Nodes>" + nodes(count) +
                                                          "</Nodes></View></Views></Presentation>")));
            package.leave(package.budget->total() / 2 + kLittle);
            // Running out shows as a missing presentation and not as an exception. The message
            // prints the nodes for a count of one, to keep the output short.
            EXPECT_EQ(package.reader.getManifest()->getContentPresentations()->presentationCount() == 0,
                      count == tooMany)
                << nodes(1);
        }
    }
}

TEST(Budget, PaysForTheMarkupThatIsCopiedOutOfAPage) {
    const std::string canvas = "<Canvas Name='" + std::string(DWFXXML::kInternalIDPrefix) + "1'>";
    const auto extract = [](const std::string& page, int64_t left) {
        // The manifest does not name this entry, so it is extracted by its own name and handed
        // straight to the extractor.
        PoorPackage package(entriesWith("page", page));
        package.leave(left);
        return failureOf(
            [&] { DWFXFixedPageResourceExtractor(package.reader.extract(u"page").release(), true).parse(); });
    };
    const auto pageOf = [&](const std::string& declaration, const std::string& content) {
        return "<FixedPage xmlns:x='" + declaration + "'>" + canvas + content + "</Canvas></FixedPage>";
    };

    // A quotation mark grows to six bytes.
    EXPECT_EQ(extract(pageOf("x", "<Path Data='" + repeated("1", 100'000) + "'/>"), 2 * kLittle), "");
    // The 100,000 quotation marks become 600,000 bytes, more than the 400,000 that are left, while
    // as many digits fit.
    EXPECT_EQ(extract(pageOf("x", "<Path Data='" + repeated("\"", 100'000) + "'/>"), 2 * kLittle), kRefusal);
    // Each of these elements needs the declaration again.
    EXPECT_EQ(extract(pageOf(repeated("n", 80), repeated("<x:a/>", 30'000)), 1 << 30), "");
    // Repeating 100,000 letters for 30,000 elements would make 3,000,000,000 bytes; the 80 letters
    // above make only 2,400,000. The failure expected is that of a limit on the markup itself, not
    // kRefusal.
    EXPECT_EQ(extract(pageOf(repeated("n", 100'000), repeated("<x:a/>", 30'000)), 1 << 30),
              "DWFOverflowException: The markup of the page is too large");
}

TEST(Inheritance, VisitsASharedSetOnce) {
    // Counts how often a search reaches the set. It never finds anything, so a search cannot stop
    // early and has to walk everything it can reach.
    struct CountingSet : DWFPropertySet {
        using DWFPropertySet::findProperty;
        DWFProperty* findProperty(const DWFString&, const DWFString&) override { return ++visits, nullptr; }
        IteratorPtr<DWFProperty*> getProperties(const DWFString&) override { return ++visits, nullptr; }
        // The method is const, which is why the counter is mutable.
        const DWFString& id() const override { return ++visits, DWFString::Empty(); }
        mutable int visits = 0;
    } first, last;
    first.referencePropertySet(&last);

    std::string classes;
    // Each class refers to the next, and the last one to an id that no class has.
    for (int i = 0; i < 100; ++i)
        classes += "<Class id='" + std::to_string(i) + "' classRefs='" + std::to_string(i + 1) + "'/>";
    Package package(entriesWith("content", contentDocument("<Classes>" + classes + "</Classes>")));
    DWFContent& content = *package.reader.getManifest()->getContentManager()->getContent(u"c");
    content.load();
    // With this, the first set can be reached from each of the 100 classes, and the last set
    // through it.
    for (int i = 0; i < 100; ++i) content.findClass(std::to_string(i))->referencePropertySet(&first);

    DWFClass& heir = *content.findClass(u"0");
    EXPECT_EQ(heir.findProperty(u"absent", {}, true), nullptr);
    EXPECT_EQ(heir.getAllProperties(u"absent", true), nullptr);
    EXPECT_EQ(heir.findInheritedPropertySet(u"absent", DWFPropertySet::eID), nullptr);
    // Three searches ran and each may ask the last set once. A walk that followed every path would
    // come here 100 times per search.
    EXPECT_EQ(last.visits, 3);
}

// Builds a chain 100,000 nodes deep and destroys its root. A destructor that called itself for
// each level could exhaust the stack. The add function has to hand the child over to the parent,
// since nothing here deletes it.
template <class Node>
void deleteDeepTree(void (*add)(Node& parent, Node* child)) {
    struct Leaf : Node {
        explicit Leaf(bool& dead) : dead(dead) {}
        ~Leaf() override { dead = true; }
        bool& dead;
    };
    // Declared outside the block, because the leaf writes to it while the tree is being destroyed.
    bool dead = false;
    {
        Node root;
        Node* last = &root;
        for (int depth = 0; depth < 100'000; ++depth) {
            Node* const child = new Node;
            // The exchange returns the old end of the chain as the parent and makes the child the
            // new end.
            add(*std::exchange(last, child), child);
        }
        // The leaf hangs at the very bottom, so its destructor runs only if the deletion gets all
        // the way down.
        add(*last, new Leaf(dead));
    }
    EXPECT_TRUE(dead);
}

TEST(DeepTrees, AreDeletedWithoutRecursion) {
    // The node type is named because it cannot be deduced from a lambda. Without captures, the
    // lambda converts to the function pointer that is asked for.
    deleteDeepTree<DWFContentPresentationNode>([](auto& parent, auto* child) { parent.addChild(child); });
    deleteDeepTree<DWFBookmark>([](auto& parent, auto* child) { parent.addChildBookmark(child); });
    deleteDeepTree<DWFPropertySet>([](auto& parent, auto* child) { parent.addPropertySet(child); });
}

// It is made before the string pool and the memory manager are, and uses both when it dies.
struct StaticUser {
    ~StaticUser() {
        // A property that can no longer be found ends the process with abort, which the death test
        // tells apart from exit code 0.
        if (!properties.properties().empty() && !properties.findProperty(u"a name of some length")) std::abort();
    }
    DWFPropertyContainer properties;
};

TEST(StaticObjects, MayHoldPropertiesUntilTheEnd) {
    // In this style the child process starts the test program anew, so its static objects are not
    // those that earlier tests have already set up.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto run = [] {
        // Static objects are destroyed in the reverse order of their construction. This one is
        // made before the first string is, so it outlives what the strings bring into being.
        static StaticUser user;
        user.properties.addProperty(u"a name of some length", u"value");
        // std::exit runs the destructors of static objects, which is the part under test.
        std::exit(0);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace DWFPackaging::test

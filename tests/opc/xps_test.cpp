/*
 * Checks the XPS side of packages in two halves. The first builds documents, sequences and
 * packages in memory and looks at the order of their parts, at who owns them and at the XML they
 * produce. The second feeds XML to the resource extractors through the two helpers below and
 * compares the URIs or the page content that come out.
 */
#include <gmock/gmock.h>

#include "dwf/xps/Package.h"
#include "dwf/xps/ResourceExtractors.h"
#include "tests/opc/parts.h"

namespace {

using namespace DWFCore;
using namespace DWFPackaging;
using namespace testing_support;

// Writes no content of its own, since these tests need just the path and the size of a page.
struct BlankPage : XPSFixedPage {
    explicit BlankPage(const DWFString& path, double width = 0, double height = 0) {
        setPath(path);
        setSize(width, height);
    }
    void serializeXML(DWFXMLSerializer&) override {}
};

// The URIs can be asked for after parse, which reads the whole stream, so the order of these calls
// matters.
template <class Extractor>
Texts urisIn(std::string xml) {
    Extractor extractor(newStream(std::move(xml)), true);
    extractor.parse();
    Texts uris;
    for (const DWFString& uri : extractor.resourceURIs()) uris.push_back(uri.utf8());
    return uris;
}

std::string contentOf(std::string page) {
    XPSFixedPageResourceExtractor extractor(newStream(std::move(page)), true);
    extractor.parse();
    return bytesOf(extractor.getFixedPageStream());
}

// The letter page is handed over with true and made with new, whereas the pages on the stack are
// passed with false so that the document does not delete them.
TEST(XPSFixedDocument, ListsItsLivingPagesInOrder) {
    XPSFixedDocument document;
    auto* letter = new BlankPage(u"/letter", 816, 1056);
    BlankPage sizeless(u"/sizeless"), stranger(u"/stranger");
    EXPECT_TRUE(document.addFixedPage(letter, true));
    EXPECT_FALSE(document.addFixedPage(letter, true));
    // The second argument names the page to insert before. One that is not in the document makes
    // the call fail, while null puts the page at the front, as the expected XML shows.
    EXPECT_FALSE(document.insertFixedPage(&sizeless, &stranger, false));
    EXPECT_TRUE(document.insertFixedPage(&sizeless, nullptr, false));
    {
        // Leaves the document by itself when the block ends, so its address must not turn up in
        // the listing below.
        BlankPage dying(u"/dying");
        document.addFixedPage(&dying, false);
    }

    EXPECT_EQ(bodyOf(document.getInputStream()),
              R"(<FixedDocument xmlns="http://schemas.microsoft.com/xps/2005/06">)"
              R"(<PageContent Source="/sizeless/FixedPage.fpage"/>)"
              R"(<PageContent Source="/letter/FixedPage.fpage" Width="816" Height="1056"/></FixedDocument>)");
    EXPECT_EQ(document.findFixedPage(u"/letter/FixedPage.fpage"), letter);
    EXPECT_TRUE(document.removeFixedPage(&sizeless));
    EXPECT_FALSE(document.removeFixedPage(&sizeless));
    // The letter page is still in the document here, so listing a page does not create a
    // relationship.
    EXPECT_EQ(document.relationshipCount(), 0u);
}

TEST(XPSPackage, HandsBackTheSequenceThatIsReplaced) {
    XPSPackage package;
    auto* first = new XPSFixedDocumentSequence;
    EXPECT_EQ(package.setFixedDocumentSequence(first, true), nullptr);
    EXPECT_EQ(linksOf(package).back(), "fixedrepresentation FixedDocumentSequence.fdseq");

    // Replacing the sequence gives the old one back without an owner, even though the package had
    // been given ownership, so the caller must delete it.
    const std::unique_ptr<XPSFixedDocumentSequence> former(package.setFixedDocumentSequence(nullptr, false));
    EXPECT_EQ(former.get(), first);
    EXPECT_EQ(former->owner(), nullptr);
    EXPECT_EQ(package.relationshipCount(), 1u);
}

TEST(XPSExtractors, CollectReferencesAsTheyAreSpelled) {
    XPSFixedDocumentSequence sequence;
    // Added in reverse alphabetical order, to show that the sequence keeps the order of addition.
    for (const char* folder : {"/b", "/a"}) {
        auto* document = new XPSFixedDocument;
        document->setPath(folder);
        sequence.addFixedDocument(document, true);
    }
    EXPECT_EQ(urisIn<XPSDocRefResourceExtractor>(bytesOf(sequence.getInputStream())),
              (Texts{"/b/FixedDocument.fdoc", "/a/FixedDocument.fdoc"}));
    // Sources count on PageContent elements alone, and a repeated one is reported twice rather
    // than merged.
    EXPECT_EQ(urisIn<XPSFixedDocumentResourceExtractor>(
                  R"(<d><PageContent Source="1"/><PageContent/><x Source="2"/><PageContent Source="1"/></d>)"),
              (Texts{"1", "1"}));
    // Of the three targets only the one that ends in .odttf is taken for a font.
    EXPECT_EQ(urisIn<XPSFontResourceExtractor>(R"(<r><Relationship Target="/R/a.odttf"/>)"
                                               R"(<Relationship Target="/R/b.ttf"/><Relationship Target="x"/></r>)"),
              Texts{"/R/a.odttf"});
}

// Font URIs shrink to their last segment, while a slash in Text stays. A prefix declared on the
// page is declared again on the outermost element that uses it: x:c gets it and x:d inherits it,
// but an element with its own x keeps that one.
TEST(XPSExtractors, PageContentStandsOnItsOwn) {
    const std::pair<const char*, const char*> cases[] = {
        {R"(<FixedPage a="1"> <Glyphs FontUri="/R/F/a.odttf" Text="/&lt;"/><Glyphs FontUri="b.odttf"/></FixedPage>)",
         R"(<Glyphs FontUri="a.odttf" Text="/&lt;"/><Glyphs FontUri="b.odttf"/>)"},
        {"<FixedPage/>", ""},
        {"<FixedPage><a><FixedPage/></a><b/></FixedPage>", "<a><FixedPage/></a><b/>"},
        {"<Other><FixedPage><a/></FixedPage></Other>", "(no stream)"},
        {R"(<FixedPage xmlns:x="u"><FixedPage.Resources><a x:Key="k"/></FixedPage.Resources></FixedPage>)",
         R"(<Canvas.Resources><a x:Key="k" xmlns:x="u"/></Canvas.Resources>)"},
        {R"(<FixedPage xmlns:x="u"><a xmlns:x="v"><x:b/></a><x:c><x:d/></x:c></FixedPage>)",
         R"(<a xmlns:x="v"><x:b/></a><x:c xmlns:x="u"><x:d/></x:c>)"},
    };
    for (const auto& [page, content] : cases) EXPECT_EQ(contentOf(page), content);
    EXPECT_THROW(contentOf("<FixedPage><a></FixedPage>"), DWFIOException);
    EXPECT_THROW(XPSFixedPageResourceExtractor(nullptr, false).parse(), DWFIllegalStateException);
}

}  // namespace

/*
 * Checks how a manifest is read, kept in memory, searched and written again. Most tests put a
 * small package together from text, let the package reader parse it and compare titles or the XML
 * that is written from the result. Others build a manifest directly, to follow sections and
 * content managers through renaming, deletion and changes of owner. Filters derived from the
 * manifest reader show which elements are handed over and who keeps them.
 */
#include <gtest/gtest.h>

#include "dwf/package/SectionKinds.h"
#include "dwf/package/content/ContentManager.h"
#include "tests/package/packages.h"

namespace DWFPackaging::test {
namespace {

// Holds duplicates and strays on purpose. Of the two object ids and of the two interfaces with id
// 2 the first wins, the title with the ePlot prefix does not replace the plain one, and the
// dependency is dropped.
const std::string kManifest = R"(
<dwf:Manifest version="6.01" dwf:objectId="M" objectId="second">
  <Dependencies><Dependency href="dropped"/></Dependencies>
  <Properties><Property name="b" value="1" category="x"/><Property name="z" value="2"/></Properties>
  <Interfaces><Interface objectId="2" name="kept"/><Interface objectId="2" name="no"/><Interface objectId="1"/></Interfaces>
  <Sections>
    <Section type="com.rovuzoda.dwf.ePlot" name="twice" title="A" ePlot:title="no">
      <Source eModel:href="h" provider="p" objectId="o"/>
      <Toc><Resource role="descriptor" mime="text/xml" href="a/d.xml"/></Toc>
    </Section>
    <Section type="future" name="other" title="B"/>
    <Section type="com.rovuzoda.dwf.ePlot" name="twice" title="C"/>
    <Section type="com.rovuzoda.dwf.ePlotGlobal" title="G"/>
  </Sections>
</dwf:Manifest>)";

std::string titles(const std::unique_ptr<DWFManifest::SectionIterator>& sections) {
    return listed(sections, &DWFSection::title);
}

// The global section G is kept apart from the ordinary ones, so it is absent from the first list.
TEST(Manifest, FindsSectionsInDocumentOrder) {
    Package package(Entries{{"manifest.xml", kManifest}});
    DWFManifest& manifest = *package.reader.getManifest();
    EXPECT_EQ(titles(manifest.getSections()), "A B C");
    EXPECT_EQ(titles(manifest.getGlobalSections()), "G");
    EXPECT_EQ(titles(manifest.findSectionsByType(DWFXML::SectionType::EPlot)), "A C");
    // Two sections are called twice, titled A and C, and the lookup by name gives the one that
    // came last.
    EXPECT_EQ(manifest.findSection(u"twice")->title(), u"C");
    EXPECT_EQ(manifest.findSection(u"other")->contentManager(), manifest.getContentManager());
    // An unknown type gives an empty iterator instead of null, and the failure comes from asking
    // that iterator for an element.
    EXPECT_EQ(failureOf([&] { manifest.findSectionsByType(u"none")->get(); }),
              "DWFDoesNotExistException: No more elements");
}

TEST(Manifest, WritesWhatItKeptAndReadsThatBackEqual) {
    const std::string rest = R"(><dwf:Source/><dwf:Toc/></dwf:Section>)";
    const std::string expected =
        R"(<dwf:Manifest xmlns:dwf="DWF-Manifest:6.0" version="6.0" objectId="M"><dwf:Interfaces>)"
        R"(<dwf:Interface objectId="1"/><dwf:Interface objectId="2" name="kept"/></dwf:Interfaces><dwf:Properties>)"
        R"(<dwf:Property name="z" value="2"/><dwf:Property name="b" value="1" category="x"/></dwf:Properties>)"
        R"(<dwf:Sections><dwf:Section type="com.rovuzoda.dwf.ePlotGlobal" title="G")" +
        rest +
        R"(<dwf:Section type="com.rovuzoda.dwf.ePlot" name="twice" title="A">)"
        R"(<dwf:Source provider="p" href="h" objectId="o"/><dwf:Toc>)"
        R"(<dwf:Resource role="descriptor" mime="text/xml" href="a/d.xml"/></dwf:Toc></dwf:Section>)"
        R"(<dwf:Section type="future" name="other" title="B")" +
        rest + R"(<dwf:Section type="com.rovuzoda.dwf.ePlot" name="twice" title="C")" + rest +
        "</dwf:Sections></dwf:Manifest>";
    // The second round reads the expected text itself, so a difference there means that something
    // was lost or reordered between writing and reading.
    for (const std::string& document : {kManifest, expected})
        EXPECT_EQ(written(*Package(Entries{{"manifest.xml", document}}).reader.getManifest(), kInManifest), expected);

    // A manifest without an interface cannot be written, so code that builds one by hand has to
    // add an interface first.
    DWFManifest empty(u"id");
    EXPECT_EQ(failureOf([&] { written(empty, kInManifest); }),
              "DWFDoesNotExistException: There must be at least one document interface");
}

// In these three documents a Section is missing, misspelled or not directly inside the Sections of
// the root, so the manifest must end up without sections.
TEST(Manifest, IgnoresElementsOutOfPlace) {
    const std::string inner = R"(<Source href="h"/><Toc><Resource href="r"/></Toc>)";
    const std::string section = "<Section>" + inner + "</Section>";
    for (const std::string& document :
         {"<Manifest><Sections><Other>" + inner + "</Other><section/><Property/></Sections></Manifest>",
          "<Manifest><Properties>" + section + "<Property>" + inner + "</Property></Properties></Manifest>",
          "<Manifest>" + section + "<Other><Sections>" + section + "</Sections></Other></Manifest>"})
        EXPECT_FALSE(Package(Entries{{"manifest.xml", document}}).reader.getManifest()->getSections()->valid());

    // A Resource counts one level deeper, inside a child of the section, whatever that child is
    // called. So r is listed while shallow, which sits directly in the section, is not.
    Package package(Entries{{"manifest.xml", R"(<Manifest><Presentations href="broken"><Child/></Presentations>)"
                                             R"(<Sections><Section><Resource href="shallow"/><Any><Resource href="r"/>)"
                                             R"(<GraphicResource href="g"/></Any></Section></Sections></Manifest>)"},
                            {"broken", "<Presentations"}});
    EXPECT_EQ(listed(package.firstSection().resources(), &DWFResource::href), "r");
    // The part named by href is malformed, yet reading the manifest succeeds and the presentations
    // object still exists.
    EXPECT_NE(package.reader.getManifest()->getContentPresentations(), nullptr);
}

// The prefix q is free to choose, but the namespace bound to it is not: the first URI is accepted
// and the second is refused with an error that names the root element.
TEST(Manifest, IsKnownByItsRootWhateverThePrefix) {
    const std::string sections = "<q:Sections><q:Section name='S'/></q:Sections>";
    for (const char* xmlns : {"DWF-Manifest:6.0", "urn:other"}) {
        Package package(Entries{
            {"manifest.xml", "<q:Manifest xmlns:q='" + std::string(xmlns) + "'>" + sections + "</q:Manifest>"}});
        EXPECT_EQ(failureOf([&] { EXPECT_EQ(package.firstSection().name(), u"S"); }),
                  xmlns[0] == 'D' ? "" : "DWFUnexpectedException: The document is not a manifest [q:Manifest]");
    }
}

TEST(Manifest, KeepsTheFirstContentOfAnId) {
    Package package(Entries{{"manifest.xml", R"(<Manifest><Contents><Content contentId="C" href="first"/>)"
                                             R"(<Content contentId="C" href="second"/></Contents></Manifest>)"}});
    // The second Content has the same id and is ignored, in contrast to sections of the same name,
    // where the last one is found.
    EXPECT_EQ(package.reader.getManifest()->getContentManager()->getContent(u"C")->getHRef(), u"first");
}

// Keeps the sections for itself.
struct SectionThief : DWFManifestReader {
    using DWFManifestReader::DWFManifestReader;

    // Both records the call and changes the result, so a test can see from either side whether the
    // reader asked.
    double provideVersion(double) override { return version = 9; }
    // Takes ownership and returns null, which tells the caller that there is no section left to
    // keep.
    DWFSection* provideSection(DWFSection* section) override {
        sections.emplace_back(section);
        return nullptr;
    }

    double version = 0;
    std::vector<std::unique_ptr<DWFSection>> sections;
};

// The filter gets four sections, the global one included, and the manifest none. What the filter
// does not intercept, such as properties, still arrives, and the manifest forgets the filter once
// reading is done.
TEST(ManifestReader, AFilterServesForOneReading) {
    Package package(Entries{{"manifest.xml", kManifest}});
    SectionThief filter;
    DWFManifest& manifest = *package.reader.getManifest(&filter);
    EXPECT_EQ(manifest.version(), 9);
    EXPECT_EQ(titles(manifest.getSections()), "");
    EXPECT_EQ(filter.sections.size(), 4u);
    EXPECT_NE(manifest.findProperty(u"z"), nullptr);
    EXPECT_EQ(manifest.getFilter(), nullptr);
}

// The same reader is used after two failed documents. The count of 4 matches the sections of
// kManifest, so the unfinished section of the first failure was not delivered and no state was
// carried over. The version stays 0 because the flags ask for sections alone.
TEST(ManifestReader, GetsOnlyWhatItAsksForAlsoAfterAFailure) {
    SectionThief reader(nullptr, SectionThief::eProvideSections);
    EXPECT_THROW(parse(reader, "<Manifest><Sections><Section><Toc>"), DWFIOException);
    EXPECT_THROW(parse(reader, "<Other/>"), DWFUnexpectedException);
    Package(Entries{{"manifest.xml", kManifest}}).reader.getManifest(reader);
    EXPECT_EQ(reader.sections.size(), 4u);
    EXPECT_EQ(reader.version, 0);
}

TEST(Manifest, FollowsSectionsThatAreRenamedOrDeleted) {
    DWFManifest manifest(u"id");
    DWFSection* const first = manifest.provideSection(new DWFSection(u"t", u"same", u"1", nullptr));
    DWFSection* const second = manifest.provideSection(new DWFSection(u"t", u"same", u"2", nullptr));
    DWFSection* const third = manifest.provideSection(new DWFSection(u"t", u"same", u"3", nullptr));
    // Providing a section again neither duplicates it nor moves it to the end, as the final list
    // of 2 and 3 shows.
    manifest.provideSection(second);
    delete first;
    EXPECT_EQ(manifest.findSection(u"same"), third);
    third->rename(u"new");
    // Renaming puts the type and an underscore before the new name, so type t and name new are
    // found as t_new. The old name then leads to the second section again.
    EXPECT_EQ(manifest.findSection(u"t_new"), third);
    EXPECT_EQ(manifest.findSection(u"same"), second);
    EXPECT_EQ(titles(manifest.getSections()), "2 3");
}

TEST(Manifest, LendsItsContentManagerToASectionOfAnother) {
    auto owner = std::make_unique<DWFManifest>(u"owner");
    DWFSection* const section = owner->provideSection(new DWFSection);
    {
        DWFManifest borrower(u"borrower");
        // The section stays the property of the first manifest. The borrower merely replaces its
        // content manager for as long as the borrower lives.
        borrower.provideSection(section);
        EXPECT_EQ(section->contentManager(), borrower.getContentManager());
    }
    EXPECT_EQ(section->contentManager(), owner->getContentManager());
    // Renaming informs the manifests that hold the section, so it must work after one of them is
    // gone.
    section->rename(u"after");

    DWFManifest survivor(u"survivor");
    survivor.provideSection(section);
    // Deletes the section along with its owner, and the survivor must drop its pointer to it.
    owner.reset();
    EXPECT_FALSE(survivor.getSections()->valid());
}

// The lent manager lives on the stack, so the manifest would crash if it deleted it when another
// one is attached.
TEST(Manifest, DeletesOnlyAContentManagerThatItOwns) {
    DWFManifest manifest(u"id");
    DWFSection* const section = manifest.provideSection(new DWFSection);
    DWFContentManager lent(nullptr);
    manifest.attachContentManager(&lent, false, true);
    EXPECT_EQ(section->contentManager(), &lent);

    auto* const given = new DWFContentManager(nullptr);
    manifest.attachContentManager(given, true, true);
    // Attaching the owned manager a second time must not delete it as if it were being replaced.
    manifest.attachContentManager(given, true, true);
    EXPECT_EQ(section->contentManager(), given);
    // Deleting the manager from outside clears the pointers in the manifest and in its section.
    // With no manager left, content that is provided is dropped and null comes back.
    delete given;
    EXPECT_EQ(manifest.getContentManager(), nullptr);
    EXPECT_EQ(section->contentManager(), nullptr);
    EXPECT_EQ(manifest.provideContent(new DWFContent(&lent, u"dropped")), nullptr);
}

}  // namespace
}  // namespace DWFPackaging::test

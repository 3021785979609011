/*
 * Builds small packages in memory, has their section descriptors read, and compares the sections
 * with the XML they write back. packageWith wraps a descriptor in a manifest, the reader finds the
 * section there, readDescriptor parses the entry into it, and written turns it into text again;
 * other tests parse text straight into a section. The XML pieces are joined into one document per
 * kind, so their attributes and elements must stand in the order in which the writer puts them.
 * Recorder takes the place of a reader or a filter and notes which calls arrive.
 */
#include <gmock/gmock.h>

#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "tests/package/packages.h"

namespace DWFPackaging::test {
namespace {

using testing::HasSubstr;
using testing::Not;

// Starts the search over at the beginning after each replacement, so by must not contain mark, or
// the loop would not end. An empty by deletes the marks, which gives elements without a prefix.
std::string replaced(std::string text, char mark, const std::string& by) {
    for (size_t at; (at = text.find(mark)) != text.npos;) text.replace(at, 1, by);
    return text;
}

// One section, whose manifest entry lists the descriptor and a page.
Package packageWith(const std::string& type, const std::string& descriptor) {
    // The manifest lists both the descriptor d and the page p, so the page can be found and read
    // even when the descriptor is broken.
    return Package(
        Entries{{"manifest.xml", R"(<Manifest><Sections><Section name="S" type="com.rovuzoda.dwf.)" + type +
                                     R"("><Toc><Resource role="descriptor" href="d"/>)"
                                     R"(<Resource role="page" href="p"/></Toc></Section></Sections></Manifest>)"},
                {"d", descriptor},
                {"p", "page"}});
}

// In these "@" stands for the prefix of the kind. Roles are in the order in which they are written.
const std::string kProperties =
    R"(<@Properties><@Property name="n" value="v" category="c" x:y="z" xmlns:x="urn:x"/></@Properties>)";
const std::string kRelationships = R"(<@Relationships><@Relationship objectId="o" type="t"/></@Relationships>)";
// Texts are compared character by character, so the first number of transform has the 17 digits
// with which the double nearest to 0.1 is written without loss.
const std::string kPlacement =
    R"( author="a" description="d" creationTime="c" modificationTime="m" orientation="alwaysDifferent" show="false")"
    R"( zOrder="-2" clip="0 0 0 1" extents="1 2 3 4" transform="0.10000000000000001 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16")"
    R"( effectiveResolution="400")";
// Joined from kProperties while the program starts, so it must stay below it: constants of one
// file are set up in the order of their definition. The same holds for kSignature and kSheet.
const std::string kSystems =
    R"(<@CoordinateSystems><@CoordinateSystem type="published" originX="1" originY="2" originZ="3")"
    R"( rotation="0 1 0 1 0 0 0 0 1" name="site" id="s">)" +
    kProperties + "</@CoordinateSystem></@CoordinateSystems>";

std::string font(const std::string& children) {
    return R"(<@FontResource role="font" href="f" size="1" request="5" privilege="editable" characterCode="symbol")"
           R"( logfontName="L" canonicalName="C">)" +
           children + "</@FontResource>";
}
std::string graphic(const std::string& children) {
    return R"(<@GraphicResource role="graphic" href="g" size="2")" + kPlacement + ">" + children +
           "</@GraphicResource>";
}
std::string image(const std::string& children) {
    return R"(<@ImageResource role="image" href="i" size="3")" + kPlacement +
           R"( scanned="true" invertColors="true" scannedResolution="300" colorDepth="24" originalExtents="5 6 7 8">)" +
           children + "</@ImageResource>";
}
// The space at the end of contentIds is needed, because the writer puts one after the last id too.
std::string page(const std::string& children) {
    return R"(<@Resource role="page" mime="m" href="p" title="T" size="4" internalId="i" objectId="o")"
           R"( parentObjectId="q" contentIds="a b ">)" +
           children + "</@Resource>";
}
const std::string kPresentations = R"(<@ContentPresentationResource role="views" href="v" size="5"/>)";
const std::string kSignature =
    R"(<@SignatureResource role="signature" href="s" size="6">)" + kProperties + "</@SignatureResource>";

std::string body(const std::string& resources) { return kProperties + "<@Resources>" + resources + "</@Resources>"; }

TEST(Descriptors, EveryKindWritesAgainWhatItHasRead) {
    const std::string linked = kProperties + kRelationships, placed = kProperties + kSystems + kRelationships;
    const std::string drawn = body(font(linked) + graphic(placed) + image(placed) + page(linked) + kPresentations);
    const std::string global =
        body(font(kProperties) + graphic(kProperties) + image(kProperties) + page(kProperties)) +
        R"(<@Bookmark><@Bookmark name="1" href="a"><@Bookmark name="1.1"><@Bookmark name="1.1.1"/></@Bookmark>)"
        R"(<@Bookmark name="1.2"/></@Bookmark><@Bookmark name="2"/></@Bookmark></@Global>)";
    // The type completes the section type in the manifest, while prefix is the one in the text.
    // They are kept apart because they differ: signatures goes with Signatures:, and ePlotGlobal
    // shares ePlot: with the plain sheet.
    const struct {
        std::string type, prefix, document;
    } kinds[] = {
        {"ePlot", "ePlot:",
         R"(<@Page xmlns:ePlot="DWF-ePlot:1.2" version="1.2" objectId="O" name="T" plotOrder="0.5" color="255 128 0">)"
         R"(<@Paper units="mm" width="297" height="210" color="1 2 3" clip="0 0 290 200"/>)" +
             drawn + "</@Page>"},
        {"eModel", "eModel:",
         R"(<@Space xmlns:eModel="DWF-eModel:1.0" version="1.0" name="T" plotOrder="2"><@Units type="ft"/>)" + drawn +
             "</@Space>"},
        {"Data", "Data:",
         R"(<@Section xmlns:Data="DWF-Data:0.60" version="0.60" objectId="O" name="T" plotOrder="3">)" +
             body(font(linked) + image(linked) + page(linked) + kPresentations) + "</@Section>"},
        {"signatures", "Signatures:",
         R"(<@Section xmlns:Signatures="DWF-Signatures:2.0" version="2.0" objectId="O" name="T">)" +
             body(page(kProperties) + kSignature) + "</@Section>"},
        {"ePlotGlobal", "ePlot:", R"(<@Global xmlns:ePlot="DWF-ePlot:1.0" version="1.0" name="S">)" + global},
        {"eModelGlobal", "eModel:", R"(<@Global xmlns:eModel="DWF-eModel:1.0" version="1.0" name="S">)" + global},
    };
    for (const auto& kind : kinds) {
        const std::string document = replaced(kind.document, '@', kind.prefix);
        Package package = packageWith(kind.type, document);
        DWFSection& section = *package.reader.getManifest()->findSection(u"S");
        // The second pass reads into the section that the first has filled. Lists that were added
        // to instead of replaced would then come out twice.
        for (int pass = 0; pass < 2; ++pass) {
            EXPECT_EQ(section.readDescriptor()->href(), u"d");
            EXPECT_EQ(withoutNewIds(written(section, kInDescriptor)), document);
        }
    }
}

TEST(Descriptors, AKindIgnoresWhatItDoesNotHave) {
    // Starts inside the opening tag of the root, so that a root name can be put in front. One text
    // then serves five kinds, each of which drops some of it.
    const std::string everything = replaced(
        R"( objectId="O" plotOrder="7"><Paper/><Units/><Bookmark><Bookmark/></Bookmark>)" +
            body(graphic(kSystems + kRelationships) + font(kSystems + kRelationships) + kPresentations + kSignature),
        '@', "");
    // The names are searched as parts of words: Presentation finds ContentPresentationResource,
    // and CoordinateSystem also finds the list around it.
    const struct {
        std::string type, root;
        std::vector<const char*> dropped;
    } kinds[] = {{"ePlot", "Page", {"Units", "Bookmark", "SignatureResource"}},
                 {"eModel", "Space", {"Paper", "Bookmark", "SignatureResource"}},
                 {"Data", "Section", {"Paper", "GraphicResource", "CoordinateSystem"}},
                 {"signatures", "Section", {"FontResource", "Presentation", "Relationship"}},
                 {"ePlotGlobal", "Global", {"CoordinateSystem", "Relationship", "Presentation", "objectId"}}};
    for (const auto& kind : kinds) {
        Package package = packageWith(kind.type, "<" + kind.root + everything + "</" + kind.root + ">");
        DWFSection& section = *package.reader.getManifest()->findSection(u"S");
        section.readDescriptor();
        // Shows that the body was read at all. A section that had read nothing would lack the
        // dropped names too and pass the check below.
        ASSERT_NE(section.findProperty(u"n", u"c"), nullptr);
        for (const char* name : kind.dropped) EXPECT_THAT(written(section, kInDescriptor), Not(HasSubstr(name)));
    }
}

TEST(Descriptors, AWrongRootGivesOnlyItsAttributesAndDoesNotSpoilTheReader) {
    DWFEPlotSection section(u"name", u"title", nullptr);
    // The root has the prefix of another kind, so its Paper is ignored while its attributes still
    // count. Of the two names the first wins, and it becomes the title; the name of the section
    // stays as constructed.
    parse(section, R"(<eModel:Page dwf:name="first" name="second" color="300"><Paper/></eModel:Page>)");
    EXPECT_EQ(section.title(), u"first");
    EXPECT_EQ(section.name(), u"name");
    // The number 300 keeps its low eight bits, 300 - 256 = 44, and lands in bits 16 to 23. The two
    // components that are not given are 0.
    EXPECT_EQ(section.color(), 44u << 16);
    EXPECT_EQ(section.paper(), nullptr);

    // The same section is read again under a prefix that is accepted. The second Paper replaces
    // the first, so its width of 1 is gone, and eModel:width does not count as a width, which
    // leaves 0.
    parse(section,
          R"(<eCommon:Page><Paper width="1"/><Paper units="Metric" show="y" eModel:width="2"/></eCommon:Page>)");
    // Hands the section the paper it already has. Deleting the old one before taking the new would
    // leave the lines below with a freed object.
    section.setPaper(section.paper());
    EXPECT_EQ(section.paper()->units(), DWFPaper::eMillimeters);
    EXPECT_TRUE(section.paper()->show());
    EXPECT_EQ(section.paper()->width(), 0);
}

TEST(Descriptors, OneThatBreaksOffCostsNoPageAndFailsAgain) {
    const std::string whole =
        R"(<Page><Resources><GraphicResource role="page" href="p"><Properties><Property name="n"/>)"
        "</Properties></GraphicResource></Resources></Page>";
    // Cuts the descriptor at each length short of the whole, from the empty text to the one that
    // lacks just the last bracket. None of these is well-formed XML, so each reading has to throw.
    for (size_t length = 0; length < whole.size(); ++length) {
        Package package = packageWith("ePlot", whole.substr(0, length));
        DWFSection& section = package.firstSection();
        EXPECT_THROW(section.readDescriptor(), DWFIOException);
        // A failed attempt must not leave the section marked as read, or this second call would
        // return instead of throwing.
        EXPECT_THROW(section.readDescriptor(), DWFIOException);
        EXPECT_FALSE(section.isDescriptorRead());
        EXPECT_EQ(readAll(*section.findResourcesByRole(u"page")->get()->getInputStream()), "page");

        parse(dynamic_cast<DWFEPlotSection&>(section), whole);
        EXPECT_NE(section.findResourceByHREF(u"p")->findProperty(u"n"), nullptr);
    }
}

TEST(Descriptors, OneThatListsItselfReturnsTheNewResource) {
    // The descriptor lists its own entry d, with a title that the manifest does not give. The call
    // has to return the object made while reading, not the one from the manifest that it started
    // with.
    Package package = packageWith(
        "ePlot", R"(<Page><Resources><Resource role="descriptor" href="d" title="new"/></Resources></Page>)");
    EXPECT_EQ(package.firstSection().readDescriptor()->title(), u"new");
}

TEST(Descriptors, ABookmarkWithoutParentIsDroppedWithItsChildren) {
    DWFEPlotGlobalSection section(u"name", {}, nullptr);
    // The parent of a bookmark is the last one seen a level above it, whatever element encloses
    // it. So 1.1, inside an X that follows 1, goes under 1, while the first X has no bookmark
    // before it and its two are dropped. The second root Bookmark replaces the first, whose child
    // must not be remembered as a parent.
    parse(section,
          R"(<Global><Bookmark><Bookmark name="replaced"/></Bookmark><Properties><Bookmark name="no"/></Properties>)"
          R"(<Bookmark><X><Bookmark name="no"><Bookmark name="no"/></Bookmark></X><Bookmark name="1"/>)"
          R"(<X><Bookmark name="1.1"/></X></Bookmark></Global>)");
    EXPECT_EQ(written(*section.bookmark(), 0),
              R"(<dwf:Bookmark><dwf:Bookmark name="1"><dwf:Bookmark name="1.1"/></dwf:Bookmark></dwf:Bookmark>)");
}

// Records what it is given and keeps no object.
struct Recorder : DWFEPlotSectionDescriptorReader {
    using DWFEPlotSectionDescriptorReader::DWFEPlotSectionDescriptorReader;

    template <class Object>
    Object* drop(Object* object, const char* what) {
        // The object belongs to whoever is given it, so one that is withheld must be deleted here.
        // Null tells the caller that there is nothing to pass on.
        delete object;
        seen += what;
        return nullptr;
    }
    // Returning false does not stop the reading: the name, the paper and the rest still arrive
    // afterwards.
    bool provideRootElement(const char* name) override {
        seen += name;
        return false;
    }
    const char* provideName(const char*) override {
        seen += " name";
        return "filtered";
    }
    DWFPaper* providePaper(DWFPaper* paper) override { return drop(paper, " paper"); }
    DWFProperty* provideProperty(DWFProperty* property) override { return drop(property, " property"); }
    DWFFontResource* provideFontResource(DWFFontResource* font) override { return drop(font, " font"); }

    std::string seen;
};

const std::string kSheet =
    replaced(R"(<@Page name="T" plotOrder="4"><@Paper/>)" + body(font(kProperties)) + "</@Page>", '@', "ePlot:");

TEST(Descriptors, ProviderFlagsChooseWhatACallersReaderGets) {
    // A font needs two flags, eProvideResources and the one of its kind; with the second alone it
    // does not arrive. The property inside the font is not reported by itself, so property appears
    // once though the sheet holds two.
    const std::pair<uint32_t, const char*> cases[] = {
        {Recorder::eProvideAll, " name paper property font"},
        {Recorder::eProvideName | Recorder::eProvideProperties, " name property"},
        {Recorder::eProvidePaper | Recorder::eProvideFontResource, " paper"},
        {Recorder::eProvideResources | Recorder::eProvideImageResource, ""},
        {Recorder::eProvideResources | Recorder::eProvideFontResource, " font"}};
    Package package = packageWith("ePlot", kSheet);
    for (const auto& [flags, seen] : cases) {
        Recorder recorder(nullptr, flags);
        package.firstSection().readDescriptor(&recorder);
        EXPECT_EQ(recorder.seen, std::string("ePlot:Page") + seen);
    }
    // What a caller's reader gets does not reach the section, which keeps its order -1 instead of
    // the 4 in the sheet.
    EXPECT_EQ(package.firstSection().plotOrder(), -1);
    EXPECT_FALSE(package.firstSection().isDescriptorRead());
}

TEST(Descriptors, FiltersReplaceAndWithhold) {
    Recorder filter;
    DWFEPlotSection section({}, {}, nullptr);
    section.setFilter(&filter);
    parse(section, kSheet);
    EXPECT_EQ(section.title(), u"filtered");
    // Recorder does not override the call for the plot order, so 4 passes through the filter.
    EXPECT_EQ(section.plotOrder(), 4);
    EXPECT_TRUE(!section.paper() && section.properties().empty() && section.resources().empty());

    Recorder reader(nullptr, Recorder::eProvideName), rootFilter;
    // The qualified name picks the setFilter of the base class. This filter gets the root element,
    // while the name still goes to the reader itself.
    reader.DWFSectionDescriptorReader::setFilter(&rootFilter);
    parse(reader, kSheet);
    EXPECT_EQ(rootFilter.seen, "ePlot:Page");
    EXPECT_EQ(reader.seen, " name");
}

TEST(Section, ASheetWithoutAColourStaysWithout) {
    const std::string document = R"(<ePlot:Page xmlns:ePlot="DWF-ePlot:1.2" version="1.2" name="T" plotOrder="1"/>)";
    DWFEPlotSection sheet({}, {}, nullptr);
    parse(sheet, document);
    EXPECT_EQ(written(sheet, kInDescriptor), document);
}

TEST(Section, CarriesLabelIconAndStartAsHiddenProperties) {
    DWFEPlotSection published(u"T", {}, -1, {}, DWFPaper::kWhite, nullptr);
    EXPECT_EQ(written(published, kInDescriptor),
              R"(<ePlot:Page xmlns:ePlot="DWF-ePlot:1.2" version="1.2" name="T" plotOrder="-1"/>)");
    auto* const icon = new DWFResource({}, DWFXML::Role::Icon, {});
    published.addResource(icon, true);
    published.setLabelIconResource(icon);
    published.setLabel(u"label");
    published.setInitialURI(u"start");
    // This text is not used. The id is taken after the writing and must lead back to the icon.
    written(published, kInDescriptor);
    const DWFString iconID = icon->objectID();
    ASSERT_EQ(published.findResourceByObjectID(iconID), icon);
    // The section is written again below without its icon. It must have let go of the deleted
    // object, yet keep the id as text.
    delete icon;

    DWFEPlotSection read({}, {}, nullptr);
    parse(read, written(published, kInDescriptor));
    EXPECT_EQ(read.label(), u"label");
    EXPECT_EQ(read.initialURI(), u"start");
    EXPECT_EQ(read.labelIconResourceID(), iconID);
    EXPECT_NE(read.findProperty(u"_Label", u"hidden"), nullptr);
}

TEST(Section, PublishOptionsLeaveListsOut) {
    const DWFUnits units(DWFUnits::eCentimeters);
    DWFEModelSection section(u"T", u"O", 1, DWFSource(u"h", u"p", {}), &units);
    // Changes the name, which the manifest shows with the section type in front, but not the title
    // T.
    section.rename(u"X");
    section.addResource(new DWFResource({}, u"role", {}), true);
    // With these options neither text lists the added resource. Asking for the descriptor text
    // outright still gives the root element and the units.
    section.setPublishOptions({.bWriteDescriptor = false, .bResourcesInManifest = false});
    EXPECT_EQ(written(section, kInManifest),
              R"(<dwf:Section type="com.rovuzoda.dwf.eModel" name="com.rovuzoda.dwf.eModel_X" title="T">)"
              R"(<dwf:Source provider="p" href="h"/></dwf:Section>)");
    EXPECT_EQ(written(section, kInDescriptor | DWFXMLSerializable::eEPlot),
              R"(<eModel:Space xmlns:eModel="DWF-eModel:1.0" version="1.0" name="T" plotOrder="1">)"
              R"(<eModel:Units type="cm"/></eModel:Space>)");

    section.setLabel(u"label");
    // Copying as a plain DWFSection takes over the name, the object id and the publish options,
    // but no label and no resources.
    const DWFSection copy = section;
    EXPECT_EQ(copy.name(), section.name());
    EXPECT_EQ(copy.objectID(), u"O");
    EXPECT_FALSE(copy.publishOptions().bWriteDescriptor);
    EXPECT_TRUE(copy.label().empty() && copy.resources().empty());
}

// A kind either builds an interface or returns null, as the global ePlot section does, so a caller
// has to check before using it.
TEST(Section, KindsNameTheirInterface) {
    DWFSignatureSection signatures({}, {}, nullptr);
    EXPECT_EQ(written(*signatures.buildInterface(), 0),
              R"(<dwf:Interface objectId="22D1F3EE-1178-4C8F-A706-F27E156F7522" name="Signatures")"
              R"( href="http://schemas.rovuzoda.com/viewers"/>)");
    EXPECT_FALSE(signatures.publishOptions().bAssignName);
    EXPECT_EQ(DWFEPlotGlobalSection({}, {}, nullptr).buildInterface(), nullptr);
}

TEST(Section, SaysWhyItCannotReadADescriptor) {
    // The type future has no reader of its own, so the caller would have to hand one in.
    Package unknown = packageWith("future", "<Page/>");
    EXPECT_EQ(failureOf([&] { unknown.firstSection().readDescriptor(); }),
              "DWFInvalidArgumentException: A section descriptor reader interface must be provided");

    DWFDataSection section({}, {}, nullptr);
    EXPECT_EQ(failureOf([&] { section.readDescriptor(); }),
              "DWFDoesNotExistException: This section does not have a descriptor");
    // A descriptor that is listed but has no content behind it gives the same exception as none at
    // all.
    section.addResource(new DWFResource({}, DWFXML::Role::Descriptor, {}), true);
    EXPECT_THROW(section.readDescriptor(), DWFDoesNotExistException);
}

TEST(SectionBuilder, ACallersFactoryReplacesTheOneOfItsType) {
    Package package = packageWith("ePlot", "");
    DWFSectionBuilder& builder = package.reader.getSectionBuilder();
    // The exchange must come before firstSection, because a section keeps the class with which it
    // was made. The former factory is handed back to the caller, not deleted.
    const auto former = builder.addFactory(std::make_unique<DWFSection::Factory>(DWFXML::SectionType::EPlot));
    EXPECT_NE(dynamic_cast<DWFEPlotSection::Factory*>(former.get()), nullptr);
    const DWFSection& section = package.firstSection();
    // Compares the exact class; a dynamic_cast to DWFSection would also accept a DWFEPlotSection.
    EXPECT_EQ(typeid(section), typeid(DWFSection));
    EXPECT_NE(builder.removeFactory(DWFXML::SectionType::Data), nullptr);
    EXPECT_EQ(builder.removeFactory(DWFXML::SectionType::Data), nullptr);
    EXPECT_THROW(builder.addFactory(nullptr), DWFInvalidArgumentException);
}

}  // namespace
}  // namespace DWFPackaging::test

#include <gmock/gmock.h>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/opc/reader/ElementBuilder.h"
#include "dwf/package/reader/PackageReader.h"
#include "platform/text/ascii.h"
#include "tests/dwfx/archive.h"
#include "tests/support/dwfx.h"

namespace {

using namespace testing_support;
using testing::HasSubstr;
using testing::MatchesRegex;

constexpr char kPath[] = R"(<Path Fill="#ff0000" Data="M 0,0 L 100,0 100,100 0,100 z"/>)";

class DWFXWriter : public testing::Test {
protected:
    DWFFile fileNamed(const char* name) const { return (m_scratch / name).c_str(); }

    // Adds a sheet with one graphic, and returns it.
    static DWFSection& addDrawnSheet(DWFPackageWriter& writer, const DWFString& title = u"sheet") {
        DWFSection* sheet = newSheet(title);
        addGraphic(*sheet, kPath);
        writer.addSection(sheet);
        return *sheet;
    }

    Scratch m_scratch;
    DWFFile m_file = fileNamed("written.dwfx");
};

void addEveryKindOfSection(DWFPackageWriter& writer) {
    for (const char* title : {"Erdgeschoß <1>", "second", "third"}) {
        DWFSection* sheet = newSheet(title, {297, 210, DWFPaper::eMillimeters, 0xFFFFE0});
        sheet->addProperty(u"scale", u"1:50", u"plot");
        DWFGraphicResource* graphic = addGraphic(*sheet, kPath);
        graphic->addProperty(u"pen", title);
        addGraphic(*sheet, "", Role::VectorMarkup2D, 3);
        addPicture(*sheet, 1, 2);
        addPicture(*sheet, 0, 0, Role::Thumbnail);
        DWFResource* font = addResource(*sheet, Role::Font, DWFMIME::kObfuscatedOpenType, std::string(70000, '\xF0'));
        DWFResource* extension = addResource(*sheet, Role::GraphicsExtension2D, DWFMIME::kXML, "<W2X/>");
        graphic->addRelationship(extension, DWFXXML::getRelationship(Role::GraphicsExtension2D));
        extension->addRelationship(font, DWFXXML::getRelationship(Role::Font));
        writer.addSection(sheet);
    }

    const DWFUnits meters(DWFUnits::eMeters);
    auto* model = new DWFEModelSection(u"model", {}, 0, {}, &meters);
    addResource<DWFGraphicResource>(*model, Role::Graphics3D, DWFMIME::kW3D, ";; HSF V1");
    addResource(*model, Role::Texture, {}, "");
    writer.addSection(model);

    auto* signatures = new DWFSignatureSection(u"signatures", u"signed", 0, {});
    addResource(*signatures, Role::Note, u"text/plain", "note");
    writer.addSection(signatures);

    auto* global = new DWFEPlotGlobalSection({}, u"global", nullptr);
    addResource(*global, Role::Icon, DWFMIME::kPNG, kPicture);
    writer.addGlobalSection(global);

    writer.getPackageProperties()->addProperty(u"project", u"house", u"general");
}

std::vector<DWFSection*> sectionsOf(DWFPackageReader& reader) {
    std::vector<DWFSection*> sections;
    for (DWFSection* section : reader.getManifest()->getSections()) sections.push_back(section);
    return sections;
}

void describeProperties(DWFPropertyContainer& container, Texts& facts) {
    for (const DWFProperty* property : container.getProperties())
        facts.push_back((property->category() + u"/" + property->name() + u"=" + property->value()).utf8());
}

void describeSection(DWFSection& section, Texts& facts) {
    const auto note = [&](const auto&... values) {
        std::ostringstream line;
        ((line << testing::PrintToString(values) << ' '), ...);
        facts.push_back(line.str());
    };
    note(section.type(), section.source().href());
    note(section.title());
    if (const auto* sheet = dynamic_cast<DWFEPlotSection*>(&section))
        note(sheet->objectID(), sheet->plotOrder(), sheet->color(), sheet->paper()->width(), sheet->paper()->color());
    if (const auto* model = dynamic_cast<DWFEModelSection*>(&section)) note(model->units()->type());
    describeProperties(section, facts);

    for (DWFResource* resource : section.getResourcesByRole()) {
        if (resource->role() == Role::Descriptor) continue;
        const std::string bytes = bytesOf(resource->getInputStream());
        note(resource->role(), resource->mime(), resource->title(), resource->size(), std::hash<std::string>()(bytes));
        if (const auto* graphic = dynamic_cast<DWFGraphicResource*>(resource))
            note(graphic->transform(), graphic->zOrder());
        if (const auto* image = dynamic_cast<DWFImageResource*>(resource)) note(image->originalExtents());
        describeProperties(*resource, facts);
        for (const DWFResourceRelationship* link : resource->relationships()) {
            const DWFResource* target =
                link->resource() ? link->resource() : section.findResourceByObjectID(link->resourceID());
            note(link->type(), target->role());
        }
    }
}

// All that a caller can ask of a package and that writing must preserve.
Texts describe(DWFManifest& manifest) {
    Texts facts;
    describeProperties(manifest, facts);
    for (const DWFInterface* interface : manifest.getInterfaces()) facts.push_back(interface->name().utf8());
    for (const auto& sections : {manifest.getGlobalSections(), manifest.getSections()}) {
        for (DWFSection* section : sections) {
            if (section->packageReader() && !section->isDescriptorRead()) section->readDescriptor();
            describeSection(*section, facts);
        }
    }
    return facts;
}

using Passwords = std::pair<const char16_t*, const char16_t*>;
class DWFXRoundTrip : public DWFXWriter, public testing::WithParamInterface<Passwords> {};

TEST_P(DWFXRoundTrip, PreservesEverythingThroughTwoWritings) {
    const auto [firstPassword, secondPassword] = GetParam();
    DWFXPackageWriter unwritten(m_file);
    addEveryKindOfSection(unwritten);
    const Texts expected = describe(dynamic_cast<DWFManifest&>(*unwritten.getPackageProperties()));

    DWFXPackageWriter writer(m_file, firstPassword);
    addEveryKindOfSection(writer);
    write(writer);
    Unpacked(m_file).expectSound();
    DWFPackageReader reader(m_file, firstPassword);
    EXPECT_EQ(describe(*reader.getManifest()), expected);

    // No descriptor is read beforehand: the writer must see to that.
    const DWFFile copy = fileNamed("copy.dwfx");
    DWFPackageReader source(m_file, firstPassword);
    {
        DWFXPackageWriter copier(copy, secondPassword);
        for (DWFSection* section : source.getManifest()->getGlobalSections())
            copier.addGlobalSection(&dynamic_cast<DWFGlobalSection&>(*section));
        for (DWFSection* section : sectionsOf(source)) copier.addSection(section);
        copier.getPackageProperties()->copy(*source.getManifest(), false, false);
        write(copier);
    }
    Unpacked(copy).expectSound();
    EXPECT_EQ(describe(*DWFPackageReader(copy, secondPassword).getManifest()), expected);

    EXPECT_EQ(describe(*source.getManifest()), expected) << "the source outlives the writer";
    EXPECT_EQ(sectionsOf(source)[0]->contentManager(), source.getManifest()->getContentManager());
}

INSTANTIATE_TEST_SUITE_P(Passwords, DWFXRoundTrip,
                         testing::Values(Passwords{u"", u""}, Passwords{u"", u"new"}, Passwords{u"schlüssel", u""},
                                         Passwords{u"old", u"new"}));

TEST_F(DWFXWriter, LaysThePartsOutInTheirOrder) {
    DWFXPackageWriter writer(m_file);
    DWFSection& sheet = addDrawnSheet(writer);
    addResource(sheet, Role::Note, u"text/plain", "")
        ->addRelationship(addResource(sheet, Role::Font, DWFMIME::kOpenType, ""), u"t/uses");
    addPicture(sheet, 0, 0, Role::Thumbnail);
    write(writer);

    const Unpacked package(m_file);
    const std::string id = "[0-9A-F-]{36}", document = "/dwf/documents/" + id;
    const std::string folder = document + "/sections/com.rovuzoda.dwf.ePlot_" + id;
    std::vector<testing::Matcher<std::string>> expected;
    for (const std::string& name :
         Texts{"/_rels/.rels", "/.Content_Types..xml", "/CoreProperties.xml", "/FixedDocumentSequence.fdseq",
               document + "/FixedDocument.fdoc", folder + "/FixedPage.fpage", folder + "/_rels/FixedPage.fpage.rels",
               "/DWFDocumentSequence.dwfseq", "/_rels/DWFDocumentSequence.dwfseq.rels", document + "/manifest.xml",
               document + "/_rels/manifest.xml.rels", document + "/" + id + ".DWFProperties.xml",
               folder + "/descriptor.xml", folder + "/_rels/descriptor.xml.rels", folder + "/" + id + ".png",
               folder + "/" + id + ".ttf", folder + "/" + id + ".txt", folder + "/_rels/" + id + ".txt.rels"})
        expected.push_back(MatchesRegex(name));
    EXPECT_THAT(package.parts(), testing::ElementsAreArray(expected));
    EXPECT_EQ(readFile(m_file.name().utf8()).substr(6, 2), std::string("\2\0", 2)) << "the flags that mark DWFx";

    const std::string thumbnail = package.parts(".png").at(0), font = package.parts(".ttf").at(0);
    EXPECT_EQ(valuesOf("Target", package.bytes(package.parts(".fpage.rels").at(0))), (Texts{thumbnail, font}));
    EXPECT_EQ(valuesOf("Target", package.bytes(package.parts(".txt.rels").at(0))), Texts{font});
    EXPECT_EQ(valuesOf("Name", package.bytes(package.parts(".fpage").at(0))), Texts{"dwfresource_1"});
}

TEST_F(DWFXWriter, ShowsThePackageByTheFirstSheetWithAUsableThumbnail) {
    DWFXPackageWriter writer(m_file);
    DWFSection *late = &addDrawnSheet(writer), *early = &addDrawnSheet(writer), *earliest = &addDrawnSheet(writer);
    EXPECT_EQ(earliest->plotOrder(), 3);
    late->setPlotOrder(9);
    earliest->setPlotOrder(0);
    addPicture(*late, 0, 0, Role::Thumbnail);
    const DWFResource* chosen = addPicture(*early, 0, 0, Role::Thumbnail);
    addPicture(*early, 0, 0, Role::Preview);
    addResource(*earliest, Role::Thumbnail, DWFMIME::kTIFF, "");
    write(writer);

    EXPECT_EQ(valuesOf("Target", Unpacked(m_file).bytes("/_rels/.rels")).back(), chosen->publishedHRef().utf8());
}

TEST_F(DWFXWriter, GivesEveryResourceANameAndATypeOfItsOwn) {
    const struct {
        const char *href, *publishedName, *mime, *name, *contentType;
    } cases[] = {
        {"/a/img.png", "", "image/png", "img.png", "image/png"},
        {"/b/IMG.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/Descriptor.xml", "", "text/plain", "[0-9A-F-]{36}.txt", "text/plain"},
        {"/a/FixedPage.fpage", "", "text/plain", "[0-9A-F-]{36}.txt", "text/plain"},
        {"/a/..", "", "", "[0-9A-F-]{36}", "application/octet-stream"},
        {"/a/b\\..\\..\\c", "", "a/b", "[0-9A-F-]{36}", "a/b"},
        {"/a/two words.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/no#1.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/größe.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/100%.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/dot.", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"/a/a%20b_c-1.png", "", "image/png", "a%20b_c-1.png", "image/png"},
        {"/a/x.jpeg", "", "image/jpeg", "x.jpeg", "image/jpeg"},
        {"/a/wanted.png", "", "image/png", "[0-9A-F-]{36}.png", "image/png"},
        {"", "wanted.png", "image/jpeg", "wanted.png", "image/jpeg"},
        {"", "bare", "image/png", "bare", "image/png"},
        {"", "100% größer.png", "image/png", "100%25%20gr%C3%B6%C3%9Fer.png", "image/png"},
    };
    DWFXPackageWriter writer(m_file);
    DWFSection& sheet = addDrawnSheet(writer);
    std::vector<DWFResource*> resources;
    for (const auto& c : cases) {
        resources.push_back(new DWFResource({}, Role::Note, c.mime, c.href));
        resources.back()->setPublishedName(c.publishedName);
        resources.back()->setInputStream(newStream(std::to_string(resources.size() - 1)));
        sheet.addResource(resources.back(), true);
    }
    write(writer);

    const Unpacked package(m_file);
    package.expectSound();
    for (size_t i = 0; i < resources.size(); ++i) {
        const std::string part = resources[i]->publishedHRef().utf8();
        EXPECT_THAT(part, MatchesRegex(std::string(".*ePlot_[^/]*/") + cases[i].name));
        EXPECT_EQ(package.contentType(part), cases[i].contentType);
        EXPECT_EQ(package.bytes(part), std::to_string(i));
    }
}

TEST_F(DWFXWriter, WrapsTheDescriptorOfAnUnknownKindInARoot) {
    DWFXPackageWriter writer(m_file);
    addDrawnSheet(writer);
    auto* plain = new DWFSection(u"org.example.kind", u"plain", {}, 1, 0, {});
    plain->addProperty(u"a", u"b");
    addResource(*plain, Role::Note, u"text/plain", "note");
    writer.addSection(plain);
    writer.addGlobalSection(new DWFGlobalSection(u"org.example.global", u"g", {}, 1, {}));
    write(writer);

    const Unpacked package(m_file);
    package.expectSound();
    EXPECT_THAT(package.bytes(package.parts("descriptor.xml").back()), HasSubstr("<dwf:Section xmlns:dwf="));
    DWFPackageReader reader(m_file);
    EXPECT_EQ(bytesOf(sectionsOf(reader).back()->findResourcesByRole(Role::Note)->get()->getInputStream()), "note");
}

TEST_F(DWFXWriter, WritesAGlobalSectionThatWasMadeForWriting) {
    for (const char16_t* type : {DWFXML::SectionType::EPlotGlobal, DWFXML::SectionType::EModelGlobal}) {
        DWFXPackageWriter writer(m_file);
        addDrawnSheet(writer);
        auto* const global = new DWFGlobalSection(type, u"g", u"all", 1, {});
        global->provideBookmark(new DWFBookmark)->addChildBookmark(new DWFBookmark(u"entrance", u"door"));
        global->addProperty(u"a", u"b");
        addResource<DWFGraphicResource>(*global, Role::Graphics2D, u"image/x-other", "")
            ->configureGraphic(nullptr, nullptr, nullptr, true, 3);
        writer.addGlobalSection(global);
        write(writer);

        DWFPackageReader reader(m_file);
        auto& read = dynamic_cast<DWFGlobalSection&>(*reader.getManifest()->getGlobalSections()->get());
        read.readDescriptor();
        ASSERT_NE(read.bookmark(), nullptr);
        EXPECT_EQ(read.bookmark()->children().front()->name(), u"entrance");
        EXPECT_NE(read.findProperty(u"a"), nullptr);
        EXPECT_EQ(read.version(), 1);
        const auto graphics = read.findResourcesByRole(Role::Graphics2D);
        EXPECT_EQ(dynamic_cast<DWFGraphicResource&>(*graphics->get()).zOrder(), 3);
    }
}

TEST_F(DWFXWriter, RefusesBeforeTouchingTheFile) {
    const auto named = [](const char* name) {
        return [name](DWFPackageWriter& writer, DWFSection&) {
            auto* section = new DWFSignatureSection(name, {}, nullptr);
            section->setPublishOptions({.bAssignName = false});
            writer.addSection(section);
        };
    };
    const auto published = [](Texts names) {
        return [names](DWFPackageWriter&, DWFSection& sheet) {
            for (const std::string& name : names) addResource(sheet, Role::Note, {}, "")->setPublishedName(name);
        };
    };
    const std::pair<std::function<void(DWFPackageWriter&, DWFSection&)>, const char*> cases[] = {
        {named("../../../../x"), "Invalid part name"},
        {named("..\\x"), "Invalid part name"},
        {published({"a/../../../x"}), "Invalid part name"},
        {published({"../x"}), "A part name cannot start with"},
        {published({"x?y"}), "Invalid part name"},
        {published({"x.png", "X.png"}), "Two parts have the same name"},
        {published({"descriptor.xml"}), "Two parts have the same name"},
        {[](auto&, DWFSection& sheet) { sheet.setPublishOptions({.bWriteDescriptor = false}); },
         "without its descriptor"},
        {[](auto&, DWFSection& sheet) { sheet.setPublishOptions({.bResourcesInManifest = false}); },
         "without its resources in the manifest"},
        {[](auto&, DWFSection& sheet) { addResource(sheet, Role::Graphics2D, DWFXXML::kFixedPageMIME, ""); },
         "should be a GraphicResource"},
        {[](auto&, DWFSection& sheet) {
             DWFResource outsider({}, {}, {});
             outsider.setObjectID(u"elsewhere");
             addResource(sheet, Role::Note, {}, "")->addRelationship(&outsider, u"type");
         },
         "A relationship resource ID could not be mapped"},
    };
    writeFile(m_file.name().utf8(), "precious");
    for (const auto& [spoil, message] : cases) {
        DWFXPackageWriter writer(m_file);
        spoil(writer, addDrawnSheet(writer));
        EXPECT_THAT(failureOf([&] { write(writer); }),
                    testing::AllOf(testing::StartsWith("DWFUnexpectedException"), HasSubstr(message)));
        EXPECT_EQ(readFile(m_file.name().utf8()), "precious") << message;
    }
}

TEST_F(DWFXWriter, RefusesMisuse) {
    DWFXPackageWriter writer(m_file);
    EXPECT_EQ(failureOf([&] { write(writer); }), "DWFNullPointerException: Cannot write package - no manifest exists");
    EXPECT_THROW(writer.addSection(nullptr), DWFInvalidArgumentException);
    EXPECT_THROW(writer.addInterface(nullptr), DWFInvalidArgumentException);

    writer.addSection(new DWFEPlotGlobalSection(u"first", {}, nullptr));
    DWFEPlotGlobalSection second(u"second", {}, nullptr);
    EXPECT_EQ(failureOf([&] { writer.addGlobalSection(&second); }),
              "DWFUnexpectedException: Global section already exists [com.rovuzoda.dwf.ePlotGlobal]");

    EXPECT_EQ(addDrawnSheet(writer).plotOrder(), 1);
    for (const int level : {-2, 10}) EXPECT_THROW(write(writer, level), DWFInvalidArgumentException);
    write(writer, 0);
    EXPECT_THROW(write(writer), DWFIllegalStateException);
    Unpacked(m_file).expectSound();
}

TEST_F(DWFXWriter, NeverWritesOverASource) {
    DWFXPackageWriter original(m_file);
    addDrawnSheet(original);
    write(original);
    const std::string bytes = readFile(m_file.name().utf8());
    const DWFFile alias = fileNamed("alias.dwfx");
    std::filesystem::create_hard_link(m_file.name().utf8(), alias.name().utf8());

    DWFPackageReader reader(m_file);
    DWFXPackageWriter fromPackage(alias, u"password");
    fromPackage.addSection(sectionsOf(reader)[0]);
    EXPECT_THROW(write(fromPackage), DWFIOException);

    DWFXPackageWriter fromStream(alias);
    addResource(addDrawnSheet(fromStream), Role::Note, {}, "")
        ->setInputStream(DWFFileInputStream::Open(m_file).release());
    EXPECT_THROW(write(fromStream), DWFIOException);
    EXPECT_EQ(readFile(m_file.name().utf8()), bytes);
}

TEST_F(DWFXWriter, WritesTheSameSectionsAgainUnderAPassword) {
    DWFXPackageWriter original(m_file);
    addDrawnSheet(original);
    write(original);

    DWFPackageReader reader(m_file);
    for (const char16_t* password : {u"", u"secret", u""}) {
        DWFXPackageWriter writer(fileNamed("copy.dwfx"), password);
        writer.addSection(sectionsOf(reader)[0]);
        write(writer);
        DWFPackageReader copy(fileNamed("copy.dwfx"), password);
        EXPECT_EQ(bytesOf(sectionsOf(copy)[0]->findResourcesByRole(Role::Graphics2D)->get()->getInputStream()), kPath);
    }
}

TEST_F(DWFXWriter, ReportsAFullDiskAndRestoresTheTypes) {
    DWFXPackageWriter writer("/dev/full", u"password");
    const DWFResource* note = addResource(addDrawnSheet(writer), Role::Note, u"text/plain", "");
    EXPECT_THROW(write(writer), DWFIOException);
    EXPECT_EQ(note->mime(), u"text/plain");
}

TEST_F(DWFXWriter, APasswordHidesTheResourcesAndIsToldFromDamage) {
    // Its first kilobyte holds no end of a tag.
    const std::string longPath = "<Path Data=\"M 0,0" + std::string(5000, ' ') + "\"/>";
    DWFXPackageWriter writer(m_file, u"right");
    DWFSection* sheet = newSheet(u"sheet");
    const DWFResource* graphic = addGraphic(*sheet, longPath);
    writer.addSection(sheet);
    write(writer);

    const Unpacked package(m_file);
    EXPECT_EQ(package.parts(".fpage"), Texts{});
    EXPECT_EQ(package.contentType(graphic->publishedHRef().utf8()), graphic->mime().utf8() + "-p");
    EXPECT_THAT(package.bytes(graphic->publishedHRef().utf8()), testing::Not(HasSubstr("Path")));

    DWFPackageReader reader(m_file, u"right");
    DWFPackageReader::tPackageInfo info;
    reader.getPackageInfo(info);
    EXPECT_EQ(info.type, DWFPackageReader::tPackageInfo::eDWFXPackageEncrypted);
    EXPECT_EQ(bytesOf(sectionsOf(reader)[0]->findResourcesByRole(Role::Graphics2D)->get()->getInputStream()), longPath);
    for (int guess = 0; guess < 100; ++guess)
        EXPECT_THROW(DWFPackageReader(m_file, std::to_string(guess)).getManifest(), DWFInvalidPasswordException)
            << guess;

    ASSERT_EQ(runCommand("zip -qd " + shellWord(m_file.name().utf8()) + " '*/manifest.xml'").status, 0);
    EXPECT_THROW(DWFPackageReader(m_file, u"right").getManifest(), DWFDoesNotExistException);
}

TEST_F(DWFXWriter, APasswordIsJudgedRightlyWhateverComesFirst) {
    const std::function<void(DWFSection&)> firstSheets[] = {
        [](DWFSection&) {},
        [](DWFSection& sheet) { addGraphic(sheet, " \n"); },
        [](DWFSection& sheet) { addPicture(sheet, 0, 0); },
        [](DWFSection& sheet) {
            for (int i = 0; i < 20; ++i) addGraphic(sheet, "");
        },
    };
    for (const auto& fill : firstSheets) {
        SCOPED_TRACE(&fill - firstSheets);
        DWFXPackageWriter writer(m_file, u"right");
        DWFSection* sheet = newSheet(u"first");
        fill(*sheet);
        writer.addSection(sheet);
        addDrawnSheet(writer);
        write(writer);
        EXPECT_NO_THROW(DWFPackageReader(m_file, u"right").getManifest());
        EXPECT_THROW(DWFPackageReader(m_file, u"wrong").getManifest(), DWFInvalidPasswordException);
    }

    DWFXPackageWriter writer(m_file, u"right");
    writer.addInterface(new DWFInterface(u"any", {}, u"id"));
    writer.addGlobalSection(new DWFEPlotGlobalSection({}, {}, nullptr));
    write(writer);
    EXPECT_NO_THROW(DWFPackageReader(m_file, u"right").getManifest());
}

TEST_F(DWFXWriter, APasswordLeavesOnlySectionsThatAreAddedAsGlobalReadable) {
    DWFXPackageWriter writer(m_file, u"right");
    auto* hiding = new DWFEPlotGlobalSection({}, {}, nullptr);
    const DWFResource* hidden = addResource(*hiding, Role::Note, u"text/plain", "hidden");
    addPicture(*hiding, 0, 0);
    writer.addSection(hiding);
    auto* showing = new DWFEModelGlobalSection({}, {}, nullptr);
    const DWFResource* open = addResource(*showing, Role::Note, u"text/plain", "open");
    writer.addGlobalSection(showing);
    addDrawnSheet(writer);
    write(writer);

    const Unpacked package(m_file);
    package.expectSound();
    EXPECT_EQ(package.parts(".fpage"), Texts()) << "a page without a size stops viewers";
    EXPECT_EQ(package.bytes(open->publishedHRef().utf8()), "open");
    EXPECT_NE(package.bytes(hidden->publishedHRef().utf8()), "hidden");

    DWFPackageReader reader(m_file, u"right");
    Texts found;
    for (DWFSection* section : reader.getManifest()->getGlobalSections()) {
        section->readDescriptor();
        found.push_back(bytesOf(section->findResourcesByRole(Role::Note)->get()->getInputStream()));
    }
    EXPECT_THAT(found, testing::UnorderedElementsAre("hidden", "open"));
}

TEST_F(DWFXWriter, ARelationshipStaysInItsSectionWhenAnotherUsesTheSameId) {
    DWFXPackageWriter writer(m_file);
    Texts fonts;
    for (const char* name : {"1.ttf", "2.ttf"}) {
        DWFSection& sheet = addDrawnSheet(writer);
        DWFResource* font = addResource(sheet, Role::Font, DWFMIME::kOpenType, "");
        font->setObjectID(u"font");
        font->setPublishedName(name);
        addResource(sheet, Role::Note, u"text/plain", "")->addRelationship(font, u"t/uses");
    }
    write(writer);

    const Unpacked package(m_file);
    for (const std::string& part : package.parts(".txt.rels"))
        fonts.push_back(valuesOf("Target", package.bytes(part)).at(0));
    EXPECT_EQ(fonts, package.parts(".ttf"));
}

TEST_F(DWFXWriter, SortsPropertiesIntoTheThreeParts) {
    struct Version : DWFXFormatVersionProvider {
        DWFString formatVersion() override { return u"7.50"; }
    } version;
    DWFXPackageWriter writer(m_file, {}, &version);
    addDrawnSheet(writer);

    DWFPropertySet set;
    for (const char* name : {"title", "SourceProductName", "SourceProductVersion", "DWFPackagingVersion"}) {
        set.addProperty(name, u"loses", u"b");
        set.addProperty(name, u"from set", u"a");
    }
    EXPECT_THROW(writer.setCoreProperties(set), DWFUnexpectedException);
    set.setSchemaID(OPCXML::kCorePropertiesSchemaID);
    writer.setCoreProperties(set);
    EXPECT_THROW(writer.setDWFProperties(set), DWFUnexpectedException);
    set.setSchemaID(DWFXXML::kDWFPropertiesSchemaID);
    writer.setDWFProperties(set);
    writer.setCustomProperties(set);
    writer.getPackageProperties()->addProperty(u"DWFProductVendor", u"from manifest", DWFXXML::kDWFPropertiesSchemaID);
    writer.getPackageProperties()->addProperty(u"creator", u"custom", u"other");
    writer.write({}, u"argument", {}, {}, {}, 9);

    DWFPackageReader reader(m_file);
    EXPECT_EQ(reader.getCoreProperties()->getTitle(), u"from set");
    EXPECT_TRUE(reader.getCoreProperties()->getCreator().empty());
    EXPECT_EQ(reader.getCustomProperties()->findProperty(u"creator", u"other")->value(), u"custom");
    EXPECT_EQ(reader.getCustomProperties()->findProperty(u"title", u"b")->value(), u"loses");
    Texts facts;
    describeProperties(reader.getDWFProperties()->properties(), facts);
    EXPECT_EQ(facts,
              (Texts{"/DWFFormatVersion=7.50", "/DWFPackagingVersion=7.6.0.62", "/DWFProductVendor=from manifest",
                     "/SourceProductName=argument", "/SourceProductVersion=from set"}));
}

TEST_F(DWFXWriter, WritesCorePropertiesThatCameOnlyWithTheManifest) {
    DWFXPackageWriter writer(m_file);
    addDrawnSheet(writer);
    writer.getPackageProperties()->addProperty(u"creator", u"me", OPCXML::kCorePropertiesSchemaID);
    write(writer);

    DWFPackageReader reader(m_file);
    EXPECT_EQ(reader.getCoreProperties()->getCreator(), u"me");
    EXPECT_EQ(reader.getDWFProperties()->getDWFFormatVersion(), u"7.00");
    EXPECT_EQ(reader.getCustomProperties(), nullptr);
}

TEST_F(DWFXWriter, AddsUndeclaredMaterial) {
    using Writer = DWFPackageWriter;
    struct Extras : Writer::UndeclaredResource::Provider,
                    Writer::UndeclaredContentType::Provider,
                    Writer::UndeclaredPackageRelationships::Provider {
        void provide(Writer::UndeclaredResource::Receiver& receiver) override {
            DWFBufferInputStream bytes(std::string("extra"));
            receiver.notify({}, &bytes, 9);
            receiver.notify(u"/more/x.extra", &bytes, 1);
        }
        void provide(Writer::UndeclaredContentType::Receiver& receiver) override {
            receiver.notify(u"extra", u"a/b");
            receiver.notify(u"xml", u"c/d");
        }
        void provide(Writer::UndeclaredPackageRelationships::Receiver& receiver) override {
            for (const char* target : {"no folder", "/more/x.extra"}) {
                const char* attributes[] = {"Target", target, "Type", "t", "Id", "mine", nullptr};
                receiver.notify(OPCXMLElementBuilder().build<OPCRelationship>(attributes).get());
            }
        }
    } extras;
    DWFXPackageWriter writer(m_file);
    addDrawnSheet(writer);
    writer.setUndeclaredResourceProvider(&extras);
    writer.setUndeclaredContentTypeProvider(&extras);
    writer.setUndeclaredPackageRelationshipsProvider(&extras);
    write(writer);

    const Unpacked package(m_file);
    package.expectSound();
    EXPECT_EQ(package.bytes(package.parts().back()), "extra");
    EXPECT_EQ(package.contentType(package.parts("manifest.xml").at(0)), "text/xml");
    EXPECT_EQ(elementsWith("Id", package.bytes("/_rels/.rels")).back(),
              (Element{{"Target", "/more/x.extra"}, {"Type", "t"}, {"Id", "mine"}}));
}

TEST_F(DWFXWriter, WritesTheProxyWhereItsModeAsks) {
    // d: a sheet with graphics, e: one without, P: the proxy.
    const struct {
        int mode;
        bool first;
        std::string_view sections, password, pages;
    } cases[] = {
        {0, true, "d", "", "Pd"},  {0, false, "dd", "", "ddP"}, {1, true, "", "", "P"},  {1, true, "ed", "", "d"},
        {1, true, "e", "", "P"},   {2, true, "", "", ""},       {2, true, "d", "", "d"}, {2, true, "de", "", "Pd"},
        {2, true, "d", "pw", "P"}, {7, true, "e", "", ""},
    };
    for (const auto& c : cases) {
        DWFXPackageWriter writer(m_file, c.password);
        writer.addInterface(new DWFInterface(u"any", {}, u"id"));
        for (const char kind : c.sections) {
            DWFSection* sheet = newSheet(u"sheet");
            if (kind == 'd') addGraphic(*sheet, "<d Mark='d'/>");
            writer.addSection(sheet);
        }
        DWFSection* proxy = newSheet(u"proxy");
        addGraphic(*proxy, "<p Mark='P'/>");
        writer.addProxyGraphicsSection(newSheet(u"replaced"), 0, true);
        writer.addProxyGraphicsSection(proxy, c.mode, c.first);
        write(writer);

        const Unpacked package(m_file);
        std::string pages;
        for (const std::string& page : package.parts(".fpage")) pages += valuesOf("Mark", package.bytes(page)).at(0);
        EXPECT_EQ(pages, c.pages) << c.mode << " " << c.sections;
        EXPECT_EQ(valuesOf("title", package.bytes(package.parts("manifest.xml").at(0))).size(), c.sections.size());
    }
}

TEST_F(DWFXWriter, BuildsAProxyFromThePagesAndFontsOfAnXPSFile) {
    const std::filesystem::path xps = m_scratch / "xps";
    writeFile(xps / "FixedDocumentSequence.fdseq", R"(<s><DocumentReference Source="/D/d.fdoc"/></s>)");
    writeFile(xps / "D/d.fdoc",
              R"(<d><PageContent Source="/D/1"/><PageContent Source="/D/2"/><PageContent Source="/3"/></d>)");
    for (const std::string page : {"1", "2"}) {
        writeFile(xps / "D" / page, R"(<FixedPage><Glyphs FontUri="/R/f.odttf"/></FixedPage>)");
        writeFile(xps / "D/_rels" / (page + ".rels"), R"(<r><Relationship Target="/R/f.odttf"/></r>)");
    }
    writeFile(xps / "3", std::string("<FixedPage>") + kPath + "</FixedPage>");
    writeFile(xps / "R/f.odttf", "the font");
    ASSERT_EQ(runCommand("cd " + shellWord(xps) + " && zip -qr ../good.xps . && zip -qr ../bad.xps . -x R/*").status,
              0);

    DWFXPackageWriter writer(m_file, u"password");
    addDrawnSheet(writer);
    writer.addProxyPage(fileNamed("good.xps").name());
    EXPECT_THROW(writer.addProxyPage(fileNamed("bad.xps").name()), DWFException);
    std::filesystem::remove(m_scratch / "good.xps");
    write(writer);

    const Unpacked package(m_file);
    package.expectSound();
    ASSERT_EQ(package.parts(".fpage").size(), 1u);
    const std::string page = package.parts(".fpage")[0];
    const std::string font = page.substr(0, page.rfind('/')) + "/f.odttf";
    EXPECT_EQ(valuesOf("FontUri", package.bytes(page)), Texts(2, "f.odttf"));
    EXPECT_EQ(valuesOf("RenderTransform", package.bytes(page)), Texts(3, "1,-0,-0,1,0,0"));
    EXPECT_EQ(valuesOf("Target", package.bytes(package.parts(".fpage.rels").at(0))), Texts{font});
    EXPECT_EQ(package.bytes(font), "the font");
    EXPECT_EQ(sectionsOf(*std::make_unique<DWFPackageReader>(m_file, u"password")).size(), 1u);
}

class DWFXCopy : public DWFXWriter {
protected:
    // In the file "<name>.xps", which viewers know by its extension.
    DWFFile copyOf(const DWFFile& source, const char* name, const DWFString& password = {},
                   const DWFString& newPassword = {}) const {
        const DWFFile copy = fileNamed((std::string(name) + ".xps").c_str());
        DWFPackageReader reader(source, password);
        DWFXPackageWriter writer(copy, newPassword);
        for (DWFSection* section : sectionsOf(reader)) writer.addSection(section);
        write(writer);
        return copy;
    }

    static std::string pictureOf(const DWFFile& package) {
        const std::string file = package.name().utf8();
        const CommandResult drawing =
            runCommand("mutool draw -q -r 10 -c rgb -o " + shellWord(file + ".pnm") + " " + shellWord(file));
        EXPECT_EQ(drawing.status, 0) << drawing.output;
        return readFile(file + ".pnm");
    }

    // A page that shows an image by the name `quoted`.
    static Sheet sheetShowing(const std::string& quoted, Parts parts) {
        const std::string markup = "<Path Data='M 0,0 h 4000 v 4000 h -4000 z'><Path.Fill><ImageBrush ImageSource='" +
                                   quoted +
                                   "' Viewbox='0,0,16,16' Viewport='0,0,4000,4000' ViewboxUnits='Absolute' "
                                   "ViewportUnits='Absolute'/></Path.Fill></Path>";
        return {.markup = markup, .sideFile = "<Image Ref=\"" + quoted + "\">text</Image>", .parts = std::move(parts)};
    }

    DWFFile sourceWith(const std::vector<Sheet>& sheets) const {
        writeFile(m_scratch / "source.xps", packDwfx(dwfxParts(sheets)));
        return fileNamed("source.xps");
    }

    // A page that shows kPicture, which is stored in the folder "1/", under the name that `quoted` gives it.
    DWFFile sheetWithPicture(const std::string& stored, const std::string& quoted) const {
        return sourceWith({sheetShowing(quoted, {{stored, kPicture}})});
    }

    static DWFResource& resourceOf(DWFSection& sheet, const DWFString& role) {
        if (!sheet.isDescriptorRead()) sheet.readDescriptor();
        return *sheet.findResourcesByRole(role)->get();
    }

    static void giveMarkupBack(DWFSection& sheet) {
        DWFResource& page = resourceOf(sheet, Role::Graphics2D);
        page.setInputStream(newStream(readAll(*page.getInputStream())));
    }
};

TEST_F(DWFXCopy, LooksAsItsSourceDoes) {
    const std::pair<const char*, const char*> names[] = {
        {"plan.png", "plan.png"},     {"Site plan.png", "Site plan.png"},    {"Grundriß.png", "Grundriß.png"},
        {"a%20b.png", "a%20b.png"},   {"Site plan.png", "/1/Site plan.png"}, {"plan.png", "./plan.png"},
        {"a/plan.png", "a/plan.png"}, {"a/b c.png", "/1/a/b c.png"},         {"plan.png", "../1/plan.png"},
        {"plan.png", "/1/Plan.PNG"},  {"a%c3%9f.png", "a%C3%9F.png"}};
    const std::string picture = pictureOf(sheetWithPicture("plan.png", "plan.png"));
    EXPECT_THAT(picture, HasSubstr(std::string("\0\xFF\0", 3)));
    for (const auto& [stored, quoted] : names) {
        SCOPED_TRACE(quoted);
        const DWFFile copy = copyOf(sheetWithPicture(stored, quoted), "copy");
        EXPECT_THAT(Unpacked(copy).parts(), testing::Each(MatchesRegex("[!-~]+")));
        EXPECT_TRUE(pictureOf(copy) == picture);
        const DWFFile hidden = copyOf(copy, "hidden", {}, u"password");
        EXPECT_TRUE(pictureOf(copyOf(hidden, "shown", u"password")) == picture);
    }
}

TEST_F(DWFXCopy, FindsPartsWhateverTheCaseOfTheirLetters) {
    Parts parts = dwfxParts({sheetShowing("plan.png", {{"plan.png", kPicture}})});
    for (const auto& [named, stored] :
         {std::pair{"manifest.xml", "Manifest.XML"}, {"1/page.fpage", "1/Page.fpage"}, {"1/plan.png", "1/PLAN.png"}}) {
        auto part = parts.extract(named);
        part.key() = stored;
        parts.insert(std::move(part));
    }
    writeFile(m_scratch / "source.xps", packDwfx(parts));
    const DWFFile source = fileNamed("source.xps");
    EXPECT_THAT(pictureOf(copyOf(source, "copy")), HasSubstr(std::string("\0\xFF\0", 3)));
}

TEST_F(DWFXCopy, ShowsAPictureByTheNameThatItsCallerGaveIt) {
    std::string expected;
    for (const std::string name : {"plan.png", "Grundriß #1.png", "100% größer.png", "a%20b.png"}) {
        SCOPED_TRACE(name);
        const Sheet byHand = sheetShowing(name, {});
        DWFSection* const sheet = newSheet(u"sheet");
        addGraphic(*sheet, byHand.markup);
        addResource(*sheet, Role::GraphicsExtension2D, DWFMIME::kXML, byHand.sideFile)->setPublishedName(u"side.xml");
        addResource(*sheet, Role::RasterReference, DWFMIME::kPNG, kPicture)->setPublishedName(name);
        const DWFFile file = fileNamed("written.xps");
        DWFXPackageWriter writer(file);
        writer.addSection(sheet);
        write(writer);

        const std::string picture = pictureOf(file);
        if (expected.empty()) expected = picture;
        EXPECT_THAT(picture, HasSubstr(std::string("\0\xFF\0", 3)));
        EXPECT_TRUE(picture == expected);

        const Unpacked package(file);
        const std::string part = package.parts(".png").at(0);
        EXPECT_THAT(part, MatchesRegex("[!-~]+"));
        EXPECT_EQ(package.bytes(package.parts("side.xml").at(0)),
                  "<Image Ref=\"" + part.substr(part.rfind('/') + 1) + "\">text</Image>");
    }
}

TEST_F(DWFXCopy, LeavesAQuotedNameToThePartThatHadIt) {
    const DWFFile source = sheetWithPicture("plan.png", "plan.png"), copy = fileNamed("copy.xps");
    DWFPackageReader reader(source);
    DWFXPackageWriter writer(copy);
    DWFSection& sheet = *sectionsOf(reader)[0];
    writer.addSection(&sheet);
    auto* preview = new DWFResource({}, Role::Preview, DWFMIME::kPNG, u"/previews/plan.png");
    preview->setInputStream(newStream("another picture"));
    sheet.addResource(preview, true);
    write(writer);
    EXPECT_TRUE(pictureOf(copy) == pictureOf(source));
}

TEST_F(DWFXCopy, RenamesAPartThatIsCalledLikeOneOfTheWriters) {
    writeFile(m_scratch / "source.xps",
              packDwfx(dwfxParts({{.sideFile = " ", .parts = {{"FixedPage.fpage", "no page"}}}})));
    DWFPackageReader copy(copyOf(fileNamed("source.xps"), "copy"));
    DWFSection& sheet = *sectionsOf(copy)[0];
    sheet.readDescriptor();
    EXPECT_EQ(readAll(*sheet.findResourcesByRole(Role::RasterReference)->get()->getInputStream()), "no page");
}

TEST_F(DWFXCopy, ShowsItsPictureAlsoAfterEdits) {
    const std::function<void(DWFSection&)> edits[] = {
        giveMarkupBack,
        [](DWFSection& sheet) { resourceOf(sheet, Role::RasterReference).setPublishedName(u"logo.png"); },
        [](DWFSection& sheet) {
            giveMarkupBack(sheet);
            resourceOf(sheet, Role::RasterReference).setPublishedName(u"logo.png");
        },
        [](DWFSection& sheet) {
            DWFResource& picture = resourceOf(sheet, Role::RasterReference);
            auto* const successor = new DWFResource({}, Role::RasterReference, DWFMIME::kPNG);
            successor->setInputStream(picture.getInputStream().release());
            successor->setPublishedName(u"plan.png");
            sheet.removeResource(picture, true);
            sheet.addResource(successor, true);
        },
    };
    const std::pair<const char*, const char*> names[] = {
        {"plan.png", "plan.png"}, {"a/plan.png", "a/plan.png"}, {"plan.png", "Plan.PNG"}};
    for (const auto& [stored, quoted] : names) {
        const DWFFile source = sheetWithPicture(stored, quoted), copy = fileNamed("copy.xps");
        for (const auto& edit : edits) {
            SCOPED_TRACE(std::string(quoted) + ", edit " + std::to_string(&edit - edits));
            DWFPackageReader reader(source);
            DWFXPackageWriter writer(copy);
            DWFSection* const sheet = sectionsOf(reader)[0];
            edit(*sheet);
            writer.addSection(sheet);
            write(writer);
            EXPECT_TRUE(pictureOf(copy) == pictureOf(source));

            const Unpacked package(copy);
            const std::string picture = package.parts(".png").at(0), sideFile = package.parts("side.xml").at(0);
            EXPECT_THAT(ascii::lowered<char>(package.bytes(sideFile)),
                        HasSubstr("ref=\"" + picture.substr(picture.rfind('/') + 1) + "\">text</image>"));
        }
    }
}

TEST_F(DWFXCopy, KeepsPartsOfOneNameApartWhenSheetsAreMadeOne) {
    const std::string fonts = "<Glyphs FontUri='a.odttf'/>";
    const auto sourceOf = [&](const char* firstFont) {
        Sheet first = sheetShowing("a.png", {{"a.png", "1"}, {"a.odttf", firstFont}});
        Sheet second = sheetShowing("a.png", {{"a.png", "2"}, {"a.odttf", "font"}});
        first.markup += fonts;
        second.markup += fonts;
        return sourceWith({first, second});
    };
    const auto merge = [&](const DWFFile& source, size_t resources) {
        DWFPackageReader reader(source);
        const std::vector<DWFSection*> sheets = sectionsOf(reader);
        for (DWFSection* sheet : sheets) {
            sheet->readDescriptor();
            for (DWFResource* resource : sheet->resources())
                if (resource->href().endsWith(u".odttf")) resource->setMIME(DWFMIME::kObfuscatedOpenType);
        }
        for (DWFResource* resource : sheets[1]->resources()) {
            if (resource->role() == Role::Descriptor || resources == 0) continue;
            sheets[0]->addResource(resource, false);
            --resources;
        }
        DWFXPackageWriter writer(m_file);
        writer.addSection(sheets[0]);
        write(writer);
    };
    EXPECT_THAT(failureOf([&] { merge(sourceOf("font"), 1); }), HasSubstr("the section lacks"));
    EXPECT_THAT(failureOf([&] { merge(sourceOf("other"), SIZE_MAX); }), HasSubstr("fonts have the same name"));
    EXPECT_FALSE(std::filesystem::exists(m_file.name().utf8()));

    merge(sourceOf("font"), SIZE_MAX);
    const Unpacked package(m_file);
    const std::string page = package.parts(".fpage").at(0);
    std::string shown;
    for (const char* attribute : {"ImageSource", "FontUri"})
        for (const std::string& name : valuesOf(attribute, package.bytes(page)))
            shown += package.bytes(page.substr(0, page.rfind('/') + 1) + name) + " ";
    EXPECT_EQ(shown, "1 2 font font ");
    EXPECT_EQ(valuesOf("FontUri", package.bytes(page)), Texts(2, "a.odttf"));
}

TEST_F(DWFXCopy, GoesWithoutAPictureThatWasRemoved) {
    for (const char* quoted : {"plan.png", "Plan.PNG"}) {
        DWFPackageReader reader(sheetWithPicture("plan.png", quoted));
        DWFSection& sheet = *sectionsOf(reader)[0];
        sheet.removeResource(resourceOf(sheet, Role::RasterReference), true);
        DWFXPackageWriter writer(m_file);
        writer.addSection(&sheet);
        write(writer);
        EXPECT_EQ(Unpacked(m_file).parts(".png"), Texts{});
    }
}

TEST_F(DWFXCopy, IsRefusedWhenItsMarkupWouldLoseAPart) {
    writeFile(m_scratch / "copy.xps", "precious");
    const auto expectRefusal = [&](const DWFFile& source, const char* reason) {
        EXPECT_THAT(failureOf([&] { copyOf(source, "copy"); }), HasSubstr(reason));
        EXPECT_EQ(readFile(m_scratch / "copy.xps"), "precious");
    };
    expectRefusal(sheetWithPicture("plan.png", "/manifest.xml"), "lacks, \"/manifest.xml\"");

    DWFXPackageWriter writer(m_file);
    addResource(addDrawnSheet(writer), Role::GraphicsDictionary2D, DWFMIME::kResourceDictionary,
                "<ResourceDictionary><ImageBrush ImageSource='/_rels/.rels'/></ResourceDictionary>");
    write(writer);
    expectRefusal(m_file, "lacks, \"/_rels/.rels\"");
}

TEST_F(DWFXCopy, ADictionaryKeepsItsPrefixes) {
    DWFXPackageWriter original(m_file);
    DWFSection& drawn = addDrawnSheet(original);
    addPicture(drawn, 0, 0)->setPublishedName(u"plan.png");
    addResource(drawn, Role::GraphicsDictionary2D, DWFMIME::kResourceDictionary,
                R"(<p:ResourceDictionary xmlns:p="http://schemas.microsoft.com/xps/2005/06">)"
                R"(<p:ImageBrush ImageSource="plan.png"/></p:ResourceDictionary>)");
    write(original);

    DWFPackageReader reader(m_file);
    DWFSection& sheet = *sectionsOf(reader)[0];
    resourceOf(sheet, Role::RasterOverlay).setPublishedName(u"logo.png");
    const DWFFile copy = fileNamed("copy.dwfx");
    DWFXPackageWriter writer(copy);
    writer.addSection(&sheet);
    write(writer);
    const std::string dictionary = resourceOf(sheet, Role::GraphicsDictionary2D).publishedHRef().utf8();
    EXPECT_EQ(Unpacked(copy).bytes(dictionary),
              R"(<p:ResourceDictionary xmlns:p="http://schemas.microsoft.com/xps/2005/06">)"
              R"(<p:ImageBrush ImageSource="logo.png"/></p:ResourceDictionary>)");
}

TEST_F(DWFXCopy, LacksNoMoreThanItsSource) {
    const DWFFile source = sheetWithPicture("plan.png", "/2/plan.png");
    EXPECT_TRUE(pictureOf(copyOf(source, "copy")) == pictureOf(source));
}

TEST_F(DWFXWriter, CarriesAnAttributeOfTensOfMegabytes) {
    std::string markup = "<Path Data=\"M 0,0 L";
    while (markup.size() < 20'000'000) markup += std::string(1000, ' ') + "1,2";
    markup += "\"/>";
    DWFXPackageWriter writer(m_file);
    DWFSection* sheet = newSheet(u"sheet");
    addGraphic(*sheet, markup);
    writer.addSection(sheet);
    write(writer, 1);

    DWFPackageReader reader(m_file);
    EXPECT_TRUE(bytesOf(sectionsOf(reader)[0]->findResourcesByRole(Role::Graphics2D)->get()->getInputStream()) ==
                markup);
}

TEST_F(DWFXWriter, ShowsAllOfAnImageThatHasMorePixelsThanThePage) {
    DWFXPackageWriter writer(fileNamed("page.xps"));
    DWFSection* sheet = newSheet(u"sheet", {0.125, 0.125, DWFPaper::eInches});
    addPicture(*sheet, 0, 0)->configureGraphic(placement(0.125 / 16, 0, 0, 0.125 / 16, 0, 0).data());
    writer.addSection(sheet);
    write(writer);

    ASSERT_EQ(
        runCommand("cd " + shellWord(m_scratch.path()) + " && mutool draw -q -w 8 -c rgb -o page.pnm page.xps").status,
        0);
    const std::string picture = readFile(m_scratch / "page.pnm");
    EXPECT_EQ(picture.substr(picture.size() - 3), std::string("\0\xFF\xFF", 3)) << "cyan in the lower right corner";
}

TEST_F(DWFXWriter, OtherProgramsDrawEverythingInItsPlace) {
    DWFXPackageWriter writer(m_file);
    DWFSection* sheet = newSheet(u"sheet", {4, 3, DWFPaper::eInches, 0xFFFF00});
    addGraphic(*sheet, R"(<Path Fill="#0000ff" Data="M 50,50 L 200,50 200,100 50,100 z"/>)", Role::VectorMarkup2D);
    addGraphic(*sheet,
               std::string(kPath) + R"(<Path Stroke="#000000" StrokeThickness="20" Data="M 0,290 L 400,290"/>)");
    addPicture(*sheet, 2.5, 0.5);
    writer.addSection(sheet);
    write(writer);

    // At ten pixels to the inch, from the top left corner.
    const struct {
        int x, y;
        std::string_view colour;
    } points[] = {{2, 2, "100"},   {7, 7, "001"},   {17, 7, "001"},  {12, 2, "110"},  {2, 12, "110"}, {38, 29, "000"},
                  {30, 17, "010"}, {30, 23, "011"}, {23, 20, "110"}, {37, 20, "110"}, {30, 13, "110"}};
    const std::string toPixels = "mutool draw -q -w 40 -h 30 -c rgb -o page.pnm ";
    for (const std::string& command : {"cp written.dwfx page.xps && " + toPixels + "page.xps",
                                       "xpstopng written.dwfx page && " + toPixels + "page-1.png"}) {
        const CommandResult drawing = runCommand("cd " + shellWord(m_scratch.path()) + " && " + command);
        ASSERT_EQ(drawing.status, 0) << drawing.output;
        const std::string picture = readFile(m_scratch / "page.pnm"), header = "P6\n40 30\n255\n";
        ASSERT_TRUE(picture.starts_with(header));
        for (const auto& point : points) {
            std::string colour = picture.substr(header.size() + 3 * (40 * point.y + point.x), 3);
            for (char& channel : colour) channel = channel & 0x80 ? '1' : '0';
            EXPECT_EQ(colour, point.colour) << command << " at " << point.x << "," << point.y;
        }
    }
}

}  // namespace

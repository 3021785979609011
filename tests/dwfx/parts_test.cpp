/*
 * Checks the parts of a package one at a time, mostly without writing an archive. A section and
 * its resources are built first, wrapped in parts and attached to a page, section or document;
 * then the generated XML or the list of relationships is compared. Several tests hinge on
 * lifetime: parts may be borrowed or owned, and a parent has to drop its pointer and its link when
 * a borrowed child dies. Input streams can be consumed only once, which is why pages are built
 * afresh for each case.
 */
#include <gmock/gmock.h>

#include "dwf/dwfx/FixedPage.h"
#include "dwf/dwfx/Package.h"
#include "dwf/package/writer/ProtectedSection.h"
#include "tests/dwfx/archive.h"

namespace {

using namespace testing_support;
using testing::HasSubstr;

// Gives the part and its resource the same name, so that the page markup and the relationships can
// be compared by one word. The caller has to hold the returned part for as long as a page should
// show it.
std::unique_ptr<DWFXResourcePart> partOf(DWFResource* resource, const DWFString& name) {
    auto part = std::make_unique<DWFXResourcePart>(resource);
    part->setName(name);
    resource->setInternalID(name);
    return part;
}

TEST(DWFXFixedPage, TakesSizeAndColourFromThePaper) {
    // Lengths become 96 units to the inch: 210 / 25.4 * 96 = 793.70 and 297 / 25.4 * 96 = 1122.52.
    // With no paper colour given, the page stays an empty element.
    const std::unique_ptr<DWFSection> a4(newSheet(u"a4", {210, 297, DWFPaper::eMillimeters}));
    EXPECT_EQ(bodyOf(DWFXFixedPage(a4.get()).getInputStream()),
              R"(<FixedPage xmlns="http://schemas.microsoft.com/xps/2005/06" Height="1122.5196850393702" )"
              R"(Width="793.70078740157487" xml:lang="und"/>)");

    // Here 8.5 * 96 = 816 and 11 * 96 = 1056. The colour 0x0080FF is painted as a filled path over
    // the whole paper.
    const std::unique_ptr<DWFSection> letter(newSheet(u"letter", {8.5, 11, DWFPaper::eInches, 0x0080FF}));
    EXPECT_THAT(bodyOf(DWFXFixedPage(letter.get()).getInputStream()),
                HasSubstr(R"(><Path Fill="#0080ff" Data="M 0, 0 L 816,0 L816,1056 L 0,1056 z"/></FixedPage>)"));
}

TEST(DWFXFixedPage, NeedsAPaperWithUnitsToShowAnything) {
    const std::unique_ptr<DWFEPlotSection> sheet(newSheet(u"sheet", {1, 1, DWFPaper::eNone}));
    // The constructor itself throws, for a paper without units as well as for no paper at all.
    EXPECT_EQ(failureOf([&] { DWFXFixedPage(sheet.get()); }), "DWFUnexpectedException: Unexpected paper units");
    sheet->setPaper(nullptr);
    EXPECT_EQ(failureOf([&] { DWFXFixedPage(sheet.get()); }), "DWFUnexpectedException: Unexpected paper units");

    // A plain section is accepted by the constructor and has width 0; the failure comes only when
    // the page is to be generated with a graphic on it. That first attempt has already taken the
    // graphic's stream, so the second fails for another reason.
    DWFSection other;
    DWFXFixedPage page(&other);
    EXPECT_EQ(page.width(), 0);
    page.addGraphicResource(addGraphic(other, "<a/>"));
    EXPECT_THROW(page.getInputStream(), DWFInvalidTypeException);
    EXPECT_THROW(page.getInputStream(), DWFNullPointerException) << "the stream is used up";
}

TEST(DWFXFixedPage, TurnsGraphicsAboutTheCornersOfThePaper) {
    // The paper is 4 by 3 inches, or 384 by 288 units. Scales are multiplied by 96 and the
    // off-diagonal terms change sign, hence the -0. The offset depends on the turn: the second
    // case gives 288 - 7 = 281 for y, the third 384 - 5 = 379 and 288 + 7 = 295, the fourth 384 +
    // 5 = 389 for x.
    const std::pair<DWFGraphicResource::Matrix, const char*> cases[] = {
        {placement(1, 0, 0, 1, 5, 7), "96,-0,-0,96,5,7"},
        {placement(0, 1, -1, 0, 5, 7), "0,-96,96,0,5,281"},
        {placement(-1, 0, 0, -1, 5, 7), "-96,-0,-0,-96,379,295"},
        {placement(0, -1, 1, 0, 5, 7), "0,96,-96,0,389,7"},
    };
    for (const auto& [matrix, expected] : cases) {
        const std::unique_ptr<DWFSection> sheet(newSheet(u"sheet"));
        DWFGraphicResource* graphic = addGraphic(*sheet, "");
        graphic->configureGraphic(matrix.data());
        DWFXFixedPage page(sheet.get());
        page.addGraphicResource(graphic);
        EXPECT_EQ(valuesOf("RenderTransform", bytesOf(page.getInputStream())), Texts{expected});
    }
}

TEST(DWFXFixedPage, PlacesAnImageByItsResolution) {
    const std::unique_ptr<DWFSection> sheet(newSheet(u"sheet"));
    DWFImageResource* image = addPicture(*sheet, 0, 0);
    // At 192 pixels to the inch, two pixels make one page unit. The Viewbox is thus the four
    // numbers halved, 32,16,320,192, and the Viewport measures (640 - 64) / 2 = 288 by (384 - 32)
    // / 2 = 176.
    const double pixels[] = {64, 32, 640, 384};
    image->configureImage(24, false, true, 192, pixels);
    // A pixel is 1/256 inch wide, so a unit of two pixels scales by 2 * 96 / 256 = 0.75; the shear
    // gives 2 * 96 / 512 = 0.375 with its sign changed.
    image->configureGraphic(placement(1 / 256., 1 / 512., 0, 1 / 256., 1, 0.5).data());
    const auto part = partOf(image, u"i.png");
    DWFXFixedPage page(sheet.get());
    page.addRasterPart(part.get());

    EXPECT_THAT(bodyOf(page.getInputStream()),
                HasSubstr(R"(<Canvas Name="i.png"><Path Data="M 0, 0 L 384,0 L384,288 L 0,288 z" )"
                          R"(RenderTransform="0.75,-0.375,-0,0.75,24,96"><Path.Fill><ImageBrush ImageSource="i.png" )"
                          R"(Viewbox="32,16,320,192" Viewport="0,0,288,176" ViewboxUnits="Absolute" )"
                          R"(ViewportUnits="Absolute"/></Path.Fill></Path></Canvas></FixedPage>)"));
}

TEST(DWFXFixedPage, PaintsByZOrderAndThenByRole) {
    const std::unique_ptr<DWFSection> sheet(newSheet(u"sheet"));
    DWFXFixedPage page(sheet.get());
    // Added out of order on purpose of the check: "below" comes last but has the lowest z-order,
    // while "first" and "second" tie in both z-order and role and must keep the order in which
    // they were added.
    const std::tuple<const char*, const char16_t*, int> graphics[] = {
        {"markup", Role::VectorMarkup2D, 0}, {"overlay", Role::VectorOverlay2D, 0}, {"first", Role::Graphics2D, 0},
        {"second", Role::Graphics2D, 0},     {"below", Role::VectorMarkup2D, -1},
    };
    for (const auto& [name, role, zOrder] : graphics) {
        DWFGraphicResource* graphic = addGraphic(*sheet, "", role, zOrder);
        graphic->setInternalID(name);
        page.addGraphicResource(graphic);
    }
    // Both parts are declared after the page and die before it while still attached, so the page
    // has to cope with losing them.
    const auto stamp = partOf(addPicture(*sheet, 0, 0, Role::RasterMarkup), u"stamp");
    const auto scan = partOf(addPicture(*sheet, 0, 0, Role::RasterOverlay), u"scan");
    page.addRasterPart(stamp.get());
    page.addRasterPart(scan.get());

    EXPECT_EQ(valuesOf("Name", bytesOf(page.getInputStream())),
              (Texts{"below", "first", "second", "scan", "overlay", "stamp", "markup"}));
    Texts listed;
    for (const DWFGraphicResource* resource : page.allGraphicResources())
        listed.push_back(resource->internalID().utf8());
    // This list differs from the painting order: vector graphics come before images, and the
    // images stand as they were added, stamp before scan.
    EXPECT_EQ(listed, (Texts{"below", "first", "second", "markup", "overlay", "stamp", "scan"}));
}

TEST(DWFXFixedPage, ForgetsWhatIsRemovedReplacedOrDeleted) {
    const std::unique_ptr<DWFSection> sheet(newSheet(u"sheet"));
    DWFXFixedPage page(sheet.get());
    auto dying = partOf(addPicture(*sheet, 0, 0), u"dying");
    const auto removed = partOf(addPicture(*sheet, 0, 0), u"removed");
    const auto thumbnail = partOf(addPicture(*sheet, 0, 0, Role::Thumbnail), u"thumbnail");
    const auto preview = partOf(addPicture(*sheet, 0, 0, Role::Preview), u"preview");
    page.addRasterPart(dying.get());
    page.addRasterPart(removed.get());
    page.setThumbnailResourcePart(thumbnail.get());
    // A page has one thumbnail at most; setting the preview drops the earlier part together with
    // its relationship.
    page.setThumbnailResourcePart(preview.get());
    page.removeRasterPart(removed.get());
    EXPECT_EQ(linksOf(page), (Texts{"required-resource dying", "thumbnail preview"}));

    // Destroying the part is enough: the page forgets it and its link without a call to
    // removeRasterPart.
    dying.reset();
    EXPECT_TRUE(page.removeThumbnailResourcePart());
    EXPECT_FALSE(page.rasterParts()->valid());
    EXPECT_EQ(page.relationshipCount(), 0u);

    // Removing what is not there fails, and so does a part of the wrong role: a thumbnail is no
    // raster part and an overlay is no thumbnail. The last graphic has a fitting role but not the
    // MIME type of a fixed page.
    EXPECT_THROW(page.removeRasterPart(removed.get()), DWFUnexpectedException);
    EXPECT_THROW(page.removeThumbnailResourcePart(), DWFInvalidArgumentException);
    EXPECT_THROW(page.addRasterPart(thumbnail.get()), DWFInvalidArgumentException);
    EXPECT_THROW(page.setThumbnailResourcePart(removed.get()), DWFInvalidArgumentException);
    EXPECT_THROW(page.addGraphicResource(addResource<DWFGraphicResource>(*sheet, Role::Graphics2D, DWFMIME::kW2D, "")),
                 DWFInvalidArgumentException);
}

TEST(DWFXDocument, KeepsOneRelationshipForEachLivingChild) {
    DWFSection section;
    DWFXDWFDocument document(nullptr);
    DWFXDWFSection sectionPart(&section);
    document.addSection(&sectionPart, false);

    const auto font = partOf(addResource(section, Role::Font, DWFMIME::kFont, ""), u"font");
    const auto signature = partOf(addResource(section, Role::Signature, DWFMIME::kXML, ""), u"signature");
    sectionPart.addResourcePart(font.get(), false);
    sectionPart.addResourcePart(signature.get(), false);
    // The font is linked twice, as a required resource and by its own type, while the signature
    // gets the one link. Removing the font must take both of its links away.
    EXPECT_EQ(linksOf(sectionPart),
              (Texts{"requiredresource font", "fontresource font", "requiredresource signature"}));
    EXPECT_TRUE(sectionPart.removeResourcePart(font.get()));
    EXPECT_EQ(linksOf(sectionPart), Texts{"requiredresource signature"});

    document.setDWFProperties(new DWFXDWFProperties, true);
    document.dwfProperties()->addRelationship(font.get(), u"type");
    // Replacing the properties swaps the document's link for one to the new part, but the
    // relationship to the font, added to the first part, moves over to the second, as the check
    // below shows.
    document.setDWFProperties(new DWFXDWFProperties, true);
    document.dwfProperties()->setName(u"second");
    {
        DWFXCustomProperties dying;
        // Borrowed, not owned: when the block ends, the document must clear its pointer and its
        // link.
        document.setCustomProperties(&dying, false);
    }
    EXPECT_EQ(document.customProperties(), nullptr);
    EXPECT_EQ(linksOf(document), (Texts{"section descriptor.xml", "dwfproperties second"}));
    EXPECT_EQ(linksOf(*document.dwfProperties()), Texts{"type font"});
    EXPECT_THROW(document.getInputStream(), DWFNullPointerException);
}

TEST(DWFXDocumentSequence, IsReadBackInItsOrder) {
    DWFXDWFDocumentSequence written, read;
    auto *second = new DWFXDWFDocument(nullptr), *first = new DWFXDWFDocument(nullptr);
    second->setPath(u"/2");
    first->setPath(u"/1");
    EXPECT_TRUE(written.addDocument(second, true));
    // A document already in the sequence is refused, so it is neither listed nor owned twice.
    EXPECT_FALSE(written.addDocument(second, true));
    // With nullptr as the position the document goes to the front. The relationships keep the
    // order of the calls, 2 then 1, whereas the XML follows the sequence, 1 then 2.
    EXPECT_TRUE(written.insertDocument(first, nullptr, true));
    EXPECT_EQ(linksOf(written), (Texts{"document /2/manifest.xml", "document /1/manifest.xml"}));

    parseInto(read, bytesOf(written.getInputStream()));
    // A second parse appends to the URIs already read, and a reference without a source yields an
    // empty one.
    parseInto(read, "<ManifestReference/>");
    Texts uris;
    for (const DWFString& uri : read.manifestURIs()) uris.push_back(uri.utf8());
    EXPECT_EQ(uris, (Texts{"/1/manifest.xml", "/2/manifest.xml", ""}));
}

TEST(DWFXProtectedSection, AnswersForTheSectionAndOwnsOnlyAnOwnerlessOne) {
    DWFHeldPtr<DWFSection> watched;
    // No ownership flag is passed, so the section has no owner and the wrapper deletes it at the
    // end of the block; the held pointer then turns null.
    watched.reset(newSheet(u"sheet"));
    {
        DWFXProtectedSection wrapper(watched.get());
        watched->setTitle(u"changed");
        wrapper.rename(u"x");
        // The resource passes through to the wrapped section, so that one counts it and the
        // wrapper's own count stays 0.
        addResource(wrapper, Role::Font, DWFMIME::kFont, "");
        EXPECT_EQ(wrapper.title(), u"changed");
        EXPECT_EQ(watched->name(), u"com.rovuzoda.dwf.ePlot_x");
        EXPECT_EQ(watched->resourceCount(), 1u);
        EXPECT_EQ(wrapper.resourceCount(), 0u);
    }
    EXPECT_EQ(watched.get(), nullptr);

    // Now the held pointer owns the section. Deleting a wrapper must leave it alive, since the
    // next wrapper is built on it; once the owner lets go, that wrapper throws instead of using a
    // dead section.
    watched.reset(newSheet(u"owned elsewhere"), true);
    delete new DWFXProtectedSection(watched.get());
    const DWFXProtectedSection orphan(watched.get());
    watched.reset();
    EXPECT_THROW(orphan.name(), DWFIllegalStateException);
}

}  // namespace

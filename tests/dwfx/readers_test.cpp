/*
 * Feeds short XML texts to the readers and compares what they keep with what they drop. The
 * property readers are checked by looking up or writing out again what was parsed. The page
 * extractor consumes its page in a single parse, after which the content of each resource canvas
 * can be fetched by name as a stream of its own. Vocabulary lookups answer with null for whatever
 * they do not know.
 */
#include <gmock/gmock.h>

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/dwfx/reader/XML.h"
#include "tests/dwfx/sheets.h"

namespace {

using namespace testing_support;

TEST(DWFXVocabulary, MapsRolesToTypesAndBackUnderAnyHost) {
    EXPECT_EQ(DWFString(DWFXXML::getRelationship(Role::Font)),
              u"http://schemas.rovuzoda.com/dwfx/2007/relationships/fontresource");
    // Scheme and host are ignored, but the rest of the path has to match from its start: the extra
    // "/x" in the next case makes the lookup fail.
    EXPECT_EQ(DWFString(DWFXXML::getRole(u"https://other.example/dwfx/2007/relationships/graphics2dextensionresource")),
              Role::GraphicsExtension2D);
    EXPECT_EQ(DWFXXML::getRole(u"http://schemas.rovuzoda.com/x/dwfx/2007/relationships/fontresource"), nullptr);
    EXPECT_EQ(DWFXXML::getRole(DWFXXML::Relationship::Section), nullptr);
    for (const char16_t* role : {u"Font", +Role::PackageSignature, static_cast<const char16_t*>(nullptr)})
        EXPECT_EQ(DWFXXML::getRelationship(role), nullptr);
}

TEST(DWFXProperties, KeepOnlyKnownNamesWithValues) {
    struct Filter : DWFXDWFPropertiesReader {
        Text provideSourceProductName(const Text& value) override { return value + u"!"; }
    } filter;
    DWFXDWFProperties properties;
    properties.setFilter(&filter);
    // Only two of the six properties survive. The empty value does not overwrite 7.00, a missing
    // value, a prefixed element and an unknown name are skipped, and the category is not written
    // out again.
    parseInto(properties, R"(<DWFProperties><Property name="DWFFormatVersion" value="7.00" category="c"/>
        <Property name="DWFFormatVersion" value=""/><Property name="SourceProductVendor"/>
        <dwf:Property name="DWFProductVendor" value="x"/><Property name="Other" value="x"/>
        <Property name="SourceProductName" value="n"/></DWFProperties>)");
    EXPECT_EQ(bodyOf(properties.getInputStream()),
              R"(<DWFProperties><Property name="DWFFormatVersion" value="7.00"/>)"
              R"(<Property name="SourceProductName" value="n!"/></DWFProperties>)");
}

TEST(DWFXProperties, CustomOnesAreFlattenedAndTheLastWins) {
    DWFXCustomProperties properties;
    // Nested groups end up in one flat set without the id of the root. The name "a" occurs twice
    // and the later 3 replaces 1, which leaves two properties.
    parseInto(properties, R"(<Properties id="root"><Property name="a" value="1"/><Properties><Properties>
        <Property name="b" value="2" category="c" units="mm"/><Property name="a" value="3"/>
        </Properties></Properties></Properties>)");
    EXPECT_TRUE(properties.properties().id().empty());
    EXPECT_EQ(properties.properties().properties().size(), 2u);
    EXPECT_EQ(properties.findProperty(u"a")->value(), u"3");
    EXPECT_EQ(properties.findProperty(u"b", u"c")->units(), u"mm");
}

TEST(DWFXPageExtractor, ServesTheChildrenOfEachNamedCanvas) {
    auto extractor = std::make_unique<DWFXFixedPageResourceExtractor>(newStream(R"(<FixedPage>
        <Canvas Name="Background"><Canvas><Canvas Name="dwfresource_1"> text
            <Canvas.RenderTransform><MatrixTransform Matrix="2,0,0,2,0,0"/></Canvas.RenderTransform>
            <Canvas Name="dwfresource_9"><Path Data='M 1,2' Empty=""></Path></Canvas><G s="ä&#10;&quot;&lt;"/>
        </Canvas></Canvas></Canvas>
        <Path Name="dwfresource_4"/><Canvas Name="dwfresource_2"/><Canvas Name="dwfresource_2"><late/></Canvas>
        </FixedPage>)"),
                                                                      true);
    extractor->parse();
    // The first parse used up the stream, so a second is an error and not an empty result.
    EXPECT_EQ(failureOf([&] { extractor->parse(); }), "DWFIllegalStateException: No fixed page part stream to parse");
    // The name occurs twice and the first canvas wins, although it is empty and the later one is
    // not.
    EXPECT_EQ(bytesOf(extractor->getResourceStream(u"dwfresource_2")), "");
    // These are, in turn, a name of another form, one that does not occur, a path instead of a
    // canvas, and a canvas nested in a resource, which is served only as part of the outer one.
    for (const char16_t* name : {u"Background", u"dwfresource_3", u"dwfresource_4", u"dwfresource_9"})
        EXPECT_EQ(extractor->getResourceStream(name), nullptr);

    const auto stream = extractor->getResourceStream(u"dwfresource_1");
    // The stream has to stay readable without its extractor. Its text is written anew: the loose
    // text and the transform are gone, quotes are double, empty elements are closed short, and ä
    // and the line feed become numeric references.
    extractor.reset();
    EXPECT_EQ(bytesOf(stream), R"(<Canvas Name="dwfresource_9"><Path Data="M 1,2" Empty=""/></Canvas>)"
                               R"(<G s="&#x00E4;&#x000A;&quot;&lt;"/>)");
}

TEST(DWFXPageExtractor, KeepsTheDictionaryOfANamedCanvas) {
    DWFXFixedPageResourceExtractor extractor(newStream(R"(<FixedPage><Canvas Name="dwfresource_1">
        <Canvas.Resources><ResourceDictionary Source="a.dict"/></Canvas.Resources>
        <Canvas.RenderTransform><MatrixTransform Matrix="2,0,0,2,0,0"/></Canvas.RenderTransform>
        <Path/></Canvas><Canvas Name="dwfresource_2"><Path/></Canvas></FixedPage>)"),
                                             true);
    extractor.parse();
    // A dictionary needs an element to hang on, so the children are wrapped in a Canvas that
    // carries it; the transform is still dropped. The second canvas has no dictionary and gets no
    // wrapper.
    EXPECT_EQ(bytesOf(extractor.getResourceStream(u"dwfresource_1")),
              R"(<Canvas><Canvas.Resources><ResourceDictionary Source="a.dict"/></Canvas.Resources><Path/></Canvas>)");
    EXPECT_EQ(bytesOf(extractor.getResourceStream(u"dwfresource_2")), "<Path/>");
}

TEST(DWFXPageExtractor, KeepsTheDictionaryOfThePage) {
    DWFXFixedPageResourceExtractor extractor(newStream(R"(<FixedPage xmlns:x="u"><FixedPage.Resources>
        <ResourceDictionary><B x:Key="a"/></ResourceDictionary></FixedPage.Resources><Canvas><Canvas Name="dwfresource_1">
        <Canvas.Resources><ResourceDictionary/></Canvas.Resources><Path/></Canvas></Canvas></FixedPage>)"),
                                             true);
    extractor.parse();
    // The page's dictionary moves to an outer Canvas around the one with the canvas's own
    // dictionary, which keeps the nesting of the scopes. The prefix x was declared on the page, so
    // its declaration is repeated on the element that uses it.
    EXPECT_EQ(
        bytesOf(extractor.getResourceStream(u"dwfresource_1")),
        R"(<Canvas><Canvas.Resources><ResourceDictionary><B x:Key="a" xmlns:x="u"/></ResourceDictionary>)"
        R"(</Canvas.Resources><Canvas><Canvas.Resources><ResourceDictionary/></Canvas.Resources><Path/></Canvas></Canvas>)");
}

TEST(DWFXPageExtractor, KeepsWhatWasWholeBeforeAnError) {
    DWFXFixedPageResourceExtractor extractor(
        newStream(R"(<p><Canvas Name="dwfresource_1"><a/></Canvas><Canvas Name="dwfresource_2"><b/>)"), true);
    // The first canvas was closed before the input broke off and is served; the second never
    // ended, so it is withheld and not returned in part.
    EXPECT_THROW(extractor.parse(), DWFIOException);
    EXPECT_EQ(bytesOf(extractor.getResourceStream(u"dwfresource_1")), "<a/>");
    EXPECT_EQ(extractor.getResourceStream(u"dwfresource_2"), nullptr);
}

}  // namespace

// Font parts and their measures, and the markup of texts in a font whose every number is known.

#include <gmock/gmock.h>

#include "dwf/XAML/drawables/image_resolution.h"
#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/fonts/obfuscation.h"
#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

using namespace std::literals;
using testing::HasSubstr;

// Packs 16-bit numbers with the high byte first, as font files store them. Negative ones come out
// in two's complement, so -200 is FF 38.
std::string words(std::initializer_list<int> values) {
    std::string bytes;
    for (const int value : values) bytes += {char(value >> 8), char(value)};
    return bytes;
}

// An em of 1000, ascent 800 and descent 200. The blank is glyph 1 and 250 wide. The letter `first` and the next two
// are the glyphs 2 to 4, of which only the first two have an advance of their own: 500 and 600.
std::string tiny_font(int first = 'A', int encoding = 1, int style = 0) {
    // The cmap holds a format 4 table with two segments. The blank is mapped by its delta, 32 + 1
    // - 32 = 1. The letters go through the glyph array at the end, where the entries 1, 2, 3 plus
    // the delta 1 give the glyphs 2 to 4. The 38 is the length of that table in bytes and has to
    // follow a change to it, as the 4 that ends hhea has to match the pairs in hmtx.
    const std::pair<std::string, std::string> tables[] = {
        {"cmap", words({0,   1,         3, encoding, 0,     12,      4, 38, 0, 4, 0, 0, 0,
                        ' ', first + 2, 0, ' ',      first, 1 - ' ', 1, 0,  2, 1, 2, 3})},
        {"head", std::string(18, 0) + words({1000}) + std::string(24, 0) + words({style})},
        {"hhea", words({1, 0, 800, -200, 0, 900}) + std::string(22, 0) + words({4})},
        {"hmtx", words({900, 50, 250, 0, 500, 50, 600, 50})},
    };
    // Twelve bytes of header and four entries of 16 make 76, where the data begins; a fifth table
    // would change both the 4 and the 76. The checksums are left 0.
    std::string directory = words({1, 0, 4, 0, 0, 0}), data;
    for (const auto& [tag, bytes] : tables) {
        directory += tag + words({0, 0, 0, int(76 + data.size()), 0, int(bytes.size())});
        data += bytes;
    }
    return directory + data;
}

void embed(WT_File& file, std::string_view name, const std::string& font) {
    const auto bytes = [](std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); };
    EXPECT_OK(WT_XAML_Embedded_Font(1, 1, 1, font.size(), bytes(font), name.size(), bytes(name), 0, nullptr, false)
                  .serialize(file));
}

// With apostrophes for quotation marks.
std::string markup_of(const WT_XAML_Text& text, const std::function<void(WT_Rendition&, WT_XAML_File&)>& dress) {
    Page page = write([&](WT_XAML_File& file) {
        embed(file, "Arial", tiny_font());
        dress(file.wanted_rendition(), file);
        EXPECT_OK(text.serialize(file));
    });
    // The last drawable read back must be the text itself, so the markup cases check reading as
    // well.
    EXPECT_EQ(drawables(page).back(), describe(text));
    std::ranges::replace(page.xaml, '"', '\'');
    return page.xaml;
}

TEST(FontMetrics, SumTheAdvances) {
    const auto metrics = XamlFontMetrics::parse("OTTO" + tiny_font().substr(4));
    ASSERT_TRUE(metrics);
    const XamlFontMetrics::Extent extent = metrics->measure("AB C?", 2000);
    // C has no advance of its own and takes the last one, 600; the question mark is not in the map
    // and takes glyph 0 with 900. Size 2000 on an em of 1000 doubles the sum.
    EXPECT_DOUBLE_EQ(extent.width, 2 * (500 + 600 + 250 + 600 + 900));
    EXPECT_EQ(std::pair(extent.ascent, extent.descent), std::pair(1600., 400.));
    // With encoding 0 the letters sit from F000 up, so A, which is 41, is looked up as F041. The
    // table with encoding 10 is not used, which leaves glyph 0 for the letter.
    EXPECT_DOUBLE_EQ(XamlFontMetrics::parse(tiny_font(0xF041, 0))->measure("A", 1000).width, 500) << "symbols";
    EXPECT_DOUBLE_EQ(XamlFontMetrics::parse(tiny_font('A', 10))->measure("A", 1000).width, 900) << "no usable map";
}

TEST(FontMetrics, SurviveEveryCutAndWildNumber) {
    const std::string font = tiny_font();
    for (size_t at = 0; at < font.size(); at += 2) {
        // The fields start at even offsets, so steps of two put a cut, a large number and a zero
        // at each of them. Parsing may fail, but an accepted font must give a finite width, even
        // where the em became 0.
        for (const std::string& damaged : {font.substr(0, at), std::string(font).replace(at, 2, "\xFF\xFE"),
                                           std::string(font).replace(at, 2, "\0\0"s)}) {
            const auto metrics = XamlFontMetrics::parse(damaged);
            EXPECT_TRUE(!metrics || std::isfinite(metrics->measure(u"AB\uFFFE", 1).width)) << at;
        }
    }
    EXPECT_FALSE(XamlFontMetrics::parse(font.substr(0, 60)));
}

TEST(FontParts, AreHiddenByTheDigitsOfTheirFileName) {
    XamlFont::Key key;
    EXPECT_OK(XamlFont::keyFromPartName(key, u"/abc/{00010203-0405-0607-0809-0a0B0C0D0E0F}.odttf"));
    std::string font(34, 0);
    XamlFont::obfuscate(font, key);
    // The key is applied by XOR to the first 32 bytes, so zeros turn into the key itself, twice
    // and with the bytes of the name in reverse. The last two bytes stay 0.
    const std::string reversed = "\17\16\15\14\13\12\11\10\7\6\5\4\3\2\1\0"s;
    EXPECT_EQ(font, reversed + reversed + "\0\0"s);
    // One digit short, with 31. The hex letters of the folder and of the ending must not be
    // counted to make up for it.
    EXPECT_EQ(XamlFont::keyFromPartName(key, u"abcd/000102030405060708090A0B0C0D0E0.def"), WT_Result::Internal_Error);
}

TEST(EmbeddedFont, KeepsTheLettersOfItsName) {
    for (const std::string name : {"C\xE4n", "\xE5\xAE\x8B"}) {
        const Page page = write([&](WT_XAML_File& file) {
            embed(file, name, tiny_font());
            EXPECT_FALSE(file.fontUri(name[0] == 'C' ? u"Cän" : u"宋").empty());
        });
        std::string found;
        read(page, [&](WT_Object& object, WT_File&) {
            if (auto* font = dynamic_cast<WT_Embedded_Font*>(&object))
                found.assign(font->canonical_name().begin(), font->canonical_name().end());
        });
        EXPECT_EQ(found, name);
    }
}

TEST(EmbeddedFont, SaysThatItGotNoPart) {
    struct : Page {
        WT_Result getPartOutputStream(const DWFCore::DWFString& type, DWFCore::DWFString& name,
                                      std::unique_ptr<DWFCore::DWFOutputStream>& stream) override {
            // Reports success for the font part without setting a stream, which serialize has to
            // turn into Open_Failed.
            return type.utf8().ends_with("opentype") ? WT_Result() : Page::getPartOutputStream(type, name, stream);
        }
    } page;
    WT_XAML_File file;
    attach(file, page);
    EXPECT_OK(file.open());
    EXPECT_EQ(WT_XAML_Embedded_Font().serialize(file), WT_Result::Open_Failed);
    EXPECT_OK(file.close());
}

TEST(TextMarkup, FollowsTheAttributes) {
    using Dress = void (*)(WT_Rendition&, WT_XAML_File&);
    // AB is 500 + 600 = 1100 wide at size 1000. Right alignment therefore moves the origin to 100
    // - 1100 = -1000, and the half line moves it down by half the ascent, 400. The background adds
    // 10 on all sides of a box 1100 wide and 1000 high, hence 1120 and 1020. In the last case the
    // embedded face is bold already, so just the italics are simulated.
    const std::pair<Dress, const char*> cases[] = {
        {[](auto&, auto&) {}, "OriginX='100' OriginY='9000' UnicodeString='AB'/>"},
        {[](auto& r, auto&) { r.text_halign() = WT_Text_HAlign::Right; }, "RenderTransform='1,0,0,1,-1000,9000'"},
        {[](auto& r, auto&) { r.text_valign() = WT_Text_VAlign::Halfline; }, "RenderTransform='1,0,0,1,100,9400'"},
        {[](auto& r, auto&) { r.font().width_scale().set(512); }, "RenderTransform='0.5,0,0,1,100,9000'"},
        {[](auto& r, auto&) { r.font().oblique().set(16384); }, "RenderTransform='1,0,-1,1,100,9000'"},
        {[](auto& r, auto&) { r.font().spacing().set(2048); }, "Indices=';,,50'"},
        {[](auto& r, auto&) { r.font().font_name().set("@None"); },
         ".odttf' OriginX='100' OriginY='9000' IsSideways='true'"},
        {[](auto&, auto& f) { WT_XAML_Font("Arial", 0, 0, 0, 0, 0, 0, 70, 0, 1024, 1024, 0, 0).serialize(f); },
         "Size='70'"},
        {[](auto& r, auto&) { r.text_background() = WT_Text_Background(2, 10); }, "Data='M-10,210h1120v-1020h-1120'"},
        {[](auto& r, auto& file) {
             through<WT_XAML_Polygon>({{0, 0}, {1, 0}, {0, 1}}).serialize(file);
             r.font().style().set({.underlined = true});
         },
         "<Path Stroke='#FFFFFF' StrokeThickness='50' Data='M0,200h1100'/></Canvas>"},
        {[](auto& r, auto& file) {
             embed(file, "Bold", tiny_font('A', 1, 1));
             r.font_extension().set_canonical_name("Bold");
             r.font().style().set({.bold = true, .italic = true});
         },
         "StyleSimulations='ItalicSimulation'"},
    };
    for (const auto& [dress, piece] : cases) EXPECT_THAT(markup_of({{100, 1000}, "AB"}, dress), HasSubstr(piece));

    // The box is twice as wide as the text and half as high, hence the scales 2 and 0.5. The
    // descent of 200 shrinks to 100, which puts the baseline at 10000 - 100 = 9900.
    const Points bounds = {{0, 0}, {2200, 0}, {2200, 500}, {0, 500}};
    EXPECT_THAT(markup_of({{0, 0}, "AB", bounds.data(), 0, nullptr, 0, nullptr}, cases[0].first),
                HasSubstr("RenderTransform='2,0,0,0.5,0,9900'"));
}

TEST(TextMarkup, BorrowsTheLettersThatItsFaceLacks) {
    const std::string markup = markup_of({{0, 0}, "AabBa"}, [](WT_Rendition&, WT_XAML_File& file) {
        embed(file, "Other", tiny_font('a'));
        for (const char32_t c : {U'a', U'b', U'B'}) file.fonts().register_fallback(c, file.fonts().fontUri(u"Other"));
    });
    // The base run keeps the whole string but sets the blank, glyph 1, for borrowed letters, with
    // their widths in hundredths of the em, 50 and 60. The borrowed letters follow as runs of
    // their own: ab at 500, behind A, and a at 500 + 500 + 600 + 600 = 2200. B is not borrowed
    // despite its registered fallback, since the face has it.
    EXPECT_THAT(markup, HasSubstr("1.odttf' OriginX='0' OriginY='0' Indices=';1,50;1,60;;1,50' UnicodeString='AabBa'"));
    EXPECT_THAT(markup, HasSubstr("2.odttf' OriginX='500' OriginY='0' UnicodeString='ab'"));
    EXPECT_THAT(markup, HasSubstr("2.odttf' OriginX='2200' OriginY='0' UnicodeString='a'"));
}

TEST(TextMarkup, ATextThatCannotBeSetLeavesNoTrace) {
    const Page page = write([](WT_File& file) {
        const WT_XAML_Text text({0, 0}, "A");
        EXPECT_EQ(text.serialize(file), WT_Result::Internal_Error) << "no font";
        embed(file, "Arial", "no font file");
        EXPECT_OK(text.serialize(file));
        // The underline needs the width of the text, which the embedded bytes cannot give. The
        // plain text before it needs no measures and passes.
        file.wanted_rendition().font().style().set({.underlined = true});
        EXPECT_EQ(text.serialize(file), WT_Result::Internal_Error) << "no measures";
    });
    expect_well_formed(page);
    EXPECT_EQ(drawables(page), Trace{"Text 0,0 A"});
}

TEST(Images, AreMeasuredAsAViewerDoes) {
    const std::string png = "\x89PNG\r\n\x1A\n\0\0\0\1IHDRx...."s, jpeg = "\xFF\xD8\xFF\xE0\0\x10JFIF\0\1\1"s;
    // 11811 pixels per metre and 118 per centimetre both come to 300 per inch. Unit 0 in the JPEG
    // gives just a ratio, and a chunk length of FFFFFFFF leads nowhere, so both fall back to 96.
    const std::pair<std::string, std::optional<int32_t>> cases[] = {
        {png, 96},
        {png + "\0\0\0\x09pHYs"s + words({0, 11811, 0, 11811, 0x100}), 300},
        {png + "\xFF\xFF\xFF\xFFIDAT", 96},
        {jpeg + "\1" + words({72}), 72},
        {jpeg + "\2" + words({118}), 300},
        {jpeg + "\0"s + words({1}), 96},
        {"II*", std::nullopt},
    };
    for (const auto& [bytes, dpi] : cases) EXPECT_EQ(xaml::resolution_for_viewers(bytes), dpi);
}

TEST(Images, WithFewerPixelsThanTheySayAreNotHandedOut) {
    Page page = by_hand("",
                        "<Image Format='6' Ref='a' Width='1' Height='1' Area='0,0,1,1'/>"
                        "<Image Format='6' Ref='a' Width='9' Height='9' Area='0,0,1,1'/>");
    page.parts["a"] = "RGB";
    EXPECT_EQ(drawables(page), Trace{"Image"});
}

TEST(Images, ThatAreNotToBeHadLeaveNothingInTheirPlace) {
    // The path is filled by the image, so when the image fails the path must not turn up as a
    // polygon.
    const std::string frame = "<Path Name='N1' Fill='{StaticResource R0}' Data='M0,0h9v9h-9z'/>";
    for (const std::string image : {"Ref='none' Format='8' Width='1' Height='1' Area='0,0,9,9'",
                                    "Ref='a' Format='6' Width='9' Height='9' Area='0,0,9,9'", "Ref='a' Format='8'"}) {
        Page page = by_hand(frame, "<Image refName='N1' " + image + "/>");
        page.parts["a"] = "RGB";
        EXPECT_EQ(drawables(page), Trace{}) << image;
    }
}

TEST(Images, OfOnePartArePaidForOneByOne) {
    std::string images;
    for (int i = 0; i < 20; ++i) {
        images +=
            "<Image refName='N" + std::to_string(i) + "' Format='8' Width='1' Height='1' Area='0,0,1,1' Ref='a'/>";
    }
    Page page = by_hand("", images);
    page.parts["a"].resize(200'000);
    // Twenty images of 200,000 bytes would need 4,000,000 together. The budget holds at most six,
    // so bytes have to be given back as the images are let go.
    page.budget = std::make_shared<DWFCore::Budget>(1'200'000);
    EXPECT_EQ(drawables(page), Trace(20, "Image"));
}

}  // namespace
}  // namespace xaml_test

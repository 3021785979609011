/*
 * Checks conversion between encodings, text measuring, shaping into glyphs and the cutting down of
 * font files. Many checks compare two results with each other, such as the width in an unknown
 * face with that in its expected replacement, instead of relying on fixed numbers. Two helpers
 * serve them: widthOf measures a line, and glyphsOf shapes it and keeps the glyph indices.
 */
#include <gmock/gmock.h>

#include <thread>

#include "platform/text/code_page.h"
#include "platform/text/font_file.h"
#include "platform/text/limits.h"
#include "platform/text/shaper.h"
#include "platform/text/text_extent.h"
#include "platform/text/unicode.h"

namespace {

int32_t widthOf(const TextFace& face, std::u16string_view line) {
    int32_t em = 0, width = 0, height = 0;
    EXPECT_TRUE(measure_text(face, line.data(), int32_t(line.size()), em, width, height));
    // Holds for whatever face is measured here: the cell height is the em.
    EXPECT_EQ(height, em);
    return width;
}

std::vector<uint32_t> glyphsOf(std::u16string_view line) {
    std::vector<uint32_t> glyphs;
    // One face is used throughout, so that indices from separate calls can be compared. An index
    // alone does not tell which font it was borrowed from.
    for (const text::Glyph& glyph : text::shape({u"DejaVu Sans"}, line).glyphs) glyphs.push_back(glyph.index);
    return glyphs;
}

TEST(Unicode, ConvertsWhatIsSoundAndReplacesTheRest) {
    EXPECT_EQ(unicode::to_utf8(u"a\u00E4\u20AC\U0001F600"), "a\xC3\xA4\xE2\x82\xAC\xF0\x9F\x98\x80");
    // Each half of a surrogate pair that stands alone is replaced by itself, and the letter
    // between them survives.
    EXPECT_EQ(unicode::to_utf8(std::u16string{0xD83D, 'a', 0xDE00}), "\uFFFDa\uFFFD");
    // A lead byte and the continuation bytes after it give one replacement, whether overlong, a
    // surrogate or above U+10FFFF. C0 can never lead, so it and the byte after it are replaced
    // separately. A sequence cut short by z must not swallow the z.
    const std::pair<std::string, std::u16string> cases[] = {
        {"\xF0\x9F\x98\x80", u"\U0001F600"}, {"\xC0\xAF", u"\uFFFD\uFFFD"},   {"\xE0\x80\xAF", u"\uFFFD"},
        {"\xED\xA0\x80", u"\uFFFD"},         {"\xF4\x90\x80\x80", u"\uFFFD"}, {"\xE2\x82z\xE2", u"\uFFFDz\uFFFD"}};
    for (const auto& [utf8, expected] : cases) EXPECT_EQ(unicode::from_utf8(utf8), expected);

    EXPECT_EQ(unicode::from_windows1252("\x80\xE4\x9F"), u"\u20AC\u00E4\u0178");
    // The emoji takes two UTF-16 units but gives a single question mark.
    EXPECT_EQ(unicode::to_windows1252(u"\u20AC\u00E4\U0001F600"), "\x80\xE4?");
}

TEST(Unicode, ReadsTheCodePagesOfManyLanguages) {
    // The unknown page 4711 is read like 1252. In page 932 a lead byte at the end has lost its
    // partner and is replaced, as is 98, which page 1251 leaves unassigned.
    const std::tuple<int32_t, std::string, std::u16string> cases[] = {
        {1251, "\xCF\xF0\xE8 1", u"При 1"}, {932, "a\x93\xFA\xB1", u"a日ｱ"}, {1255, "\xE0\xE1", u"אב"},
        {65001, "\xC3\xA4", u"ä"},          {1252, "\x80\xE4", u"€ä"},       {4711, "\x80\xE4", u"€ä"},
        {932, "\x93\xFA\x93", u"日\uFFFD"}, {1251, "\x98\xCF", u"\uFFFDП"},  {1251, "", u""}};
    for (const auto& [page, bytes, expected] : cases) EXPECT_EQ(unicode::from_code_page(page, bytes), expected) << page;
}

TEST(Unicode, AFieldIsCutBetweenCharacters) {
    // "ab" and the emoji would fill the four units and leave no room for the final zero. Half a
    // pair would be broken text, so the whole emoji goes. A full field without a zero is read to
    // its end and no further.
    char16_t field[4];
    unicode::set_field(field, u"ab\U0001F600");
    EXPECT_EQ(unicode::field_text(field), u"ab");
    std::ranges::fill(field, u'x');
    EXPECT_EQ(unicode::field_text(field), u"xxxx");
}

// Widths are scaled so that the cell of 2288 units becomes an em of 2048: ten digits of 1139 units
// come to about 10195.
TEST(TextExtent, IsThatOfAFontWhoseCellIsOneEm) {
    // Digits are 1139 units wide, and the cell is 1854 + 434 units high.
    EXPECT_NEAR(widthOf({u"Liberation Sans"}, u"0000000000"), 11390 * 2048 / 2288.0, 1);
    EXPECT_EQ(widthOf({u"Arial"}, u""), 0);
    // Kerning draws the pair together by more than 50 units.
    EXPECT_LT(widthOf({u"Arial"}, u"AV"), widthOf({u"Arial"}, u"A") + widthOf({u"Arial"}, u"V") - 50);
    EXPECT_GT(widthOf({.name = u"Arial", .bold = true}, u"bold"), widthOf({u"Arial"}, u"bold"));
    int32_t em, width, height;
    EXPECT_TRUE(measure_text({u"Arial"}, u"a", 1, em, width, height));
    EXPECT_EQ(em, 2048);
    EXPECT_FALSE(measure_text({}, nullptr, 3, em, width, height));
}

TEST(TextExtent, AMissingFaceIsReplacedByOneOfItsKind) {
    // A known name wins over the family flag: Helvetica with 0x10 still gives Arial. Case does not
    // matter, and a leading @ is dropped.
    const std::pair<TextFace, std::u16string> cases[] = {{{u"no such face"}, u"Arial"},
                                                         {{u""}, u"Arial"},
                                                         {{u"no such face", 0, 0x01}, u"Courier New"},
                                                         {{u"no such face", 0, 0x10}, u"Times New Roman"},
                                                         {{u"Helvetica", 0, 0x10}, u"Arial"},
                                                         {{u"times"}, u"Times New Roman"},
                                                         {{u"Courier"}, u"Courier New"},
                                                         {{u"@Courier New"}, u"Courier New"}};
    for (const auto& [face, standIn] : cases) EXPECT_EQ(widthOf(face, u"Mill"), widthOf({standIn}, u"Mill"));
    // If the replacements had equal widths, the comparisons above would prove nothing.
    EXPECT_NE(widthOf({u"Arial"}, u"Mill"), widthOf({u"Courier New"}, u"Mill"));
    EXPECT_NE(widthOf({u"Arial"}, u"Mill"), widthOf({u"Times New Roman"}, u"Mill"));
}

TEST(TextShaper, BorrowsFromOtherFontsAndOrdersAndJoinsAsTheScriptAsks) {
    const text::ShapedText mixed = text::shape({u"Arial"}, u"a\u4E2Db");
    ASSERT_EQ(mixed.glyphs.size(), 3u);
    // The middle character comes from another font and has a real glyph there, since index 0
    // stands for a missing one; the letter after it returns to the first font.
    EXPECT_NE(mixed.glyphs[1].font, mixed.font);
    EXPECT_NE(mixed.glyphs[1].index, 0u);
    EXPECT_EQ(mixed.glyphs[2].font, mixed.font);

    const auto glyph = [](char16_t c) { return glyphsOf({&c, 1}).at(0); };
    // Glyphs come in visual order: the Hebrew letters are reversed, and the number after them
    // moves to their left but keeps its own digits in order.
    EXPECT_THAT(glyphsOf(u"a\u05D0\u05D1 12"),
                testing::ElementsAre(glyph('a'), glyph('1'), glyph('2'), glyph(' '), glyph(0x5D1), glyph(0x5D0)));
    // Two joined letters take other forms than the letter has alone.
    EXPECT_THAT(glyphsOf(u"\u0628\u0628"), testing::Each(testing::Ne(glyph(0x628))));
    EXPECT_EQ(glyphsOf(u"a\nb"), glyphsOf(u"a b"));
    EXPECT_EQ(glyphsOf(std::u16string(100'000, 'x')).size(), text::limits::kShapedLength);
}

TEST(TextShaper, SetsPlainLabelsAsItSetsAnyOtherText) {
    for (const char16_t* face : {u"Arial", u"Times New Roman", u"DejaVu Sans", u"DejaVu Serif"}) {
        for (const std::u16string label : {u"AVATAR To Y.1111 (P, W-A)", u"office", u"x", u"AV\u4E2D\u6587To"}) {
            // The added sign must not disturb what stands before it. It begins where the label
            // ends, so its x equals the label's advance.
            const text::ShapedText plain = text::shape({face}, label), other = text::shape({face}, label + u"\u00A7");
            ASSERT_EQ(plain.glyphs.size() + 1, other.glyphs.size());
            EXPECT_NEAR(plain.advance, other.glyphs.back().x, 1e-5);
            for (size_t i = 0; i < plain.glyphs.size(); ++i) {
                EXPECT_EQ(plain.glyphs[i].index, other.glyphs[i].index);
                EXPECT_NEAR(plain.glyphs[i].x, other.glyphs[i].x, 1e-5);
            }
        }
    }
}

TEST(TextShaper, ALongTextLosesNothingBetweenItsPieces) {
    // One single unit in front puts every pair at an odd position, so a cut at an even one would
    // split a pair.
    std::u16string line = u"\u00E4";
    while (line.size() < 3 * text::limits::kPieceLength) line += u"\U0001F600";
    const std::vector<uint32_t> glyphs = glyphsOf(line);
    ASSERT_EQ(glyphs.size(), (line.size() + 1) / 2);
    EXPECT_EQ(size_t(std::ranges::count(glyphs, glyphsOf(u"\U0001F600").at(0))), glyphs.size() - 1);
}

TEST(TextShaper, ServesSeveralThreadsAtOnce) {
    const int32_t expected = widthOf({u"Arial"}, u"a\u4E2D");
    std::vector<std::jthread> threads;
    for (char16_t name = 'a'; name < 'e'; ++name) {
        threads.emplace_back([=] {
            // The names differ from thread to thread and grow with i, so each round asks for
            // another face, and each must measure like Arial. The threads are joined when the
            // vector goes out of scope.
            for (int i = 0; i < 20; ++i) EXPECT_EQ(widthOf({std::u16string(i, name)}, u"a\u4E2D"), expected);
        });
    }
}

TEST(FontFile, ASubsetIsASmallerFontThatCanBeCutAgain) {
    std::vector<uint8_t> file, two, one;
    // A missing face still yields a file, that of its replacement.
    ASSERT_TRUE(LoadFontFile(u"no such face", file));
    ASSERT_TRUE(SubsetFont(file, u"a&", two));
    ASSERT_TRUE(SubsetFont(two, u"a", one));
    EXPECT_LT(two.size(), file.size() / 5);
    EXPECT_LT(one.size(), two.size());
    EXPECT_FALSE(SubsetFont({1, 2, 3}, u"a", one));
}

}  // namespace

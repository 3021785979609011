/*
 * Checks how fonts and the settings around them are written, read back and kept in the rendition
 * of a file. Most tests compare a value with its exact text or binary form through a round trip,
 * while others feed a hand-made stream to a reader and look at the resulting state. A font opcode
 * carries a mask of the fields it holds, so much here is about which fields are written, changed
 * or left alone. Further tests cover the older layout, the transform of the file, and how a code
 * page alters the reading of later texts.
 */
#include "dwf/duzizu/attributes/trusted_font_list.h"
#include "dwf/duzizu/drawables/text.h"
#include "dwf/duzizu/info/informational.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

// Has every field set. The flags show their sign by form: the same 32 bits are -2 in text and
// FEFFFFFF in binary.
const WT_Font full("Old Face", true, false, true, 161, 1, 32, 250, 1, 2, 3, 4, 0xFFFFFFFE);

// Returns a copy, because the reader that owns the font ends with this function. Feeding byte by
// byte also tests an interruption at each place in the opcode.
WT_Font font_from(std::string_view body, int version = 601) {
    const Reader reader(stream(body, version), Byte_By_Byte);
    EXPECT_EQ(reader.result, WT_Result::End_Of_Drawing);
    return reader.first<WT_Font>();
}

// Restricted to the font bit; writes the difference between the wanted font and what the file
// already has.
void sync_font(Writer& writer) {
    EXPECT_EQ(writer.wanted_rendition().sync(writer, WT_Rendition::Font_Bit), WT_Result::Success);
}

TEST(Font, WritesAllFieldsInOrder) {
    expect_round_trip(full, ASCII,
                      "\r\n(Font (Name 'Old Face') (Charset GREEK) (Pitch fixed) (Family swiss) (Style bold underlined)"
                      " (Height 250) (Rotation 1) (Widthscale 2) (Spacing 3) (Oblique 4) (Flags -2))");
    expect_round_trip(full, Binary,
                      bytes("06 FFFF 27 'Old Face' 27 A1 01 20 05 FA000000 0100 0200 0300 0400 FEFFFFFF"));
}

// The mask comes low byte first: 0100 is the name alone, and 2100 is 0x21, the name and the
// height. Values without a word of their own are written as numbers, and an empty style keeps its
// bare keyword.
TEST(Font, WritesOnlyTheFieldsThatItCarries) {
    WT_Font named;
    named.font_name().set("Mono");
    expect_round_trip(named, Binary, bytes("06 0100 27 'Mono' 27"));
    named.font_name().set(u"\u660E");
    named.height().set(7);
    expect_round_trip(named, Binary, bytes("06 2100 '{' 01000000 0E66 '}' 07000000"));

    WT_Font numbered;
    numbered.charset().set(7);
    numbered.pitch().set(3);
    numbered.family().set(1);
    numbered.style().set({});
    expect_round_trip(numbered, ASCII, "\r\n(Font (Charset 7) (Pitch 3) (Family 1) (Style))");
}

TEST(Font, AnOpcodeChangesOnlyItsOwnFields) {
    Reader reader(stream("(Font (Height 9) (Oblique 5))(Font (Name 'A B') (Weight 7 (x)) (Height 250))"));
    const WT_Font& font = reader.rendition().font();
    // The mask tells what the last opcode carried, name and height, although the oblique angle of
    // the first opcode is still in force. The unknown Weight field is skipped with its nested
    // parentheses.
    EXPECT_EQ(font.fields_defined(), 0x21);
    EXPECT_EQ(font.font_name().value(), "A B");
    EXPECT_EQ(font.height().value(), 250);
    EXPECT_EQ(font.oblique().value(), 5);
}

// The last opcode carried only the oblique angle. The height must be copied all the same, so a
// copy may not go by the mask.
TEST(Font, IsCopiedWholeWithItsRendition) {
    Reader reader(stream("(Font (Height 9))(Font (Oblique 5))"));
    WT_Rendition copy;
    copy = reader.rendition();
    EXPECT_EQ(copy.font().height().value(), 9);
}

// Unknown words fall back or are passed over, and case matters: greek is not GREEK. Numbers out of
// range are different; they are corrupt and do not wrap around, as 300 would to 44 in a byte.
TEST(Font, ReadsWordsLeniently) {
    EXPECT_EQ(font_from("(Font (Charset +77x))").charset().value(), 77);
    EXPECT_EQ(font_from("(Font (Charset greek))").charset().value(), 0);
    EXPECT_EQ(font_from("(Font (Style heavy italic (bold) underlined))").style().value(),
              (WT_Font_Style{false, true, true}));
    for (const std::string& body :
         std::vector<std::string>{"(Font (Charset 300))", "(Font (Pitch -1))", "(Font (Family 99999999999))",
                                  "(Font (Spacing 65536))", bytes("'(Font (Style {' 03000000 0000 '}))'")}) {
        EXPECT_EQ(outcome(body), WT_Result::Corrupt_Data) << body;
    }
}

TEST(Font, ReadsTheLayoutOfStreamsBelowVersion31) {
    const std::string old = bytes("06 04 'Mono' 07 A1000000 B5000000");
    const WT_Font font = font_from(old, 30);
    // The five lowest bits: name, charset, pitch, family and style. The old layout has no height
    // or later fields, so those keep their defaults, such as a height of 1000.
    EXPECT_EQ(font.fields_defined(), 0x1F);
    EXPECT_TRUE(font == WT_Font("Mono", true, true, false, 161, 1, 48, 1000, 0, 1024, 1024, 0, 0));
    EXPECT_TRUE(can_be_skipped(old, 30));
    // The charset is 256 here, one more than a byte can hold. Version 31 on the next line already
    // uses the mask.
    EXPECT_EQ(outcome(bytes("06 01 'M' 00 00010000 00000000"), 30), WT_Result::Corrupt_Data);
    EXPECT_EQ(font_from(bytes("06 2000 09000000"), 31).height().value(), 9);
}

// Setting Arial writes nothing, as a new file already has that name. The height of -300 goes out
// as 300, and the changed extension is written ahead of the font although only the font was asked
// for.
TEST(Font, SyncWritesWhatDiffersBehindAChangedExtension) {
    Writer writer(Binary);
    WT_Rendition& wanted = writer.wanted_rendition();
    wanted.font().font_name().set("Arial");
    sync_font(writer);
    wanted.font().height().set(-300);
    sync_font(writer);
    wanted.font_extension() = {"Log", "Canonical"};
    wanted.font().oblique().set(1);
    sync_font(writer);
    EXPECT_EQ(writer.body(), bytes("06 2000 2C010000") + "(FontExtension 'Log' 'Canonical')" + bytes("06 0002 0100"));
}

TEST(Font, FollowsTheTransformOfTheFile) {
    Writer writer(ASCII);
    writer.options.apply_transform = true;
    // The height is multiplied by the size of the y scale without its sign: 100 becomes 200, and
    // the least integer is capped at the greatest. A turn of 90 degrees is a quarter of 65536, or
    // 16384, and rotations wrap: 60000 + 16384 - 65536 = 10848.
    writer.options.transform = {{}, 1, -2, 90};
    for (int32_t height : {100, INT32_MIN}) {
        writer.wanted_rendition().font().height().set(height);
        sync_font(writer);
    }
    WT_Font turned;
    turned.rotation().set(60'000);
    EXPECT_EQ(turned.serialize(writer), WT_Result::Success);
    EXPECT_EQ(writer.body(),
              "\r\n(Font (Height 200) (Rotation 16384))\r\n(Font (Height 2147483647))\r\n(Font (Rotation 10848))");

    Memory_File file(stream("(Font (Height 5) (Rotation 1))"));
    file.options = writer.options;
    file.options.transform.y_scale = 2.5;
    file.set_file_mode(WT_File::Read);
    ASSERT_EQ(file.open(), WT_Result::Success);
    for (int i = 0; i < 2; ++i) ASSERT_EQ(file.read_and_dispatch_next(), WT_Result::Success);
    // Reading scales as well, 5 times 2.5, and drops the fraction. The rotation comes through as
    // it was read.
    EXPECT_EQ(file.rendition().font().height().value(), 12);
    EXPECT_EQ(file.rendition().font().rotation().value(), 1);
}

// No font is set here, yet the default must be written once with the transform applied, or readers
// would assume the plain height of 1000. Switching the transform off makes the default due again
// in its original form.
TEST(Font, TheOneThatAStreamBeginsWithFollowsTheTransformToo) {
    const auto enlarge = [](WT_File& file) {
        file.options.apply_transform = true;
        file.options.transform = {{}, 2, -2, 90};
    };
    Writer writer(ASCII);
    enlarge(writer);
    for (int i = 0; i < 2; ++i) WT_Text({0, 0}, "a").serialize(writer);
    writer.options.apply_transform = false;
    WT_Text({0, 0}, "a").serialize(writer);
    const std::string turned = "\r\n   (Text 2147483647,0 a)";
    EXPECT_EQ(writer.body(), "\r\n(Font (Height 2000) (Rotation 16384))" + turned + turned +
                                 "\r\n(Font (Height 1000) (Rotation 0))\r\n   (Text 0,0 a)");

    EXPECT_EQ(Reader(stream("(Text 0,0 a)"), Whole, enlarge).rendition().font().height().value(), 2000);
}

// A binary file gets the text opcode too; only a string beyond single bytes is put into it in
// counted binary form.
TEST(FontExtension, IsAlwaysText) {
    expect_round_trip(WT_Font_Extension("", "It's"), ASCII, "\r\n(FontExtension '' 'It\\'s')");
    expect_round_trip(WT_Font_Extension(u"\u2929", "b"), Binary,
                      bytes("'(FontExtension {' 01000000 2929 '} ' 27 'b' 27 ')'"));
}

TEST(TextAlignment, HasBothForms) {
    const WT_Text_HAlign right(WT_Text_HAlign::Right);
    const WT_Text_VAlign descent(WT_Text_VAlign::Descentline);
    const WT_Text_Background ghosted(WT_Text_Background::Ghosted, -25);
    expect_round_trip(right, Binary, bytes("'{' 04000000 7301 02 '}'"));
    expect_round_trip(descent, Binary, bytes("'{' 04000000 7501 00 '}'"));
    expect_round_trip(ghosted, Binary, bytes("'{' 08000000 7701 01 E7FFFFFF '}'"));
    expect_round_trip(right, ASCII, "\r\n(TextHAlign Right)");
    expect_round_trip(descent, ASCII, "\r\n(TextVAlign Descentline)");
    expect_round_trip(ghosted, ASCII, "\r\n(TextBackground Ghosted -25)");
}

// An unknown word or number becomes the default, 0 for horizontal and 1, Baseline, for vertical
// alignment. A wrong closing character is still corrupt, because the end of the opcode is then in
// doubt.
TEST(TextAlignment, TakesWhatItDoesNotKnowAsTheDefault) {
    const auto horizontal = [](std::string_view body) { return Reader(stream(body)).first<WT_Text_HAlign>().value(); };
    const auto vertical = [](std::string_view body) { return Reader(stream(body)).first<WT_Text_VAlign>().value(); };
    EXPECT_EQ(horizontal("(TextHAlign Centered)"), 1);
    EXPECT_EQ(horizontal("(TextHAlign center)"), 0);
    EXPECT_EQ(horizontal(bytes("'{' 04000000 7301 03 '}'")), 0);
    EXPECT_EQ(vertical("(TextVAlign Capline)"), 3);
    EXPECT_EQ(vertical("(TextVAlign Topline)"), 1);
    EXPECT_EQ(vertical(bytes("'{' 04000000 7501 05 '}'")), 1);
    EXPECT_EQ(WT_Text_VAlign::enum_to_string(9), "Baseline");
    EXPECT_EQ(outcome(bytes("'{' 04000000 7501 00 ')'")), WT_Result::Corrupt_Data);
}

TEST(CodePage, IsAlwaysText) { expect_round_trip(WT_Code_Page(932), Binary, "(CodePage 932)"); }

// The same byte CF is read as U+00CF before the code page and as U+041F behind it. Earlier texts
// keep their meaning, and writing gives back the original bytes.
TEST(CodePage, SaysWhatTheBytesOfTheTextsBehindItMean) {
    const Reader reader(stream("(Title \xCF)(CodePage 1251)(Title \xCF\xF0)"));
    EXPECT_EQ(reader.all<WT_Title>().at(0)->text().units(), u"\u00CF");
    EXPECT_EQ(reader.all<WT_Title>().at(1)->text().units(), u"\u041F\u0440");
    EXPECT_EQ(written(*reader.all<WT_Title>().at(1), Binary), "(Title \xCF\xF0)");
}

TEST(TrustedFontList, KeepsItsNamesInOrder) {
    WT_Trusted_Font_List list;
    expect_round_trip(list, Binary, "(TrustedFontList )");
    list.add({7, "Arial"});
    list.add({9, u"Caf\u00E9 (1)"});
    expect_round_trip(list, ASCII, "\r\n(TrustedFontList 'Arial'  'Caf\xE9 (1)' )");
    // Lookup goes by the index given with the font, not by its place in the list: 7 finds the
    // first entry and 0 finds nothing. Names are compared with case.
    EXPECT_EQ(list.font_at_index(7)->name(), "Arial");
    EXPECT_EQ(list.font_at_index(0), nullptr);
    EXPECT_EQ(list.index_of(u"Caf\u00E9 (1)"), 9);
    EXPECT_EQ(list.index_of("arial"), -1);

    // The text form holds no indexes, so equality has to rest on the names and their order.
    const Reader reader(stream("(TrustedFontList Arial \"Caf\xE9 (1)\")(TrustedFontList 'Caf\xE9 (1)' Arial)"));
    EXPECT_TRUE(*reader.all<WT_Trusted_Font_List>().at(0) == list);
    EXPECT_FALSE(*reader.all<WT_Trusted_Font_List>().at(1) == list);
}

}  // namespace

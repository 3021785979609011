// Strings, their conversions, number text, exceptions, identifiers and MIME types.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>
#include <set>

#include "dwfcore/MIME.h"
#include "dwfcore/NumberText.h"
#include "dwfcore/String.h"
#include "dwfcore/UUID.h"
#include "dwfcore/Vector.h"
#include "tests/core/failure.h"

namespace DWFCore {
namespace {

using namespace std::literals;
using testing::EndsWith;
using testing::MatchesRegex;

// Emptiness has one form whichever way the string was built: the conversion gives null, while
// c_str() still points to a terminator that may be read. Comparing with null is therefore the test
// for emptiness, and comparing with u"" is false even for an empty string.
TEST(String, EmptyIsTheNullPointer) {
    const char16_t* const null = nullptr;
    for (const DWFString& empty : {DWFString(), DWFString(u""), DWFString(null), DWFString(null, 4), DWFString(""),
                                   DWFString(static_cast<const char*>(nullptr)), DWFString(size_t(20))}) {
        EXPECT_EQ(static_cast<const char16_t*>(empty), nullptr);
        EXPECT_EQ(*empty.c_str(), 0);
        EXPECT_TRUE(empty == null);
        EXPECT_FALSE(empty == u"");
        EXPECT_EQ(empty, DWFString());
        EXPECT_LT(empty, DWFString(u"a"));
    }
    EXPECT_FALSE(DWFString(u"a") == null);
}

// U+1F600 starts with the unit D83D and so sorts before U+FF21, though its code point is larger.
// Signed units would put both before "A".
TEST(String, ComparesByUnsignedCodeUnit) {
    const DWFString ascending[] = {u"A", u"a", u"ab", u"\u00E9", u"\U0001F600", u"\uFF21"};
    EXPECT_TRUE(std::ranges::is_sorted(ascending));
    EXPECT_TRUE(ascending[2] == u"ab"sv && u"ab"s == ascending[2] && ascending[2] == "ab" && ascending[2] < u"b"sv);
}

TEST(String, SizesCountBytesAndTheSourceMayBeTheStringItself) {
    DWFString text(u"abcdef", 4);
    text.append("c\xC3\xA9x", 3).append(u"de", 3);
    EXPECT_EQ(text, u"abc\u00E9de");
    EXPECT_EQ(text.bytes(), 12u);
    // The source lies in the buffer that is about to grow or be overwritten, so the string must
    // not free or clobber it before copying.
    text.append(text).append(text.c_str(), 2);
    EXPECT_EQ(text, u"abc\u00E9deabc\u00E9dea");
    text.assign(text.c_str() + 1, 4);
    EXPECT_EQ(text + u"!", u"bc!");
}

TEST(String, Substring) {
    const DWFString text(u"abc\0e"sv);
    // With a length, the text is taken as counted and may cross the embedded zero; without one, it
    // ends there, hence "bc". A length that is too large is cut, but a start equal to the size of
    // 5 throws.
    EXPECT_EQ(text.substring(1, 1), u"b");
    EXPECT_EQ(text.substring(1), u"bc");
    EXPECT_EQ(text.substring(4, 100), u"e");
    EXPECT_EQ(failureOf([&] { text.substring(5, 1); }), "DWFInvalidArgumentException: Invalid starting position");
}

TEST(String, Find) {
    const DWFString text(u"abcabc");
    EXPECT_EQ(text.find(u'c', 1, true), 2);
    // Results count from the start of the string, not from the offset. An offset equal to the
    // length finds nothing, while a negative one throws.
    EXPECT_EQ(text.find(u'c', 3), 5);
    EXPECT_EQ(text.find(u'c', 6), -1);
    EXPECT_EQ(text.find(u'c', 6, true), -1);
    EXPECT_EQ(text.findFirst(u'b'), 1);
    EXPECT_EQ(text.findLast(u'b'), 4);
    EXPECT_EQ(text.find(u"bc", 2), 4);
    EXPECT_EQ(text.find(u"bcd"), -1);
    // An empty needle is not found, unlike in std::string, where it matches at once.
    EXPECT_EQ(text.find(u""), -1);
    EXPECT_EQ(DWFString::FindLast(nullptr, u'a'), -1);
    EXPECT_EQ(failureOf([&] { text.find(u'a', -1); }),
              "DWFInvalidArgumentException: iOffset must be greater than or equal to zero.");
}

TEST(String, UTF8BothWays) {
    // The pairs straddle the points where the encoding grows from one byte to two, to three and to
    // four. The last holds half a surrogate pair, which is kept as three bytes so that it survives
    // the way back.
    const std::pair<std::u16string_view, std::string> cases[] = {
        {u"\u007F\u0080", "\x7F\xC2\x80"},
        {u"\u07FF\u0800", "\xDF\xBF\xE0\xA0\x80"},
        {u"\u20AC\uFFFF", "\xE2\x82\xAC\xEF\xBF\xBF"},
        {u"\U0001F600", "\xF0\x9F\x98\x80"},
        {u"\U0010FFFF", "\xF4\x8F\xBF\xBF"},
        {u"\xD83Dz", "\xED\xA0\xBDz"},
    };
    for (const auto& [wide, narrow] : cases) {
        EXPECT_EQ(DWFString(wide).utf8(), narrow);
        EXPECT_EQ(DWFString(narrow), wide);
    }
    // Each half was encoded on its own as three bytes. Decoded side by side, they form the pair
    // again.
    EXPECT_EQ(DWFString("\xED\xA0\xBD\xED\xB8\x80"), u"\U0001F600");
    // These bits spell 0x1FFFFF, beyond the last code point 0x10FFFF, and give a single
    // replacement character.
    EXPECT_EQ(DWFString("\xF7\xBF\xBF\xBF"), u"\uFFFD");
    // A vector has no terminator behind it, so the decoder must stop by the count: the two bytes
    // of an unfinished sequence of four become one replacement character.
    const std::vector<char> cut = {'a', '\xF0', '\x9F'};
    EXPECT_EQ(DWFString(cut.data(), cut.size()), u"a\uFFFD");
}

TEST(String, UTF8BuffersNeedRoomForTheTerminator) {
    const DWFString text(u"a\u20AC");
    char narrow[5];
    // One byte for "a" and three for the euro sign. Without a buffer the call only measures, and
    // the 4 leaves out the terminator, so the buffer needs 5.
    EXPECT_EQ(DWFString::EncodeUTF8(text.c_str(), text.bytes(), nullptr, 0), 4u);
    EXPECT_EQ(failureOf([&] { text.getUTF8(narrow, 4); }), "DWFOverflowException: Buffer too small");
    EXPECT_EQ(failureOf([&] { text.getUTF8(nullptr, 4); }), "DWFInvalidArgumentException: No output buffer provided");
    // Fills the array that the comparisons and the decoding below rely on.
    EXPECT_EQ(text.getUTF8(narrow, 5), 4u);

    // The allocated copy passes to the caller, who frees it with delete[].
    char* allocated = nullptr;
    EXPECT_EQ(text.getUTF8(&allocated), 4u);
    EXPECT_STREQ(std::unique_ptr<char[]>(allocated).get(), narrow);

    char16_t wide[3];
    // Sizes are in bytes: two units and the terminator need 6, so 5 is too small, and the 4
    // returned again leaves the terminator out.
    EXPECT_EQ(failureOf([&] { DWFString::DecodeUTF8(narrow, 4, wide, 5); }), "DWFOverflowException: Buffer too small.");
    EXPECT_EQ(DWFString::DecodeUTF8(narrow, 4, wide, 6), 4u);
    EXPECT_TRUE(text == wide);
}

// Asks for the size first and then offers exactly that much, as callers do.
template <class Conversion>
std::string convertBase64(Conversion conversion, const std::string& input, bool standard) {
    // Passing no output asks for the size alone. The second call must then fill the buffer
    // exactly, since callers allocate no spare byte.
    std::vector<char> output(conversion(input.data(), input.size(), nullptr, 0, standard));
    EXPECT_EQ(conversion(input.data(), input.size(), output.data(), output.size(), standard), output.size());
    return {output.begin(), output.end()};
}

TEST(String, Base64) {
    // The other form drops the padding and writes "_" for "/", but keeps "+": the bytes FB FF FE
    // give the values 62, 63, 63, 62, hence "+//+" and "+__+".
    const struct {
        std::string bytes, standard, other;
    } cases[] = {{"", "", ""},
                 {"a", "YQ==", "YQ"},
                 {"ab", "YWI=", "YWI"},
                 {"abc", "YWJj", "YWJj"},
                 {"\xFB\xFF\xFE\x01", "+//+AQ==", "+__+AQ"}};
    for (const auto& [bytes, standard, other] : cases) {
        EXPECT_EQ(convertBase64(DWFString::EncodeBase64, bytes, true), standard);
        EXPECT_EQ(convertBase64(DWFString::EncodeBase64, bytes, false), other);
        EXPECT_EQ(convertBase64(DWFString::DecodeBase64, standard, true), bytes);
        EXPECT_EQ(convertBase64(DWFString::DecodeBase64, other, false), bytes);
    }
    // Decoding ends at the first character outside the alphabet, so the second group after the
    // line break is not read.
    EXPECT_EQ(convertBase64(DWFString::DecodeBase64, "YWJj\nYWJj", true), "abc");
    EXPECT_EQ(convertBase64(DWFString::DecodeBase64, "=", true), "");

    char small[2];
    // One byte encodes to four characters and four characters decode to three bytes; neither fits
    // into 2.
    EXPECT_THROW(DWFString::EncodeBase64("a", 1, small, 2), DWFOverflowException);
    EXPECT_THROW(DWFString::DecodeBase64("YWJj", 4, small, 2), DWFOverflowException);
}

std::string escaped(std::u16string_view text, bool escapeNonASCII) {
    char16_t xml[100];
    // Both sizes are in bytes, hence the doubling. The result leaves out the terminator, which is
    // why it can serve as the string's length.
    const size_t bytes = DWFString::EncodeXML(text.data(), text.size() * 2, xml, sizeof xml, escapeNonASCII);
    return DWFString(xml, bytes).utf8();
}

TEST(String, EncodeXML) {
    EXPECT_EQ(escaped(u"<>&\"'\x7F", true), "&lt;&gt;&amp;&quot;&apos;\x7F");
    // With the flag set, control characters and whatever lies beyond ASCII become references of
    // four digits, or eight above U+FFFF. Without it, only line feed and carriage return do, in a
    // shorter form.
    EXPECT_EQ(escaped(u"\t\n\r\u00E9\U0001F600", true), "&#x0009;&#x000A;&#x000D;&#x00E9;&#x0001F600;");
    EXPECT_EQ(escaped(u"\t\n\r\u00E9\U0001F600", false), "\t&#xa;&#xd;\u00E9\U0001F600");
    // Characters that XML forbids are dropped without an error, a lone low surrogate among them.
    EXPECT_EQ(escaped(u"a\x01\x0B\x1F\xFFFE\xFFFF\xDC00z", true), "az");
    EXPECT_EQ(escaped(u"a\x01\xD800z", false), "az");
    // The view ends in the middle of a literal, so reading on to the terminator would give
    // "abcdef".
    EXPECT_EQ(escaped(u"abcdef"sv.substr(0, 2), true), "ab");
    // A lone high surrogate throws when references are wanted, but is dropped when they are not,
    // as the case of "a\\x01\\xD800z" shows.
    EXPECT_EQ(failureOf([] { escaped(u"\xD800z", true); }), "DWFInvalidArgumentException: Not a valid Unicode string");
    EXPECT_EQ(failureOf([] { escaped(u"", true); }), "DWFInvalidArgumentException: Invalid argument");

    // Room for 18 characters and the terminator: 1 for "a", 4 for "&lt;", 1 for "b" and 6 for each
    // reference. The bytes 0 and 1 vanish, and E9 is escaped as a single byte with two digits.
    char xml[19];
    EXPECT_EQ(DWFString::EncodeXML("a<\0\1b\n\xE9", 7, xml, 19), 18u);
    EXPECT_STREQ(xml, "a&lt;b&#x0A;&#xE9;");
    EXPECT_EQ(failureOf([&] { DWFString::EncodeXML("a<b\n\xE9", 5, xml, 18); }),
              "DWFOverflowException: XML buffer provided is too small");
}

TEST(NumberText, ParseDouble) {
    // Parsing takes the longest number at the front and ignores the rest, with a comma as good as
    // a point. Exponents too large for an integer must saturate, not wrap. In the last case the
    // digits alone exceed the range of a double, so the exponent has to be counted in before
    // converting.
    const std::pair<std::string, double> cases[] = {
        {"", 0},
        {"1.5E+03", 1500},
        {"1E+03", 1000},
        {"1e5", 1e5},
        {"25e-1 7", 2.5},
        {"1e", 1},
        {"2,5", 2.5},
        {"-0.25", -0.25},
        {".05", 0.05},
        {"1.2.3", 1.2},
        {"1e+999999999999999999999999", INFINITY},
        {"1e-999999999", 0},
        {"0e999999999", 0},
        {"0." + std::string(400, '3'), 1.0 / 3},
        {"1" + std::string(400, '0') + "e-400", 1},
    };
    for (const auto& [text, value] : cases) {
        EXPECT_EQ(DWFString::StringToDouble(text.c_str()), value) << text;
        EXPECT_EQ(DWFString::StringToDouble(DWFString(text).c_str()), value) << text;
    }
}

template <class... Arguments>
std::string printed(const char* format, Arguments... arguments) {
    // The longest output is that of "%.17f" near 1.8e308: 309 digits, a point, 17 decimals and
    // perhaps a sign, which fits.
    char text[400];
    std::snprintf(text, sizeof text, format, arguments...);
    return text;
}

TEST(NumberText, AgreesWithPrintfAndReadsBackUnchanged) {
    std::mt19937_64 random(1);
    for (int i = 0; i < 3000; ++i) {
        // Odd rounds take arbitrary bit patterns, which cover all magnitudes and now and then an
        // infinity or NaN, skipped below. Even rounds take small fractions such as occur in real
        // data. The fixed seed repeats the same values in each run.
        const double value = i % 2 ? std::bit_cast<double>(random()) : double(int16_t(random())) / (1 + i);
        if (!std::isfinite(value)) continue;
        const short precision = short(i % 18), width = short(i % 30);
        ASSERT_EQ(formatDouble17(value), printed("%.17g", value));
        // Seventeen significant digits identify a double, so reading back must give the same
        // value, not just a close one.
        ASSERT_EQ(parseDouble(formatDouble17(value)), value);
        ASSERT_EQ(DWFString::DoubleToString(value, precision).utf8(), printed("%.*G", precision, value));
        // Fixed notation can run to hundreds of digits; the result is cut after 63 characters
        // without an error.
        ASSERT_EQ(DWFString::DoubleToString(value, precision, width).utf8(),
                  printed("%*.*f", width, precision, value).substr(0, 63));
    }
    EXPECT_EQ(parseDouble(formatDouble17(5e-324)), 5e-324);

    char text[32];
    // A precision of 30 is held to 17 digits. The next call has room for three characters and a
    // terminator, so the text is cut to "3.1".
    DWFString::FormatDouble(text, sizeof text, 0.1, 30, -1);
    EXPECT_STREQ(text, "0.10000000000000001");
    DWFString::FormatDouble(text, 4, 3.14159, 5, -1);
    EXPECT_STREQ(text, "3.1");
}

TEST(NumberText, Version) {
    // Two significant digits with the point kept, as printf gives for "%#.2g". That explains
    // "0.60", and "10." where 9.96 rounds up into a second digit.
    const std::pair<double, const char*> cases[] = {{0, "0.0"},    {6, "6.0"},    {6.01, "6.0"},   {1.21, "1.2"},
                                                    {0.6, "0.60"}, {9.96, "10."}, {123, "1.2e+02"}};
    for (const auto& [version, text] : cases) EXPECT_EQ(formatVersion(version), text);
}

TEST(NumberText, ParseDecimal32) {
    // Leading blanks and one sign are accepted, and a second sign ends the number before any
    // digit. Values beyond 32 bits stop at the nearest limit.
    const std::pair<const char*, int32_t> cases[] = {
        {"", 0},    {"x1", 0}, {" \t+12px", 12},          {"-7.9", -7},
        {"+-1", 0}, {"  ", 0}, {"2147483648", INT32_MAX}, {"-99999999999999999999999", INT32_MIN}};
    for (const auto& [text, value] : cases) EXPECT_EQ(parseDecimal32(text), value) << text;
}

TEST(NumberText, RepairDecimalSeparator) {
    // Not const, because the repair is made in place. A comma turns into a point only between
    // digits, and in "1,2,3" just the first does, since a number has one separator.
    std::pair<std::string, const char*> cases[] = {{"3,14 2,5", "3.14 2.5"}, {"1, 2", "1, 2"}, {"1E+05", "1E+05"},
                                                   {"1,2,3", "1.2,3"},       {"1,", "1,"},     {"", ""}};
    for (auto& [text, repaired] : cases) EXPECT_STREQ(DWFString::RepairDecimalSeparator(text.data()), repaired);
}

// The parameter's type holds commas, brackets and a nested pair of parentheses, all of which must
// be stripped from the signature to leave the bare function name.
const char* const* throwFromUnnamedNamespace(std::pair<int, void (*)()>) { throw DWFZlibDataException(u"\u00E9"); }
// Has to stay directly below the function, since it takes the line before its own for the one that
// throws.
constexpr unsigned kThrowingLine = __LINE__ - 1;

TEST(Exception, NotesItsOrigin) {
    try {
        throwFromUnnamedNamespace({});
        FAIL();
    } catch (const DWFIOException& exception) {
        EXPECT_EQ(DWFString(exception.type()), u"DWFZlibDataException");
        EXPECT_EQ(DWFString(exception.message()), u"\u00E9");
        EXPECT_STREQ(exception.function(), "DWFCore::throwFromUnnamedNamespace");
        EXPECT_THAT(exception.file(), EndsWith("text_test.cpp"));
        EXPECT_EQ(exception.line(), kThrowingLine);
    }
    // Its nested template arguments must vanish from the reported names. Being empty, it throws at
    // index 0, and eraseAt is reported under the base class that defines it.
    DWFOrderedVector<std::pair<int, DWFString*>> vector;
    EXPECT_EQ(throwerOf([] { DWFString().substring(0); }), "DWFCore::DWFString::substring");
    EXPECT_EQ(throwerOf([&] { vector[0]; }), "DWFCore::DWFOrderedVector::operator[]");
    EXPECT_EQ(throwerOf([&] { vector.eraseAt(0); }), "DWFCore::DWFVector::eraseAt");
}

TEST(Exception, CutsLongMessages) {
    // Of 600 units 511 are kept. Each takes three bytes in what(), 1533 in all, and must come
    // through without a further cut.
    const DWFMemoryException exception(std::u16string(600, u'\u20AC'));
    EXPECT_EQ(DWFString(exception.message()), std::u16string(511, u'\u20AC'));
    EXPECT_EQ(DWFString(exception.what()), exception.message());
    EXPECT_STREQ(DWFMemoryException(nullptr).what(), "");
}

// Fixed first bytes make the count predictable, which a drawn identifier would not be.
DWFUUID startingAt(const DWFUUIDImpl::Bytes& bytes) { return DWFUUID(std::make_unique<DWFUUIDImpl_System>(bytes)); }

TEST(UUID, CountsInTheFirstGroup) {
    DWFUUID uuid = startingAt({0xFF, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15});
    // The first three groups are little-endian, so FF 01 02 03 reads 030201FF. The short form
    // encodes the bytes as they lie, in the Base64 variant without padding.
    EXPECT_EQ(uuid.uuid(false), u"030201FF-0504-0706-0809-0A0B0C0D0E0F");
    EXPECT_EQ(uuid.uuid(true), u"_wECAwQFBgcICQoLDA0ODw");
    // Adding one to 030201FF carries into the next byte: 03020200. The other groups stay as they
    // are.
    EXPECT_EQ(uuid.next(false), u"03020200-0504-0706-0809-0A0B0C0D0E0F");
}

TEST(UUID, DrawsAnewAtFirstAndBeforeTheCountWraps) {
    const auto random = MatchesRegex("[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}-[0-9A-F]{12}");
    // The count starts at FFFFFFED. One step to FFFFFFEE is still allowed, but the next call draws
    // a new random identifier instead of counting to the end, where numbers would repeat.
    DWFUUID uuid = startingAt({0xED, 0xFF, 0xFF, 0xFF});
    EXPECT_EQ(uuid.next(false), u"FFFFFFEE-0000-0000-0000-000000000000");
    EXPECT_THAT(uuid.next(false).utf8(), random);
    EXPECT_THAT(DWFUUID().next(false).utf8(), random);
    EXPECT_NE(DWFUUID().next(true).utf8(), DWFUUID().next(true).utf8());
}

TEST(UUID, FallsBackWhenTheSystemRefuses) {
    struct Refusing : DWFUUIDImpl {
        std::unique_ptr<DWFUUIDImpl> clone() const override { return std::make_unique<Refusing>(); }
        const DWFString& uuid(bool) override { throw DWFNotImplementedException(u"Failed to acquire UUID"); }
        const DWFString& next(bool squash) override { return uuid(squash); }
    };
    // Both calls of this implementation throw, so whatever comes out below is made by the
    // fallback.
    DWFUUID uuid(std::make_unique<Refusing>());
    std::set<DWFString> seen;
    // The insertion reports false on a repeat, so 5000 distinct identifiers are demanded.
    // Afterwards uuid() must give one that next() has handed out and not a new one.
    for (int i = 0; i < 5000; ++i) ASSERT_TRUE(seen.insert(uuid.next(true)).second);
    EXPECT_TRUE(seen.contains(uuid.uuid(true)));
}

TEST(MIME, Extensions) {
    EXPECT_EQ(DWFString(DWFMIME::GetExtension(u"image/jpeg")), u"jpg");
    EXPECT_EQ(DWFString(DWFMIME::GetExtension(u"application/x-font-s")), u"ef__s");
    EXPECT_EQ(DWFString(DWFMIME::GetExtension(u"application/vnd.ms-package.xps-fixedpage+xml")), u"fpage");
    // The lookup heeds case, and a miss gives null and not an empty string, so callers must check
    // before use.
    for (const char16_t* unknown : {u"IMAGE/JPEG", u"image/", u"", static_cast<const char16_t*>(nullptr)})
        EXPECT_EQ(DWFMIME::GetExtension(unknown), nullptr);
}

}  // namespace
}  // namespace DWFCore

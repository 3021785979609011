// The XML serializer, the encoding streams and the XML parser.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <span>

#include "dwfcore/BufferStream.h"
#include "dwfcore/EncodingStream.h"
#include "dwfcore/XMLBuildable.h"
#include "dwfcore/XMLParser.h"
#include "dwfcore/XMLSerializer.h"
#include "dwfcore/limits.h"
#include "tests/core/failure.h"
#include "tests/support/scratch.h"

namespace DWFCore {
namespace {

using namespace std::literals;
using testing::StartsWith;

// Takes bytes until it is full.
struct TextSink : DWFOutputStream {
    void flush() override { ++flushes; }
    size_t write(const void* buffer, size_t count) override {
        // Returns a short count once full. The difference is unsigned, so capacity must not be set
        // below the length already held.
        count = std::min(count, capacity - text.size());
        text.append(static_cast<const char*>(buffer), count);
        return count;
    }

    std::string text;
    size_t capacity = SIZE_MAX;
    int flushes = 0;
};

// Hands out a few bytes at a time, and promises more for ever.
struct Trickle : DWFBufferInputStream {
    explicit Trickle(std::string bytes) : DWFBufferInputStream(std::move(bytes)) {}

    // Never falls to 0, so a reader has to stop at an empty read and not at this figure.
    size_t available() const override { return 1000; }
    size_t read(void* buffer, size_t count) override {
        return DWFBufferInputStream::read(buffer, std::min<size_t>(count, 3));
    }
};

// Writes down what it is told, as in "(a x=1;text)".
template <class Callback>
struct RecorderOf : Callback {
    void notifyStartElement(const char* name, const char** attributes) override {
        events += "("s + name;
        for (const auto [attribute, value] : XMLAttributes(attributes))
            events += " " + std::string(attribute) + "=" + value;
        events += ';';
        // Runs after the event is noted, so that a callback that throws or stops the parser still
        // leaves its element in the record.
        if (onStart) onStart();
    }
    void notifyEndElement(const char*) override { events += ')'; }
    // The characters carry no terminator, so the length decides. Text that arrives in several
    // pieces joins up here, which keeps the tests independent of how it was cut.
    void notifyCharacterData(const char* characters, int length) override { events.append(characters, length); }

    std::string events;
    std::function<void()> onStart;
};
using Recorder = RecorderOf<DWFXMLCallback>;

// The events of a document, or its failure.
template <class Callback = DWFXMLCallback>
std::string parsed(std::string document) {
    RecorderOf<Callback> recorder;
    DWFBufferInputStream stream(std::move(document));
    const std::string failure = failureOf([&] { DWFXMLParser(&recorder).parseDocument(stream); });
    // A failure replaces the events noted up to that point, so a test sees one or the other.
    return failure.empty() ? recorder.events : failure;
}

class XMLSerializer : public testing::Test {
protected:
    XMLSerializer() { m_xml.attach(m_sink); }

    const std::string& written() {
        // The serializer holds its output back until it is detached. Detaching twice does no harm,
        // so a test may call this again, but it has to attach anew before writing more.
        m_xml.detach();
        return m_sink.text;
    }

    // The order matters: the serializer refers to the sink and the identifier source, so both must
    // be built before it and destroyed after it.
    TextSink m_sink;
    DWFUUID m_uuid;
    DWFXMLSerializer m_xml{m_uuid};
};

TEST_F(XMLSerializer, WritesCompactly) {
    const int32_t integers[] = {1, -2, 3};
    m_xml.emitXMLHeader();
    m_xml.startElement(u"Page", u"dwf:");
    m_xml.addAttribute(u"name", DWFString(u"A&B"));
    // An attribute with an empty value is left out, not written as left-out="".
    m_xml.addAttribute(u"left-out", u"");
    m_xml.addAttribute("id", "1<\u00E9", "x:");
    m_xml.startElement(u"Numbers");
    m_xml.addAttribute(u"i", integers, 3);
    m_xml.addAttribute(u"zero", 0);
    m_xml.addAttribute(u"u", UINT32_MAX);
    // Nine significant digits identify a float and seventeen a double, hence the different lengths
    // of 0.1 below.
    m_xml.addAttribute(u"f", 0.1f);
    m_xml.addAttribute(u"d", 0.1, u"x:");
    m_xml.endElement();
    m_xml.startElement(u"Empty");
    // Even empty text closes the start tag, which gives "<Empty></Empty>" where Numbers ends in
    // "/>".
    m_xml.addCData(u"");
    m_xml.endElement();
    m_xml.endElement();
    // Nothing has reached the sink yet; detaching writes everything and flushes once.
    EXPECT_EQ(m_sink.text, "");
    EXPECT_EQ(written(), R"(<?xml version="1.0" encoding="utf-8" ?><dwf:Page name="A&amp;B" x:id="1&lt;&#x00E9;">)"
                         R"(<Numbers i="1 -2 3" zero="0" u="4294967295" f="0.100000001" x:d="0.10000000000000001"/>)"
                         R"(<Empty></Empty></dwf:Page>)");
    EXPECT_EQ(m_sink.flushes, 1);
}

TEST_F(XMLSerializer, SplicesStreamsThatPromiseMoreThanTheyHold) {
    Trickle attribute(" Data='M 0,0'"), child("<c/>");
    m_xml.startElement(u"a");
    // With false the bytes land inside the open start tag, as attributes. With true the tag is
    // closed first, so the bytes become content. Swapping the two calls would put the attribute
    // behind the ">".
    m_xml.insertXMLStream(&attribute, false);
    m_xml.insertXMLStream(&child, true);
    m_xml.endElement();
    EXPECT_EQ(written(), "<a Data='M 0,0'><c/></a>");
}

TEST_F(XMLSerializer, AFailingOperationWritesNothing) {
    EXPECT_EQ(failureOf([&] { m_xml.endElement(); }), "DWFUnexpectedException: No open element");
    m_xml.startElement(u"a");
    EXPECT_EQ(failureOf([&] { m_xml.addAttribute(u"n", static_cast<const double*>(nullptr), 1); }),
              "DWFInvalidArgumentException: No values provided for attribute");
    EXPECT_EQ(failureOf([&] { m_xml.insertXMLStream(nullptr); }), "DWFUnexpectedException: No input stream specified");
    // The value is bad only at its end, so the name and the first part must not have been written
    // when the exception comes.
    EXPECT_THROW(m_xml.addAttribute(u"n", u"half \xD800"), DWFInvalidArgumentException);
    // Besides the plain mistakes, these are characters near or among letters: the multiplication
    // sign is no name character, and U+0132 and U+10000 are refused although the fifth edition of
    // XML 1.0 would allow them.
    for (const char* name : {"", "1st", "a b", "a>", "\u00D7", "a\u20AC", "\u0132", "\U00010000"})
        EXPECT_EQ(failureOf([&] { m_xml.startElement(name); }), "DWFInvalidArgumentException: Not a valid XML name");
    m_xml.addCData(u"x");
    // An element takes text once: the first call closes the start tag, and the second finds none
    // open. Ending the element still works.
    EXPECT_EQ(failureOf([&] { m_xml.addCData(u"y"); }), "DWFUnexpectedException: No open element");
    m_xml.endElement();
    // None of the failed calls has left a trace between the tags.
    EXPECT_EQ(written(), "<a>x</a>");
    EXPECT_EQ(failureOf([&] { m_xml.emitXMLHeader(); }), "DWFUnexpectedException: No output stream attached");
    EXPECT_EQ(throwerOf([&] { m_xml.startElement(u"a"); }), "DWFCore::DWFXMLSerializer::startElement");
}

TEST_F(XMLSerializer, ReportsAFullStreamExceptFromItsDestructor) {
    m_sink.capacity = 5;
    m_xml.startElement(u"a");
    // Text of 20000 characters outgrows what is held back, so the full sink is noticed here, while
    // the small endElement below passes quietly.
    EXPECT_THROW(m_xml.addAttribute(u"long", std::string(20000, 'x')), DWFIOException);
    m_xml.endElement();
    EXPECT_THROW(m_xml.detach(), DWFIOException);
    // The failed detach has let go of the sink, so it can be attached again. The header then waits
    // for the destructor, which meets the full sink and must swallow the error, since throwing
    // there would end the program.
    m_xml.attach(m_sink);
    m_xml.emitXMLHeader();
}

TEST_F(XMLSerializer, NestsAsDeeplyAsTheParserReads) {
    for (size_t i = 0; i < limits::kMaxXMLDepth; ++i) m_xml.startElement(u"a");
    // The refused element must not count, as exactly kMaxXMLDepth elements are closed afterwards.
    EXPECT_THROW(m_xml.startElement(u"a"), DWFUnexpectedException);
    for (size_t i = 0; i < limits::kMaxXMLDepth; ++i) m_xml.endElement();
    EXPECT_THAT(parsed(written()), StartsWith("(a;(a;"));
}

TEST_F(XMLSerializer, EveryCharacterSatisfiesXmllintAndThoseOfXMLComeBack) {
    DWFString all, legal;
    // The variable is wider than 16 bits because a char16_t would wrap after 0xFFFF and never end
    // the loop.
    for (char32_t unit = 1; unit <= 0xFFFF; ++unit) {
        // A lone high surrogate makes the serializer throw. Low ones stay in, because they are
        // dropped silently, like other characters that XML forbids.
        if (unit >= 0xD800 && unit <= 0xDBFF) continue;
        all += char16_t(unit);
        if (unit == 9 || unit == 10 || unit == 13 || (unit >= 0x20 && unit < 0xD800) ||
            (unit > 0xDFFF && unit < 0xFFFE))
            legal += char16_t(unit);
    }
    // "]]>" may not stand raw in text, and the other two need surrogate pairs.
    const DWFString more(u"]]>\U0001F600\U0010FFFF");
    m_xml.emitXMLHeader();
    m_xml.startElement(u"Gr\u00F6\u00DFe");
    m_xml.addAttribute("\u540D", (all + more).utf8());
    m_xml.addCData(all + more);
    m_xml.endElement();

    const testing_support::Scratch scratch;
    const auto file = testing_support::writeFile(scratch / "all.xml", written());
    // Needs xmllint on the machine. It judges the syntax independently, so an error shared by our
    // serializer and parser would still show.
    const auto result = testing_support::runCommand("xmllint --noout " + testing_support::shellWord(file));
    EXPECT_EQ(result.status, 0) << result.output;
    const std::string text = (legal + more).utf8();
    // Tabs and line ends come back only if they were written as references: a parser turns raw
    // ones in attributes into blanks, and a raw carriage return in text into a line feed.
    EXPECT_TRUE(parsed(written()) == "(Gr\u00F6\u00DFe \u540D=" + text + ";" + text + ")");
}

TEST(XMLNamespace, NeedsBothHalves) {
    EXPECT_EQ(failureOf([] { DWFXMLNamespaceBase(u"p", u""); }),
              "DWFInvalidArgumentException: The full namespace definition must be provided.");
}

TEST(EncodingStreams, Chain) {
    TextSink sink;
    // A raw pointer, since the next encoder owns it, while the test must still reach it to attach
    // the sink later.
    auto* utf8 = new DWFUTF8EncodingOutputStream(nullptr, false);
    DWFXMLEncodingOutputStream wide(utf8, true, true), narrow(&sink, false, false);
    // The failed "a" must not be kept and sent later: the text at the end starts with the euro
    // sign.
    EXPECT_EQ(failureOf([&] { wide.write(u"a", 2); }), "DWFNullPointerException: No stream to write to");
    EXPECT_EQ(throwerOf([&] { wide.flush(); }), "DWFCore::DWFUTF8EncodingOutputStream::flush");

    utf8->attach(&sink, false);
    EXPECT_EQ(utf8->write(u"\u20AC", 2), 2u);
    EXPECT_EQ(wide.write(u"a<b", 6), 6u);
    // Writes return the bytes taken, not those produced: seven control characters vanish and "&"
    // becomes five bytes, yet the result is 8.
    EXPECT_EQ(narrow.write("\1\2\3\4\5\6\7&", 8), 8u);
    EXPECT_THROW(narrow.write("", 0), DWFInvalidArgumentException);
    EXPECT_EQ(sink.text, "\u20ACa&lt;b&amp;");
}

TEST(EncodingStreams, TakeTextThatIsCutAnywhere) {
    const std::u16string text = u"plain \u20AC \U0001F600.";
    std::string bytes(reinterpret_cast<const char*>(text.data()), 2 * text.size());
    TextSink utf8, xml;
    DWFUTF8EncodingOutputStream utf8Encoder(&utf8, false);
    DWFUTF8EncodingOutputStream narrowing(&xml, false);
    DWFXMLEncodingOutputStream xmlEncoder(&narrowing, false, true);
    for (DWFOutputStream* encoder :
         {static_cast<DWFOutputStream*>(&utf8Encoder), static_cast<DWFOutputStream*>(&xmlEncoder)}) {
        // Three bytes at a time cut through units of two. The pair of U+1F600 fills bytes 16 to
        // 19, and the read that ends at byte 17 parts its halves. The encoder must keep the rest
        // for the next call and still report all three bytes as taken, or copyStream would see a
        // write error.
        Trickle source(bytes);
        EXPECT_EQ(copyStream(source, *encoder), bytes.size());
    }
    EXPECT_EQ(utf8.text, "plain \u20AC \U0001F600.");
    EXPECT_EQ(xml.text, "plain &#x20AC; &#x0001F600;.");

    // Room for one of the two bytes. The encoder must throw, as a count of encoded bytes would
    // tell its caller nothing about the input.
    utf8.capacity = utf8.text.size() + 1;
    EXPECT_THROW(utf8Encoder.write(u"ab", 4), DWFIOException);
}

TEST(XMLParser, Documents) {
    // One zero byte after the document is tolerated and two are not. The suffix s keeps such zeros
    // in the string. A DOCTYPE that names an outside file is passed over without its content,
    // whereas declarations of its own, and so entities, are refused. UTF-16 is recognised with or
    // without a byte order mark.
    const std::pair<std::string, std::string> cases[] = {
        {"<p:a y='&#x1F600;' x=''>t&lt;<b/></p:a>", "(p:a y=\U0001F600 x=;t<(b;))"},
        {"<a/>\0"s, "(a;)"},
        {"<!DOCTYPE a SYSTEM 'file:///etc/passwd'><a/>", "(a;)"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE9</a>", "(a;\u00E9)"},
        {"\xFF\xFE<\0a\0/\0>\0"s, "(a;)"},
        {"<\0a\0/\0>\0"s, "(a;)"},
        {"\xFE\xFF\0<\0a\0/\0>"s, "(a;)"},
        {"", "DWFIOException: no element found [line: 1]"},
        {"<a>\n\n</b>", "DWFIOException: mismatched tag [line: 3]"},
        {"<a/>\0\0"s, "DWFIOException: not well-formed (invalid token) [line: 1]"},
        {"<a x='1' x='2'/>", "DWFXMLDuplicateAttributeException: duplicate attribute [line: 1]"},
        {"<!DOCTYPE a [<!ENTITY e 'x'>]><a>&e;</a>", "DWFIOException: DOCTYPE with declarations of its own [line: 1]"},
    };
    for (const auto& [document, expected] : cases) EXPECT_EQ(parsed(document), expected);
    EXPECT_EQ(failureOf([] { DWFXMLParser(nullptr); }), "DWFNullPointerException: Callback Pointer is Null ");
}

TEST(XMLParser, GivesReadersOfOurFormatsTheirUsualPrefixes) {
    // The address decides and not the prefix. Inside e:b the prefix q is bound to another address,
    // so q:x stays as it is, even though the declaration stands in the same tag. After that
    // element the outer binding holds again and q:c becomes dwf:c. The declarations themselves
    // pass unchanged.
    const std::pair<std::string, std::string> cases[] = {
        {"<q:a xmlns:q='DWF-Manifest:6.0' q:x='1'><e:b xmlns:e='DWF-ePlot:1.2' xmlns:q='urn:q' q:x='2'/><q:c/></q:a>",
         "(dwf:a xmlns:q=DWF-Manifest:6.0 dwf:x=1;(dwf:b xmlns:e=DWF-ePlot:1.2 xmlns:q=urn:q q:x=2;)(dwf:c;))"},
        {"<x:a xmlns:x='http://schemas.microsoft.com/xps/2005/06'/>",
         "(a xmlns:x=http://schemas.microsoft.com/xps/2005/06;)"},
        {"<dwf:a xmlns:dwf='DWF-eModel:1.0'/>", "(dwf:a xmlns:dwf=DWF-eModel:1.0;)"},
        {"<ePlot:a xmlns:ePlot='DWF-Manifest:6.0'/>", "(dwf:a xmlns:ePlot=DWF-Manifest:6.0;)"},
    };
    for (const auto& [document, expected] : cases) EXPECT_EQ(parsed<DWFXMLFormatCallback>(document), expected);
    // Anybody else may write the names again, with the declarations that he hears.
    EXPECT_EQ(parsed("<q:a xmlns:q='DWF-Manifest:6.0' q:x='1'/>"), "(q:a xmlns:q=DWF-Manifest:6.0 q:x=1;)");
}

TEST(XMLParser, OnlyTheLastZeroByteIsDroppedWhereverBlocksEnd) {
    // Blocks are 16384 bytes. With seven bytes of tags, the final zero falls on offsets 16377 to
    // 16396 and so lies before, at and after the end of a block.
    for (size_t size = 16370; size < 16390; ++size) {
        const std::string text(size, 'x');
        EXPECT_THAT(parsed("<a>" + text + '\0' + "</a>"), StartsWith("DWFIOException"));
        EXPECT_TRUE(parsed("<a>" + text + "</a>" + '\0') == "(a;" + text + ")");
    }
    const std::string text(20000, 'x');
    // In little-endian UTF-16 the closing ">" itself ends in a zero byte. That byte belongs to the
    // document and must not be dropped.
    const DWFString wide = u"\uFEFF<a>" + DWFString(text) + u"</a>";
    EXPECT_TRUE(parsed({reinterpret_cast<const char*>(wide.c_str()), wide.bytes()}) == "(a;" + text + ")");
}

TEST(XMLParser, RefusesDeepNesting) {
    std::string document;
    // None of the elements is closed, so the depth must be refused before the end of the input
    // brings another error.
    for (int i = 0; i < 300'000; ++i) document += "<a>";
    EXPECT_EQ(parsed(document), "DWFUnexpectedException: elements are nested too deeply [line: 1]");
}

TEST(XMLParser, RefusesATagWithAFloodOfAttributesButNotAFloodOfTags) {
    // The value of 4 MiB makes the parser read in large blocks, so that thousands of small tags
    // arrive together. Counting attributes by block and not by tag would refuse them wrongly.
    std::string tag = "<a", tags = "<a b='" + std::string(4 << 20, 'v') + "'>";
    for (size_t i = 0; i < limits::kMaxXMLAttributes + 10'000; ++i) {
        tag += " b=''";
        tags += "<a b=''/>";
    }
    const std::string refusal = "DWFIOException: tag has too many attributes [line: 1]";
    // The names repeat as well, but the refusal for their number comes first, before a duplicate
    // is reported.
    EXPECT_EQ(parsed(tag + "/>"), refusal);
    EXPECT_THAT(parsed(tags + "</a>").substr(0, 9), "(a b=vvvv");

    // In UTF-16 a letter may have the byte of "<" in it.
    std::u16string wide = u"<a";
    // These two letters have 0x3C as their high and their low byte. A count that began anew at
    // each such byte would never reach the limit.
    for (size_t i = 0; i < limits::kMaxXMLAttributes + 10'000; ++i) wide += u" b='\u3C00\u4E3C'";
    EXPECT_EQ(parsed({reinterpret_cast<const char*>(wide.data()), 2 * wide.size()}), refusal);
}

TEST(XMLParser, ReadsInLargerBlocksOnlyWhileATagIsUnfinished) {
    struct Counting : DWFBufferInputStream {
        using DWFBufferInputStream::DWFBufferInputStream;
        size_t read(void* buffer, size_t count) override {
            ++reads;
            largest = std::max(largest, count);
            return DWFBufferInputStream::read(buffer, count);
        }
        size_t reads = 0, largest = 0;
    };
    const std::string blanks(4 << 20, ' ');
    Counting oneTag("<a b='" + blanks + "'/>"), padded(blanks + "<a>" + blanks + "</a>" + blanks);
    Recorder recorder;
    DWFXMLParser(&recorder).parseDocument(oneTag);
    EXPECT_TRUE(recorder.events == "(a b=" + blanks + ";)");
    // At 16 KiB a read, 4 MiB would take 256 reads. Fewer than 20 are possible only if the blocks
    // grow while the tag is open.
    EXPECT_LT(oneTag.reads, 20u);
    DWFXMLParser(&recorder).parseDocument(padded);
    // The same amount of blanks outside of tags leaves the block size alone.
    EXPECT_EQ(padded.largest, 16384u);
}

TEST(XMLParser, StopsAndResumes) {
    const std::string large(50'000, 'x');
    Trickle stream("<a>1<b/><c v='" + large + "'>2</c><d/></a>");
    Recorder recorder;
    DWFXMLParser parser(&recorder);
    // A stop takes effect after the current tag, so "<b/>" still reports its end, and text before
    // the next element comes with the following step. The value of c is longer than a block, so
    // unread input has to survive between calls.
    recorder.onStart = [&] { parser.stopParser(); };
    for (const std::string& step : {"(a;"s, "1(b;)"s, "(c v=" + large + ";", "2)(d;)"s, ")"s}) {
        EXPECT_FALSE(parser.finished());
        parser.parseDocument(stream);
        EXPECT_EQ(std::exchange(recorder.events, {}), step);
    }
    EXPECT_TRUE(parser.finished());
    // Once finished, a further call neither reports anything nor fails.
    parser.parseDocument(stream);
    EXPECT_EQ(recorder.events, "");
}

TEST(XMLParser, AnExceptionFromANotificationEndsTheParse) {
    Recorder recorder;
    DWFXMLParser parser(&recorder);
    const std::pair<std::function<void()>, const char*> cases[] = {
        {[] { throw DWFUserCancelledException(u"enough"); }, "DWFUserCancelledException: enough"},
        {[&] { parser.stopParser(), parser.stopParser(); }, "DWFIOException: parser suspended [line: 1]"},
        {[&] { parser.initializeParser(); }, "DWFIllegalStateException: The parser is running"},
    };
    for (const auto& [action, failure] : cases) {
        DWFBufferInputStream stream("<a/>"s);
        // Needed in each round, because a failed parser refuses further input until it is
        // initialised again.
        parser.initializeParser();
        recorder.onStart = action;
        EXPECT_EQ(failureOf([&] { parser.parseDocument(stream); }), failure);
        // No ")" follows: after the failure, the end of the same tag is no longer reported.
        EXPECT_EQ(std::exchange(recorder.events, {}), "(a;");
        EXPECT_THROW(parser.parseDocument(stream), DWFIllegalStateException);
    }
}

TEST(XMLParser, ReadsThroughTheCallbacksFilter) {
    struct Renaming : DWFBufferInputStream {
        // Starts without a source, as the parser puts the document's stream beneath the filter
        // when it begins.
        Renaming() : DWFBufferInputStream(static_cast<DWFInputStream*>(nullptr), false) {}
        size_t read(void* buffer, size_t count) override {
            count = DWFBufferInputStream::read(buffer, count);
            // Only the bytes really read are changed; the rest of the buffer is undefined.
            std::ranges::replace(std::span(static_cast<char*>(buffer), count), 'a', 'b');
            return count;
        }
    };
    Recorder recorder;
    recorder.setStreamFilter(new Renaming, true);
    DWFBufferInputStream stream("<a/>"s);
    DWFXMLParser(&recorder).parseDocument(stream);
    EXPECT_EQ(recorder.events, "(b;)");
}

}  // namespace
}  // namespace DWFCore

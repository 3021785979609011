// What the XML parser adds to Expat, and whether large texts and many observers cost in line with their size.

#include <expat.h>

#include <string>
#include <vector>

#include "bench/measure.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/XMLParser.h"
#include "dwfcore/XMLSerializer.h"

using namespace DWFCore;

namespace {

// Builds one Page with `elements` children that all carry the same value. The number of tags and
// the length of an attribute can thus be varied apart: 500,000 short ones in one case, a single
// one of 100 million characters in another.
std::string writeDocument(int elements, const DWFString& value) {
    DWFBufferOutputStream stream(1024);
    DWFUUID uuid;
    DWFXMLSerializer xml(uuid);
    xml.attach(stream);
    xml.startElement(u"Page");
    for (int i = 0; i < elements; ++i) {
        xml.startElement(u"Path");
        xml.addAttribute(u"Name", i);
        xml.addAttribute(u"Data", value);
        xml.endElement();
    }
    xml.endElement();
    xml.detach();
    return stream.release();
}

// The handler does nothing, so the time is that of the parser itself and not of a reader behind
// it.
void parse(const std::string& document) {
    struct : DWFXMLCallback {
        void notifyStartElement(const char*, const char**) override {}
    } callback;
    DWFBufferInputStream stream(document.data(), document.size());
    DWFXMLParser(&callback).parseDocument(stream);
}

// The baseline registers empty handlers too, so Expat still has to prepare names, attributes and
// text for them.
void parseWithBareExpat(const std::string& document) {
    constexpr size_t kBlock = 16384;
    XML_Parser expat = XML_ParserCreate(nullptr);
    XML_SetElementHandler(
        expat, [](void*, const char*, const char**) {}, [](void*, const char*) {});
    XML_SetCharacterDataHandler(expat, [](void*, const char*, int) {});
    for (size_t at = 0; at < document.size(); at += kBlock)
        XML_Parse(expat, document.data() + at, int(std::min(kBlock, document.size() - at)), false);
    // An empty last block, marked as final, tells Expat that the document has ended.
    XML_Parse(expat, nullptr, 0, true);
    XML_ParserFree(expat);
}

// The text grows by three characters a call. If each append copied what is already there, twice
// the calls would take four times as long.
void appendPieces(int count) {
    DWFString text;
    for (int i = 0; i < count; ++i) text.append(u"abc");
}

// The vector gets its full size first, so no observer moves while the ownable may refer to it.
// They leave in the order in which they came.
void observeAndLeave(int count) {
    std::vector<DWFOwner> observers(count);
    DWFOwnable ownable;
    for (DWFOwner& observer : observers) ownable.observe(observer);
    for (DWFOwner& observer : observers) ownable.unobserve(observer);
}

// A ratio of 2 is in line with the size; quadratic work would show 4.
template <class Work>
void reportDoubling(const char* what, Work work, int size) {
    // The limit of 2.5 lies between the 2 of linear work and the 4 of quadratic work, with some
    // room for noise.
    bench::report(what, bench::seconds([&] { work(size); }), bench::seconds([&] { work(size / 2); }), 2.5);
}

}  // namespace

int main() {
    const std::string many = writeDocument(500'000, u"M 10,20 L 30,40 50,60 70,80 90,100");
    bench::report("parse XML / Expat with empty handlers", bench::seconds([&] { parse(many); }),
                  bench::seconds([&] { parseWithBareExpat(many); }), 1.5);

    // Expat reports a start tag only once it is complete. A value of this length arrives in many
    // blocks, and work repeated over the whole value for each block would show in the ratio.
    const std::string large = writeDocument(1, std::u16string(100'000'000, u'1'));
    const std::string half = writeDocument(1, std::u16string(50'000'000, u'1'));
    bench::report("parse one attribute of 100 MB / of 50 MB", bench::seconds([&] { parse(large); }, 3),
                  bench::seconds([&] { parse(half); }, 3), 2.5);
    reportDoubling(
        "write one attribute of 100 MB / of 50 MB", [](int size) { writeDocument(1, std::u16string(size, u'1')); },
        100'000'000);
    reportDoubling("a million appends / half a million", appendPieces, 1'000'000);
    reportDoubling("400,000 observers / 200,000", observeAndLeave, 400'000);
}

// Does the cost of a content library grow in line with its size? Each figure is for 200,000 objects over 100,000.

#include <string>

#include "bench/measure.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"

namespace {

using namespace DWFPackaging;

constexpr int kObjects = 100'000;
constexpr int kRuns = 3;

// The shape that a search inside a loop likes least: all objects have one parent, entity, feature, group and set.
std::string document(int objects) {
    std::string children, members;
    for (int i = 0; i < objects; ++i) {
        const std::string id = "o" + std::to_string(i);
        children += "<Object id='" + id + "' entityRef='e' featureRefs='f' refs='s'><Property name='mark' value='" +
                    id + "'/></Object>";
        members += id + " ";
    }
    return "<Content><SharedProperties><Properties id='s'/></SharedProperties><Features><Feature id='f'/></Features>"
           "<Entities><Entity id='e'/></Entities><Objects><Object id='root' entityRef='e'>" +
           children + "</Object></Objects><Groups><Group id='g' contentElementRefs='" + members +
           "'/></Groups></Content>";
}

struct OneDocument : DWFPackageReader {
    std::unique_ptr<DWFInputStream> extract(const DWFString&, bool) override {
        return std::make_unique<DWFBufferInputStream>(bytes);
    }

    SharedBytes bytes;
};

struct Costs {
    double load = 1e9, write = 1e9, mergeNew = 1e9, mergeAgain = 1e9, remove = 1e9;
};

void write(DWFContent& content) {
    DWFBufferOutputStream bytes(1 << 20);
    DWFXMLSerializer serializer(*content.getIDProvider());
    serializer.attach(bytes);
    content.serializeXML(serializer, DWFXMLSerializable::eContent);
    serializer.detach();
}

// Each step changes the library, so the whole sequence is repeated and the best time of each step kept.
void measure(int objects, Costs& best) {
    const auto time = [](double& cost, auto&& step) { cost = std::min(cost, bench::seconds(step, 1)); };
    OneDocument package;
    package.bytes = std::make_shared<const std::string>(document(objects));
    DWFContentManager manager;
    DWFContent& source = *manager.addContent(u"source", &package);
    DWFContent& target = *manager.addContent(u"target");

    time(best.load, [&] { source.load(); });
    time(best.write, [&] { write(source); });
    time(best.mergeNew, [&] { target.mergeContent(&source, true); });
    time(best.mergeAgain, [&] { target.mergeContent(&source, false); });
    time(best.remove, [&] { target.removeEntity(u"e"); });
}

}  // namespace

int main() {
    Costs once, twice;
    for (int run = 0; run < kRuns; ++run) {
        measure(kObjects, once);
        measure(2 * kObjects, twice);
    }
    bench::report("loading twice the objects", twice.load, once.load, 2);
    bench::report("writing twice the objects", twice.write, once.write, 2);
    bench::report("merging twice the objects into an empty library", twice.mergeNew, once.mergeNew, 2);
    bench::report("merging twice the objects into one that has them all", twice.mergeAgain, once.mergeAgain, 2);
    bench::report("removing twice the objects", twice.remove, once.remove, 2);
}

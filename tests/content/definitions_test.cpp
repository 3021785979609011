/*
 * Checks how object definitions and coordinate systems are read, resolved and written, mostly by
 * comparing short strings. The ObjectDefinition tests pass a body to read, which wraps it in the
 * root element and parses it into the definition. Instances are then joined to their objects and
 * children by linkInstances, which the tests call before they ask for inherited properties,
 * resolved children or parents. The other tests build their objects directly and look at the XML
 * that these write.
 */
#include "dwf/package/content/CoordinateSystem.h"
#include "dwf/package/content/ObjectDefinition.h"
#include "tests/content/library.h"

namespace DWFPackaging::test {
namespace {

using testing::HasSubstr;

// Makes a property set with a single property. The refs are ids separated by spaces, and may name
// sets that come later or do not exist.
std::string set(const std::string& id, const std::string& refs, const std::string& name, const std::string& value) {
    return "<Properties id='" + id + "' refs='" + refs + "'><Property name='" + name + "' value='" + value +
           "'/></Properties>";
}

void read(DWFObjectDefinitionReader& reader, const std::string& body) {
    parse(reader, "<ePlot:PageObjectDefinition dwf:version='1.25'>" + body + "</ePlot:PageObjectDefinition>");
}

std::string propertiesOf(DWFObjectDefinition& definition, const DWFString& id) {
    return values(definition.getInstanceProperties(id)->getProperties());
}

TEST(ObjectDefinition, TheNearestPropertyWins) {
    DWFObjectDefinition definition;
    // Object o refers to t and then to s, and s refers to later. Both t and later set b, and the
    // reference named last wins, so instance 1 gets b=later. Instance 2 has a set of its own that
    // refers to t, which is nearer than the object, so it gets b=t and c=own. The second object
    // with the id o is ignored, and so is the unknown set never.
    read(definition, set("s", "later never", "a", "s") + set("later", "", "b", "later") + set("t", "", "b", "t") +
                         "<Objects><Object id='o'>" + set("", "t s ", "c", "object") + "</Object>" + "<Object id='o'>" +
                         set("", "", "lost", "1") + "</Object></Objects><eModel:Instances>" +
                         "<Instance id='1' object='o' nodes='7' children='2  3 '/>" + "<Instance id='2' object='o'>" +
                         set("", "t", "c", "own") + "</Instance></eModel:Instances>");
    definition.linkInstances();

    EXPECT_EQ(definition.version(), 1.25);
    EXPECT_EQ(propertiesOf(definition, u"1"), "a=s b=later c=object");
    EXPECT_EQ(propertiesOf(definition, u"2"), "a=s b=t c=own");
    // The same set is returned both times, so it is not put together again for each call.
    EXPECT_EQ(definition.getInstanceProperties(u"1"), definition.getInstanceProperties(u"1"));
    EXPECT_EQ(failureOf([&] { propertiesOf(definition, u"3"); }), "DWFDoesNotExistException: Unknown instance ID");
    // The children are given as '2  3 '. No instance 3 exists, so it is left out, and the extra
    // spaces add nothing.
    EXPECT_EQ(ids(definition.findInstance(u"1")->getResolvedChildren()), "2");
    EXPECT_EQ(definition.findInstance(u"2")->getParent(), definition.findInstance(u"1"));
    EXPECT_EQ(definition.findInstance(u"2")->getSequence(), 2u);
}

TEST(ObjectDefinition, EndsOnRingsAndLongChains) {
    std::string sets;
    for (int i = 0; i < 3000; ++i) {
        // Each set names its successor twice, and set 2999 leads back to 0. Following every path
        // would double the work at each step and never end.
        const std::string next = std::to_string((i + 1) % 3000);
        sets += set(std::to_string(i), next + " " + next, "n", std::to_string(i));
    }
    DWFObjectDefinition definition;
    read(definition, sets + "<Instances><Instance id='i' children='i'><Properties refs='5'/></Instance></Instances>");
    definition.linkInstances();
    // Every set in the ring defines n, and set 5 is the one that the instance refers to directly.
    EXPECT_EQ(propertiesOf(definition, u"i"), "n=5");
}

TEST(ObjectDefinition, ABadDocumentDoesNotSpoilTheNext) {
    DWFObjectDefinition definition;
    parse(definition, "<Other><Objects><Object id='foreign'/></Objects></Other>");
    // The body leaves its elements open, so the closing root tag that read appends does not match
    // and the parse fails.
    EXPECT_THAT(failureOf([&] { read(definition, "<Objects><Object id='half'><Properties>"); }),
                HasSubstr("DWFIOException"));
    // This document is unclosed too, but its 5,000 nested elements bring a different exception.
    EXPECT_THAT(failureOf([&] { read(definition, "<Objects><Object>" + repeated("<a>", 5000)); }),
                HasSubstr("DWFUnexpectedException"));
    read(definition,
         "<Objects><Instance id='stray'><Properties><Property name='n'/></Properties></Instance>"
         "<Object/><Object id='o'/></Objects>");
    // None of the earlier attempts may leave an object behind, and an instance placed among the
    // objects does not count as one.
    for (const char* id : {"foreign", "half", "stray"}) EXPECT_EQ(definition.findObject(id), nullptr) << id;
    EXPECT_NE(definition.findObject(u"o"), nullptr);
}

TEST(ObjectDefinition, NumbersGiveWayToRealIds) {
    for (const bool realFirst : {true, false}) {
        const auto probe = DWFXMLElementBuilder().buildDefinedObjectInstance(AttributeList{}, 0);
        // An instance without an id gets a running number. If the probe got 7, the next would get
        // 8, so the document gives 8 to a real instance. The bare one has to move on to 9, even
        // when it comes first.
        const int next = std::stoi(probe->id().utf8()) + 1;
        const std::string real = "<Instance id='" + std::to_string(next) + "' nodes='real'/>";
        const std::string bare = "<Instance nodes='bare'/>";
        DWFObjectDefinition definition;
        read(definition, "<Instances>" + (realFirst ? real + bare : bare + real) + "</Instances>");
        EXPECT_EQ(definition.findInstance(std::to_string(next))->getNodes(), u"real");
        EXPECT_EQ(definition.findInstance(std::to_string(next + 1))->getNodes(), u"bare");
    }
}

TEST(DefinedObject, WritesItsLivingChildrenByKey) {
    DWFDefinedObject object(u"o"), first(u"first"), second(u"second");
    object.addChild(&second, 2);
    // The temporary owner deletes this child at the end of the statement, so it must be missing
    // from the output. The others are written by key, 1 before 2, not in the order they were
    // added.
    object.addChild(std::make_unique<DWFDefinedObject>(u"gone").get(), 0);
    object.addChild(&first, 1);
    EXPECT_EQ(written(object, kInDescriptor), R"(<dwf:Object id="o" children="first second "/>)");

    auto instance = object.instance(u"4");
    EXPECT_EQ(object.getInstance(u"4"), instance.get());
    const std::string element = written(*instance, 0);
    EXPECT_EQ(element, "<Instance id=\"" + instance->id().utf8() + R"(" object="o" nodes="4"/>)");
    instance.reset();
    // The object does not keep its instance alive; once the caller lets go of it, the lookup finds
    // nothing.
    EXPECT_EQ(object.getInstance(u"4"), nullptr);
    EXPECT_EQ(failureOf([&] { object.instance({}); }), "DWFInvalidArgumentException: Instance node must be specified");
}

TEST(CoordinateSystem, ReadsAtMostNineNumbers) {
    // Places without a number keep the value of the identity matrix, and numbers after the ninth
    // are ignored. The one too large for a double comes out as 1, and 0.5 still lands in the
    // second place.
    const std::pair<const char*, const char*> cases[] = {
        {"2 3", "2 3 0 0 1 0 0 0 1"},
        {"1 2 3 4 5 6 7 8 9 10 11", "1 2 3 4 5 6 7 8 9"},
        {"1e+2000000000 0.5", "1 0.5 0 0 1 0 0 0 1"},
    };
    for (const auto& [rotation, expected] : cases) {
        DWFCoordinateSystem system;
        system.parseAttributeList(AttributeList{"type", "", "ePlot:originY", "2.5", "rotation", rotation, "id", "i"});
        // The copy takes over the attributes but not this property, which is why the expected
        // element has no content.
        system.addProperty(u"not", u"copied");
        DWFCoordinateSystem copy(system);
        EXPECT_EQ(written(copy, 0),
                  R"(<CoordinateSystem type="markedup" originX="0" originY="2.5" originZ="0" rotation=")" +
                      std::string(expected) + R"(" id="i"/>)");
    }
}

}  // namespace
}  // namespace DWFPackaging::test

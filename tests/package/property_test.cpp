/*
 * Checks properties, the containers that hold them and the property sets that nest and refer to
 * each other. The tests build small structures, change or delete parts of them and then compare
 * lists of values, labels or ids, or the XML that is written. Much of it concerns ownership: a
 * container deletes what it owns, merely points to what it references, and has to forget either
 * when it is destroyed elsewhere. Some tests also create so many properties that contents are
 * paged out of memory and must come back unchanged.
 */
#include <gtest/gtest.h>

#include "dwf/package/PropertySet.h"
#include "tests/package/packages.h"

namespace DWFPackaging::test {
namespace {

// Since values in these tests tell the properties apart, one string shows both which are listed
// and in what order.
std::string values(const IteratorPtr<DWFProperty*>& properties) { return listed(properties, &DWFProperty::value); }

TEST(Namespaces, TheKindOfSectionGoesBeforeTheOwnPrefix) {
    DWFUnits element;
    EXPECT_EQ(element.namespaceXML(0x4), u"dwf:");
    element.setDefaultNamespace(u"own:");
    // The lowest bit that stands for a kind decides. 0x1B has the bits 1, 2, 8 and 16 and gives
    // ePlot, 0x1A lacks the 1 and gives eModel, 0x18 leaves Data and 0x10 Signatures. 0x404 has
    // none of these, so the prefix of the element itself is used.
    const std::pair<unsigned, DWFString> cases[] = {
        {0x1B, u"ePlot:"}, {0x1A, u"eModel:"}, {0x18, u"Data:"}, {0x10, u"Signatures:"}, {0x404, u"own:"}};
    for (const auto& [flags, prefix] : cases) EXPECT_EQ(element.namespaceXML(flags), prefix);

    EXPECT_THROW(DWFXMLNamespace(u"eCommon:", u"uri"), DWFInvalidArgumentException);
    EXPECT_NO_THROW(DWFXMLNamespace(u"dwf", u"uri"));
    EXPECT_NO_THROW(DWFXMLNamespace(u"Signatures:", u"uri"));
}

TEST(Property, FurtherAttributesCanBeChangedWhileOthersArePagedOut) {
    DWFProperty property(u"n", u"v");
    for (const char* name : {"changed", "removed"}) property.addXMLAttribute({u"x", u"uri"}, name, u"old");
    // The reference is taken before the crowd is created and used afterwards, so a change made
    // through it has to reach the property even if many others were touched in between.
    auto&& attributes = property.attributes();
    const std::vector<DWFProperty> crowd(10000, property);

    // Assigns the whole group for x, so the attribute called removed disappears. Of the two
    // entries for changed the first one stays.
    attributes[u"x"] = {{u"changed", u"new"}, {u"changed", u"twice"}};
    EXPECT_EQ(written(property, 0), R"(<Property name="n" value="v" x:changed="new" xmlns:x="uri"/>)");
    // Copies have attributes of their own and still hold the two old ones.
    EXPECT_EQ(crowd.front().attributes().at(u"x").size(), 2u);
}

TEST(Property, KeepsFurtherAttributesAndPassesOverThoseThatCannotBeWritten) {
    DWFProperty property;
    // The ePlot prefix is ignored, so n becomes the name, and the later plain name is kept as a
    // further attribute under unknown. A plain x lands there too, after which dwf:x adds nothing.
    // An empty value, an empty prefix and an empty local name are passed over.
    property.parseAttributeList(AttributeList{"x",     "1",      "dwf:x", "2",     "ePlot:name", "n",  "name",
                                              "again", "ns:bar", "b",     "empty", "",           ":y", "3",
                                              "z:",    "4",      "units", "mm",    "value",      "<v>"});
    EXPECT_EQ(written(property, 0),
              R"(<Property name="n" value="&lt;v&gt;" units="mm" ns:bar="b" unknown:x="1" unknown:name="again")"
              R"( xmlns:ns="ns" xmlns:unknown="unknown"/>)");
    property = {};
    // Attributes in xmlns come out as namespace declarations, and xml:lang needs none, so the URI
    // given here is not written in either case.
    property.addXMLAttribute(DWFXMLNamespace(u"xmlns", u"-"), u"a", u"urn:a");
    property.addXMLAttribute(DWFXMLNamespace(u"xml", u"-"), u"lang", u"de");
    EXPECT_EQ(written(property, 0), R"(<Property xml:lang="de" xmlns:a="urn:a"/>)");
    EXPECT_EQ(failureOf([&] { property.addXMLAttribute(DWFXMLNamespace(u"a", u"a"), u"name", {}); }),
              "DWFInvalidArgumentException: Attribute name and value parameters must be provided.");
}

// In a manifest the prefix is dwf even if a kind of section is given as well. In a descriptor the
// kind decides, and a kind without a document gives no prefix.
TEST(Property, TakesThePrefixOfItsDocument) {
    DWFProperty property(u"n", u"v", u"c", u"t", u"u");
    const std::string rest = R"(Property name="n" value="v" category="c" type="t" units="u"/>)";
    EXPECT_EQ(written(property, kInManifest | DWFXMLSerializable::eEPlot), "<dwf:" + rest);
    EXPECT_EQ(written(property, kInDescriptor | DWFXMLSerializable::eData), "<Data:" + rest);
    EXPECT_EQ(written(property, DWFXMLSerializable::eEPlot), "<" + rest);
}

TEST(Property, ComesBackWholeAfterItWasPagedOut) {
    DWFPropertyContainer container;
    DWFProperty* const first = container.addProperty(u"first", u"v", u"c", u"t", u"u");
    first->addXMLAttribute(DWFXMLNamespace(u"ns", u"uri"), u"a", u"\u00E4\u4E2D");
    first->addXMLAttribute(DWFXMLNamespace(u"ns", u"uri"), u"b", u"2");
    const std::string before = written(*first, 0);

    // Three times the limit is enough to push the first property out, as nothing touches it during
    // the loop.
    for (unsigned i = 0; i < 3 * DWFMemoryManager::kHighLimit; ++i) container.addProperty(std::to_string(i), u"v");
    // Without this bound the comparison below would also pass if nothing had ever been paged out.
    ASSERT_LE(DWFMemoryManager::Instance().inUseCount(), DWFMemoryManager::kHighLimit + 1);
    DWFProperty copy = *first;
    EXPECT_EQ(written(copy, 0), before);
    // A copy belongs to no container, although its source does.
    EXPECT_EQ(copy.owner(), nullptr);
    EXPECT_EQ(container.findProperty(u"7")->name(), u"7");

    DWFProperty::tPropertyContent content;
    // An empty archive is refused rather than read as an empty property.
    EXPECT_THROW(DWFProperty::tPropertyArchive::load(content, {}), DWFUnexpectedException);
}

// Listing by key sorts by category and then by name: z without a category, b and c in x, b in y,
// hence 2 4 3 1. The last addition has the key of the first and replaces it, but takes the last
// place in the order of addition.
TEST(PropertyContainer, ListsByKeyOrByAdditionAndAReplacementGoesLast) {
    DWFPropertyContainer container;
    container.addProperty(u"b", u"replaced", u"x");
    container.addProperty(u"b", u"1", u"y");
    container.addProperty(u"z", u"2");
    container.addProperty(u"c", u"3", u"x");
    container.addProperty(u"b", u"4", u"x");

    EXPECT_EQ(values(container.getProperties()), "2 4 3 1");
    EXPECT_EQ(values(container.getProperties(u"x")), "4 3");
    EXPECT_EQ(values(container.getPropertiesInAddOrder()), "1 2 3 4");
    EXPECT_EQ(values(container.getPropertiesInAddOrder(u"x")), "3 4");
    // For an unknown category one listing returns null and the other an empty iterator, so callers
    // have to treat the two differently.
    EXPECT_EQ(container.getProperties(u"w"), nullptr);
    EXPECT_FALSE(container.getPropertiesInAddOrder(u"w")->valid());
    // Without a category the lookup does not fall back on others, though b exists in both x and y.
    EXPECT_EQ(container.findProperty(u"b"), nullptr);

    DWFProperty twin(u"c", u"copied", u"x");
    // Removal goes by name and category, not by address: the twin was never added, yet the
    // property with value 3 goes.
    container.removeProperty(&twin, true);
    EXPECT_EQ(values(container.getProperties(u"x")), "4");
    // Passed without ownership, the property is copied, so the container holds another object and
    // the twin stays free.
    container.addProperty(&twin, false);
    EXPECT_NE(container.findProperty(u"c", u"x"), &twin);
    EXPECT_EQ(twin.owner(), nullptr);
    EXPECT_EQ(failureOf([&] { container.addProperty(nullptr, true); }), "DWFNullPointerException: Property was null");
}

TEST(PropertyContainer, FollowsAPropertyThatIsRenamedMovedOrDeleted) {
    DWFPropertyContainer container;
    DWFProperty* const renamed = container.addProperty(u"a", u"1");
    DWFProperty* const moved = container.addProperty(u"b", u"2");
    // Adding a property that is already there changes nothing, not even its place.
    container.addProperty(renamed, true);
    EXPECT_EQ(values(container.getPropertiesInAddOrder()), "1 2");

    // The new name is the one that moved already has. Deleting the renamed property must clear its
    // own entry and leave the one for moved alone.
    renamed->setName(u"b");
    delete renamed;
    EXPECT_EQ(container.findProperty(u"a"), nullptr);
    EXPECT_EQ(container.findProperty(u"b"), moved);

    // The temporary container takes the property over and deletes it at the end of the statement,
    // so the first container has to let go of it.
    DWFPropertyContainer().addProperty(moved, true);
    EXPECT_TRUE(container.properties().empty());
}

TEST(PropertyContainer, WritesOwnedOnesBesideItselfAndReferencesAsIds) {
    DWFPropertyContainer container(u"C"), named(u"N"), nameless;
    auto* const owned = new DWFPropertyContainer(u"O");
    owned->addProperty(u"n", u"v");
    container.addPropertyContainer(owned);
    // A second addition of the same container has no effect, as it is written once.
    container.addPropertyContainer(owned);
    const std::string ownedXML = R"(<Properties id="O"><Property name="n" value="v"/></Properties>)";
    // The container itself has neither properties nor references yet, so it writes no element of
    // its own.
    EXPECT_EQ(written(container.serializer(), 0), ownedXML);

    container.referencePropertyContainer(&named);
    container.referencePropertyContainer(&nameless);
    // Destroyed at the end of this statement, so it must vanish from the references and not show
    // up in refs.
    container.referencePropertyContainer(std::make_unique<DWFPropertyContainer>(u"dead").get());
    // N is now referenced twice. The removal takes the first entry, which is why N comes after the
    // nameless one in refs.
    container.referencePropertyContainer(&named);
    EXPECT_TRUE(container.removeReferencedPropertyContainer(&named));
    const std::string document = written(container.serializer(), 0);
    // A container without an id receives one of 22 characters by the time it is written, since a
    // reference needs something to point to.
    EXPECT_EQ(nameless.id().chars(), 22u);
    EXPECT_EQ(document, ownedXML + R"(<Properties id="C" refs=")" + nameless.id().utf8() + R"( N "/>)");

    delete owned;
    EXPECT_EQ(container.findPropertyContainer(u"O"), nullptr);
}

TEST(PropertyContainer, WhatItLetsGoOfOutlivesIt) {
    DWFPropertyContainer referenced(u"r");
    DWFPropertyContainer::tList released;
    {
        DWFPropertyContainer parent;
        auto* const doomed = new DWFPropertyContainer(u"d");
        parent.addPropertyContainer(doomed);
        parent.addPropertyContainer(new DWFPropertyContainer(u"o"));
        parent.referencePropertyContainer(&referenced);
        EXPECT_EQ(parent.findReferencedPropertyContainer(u"r"), &referenced);
        EXPECT_EQ(parent.findReferencedPropertyContainer(u"o"), nullptr);
        // The container is merely referenced, so it is not removed as an owned one and nothing is
        // deleted.
        EXPECT_FALSE(parent.removeOwnedPropertyContainer(&referenced, true));
        EXPECT_TRUE(parent.removeOwnedPropertyContainer(doomed, true));
        // Hands back both kinds in one list, the owned ones first. Those no longer have an owner,
        // so the caller must delete them, but must not delete the referenced ones.
        parent.removeAllPropertyContainers(released);
        for (const char16_t* id : {u"d", u"o", u"r"}) EXPECT_EQ(parent.findPropertyContainer(id), nullptr);
    }
    ASSERT_EQ(released.size(), 2u);
    const std::unique_ptr<DWFPropertyContainer> owned(released[0]);
    EXPECT_EQ(owned->id(), u"o");
    EXPECT_EQ(released[1], &referenced);
}

TEST(PropertyContainer, CopyingMovesOrRefersToWhatTheSourceOwns) {
    struct Case {
        bool takeOwnership, makeReferences;
        const char *owned, *referenced, *sourceOwned, *sourceReferenced;
    };
    // With neither flag the target refers to O and the source keeps it. With the first flag O
    // moves to the target. With both, the source refers to O from then on, and because its
    // references are copied too, the target owns O and also refers to it.
    for (const Case& c : {Case{false, false, "", "O R", "O", "R"}, Case{true, false, "O", "R", "", "R"},
                          Case{true, true, "O", "R O", "", "R O"}}) {
        DWFPropertyContainer source, target, referenced(u"R");
        source.addProperty(u"n", u"v");
        source.addPropertyContainer(new DWFPropertyContainer(u"O"));
        source.referencePropertyContainer(&referenced);
        target.copy(source, c.takeOwnership, c.makeReferences);

        // Properties are duplicated whatever the flags are, so the two containers never share one.
        EXPECT_NE(target.findProperty(u"n"), source.findProperty(u"n"));
        EXPECT_EQ(values(target.getProperties()), "v");
        EXPECT_EQ(listed(target.ownedContainers(), &DWFPropertyContainer::id), c.owned);
        EXPECT_EQ(listed(target.referencedContainers(), &DWFPropertyContainer::id), c.referenced);
        EXPECT_EQ(listed(source.ownedContainers(), &DWFPropertyContainer::id), c.sourceOwned);
        EXPECT_EQ(listed(source.referencedContainers(), &DWFPropertyContainer::id), c.sourceReferenced);
    }
}

// The root owns "open" and "closed", each with a child, and refers to "other", which refers back to it.
struct PropertySetGraph : testing::Test {
    PropertySetGraph() {
        for (const char16_t* label : {u"open", u"closed"}) {
            DWFPropertySet* const set = root.addPropertySet(label);
            fill(*set);
            fill(*set->addPropertySet(DWFString(label) + u"-child"));
        }
        // The last one added is the set labelled closed. Closing it also gives it the set id S.
        static_cast<DWFPropertySet*>(root.ownedContainers().back())->setClosed(u"S");
        fill(other);
        root.referencePropertySet(&other);
        // Closes a circle, so a search that did not remember where it has been would never end.
        other.referencePropertySet(&root);
    }
    // The property in own is unique to its set, while shared exists in each filled set and carries
    // the label, which reveals where a search found it. The schema goes to the two children and to
    // other.
    static void fill(DWFPropertySet& set) {
        set.addProperty(set.label(), set.label(), u"own");
        set.addProperty(u"shared", u"nearest:" + set.label());
        if (set.label() != u"open" && set.label() != u"closed") set.setSchemaID(u"schema");
    }

    DWFPropertySet root{u"root"}, other{u"other"};
};

// Closing hides the child from lookups by name, but the closed set itself can still be searched.
TEST_F(PropertySetGraph, AClosedSetHidesWhatIsBelowIt) {
    EXPECT_NE(root.findProperty(u"closed", u"own", false), nullptr);
    EXPECT_EQ(root.findProperty(u"closed-child", u"own", false), nullptr);
    EXPECT_NE(root.findProperty(u"closed-child", u"own", true), nullptr);
    EXPECT_NE(root.findProperty(u"other", u"own", false), nullptr);

    // Without closed sets the listing leaves out the properties of closed as well as those of its
    // child. The name shared appears once, from the first set that has it.
    EXPECT_EQ(values(root.getAllProperties(false)), "open nearest:open open-child other");
    EXPECT_EQ(values(root.getAllProperties(u"own", true)), "open closed open-child closed-child other");
    EXPECT_EQ(root.getAllProperties(u"none", true), nullptr);
    // Lists the closed set itself but not its child. Direct members come first, owned before
    // referenced, and deeper levels follow.
    EXPECT_EQ(listed(root.getAllPropertySets(false), &DWFPropertySet::label), "open closed other open-child");
    EXPECT_EQ(listed(root.getAllPropertySets(true), &DWFPropertySet::label),
              "open closed other open-child closed-child");
}

TEST_F(PropertySetGraph, OwnedDescendantsAreFoundBeforeReferencedSets) {
    // Both children and other have this schema. The set called other is one step away and
    // open-child two, yet the owned one wins.
    EXPECT_EQ(root.findPropertySet(u"schema", DWFPropertySet::eSchemaID)->label(), u"open-child");
    EXPECT_EQ(root.findPropertyInSet(u"S", u"shared", {}, DWFPropertySet::eSetID)->value(), u"nearest:closed");
    root.setId(u"R");
    // A set does not find itself, even though other refers back to the root.
    EXPECT_EQ(root.findPropertySet(u"R", DWFPropertySet::eID), nullptr);
    EXPECT_EQ(other.findPropertySet(u"R", DWFPropertySet::eID), &root);
}

// A search that called itself for each reference would be nested up to 30000 deep here and could
// exhaust the stack. The vector gets its full size at once because the references hold the
// addresses of its elements.
TEST(PropertySet, SearchesALongChainOfReferences) {
    std::vector<DWFPropertySet> chain(30000);
    for (size_t i = 1; i < chain.size(); ++i) chain[i - 1].referencePropertySet(&chain[i]);
    chain.back().setId(u"last");
    EXPECT_EQ(chain.front().findPropertySet(u"last", DWFPropertySet::eID), &chain.back());
}

TEST(PropertySet, ReadsAndWritesItsIdentityAndNestsWhatItOwns) {
    DWFPropertySet set, referenced;
    tUnresolvedList unresolved;
    // The text of refs is put aside in the list, since the ids in it may belong to sets that have
    // not been read yet. The prefixed label comes after the plain one and does not replace it.
    set.parseAttributeList(AttributeList{"id", "A", "label", "L", "schemaId", "X", "setId", "S", "closed", "true",
                                         "refs", "R Q ", "dwf:label", "no"},
                           unresolved);
    ASSERT_EQ(unresolved.size(), 1u);
    EXPECT_EQ(unresolved[0].references, u"R Q ");
    referenced.parseAttributeList(AttributeList{"id", "R", "closed", "True"}, unresolved);
    // The value is compared with its case, so True does not close a set.
    EXPECT_FALSE(referenced.isClosed());

    // Resolves R by hand. Q stays unresolved and is therefore missing from refs in the output.
    set.referencePropertyContainer(&referenced);
    set.addPropertySet(u"child")->setId(u"B");
    set.addProperty(u"n", u"v");
    // Unlike plain containers, which are written beside their owner, an owned set is nested inside
    // it, after the properties.
    const std::string children = R"(<dwf:Property name="n" value="v"/><dwf:Properties id="B" label="child"/>)";
    EXPECT_EQ(written(set.serializer(), DWFXMLSerializable::eContent),
              R"(<dwf:Properties id="A" label="L" schemaId="X" setId="S" closed="true" refs="R ">)" + children +
                  "</dwf:Properties>");
    // With this flag the element is taken to be open already, so neither its tag nor its
    // attributes are written.
    EXPECT_EQ(written(set.serializer(), DWFXMLSerializable::eContent | DWFXMLSerializable::eElementOpen), children);

    DWFPropertyContainer plain;
    // A set accepts nothing but other sets, owned or referenced, and cannot be closed with an
    // empty set id.
    EXPECT_THROW(set.addPropertyContainer(&plain), DWFInvalidArgumentException);
    EXPECT_THROW(set.referencePropertyContainer(&plain), DWFInvalidArgumentException);
    EXPECT_THROW(set.setClosed({}), DWFInvalidArgumentException);
}

}  // namespace
}  // namespace DWFPackaging::test

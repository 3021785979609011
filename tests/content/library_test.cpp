/*
 * Tests contents from loading to merging: a document is read, looked through or edited, and then
 * compared as text or as a list of ids. Most of the loading tests start from kHouse, whose parts
 * refer to each other across all kinds of elements, so that a lost or doubled reference shows in
 * the output. Instances are read separately, resource by resource, and need the content loaded
 * first because they name its elements. The last tests turn to the manager, which owns the
 * contents and chooses the primary one.
 */
#include "tests/content/library.h"

namespace DWFPackaging::test {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(ContentLoading, WritesWhatItRead) {
    Library library(kHouse);
    library.content.addNamespace(u"x", u"urn:x");
    // The prefix "dwf" is already taken by the format. Giving it again raises no error and leaves
    // no trace in the output, whereas a second "x" is refused.
    library.content.addNamespace(u"dwf", u"urn:twice");
    EXPECT_EQ(failureOf([&] { library.content.addNamespace(u"x", u"urn:y"); }),
              "DWFUnexpectedException: This namespace has already been defined.");

    readInstances(library.loaded(), u"r", "");  // its version is not the content's
    EXPECT_EQ(written(library.content, DWFXMLSerializable::eContent),
              R"(<dwf:Content xmlns:dwf="DWF-Content:1.5" xmlns:schemaLocation="DWF-Content:1.5 )" +
                  std::string(DWFXML::kFormatHost) + R"(/global/dwf/content.xsd" xmlns:x="urn:x" version="1.5">)" +
                  kHouse + "</dwf:Content>");
    // With the manifest flag the same object writes its entry there, without the body.
    EXPECT_EQ(written(library.content, kInManifest | DWFXMLSerializable::eContent),
              R"(<dwf:Content href="c.content.xml" contentId="c" mime="text/xml"/>)");
}

// These lookups go one step. The entity "oak" has the class "door", which is based on "part", but
// asking for entities of "part" gives nothing. A search without a result returns a null iterator,
// not an empty one.
TEST(ContentLoading, KnowsWhoRefersToWhom) {
    Library library(kHouse);
    DWFContent& content = library.loaded();
    EXPECT_EQ(ids(content.findClassesByBaseClass(u"part")), "door");
    EXPECT_EQ(ids(content.findEntitiesByClass(u"door")), "oak");
    EXPECT_EQ(ids(content.findFeaturesByClass(u"part")), "lock");
    EXPECT_EQ(ids(content.findObjectsByEntity(u"oak")), "back leaf");
    EXPECT_EQ(ids(content.findEntitiesByFeature(u"lock")), "frame");
    EXPECT_EQ(ids(content.findObjectsByFeature(u"lock")), "front");
    EXPECT_EQ(ids(content.findGroupsByElement(u"ways")), "all");
    EXPECT_EQ(ids(content.findEntity(u"oak")->parentEntities()), "frame");
    EXPECT_EQ(content.findEntitiesByClass(u"part"), nullptr);
    EXPECT_EQ(content.findGroupsByElement(u"nobody"), nullptr);

    // Ids are unique within a kind, so a class may share "leaf" with the object. A search across
    // kinds then returns the object.
    content.addClass(nullptr, u"leaf");
    EXPECT_EQ(content.findElement(u"leaf"), content.findObject(u"leaf"));
}

TEST(ContentLoading, InheritsPropertiesNearestFirst) {
    Library library(kHouse);
    DWFObject& leaf = *library.loaded().findObject(u"leaf");
    // The path runs from the leaf to its entity "oak", the sets "fire" and "law", the class "door"
    // and its base "part". The "kind" of "part" is missing because "door" has already given one.
    // Both values of "wood" stay, as the nearer one has the category "real" and the other has
    // none.
    EXPECT_EQ(values(leaf.getAllProperties(false)), "wood=ash wood=oak rating=30 code=B2 kind=door maker=us price=9");
    EXPECT_EQ(values(leaf.getAllProperties(u"real", false)), "wood=ash");
    EXPECT_EQ(ids(leaf.getAllPropertySets(false)), "fire law costs");
    // The last argument false lets the search go on to what is inherited. Left out, it stays with
    // the leaf's own properties, as the next line shows.
    EXPECT_EQ(leaf.findProperty(u"maker", {}, false)->value(), u"us");
    EXPECT_EQ(leaf.findProperty(u"maker"), nullptr);
    EXPECT_EQ(values(leaf.getPropertiesBySetID(u"money")), "price=9");
    // "law" has no schema id of its own, but its code counts because the set "fire", which has the
    // id, refers to it.
    EXPECT_EQ(values(leaf.getPropertiesBySchemaID(u"safety")), "rating=30 code=B2");
    // This search does not pass from an object to its entity. Asked of the entity itself, it finds
    // the value in the set that the entity refers to.
    EXPECT_EQ(leaf.findPropertyBySchemaID(u"safety", u"rating"), nullptr);
    EXPECT_EQ(leaf.entity()->findPropertyBySchemaID(u"safety", u"rating")->value(), u"30");
    // An entity inherits from neither its features nor its children.
    EXPECT_EQ(library.content.findObject(u"front")->getAllProperties(true), nullptr);
}

// A load for some sections counts as the load. A plain load() afterwards does nothing, so what was
// left out stays away until the content is unloaded or loadWhole() is called.
TEST(ContentLoading, ReadsOnlyTheSelectedSections) {
    Library library(kHouse);
    library.content.load(nullptr, DWFContentReader::eProvideClasses);
    const size_t begin = kHouse.find("<dwf:Classes>");
    EXPECT_EQ(bodyOf(library.content), kHouse.substr(begin, kHouse.find("<dwf:Features>") - begin));
    // The document says 1.5, but a partial reading does not take the version over.
    EXPECT_EQ(library.content.version(), u"1.0");

    EXPECT_EQ(library.loaded().findObject(u"front"), nullptr);
    library.content.unload();
    EXPECT_EQ(bodyOf(library.loaded()), kHouse);
}

TEST(ContentLoading, KeepsTheNamespacesOfFurtherAttributes) {
    // The attribute "visible" had no prefix in the source and is written under "unknown", with a
    // declaration beside it, so that the result is well-formed.
    const std::string property = R"(<dwf:Property name="gap" value="1" cad:tol="0.1" unknown:visible="1")";
    const auto classWith = [](const std::string& inner) {
        return R"(<dwf:Classes><dwf:Class id="door">)" + inner + "</dwf:Class></dwf:Classes>";
    };
    Library library("");
    // Stored by hand because the test needs a namespace on the root, which contentDocument does
    // not write.
    library.shelf.documents["c.content.xml"] =
        R"(<dwf:Content xmlns:dwf="DWF-Content:1.0" xmlns:cad="urn:cad">)" +
        classWith(R"(<dwf:Property name="gap" value="1" cad:tol="0.1" visible="1"/>)") + "</dwf:Content>";
    // The second pass reads what the first has written. The result must not change, so repeated
    // saving adds neither prefixes nor declarations.
    for (int pass = 0; pass < 2; ++pass) {
        const std::string body = bodyOf(library.loaded());
        EXPECT_EQ(body, classWith(property + R"( xmlns:cad="urn:cad" xmlns:unknown="unknown"/>)"));
        library.store(body);
        library.content.unload();
    }
    // Once the root declares "cad", the property has no need to do so itself.
    library.loaded().addNamespace(u"cad", u"urn:cad");
    EXPECT_EQ(bodyOf(library.content), classWith(property + R"( xmlns:unknown="unknown"/>)"));
}

TEST(ContentLoading, ReadsTheRestBesideWhatIsThere) {
    using enum DWFContentReader::ProviderFlags;
    // Several of these choices read elements without what they refer to, such as entities without
    // their classes or shared sets. The references must be kept until loadWhole() brings the other
    // end.
    const unsigned firstSelections[] = {eProvideClasses, eProvideEntities, eProvideFeatures | eProvideGroups,
                                        eProvideEntities | eProvideObjects, eProvideAll & ~eProvideSharedProperties};
    for (const unsigned selected : firstSelections) {
        Library library(kHouse);
        library.content.load(nullptr, selected);
        library.content.loadWhole();
        EXPECT_EQ(bodyOf(library.content), kHouse) << selected;
        EXPECT_EQ(library.content.version(), u"1.5");
    }

    // What was edited or removed between the two readings has to stay so, although the stored
    // document still has the old state.
    Library edited(kHouse);
    edited.content.load(nullptr, eProvideClasses | eProvideEntities);
    edited.content.findClass(u"door")->findProperty(u"kind")->setValue(u"gate");
    edited.content.removeClass(u"part");
    edited.content.removeEntity(u"frame");
    edited.content.loadWhole();
    EXPECT_EQ(edited.content.findClass(u"part"), nullptr);
    // "back" still has its wood, fire and door values. The maker and the price are gone with
    // "part", including the price it had by direct reference to "costs".
    EXPECT_EQ(values(edited.content.findObject(u"back")->getAllProperties(false)),
              "wood=oak rating=30 code=B2 kind=gate");
    // "front" needs the removed entity "frame", so it is not brought in. "leaf" stood inside it
    // and goes too, which leaves "back" as the one member of "ways".
    EXPECT_EQ(edited.content.findObject(u"front"), nullptr);
    EXPECT_EQ(ids(edited.content.findGroup(u"ways")->members()), "back");
}

TEST(ContentLoading, KeepsWhatWasAddedUnderAnIdOfTheRest) {
    Library library(kHouse);
    DWFContent& content = library.content;
    content.load(nullptr, DWFContentReader::eProvideClasses | DWFContentReader::eProvideEntities);
    // The group, the object and the set take ids that the stored document also uses in sections
    // not yet read.
    DWFGroup* const group = content.addGroup({}, u"ways");
    DWFObject* const front = content.addObject(content.findEntity(u"oak"), nullptr, u"front");
    DWFPropertySet* const set = content.addSharedProperty(u"Ours", u"fire");
    content.loadWhole();
    EXPECT_EQ(content.findGroup(u"ways"), group);
    // The stored group of this id has three members. None are taken over, as the added group wins
    // whole.
    EXPECT_EQ(ids(group->members()), "");
    EXPECT_EQ(content.findObject(u"front"), front);
    EXPECT_EQ(front->entity()->id(), u"oak");
    EXPECT_EQ(content.findSharedProperty(u"fire"), set);
    // What refers to such an id means what was added, and what stood inside the stored element is there.
    EXPECT_EQ(ids(content.findGroup(u"all")->members()), "lock ways");
    // The stored "fire" refers to "law", but the added one does not, so "law" is missing from this
    // list.
    EXPECT_EQ(ids(content.findEntity(u"oak")->getAllPropertySets(false)), "fire costs");
    EXPECT_NE(content.findObject(u"leaf"), nullptr);
    EXPECT_THAT(bodyOf(content), Not(HasSubstr("Fire")));
}

TEST(ContentLoading, AFilterMayDeleteWhatItWithholds) {
    struct Filter : DWFContentReader {
        // A provider may return null to withhold an element and may delete it at that point. The
        // reader must then drop references both to the element and to what it contained, here the
        // set "costs" that "back" refers to.
        DWFClass* provideClass(DWFClass* element, tUnresolvedList&) override {
            if (element->id() != u"part") return element;
            delete element;
            return nullptr;
        }
    };
    Library library(kHouse);
    // The temporary filter lives to the end of this statement, which is long enough for the load.
    // The later load() runs without it and brings the whole house.
    library.content.load(std::make_unique<Filter>().get());
    EXPECT_THAT(bodyOf(library.content), Not(testing::ContainsRegex("part|costs")));

    library.content.unload();
    EXPECT_EQ(bodyOf(library.loaded()), kHouse);
}

TEST(ContentLoading, RefusesHostileDocumentsAndLoadsTheNext) {
    const std::string entity = R"(<Entities><Entity id="e"/></Entities>)";
    // An object names one entity, so "e e" is a single unknown id and not a list of two. The fifth
    // body breaks off inside an open element. The last two nest 5000 deep and must end in an
    // exception instead of exhausting the stack.
    const std::pair<std::string, const char*> cases[] = {
        {R"(<Objects><Object id="o" entityRef="nobody"/></Objects>)", "An entity could not be found for the object."},
        {entity + R"(<Objects><Object id="o"><Object id="p" entityRef="e e"/></Object></Objects>)",
         "could not be found"},
        {R"(<Classes><Class id="x"/><Feature id="f"/></Classes>)", "stack should not be empty"},
        {R"(<Objects><Object><Properties><Object/></Properties></Object></Objects>)", "should be a DWFObject"},
        {R"(<Classes><Class id="x" classRefs="y"><Properties id="s" refs="s"/><Properties>)", "DWFIOException"},
        {entity + "<Objects>" + repeated(R"(<Object entityRef="e">)", 5000), "DWFUnexpectedException"},
        {"<SharedProperties>" + repeated("<Properties>", 5000), "DWFUnexpectedException"},
    };
    for (const auto& [body, failure] : cases) {
        // Cut short because the deep bodies would fill the trace.
        SCOPED_TRACE(body.substr(0, 100));
        Library library(body);
        EXPECT_THAT(failureOf([&] { library.content.load(std::make_unique<DWFContentReader>().get(), 0x3F); }),
                    HasSubstr(failure));
        // A failed load must not count as one. Otherwise the next load() would do nothing and the
        // good document would never be read.
        EXPECT_FALSE(library.content.isLoaded());
        library.store(kHouse);
        EXPECT_EQ(bodyOf(library.loaded()), kHouse);
    }

    Library library(kHouse);
    // The shelf now returns a null stream for the content's document, which is an error and not an
    // empty content.
    library.shelf.documents.clear();
    EXPECT_THAT(failureOf([&] { library.loaded(); }), HasSubstr("DWFDoesNotExistException"));
}

TEST(ContentLoading, PassesOverWhatItCannotPlace) {
    // References to unknown ids are dropped, and extra blanks in a list do no harm: "  x  c "
    // leaves "c", here a class that refers to itself. Elements in a place where they do not belong
    // are skipped without an error.
    const std::pair<const char*, const char*> cases[] = {
        {R"(<Odd><Class id="c"><Property name="n"/><Properties/></Class></Odd>)", ""},
        {R"(<Classes><Class id="c" classRefs="  x  c " refs="y"><Object/></Class></Classes>)",
         R"(<dwf:Classes><dwf:Class id="c" classRefs="c "/></dwf:Classes>)"},
        {R"(<Groups><Group id="g" contentElementRefs="x" dwf:contentElementRefs="g"/></Groups>)",
         R"(<dwf:Groups><dwf:Group id="g"/></dwf:Groups>)"},
    };
    for (const auto& [body, expected] : cases) EXPECT_EQ(bodyOf(Library(body).loaded()), expected) << body;

    // The body is sound, but the root has another name. Nothing is taken from it and nothing is
    // thrown.
    Library foreign("");
    foreign.shelf.documents["c.content.xml"] = "<Other>" + kHouse + "</Other>";
    EXPECT_EQ(bodyOf(foreign.loaded()), "");
}

// Both classes of a level refer to both of the next, so the number of paths doubles with each of
// the 100 levels, and the last level leads back to the first. A lookup ends in reasonable time
// only if it visits a class once.
TEST(ContentLoading, LookupsEndOnRingsAndStackedDiamonds) {
    std::string classes;
    for (int level = 0; level < 100; ++level) {
        // Level 99 gives (99 + 1) % 100 = 0, which closes the ring.
        const std::string next = std::to_string((level + 1) % 100);
        for (const char* side : {"a", "b"})
            classes +=
                "<Class id='" + (side + std::to_string(level)) + "' refs='s' classRefs='a" + next + " b" + next + "'/>";
    }
    Library library("<Classes>" + classes + "</Classes><Objects><Object id='bare'/></Objects>" +
                    "<SharedProperties><Properties id='s' refs='s'><Property name='n' value='v'/></Properties>"
                    "</SharedProperties>");
    DWFClass& start = *library.loaded().findClass(u"a0");
    // A search for something missing is the hard case, as no early hit can end it.
    EXPECT_EQ(start.findProperty(u"missing", {}, true), nullptr);
    EXPECT_EQ(start.getPropertiesBySetID(u"missing"), nullptr);
    // All 200 classes refer to the set "s", which also refers to itself, yet its value is listed
    // once.
    EXPECT_EQ(values(start.getAllProperties(true)), "n=v");

    // An object without an entity can be loaded and searched, but writing it is refused.
    EXPECT_EQ(library.content.findObject(u"bare")->getAllProperties(true), nullptr);
    EXPECT_EQ(failureOf([&] { bodyOf(library.content); }),
              "DWFNullPointerException: The entity reference in object should not be NULL");
}

TEST(ContentLoading, ARepeatedIdTakesThePlaceOfTheEarlierElement) {
    // The later "c" and "o" replace the earlier ones along with what these held. The set "inner"
    // is gone, and with it the entity's reference to it. The child object survives as a root.
    Library library(
        R"(<Classes><Class id="base"/><Class id="c" classRefs="base"><Properties id="inner"/></Class></Classes>)"
        R"(<Entities><Entity id="e" classRefs="c" refs="inner"/></Entities>)"
        R"(<Objects><Object id="o" entityRef="e"><Object id="child" entityRef="e"/></Object>)"
        R"(<Object id="o" label="second" entityRef="e"/></Objects>)"
        R"(<Classes><Class id="c" label="second"/></Classes>)");
    DWFContent& content = library.loaded();
    EXPECT_EQ(content.findEntity(u"e")->classes().first(), content.findClass(u"c"));
    // The first "c" was based on "base" but the second is not, so no trace of the old relation may
    // be left.
    EXPECT_EQ(content.findClassesByBaseClass(u"base"), nullptr);
    EXPECT_EQ(ids(content.findObjectsByEntity(u"e")), "child o");
    EXPECT_EQ(bodyOf(content),
              R"(<dwf:Classes><dwf:Class id="base"/><dwf:Class id="c" label="second"/></dwf:Classes>)"
              R"(<dwf:Entities><dwf:Entity id="e" classRefs="c "/></dwf:Entities><dwf:Objects>)"
              R"(<dwf:Object id="child" entityRef="e"/><dwf:Object id="o" label="second" entityRef="e"/>)"
              R"(</dwf:Objects>)");
}

TEST(ContentLoading, RepeatedFeaturesEntitiesAndGroupsKeepTheirReferrersOnly) {
    // The second "f", "e" and "g" have no references of their own, and those of the first are not
    // handed on. What points to them from outside stays: the object still names "e" and "f".
    Library library(R"(<Classes><Class id="c"/></Classes><Features><Feature id="f" classRefs="c"/></Features>)"
                    R"(<Entities><Entity id="e" classRefs="c"/></Entities>)"
                    R"(<Objects><Object id="o" entityRef="e" featureRefs="f"/></Objects>)"
                    R"(<Groups><Group id="g" contentElementRefs="o"/><Group id="g" label="second"/></Groups>)"
                    R"(<Features><Feature id="f" label="second"/></Features>)"
                    R"(<Entities><Entity id="e" label="second"/></Entities>)");
    EXPECT_EQ(bodyOf(library.loaded()),
              R"(<dwf:Classes><dwf:Class id="c"/></dwf:Classes>)"
              R"(<dwf:Features><dwf:Feature id="f" label="second"/></dwf:Features>)"
              R"(<dwf:Entities><dwf:Entity id="e" label="second"/></dwf:Entities>)"
              R"(<dwf:Objects><dwf:Object id="o" entityRef="e" featureRefs="f "/></dwf:Objects>)"
              R"(<dwf:Groups><dwf:Group id="g" label="second"/></dwf:Groups>)");
}

TEST(ContentEditing, RemovalLeavesNoReference) {
    // Beside each removal stands a pattern for all that must go with it. Removing "oak", for
    // example, takes the objects "back" and "leaf", which cannot exist without their entity.
    const std::pair<std::function<void(DWFContent&)>, const char*> cases[] = {
        {[](DWFContent& content) { content.removeClass(u"part"); }, "part|costs"},
        {[](DWFContent& content) { content.removeFeature(u"lock"); }, "lock"},
        {[](DWFContent& content) { content.removeEntity(u"oak"); }, "oak|back|leaf"},
        {[](DWFContent& content) { content.removeObject(u"front"); }, "front|leaf"},
        {[](DWFContent& content) { content.removeGroup(u"ways"); }, "ways"},
        {[](DWFContent& content) { content.removeSharedProperty(u"law"); }, "law"},
    };
    for (const auto& [remove, gone] : cases) {
        Library library(kHouse);
        DWFContent& content = library.loaded();
        // One instance shows a feature and the other an object, so that removals of both kinds can
        // reach the instances.
        readInstances(content, u"r",
                      R"(<Instance id="1" renderableRef="lock"/><Instance id="2" renderableRef="leaf"/>)");
        const std::string instances = instancesOf(content, u"r");
        remove(content);
        EXPECT_THAT(bodyOf(content) + instancesOf(content, u"r"), Not(testing::ContainsRegex(gone)));
        EXPECT_THAT(bodyOf(content),
                    testing::AllOf(HasSubstr("\"door\""), HasSubstr("\"frame\""), HasSubstr("\"all\"")));
        // The resource counts as modified exactly when its instances have changed. Removing "part"
        // leaves both in place, while removing "front" takes "leaf" and so the second instance.
        EXPECT_EQ(content.isResourceModified(u"r"), instancesOf(content, u"r") != instances) << gone;
    }
}

TEST(ContentEditing, KeepsIdsUniqueAndRelationsSingle) {
    DWFContentManager manager;
    DWFContent& content = *manager.getContent();
    DWFClass* const base = content.addClass();
    EXPECT_EQ(failureOf([&] { content.addClass(nullptr, base->id()); }),
              "DWFInvalidArgumentException: A class with the provided ID already exists");
    EXPECT_EQ(throwerOf([&] { content.addClass(nullptr, base->id()); }), "DWFPackaging::DWFContent::addClass");
    EXPECT_EQ(failureOf([&] { content.addObject(nullptr); }),
              "DWFInvalidArgumentException: Cannot create an object without a valid entity");

    DWFOrderedVector<DWFClass*> twice;
    // The null entry is passed over. Base is mentioned three times, twice here and once by
    // addClassToEntity, but the entity is listed twice. One removal then clears both entries.
    for (DWFClass* element : {base, static_cast<DWFClass*>(nullptr), base}) twice.push_back(element);
    DWFEntity* const entity = content.addEntity(twice, nullptr, u"e");
    content.addClassToEntity(entity, base);
    EXPECT_EQ(ids(content.findEntitiesByClass(base)), "e e");
    content.removeClassFromEntity(entity, base);
    EXPECT_EQ(content.findEntitiesByClass(base), nullptr);

    DWFFeature* const feature = content.addFeature(base, u"f");
    EXPECT_EQ(ids(content.findFeaturesByClass(base)), "f");
    content.removeClassFromFeature(feature, base);
    EXPECT_EQ(content.findFeaturesByClass(base), nullptr);

    content.addSharedPropertyReference(entity, content.addSharedProperty(u"first", u"s"));
    // A shared set may be added under an id in use and replaces the earlier one. The entity ends
    // with one reference, to the second set.
    DWFPropertySet* const second = content.addSharedProperty(u"second", u"s");
    content.addSharedPropertyReference(entity, second);
    EXPECT_EQ(entity->referencedContainers().toVector(), DWFPropertyContainer::tList{second});

    // The index has to follow the new id. If "e" still led to the entity, the lookup after the
    // removal would return a deleted object.
    entity->setId(u"renamed");
    content.removeEntity(entity);
    EXPECT_EQ(content.findEntity(u"e"), nullptr);
}

TEST(ContentEditing, ObjectsFormTreesOfAnyDepth) {
    DWFContentManager manager;
    DWFContent& content = *manager.getContent();
    DWFEntity* const entity = content.addEntity();
    DWFObject* const root = content.addObject(entity);
    DWFObject* leaf = root;
    // Builds a chain of 20000 objects under the root. Merging and removing must cope with this
    // depth, while writing refuses it with an exception.
    for (int level = 0; level < 20000; ++level) leaf = content.addObject(entity, leaf);
    // Would put the root under its own descendant and close a ring. The call leaves the root
    // without a parent and does not throw.
    DWFContent::addChildObject(leaf, root);
    EXPECT_EQ(root->parent(), nullptr);
    EXPECT_THAT(failureOf([&] { bodyOf(content); }), HasSubstr("DWFUnexpectedException"));

    DWFContent& copy = *manager.addContent();
    copy.mergeContent(&content, true);
    EXPECT_EQ(copy.findObject(leaf->id())->parent()->id(), leaf->parent()->id());
    // Removing the root takes the whole chain along, so the entity is left without objects.
    content.removeObject(root);
    EXPECT_EQ(content.findObjectsByEntity(entity), nullptr);
}

TEST(ContentInstances, AreListedByResourceAndRenderable) {
    Library library(kHouse);
    DWFContent& content = library.loaded();
    // The first node number is beyond the range of an int and is cut to the greatest one,
    // 2147483647. A negative number passes as it is.
    readInstances(content, u"b",
                  R"(<Instance id="1" renderableRef="leaf" node="4294967295" visible="false" transparent="true"/>)"
                  R"(<Instance id="2" renderableRef="lock" geometricVariation="0"/><Odd id="9"/>)"
                  R"(<Instance id="3" renderableRef="leaf" node="-3"/>)");
    // Within one document the later instance "4" replaces the earlier one. The "2" stands beside
    // the "2" of the other resource, as ids need to be unique only within a resource.
    readInstances(content, u"a",
                  R"(<Instance id="4" renderableRef="lock"/><Instance id="4" renderableRef="leaf"/>)"
                  R"(<Instance id="2" renderableRef="back"/>)");
    // Instances come grouped by what they show: both of "leaf" first, then the one of "lock". A
    // node that was not given is written as 0.
    EXPECT_EQ(instancesOf(content, u"b"),
              R"(<dwf:Instances><dwf:Instance id="1" renderableRef="leaf" node="2147483647" visible="false")"
              R"( transparent="true"/><dwf:Instance id="3" renderableRef="leaf" node="-3"/>)"
              R"(<dwf:Instance id="2" renderableRef="lock" node="0" geometricVariation="0"/></dwf:Instances>)");
    // The resources come in the order of their ids, so "4" from "a" stands first although "b" was
    // read before it.
    EXPECT_EQ(ids(content.findInstancesByRenderable(u"leaf")), "4 1 3");
    EXPECT_EQ(ids(content.findInstancesByRenderable(u"leaf", u"b")), "1 3");
    EXPECT_EQ(texts(content.findResourceIDsByRenderable(u"lock")), "b");
    EXPECT_EQ(content.getModifiedResourceIDs(), nullptr);

    content.removeInstance(u"4");
    // With true, unloading is refused while there are unsaved changes. The removal above has
    // changed "a".
    EXPECT_FALSE(content.unload(true));
    EXPECT_FALSE(content.unloadResourceInstances(u"a", true));
    // The mark of modification moves along to the new resource id.
    content.updateResourceObjectID(u"a", u"z");
    EXPECT_EQ(texts(content.getModifiedResourceIDs()), "z");
    // The target id is in use, so the instances of both are joined, and the two with the id "2"
    // both stay.
    content.updateResourceObjectID(u"z", u"b");
    EXPECT_EQ(ids(content.findInstancesByResourceID(u"b")), "1 3 2 2");
    EXPECT_EQ(failureOf([&] { content.findInstancesByResourceID(u"a"); }),
              "DWFInvalidArgumentException: The given resource ID was not found in the map");

    // With false the changes are given up. After that nothing unsaved is left, and the careful
    // unload succeeds.
    EXPECT_TRUE(content.unloadResourceInstances(u"b", false));
    EXPECT_EQ(content.findInstance(u"1"), nullptr);
    EXPECT_TRUE(content.unload(true));
}

TEST(ContentInstances, AFailedReadingCountsForNothing) {
    Library library(kHouse);
    DWFContent& content = library.loaded();
    const std::string good = R"(<Instance id="1" renderableRef="leaf"/>)";
    // The first instance is good and the second names a class, which cannot be shown. The good one
    // must not be left behind from the failed reading.
    EXPECT_EQ(failureOf([&] { readInstances(content, u"r", good + R"(<Instance renderableRef="door"/>)"); }),
              "DWFUnexpectedException: The renderable element for the instance could not be determined.");
    EXPECT_FALSE(content.isResourceLoaded(u"r"));
    // Parsing directly skips the step that says whose instances these are.
    EXPECT_THAT(failureOf([&] { parse(static_cast<DWFContentResourceReader&>(content), instancesDocument(good)); }),
                HasSubstr("The object ID of the resource needs to be set"));
    EXPECT_THAT(failureOf([&] { content.addInstance(u"r", content.findObject(u"leaf"), 1, 4); }),
                HasSubstr("Unknown graphics attributes"));

    // The instance "1" is there once, which shows that nothing of the failed attempt was kept.
    readInstances(content, u"r", good);
    EXPECT_EQ(ids(content.findInstancesByRenderable(u"leaf")), "1");
}

TEST(ContentMerging, CopiesEverythingOnce) {
    // Each kind of element with all that it can be known by.
    std::string house = kHouse;
    for (const char* element : {"Class id=\"part\"", "Feature id=\"lock\"", "Entity id=\"frame\"",
                                "Object id=\"front\"", "Object id=\"leaf\"", "Group id=\"all\""})
        house.insert(house.find(element) + std::strlen(element), R"( label="A" schemaId="B" setId="C" closed="true")");
    Library source(house);
    DWFContentManager manager;
    // The first round copies into an empty content. The other two meet elements that are all there
    // already and must neither double nor change them, whichever side wins.
    for (const bool keep : {true, false, true}) {
        manager.getContent()->mergeContent(&source.content, keep);
        EXPECT_EQ(bodyOf(*manager.getContent()), house);
    }
    // Merging copies, so the source must keep everything it had.
    EXPECT_EQ(bodyOf(source.content), house);
}

TEST(ContentMerging, TheFlagSaysWhoseValuesWin) {
    for (const bool keep : {true, false}) {
        Library local(kHouse);
        // The set "costs" exists on both sides: the price 9 meets a 7, and the tax is new. The
        // flag decides about the price, while the tax arrives either way.
        Library other(R"(<Classes><Class id="part"><Properties id="costs"><Property name="price" value="7"/>)"
                      R"(<Property name="tax" value="1"/></Properties></Class></Classes><Entities><Entity id="oak"/>)"
                      R"(</Entities><Objects><Object id="back" entityRef="oak"><Property name="kind" value="gate"/>)"
                      R"(</Object></Objects>)");
        local.content.mergeContent(&other.content, keep);
        EXPECT_EQ(values(local.content.findClass(u"door")->getAllProperties(false)),
                  keep ? "kind=door maker=us price=9 tax=1" : "kind=door maker=us price=7 tax=1");
        // "back" inherits a "kind" from its class but has none of its own, so there is no conflict
        // and the other value is added in both cases.
        EXPECT_EQ(local.content.findObject(u"back")->findProperty(u"kind")->value(), u"gate");
    }
}

TEST(ContentMerging, AdoptsOnlyRootsThatAreNoAncestors) {
    // Turns the house upside down: there "leaf" stands inside "front", here "front" stands inside
    // "leaf". With true this is an error.
    Library other(R"(<Entities><Entity id="oak"/></Entities><Objects><Object id="leaf" entityRef="oak">)"
                  R"(<Object id="front" entityRef="oak"/><Object id="back" entityRef="oak"/></Object></Objects>)");
    EXPECT_EQ(failureOf([&] { Library(kHouse).content.mergeContent(&other.content, true); }),
              "DWFUnexpectedException: Inconsistent object parent-child relationship found during merge.");

    Library local(kHouse);
    local.content.mergeContent(&other.content, false);
    // "front" is an ancestor of "leaf" in the local tree and cannot become its child without a
    // ring, so it stays a root. "back" was a root without such a tie and is adopted.
    EXPECT_EQ(local.content.findObject(u"front")->parent(), nullptr);
    EXPECT_EQ(ids(local.content.findObject(u"leaf")->children()), "back");
}

TEST(ContentManager, ReadsManifestEntries) {
    Shelf shelf;
    const auto idOf = [&](AttributeList attributes) {
        return DWFXMLElementBuilder().buildContent(attributes, &shelf)->id();
    };
    // Without a content id, the name before ".content.xml" is used. "abc.xml" does not have that
    // ending, so it needs the attribute.
    EXPECT_EQ(idOf({"dwf:href", "abc.content.xml"}), u"abc");
    EXPECT_EQ(idOf({"href", "abc.xml", "contentId", "own"}), u"own");
    EXPECT_EQ(failureOf([&] {
                  idOf({"href", "abc.xml"});
              }),
              "DWFUnexpectedException: The content ID could not be determined");
    // A manager with a reader does not make a content of its own accord, unlike one without a
    // reader.
    EXPECT_EQ(DWFContentManager(&shelf).getContent(), nullptr);
}

TEST(ContentManager, AlwaysHasAPrimaryContent) {
    DWFContentManager manager;
    // The second "a" adds nothing. The first one added, "e", is the primary content and is written
    // first, with the others after it in the order of their ids.
    for (const char* id : {"e", "a", "b", "c", "d", "a"}) manager.addContent(id);
    EXPECT_THAT(written(manager, kInManifest),
                testing::MatchesRegex(R"(<dwf:Contents>.*"e".*"a".*"b".*"c".*"d".*</dwf:Contents>)"));
    EXPECT_EQ(manager.findContentByHRef(u"b.content.xml"), manager.getContent(u"b"));

    // Removes the primary content and names its successor. The content is deleted, so null is
    // returned.
    EXPECT_EQ(manager.removeContent(u"e", u"d"), nullptr);
    EXPECT_EQ(manager.getContent()->id(), u"d");
    // The successor does not exist, which throws, but "d" has been removed by then. The manager
    // falls back on the first content left, "a".
    EXPECT_THAT(failureOf([&] { manager.removeContent(u"d", u"nobody"); }), HasSubstr("Could not set primary content"));
    EXPECT_EQ(manager.getContent()->id(), u"a");

    manager.getContent()->setID(u"renamed");
    // A content deleted from outside takes itself out of the manager, even after it was renamed.
    delete manager.getContent();
    EXPECT_EQ(ids(manager.getContents()), "b c");
    manager.getContent(u"c")->addGroup(u"g");
    // Everything goes into the primary content "b", and the emptied "c" is removed.
    manager.mergeContent(true);
    EXPECT_EQ(ids(manager.getContents()), "b");
    EXPECT_NE(manager.getContent()->findGroup(u"g"), nullptr);
}

TEST(ContentManager, ReleasesItsContentsToTheCaller) {
    std::vector<DWFContent*> released;
    {
        DWFContentManager manager;
        manager.addContent(u"b");
        manager.addContent(u"a");
        // Hands over ownership and leaves the manager empty, so its destruction at the end of the
        // block does not touch the contents. They come in the order of their ids, not in that of
        // adding.
        manager.releaseContents(released);
        EXPECT_FALSE(manager.getContents()->valid());
    }
    ASSERT_EQ(released.size(), 2u);
    // The contents now belong to the test, which has to delete them.
    const std::unique_ptr<DWFContent> first(released[0]), second(released[1]);
    EXPECT_EQ(first->id(), u"a");
    EXPECT_EQ(second->id(), u"b");
}

TEST(ContentManager, AContentMayOutliveIt) {
    auto manager = std::make_unique<DWFContentManager>();
    // With false as the last argument the removed content is returned alive and belongs to the
    // caller.
    const std::unique_ptr<DWFContent> content(manager->removeContent(manager->getContent()->id(), {}, false));
    EXPECT_NE(content->addGroup(), nullptr);
    manager.reset();
    // Adding needs the manager. After its end the content must know that it is gone and throw,
    // instead of following a dangling pointer.
    EXPECT_EQ(failureOf([&] { content->addGroup(); }),
              "DWFNullPointerException: ContentManager was not set for Content");
}

}  // namespace
}  // namespace DWFPackaging::test

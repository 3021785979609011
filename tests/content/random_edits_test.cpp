// Edits, merges and unloads two libraries at random. Whatever happens, both ends of each relation must agree, and what
// is written must name only what is there, so that it reads back as it was.

#include <random>

#include "tests/content/library.h"

namespace DWFPackaging::test {
namespace {

// So few ids make random picks meet often: new elements collide with existing ones, and edits and
// lookups frequently hit something that is there.
constexpr int kIdsOfAKind = 6;

DWFString idOf(char kind, size_t number) { return kind + std::to_string(number); }

template <class Range, class T>
size_t countIn(const Range& range, const T* wanted) {
    // Elements are compared by address, and a match adds one. Counting, rather than just finding,
    // also reveals a relation that is entered twice at one end.
    size_t count = 0;
    for (auto* element : range) count += element == wanted;
    return count;
}

// Makes one random edit per call. The seed fixes the sequence of numbers, so a failing step can be
// reached again with the same build.
class Editor {
public:
    explicit Editor(unsigned seed) : m_random(seed) {}

    void edit(DWFContent& c, DWFContent& other) {
        // These lookups may give null when the id is not in use. The null is passed on as it is,
        // since the library has to cope with it or refuse the edit in an orderly way.
        DWFClass* const element = c.findClass(id('c'));
        DWFFeature* const feature = c.findFeature(id('f'));
        DWFEntity* const entity = c.findEntity(id('e'));
        DWFObject* const object = c.findObject(id('o'));
        DWFGroup* const group = c.findGroup(id('g'));
        DWFContentElement* const any = c.findElement(id("cfeog"[pick(5)]));
        DWFPropertySet* const shared = c.findSharedProperty(id('s'));
        // Three edits in four add something, so the libraries fill up faster than they are
        // emptied.
        const bool add = pick(4) != 0;

        switch (pick(18)) {
            // The adding methods return the new element and the removing ones return nothing. The
            // cast gives both arms of the conditional the type void.
            case 0: return add ? (void)c.addClass(element, id('c')) : c.removeClass(element);
            case 1: return add ? (void)c.addFeature(element, id('f')) : c.removeFeature(feature);
            case 2: return add ? (void)c.addEntity(entity, id('e')) : c.removeEntity(entity);
            case 3:
            case 4: return add ? (void)c.addObject(entity, object, id('o')) : c.removeObject(object);
            case 5: return add ? (void)c.addGroup(id('g')) : c.removeGroup(group);
            case 6: return add ? (void)c.addSharedProperty({}, id('s')) : c.removeSharedProperty(shared);
            case 7:
                return (c.*(add ? &DWFContent::addBaseClass : &DWFContent::removeBaseClass))(element,
                                                                                             c.findClass(id('c')));
            case 8: return add ? c.addClassToEntity(entity, element) : c.removeClassFromEntity(entity, element);
            case 9: return add ? c.addFeatureToEntity(entity, feature) : c.removeFeatureFromEntity(entity, feature);
            case 10: return add ? c.addFeatureToObject(object, feature) : c.removeFeatureFromObject(object, feature);
            case 11: return add ? c.addMemberToGroup(group, any) : c.removeMemberFromGroup(group, any);
            case 12:
                return add ? c.addSharedPropertyReference(any, shared) : c.removeSharedPropertyReference(any, shared);
            case 13: return (add ? c.addChildObject : c.removeChildObject)(object, c.findObject(id('o')));
            case 14:
                return add ? (void)c.addInstance(id('r'), object, 1) : (void)c.unloadResourceInstances(id('r'), false);
            // The two ids are drawn separately, so the new name may equal the old one or belong to
            // instances that are already there.
            case 15: return add ? (void)c.addInstance(id('r'), feature, 2) : c.updateResourceObjectID(id('r'), id('r'));
            case 16: return nestAndRefer(shared, any);
            // One call in eighteen gets here, and one in thirty of those unloads, which makes
            // about 37 unloads in 20000 steps. Loading comes last so that the next edit finds a
            // loaded library.
            default:
                if (pick(3) == 0) c.mergeContent(&other, !add);
                if (pick(30) == 0) c.unload(false);
                return c.load();
        }
    }

private:
    size_t pick(size_t count) { return m_random() % count; }
    DWFString id(char kind) { return idOf(kind, pick(kIdsOfAKind)); }

    // Makes one element refer to a property set nested in another. When the owner is removed
    // later, the nested set goes with it, and the reference has to go too.
    void nestAndRefer(DWFPropertySet* owner, DWFPropertySet* referrer) {
        if (!owner || !referrer) return;
        DWFPropertySet* const nested = owner->addPropertySet(u"nested");
        // The set needs an id of its own before it is referred to, because a reference is written
        // as an id.
        nested->setId(owner->content()->getIDProvider()->next(true));
        nested->addProperty(id('n'), id('v'));
        referrer->referencePropertySet(nested);
    }

    std::mt19937 m_random;
};

void expectBothEndsAgree(DWFContent& c) {
    // One counter runs through all 36 pairs: 8, for example, gives a = 1 and b = 2. Each relation
    // is counted from one end and then from the other, and the counts must be equal, zero
    // included.
    for (int i = 0; i < kIdsOfAKind * kIdsOfAKind; ++i) {
        const size_t a = i / kIdsOfAKind, b = i % kIdsOfAKind;
        DWFClass* const element = c.findClass(idOf('c', a));
        DWFFeature* const feature = c.findFeature(idOf('f', a));
        if (DWFClass* const derived = c.findClass(idOf('c', b))) {
            EXPECT_EQ(countIn(derived->baseClasses(), element), countIn(c.findClassesByBaseClass(element), derived));
        }
        if (DWFEntity* const entity = c.findEntity(idOf('e', b))) {
            EXPECT_EQ(countIn(entity->classes(), element), countIn(c.findEntitiesByClass(element), entity));
            EXPECT_EQ(countIn(entity->features(), feature), countIn(c.findEntitiesByFeature(feature), entity));
        }
        if (DWFObject* const object = c.findObject(idOf('o', b))) {
            EXPECT_EQ(countIn(object->features(), feature), countIn(c.findObjectsByFeature(feature), object));
            // An object has one entity, so that entity must list it exactly once.
            EXPECT_EQ(countIn(c.findObjectsByEntity(object->entity()), object), 1u);
        }
    }
}

// Reading puts the members that come later in the document last.
std::string withSortedMembers(std::string body) {
    const std::string attribute = "contentElementRefs=\"";
    for (size_t at = 0; (at = body.find(attribute, at)) != body.npos;) {
        at += attribute.size();
        const std::string members = body.substr(at, body.find('"', at) - at);
        // The views point into members, which is a copy, so they stay intact while body is
        // overwritten. "o2 c1 " becomes "c1 o2 " in place.
        std::vector<std::string_view> sorted = splitAtSpaces(members);
        std::ranges::sort(sorted);
        for (const std::string_view member : sorted) at += member.copy(&body[at], member.size()) + 1;
    }
    return body;
}

void expectToReadBack(DWFContent& content) {
    const std::string body = bodyOf(content);
    Library copy(body);
    EXPECT_EQ(withSortedMembers(bodyOf(copy.loaded())), withSortedMembers(body));
    for (int i = 0; i < kIdsOfAKind; ++i) {
        // The two libraries hold different objects, so the negation reduces each pointer to
        // present or absent before they are compared.
        EXPECT_EQ(!copy.content.findObject(idOf('o', i)), !content.findObject(idOf('o', i)));
        // Resources that are not loaded or have no instances are skipped, as there is nothing to
        // write and read back.
        if (!content.isResourceLoaded(idOf('r', i)) || !content.findInstancesByResourceID(idOf('r', i))) continue;
        const std::string instances = instancesOf(content, idOf('r', i));
        DWFBufferInputStream document("<SectionContent>" + instances + "</SectionContent>");
        // The instances are loaded under another resource id, yet must be written the same.
        copy.content.loadResourceInstances(u"copy" + idOf('r', i), document);
        EXPECT_EQ(instancesOf(copy.content, u"copy" + idOf('r', i)), instances);
    }
}

TEST(ContentRandomEdits, LeaveNothingDangling) {
    Library first(kHouse), second("");
    DWFContent* const contents[] = {&first.loaded(), &second.loaded()};
    Editor editor(7);
    // Stops at the first failure, since later steps would work on libraries that are already
    // inconsistent.
    for (int step = 0; step < 20000 && !HasFailure(); ++step) {
        DWFContent& content = *contents[step % 2];
        // An edit may be refused, but just for these reasons, and a refused edit must leave both
        // libraries as consistent as a successful one. The empty string stands for no exception.
        EXPECT_THAT(failureOf([&] { editor.edit(content, *contents[1 - step % 2]); }),
                    testing::AnyOf("", testing::HasSubstr("already exists"), testing::HasSubstr("without a valid"),
                                   testing::HasSubstr("Inconsistent object parent-child")));
        // The interval is odd while the steps alternate between the libraries, so the checks
        // alternate too: step 0 looks at the first, step 101 at the second.
        if (step % 101 != 0) continue;
        SCOPED_TRACE(step);
        expectBothEndsAgree(content);
        expectToReadBack(content);
    }
}

}  // namespace
}  // namespace DWFPackaging::test

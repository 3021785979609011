// Containers, their iterators, the owned pointer and the links between owners and ownables.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "dwfcore/Hash.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/Pointer.h"
#include "dwfcore/SkipList.h"
#include "dwfcore/Vector.h"
#include "tests/core/failure.h"

namespace DWFCore {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Walks twice, to see that the end is final and that reset() returns to the same start.
template <class Iterator>
std::vector<int> walk(const std::unique_ptr<Iterator>& iterator) {
    std::vector<int> first, second;
    for (const int element : iterator) first.push_back(element);
    // The loop has already run off the end. Another next() must not wrap round or revive the
    // iterator.
    EXPECT_FALSE(iterator->next());
    EXPECT_FALSE(iterator->valid());
    iterator->reset();
    // A reset iterator already stands on its first element, so the loop asks valid() first and
    // calls next() only afterwards. Starting with next() would skip an element.
    for (bool more = iterator->valid(); more; more = iterator->next()) second.push_back(iterator->get());
    EXPECT_EQ(first, second);
    return first;
}

TEST(SkipList, IsAnOrderedMap) {
    DWFStringKeySkipList<int> list;
    // insert() returns whether the key was new, not whether the value was stored.
    EXPECT_TRUE(list.insert(u"c", 3) && list.insert(u"a", 1) && list.insert(u"b", 0));
    EXPECT_FALSE(list.insert(u"a", 9, false));
    // Replaces the 0 under b with 2 and still returns false, since the key existed. The refused 9
    // above left a at 1, so the walk gives 1, 2, 3.
    EXPECT_FALSE(list.insert(u"b", 2, true));

    EXPECT_THAT(walk(list.iterator()), ElementsAre(1, 2, 3));
    EXPECT_THAT(walk(list.constIterator(u"b")), ElementsAre(2, 3));
    // A start key has to be present. The walk does not move on to b, the next key after aa.
    EXPECT_THAT(walk(list.iterator(u"aa")), IsEmpty());
    EXPECT_EQ(list.key(2), u"c");
    EXPECT_EQ(&list.value(1), list.find(u"b"));
    EXPECT_EQ(failureOf([&] { list.value(3); }), "DWFOverflowException: Index exceeds list size");

    EXPECT_TRUE(list.erase(u"b"));
    EXPECT_FALSE(list.erase(u"b"));
    EXPECT_EQ(list.find(u"b"), nullptr);
    list.clear();
    EXPECT_EQ(failureOf([&] { list.iterator()->key(); }), "DWFIllegalStateException: Cannot get key from iterator");
    EXPECT_EQ(failureOf([&] { list.iterator()->value(); }), "DWFIllegalStateException: Cannot get value from iterator");
}

TEST(SkipList, ReplacingLetsGoOfTheOldKeyText) {
    DWFWCharKeySkipList<int> list;
    const DWFString second(u"key");
    {
        // This list keeps the pointer to the key text, not a copy. Once first is gone, a key left
        // pointing to it would dangle, so replacing the value must replace the pointer too.
        const DWFString first(u"key");
        list.insert(first.c_str(), 1);
        list.insert(second.c_str(), 2);
    }
    EXPECT_EQ(list.key(0), second.c_str());
    EXPECT_EQ(*list.find(u"key"), 2);
}

TEST(SkipList, ChainedWalksPassOverEmptyInnerLists) {
    DWFStringKeyChainedSkipList<int> list;
    // Erasing the one element leaves an empty inner list under each name. In key order they lie
    // before A, three in a row between A and B, and after B, so a walk meets them at the start, in
    // the middle and at the end.
    for (const char* emptied : {"0", "A1", "A2", "A3", "Z"}) {
        list.insert(emptied, u"x", 0);
        EXPECT_TRUE(list.erase(emptied, u"x"));
    }
    list.insert(u"B", u"1", 3);
    list.insert(u"A", u"2", 2);
    list.insert(u"A", u"1", 1);
    EXPECT_FALSE(list.insert(u"A", u"1", 9, false));

    // Counts the elements of the inner lists; the five empty lists add nothing.
    EXPECT_EQ(list.size(), 3u);
    EXPECT_EQ(list.size(u"A"), 2u);
    EXPECT_EQ(*list.find(u"B", u"1"), 3);
    EXPECT_EQ(list.find(u"C", u"1"), nullptr);
    EXPECT_THAT(walk(list.iterator()), ElementsAre(1, 2, 3));
    EXPECT_THAT(walk(list.constIterator()), ElementsAre(1, 2, 3));
    EXPECT_THAT(walk(list.iterator(u"A")), ElementsAre(1, 2));
    EXPECT_THAT(walk(list.constIterator(u"A", u"2")), ElementsAre(2));
    // An outer key with an empty list gives an iterator without elements. After the key is erased
    // there is no iterator at all, and a range loop over that null pointer runs zero times.
    EXPECT_THAT(walk(list.iterator(u"Z")), IsEmpty());
    EXPECT_TRUE(list.erase(u"Z"));
    EXPECT_EQ(list.iterator(u"Z"), nullptr);
    for (const int value : list.iterator(u"Z")) ADD_FAILURE() << value;
    list.clear();
    EXPECT_EQ(failureOf([&] { list.iterator()->key(); }), "DWFDoesNotExistException: No more elements");
}

TEST(SkipList, SortedListIsASet) {
    DWFSortedList<int> list;
    EXPECT_TRUE(list.insert(3) && list.insert(1) && list.insert(2));
    EXPECT_FALSE(list.insert(1));
    EXPECT_THAT(walk(list.iterator()), ElementsAre(1, 2, 3));
    EXPECT_THAT(walk(list.constIterator(2)), ElementsAre(2, 3));
    EXPECT_TRUE(list.erase(2));
    EXPECT_FALSE(list.contains(2));
}

TEST(Vector, Ordered) {
    DWFOrderedVector<int> vector;
    EXPECT_EQ(failureOf([&] { vector.back(); }), "DWFUnexpectedException: The vector has no elements");
    EXPECT_EQ(failureOf([&] { vector[0]; }), "DWFUnexpectedException: Vector index is past the end of range");
    EXPECT_EQ(failureOf([&] { vector.insertAt(1, 1); }),
              "DWFUnexpectedException: The insertion index is larger than the vector size");
    // The element comes first and the position second. The three calls give 7, 5, 7.
    vector.insertAt(7, 0);
    vector.push_back(7);
    vector.insertAt(5, 1);

    size_t index = 99;
    std::vector<size_t> indices = {99};
    EXPECT_TRUE(vector.findIndex(5, index) && index == 1);
    // A failed search sets the index to the size of the vector, here 3.
    EXPECT_TRUE(!vector.findIndex(6, index) && index == 3);
    // The 99 has to disappear: findIndices() replaces the old content of its result and returns
    // the count.
    EXPECT_EQ(vector.countOf(7), vector.findIndices(7, indices));
    EXPECT_THAT(indices, ElementsAre(0, 2));

    const auto copy = vector;
    // Takes the elements as they are now. The erasures below leave this iterator with 7, 5, 7
    // while the vector shrinks to 5.
    const auto snapshot = vector.iterator();
    EXPECT_TRUE(copy == vector);
    // The value to erase comes from the vector itself, and both 7s have to go. That is why the
    // second erase finds nothing.
    EXPECT_TRUE(vector.erase(vector.front()));
    EXPECT_FALSE(vector.erase(7));
    EXPECT_FALSE(copy == vector);
    EXPECT_THAT(walk(vector.constIterator()), ElementsAre(5));
    EXPECT_THAT(walk(snapshot), ElementsAre(7, 5, 7));
    EXPECT_EQ(failureOf([&] { snapshot->get(); }), "DWFDoesNotExistException: No more elements");
}

TEST(Vector, Sorted) {
    // Without the flag a repeated element is dropped. With it the four insertions give 1, 3, 5, 5,
    // so the first 5 is at index 2.
    DWFSortedVector<int> unique, repeating(true);
    for (const int element : {5, 1, 5, 3}) {
        unique.insert(element);
        repeating.insert(element);
    }
    EXPECT_THAT(walk(unique.constIterator()), ElementsAre(1, 3, 5));
    EXPECT_EQ(repeating.countOf(5), 2u);
    size_t index = 99;
    // Unlike the ordered vector, a failed search leaves the index untouched.
    EXPECT_TRUE(!unique.findIndex(2, index) && index == 99);
    EXPECT_TRUE(repeating.findIndex(5, index) && index == 2);
}

TEST(Iterator, CollectsCopiesOrReferences) {
    int source = 1;
    const auto copies = std::make_unique<DWFCachingIterator<int>>();
    DWFBasicIteratorImpl<int> references;
    EXPECT_EQ(failureOf([&] { copies->get(); }), "DWFDoesNotExistException: No element");
    copies->add(source);
    references.add(source);
    // Writes through to source. The copy taken earlier stays 1, which the walk at the end
    // confirms.
    references.get() = 2;
    EXPECT_EQ(source, 2);

    // Running off the end must not shut out elements that are added later.
    EXPECT_FALSE(copies->next());
    copies->add(3);
    EXPECT_THAT(walk(copies), ElementsAre(1, 3));
}

TEST(Iterator, ReadsStandardContainersInPlace) {
    std::vector<DWFString> texts;
    // Made while the vector is still empty. It finds the later element at the vector's own
    // address, which shows that nothing was copied.
    DWFStringVectorIterator overTexts(texts);
    texts.push_back(u"late");
    EXPECT_EQ(&overTexts.get(), texts.data());

    int object = 0;
    DWFSTDMap<int> map;
    map[u"a"] = &object;
    DWFSTDMap<int>::Iterator overMap(map);
    EXPECT_EQ(overMap.get(), &object);
    EXPECT_FALSE(overMap.next());
    EXPECT_EQ(failureOf([&] { overMap.get(); }), "DWFDoesNotExistException: No more elements");
}

TEST(Pointer, DeletesObjectsAndArrays) {
    using Counted = std::shared_ptr<int>;
    const Counted counted = std::make_shared<int>();
    {
        // The counter tells how many copies are alive. The flag marks the pointer as an array, so
        // that both of its elements are destroyed.
        DWFPointer<Counted> object, array(new Counted[2]{counted, counted}, true);
        object = new Counted(counted);
        object = new Counted(counted);
        // One for counted, two in the array and one in object. The first object was deleted when
        // the second took its place, otherwise this would be 5.
        EXPECT_EQ(object->use_count(), 4);
        const DWFPointer<Counted> taken(std::unique_ptr<Counted[]>(new Counted[2]{counted, counted}));
    }
    EXPECT_EQ(counted.use_count(), 1);
}

TEST(Hash, SpreadsKeysThatAreChosenToShareABucket) {
    HashSet<uint64_t> numbers(2000);
    HashSet<std::string> texts(2000);
    for (uint64_t i = 0; i < 1000; ++i) {
        // Multiples of the bucket count would all land in one bucket if the number itself were the
        // hash. The shifted numbers differ only in their upper sixteen bits, and the texts only in
        // length or in the place of one letter.
        numbers.insert(i * numbers.bucket_count());
        numbers.insert(i << 48);
        texts.insert(std::string(i, '\0'));
        texts.insert(std::string(1000, 'x').replace(i, 1, "y"));
    }
    for (size_t bucket = 0; bucket < numbers.bucket_count(); ++bucket) {
        EXPECT_LT(numbers.bucket_size(bucket), 20u);
        EXPECT_LT(texts.bucket_size(bucket), 20u);
    }
    // The hash depends on where one part ends and the next begins, not just on the joined text.
    EXPECT_NE(Hasher().add("a").add("bc").value(), Hasher().add("ab").add("c").value());
}

struct Thing : DWFOwnable {
    // Sends the notice from the most derived destructor, while the object is still a whole Thing
    // for those who are told.
    ~Thing() override { _notifyDelete(); }
};

struct Listener : DWFOwner {
    // Records whether the notice came before the change: the former owner must still be the owner
    // at that moment.
    void notifyOwnerChanged(DWFOwnable& thing) override { heard += thing.owner() == this ? "changed " : "too late "; }
    // Removes itself, and on request another listener, while the notices are being sent. The
    // sender's loop has to survive a list that changes under it.
    void notifyOwnableDeletion(DWFOwnable& thing) override {
        heard += "deleted ";
        thing.unobserve(*this);
        if (takesAlong) thing.unobserve(*takesAlong);
    }

    std::string heard;
    Listener* takesAlong = nullptr;
};

TEST(Ownable, TellsFormerOwnersAndObserversButNotTheOwner) {
    Listener former, owner, observer, gone;
    {
        Thing thing;
        // Becoming the owner ends this observation. Observing again as owner is ignored, so
        // unobserve() finds nothing and the owner hears nothing at the end.
        thing.observe(owner);
        thing.observe(observer);
        thing.observe(observer);
        thing.observe(gone);
        // When owner takes over, former is told and stays on as an observer, so it also hears of
        // the deletion. Owning a second time by the same owner sends no notice.
        thing.own(former);
        thing.own(owner);
        thing.own(owner);
        thing.observe(owner);
        EXPECT_FALSE(thing.unobserve(owner));
        EXPECT_FALSE(thing.disown(former, true));
        EXPECT_TRUE(thing.unobserve(gone));
        // The copy has no owner. It dies at once, and observers copied along with it would have
        // heard a second deletion.
        EXPECT_EQ(Thing(thing).owner(), nullptr);
    }
    EXPECT_EQ(former.heard, "changed deleted ");
    EXPECT_EQ(observer.heard, "deleted ");
    EXPECT_EQ(owner.heard + gone.heard, "");
}

TEST(Ownable, DisowningForgetsOnlyOnRequest) {
    for (const bool forget : {false, true}) {
        Listener owner;
        {
            Thing thing;
            thing.own(owner);
            // The owner is told in both cases. Without forgetting it stays on as an observer and
            // also hears of the deletion.
            EXPECT_TRUE(thing.disown(owner, forget));
            EXPECT_EQ(thing.owner(), nullptr);
        }
        EXPECT_EQ(owner.heard, forget ? "changed " : "changed deleted ");
    }
}

TEST(Ownable, ANoticeMayRemoveTheNextObserver) {
    Listener listeners[3];
    listeners[0].takesAlong = &listeners[1];
    {
        Thing thing;
        for (Listener& listener : listeners) thing.observe(listener);
    }
    // The first listener removed the second before its turn. The third must still be reached, so
    // the removal may not make the loop skip an element.
    EXPECT_EQ(listeners[1].heard, "");
    EXPECT_EQ(listeners[2].heard, "deleted ");
}

}  // namespace
}  // namespace DWFCore

// The memory manager with its store, and the objects that several threads may share.

#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "dwfcore/StringPool.h"
#include "dwfcore/paging/Proxy.h"
#include "dwfcore/paging/SqliteAdapter.h"
#include "tests/core/failure.h"

namespace DWFCore {
namespace {

using Bytes = std::vector<uint8_t>;

// The two functions undo each other exactly. No length is stored and no byte is special, so zero
// bytes and empty texts survive.
struct TextArchive {
    static Bytes save(const std::string& text) { return {text.begin(), text.end()}; }
    static void load(std::string& text, const Bytes& bytes) { text.assign(bytes.begin(), bytes.end()); }
};
using PagedText = DWFProxy<std::string, TextArchive>;

// Gives texts of varying length that tell their number: 80 gives just its digits, 256 adds sixteen
// zero bytes.
std::string textFor(size_t number) { return std::to_string(number) + std::string(number % 40, char(number)); }
// Takes the proxy as const, so that reading does not count as a change, and copies the text before
// the access ends.
std::string read(const PagedText& text) { return *text.access(); }
size_t inMemory() { return DWFMemoryManager::Instance().inUseCount(); }

TEST(PagingStore, SavesReplacesAndRollsBack) {
    DWFSqliteAdapter store;
    // Starts with bytes of its own to show that load() replaces them, even with nothing when the
    // id is unknown.
    const auto load = [&](int32_t id) {
        Bytes bytes = {9, 9, 9};
        store.load(id, bytes);
        return bytes;
    };
    // Id 0 asks for a new id, which is returned. Another id replaces the bytes saved under it.
    EXPECT_EQ(store.save({1, 0, 2}, 0), 1);
    EXPECT_EQ(store.save({}, 0), 2);
    EXPECT_EQ(store.save({3}, 1), 1);
    store.begin();
    store.save({4}, 1);
    store.rollback();
    EXPECT_EQ(load(1), Bytes{3});
    EXPECT_EQ(load(2), Bytes{});
    EXPECT_EQ(load(77), Bytes{});
}

TEST(Paging, KeepsFewOfAHundredThousandInMemoryAndLosesNone) {
    std::vector<PagedText> texts(100'000);
    size_t most = 0;
    for (size_t i = 0; i < texts.size(); ++i) {
        *texts[i].access() = textFor(i);
        most = std::max(most, inMemory());
        // The first 4095 texts all stay. The next one sets off a batch that leaves 410, itself
        // included, so texts 0 to 3685 go and 3686 to 4095 remain.
        if (i == 4094) {
            EXPECT_EQ(inMemory(), 4095u);
        } else if (i == 4095) {
            EXPECT_EQ(inMemory(), 410u);
            EXPECT_TRUE(!texts[3685].loaded() && texts[3686].loaded());
        }
    }
    for (size_t i = 0; i < texts.size(); ++i) {
        ASSERT_EQ(read(texts[i]), textFor(i));
        most = std::max(most, inMemory());
    }
    EXPECT_EQ(most, 4095u);
    texts.clear();
    EXPECT_EQ(inMemory(), 0u);
}

// A real store that counts its writes and fails on demand.
struct UnreliableStore : DWFPagingAdapter {
    void load(int32_t id, Bytes& bytes) override {
        if (failLoad) throw DWFIOException(u"load");
        store.load(id, bytes);
    }
    int32_t save(const Bytes& bytes, int32_t id) override {
        // Counts failed saves too, so the chosen save fails once and a later attempt gets past it.
        if (++saves == failAtSave) throw DWFIOException(u"save");
        return store.save(bytes, id);
    }
    void begin() override { store.begin(); }
    void commit() override {
        // Fails before the real commit, so the transaction is still open and can be rolled back.
        if (failCommit) throw DWFIOException(u"commit");
        store.commit();
    }
    void rollback() override { store.rollback(); }

    DWFSqliteAdapter store;
    int saves = 0, failAtSave = 0;
    bool failLoad = false, failCommit = false;
};

// Holds at most five objects, and two after a batch.
class TightPaging : public testing::Test {
protected:
    TightPaging() {
        m_strategy.setHighLimit(4);
        m_strategy.setLowLimit(2);
        DWFMemoryManager::Instance().setStrategy(&m_strategy);
    }
    // Puts the usual strategy back before the members are destroyed, so the manager no longer
    // refers to m_strategy when that goes.
    ~TightPaging() override { DWFMemoryManager::Instance().setStrategy(m_usual); }

    void fill(size_t first, size_t last) {
        for (size_t i = first; i < last; ++i) *m_texts[i].access() = textFor(i);
    }
    void expectIntact(size_t count) {
        for (size_t i = 0; i < count; ++i) EXPECT_EQ(read(m_texts[i]), textFor(i));
    }

    // The order matters: the usual strategy is remembered before the constructor body replaces it,
    // and the store is built before the strategy that points to it.
    DWFPagingStrategyBase* m_usual = DWFMemoryManager::Instance().strategy();
    UnreliableStore m_store;
    DWFNruStrategy m_strategy{&m_store};
    std::vector<PagedText> m_texts{20};
};

TEST_F(TightPaging, WritesOnlyWhatChanged) {
    fill(0, 20);
    expectIntact(20);
    expectIntact(20);
    // One save for each text. Reading them again pages them in and out, but unchanged texts are
    // not written a second time.
    EXPECT_EQ(m_store.saves, 20);

    *m_texts[0].access() += "changed";
    for (const PagedText& text : m_texts) read(text);
    EXPECT_FALSE(m_texts[0].loaded());
    EXPECT_EQ(m_store.saves, 21);
    // A copy made from a proxy whose text is not in memory must still get the changed text.
    EXPECT_EQ(read(PagedText(m_texts[0])), "0changed");
}

TEST_F(TightPaging, SparesWhatWasUsedLatelyOrIsInUse) {
    const auto held = m_texts[0].access();
    fill(1, 5);
    // Makes text 1 newer than 2, 3 and 4. When text 5 sets off a batch, 2 and 3 are the longest
    // unused, while 0 is spared because it is held.
    read(m_texts[1]);
    fill(5, 6);
    EXPECT_TRUE(m_texts[0].loaded() && m_texts[1].loaded() && m_texts[4].loaded());
    EXPECT_FALSE(m_texts[2].loaded() || m_texts[3].loaded());
}

TEST_F(TightPaging, AFailingStoreLosesNothing) {
    fill(0, 5);
    // The batch breaks off after two saves have gone through. The next attempt saves everything
    // but fails at the commit. Neither may let go of a text that is not safely stored.
    m_store.failAtSave = 3;
    EXPECT_EQ(failureOf([&] { fill(5, 6); }), "DWFIOException: save");
    m_store.failCommit = true;
    EXPECT_EQ(failureOf([&] { fill(5, 6); }), "DWFIOException: commit");
    m_store.failCommit = false;
    fill(5, 20);

    m_store.failLoad = true;
    EXPECT_EQ(failureOf([&] { read(m_texts[0]); }), "DWFIOException: load");
    m_store.failLoad = false;
    expectIntact(20);
}

TEST_F(TightPaging, LimitsPushOneAnotherAndActAtOnce) {
    // Raising the low limit above the high one lifts that too, so 20 texts fit. Lowering the high
    // limit to 3 pulls the low one down and pages out at once, without waiting for the next
    // access.
    m_strategy.setLowLimit(50);
    EXPECT_EQ(m_strategy.highLimit(), 50u);
    fill(0, 20);
    EXPECT_EQ(inMemory(), 20u);
    m_strategy.setHighLimit(3);
    EXPECT_EQ(m_strategy.lowLimit(), 3u);
    EXPECT_EQ(inMemory(), 3u);
}

TEST_F(TightPaging, ThreadsPageOneAnotherOut) {
    // Each thread has its own 20 texts, but all share one manager with room for a few. A text is
    // therefore often paged out by another thread between two of its fifty changes.
    const auto work = [](char mark) {
        std::vector<PagedText> texts(20);
        for (int round = 0; round < 50; ++round)
            for (PagedText& text : texts) text.access()->push_back(mark);
        for (const PagedText& text : texts) EXPECT_EQ(read(text), std::string(50, mark));
    };
    // The threads are joined at the end of the test body, before the fixture takes its strategy
    // away.
    const std::jthread threads[] = {std::jthread(work, 'a'), std::jthread(work, 'b'), std::jthread(work, 'c')};
}

TEST(StringPool, ThreadsGetOneLastingAddressForEachText) {
    const auto intern = [] {
        std::vector<const DWFString*> handles;
        for (int i = 0; i < 5000; ++i) handles.push_back(DWFStringPool::Instance().insert(std::to_string(i)));
        return handles;
    };
    // The launch policy forces a second thread. A deferred call would run inside get(), after this
    // thread had finished.
    auto other = std::async(std::launch::async, intern);
    const auto handles = intern();
    // Compares addresses, not texts. The loop after it shows that early handles still hold their
    // text after thousands of later insertions.
    EXPECT_EQ(handles, other.get());
    for (size_t i = 0; i < handles.size(); ++i) ASSERT_EQ(handles[i]->utf8(), std::to_string(i));
    EXPECT_EQ(DWFStringPool::Instance().insert(u""), &DWFString::Empty());
}

TEST(ThreadMutex, IsReentrantAndUsableOnlyWhileInitialised) {
    DWFThreadMutex mutex;
    // Gives back what it took, so the question leaves the mutex as it was.
    const auto isFree = [&] {
        const bool taken = mutex.trylock();
        if (taken) mutex.unlock();
        return taken;
    };
    EXPECT_EQ(failureOf([&] { mutex.lock(); }), "DWFUnexpectedException: Mutex not initialized");
    mutex.init();
    EXPECT_EQ(failureOf([&] { mutex.init(); }), "DWFUnexpectedException: Mutex already initialized");
    {
        DWFScopedLock lock(mutex);
        // The thread that holds the lock can take it again, so only a second thread can see that
        // it is held.
        EXPECT_TRUE(isFree());
        EXPECT_FALSE(std::async(std::launch::async, isFree).get());
    }
    EXPECT_TRUE(std::async(std::launch::async, isFree).get());
    mutex.destroy();
    EXPECT_EQ(throwerOf(isFree), "DWFCore::DWFThreadMutex::trylock");
}

}  // namespace
}  // namespace DWFCore

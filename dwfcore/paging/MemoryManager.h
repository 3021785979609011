#pragma once

// The process-wide register of pageable objects that are in memory, and the strategy that decides which of them
// leave it. Users go through DWFProxy (Proxy.h). Thread-safe.

#include <atomic>
#include <cstdint>
#include <list>
#include <vector>

#include "dwfcore/Mutex.h"
#include "dwfcore/paging/PagingAdapter.h"

namespace DWFCore {

class DWFPagingStrategyBase;

class DWFMemoryManager {
public:
    // With more than the first number in memory, the next request pages out all but the second.
    static constexpr uint32_t kHighLimit = 4094;
    static constexpr uint32_t kLowLimit = 409;

    // Holds one pageable object. Every operation REQUIRES the manager's lock.
    class tInfoHolderBase {
    public:
        virtual ~tInfoHolderBase() = default;

        // Whether the object is in memory.
        virtual bool loaded() const = 0;
        // Whether somebody is working on the object, so that it must stay in memory.
        virtual bool pinned() const = 0;
        // Saves the object if its record says `used`, and keeps it in memory.
        virtual void writeOut() = 0;
        // writeOut(), then drops the object and releases its record.
        virtual void pageOut() = 0;
        // Reads the object back, or makes it, and acquires a record.
        virtual void pageIn() = 0;
    };

    // The record of one object in memory. Its holder fills it in.
    struct tInfo {
        int32_t storeId = 0;  // 0 until the object is first saved
        uint64_t stamp = 0;   // tick() at the last use
        void* object = nullptr;
        tInfoHolderBase* holder = nullptr;
        bool used = false;                    // the store does not hold the object as it is now
        std::list<tInfo>::iterator position;  // the manager's
    };

    static DWFMemoryManager& Instance();

    // A cleared record. May page other objects out first, and passes on a failure to do so.
    static tInfo* acquireInfo();
    static void releaseInfo(tInfo* info);
    // The strategy's store; null without a strategy.
    static DWFPagingAdapter* adapter();
    // What the store holds under `storeId`. Throws DWFIllegalStateException when there is no store.
    static std::vector<uint8_t> loadImage(int32_t storeId);
    // Counts from 1.
    static uint64_t tick();
    // Held while records are filled in or read and while the store is used. Re-entrant.
    static DWFSynchronization& mutex() { return Instance().m_mutex; }

    // Null switches paging off. REQUIRES: `strategy` lives until it is replaced, and while objects are paged out it
    // has the store that they are in.
    void setStrategy(DWFPagingStrategyBase* strategy);
    DWFPagingStrategyBase* strategy();
    // Lets the strategy act on its new limits.
    void limitsChanged();

    size_t inUseCount();
    // The records in use, most recently acquired first. REQUIRES: the lock is held for as long as they are looked at.
    std::vector<tInfo*> inUse();

private:
    struct ProcessWide;

    explicit DWFMemoryManager(DWFPagingStrategyBase& strategy);
    ~DWFMemoryManager() = default;

    void checkExcess();
    void checkLowUsage();

    DWFThreadMutex m_mutex;
    std::list<tInfo> m_inUse;
    std::list<tInfo> m_free;
    DWFPagingStrategyBase* m_strategy = nullptr;
};

// The manager calls the two handlers under its lock.
class DWFPagingStrategyBase {
public:
    // `store` is not owned.
    DWFPagingStrategyBase(DWFPagingAdapter* store, uint32_t highLimit, uint32_t lowLimit)
        : m_store(store), m_highLimit(highLimit), m_lowLimit(lowLimit) {}
    virtual ~DWFPagingStrategyBase() = default;

    // More than highLimit() records are in use.
    virtual void handleExcess(DWFMemoryManager& manager) = 0;
    // Fewer than half of lowLimit() are.
    virtual void handleLowUsage(DWFMemoryManager& manager) = 0;

    uint32_t highLimit() const { return m_highLimit; }
    uint32_t lowLimit() const { return m_lowLimit; }
    // Each moves the other limit along where it would otherwise pass it.
    void setHighLimit(uint32_t limit);
    void setLowLimit(uint32_t limit);

    void attach(DWFMemoryManager& manager) { m_manager = &manager; }
    void detach() { m_manager = nullptr; }
    bool attached() const { return m_manager != nullptr; }
    DWFPagingAdapter* adapter() const { return m_store; }

private:
    DWFMemoryManager* m_manager = nullptr;
    DWFPagingAdapter* m_store;
    std::atomic<uint32_t> m_highLimit;
    std::atomic<uint32_t> m_lowLimit;
};

// Pages out all but the lowLimit() most recently used objects. When the store fails, all of them stay in memory.
class DWFNruStrategy final : public DWFPagingStrategyBase {
public:
    explicit DWFNruStrategy(DWFPagingAdapter* store) : DWFPagingStrategyBase(store, 10240, 5120) {}

    void handleExcess(DWFMemoryManager& manager) override;
    void handleLowUsage(DWFMemoryManager&) override {}
};

}  // namespace DWFCore

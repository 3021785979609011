/*
 * Keeps a record for each object in memory, in a list of those in use, and recycles released
 * records through a free list. A proxy acquires a record when its object comes in and releases it
 * when the object is dropped. Acquiring may first call the strategy, whose paging out calls back
 * into releaseInfo(), so the lock must be re-entrant. Setting a limit on an attached strategy
 * comes back to the manager in the same way.
 */
#include "dwfcore/paging/MemoryManager.h"

#include <algorithm>
#include <memory>

#include "dwfcore/Exception.h"
#include "dwfcore/paging/SqliteAdapter.h"

namespace DWFCore {

// The order of the members matters: the strategy takes the address of the store and the manager
// that of the strategy. Destruction runs the other way round.
struct DWFMemoryManager::ProcessWide {
    DWFSqliteAdapter store;
    DWFNruStrategy strategy{&store};
    DWFMemoryManager manager{strategy};

    static std::unique_ptr<ProcessWide> objects;
};

// Set up before all ordinary static objects, and so destroyed after them: one of the caller's may hold a proxy.
[[gnu::init_priority(101)]] std::unique_ptr<DWFMemoryManager::ProcessWide> DWFMemoryManager::ProcessWide::objects;

DWFMemoryManager& DWFMemoryManager::Instance() {
    // The static is only a reference, so `objects` decides when the manager dies. Nothing built
    // here may call Instance(), which would re-enter this initialization.
    static DWFMemoryManager& instance = (ProcessWide::objects = std::make_unique<ProcessWide>())->manager;
    return instance;
}

DWFMemoryManager::DWFMemoryManager(DWFPagingStrategyBase& strategy) {
    m_mutex.init();
    // The strategy arrives with limits of 10240 and 5120. This call pulls both down to 4094, and
    // the next one brings the low limit to 409.
    strategy.setHighLimit(kHighLimit);
    strategy.setLowLimit(kLowLimit);
    setStrategy(&strategy);
}

DWFMemoryManager::tInfo* DWFMemoryManager::acquireInfo() {
    DWFMemoryManager& manager = Instance();
    DWFScopedLock lock(manager.m_mutex);
    // Comes before the new record joins the list, so a failure to page out leaves nothing half
    // acquired.
    manager.checkExcess();
    if (manager.m_free.empty()) manager.m_free.emplace_front();
    // Splicing moves the node itself: pointers to records and stored positions stay valid in
    // either list.
    manager.m_inUse.splice(manager.m_inUse.begin(), manager.m_free, manager.m_free.begin());
    tInfo& info = manager.m_inUse.front();
    info = {.position = manager.m_inUse.begin()};
    return &info;
}

void DWFMemoryManager::releaseInfo(tInfo* info) {
    DWFMemoryManager& manager = Instance();
    DWFScopedLock lock(manager.m_mutex);
    manager.m_free.splice(manager.m_free.begin(), manager.m_inUse, info->position);
    manager.checkLowUsage();
}

DWFPagingAdapter* DWFMemoryManager::adapter() {
    const DWFPagingStrategyBase* strategy = Instance().strategy();
    return strategy ? strategy->adapter() : nullptr;
}

std::vector<uint8_t> DWFMemoryManager::loadImage(int32_t storeId) {
    DWFScopedLock lock(mutex());
    DWFPagingAdapter* store = adapter();
    if (!store) throw DWFIllegalStateException(u"No paging store");
    std::vector<uint8_t> bytes;
    store->load(storeId, bytes);
    return bytes;
}

uint64_t DWFMemoryManager::tick() {
    static std::atomic<uint64_t> counter = 1;
    return counter++;
}

void DWFMemoryManager::setStrategy(DWFPagingStrategyBase* strategy) {
    DWFScopedLock lock(m_mutex);
    if (m_strategy) m_strategy->detach();
    m_strategy = strategy;
    if (m_strategy) m_strategy->attach(*this);
    limitsChanged();
}

DWFPagingStrategyBase* DWFMemoryManager::strategy() {
    DWFScopedLock lock(m_mutex);
    return m_strategy;
}

void DWFMemoryManager::limitsChanged() {
    DWFScopedLock lock(m_mutex);
    checkExcess();
    checkLowUsage();
}

size_t DWFMemoryManager::inUseCount() {
    DWFScopedLock lock(m_mutex);
    return m_inUse.size();
}

std::vector<DWFMemoryManager::tInfo*> DWFMemoryManager::inUse() {
    std::vector<tInfo*> records;
    for (tInfo& info : m_inUse) records.push_back(&info);
    return records;
}

void DWFMemoryManager::checkExcess() {
    if (m_strategy && m_inUse.size() > m_strategy->highLimit()) m_strategy->handleExcess(*this);
}

void DWFMemoryManager::checkLowUsage() {
    // With a low limit of 409, 204 records in use pass this test (408) and 205 do not (410).
    if (m_strategy && m_strategy->lowLimit() > 2 * m_inUse.size()) m_strategy->handleLowUsage(*this);
}

void DWFPagingStrategyBase::setHighLimit(uint32_t limit) {
    m_lowLimit = std::min(lowLimit(), limit);
    m_highLimit = limit;
    if (m_manager) m_manager->limitsChanged();
}

void DWFPagingStrategyBase::setLowLimit(uint32_t limit) {
    m_highLimit = std::max(highLimit(), limit);
    m_lowLimit = limit;
    if (m_manager) m_manager->limitsChanged();
}

void DWFNruStrategy::handleExcess(DWFMemoryManager& manager) {
    using tInfo = DWFMemoryManager::tInfo;
    std::vector<tInfo*> victims = manager.inUse();
    if (victims.size() <= highLimit() || !adapter()) return;
    std::ranges::stable_sort(victims, {}, &tInfo::stamp);
    // Sorted by stamp, the oldest come first. Of 4095 records 3686 remain as victims and the
    // newest 409 are spared.
    victims.resize(victims.size() - std::min<size_t>(lowLimit(), victims.size()));
    // Pinned objects are dropped from the victims without replacement, so more than lowLimit() may
    // stay in memory.
    std::erase_if(victims, [](const tInfo* info) { return !info->holder || info->holder->pinned(); });

    // Nothing is dropped until all of it is safely in the store.
    adapter()->begin();
    try {
        // `used` stays set here, so that after a rollback the object still counts as unsaved.
        for (tInfo* info : victims) info->holder->writeOut();
        adapter()->commit();
    } catch (...) {
        adapter()->rollback();
        throw;
    }
    for (tInfo* info : victims) {
        // The commit has made the stored copy current. Without this, pageOut() would save the
        // object a second time.
        info->used = false;
        info->holder->pageOut();
    }
}

}  // namespace DWFCore

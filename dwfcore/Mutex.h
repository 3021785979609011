#pragma once

// The locks of the objects that several threads of a host may reach.

#include <mutex>

namespace DWFCore {

class DWFSynchronization {
public:
    virtual ~DWFSynchronization() = default;

    virtual void init() = 0;
    virtual void destroy() = 0;
    virtual void lock() = 0;
    // True when the lock was taken.
    virtual bool trylock() = 0;
    virtual void unlock() = 0;
};

// A lock that the holding thread may take again. It is usable between init() and destroy(); at any other time
// lock(), trylock() and unlock() throw DWFUnexpectedException, as does a second init().
class DWFThreadMutex final : public DWFSynchronization {
public:
    void init() override;
    void destroy() override { m_initialised = false; }
    void lock() override;
    bool trylock() override;
    void unlock() override;

private:
    bool m_initialised = false;
    std::recursive_mutex m_mutex;
};

// Holds a lock until the end of the block: DWFScopedLock lock(m_mutex);
using DWFScopedLock = std::lock_guard<DWFSynchronization>;

}  // namespace DWFCore

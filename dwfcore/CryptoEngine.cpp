/*
 * Keeps one factory per engine number in a map behind a mutex, created on first use. Creating an
 * engine holds the lock only for the lookup; the shared pointer then keeps the factory alive while
 * it builds, even if another thread replaces it.
 */
#include "dwfcore/CryptoEngine.h"

#include <map>
#include <memory>
#include <mutex>

namespace DWFCore {
namespace {

// Factories are shared because they build outside the lock.
class Registry {
public:
    static Registry& Instance() {
        static Registry registry;
        return registry;
    }

    std::shared_ptr<DWFCryptoEngineFactory> find(int engineId) {
        const std::lock_guard lock(m_mutex);
        const auto found = m_factories.find(engineId);
        return found == m_factories.end() ? nullptr : found->second;
    }

    void replace(int engineId, std::shared_ptr<DWFCryptoEngineFactory> factory) {
        const std::lock_guard lock(m_mutex);
        // The former factory leaves in the parameter, which outlives the lock, so its destructor
        // does not run under the mutex.
        m_factories[engineId].swap(factory);
    }

private:
    std::mutex m_mutex;
    std::map<int, std::shared_ptr<DWFCryptoEngineFactory>> m_factories;
};

}  // namespace

DWFCryptoEngine* DWFCryptoEngineProvider::CreateEngine(int engineId) {
    const auto factory = Registry::Instance().find(engineId);
    return factory ? factory->build(engineId) : nullptr;
}

void DWFCryptoEngineProvider::RegisterFactory(int engineId, DWFCryptoEngineFactory* factory) {
    Registry::Instance().replace(engineId, std::shared_ptr<DWFCryptoEngineFactory>(factory));
}

}  // namespace DWFCore

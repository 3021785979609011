#pragma once

#include <atomic>
#include <memory>
#include <utility>

#include "dwfcore/paging/MemoryManager.h"

namespace DWFCore {

// Holds a T that the memory manager may write to its store and drop whenever nobody is working on it.
// The T is default-constructed at the first access. `Archive` turns it into bytes, for this process only, and back:
//
//     static std::vector<uint8_t> save(const T&);
//     static void load(T&, const std::vector<uint8_t>& bytes);  // into a default-constructed T
//
// Neither may use other proxies. One proxy belongs to one thread at a time; different threads may use different ones.
template <class T, class Archive>
class DWFProxy {
    class tInfoHolderImp;

public:
    // Points to the value and keeps it in memory. References into the value are safe only while it lives.
    template <class Value>
    class [[nodiscard]] Access {
    public:
        Access(const Access&) = delete;
        Access& operator=(const Access&) = delete;
        ~Access() { m_holder.unpin(); }

        Value* operator->() const { return m_value; }
        Value& operator*() const { return *m_value; }

    private:
        friend DWFProxy;
        explicit Access(tInfoHolderImp& holder) : m_holder(holder), m_value(holder.pin(!std::is_const_v<Value>)) {}

        tInfoHolderImp& m_holder;
        Value* m_value;
    };

    DWFProxy() = default;
    explicit DWFProxy(T value) { *access() = std::move(value); }
    DWFProxy(const DWFProxy& other) {
        if (other.m_holder.hasValue()) *access() = *other.access();
    }
    DWFProxy& operator=(const DWFProxy& other) {
        if (this != &other) *access() = *other.access();
        return *this;
    }

    // For changing the value: proxy.access()->name = name;
    Access<T> access() { return Access<T>(m_holder); }
    // For reading. A value that was only read is paged out again without a write.
    Access<const T> access() const { return Access<const T>(m_holder); }

    // Whether the value is in memory.
    bool loaded() const {
        DWFScopedLock lock(DWFMemoryManager::mutex());
        return m_holder.loaded();
    }

private:
    class tInfoHolderImp final : public DWFMemoryManager::tInfoHolderBase {
    public:
        ~tInfoHolderImp() override {
            if (!hasValue()) return;
            DWFScopedLock lock(DWFMemoryManager::mutex());
            if (loaded()) drop();
        }

        bool hasValue() const { return m_hasValue; }

        T* pin(bool forChange) {
            DWFScopedLock lock(DWFMemoryManager::mutex());
            if (!loaded()) pageIn();
            m_info->stamp = DWFMemoryManager::tick();
            m_info->used |= forChange;
            ++m_pins;
            return m_value.get();
        }
        void unpin() { --m_pins; }

        bool loaded() const override { return m_info != nullptr; }
        bool pinned() const override { return m_pins != 0; }
        void writeOut() override {
            if (m_info->used)
                m_info->storeId = DWFMemoryManager::adapter()->save(Archive::save(*m_value), m_info->storeId);
        }
        void pageOut() override {
            writeOut();
            drop();
        }
        void pageIn() override {
            auto value = std::make_unique<T>();
            if (m_storeId != 0) Archive::load(*value, DWFMemoryManager::loadImage(m_storeId));
            m_info = DWFMemoryManager::acquireInfo();
            m_value = std::move(value);
            m_hasValue = true;
            m_info->storeId = m_storeId;
            m_info->stamp = DWFMemoryManager::tick();
            m_info->object = m_value.get();
            m_info->holder = this;
            m_info->used = m_storeId == 0;
        }

    private:
        void drop() {
            m_storeId = m_info->storeId;
            m_value.reset();
            DWFMemoryManager::releaseInfo(std::exchange(m_info, nullptr));
        }

        DWFMemoryManager::tInfo* m_info = nullptr;
        std::unique_ptr<T> m_value;
        int32_t m_storeId = 0;
        std::atomic<uint16_t> m_pins = 0;
        bool m_hasValue = false;  // in memory or in the store; only the proxy's own thread touches this
    };

    mutable tInfoHolderImp m_holder;
};

}  // namespace DWFCore

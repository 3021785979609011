#include "dwfcore/StringPool.h"

#include <memory>

namespace DWFCore {
namespace {

// Set up before all ordinary static objects, and so destroyed after them: one of the caller's may hold pooled texts.
[[gnu::init_priority(101)]] std::unique_ptr<DWFStringPool> pool;

}  // namespace

DWFStringPool::DWFStringPool() { m_mutex.init(); }

DWFStringPool& DWFStringPool::Instance() {
    static DWFStringPool& instance = *(pool = std::unique_ptr<DWFStringPool>(new DWFStringPool));
    return instance;
}

DWFStringPool::Session::Session() {
    DWFStringPool& self = Instance();
    DWFScopedLock lock(self.m_mutex);
    ++self.m_sessions;
}

DWFStringPool::Session::~Session() {
    DWFStringPool& self = Instance();
    DWFScopedLock lock(self.m_mutex);
    if (--self.m_sessions == 0) self.m_texts = HashSet<DWFString>();
}

const DWFString* DWFStringPool::insert(const DWFString& text) {
    if (text.empty()) return &DWFString::Empty();
    DWFScopedLock lock(m_mutex);
    return &*m_texts.insert(text).first;
}

}  // namespace DWFCore

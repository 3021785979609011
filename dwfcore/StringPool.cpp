#include "dwfcore/StringPool.h"

namespace DWFCore {

DWFStringPool::DWFStringPool() { m_mutex.init(); }

DWFStringPool& DWFStringPool::Instance() {
    static DWFStringPool pool;
    return pool;
}

const DWFString* DWFStringPool::insert(const DWFString& text) {
    if (text.empty()) return &DWFString::Empty();
    DWFScopedLock lock(m_mutex);
    return &*m_texts.insert(text).first;
}

}  // namespace DWFCore

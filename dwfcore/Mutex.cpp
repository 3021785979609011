#include "dwfcore/Mutex.h"

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

void require(bool initialised, std::source_location where = std::source_location::current()) {
    if (!initialised) throw DWFUnexpectedException(u"Mutex not initialized", where);
}

}  // namespace

void DWFThreadMutex::init() {
    if (m_initialised) throw DWFUnexpectedException(u"Mutex already initialized");
    m_initialised = true;
}

void DWFThreadMutex::lock() {
    require(m_initialised);
    m_mutex.lock();
}

bool DWFThreadMutex::trylock() {
    require(m_initialised);
    return m_mutex.try_lock();
}

void DWFThreadMutex::unlock() {
    require(m_initialised);
    m_mutex.unlock();
}

}  // namespace DWFCore

#include "dwfcore/MonitoredStream.h"

#include <utility>

#include "dwfcore/Exception.h"

namespace DWFCore {

DWFMonitoredInputStream::DWFMonitoredInputStream(DWFInputStream* source, bool ownsSource)
    : DWFFilterInputStream(source, ownsSource) {}

void DWFMonitoredInputStream::attach(DWFOutputStream* copyTarget, bool ownsCopyTarget) {
    m_copyTarget.reset(copyTarget, ownsCopyTarget);
}

void DWFMonitoredInputStream::onCopyComplete(std::function<void()> notice) { m_notice = std::move(notice); }

size_t DWFMonitoredInputStream::read(void* buffer, size_t bytesToRead) {
    const bool noticeDue = std::exchange(m_noticeDue, false);  // stays false if anything below throws
    const size_t count = source().read(buffer, bytesToRead);
    if (count > 0 || bytesToRead == 0) {
        if (m_copyTarget) writeAll(*m_copyTarget, {static_cast<const char*>(buffer), count});
        m_noticeDue = noticeDue;
        return count;
    }
    if (m_copyTarget) m_copyTarget->flush();
    if (noticeDue && m_notice) {
        m_copyTarget.reset();  // whoever hears the notice may close it
        m_notice();
    }
    return 0;
}

int64_t DWFMonitoredInputStream::seek(int origin, int64_t offset) {
    const int64_t result = source().seek(origin, offset);
    m_noticeDue = false;
    return result;
}

DWFInputStream& DWFMonitoredInputStream::source(std::source_location where) const {
    if (!m_source) throw DWFNullPointerException(u"No underlying input stream", where);
    return *m_source;
}

}  // namespace DWFCore

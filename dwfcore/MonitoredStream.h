#pragma once

// A filter that copies whatever is read through it into an output stream.

#include <functional>
#include <source_location>

#include "dwfcore/Stream.h"

namespace DWFCore {

class DWFMonitoredInputStream : public DWFFilterInputStream {
public:
    DWFMonitoredInputStream(DWFInputStream* source, bool ownsSource);

    // Reads from now on are copied. The target is flushed when a read finds the end of the source.
    void attach(DWFOutputStream* copyTarget, bool ownsCopyTarget);

    // `notice` runs once, when a read finds the end, provided that the copy is whole: no seek and no failure came
    // before. The copy target is let go first. `notice` lives as long as we do, so it may hold the target's owner.
    void onCopyComplete(std::function<void()> notice);

    size_t read(void* buffer, size_t bytesToRead) override;
    // Returns what the source returns. The copy does not follow.
    int64_t seek(int origin, int64_t offset) override;

private:
    DWFInputStream& source(std::source_location where = std::source_location::current()) const;

    std::function<void()> m_notice;
    MaybeOwned<DWFOutputStream> m_copyTarget;
    bool m_noticeDue = true;
};

}  // namespace DWFCore

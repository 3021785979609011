#pragma once

#include "dwfcore/Hash.h"
#include "dwfcore/Mutex.h"
#include "dwfcore/String.h"

namespace DWFCore {

// Keeps one copy of each text for the whole process. Thread-safe; nothing is ever removed.
class DWFStringPool {
public:
    static DWFStringPool& Instance();

    // The address of the pool's copy: the same for equal texts, and valid until the library is unloaded.
    // The empty text is &DWFString::Empty().
    const DWFString* insert(const DWFString& text);

private:
    DWFStringPool();

    DWFThreadMutex m_mutex;
    HashSet<DWFString> m_texts;
};

}  // namespace DWFCore

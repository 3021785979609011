#pragma once

#include "dwfcore/Hash.h"
#include "dwfcore/Mutex.h"
#include "dwfcore/String.h"

namespace DWFCore {

// Keeps one copy of each text for the whole process. Thread-safe; nothing is removed, unless the program uses a
// Session.
class DWFStringPool {
public:
    // When the last living one ends, the pool is emptied. For a program that opens file after file.
    // REQUIRES: the program holds no pooled text, and so no property, outside a session.
    class Session {
    public:
        Session();
        Session(const Session&) = delete;
        Session& operator=(const Session&) = delete;
        ~Session();
    };

    static DWFStringPool& Instance();

    // The address of the pool's copy: the same for equal texts, and valid until the library is unloaded.
    // The empty text is &DWFString::Empty().
    const DWFString* insert(const DWFString& text);

private:
    DWFStringPool();

    DWFThreadMutex m_mutex;
    HashSet<DWFString> m_texts;
    size_t m_sessions = 0;
};

}  // namespace DWFCore

#pragma once

// Packages are opened by name, past the raster kernel. So where a host has redirected the kernel's files, a package is
// copied to a plain file first, and the kernel goes back to plain files while it is read. Both records undo their
// work when they die.

#include <string>

#include "Common/Kernel.h"

namespace dwffilter {

class IoRedirectRecord : Uncopyable {
public:
    IoRedirectRecord();
    ~IoRedirectRecord() { RestoreIoFunctions(); }

    // Concerns the whole process. REQUIRES: not swapped.
    void SwapInIoDefaults() { exchange(); }
    void RestoreIoFunctions() {
        if (m_swapped) exchange();
    }

private:
    void exchange();

    RastiqIoFunctions m_functions{};
    bool m_swapped = false;
};

class TempCopyRecord : Uncopyable {
public:
    ~TempCopyRecord() { ReleaseTempCopy(); }

    // Under redirection, copies the file and replaces `fileName` by the name of the copy.
    int PrepareInputCopy(std::u16string& fileName);

private:
    int CopyRedirectedInputToTemp(std::u16string& fileName);
    void ReleaseTempCopy();

    std::string m_path;  // empty without a copy
};

}  // namespace dwffilter

/*
 * Gives the kernel its default I/O functions for a time and copies redirected input to a plain
 * temporary file. TempCopyRecord makes its copy through the kernel, so it has to run while the
 * host's functions are still in place, before SwapInIoDefaults.
 */
#include "Common/Redirection.h"

#include <cstdio>

#include "platform/text/unicode.h"

namespace dwffilter {

IoRedirectRecord::IoRedirectRecord() {
    m_functions.open = Rastiq_DefaultFileIo1;
    m_functions.read = Rastiq_DefaultFileIo2;
    m_functions.write = Rastiq_DefaultFileIo3;
    m_functions.seek = Rastiq_DefaultFileIo4;
    m_functions.close = Rastiq_DefaultFileIo5;
}

// The call trades sets, so m_functions then holds the one that was active, and a second call
// restores it.
void IoRedirectRecord::exchange() {
    Rastiq_ExchangeIoFunctions(&m_functions);
    m_swapped = !m_swapped;
}

int TempCopyRecord::PrepareInputCopy(std::u16string& fileName) {
    ReleaseTempCopy();
    return Rastiq_IsIoRedirected() ? CopyRedirectedInputToTemp(fileName) : FLT_SUCCESS;
}

int TempCopyRecord::CopyRedirectedInputToTemp(std::u16string& fileName) {
    char16_t copyName[RASTIQ_TEMP_NAME_LENGTH];
    // Once the file exists, noting its name must not fail.
    m_path.reserve(3 * RASTIQ_TEMP_NAME_LENGTH);
    FLT_TRY(Rastiq_MakeTempFileName(copyName, u"dwf"));
    for (std::u16string_view rest = copyName; !rest.empty();) unicode::append(m_path, unicode::take_leniently(rest));
    // m_path is already set here, so a failed copy is removed too.
    if (!Rastiq_CopyFile(fileName.c_str(), copyName, 0)) return Rastiq_TranslateError(FLT_WRITE_FAILED);
    fileName = copyName;
    return FLT_SUCCESS;
}

void TempCopyRecord::ReleaseTempCopy() {
    if (!m_path.empty()) std::remove(m_path.c_str());
    m_path.clear();
}

}  // namespace dwffilter

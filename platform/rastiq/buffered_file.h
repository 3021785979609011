#pragma once

// An open file behind one buffer that holds either bytes read ahead or bytes not yet written. Not thread-safe.

#include <array>
#include <cstdint>

#include "platform/rastiq/rastiq.h"

namespace rastiq {

class BufferedFile {
public:
    // REQUIRES: `io` has all five routines.
    BufferedFile(const RastiqIoFunctions& io, const char16_t* name, int flags, int mode);
    BufferedFile(const BufferedFile&) = delete;
    BufferedFile& operator=(const BufferedFile&) = delete;
    ~BufferedFile() { close(); }

    bool isOpen() const { return m_file != -1; }
    bool readFailed() const { return m_readFailed; }

    // The count of bytes, which falls short only at the end of the file or on a failure.
    int read(char* bytes, int count);
    int write(const char* bytes, int count);

    bool seek(int64_t offset, int origin);

    // False when anything written was lost.
    bool close();

private:
    static constexpr int kCapacity = 64 * 1024;

    bool refill();
    bool flush();
    bool reposition(int64_t offset, int origin);

    RastiqIoFunctions m_io;
    int m_file;
    bool m_writable;
    bool m_readFailed = false;
    bool m_writeFailed = false;
    int m_next = 0;  // read ahead: the bytes from m_next to m_end
    int m_end = 0;
    int m_unwritten = 0;
    std::array<char, kCapacity> m_buffer;
};

}  // namespace rastiq

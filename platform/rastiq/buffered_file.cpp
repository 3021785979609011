/*
 * Reads, writes and seeks through the caller's I/O routines with one buffer that serves one
 * direction at a time. Reading flushes unwritten bytes before it refills, and writing first moves
 * the file back over bytes read ahead.
 */
#include "platform/rastiq/buffered_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace rastiq {

BufferedFile::BufferedFile(const RastiqIoFunctions& io, const char16_t* name, int flags, int mode)
    : m_io(io), m_file(io.open(name, flags, mode, io.openUser)), m_writable(flags != RASTIQ_OPEN_READ) {}

int BufferedFile::read(char* bytes, int count) {
    int done = 0;
    while (done < count && (m_next < m_end || refill())) {
        const int part = std::min(count - done, m_end - m_next);
        std::memcpy(bytes + done, &m_buffer[m_next], part);
        m_next += part;
        done += part;
    }
    return done;
}

int BufferedFile::write(const char* bytes, int count) {
    if (!m_writable || m_writeFailed) return 0;
    // With 100 bytes read ahead and 30 handed out, the file moves back by 70, so that writing
    // starts where the caller believes it is.
    if (m_next < m_end && !reposition(0, RASTIQ_SEEK_CURRENT)) return 0;
    m_next = m_end = 0;
    int done = 0;
    while (done < count && (m_unwritten < kCapacity || flush())) {
        const int part = std::min(count - done, kCapacity - m_unwritten);
        std::memcpy(&m_buffer[m_unwritten], bytes + done, part);
        m_unwritten += part;
        done += part;
    }
    return done;
}

bool BufferedFile::seek(int64_t offset, int origin) {
    if (!flush()) return false;
    // A relative move within the bytes read ahead, backwards too, needs no call to the file.
    if (origin != RASTIQ_SEEK_CURRENT || offset < -m_next || offset > m_end - m_next) return reposition(offset, origin);
    m_next += static_cast<int>(offset);
    return true;
}

bool BufferedFile::close() {
    if (!isOpen()) return true;
    const bool flushed = flush();
    // Closes even after a failed flush. The handle becomes -1 first, so the destructor's call does
    // nothing.
    const bool closed = m_io.close(std::exchange(m_file, -1), m_io.closeUser) != -1;
    return !m_writable || (flushed && closed);
}

bool BufferedFile::refill() {
    if (!flush()) return false;
    const int count = m_io.read(m_file, m_buffer.data(), kCapacity, m_io.readUser);
    if (count < 0) m_readFailed = true;
    m_next = 0;
    m_end = std::clamp(count, 0, kCapacity);
    return m_end > 0;
}

bool BufferedFile::flush() {
    for (int done = 0; done < m_unwritten && !m_writeFailed;) {
        const int count = m_io.write(m_file, &m_buffer[done], m_unwritten - done, m_io.writeUser);
        // Zero counts as failure too, or the loop would never end. The flag stays set, and later
        // writes return 0.
        m_writeFailed = count <= 0;
        done += count;
    }
    m_unwritten = 0;
    return !m_writeFailed;
}

bool BufferedFile::reposition(int64_t offset, int origin) {
    // The file itself is ahead of the caller by what has been read but not handed out.
    if (origin == RASTIQ_SEEK_CURRENT && __builtin_sub_overflow(offset, m_end - m_next, &offset)) return false;
    if (m_io.seek(m_file, offset, origin, m_io.seekUser) < 0) return false;
    // Forgotten only once the seek has succeeded; after a failed one the buffer still matches the
    // position.
    m_next = m_end = 0;
    return true;
}

}  // namespace rastiq

/*
 * Lets memory stand in for a stream, on the reading and the writing side. The input stream walks a
 * view of a block that m_keepAlive may hold on to, unless a source is attached, which then answers
 * every call. The output stream gathers bytes in m_bytes up to m_capacity; a write that does not
 * fit first empties the block into the target, if there is one, and then raises the capacity if
 * that was not enough. A failure of the target is stored and ends all further writing.
 */
#include "dwfcore/BufferStream.h"

#include <algorithm>
#include <utility>

#include "dwfcore/Exception.h"

namespace DWFCore {

DWFBufferInputStream::DWFBufferInputStream(const void* buffer, size_t bytes, bool ownsBuffer)
    : DWFFilterInputStream(nullptr, false), m_bytes(static_cast<const char*>(buffer), buffer ? bytes : 0) {
    // The array type makes the deleter use delete[], and the conversion to shared_ptr<const void>
    // keeps that deleter.
    if (ownsBuffer) m_keepAlive = std::shared_ptr<const char[]>(m_bytes.data());
}

DWFBufferInputStream::DWFBufferInputStream(std::string bytes)
    : DWFBufferInputStream(std::make_shared<const std::string>(std::move(bytes))) {}

DWFBufferInputStream::DWFBufferInputStream(SharedBytes bytes) : DWFFilterInputStream(nullptr, false) {
    if (bytes) m_bytes = *bytes;
    m_keepAlive = std::move(bytes);
}

DWFBufferInputStream::DWFBufferInputStream(DWFInputStream* source, bool ownsSource)
    : DWFFilterInputStream(source, ownsSource) {}

void DWFBufferInputStream::attach(DWFInputStream* source, bool ownsSource) { m_source.reset(source, ownsSource); }

size_t DWFBufferInputStream::available() const {
    return m_source ? m_source->available() : m_bytes.size() - m_position;
}

size_t DWFBufferInputStream::read(void* buffer, size_t bytesToRead) {
    if (m_source) return m_source->read(buffer, bytesToRead);
    // The position never passes the end, so copy() does not throw, and at the end it yields 0.
    const size_t count = m_bytes.copy(static_cast<char*>(buffer), bytesToRead, m_position);
    m_position += count;
    return count;
}

int64_t DWFBufferInputStream::seek(int origin, int64_t offset) {
    if (m_source) return m_source->seek(origin, offset);
    const int64_t size = std::ssize(m_bytes);
    const int64_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? int64_t(m_position) : size;
    // Clamping the offset before adding it rules out overflow. In a block of 10 at position 4, a
    // move by +20 from the current place is cut to +6, which stores 10 and returns 4.
    return std::exchange(m_position, base + std::clamp(offset, -base, size - base));
}

DWFBufferOutputStream::DWFBufferOutputStream(size_t initialBytes, int64_t maximumBytes)
    : m_capacity(initialBytes), m_maximumBytes(maximumBytes) {}

DWFBufferOutputStream::DWFBufferOutputStream(DWFOutputStream* target, bool ownsTarget, size_t bufferBytes)
    : m_capacity(bufferBytes), m_target(target, ownsTarget) {}

DWFBufferOutputStream::~DWFBufferOutputStream() {
    try {
        DWFBufferOutputStream::flush();
    } catch (...) {
        // A caller who wants to know has flushed before.
    }
}

// The target may have taken a part of what failed, and nobody knows how much.
template <class Step>
void DWFBufferOutputStream::keepingFailure(Step&& step) {
    if (m_failure) std::rethrow_exception(m_failure);
    try {
        step();
    } catch (...) {
        m_failure = std::current_exception();
        throw;
    }
}

void DWFBufferOutputStream::flush() {
    if (!m_target || !m_written) return;
    passOn();
    keepingFailure([&] { m_target->flush(); });
}

size_t DWFBufferOutputStream::write(const void* buffer, size_t bytesToWrite) {
    if (m_failure) std::rethrow_exception(m_failure);
    if (m_capacity == 0) throw DWFNullPointerException(u"No buffer provided");
    // With a capacity of 8 and 6 bytes held, a write of 20 passes the 6 on, then grows the
    // capacity to 40 and holds the 20. Without a target it grows to 52 and holds all 26.
    if (m_target && bytesToWrite > m_capacity - m_bytes.size()) passOn();
    if (bytesToWrite > m_capacity - m_bytes.size()) grow(bytesToWrite);
    allocating(m_written ? u"Failed to resize buffer" : u"Failed to allocate buffer",
               [&] { m_bytes.append(static_cast<const char*>(buffer), bytesToWrite); });
    m_written = true;
    return bytesToWrite;
}

size_t DWFBufferOutputStream::bytes() const { return m_bytes.size(); }

size_t DWFBufferOutputStream::buffer(void** out) const {
    if (!out) throw DWFInvalidArgumentException(u"No buffer provided");
    char* copy =
        allocating(u"Failed to allocate new buffer", [&] { return m_written ? new char[m_bytes.size()] : nullptr; });
    *out = copy;
    return m_bytes.copy(copy, m_bytes.size());
}

const void* DWFBufferOutputStream::buffer() const { return m_written ? m_bytes.data() : nullptr; }

std::string DWFBufferOutputStream::release() { return std::exchange(m_bytes, {}); }

void DWFBufferOutputStream::passOn() {
    // The block is cleared only after the target took everything; if that throws, the stored
    // failure bars later writes.
    keepingFailure([&] { writeAll(*m_target, m_bytes); });
    m_bytes.clear();
}

// The capacity only decides when bytes are passed on or refused. Memory follows the bytes that are really written,
// because callers take the initial size from what a file claims.
void DWFBufferOutputStream::grow(size_t additionalBytes) {
    // The maximum is compared with the doubled capacity: under a maximum of 100, a need for 60
    // bytes asks for 120 and is refused.
    const size_t capacity = 2 * std::max(m_bytes.size() + additionalBytes, m_capacity);
    if (m_maximumBytes > 0 && std::cmp_greater(capacity, m_maximumBytes)) {
        throw DWFIOException(u"Cannot resize stream buffer - exceeded requested maximum",
                             "DWFCore::DWFBufferOutputStream::write");
    }
    m_capacity = capacity;
}

}  // namespace DWFCore

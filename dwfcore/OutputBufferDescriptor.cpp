#include "dwfcore/OutputBufferDescriptor.h"

#include <algorithm>
#include <utility>

#include "dwfcore/Exception.h"

namespace DWFCore {

DWFStreamOutputBufferDescriptor::DWFStreamOutputBufferDescriptor(size_t initialBytes)
    : DWFFileDescriptor(DWFFile()), m_initialBytes(initialBytes) {}

void DWFStreamOutputBufferDescriptor::open() {
    m_bytes.clear();
    allocating(u"Failed to allocate buffer", [&] { m_bytes.reserve(m_initialBytes); });
    m_position = 0;
}

size_t DWFStreamOutputBufferDescriptor::read(void*, size_t) { throw DWFNotImplementedException(u"Not implemented."); }

int64_t DWFStreamOutputBufferDescriptor::seek(int origin, int64_t offset) {
    const int64_t size = std::ssize(m_bytes);
    const int64_t previous = m_position;
    switch (origin) {
        case SEEK_SET: m_position = std::clamp<int64_t>(offset, 0, size); break;
        case SEEK_CUR: m_position = previous + std::clamp(offset, -previous, size - previous); break;
        case SEEK_END: m_position = size - std::clamp<int64_t>(offset, 0, size); break;
    }
    return previous;
}

size_t DWFStreamOutputBufferDescriptor::write(const void* buffer, size_t bytes) {
    allocating(u"Failed to allocate buffer",
               [&] { m_bytes.replace(m_position, bytes, static_cast<const char*>(buffer), bytes); });
    m_position += bytes;
    return bytes;
}

}  // namespace DWFCore

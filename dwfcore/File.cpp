/*
 * Joins file descriptors to the stream interfaces. Stream operations go to the attached
 * descriptor, and reading, writing, seeking or flushing without one throws. The input stream also
 * counts the bytes left: attach() sets the count from the size, read() lowers it, and seek() works
 * it out anew.
 */
#include "dwfcore/File.h"

#include <algorithm>

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

DWFFileDescriptor& attached(const MaybeOwned<DWFFileDescriptor>& descriptor,
                            std::source_location where = std::source_location::current()) {
    if (!descriptor) throw DWFInvalidArgumentException(u"No file currently attached", where);
    return *descriptor;
}

}  // namespace

size_t DWFFileDescriptor::read(void*, size_t) {
    throw DWFNotImplementedException(u"Read operation not implemented for this descriptor");
}

int64_t DWFFileDescriptor::seek(int, int64_t) {
    throw DWFNotImplementedException(u"Seek operation not implemented for this descriptor");
}

size_t DWFFileDescriptor::write(const void*, size_t) {
    throw DWFNotImplementedException(u"Write operation not implemented for this descriptor");
}

void DWFFileDescriptor::flush() {
    throw DWFNotImplementedException(u"Flush operation not implemented for this descriptor");
}

std::unique_ptr<DWFFileInputStream> DWFFileInputStream::Open(const DWFFile& file) {
    auto stream = std::make_unique<DWFFileInputStream>();
    auto descriptor = std::make_unique<DWFStreamFileDescriptor>(file, u"rb");
    // Must come before attach(), which asks for the size. Should it throw, the two unique pointers
    // delete both objects.
    descriptor->open();
    stream->attach(descriptor.release(), true);
    return stream;
}

size_t DWFFileInputStream::attach(DWFFileDescriptor* descriptor, bool ownsDescriptor) {
    if (!descriptor) throw DWFInvalidArgumentException(u"No file provided");
    // Ownership is taken before size() is called, so an owned descriptor is not lost if that
    // throws.
    m_descriptor.reset(descriptor, ownsDescriptor);
    m_availableBytes = descriptor->size();
    return m_availableBytes;
}

size_t DWFFileInputStream::available() const {
    // Called only for its exception: without a descriptor the count would be 0, as at the end of a
    // file.
    attached(m_descriptor);
    return m_availableBytes;
}

size_t DWFFileInputStream::read(void* buffer, size_t bytesToRead) {
    const size_t count = attached(m_descriptor).read(buffer, bytesToRead);
    // With 100 bytes left and 120 read, the count stops at 0 instead of wrapping round.
    m_availableBytes -= std::min(count, m_availableBytes);  // the file may have grown
    return count;
}

int64_t DWFFileInputStream::seek(int origin, int64_t offset) {
    DWFFileDescriptor& descriptor = attached(m_descriptor);
    const int64_t result = descriptor.seek(origin, offset);
    // Descriptors differ in the position that they return, except for a move by nothing.
    const size_t position = descriptor.seek(SEEK_CUR, 0);
    const size_t size = descriptor.size();
    // In a file of 1000 bytes, position 900 leaves 100, and 1200 leaves 0. A position of -1
    // becomes the largest size_t and leaves 0 too.
    m_availableBytes = size - std::min(position, size);
    return result;
}

bool DWFFileInputStream::readsFrom(const DWFFile& file) const {
    // Without a descriptor the answer is false, not an exception.
    return m_descriptor && m_descriptor->file().isSameFile(file);
}

void DWFFileOutputStream::attach(DWFFileDescriptor* descriptor, bool ownsDescriptor) {
    // Checked first, so that a null leaves the former descriptor attached.
    if (!descriptor) throw DWFInvalidArgumentException(u"No file provided");
    m_descriptor.reset(descriptor, ownsDescriptor);
}

void DWFFileOutputStream::flush() { attached(m_descriptor).flush(); }

size_t DWFFileOutputStream::write(const void* buffer, size_t bytesToWrite) {
    return attached(m_descriptor).write(buffer, bytesToWrite);
}

}  // namespace DWFCore

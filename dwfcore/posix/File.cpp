/*
 * Implements two kinds of file descriptor over POSIX: one on a buffered C stream, the other on a
 * bare handle. Both open only in open(), reach the file through an accessor that throws when it is
 * not open, and can be opened again after close(). Failures become DWFIOException. The destructors
 * close what is still open but cannot report a failure, so a writer that needs to know calls
 * close() first.
 */
#include "dwfcore/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

// Cut at a zero character, a name would lead to another file. The empty path leads to none.
std::string pathOf(const DWFFile& file) { return file.name().find(u'\0') < 0 ? file.name().utf8() : std::string(); }

// Repeats a call that a signal broke off before it transferred anything. `errno` is read only
// after a negative result, since success need not clear it.
template <class Call>
ssize_t uninterrupted(Call call) {
    ssize_t result;
    do {
        result = call();
    } while (result < 0 && errno == EINTR);
    return result;
}

}  // namespace

// Compares device and inode, so two spellings of a path or a link and its target count as the
// same. If either file cannot be examined the answer is false, even for two equal names.
bool DWFFile::isSameFile(const DWFFile& other) const {
    struct stat ours, theirs;
    return stat(pathOf(*this).c_str(), &ours) == 0 && stat(pathOf(other).c_str(), &theirs) == 0 &&
           ours.st_dev == theirs.st_dev && ours.st_ino == theirs.st_ino;
}

DWFStreamFileDescriptor::DWFStreamFileDescriptor(const DWFFile& file, const DWFString& mode)
    : DWFFileDescriptor(file), m_mode(mode) {}

DWFStreamFileDescriptor::~DWFStreamFileDescriptor() {
    if (m_stream) std::fclose(m_stream);
}

void DWFStreamFileDescriptor::open() {
    if (m_stream) throw DWFIOException(u"File already open");
    m_size = 0;
    m_stream = std::fopen(pathOf(file()).c_str(), (m_mode.utf8() + 'e').c_str());  // 'e': close on exec
    if (!m_stream) throw DWFIOException(u"Failed to open file");
    struct stat status;
    if (fstat(fileno(m_stream), &status) != 0) throw DWFIOException(u"Failed to stat file");
    // Taken once, at opening. size() returns this figure, which later writes do not change.
    m_size = status.st_size;
}

void DWFStreamFileDescriptor::close() {
    // The pointer is cleared before the result is known, because fclose() gives up the stream even
    // when it fails. A second close() does nothing.
    if (m_stream && std::fclose(std::exchange(m_stream, nullptr)) != 0) throw DWFIOException(u"File write error");
}

size_t DWFStreamFileDescriptor::size() const {
    stream();
    return m_size;
}

size_t DWFStreamFileDescriptor::read(void* buffer, size_t bytes) {
    const size_t count = std::fread(buffer, 1, bytes, stream());
    // A short count without an error means the end of the file, and is returned as it is.
    if (count < bytes && std::ferror(m_stream)) throw DWFIOException(u"File read error");
    return count;
}

int64_t DWFStreamFileDescriptor::seek(int origin, int64_t offset) {
    const int64_t previous = ftello(stream());
    // The error mark of a stream stays set once it is set. Only one that appears during this seek
    // shows that writing out the buffer failed.
    const bool failedBefore = std::ferror(m_stream);
    if (fseeko(m_stream, offset, origin) != 0) {
        // A seek first writes what is buffered, and a full disk should go by its own name.
        throw DWFIOException(!failedBefore && std::ferror(m_stream) ? u"File write error" : u"Failed to seek");
    }
    return previous;
}

size_t DWFStreamFileDescriptor::write(const void* buffer, size_t bytes) {
    const size_t count = std::fwrite(buffer, 1, bytes, stream());
    // Success may mean only that the bytes are in the buffer. A full disk can then show up as late
    // as flush(), seek() or close().
    if (count < bytes && std::ferror(m_stream)) throw DWFIOException(u"File write error");
    return count;
}

void DWFStreamFileDescriptor::flush() {
    if (std::fflush(stream()) != 0) throw DWFIOException(u"File flush error");
}

std::FILE* DWFStreamFileDescriptor::stream(std::source_location where) const {
    if (!m_stream) throw DWFIOException(u"No file currently open", where);
    return m_stream;
}

DWFStandardFileDescriptor::DWFStandardFileDescriptor(const DWFFile& file, int flags, unsigned permissions)
    : DWFFileDescriptor(file), m_flags(flags), m_permissions(permissions) {}

DWFStandardFileDescriptor::~DWFStandardFileDescriptor() {
    if (m_handle >= 0) ::close(m_handle);
}

void DWFStandardFileDescriptor::open() {
    if (m_handle >= 0) throw DWFIOException(u"File already open");
    // O_CLOEXEC keeps the handle from programs that this process starts. The permissions matter
    // only where the flags create a file, and the umask reduces them.
    m_handle = ::open(pathOf(file()).c_str(), m_flags | O_CLOEXEC, m_permissions);
    if (m_handle < 0) throw DWFIOException(u"Failed to open file");
}

void DWFStandardFileDescriptor::close() {
    // Not repeated after a signal: the handle may be free already, and its number may belong to a
    // file that another thread has just opened.
    if (m_handle >= 0 && ::close(std::exchange(m_handle, -1)) != 0) throw DWFIOException(u"File write error");
}

size_t DWFStandardFileDescriptor::size() const {
    struct stat status;
    if (fstat(handle(), &status) != 0) throw DWFIOException(u"Failed to stat file");
    return status.st_size;
}

size_t DWFStandardFileDescriptor::read(void* buffer, size_t bytes) {
    const int source = handle();
    // May return fewer bytes than asked for, as from a pipe. Zero means the end of the file.
    const ssize_t count = uninterrupted([&] { return ::read(source, buffer, bytes); });
    if (count < 0) throw DWFIOException(u"File read error");
    return count;
}

int64_t DWFStandardFileDescriptor::seek(int origin, int64_t offset) { return lseek(handle(), offset, origin); }

size_t DWFStandardFileDescriptor::write(const void* buffer, size_t bytes) {
    const int target = handle();
    // A disk that fills up first takes a part, and fails only the next call.
    for (std::string_view rest(static_cast<const char*>(buffer), bytes); !rest.empty();) {
        const ssize_t count = uninterrupted([&] { return ::write(target, rest.data(), rest.size()); });
        // Zero counts as a failure too, since a loop that makes no progress would not end. If 4096
        // of 10000 bytes are taken, the next round offers 5904.
        if (count <= 0) throw DWFIOException(u"File write error");
        rest.remove_prefix(count);
    }
    return bytes;
}

int DWFStandardFileDescriptor::handle(std::source_location where) const {
    if (m_handle < 0) throw DWFIOException(u"No file currently open", where);
    return m_handle;
}

}  // namespace DWFCore

/*
 * Creates a uniquely named file, lets the caller write it through a buffered stream, and then
 * reopens it for reading. Asking for the input ends the writing: the output is flushed and
 * destroyed first. The name is removed by the destructor if so requested, or earlier by hide(),
 * after which the open descriptors alone keep the data alive.
 */
#include "dwfcore/TempFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "dwfcore/BufferStream.h"
#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

constexpr size_t kBufferBytes = 16 * 1024;

std::string temporaryFolder() {
    // TMP goes before TMPDIR. A value that does not name an existing folder is passed over.
    for (const char* variable : {"TMP", "TMPDIR"}) {
        const char* folder = std::getenv(variable);
        struct stat status;
        if (folder && stat(folder, &status) == 0 && S_ISDIR(status.st_mode)) return folder;
    }
    return "/tmp";
}

// Among 64 random bits a name cannot be guessed and is not met twice, so there is no second try.
DWFFile freshName(const DWFString& nameTemplate) {
    std::string prefix = nameTemplate.utf8();
    std::ranges::replace(prefix, '/', '_');  // a template must not lead out of the folder
    std::random_device random;
    // The first half is widened before the shift, because shifting a 32-bit value by 32 is
    // undefined.
    return DWFString(temporaryFolder() + '/' + prefix + std::to_string(uint64_t{random()} << 32 | random()));
}

template <class Stream>
std::unique_ptr<Stream> openStream(const DWFFile& file, int flags) {
    auto stream = std::make_unique<Stream>();
    auto descriptor = std::make_unique<DWFStandardFileDescriptor>(file, flags);
    descriptor->open();
    stream->attach(descriptor.release(), true);
    return stream;
}

}  // namespace

DWFTempFile* DWFTempFile::Create(const DWFString& nameTemplate, bool deleteOnClose) {
    const DWFFile file = freshName(nameTemplate);
    // Made before the file exists, so that the handler below can remove the file without
    // allocating.
    const std::string path = file.name().utf8();
    // O_EXCL makes opening fail if the name is taken, even by a symbolic link, so no existing file
    // is overwritten.
    auto output = openStream<DWFFileOutputStream>(file, O_RDWR | O_CREAT | O_EXCL);
    try {
        return allocating(u"Failed to allocate new temporary file object", [&] {
            return new DWFTempFile(file, makeOver<DWFBufferOutputStream>(std::move(output), true, kBufferBytes),
                                   deleteOnClose);
        });
    } catch (...) {
        unlink(path.c_str());
        throw;
    }
}

DWFTempFile::DWFTempFile(const DWFFile& file, std::unique_ptr<DWFOutputStream> output, bool deleteOnClose)
    : m_file(file), m_path(file.name().utf8()), m_output(std::move(output)), m_deleteOnClose(deleteOnClose) {}

DWFTempFile::~DWFTempFile() {
    if (m_deleteOnClose) unlink(m_path.c_str());
}

void DWFTempFile::hide() {
    // Must come before unlink(), while the name still leads to the file. The output goes on
    // writing to the same file through its own descriptor.
    m_input = openStream<DWFFileInputStream>(m_file, O_RDONLY);
    unlink(m_path.c_str());
    // The name may belong to another file by the time the destructor runs.
    m_deleteOnClose = false;
}

DWFOutputStream* DWFTempFile::getOutputStream() {
    if (!m_output) throw DWFIOException(u"No valid output stream is available");
    return m_output.get();
}

DWFInputStream* DWFTempFile::getInputStream() {
    // Flushed explicitly so that a failed write throws here, before the output is given up.
    if (m_output) m_output->flush();
    m_output.reset();
    // The caller owns the result. The stream that hide() opened can be handed out once, and starts
    // at the beginning whatever was written since.
    if (m_input) return m_input.release();
    return openStream<DWFFileInputStream>(m_file, O_RDONLY).release();
}

}  // namespace DWFCore

/*
 * Holds the handle of one archive, for reading or for writing as the mode says, and makes entry
 * streams from it. openIndexed() fills either m_reader or m_writer, and the other methods throw
 * while the handle they need is null. Entry lookups and raw reads share the one reading handle,
 * whereas each stream from unzip() has its own position once it is open.
 */
#include "dwfcore/zip/FileDescriptor.h"

#include <utility>

#include "dwfcore/Exception.h"
#include "dwfcore/zip/Writer.h"

namespace DWFCore {

// There is no file name here: the stream, not being null, is what openIndexed() opens.
DWFZipFileDescriptor::DWFZipFileDescriptor(DWFInputStream* stream)
    : DWFFileDescriptor(DWFFile()), m_mode(eUnzip), m_stream(stream) {}

DWFZipFileDescriptor::DWFZipFileDescriptor(const DWFFile& file, int mode) : DWFFileDescriptor(file), m_mode(mode) {}

DWFZipFileDescriptor::~DWFZipFileDescriptor() {
    try {
        // Named in full because a destructor does not reach overrides in derived classes; those
        // have to close for themselves.
        DWFZipFileDescriptor::close();
    } catch (...) {
        // A caller who wants to know has closed before.
    }
    // Comes after closing, so that owners and observers drop their pointers when no handle is left
    // to use.
    _notifyDelete();
}

void DWFZipFileDescriptor::open() { openIndexed(nullptr); }

// Either handle blocks a second opening until close() has cleared it. The index matters only for
// reading.
void DWFZipFileDescriptor::openIndexed(unzLocal_EntryIndex* index) {
    if (m_reader) throw DWFIOException(u"Zip archive already open for unzipping");
    if (m_writer) throw DWFIOException(u"Zip archive already open for zipping");
    if (m_mode == eUnzip) {
        m_reader = m_stream ? unzLocal_OpenStream(m_stream, index) : unzLocal_OpenFile(file().name(), index);
        if (!m_reader) throw DWFIOException(u"Failed to open zip archive for unzipping");
    } else {
        m_writer = zipLocal_OpenArchive(file().name());
    }
}

void DWFZipFileDescriptor::close() {
    // The members are cleared before the calls. If closing throws, the destructor or another
    // close() finds null and does not close the same handle twice.
    if (m_reader) unzLocal_CloseArchive(std::exchange(m_reader, nullptr));
    if (!m_writer) return;
    switch (zipLocal_CloseArchive(std::exchange(m_writer, nullptr))) {
        case eZipOk: return;
        case eZipShortTransfer: throw DWFIOException(u"File write error");
        case eZipTooLarge: throw DWFIOException(u"Zip archive exceeds the limits of the format");
        default: throw DWFIOException(u"Failed to deflate bytes");
    }
}

size_t DWFZipFileDescriptor::size() const { throw DWFNotImplementedException(u"Not implemented for all cases"); }

size_t DWFZipFileDescriptor::read(void* buffer, size_t bytes) {
    return unzLocal_ArchiveStream(reader())->read(buffer, bytes);
}

int64_t DWFZipFileDescriptor::seek(int origin, int64_t offset) {
    unzLocal_ArchiveStream(reader())->seek(origin, offset);
    return unzLocal_EntryOffset(m_reader);
}

bool DWFZipFileDescriptor::locate(const DWFString& name) {
    if (unzLocal_FindEntry(reader(), name) != eZipOk) return false;
    // Negative means that the first entry could not be judged, which becomes eUnknown. A name that
    // is not found leaves the state as it was.
    const int encrypted = unzLocal_FirstEntryEncrypted(m_reader);
    m_state = encrypted < 0 ? eUnknown : encrypted ? eEncrypted : ePlain;
    return true;
}

DWFString DWFZipFileDescriptor::spellingOf(const DWFString& name) const {
    unzLocal_EntryInfo info;
    std::string spelling;
    // Without a match the string stays empty, and that is the answer.
    if (unzLocal_FindEntry(reader(), name, eZipIgnoreCase) == eZipOk) unzLocal_GetEntryInfo(m_reader, info, &spelling);
    return spelling;
}

DWFUnzippingInputStream* DWFZipFileDescriptor::unzip(const DWFString& name, const DWFString& password) {
    auto stream = allocating(u"Failed to allocate unzipping reader stream",
                             [archive = reader()] { return std::make_unique<DWFUnzippingInputStream>(archive); });
    // The stream is still held by the smart pointer, so it is freed if opening throws. It is not
    // attached to this descriptor; a caller who wants that calls attach().
    stream->open(name, password);
    return stream.release();
}

DWFZippingOutputStream* DWFZipFileDescriptor::zip(const DWFString& name, int level, const DWFString& password,
                                                  bool plain) {
    if (!m_writer) throw DWFIOException(u"No archive open for zipping");
    // The level is the caller's. The mode of the descriptor decides only that it writes.
    auto stream = std::make_unique<DWFZippingOutputStream>(m_writer, level);
    stream->open(name, password, plain);
    return stream.release();
}

unzLocal_Archive* DWFZipFileDescriptor::reader(std::source_location where) const {
    if (!m_reader) throw DWFIOException(u"No archive open for unzipping", where);
    return m_reader;
}

}  // namespace DWFCore

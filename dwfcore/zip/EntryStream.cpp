/*
 * Wraps single entries of an archive as streams and turns result codes into exceptions. The
 * unzipping stream takes the reading state away from the archive handle, so that after open() its
 * reads no longer touch the handle; it may also own or observe the descriptor that the handle
 * belongs to. The zipping stream keeps writing through the archive and holds only a weak
 * reference, which expires when its entry has ended.
 */
#include "dwfcore/zip/EntryStream.h"

#include <utility>

#include "dwfcore/Exception.h"
#include "dwfcore/zip/EntryReader.h"
#include "dwfcore/zip/FileDescriptor.h"
#include "dwfcore/zip/Reader.h"
#include "dwfcore/zip/Writer.h"

namespace DWFCore {

DWFUnzippingInputStream::~DWFUnzippingInputStream() { detach(); }

void DWFUnzippingInputStream::open(const DWFString& name, const DWFString& password) {
    // Dropped first, so that after a failed open() there is no entry left to read from by mistake.
    m_entry.reset();
    if (!m_archive) throw DWFIOException(u"No archive open for unzipping");
    if (unzLocal_FindEntry(m_archive, name) != eZipOk) throw DWFIOException(u"File not found in archive");
    const int result = unzLocal_OpenEntry(m_archive, password, name);
    if (result == eZipOutOfMemory) throw DWFMemoryException(u"Failed to open archived file");
    if (result != eZipOk) throw DWFIOException(u"Failed to open archived file");
    m_entry = unzLocal_ReleaseEntry(m_archive);
}

void DWFUnzippingInputStream::attach(DWFZipFileDescriptor* descriptor, bool own) {
    // Attaching the same descriptor again only changes who owns it. Detaching it here would delete
    // one that is owned.
    if (descriptor != m_descriptor) detach();
    m_descriptor = descriptor;
    if (!descriptor) return;
    if (own) {
        descriptor->own(*this);
    } else {
        descriptor->disown(*this, false);
        descriptor->observe(*this);
    }
    // Set last, because notifyOwnerChanged() clears the flag and the calls above may lead to it.
    m_ownsDescriptor = own;
}

void DWFUnzippingInputStream::detach() {
    // Both members are cleared before the descriptor is deleted or let go, so a notification that
    // arrives meanwhile finds nothing left to act on.
    DWFZipFileDescriptor* const descriptor = std::exchange(m_descriptor, nullptr);
    if (!descriptor) return;
    if (std::exchange(m_ownsDescriptor, false)) {
        delete descriptor;  // ownership can be taken from us at any time, so no smart pointer can hold it
        // The descriptor has closed the handle in its destructor. One that is only observed lives
        // on, and so does its handle.
        m_archive = nullptr;
    } else {
        descriptor->unobserve(*this);
    }
}

size_t DWFUnzippingInputStream::available() const { return entry().remaining(); }

size_t DWFUnzippingInputStream::read(void* buffer, size_t bytesToRead) {
    // The reading state keeps its first failure, so each further read throws the same exception
    // again.
    const int64_t result = entry().read(buffer, bytesToRead);
    if (result == eZipBadPassword) throw DWFInvalidPasswordException(u"Bad password provided");
    if (result == eZipOutOfMemory) throw DWFMemoryException(u"Internal zip library error occured");
    if (result < 0) throw DWFIOException(u"Internal zip library error occured");
    return result;
}

int64_t DWFUnzippingInputStream::seek(int, int64_t) {
    throw DWFNotImplementedException(u"Seeking not permitted on this stream");
}

bool DWFUnzippingInputStream::readsFrom(const DWFFile& file) const {
    return m_entry && m_entry->directory().stream().readsFrom(file);
}

std::shared_ptr<Budget> DWFUnzippingInputStream::budget() const {
    return m_entry ? m_entry->directory().budget() : nullptr;
}

// Someone else owns the descriptor now. The pointer stays, and detach() will stop observing
// instead of deleting.
void DWFUnzippingInputStream::notifyOwnerChanged(DWFOwnable&) { m_ownsDescriptor = false; }

// The handle goes with the descriptor, so open() is refused from now on. m_entry is kept, and an
// entry that is already open can be read to its end.
void DWFUnzippingInputStream::notifyOwnableDeletion(DWFOwnable&) {
    m_descriptor = nullptr;
    m_archive = nullptr;
}

// The default argument is evaluated at the call, so the exception names the public method that
// needed an entry.
unzLocal_EntryReadState& DWFUnzippingInputStream::entry(std::source_location where) const {
    if (!m_entry) throw DWFIOException(u"No file open for unzipping", where);
    return *m_entry;
}

DWFZippingOutputStream::~DWFZippingOutputStream() {
    try {
        // An expired entry was ended by the next one or by the archive. The handle may be gone by
        // then and must not be used.
        if (!m_entry.expired()) zipLocal_CloseEntry(m_archive);
    } catch (...) {
        // The archive has kept the failure, and reports it when it is closed.
    }
}

void DWFZippingOutputStream::open(const DWFString& name, const DWFString& password, bool plain) {
    m_entry.reset();
    if (!m_archive) throw DWFIOException(u"No archive open for zipping");
    zipLocal_EntryOptions options;
    options.level = m_level;
    options.password = password;
    // The marker is not a well-formed extra field and other programs object to it, so it stands only where it counts.
    if (!plain && !password.empty()) options.localExtra = kZipEntryKeyMarker;
    if (zipLocal_OpenEntry(m_archive, name, options) != eZipOk) {
        throw DWFIOException(u"Failed to open new file in archive");
    }
    m_entry = zipLocal_WatchEntry(m_archive);
}

size_t DWFZippingOutputStream::write(const void* buffer, size_t bytesToWrite) {
    // Checked before m_archive is touched, for the same reason as in the destructor.
    if (m_entry.expired()) throw DWFIOException(u"No file open for zipping");
    if (zipLocal_WriteEntry(m_archive, buffer, bytesToWrite) != eZipOk)
        throw DWFIOException(u"Failed to deflate bytes");
    return bytesToWrite;
}

}  // namespace DWFCore

/*
 * Reads and writes the parts of a package as entries of a ZIP archive. The reader registers itself
 * as the archive's owner, and its pointer becomes null when the archive is deleted or passed to a
 * stream, so its methods test the pointer first. The writer simply holds its archive, and claims
 * each entry name before it starts the entry. In both, open() checks the mode before it touches
 * the archive.
 */
#include "dwf/opc/PhysicalLayer.h"

#include <utility>

namespace DWFPackaging {

using namespace DWFCore;

OPCZipFileReader::OPCZipFileReader(DWFZipFileDescriptor* archive) : m_archive(archive) {
    if (m_archive) m_archive->own(*this);
}

OPCZipFileReader::~OPCZipFileReader() {
    if (!m_archive) return;
    // Somebody else may have taken the archive over since.
    if (m_archive->disown(*this, true))
        delete m_archive;
    else
        m_archive->unobserve(*this);
}

void OPCZipFileReader::open() {
    if (!m_archive) return;
    if (m_archive->mode() != DWFZipFileDescriptor::eUnzip) throw DWFIOException(u"This archive not open for reading.");
    m_archive->open();
}

std::unique_ptr<DWFInputStream> OPCZipFileReader::read(const DWFString& name, bool streamOwnsArchive) {
    if (!m_archive) throw DWFIOException(u"No archive open for reading");
    DWFString entry = name;
    // The exact name goes first, and only when it fails is the archive asked for its own spelling
    // of it. Null means that neither was found.
    if (!m_archive->locate(entry)) {
        entry = m_archive->spellingOf(name);
        if (entry.empty() || !m_archive->locate(entry)) return nullptr;
    }

    std::unique_ptr<DWFUnzippingInputStream> stream(m_archive->unzip(entry));
    stream->attach(m_archive, streamOwnsArchive);
    // This comes after attach(), so the reader keeps its archive if attach() throws. From here on
    // read() throws, while close() and the destructor do nothing.
    if (streamOwnsArchive) std::exchange(m_archive, nullptr)->unobserve(*this);
    return stream;
}

void OPCZipFileReader::close() {
    if (m_archive) m_archive->close();
}

void OPCZipWriter::open() {
    if (!m_archive) return;
    if (m_archive->mode() == DWFZipFileDescriptor::eUnzip)
        throw DWFIOException(u"This archive open for reading, not writing");
    m_archive->open();
}

void OPCZipWriter::write(const DWFString& name, DWFInputStream* stream) {
    // Without an archive, eZip merely fills the argument: the other overload throws before it uses
    // the mode.
    write(name, stream, m_archive ? m_archive->mode() : DWFZipFileDescriptor::eZip);
}

void OPCZipWriter::write(const DWFString& name, DWFInputStream* stream, int mode) {
    if (!m_archive) throw DWFIOException(u"No archive open for writing");
    if (!stream) throw DWFInvalidArgumentException(u"No input stream specified");

    // Claimed before zip(), so that a refused name leaves no entry begun in the archive.
    m_entries.claim(name);
    const std::unique_ptr<DWFOutputStream> entry(m_archive->zip(OPCPartName::entryName(name), mode, {}, true));
    copyStream(*stream, *entry);
    entry->flush();
}

void OPCZipWriter::close() {
    if (m_archive) m_archive->close();
}

}  // namespace DWFPackaging

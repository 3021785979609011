#pragma once

// A ZIP archive, opened either to read or to write entries as streams.
//
// To open the file and parse its directory only once, keep one unzLocal_EntryIndex and hand it to openIndexed() of
// every descriptor over that archive. Such a descriptor costs next to nothing.

#include <source_location>

#include "dwfcore/File.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/zip/EntryStream.h"
#include "dwfcore/zip/Reader.h"

namespace DWFCore {

class DWFZipFileDescriptor : public DWFFileDescriptor, public DWFOwnable {
public:
    // eUnzip reads; any other mode writes. The writing modes double as deflate levels.
    enum Mode : int { eUnzip = -2, eZip = -1, eZipNone = 0, eZipFastest = 1, eZipSmallest = 9 };
    enum ArchiveState : int { eEncrypted = 0, ePlain = 1, eUnknown = 2 };

    // Reads from a seekable stream, which must outlive the descriptor, its index and its entry streams.
    explicit DWFZipFileDescriptor(DWFInputStream* stream);
    DWFZipFileDescriptor(const DWFFile& file, int mode);
    // Closes, but cannot report a failure: a writer calls close() first.
    ~DWFZipFileDescriptor() override;

    // DWFInvalidTypeException or DWFIOException for a file that is no archive.
    void open() override;
    virtual void openIndexed(unzLocal_EntryIndex* index);
    // Completes an archive that is being written, and throws if any part of it was lost.
    void close() override;

    // Not implemented.
    size_t size() const override;
    // The raw bytes of an archive that is being read. Reading an entry moves this position too.
    size_t read(void* buffer, size_t bytes) override;
    // Returns how much of the entry opened last was delivered, or eZipBadArgument when none is open.
    int64_t seek(int origin, int64_t offset) override;

    // Whether the entry exists. Finding it sets archiveState().
    bool locate(const DWFString& name);
    // The name of the first entry that differs from this one at most in the case of ASCII letters. Empty for none.
    DWFString spellingOf(const DWFString& name) const;
    // Judged by the first entry of the archive.
    ArchiveState archiveState() const { return m_state; }
    int mode() const { return m_mode; }

    // The caller deletes these streams.
    DWFUnzippingInputStream* unzip(const DWFString& name, const DWFString& password = DWFString());
    DWFZippingOutputStream* zip(const DWFString& name, int level, const DWFString& password, bool plain);

private:
    unzLocal_Archive* reader(std::source_location where = std::source_location::current()) const;

    int m_mode;
    ArchiveState m_state = eUnknown;
    DWFInputStream* m_stream = nullptr;
    unzLocal_Archive* m_reader = nullptr;
    zipLocal_Archive* m_writer = nullptr;
};

}  // namespace DWFCore

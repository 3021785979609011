#pragma once

// One entry of a ZIP archive as a stream. DWFZipFileDescriptor hands these out.

#include <memory>
#include <source_location>

#include "dwfcore/Ownable.h"
#include "dwfcore/Stream.h"
#include "dwfcore/String.h"

namespace DWFCore {

class DWFZipFileDescriptor;
class unzLocal_EntryReadState;
struct unzLocal_Archive;
struct zipLocal_Archive;

// Once open, it has a position of its own and a share of the archive's file: it may be read in turn with other
// entries, on another thread, and after its descriptor is gone. A wrong CRC is reported only for an encrypted entry,
// as a wrong password.
class DWFUnzippingInputStream : public DWFInputStream, public DWFOwner {
public:
    // The handle is needed only by open().
    explicit DWFUnzippingInputStream(unzLocal_Archive* archive) : m_archive(archive) {}
    ~DWFUnzippingInputStream() override;

    void open(const DWFString& name, const DWFString& password);

    // Owns or observes the descriptor; one that is owned is deleted with the stream.
    void attach(DWFZipFileDescriptor* descriptor, bool own);

    // What is left of the size that the archive claims; 0 once the data has ended, even if that was early.
    size_t available() const override;
    // DWFInvalidPasswordException for a wrong password, DWFIOException for damage.
    size_t read(void* buffer, size_t bytesToRead) override;
    // Always refused.
    int64_t seek(int origin, int64_t offset) override;
    bool readsFrom(const DWFFile& file) const override;
    std::shared_ptr<Budget> budget() const override;

    void notifyOwnerChanged(DWFOwnable& ownable) override;
    void notifyOwnableDeletion(DWFOwnable& ownable) override;

private:
    unzLocal_EntryReadState& entry(std::source_location where = std::source_location::current()) const;
    void detach();

    unzLocal_Archive* m_archive;
    std::shared_ptr<unzLocal_EntryReadState> m_entry;
    DWFZipFileDescriptor* m_descriptor = nullptr;
    bool m_ownsDescriptor = false;
};

// Writes one deflated entry. The entry ends with the stream, with the next entry or with the archive; a failure in
// ending it is reported when the archive is closed.
class DWFZippingOutputStream : public DWFOutputStream {
public:
    DWFZippingOutputStream(zipLocal_Archive* archive, int level) : m_archive(archive), m_level(level) {}
    ~DWFZippingOutputStream() override;

    // Unless `plain` is set, the name enters the keys of an encrypted entry, and no other program can decipher it.
    void open(const DWFString& name, const DWFString& password, bool plain);

    void flush() override {}
    size_t write(const void* buffer, size_t bytesToWrite) override;

private:
    zipLocal_Archive* m_archive;
    int m_level;
    std::weak_ptr<const void> m_entry;
};

}  // namespace DWFCore

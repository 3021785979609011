#pragma once

// Where the parts of a package are stored: two interfaces, and their form for ZIP archives. Not thread-safe.

#include <memory>

#include "dwf/opc/PartName.h"
#include "dwfcore/Ownable.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

class OPCPhysicalLayerReader {
public:
    virtual ~OPCPhysicalLayerReader() = default;

    virtual void open() = 0;
    // Null when there is no such part.
    virtual std::unique_ptr<DWFCore::DWFInputStream> read(const DWFCore::DWFString& name) = 0;
    virtual void close() = 0;
};

class OPCPhysicalLayerWriter {
public:
    virtual ~OPCPhysicalLayerWriter() = default;

    virtual void open() = 0;
    // Stores the rest of the stream, which stays the caller's.
    virtual void write(const DWFCore::DWFString& name, DWFCore::DWFInputStream* stream) = 0;
    // Throws if anything that was written is lost. A destructor cannot tell.
    virtual void close() = 0;
};

class OPCZipFileReader : public OPCPhysicalLayerReader, private DWFCore::DWFOwner {
public:
    // Becomes the archive's owner. The archive may be open already.
    explicit OPCZipFileReader(DWFCore::DWFZipFileDescriptor* archive);
    OPCZipFileReader(const OPCZipFileReader&) = delete;
    OPCZipFileReader& operator=(const OPCZipFileReader&) = delete;
    ~OPCZipFileReader() override;

    void open() override;
    std::unique_ptr<DWFCore::DWFInputStream> read(const DWFCore::DWFString& name) override { return read(name, false); }
    // A stream that is to own the archive takes it away from the reader, which can read nothing afterwards.
    virtual std::unique_ptr<DWFCore::DWFInputStream> read(const DWFCore::DWFString& name, bool streamOwnsArchive);
    void close() override;

private:
    void notifyOwnableDeletion(DWFCore::DWFOwnable&) override { m_archive = nullptr; }

    DWFCore::DWFZipFileDescriptor* m_archive;
};

// An entry name that is not safe or is used twice (see PartName.h) is a DWFUnexpectedException.
class OPCZipWriter : public OPCPhysicalLayerWriter {
public:
    // Takes the archive, which may be open already.
    explicit OPCZipWriter(DWFCore::DWFZipFileDescriptor* archive) : m_archive(archive) {}

    void open() override;
    // At the archive's own deflate level.
    void write(const DWFCore::DWFString& name, DWFCore::DWFInputStream* stream) override;
    virtual void write(const DWFCore::DWFString& name, DWFCore::DWFInputStream* stream, int mode);
    void close() override;

private:
    std::unique_ptr<DWFCore::DWFZipFileDescriptor> m_archive;
    OPCPartNameSet m_entries;
};

}  // namespace DWFPackaging

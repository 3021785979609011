#pragma once

// A DWFFile names a file, a descriptor opens it, and the two file streams turn an open descriptor into a stream.
// Descriptors report failure as DWFIOException and belong to one thread at a time.

#include <cstdio>
#include <memory>
#include <source_location>

#include "dwfcore/Stream.h"
#include "dwfcore/String.h"

namespace DWFCore {

class DWFFile {
public:
    DWFFile() = default;
    DWFFile(const char* utf8Name) : m_name(utf8Name) {}
    DWFFile(const DWFString& name) : m_name(name) {}

    const DWFString& name() const { return m_name; }

    // Whether both names lead to one existing file, through whatever links.
    bool isSameFile(const DWFFile& other) const;

private:
    DWFString m_name;
};

class DWFFileDescriptor {
public:
    explicit DWFFileDescriptor(const DWFFile& file) : m_file(file) {}
    DWFFileDescriptor(const DWFFileDescriptor&) = delete;
    DWFFileDescriptor& operator=(const DWFFileDescriptor&) = delete;
    virtual ~DWFFileDescriptor() = default;

    const DWFFile& file() const { return m_file; }

    virtual void open() = 0;
    // Reports bytes that could not be written, which a destructor cannot. Does nothing when already closed.
    virtual void close() = 0;
    virtual size_t size() const = 0;

    // These four throw DWFNotImplementedException unless they are overridden.
    virtual size_t read(void* buffer, size_t bytes);
    virtual int64_t seek(int origin, int64_t offset);
    virtual size_t write(const void* buffer, size_t bytes);
    virtual void flush();

private:
    DWFFile m_file;
};

// A file behind the C library's buffering.
class DWFStreamFileDescriptor : public DWFFileDescriptor {
public:
    // `mode` as for fopen.
    DWFStreamFileDescriptor(const DWFFile& file, const DWFString& mode);
    ~DWFStreamFileDescriptor() override;

    void open() override;
    void close() override;
    // The size that the file had when it was opened.
    size_t size() const override;
    size_t read(void* buffer, size_t bytes) override;
    // Returns the position before the move.
    int64_t seek(int origin, int64_t offset) override;
    size_t write(const void* buffer, size_t bytes) override;
    void flush() override;

private:
    std::FILE* stream(std::source_location where = std::source_location::current()) const;

    DWFString m_mode;
    std::FILE* m_stream = nullptr;
    size_t m_size = 0;
};

// A file without buffering: each operation goes straight to the operating system.
class DWFStandardFileDescriptor : public DWFFileDescriptor {
public:
    // `flags` and `permissions` as for open(2).
    DWFStandardFileDescriptor(const DWFFile& file, int flags, unsigned permissions = 0600);
    ~DWFStandardFileDescriptor() override;

    void open() override;
    void close() override;
    // The present size.
    size_t size() const override;
    size_t read(void* buffer, size_t bytes) override;
    // Returns the position after the move, or -1 when it failed.
    int64_t seek(int origin, int64_t offset) override;
    size_t write(const void* buffer, size_t bytes) override;
    void flush() override {}

private:
    int handle(std::source_location where = std::source_location::current()) const;

    int m_flags;
    unsigned m_permissions;
    int m_handle = -1;
};

class DWFFileInputStream : public DWFInputStream {
public:
    // A stream over the whole of `file`.
    static std::unique_ptr<DWFFileInputStream> Open(const DWFFile& file);

    // Returns the size of the file. REQUIRES: the descriptor is open.
    size_t attach(DWFFileDescriptor* descriptor, bool ownsDescriptor);

    size_t available() const override;
    size_t read(void* buffer, size_t bytesToRead) override;
    // Returns what the descriptor returns.
    int64_t seek(int origin, int64_t offset) override;
    bool readsFrom(const DWFFile& file) const override;
    const void* cursor() const override { return m_descriptor ? m_descriptor.get() : DWFInputStream::cursor(); }

private:
    MaybeOwned<DWFFileDescriptor> m_descriptor;
    size_t m_availableBytes = 0;
};

class DWFFileOutputStream : public DWFOutputStream {
public:
    // REQUIRES: the descriptor is open.
    void attach(DWFFileDescriptor* descriptor, bool ownsDescriptor);

    void flush() override;
    size_t write(const void* buffer, size_t bytesToWrite) override;

private:
    MaybeOwned<DWFFileDescriptor> m_descriptor;
};

}  // namespace DWFCore

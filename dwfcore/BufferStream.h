#pragma once

// Streams over memory.

#include <exception>
#include <memory>
#include <string>
#include <string_view>

#include "dwfcore/Stream.h"

namespace DWFCore {

// A block that lives as long as any stream reads it.
using SharedBytes = std::shared_ptr<const std::string>;

// Reads a block of memory or, once it has a source, passes every call on to that.
class DWFBufferInputStream : public DWFFilterInputStream {
public:
    // A block that is owned must come from `new char[]`; any other must outlive the stream.
    DWFBufferInputStream(const void* buffer, size_t bytes, bool ownsBuffer = false);
    explicit DWFBufferInputStream(std::string bytes);
    // Null reads as empty.
    explicit DWFBufferInputStream(SharedBytes bytes);
    DWFBufferInputStream(DWFInputStream* source, bool ownsSource);

    void attach(DWFInputStream* source, bool ownsSource);

    size_t available() const override;
    size_t read(void* buffer, size_t bytesToRead) override;
    // Stays within the block, and returns the position before the move.
    int64_t seek(int origin, int64_t offset) override;

private:
    std::string_view m_bytes;
    size_t m_position = 0;
    std::shared_ptr<const void> m_keepAlive;
};

// Collects what is written in a block that at least doubles when it is full, or buffers it in front of a target.
// With an initial size of 0 the stream has no block and every write is a DWFNullPointerException.
// Once the target has failed, every later write and flush throws that failure again.
class DWFBufferOutputStream : public DWFOutputStream {
public:
    // Growing beyond a `maximumBytes` above 0 is a DWFIOException.
    explicit DWFBufferOutputStream(size_t initialBytes, int64_t maximumBytes = -1);
    DWFBufferOutputStream(DWFOutputStream* target, bool ownsTarget, size_t bufferBytes);
    // Flushes, but cannot report a failure: call flush() first.
    ~DWFBufferOutputStream() override;

    void flush() override;
    size_t write(const void* buffer, size_t bytesToWrite) override;

    // The number of bytes held.
    virtual size_t bytes() const;
    // Stores a copy from `new char[]` that belongs to the caller (null before the first write) and returns its size.
    virtual size_t buffer(void** out) const;
    // The block itself, null before the first write. Like view(), it lasts until the next write.
    virtual const void* buffer() const;
    std::string_view view() const { return m_bytes; }

    // Hands the held bytes over without a copy, and leaves the stream empty.
    std::string release();

private:
    template <class Step>
    void keepingFailure(Step&& step);
    void passOn();
    void grow(size_t additionalBytes);

    std::string m_bytes;
    size_t m_capacity;
    int64_t m_maximumBytes = -1;
    bool m_written = false;
    std::exception_ptr m_failure;
    MaybeOwned<DWFOutputStream> m_target;
};

}  // namespace DWFCore

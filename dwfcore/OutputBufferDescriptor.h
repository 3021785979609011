#pragma once

// A file in memory that can be written and sought, so that an archive can be written without a disk.

#include <string>
#include <string_view>

#include "dwfcore/File.h"

namespace DWFCore {

class DWFStreamOutputBufferDescriptor : public DWFFileDescriptor {
public:
    explicit DWFStreamOutputBufferDescriptor(size_t initialBytes);

    // Starts again with no bytes.
    void open() override;
    void close() override {}
    size_t size() const override { return m_bytes.size(); }
    // Not implemented.
    size_t read(void* buffer, size_t bytes) override;
    // Stays within the bytes written and returns the position before the move. From SEEK_END a positive offset
    // counts backwards.
    int64_t seek(int origin, int64_t offset) override;
    size_t write(const void* buffer, size_t bytes) override;
    void flush() override {}

    // Lasts until the next write.
    std::string_view view() const { return m_bytes; }

private:
    size_t m_initialBytes;
    std::string m_bytes;
    size_t m_position = 0;
};

}  // namespace DWFCore

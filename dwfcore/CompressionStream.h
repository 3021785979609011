#pragma once

// Filters that inflate and deflate raw deflate data (no zlib header) as they are read.
// Neither can seek, and `available` says only whether more may follow.

#include <memory>

#include "dwfcore/Stream.h"

namespace DWFCore {

// The data ends where the source ends, with or without a final block. Damage is a DWFZlibDataException.
class DWFDecompressingInputStream : public DWFFilterInputStream {
public:
    DWFDecompressingInputStream(DWFInputStream* source, bool ownsSource);
    ~DWFDecompressingInputStream() override;

    size_t available() const override;
    // Fills the buffer unless the source runs dry.
    size_t read(void* buffer, size_t bytesToRead) override;
    int64_t seek(int origin, int64_t offset) override;

private:
    struct State;

    std::unique_ptr<State> m_state;  // null when the set-up failed
};

// Yields sync-flushed blocks and never a final one.
class DWFCompressingInputStream : public DWFFilterInputStream {
public:
    // The level is always zlib's default, whatever `compressionSetting` says.
    DWFCompressingInputStream(DWFInputStream* source, int compressionSetting, bool ownsSource);
    ~DWFCompressingInputStream() override;

    size_t available() const override;
    size_t read(void* buffer, size_t bytesToRead) override;
    int64_t seek(int origin, int64_t offset) override;

private:
    struct State;

    std::unique_ptr<State> m_state;  // null when the set-up failed
};

}  // namespace DWFCore

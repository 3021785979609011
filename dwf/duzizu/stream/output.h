#pragma once

// The writing side of a `WT_File`: collects bytes into large blocks and passes them to the stream's write action,
// through a compressor while the file's options ask for one. After a failure every call answers that failure.

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "dwf/duzizu/result.h"

class WT_Compressor;
class WT_File;

class WT_Output {
public:
    explicit WT_Output(WT_File& file);
    ~WT_Output();

    WT_Result write(std::span<const uint8_t> bytes);
    // Never into a compressed section: one that is under way ends first.
    WT_Result write_uncompressed(std::span<const uint8_t> bytes);
    // For the compressor: straight to the write action.
    WT_Result write_to_stream(std::span<const uint8_t> bytes);

    // Passes on what has been collected. If compression has been switched off, its section ends.
    WT_Result flush();
    // Forgets what has been collected, and any failure.
    void reset();

    WT_Result failure() const { return m_failure; }
    // Keeps `result` unless there has been a failure before, and answers `failure()`.
    WT_Result note(WT_Result result);

private:
    bool wants_compression() const;
    WT_Result start_section();
    WT_Result end_section();
    WT_Result collect(std::span<const uint8_t> bytes);
    WT_Result pass_on();

    WT_File& m_file;
    std::vector<uint8_t> m_block;
    std::unique_ptr<WT_Compressor> m_compressor;
    WT_Result m_failure;
};

#pragma once

// Sections below version 0.39: tokens of literal bytes, each followed by a copy out of the last 64 KB.
// docs/w2d.md has their layout.

#include <span>
#include <vector>

#include "dwf/duzizu/stream/compression.h"
#include "dwf/duzizu/stream/input.h"

class WT_LZ_Compressor : public WT_Compressor {
public:
    WT_LZ_Compressor(WT_Output& output, std::span<const uint8_t> dictionary, int32_t version);

    WT_Result start() override;
    bool is_started() const override { return m_started; }
    WT_Result stop() override;
    WT_Result compress(size_t count, const void* bytes) override;

private:
    // Positions count from the first primed byte. 0 also stands for "none" in the chains, which costs no correctness,
    // since every candidate is compared.
    struct Match {
        size_t start = 0, length = 0;
    };

    size_t end() const { return m_dropped + m_bytes.size(); }
    const uint8_t* at(size_t position) const { return m_bytes.data() + (position - m_dropped); }
    WT_Result code_until(size_t limit);
    Match longest_match();
    void put_token(Match match);

    WT_Output& m_output;
    bool m_started = false;
    std::vector<uint8_t> m_bytes;  // the history, then the bytes that are not coded yet
    size_t m_dropped = 0;          // from the front of `m_bytes`
    size_t m_next = 0;             // the end of the history
    size_t m_literals = 0;         // how many bytes before it wait for a token
    size_t m_chained = 0;          // positions before this are in their chains
    std::vector<size_t> m_newest;  // for each hash of four bytes, where it was last seen
    std::vector<size_t> m_older;   // for each position in the history, where its hash was seen before
    std::vector<uint8_t> m_tokens;
};

class WT_LZ_Decompressor : public WT_Decompressor {
public:
    WT_LZ_Decompressor(WT_Input& input, std::span<const uint8_t> dictionary, int32_t version);

    WT_Result start() override { return WT_Result::Success; }
    // `Corrupt_Data` for a match that does not lie within the history.
    WT_Result decompress(size_t wanted, size_t& got, void* buffer) override;

private:
    WT_Result decode_token();

    WT_Input& m_input;
    bool m_counts_backwards;
    std::vector<uint8_t> m_history;
    size_t m_undelivered = 0;  // of its last bytes
    WT_Result m_end;
};

/*
 * Wraps zlib's deflate and inflate as the compressor and decompressor of a section. Input is fed
 * to the engine, and `run` moves it into an output buffer until zlib can do no more. Both sides
 * prime with the same shortened dictionary, the compressor before its first byte and the
 * decompressor when the stream asks for it.
 */
#include "dwf/duzizu/stream/zlib_compression.h"

#include "dwf/duzizu/limits.h"
#include "dwf/duzizu/stream/output.h"

namespace {

constexpr int level = 7;
constexpr int memory_level = 9;

// This scheme leaves out the end of the table.
std::span<const uint8_t> primed_part(std::span<const uint8_t> dictionary) {
    // A table of 5000 bytes leaves 2952. One of 2048 or less leaves nothing, and then no
    // dictionary is set.
    return dictionary.first(dictionary.size() - std::min<size_t>(dictionary.size(), 2048));
}

WT_Result result_of(int code) {
    switch (code) {
        case Z_OK:
        // Z_BUF_ERROR means that no progress was possible for want of input or room, and zlib can
        // go on afterwards.
        case Z_BUF_ERROR: return WT_Result::Success;
        case Z_STREAM_END: return WT_Result::Decompression_Ended;
        case Z_DATA_ERROR: return WT_Result::Corrupt_Data;
        case Z_MEM_ERROR: return WT_Result::Out_Of_Memory;
        default: return WT_Result::Internal_Error;
    }
}

}  // namespace

WT_ZLib_Compressor::WT_ZLib_Compressor(WT_Output& output, std::span<const uint8_t> dictionary)
    : m_output(output), m_dictionary(primed_part(dictionary)) {}

WT_Result WT_ZLib_Compressor::start() {
    WT_TRY(result_of(deflateInit2(&m_stream, level, Z_DEFLATED, MAX_WBITS, memory_level, Z_DEFAULT_STRATEGY)));
    if (!m_dictionary.empty()) {
        // zlib takes the dictionary after initialization and before the first deflate. The stream
        // header then names its checksum, which is what makes inflate ask for it.
        WT_TRY(result_of(deflateSetDictionary(&m_stream, m_dictionary.data(), m_dictionary.size())));
    }
    m_started = true;
    return WT_Result::Success;
}

WT_Result WT_ZLib_Compressor::compress(size_t count, const void* bytes) {
    for (size_t done = 0; done < count; done += w2d::limits::block_bytes) {
        feed(static_cast<const uint8_t*>(bytes) + done, std::min(count - done, w2d::limits::block_bytes));
        // The chunk has to be used up before the next `feed` replaces it.
        WT_TRY(drain(Z_NO_FLUSH));
    }
    return WT_Result::Success;
}

WT_Result WT_ZLib_Compressor::stop() {
    m_started = false;
    WT_TRY(drain(Z_FINISH));
    // The closing brace follows the finished zlib stream and is not compressed.
    return m_output.write_to_stream(std::array<uint8_t, 1>{'}'});
}

WT_Result WT_ZLib_Compressor::drain(int flush) {
    uint8_t block[8192];
    for (;;) {
        const auto [code, produced] = run(block, sizeof block, flush);
        if (code == Z_STREAM_ERROR) return WT_Result::Internal_Error;
        WT_TRY(m_output.write_to_stream({block, produced}));
        // A full block may mean that more output waits. 20000 bytes come out as 8192, 8192 and
        // 3616, and the short block ends the loop.
        if (produced < sizeof block || code == Z_STREAM_END) return WT_Result::Success;
    }
}

WT_ZLib_Decompressor::WT_ZLib_Decompressor(WT_Input& input, std::span<const uint8_t> dictionary)
    : m_input(input), m_dictionary(primed_part(dictionary)) {}

// No dictionary yet: for a zlib stream, inflate accepts one after it has answered Z_NEED_DICT.
WT_Result WT_ZLib_Decompressor::start() { return result_of(inflateInit(&m_stream)); }

WT_Result WT_ZLib_Decompressor::decompress(size_t wanted, size_t& got, void* buffer) {
    WT_Byte_Queue& raw = m_input.raw();
    for (got = 0; got < wanted && m_end == WT_Result::Success;) {
        feed(raw.bytes().data(), raw.size());
        const auto [code, produced] = run(static_cast<uint8_t*>(buffer) + got, wanted - got, Z_SYNC_FLUSH);
        // Takes away just what inflate used, so bytes behind the end of the zlib stream stay in
        // the queue for the next reader.
        raw.consume(raw.size() - unconsumed());
        got += produced;
        // There is still room in the buffer here, so it is input that ran out. A failed fetch
        // returns without touching `m_end`, so a later call can resume, and `got` counts what was
        // already delivered.
        if (code == Z_BUF_ERROR) WT_TRY(m_input.fetch_raw());
        const bool primed = code == Z_NEED_DICT && !m_dictionary.empty() &&
                            inflateSetDictionary(&m_stream, m_dictionary.data(), m_dictionary.size()) == Z_OK;
        // After priming, the loop goes on with the same stream. A dictionary that is missing or
        // does not match leaves Z_NEED_DICT, which `result_of` turns into an error that later
        // calls repeat.
        if (!primed) m_end = result_of(code);
    }
    return m_end;
}

/*
 * Drives zlib from the reading side: a caller's read pulls blocks from the source through an
 * engine until there is output to deliver. Both filters share Pipeline, which holds the input
 * block, the engine and output waiting in `pending`. Inflation writes straight into the caller's
 * buffer and uses `pending` only for what it inflates ahead, while deflation sends everything
 * through it. A stream whose engine could not be set up has no state, and its calls throw.
 */
#include "dwfcore/CompressionStream.h"

#include <array>

#include "dwfcore/Exception.h"
#include "dwfcore/Zlib.h"

namespace DWFCore {
namespace {

constexpr size_t kPendingBytes = 16 * 1024;

// An engine between the block last read from the source and the output that no caller has fetched yet.
template <class Engine>
struct Pipeline {
    template <class... Settings>
    explicit Pipeline(Settings... settings) : engine(settings...) {}

    // Overwrites the input block, so it is called only when the engine yields nothing more from
    // the last one. False means that the source has run dry.
    bool feedFrom(DWFInputStream& source) {
        engine.feed(input.data(), source.read(input.data(), input.size()));
        return engine.unconsumed() > 0;
    }

    // REQUIRES: nothing is pending.
    int produce() {
        // `pending` is a view into `output`, so running the engine earlier would overwrite bytes
        // that nobody has fetched.
        const auto [code, produced] = engine.run(output.data(), output.size(), Z_SYNC_FLUSH);
        pending = {output.data(), produced};
        return code;
    }

    size_t take(void* buffer, size_t room) {
        const size_t count = pending.copy(static_cast<char*>(buffer), room);
        pending.remove_prefix(count);
        return count;
    }

    Engine engine;
    std::string_view pending;
    std::array<char, kStreamBlockBytes> input;
    std::array<char, kPendingBytes> output;
};

// Z_BUF_ERROR only says that the engine needs more input.
bool isFailure(int code) { return code != Z_OK && code != Z_STREAM_END && code != Z_BUF_ERROR; }

const char16_t* failureText(int code) {
    switch (code) {
        case Z_STREAM_ERROR: return u"ZLIB stream error occured";
        case Z_DATA_ERROR: return u"ZLIB data error occured";
        case Z_MEM_ERROR: return u"ZLIB memory error occured";
        default: return u"Unexpected ZLIB error occured";
    }
}

[[noreturn]] void failInflation(int code, const char16_t* text) {
    constexpr const char* kFunction = "DWFCore::DWFDecompressingInputStream::read";
    if (code == Z_DATA_ERROR) throw DWFZlibDataException(text, kFunction);
    throw DWFIOException(text, kFunction);
}

}  // namespace

struct DWFDecompressingInputStream::State : Pipeline<Inflater> {
    State() : Pipeline() {}
};

DWFDecompressingInputStream::DWFDecompressingInputStream(DWFInputStream* source, bool ownsSource)
    : DWFFilterInputStream(source, ownsSource) {
    if (source) m_state = std::make_unique<State>();
    if (m_state && m_state->engine.status() != Z_OK) m_state.reset();
}

DWFDecompressingInputStream::~DWFDecompressingInputStream() = default;

size_t DWFDecompressingInputStream::available() const {
    if (!m_state) throw DWFIOException(u"Decompression stream failed to initialize");
    return m_state->pending.empty() ? m_source->available() : m_state->pending.size();
}

size_t DWFDecompressingInputStream::read(void* buffer, size_t bytesToRead) {
    if (!m_state) throw DWFIOException(u"Decompression stream failed to initialize");
    // Bytes inflated ahead come before anything the engine yields next. If 100 are wanted and 30
    // are pending, the loop below starts at offset 30 and asks for 70; it is entered only once
    // `pending` is empty.
    size_t delivered = m_state->take(buffer, bytesToRead);
    while (delivered < bytesToRead) {
        const auto [code, produced] =
            m_state->engine.run(static_cast<char*>(buffer) + delivered, bytesToRead - delivered, Z_SYNC_FLUSH);
        if (isFailure(code)) failInflation(code, failureText(code));
        delivered += produced;
        // What follows a final block is read and dropped, so that a filter below us sees its source to the end.
        if (produced == 0 && !m_state->feedFrom(*m_source)) return delivered;
    }
    // Only by inflating ahead can available() know of output that zlib still holds.
    if (m_state->pending.empty()) {
        const int code = m_state->produce();
        if (isFailure(code)) failInflation(code, u"Unexpected ZLIB error occured during inflation!");
    }
    return delivered;
}

int64_t DWFDecompressingInputStream::seek(int, int64_t) {
    throw DWFNotImplementedException(u"Seeking not permitted on this stream");
}

struct DWFCompressingInputStream::State : Pipeline<Deflater> {
    State() : Pipeline(Z_DEFAULT_COMPRESSION, MAX_MEM_LEVEL) {}

    // Starts as true so that the first read feeds the engine before running it.
    bool flushed = true;  // all that was fed has come out
    bool finished = false;
};

DWFCompressingInputStream::DWFCompressingInputStream(DWFInputStream* source, int, bool ownsSource)
    : DWFFilterInputStream(source, ownsSource) {
    if (source) m_state = std::make_unique<State>();
    if (m_state && m_state->engine.status() != Z_OK) m_state.reset();
}

DWFCompressingInputStream::~DWFCompressingInputStream() = default;

size_t DWFCompressingInputStream::available() const {
    if (!m_state) throw DWFIOException(u"Compression stream failed to initialize");
    if (!m_state->pending.empty() || m_state->finished) return m_state->pending.size();
    if (const size_t unconsumed = m_state->engine.unconsumed()) return unconsumed;
    const size_t left = m_source->available();
    // An empty source does not prove the end, as only read() can set `finished`. Until then a
    // nonzero answer keeps callers reading.
    return left > 0 ? left : kPendingBytes;
}

size_t DWFCompressingInputStream::read(void* buffer, size_t bytesToRead) {
    if (!m_state) throw DWFIOException(u"The compression stream failed to initialize");
    State& state = *m_state;
    // New input is fed only after the engine has given out all it had. A full output block of
    // 16384 bytes may mean that more is waiting, so the next round runs the engine again without
    // feeding. A shorter one, even an empty one, shows that the flush is complete.
    while (state.pending.empty()) {
        state.finished = state.flushed && !state.feedFrom(*m_source);
        if (state.finished) return 0;
        if (const int code = state.produce(); isFailure(code)) throw DWFIOException(failureText(code));
        state.flushed = state.pending.size() < kPendingBytes;
    }
    // Delivers from one output block at most, so a short count is not the end; only 0 for a
    // nonempty request is.
    return state.take(buffer, bytesToRead);
}

int64_t DWFCompressingInputStream::seek(int, int64_t) {
    throw DWFNotImplementedException(u"Seeking not permitted on this stream");
}

}  // namespace DWFCore

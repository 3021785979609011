#pragma once

// zlib's two engines as objects that clean up after themselves. `Inflater` and `Deflater` work on raw deflate data.

#include <zlib.h>

#include <algorithm>
#include <cstddef>
#include <limits>

namespace DWFCore {

template <int (*Process)(z_stream*, int), int (*End)(z_stream*)>
class ZlibEngine {
public:
    struct Step {
        int code;
        size_t produced;
    };

    ZlibEngine(const ZlibEngine&) = delete;
    ZlibEngine& operator=(const ZlibEngine&) = delete;
    ~ZlibEngine() { End(&m_stream); }

    // What zlib said to the set-up.
    int status() const { return m_status; }

    // The bytes must stay until they are consumed. REQUIRES: fewer than 4 GB.
    void feed(const void* bytes, size_t count) {
        m_stream.next_in = static_cast<Bytef*>(const_cast<void*>(bytes));  // zlib only reads them
        m_stream.avail_in = uInt(count);
    }
    size_t unconsumed() const { return m_stream.avail_in; }
    size_t totalConsumed() const { return m_stream.total_in; }
    size_t totalProduced() const { return m_stream.total_out; }

    // When this fills `output`, the engine may hold more even though all input is consumed.
    Step run(void* output, size_t room, int flush) {
        const uInt offered = std::min<size_t>(room, std::numeric_limits<uInt>::max());
        m_stream.next_out = static_cast<Bytef*>(output);
        m_stream.avail_out = offered;
        const int code = Process(&m_stream, flush);
        return {code, offered - m_stream.avail_out};
    }

protected:
    ZlibEngine() = default;

    z_stream m_stream{};
    int m_status = Z_OK;
};

class Inflater : public ZlibEngine<inflate, inflateEnd> {
public:
    Inflater() { m_status = inflateInit2(&m_stream, -MAX_WBITS); }
};

class Deflater : public ZlibEngine<deflate, deflateEnd> {
public:
    Deflater(int level, int memoryLevel) {
        m_status = deflateInit2(&m_stream, level, Z_DEFLATED, -MAX_WBITS, memoryLevel, Z_DEFAULT_STRATEGY);
    }

    // Begins new data, at the same level.
    void reset() { deflateReset(&m_stream); }
};

}  // namespace DWFCore

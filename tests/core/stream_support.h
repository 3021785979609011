#pragma once

// Fixtures of the stream, file and ZIP tests.

#include <algorithm>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "dwfcore/Exception.h"
#include "dwfcore/File.h"
#include "dwfcore/Stream.h"
#include "tests/core/failure.h"

namespace stream_support {

using DWFCore::failureOf;

#define EXPECT_FAILURE(statement, text) EXPECT_EQ(stream_support::failureOf([&] { statement; }), text)

inline DWFCore::DWFFile fileAt(const std::filesystem::path& path) { return path.c_str(); }

// The same bytes each time. A small alphabet compresses well, one of 256 not at all.
inline std::string noise(size_t size, unsigned alphabet = 256) {
    std::minstd_rand random(size);
    std::string bytes(size, '\0');
    for (char& byte : bytes) byte = char((random() >> 8) % alphabet + 'a');
    return bytes;
}

inline std::string readSome(DWFCore::DWFInputStream& stream, size_t count) {
    std::string bytes(count, '\0');
    bytes.resize(stream.read(bytes.data(), count));
    return bytes;
}

inline std::string readInPieces(DWFCore::DWFInputStream& stream, size_t pieceBytes) {
    std::string bytes;
    for (std::string piece; !(piece = readSome(stream, pieceBytes)).empty();) bytes += piece;
    return bytes;
}

// Notes each write as it came, and each flush as "<flush>".
struct RecordingStream : DWFCore::DWFOutputStream {
    void flush() override { calls.push_back("<flush>"); }
    size_t write(const void* buffer, size_t bytes) override {
        return calls.emplace_back(static_cast<const char*>(buffer), std::min(bytes, mostAccepted)).size();
    }

    std::vector<std::string> calls;
    size_t mostAccepted = size_t(-1);
};

}  // namespace stream_support

#pragma once

// Compressed data by plain zlib and ZIP archives put together by hand, so that they owe nothing to our writers.

#include <zlib.h>

#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>

namespace testing_support {

// With zlib's header and checksum.
inline std::string zlibOf(const std::string& bytes, int level = Z_DEFAULT_COMPRESSION) {
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
              bytes.size(), level);
    return packed.substr(0, size);
}

using Entries = std::map<std::string, std::string>;

// Stored entries. Unless `claimedSize` is 0, each says that it has this size.
inline std::string zipOf(const Entries& entries, uint32_t claimedSize = 0) {
    const auto words = [](size_t bytes, std::initializer_list<size_t> values) {
        std::string text;
        for (const size_t value : values) text.append(reinterpret_cast<const char*>(&value), bytes);
        return text;
    };
    std::string body, directory;
    for (const auto& [name, bytes] : entries) {
        const size_t crc = crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
        const std::string common = words(2, {20, 0, 0, 0, 0}) +
                                   words(4, {crc, bytes.size(), claimedSize ? claimedSize : bytes.size()}) +
                                   words(2, {name.size(), 0});
        directory += "PK\1\2" + words(2, {20}) + common + words(2, {0, 0, 0}) + words(4, {0, body.size()}) + name;
        body += "PK\3\4" + common + name + bytes;
    }
    return body + directory + "PK\5\6" + words(2, {0, 0, entries.size(), entries.size()}) +
           words(4, {directory.size(), body.size()}) + words(2, {0});
}

}  // namespace testing_support

#pragma once

// The log in which a toolkit lists the opcodes that it reads or writes, a line each. It is off unless a caller turns it
// on in the toolkit's options.

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

namespace w3d {

// What the lines hold beside the opcodes' names.
enum Log_Option : uint8_t {
    Log_Always = 0,
    Log_Sequence = 0x1,
    Log_Indices = 0x2,  // tags, indices and keys
    Log_Segments = 0x4,
};

class Log {
public:
    // `mode` as for fopen.
    bool open(const std::string& name, const char* mode);
    void close() { m_file.reset(); }
    bool is_open() const { return m_file != nullptr; }

    // The text is in the file when this returns, so that a crash leaves a whole log. REQUIRES: is_open().
    void append(std::string_view text);

    // How many characters the last line has.
    size_t column() const { return m_column; }

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    std::unique_ptr<std::FILE, Close> m_file;
    size_t m_column = 0;
};

// printf for short texts of whole numbers and characters, which no locale changes.
[[gnu::format(printf, 1, 2)]] std::string printed(const char* format, ...);

}  // namespace w3d

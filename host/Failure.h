#pragma once

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>

namespace dwfhost {

// One line on standard error, whatever the names in it hold.
inline void tell(std::string line) {
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < 0x20 || c == 0x7F; }, '?');
    std::fprintf(stderr, "%s\n", line.c_str());
}

// What ends a command. Its text is the one line that the user sees.
class Failure : public std::runtime_error {
public:
    Failure(const std::string& file, const std::string& reason) : runtime_error(file + ": " + reason) {}
    Failure(const std::string& file, const std::string& reason, int code)
        : Failure(file, reason + " (" + std::to_string(code) + ")") {}
};

}  // namespace dwfhost

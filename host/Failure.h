#pragma once

#include <stdexcept>
#include <string>

namespace dwfhost {

// What ends a command. Its text is the one line that the user sees.
class Failure : public std::runtime_error {
public:
    Failure(const std::string& file, const std::string& reason) : runtime_error(file + ": " + reason) {}
    Failure(const std::string& file, const std::string& reason, int code)
        : Failure(file, reason + " (" + std::to_string(code) + ")") {}
};

}  // namespace dwfhost

#pragma once

#include <filesystem>
#include <string>

namespace dwfhost {

// A file that is to be written whole or not at all. The bytes go to a temporary file beside it, which takes its place
// at `commit` and is removed otherwise. What is no plain file, such as a device or a pipe, is written in place.
// Both steps throw a Failure.
class Destination {
public:
    explicit Destination(std::string name);
    Destination(const Destination&) = delete;
    Destination& operator=(const Destination&) = delete;
    ~Destination();

    // Where to write.
    const std::string& path() const { return m_temporary.empty() ? m_name : m_temporary; }
    void commit();

private:
    [[noreturn]] void fail(int error) const;

    const std::string m_name;
    std::filesystem::path m_target;  // where the name's symbolic links lead
    std::string m_temporary;
};

}  // namespace dwfhost

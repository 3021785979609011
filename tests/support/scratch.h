#pragma once

// What tests of every library need from the machine: a folder of their own, whole files, and public tools.

#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>

namespace testing_support {

// A fresh folder that is removed with everything in it when the object dies.
class Scratch {
public:
    Scratch() {
        std::string name = std::filesystem::temp_directory_path() / "dwf-test-XXXXXX";
        if (!mkdtemp(name.data())) throw std::runtime_error("no scratch folder");
        m_path = name;
    }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;
    ~Scratch() {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }

    const std::filesystem::path& path() const { return m_path; }
    std::filesystem::path operator/(const std::filesystem::path& name) const { return m_path / name; }

private:
    std::filesystem::path m_path;
};

// The bytes of a file; empty when there is none.
inline std::string readFile(const std::filesystem::path& path) {
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return std::move(bytes).str();
}

// Makes the folders on the way. Returns `path`.
inline std::filesystem::path writeFile(const std::filesystem::path& path, std::string_view bytes) {
    std::filesystem::create_directories(path.parent_path());
    if (!(std::ofstream(path, std::ios::binary) << bytes)) throw std::runtime_error("cannot write " + path.string());
    return path;
}

// One word of a shell command, whatever stands in it.
inline std::string shellWord(const std::string& text) {
    std::string word = "'";
    for (const char c : text) word += c == '\'' ? "'\\''" : std::string(1, c);
    return word + "'";
}

struct CommandResult {
    int status;          // the exit status, or -1 when a signal ended the command
    std::string output;  // standard output and standard error
};

inline CommandResult runCommand(const std::string& command) {
    FILE* pipe = popen(("(" + command + ") 2>&1").c_str(), "r");
    if (!pipe) throw std::runtime_error("cannot run " + command);
    std::string output;
    char block[4096];
    while (size_t count = fread(block, 1, sizeof block, pipe)) output.append(block, count);
    const int status = pclose(pipe);
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, output};
}

}  // namespace testing_support

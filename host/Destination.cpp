#include "host/Destination.h"

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <optional>
#include <tuple>

#include "Common/dwffilter.h"
#include "host/Failure.h"

namespace dwfhost {
namespace {

namespace fs = std::filesystem;

// The file to replace, which need not exist. None for a name like /dev/stdout, which stands for a file that is open.
// REQUIRES: the links form no loop.
std::optional<fs::path> followLinks(fs::path path) {
    std::error_code ignored;
    while (fs::is_symlink(path, ignored)) {
        if (fs::canonical(path.parent_path(), ignored).native().starts_with("/proc/")) return std::nullopt;
        path = path.parent_path() / fs::read_symlink(path);
    }
    return path;
}

mode_t modeOfNewFiles() {
    const mode_t mask = umask(0);
    umask(mask);
    return 0666 & ~mask;
}

// The temporary file of the one destination that is being written, for whoever ends the program by a signal.
std::atomic<const char*> unfinished;

void removeUnfinished(int signal) {
    if (const char* const path = unfinished) unlink(path);
    // Only now: until then a second signal, as `timeout` sends it, would end us at once.
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void removeAtSignals() {
    struct sigaction removing = {};
    removing.sa_handler = removeUnfinished;
    for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
        struct sigaction former;
        sigaction(signal, nullptr, &former);
        // A program that was started to outlive its terminal stays deaf.
        if (former.sa_handler != SIG_IGN) sigaction(signal, &removing, nullptr);
    }
}

}  // namespace

Destination::Destination(std::string name) : m_name(std::move(name)) {
    struct stat status;
    const bool exists = stat(m_name.c_str(), &status) == 0;
    if (exists ? access(m_name.c_str(), W_OK) != 0 : errno != ENOENT) fail(errno);
    if (exists && S_ISDIR(status.st_mode)) fail(EISDIR);
    const auto target = followLinks(m_name);
    if (!target || (exists && !S_ISREG(status.st_mode))) return;

    m_target = *target;
    // Given a name without a folder, the filter would write a package elsewhere first, and then copy it.
    m_temporary = m_target.parent_path() / "./.dwfhost-XXXXXX";
    unfinished = m_temporary.c_str();  // already now, since a signal may come while the file is made
    removeAtSignals();
    const int file = mkstemp(m_temporary.data());
    if (file == -1) {
        unfinished = nullptr;
        fail(errno);
    }
    // Who is not in the group may not give it. The mode is meant for that group, and so comes second.
    if (exists) std::ignore = fchown(file, -1, status.st_gid);
    fchmod(file, exists ? status.st_mode & 0777 : modeOfNewFiles());
    close(file);
}

Destination::~Destination() {
    if (!m_temporary.empty()) unlink(m_temporary.c_str());
    unfinished = nullptr;
}

void Destination::commit() {
    if (!m_temporary.empty() && rename(m_temporary.c_str(), m_target.c_str()) != 0) fail(errno);
    unfinished = nullptr;
    m_temporary.clear();
}

void Destination::fail(int error) const {
    throw Failure(m_name, std::string("cannot be created: ") + std::strerror(error), FLT_OPEN_FAILED);
}

}  // namespace dwfhost

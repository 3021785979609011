/*
 * Serves files through integer handles and through the routines that a host may install. Opening
 * takes a snapshot of the installed routines and puts a BufferedFile built on it into a table;
 * reading, writing, seeking and closing then reach that object by its handle. An exchange of
 * routines therefore shows only in later opens. The plain routines at the front turn the same
 * interface into POSIX calls, and copying writes its target through them even while others are
 * installed.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "platform/rastiq/buffered_file.h"
#include "platform/rastiq/guarded.h"
#include "platform/rastiq/limits.h"
#include "platform/rastiq/rastiq.h"
#include "platform/text/unicode.h"

using rastiq::BufferedFile;
using rastiq::guarded;

namespace {

constexpr RastiqIoFunctions kPlainIo = [] {
    RastiqIoFunctions io{};
    io.open = Rastiq_DefaultFileIo1;
    io.read = Rastiq_DefaultFileIo2;
    io.write = Rastiq_DefaultFileIo3;
    io.seek = Rastiq_DefaultFileIo4;
    io.close = Rastiq_DefaultFileIo5;
    return io;
}();

// Guards installedIo and is held just long enough to copy or swap the record, so no installed
// routine runs under it.
std::mutex ioMutex;
RastiqIoFunctions installedIo = kPlainIo;

// A handle is an index into this table, plus 1. It owns its files; a lock would cost more than a one-byte read.
std::array<std::atomic<BufferedFile*>, rastiq::limits::kOpenFiles> openFiles;

// Fills the gaps in a copy. The installed record keeps its nulls, so an exchange hands back
// exactly what was put in. The user pointers pass through unchanged.
RastiqIoFunctions currentIo() {
    const std::lock_guard lock(ioMutex);
    RastiqIoFunctions io = installedIo;
    if (!io.open) io.open = kPlainIo.open;
    if (!io.read) io.read = kPlainIo.read;
    if (!io.write) io.write = kPlainIo.write;
    if (!io.seek) io.seek = kPlainIo.seek;
    if (!io.close) io.close = kPlainIo.close;
    return io;
}

// Handle 1 is slot 0 and handle 1024 is slot 1023; 0, 1025 and negative numbers give null. The
// comparison is done by value, because a plain one would turn a negative int into a huge unsigned
// number. The pointer is borrowed: nobody may close the handle while it is in use.
BufferedFile* fileOf(int handle) {
    return handle >= 1 && std::cmp_less_equal(handle, openFiles.size()) ? openFiles[handle - 1].load() : nullptr;
}

int openForReading(const char* path) {
    // Without O_NONBLOCK, opening a pipe waits for a writer before it can be refused.
    const int file = open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    struct stat status;
    // A folder can be opened for reading, so the kind has to be checked afterwards. Asking the
    // descriptor and not the path makes sure that the answer is about the very file that was
    // opened.
    if (file == -1 || (fstat(file, &status) == 0 && !S_ISDIR(status.st_mode) && !S_ISFIFO(status.st_mode))) return file;
    close(file);
    return -1;
}

int create(const char* path) {
    // With a pipe open for reading too, we would neither wait for its real reader nor learn that it has left.
    struct stat status;
    const bool isPipe = stat(path, &status) == 0 && S_ISFIFO(status.st_mode);
    // A path that does not exist yet fails the stat, counts as no pipe and is created here. The
    // process's umask still takes bits away from 0666.
    return open(path, (isPipe ? O_WRONLY : O_RDWR) | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
}

std::string temporaryFolder() {
    for (const char* variable : {"TMP", "TMPDIR"}) {
        // A variable that is set but empty is passed over like a missing one; otherwise the name
        // would start at the root folder.
        if (const char* folder = std::getenv(variable); folder && *folder) return folder;
    }
    return "/tmp";
}

}  // namespace

int Rastiq_DefaultFileIo1(const char16_t* name, int flags, int, void*) {
    if (!name || (flags != RASTIQ_OPEN_READ && flags != RASTIQ_OPEN_CREATE)) return -1;
    const auto openPlain = [&] {
        const std::string path = unicode::to_utf8(name);
        return flags == RASTIQ_OPEN_READ ? openForReading(path.c_str()) : create(path.c_str());
    };
    // Converting the name allocates. If that throws, the caller gets the same -1 as for a file
    // that cannot be opened.
    return guarded(openPlain, -1);
}

int Rastiq_DefaultFileIo2(int file, void* buffer, int bytes, void*) {
    // A negative count would become an enormous size_t. A call that a signal interrupts before any
    // byte has moved is repeated, and does not count as a failure.
    return bytes < 0 ? -1 : static_cast<int>(TEMP_FAILURE_RETRY(read(file, buffer, bytes)));
}

int Rastiq_DefaultFileIo3(int file, const void* buffer, int bytes, void*) {
    return bytes < 0 ? -1 : static_cast<int>(TEMP_FAILURE_RETRY(write(file, buffer, bytes)));
}

int64_t Rastiq_DefaultFileIo4(int file, int64_t offset, int origin, void*) {
    // Keeps the origins equal to those of lseek, so that they can be passed on untranslated.
    static_assert(RASTIQ_SEEK_START == SEEK_SET && RASTIQ_SEEK_CURRENT == SEEK_CUR && RASTIQ_SEEK_END == SEEK_END);
    return lseek(file, offset, origin);
}

int Rastiq_DefaultFileIo5(int file, void*) { return close(file); }

void Rastiq_ExchangeIoFunctions(RastiqIoFunctions* functions) {
    const std::lock_guard lock(ioMutex);
    if (functions) std::swap(*functions, installedIo);
}

int Rastiq_IsIoRedirected() {
    const RastiqIoFunctions io = currentIo();
    // The user pointers are not compared: a record that differs in nothing else does not count as
    // redirected. Null routines do not either, as currentIo has already replaced them.
    return io.open != kPlainIo.open || io.read != kPlainIo.read || io.write != kPlainIo.write ||
           io.seek != kPlainIo.seek || io.close != kPlainIo.close;
}

int Rastiq_OpenFile(const char16_t* name, int flags, int mode) {
    if (!name) return RASTIQ_NO_FILE;
    std::unique_ptr<BufferedFile> file(new (std::nothrow) BufferedFile(currentIo(), name, flags, mode));
    if (!file || !file->isOpen()) return RASTIQ_NO_FILE;
    for (size_t slot = 0; slot < openFiles.size(); ++slot) {
        // Must be null again for each slot, because a failed exchange stores the pointer it found
        // here. The exchange itself lets two threads open files at once without getting the same
        // slot.
        BufferedFile* vacant = nullptr;
        if (!openFiles[slot].compare_exchange_strong(vacant, file.get())) continue;
        // From the exchange on, the table owns the file. When every slot is taken this line is not
        // reached, and the file is destroyed on return.
        file.release();
        return static_cast<int>(slot) + 1;
    }
    return RASTIQ_NO_FILE;
}

int Rastiq_ReadFile(int handle, void* buffer, int bytes) {
    BufferedFile* file = fileOf(handle);
    // An unknown handle or a null buffer gives 0, which a caller cannot tell from the end of the
    // file.
    return file && buffer ? file->read(static_cast<char*>(buffer), bytes) : 0;
}

int Rastiq_WriteFile(int handle, const void* buffer, int bytes) {
    BufferedFile* file = fileOf(handle);
    return file && buffer ? file->write(static_cast<const char*>(buffer), bytes) : 0;
}

int Rastiq_SeekFile(int handle, int64_t offset, int origin) {
    BufferedFile* file = fileOf(handle);
    return file && origin >= RASTIQ_SEEK_START && origin <= RASTIQ_SEEK_END && file->seek(offset, origin) ? 0 : -1;
}

int Rastiq_CloseFile(int handle) {
    if (!fileOf(handle)) return RASTIQ_BAD_ARGUMENT;
    // The check above also keeps this index in range. The slot is emptied before the file is
    // closed, so the handle is free for reuse and the object is deleted even when closing fails.
    const std::unique_ptr<BufferedFile> file(openFiles[handle - 1].exchange(nullptr));
    return file->close() ? RASTIQ_SUCCESS : RASTIQ_WRITE_FAILED;
}

int Rastiq_MakeTempFileName(char16_t name[RASTIQ_TEMP_NAME_LENGTH], const char16_t* prefix) {
    if (!name || !prefix) return RASTIQ_BAD_ARGUMENT;
    return guarded([&] {
        std::string path = temporaryFolder() + "/" + unicode::to_utf8(prefix) + "XXXXXX";
        // The caller could not reach the file again by a name that does not survive the way through its buffer.
        const std::u16string pattern = unicode::from_utf8(path);
        // At most 259 units fit, since the closing zero needs the last one. Both tests come before
        // the file is created, so a refusal leaves nothing behind to delete.
        if (pattern.size() >= RASTIQ_TEMP_NAME_LENGTH || unicode::to_utf8(pattern) != path) return RASTIQ_OPEN_FAILED;
        // Replaces the six X in `path` and creates the file in one step, so no other process can
        // take the name in between. `pattern` still holds the X.
        const int file = mkostemp(path.data(), O_CLOEXEC);
        if (file == -1) return RASTIQ_OPEN_FAILED;
        close(file);
        // Now that the file exists, nothing may fail. Only the last six characters have changed, and they are ASCII.
        char16_t* const end = std::ranges::copy(pattern, name).out;
        // With the prefix "ab" in /tmp the pattern is "/tmp/abXXXXXX", 13 units: units 7 to 12 are
        // overwritten and the zero goes to unit 13. Counting from the end works even if earlier
        // characters have different lengths in UTF-8 and UTF-16.
        std::copy(path.end() - 6, path.end(), end - 6);
        *end = 0;
        return RASTIQ_SUCCESS;
    });
}

int Rastiq_CopyFile(const char16_t* from, const char16_t* to, int) {
    if (!from || !to) return 0;
    const auto copy = [&]() -> int {
        const auto source = std::make_unique<BufferedFile>(currentIo(), from, RASTIQ_OPEN_READ, RASTIQ_MODE_READ);
        if (!source->isOpen()) return 0;
        // The target is emptied by opening it, so this waits until the source is known to be open.
        const auto target = std::make_unique<BufferedFile>(kPlainIo, to, RASTIQ_OPEN_CREATE, RASTIQ_MODE_WRITE);
        if (!target->isOpen()) return 0;
        char block[16 * 1024];
        while (const int count = source->read(block, sizeof block)) {
            if (target->write(block, count) != count) return 0;
        }
        // A count of 0 ends the loop both at the end of the source and after a failure, so the two
        // are told apart here. Closing comes last and decides the result, because buffered bytes
        // may fail to be written only then.
        return !source->readFailed() && target->close();
    };
    return guarded(copy, 0);
}

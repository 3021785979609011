/*
 * Exercises the file, copy and memory routines, with real files in a scratch directory and with
 * MemoryFile, which exchanges the I/O functions for ones that work on a string. An open file is
 * buffered and keeps the routines it was opened with, so the tests look at what reaches the disk
 * or the string, and when. Errors of buffered writing may come late, but at the latest when the
 * file is closed.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <climits>
#include <cstring>
#include <random>

#include "platform/rastiq/rastiq.h"
#include "platform/text/unicode.h"
#include "tests/support/scratch.h"

namespace {

using namespace testing_support;

std::u16string wide(const std::filesystem::path& path) { return unicode::from_utf8(path.string()); }
int openForReading(const std::u16string& name) {
    return Rastiq_OpenFile(name.c_str(), RASTIQ_OPEN_READ, RASTIQ_MODE_READ);
}
int create(const std::u16string& name) { return Rastiq_OpenFile(name.c_str(), RASTIQ_OPEN_CREATE, RASTIQ_MODE_WRITE); }

// While it lives, every name is one file in memory, which takes and gives at most 1000 bytes a call.
struct MemoryFile {
    // The lambdas capture nothing, since the table holds plain function pointers; they find their
    // object through the user pointer. The exchange leaves the former routines in io, and the
    // destructor swaps them back.
    MemoryFile() {
        io.open = [](const char16_t*, int, int, void* self) { return int(of(self).position = 0); };
        io.read = [](int, void* buffer, int count, void* self) {
            MemoryFile& file = of(self);
            ++file.reads;
            // Fails once the position has reached the limit, so a call that starts below it still
            // succeeds, even if it ends beyond.
            if (file.position >= file.failsAt) return -1;
            count = int(file.bytes.copy(static_cast<char*>(buffer), std::min(count, 1000), file.position));
            file.position += count;
            return count;
        };
        io.write = [](int, const void* buffer, int count, void* self) {
            count = std::min(count, 1000);
            if (of(self).bytes.size() >= of(self).failsAt) return -1;
            of(self).bytes.append(static_cast<const char*>(buffer), count);
            return count;
        };
        // Fails without exception, so a test that seeks successfully shows that the move was made
        // inside the buffer.
        io.seek = [](int, int64_t, int, void*) { return int64_t{-1}; };
        io.close = [](int, void*) { return 0; };
        io.openUser = io.readUser = io.writeUser = this;
        Rastiq_ExchangeIoFunctions(&io);
    }
    ~MemoryFile() { Rastiq_ExchangeIoFunctions(&io); }
    static MemoryFile& of(void* self) { return *static_cast<MemoryFile*>(self); }

    RastiqIoFunctions io{};
    std::string bytes;
    size_t position = 0;
    size_t failsAt = SIZE_MAX;
    int reads = 0;
};

// Runs 2000 random steps on a file and on a string that serves as model. The generator has its
// default seed, so a failing step comes back in the next run.
TEST(KernelFile, AnyMixOfReadsWritesAndSeeksActsLikeAnUnbufferedFile) {
    const Scratch scratch;
    const auto path = scratch / "pl\u00E4n \U0001F3E0";
    const int file = create(wide(path));
    ASSERT_GT(file, 0);
    std::mt19937 random;
    std::string model;
    int64_t position = 0;
    for (int step = 0; step < 2000; ++step) {
        // Each tenth step may have up to 149,999 bytes and the others up to 19, so that some calls
        // pass the buffer by and many stay inside it.
        const int count = random() % (step % 10 == 0 ? 150'000 : 20);
        std::string block(count, char(step));
        if (const int action = random() % 3; action == 0) {
            ASSERT_EQ(Rastiq_WriteFile(file, block.data(), count), count);
            // Overwrites what is there and appends the rest. This needs a position within the
            // string, which the clamp on seeking ensures.
            model.replace(position, count, block);
            position += count;
        } else if (action == 1) {
            block.resize(Rastiq_ReadFile(file, block.data(), count));
            ASSERT_TRUE(block == model.substr(position, count)) << "step " << step;
            position += block.size();
        } else {
            const int origin = random() % 3;
            // The same target is reached from the start, the old position or the end. With
            // position 30 in 100 bytes and target 40, the offsets are 40, 10 and -60.
            const int64_t size = model.size(), bases[] = {0, position, size};
            position = std::clamp<int64_t>(position + (random() % 2 ? count : -count), 0, size);
            ASSERT_EQ(Rastiq_SeekFile(file, position - bases[origin], origin), 0);
        }
    }
    EXPECT_EQ(Rastiq_SeekFile(file, INT64_MIN, RASTIQ_SEEK_CURRENT), -1);
    EXPECT_EQ(Rastiq_CloseFile(file), RASTIQ_SUCCESS);
    EXPECT_TRUE(readFile(path) == model);
    EXPECT_EQ(Rastiq_CloseFile(file), RASTIQ_BAD_ARGUMENT);
}

TEST(KernelFile, OpensNothingButAFileForReading) {
    const Scratch scratch;
    // Opening a pipe that nobody writes to would normally block, so it must be recognised and
    // refused without waiting.
    ASSERT_EQ(mkfifo((scratch / "pipe").c_str(), 0600), 0);
    for (const char* name : {"missing", ".", "pipe"}) EXPECT_EQ(openForReading(wide(scratch / name)), RASTIQ_NO_FILE);
    EXPECT_EQ(create(wide(scratch / "missing/file")), RASTIQ_NO_FILE);

    const int file = openForReading(wide(writeFile(scratch / "file", "abc")));
    EXPECT_EQ(Rastiq_WriteFile(file, "x", 1), 0);
    EXPECT_EQ(Rastiq_CloseFile(file), RASTIQ_SUCCESS);
    char byte;
    for (const int stale : {file, 0, -1, INT_MAX}) EXPECT_EQ(Rastiq_ReadFile(stale, &byte, 1), 0);
}

TEST(KernelFile, AFullDiskShowsAtTheLatestOnClosing) {
    const int file = create(u"/dev/full");
    // The three bytes go into the buffer, so the write succeeds; the device refuses them when
    // closing empties the buffer.
    EXPECT_EQ(Rastiq_WriteFile(file, "abc", 3), 3);
    EXPECT_EQ(Rastiq_CloseFile(file), RASTIQ_WRITE_FAILED);
}

TEST(KernelFile, ShortWritesAreContinuedAndAFailureSticks) {
    MemoryFile memory;
    // The first 70,000 bytes fit under the limit, in pieces of at most 1000. The second block hits
    // it after about 30,000 more.
    memory.failsAt = 100'000;
    const std::string block(70'000, 'x');
    const int file = create(u"any");
    EXPECT_EQ(Rastiq_WriteFile(file, block.data(), 70'000), 70'000);
    EXPECT_LT(Rastiq_WriteFile(file, block.data(), 70'000), 70'000);
    // The memory would accept bytes again, but a file that has failed once must go on refusing
    // them, or it would have a hole.
    memory.failsAt = SIZE_MAX;
    EXPECT_EQ(Rastiq_WriteFile(file, "x", 1), 0);
    EXPECT_EQ(Rastiq_CloseFile(file), RASTIQ_WRITE_FAILED);
}

TEST(KernelFile, KeepsItsRoutinesAndItsBufferWhenTheRedirectionEnds) {
    MemoryFile memory;
    memory.bytes = "abcdef";
    EXPECT_TRUE(Rastiq_IsIoRedirected());
    const int file = openForReading(u"any");
    Rastiq_ExchangeIoFunctions(&memory.io);
    EXPECT_FALSE(Rastiq_IsIoRedirected());
    char text[4] = {};
    // Reads a and skips two, reads d and stays, reads e and steps back, then reads e again: adee.
    // The six bytes come in a single call, and the seek routine would fail, so the moves must stay
    // in the buffer.
    for (char& byte : text) {
        Rastiq_ReadFile(file, &byte, 1);
        EXPECT_EQ(Rastiq_SeekFile(file, byte == 'a' ? 2 : -1 + (byte == 'd'), RASTIQ_SEEK_CURRENT), 0);
    }
    EXPECT_EQ(std::string(text, 4), "adee");
    EXPECT_EQ(memory.reads, 1);
    Rastiq_CloseFile(file);
    // Puts the memory routines back for a moment, so that the swap in the destructor restores the
    // real ones.
    Rastiq_ExchangeIoFunctions(&memory.io);
}

TEST(KernelFile, CopiesRedirectedInputIntoAPrivateTemporaryFile) {
    char16_t name[RASTIQ_TEMP_NAME_LENGTH];
    ASSERT_EQ(Rastiq_MakeTempFileName(name, u"dwf"), RASTIQ_SUCCESS);
    const std::filesystem::path path = unicode::to_utf8(name);
    EXPECT_THAT(path.filename().string(), testing::StartsWith("dwf"));
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0600));

    MemoryFile memory;
    memory.bytes = std::string(100'000, 'x') + "end";
    // Every name is redirected now, yet the copy must end up in the real file: just the source
    // goes through the exchanged routines.
    EXPECT_EQ(Rastiq_CopyFile(u"any", name, 0), 1);
    EXPECT_TRUE(readFile(path) == memory.bytes);
    EXPECT_EQ(Rastiq_CopyFile(u"any", u"/dev/full", 0), 0);
    memory.failsAt = 5000;
    EXPECT_EQ(Rastiq_CopyFile(u"any", name, 0), 0);
    std::filesystem::remove(path);
    EXPECT_EQ(Rastiq_MakeTempFileName(name, std::u16string(255, 'x').c_str()), RASTIQ_OPEN_FAILED);
}

TEST(KernelMemory, RefusesSizesThatWrapAndKeepsABlockThatCannotGrow) {
    // The product wraps: with 64 bits, (2^63 + 1) x 2 leaves 2, and a block of two bytes would be
    // handed out for a huge request.
    EXPECT_EQ(Rastiq_AllocMemory(SIZE_MAX / 2 + 2, 2, 0, ""), nullptr);
    void* block = Rastiq_AllocMemory(2, 2, 0, "");
    // On failure the old block stays valid and still belongs to the caller, so it is checked and
    // used again below.
    EXPECT_EQ(Rastiq_ReallocMemory(block, SIZE_MAX, 0, ""), nullptr);
    EXPECT_EQ(std::memcmp(block, "\0\0\0", 4), 0);
    // A size of 0 still gives a block, which has to be freed like others.
    block = Rastiq_ReallocMemory(block, 0, 0, "");
    EXPECT_NE(block, nullptr);
    Rastiq_FreeMemory(block, 0, "");
}

}  // namespace

/*
 * Checks file descriptors, the streams attached to them and temporary files against the real file
 * system. The parameterized tests run twice, once for each kind of descriptor that make() builds,
 * and state the few results in which the two differ. A descriptor has to be opened before a stream
 * can work on it. Files live in a Scratch folder, apart from the temporary files, which choose
 * their own place, and some device files of the system.
 */
#include "dwfcore/File.h"

#include <fcntl.h>
#include <gtest/gtest.h>

#include "dwfcore/BufferStream.h"
#include "dwfcore/TempFile.h"
#include "tests/core/stream_support.h"
#include "tests/support/scratch.h"

namespace {

using namespace DWFCore;
using namespace stream_support;
using namespace testing_support;
namespace fs = std::filesystem;

// Runs with the buffered descriptor (true) and with the unbuffered one.
struct FileDescriptors : testing::TestWithParam<bool> {
    // Returns the descriptor unopened, so tests can check open() itself. The mode wb empties an
    // existing file and O_CREAT alone does not, so writing tests should use a name that is new.
    static std::unique_ptr<DWFFileDescriptor> make(const DWFFile& file, bool writing = false) {
        if (GetParam()) return std::make_unique<DWFStreamFileDescriptor>(file, writing ? u"wb" : u"rb");
        return std::make_unique<DWFStandardFileDescriptor>(file, writing ? O_WRONLY | O_CREAT : O_RDONLY);
    }

    Scratch scratch;
};
INSTANTIATE_TEST_SUITE_P(BufferedOrNot, FileDescriptors, testing::Bool());

// The character takes two units in UTF-16 and four bytes in UTF-8. Converting the two units
// separately would give a different file name.
TEST_P(FileDescriptors, WriteUnderANameOutsideTheBasicPlane) {
    const auto file = make(DWFString(scratch.path().string()) + u"/\U0001F4D0", true);
    file->open();
    DWFFileOutputStream stream;
    stream.attach(file.get(), false);
    writeAll(stream, "plan");
    // The file is read while the descriptor is still open, so buffered bytes have to be pushed out
    // first.
    stream.flush();
    EXPECT_EQ(readFile(scratch / "\xF0\x9F\x93\x90"), "plan");
}

TEST_P(FileDescriptors, KeepAStreamsCountInStepWithEverySeek) {
    const auto file = make(fileAt(writeFile(scratch / "f", noise(100))));
    file->open();
    DWFFileInputStream stream;
    EXPECT_EQ(stream.attach(file.get(), false), 100u);
    EXPECT_EQ(readSome(stream, 30), noise(100).substr(0, 30));
    EXPECT_EQ(stream.available(), 70u);
    // The buffered descriptor returns the position before the seek, 30, and the unbuffered one the
    // new position. The bytes left are 90 in both cases.
    EXPECT_EQ(stream.seek(SEEK_SET, 10), GetParam() ? 30 : 10);
    EXPECT_EQ(stream.available(), 90u);
    stream.seek(SEEK_CUR, 5);
    EXPECT_EQ(stream.available(), 85u);
    stream.seek(SEEK_END, -4);
    EXPECT_EQ(stream.available(), 4u);
    // A position behind the end is allowed. The count of bytes left stops at 0 and does not wrap
    // round.
    stream.seek(SEEK_SET, 1000);
    EXPECT_EQ(stream.available(), 0u);
    EXPECT_EQ(readSome(stream, 1), "");
    EXPECT_FAILURE(stream.seek(SEEK_SET, -1), GetParam() ? "DWFIOException: Failed to seek" : "");
}

TEST_P(FileDescriptors, AreOpenOnlyBetweenOpenAndClose) {
    const auto file = make(fileAt(writeFile(scratch / "f", "")));
    // The second round shows that a closed descriptor can be opened again. Closing twice does no
    // harm.
    for (int round = 0; round < 2; ++round) {
        EXPECT_FAILURE(file->size(), "DWFIOException: No file currently open");
        file->open();
        EXPECT_FAILURE(file->open(), "DWFIOException: File already open");
        EXPECT_EQ(file->size(), 0u);
        file->close();
        file->close();
    }
}

TEST_P(FileDescriptors, ReportWhatTheSystemRefuses) {
    EXPECT_FAILURE(make(fileAt(scratch / "missing"))->open(), "DWFIOException: Failed to open file");
    // The explicit length of 14 keeps the zero inside the name. Cut at the zero, it would name
    // /dev/null and open without complaint.
    EXPECT_FAILURE(make(DWFString(std::u16string(u"/dev/null\0.dwf", 14)))->open(),
                   "DWFIOException: Failed to open file");

    const auto folder = make(fileAt(scratch.path()));
    // A folder can be opened for reading; the system refuses only when bytes are asked for.
    folder->open();
    char byte;
    EXPECT_FAILURE(folder->read(&byte, 1), "DWFIOException: File read error");

    const auto full = make("/dev/full", true);
    full->open();
    // Writing to /dev/full fails for lack of space. The buffered descriptor may hold the byte
    // until it is closed, so the error is allowed to come from either call.
    EXPECT_FAILURE((full->write("a", 1), full->close()), "DWFIOException: File write error");
}

TEST(FileStreams, NeedADescriptorAndNameTheOperationThatLackedIt) {
    DWFFileInputStream input;
    EXPECT_FAILURE(input.attach(nullptr, false), "DWFInvalidArgumentException: No file provided");
    try {
        input.available();
        ADD_FAILURE();
    } catch (const DWFInvalidArgumentException& failure) {
        EXPECT_STREQ(failure.what(), "No file currently attached");
        EXPECT_STREQ(failure.function(), "DWFCore::DWFFileInputStream::available");
    }
}

TEST(FileStreams, KnowTheirFileUnderEveryNameAndThroughFilters) {
    const Scratch scratch;
    // The question has to pass through the buffering stream to the file stream inside it.
    DWFBufferInputStream stream(DWFFileInputStream::Open(fileAt(writeFile(scratch / "f", "x"))).release(), true);
    fs::create_hard_link(scratch / "f", scratch / "hard");
    fs::create_symlink("f", scratch / "soft");
    EXPECT_TRUE(stream.readsFrom(fileAt(scratch / "hard")));
    EXPECT_TRUE(stream.readsFrom(fileAt(scratch / "soft")));
    // Equal content is not enough: the twin is another file. A name that does not exist gives
    // false, not an exception.
    EXPECT_FALSE(stream.readsFrom(fileAt(writeFile(scratch / "twin", "x"))));
    EXPECT_FALSE(stream.readsFrom(fileAt(scratch / "missing")));
}

TEST(TempFile, IsWrittenOnceAndReadByStreamsThatMayOutliveIt) {
    std::unique_ptr<DWFTempFile> file(DWFTempFile::Create(u"_test_", true));
    const fs::path path = file->file().name().utf8();
    EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    writeAll(*file->getOutputStream(), "content");

    // Each stream reads from the start, whatever the other has read. Once they have been handed
    // out, the file can no longer be written.
    const std::unique_ptr<DWFInputStream> first(file->getInputStream()), second(file->getInputStream());
    EXPECT_FAILURE(file->getOutputStream(), "DWFIOException: No valid output stream is available");
    // Deletes the file's name. The streams can go on because the system keeps the content for as
    // long as a file is open.
    file.reset();
    EXPECT_FALSE(fs::exists(path));
    EXPECT_EQ(readAll(*first), "content");
    EXPECT_EQ(readAll(*second), "content");
}

TEST(TempFile, MayLoseItsNameBeforeItIsWritten) {
    std::unique_ptr<DWFTempFile> file(DWFTempFile::Create(u"_test_", true));
    // From here on the content can be reached only through the object, which must still be able to
    // hand out streams for writing and then reading.
    file->hide();
    EXPECT_FALSE(fs::exists(file->file().name().utf8()));
    writeAll(*file->getOutputStream(), "content");
    const std::unique_ptr<DWFInputStream> stream(file->getInputStream());
    file.reset();
    EXPECT_EQ(readAll(*stream), "content");
}

TEST(TempFile, StaysInTheFolderThatTheEnvironmentNames) {
    const Scratch scratch;
    setenv("TMP", scratch.path().c_str(), 1);
    // The slash in the prefix must not lead out of the folder. The false asks for the file to stay
    // after the object is gone.
    std::unique_ptr<DWFTempFile> file(DWFTempFile::Create(u"../kept", false));
    // Points to another folder after the file was made. The path must not be worked out again from
    // this value.
    setenv("TMP", scratch.path().parent_path().c_str(), 1);

    const fs::path path = file->file().name().utf8();
    EXPECT_EQ(path.parent_path(), scratch.path());
    writeAll(*file->getOutputStream(), "content");
    file.reset();
    EXPECT_EQ(readFile(path), "content");
}

}  // namespace

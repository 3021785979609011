/*
 * Checks zip writing and reading at two levels: the zipLocal_ and unzLocal_ functions, which
 * report result codes, and DWFZipFileDescriptor with its streams, which throw. Helpers build an
 * archive in memory from a map of names to contents; a test may then forge header fields or single
 * bytes in that string and open it again to see what the reader makes of it. The ZipOnDisk tests
 * work in a scratch directory and run the unzip, zip and python3 commands there, so that agreement
 * with other programs is tested and not just agreement with our own code.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <thread>

#include "dwfcore/Budget.h"
#include "dwfcore/BufferStream.h"
#include "dwfcore/OutputBufferDescriptor.h"
#include "dwfcore/limits.h"
#include "dwfcore/zip/Crypt.h"
#include "dwfcore/zip/FileDescriptor.h"
#include "dwfcore/zip/Writer.h"
#include "tests/core/stream_support.h"
#include "tests/support/scratch.h"

namespace {

using namespace DWFCore;
using namespace stream_support;
using namespace testing_support;
using testing::HasSubstr;

using Entries = std::map<std::string, std::string>;
using Zip = DWFZipFileDescriptor;

const std::string kBadPassword = "DWFInvalidPasswordException: Bad password provided";
const std::string kDamaged = "DWFIOException: Internal zip library error occured";
const std::string kWriteError = "DWFIOException: File write error";

// Empty, small, and larger than any buffer on the way.
Entries sampleEntries() {
    // The last name starts with a four-byte UTF-8 character, which becomes a surrogate pair in
    // UTF-16. The map keeps the entries sorted by name, so they are written in that order too.
    return {{"empty", ""},
            {"folder/text.xml", noise(150000, 4)},
            {"noise.bin", noise(150000)},
            {"\xF0\x9F\x93\x90.w2d", "(W2D V06.00)"}};
}

zipLocal_EntryOptions with(int method, const char* password = "") {
    zipLocal_EntryOptions options;
    options.method = method;
    options.password = password;
    return options;
}

// The first failure, as the closing call reports it.
int writeArchive(DWFFileDescriptor& target, const Entries& entries, const zipLocal_EntryOptions& options) {
    // The results of opening and writing entries are dropped on purpose, since a failure has to
    // stick until the closing call returns it. No entry is closed by hand: the next open or the
    // archive's close follows directly on the write.
    zipLocal_Archive* const archive = zipLocal_OpenArchive(&target, false);
    for (const auto& [name, content] : entries) {
        zipLocal_OpenEntry(archive, name, options);
        zipLocal_WriteEntry(archive, content.data(), content.size());
    }
    return zipLocal_CloseArchive(archive);
}

std::string archiveOf(const Entries& entries, const zipLocal_EntryOptions& options = {}) {
    DWFStreamOutputBufferDescriptor memory(1024);
    EXPECT_EQ(writeArchive(memory, entries, options), eZipOk);
    // The view belongs to the descriptor, which ends with this function, so the bytes are copied
    // out.
    return std::string(memory.view());
}

std::unique_ptr<DWFUnzippingInputStream> entryOf(Zip& zip, const DWFString& name, const DWFString& password = {}) {
    return std::unique_ptr<DWFUnzippingInputStream>(zip.unzip(name, password));
}

// Passing false for plain puts the marker DWF\x80 behind the entry's name. Together with a
// password, it makes the keys depend on the name as well, and unzip can then no longer read the
// entry.
std::unique_ptr<DWFOutputStream> newEntry(Zip& zip, const DWFString& name, int level = 9,
                                          const DWFString& password = {}, bool plain = true) {
    return std::unique_ptr<DWFOutputStream>(zip.zip(name, level, password, plain));
}

// An archive in memory, open for reading.
struct Opened {
    // Opening happens in the constructor, so a refused archive shows up as an exception from
    // Opened itself. That is why tests can write EXPECT_FAILURE(Opened{bytes}, ...).
    explicit Opened(std::string bytes) : stream(std::move(bytes)) { zip.open(); }
    std::string read(const DWFString& name, const DWFString& password = {}) {
        return readAll(*entryOf(zip, name, password));
    }

    // The stream must stay declared before the descriptor: members are built in this order and
    // destroyed in reverse, and the descriptor holds a pointer to the stream.
    DWFBufferInputStream stream;
    Zip zip{&stream};
};

// The first record of that kind, to be looked at or forged.
template <class Record>
Record& recordIn(std::string& archive) {
    // The record is found by searching for its four signature bytes, so the same bytes in earlier
    // entry data would be taken for it. If there is no match, at() throws on npos. The reference
    // points into the string and is lost once the string reallocates.
    const uint32_t signature = Record::kSignature;
    return *reinterpret_cast<Record*>(&archive.at(archive.find(reinterpret_cast<const char*>(&signature), 0, 4)));
}

// Both headers of the first entry get the same change, because an entry whose local and central
// headers disagree is refused before its data is ever looked at.
void claimTotals(std::string& archive, void (*change)(ZipTotals&)) {
    change(recordIn<ZipLocalHeader>(archive).entry.totals);
    change(recordIn<ZipCentralRecord>(archive).entry.totals);
}

struct ZipOnDisk : testing::Test {
    CommandResult run(const std::string& command) {
        return runCommand("cd " + shellWord(scratch.path()) + " && " + command);
    }

    Scratch scratch;
    const DWFFile file = fileAt(scratch / "a.zip");
};

TEST_F(ZipOnDisk, UnzipAcceptsWhatWeWrite) {
    // The flags are sums of zip's bits: 1 for encrypted, 2 and 4 for the deflate effort, 8 for
    // sizes that follow the data. Level 9 with a password thus gives 1 + 2 + 8 = 11, and level 1
    // gives 2 + 4 = 6.
    const struct {
        int level;
        const char* password;
        uint16_t flags;
    } cases[] = {{-1, "", 0}, {0, "", 0}, {1, "", 6}, {2, "", 4}, {8, "", 2}, {9, "", 2}, {9, "secret", 11}};
    for (const auto& [level, password, flags] : cases) {
        SCOPED_TRACE(level);
        Zip zip(file, level);
        zip.open();
        std::string all;
        for (const auto& [name, content] : sampleEntries()) {
            writeAll(*newEntry(zip, name, level, password), content);
            all += content;
        }
        zip.close();

        const CommandResult tested = run("unzip -P secret -t a.zip");
        EXPECT_EQ(tested.status, 0) << tested.output;
        // unzip -p prints the contents in archive order, which is the map's order, so they can be
        // compared with the plain concatenation.
        EXPECT_TRUE(run("unzip -P secret -p a.zip").output == all);
        std::string bytes = readFile(scratch / "a.zip");
        // The unary plus hands the matcher a copy. It takes its arguments by reference, and a
        // record inside the string may lie at any address, aligned or not.
        EXPECT_EQ(+recordIn<ZipLocalHeader>(bytes).entry.flags, flags);
    }
}

TEST_F(ZipOnDisk, OtherProgramsReadNamesOutsideASCII) {
    Zip zip(file, 9);
    zip.open();
    for (const char* name : {"plan.png", "Grundriß.png"}) writeAll(*newEntry(zip, name, 9, ""), "text");
    zip.close();
    const std::string python =
        "python3 -c \"import zipfile\nfor e in zipfile.ZipFile('a.zip').infolist():"
        " print(ascii(e.filename), e.flag_bits)\"";
    // 2050 is 2048 + 2: the bit that declares a UTF-8 name, plus the effort bit. The pure ASCII
    // name goes without the 2048.
    EXPECT_EQ(run(python).output, "'plan.png' 2\n'Grundri\\xdf.png' 2050\n");
}

TEST_F(ZipOnDisk, UnzipAcceptsStoredEntriesAndAnUnusedKeyMarker) {
    writeFile(scratch / "stored.zip", archiveOf(sampleEntries(), with(eZipStored, "secret")));
    EXPECT_EQ(run("unzip -P secret -t stored.zip").status, 0);

    Zip zip(file, 9);
    zip.open();
    // No password is given but the marker is requested, so the entry carries a marker that has no
    // key to change. unzip must read it as an ordinary entry.
    writeAll(*newEntry(zip, u"a", 9, u"", false), "text");
    zip.close();
    const CommandResult tested = run("unzip -t a.zip");
    EXPECT_EQ(tested.status, 0) << tested.output;
}

TEST_F(ZipOnDisk, WeReadWhatOtherProgramsWrite) {
    for (const auto& [name, content] : sampleEntries()) writeFile(scratch / "in" / name, content);
    // A comment of 65513 bytes and the 22-byte end record make 65535 bytes, so the record starts
    // that far from the end of the file and the search for it has to reach back all the way.
    const std::string python =
        "python3 -c \"import glob, sys, zipfile\nwith zipfile.ZipFile(sys.stdout.buffer, 'w', 8) as z:"
        " z.comment = b'c' * 65513; [z.write(n) for n in glob.glob('**', recursive=True)]\"";
    // The 12 bytes in front shift the whole archive, so the offsets recorded in it are 12 too
    // small. Both this form and the one corrected by zip -A must open.
    const std::string header =
        "printf '(DWF V06.00)' > ../a.zip && zip -r ../plain.zip . && cat ../plain.zip >> ../a.zip";
    // Piping through cat gives the writing program an output it cannot seek in, so it has to put
    // the sizes after the data instead of going back to fill in the header.
    for (const std::string& command : std::vector<std::string>{
             "zip -r ../a.zip .", "zip -r -0 ../a.zip .", "zip -r -P secret ../a.zip .",
             "zip -r -0 -P secret ../a.zip .", "zip -r - . | cat > ../a.zip", header, header + " && zip -A ../a.zip",
             python + " > ../a.zip", python + " | cat > ../a.zip"}) {
        SCOPED_TRACE(command);
        // Old archives are removed first because zip would otherwise update an existing a.zip, and
        // entries of the previous command would remain in it.
        const CommandResult made = run("rm -f *.zip && cd in && " + command);
        ASSERT_EQ(made.status, 0) << made.output;
        Zip zip(file, Zip::eUnzip);
        zip.open();
        for (const auto& [name, content] : sampleEntries()) {
            const auto entry = entryOf(zip, name, u"secret");
            EXPECT_EQ(entry->available(), content.size());
            EXPECT_TRUE(readInPieces(*entry, 5000) == content) << name;
        }
    }
}

TEST_F(ZipOnDisk, OneIndexServesEntriesThatAreReadSideBySide) {
    const Entries entries = sampleEntries();
    writeFile(scratch / "a.zip", "(DWF V06.00)" + archiveOf(entries, with(eZipDeflated, "secret")));
    unzLocal_EntryIndex index;
    Zip first(file, Zip::eUnzip);
    first.openIndexed(&index);
    EXPECT_TRUE(entryOf(first, u"empty")->readsFrom(file));
    // With the name gone, the descriptors opened below cannot open the file by its path. They
    // depend on what the first one has left behind.
    std::filesystem::remove(scratch / "a.zip");

    std::vector<std::jthread> readers;
    for (const auto& [name, content] : entries) {
        // This descriptor ends with the loop's pass while its reader may still be running, so an
        // entry stream must be able to outlive the descriptor it came from. Closing the first
        // descriptor and freeing the index below test the same, since the threads are joined only
        // when the vector is destroyed.
        Zip later(file, Zip::eUnzip);
        later.openIndexed(&index);
        for (Zip* zip : {&first, &later}) {
            readers.emplace_back([entry = entryOf(*zip, name, u"secret"), expected = content] {
                EXPECT_TRUE(readInPieces(*entry, 1000) == expected);
            });
        }
    }
    first.close();
    freeCountedList(index);
}

TEST(ZipReader, FindsNamesWhateverTheirSlashes) {
    // The two long names differ only in their 301st character, so a comparison that stops early
    // would return the wrong entry.
    const std::string longName(300, 'n');
    Opened archive(archiveOf({{"", "nameless"}, {"/a/b.xml", "b"}, {longName + "1", "1"}, {longName + "2", "2"}}));
    for (const char* name : {"a/b.xml", "//a/b.xml", "\\a\\b.xml"}) EXPECT_EQ(archive.read(name), "b");
    for (const char* name : {"A/b.xml", "a/b", "a/b.xml/", "b.xml", ""}) EXPECT_FALSE(archive.zip.locate(name)) << name;
    EXPECT_EQ(archive.read(longName + "2"), "2");
    // An entry written with an empty name is found under "-", while looking up the empty name
    // itself finds nothing.
    EXPECT_EQ(archive.read("-"), "nameless");
    EXPECT_FAILURE(archive.read("missing"), "DWFIOException: File not found in archive");
}

TEST(ZipReader, WalksTheDirectoryAndChecksTheCrcOnClosing) {
    // Months count from 0, and the year is given as years since 1900: 106 is read back as 2006.
    // The seconds are even because the DOS time format counts in steps of two.
    const zipLocal_FileInfo fileInfo{.date = {58, 59, 23, 31, 11, 106}, .externalAttributes = 7};
    zipLocal_EntryOptions options = with(eZipStored);
    options.fileInfo = &fileInfo;
    options.centralExtra = "extra";
    options.comment = u"comment";
    std::string bytes = archiveOf({{"a", "first"}, {"b", "second"}}, options);
    // Works because the entry is stored and its text appears as it is in the archive. The recorded
    // CRC still belongs to the old text.
    bytes[bytes.find("second")] = 'S';
    DWFBufferInputStream stream(bytes);
    unzLocal_Archive* const archive = unzLocal_OpenStream(&stream);

    EXPECT_EQ(unzLocal_NextEntry(archive), eZipOk);
    EXPECT_EQ(unzLocal_NextEntry(archive), eZipEndOfList);
    unzLocal_EntryInfo info;
    std::string name;
    EXPECT_EQ(unzLocal_GetEntryInfo(archive, info, &name), eZipOk);
    EXPECT_EQ(name, "b");
    EXPECT_EQ(+info.externalAttributes, 7u);
    EXPECT_THAT(info.date, testing::FieldsAre(58, 59, 23, 31, 11, 2006));

    for (const auto& [entry, size, closed] : {std::tuple(u"A", 5, eZipOk), {u"B", 6, eZipCrcMismatch}}) {
        char buffer[10];
        // Reading needs an open entry. The second pass checks this again after an entry has been
        // closed.
        EXPECT_EQ(unzLocal_ReadEntry(archive, buffer, 10), eZipBadArgument);
        EXPECT_EQ(unzLocal_FindEntry(archive, entry, eZipIgnoreCase), eZipOk);
        EXPECT_EQ(unzLocal_OpenEntry(archive, {}, entry), eZipOk);
        EXPECT_EQ(unzLocal_ReadEntry(archive, buffer, 10), size);
        EXPECT_EQ(unzLocal_EntryOffset(archive), size);
        EXPECT_EQ(unzLocal_CloseEntry(archive), closed);
    }
    unzLocal_CloseArchive(archive);
    // The descriptor's stream hands out the changed text without a failure, unlike
    // unzLocal_CloseEntry above, which reports the mismatch.
    EXPECT_EQ(Opened(bytes).read("b"), "Second");
}

TEST(ZipReader, RefusesWhatIsNoArchive) {
    const std::string bad = "DWFInvalidTypeException: Bad zip file";
    const std::string unreadable = "DWFIOException: Failed to open zip archive for unzipping";
    const std::string sound = archiveOf({{"a", "text"}});
    std::string hugeDirectory = sound;
    recordIn<ZipEndRecord>(hugeDirectory).directorySize = 0xFFFFFFFF;

    EXPECT_FAILURE(Opened{""}, unreadable);
    // With its last byte missing the end record is incomplete. The 40 bytes in the next case stop
    // before that record begins, which gives the other message.
    EXPECT_FAILURE(Opened{sound.substr(0, sound.size() - 1)}, unreadable);
    EXPECT_FAILURE(Opened{sound.substr(0, 40)}, bad);
    // One byte more than the longest comment accepted from another program: 65514 + 22 = 65536.
    EXPECT_FAILURE(Opened{sound + std::string(65514, ' ')}, bad);
    EXPECT_FAILURE(Opened{hugeDirectory}, bad);
}

TEST(ZipReader, RefusesAnEntryWhoseTwoHeadersDisagree) {
    // These are the local header's signature, method, CRC, compressed size, uncompressed size and
    // name length. Flipping the bit of value 8 in the method turns deflated into stored or the
    // reverse; the central record keeps the old value each time.
    for (const size_t offset : {0, 8, 14, 18, 22, 26}) {
        std::string bytes = archiveOf({{"a", "text"}});
        bytes[offset] ^= 8;
        EXPECT_FAILURE(Opened(bytes).read("a"), "DWFIOException: Failed to open archived file") << offset;
    }
}

TEST(ZipReader, AnEntryEndsWithItsDataWhateverSizeItClaims) {
    for (const int method : {eZipStored, eZipDeflated}) {
        std::string bytes = archiveOf({{"a", "text"}}, with(method));
        claimTotals(bytes, [](ZipTotals& totals) { totals.uncompressedSize = 0xFFFFFFF0; });
        Opened archive(bytes);
        const auto entry = entryOf(archive.zip, u"a");
        EXPECT_EQ(readAll(*entry), "text");
        EXPECT_EQ(entry->available(), 0u);

        // The opened archive has its own copy of the bytes, so this second claim affects only the
        // one opened next. A size that is too small cuts the text: 2 leaves "te".
        claimTotals(bytes, [](ZipTotals& totals) { totals.uncompressedSize = 2; });
        EXPECT_EQ(Opened(bytes).read("a"), "te");
    }
}

TEST(ZipReader, BytesThatTheFileLacksAreAFailure) {
    std::string stored = archiveOf({{"a", "text"}}, with(eZipStored));
    claimTotals(stored, [](ZipTotals& totals) { totals.compressedSize = totals.uncompressedSize = 0xFFFFFFF0; });
    EXPECT_FAILURE(Opened(stored).read("a"), kDamaged);

    std::string deflated = archiveOf({{"a", noise(1000, 4)}});
    claimTotals(deflated, [](ZipTotals& totals) { totals.compressedSize -= 10; });
    EXPECT_FAILURE(Opened(deflated).read("a"), kDamaged);

    std::string encrypted = archiveOf({{"a", "text"}}, with(eZipStored, "secret"));
    // An encrypted entry starts with a 12-byte header, so a claim of 11 bytes cannot even hold
    // that, and the failure comes on opening rather than on reading.
    claimTotals(encrypted, [](ZipTotals& totals) { totals.compressedSize = 11; });
    EXPECT_FAILURE(Opened(encrypted).read("a", "secret"), "DWFIOException: Failed to open archived file");
}

TEST(ZipReader, SurvivesEveryCutAndEveryChangedByte) {
    const Entries entries = {{"a", noise(60, 3)}, {"b", "second"}};
    for (const auto& options : {with(eZipStored), with(eZipDeflated), with(eZipDeflated, "secret")}) {
        const std::string sound = archiveOf(entries, options);
        for (size_t at = 0; at < sound.size(); ++at) {
            EXPECT_THROW(Opened{sound.substr(0, at)}, DWFException) << at;
            for (const int mask : {0x01, 0x80, 0xFF}) {
                std::string changed = sound;
                changed[at] = char(changed[at] ^ mask);
                for (const auto& entry : entries) {
                    // Either outcome is accepted, a failure or some bytes, because not every
                    // changed byte matters to the reader. What is bounded is the amount: no more
                    // bytes may come out than the archive holds.
                    failureOf([&] { EXPECT_LE(Opened(changed).read(entry.first, "secret").size(), sound.size()); });
                }
            }
        }
    }
}

TEST(ZipReader, AWrongPasswordIsNamedAsSuch) {
    for (const int method : {eZipStored, eZipDeflated}) {
        Opened archive(archiveOf({{"a", noise(500, 4)}}, with(method, "secret")));
        int named = 0;
        for (int guess = 0; guess < 2000; ++guess) {
            const std::string failure = failureOf([&] { archive.read("a", std::to_string(guess)); });
            EXPECT_NE(failure, "");
            named += failure == kBadPassword;
        }
        // One guess in 128 passes the header's check by chance, and its noise may then look like damaged deflate data.
        EXPECT_GE(named, method == eZipStored ? 2000 : 1950);
    }
}

TEST_F(ZipOnDisk, AnArchiveInTheExtensionFor64BitsIsRefused) {
    ASSERT_EQ(run("echo text >a && zip -q -fz a.zip a").status, 0);
    std::string bytes = readFile(scratch / "a.zip");
    // As a program writes it that fills in the old fields too.
    recordIn<ZipEndRecord>(bytes).directoryOffset = bytes.find("PK\1\2");
    // The old offset field now points at the real directory, so the refusal cannot depend on
    // finding a filler value there.
    EXPECT_FAILURE(Opened{bytes}, "DWFInvalidTypeException: Bad zip file");
}

TEST(ZipReader, SmallReadsOfAStoredEntryShareTheirFetches) {
    struct Counting : DWFBufferInputStream {
        using DWFBufferInputStream::DWFBufferInputStream;
        // Counts the calls that reach the underlying stream, those made while opening the archive
        // included.
        size_t read(void* buffer, size_t count) override { return ++reads, DWFBufferInputStream::read(buffer, count); }
        int reads = 0;
    };
    const std::string content = noise(200000);
    for (const size_t piece : {7, 65535, 70000}) {
        Counting bytes(archiveOf({{"a", content}}, with(eZipStored, "secret")));
        Zip zip(&bytes);
        zip.open();
        const auto entry = entryOf(zip, "a", "secret");
        // Reading 3 bytes first puts the later pieces out of step with the start of the data.
        const std::string first = readSome(*entry, 3);
        EXPECT_TRUE(first + readInPieces(*entry, piece) == content);
        // In pieces of 7 bytes the content takes more than 28000 reads, so fewer than 20 calls are
        // possible only if a fetch serves many of them.
        EXPECT_LT(bytes.reads, 20);
    }
}

TEST(ZipReader, DeflateDataThatYieldsNothingIsPaidFor) {
    std::string blocks;
    // Each five bytes are an empty deflate block that is not the last: a zero header, length 0 and
    // its complement 0xFFFF. The length is passed because the literal contains zero bytes. The
    // final block appended below holds the single byte "x".
    for (int i = 0; i < 1000; ++i) blocks.append("\0\0\0\xFF\xFF", 5);
    std::string bytes = archiveOf({{"a", blocks.append("\1\1\0\xFE\xFF"
                                                       "x",
                                                       6)},
                                   {"b", noise(5000)}},
                                  with(eZipStored));
    // The blocks were written as stored so that they went in unchanged. Only now do both headers
    // call them deflated.
    recordIn<ZipLocalHeader>(bytes).entry.method = recordIn<ZipCentralRecord>(bytes).entry.method = eZipDeflated;
    Opened archive(bytes);
    const auto budget = entryOf(archive.zip, "b")->budget();
    archive.read("b");
    // Taking 0 shows what is left of the budget. Reading the stored entry costs nothing, whereas
    // the 5006 bytes of "a" must cost more than 5000 although they yield one byte.
    EXPECT_EQ(budget->take(0), budget->total());
    EXPECT_EQ(archive.read("a"), "x");
    EXPECT_LT(budget->take(0), budget->total() - 5000);
}

TEST(ZipReader, TheRightPasswordNeedsNoCheckByte) {
    std::string bytes = archiveOf({{"a", "text"}}, with(eZipDeflated, "secret"));
    // Changes the time in the central record only. A check byte compared with that time no longer
    // fits, yet the right password must still open the entry.
    recordIn<ZipCentralRecord>(bytes).entry.dosDateTime ^= 0xFFFF;
    EXPECT_EQ(Opened(bytes).read("a", "secret"), "text");
}

TEST(ZipCrypt, EntryKeysComeFromThePasswordAndTheRepeatedName) {
    // With an empty name and no marker, the keys come from the given text alone. Each expectation
    // below can therefore spell out the full text that a marked entry is keyed with.
    const auto keysOf = [](std::string_view password) { return zipCrypt_KeysForEntry("", password, ""); };
    const std::string name30(30, 'n');
    EXPECT_EQ(keysOf(""), zipCrypt_Keys());
    // The name is repeated whole until password and name exceed 32 bytes: 2 + 10 gives 12, 22, 32
    // and then 42. The password is XORed into the start of the second copy, where '0' ^ 'a' is 'Q'
    // and '1' ^ 'b' is 'S'.
    EXPECT_EQ(zipCrypt_KeysForEntry("0123456789", "ab", "DWF\x80"),
              keysOf("ab0123456789QS2345678901234567890123456789"));
    // 2 + 30 is exactly 32, so a second copy follows, starting with 'n' ^ 'A' = '/' and 'n' ^ 'B'
    // = ','. One more password character makes 33, and the name stays single.
    EXPECT_EQ(zipCrypt_KeysForEntry(name30, "AB", "DWF\xFF"), keysOf("AB" + name30 + "/," + name30.substr(2)));
    EXPECT_EQ(zipCrypt_KeysForEntry(name30, "ABC", "DWF\x80"), keysOf("ABC" + name30));
    EXPECT_EQ(zipCrypt_KeysForEntry("name", "no", "DWF\x80"), keysOf("noname"));  // 'n' ^ 'n' ends the key
    // The marker's fourth byte needs its high bit: 0x80 and 0xFF count, 0x7F does not.
    EXPECT_EQ(zipCrypt_KeysForEntry("name", "ab", "DWF\x7F"), keysOf("ab"));
    EXPECT_EQ(zipCrypt_KeysForEntry("name", "", "DWF\x80"), keysOf(""));
}

TEST_F(ZipOnDisk, AMarkedEntryIsKeyedByItsNameAndTheFirstEntryGivesTheState) {
    Zip writing(file, 9);
    writing.open();
    writeAll(*newEntry(writing, u"marked", 9, u"secret", false), "text");
    writeAll(*newEntry(writing, u"plain"), "text");
    writing.close();
    EXPECT_THAT(readFile(scratch / "a.zip"), HasSubstr("markedDWF\x80"));
    EXPECT_NE(run("unzip -P secret -t a.zip marked").status, 0);

    Zip zip(file, Zip::eUnzip);
    zip.open();
    EXPECT_FALSE(zip.locate(u"missing"));
    EXPECT_EQ(zip.archiveState(), Zip::eUnknown);
    EXPECT_TRUE(zip.locate(u"plain"));
    // The state is that of the first entry, "marked", although the entry just located has no
    // password. A lookup that fails leaves it unknown.
    EXPECT_EQ(zip.archiveState(), Zip::eEncrypted);
    EXPECT_EQ(readAll(*entryOf(zip, u"marked", u"secret")), "text");
}

TEST(ZipWriter, MovesOnAFirstTimeThatWouldHideAPackage) {
    // The second entry keeps the given time. Only the first moves on, by one, and only for some
    // values: 0x5352 stays as it is.
    for (const auto& [given, first] : {std::pair(0x1253u, 0x1254u), {0x12B0u, 0x12B1u}, {0x5352u, 0x5352u}}) {
        const zipLocal_FileInfo info{.dosDateTime = given, .date = {}};
        zipLocal_EntryOptions options;
        options.fileInfo = &info;
        std::string bytes = archiveOf({{"a", ""}, {"b", ""}}, options);
        EXPECT_EQ(+recordIn<ZipLocalHeader>(bytes).entry.dosDateTime, first);
        EXPECT_EQ(+recordIn<ZipCentralRecord>(bytes).entry.dosDateTime, first);
        // Without its first byte the first local signature no longer matches, so the next search
        // finds the second entry's header.
        bytes.erase(0, 1);
        EXPECT_EQ(+recordIn<ZipLocalHeader>(bytes).entry.dosDateTime, given);
    }
}

TEST(ZipWriter, AFullDiskIsReportedOnClosingEvenIfOnlyADestructorMetIt) {
    for (const size_t entries : {0, 1, 2}) {
        // On Linux this device opens normally and fails each write for lack of space. 10000 bytes
        // do not fail while being written, so the error first appears when the entry stream is
        // destroyed, and it must be kept for the next open or the close.
        Zip zip("/dev/full", 9);
        zip.open();
        if (entries > 0) writeAll(*newEntry(zip, u"small"), noise(10000));
        if (entries > 1) {
            EXPECT_FAILURE(newEntry(zip, u"next"), kWriteError);
        }
        EXPECT_FAILURE(zip.close(), kWriteError);
    }
    Zip neverClosed("/dev/full", 9);
    neverClosed.open();
    // This much data fails during the write itself. The descriptor is then destroyed without a
    // close, which must not throw.
    EXPECT_FAILURE(writeAll(*newEntry(neverClosed, u"large"), noise(200000)), kWriteError);
}

TEST(ZipWriter, AnyShortWriteSpoilsTheArchive) {
    struct FailsOnce : DWFStreamOutputBufferDescriptor {
        explicit FailsOnce(int call) : DWFStreamOutputBufferDescriptor(1), callsLeft(call) {}
        size_t write(const void* buffer, size_t bytes) override {
            // Writes one byte less on the chosen call and works normally otherwise. The counter
            // falls below 0 exactly when that call has been reached.
            return DWFStreamOutputBufferDescriptor::write(buffer, bytes - (callsLeft-- == 0));
        }
        int callsLeft;
    };
    for (int call = 0;; ++call) {
        FailsOnce target(call);
        const int result = writeArchive(target, {{"a", "one"}, {"b", "two"}}, with(eZipDeflated, "secret"));
        const bool failed = target.callsLeft < 0;
        EXPECT_EQ(result, failed ? eZipShortTransfer : eZipOk) << call;
        // Each pass spoils the next write in turn. Once the number exceeds the writes an archive
        // takes, nothing fails, the result is eZipOk and the loop ends.
        if (!failed) break;
    }
}

TEST(ZipWriter, RefusesWhatTheFormatCannotCount) {
    DWFStreamOutputBufferDescriptor memory(1);
    zipLocal_Archive* const archive = zipLocal_OpenArchive(&memory, false);
    const zipLocal_FileInfo info{.dosDateTime = 1, .date = {}};
    zipLocal_EntryOptions options = with(eZipStored);
    options.fileInfo = &info;
    EXPECT_EQ(zipLocal_OpenEntry(archive, std::string(4097, 'n'), options), eZipBadArgument);
    int entries = 0;
    while (entries < 70000 && zipLocal_OpenEntry(archive, u"a", options) == eZipOk) ++entries;
    // The entry count is a 16-bit field, so the 65536th entry is refused, and closing reports it
    // as well. The bound of 70000 only keeps the loop from running on if that refusal never comes.
    EXPECT_EQ(entries, 65535);
    EXPECT_EQ(zipLocal_CloseArchive(archive), eZipTooLarge);

    struct NearlyFourGigabytes : DWFStreamOutputBufferDescriptor {
        using DWFStreamOutputBufferDescriptor::DWFStreamOutputBufferDescriptor;
        // Claims a start 200 bytes below the limit. One entry with a one-letter name and 100 bytes
        // takes 31 + 100 + 47 + 22 = 200 and just fits; 101 bytes do not.
        int64_t seek(int, int64_t) override { return limits::kMaxZipBytes - 200; }
    } large(1);
    EXPECT_EQ(writeArchive(large, {{"a", noise(100)}}, options), eZipOk);
    EXPECT_EQ(writeArchive(large, {{"a", noise(101)}}, options), eZipTooLarge);
}

TEST_F(ZipOnDisk, AZippingStreamTouchesOnlyItsOwnEntry) {
    auto zip = std::make_unique<Zip>(file, 9);
    zip->open();
    auto first = newEntry(*zip, u"first");
    writeAll(*first, "one ");
    const auto second = newEntry(*zip, u"second");
    EXPECT_FAILURE(writeAll(*first, "late"), "DWFIOException: No file open for zipping");
    // Destroying the outdated stream must not close the second entry, which is still being
    // written.
    first.reset();
    writeAll(*second, "two");
    // Destroying the descriptor has to finish the archive, open entry included, since unzip reads
    // it below. The stream left over must fail cleanly and not use the descriptor.
    zip.reset();
    EXPECT_FAILURE(writeAll(*second, "late"), "DWFIOException: No file open for zipping");
    EXPECT_EQ(run("unzip -p a.zip").output, "one two");
}

TEST(ZipDescriptor, GoesWithTheStreamThatOwnsItLast) {
    struct Watcher : DWFOwner {
        void notifyOwnableDeletion(DWFOwnable&) override { deleted = true; }
        bool deleted = false;
    } watcher;
    DWFBufferInputStream bytes(archiveOf({{"a", "text"}}));
    Zip* const zip = new Zip(&bytes);
    zip->open();
    zip->observe(watcher);
    auto formerOwner = entryOf(*zip, u"a"), owner = entryOf(*zip, u"a"), observer = entryOf(*zip, u"a");
    observer->attach(zip, false);
    // Ownership passes to the stream attached last, so destroying the former owner must leave the
    // descriptor alive.
    formerOwner->attach(zip, true);
    owner->attach(zip, true);

    formerOwner.reset();
    EXPECT_FALSE(watcher.deleted);
    owner.reset();
    EXPECT_TRUE(watcher.deleted);
    // Data of an entry already open can still be read after the descriptor is gone. Opening
    // another entry cannot work any more, and after that failed attempt no entry is open either.
    EXPECT_EQ(readAll(*observer), "text");
    EXPECT_FAILURE(observer->open(u"a", {}), "DWFIOException: No archive open for unzipping");
    EXPECT_FAILURE(observer->available(), "DWFIOException: No file open for unzipping");
}

TEST(ZipDescriptor, DoesOnlyWhatItWasOpenedFor) {
    Opened archive(archiveOf({{"a", "text"}}));
    Zip& zip = archive.zip;
    EXPECT_FAILURE(zip.open(), "DWFIOException: Zip archive already open for unzipping");
    EXPECT_FAILURE(newEntry(zip, u"b"), "DWFIOException: No archive open for zipping");
    EXPECT_FAILURE(entryOf(zip, u"a")->seek(SEEK_SET, 0),
                   "DWFNotImplementedException: Seeking not permitted on this stream");

    // The descriptor's own seek returns the position within the current entry, not in the archive:
    // an error code while no entry is open, then 3 after three bytes were read. The raw position
    // does move to 0, so the read below gets the archive's first bytes.
    EXPECT_EQ(zip.seek(SEEK_SET, 0), eZipBadArgument);
    const auto entry = entryOf(zip, u"a");
    readSome(*entry, 3);
    EXPECT_EQ(zip.seek(SEEK_SET, 0), 3);
    char raw[3] = {};
    zip.read(raw, 2);
    EXPECT_STREQ(raw, "PK");

    zip.close();
    EXPECT_FAILURE(zip.locate(u"a"), "DWFIOException: No archive open for unzipping");
    // A closed descriptor can be opened again on the same stream, even though the raw reads above
    // have moved its position.
    zip.open();
    EXPECT_TRUE(zip.locate(u"a"));
    EXPECT_EQ(zip.archiveState(), Zip::ePlain);
}

}  // namespace

/*
 * Drives the stream classes of DWFCore through chains built on in-memory sources and checks which
 * bytes come out, what each call returns and which exception text a failure gives. Sources are
 * mostly string buffers, handed over raw with a flag that passes ownership, and RecordingStream
 * stands at the far end to show the exact sequence of writes and flushes. Variants that trickle,
 * overstate or accept too little provoke the cases where a reader trusts a claim or a writer
 * ignores a short count. Later tests stack compression, ciphers, digests and a monitored copy on
 * the same buffers.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "dwfcore/BufferStream.h"
#include "dwfcore/CipherStream.h"
#include "dwfcore/CompressionStream.h"
#include "dwfcore/DigestStream.h"
#include "dwfcore/MonitoredStream.h"
#include "dwfcore/OutputBufferDescriptor.h"
#include "dwfcore/Zlib.h"
#include "tests/core/stream_support.h"
#include "tests/support/zip.h"

namespace {

using namespace DWFCore;
using namespace stream_support;
using testing::ElementsAre;
using testing::IsEmpty;

// Returns an unowned raw pointer, so the receiver has to take it over, in most calls by an
// ownership flag of true.
DWFBufferInputStream* streamOf(std::string bytes) { return new DWFBufferInputStream(std::move(bytes)); }

// Hands out three bytes at a time, and always claims to have far more.
struct BoastingStream : DWFBufferInputStream {
    using DWFBufferInputStream::DWFBufferInputStream;
    // A terabyte, so code that sizes a buffer or ends a loop by this figure fails at once.
    size_t available() const override { return size_t(1) << 40; }
    size_t read(void* buffer, size_t bytes) override {
        return DWFBufferInputStream::read(buffer, std::min<size_t>(bytes, 3));
    }
};

TEST(StreamLoops, EndAtAReadOfNothingWhateverIsClaimed) {
    // The limit is inclusive: ten bytes pass under a limit of 10, while a limit of 9 below throws
    // instead of cutting the text.
    BoastingStream stream("0123456789", 10);
    EXPECT_EQ(readAll(stream, 10), "0123456789");

    stream.seek(SEEK_SET, 0);
    EXPECT_THROW(readAll(stream, 9), DWFOverflowException);

    // Eight bytes take reads of 3, 3 and 2, so a loop that stopped at the first short read would
    // give 3. The drain then counts the two left over.
    stream.seek(SEEK_SET, 0);
    char block[8];
    EXPECT_EQ(readFully(stream, block, 8), 8u);
    EXPECT_EQ(drainStream(stream), 2u);

    // From position 5 the source yields "567" and "89", and each read goes on as one write.
    stream.seek(SEEK_SET, 5);
    RecordingStream target;
    EXPECT_EQ(copyStream(stream, target), 5u);
    EXPECT_THAT(target.calls, ElementsAre("567", "89"));

    // The first write offers "012" and two bytes are accepted. The short count has to become an
    // exception, or "2" would be lost unnoticed.
    stream.seek(SEEK_SET, 0);
    target.mostAccepted = 2;
    EXPECT_FAILURE(copyStream(stream, target), "DWFIOException: File write error");
}

// Each case seeks from position 2, which is why seek always returns 2. Targets outside 0 to 10 are
// clamped: kFar added to 2 would overflow int64_t, yet has to end at 10, and minus kFar at 0. From
// SEEK_END the offset is added, so -1 leaves "9".
TEST(BufferInputStream, SeeksStayWithinTheBlockAndReturnTheFormerPosition) {
    constexpr int64_t kFar = std::numeric_limits<int64_t>::max();
    const struct {
        int origin;
        int64_t offset;
        const char* rest;
    } cases[] = {{SEEK_SET, -5, "0123456789"},    {SEEK_SET, 7, "789"}, {SEEK_SET, 11, ""},  {SEEK_CUR, 3, "56789"},
                 {SEEK_CUR, -kFar, "0123456789"}, {SEEK_CUR, kFar, ""}, {SEEK_END, -1, "9"}, {SEEK_END, 7, ""}};
    for (const auto& [origin, offset, rest] : cases) {
        DWFBufferInputStream stream("0123456789", 10);
        EXPECT_EQ(readSome(stream, 2), "01");
        EXPECT_EQ(stream.seek(origin, offset), 2);
        EXPECT_EQ(stream.available(), strlen(rest));
        EXPECT_EQ(readSome(stream, 100), rest);
    }
}

TEST(BufferInputStream, HoldsWhatItOwnsOrShares) {
    // Once the test drops its own reference, the stream's share alone keeps the string alive.
    auto block = std::make_shared<const std::string>(noise(100));
    DWFBufferInputStream sharing(block);
    block.reset();
    EXPECT_EQ(readAll(sharing), noise(100));

    // One byte is still unread when the block is replaced. It must not show up in the data of the
    // next source.
    DWFBufferInputStream stream(new char[2]{'a', 'b'}, 2, true);
    EXPECT_EQ(readSome(stream, 1), "a");
    DWFInputStream* const source = streamOf("source");
    stream.attach(streamOf("replaced"), true);
    // Attaching the source that is already owned must not delete it, or the reads below would use
    // freed memory.
    stream.attach(source, true);
    stream.attach(source, true);
    // The former position is 0 and not 1, so attaching starts the count anew.
    EXPECT_EQ(stream.seek(SEEK_SET, 2), 0);
    EXPECT_EQ(stream.available(), 4u);
    EXPECT_EQ(readAll(stream), "urce");
}

TEST(BufferOutputStream, CollectsUpToItsMaximum) {
    DWFBufferOutputStream stream(1024, 2000);
    // Preset to something other than null, so that the check below proves buffer() stored a null
    // for the empty stream.
    void* copy = &stream;
    EXPECT_EQ(stream.buffer(&copy), 0u);
    EXPECT_EQ(copy, nullptr);
    EXPECT_EQ(stream.buffer(), nullptr);

    writeAll(stream, noise(1000));
    // 1000 and 100 bytes make 1100, below the maximum of 2000, and the write is refused all the
    // same because the buffer cannot be resized. The first thousand bytes stay intact.
    EXPECT_FAILURE(writeAll(stream, noise(100)),
                   "DWFIOException: Cannot resize stream buffer - exceeded requested maximum");
    ASSERT_EQ(stream.buffer(&copy), 1000u);
    // The copy belongs to the caller and needs delete[]. It is compared only after release() has
    // emptied the stream, which shows that the two share no memory.
    const std::unique_ptr<char[]> owned(static_cast<char*>(copy));
    EXPECT_EQ(stream.release(), noise(1000));
    EXPECT_EQ(stream.bytes(), 0u);
    EXPECT_EQ(std::string(owned.get(), 1000), noise(1000));

    EXPECT_FAILURE(stream.buffer(nullptr), "DWFInvalidArgumentException: No buffer provided");
    EXPECT_FAILURE(DWFBufferOutputStream(0).write("", 0), "DWFNullPointerException: No buffer provided");
    // A petabyte cannot be allocated up front, so the size given must not be reserved before it is
    // needed.
    EXPECT_EQ(DWFBufferOutputStream(size_t(1) << 50).write("a", 1), 1u);
}

TEST(BufferOutputStream, PassesOnWholeBlocks) {
    RecordingStream target;
    {
        DWFBufferOutputStream stream(&target, false, 4);
        // Two writes fill the block of 4 exactly and nothing is passed on yet. Only the next write
        // pushes "abcd" out.
        writeAll(stream, "ab");
        writeAll(stream, "cd");
        EXPECT_THAT(target.calls, IsEmpty());
        writeAll(stream, "larger");
        EXPECT_THAT(target.calls, ElementsAre("abcd"));
    }
    // The six bytes of "larger" exceed a block but are not split: they were held back and leave as
    // one write on destruction, before the flush.
    EXPECT_THAT(target.calls, ElementsAre("abcd", "larger", "<flush>"));

    target.mostAccepted = 1;
    // Declared after its target, so that the target still exists when the destructor writes to it.
    DWFBufferOutputStream stream(&target, false, 4);
    writeAll(stream, "ab");
    EXPECT_FAILURE(stream.flush(), "DWFIOException: File write error");  // and once more, silently, as it dies
}

// After a short write the stream cannot tell the target's state from its own buffer, so the error
// sticks. The target recovers at once, yet flush and write throw the same text again, and neither
// they nor the destructor reach it: "ab" remains the only call.
TEST(BufferOutputStream, KeepsItsFirstFailure) {
    RecordingStream target;
    target.mostAccepted = 2;
    {
        DWFBufferOutputStream stream(&target, false, 16);
        writeAll(stream, "abcd");
        EXPECT_FAILURE(stream.flush(), "DWFIOException: File write error");
        target.mostAccepted = 100;
        EXPECT_FAILURE(stream.flush(), "DWFIOException: File write error");
        EXPECT_FAILURE(writeAll(stream, "e"), "DWFIOException: File write error");
    }
    EXPECT_EQ(target.calls, std::vector<std::string>{"ab"});
}

// Seeks return the former position and clamp the new one. Writing "ab" at 4 gives "0123ab6789";
// SEEK_END with 3 counts back from 10 to 7, where "wxyz" covers three bytes and adds one, making
// 11. Then -100 lands on 0 and 100 on 11.
TEST(OutputBufferDescriptor, OverwritesGrowsAndCountsBackFromTheEnd) {
    DWFStreamOutputBufferDescriptor file(4);
    file.open();
    file.write("0123456789", 10);
    EXPECT_EQ(file.seek(SEEK_SET, 4), 10);
    file.write("ab", 2);
    EXPECT_EQ(file.seek(SEEK_END, 3), 6);
    file.write("wxyz", 4);
    EXPECT_EQ(file.view(), "0123ab6wxyz");
    EXPECT_EQ(file.seek(SEEK_CUR, -100), 11);
    EXPECT_EQ(file.seek(SEEK_SET, 100), 0);
    EXPECT_EQ(file.seek(SEEK_CUR, 0), 11);
    EXPECT_FAILURE(file.read(nullptr, 0), "DWFNotImplementedException: Not implemented.");
    // Opening again discards the content.
    file.open();
    EXPECT_EQ(file.size(), 0u);
}

// The raw deflate data within what plain zlib makes.
std::string deflated(const std::string& bytes) {
    // Zlib puts a header of 2 bytes before the deflate data and a checksum of 4 behind it, hence 6
    // bytes fewer from offset 2.
    const std::string wrapped = testing_support::zlibOf(bytes);
    return wrapped.substr(2, wrapped.size() - 6);
}

TEST(DecompressingStream, LosesNothingThatZlibStillHoldsWhenTheInputIsUsedUp) {
    for (size_t size = 16300; size < 17000; size += 7) {
        for (const size_t piece : {7, 100, 16384}) {
            // Zeros pack so tightly that the source is empty long before the output is. Were
            // available() to report 0 at that point, the loop below would stop short of the full
            // size.
            const std::string zeros(size, '\0');
            DWFDecompressingInputStream stream(streamOf(deflated(zeros)), true);
            std::string bytes;
            while (stream.available() > 0) bytes += readSome(stream, piece);
            ASSERT_EQ(bytes.size(), size) << "in pieces of " << piece;
        }
    }
}

TEST(DecompressingStream, FillsTheBufferFromASourceThatTrickles) {
    // The source gives three bytes a time, but a single read must still return all 3000. The
    // deflate data marks its own end, so the trailing bytes never come out, though the source goes
    // on claiming more.
    DWFDecompressingInputStream stream(new BoastingStream(deflated(noise(3000, 4)) + "trailing bytes"), true);
    EXPECT_EQ(readSome(stream, 4000), noise(3000, 4));
    EXPECT_EQ(readSome(stream, 1), "");
}

TEST(DecompressingStream, TellsDamageFromOtherFailures) {
    // The low three bits of 0x07 announce a final block of the reserved type 3, which no inflater
    // accepts.
    DWFDecompressingInputStream reserved(streamOf("\x07"), true);
    EXPECT_FAILURE(readAll(reserved), "DWFZlibDataException: ZLIB data error occured");

    // Two good bytes, and damage that is met only while inflating ahead.
    DWFDecompressingInputStream late(streamOf({"\x00\x02\x00\xFD\xFFxy\x07", 8}), true);
    // A stored block holds "xy" and the damage follows it. Even a read of one good byte fails, and
    // with a different message than a plain data error.
    EXPECT_FAILURE(readSome(late, 1), "DWFZlibDataException: Unexpected ZLIB error occured during inflation!");

    DWFDecompressingInputStream none(nullptr, false);
    EXPECT_FAILURE(none.available(), "DWFIOException: Decompression stream failed to initialize");
    // Seeking is refused before the missing source is looked at, so the message differs from that
    // of available().
    EXPECT_FAILURE(none.seek(SEEK_SET, 0), "DWFNotImplementedException: Seeking not permitted on this stream");
    DWFCompressingInputStream noneEither(nullptr, 0, false);
    EXPECT_FAILURE(readAll(noneEither), "DWFIOException: The compression stream failed to initialize");
}

TEST(CompressingStream, YieldsFlushedBlocksAndNoFinalOne) {
    // Noise of about 16 KB comes out at every length around that of the stream's own buffer.
    std::vector<std::string> inputs = {"a", noise(200000, 4), noise(200000)};
    for (size_t size = 16364; size < 16390; ++size) inputs.push_back(noise(size));
    for (const std::string& input : inputs) {
        DWFCompressingInputStream stream(streamOf(input), 9, true);
        const std::string packed = readInPieces(stream, 1000);
        EXPECT_EQ(stream.available(), 0u);
        // A sync flush ends in an empty stored block with these four bytes. The length is spelled
        // out because the text starts with zeros.
        EXPECT_TRUE(packed.ends_with(std::string_view("\0\0\xFF\xFF", 4)));

        Inflater zlib;
        zlib.feed(packed.data(), packed.size());
        // The spare byte leaves room for output that is one too long, which the comparison would
        // then notice.
        std::string output(input.size() + 1, '\0');
        const auto [code, produced] = zlib.run(output.data(), output.size(), Z_SYNC_FLUSH);
        // Z_OK and not Z_STREAM_END: the data has no final block.
        EXPECT_EQ(code, Z_OK);
        EXPECT_TRUE(output.substr(0, produced) == input) << input.size();
    }
}

TEST(CipherStreams, ProtectAResourceWhateverTheReadSizes) {
    // Compression comes first, since encrypted bytes no longer compress. Writing in fives and
    // reading in 777s makes the cipher carry its state across calls that share no boundary.
    const std::string plain = noise(50000, 16);
    const DWFString password = u"gehe\u00EFm \U0001F511";
    DWFEncryptingInputStream sealing(new DWFCompressingInputStream(streamOf(plain), 6, true), password);
    const std::string sealed = readInPieces(sealing, 5);

    DWFDecompressingInputStream opening(new DWFDecryptingInputStream(streamOf(sealed), password), true);
    EXPECT_TRUE(readInPieces(opening, 777) == plain);
    DWFDecompressingInputStream guessing(new DWFDecryptingInputStream(streamOf(sealed), u"wrong"), true);
    // The wrong password shows only indirectly: decryption yields garbage, which the inflater then
    // rejects.
    EXPECT_THROW(readAll(guessing), DWFZlibDataException);

    // Without a source available() quietly says 0, whereas reading throws.
    DWFDecryptingInputStream unlinked(nullptr, password);
    EXPECT_EQ(unlinked.available(), 0u);
    EXPECT_FAILURE(readAll(unlinked),
                   "DWFIllegalStateException: An input stream has not been linked to the Decrypting stream.");
}

// Its digest is the input itself.
struct EchoDigest : DWFDigest {
    void update(const void* data, size_t bytes) override { seen.append(static_cast<const char*>(data), bytes); }
    bool isDigestProgressive() const override { return true; }
    DWFString digest() override { return seen; }
    size_t digestRawBytes(unsigned char*&) override { return seen.size(); }
    DWFString digestBase64() override { return "64:" + seen; }
    void reset() override { seen.clear(); }

    std::string seen;
};

TEST(DigestStreams, CoverExactlyTheBytesThatPass) {
    DWFDigestInputStream input(new EchoDigest, streamOf("0123456789"), true);
    readSome(input, 2);
    // The seek skips "23456", so the digest is of "01" and "789", not of the whole source.
    input.seek(SEEK_SET, 7);
    readAll(input);
    EXPECT_EQ(input.digest().utf8(), "01789");
    input.attach(streamOf("new"), true);
    readAll(input);
    // The earlier "01789" is gone from the digest after a new stream was attached.
    EXPECT_EQ(input.digestBase64().utf8(), "64:new");

    RecordingStream target;
    target.mostAccepted = 3;
    DWFDigestOutputStream output(new EchoDigest, &target, false);
    // Only the three accepted bytes may enter the digest, or it would not match what the target
    // holds.
    EXPECT_EQ(output.write("abcde", 5), 3u);
    EXPECT_EQ(output.digest().utf8(), "abc");
}

TEST(DigestStreams, AskForTheirStreamAndThenForAnEngine) {
    // Both parts are missing here and the stream is named first. Below only the engine is missing,
    // and the write fails before a byte reaches the target.
    DWFDigestInputStream input(nullptr, nullptr, false);
    EXPECT_FAILURE(input.digest(),
                   "DWFIllegalStateException: An input stream has not been linked to the digest stream.");
    RecordingStream target;
    DWFDigestOutputStream output(nullptr, &target, false);
    EXPECT_FAILURE(output.write("a", 1),
                   "DWFIllegalStateException: A digest engine has not been attached to the digest stream.");
    EXPECT_THAT(target.calls, IsEmpty());
}

TEST(CryptoEngineProvider, BuildsOnlyWhatAFactoryWasRegisteredFor) {
    struct Factory : DWFCryptoEngineFactory {
        DWFCryptoEngine* build(int) override { return new EchoDigest; }
    };
    using Provider = DWFCryptoEngineProvider;
    Provider::RegisterFactory(1, new Factory);
    // The caller owns the engine that CreateEngine returns, and null means that no factory is
    // registered.
    EXPECT_NE(std::unique_ptr<DWFCryptoEngine>(Provider::CreateEngine(1)), nullptr);
    EXPECT_EQ(Provider::CreateEngine(Provider::eSHA1), nullptr);
    // The registry is static and outlives the test, so the entry is withdrawn again.
    Provider::RegisterFactory(1, nullptr);
    EXPECT_EQ(Provider::CreateEngine(1), nullptr);
}

struct MonitoredStream : testing::Test {
    MonitoredStream() {
        stream.attach(&copy, false);
        stream.onCopyComplete([this] { copy.calls.push_back("<whole>"); });
    }

    // Has to precede the stream, which refers to it without owning it: members die in reverse
    // order.
    RecordingStream copy;
    DWFMonitoredInputStream stream{streamOf("0123456789"), true};
};

TEST_F(MonitoredStream, CopiesWhatIsReadAndSaysOnceThatTheCopyIsWhole) {
    // A read of zero bytes returns nothing too, but must not be taken for the end, or the flush
    // would come first.
    EXPECT_EQ(readSome(stream, 0), "");
    EXPECT_EQ(readInPieces(stream, 6), "0123456789");
    EXPECT_EQ(readSome(stream, 6), "");
    EXPECT_THAT(copy.calls, ElementsAre("012345", "6789", "<flush>", "<whole>"));
}

TEST_F(MonitoredStream, CopyIsNotWholeAfterASeek) {
    // Bytes 0 to 7 never reach the copy. The end still flushes it, but "<whole>" stays out.
    stream.seek(SEEK_SET, 8);
    readAll(stream);
    EXPECT_THAT(copy.calls, ElementsAre("89", "<flush>"));
}

TEST_F(MonitoredStream, CopyIsNotWholeAfterAFailedWrite) {
    copy.mostAccepted = 5;
    // The source has moved on by six bytes although the copy took five, so "5" is missing for good
    // and later writes cannot make the copy whole.
    EXPECT_THROW(readSome(stream, 6), DWFIOException);
    readAll(stream);
    EXPECT_THAT(copy.calls, ElementsAre("01234", "6789", "<flush>"));
}

}  // namespace

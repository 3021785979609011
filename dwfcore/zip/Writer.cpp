/*
 * Builds a ZIP archive in one pass, going back only to fill in the totals of a local header. Data
 * of an entry is counted into its CRC, deflated or copied into a shared block, encrypted there if
 * need be, and gathered in a pending buffer on its way to the descriptor. Each finished entry
 * leaves its central record in a string that is written behind the last entry when the archive is
 * closed. At most one entry is open, and starting another or closing the archive finishes it. The
 * work on entries and directory runs through zipLocal_Archive::attempt, which makes the first
 * failure final.
 */
#include "dwfcore/zip/Writer.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <exception>
#include <optional>
#include <utility>

#include "dwfcore/Zlib.h"
#include "dwfcore/limits.h"
#include "dwfcore/zip/Crypt.h"

namespace DWFCore {
namespace {

constexpr uint32_t kArchiveAttribute = 0x20;
constexpr int kMemoryLevel = 8;

// Leaves the steps of one operation; it never gets past zipLocal_Archive::attempt.
struct ZipFailure {
    int code;
};

template <class Record>
std::string_view bytesOf(const Record& record) {
    return {reinterpret_cast<const char*>(&record), sizeof record};
}

// The entry being written. Its record becomes the central one: name, method and date are set at
// the start, offset, CRC and sizes while it is written. Whoever watches the entry holds a weak
// pointer to this object, so finishing must destroy it.
struct OpenEntry {
    bool encrypted() const { return record.entry.flags & eZipFlagEncrypted; }
    bool deflated() const { return record.entry.method == eZipDeflated; }

    ZipCentralRecord record;
    std::string recordTail;  // name, extra field and comment
    zipCrypt_Keys keys;
};

uint16_t flagsFor(int level, bool encrypted, std::string_view name) {
    // A DWFx file is recognised by the flags of its first entry, whose name is ASCII. That must get no further ones.
    uint16_t flags = encrypted ? eZipFlagEncrypted | eZipFlagDataDescriptor : 0;
    // Level 1 sets both bits (2 | 4 = 6), level 2 only the fast one, 8 and above only the best
    // one. The default of -1 sets neither.
    if (level == 1 || level >= 8) flags |= eZipFlagBest;
    if (level == 1 || level == 2) flags |= eZipFlagFast;
    if (std::ranges::any_of(name, [](char c) { return (c & 0x80) != 0; })) flags |= eZipFlagUTF8;
    return flags;
}

zipLocal_FileInfo presentFileInfo() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    // tm_year counts from 1900 and tm_mon from 0; zipLocal_DosDateTime takes both as they are.
    const ZipDate date{uint32_t(local.tm_sec),  uint32_t(local.tm_min), uint32_t(local.tm_hour),
                       uint32_t(local.tm_mday), uint32_t(local.tm_mon), uint32_t(local.tm_year)};
    return {.date = date, .externalAttributes = kArchiveAttribute};
}

// A file with one of these two values at offset 10 is not recognised as DWFx. The next value is two seconds later.
uint32_t recognisableTime(uint32_t dosDateTime) {
    const uint8_t lowByte = dosDateTime;
    // Offset 10 of the file is the low byte of the first entry's time. Its lowest five bits count
    // seconds in twos, 19 in 0x53 and 16 in 0xB0, so adding 1 cannot carry into the minutes.
    return dosDateTime + (lowByte == 0x53 || lowByte == 0xB0);
}

}  // namespace

struct zipLocal_Archive {
    zipLocal_Archive(DWFFileDescriptor* target, bool owned) : descriptor(target, owned) {}

    // Runs `steps` unless something failed before, and keeps the first failure.
    template <class Steps>
    int attempt(Steps steps) {
        // An exception is thrown again as the same object, and a failure code is returned again
        // without running the steps. Half-written output is thus never continued.
        if (exception) std::rethrow_exception(exception);
        try {
            if (failure == eZipOk) steps();
        } catch (const ZipFailure& failed) {
            failure = failed.code;
        } catch (...) {
            exception = std::current_exception();
            throw;
        }
        return failure;
    }

    void startEntry(std::shared_ptr<OpenEntry> started, std::string_view name, std::string_view localExtra, int level,
                    std::string_view password);
    void writeData(std::string_view bytes);
    void finishEntry();
    void finishArchive(std::string_view comment);

    void completeLocalHeader(const ZipCentralRecord& record);
    void startDeflating(int level);
    void deflate(int flush);
    void emitBlock(size_t count);
    void append(std::string_view bytes);
    void writePending() { write(pending), pending.clear(); }
    void write(std::string_view bytes);

    MaybeOwned<DWFFileDescriptor> descriptor;
    // Where the next appended byte will stand in the file. The descriptor itself is behind by
    // pending.size() until writePending has run.
    uint64_t position = 0;  // behind the pending bytes
    std::string pending;    // held back, so that the header of a small entry is completed without seeking
    std::optional<Deflater> deflater;
    int deflaterLevel = 0;
    std::string directory;
    size_t entryCount = 0;
    std::shared_ptr<OpenEntry> entry;
    int failure = eZipOk;
    std::exception_ptr exception;
    std::array<char, kStreamBlockBytes> block;
};

void zipLocal_Archive::startEntry(std::shared_ptr<OpenEntry> started, std::string_view name,
                                  std::string_view localExtra, int level, std::string_view password) {
    // This must come first: finishing the old entry still uses the shared block and the deflater,
    // and it moves position and entryCount, which are read below.
    if (entry) finishEntry();
    if (entryCount == limits::kMaxZipEntries) throw ZipFailure{eZipTooLarge};
    ZipEntryFields& fields = started->record.entry;
    if (started->deflated()) startDeflating(level);
    if (entryCount == 0) fields.dosDateTime = recognisableTime(fields.dosDateTime);
    started->record.localHeaderOffset = position;

    // Copied while the totals are still zero; completeLocalHeader fills them in. Only the extra
    // field differs between the two records, so its length is replaced here.
    ZipLocalHeader local{.entry = fields};
    local.entry.extraLength = localExtra.size();
    for (const std::string_view part : {bytesOf(local), name, localExtra}) append(part);

    if (started->encrypted()) {
        started->keys = zipCrypt_KeysForEntry(name, password, localExtra);
        zipCrypt_Header header;
        // The CRC is not known yet, so the time of the entry takes the upper half of the word
        // instead, as is usual for entries with a data descriptor. The header must follow the
        // recognisable time, or the two would disagree.
        zipCrypt_MakeHeader(fields.dosDateTime << 16, header, started->keys);
        append(bytesOf(header));
        fields.totals.compressedSize = header.size();
    }
    entry = std::move(started);
}

void zipLocal_Archive::writeData(std::string_view bytes) {
    ZipTotals& totals = entry->record.entry.totals;
    // Subtracting on the right keeps the comparison from overflowing, as the total never exceeds
    // the limit.
    if (bytes.size() > limits::kMaxZipBytes - totals.uncompressedSize) throw ZipFailure{eZipTooLarge};
    totals.uncompressedSize += bytes.size();
    totals.crc = crc32_z(totals.crc, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());

    if (entry->deflated()) {
        deflater->feed(bytes.data(), bytes.size());
        // This uses up all the input, so the caller's buffer is not needed after the call.
        deflate(Z_NO_FLUSH);
        return;
    }
    // Stored data is copied as well, because emitBlock encrypts in place and the caller's bytes
    // must not change. An empty rest copies 0 bytes and ends the loop.
    while (const size_t count = bytes.copy(block.data(), block.size())) {
        emitBlock(count);
        bytes.remove_prefix(count);
    }
}

void zipLocal_Archive::finishEntry() {
    // The totals are final only after the deflater has given up its last bytes, so the descriptor,
    // the local header and the directory must come after this.
    if (entry->deflated()) deflate(Z_FINISH);
    const ZipCentralRecord& record = entry->record;
    if (entry->encrypted()) append(bytesOf(ZipDataDescriptor{.totals = record.entry.totals}));
    completeLocalHeader(record);

    // The record and its tail are stored one after the other, just as the central directory needs
    // them. This must happen before the entry is destroyed.
    directory.append(bytesOf(record)).append(entry->recordTail);
    ++entryCount;
    entry.reset();
}

void zipLocal_Archive::finishArchive(std::string_view comment) {
    if (entry) finishEntry();
    if (comment.size() > limits::kMaxZipTextBytes) throw ZipFailure{eZipTooLarge};
    ZipEndRecord end;
    end.entries = end.entriesOnDisk = entryCount;
    end.directorySize = directory.size();
    // Taken before the directory is appended, so that it points to the directory's first byte. A
    // directory too large for the 32-bit fields makes append throw before the end record goes out.
    end.directoryOffset = position;
    end.commentLength = comment.size();
    for (const std::string_view part : {std::string_view(directory), bytesOf(end), comment}) append(part);
    writePending();
}

void zipLocal_Archive::completeLocalHeader(const ZipCentralRecord& record) {
    const std::string_view totals = bytesOf(record.entry.totals);
    // The totals lie 14 bytes into the local header: for an entry at 1000 they start at 1014.
    const uint64_t place = record.localHeaderOffset + offsetof(ZipLocalHeader, entry.totals);
    const uint64_t written = position - pending.size();
    // The header was appended in one piece and pending is written out whole, so the totals are
    // either all in pending or all in the file. If 900 bytes are written and the totals belong at
    // 1014, they go to index 114 of pending.
    if (place >= written) {
        pending.replace(place - written, totals.size(), totals);
        return writePending();
    }
    writePending();
    descriptor->seek(SEEK_SET, place);
    write(totals);
    // With pending empty, position is the true end of the output. Without this seek the next entry
    // would overwrite data behind the header.
    descriptor->seek(SEEK_SET, position);
}

// Setting an engine up costs more than deflating a small entry.
void zipLocal_Archive::startDeflating(int level) {
    // The engine is kept from entry to entry and only made anew when the level changes.
    if (deflater && level == deflaterLevel) return deflater->reset();
    if (const int status = deflater.emplace(level, kMemoryLevel).status()) throw ZipFailure{status};
    deflaterLevel = level;
}

void zipLocal_Archive::deflate(int flush) {
    Deflater::Step step;
    do {
        step = deflater->run(block.data(), block.size(), flush);
        // Z_BUF_ERROR only means that there was nothing left to do, which happens when the output
        // before it filled the block exactly.
        if (step.code < 0 && step.code != Z_BUF_ERROR) throw ZipFailure{step.code};
        // A full block may mean that more output waits, so the loop runs again. A shorter one
        // shows that zlib has taken all the input and, with Z_FINISH, ended the stream.
        emitBlock(step.produced);
    } while (step.produced == block.size());
}

void zipLocal_Archive::emitBlock(size_t count) {
    if (entry->encrypted()) zipCrypt_EncryptBuffer(block.data(), count, entry->keys);
    // Appending comes before counting, so compressedSize grows only by bytes that passed the size
    // check.
    append({block.data(), count});
    entry->record.entry.totals.compressedSize += count;
}

// This one check keeps every offset and compressed size within its 32 bits.
void zipLocal_Archive::append(std::string_view bytes) {
    if (position + bytes.size() > limits::kMaxZipBytes) throw ZipFailure{eZipTooLarge};
    pending += bytes;
    position += bytes.size();
    if (pending.size() >= kStreamBlockBytes) writePending();
}

void zipLocal_Archive::write(std::string_view bytes) {
    if (!bytes.empty() && descriptor->write(bytes.data(), bytes.size()) != bytes.size()) {
        throw ZipFailure{eZipShortTransfer};
    }
}

zipLocal_Archive* zipLocal_OpenArchive(DWFFileDescriptor* descriptor, bool ownsDescriptor) {
    if (!descriptor) return nullptr;
    auto archive = std::make_unique<zipLocal_Archive>(descriptor, ownsDescriptor);
    descriptor->open();
    // Offsets count from the start of the file, so a prefix already written before the archive is
    // included in them.
    archive->position = descriptor->seek(SEEK_CUR, 0);
    return archive.release();
}

zipLocal_Archive* zipLocal_OpenArchive(const DWFString& fileName) {
    auto descriptor = std::make_unique<DWFStreamFileDescriptor>(fileName, u"wb");
    // Until this call has returned, the unique_ptr alone owns the descriptor and frees it if
    // opening throws. Only then does the archive take it over.
    zipLocal_Archive* const archive = zipLocal_OpenArchive(descriptor.get(), false);
    archive->descriptor.reset(descriptor.release(), true);
    return archive;
}

int zipLocal_OpenEntry(zipLocal_Archive* archive, const DWFString& name, const zipLocal_EntryOptions& options) {
    std::string storedName = name.utf8();
    if (storedName.empty()) storedName.push_back('-');
    const std::string comment = options.comment.utf8();
    const std::string password = options.password.utf8();
    // These checks stand outside attempt, so a refused argument neither spoils the archive nor
    // finishes the entry that is open. They also keep the lengths below within their 16-bit
    // fields.
    if (!archive || (options.method != eZipStored && options.method != eZipDeflated) ||
        storedName.size() > limits::kMaxZipNameBytes ||
        std::max(comment.size(), password.size()) > limits::kMaxZipTextBytes ||
        !std::in_range<uint16_t>(std::max(options.localExtra.size(), options.centralExtra.size()))) {
        return eZipBadArgument;
    }

    const zipLocal_FileInfo info = options.fileInfo ? *options.fileInfo : presentFileInfo();
    auto entry = std::make_shared<OpenEntry>();
    ZipCentralRecord& record = entry->record;
    record.entry.flags = flagsFor(options.level, !password.empty(), storedName);
    record.entry.method = options.method;
    record.entry.dosDateTime = info.dosDateTime != 0 ? info.dosDateTime : zipLocal_DosDateTime(info.date);
    record.entry.nameLength = storedName.size();
    record.entry.extraLength = options.centralExtra.size();
    record.commentLength = comment.size();
    record.internalAttributes = info.internalAttributes;
    record.externalAttributes = info.externalAttributes;
    entry->recordTail.append(storedName).append(options.centralExtra).append(comment);

    return archive->attempt(
        [&] { archive->startEntry(std::move(entry), storedName, options.localExtra, options.level, password); });
}

int zipLocal_WriteEntry(zipLocal_Archive* archive, const void* buffer, size_t length) {
    if (!archive || !archive->entry) return eZipBadArgument;
    return archive->attempt([&] {
        // Given a null pointer, zlib would start the CRC anew.
        if (length > 0) archive->writeData({static_cast<const char*>(buffer), length});
    });
}

int zipLocal_CloseEntry(zipLocal_Archive* archive) {
    if (!archive || !archive->entry) return eZipBadArgument;
    return archive->attempt([&] { archive->finishEntry(); });
}

std::weak_ptr<const void> zipLocal_WatchEntry(zipLocal_Archive* archive) { return archive ? archive->entry : nullptr; }

int zipLocal_CloseArchive(zipLocal_Archive* archive, const DWFString& comment) {
    if (!archive) return eZipBadArgument;
    // Frees the handle even when finishing or closing throws.
    const std::unique_ptr<zipLocal_Archive> closing(archive);
    const int result = archive->attempt([&] { archive->finishArchive(comment.utf8()); });
    archive->descriptor->close();
    return result;
}

uint32_t zipLocal_DosDateTime(const ZipDate& date) {
    constexpr uint32_t kFirstShortYear = kZipFirstYear - 1900;
    uint32_t year = date.year;
    // 2024 and 124 both become 44, and 1980 and 80 both become 0. Smaller numbers are taken as
    // already counted from 1980.
    if (year >= kZipFirstYear) {
        year -= kZipFirstYear;
    } else if (year >= kFirstShortYear) {
        year -= kFirstShortYear;
    }
    // Seconds are halved to fit five bits, so an odd second is rounded down: 9 is stored as 4 and
    // read back as 8.
    return year << 25 | (date.month + 1) << 21 | date.day << 16 | date.hours << 11 | date.minutes << 5 |
           date.seconds / 2;
}

}  // namespace DWFCore

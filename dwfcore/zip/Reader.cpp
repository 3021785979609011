/*
 * Walks the parsed directory of a ZIP archive and reads entries through a handle. A handle is a
 * position in a ZipDirectory, which it may share with an index and other handles. First, next and
 * find move that position, and opening turns the record there into a read state. Reads reach this
 * state through a weak pointer, so they go on after it was released, while closing reports the CRC
 * only of a state that the handle still owns.
 */
#include "dwfcore/zip/Reader.h"

#include <utility>

#include "dwfcore/File.h"
#include "dwfcore/zip/Directory.h"
#include "dwfcore/zip/EntryReader.h"

namespace DWFCore {

struct unzLocal_Archive {
    explicit unzLocal_Archive(std::shared_ptr<const ZipDirectory> opened) : directory(std::move(opened)) {}

    // Null beyond the records that could be read.
    const ZipDirectory::Entry* currentEntry() const {
        return current < directory->entries().size() ? &directory->entries()[current] : nullptr;
    }

    std::shared_ptr<const ZipDirectory> directory;
    size_t current = 0;
    std::weak_ptr<unzLocal_EntryReadState> openEntry;
    std::shared_ptr<unzLocal_EntryReadState> heldEntry;  // the same, until it is released
};

namespace {

template <class OpenDirectory>
unzLocal_Archive* openArchive(unzLocal_EntryIndex* index, OpenDirectory openDirectory) {
    // Without an index the directory passes through this local one and then belongs to the handle
    // alone. When opening throws or finds nothing, the caller's index stays empty, so a later call
    // tries again.
    unzLocal_EntryIndex unshared;
    auto& directory = (index ? *index : unshared).directory;
    if (!directory) directory = openDirectory();
    return directory ? new unzLocal_Archive(directory) : nullptr;
}

ZipDate decodeDate(uint32_t word) {
    // For 0x586553C4 this gives 8 seconds, 30 minutes, 10 hours, day 5, month 2 (March) and year
    // 44 + 1980 = 2024.
    return {.seconds = 2 * (word & 0x1F),
            .minutes = word >> 5 & 0x3F,
            .hours = word >> 11 & 0x1F,
            .day = word >> 16 & 0x1F,
            .month = (word >> 21 & 0xF) - 1,
            .year = (word >> 25) + kZipFirstYear};
}

std::shared_ptr<unzLocal_EntryReadState> openEntryOf(const unzLocal_Archive* archive) {
    return archive ? archive->openEntry.lock() : nullptr;
}

}  // namespace

unzLocal_Archive* unzLocal_OpenFile(const DWFString& fileName, unzLocal_EntryIndex* index) {
    return openArchive(index, [&] { return ZipDirectory::Open(DWFFileInputStream::Open(fileName).release(), true); });
}

unzLocal_Archive* unzLocal_OpenStream(DWFInputStream* stream, unzLocal_EntryIndex* index) {
    return stream ? openArchive(index, [&] { return ZipDirectory::Open(stream, false); }) : nullptr;
}

int unzLocal_CloseArchive(unzLocal_Archive* archive) {
    const std::unique_ptr<unzLocal_Archive> closing(archive);
    return closing ? eZipOk : eZipBadArgument;
}

DWFInputStream* unzLocal_ArchiveStream(unzLocal_Archive* archive) {
    return archive ? &archive->directory->stream() : nullptr;
}

int unzLocal_FirstEntry(unzLocal_Archive* archive) {
    if (!archive) return eZipBadArgument;
    archive->current = 0;
    return archive->currentEntry() ? eZipOk : archive->directory->endResult();
}

int unzLocal_NextEntry(unzLocal_Archive* archive) {
    if (!archive) return eZipBadArgument;
    if (!archive->currentEntry()) return eZipEndOfList;
    // With three entries and the last current, this moves to 3. A sound directory steps back to 2;
    // a damaged one stays at 3, where there is no current entry.
    ++archive->current;
    if (archive->currentEntry()) return eZipOk;
    // The last entry of a sound directory stays current.
    if (archive->directory->endResult() == eZipEndOfList) --archive->current;
    return archive->directory->endResult();
}

int unzLocal_FindEntry(unzLocal_Archive* archive, const DWFString& name, int caseFlag) {
    if (!archive) return eZipBadArgument;
    const ZipDirectory& directory = *archive->directory;
    const std::string utf8 = name.utf8();
    std::optional<size_t> number = directory.find(utf8);
    // An exact match wins even when case is ignored, so "a.txt" is not answered with an earlier
    // "A.txt".
    if (!number && caseFlag != eZipExactCase) number = directory.findIgnoringCase(utf8);
    // The current entry stays as it was. In a damaged directory the answer is the damage, since
    // the name may stand in a record that could not be read.
    if (!number) return directory.endResult();
    archive->current = *number;
    return eZipOk;
}

int unzLocal_FirstEntryEncrypted(unzLocal_Archive* archive) {
    // Failures are negative, so they cannot be taken for the 1 of an encrypted entry. The first
    // entry stays current afterwards.
    if (const int result = unzLocal_FirstEntry(archive)) return result;
    return (archive->currentEntry()->record.entry.flags & eZipFlagEncrypted) != 0;
}

int unzLocal_GetEntryInfo(unzLocal_Archive* archive, unzLocal_EntryInfo& info, std::string* name) {
    const ZipDirectory::Entry* current = archive ? archive->currentEntry() : nullptr;
    if (!current) return eZipBadArgument;
    info = {current->record, decodeDate(current->record.entry.dosDateTime)};
    if (name) *name = current->name;
    return eZipOk;
}

int unzLocal_OpenEntry(unzLocal_Archive* archive, const DWFString& password, const DWFString& name) {
    if (!archive || !archive->currentEntry()) return eZipBadArgument;
    // The result is dropped, so a caller who wants the CRC verdict on the previous entry must
    // close it first. If opening then fails, no entry is open.
    unzLocal_CloseEntry(archive);
    auto entry = std::make_shared<unzLocal_EntryReadState>(archive->directory, archive->currentEntry()->record);
    if (const int result = entry->open(name.utf8(), password.utf8())) return result;
    archive->openEntry = archive->heldEntry = entry;
    return eZipOk;
}

int64_t unzLocal_ReadEntry(unzLocal_Archive* archive, void* buffer, size_t length) {
    // The lock keeps the entry alive during the read, even if its new owner lets go meanwhile.
    const auto entry = openEntryOf(archive);
    return entry ? entry->read(buffer, length) : int64_t{eZipBadArgument};
}

int64_t unzLocal_EntryOffset(unzLocal_Archive* archive) {
    const auto entry = openEntryOf(archive);
    return entry ? entry->delivered() : int64_t{eZipBadArgument};
}

int unzLocal_CloseEntry(unzLocal_Archive* archive) {
    if (!archive) return eZipBadArgument;
    // An entry that was released is left alone: another thread may be reading it.
    archive->openEntry.reset();
    const auto entry = unzLocal_ReleaseEntry(archive);
    return !entry ? eZipBadArgument : entry->crcMismatch() ? eZipCrcMismatch : eZipOk;
}

std::shared_ptr<unzLocal_EntryReadState> unzLocal_ReleaseEntry(unzLocal_Archive* archive) {
    // openEntry stays set, so the handle can still read the entry while the new owner keeps it.
    return archive ? std::exchange(archive->heldEntry, nullptr) : nullptr;
}

}  // namespace DWFCore

/*
 * Opens an archive from its end: findEndRecord() looks for the end record in the tail, load()
 * checks it, works out where the archive begins in the stream, and reads the central directory
 * into one string. parseRecords() turns that string into entries whose names are views into it, so
 * the string must not change afterwards. Lookups go through sorted indexes of normalised names.
 * The index that ignores case is made on first use, under its own mutex, while readAt() has
 * another for the stream.
 */
#include "dwfcore/zip/Directory.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "dwfcore/Exception.h"
#include "platform/text/ascii.h"

namespace DWFCore {
namespace {

constexpr size_t kEndRecordWindow = 0xFFFF;

// Drops all leading separators and makes the others backslashes, so "/a/b.xml" becomes "a\b.xml".
// For a name without any other character the search yields npos, which min() turns into the size:
// substr() then gives an empty key instead of throwing.
std::string normalised(std::string_view name) {
    std::string key(name.substr(std::min(name.find_first_not_of("/\\"), name.size())));
    std::ranges::replace(key, '/', '\\');
    return key;
}

std::string folded(std::string_view name) { return ascii::lowered(std::string_view(normalised(name))); }

}  // namespace

std::shared_ptr<const ZipDirectory> ZipDirectory::Open(DWFInputStream* stream, bool ownsStream) {
    // Deletes an owned stream if make_shared throws before the directory has taken it over.
    std::unique_ptr<DWFInputStream> owned(ownsStream ? stream : nullptr);
    auto directory = std::make_shared<ZipDirectory>(stream, ownsStream);
    (void)owned.release();
    return directory->load() ? directory : nullptr;
}

template <class KeyOf>
ZipDirectory::Index ZipDirectory::indexBy(KeyOf&& keyOf) const {
    Index index;
    index.reserve(m_entries.size());
    // index.size() is read before the element is added, so it is the entry's number. Equal names
    // are then sorted by number.
    for (const Entry& entry : m_entries) index.emplace_back(keyOf(entry.name), index.size());
    std::ranges::sort(index);
    return index;
}

std::optional<size_t> ZipDirectory::find(const Index& index, std::string key) {
    // No pair with this key sorts before number 0, so the search lands on the first duplicate: of
    // ("a.xml", 2) and ("a.xml", 5) it finds 2.
    const std::pair<std::string, size_t> first(std::move(key), 0);
    const auto found = std::ranges::lower_bound(index, first);
    if (found == index.end() || found->first != first.first) return std::nullopt;
    return found->second;
}

std::optional<size_t> ZipDirectory::find(std::string_view name) const { return find(m_index, normalised(name)); }

std::optional<size_t> ZipDirectory::findIgnoringCase(std::string_view name) const {
    const std::lock_guard lock(m_foldedMutex);
    if (m_foldedIndex.empty()) m_foldedIndex = indexBy(folded);
    return find(m_foldedIndex, folded(name));
}

bool ZipDirectory::readAt(uint64_t offset, void* buffer, size_t count) const {
    if (count == 0) return true;
    const std::lock_guard lock(m_streamMutex);
    // m_prefixBytes is still 0 while load() looks for the end record, so those offsets count from
    // the start of the stream.
    m_stream->seek(SEEK_SET, m_prefixBytes + offset);
    return readFully(*m_stream, buffer, count) == count;
}

std::optional<uint64_t> ZipDirectory::findEndRecord() const {
    m_stream->seek(SEEK_SET, 0);
    const size_t size = m_stream->available();
    std::string tail(std::min(size, kEndRecordWindow), '\0');
    const uint64_t tailStart = size - tail.size();
    if (!readAt(tailStart, tail.data(), tail.size())) return std::nullopt;

    const auto signature = std::bit_cast<std::array<char, 4>>(ZipEndRecord::kSignature);
    const size_t found = tail.rfind(std::string_view(signature.data(), signature.size()));
    if (found == std::string::npos || tailStart + found == 0) return std::nullopt;
    return tailStart + found;
}

bool ZipDirectory::hasZip64Locator(uint64_t endRecord) const {
    uint32_t signature;
    // The comparison comes first because the subtraction would wrap around for an end record near
    // the start.
    return endRecord >= kZip64LocatorBytes && readAt(endRecord - kZip64LocatorBytes, &signature, sizeof signature) &&
           signature == kZip64LocatorSignature;
}

bool ZipDirectory::load() {
    const auto refuse = [] { throw DWFInvalidTypeException(u"Bad zip file", "DWFCore::ZipDirectory::Open"); };

    // Without an end record the start of the file is judged as one. That is how a file of another kind, or an archive
    // that was cut off, comes to be called a bad archive rather than an unreadable one.
    const std::optional<uint64_t> position = findEndRecord();
    ZipEndRecord end;
    if (!readAt(position.value_or(0), &end, sizeof end)) return false;
    if (end.disk != 0 || end.directoryDisk != 0 || end.entriesOnDisk != end.entries) refuse();
    if (!position) return false;
    // Its records would be taken for a prefix, and the directory be looked for in the wrong place.
    if (hasZip64Locator(*position)) refuse();
    m_budget = Budget::ForArchive(*position);

    const uint64_t directoryEnd = uint64_t{end.directoryOffset} + end.directorySize;
    if (directoryEnd > *position) refuse();
    // With the end record at 1500, a directory offset of 900 and a size of 400, the prefix is 200.
    // The directory is then read from 1100 and ends exactly at 1500.
    m_prefixBytes = *position - directoryEnd;

    // The directory ends where a record was just read, so the file backs this size.
    m_records.resize(end.directorySize);
    if (!readAt(end.directoryOffset, m_records.data(), m_records.size())) return false;
    // A damaged record does not fail the opening: the entries before it stay usable, and
    // endResult() tells why they stop.
    m_endResult = parseRecords(end.entries);

    m_index = indexBy(normalised);
    return true;
}

ZipResult ZipDirectory::parseRecords(size_t count) {
    std::string_view rest = m_records;
    while (m_entries.size() < count) {
        ZipCentralRecord record;
        if (rest.size() < sizeof record) return eZipShortTransfer;
        std::memcpy(&record, rest.data(), sizeof record);
        rest.remove_prefix(sizeof record);
        if (record.signature != ZipCentralRecord::kSignature) return eZipBadArchive;
        if (rest.size() < record.entry.nameLength) return eZipShortTransfer;

        m_entries.push_back({record, rest.substr(0, record.entry.nameLength)});
        const size_t trailing = record.entry.nameLength + record.entry.extraLength + record.commentLength;
        // A last record whose extra field or comment is cut off still counts, as only its name
        // must be complete. If more records are due, the next round reports the shortage.
        rest.remove_prefix(std::min(trailing, rest.size()));
    }
    return eZipEndOfList;
}

}  // namespace DWFCore

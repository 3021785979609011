#pragma once

// An archive that is open for reading: its stream and its central directory, parsed once.
// Thread-safe, except for stream(). For use inside dwfcore/zip.

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "dwfcore/Budget.h"
#include "dwfcore/Stream.h"
#include "dwfcore/zip/Format.h"

namespace DWFCore {

class ZipDirectory {
public:
    struct Entry {
        ZipCentralRecord record;
        std::string_view name;
    };

    // Null when there is no end record to read; DWFInvalidTypeException for one that cannot be right or is
    // in the 64-bit extension.
    static std::shared_ptr<const ZipDirectory> Open(DWFInputStream* stream, bool ownsStream);

    ZipDirectory(DWFInputStream* stream, bool ownsStream) : m_stream(stream, ownsStream) {}

    // In the archive's order, up to the first record that cannot be read.
    const std::vector<Entry>& entries() const { return m_entries; }
    // What lies beyond entries(): eZipEndOfList, or what is wrong with the next record.
    ZipResult endResult() const { return m_endResult; }

    // The number of the first entry of that name. The second makes an index when it is first called.
    std::optional<size_t> find(std::string_view name) const;
    std::optional<size_t> findIgnoringCase(std::string_view name) const;

    // Whether all the bytes were there. `offset` counts as the archive's records do.
    bool readAt(uint64_t offset, void* buffer, size_t count) const;

    DWFInputStream& stream() const { return *m_stream; }
    const std::shared_ptr<Budget>& budget() const { return m_budget; }

private:
    std::optional<uint64_t> findEndRecord() const;
    bool hasZip64Locator(uint64_t endRecord) const;
    bool load();
    ZipResult parseRecords(size_t count);

    mutable std::mutex m_streamMutex;
    MaybeOwned<DWFInputStream> m_stream;
    uint64_t m_prefixBytes = 0;  // what precedes the archive and is not counted in its offsets
    std::shared_ptr<Budget> m_budget;
    std::string m_records;
    std::vector<Entry> m_entries;
    using Index = std::vector<std::pair<std::string, size_t>>;  // normalised name and number, sorted
    static std::optional<size_t> find(const Index& index, std::string key);
    template <class KeyOf>
    Index indexBy(KeyOf&& keyOf) const;

    Index m_index;
    mutable std::mutex m_foldedMutex;
    mutable Index m_foldedIndex;
    ZipResult m_endResult = eZipEndOfList;
};

}  // namespace DWFCore

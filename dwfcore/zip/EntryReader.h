#pragma once

// One entry that is being read: where it stands in the archive, its keys and its inflater.
// Not thread-safe, but independent of all other entries. For use inside dwfcore/zip.

#include <memory>
#include <optional>
#include <string_view>

#include "dwfcore/Zlib.h"
#include "dwfcore/zip/Crypt.h"
#include "dwfcore/zip/Directory.h"

namespace DWFCore {

class unzLocal_EntryReadState {
public:
    unzLocal_EntryReadState(std::shared_ptr<const ZipDirectory> directory, const ZipCentralRecord& record);

    // Checks the local header and gets ready to read. REQUIRES: this comes first, and only once.
    ZipResult open(std::string_view name, std::string_view password);

    // The number of bytes delivered, which is less than `room` only at the end, or a failure, which is final.
    int64_t read(void* buffer, size_t room);

    uint32_t delivered() const { return m_delivered; }
    uint32_t remaining() const { return m_endedEarly ? 0 : m_entry.totals.uncompressedSize - m_delivered; }
    // Known only once every byte was delivered.
    bool crcMismatch() const { return m_delivered == m_entry.totals.uncompressedSize && m_crc != m_entry.totals.crc; }

    const ZipDirectory& directory() const { return *m_directory; }

private:
    bool encrypted() const { return m_entry.flags & eZipFlagEncrypted; }
    bool agreesWith(const ZipLocalHeader& local) const;
    ZipResult startDeciphering(std::string_view name, std::string_view password, std::string_view localExtra);
    bool fetch(void* buffer, size_t count);
    int64_t copyStored(char* buffer, size_t room);
    int64_t inflateInto(char* buffer, size_t room);
    void payForIdleInput();

    std::shared_ptr<const ZipDirectory> m_directory;
    ZipEntryFields m_entry;
    uint64_t m_position;  // of the next byte to fetch
    size_t m_unfetched;
    uint32_t m_delivered = 0;
    uint32_t m_crc = 0;
    bool m_endedEarly = false;
    int m_failure = eZipOk;

    zipCrypt_Keys m_keys;
    bool m_passwordInDoubt = false;

    std::optional<Inflater> m_inflater;  // none for a stored entry
    std::unique_ptr<char[]> m_input;
    std::string_view m_stored;  // what is left in m_input of a stored entry
    int64_t m_idleBytes = 0;
};

}  // namespace DWFCore

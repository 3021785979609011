#pragma once

// What the reader and the writer of ZIP archives must agree on. The records are laid out as in the file, which is
// little-endian like every machine we run on. Archives have one disk and 32-bit sizes.

#include <bit>
#include <cstdint>

namespace DWFCore {

static_assert(std::endian::native == std::endian::little);

// Results of the unzLocal_ and zipLocal_ functions. zlib's own codes (-2 to -6) pass through.
enum ZipResult : int {
    eZipOk = 0,
    eZipShortTransfer = -1,
    eZipEndOfList = -100,
    eZipBadArgument = -102,
    eZipBadArchive = -103,
    eZipOutOfMemory = -104,
    eZipCrcMismatch = -105,
    eZipBadPassword = -106,
    eZipTooLarge = -107,
};

enum ZipMethod : uint16_t { eZipStored = 0, eZipDeflated = 8 };

enum ZipFlag : uint16_t {
    eZipFlagEncrypted = 1,
    eZipFlagBest = 2,
    eZipFlagFast = 4,
    eZipFlagDataDescriptor = 8,
    eZipFlagUTF8 = 0x800,  // name and comment; without it other programs may take them for an old code page
};

struct ZipDate {
    uint32_t seconds = 0, minutes = 0, hours = 0;
    uint32_t day = 0;
    uint32_t month = 0;  // 0 to 11
    uint32_t year = 0;
};

inline constexpr uint16_t kZipVersion = 20;
inline constexpr uint32_t kZipFirstYear = 1980;

#pragma pack(push, 1)

// What is known of an entry only once all of it was written.
struct ZipTotals {
    uint32_t crc = 0;
    uint32_t compressedSize = 0;  // with the encryption header
    uint32_t uncompressedSize = 0;

    bool operator==(const ZipTotals&) const = default;
};

// The run of fields that the local header and the central record share.
struct ZipEntryFields {
    uint16_t versionNeeded = kZipVersion;
    uint16_t flags = 0;
    uint16_t method = 0;
    uint32_t dosDateTime = 0;
    ZipTotals totals;
    uint16_t nameLength = 0;
    uint16_t extraLength = 0;
};

// Followed by the name, the extra field and the data.
struct ZipLocalHeader {
    static constexpr uint32_t kSignature = 0x04034B50;
    uint32_t signature = kSignature;
    ZipEntryFields entry;
};

// Follows the data of an entry with eZipFlagDataDescriptor.
struct ZipDataDescriptor {
    uint32_t signature = 0x08074B50;
    ZipTotals totals;
};

// Followed by the name, the extra field and the comment.
struct ZipCentralRecord {
    static constexpr uint32_t kSignature = 0x02014B50;
    uint32_t signature = kSignature;
    uint16_t versionMadeBy = kZipVersion;
    ZipEntryFields entry;
    uint16_t commentLength = 0;
    uint16_t diskNumberStart = 0;
    uint16_t internalAttributes = 0;
    uint32_t externalAttributes = 0;
    uint32_t localHeaderOffset = 0;
};

// Twenty bytes that begin with this stand right before the end record of an archive with the 64-bit extension.
inline constexpr uint32_t kZip64LocatorSignature = 0x07064B50;
inline constexpr uint32_t kZip64LocatorBytes = 20;

// Followed by the comment.
struct ZipEndRecord {
    static constexpr uint32_t kSignature = 0x06054B50;
    uint32_t signature = kSignature;
    uint16_t disk = 0;
    uint16_t directoryDisk = 0;
    uint16_t entriesOnDisk = 0;
    uint16_t entries = 0;
    uint32_t directorySize = 0;
    uint32_t directoryOffset = 0;
    uint16_t commentLength = 0;
};

#pragma pack(pop)

static_assert(sizeof(ZipLocalHeader) == 30 && sizeof(ZipCentralRecord) == 46 && sizeof(ZipEndRecord) == 22);

}  // namespace DWFCore

/*
 * Delivers the plain bytes of one entry. open() compares the local header with the central record,
 * finds the data and, for an encrypted entry, sets up the keys. read() then takes bytes from
 * copyStored() or inflateInto(), which both get their input through fetch(), and keeps the CRC and
 * the count of delivered bytes. Because fetch() deciphers as it goes, the input has to be fetched
 * in order and only once.
 */
#include "dwfcore/zip/EntryReader.h"

#include <algorithm>
#include <utility>

#include "dwfcore/limits.h"

namespace DWFCore {

unzLocal_EntryReadState::unzLocal_EntryReadState(std::shared_ptr<const ZipDirectory> directory,
                                                 const ZipCentralRecord& record)
    : m_directory(std::move(directory)),
      m_entry(record.entry),
      m_position(record.localHeaderOffset),
      m_unfetched(record.entry.totals.compressedSize) {}

ZipResult unzLocal_EntryReadState::open(std::string_view name, std::string_view password) {
    ZipLocalHeader local;
    if (!m_directory->readAt(m_position, &local, sizeof local) || !agreesWith(local)) return eZipBadArchive;
    const uint64_t extraPosition = m_position + sizeof local + local.entry.nameLength;
    // The local extra field may differ in length from the central one, so the data is located by
    // the local header alone.
    m_position = extraPosition + local.entry.extraLength;

    if (m_entry.method == eZipDeflated && m_inflater.emplace().status() != Z_OK) return eZipOutOfMemory;
    // m_unfetched only shrinks from here on, so no later chunk can be larger than this buffer.
    m_input = std::make_unique_for_overwrite<char[]>(std::min(m_unfetched, kStreamBlockBytes));
    if (!encrypted()) return eZipOk;

    std::string extra(local.entry.extraLength, '\0');
    // Read past fetch(), which would decipher these plain bytes and count them as data.
    if (!m_directory->readAt(extraPosition, extra.data(), extra.size())) return eZipShortTransfer;
    return startDeciphering(name, password, extra);
}

bool unzLocal_EntryReadState::agreesWith(const ZipLocalHeader& local) const {
    // With a data descriptor the sizes and CRC follow the data, so the local ones are not compared
    // and the central ones hold.
    return local.signature == ZipLocalHeader::kSignature && local.entry.method == m_entry.method &&
           (m_entry.method == eZipStored || m_entry.method == eZipDeflated) &&
           local.entry.nameLength == m_entry.nameLength &&
           ((local.entry.flags & eZipFlagDataDescriptor) || local.entry.totals == m_entry.totals);
}

ZipResult unzLocal_EntryReadState::startDeciphering(std::string_view name, std::string_view password,
                                                    std::string_view localExtra) {
    m_keys = zipCrypt_KeysForEntry(name, password, localExtra);
    zipCrypt_Header header;
    // The header is part of the compressed size. A smaller size would make m_unfetched wrap around
    // in fetch().
    if (m_unfetched < header.size()) return eZipBadArchive;
    if (!fetch(header.data(), header.size())) return eZipShortTransfer;
    // Not every writer sets the check byte, so by itself it refuses nothing. It explains what goes wrong later.
    const uint8_t check = header.back();
    // Either of two bytes will do: for a dosDateTime of 0x58215A3C and a CRC of 0xA1B2C3D4, the
    // check byte may be 0x5A or 0xA1.
    m_passwordInDoubt = check != uint8_t(m_entry.dosDateTime >> 8) && check != uint8_t(m_entry.totals.crc >> 24);
    return eZipOk;
}

int64_t unzLocal_EntryReadState::read(void* buffer, size_t room) {
    if (m_failure != eZipOk) return m_failure;
    room = std::min<size_t>(room, remaining());
    if (room == 0) return 0;

    char* const bytes = static_cast<char*>(buffer);
    const int64_t count = m_inflater ? inflateInto(bytes, room) : copyStored(bytes, room);
    if (count < 0) return m_failure = count;
    m_crc = crc32_z(m_crc, static_cast<const Bytef*>(buffer), count);
    m_delivered += count;
    // If 100 bytes are claimed and the data ends after 60, this read returns 60, remaining() drops
    // to 0 and the next read returns 0.
    m_endedEarly = size_t(count) < room;
    // The CRC is complete only with the last byte, so earlier reads may already have delivered
    // wrongly deciphered bytes.
    if (encrypted() && crcMismatch()) return m_failure = eZipBadPassword;
    return count;
}

bool unzLocal_EntryReadState::fetch(void* buffer, size_t count) {
    // A failed read leaves the keys, the position and the count as they were.
    if (!m_directory->readAt(m_position, buffer, count)) return false;
    if (encrypted()) zipCrypt_DecryptBuffer(buffer, count, m_keys);
    m_position += count;
    m_unfetched -= count;
    return true;
}

// Each fetch takes the archive's lock and seeks, so small reads are served from a block.
int64_t unzLocal_EntryReadState::copyStored(char* buffer, size_t room) {
    const size_t held = m_stored.copy(buffer, room);
    m_stored.remove_prefix(held);
    const size_t missing = std::min(room - held, m_unfetched);
    if (missing == 0) return held;
    // A large request goes straight into the caller's buffer, without a copy through m_input.
    if (missing >= kStreamBlockBytes)
        return fetch(buffer + held, missing) ? int64_t(held + missing) : int64_t{eZipShortTransfer};

    // At least `missing` bytes, since that exceeds none of the three limits. m_input can be
    // overwritten, because m_stored is used up whenever something is missing.
    const size_t chunk = std::min({m_unfetched, remaining() - held, kStreamBlockBytes});
    if (!fetch(m_input.get(), chunk)) return eZipShortTransfer;
    m_stored = {m_input.get() + missing, chunk - missing};
    std::copy_n(m_input.get(), missing, buffer + held);
    return held + missing;
}

// Empty blocks cost time and yield no bytes for a parser to pay for. One reading is bounded by the size of the file,
// so nothing is refused here; but a manifest can name the entry any number of times.
void unzLocal_EntryReadState::payForIdleInput() {
    const int64_t idle = int64_t(m_inflater->totalConsumed()) - 2 * int64_t(m_inflater->totalProduced());
    // m_idleBytes is the highest value charged so far. After 1000 bytes in and 100 out, 800 are
    // charged; at 1500 in and 300 out the value is 900, and only 100 more are charged.
    if (idle > m_idleBytes)
        m_directory->budget()->take((idle - std::exchange(m_idleBytes, idle)) * limits::kIdleDeflateCost);
}

int64_t unzLocal_EntryReadState::inflateInto(char* buffer, size_t room) {
    size_t count = 0;
    while (count < room) {
        if (m_inflater->unconsumed() == 0) {
            // The chunk is 0 once the compressed data is used up. zlib then reports that it cannot
            // go on, which ends the loop for a stream without an end.
            const size_t chunk = std::min(m_unfetched, kStreamBlockBytes);
            if (!fetch(m_input.get(), chunk)) return eZipShortTransfer;
            m_inflater->feed(m_input.get(), chunk);
        }
        const auto [code, produced] = m_inflater->run(buffer + count, room - count, Z_SYNC_FLUSH);
        count += produced;
        payForIdleInput();
        if (code == Z_OK) continue;
        // Wrongly deciphered bytes can happen to form a short but valid deflate stream, so an
        // encrypted entry that ends early counts as a bad password.
        if (code == Z_STREAM_END) return encrypted() && count < room ? int64_t{eZipBadPassword} : int64_t(count);
        if (code == Z_MEM_ERROR) return eZipOutOfMemory;
        const bool noiseFromTheStart = encrypted() && code == Z_DATA_ERROR && m_inflater->totalProduced() == 0;
        return noiseFromTheStart || m_passwordInDoubt ? eZipBadPassword : code;
    }
    return count;
}

}  // namespace DWFCore

/*
 * Implements the traditional stream cipher of ZIP archives. A password is run through three 32-bit
 * keys, which then yield one mask byte at a time and advance with each plain byte. An entry begins
 * with an encrypted 12-byte header, and its data must continue with the keys as the header left
 * them.
 */
#include "dwfcore/zip/Crypt.h"

#include <zlib.h>

#include <algorithm>
#include <functional>
#include <random>
#include <span>
#include <string>

namespace DWFCore {
namespace {

// Works on a copy of the keys, which the compiler can keep in registers while bytes are stored.
class Cipher {
public:
    explicit Cipher(const zipCrypt_Keys& keys) : m_keys(keys) {}

    const zipCrypt_Keys& keys() const { return m_keys; }

    uint8_t keystreamByte() const {
        // The product fits 32 bits, as both factors stay below 65536. For a `key2` of 0x100, 258 *
        // 259 is 66822, the shift gives 261, and the returned byte is 5.
        const uint32_t t = (m_keys.key2 & 0xFFFF) | 2;
        return (t * (t ^ 1)) >> 8;
    }

    void update(uint8_t plain) {
        m_keys.key0 = crcStep(m_keys.key0, plain);
        // Each key feeds on the new value of the one before, so these three lines cannot change
        // places. Overflow wraps, as the cipher requires.
        m_keys.key1 = (m_keys.key1 + (m_keys.key0 & 0xFF)) * 0x08088405 + 1;
        m_keys.key2 = crcStep(m_keys.key2, m_keys.key1 >> 24);
    }

private:
    uint32_t crcStep(uint32_t crc, uint8_t byte) const { return m_crcTable[(crc ^ byte) & 0xFF] ^ (crc >> 8); }

    zipCrypt_Keys m_keys;
    const z_crc_t* m_crcTable = get_crc_table();
};

// Of the last byte only the top bit counts.
bool isEntryKeyMarker(std::string_view extra) {
    return extra.size() == kZipEntryKeyMarker.size() && extra.starts_with(kZipEntryKeyMarker.substr(0, 3)) &&
           (extra.back() & 0x80);
}

}  // namespace

void zipCrypt_InitKeys(std::string_view password, zipCrypt_Keys& keys) {
    Cipher cipher({});
    // The password ends at its first zero byte. Without one, find() gives npos and all of it is
    // used.
    for (const char byte : password.substr(0, password.find('\0'))) cipher.update(byte);
    keys = cipher.keys();
}

// REQUIRES: a name that is not empty, or the padding loop may never end. With a password of 6
// bytes and a name of 5, the key grows from 11 bytes to 36, and bytes 11 to 16 are mixed with the
// password. A key already longer than 32 bytes gets no padding and no mixing.
void zipCrypt_InitEntryKeys(std::string_view name, std::string_view password, zipCrypt_Keys& keys) {
    constexpr size_t kShortKeyBytes = 32;
    std::string key = std::string(password).append(name);
    const size_t paddingStart = key.size();
    while (key.size() <= kShortKeyBytes) key += name;
    // A zero byte that this makes ends the key. Stored packages rely on that.
    for (size_t i = 0; i < std::min(password.size(), key.size() - paddingStart); ++i) {
        key[paddingStart + i] ^= password[i];
    }
    zipCrypt_InitKeys(key, keys);
}

zipCrypt_Keys zipCrypt_KeysForEntry(std::string_view name, std::string_view password, std::string_view localExtra) {
    zipCrypt_Keys keys;
    // Without a name or a password, a marked entry falls back to the plain password keys.
    if (isEntryKeyMarker(localExtra) && !name.empty() && !password.empty()) {
        zipCrypt_InitEntryKeys(name, password, keys);
    } else {
        zipCrypt_InitKeys(password, keys);
    }
    return keys;
}

void zipCrypt_DecryptBuffer(void* buffer, size_t length, zipCrypt_Keys& keys) {
    Cipher cipher(keys);
    for (uint8_t& byte : std::span(static_cast<uint8_t*>(buffer), length)) {
        byte ^= cipher.keystreamByte();
        // The keys advance by the plain byte, so this follows the decryption. Writing them back at
        // the end lets data be processed in pieces of any size.
        cipher.update(byte);
    }
    keys = cipher.keys();
}

void zipCrypt_EncryptBuffer(void* buffer, size_t length, zipCrypt_Keys& keys) {
    Cipher cipher(keys);
    for (uint8_t& byte : std::span(static_cast<uint8_t*>(buffer), length)) {
        // The mask is taken before the keys advance, and the keys must see the byte before it is
        // masked.
        const uint8_t mask = cipher.keystreamByte();
        cipher.update(byte);
        byte ^= mask;
    }
    keys = cipher.keys();
}

void zipCrypt_MakeHeader(uint32_t check, zipCrypt_Header& header, zipCrypt_Keys& keys) {
    std::random_device random;
    std::generate_n(header.begin(), 10, std::ref(random));
    // The last two bytes let a reader test the password: a `check` of 0x12345678 gives 0x34 and
    // 0x12.
    header[10] = check >> 16;
    header[11] = check >> 24;
    zipCrypt_EncryptBuffer(header.data(), header.size(), keys);
}

}  // namespace DWFCore

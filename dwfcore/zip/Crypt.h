#pragma once

// The traditional encryption of the ZIP format: a stream cipher whose three keys start from a password and move on
// with every plain byte. Passwords and names are UTF-8 and end at their first zero byte.

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace DWFCore {

struct zipCrypt_Keys {
    uint32_t key0 = 0x12345678;
    uint32_t key1 = 0x23456789;
    uint32_t key2 = 0x34567890;

    bool operator==(const zipCrypt_Keys&) const = default;
};

// Precedes the data of an encrypted entry: ten random bytes and two check bytes.
using zipCrypt_Header = std::array<uint8_t, 12>;

// The local extra field of an entry whose keys come from its name as well as from the password.
inline constexpr std::string_view kZipEntryKeyMarker = "DWF\x80";

void zipCrypt_InitKeys(std::string_view password, zipCrypt_Keys& keys);

// For an entry with the marker. REQUIRES: `name` is not empty.
void zipCrypt_InitEntryKeys(std::string_view name, std::string_view password, zipCrypt_Keys& keys);

// Whichever of the two the entry's local extra field calls for.
zipCrypt_Keys zipCrypt_KeysForEntry(std::string_view name, std::string_view password, std::string_view localExtra);

// Both work in place and advance the keys.
void zipCrypt_DecryptBuffer(void* buffer, size_t length, zipCrypt_Keys& keys);
void zipCrypt_EncryptBuffer(void* buffer, size_t length, zipCrypt_Keys& keys);

// An encrypted header whose check bytes are the upper half of `check`.
void zipCrypt_MakeHeader(uint32_t check, zipCrypt_Header& header, zipCrypt_Keys& keys);

}  // namespace DWFCore

/*
 * Applies the ZIP cipher in place to whatever the source has just put into the caller's buffer.
 * Both directions share one base class and differ only in the constant table they hand it, with
 * the cipher function and the wording of the exceptions. The keys start from the password and
 * change with every byte, so the data must be read in order from its beginning.
 */
#include "dwfcore/CipherStream.h"

#include "dwfcore/Exception.h"

namespace DWFCore {

struct CipherInputStream::Direction {
    void (*apply)(void* buffer, size_t length, zipCrypt_Keys& keys);
    const char16_t* noSource;
    const char* readName;
    const char* seekName;
};

const CipherInputStream::Direction DWFDecryptingInputStream::kDirection = {
    zipCrypt_DecryptBuffer, u"An input stream has not been linked to the Decrypting stream.",
    "DWFCore::DWFDecryptingInputStream::read", "DWFCore::DWFDecryptingInputStream::seek"};

const CipherInputStream::Direction DWFEncryptingInputStream::kDirection = {
    zipCrypt_EncryptBuffer, u"An input stream has not been linked to the Encrypting stream.",
    "DWFCore::DWFEncryptingInputStream::read", "DWFCore::DWFEncryptingInputStream::seek"};

// A null source is accepted here and reported by the first read or seek. The table is kept by
// reference, so it must outlive the stream.
CipherInputStream::CipherInputStream(DWFInputStream* source, const DWFString& password, const Direction& direction)
    : DWFFilterInputStream(source, true), m_direction(direction) {
    zipCrypt_InitKeys(password.utf8(), m_keys);
}

size_t CipherInputStream::read(void* buffer, size_t bytesToRead) {
    if (!m_source) throw DWFIllegalStateException(m_direction.noSource, m_direction.readName);
    const size_t count = m_source->read(buffer, bytesToRead);
    // Only the bytes that arrived may go through, since any extra ones would advance the keys and
    // garble the next read.
    m_direction.apply(buffer, count, m_keys);
    return count;
}

int64_t CipherInputStream::seek(int origin, int64_t offset) {
    if (!m_source) throw DWFIllegalStateException(m_direction.noSource, m_direction.seekName);
    return m_source->seek(origin, offset);
}

DWFDecryptingInputStream::DWFDecryptingInputStream(DWFInputStream* source, const DWFString& password)
    : CipherInputStream(source, password, kDirection) {}

DWFEncryptingInputStream::DWFEncryptingInputStream(DWFInputStream* source, const DWFString& password)
    : CipherInputStream(source, password, kDirection) {}

}  // namespace DWFCore

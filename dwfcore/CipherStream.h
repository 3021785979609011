#pragma once

// Filters that apply the traditional ZIP cipher, without its 12-byte header, to a source that they always own.
// A wrong password is not noticed here. A seek leaves the keys as they are, so the bytes after it come out wrong.

#include "dwfcore/Stream.h"
#include "dwfcore/String.h"
#include "dwfcore/zip/Crypt.h"

namespace DWFCore {

class CipherInputStream : public DWFFilterInputStream {
public:
    size_t read(void* buffer, size_t bytesToRead) override;
    int64_t seek(int origin, int64_t offset) override;

protected:
    struct Direction;

    CipherInputStream(DWFInputStream* source, const DWFString& password, const Direction& direction);

private:
    const Direction& m_direction;
    zipCrypt_Keys m_keys;
};

class DWFDecryptingInputStream : public CipherInputStream {
public:
    DWFDecryptingInputStream(DWFInputStream* source, const DWFString& password);

private:
    static const Direction kDirection;
};

class DWFEncryptingInputStream : public CipherInputStream {
public:
    DWFEncryptingInputStream(DWFInputStream* source, const DWFString& password);

private:
    static const Direction kDirection;
};

}  // namespace DWFCore

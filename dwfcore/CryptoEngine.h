#pragma once

// The interfaces of digest and signature engines, and the registry that hands them out by number.
// This library brings no engine along, so callers must be ready to get none.

#include "dwfcore/Stream.h"
#include "dwfcore/String.h"

namespace DWFCore {

// What the provider returns; a dynamic_cast finds the kind.
class DWFCryptoEngine {
public:
    virtual ~DWFCryptoEngine() = default;
};

class DWFDigest : public DWFCryptoEngine {
public:
    virtual void update(const void* data, size_t bytes) = 0;
    // Whether update() may go on after the digest was asked for.
    virtual bool isDigestProgressive() const = 0;
    virtual DWFString digest() = 0;
    // Hands out the bytes of the digest and returns their number.
    virtual size_t digestRawBytes(unsigned char*& bytes) = 0;
    virtual DWFString digestBase64() = 0;
    // Starts a new digest.
    virtual void reset() = 0;
};

// Key material, in a form that only its engine knows.
class DWFCryptoKey {
public:
    virtual ~DWFCryptoKey() = default;
};

class DWFAsymmetricAlgorithm : public DWFCryptoEngine {
public:
    // The key stays the caller's.
    virtual void setKey(DWFCryptoKey* key, bool isPrivate) = 0;
    virtual void sign(DWFInputStream* digest, DWFOutputStream* signature, int digestEngineId) = 0;
    virtual bool verify(DWFInputStream* digest, DWFInputStream* signature, int digestEngineId) = 0;
};

class DWFCryptoEngineFactory {
public:
    virtual ~DWFCryptoEngineFactory() = default;
    virtual DWFCryptoEngine* build(int engineId) = 0;
};

// One registry for the process. Thread-safe.
class DWFCryptoEngineProvider {
public:
    enum EngineId { eRSA = 100, eDSA = 102, eMD5 = 302, eSHA1 = 314 };

    // A new engine that the caller deletes, or null when no factory has that number.
    static DWFCryptoEngine* CreateEngine(int engineId);

    // Takes `factory` over in place of the one that had the number. Null only removes that one.
    static void RegisterFactory(int engineId, DWFCryptoEngineFactory* factory);
};

}  // namespace DWFCore

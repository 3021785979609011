#pragma once

// Filters that feed every byte that passes to a digest engine, which they own.
// An operation that lacks its stream or the engine throws DWFIllegalStateException.

#include <memory>
#include <source_location>

#include "dwfcore/CryptoEngine.h"
#include "dwfcore/Stream.h"

namespace DWFCore {

class DWFDigestInputStream : public DWFFilterInputStream {
public:
    DWFDigestInputStream(DWFDigest* engine, DWFInputStream* source, bool ownsSource);

    size_t read(void* buffer, size_t bytesToRead) override;
    // The engine is not told: the digest covers exactly the bytes that were read.
    int64_t seek(int origin, int64_t offset) override;

    // Begins a new digest over another source.
    virtual void attach(DWFInputStream* source, bool ownsSource);
    virtual bool isDigestProgressive() const;
    virtual DWFString digest();
    virtual size_t digestRawBytes(unsigned char*& bytes);
    virtual DWFString digestBase64();

private:
    DWFDigest& linkedEngine(std::source_location where = std::source_location::current()) const;

    std::unique_ptr<DWFDigest> m_engine;
};

class DWFDigestOutputStream : public DWFOutputStream {
public:
    DWFDigestOutputStream(DWFDigest* engine, DWFOutputStream* target, bool ownsTarget);

    void flush() override;
    // Only the bytes that the target accepts enter the digest.
    size_t write(const void* buffer, size_t bytesToWrite) override;

    // Begins a new digest over another target.
    virtual void attach(DWFOutputStream* target, bool ownsTarget);
    virtual bool isDigestProgressive() const;
    virtual DWFString digest();
    virtual size_t digestRawBytes(unsigned char*& bytes);
    virtual DWFString digestBase64();

private:
    DWFDigest& linkedEngine(std::source_location where = std::source_location::current()) const;

    std::unique_ptr<DWFDigest> m_engine;
    MaybeOwned<DWFOutputStream> m_target;
};

}  // namespace DWFCore

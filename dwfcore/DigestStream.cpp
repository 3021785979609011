/*
 * Wraps an input or an output stream so that the bytes passing through also enter a digest. A
 * transfer first checks that stream and engine are both there, then moves the data, then hands the
 * engine as many bytes as were moved. The digest calls ask that engine for its result, and
 * attach() resets it before the next stream takes over.
 */
#include "dwfcore/DigestStream.h"

#include "dwfcore/Exception.h"

namespace DWFCore {
namespace {

// The default argument is evaluated at the call, so the exception names the calling method and not
// this helper.
DWFDigest& attached(const std::unique_ptr<DWFDigest>& engine,
                    std::source_location where = std::source_location::current()) {
    if (!engine) throw DWFIllegalStateException(u"A digest engine has not been attached to the digest stream.", where);
    return *engine;
}

}  // namespace

DWFDigestInputStream::DWFDigestInputStream(DWFDigest* engine, DWFInputStream* source, bool ownsSource)
    : DWFFilterInputStream(source, ownsSource), m_engine(engine) {}

size_t DWFDigestInputStream::read(void* buffer, size_t bytesToRead) {
    DWFDigest& engine = linkedEngine();
    const size_t count = m_source->read(buffer, bytesToRead);
    // With 4096 bytes asked for and 100 delivered, the engine gets 100; the rest of the buffer
    // holds no data from the source.
    engine.update(buffer, count);
    return count;
}

int64_t DWFDigestInputStream::seek(int origin, int64_t offset) {
    linkedEngine();
    return m_source->seek(origin, offset);
}

void DWFDigestInputStream::attach(DWFInputStream* source, bool ownsSource) {
    // Comes first, so that without an engine the exception leaves the former source in place.
    attached(m_engine).reset();
    m_source.reset(source, ownsSource);
}

// Needs only the engine, so it also answers while no source is linked, unlike the three digests
// below.
bool DWFDigestInputStream::isDigestProgressive() const { return attached(m_engine).isDigestProgressive(); }
DWFString DWFDigestInputStream::digest() { return linkedEngine().digest(); }
size_t DWFDigestInputStream::digestRawBytes(unsigned char*& bytes) { return linkedEngine().digestRawBytes(bytes); }
DWFString DWFDigestInputStream::digestBase64() { return linkedEngine().digestBase64(); }

DWFDigest& DWFDigestInputStream::linkedEngine(std::source_location where) const {
    if (!m_source) throw DWFIllegalStateException(u"An input stream has not been linked to the digest stream.", where);
    return attached(m_engine, where);
}

DWFDigestOutputStream::DWFDigestOutputStream(DWFDigest* engine, DWFOutputStream* target, bool ownsTarget)
    : m_engine(engine), m_target(target, ownsTarget) {}

void DWFDigestOutputStream::flush() {
    // Without a target this does nothing, while write() throws.
    if (m_target) m_target->flush();
}

size_t DWFDigestOutputStream::write(const void* buffer, size_t bytesToWrite) {
    DWFDigest& engine = linkedEngine();
    const size_t count = m_target->write(buffer, bytesToWrite);
    engine.update(buffer, count);
    return count;
}

void DWFDigestOutputStream::attach(DWFOutputStream* target, bool ownsTarget) {
    attached(m_engine).reset();
    m_target.reset(target, ownsTarget);
}

bool DWFDigestOutputStream::isDigestProgressive() const { return attached(m_engine).isDigestProgressive(); }
DWFString DWFDigestOutputStream::digest() { return linkedEngine().digest(); }
size_t DWFDigestOutputStream::digestRawBytes(unsigned char*& bytes) { return linkedEngine().digestRawBytes(bytes); }
DWFString DWFDigestOutputStream::digestBase64() { return linkedEngine().digestBase64(); }

// Passing `where` on makes either exception name the public method that called.
DWFDigest& DWFDigestOutputStream::linkedEngine(std::source_location where) const {
    if (!m_target) throw DWFIllegalStateException(u"An output stream has not been linked to the digest stream.", where);
    return attached(m_engine, where);
}

}  // namespace DWFCore

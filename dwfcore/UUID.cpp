/*
 * Makes identifiers from random numbers or from the clock, and turns their 16 bytes into text.
 * DWFUUID passes a request to its implementation, and a refusal there switches it to the clock for
 * good. Both sources count within the first four bytes and start afresh when those run out, so the
 * identifiers of one run share the other twelve.
 */
#include "dwfcore/UUID.h"

#include <sys/random.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <random>

namespace DWFCore {
namespace {

using Bytes = DWFUUIDImpl::Bytes;

// 16 bytes are 128 bits, which at 6 bits a character take 22 characters. `text` has no room for a
// terminator, so the length goes along.
DWFString squashed(const Bytes& bytes) {
    char text[22];
    return DWFString(text, DWFString::EncodeBase64(bytes.data(), bytes.size(), text, sizeof text, false));
}

DWFString hyphenated(const Bytes& bytes) {
    constexpr std::u16string_view kDigits = u"0123456789ABCDEF";
    DWFString text(36);
    for (size_t i = 0; i < bytes.size(); ++i) {
        if (i == 4 || i == 6 || i == 8 || i == 10) text += u'-';
        text.append(kDigits[bytes[i] >> 4]).append(kDigits[bytes[i] & 0xF]);
    }
    return text;
}

// The first three groups are stored little-endian but shown as numbers.
Bytes inTextOrder(Bytes bytes) {
    for (const auto& [left, right] : {std::pair{0, 3}, {1, 2}, {4, 5}, {6, 7}}) std::swap(bytes[left], bytes[right]);
    return bytes;
}

uint64_t ReadTimeStampCounter() { return std::chrono::steady_clock::now().time_since_epoch().count(); }

Bytes bytesFromClock() {
    // The count keeps two identifiers apart that are made within one step of the clock.
    static std::atomic<uint64_t> made = 0;
    const uint64_t time = ReadTimeStampCounter();
    const auto high = uint32_t(time >> 32);
    const struct {
        uint32_t timeHighAndVersion, timeLow;
        uint64_t randomAndVariant;
    } fields = {high << 16 | 0x1000 | (high >> 16 & 0x0FFF), uint32_t(time),
                (std::mt19937_64(time + made++)() & ~uint64_t(0xC000)) | 0x8000};
    Bytes bytes;
    std::memcpy(bytes.data(), &fields, bytes.size());
    return bytes;
}

}  // namespace

const DWFString& DWFUUIDImpl_System::uuid(bool squash) {
    if (!m_drawn) {
        if (getrandom(m_bytes.data(), m_bytes.size(), GRND_NONBLOCK) != ssize_t(m_bytes.size()))
            throw DWFNotImplementedException(u"Failed to acquire UUID");
        // The third group is stored little-endian, so its high byte is byte 7: 0xAB becomes 0x4B,
        // and the group is shown beginning with 4.
        m_bytes[7] = (m_bytes[7] & 0x0F) | 0x40;  // version 4: random
        m_bytes[8] = (m_bytes[8] & 0x3F) | 0x80;  // the standard variant
        m_drawn = true;
    }
    return m_text = squash ? squashed(m_bytes) : hyphenated(inTextOrder(m_bytes));
}

// Before anything is drawn, the step has no effect, as uuid() draws over it. From kLastCount on,
// the same path replaces all 16 bytes.
const DWFString& DWFUUIDImpl_System::next(bool squash) {
    constexpr uint32_t kLastCount = 0xFFFFFFEE;
    uint32_t count;
    std::memcpy(&count, m_bytes.data(), sizeof count);
    if (count++ >= kLastCount) m_drawn = false;
    std::memcpy(m_bytes.data(), &count, sizeof count);
    return uuid(squash);
}

DWFUUIDImpl_ANSI::DWFUUIDImpl_ANSI() : m_bytes(bytesFromClock()) {}

const DWFString& DWFUUIDImpl_ANSI::uuid(bool squash) {
    return m_text = squash ? squashed(m_bytes) : hyphenated(m_bytes);
}

// Counts from byte 3 towards byte 0. A byte at 0xFF stays there while the one before it goes up:
// 10 20 30 FF gives 10 20 31 FF.
const DWFString& DWFUUIDImpl_ANSI::next(bool squash) {
    int index = 3;
    while (index > 0 && m_bytes[index] == 0xFF) --index;
    if (index > 0 || m_bytes[0] < 0xFE)
        ++m_bytes[index];
    else
        m_bytes = bytesFromClock();
    return uuid(squash);
}

const DWFString& DWFUUID::call(const DWFString& (DWFUUIDImpl::*operation)(bool), bool squash) {
    if (!m_impl) m_impl = std::make_unique<DWFUUIDImpl_System>();
    try {
        return (*m_impl.*operation)(squash);
    } catch (const DWFNotImplementedException&) {
        // Texts that the old implementation returned end here with it.
        m_impl = std::make_unique<DWFUUIDImpl_ANSI>();
        return (*m_impl.*operation)(squash);
    }
}

}  // namespace DWFCore

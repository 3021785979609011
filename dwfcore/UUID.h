#pragma once

// Sequences of unique identifiers. Only the first of a sequence is random; each later one counts on from it.
// An identifier is shown as 36 characters of hyphenated hexadecimal or, squashed, as 22 of Base64 ("+_", no padding).
// A returned text lasts until the next call on the same object. Not thread-safe.

#include <array>
#include <cstdint>
#include <memory>

#include "dwfcore/String.h"

namespace DWFCore {

class DWFUUIDImpl {
public:
    using Bytes = std::array<uint8_t, 16>;

    virtual ~DWFUUIDImpl() = default;

    virtual std::unique_ptr<DWFUUIDImpl> clone() const = 0;
    // Both throw DWFNotImplementedException when no identifier is to be had.
    virtual const DWFString& uuid(bool squash) = 0;
    virtual const DWFString& next(bool squash) = 0;
};

// Starts from the system's random numbers and counts in the first group.
class DWFUUIDImpl_System final : public DWFUUIDImpl {
public:
    DWFUUIDImpl_System() = default;
    // Starts from the given identifier, whose first three groups are little-endian: for output that can be repeated.
    explicit DWFUUIDImpl_System(const Bytes& first) : m_bytes(first), m_drawn(true) {}

    std::unique_ptr<DWFUUIDImpl> clone() const override { return std::make_unique<DWFUUIDImpl_System>(*this); }
    const DWFString& uuid(bool squash) override;
    const DWFString& next(bool squash) override;

private:
    Bytes m_bytes = {};
    bool m_drawn = false;
    DWFString m_text;
};

// Needs nothing from the system but its clock.
class DWFUUIDImpl_ANSI final : public DWFUUIDImpl {
public:
    DWFUUIDImpl_ANSI();

    std::unique_ptr<DWFUUIDImpl> clone() const override { return std::make_unique<DWFUUIDImpl_ANSI>(*this); }
    const DWFString& uuid(bool squash) override;
    const DWFString& next(bool squash) override;

private:
    Bytes m_bytes;
    DWFString m_text;
};

// Uses the system's generator and, should that ever refuse, the portable one from then on.
class DWFUUID {
public:
    DWFUUID() = default;
    explicit DWFUUID(std::unique_ptr<DWFUUIDImpl> impl) : m_impl(std::move(impl)) {}

    // The current identifier.
    const DWFString& uuid(bool squash) { return call(&DWFUUIDImpl::uuid, squash); }
    // The following identifier; on a new object, the first.
    const DWFString& next(bool squash) { return call(&DWFUUIDImpl::next, squash); }

private:
    const DWFString& call(const DWFString& (DWFUUIDImpl::*operation)(bool), bool squash);

    std::unique_ptr<DWFUUIDImpl> m_impl;
};

}  // namespace DWFCore

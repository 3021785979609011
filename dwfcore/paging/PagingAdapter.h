#pragma once

// Where objects stay while they are paged out: blocks of bytes under integer identifiers.

#include <cstdint>
#include <vector>

namespace DWFCore {

class DWFInputAdapter {
public:
    virtual ~DWFInputAdapter() = default;

    // Leaves `bytes` empty for an identifier that was never saved.
    virtual void load(int32_t id, std::vector<uint8_t>& bytes) = 0;
};

class DWFOutputAdapter {
public:
    virtual ~DWFOutputAdapter() = default;

    // Replaces the block under `id`, or draws a new identifier for 0. Returns the identifier used.
    virtual int32_t save(const std::vector<uint8_t>& bytes, int32_t id) = 0;

    // Brackets a batch of saves. A commit that fails throws.
    virtual void begin() {}
    virtual void commit() {}
    virtual void rollback() {}
};

class DWFPagingAdapter : public DWFInputAdapter, public DWFOutputAdapter {};

}  // namespace DWFCore

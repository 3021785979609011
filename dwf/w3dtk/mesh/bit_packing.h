#pragma once

// Fields of 1 to 32 bits in a sequence of little-endian 32-bit words. Each word fills from its most significant bit
// down; a field that does not fit ends one word with its high bits and starts the next with the rest.

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <utility>
#include <vector>

namespace w3d {

// The greatest value of a field. REQUIRES: bits in 0..32.
constexpr uint32_t all_ones(int bits) { return uint32_t((uint64_t{1} << bits) - 1); }

// The bytes that `count` fields take.
constexpr size_t packed_size(size_t count, int bits) { return (count * bits + 31) / 32 * 4; }

class BitPacker {
public:
    // Appends the low bits of a value.
    void put(uint32_t value, int bits) {
        pending_ = pending_ << bits | (value & all_ones(bits));
        pending_bits_ += bits;
        if (pending_bits_ < 32) return;
        pending_bits_ -= 32;
        const uint32_t word = uint32_t(pending_ >> pending_bits_);
        for (int shift = 0; shift < 32; shift += 8) bytes_.push_back(uint8_t(word >> shift));
    }

    // All words begun, the last one filled up with zeros. Leaves the packer empty.
    std::vector<uint8_t> finish() {
        if (pending_bits_ > 0) put(0, 32 - pending_bits_);
        return std::exchange(bytes_, {});
    }

private:
    std::vector<uint8_t> bytes_;
    uint64_t pending_ = 0;
    int pending_bits_ = 0;
};

// Reads the whole words of `bytes`, which must outlive it. Beyond them it gives zeros, and ok() turns false.
class BitUnpacker {
public:
    explicit BitUnpacker(std::span<const uint8_t> bytes) : rest_(bytes) {}

    uint32_t get(int bits) {
        if (pending_bits_ < bits) {
            pending_ = pending_ << 32 | next_word();
            pending_bits_ += 32;
        }
        pending_bits_ -= bits;
        return uint32_t(pending_ >> pending_bits_) & all_ones(bits);
    }

    size_t bits_left() const { return rest_.size() / 4 * 32 + pending_bits_; }
    bool ok() const { return ok_; }

private:
    uint32_t next_word() {
        uint32_t word = 0;
        if (rest_.size() < sizeof word) {
            ok_ = false;
            return 0;
        }
        std::memcpy(&word, rest_.data(), sizeof word);
        rest_ = rest_.subspan(sizeof word);
        return word;
    }

    std::span<const uint8_t> rest_;
    uint64_t pending_ = 0;
    int pending_bits_ = 0;
    bool ok_ = true;
};

}  // namespace w3d

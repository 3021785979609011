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
        m_pending = m_pending << bits | (value & all_ones(bits));
        m_pending_bits += bits;
        if (m_pending_bits < 32) return;
        m_pending_bits -= 32;
        const uint32_t word = uint32_t(m_pending >> m_pending_bits);
        for (int shift = 0; shift < 32; shift += 8) m_bytes.push_back(uint8_t(word >> shift));
    }

    // All words begun, the last one filled up with zeros. Leaves the packer empty.
    std::vector<uint8_t> finish() {
        if (m_pending_bits > 0) put(0, 32 - m_pending_bits);
        return std::exchange(m_bytes, {});
    }

private:
    std::vector<uint8_t> m_bytes;
    uint64_t m_pending = 0;
    int m_pending_bits = 0;
};

// Reads the whole words of `bytes`, which must outlive it. Beyond them it gives zeros, and ok() turns false.
class BitUnpacker {
public:
    explicit BitUnpacker(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    uint32_t get(int bits) {
        if (m_pending_bits < bits) {
            m_pending = m_pending << 32 | next_word();
            m_pending_bits += 32;
        }
        m_pending_bits -= bits;
        return uint32_t(m_pending >> m_pending_bits) & all_ones(bits);
    }

    size_t bits_left() const { return m_rest.size() / 4 * 32 + m_pending_bits; }
    bool ok() const { return m_ok; }

private:
    uint32_t next_word() {
        uint32_t word = 0;
        if (m_rest.size() < sizeof word) {
            m_ok = false;
            return 0;
        }
        std::memcpy(&word, m_rest.data(), sizeof word);
        m_rest = m_rest.subspan(sizeof word);
        return word;
    }

    std::span<const uint8_t> m_rest;
    uint64_t m_pending = 0;
    int m_pending_bits = 0;
    bool m_ok = true;
};

}  // namespace w3d

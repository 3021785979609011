#pragma once

// The hash for every table whose keys come out of a file, texts and numbers alike. With std::hash a file can choose
// thousands of keys that share one bucket; this one is keyed at random in each process, so no file can know which do.
// The order of such a table therefore changes from run to run, and NO OUTPUT MAY DEPEND ON IT. Nor may a table pass
// between shared libraries, which have a key each. Thread-safe, and needs no library.

#include <unistd.h>

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

namespace DWFCore {

// Takes the bytes, seven at a time, as the coefficients of a polynomial, and evaluates that at a secret point modulo
// a prime. Two different polynomials of degree n agree at no more than n of the 2^61 points.
class Hasher {
public:
    // The size is part of the hash, so add("a").add("bc") differs from add("ab").add("c").
    Hasher& add(const void* data, size_t bytes) {
        step(bytes);
        auto* next = static_cast<const unsigned char*>(data);
        uint64_t word = 0;
        for (; bytes >= sizeof word; next += 7, bytes -= 7) {
            std::memcpy(&word, next, sizeof word);
            step(word << 8 >> 8);
        }
        for (word = 0; bytes > 0; --bytes) word = word << 8 | next[bytes - 1];
        step(word);
        return *this;
    }
    Hasher& add(std::string_view text) { return add(text.data(), text.size()); }
    Hasher& add(std::u16string_view text) { return add(text.data(), text.size() * sizeof(char16_t)); }
    Hasher& add(std::integral auto number) {
        if constexpr (sizeof number > sizeof(uint32_t)) step(uint64_t(number) >> 32);
        step(uint32_t(number));
        return *this;
    }

    size_t value() const {
        // Keys at equal distances have sums at equal distances, which some table sizes would spread badly.
        const uint64_t mixed = (m_sum ^ m_sum >> 31) * 0x9E3779B97F4A7C15;
        return mixed ^ mixed >> 29;
    }

private:
    static constexpr uint64_t kPrime = (uint64_t(1) << 61) - 1;

    static uint64_t secretPoint() {
        static const uint64_t point = [] {
            // Should the system have no entropy to give, the address is still random.
            uint64_t bits = reinterpret_cast<uintptr_t>(&bits) * 0x9E3779B97F4A7C15;
            [[maybe_unused]] const int failed = getentropy(&bits, sizeof bits);
            return bits % (kPrime - 2) + 2;
        }();
        return point;
    }

    // REQUIRES: coefficient < 2^56. The sum is reduced only so far that the next product fits.
    void step(uint64_t coefficient) {
        const auto product = static_cast<unsigned __int128>(m_sum + coefficient) * m_point;
        const uint64_t folded = (uint64_t(product) & kPrime) + uint64_t(product >> 61);
        m_sum = (folded & kPrime) + (folded >> 61);
    }

    uint64_t m_point = secretPoint();
    uint64_t m_sum = 1;
};

// For keys that are whole numbers or convert to a view of text. A key of several fields feeds them to a Hasher.
struct KeyedHash {
    // Not noexcept, which makes the standard tables remember each key's hash instead of computing it again.
    template <class Key>
    size_t operator()(const Key& key) const {
        return Hasher().add(key).value();
    }
};

template <class Key, class Value>
using HashMap = std::unordered_map<Key, Value, KeyedHash>;
template <class Key>
using HashSet = std::unordered_set<Key, KeyedHash>;

}  // namespace DWFCore

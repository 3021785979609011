#pragma once

// Floats as whole numbers of a chosen width, measured against a box, and blocks of such numbers.
//
// A block holds items of `dims` floats each. Its box has 2 * dims floats: all minima, then all maxima. The codes are
// packed as bit_packing.h describes, with one exception that belongs to the format: three axes of 8 bits are stored as
// plain bytes, three for each item (the "byte form"). So whoever needs the byte form asks for 3 axes and 8 bits.

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace w3d {

constexpr bool is_sample_width(int bits) { return bits >= 1 && bits <= 31; }

// One axis: `min` has the code 0 and `max` the greatest, and both come back exactly.
class Quantizer {
public:
    // The two round differently in the last place. Edgebreaker workspaces divide, everything else multiplies.
    enum class Step { times_reciprocal, divided };

    // REQUIRES: bits in 1..32.
    Quantizer(float min, float max, int bits, Step step = Step::times_reciprocal);

    uint32_t greatest_code() const { return m_greatest; }

    // The nearest code. Values outside the range get that of its nearer end, and NaN gets 0.
    uint32_t code(float value) const {
        // The scale has only 24 bits, so with wide codes the product may miss the greatest either way.
        if (value >= m_max && m_scale > 0) return m_greatest;
        const double scaled = (double(value) - m_min) * m_scale + 0.5;
        return scaled >= m_greatest ? m_greatest : scaled > 0 ? uint32_t(scaled) : 0;
    }

    // Codes outside the range give values outside it.
    float value(int64_t code) const { return code == m_greatest ? m_max : float(double(code) * m_step + m_min); }

private:
    float m_min, m_max;
    uint32_t m_greatest;
    float m_scale, m_step;
};

// The items that take part: those whose word has the bit, or all if there are no words.
struct Selection {
    std::span<const uint32_t> exists;  // REQUIRES: none, or one for each item.
    uint32_t bit = 0;

    bool has(size_t item) const { return exists.empty() || (exists[item] & bit) != 0; }
};

// Whether values, or the bounds of a box, are fit for quantising. An infinite one would leave no steps for the others.
bool are_finite(std::span<const float> values);

// The box around the selected items, but for infinite values. Without any, its minima are 1e20 and its maxima -1e20.
std::vector<float> bounding_box(std::span<const float> values, size_t dims, Selection selection = {});

// Whether quantising in that box moves no item further than by rounding, as it does those that lie outside.
bool fit_box(std::span<const float> values, size_t dims, int bits, std::span<const float> box);

// Exactly 1 for a normal that misses it only by rounding, so that it keeps its values; and for one without a length.
double normal_length(std::span<const float, 3> normal);

// Gives normals the length 1, which they need to be quantised between -1 and 1. Those that came out of such codes are
// nearly that long; they stay as they are, so that a copy is no further from the original.
void make_unit_normals(std::span<float> normals, const std::array<int, 3>& bits,
                       Quantizer::Step step = Quantizer::Step::times_reciprocal);

struct PackedFloats {
    std::vector<float> box;  // The one that was used.
    std::vector<uint8_t> bytes;
};

// Packs the selected items. A box that is empty, all zeros or not finite is replaced by their own; of a longer one the
// first 2 * dims floats count. Gives nothing if `bits` is outside 1..31. REQUIRES: dims > 0.
std::optional<PackedFloats> quantize_and_pack_floats(std::span<const float> values, size_t dims, int bits,
                                                     std::span<const float> box = {}, Selection selection = {});

// Replaces `values` by `count` items. `packed`, `count` and `bits` may come straight from a file: it answers false,
// before it allocates, if `bits` is outside 1..31 or `packed` is too short. REQUIRES: dims > 0, and a box for them.
[[nodiscard]] bool unpack_and_dequantize_floats(std::span<const uint8_t> packed, size_t count, size_t dims, int bits,
                                                std::span<const float> box, std::vector<float>& values);

}  // namespace w3d

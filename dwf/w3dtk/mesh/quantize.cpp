/*
 * Turns floats into whole-number codes and back, with one Quantizer for each axis of a box.
 * Packing first settles the box, then writes the codes of the selected items in order, as bytes or
 * as a bit stream; unpacking checks the length and reads them the same way. Both sides need the
 * same box, `dims` and `bits`, for the packed bytes hold only codes. The other functions help to
 * judge a box and to prepare normals.
 */
#include "dwf/w3dtk/mesh/quantize.h"

#include <algorithm>
#include <cmath>

#include "dwf/w3dtk/mesh/bit_packing.h"

namespace w3d {
namespace {

bool is_byte_form(size_t dims, int bits) { return dims == 3 && bits == 8; }

std::vector<Quantizer> axes_of(std::span<const float> box, size_t dims, int bits) {
    std::vector<Quantizer> axes;
    axes.reserve(dims);
    for (size_t axis = 0; axis < dims; ++axis) axes.emplace_back(box[axis], box[dims + axis], bits);
    return axes;
}

// Calls visit(value, axis).
template <class Visit>
void for_each_selected(std::span<const float> values, size_t dims, Selection selection, Visit visit) {
    const size_t count = values.size() / dims;
    for (size_t item = 0; item < count; ++item) {
        if (!selection.has(item)) continue;
        for (size_t axis = 0; axis < dims; ++axis) visit(values[item * dims + axis], axis);
    }
}

}  // namespace

Quantizer::Quantizer(float min, float max, int bits, Step step) : m_min(min), m_max(max), m_greatest(all_ones(bits)) {
    const double range = double(max) - min;
    // A flat axis gets scale 0 instead of a division by zero: every finite value has the code 0,
    // which comes back as `min`. For -1 to 1 in 8 bits the scale is 255 / 2 = 127.5, so 0 gets the
    // code 128 and comes back as about 0.0039.
    m_scale = min == max ? 0 : float(m_greatest / range);
    m_step = float(step == Step::divided ? range / m_greatest : range * float(1.0 / m_greatest));
}

bool are_finite(std::span<const float> values) {
    return std::ranges::all_of(values, [](float value) { return std::isfinite(value); });
}

std::vector<float> bounding_box(std::span<const float> values, size_t dims, Selection selection) {
    std::vector<float> box(dims, 1e20f);
    box.resize(2 * dims, -1e20f);
    for_each_selected(values, dims, selection, [&](float value, size_t axis) {
        if (std::isinf(value)) return;
        // The order of the arguments matters: a comparison with NaN is false, so std::min and
        // std::max return the first and the bound stays.
        box[axis] = std::min(box[axis], value);
        box[dims + axis] = std::max(box[dims + axis], value);
    });
    return box;
}

bool fit_box(std::span<const float> values, size_t dims, int bits, std::span<const float> box) {
    const uint32_t steps = all_ones(std::clamp(bits, 1, 31));
    for (size_t i = 0; i < values.size(); ++i) {
        const double min = box[i % dims], max = box[dims + i % dims], half_step = (max - min) / steps / 2;
        // Written as a negation so that NaN fails too. A box from 0 to 255 in 8 bits has steps of
        // 1 and takes values from -0.5 to 255.5.
        if (!(values[i] >= min - half_step && values[i] <= max + half_step)) return false;
    }
    return true;
}

double normal_length(std::span<const float, 3> normal) {
    constexpr double rounding = 1e-6;
    const double x = normal[0], y = normal[1], z = normal[2], square = x * x + y * y + z * z;
    return !std::isnormal(square) || std::abs(square - 1) <= rounding ? 1 : std::sqrt(square);
}

void make_unit_normals(std::span<float> normals, const std::array<int, 3>& bits, Quantizer::Step step) {
    const auto axis = [&](int i) { return Quantizer(-1, 1, std::clamp(bits[i], 1, 32), step); };
    const std::array axes{axis(0), axis(1), axis(2)};
    const auto is_coded = [](float value, const Quantizer& axis) { return axis.value(axis.code(value)) == value; };
    for (; normals.size() >= 3; normals = normals.subspan(3)) {
        const std::span<float, 3> normal = normals.first<3>();
        const double length = normal_length(normal);
        // The 8-bit codes 255, 128 and 128 give (1, 0.0039, 0.0039), whose square is 0.00003 above
        // 1. It is not of length 1, but each value survives coding unchanged, so it stays.
        if (length == 1 || std::ranges::equal(normal, axes, is_coded)) continue;
        for (float& value : normal) value = float(value / length);
    }
}

std::optional<PackedFloats> quantize_and_pack_floats(std::span<const float> values, size_t dims, int bits,
                                                     std::span<const float> box, Selection selection) {
    if (!is_sample_width(bits)) return std::nullopt;
    PackedFloats packed;
    if (!box.empty()) packed.box.assign(box.begin(), box.begin() + 2 * dims);
    // An empty range satisfies all_of, so this also catches a box that was not given.
    if (std::ranges::all_of(packed.box, [](float bound) { return bound == 0; }) || !are_finite(packed.box))
        packed.box = bounding_box(values, dims, selection);

    const std::vector<Quantizer> axes = axes_of(packed.box, dims, bits);
    if (is_byte_form(dims, bits)) {
        for_each_selected(values, dims, selection,
                          [&](float value, size_t axis) { packed.bytes.push_back(uint8_t(axes[axis].code(value))); });
    } else {
        BitPacker packer;
        for_each_selected(values, dims, selection,
                          [&](float value, size_t axis) { packer.put(axes[axis].code(value), bits); });
        packed.bytes = packer.finish();
    }
    return packed;
}

bool unpack_and_dequantize_floats(std::span<const uint8_t> packed, size_t count, size_t dims, int bits,
                                  std::span<const float> box, std::vector<float>& values) {
    if (!is_sample_width(bits)) return false;
    BitUnpacker unpacker(packed);
    const bool bytes = is_byte_form(dims, bits);
    // Divides rather than multiplies, so a huge `count` cannot overflow. Ten bytes in the byte
    // form hold 10 / 3 = 3 items.
    if (count > (bytes ? packed.size() : unpacker.bits_left() / bits) / dims) return false;

    const std::vector<Quantizer> axes = axes_of(box, dims, bits);
    values.resize(count * dims);
    for (size_t i = 0; i < values.size();)
        for (const Quantizer& axis : axes) {
            values[i] = axis.value(bytes ? packed[i] : unpacker.get(bits));
            ++i;
        }
    return true;
}

}  // namespace w3d

/*
 * Codes many polylines whose points lie in one array, and stores an axis that is constant within
 * every polyline only once, once for each polyline, or not at all. A writer checks the lengths,
 * works out the suboptions from the data, and lets mangle collect the stored floats in m_mangled,
 * the varying ones first and the leftovers behind them. They go out as plain floats, or packed by
 * compressed_points and leftovers. A reader fills m_mangled in the same order, and unmangle
 * spreads it over the points again; that takes the lengths, so they are coded before the
 * coordinates.
 */
#include "dwf/w3dtk/shapes/polypolypoint.h"

#include <numeric>
#include <utility>

#include "dwf/w3dtk/mesh/bit_packing.h"
#include "dwf/w3dtk/mesh/quantize.h"

using namespace w3d;

namespace {

// The values are the two-bit codes that Sharing holds for each axis, so their order is part of the
// file format.
enum Axis_Kind { Varying, Zero, One_Value, Per_Polyline };

constexpr int first_global_version = 806;
constexpr const char* bad_packing = "invalid data in TK_PolyPolypoint: packed points";

constexpr int sharing_shift(int axis) { return 8 + 2 * axis; }

void check_lengths(const Coder& io, const std::vector<int32_t>& lengths, size_t count) {
    // Signs are checked on their own because a negative length can hide in the sum: 5 and -2 add
    // up to 3, also in size_t.
    io.check(std::ranges::none_of(lengths, [](int32_t length) { return length < 0; }),
             "invalid data in TK_PolyPolypoint: negative length");
    io.check(std::accumulate(lengths.begin(), lengths.end(), size_t{0}) == count,
             "invalid data in TK_PolyPolypoint: sum of lengths should be equal to the point count");
}

// The codes of one axis in the line-extend scheme: each is expected on the straight line through the two before it, and
// is stored, in one bit more, as its distance from there.
class Extended_Line {
public:
    Extended_Line(float min, float max, int bits) : m_quantizer(min, max, bits) {}

    uint32_t encode(float value) {
        // Taken first, because advance changes the codes that origin depends on, and C++ leaves
        // the order of two calls in one subtraction open. With a greatest code of 255 and the
        // codes 10 and 12 before, 14 is expected and the origin is 269, so code 15 is stored as
        // 254.
        const int64_t origin = this->origin();
        return uint32_t(origin - advance(m_quantizer.code(value)));
    }
    float decode(uint32_t stored) { return m_quantizer.value(advance(origin() - stored)); }

private:
    // The expected code, moved up so that no distance from it is negative.
    int64_t origin() const {
        const int64_t greatest = m_quantizer.greatest_code();
        // The clamp keeps the expected code among those there are: after 240 and 250 it is 255,
        // not 260. A stored number thus runs from 0 to twice the greatest code, hence the
        // additional bit.
        return greatest + std::clamp<int64_t>(2 * m_last - m_before, 0, greatest);
    }
    int64_t advance(int64_t code) {
        // The first code also counts as the one before it, so the second is expected at the same
        // place. Encoder and decoder both pass the same codes through here, which keeps their
        // predictions equal.
        m_before = std::exchange(m_begun, true) ? m_last : code;
        return m_last = code;
    }

    Quantizer m_quantizer;
    int64_t m_last = 0, m_before = 0;
    bool m_begun = false;
};

std::vector<Extended_Line> lines_in(std::span<const float> box, size_t axes, int bits) {
    std::vector<Extended_Line> lines;
    for (size_t axis = 0; axis < axes; ++axis) lines.emplace_back(box[axis], box[axes + axis], bits);
    return lines;
}

std::vector<uint8_t> process_line_extend(std::span<const float> values, size_t axes, int bits,
                                         std::span<const float> box) {
    std::vector<Extended_Line> lines = lines_in(box, axes, bits);
    BitPacker packer;
    for (size_t i = 0; i < values.size(); ++i) packer.put(lines[i % axes].encode(values[i]), bits + 1);
    return packer.finish();
}

bool process_line_extend_points(std::span<const uint8_t> packed, size_t count, size_t axes, int bits,
                                std::span<const float> box, std::vector<float>& values) {
    // Tested before the resize, so that a large count with few bytes behind it is refused without
    // allocating.
    if (packed.size() < packed_size(count * axes, bits + 1)) return false;
    std::vector<Extended_Line> lines = lines_in(box, axes, bits);
    BitUnpacker unpacker(packed);
    values.resize(count * axes);
    for (size_t i = 0; i < values.size(); ++i) values[i] = lines[i % axes].decode(unpacker.get(bits + 1));
    return true;
}

}  // namespace

// Which coordinates are stored, and how many.
class TK_PolyPolypoint::Layout {
public:
    Layout(uint16_t options, size_t count, size_t polylines) : count(count), global(options & Global_Quantization) {
        for (int axis = 0; axis < 3; ++axis) {
            // With 10 points in 4 polylines, where x varies, y is Per_Polyline and z is Zero, axes
            // is 1 and leftovers is 4, so 14 floats are stored instead of 30.
            kinds[axis] = Axis_Kind(options >> sharing_shift(axis) & 3);
            axes += kinds[axis] == Varying;
            leftovers += kinds[axis] == One_Value ? 1 : kinds[axis] == Per_Polyline ? polylines : 0;
        }
    }

    size_t varying() const { return axes * count; }

    size_t count;
    bool global;
    Axis_Kind kinds[3];
    size_t axes = 0;
    size_t leftovers = 0;
};

void TK_PolyPolypoint::fields(Coder& io) {
    // analyze_points walks the points by these lengths, and would read past their end if the
    // lengths added up to more.
    if (io.writing()) check_lengths(io, lengths, points.size() / 3);
    const uint16_t options = io.value<uint16_t>("Suboptions", io.writing() ? suboptions_to_write(io) : 0);
    const size_t count = io.count("Point_Count", points.size() / 3);
    length_fields(io, options, count);

    const Layout layout(options, count, lengths.size());
    if (io.writing()) mangle(layout);

    uint8_t used = Exact;
    if (options & Compressed) {
        used = io.value<uint8_t>("Compression_Scheme", !io.binary()            ? Exact
                                                       : scheme == Line_Extend ? Line_Extend
                                                                               : Quantized);
        if (!io.binary()) used = Exact;
    }
    if (used == Exact) {
        io.array("Points", m_mangled, layout.varying() + layout.leftovers);
    } else {
        compressed_points(io, layout, used);
    }

    // The stored floats do not bound the size of the result: when all three axes are Zero there
    // are none, yet unmangle still makes 3 * count of them.
    io.once([&] { io.charge(3 * count * sizeof(float)); });
    io.decode([&] {
        unmangle(layout);
        suboptions = options;
        scheme = used;
    });
}

uint16_t TK_PolyPolypoint::suboptions_to_write(const Coder& io) const {
    uint16_t options = (suboptions & ~Sharing) | analyze_points();
    // Values that are not finite give no range to quantize in. This has to precede the test of the
    // scene's box, which asks for a fit only where Compressed is left.
    if (!are_finite(points)) options &= ~Compressed;
    // The scene's box has a range for three axes, and none for leftovers.
    const std::optional<Box>& scene = io.toolkit().GetSceneBounds();
    if (options & Sharing || !io.since(first_global_version) || !scene || !are_finite(*scene) ||
        (io.binary() && options & Compressed && !fit_box(points, 3, io.toolkit().options.vertex_bits / 3, *scene))) {
        options &= ~Global_Quantization;
    }
    if (lengths.size() != 1) options &= ~Single;
    // Without a count, a reader stops at the last polyline that has points.
    if (!lengths.empty() && lengths.back() == 0) options |= Counted;
    return options & Single ? options & ~Counted : options;
}

// The sharing bits that the points allow.
uint16_t TK_PolyPolypoint::analyze_points() const {
    uint16_t sharing = 0;
    for (int axis = 0; axis < 3 && !points.empty(); ++axis) {
        // Starts with the narrowest kind that the first point allows and widens it on the way.
        // With z at 0, 0 in one polyline and 5, 5 in the next, it goes from Zero to Per_Polyline,
        // which adds 3 << 12. A NaN differs from itself and makes its axis Varying; -0 equals 0
        // and comes back as 0.
        Axis_Kind kind = points[axis] == 0 ? Zero : One_Value;
        size_t first = 0;
        for (size_t line = 0; line < lengths.size() && kind != Varying; first += lengths[line++]) {
            for (size_t i = first; i < first + lengths[line] && kind != Varying; ++i) {
                const float value = points[3 * i + axis];
                if (value != points[axis]) kind = Per_Polyline;
                if (value != points[3 * first + axis]) kind = Varying;
            }
        }
        sharing |= kind << sharing_shift(axis);
    }
    return sharing;
}

void TK_PolyPolypoint::length_fields(Coder& io, uint16_t options, size_t count) {
    const size_t polylines = options & Counted ? io.count("Primitive_Count", lengths.size()) : 0;
    if (options & Single) {
        io.decode([&] { lengths = {int32_t(count)}; });
    } else if (options & Counted) {
        io.array("Length", lengths, polylines);
    } else {
        io.addends("Length", lengths, count);
    }
    io.decode([&] { check_lengths(io, lengths, count); });
    io.check(lengths.size() <= size_t{limits::count});
}

void TK_PolyPolypoint::mangle(const Layout& layout) {
    m_mangled.clear();
    for (size_t i = 0; i < 3 * layout.count; ++i) {
        if (layout.kinds[i % 3] == Varying) m_mangled.push_back(points[i]);
    }
    for (int axis = 0; axis < 3; ++axis) {
        if (layout.kinds[axis] == One_Value) m_mangled.push_back(points[axis]);
        if (layout.kinds[axis] != Per_Polyline) continue;
        // An empty polyline takes a neighbour's value, which does not widen the range.
        for (size_t first = 0; const int32_t length : lengths) {
            // With lengths 2, 0 and 3, the empty polyline takes point 2, the first of the next
            // one; an empty one at the end takes the last point. The subtraction cannot wrap, as
            // analyze_points finds Per_Polyline only where there are points.
            m_mangled.push_back(points[3 * std::min(first, layout.count - 1) + axis]);
            first += length;
        }
    }
}

void TK_PolyPolypoint::unmangle(const Layout& layout) {
    points.assign(3 * layout.count, 0);
    auto next = m_mangled.begin();
    for (size_t i = 0; i < points.size(); ++i) {
        if (layout.kinds[i % 3] == Varying) points[i] = *next++;
    }
    for (int axis = 0; axis < 3; ++axis) {
        const Axis_Kind kind = layout.kinds[axis];
        if (kind == Varying || kind == Zero) continue;
        for (size_t i = 0; const int32_t length : lengths) {
            for (const size_t end = i + length; i < end; ++i) points[3 * i + axis] = *next;
            // Per_Polyline moves on after an empty polyline too, since mangle stored a value for
            // it; One_Value stays on its single float until the axis is done.
            next += kind == Per_Polyline;
        }
        next += kind == One_Value;
    }
}

void TK_PolyPolypoint::compressed_points(Coder& io, const Layout& layout, uint8_t used_scheme) {
    BStreamFileToolkit& toolkit = io.toolkit();
    const bool extended = used_scheme == Line_Extend;
    io.check(extended || used_scheme == Quantized, "unhandled compression scheme in TK_PolyPolypoint::Read");
    io.check(!layout.global || toolkit.GetSceneBounds(),
             "error in TK_PolyPolypoint::read_compressed_points: global quantization requested without bounding");

    const auto values = std::span(m_mangled).first(io.writing() ? layout.varying() : 0);
    Box box = layout.global ? *toolkit.GetSceneBounds() : Box{};
    const auto range = std::span(box).first(2 * layout.axes);
    if (!layout.global) {
        if (!values.empty()) std::ranges::copy(bounding_box(values, layout.axes), range.begin());
        io.field("Box", range);
    }
    const int bits = io.value<int32_t>("Bits", toolkit.options.vertex_bits / 3);
    io.check(bits >= 1 && bits <= (extended ? 30 : 31), bad_packing);

    // Without this, a shape whose axes are all shared would write the bytes of an earlier packing.
    if (io.writing()) m_packed_points.clear();
    if (!values.empty()) {
        // The result is used untested because suboptions_to_write has dropped Compressed for
        // points that are not finite, and the scene's box for points that do not fit it.
        m_packed_points = extended ? process_line_extend(values, layout.axes, bits, range)
                                   : quantize_and_pack_floats(values, layout.axes, bits, range)->bytes;
        toolkit.NoteQuantizationError(int(all_ones(bits)), range.data(), int(layout.axes));
    }
    io.array("Packed", m_packed_points, io.length("Length", m_packed_points.size()));
    io.once([&] { io.charge((layout.varying() + layout.leftovers) * sizeof(float)); });
    io.decode([&] {
        const auto unpack = extended ? process_line_extend_points : unpack_and_dequantize_floats;
        io.check(layout.axes == 0 || unpack(m_packed_points, layout.count, layout.axes, bits, range, m_mangled),
                 bad_packing);
    });
    // Comes last because a reader appends these values behind the varying ones, where unmangle
    // looks for them.
    leftovers(io, layout, bits);
}

void TK_PolyPolypoint::leftovers(Coder& io, const Layout& layout, int bits) {
    if (layout.leftovers == 0) return;
    if (layout.leftovers == 1) {
        const float value = io.value<float>("Leftover", io.writing() ? m_mangled.back() : 0);
        return io.decode([&] { m_mangled.push_back(value); });
    }

    io.check(!layout.global, "invalid data in TK_PolyPolypoint: leftovers without a range");
    std::array<float, 2> range{};
    if (io.writing()) {
        // The leftovers of all axes are packed as if they were one axis, in one range: a shared x
        // of 1 and a z from 100 to 200 give the range 1 to 200.
        PackedFloats packed = *quantize_and_pack_floats(std::span(m_mangled).last(layout.leftovers), 1, bits);
        range = {packed.box[0], packed.box[1]};
        m_packed_leftovers = std::move(packed.bytes);
        io.toolkit().NoteQuantizationError(int(all_ones(bits)), range.data(), 1);
    }
    io.value<uint8_t>("Scheme", Quantized);
    io.field("Range", range);
    io.array("Packed", m_packed_leftovers, io.length("Length", m_packed_leftovers.size()));
    io.decode([&] {
        std::vector<float> values;
        io.check(unpack_and_dequantize_floats(m_packed_leftovers, layout.leftovers, 1, bits, range, values),
                 bad_packing);
        m_mangled.insert(m_mangled.end(), values.begin(), values.end());
    });
}

TK_Status TK_PolyPolypoint::Execute(BStreamFileToolkit& toolkit) {
    toolkit.ClearLastKeys();
    for (size_t i = 0; i < lengths.size(); ++i) TK_TRY(toolkit.append_last_key(-1));
    return TK_Ok;
}

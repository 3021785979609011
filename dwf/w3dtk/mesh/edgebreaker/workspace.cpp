/*
 * Turns the bytes of a workspace into a Workspace and back, and estimates the memory that decoding
 * will take. Both directions follow one layout: the header, the ops at one byte each, the extras,
 * then the residuals of the points and of the normals, with each section starting at a whole word.
 * Reading passes each section to a function of its own, and a count is held against the bytes that
 * are left before a list grows to it. Writing builds the sections first, because the header needs
 * their lengths. A change to one direction needs its counterpart in the other.
 */
#include "dwf/w3dtk/mesh/edgebreaker/workspace.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/mesh/bit_packing.h"

namespace w3d::edgebreaker {
namespace {

// Numbers and whole structs are copied between memory and file without swapping bytes.
static_assert(std::endian::native == std::endian::little);

using Bytes = std::vector<uint8_t>;

struct Header {
    Form form;
    uint8_t reserved;
    uint8_t points_coding;
    uint8_t normals_coding;
    uint32_t op_count;
    uint32_t extras_length;
    uint32_t points_length;
    uint32_t point_count;
    uint32_t normals_length;  // The first form ends before it.
};
static_assert(sizeof(Header) == 24);

// 20 bytes for the first form, 24 for the others. A Header read from 20 bytes keeps a
// normals_length of zero, so its section of normals comes out empty.
size_t header_size(Form form) { return form == Form::points_only ? offsetof(Header, normals_length) : sizeof(Header); }

// Zero has two senses: in the separate forms it means shorts, in the combined form that the values
// are absent.
enum Coding : uint8_t { coded_as_shorts = 0, coded_as_stream = 1, coded_combined = 3 };

// The counts come first in the order of these bits, then the lists, then the box and the bit
// counts. The merge offsets have no count of their own, since there are as many as merge
// positions.
enum ExtrasFlag : uint32_t {
    has_hole_sizes = 0x01,
    has_merge_positions = 0x02,
    has_merge_offsets = 0x04,
    has_dummies = 0x08,
    has_vertex_merges = 0x10,
    has_box = 0x20,
    has_point_bits = 0x40,
    has_normal_bits = 0x80,
};

// A number takes the first width that holds it, and each width before that is filled with ones.
using Widths = std::span<const int>;
// Ends at 31 bits, so a residual beyond 2^30 - 1 either way cannot be written with it.
constexpr int separate_widths[] = {2, 6, 10, 14, 18, 22, 26, 31};
constexpr int small_widths[] = {2, 6, 10, 14, 18, 22, 26, 31, 32};
constexpr int large_widths[] = {16, 31, 32};
// The least that a number can take in any of the three lists. NumberReader::append() bounds its
// counts by it, so a narrower width above must lower it too.
constexpr size_t least_width = 2;

// Added to a number to make it a field that is not negative. Two bits hold -1..1 as 0..2, which
// leaves 3, all ones, as the sign to go on. So 5 becomes 3 in two bits, then 5 + 31 = 36 in six.
constexpr int64_t bias(int width) { return all_ones(width - 1); }

constexpr size_t whole_words(size_t length) { return (length + 3) / 4 * 4; }

// ---- Reading. Both readers give zeros or nothing after a failure, so that it is enough to ask at the end.

class ByteReader {
public:
    explicit ByteReader(std::span<const uint8_t> bytes) : m_rest(bytes) {}

    std::span<const uint8_t> take(size_t length) {
        // A failure stays: once a length was too great, later calls give nothing even if their own
        // length would fit.
        m_ok = m_ok && length <= m_rest.size();
        if (!m_ok) return {};
        const std::span<const uint8_t> taken = m_rest.first(length);
        m_rest = m_rest.subspan(length);
        return taken;
    }

    // Also passes the gap up to the next word, which the last section may lack.
    std::span<const uint8_t> section(size_t length) {
        const std::span<const uint8_t> taken = take(length);
        // Five bytes are followed by a gap of three. Taking no more than is left keeps a last
        // section without its gap from counting as a failure.
        take(std::min(whole_words(length) - length, m_rest.size()));
        return taken;
    }

    template <class T>
    T get(size_t length = sizeof(T)) {
        // Starts from zeros, so that a failed read gives zeros and a shorter length leaves the
        // tail zero. The length must not exceed the size of T.
        T value{};
        std::ranges::copy(take(length), reinterpret_cast<uint8_t*>(&value));
        return value;
    }

    template <class T>
    std::vector<T> list(uint32_t count) {
        const std::span<const uint8_t> bytes = take(count * sizeof(T));
        // Sized by what was taken and not by the count, so a false count takes no memory.
        std::vector<T> values(bytes.size() / sizeof(T));
        std::ranges::copy(bytes, reinterpret_cast<uint8_t*>(values.data()));
        return values;
    }

    bool ok() const { return m_ok; }

private:
    std::span<const uint8_t> m_rest;
    bool m_ok = true;
};

class NumberReader {
public:
    explicit NumberReader(std::span<const uint8_t> bytes) : m_bits(bytes) {}

    int32_t get(Widths widths) {
        // The inverse of NumberWriter::put(): a field of ones leads to the next width. If the last
        // width is all ones too, there is no number, and the reader fails.
        for (const int width : widths)
            if (const uint32_t field = m_bits.get(width); field != all_ones(width)) return int32_t(field - bias(width));
        m_ok = false;
        return 0;
    }

    void append(std::vector<int32_t>& numbers, int64_t count, Widths widths) {
        // Checked before the resize: with at least two bits to a number, one byte can announce
        // four numbers, or 16 bytes of memory, and no more. A negative count fails here as well,
        // which read_strips() relies on.
        m_ok = m_ok && count >= 0 && size_t(count) <= m_bits.bits_left() / least_width;
        if (!m_ok) return;
        numbers.resize(numbers.size() + count);
        for (int32_t& number : std::span(numbers).last(count)) number = get(widths);
    }

    bool ok() const { return m_ok && m_bits.ok(); }

private:
    BitUnpacker m_bits;
    bool m_ok = true;
};

// Sums of numbers from a file wrap around; whoever uses them checks their range.
int32_t wrapping_sum(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }

bool read_extras(std::span<const uint8_t> bytes, edgebreaker_extras& extras) {
    // Without a section the extras keep their defaults. That is no error.
    if (bytes.empty()) return true;
    ByteReader in(bytes);
    const auto flags = in.get<uint32_t>();
    const auto count_of = [&](ExtrasFlag flag) { return flags & flag ? in.get<uint32_t>() : 0; };
    // These four reads must stay in this order and before the lists, since each takes the next
    // word of the section.
    const uint32_t holes = count_of(has_hole_sizes);
    const uint32_t merges = count_of(has_merge_positions);
    const uint32_t dummies = count_of(has_dummies);
    const uint32_t vertex_merge_words = count_of(has_vertex_merges);

    extras.hole_sizes = in.list<int32_t>(holes);
    extras.merge_positions = in.list<int32_t>(merges);
    if (flags & has_merge_offsets) extras.merge_offsets = in.list<int32_t>(merges);
    extras.dummies = in.list<int32_t>(dummies);
    // Counted in words, two to a merge. An odd count is refused at the end.
    extras.vertex_merges = in.list<VertexMerge>(vertex_merge_words / 2);
    if (flags & has_box) extras.box = in.get<QuantizationBox>();
    if (flags & has_point_bits) extras.point_bits = in.get<BitCounts>();
    if (flags & has_normal_bits) extras.normal_bits = in.get<BitCounts>();

    // The file holds distances from the entry before: 5, 3, 4 become 5, 8, 12. Of a vertex merge
    // only the vertex is stored so; its point stands as it is.
    for (int32_t last = 0; int32_t & dummy : extras.dummies) last = dummy = wrapping_sum(last, dummy);
    for (int32_t last = 0; VertexMerge & merge : extras.vertex_merges)
        last = merge.vertex = wrapping_sum(last, merge.vertex);
    return in.ok() && vertex_merge_words % 2 == 0;
}

bool read_separate(std::span<const uint8_t> bytes, uint8_t coding, int32_t point_count,
                   std::optional<Residuals>& residuals) {
    // Leaves the residuals unset, which tells absent values from an empty list.
    if (bytes.empty()) return true;
    if (coding == coded_as_shorts) {
        ByteReader in(bytes);
        const std::vector<int16_t> shorts = in.list<int16_t>(3 * point_count);
        residuals.emplace(shorts.begin(), shorts.end());
        return in.ok();
    }
    NumberReader in(bytes);
    in.append(residuals.emplace(), 3 * point_count, separate_widths);
    return coding == coded_as_stream && in.ok();
}

bool read_strips(NumberReader& in, int64_t op_count, std::vector<Strip>& strips) {
    const int32_t count = in.get(large_widths);
    // A strip has at least one triangle, so there cannot be more strips than ops. A negative count
    // passes here and fails in append().
    if (count > op_count) return false;
    std::vector<int32_t> distances, further_vertices;
    in.append(distances, count, large_widths);
    in.append(further_vertices, count, small_widths);
    if (!in.ok()) return false;

    strips.reserve(count);
    // Separate triangles would take four words each, a count and three indices, and a strip takes
    // one more than its size. Two triangles give room for 8: a strip of four vertices takes 5, and
    // the 3 that remain are too few for another.
    int64_t corner = 0, room = 4 * op_count;
    for (int32_t i = 0; i < count; ++i) {
        // In 64 bits, since a damaged number near the top of 32 bits would overflow when 3 is
        // added.
        const int64_t size = int64_t{3} + further_vertices[i];
        corner += distances[i];
        room -= 1 + size;
        // Asked at each step, before the narrowing to 32 bits. Distances may be negative, so
        // strips need not come in the order of their corners, but each sum must be a corner.
        if (corner < 0 || corner >= 3 * op_count || size < 3 || room < 0) return false;
        strips.push_back({int32_t(corner), int32_t(size)});
    }
    return true;
}

bool read_combined(std::span<const uint8_t> bytes, const Header& header, Workspace& workspace) {
    if (bytes.empty()) return true;
    NumberReader in(bytes);
    // The flag and both counts stand before the values, and the strips come last, behind the
    // points and the normals. All of them share one stream of bits, so no part can be skipped.
    const bool has_strips = in.get(small_widths) != 0;
    workspace.seed_count = in.get(large_widths);
    workspace.predicted_count = in.get(large_widths);
    // A number of two bits takes four bytes, so their count must be one that decoding_size() has allowed for.
    const bool has_values = header.points_coding > 0 || header.normals_coding > 0;
    if (has_values && (std::min(workspace.seed_count, workspace.predicted_count) < 0 ||
                       int64_t{workspace.seed_count} + workspace.predicted_count > workspace.point_count))
        return false;
    const auto read_residuals = [&](Residuals& residuals) {
        in.append(residuals, int64_t{3} * workspace.seed_count, large_widths);
        in.append(residuals, int64_t{3} * workspace.predicted_count, small_widths);
    };
    if (header.points_coding > 0) read_residuals(workspace.points.emplace());
    if (header.normals_coding > 0) read_residuals(workspace.normals.emplace());
    // read_strips() asks in.ok() itself once it has read its last number, so a failure in the
    // residuals shows there too.
    return has_strips ? read_strips(in, header.op_count, workspace.strips.emplace()) : in.ok();
}

// ---- Writing

template <class T>
void append(Bytes& bytes, const T& value) {
    const auto* first = reinterpret_cast<const uint8_t*>(&value);
    bytes.insert(bytes.end(), first, first + sizeof value);
}

class NumberWriter {
public:
    void put(int64_t number, Widths widths) {
        for (const int width : widths) {
            // Mirrors NumberReader::get(). The range is the same on both sides of zero, so -2^31
            // fits no width, not even 32 bits, and makes finish() give nothing.
            if (std::abs(number) <= bias(width)) return m_bits.put(uint32_t(number + bias(width)), width);
            m_bits.put(all_ones(width), width);
        }
        m_ok = false;
    }

    void put_all(std::span<const int32_t> numbers, Widths widths) {
        for (const int32_t number : numbers) put(number, widths);
    }

    std::optional<Bytes> finish() { return m_ok ? std::optional(m_bits.finish()) : std::nullopt; }

private:
    BitPacker m_bits;
    bool m_ok = true;
};

Bytes write_extras(const edgebreaker_extras& extras) {
    const auto flag_if = [](bool present, uint32_t flag) { return present ? flag : 0; };
    const uint32_t flags =
        flag_if(!extras.hole_sizes.empty(), has_hole_sizes) |
        flag_if(!extras.merge_positions.empty(), has_merge_positions | has_merge_offsets) |
        flag_if(!extras.dummies.empty(), has_dummies) | flag_if(!extras.vertex_merges.empty(), has_vertex_merges) |
        flag_if(extras.box.has_value(), has_box) | flag_if(extras.point_bits != default_bit_counts, has_point_bits) |
        flag_if(extras.normal_bits != default_bit_counts, has_normal_bits);
    Bytes out;
    append(out, flags);
    // Empty lists have neither flag nor count. Vertex merges are counted in words, hence twice
    // their number.
    for (const size_t count : {extras.hole_sizes.size(), extras.merge_positions.size(), extras.dummies.size(),
                               2 * extras.vertex_merges.size()})
        if (count > 0) append(out, uint32_t(count));

    // The offsets are written without a count, so there must be as many as merge positions, or the
    // reader would take what follows from the wrong place.
    for (const auto* list : {&extras.hole_sizes, &extras.merge_positions, &extras.merge_offsets})
        for (const int32_t entry : *list) append(out, entry);
    // Stores each entry less the one before it, which read_extras() sums up again.
    for (int32_t last = 0; const int32_t dummy : extras.dummies) append(out, dummy - std::exchange(last, dummy));
    for (int32_t last = 0; const VertexMerge& merge : extras.vertex_merges)
        append(out, VertexMerge{merge.vertex - std::exchange(last, merge.vertex), merge.point});
    if (flags & has_box) append(out, *extras.box);
    if (flags & has_point_bits) append(out, extras.point_bits);
    if (flags & has_normal_bits) append(out, extras.normal_bits);
    return out;
}

std::optional<Bytes> write_separate(const std::optional<Residuals>& residuals, bool as_shorts) {
    Bytes shorts;
    // Absent values give empty bytes, which is a success. Only std::nullopt means that a number
    // did not fit.
    if (!residuals) return shorts;
    if (!as_shorts) {
        NumberWriter out;
        out.put_all(*residuals, separate_widths);
        return out.finish();
    }
    for (const int32_t residual : *residuals) {
        // Cut to 16 bits it would put this point, and those predicted from it, far off.
        if (!std::in_range<int16_t>(residual)) return std::nullopt;
        append(shorts, int16_t(residual));
    }
    return shorts;
}

std::optional<Bytes> write_combined(const Workspace& workspace) {
    NumberWriter out;
    out.put(workspace.strips.has_value(), small_widths);
    out.put(workspace.seed_count, large_widths);
    out.put(workspace.predicted_count, large_widths);
    const auto write_residuals = [&](std::span<const int32_t> residuals) {
        // The seeds come first and in wide fields, the predicted points after them in narrow ones.
        // The list must hold at least three numbers for each seed.
        out.put_all(residuals.first(3 * workspace.seed_count), large_widths);
        out.put_all(residuals.subspan(3 * workspace.seed_count), small_widths);
    };
    if (workspace.points) write_residuals(*workspace.points);
    if (workspace.normals) write_residuals(*workspace.normals);
    if (workspace.strips) {
        out.put(std::ssize(*workspace.strips), large_widths);
        // All corners, then all sizes, as read_strips() takes them. The first corner is stored as
        // its distance from 0.
        for (int32_t last = 0; const Strip& strip : *workspace.strips)
            out.put(strip.corner - std::exchange(last, strip.corner), large_widths);
        for (const Strip& strip : *workspace.strips) out.put(strip.size - 3, small_widths);
    }
    return out.finish();
}

}  // namespace

bool are_bit_counts(const BitCounts& counts, int most) {
    return std::ranges::all_of(counts, [&](int32_t bits) { return bits >= 1 && bits <= most; });
}

uint64_t decoding_size(std::span<const uint8_t> bytes) {
    if (bytes.empty()) return 0;
    ByteReader in(bytes);
    const auto header = in.get<Header>(header_size(Form{bytes[0]}));
    const bool combined = header.form == Form::combined;
    const bool has_normals = (combined ? header.normals_coding : header.normals_length) > 0;
    // Each dummy adds a vertex beyond the points and takes four bytes of the extras, so their
    // length bounds the number of dummies.
    const uint64_t ops = header.op_count, vertices = uint64_t{header.point_count} + header.extras_length / 4;
    // A damaged header may claim anything; reading then ends before it has taken any memory.
    if (std::max<uint64_t>(ops, header.extras_length) > bytes.size() || header.point_count > 3 * ops) return 0;
    const uint64_t splits = std::ranges::count(in.take(ops), uint8_t(Op::split));

    // Ops, corners, points, normals and predictors stay to the end. Loops and predictions go before the faces come.
    const uint64_t lasting = 25 * ops + 12 * vertices * (1 + has_normals + !combined);
    // The greater of two needs that do not overlap in time. With 1000 ops, 502 points, no extras,
    // normals or splits in the combined form: 25000 + 6024 + max(16064, 16000) = 47088.
    return lasting + std::max(32 * vertices + 48 * splits, 16 * ops);
}

std::optional<Workspace> read_workspace(std::span<const uint8_t> bytes) {
    if (bytes.empty() || Form{bytes[0]} > Form::combined) return std::nullopt;
    Workspace workspace;
    workspace.form = Form{bytes[0]};
    const bool combined = workspace.form == Form::combined;

    ByteReader in(bytes);
    const auto header = in.get<Header>(header_size(workspace.form));
    if (!in.ok()) return std::nullopt;
    // A workspace without ops is valid and has nothing but its form; the rest of the header is
    // passed over.
    if (header.op_count == 0) return workspace;
    if (header.op_count > limits::count || header.point_count > std::min<uint32_t>(3 * header.op_count, limits::count))
        return std::nullopt;
    workspace.point_count = int32_t(header.point_count);

    workspace.ops = ByteReader(in.section(header.op_count)).list<Op>(header.op_count);
    const std::span<const uint8_t> extras = in.section(header.extras_length);
    const std::span<const uint8_t> points = in.section(header.points_length);
    const std::span<const uint8_t> normals = in.section(combined ? 0 : header.normals_length);
    // The order matters: after a failed section the ops are empty, and an empty list has no
    // maximum. The enum's order makes one comparison enough, since M and M' stand last.
    if (!in.ok() || std::ranges::max(workspace.ops) > (combined ? Op::split : Op::merge) ||
        !read_extras(extras, workspace.extras))
        return std::nullopt;

    if (combined) {
        if (!read_combined(points, header, workspace)) return std::nullopt;
    } else {
        // The separate forms have no seeds, so all points count as predicted. Their normals are
        // read as a stream whatever normals_coding says.
        workspace.short_residuals = header.points_coding == coded_as_shorts;
        workspace.predicted_count = workspace.point_count;
        if (!read_separate(points, header.points_coding, workspace.point_count, workspace.points) ||
            !read_separate(normals, coded_as_stream, workspace.point_count, workspace.normals))
            return std::nullopt;
    }
    // Asked only for values that are there, so senseless bit counts do no harm where nothing uses
    // them.
    if (workspace.points && !are_bit_counts(workspace.extras.point_bits)) return std::nullopt;
    if (workspace.normals && !are_bit_counts(workspace.extras.normal_bits)) return std::nullopt;
    return workspace;
}

std::optional<std::vector<uint8_t>> write_workspace(const Workspace& workspace) {
    const bool combined = workspace.form == Form::combined;
    const Bytes extras = write_extras(workspace.extras);
    const std::optional<Bytes> points =
        combined ? write_combined(workspace) : write_separate(workspace.points, workspace.short_residuals);
    const std::optional<Bytes> normals =
        workspace.form == Form::separate_normals ? write_separate(workspace.normals, false) : Bytes();
    if (!points || !normals) return std::nullopt;

    Header header{};
    header.form = workspace.form;
    header.op_count = uint32_t(workspace.ops.size());
    header.extras_length = uint32_t(extras.size());
    header.points_length = uint32_t(points->size());
    header.point_count = uint32_t(workspace.point_count);
    header.normals_length = uint32_t(normals->size());
    if (workspace.points)
        header.points_coding = combined                    ? coded_combined
                               : workspace.short_residuals ? coded_as_shorts
                                                           : coded_as_stream;
    // In the combined form the normals lie in the section of the points. This length repeats that
    // section's, and the reader takes no separate section for it.
    if (workspace.normals && combined) {
        header.normals_coding = coded_combined;
        header.normals_length = header.points_length;
    }

    // The first form copies 20 bytes, which cuts off normals_length.
    Bytes out(header_size(workspace.form));
    std::memcpy(out.data(), &header, out.size());
    for (const Op op : workspace.ops) out.push_back(uint8_t(op));
    for (const Bytes* section : {&extras, &*points, &*normals}) {
        if (section->empty()) continue;
        // The gap goes before a section and not after it, so the last one ends without one. The
        // header is whole words long, so gaps counted from the start of the file agree with those
        // the reader counts from each section.
        out.resize(whole_words(out.size()));
        out.insert(out.end(), section->begin(), section->end());
    }
    return out;
}

}  // namespace w3d::edgebreaker

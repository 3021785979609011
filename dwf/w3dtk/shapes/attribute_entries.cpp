/*
 * Reads and writes the entries of a shape's attribute section, each behind its sub-opcode. The
 * table of codings says what an entry holds, and `Entry` does the work: its `fields` takes the
 * same path in both directions, from the head and range through the listed numbers to the values.
 * A writer gathers and packs the values before that path; a reader unpacks them on it and stores
 * them in the shape at its end. Numbers and values lie in `EntryBuffers`, outside `Entry`, so a
 * replay finds them again. A reader has to ask `element_of` about a sub-opcode before it calls
 * `read_entry`.
 */
#include "dwf/w3dtk/shapes/attribute_entries.h"

#include <cmath>
#include <numbers>
#include <tuple>
#include <utility>

#include "dwf/w3dtk/mesh/bit_packing.h"
#include "dwf/w3dtk/mesh/quantize.h"
#include "dwf/w3dtk/shapes/attribute_codings.h"
#include "dwf/w3dtk/shapes/face_regions.h"
#include "dwf/w3dtk/shapes/narrow_numbers.h"

namespace w3d {
namespace {

using enum AttributeCoding::Kind;

// The first versions that have these.
constexpr int packed_version = 650;  // any number of bits; before it, three bytes for a value or else floats
constexpr int regions_version = 705;
constexpr int angles_version = 907;
constexpr int late_version = 1105;
constexpr int text_strings_version = 1160;
constexpr int width_version = 1175;

// Has no row in the table of codings, so `element_of`, `read_entry` and `write_entries` each treat
// it apart.
constexpr uint8_t face_regions = 51;
constexpr int most_whole_bits = 24;  // those of a float
// A reader acts on the scheme for packed normals alone; for the other kinds it is taken from the
// stream and not looked at.
enum Scheme : uint8_t { Quantized = 1, Exact = 4, Quantized_Angles = 7 };

constexpr float pi = std::numbers::pi_v<float>;
// A box has the least value of each dimension first and then the greatest, so two angles fill four
// places: least -pi and 0, greatest pi and pi. These boxes are fixed on both sides and are not
// written.
constexpr Box normal_box{-1, -1, -1, 1, 1, 1}, color_box{0, 0, 0, 1, 1, 1}, angle_box{-pi, 0, pi, pi};

const AttributeCoding* coding_of(uint8_t sub_opcode) {
    for (const AttributeCoding& coding : attribute_codings()) {
        if (sub_opcode == coding.all || sub_opcode == coding.some) return &coding;
    }
    return nullptr;
}

// Of the several codings of normals and parameters a writer takes one, and others are too new for its target.
bool is_chosen(const Coder& io, const AttributeCoding& coding, const ShapeAttributes& shape) {
    const uint32_t flags = io.toolkit().options.write_flags;
    const bool exact_normals = flags & Write_Exact_Normals;
    const auto exact_parameters = [&] {
        // Values that are not finite have no place in a quantisation box, so they take the exact
        // form even without the flag, though only where the target knows that form.
        return io.since(width_version) && (flags & Write_Exact_Parameters || !are_finite(shape.parameters));
    };
    switch (coding.kind) {
        // For any flags and version just one of the three normal codings holds, and likewise one
        // of the two for parameters. Two at once would write the attribute twice.
        case Packed_Normals: return !exact_normals;
        case Exact_Normals: return exact_normals && !io.since(angles_version);
        case Exact_Angles: return exact_normals && io.since(angles_version);
        case Packed_Parameters: return !exact_parameters();
        case Exact_Parameters: return exact_parameters();
        default: return !coding.is_late() || io.since(late_version);
    }
}

std::vector<std::string>& strings_of(ShapeAttributes& shape, const AttributeCoding& coding) {
    return coding.element == Element::vertex ? shape.marker_symbol_strings : shape.edge_pattern_strings;
}

void round_near_integers(std::vector<float>& values) {
    for (float& value : values) {
        // Adding a half before cutting finds the nearest whole number: 2.999995 gives 3 and
        // becomes 3, while 2.4 gives 2, is 0.4 away and stays.
        const float whole = std::trunc(value + 0.5f);
        if (std::abs(value - whole) <= 0.00001f) value = whole;
    }
}

// One entry behind its sub-opcode, for values of type T. A replay makes it anew, so its own members are only what
// finished steps give again.
template <class T>
class Entry {
public:
    // The type of the held vector picks the buffer, floats or bytes. For parameters the width
    // starts as 0 and is not usable before `head`, or `choose_settings` when writing, has set it.
    Entry(Coder& io, const AttributeCoding& coding, bool some, ShapeAttributes& shape, size_t elements,
          std::vector<T>& held, EntryBuffers& buffers)
        : m_io(io),
          m_coding(coding),
          m_some(some),
          m_shape(shape),
          m_held(held),
          m_buffers(buffers),
          m_numbers(buffers.numbers),
          m_values(std::get<std::vector<T>&>(std::tie(buffers.floats, buffers.bytes))),
          m_elements(elements),
          m_old(!io.since(packed_version)),
          m_width(coding.width) {}

    void read() {
        fields();
        // Storing comes last, so values, existence bits and parameter width in the shape change
        // only when all fields are in. Strings are the exception: `named_value` puts them into the
        // shape one by one.
        m_io.decode([&] { store(); });
    }

    // REQUIRES: the buffers' numbers are those of the elements that have the attribute.
    void write(const Box& bounding) {
        m_box = bounding;
        // The order matters: `gather` needs the width and scheme chosen here, `pack` needs the
        // gathered values, and `fields` writes the box and bits that `pack` may still change.
        choose_settings();
        gather();
        // As a reader does when it meets the first.
        if (is(Named) && std::ranges::count(m_values, named_by_string) > 0) {
            m_io.charge(m_elements * sizeof(std::string));
        }
        if (m_io.binary() && is_quantized()) pack();
        const IndentScope oddly_deeper(m_io.toolkit(), is(Packed_Normals) && !m_some);
        fields();
    }

private:
    static constexpr bool of_floats = std::is_same_v<T, float>;

    bool is(AttributeCoding::Kind kind) const { return m_coding.kind == kind; }
    bool of_faces() const { return m_coding.element == Element::face; }
    // Indices for targets before 650 go out as plain floats; the other packed kinds then have one
    // byte for a number.
    bool is_quantized() const { return m_coding.is_packed() && !(m_old && is(Packed_Indices)); }
    bool as_angles() const {
        // Angles replace three coordinates by two numbers, so 100 normals are 200 numbers. Packed
        // normals do this in binary only; their text keeps three coordinates even under the scheme
        // for angles.
        return is(Angles) || is(Exact_Angles) ||
               (is(Packed_Normals) && m_scheme == Quantized_Angles && m_io.binary() && !m_old);
    }
    // How many numbers a value is in the stream.
    size_t dims() const { return as_angles() ? 2 : m_width; }

    // The text of some forms has a value for every element, listed or not.
    bool has_all_values() const {
        // With 3 of 1000 faces coloured, the text has 1000 colours and the binary form 3.
        // `gather`, `text_values` and `store` must all ask this, or values and elements would fall
        // out of step.
        if (!m_some || m_io.binary()) return !m_some;
        return is(Packed_Parameters) || (of_faces() && (is(Packed_Colors) || (is(Packed_Indices) && !m_old)));
    }
    bool has_lines() const {
        if (has_all_values() || is(Packed_Normals)) return false;
        // A line for each value is needed in binary only where a string may follow a byte; in text
        // it serves the kinds that are not packed and the old versions.
        return m_io.binary() ? is(Named) : m_old || !m_coding.is_packed();
    }
    // Normals in a scheme that is unknown are read and dropped.
    bool is_understood() const {
        return !is(Packed_Normals) || !m_io.binary() || (m_old && m_some) || m_scheme == Quantized ||
               m_scheme == Quantized_Angles;
    }
    std::span<const float> quantization_box() const {
        if (is(Packed_Normals)) return as_angles() ? angle_box : normal_box;
        return is(Packed_Colors) ? color_box : m_box;
    }

    // --- The fields

    void fields() {
        const bool renamed = m_some && is(Packed_Colors) && !of_faces();
        m_io.group(renamed ? "Vertex_Marker_Color" : m_coding.group, [&] {
            const OutdentScope oddly_level(m_io.toolkit(), is(Packed_Parameters) && !m_some && m_old);
            // In binary the box and bits must come before the values, which cannot be unpacked
            // without them. Text values are already plain numbers, so there the range can follow.
            const bool range_comes_last = is(Packed_Parameters) && !m_some && !m_old && !m_io.binary();
            head();
            if (!range_comes_last) range();
            // At each entry, since one of a few bytes may cost time for all elements.
            m_io.once([&] { m_io.charge(m_elements * m_width * sizeof(T)); });
            const size_t count = m_some ? listed_elements() : m_elements;
            if (has_lines()) {
                value_lines();
            } else if (m_io.binary()) {
                binary_values(count);
            } else {
                text_values(has_all_values() ? m_elements : count);
            }
            if (range_comes_last) range();
        });
    }

    bool has_settings() const {
        // `head` and `range` both rest on this. Late kinds have a scheme but no range, and the
        // exact kinds before them have neither.
        if (is(Packed_Normals)) return m_io.binary() || !m_some;
        return is(Packed_Parameters) || (m_coding.is_packed() && !m_old);
    }

    void head() {
        if (has_settings() || m_coding.is_late()) m_io.field("Compression_Scheme", m_scheme);
        if (m_coding.width != 0) return;
        // Where the stream does not state a width, a parameter has three numbers.
        const bool stated = m_io.needs(width_version) || is(Exact_Parameters);
        m_width = stated ? m_io.value<uint8_t>("Parameter_Width", m_width) : 3;
        check_width(m_width);
    }

    // The upper limit also protects the box: `range` uses two numbers for each dimension, so a
    // width of 3 fills all six and a width of 4 would run past the end.
    void check_width(size_t width) const { m_io.check(width >= 1 && width <= 3, "invalid vertex parameter width"); }

    void range() {
        if (!has_settings()) return;
        // Parameters of width 2 have a box of four numbers. Indices have the whole box of six,
        // though only the first two mean anything for one dimension.
        const size_t box_size = is(Packed_Parameters) ? 2 * m_width : is(Packed_Indices) ? m_box.size() : 0;
        // Before version 650 the bits stand in front of the box, and from then on behind it.
        if (m_old) m_io.field("Bits_Per_Sample", m_bits);
        if (box_size > 0) m_io.field("Bounding_Box", std::span(m_box).first(box_size));
        if (!m_old) m_io.field("Bits_Per_Sample", m_bits);
    }

    // Answers the count as it is stated. A reader's numbers are then in order, and fewer if some were repeated.
    size_t listed_elements() {
        // The width follows from the number of elements, not of listed ones, so a reader knows it
        // before the count. 255 elements need one byte and 256 need two, since the count itself
        // may be 256.
        const NarrowNumbers form{m_elements <= UINT8_MAX ? 1u : m_elements <= UINT16_MAX ? 2u : 4u};
        const auto count_field = [&]<class Wire>(Wire) {
            return m_io.count<Wire>(m_coding.count_tag, m_numbers.size(), m_coding.bad_count,
                                    m_coding.bad_count ? m_elements : limits::count);
        };
        const size_t count = m_coding.bad_count ? form.with_type(count_field) : count_field(int32_t{});

        if (m_io.binary()) {
            std::vector<uint8_t> written;
            if (m_io.writing()) form.append(m_numbers, written);
            // A writer's `packed` already holds the values that `pack` made, so the numbers go out
            // through a vector of their own. A reader uses `packed` for the numbers first, and
            // must widen them before the values overwrite it.
            m_io.array("", m_io.writing() ? written : m_buffers.packed, count * form.width);
            m_io.once([&] { m_io.charge(count * sizeof(int32_t)); });
            m_io.decode([&] { m_numbers = form.widened(m_buffers.packed); });
        } else {
            const char* tag = m_coding.width == 0 ? "Parameter_Indices" : "Progress";
            m_io.decode([&] { m_numbers.clear(); });
            m_io.list(m_numbers, count, [&](int32_t& number) { m_io.field(tag, number); });
        }
        m_io.decode([&] { order_numbers(); });
        return count;
    }

    void order_numbers() {
        if (!std::ranges::is_sorted(m_numbers)) {
            // The work is paid for before the sort, and a list that is already in order costs
            // nothing.
            m_io.pass(m_io.toolkit().Spend(m_numbers.size() * limits::work_per_sorted_item));
            std::ranges::sort(m_numbers);
        }
        m_numbers.erase(std::unique(m_numbers.begin(), m_numbers.end()), m_numbers.end());
        // In a sorted list the two ends stand for all the rest: 3, 7, 9 fit ten elements because 3
        // is not negative and 9 is below 10. `store` and `named_value` use the numbers as
        // subscripts without another test.
        if (m_numbers.empty() || (m_numbers.front() >= 0 && size_t(m_numbers.back()) < m_elements)) return;
        const bool second = m_old && m_coding.is_packed() && !is(Packed_Normals) && !of_faces();
        m_io.fail((std::string(m_coding.bad_index) + (!second ? "" : is(Packed_Colors) ? "(2)" : " (2)")).c_str());
    }

    void binary_values(size_t count) {
        const size_t listed = m_some ? m_numbers.size() : count;
        if (!is_quantized()) return m_io.array("", m_values, listed * dims());

        std::vector<uint8_t>& packed = m_buffers.packed;
        if (!m_old) {
            // The length in bytes is in the stream, so normals of an unknown scheme can be passed
            // over without knowing how they are packed.
            m_io.array("", packed, m_io.length("", packed.size()));
            return m_io.decode([&] { unpack(count, m_bits); });
        }
        // Here the bits are those of a whole normal: ten normals of 20 bits take (200 + 7) / 8 =
        // 25 bytes. Otherwise each value takes three bytes, one for a number.
        const bool by_bits = is(Packed_Normals) && !m_some && m_scheme != Quantized;
        m_io.array("", packed, by_bits ? (m_bits * listed + 7) / 8 : 3 * listed);
        m_io.decode([&] { unpack(listed, 8); });
    }

    void text_values(size_t count) {
        // Some text forms state the number of values once more, and a different number means that
        // the entry does not belong to this shape.
        if (const std::string tag = restated_count_tag(); !tag.empty()) {
            m_io.check(m_io.count(tag, count) == count, "an attribute's count does not fit its shape");
        }
        // Writers disagree on whether an empty array has a line.
        if (count == 0 && !m_io.comes(m_coding.array_tag, false)) return;
        m_io.array(m_coding.array_tag, m_values, count * dims(), of_floats ? Decimal : is(Named) ? Hex_Bytes : Raw);
    }

    std::string restated_count_tag() const {
        if (is(Packed_Normals)) return m_some ? "" : m_coding.count_tag;
        if (m_old || !(is(Packed_Colors) || is(Packed_Indices))) return "";
        return of_faces() ? "Face_Count" : m_some ? std::string(m_coding.array_tag) + "_Count" : "Point_Count";
    }

    void value_lines() {
        // A reader needs room for all lines beforehand, since each line fills its value in place.
        m_io.decode([&] { m_values.assign(m_numbers.size() * dims(), T{}); });
        m_io.repeat(m_numbers.size(), [&](size_t i) {
            if (is(Named)) return named_value(m_values[i], m_numbers[i]);
            if (is(Plain) && m_width == 1) return m_io.field(m_coding.line_tag, m_values[i], of_floats ? Decimal : Raw);
            m_io.field(m_coding.line_tag, std::span(m_values).subspan(i * dims(), dims()));
        });
    }

    void named_value(T& value, size_t element) {
        if (m_io.writing() && !m_io.binary() && value == named_by_string && !m_io.needs(text_strings_version)) {
            // Text for such a target has no place for the string, so the byte becomes 0 and the
            // handler notes the version that would have held it. Only the gathered copy changes,
            // not the shape.
            value = 0;
            m_io.handler().NeedVersion(text_strings_version);
        }
        m_io.field(m_coding.line_tag, value);
        if (value != named_by_string) return;

        std::vector<std::string>& strings = strings_of(m_shape, m_coding);
        std::string& text = m_buffers.text;
        if (m_io.writing()) text = strings.empty() ? "" : strings[element];
        // The length is one byte, so a string may have at most 255.
        const size_t length = m_io.count<uint8_t>("String_Length", text.size(), "string too long", UINT8_MAX);
        m_io.text(m_coding.element == Element::vertex ? "Symbol_Strings" : "Pattern_Strings", text, length);
        m_io.decode([&] {
            // The first string makes room for one at every element, and that room is charged
            // before it is made. Later strings find the vector filled and cost nothing more here.
            if (strings.empty()) m_io.charge(m_elements * sizeof(std::string));
            strings.resize(m_elements);
            strings[element] = text;
        });
    }

    // --- From the shape to the stream

    void choose_settings() {
        const Options& options = m_io.toolkit().options;
        const bool angles = is(Packed_Normals) && m_io.since(angles_version);
        m_scheme = angles ? Quantized_Angles : m_coding.is_packed() ? Quantized : Exact;
        // The options count bits for a whole value, a packed entry for one number: 30 bits for a
        // normal give 15 for each of two angles or 10 for each of three coordinates. An index is a
        // single number and takes its bits undivided.
        const int bits = is(Packed_Normals)      ? options.normal_bits / (angles ? 2 : 3)
                         : is(Packed_Parameters) ? options.parameter_bits / 3
                         : is(Packed_Colors)     ? options.color_bits / 3
                                                 : options.index_bits;
        m_bits = uint8_t(m_old ? 8 : std::clamp(bits, 0, UINT8_MAX));
        if (m_coding.width != 0) return;
        check_width(m_shape.parameter_width);
        m_width = m_io.since(width_version) ? m_shape.parameter_width : 3;
    }

    // Parameters are filled up with zeros where the target knows only a width of 3.
    void gather() {
        const size_t held_width = m_coding.width == 0 ? m_shape.parameter_width : m_width;
        const bool all = has_all_values();
        const size_t count = all ? m_elements : m_numbers.size();
        m_values.assign(count * m_width, T{});
        for (size_t i = 0; i < count; ++i) {
            const size_t element = all ? i : m_numbers[i];
            // Listed values are packed close together: for the numbers 4 and 9, element 4 goes to
            // place 0 and element 9 to place 1. The held vector must reach as far as the highest
            // element taken.
            std::copy_n(&m_held[element * held_width], std::min(held_width, m_width), &m_values[i * m_width]);
        }
        if constexpr (of_floats) {
            if (as_angles()) m_values = normals_cartesian_to_polar(m_values);
        }
    }

    void pack() {
        m_io.check(is_sample_width(m_bits), "invalid bits per sample");
        // The bounding box from the caller serves the text form. In binary the box that was really
        // used is copied back below, because a reader can restore the values only with that one.
        m_box = {};
        std::vector<float>& values = m_buffers.floats;
        if (is(Packed_Normals) && !as_angles()) make_unit_normals(values, {m_bits, m_bits, m_bits});
        if (is(Packed_Indices)) keep_whole_numbers();
        auto packed = quantize_and_pack_floats(values, dims(), m_bits, quantization_box());
        std::ranges::copy(packed->box, m_box.begin());
        m_buffers.packed = std::move(packed->bytes);
    }

    // Chooses a box, and bits, with which the whole numbers among indices come back whole. Their own box, which
    // stands when nothing is chosen, has that only by chance.
    void keep_whole_numbers() {
        const std::vector<float>& values = m_buffers.floats;
        const std::vector<float> own = bounding_box(values, 1);
        const auto is_whole = [](float value) { return value == std::trunc(value) && std::isfinite(value); };
        const auto keeps = [&](const Quantizer& axis) {
            return std::ranges::all_of(
                values, [&](float value) { return !is_whole(value) || axis.value(axis.code(value)) == value; });
        };
        // Whole numbers from 0 to 255 in 8 bits already have steps of 1 and need no other box.
        if (keeps({own[0], own[1], m_bits})) return;

        // Ends at whole steps, which are no coarser than those of their own box where there are fractions too.
        const double own_step = (double(own[1]) - own[0]) / all_ones(m_bits);
        // Steps that are powers of two, at most 1, meet every whole number. For 0, 0.5 and 10 in 8
        // bits the own step is 10 / 255, about 0.039, which goes down to 1 / 32.
        double step = std::ranges::all_of(values, is_whole) ? 1 : std::exp2(std::floor(std::log2(own_step)));
        for (step = std::min(step, 1.0); step <= 1; step *= 2) {
            const double least = std::floor(own[0] / step) * step;
            // Finer steps may need more bits to reach the greatest value: 255 / 32 is below 10, so
            // the example takes 9 bits and the box ends at 511 / 32. For whole numbers from 0 to
            // 10 the step is 1, and 8 bits with a box from 0 to 255 do.
            uint8_t bits = m_bits;
            while (bits < most_whole_bits && least + all_ones(bits) * step < own[1]) ++bits;
            const Box box{float(least), float(least + all_ones(bits) * step)};
            // A step that does not keep the whole numbers is doubled and tried again, up to 1. If
            // none does, box and bits stay as they were.
            if (!keeps({box[0], box[1], bits})) continue;
            m_box = box;
            m_bits = bits;
            return;
        }
    }

    // --- From the stream to the shape

    void unpack(size_t count, int bits) {
        if (!is_understood()) return;
        m_io.check(
            unpack_and_dequantize_floats(m_buffers.packed, count, dims(), bits, quantization_box(), m_buffers.floats),
            "invalid packed attribute");
        // Dequantising may miss a whole number by a hair, and a face index is meant to be whole
        // again.
        if (is(Packed_Indices) && of_faces()) round_near_integers(m_buffers.floats);
    }

    void store() {
        std::vector<uint32_t>& exists = m_shape.exists(m_coding.element);
        // A new parameter width changes where each element's values begin, so the old ones cannot
        // stay beside the new and are dropped with their bits. An entry for all elements in an
        // unknown scheme drops the old normals too; one for listed elements leaves them.
        const bool other_width = m_coding.width == 0 && m_width != m_shape.parameter_width;
        if (other_width || (!m_some && !is_understood())) {
            m_held.clear();
            for (uint32_t& word : exists) word &= ~m_coding.bit;
        }
        if (other_width) m_shape.parameter_width = uint8_t(m_width);
        if (!is_understood() || m_elements == 0) return;

        if constexpr (of_floats) {
            if (as_angles()) m_values = normals_polar_to_cartesian(m_values);
        }
        if (!m_some) {
            // The buffer already has the layout of the shape, so it is moved and not copied.
            m_held = std::exchange(m_values, {});
            for (uint32_t& word : exists) word |= m_coding.bit;
            return;
        }
        // Elements that were never listed get zeros here, and only their missing bit tells these
        // from real values. What earlier entries stored stays, unless it is listed again.
        m_held.resize(m_elements * m_width);
        const bool all = has_all_values();
        for (size_t i = 0; i < m_numbers.size(); ++i) {
            const size_t element = m_numbers[i];
            std::copy_n(&m_values[(all ? element : i) * m_width], m_width, &m_held[element * m_width]);
            exists[element] |= m_coding.bit;
        }
    }

    Coder& m_io;
    const AttributeCoding& m_coding;
    const bool m_some;
    ShapeAttributes& m_shape;
    std::vector<T>& m_held;
    EntryBuffers& m_buffers;
    std::vector<int32_t>& m_numbers;
    std::vector<T>& m_values;
    const size_t m_elements;
    const bool m_old;

    size_t m_width;
    uint8_t m_scheme = 0, m_bits = 0;
    Box m_box{};
};

template <class T>
void write_entry(Coder& io, const AttributeCoding& coding, ShapeAttributes& shape, size_t elements,
                 std::vector<T>& held, const Box& bounding, const std::function<void(Element)>& before) {
    if (held.empty() || !is_chosen(io, coding, shape)) return;
    EntryBuffers buffers;
    buffers.numbers = shape.carriers(coding.element, coding.bit, elements);
    // A late attribute gets an entry even when no element carries it, as an empty list; an older
    // one is then left out.
    if (coding.is_late()) {
        io.needs(late_version);
    } else if (buffers.numbers.empty()) {
        return;
    }
    before(coding.element);

    // The form for all elements has no room for strings. So if ten of ten vertices have a symbol
    // and the shape holds symbol strings, all ten are listed.
    const bool some = buffers.numbers.size() < elements || (coding.kind == Named && !strings_of(shape, coding).empty());
    {
        const IndentScope oddly_deeper(io.toolkit(), coding.element == Element::vertex && coding.bit == Vertex_Normal);
        sub_opcode_field(io, some ? coding.some : coding.all);
    }
    Entry(io, coding, some, shape, elements, held, buffers).write(bounding);
}

}  // namespace

std::optional<Element> element_of(uint8_t sub_opcode) {
    if (sub_opcode == face_regions) return Element::face;
    const AttributeCoding* coding = coding_of(sub_opcode);
    return coding ? std::optional(coding->element) : std::nullopt;
}

void read_entry(Coder& io, uint8_t sub_opcode, ShapeAttributes& shape, EntryBuffers& buffers) {
    if (sub_opcode == face_regions)
        return region_fields(io, shape.face_regions, shape.face_exists.size(), buffers.packed);
    const AttributeCoding& coding = *coding_of(sub_opcode);
    // The shape must have its existence words for all elements before its attributes are read,
    // since their number decides the width of indices and the length of arrays.
    const size_t elements = shape.exists(coding.element).size();
    std::visit(
        [&](auto member) {
            Entry(io, coding, sub_opcode == coding.some, shape, elements, shape.*member, buffers).read();
        },
        coding.values);
}

void write_entries(Coder& io, ShapeAttributes& shape, const ElementCounts& counts, const Box& bounding,
                   const std::function<void(Element)>& before) {
    const auto write_codings = [&](bool late) {
        for (const AttributeCoding& coding : attribute_codings()) {
            if (coding.is_late() != late) continue;
            const size_t elements = counts[size_t(coding.element)];
            std::visit([&](auto member) { write_entry(io, coding, shape, elements, shape.*member, bounding, before); },
                       coding.values);
        }
    };
    // The older kinds come first, then the face regions, then the late kinds, whatever the order
    // of rows between these groups.
    write_codings(false);
    if (!shape.face_regions.empty() && io.since(regions_version)) {
        before(Element::face);
        std::vector<uint8_t> block;
        sub_opcode_field(io, face_regions);
        region_fields(io, shape.face_regions, shape.face_regions.size(), block);
    }
    write_codings(true);
}

}  // namespace w3d

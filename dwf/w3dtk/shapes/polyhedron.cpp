/*
 * Gives the shapes built on it their shared parts: options, points and an attribute section that
 * ends with a zero sub-opcode. Both `set` and the reader go through `make_exists`, which gives
 * each element of a kind its word of attribute bits; for edges, the shape must list them first. A
 * writer checks that the arrays fit the elements before it writes entries and the collection. It
 * adjusts options and box in copies, so the shape keeps its own.
 */
#include "dwf/w3dtk/shapes/polyhedron.h"

#include <utility>

#include "dwf/w3dtk/mesh/bit_packing.h"
#include "dwf/w3dtk/mesh/quantize.h"

using namespace w3d;

namespace {

// The first versions that have these.
constexpr int packed_version = 650;
constexpr int collection_version = 705;
constexpr int global_version = 806;

constexpr uint8_t end_of_section = 0, collection_entry = 99;
constexpr size_t least_instance_points = 10;
constexpr Element all_elements[] = {Element::vertex, Element::face, Element::edge};

}  // namespace

std::optional<size_t> TK_Polyhedron::count_of(Element element) {
    if (element != Element::edge) return element == Element::vertex ? point_count() : face_count();
    // Edges are listed only when they are asked for, and again once the fingerprint of the faces
    // differs. For a mesh that is its rows and columns, so going from 2 by 3 to 2 by 4 lists them
    // anew.
    if (const size_t faces = faces_fingerprint(); !edges || m_listed_faces != faces) {
        // Emptied first, so that a shape whose `ListEdges` only answers 1 ends with no list rather
        // than an old one.
        edges.reset();
        ListEdges();
        m_listed_faces = faces;
    }
    return edges ? std::optional(edges->size() / 2) : std::nullopt;
}

bool TK_Polyhedron::make_exists(Element element) {
    const std::optional<size_t> count = count_of(element);
    if (!count) return false;
    std::vector<uint32_t>& words = exists(element);
    if (!words.empty()) {
        // Words already there keep their bits, and those of added elements start at 0.
        words.resize(*count);
    } else {
        words = implied_exists(element, *count);
        if (element == Element::edge) EdgeArraysChanged();
    }
    return true;
}

int TK_Polyhedron::SetEdgeExists(const uint32_t* words) {
    const std::optional<size_t> count = count_of(Element::edge);
    edge_exists = copied(words, count.value_or(0));
    if (!count) return 1;
    EdgeArraysChanged();
    return 0;
}

void TK_Polyhedron::SetVertexNormals(const float* values) {
    set(Vertex_Normal, normals, values, 3);
    // `set` has just marked every vertex, so the bit is taken back where the normal is zero. The
    // three zeros stay in the array, which has a place for every vertex.
    for (size_t i = 0; values && i < point_count(); ++i) {
        if (normals[3 * i] == 0 && normals[3 * i + 1] == 0 && normals[3 * i + 2] == 0)
            vertex_exists[i] &= ~Vertex_Normal;
    }
}

void TK_Polyhedron::SetVertexParameters(const float* values, int width) {
    if (width > 0 && width != parameter_width) {
        parameter_width = uint8_t(width);
        // The old values are grouped by the old width, and `set` without values would keep them: 8
        // floats for 4 points at width 2 would then be taken in threes.
        parameters.clear();
    }
    set(Vertex_Parameter, parameters, values, parameter_width);
}

void TK_Polyhedron::SetVertexColors(const float* values) {
    SetVertexFaceColors(values);
    SetVertexEdgeColors(values);
    SetVertexMarkerColors(values);
}

void TK_Polyhedron::SetVertexIndices(const float* values) {
    SetVertexFaceIndices(values);
    SetVertexEdgeIndices(values);
    SetVertexMarkerIndices(values);
}

bool TK_Polyhedron::HasOptionals() const {
    // Objects added by `AppendObject` do not count here, since it marks the shape as a
    // `Collection`.
    return std::ranges::any_of(all_elements, [&](Element element) { return has_arrays(element); }) ||
           (!(suboptions2 & Collection) && !collection.empty());
}

bool TK_Polyhedron::MayBeInstance(const BStreamFileToolkit& toolkit) const {
    return !(toolkit.options.write_flags & Write_No_Instancing) && point_count() >= least_instance_points &&
           collection.empty();
}

void TK_Polyhedron::AppendObject(std::unique_ptr<BBaseOpcodeHandler> object) {
    collection.push_back(std::move(object));
    suboptions |= Has_Suboptions2;
    suboptions2 |= Collection;
}

std::unique_ptr<BBaseOpcodeHandler> TK_Polyhedron::PopObject() {
    if (collection.empty()) return nullptr;
    std::unique_ptr<BBaseOpcodeHandler> object = std::move(collection.back());
    collection.pop_back();
    return object;
}

TK_Polyhedron::Options TK_Polyhedron::options_to_write(const BStreamFileToolkit& toolkit) const {
    Options options{suboptions, suboptions2};
    if (!are_finite(points)) options.first &= ~Quantized_Points;
    const std::optional<Box>& scene = toolkit.GetSceneBounds();
    // Quantised points can use the scene's box only if they fit it, which is not tested in HSX
    // mode.
    const bool can_be_global = toolkit.options.target_version >= global_version && scene && are_finite(*scene) &&
                               (toolkit.GetHsxMode() || !(options.first & Quantized_Points) ||
                                fit_box(points, 3, toolkit.options.vertex_bits / 3, *scene));
    if (options.second & Global_Quantization && !can_be_global) {
        options.second &= ~Global_Quantization;
        // The announcement goes too, and comes back below if other bits are left: 0x0C becomes
        // 0x04 and is still announced, while 0x08 becomes 0 and no second word is written.
        options.first &= ~Has_Suboptions2;
    }
    if (options.second != 0) options.first |= Has_Suboptions2;
    return options;
}

TK_Polyhedron::Options TK_Polyhedron::option_fields(Coder& io, Options written) {
    Options stated{io.value<uint8_t>("SubOptions", written.first, Hex)};
    if (stated.first & Has_Suboptions2) stated.second = io.value<uint16_t>("SubOptions2", written.second, Hex);
    io.decode([&] {
        suboptions = stated.first;
        suboptions2 = stated.second;
    });
    return stated;
}

Box TK_Polyhedron::bounding_to_write() const {
    // A box that differs from the one last read stands as it is. If it is the same but the points
    // are not, it is measured anew; the zeros of a shape that was never read match `m_read` too
    // and go the same way. Comparing boxes first can save hashing the points.
    if (points.empty() || bounding != m_read.bounding || fingerprint(points) == m_read.fingerprint) return bounding;
    Box own;
    std::ranges::copy(bounding_box(points, 3), own.begin());
    return own;
}

void TK_Polyhedron::uncompressed_points(Coder& io, const char* bad_count) {
    const size_t count = io.count("Point_Count", point_count(), bad_count);
    if (count > 0) io.array("Coordinates", points, 3 * count);
}

void TK_Polyhedron::trivial_points(Coder& io, bool global, const char* bad_count) {
    if (!io.binary()) {
        return io.group("Points", [&] {
            io.value<uint8_t>("Compression_Scheme", Trivial);
            uncompressed_points(io, bad_count);
        });
    }
    const size_t count = io.count("Point_Count", point_count(), bad_count);
    if (count == 0) return;

    BStreamFileToolkit& toolkit = io.toolkit();
    io.check(!global || toolkit.GetSceneBounds(),
             "internal error: global quantization requested but no bounding is available");
    Box box = global ? *toolkit.GetSceneBounds() : io.writing() ? bounding_to_write() : Box{};
    const bool old = !io.since(packed_version);
    // Before version 650 a coordinate takes one byte and the block states no length. Later, 24
    // vertex bits mean 8 for each coordinate.
    int bits = old ? 8 : toolkit.options.vertex_bits / 3;
    if (io.writing()) {
        std::optional<PackedFloats> packed = quantize_and_pack_floats(std::span(points).first(3 * count), 3, bits, box);
        io.check(packed.has_value(), "invalid bits per sample");
        // The box that goes out must be the one the packer used, or a reader would scale the
        // samples differently.
        std::ranges::copy(packed->box, box.begin());
        m_workspace = std::move(packed->bytes);
        toolkit.NoteQuantizationError(int(all_ones(bits)), box.data(), 3);
    }

    if (!global) io.field("Bounding_Box", box);
    bits = io.value<uint8_t>("Bits_Per_Sample", bits);
    io.array("Packed", m_workspace, old ? 3 * count : io.length("Length", m_workspace.size()));
    // Points can take more room than their block: 1000 points at 8 bits a coordinate come as 3000
    // bytes and unpack to 12000.
    io.once([&] { io.charge(3 * count * sizeof(float)); });
    io.decode([&] {
        io.check(unpack_and_dequantize_floats(m_workspace, count, 3, old ? 8 : bits, box, points),
                 "invalid packed points");
        bounding = box;
        // Only now, as it hashes the unpacked points and keeps the new box with them.
        note_bounding();
    });
}

void TK_Polyhedron::attribute_section(Coder& io) {
    if (io.writing()) return write_section(io, *this, point_count());
    io.loop([&](size_t) { return read_section_entry(io); });
}

void TK_Polyhedron::write_section(Coder& io, ShapeAttributes& attributes, size_t points) {
    ElementCounts counts{};
    for (const Element element : all_elements) {
        if (!attributes.has_arrays(element)) continue;
        // For vertices the caller's count holds, since `attributes` may belong to other points
        // than the shape's own.
        const std::optional<size_t> count = element == Element::vertex ? points : count_of(element);
        io.check(count && attributes.arrays_fit(element, *count), "attributes do not fit their shape");
        counts[size_t(element)] = *count;
    }
    // Not for those whose attributes the target cannot hold: a reader never counts them.
    std::array<bool, std::size(all_elements)> charged{};
    write_entries(io, attributes, counts, bounding, [&](Element element) {
        if (!std::exchange(charged[size_t(element)], true)) charge_elements(io, element);
    });
    // An older target gets no collection, but its section is still closed below.
    if (!collection.empty() && io.since(collection_version)) {
        sub_opcode_field(io, collection_entry);
        section_collection(io);
    }
    sub_opcode_field(io, end_of_section);
}

bool TK_Polyhedron::read_section_entry(Coder& io) {
    const uint8_t sub_opcode = sub_opcode_field(io, 0);
    if (sub_opcode == end_of_section) return false;
    if (sub_opcode == collection_entry) {
        section_collection(io);
        return true;
    }
    const std::optional<Element> element = w3d::element_of(sub_opcode);
    io.check(element.has_value(), "unrecognized case in TK_Polyhedron::Read");
    // Must come before `read_entry`, which relies on the exists words made here.
    io.decode([&] { count_elements(io, *element); });
    read_entry(io, sub_opcode, *this, m_entry);
    return true;
}

// Only for the first entry of each kind: faces and edges are counted by a walk over the whole shape.
void TK_Polyhedron::count_elements(Coder& io, Element element) {
    if (std::exchange(m_counted[size_t(element)], true)) return;
    charge_elements(io, element);
    io.check(make_exists(element), "edge attributes of a shape without edges");
}

void TK_Polyhedron::charge_elements(Coder& io, Element element) {
    if (element == Element::edge) {
        const size_t edges = most_edges();
        // Stands ahead of `count_of`, which may list the edges. A mesh of 2 by 3 points is charged
        // for 18 edges at 16 bytes, 288 in all, and then 4 bytes for each of the 9 it really has.
        io.charge(edges * 2 * sizeof(uint64_t));
        if (io.reading()) io.pass(io.toolkit().Spend(edges * limits::work_per_sorted_item));
    }
    io.charge(count_of(element).value_or(0) * sizeof(uint32_t));
}

// As text, the shape's element seems to close behind it, and closes once more at its real end.
void TK_Polyhedron::section_collection(Coder& io) {
    io.objects(collection);
    io.closing_tag();
}

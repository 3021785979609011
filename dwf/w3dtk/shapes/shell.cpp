/*
 * Codes a shell with its points, face list and attributes, and can weld its points before an
 * observer is told of it. For a writer, prepare first settles the options, the key's index and
 * perhaps an edgebreaker workspace in m_plan; fields then codes what the plan says, and write_tags
 * takes the plan away, so counted_objects has to be asked before that. A reader gets points and
 * faces one after the other, or together out of a workspace. The edgebreaker and welding both
 * renumber vertices, so the attributes are carried along by maps from new numbers to old ones.
 */
#include "dwf/w3dtk/shapes/shell.h"

#include <utility>

#include "dwf/w3dtk/mesh/quantize.h"
#include "dwf/w3dtk/mesh/simplify/triangulate.h"
#include "dwf/w3dtk/shapes/narrow_numbers.h"
#include "dwfcore/Exception.h"

using namespace w3d;

namespace {

// The first versions that have these.
constexpr int signed_faces_version = 650;
constexpr int exact_advanced_version = 651;  // exact points behind a workspace, and normals inside it
constexpr int wide_normals_version = 1000;

constexpr int most_narrow_normal_bits = 48;
constexpr size_t least_advanced_words = 150;
constexpr const char* bad_point_count = "bad Shell Point count";

// The edgebreaker makes a fan of each polygon, which would give some concave ones another shape.
bool fans_keep_shape(const TK_Shell& shell) {
    bool keep = true;
    if (shell.face_form() == FaceForm::polygons)
        shell.face_list().for_each_run(
            [&](const Run& run) { keep = keep && is_tiled_by_fan(shell.points, run.indices); });
    return keep;
}

// For each of `count` new numbers, an old one that was given it.
std::vector<int32_t> inverted(std::span<const int32_t> new_numbers, size_t count) {
    std::vector<int32_t> map(count);
    for (size_t old = 0; old < new_numbers.size(); ++old) {
        // Where several old numbers were given the same new one, the last wins: 0, 1, 0 becomes
        // the map 2, 1. A negative number marks an old item that has no new place.
        if (new_numbers[old] >= 0) map[new_numbers[old]] = int32_t(old);
    }
    return map;
}

// The place in `new_edges` of each of `old_edges`, or -1.
std::vector<int32_t> new_edge_numbers(std::span<const int32_t> old_edges, std::span<const int32_t> vertex_map,
                                      std::span<const int32_t> new_edges) {
    std::vector<std::pair<int32_t, int32_t>> sorted;
    // Nothing is sorted here: the binary search below relies on new_edges coming in ascending
    // order, with the smaller vertex of each edge first.
    for (size_t i = 0; i < new_edges.size(); i += 2) sorted.emplace_back(new_edges[i], new_edges[i + 1]);
    std::vector<int32_t> numbers;
    for (size_t i = 0; i < old_edges.size(); i += 2) {
        // Put the same way round as the new edges: an old edge from 7 to 3, whose ends became 5
        // and 2, is looked up as 2, 5. One that is not found gets -1, which inverted passes over.
        const std::pair<int32_t, int32_t> edge = std::minmax(vertex_map[old_edges[i]], vertex_map[old_edges[i + 1]]);
        const auto found = std::ranges::lower_bound(sorted, edge);
        numbers.push_back(found != sorted.end() && *found == edge ? int32_t(found - sorted.begin()) : -1);
    }
    return numbers;
}

}  // namespace

void TK_Shell::SetFaces(int length, const int32_t* list) {
    faces = copied(list, length);
    // The edge list was made from the old faces; ListEdges makes it anew on demand.
    edges.reset();
}

int TK_Shell::ListEdges() {
    if (faces.empty()) return 1;
    edges = face_list().edges();
    return 0;
}

size_t TK_Shell::faces_fingerprint() const {
    // The lowest bit tells strips from other faces and the rest hold the point count, so the same
    // list in another form, or over another number of points, gives another value: 100 points mix
    // in 200, or 201 for strips.
    return fingerprint(faces) ^ (2 * point_count() + (face_form() == FaceForm::strips));
}

size_t TK_Shell::most_edges() const {
    size_t corners = 0;
    face_list().for_each_run([&](const Run& run) { corners += run.indices.size(); });
    // An upper bound: a polygon of n corners has n edges, while a strip has n - 2 triangles and 2n
    // - 3 edges, so one of 5 corners has 7, below the 10 counted here.
    return corners * (suboptions & Strips ? 2 : 1);
}

void TK_Shell::SuboptionsFromWriteFlags(const BStreamFileToolkit& toolkit, int level, bool allow_bounding_only) {
    const uint32_t flags = toolkit.options.write_flags;
    suboptions = Compressed_Faces;
    suboptions2 = 0;
    if (allow_bounding_only && flags & Write_Bounding_Levels && level != 0) suboptions |= Bounding_Only;
    if (!(flags & Write_Exact_Points)) suboptions |= Quantized_Points;
    if (flags & Write_Edgebreaker) suboptions |= Edgebreaker;
    if (!(flags & Write_No_Strips)) suboptions |= Strips;
    if (flags & Write_Global_Quantization && toolkit.GetSceneBounds()) {
        suboptions |= Has_Suboptions2;
        suboptions2 = Global_Quantization;
    }
}

// --- The fields

void TK_Shell::fields(Coder& io) {
    const Options options = option_fields(io, m_plan.options);
    if (options.first & Bounding_Only) return bounding_only(io);

    const bool indexed = !(options.first & No_Index);
    const int index = indexed ? io.value<int32_t>("Index", m_plan.index) : 0;
    if (indexed) io.decode([&] { io.check(io.toolkit().KeyOfIndex(index, key) == TK_Ok); });
    io.field("LOD_Level", lod_level);
    if (options.second & Null) return;
    if (options.second & Collection) return io.objects(collection);

    io.binary() ? binary_geometry(io, options) : text_geometry(io);
    if (options.first & Has_Attributes) m_plan.compressed ? write_reordered_section(io) : attribute_section(io);
    const int first_index = io.reading() ? io.toolkit().GetFirstIndex() : 0;
    if (indexed) io.log(Log_Indices, [&] { return printed("[%d:%d]", first_index + index, lod_level); });
}

void TK_Shell::bounding_only(Coder& io) {
    io.field("LOD_Level", lod_level, Raw);
    Box box = io.writing() ? bounding_to_write() : Box{};
    io.field("Bounding_Box", box);
    io.decode([&] {
        bounding = box;
        note_bounding();
    });
    io.leave_open();
}

void TK_Shell::text_geometry(Coder& io) {
    io.group("Points", [&] { uncompressed_points(io, bad_point_count); });
    io.group("Faces", [&] {
        io.value<uint8_t>("Compression_Scheme", Trivial);
        if (const size_t length = io.count("Face_List_Length", faces.size())) io.array("Face_List", faces, length);
    });
    io.once([&] { io.check(face_list().is_sound(), "bad Shell face list"); });
}

void TK_Shell::binary_geometry(Coder& io, Options options) {
    // Stands when neither bit is set: there is no scheme byte in the file then, and the points are
    // plain floats.
    uint8_t scheme = Exact;
    if (options.first & (Quantized_Points | Edgebreaker)) {
        scheme = io.value<uint8_t>("Compression_Scheme", m_plan.compressed ? Advanced : Trivial);
    }
    switch (scheme) {
        case Trivial: trivial_points(io, options.second & Global_Quantization, bad_point_count); break;
        case Exact: uncompressed_points(io, bad_point_count); break;
        // Returns at once because the workspace holds the faces too.
        case Advanced: return advanced(io, options);
        default: io.fail();
    }
    trivial_faces(io, options.second & Negative_Runs);
}

// The block is a byte with the bits of a word, and then the words.
void TK_Shell::trivial_faces(Coder& io, bool negative_runs) {
    const bool is_signed = negative_runs && io.since(signed_faces_version);
    if (io.writing()) {
        const NarrowNumbers form = NarrowNumbers::holding(faces, is_signed);
        // The width is stated in bits, so numbers of two bytes give 16.
        m_workspace.assign(1, uint8_t(8 * form.width));
        form.append(faces, m_workspace);
    }
    io.value<uint8_t>("Compression_Scheme", Trivial);
    io.array("Block", m_workspace, io.length("Length", m_workspace.size()));
    io.once([&] {
        // A first byte below 8 would make the width 0, by which the charge below divides. When 201
        // bytes begin with 16, the other 200 are words of width 2, and widen to 100 numbers or 400
        // bytes.
        io.check(!m_workspace.empty() && m_workspace[0] >= 8,
                 "Invalid bits_per_sample detected in trivial_decompress_faces.");
        const NarrowNumbers form{m_workspace[0] / 8u, is_signed};
        io.check(form.width == 1 || form.width == 2 || form.width == 4);
        io.charge((m_workspace.size() - 1) / form.width * sizeof(int32_t));
        if (io.reading()) faces = form.widened(std::span(m_workspace).subspan(1));
    });
}

void TK_Shell::advanced(Coder& io, Options options) {
    std::vector<uint8_t>& workspace = io.writing() ? m_plan.compressed->workspace : m_workspace;
    io.array("WorkSpace", workspace, io.length("Workspace_Used", workspace.size()));
    io.once([&] { io.charge(show_edgebreaker_decompress_size(workspace)); });
    io.decode([&] { decompress_advanced(io, options); });
    // Quantized points are inside the workspace. Exact ones follow it in the order of the
    // edgebreaker, since the faces in the workspace use its numbers; compress_advanced makes no
    // workspace for exact points if the target version cannot have them behind it.
    if (options.first & Quantized_Points || !io.since(exact_advanced_version)) return;

    if (io.reading()) return io.array("Points", points, 3 * m_advanced_points);
    std::vector<float> reordered = picked(points, 3, m_plan.compressed->vertex_map);
    io.array("Points", reordered, reordered.size());
}

void TK_Shell::decompress_advanced(Coder& io, Options options) {
    edgebreaker_decompress_config config;
    if (options.second & Global_Quantization) config.box = io.toolkit().GetSceneBounds();
    std::optional<DecompressedShell> shell = edgebreaker_decompress(m_workspace, config);
    io.check(shell.has_value(), "edgebreaker read failed, called from TK_Shell::read_advanced");

    m_advanced_points = shell->point_count;
    points = std::move(shell->points);
    // If the points are to follow the workspace, this makes room for as many as its faces refer
    // to, and advanced fills them in next.
    points.resize(3 * m_advanced_points);
    faces = std::move(shell->faces);
    if (shell->face_form == FaceForm::strips) suboptions |= Strips;
    normals = std::move(shell->normals);
    if (!normals.empty()) vertex_exists.assign(m_advanced_points, Vertex_Normal);
}

// The edgebreaker has given the points other numbers, and a copy of the attributes follows them.
void TK_Shell::write_reordered_section(Coder& io) {
    const std::vector<int32_t>& map = m_plan.compressed->vertex_map;
    ShapeAttributes reordered = *this;
    if (m_plan.normals_compressed) reordered.normals.clear();
    reordered.mangle(Element::vertex, map);
    write_section(io, reordered, map.size());
}

// --- Before and behind the fields of a writer

bool TK_Shell::prepare(BStreamFileToolkit& toolkit) {
    m_plan = {};
    Options& options = m_plan.options = options_to_write(toolkit);
    if (key != -1 && toolkit.IndexOfKey(key, m_plan.index) == TK_Ok) {
        options.second &= ~Null;
    } else {
        options.first |= No_Index;
    }
    // Has to come after the index is settled, since a key that has an index takes Null back. What
    // describes a body is then dropped from the first word.
    if (options.second & Null) options.first &= Has_Suboptions2 | No_Index;
    if (!m_plan.has_body()) return true;

    if (HasOptionals()) options.first |= Has_Attributes;
    if (point_count() == 0) options.first &= ~(Quantized_Points | Edgebreaker);
    if (options.first & Edgebreaker && !toolkit.GetHsxMode()) {
        compress_advanced(toolkit);
        // A workspace has the form of its faces in it.
        options.first &= m_plan.compressed ? ~Strips : ~Edgebreaker;
    }
    if (face_list().has_negative_runs()) {
        options.first |= Has_Suboptions2;
        options.second |= Negative_Runs;
    }
    return true;
}

// Leaves the plan without a workspace where the edgebreaker cannot be used.
void TK_Shell::compress_advanced(const BStreamFileToolkit& toolkit) {
    const w3d::Options& wanted = toolkit.options;
    const bool quantized = m_plan.options.first & Quantized_Points;
    const bool recent = wanted.target_version >= exact_advanced_version;
    if (!(quantized || recent) || faces.size() < least_advanced_words || !fans_keep_shape(*this)) return;
    // Faces and edges come back in another order, which nobody is told.
    if (has_arrays(Element::face) || has_arrays(Element::edge) || !arrays_fit(Element::vertex, point_count())) return;

    // The workspace gets a normal for every vertex or none at all. Before version 1000 it takes at
    // most 48 bits for each, which is 16 for a component. carriers may be asked here because
    // arrays_fit has held above.
    m_plan.normals_compressed =
        recent && !(wanted.write_flags & Write_Exact_Normals) &&
        (wanted.target_version >= wide_normals_version || wanted.normal_bits <= most_narrow_normal_bits) &&
        !normals.empty() && carriers(Element::vertex, Vertex_Normal, point_count()).size() == point_count();

    edgebreaker_config config;
    if (quantized) config.point_bits.fill(wanted.vertex_bits / 3);
    if (m_plan.normals_compressed) config.normal_bits.fill(wanted.normal_bits / 3);
    if (m_plan.options.second & Global_Quantization) config.box = toolkit.GetSceneBounds();
    config.face_form = face_form();
    config.target_version = wanted.target_version;
    const size_t count = point_count();
    // An empty span keeps points that are not quantized out of the workspace; advanced writes them
    // behind it.
    m_plan.compressed =
        edgebreaker_compress(count, std::span(points).first(quantized ? 3 * count : 0),
                             std::span(normals).first(m_plan.normals_compressed ? 3 * count : 0), faces, config);
    if (m_plan.compressed &&
        show_edgebreaker_decompress_size(m_plan.compressed->workspace) > limits::edgebreaker_bytes) {
        // advanced charges a reader for this size, so a workspace that would unpack to more than
        // the limit is given up, and prepare falls back to the other schemes.
        m_plan.compressed.reset();
    }
}

int TK_Shell::counted_objects(const BStreamFileToolkit& toolkit) const {
    // Only level 0 counts, so a shell written at three levels of detail counts once. One without
    // points counts only while pause_count is above 0.
    return m_plan.has_body() && lod_level == 0 && (point_count() > 0 || toolkit.state.pause_count > 0);
}

TK_Status TK_Shell::write_tags(BStreamFileToolkit& toolkit) {
    // Takes the plan out of the shell, so that its workspace is freed on return and nothing of it
    // reaches the next write.
    const Plan plan = std::exchange(m_plan, {});
    const int variant = plan.has_body() && !(plan.options.first & No_Index) ? lod_level : -1;
    TK_TRY(toolkit.Tag(variant));
    if (plan.has_body() && !(plan.options.second & Collection) && MayBeInstance(toolkit)) {
        toolkit.StoreInstanceKey(key, variant, *this, int(point_count()), int(faces.size()), 0);
    }
    return TK_Ok;
}

// --- Welding

void TK_Shell::NotifyObserver(void* data) {
    // Done before the observer is told, so that it finds the welded points.
    if (optimize) _optimizeThisShell();
    Handler::NotifyObserver(data);
}

void TK_Shell::_optimizeThisShell() try {
    // The maps that weld gives back are applied to these arrays, and picked would read past the
    // end of one that is too short. Edge arrays are tested in adopt.
    if (!arrays_fit(Element::vertex, point_count()) || !arrays_fit(Element::face, face_count())) return;
    Welded welded = weld({points, faces, normals, parameters, parameters.empty() ? 0u : parameter_width, face_form()},
                         {distance_tolerance, normal_tolerance, parameter_tolerance});
    if (welded.points.size() < points.size()) adopt(std::move(welded));
} catch (const std::bad_alloc&) {
    throw DWFCore::DWFMemoryException(u"Failed to allocate new point array", "TK_Shell::_optimizeThisShell");
}

void TK_Shell::adopt(Welded welded) {
    const FaceList new_faces(welded.faces, welded.points.size() / 3, face_form());
    // The attributes are worked out in a copy and the shell is changed only at the end: the old
    // edges have to be listed from the old faces, and the return below must leave the shell as it
    // was.
    ShapeAttributes kept = *this;
    kept.mangle(Element::vertex, inverted(welded.vertex_map, welded.points.size() / 3));
    kept.mangle(Element::face, inverted(welded.face_map, new_faces.face_count()));
    if (has_arrays(Element::edge) || !edge_exists.empty()) {
        const std::vector<int32_t> old_edges = face_list().edges(), new_edges = new_faces.edges();
        if (!arrays_fit(Element::edge, old_edges.size() / 2)) return;
        kept.mangle(Element::edge,
                    inverted(new_edge_numbers(old_edges, welded.vertex_map, new_edges), new_edges.size() / 2));
    }
    static_cast<ShapeAttributes&>(*this) = std::move(kept);
    points = std::move(welded.points);
    faces = std::move(welded.faces);
    edges.reset();
}

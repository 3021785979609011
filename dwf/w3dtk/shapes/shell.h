#pragma once

// Shell: points, and a list of faces over them. A shell that was read is walked with `face_list()`, which is safe
// whatever the file held:
//
//     shell.face_list().for_each_face([&](std::span<const w3d::Loop> loops) { ... shell.points[3 * loops[0][i]] ... });
//
// A shell may instead be only a box, only a collection, or nothing (`Bounding_Only`, `Collection`, `Null`); it then has
// no points and no faces.

#include "dwf/w3dtk/mesh/edgebreaker/edgebreaker.h"
#include "dwf/w3dtk/mesh/face_list.h"
#include "dwf/w3dtk/mesh/weld.h"
#include "dwf/w3dtk/shapes/polyhedron.h"

class TK_Shell : public w3d::Handler<TK_Shell, TK_Polyhedron> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .clonable = false};

    TK_Shell() : Handler(TKE_Shell) {}

    std::vector<int32_t> faces;  // runs, as the stream had them
    int8_t lod_level = 0;

    bool optimize = false;  // `NotifyObserver` welds the shell first
    double distance_tolerance = 0, normal_tolerance = 0, parameter_tolerance = 0;  // as in `w3d::WeldOptions`

    w3d::FaceForm face_form() const { return suboptions & Strips ? w3d::FaceForm::strips : w3d::FaceForm::polygons; }
    w3d::FaceList face_list() const { return {faces, point_count(), face_form()}; }

    void SetFaces(int length, const int32_t* list = nullptr);
    size_t face_count() const override { return face_list().face_count(); }
    int ListEdges() override;

    // Sets both words of suboptions to what the toolkit's write flags ask for. Without `Write_No_Strips` that says that
    // `faces` holds triangle strips, which makes bow ties of quadrilaterals; without `Write_Exact_Points`, points are
    // quantised.
    void SuboptionsFromWriteFlags(const BStreamFileToolkit& toolkit, int level, bool allow_bounding_only);

    void NotifyObserver(void* data) override;

    // Merges the points that lie within the tolerances; what is left of vertices, faces and edges keeps its attributes.
    // Throws DWFMemoryException, and has then changed nothing.
    void _optimizeThisShell();

protected:
    void fields(w3d::Coder& io) override;
    size_t faces_fingerprint() const override;
    bool prepare(BStreamFileToolkit& toolkit) override;
    int counted_objects(const BStreamFileToolkit& toolkit) const override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
    size_t most_edges() const override;

private:
    // What a writer settles before the opcode goes out.
    struct Plan {
        Options options;
        int index = 0;
        std::optional<w3d::CompressedShell> compressed;
        bool normals_compressed = false;

        bool has_body() const { return !(options.first & Bounding_Only) && !(options.second & Null); }
    };

    void compress_advanced(const BStreamFileToolkit& toolkit);
    void bounding_only(w3d::Coder& io);
    void binary_geometry(w3d::Coder& io, Options options);
    void text_geometry(w3d::Coder& io);
    void trivial_faces(w3d::Coder& io, bool negative_runs);
    void advanced(w3d::Coder& io, Options options);
    void decompress_advanced(w3d::Coder& io, Options options);
    void write_reordered_section(w3d::Coder& io);
    void adopt(w3d::Welded welded);

    Plan m_plan;
    size_t m_advanced_points = 0;  // how many the workspace that was read has
};

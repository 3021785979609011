#pragma once

#include "dwf/w3dtk/shapes/polyhedron.h"

// Mesh: a grid of points, row after row, with two triangles in each cell. Its attributes are written only when the
// suboptions have `Has_Attributes`.
class TK_Mesh : public w3d::Handler<TK_Mesh, TK_Polyhedron> {
public:
    static constexpr w3d::Traits traits{.tagged = true, .clonable = false};

    TK_Mesh() : Handler(TKE_Mesh) {}

    int32_t rows = 0, columns = 0;  // only the text form allows 0

    size_t face_count() const override { return rows > 0 && columns > 0 ? size_t{2} * (rows - 1) * (columns - 1) : 0; }
    // The larger index of each comes first.
    int ListEdges() override;

protected:
    void fields(w3d::Coder& io) override;
    TK_Status write_tags(BStreamFileToolkit& toolkit) override;
    size_t faces_fingerprint() const override { return size_t(uint32_t(rows)) << 32 | uint32_t(columns); }
    size_t most_edges() const override { return 3 * point_count(); }
};

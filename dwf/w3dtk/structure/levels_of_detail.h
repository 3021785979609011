#pragma once

#include "dwf/w3dtk/coding/handler.h"

// Lists of opcodes that stand for one another at several levels of detail, but for shells, which have a `lod_level` and
// which no reader takes from here. A new toolkit has no handler for it.
class TK_LOD : public w3d::Handler<TK_LOD> {
public:
    static constexpr w3d::Traits traits{.since = 907};

    TK_LOD() : Handler(TKE_LOD) {}

    // Up to 255 levels, some of which may be empty. A level is read in the reverse of its order in the stream.
    std::vector<w3d::Objects> levels;

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override { return !levels.empty() && Handler::prepare(toolkit); }

private:
    void ReadOneList(w3d::Coder& io, uint8_t level);

    w3d::Objects m_working_list;
};

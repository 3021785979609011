#include "dwf/duzizu/drawables/macro.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/replay.h"

using namespace w2d;

WT_Logical_Box WT_Macro_Definition::bounds() {
    WT_File scratch;
    WT_Logical_Box box;
    for (size_t i = 0; i < count(); ++i) {
        // Not by its kind, which an origin shares.
        auto* const drawable = dynamic_cast<WT_Drawable*>(&(*this)[i]);
        if (!drawable) continue;
        const auto [min, max] = drawable->bounds(&scratch);
        box.min = {std::min(box.min.x, min.x), std::min(box.min.y, min.y)};
        box.max = {std::max(box.max.x, max.x), std::max(box.max.y, max.y)};
    }
    return box;
}

WT_Result WT_Macro_Definition::read_operands(const WT_Opcode& opcode, WT_File& file) {
    WT_Fill& fill = file.rendition().fill();
    const Override inside(fill, WT_Fill(m_fill_inside));
    const Override unmoved(file.options.transform, file.options.transform.without_move());
    const WT_Result result = read_with_head(opcode, file);
    m_fill_inside = !materialized && fill.fill();
    return result;
}

WT_Result WT_Macro_Definition::read_head(WT_File& file) { return read_ascii(file, m_index, m_scale_units, blanks); }

// These two decide how the opcodes behind them are read.
WT_Result WT_Macro_Definition::accept(WT_Object& object, WT_File& file) {
    if (object.class_id() == Fill_ID || object.class_id() == Origin_ID) object.process(file);
    return WT_Result::Success;
}

WT_Result WT_Macro_Definition::serialize(WT_File& file) const {
    if (!targets_macros(file)) return WT_Result::Usage_Error;
    file.wanted_rendition().fill() = WT_Fill(false);
    WT_TRY(sync(file, WT_Rendition::All_Bits));
    WT_Rendition& in_force = file.rendition();
    const WT_Rendition before = in_force;
    WT_TRY(write_with_head(file));

    // A reader has forgotten what the objects did, but for those of an overpost among them.
    in_force.take(before, before.differences(in_force));
    const bool was_delineated = in_force.delineate().delineate();
    take_effect(*this, in_force);
    want_members(file.wanted_rendition(), before.differences(in_force), file);
    // A polygon inside may have ended the delineation. Ending it here makes sure, and a wanted one is written again.
    return was_delineated || in_force.delineate().delineate() ? WT_Fill(false).serialize(file) : WT_Result();
}

WT_Result WT_Macro_Definition::write_head(WT_File& file) const {
    return write_ascii(file, new_line, "(Macro ", m_index, ' ', m_scale_units, ' ');
}

WT_Result WT_Macro_Draw::serialize(WT_File& file) const {
    if (!targets_macros(file)) return WT_Result::Usage_Error;
    if (count() == 0) return WT_Result::Success;
    file.wanted_rendition().macro_scale();
    WT_TRY(sync(file, WT_Rendition::All_Bits));
    return file.merge_or_delay_drawable(*this);
}

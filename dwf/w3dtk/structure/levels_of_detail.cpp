/*
 * Codes lists of opcodes, each led by its level number, until an end mark comes. A writer leaves
 * out empty levels, so a reader places each list by its stated number and grows `levels` to fit.
 */
#include "dwf/w3dtk/structure/levels_of_detail.h"

#include <utility>

using namespace w3d;

namespace {

constexpr uint8_t no_more_levels = 255;

// In binary the number 255 itself is the end mark; in text the end has its own tag, and the number
// under it is ignored.
uint8_t level_number(Coder& io, uint8_t level) {
    const bool last = !io.binary() && io.comes("LOD_Escape", level == no_more_levels);
    const uint8_t stated = io.value<uint8_t>(last ? "LOD_Escape" : "LOD_Level", level);
    return last ? no_more_levels : stated;
}

}  // namespace

void TK_LOD::fields(Coder& io) {
    if (io.reading()) {
        return io.loop([&](size_t) {
            const uint8_t level = level_number(io, 0);
            if (level != no_more_levels) ReadOneList(io, level);
            return level != no_more_levels;
        });
    }
    // With 255 levels the highest number is 254, which keeps 255 free for the end mark.
    io.check(levels.size() <= no_more_levels, "too many levels of detail");
    for (size_t level = 0; level < levels.size(); ++level) {
        if (levels[level].empty()) continue;
        level_number(io, uint8_t(level));
        io.objects(levels[level]);
    }
    level_number(io, no_more_levels);
}

void TK_LOD::ReadOneList(Coder& io, uint8_t level) {
    io.objects(m_working_list, "BBaseOpcodeHandler clone failed during TK_LOD::Read");
    if (level >= levels.size()) {
        io.charge((level + 1 - levels.size()) * sizeof(Objects));
        levels.resize(level + 1);
    }
    std::ranges::reverse(m_working_list);
    // Leaves the working list empty for the next level. A level that is stated twice keeps the
    // later list.
    levels[level] = std::exchange(m_working_list, {});
}

/*
 * Tracks which members are still to be written, and writes them.
 */
#include "dwf/duzizu/info/drawing_info.h"

void WT_Drawing_Info::set_version(int32_t major, int32_t minor) {
    m_major = major;
    m_minor = minor;
    pending = UINT32_MAX;
}

WT_Result WT_Drawing_Info::serialize_pending(WT_File& file) {
    WT_Result result;
    const auto write = [&](const auto& member) {
        // A failure does not stop the later members, and the failed one does not stay pending.
        if (pending & member.pending_bit) result.keep_first(member.serialize(file));
    };
    std::apply([&](const auto&... members) { (write(members), ...); }, m_members);
    pending = 0;
    return result;
}

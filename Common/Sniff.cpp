#include "Common/Sniff.h"

#include <string_view>

#include "Common/Kernel.h"

namespace dwffilter {

using namespace std::string_view_literals;

FileKind SniffDwfHeader(const char16_t* fileName) {
    uint8_t head[16] = {};
    KernelFile file;
    if (!file.openForReading(fileName)) return FileKind::Unknown;
    file.seek(0, RASTIQ_SEEK_START);
    if (file.read(head, sizeof head) < sizeof head) return FileKind::Unknown;
    // A host that redirects to memory may keep one position for all its handles.
    file.seek(0, RASTIQ_SEEK_START);

    const auto startsWith = [&](std::string_view start) {
        return Rastiq_CompareBytes(head, start.data(), start.size()) == 0;
    };
    if (startsWith("(DWF V06")) return FileKind::Dwf6;
    if (startsWith("(DWF V00") || startsWith("(W2D V06")) return FileKind::Stream;

    // DWFx has no header of its own. It is told from other ZIP archives by how its first entry was packed: deflated at
    // the highest level, or at the normal one with a certain time.
    const bool packedAsDwfx =
        startsWith("PK\x03\x04\x14\0\x02\0\x08\0"sv) || startsWith("PK\x03\x04\x14\0\0\0\x08\0\xC7\x84"sv);
    const uint8_t lowByteOfTime = head[10];
    return packedAsDwfx && lowByteOfTime != 0x53 && lowByteOfTime != 0xB0 ? FileKind::Dwfx : FileKind::Unknown;
}

}  // namespace dwffilter

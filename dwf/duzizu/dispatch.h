#pragma once

// From an opcode to the class that it names. The tables follow from classes.def and each class's `opcodes`.

#include <memory>

#include "dwf/duzizu/opcode.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/duzizu/versions.h"

namespace w2d {

struct Stream_Class {
    std::unique_ptr<WT_Object> (*make)(const WT_Opcode& opcode);
    WT_Opcodes::Condition when;
    // A drawable says so by a constant of this name: its opcodes are single bytes, and a second read leaves nothing
    // of the first but memory to use.
    bool reusable;
    size_t size;  // of an object
};

inline bool holds(WT_Opcodes::Condition condition, const WT_Rendition& rendition) {
    switch (condition) {
        case WT_Opcodes::Fill_On: return rendition.fill().fill();
        case WT_Opcodes::Fill_Off: return !rendition.fill().fill();
        case WT_Opcodes::With_Macros: return rendition.drawing_info().version() >= first_macro_version;
        case WT_Opcodes::With_Markers: return rendition.drawing_info().version() < first_macro_version;
        default: return true;
    }
}

// The one or two classes that name an opcode. Conditions count only where there are two.
class Claimants {
public:
    // Counts, because under the sanitizers a test of an address is no constant expression.
    constexpr void add(const Stream_Class& claimant) { (m_count++ > 0 ? m_second : m_first) = &claimant; }
    const Stream_Class* choose(const WT_Rendition& rendition) const {
        return !m_second || holds(m_first->when, rendition) ? m_first : m_second;
    }

private:
    const Stream_Class* m_first = nullptr;
    const Stream_Class* m_second = nullptr;
    int m_count = 0;
};

extern const std::array<Claimants, 256> single_bytes;

// Extended opcodes that name no class give that of `WT_Unknown`; a single byte that names none gives null.
const Stream_Class* class_for_opcode(const WT_Opcode& opcode, const WT_Rendition& rendition);

// The same for a single byte. It stands here for the sake of the read loop, which asks for nearly every opcode.
inline const Stream_Class* class_for_byte(uint8_t byte, const WT_Rendition& rendition) {
    return single_bytes[byte].choose(rendition);
}

}  // namespace w2d

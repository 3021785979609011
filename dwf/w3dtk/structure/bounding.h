#pragma once

#include "dwf/w3dtk/coding/handler.h"

// Bounding, the volume of a segment, and Bounding_Info, that of the scene. Reading or writing the latter sets the
// toolkit's scene bounds.
class TK_Bounding : public w3d::Handler<TK_Bounding> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};
    static constexpr uint8_t sphere = 1;  // every other type is a box

    explicit TK_Bounding(uint8_t opcode) : Handler(opcode) {}

    uint8_t type = 0;
    w3d::Box values{};  // of a sphere, the first four: centre and radius

protected:
    void fields(w3d::Coder& io) override;
};

#pragma once

// Attributes that are sets of switches: a mask says which of them are set, and a value what they are set to.
// A mask's top bit in a stream says that more of it follows. Writers add such bits where they are missing.

#include "dwf/w3dtk/coding/handler.h"

// Hints for drawing and selecting. A member is in the stream only with its bit.
class TK_Heuristics : public w3d::Handler<TK_Heuristics> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};
    // Needed in both `mask` and `value`.
    static constexpr int32_t has_extras = 0xC, has_related_select_limit = 0x40, has_internal_select_limit = 0x80,
                             has_culling = 0x1'0000, has_internal_polyline_limit = 0x40'0000;
    // Needed in `mask`.
    static constexpr int32_t extended = 0x8000, has_ordered_weights = 0x20'0000, has_late_option = 0x100'0000;
    // Of `culling`.
    static constexpr uint16_t has_pixel_threshold = 0x2, has_extent_culling = 0x4, extended_culling = 0x80,
                              has_maximum_extent_mode = 0x200, has_culling_values = 0x400, has_culling_value = 0x800;

    TK_Heuristics() : Handler(TKE_Heuristics) {}

    int32_t mask = 0, value = 0;
    int32_t related_select_limit = 0, internal_select_limit = 0, internal_polyline_limit = 0;
    uint8_t extras = 0;
    uint16_t culling = 0;
    int32_t pixel_threshold = 0, extent_culling = 0, maximum_extent_mode = 0;
    uint8_t ordered_weight_mask = 0;  // a bit for each weight
    std::array<float, 6> ordered_weights{};

    // Only passed on, and only by the binary form.
    uint8_t late_option = 0;
    std::array<uint32_t, 3> culling_values{};
    uint32_t culling_value = 0;

protected:
    void fields(w3d::Coder& io) override;

private:
    int32_t mask_for_target(const w3d::Coder& io) const;
    uint16_t culling_for_target(const w3d::Coder& io) const;
    uint16_t culling_fields(w3d::Coder& io);
    void weight_fields(w3d::Coder& io);
};

// Which kinds of geometry are drawn.
class TK_Visibility : public w3d::Handler<TK_Visibility> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};

    TK_Visibility() : Handler(TKE_Visibility) {}
    // The copy's mask is as `SetGeometry` makes it.
    TK_Visibility(const TK_Visibility& other) : Handler(other), value(other.value) { SetGeometry(other.mask); }
    TK_Visibility& operator=(const TK_Visibility&) = default;

    int32_t mask = 0, value = 0;
    // Sets `mask`, without the bits that mean nothing and with those that announce its further pieces.
    void SetGeometry(int32_t geometry);

protected:
    void fields(w3d::Coder& io) override;
};

// Which kinds of geometry each action of the mouse selects.
class TK_Selectability : public w3d::Handler<TK_Selectability> {
public:
    static constexpr w3d::Traits traits{.since = 650, .reset_keeps = true};

    TK_Selectability() : Handler(TKE_Selectability) {}

    // 16 bits of each are written; only 8 if the mask is below 0x80.
    int32_t mask = 0;
    int32_t mouse_down = 0, mouse_up = 0, mouse_move_down = 0, mouse_move_up = 0, invisible = 0;

protected:
    void fields(w3d::Coder& io) override;
};

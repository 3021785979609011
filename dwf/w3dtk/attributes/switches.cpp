/*
 * Moves three sets of switches between their members and a stream, with one `fields` per class for
 * both reading and writing. Each works out `stated`, the mask for the stream, from the member's
 * mask and adds the bits that announce further pieces. Once the mask has passed through `io`,
 * `stated` decides which pieces or operands follow, and a reader stores it as the new mask.
 */
#include "dwf/w3dtk/attributes/switches.h"

using namespace w3d;

namespace {

// Bits 0 to 25 without 7 and 23, which announce pieces instead of naming geometry.
constexpr int32_t valid_visibility = 0x37F'FF7F;
constexpr int32_t second_piece = 0x80, third_piece = 0x80'0000;

// Unsigned, so that a mask with bit 31 set counts as large. 0x100 gives 0x80, and 0x100'0000 gives
// 0x80'0080.
int32_t visibility_pieces(uint32_t mask) {
    return (mask > 0xFF ? second_piece : 0) | (mask > 0xFF'FFFF ? third_piece : 0);
}

}  // namespace

// What the target version lacks is dropped before `extended` is decided, so that it announces no
// empty upper half. With has_culling alone, version 1201 gets 0x1'8000 and version 1200 gets 0.
int32_t TK_Heuristics::mask_for_target(const Coder& io) const {
    uint32_t bits = mask;
    if (!io.since(705)) bits &= extended - 1;
    if (!io.since(1201)) bits &= ~has_culling;
    if (!io.since(1401)) bits &= ~(has_ordered_weights | has_internal_polyline_limit);
    if (!io.since(1515) && io.binary()) bits &= ~has_late_option;
    return bits > UINT16_MAX ? bits | extended : bits;
}

uint16_t TK_Heuristics::culling_for_target(const Coder& io) const {
    uint16_t bits = culling;
    if (!io.binary()) return bits;
    if (!io.since(1415)) bits &= extended_culling - 1;
    if (!io.since(1510)) bits &= ~has_maximum_extent_mode;
    if (!io.since(1550)) bits &= ~(has_culling_values | has_culling_value);
    return bits > UINT8_MAX ? bits | extended_culling : bits;
}

// Answers the culling word as the stream has it.
uint16_t TK_Heuristics::culling_fields(Coder& io) {
    uint16_t stated = culling_for_target(io);
    if (io.binary()) {
        io.bits<uint8_t>("Culling", stated, 0);
        if (stated & extended_culling) io.bits<uint8_t>("Culling", stated, 8);
    } else {
        io.field("Culling", stated, Hex);
    }
    if (io.reading()) culling = stated;
    if (stated & (extended_culling | has_pixel_threshold | has_extent_culling)) io.needs(1200);
    if (io.since(1201)) {
        if (stated & has_pixel_threshold) io.field("Pixel_Threshold", pixel_threshold);
        if (stated & has_extent_culling) io.field("Extent_Culling", extent_culling);
        if (stated & has_maximum_extent_mode) io.field("Maximum_Extent_Mode", maximum_extent_mode);
    }
    return stated;
}

void TK_Heuristics::weight_fields(Coder& io) {
    io.field("Ordered_Weight_Mask", ordered_weight_mask);
    const OutdentScope at_element(io.toolkit());
    for (size_t i = 0; i < ordered_weights.size(); ++i) {
        // Mask 0x5 brings weights 0 and 2. Bits 6 and 7 have no weight.
        if (ordered_weight_mask >> i & 1) io.field("Ordered_Weight_" + std::to_string(i), ordered_weights[i]);
    }
}

void TK_Heuristics::fields(Coder& io) {
    int32_t stated = mask_for_target(io);
    io.bits<uint16_t>("Mask_Extended", stated, 0);
    if (stated & extended) io.bits<uint16_t>("Mask_Extended", stated, 16);
    if (io.reading()) mask = stated;
    io.bits<uint16_t>("Value_Extended", value, 0);
    if (stated & extended) io.bits<uint16_t>("Value_Extended", value, 16);

    // `value` goes out uncut, so it is the mask that turns off a switch dropped for an old target.
    // `has_extras` is two bits, either of which brings the operand.
    const int32_t on = stated & value;
    if (on & has_related_select_limit) io.field("Related_Select_Limit", related_select_limit);
    if (on & has_internal_select_limit) io.field("Internal_Select_Limit", internal_select_limit);
    if (on & has_extras) io.field("Extras", extras, Hex);
    const uint16_t culled = on & has_culling && io.since(706) ? culling_fields(io) : 0;
    if (stated & has_ordered_weights) weight_fields(io);
    if (on & has_internal_polyline_limit) io.field("Internal_Polyline_Limit", internal_polyline_limit);

    // The culling values come last although their bits stand in the culling word, so `culled`
    // keeps that word until here. It is 0 when culling is off.
    if (!io.binary()) return;
    if (stated & has_late_option) io.field({}, late_option);
    if (culled & has_culling_values) io.field({}, culling_values);
    if (culled & has_culling_value) io.field({}, culling_value);
}

void TK_Visibility::SetGeometry(int32_t geometry) {
    mask = (geometry & valid_visibility) | visibility_pieces(geometry);
}

void TK_Visibility::fields(Coder& io) {
    int32_t stated = mask | visibility_pieces(mask);
    // Bit 23 is the top bit of the second piece. Clearing it leaves out bits 24 and up, while the
    // second piece stays.
    if (io.binary() && !io.since(1305)) stated &= ~third_piece;
    io.bits<uint8_t>("Mask", stated, 0);
    io.bits<uint8_t>("Value", value, 0);
    if (stated & second_piece) {
        io.bits<uint16_t>("Geo_Extended_Mask", stated, 8);
        io.bits<uint16_t>("Geo_Extended_Value", value, 8);
    }
    if (stated & third_piece) {
        io.bits<uint8_t>("Geo_Extended2_Mask", stated, 24);
        io.bits<uint8_t>("Geo_Extended2_Value", value, 24);
    }
    if (io.reading()) mask = stated;
}

void TK_Selectability::fields(Coder& io) {
    // A bit in the upper byte forces bit 7: 0x100 becomes 0x180, and the five actions then take 16
    // bits instead of 8.
    int32_t stated = mask & 0xFF00 ? mask | second_piece : mask;
    if (io.binary()) {
        io.bits<uint8_t>("Mask", stated, 0);
        if (stated & second_piece) io.bits<uint8_t>("Mask", stated, 8);
    } else {
        io.bits<uint16_t>("Mask", stated, 0);
    }
    if (io.reading()) mask = stated;

    const auto action = [&](std::string_view tag, int32_t& geometry) {
        if (stated & second_piece) return io.bits<uint16_t>(tag, geometry, 0);
        io.bits<uint8_t>(tag, geometry, 0);
    };
    action("Mouse_Down", mouse_down);
    action("Mouse_Up", mouse_up);
    action("Mouse_Move_Down", mouse_move_down);
    action("Mouse_Move_Up", mouse_move_up);
    action("Invisible", invisible);
}

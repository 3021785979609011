#include "dwf/w3dtk/attributes/styles.h"

#include <cmath>

using namespace w3d;

void TK_Size::fields(Coder& io) {
    // Only the text form tells a negative zero from a positive one.
    const auto announces_units = [&](float stated) {
        return stated < 0 || (!io.binary() && stated == 0 && std::signbit(stated));
    };
    io.check(!(size < 0), "negative size");
    const float magnitude = std::abs(size);
    const float stated =
        io.value<float>("Value", units != default_units && announces_units(-magnitude) ? -magnitude : magnitude);
    if (io.reading()) size = std::abs(stated);
    if (announces_units(stated)) io.field("Units", units);
}

void TK_Named::fields(Coder& io) {
    io.needs(traits.since);
    const uint8_t stated = io.value<uint8_t>("Pattern", name.empty() ? index : by_name);
    if (io.reading()) index = stated;
    if (stated == by_name) {
        io.optional_text<uint8_t>("Name_Length", "Name", name);
    } else if (io.binary() && Opcode() != TKE_Marker_Symbol) {
        io.value<uint8_t>({}, 0);  // a pattern's index has a high byte that means nothing
    }
}

/*
 * Codes a type and then its values, whose number depends on it, so the type has to go through
 * first.
 */
#include "dwf/w3dtk/structure/bounding.h"

void TK_Bounding::fields(w3d::Coder& io) {
    io.field("Type", type);
    io.field("Values", std::span(values).first(type == sphere ? 4 : 6));
    if (Opcode() != TKE_Bounding_Info) return;
    if (type == sphere) {
        io.toolkit().SetSceneBoundsFromSphere(values.data(), values[3]);
    } else {
        io.toolkit().SetSceneBounds(values.data());
    }
}

/*
 * Passes matrices, cameras, windows and clip shapes to or from a stream, with one `fields` per
 * class for both directions.
 */
#include "dwf/w3dtk/attributes/viewing.h"

using namespace w3d;

void TK_Matrix::fields(Coder& io) { io.matrix({"Matrix_0-3", "Matrix_4-8", "Matrix_9-12", "Matrix_13-16"}, matrix); }

bool TK_Camera::prepare(BStreamFileToolkit& toolkit) {
    // TKE_View is held back from targets below 610; a plain camera has no such limit.
    return Opcode() != TKE_View || toolkit.options.target_version >= 610;
}

void TK_Camera::fields(Coder& io) {
    // Below 1001 the near limit bit is cleared, and its field then drops out too: 0x14 goes out as
    // 0x04, with oblique_y alone.
    const int8_t stated =
        io.value<int8_t>("Projection", io.since(1001) ? projection : projection & ~has_near_limit, Hex);
    if (io.reading()) projection = stated;
    io.field("Setting", setting);
    if (stated & has_oblique_y) io.field("Camera_Oblique_Y", oblique_y);
    if (stated & has_oblique_x) io.field("Camera_Oblique_X", oblique_x);
    if (stated & has_near_limit) io.field("Camera_Near_Limit", near_limit);
    if (Opcode() == TKE_View) io.optional_text<uint8_t>("Length", "Name", name);
}

void TK_Window::fields(Coder& io) { io.field("Window", window); }

void TK_Clip_Rectangle::Reset() {
    // Cleared by hand, because Handler::Reset keeps the members of a class with `reset_keeps`.
    options = 0;
    Handler::Reset();
}

void TK_Clip_Rectangle::fields(Coder& io) {
    io.field("Options", options, Hex);
    io.field("Rect", rectangle);
}

void TK_Clip_Region::fields(Coder& io) {
    io.field("Options", options, Hex);
    // Three floats to a point: 12 floats are stated as 4.
    io.array("Points", points, 3 * io.count("Count", points.size() / 3, "bad Clip Region count"));
}

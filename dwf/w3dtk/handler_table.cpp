// The handlers that a new toolkit has: the one place that knows every class.

#include "dwf/w3dtk/attributes/color.h"
#include "dwf/w3dtk/attributes/definitions.h"
#include "dwf/w3dtk/attributes/references.h"
#include "dwf/w3dtk/attributes/rendering_options.h"
#include "dwf/w3dtk/attributes/styles.h"
#include "dwf/w3dtk/attributes/switches.h"
#include "dwf/w3dtk/attributes/text_font.h"
#include "dwf/w3dtk/attributes/user_data.h"
#include "dwf/w3dtk/attributes/viewing.h"
#include "dwf/w3dtk/geometry/image.h"
#include "dwf/w3dtk/geometry/lights.h"
#include "dwf/w3dtk/geometry/nurbs.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/geometry/text.h"
#include "dwf/w3dtk/shapes/grid_mesh.h"
#include "dwf/w3dtk/shapes/polycylinder.h"
#include "dwf/w3dtk/shapes/polypolypoint.h"
#include "dwf/w3dtk/shapes/shell.h"
#include "dwf/w3dtk/structure/bounding.h"
#include "dwf/w3dtk/structure/dictionary.h"
#include "dwf/w3dtk/structure/segments.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "dwf/w3dtk/toolkit.h"

// Fills the table in two steps, first the known opcodes and then the gaps, so that no slot stays
// null.
void BStreamFileToolkit::install_handlers() {
// Each W3D_OPCODE entry in the included list becomes one assignment. Only the byte and the class
// are used here, so the macro must be defined before the include.
#define W3D_OPCODE(byte, constant, name, Class) m_handlers[byte] = std::make_unique<Class>(w3d::blank<Class>(byte));
#include "dwf/w3dtk/opcodes.def"
    // The counter is an int because a uint8_t could not pass 255 and the loop would not end.
    for (int opcode = 0; opcode <= UINT8_MAX; ++opcode) {
        // Must come after the list, since it takes whatever slot is still empty.
        if (!m_handlers[opcode]) m_handlers[opcode] = std::make_unique<TK_Unavailable>(opcode);
    }
}

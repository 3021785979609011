// Writes a DWFx package with a 3D model of an aeroplane: samples/model.dwfx. Link dwf_writer.
//
//     write_model model.dwfx
//
// The filter shows all of it, since every colour has some red and all points lie above z = 10.

#include <cmath>
#include <iostream>
#include <numbers>

#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwf/w3dtk/attributes/color.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/shapes/shell.h"
#include "dwf/w3dtk/structure/stream_control.h"
#include "dwfcore/MIME.h"
#include "dwfcore/zip/FileDescriptor.h"

using namespace DWFPackaging;

// Lengths are decimetres. The nose points along y, and the aeroplane's axis lies at x = 0 and this height.
constexpr float kHeight = 40;

// Turns opcodes into one string of bytes. Handlers write through the toolkit into a small fixed
// buffer, which is moved to m_bytes whenever it is full. Call put for each opcode in stream order,
// then finish once.
class ModelWriter {
public:
    ModelWriter() { m_toolkit.options.vertex_bits = 42; }

    // A handler that runs out of room keeps its place, so the same one is called again with an
    // emptied buffer until it reports something other than TK_NeedMoreData.
    void put(BBaseOpcodeHandler&& handler) {
        TK_Status status;
        while ((status = handler.Write(m_toolkit)) == TK_NeedMoreData) nextBuffer();
        if (status != TK_Ok) throw std::runtime_error("an opcode was refused");
    }

    void color(float red, float green, float blue) {
        TK_Color_RGB color;
        color.geometry = w3d::Color_Faces | w3d::Color_Lines;
        color.rgb = {red, green, blue};
        put(std::move(color));
    }

    void line(float x1, float y1, float x2, float y2) {
        TK_Line line;
        line.points = {x1, y1, kHeight, x2, y2, kHeight};
        put(std::move(line));
    }

    std::string finish() {
        while (nextBuffer() != TK_Ok || m_toolkit.GetOutputLength() > 0) continue;
        return m_bytes;
    }

private:
    // The bytes must be appended before PrepareBuffer, which hands the same array out again to be
    // overwritten.
    TK_Status nextBuffer() {
        m_bytes.append(m_buffer, m_toolkit.GetOutputLength());
        return m_toolkit.PrepareBuffer(m_buffer, sizeof m_buffer);
    }

    BStreamFileToolkit m_toolkit;
    // The toolkit writes here by address, so a ModelWriter must stay where it was made.
    char m_buffer[4096];
    std::string m_bytes;
};

struct Ring {
    float y, radius;
};

// A tube through the rings, around an axis at `x`: as triangles for the edgebreaker, or as a strip for each band.
static TK_Shell tube(float x, std::initializer_list<Ring> rings, int sides, uint8_t coding) {
    TK_Shell shell;
    shell.suboptions = TK_Shell::Quantized_Points | coding;
    for (const auto [y, radius] : rings) {
        for (int i = 0; i < sides; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * i / sides;
            shell.points.insert(shell.points.end(),
                                {x + radius * std::cos(angle), y, kHeight + radius * std::sin(angle)});
        }
    }
    std::vector<int32_t>& faces = shell.faces;
    // Stops one ring early, as each band needs a next ring. Five rings of 8 sides make 40 points,
    // and first takes 0, 8, 16 and 24.
    for (int first = 0; first + sides < int(shell.point_count()); first += sides) {
        // A strip starts with its length: two points here and two more for each side, so 18 for 8
        // sides. The last pair repeats the first and closes the tube.
        if (coding == TK_Shell::Strips) faces.insert(faces.end(), {2 * sides + 2, first, first + sides});
        for (int i = 0; i < sides; ++i) {
            // The remainder leads the last side back to the start of the ring: with 12 sides and
            // first = 0, side 11 has a = 11 and b = 0.
            const int a = first + i, b = first + (i + 1) % sides;
            if (coding == TK_Shell::Strips) {
                faces.insert(faces.end(), {b, b + sides});
            } else {
                // Two triangles, each led by its count of 3, share the edge from b to a + sides.
                // With 8 sides the first pair is 0, 8, 1 and 1, 8, 9.
                faces.insert(faces.end(), {3, a, a + sides, b, 3, b, a + sides, b + sides});
            }
        }
    }
    return shell;
}

// A cut through a wing at distance x from the axis, with front and back as its ends along y.
struct Chord {
    float x, front, back;
};

// Quadrilaterals with exact points, three from front to back. `side` is 1 or -1.
static TK_Shell wing(float side, Chord root, Chord tip, int bays) {
    TK_Shell shell;
    // Both ends are included, so 3 bays give 4 rows of 4 points. The first row lies on root and
    // the last on tip.
    for (int bay = 0; bay <= bays; ++bay) {
        const auto here = [&](float Chord::*measure) {
            return std::lerp(root.*measure, tip.*measure, float(bay) / bays);
        };
        for (const float depth : {0.f, 0.15f, 0.72f, 1.f}) {
            // For a front of 235 and a back of 165, the depth 0.15 gives y = 224.5.
            const float y = std::lerp(here(&Chord::front), here(&Chord::back), depth);
            shell.points.insert(shell.points.end(), {side * here(&Chord::x), y, kHeight});
        }
    }
    for (int at = 0; at < 4 * bays; ++at) {
        // The fourth point of a row is its back edge and starts no face, so 3 bays give 9 faces.
        // The first one joins points 0, 1, 5 and 4.
        if (at % 4 < 3) shell.faces.insert(shell.faces.end(), {4, at, at + 1, at + 5, at + 4});
    }
    return shell;
}

// A colour holds for what is put after it, so the order of the calls decides which shell or line
// gets which.
static void addSide(ModelWriter& model, float side) {
    model.color(0.1f, 0.35f, 0.75f);
    model.put(wing(side, {19, 235, 165}, {62, 214, 164}, 3));
    // Starts from the chord at which the shell before ends, so that the two meet without a gap.
    model.put(wing(side, {62, 214, 164}, {180, 152, 136}, 9));
    model.put(wing(side, {9, 52, 16}, {66, 16, 2}, 5));
    model.color(0.85f, 0.2f, 0.1f);
    model.put(tube(side * 62, {{258, 9}, {252, 11}, {240, 11.5f}, {228, 10}, {216, 5}}, 8, TK_Shell::Strips));
    model.color(0.95f, 0.6f, 0.1f);
    // The middle line runs on to y = 70, the outer two end at 95. Comparing floats with == is
    // exact here, since 62 has an exact float value.
    for (const float x : {56.f, 62.f, 68.f}) model.line(side * x, 158, side * x, x == 62 ? 70 : 95);
}

static std::string aeroplane() {
    ModelWriter model;
    model.put(TK_Header());
    // The header before this and the terminator at the end stay outside the compressed stretch, so
    // the stop must come before the terminator.
    model.put(TK_Compression(TKE_Start_Compression));
    addSide(model, -1);
    addSide(model, 1);
    model.color(0.25f, 0.28f, 0.32f);
    // Sixteen rings of 12 points make 192 points, and 15 bands of 24 triangles make 360 faces. The
    // rings run from the nose at y = 380 to the tail at 0.
    model.put(tube(0,
                   {{380, 1},
                    {375, 7},
                    {365, 12},
                    {350, 17},
                    {330, 19},
                    {300, 19},
                    {268, 19},
                    {235, 19},
                    {200, 19},
                    {165, 19},
                    {135, 19},
                    {105, 18},
                    {78, 15},
                    {52, 11},
                    {25, 7},
                    {0, 2}},
                   12, TK_Shell::Edgebreaker));
    model.put(TK_Compression(TKE_Stop_Compression));
    model.put(TK_Terminator());
    return model.finish();
}

int main(int argc, char** argv) try {
    if (argc != 2) {
        std::cerr << "usage: write_model OUTPUT.dwfx\n";
        return 2;
    }
    DWFXPackageWriter writer{DWFFile(argv[1])};
    auto* section = new DWFEModelSection(u"Aeroplane", u"model-1", 1, DWFSource(), nullptr);
    writer.addSection(section);  // which owns it from now on

    auto* model = new DWFGraphicResource(u"Aeroplane", DWFXML::Role::Graphics3D, DWFMIME::kW3D);
    section->addResource(model, true);
    // The whole model is built in memory before the package is written.
    model->setInputStream(new DWFBufferInputStream(aeroplane()));
    writer.write(u"Example Ltd", u"write_model", u"1.0", u"Example Ltd", u"1.0", DWFZipFileDescriptor::eZipSmallest);
} catch (const std::exception& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}

/*
 * Turns a 3D stream into lines and filled outlines in the context's vector by replacing four of
 * the toolkit's opcode handlers. The two that draw let their base class take in the opcode, ask
 * `Admit` for room, leave out the points that don't count and pass the rest to `Add`. They share
 * one W3dDrawState: a colour opcode changes the pen of what is added after it, so the order of the
 * stream matters. The toolkit's memory limit is set anew after each admission and each added
 * object.
 */
#include "Common/ModelHandlers.h"

#include <algorithm>
#include <cmath>

#include "Common/limits.h"
#include "dwf/w3dtk/attributes/color.h"
#include "dwf/w3dtk/attributes/references.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/shapes/shell.h"

namespace dwffilter {
namespace {

constexpr double kLineFloor = 10, kShellCorner = 5;

bool IsFinite(const Point3& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }
bool EndsShell(const Point3& p) { return p.x < kShellCorner && p.y < kShellCorner && p.z < kShellCorner; }

// The toolkit may take only the memory that the vector leaves over.
TK_Status ShareMemory(BStreamFileToolkit& toolkit, LoadContext& context) {
    if (context.allowance.check(context.vector) != FLT_SUCCESS) return toolkit.OutOfMemory();
    toolkit.options.memory_limit = context.allowance.memoryLeft(context.vector);
    return toolkit.Spend(0);
}

// Before a line or face is looked at.
TK_Status Admit(BStreamFileToolkit& toolkit, LoadContext& context, size_t corners) {
    // The corners are admitted before the caller takes memory for them, and their work is charged
    // even if the line or face is then left out.
    if (context.allowance.admitPoints(context.vector, corners) != FLT_SUCCESS) return toolkit.OutOfMemory();
    TK_TRY(toolkit.Spend(corners * limits::kModelCornerWork));
    return ShareMemory(toolkit, context);
}

// Thin, solid and hollow.
TK_Status Add(BStreamFileToolkit& toolkit, W3dDrawState& state, int32_t type, std::span<Point3> points) {
    LoadContext& context = state.context;
    ObjectRecord record;
    Vectiq_InitObjectRecord(&record);
    record.type = type;
    // The record borrows the points. Those of a line lie on the stack of `LineHandler::Execute`
    // and are gone once it returns.
    record.points = points.data();
    record.pointCount = static_cast<int32_t>(points.size());
    record.pen.color = state.color;
    if (type == VECTIQ_POLYGON) record.fillRule = VECTIQ_FILL_WINDING;
    ObjectHandle object;
    if (Vectiq_AddObject(context.vector, nullptr, type, &record, &object) != FLT_SUCCESS) return toolkit.OutOfMemory();
    // Set once per resource: `LoadPackageGraphics` clears it before each one and reads it
    // afterwards, to learn where the resource's objects begin.
    if (!context.firstObject) context.firstObject = object;
    context.drawn = true;
    return ShareMemory(toolkit, context);
}

class ColorHandler : public TK_Color_RGB {
public:
    explicit ColorHandler(W3dDrawState& state) : m_state(state) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        TK_TRY(TK_Color_RGB::Execute(toolkit));
        const auto byte = [](float share) { return RastiqColor(std::min(share * 256, 255.f)); };
        // Red takes the lowest byte, then green, then blue: (1, 0.5, 0) becomes 0x0080FF, as 256
        // is capped to 255. If red is 0, the former colour stays.
        if (rgb[0] != 0) m_state.color = byte(rgb[0]) | byte(rgb[1]) << 8 | byte(rgb[2]) << 16;
        return TK_Ok;
    }

private:
    W3dDrawState& m_state;
};

class LineHandler : public TK_Line {
public:
    explicit LineHandler(W3dDrawState& state) : m_state(state) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        TK_TRY(TK_Line::Execute(toolkit));
        TK_TRY(Admit(toolkit, m_state.context, 2));
        // Cuts towards zero after the fourth decimal: 1.23456 becomes 1.2345, and -1.23456 becomes
        // -1.2345.
        const auto cut = [&](int i) { return std::trunc(double{points[i]} * 10'000) / 10'000; };
        Point3 ends[] = {{cut(0), cut(1), cut(2), 0}, {cut(3), cut(4), cut(5), 0}};
        // Only the second end's height decides, and it is the cut one: 10.00005 has become 10 and
        // is not above the floor. A line from z = 50 down to z = 5 is left out, one from 0 up to
        // 11 is drawn.
        const bool shown = std::ranges::all_of(ends, IsFinite) && ends[1].z > kLineFloor;
        return shown ? Add(toolkit, m_state, VECTIQ_LINE, ends) : TK_Ok;
    }

private:
    W3dDrawState& m_state;
};

class ShellArcHandler : public TK_Shell {
public:
    explicit ShellArcHandler(W3dDrawState& state) : m_state(state) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        TK_TRY(TK_Shell::Execute(toolkit));
        if (lod_level != 0) return TK_Ok;
        // All else that reading the shell took makes room for its faces in the vector.
        const w3d::FaceForm form = face_form();
        // Both arrays are moved out before `clear`, as the outlines are still built from them.
        const std::vector<float> coordinates = std::move(points);
        const std::vector<int32_t> words = std::move(faces);
        clear();
        toolkit.state.opcode_bytes = std::span(coordinates).size_bytes() + std::span(words).size_bytes();

        TK_Status status = TK_Ok;
        // The walks below cannot be broken off, so once the status is no longer TK_Ok the
        // remaining outlines are passed over here.
        const auto add = [&](w3d::Loop loop) {
            if (status == TK_Ok) status = AddOutline(toolkit, loop, coordinates);
        };
        // `AddOutline` checks no index itself, so the indices that the list yields have to stay
        // below this number of points.
        const w3d::FaceList list(words, coordinates.size() / 3, form);
        if (form == w3d::FaceForm::strips) {
            list.for_each_face([&](std::span<const w3d::Loop> triangle) { add(triangle[0]); });
        } else {
            // A hole is a run of its own here and is added as an outline like any face.
            list.for_each_run([&](const w3d::Run& faceOrHole) { add(faceOrHole.indices); });
        }
        return status == TK_Done ? TK_Ok : status;
    }

private:
    // TK_Done where the shell ends.
    TK_Status AddOutline(BStreamFileToolkit& toolkit, w3d::Loop loop, std::span<const float> coordinates) {
        TK_TRY(Admit(toolkit, m_state.context, loop.size()));
        const std::span<Point3> corners = m_state.context.points.take(loop.size());
        size_t count = 0;
        for (const size_t index : loop) {
            const Point3 point{coordinates[3 * index], coordinates[3 * index + 1], coordinates[3 * index + 2], 0};
            // This has to come before `EndsShell`, as a point at minus infinity would end the
            // shell. Only the point is dropped: a square with one such corner is added as a
            // triangle.
            if (!IsFinite(point)) continue;
            // The corners gathered so far are dropped with the face, since nothing is added before
            // the whole loop has been seen.
            if (EndsShell(point)) return TK_Done;
            corners[count++] = point;
        }
        return count > 0 ? Add(toolkit, m_state, VECTIQ_POLYGON, corners.first(count)) : TK_Ok;
    }

    W3dDrawState& m_state;
};

// The toolkit's own handler would queue the file, and fail once the queue takes too much.
class UnfollowedReference : public TK_External_Reference {
public:
    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
};

}  // namespace

void InstallModelHandlers(BStreamFileToolkit& toolkit, W3dDrawState& state) {
    toolkit.ReplaceOpcodeHandler(TKE_Color_RGB, new ColorHandler(state));
    toolkit.ReplaceOpcodeHandler(TKE_Line, new LineHandler(state));
    toolkit.ReplaceOpcodeHandler(TKE_Shell, new ShellArcHandler(state));
    toolkit.ReplaceOpcodeHandler(TKE_External_Reference, new UnfollowedReference);
}

}  // namespace dwffilter

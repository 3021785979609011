#include "Common/Conversion.h"

#include "Common/DrawingActions.h"
#include "Common/DrawingScale.h"
#include "Common/FixedPage.h"
#include "Common/PackageGraphics.h"
#include "Common/W2dStream.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/duzizu/versions.h"
#include "dwfcore/Override.h"

namespace dwffilter {
namespace {

constexpr RastiqColor kWhite = 0xFFFFFF, kBlack = 0;

int StartDrawing(Vector* vector, LayerTable& layers) {
    Vectiq_EmptyVector(vector);
    const LayerRecord record{sizeof record, u"Layer", 1};
    FLT_TRY(Vectiq_AddLayer(vector, &record, &layers.current, 0));
    FLT_TRY(Vectiq_SetActiveLayer(vector, &layers.current));
    layers.initial = layers.current;
    return Vectiq_SetBackgroundColor(vector, kWhite);
}

// Whether a drawing was made for the ground on which `shown` is seen and `lost` is not: the frame and the lines of a
// plan go around the few things that have the other colour for a reason, such as a title on a strip. Areas may be
// masks, and where there are others, texts may all stand on those.
bool WasMadeFor(const Ink& shown, const Ink& lost, const Ink& colored) {
    Bounds outer = shown.lines, inner = lost.lines;
    inner.add(lost.texts);
    if (!lost.hasAreas && !colored.hasAreas) outer.add(shown.texts);
    return outer.holds(inner) && outer != inner;
}

// What a drawing that names no background is shown on: the colour of the paper or of a preview, or white, unless it was
// clearly made for another. Writers that know no paper may call it black, and draw in black on it. A stream that
// `beginsOnBlack` has white lines by default, and its writer may state only what differs.
RastiqColor DefaultBackground(const LoadContext& context, bool beginsOnBlack) {
    const RastiqColor known =
        context.paper ? SwapRedAndBlue(context.paper->color()) : Vectiq_GetBackgroundColor(context.vector);
    const Ink &white = context.whiteInk, &dark = context.darkInk, &colored = context.coloredInk;
    if (known == kBlack) {
        const bool isAllDark = dark != Ink() && white == Ink() && colored == Ink();
        return isAllDark || WasMadeFor(dark, white, colored) ? kWhite : kBlack;
    }
    const bool mayBeOnBlack = known == kWhite && beginsOnBlack && !context.hasBlackLines;
    return mayBeOnBlack && WasMadeFor(white, dark, colored) ? kBlack : known;
}

}  // namespace

int ConvertW2dToVector(LoadContext& context, Vector* vector, ImageDecodeFunction decodeImage) {
    const DWFCore::Override stamp(vector->stamp, VECTIQ_STAMP);
    context.vector = vector;
    FLT_TRY(StartDrawing(vector, context.layers));

    WT_File file;
    InstallDrawingActions(file, decodeImage);
    const bool fixedPages = context.kind == FileKind::Dwfx;
    const int result = fixedPages ? LoadPackageGraphics(context, decodeImage) : ReadW2dStream(file, context);
    // What is damaged is shown as far as it goes, but a limit never cuts a drawing short.
    if (result == FLT_NO_MEMORY || context.watch.refused() || context.pageIsRefused) return FLT_NO_MEMORY;
    if (result != FLT_SUCCESS && !context.drawn) return result;

    if (!context.hasBackground) {
        const bool beginsOnBlack = !fixedPages && file.stream_version() < w2d::first_package_version;
        FLT_TRY(Vectiq_SetBackgroundColor(vector, DefaultBackground(context, beginsOnBlack)));
    }
    Vectiq_SetPaintLimit(vector, context.allowance.paintLimit());
    PutExtents(vector, nullptr, nullptr);
    return ComputeDrawingScale(file.rendition().plot_info(), context);
}

}  // namespace dwffilter

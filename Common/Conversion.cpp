/*
 * Takes a load from an empty vector to a drawing in its final scale. The vector gets one layer and
 * a white background, and then the package's graphics or the 2D stream fill it. Background, paint
 * limit and scale come last, because they depend on what has been read by then. The steps share
 * their state through the load context.
 */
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

// The layer made here is current and initial at once. The first layer that the drawing defines
// removes it again if nothing has been put on it.
int StartDrawing(Vector* vector, LayerTable& layers) {
    Vectiq_EmptyVector(vector);
    const LayerRecord record{sizeof record, u"Layer", 1};
    FLT_TRY(Vectiq_AddLayer(vector, &record, &layers.current, 0));
    FLT_TRY(Vectiq_SetActiveLayer(vector, &layers.current));
    layers.initial = layers.current;
    return Vectiq_SetBackgroundColor(vector, 0xFFFFFF);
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
        // A fixed page is not read through this file, so the version counts for streams only.
        const bool beginsOnBlack = !fixedPages && file.stream_version() < w2d::first_package_version;
        const RastiqColor known =
            context.paper ? SwapRedAndBlue(context.paper->color()) : Vectiq_GetBackgroundColor(vector);
        FLT_TRY(Vectiq_SetBackgroundColor(vector, context.ground.colorFor(known, beginsOnBlack)));
    }
    Vectiq_SetPaintLimit(vector, context.allowance.paintLimit());
    PutExtents(vector, nullptr, nullptr);
    return ComputeDrawingScale(file.rendition().plot_info(), context);
}

}  // namespace dwffilter

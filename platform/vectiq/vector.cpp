// The exports for a vector as a whole: its life, its extents, its view and its layers.

#include <tuple>
#include <utility>

#include "platform/rastiq/guarded.h"
#include "platform/vectiq/drawing.h"

using namespace vectiq;
using rastiq::guarded;

namespace {

using Settings = VectiqDrawing::Settings;

// Finds the settings behind the vector, refuses with RASTIQ_BAD_ARGUMENT if there are none, and
// runs the callback inside guarded. The callbacks below use vector and vector->store without
// testing them, so they rely on this check coming first.
template <class Use>
int withSettings(const Vector* vector, Use use) {
    Settings* settings = settingsOf(vector);
    if (!settings) return RASTIQ_BAD_ARGUMENT;
    return guarded([&] {
        use(*settings);
        return RASTIQ_SUCCESS;
    });
}

int32_t computedSide(double pixels) { return static_cast<int32_t>(std::clamp<double>(pixels + 0.5, 2, INT32_MAX)); }

}  // namespace

// Overwrites the record except for its stamp. A store that the record already points to is not
// deleted here, so a vector in use has to pass through Vectiq_FreeVector first.
int Vectiq_InitVector(Vector* vector) {
    if (!vector) return RASTIQ_BAD_ARGUMENT;
    *vector = {{}, 0, {}, {}, vector->stamp, nullptr};
    // The store pointer is already null at this point, so if the allocation throws,
    // Vectiq_FreeVector finds nothing to delete.
    return guarded([&] {
        vector->store = new VectiqDrawing;
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_FreeVector(Vector* vector) {
    if (!vector) return RASTIQ_BAD_ARGUMENT;
    // The pointer is nulled as it is deleted, so freeing the same vector twice does no harm.
    delete std::exchange(vector->store, nullptr);
    return RASTIQ_SUCCESS;
}

// Drops the content, the paint limit and both pairs of extents. Background, units and view
// settings stay as they were.
int Vectiq_EmptyVector(Vector* vector) {
    return withSettings(vector, [&](Settings& settings) {
        vector->store->store = std::make_unique<Store>();
        settings.paintLimit = UINT64_MAX;
        vector->minimum = vector->maximum = settings.proposedMinimum = settings.proposedMaximum = {};
    });
}

// The source is tested here because withSettings looks only at the target. Copying a vector onto
// itself succeeds and changes nothing.
int Vectiq_CopyVector(Vector* to, const Vector* from, int) {
    if (!storeOf(from)) return RASTIQ_BAD_ARGUMENT;
    return withSettings(to, [&](Settings& settings) {
        if (to == from) return;
        // The copy is complete before it replaces the old store, so an exception while copying
        // leaves the target as it was. The record is assigned last and keeps the target's own
        // stamp and store pointer; taking those of the source would make two vectors own one
        // store.
        to->store->store = std::make_unique<Store>(*storeOf(from));
        settings = *settingsOf(from);
        *to = {from->paintRect, from->paintFlag, from->minimum, from->maximum, to->stamp, to->store};
    });
}

size_t Vectiq_GetMemoryUse(const Vector* vector) {
    const Store* store = storeOf(vector);
    return store ? store->bytes() : 0;
}

int Vectiq_SetBackgroundColor(Vector* vector, RastiqColor color) {
    return withSettings(vector, [&](Settings& settings) { settings.background = color; });
}

// There is no way to report an error here, so a vector without settings yields the background of
// default Settings.
RastiqColor Vectiq_GetBackgroundColor(const Vector* vector) {
    const Settings* settings = settingsOf(vector);
    return settings ? settings->background : Settings().background;
}

int Vectiq_SetUnits(Vector* vector, const UnitsRecord* units) {
    if (!units) return RASTIQ_BAD_ARGUMENT;
    return withSettings(vector, [&](Settings& settings) { settings.units = units->code; });
}

// The caller's record is overwritten whole, its size included; what it held before is not
// consulted.
int Vectiq_GetUnits(const Vector* vector, UnitsRecord* units) {
    if (!units) return RASTIQ_BAD_ARGUMENT;
    return withSettings(vector, [&](const Settings& settings) { *units = {sizeof *units, settings.units}; });
}

int Vectiq_MeasureObjects(const Vector* vector, Point3* minimum, Point3* maximum) {
    if (!storeOf(vector) || !minimum || !maximum) return RASTIQ_BAD_ARGUMENT;
    return guarded([&] {
        std::tie(*minimum, *maximum) = storeOf(vector)->measure();
        return RASTIQ_SUCCESS;
    });
}

// A null corner is replaced by the measured one. With only a minimum given, measure() runs, its
// low corner is ignored and its high corner becomes the proposed maximum. The result is only
// proposed: Vectiq_GetExtents does not show it until Vectiq_ApplyExtents has run.
int Vectiq_SetExtents(Vector* vector, const Point3* minimum, const Point3* maximum) {
    return withSettings(vector, [&](Settings& settings) {
        const auto [low, high] = minimum && maximum ? std::pair(*minimum, *maximum) : storeOf(vector)->measure();
        settings.proposedMinimum = minimum ? *minimum : low;
        settings.proposedMaximum = maximum ? *maximum : high;
    });
}

int Vectiq_ApplyExtents(Vector* vector, int) {
    return withSettings(vector, [&](const Settings& settings) {
        vector->minimum = settings.proposedMinimum;
        vector->maximum = settings.proposedMaximum;
    });
}

int Vectiq_GetExtents(const Vector* vector, Point3* minimum, Point3* maximum) {
    if (!storeOf(vector) || !minimum || !maximum) return RASTIQ_BAD_ARGUMENT;
    *minimum = vector->minimum;
    *maximum = vector->maximum;
    return RASTIQ_SUCCESS;
}

// Width and height are read as the box to fit into, and one of them is then overwritten to match
// the proportions of the applied extents.
int Vectiq_GetImageSize(const Vector* vector, int fitMode, int32_t* width, int32_t* height) {
    if (!storeOf(vector) || !width || !height) return RASTIQ_BAD_ARGUMENT;
    // Halving before subtracting keeps extents that lie very far apart from overflowing; the
    // factor cancels out in the division.
    const Point half = flat(vector->maximum) * 0.5 - flat(vector->minimum) * 0.5;
    const double proportion = std::abs(half.x / half.y);
    // Extents without width or height give zero, infinity or NaN here. The call then succeeds and
    // leaves the caller's box untouched.
    if (!std::isnormal(proportion)) return RASTIQ_SUCCESS;
    // For extents of 200 by 100 the proportion is 2. A box of 300 by 300 needs a height of 150,
    // which fits, so the height is set. A box of 300 by 100 would need 150 as well, which does not
    // fit, so the width becomes 200.
    if (fitMode == VECTIQ_FIT_WIDTH || (fitMode != VECTIQ_FIT_HEIGHT && *width / proportion <= *height)) {
        *height = computedSide(*width / proportion);
    } else {
        *width = computedSide(*height * proportion);
    }
    return RASTIQ_SUCCESS;
}

int Vectiq_SetPaintLimit(Vector* vector, uint64_t work) {
    return withSettings(vector, [&](Settings& settings) { settings.paintLimit = work; });
}

int Vectiq_ResetView(Vector* vector, int) {
    return withSettings(vector, [](Settings& settings) {
        settings.viewOffset = {};
        settings.viewRect.reset();
    });
}

int Vectiq_SetViewOffset(Vector* vector, int32_t x, int32_t y) {
    return withSettings(vector, [&](Settings& settings) { settings.viewOffset = {double(x), double(y)}; });
}

// Null is refused and does not clear the rectangle; Vectiq_ResetView does that.
int Vectiq_SetViewRect(Vector* vector, const PixelRect* rect) {
    if (!rect) return RASTIQ_BAD_ARGUMENT;
    return withSettings(vector, [&](Settings& settings) { settings.viewRect = *rect; });
}

int Vectiq_AddLayer(Vector* vector, const LayerRecord* record, LayerHandle* handle, int flags) {
    Store* store = storeOf(vector);
    if (!store || !record) return RASTIQ_BAD_ARGUMENT;
    return guarded([&]() -> int {
        const auto [id, isNew] = store->addLayer(*record);
        // The handle is optional and is filled in before the test for an existing layer, so the
        // caller also learns the id when VECTIQ_LAYER_EXISTS is returned.
        if (handle) *handle = {VECTIQ_LAYER_HANDLE, id};
        if (!isNew) return VECTIQ_LAYER_EXISTS;
        // The first layer becomes active even without the flag. A layer that already existed has
        // returned above, so the flag does not activate it.
        if (flags & VECTIQ_ACTIVATE_LAYER || store->activeLayer == Store::kNoLayer) store->activeLayer = id;
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_SetActiveLayer(Vector* vector, const LayerHandle* layer) {
    if (!layerOf(vector, layer)) return RASTIQ_BAD_ARGUMENT;
    storeOf(vector)->activeLayer = layer->id;
    return RASTIQ_SUCCESS;
}

int Vectiq_DeleteLayer(Vector* vector, const LayerHandle* layer) {
    if (!layerOf(vector, layer)) return RASTIQ_BAD_ARGUMENT;
    storeOf(vector)->deleteLayer(layer->id);
    return RASTIQ_SUCCESS;
}

int Vectiq_GetLayerCount(const Vector* vector) {
    const Store* store = storeOf(vector);
    return store ? static_cast<int>(store->layerIds().size()) : 0;
}

int Vectiq_GetLayerByIndex(const Vector* vector, int index, LayerHandle* handle) {
    // A vector without a store counts zero layers, so every index is refused before the store is
    // used.
    if (!handle || index < 0 || index >= Vectiq_GetLayerCount(vector)) return RASTIQ_BAD_ARGUMENT;
    *handle = {VECTIQ_LAYER_HANDLE, storeOf(vector)->layerIds()[index]};
    return RASTIQ_SUCCESS;
}

int Vectiq_GetLayerInfo(const Vector* vector, const LayerHandle* layer, LayerRecord* record) {
    const Layer* found = layerOf(vector, layer);
    if (!found || !record) return RASTIQ_BAD_ARGUMENT;
    *record = found->record;
    // The caller gets the size of the structure as compiled here, whatever size the stored record
    // carries.
    record->size = sizeof *record;
    return RASTIQ_SUCCESS;
}

// Returns a truth value and not a status: an unknown layer gives 0, just like one with objects.
int Vectiq_IsLayerEmpty(const Vector* vector, const LayerHandle* layer) {
    const Layer* found = layerOf(vector, layer);
    return found && found->objects.empty();
}

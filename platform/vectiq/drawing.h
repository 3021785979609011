#pragma once

// What stands behind a Vector record.

#include <memory>
#include <optional>

#include "platform/vectiq/store.h"

struct VectiqDrawing {
    // All but the layers and objects.
    struct Settings {
        RastiqColor background = 0xFFFFFF;
        int32_t units = -1;
        Point3 proposedMinimum{};
        Point3 proposedMaximum{};
        vectiq::Point viewOffset{};
        std::optional<PixelRect> viewRect;
        uint64_t paintLimit = UINT64_MAX;
    };

    Settings settings;
    std::unique_ptr<vectiq::Store> store = std::make_unique<vectiq::Store>();
};

namespace vectiq {

// Both are null for a vector that is missing or not set up.
inline Store* storeOf(const Vector* vector) { return vector && vector->store ? vector->store->store.get() : nullptr; }
inline VectiqDrawing::Settings* settingsOf(const Vector* vector) {
    return vector && vector->store ? &vector->store->settings : nullptr;
}

// Null when the vector has no such layer.
inline const Layer* layerOf(const Vector* vector, const LayerHandle* handle) {
    const Store* store = storeOf(vector);
    return store && handle && handle->kind == VECTIQ_LAYER_HANDLE ? store->findLayer(handle->id) : nullptr;
}

}  // namespace vectiq

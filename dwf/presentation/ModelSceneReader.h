#pragma once

// Turns the elements inside a model view node into the calls with which a program records a scene. What is unknown, out
// of place or lacks a required attribute is passed over; what the scene refuses is thrown. Not thread-safe.

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "dwfcore/Attributes.h"

class BBaseOpcodeHandler;

namespace DWFPackaging {

class DWFModelScene;

class ModelSceneReader {
public:
    ModelSceneReader();
    ~ModelSceneReader();

    // `scene` is null inside any other kind of node. REQUIRES: it lives until the element ends, or until reset().
    void startElement(DWFModelScene* scene, std::string_view name, const char** attributes, unsigned depth);
    void endElement(unsigned depth);
    // Drops what is half read.
    void reset();

private:
    void startInstanceChange(DWFModelScene& scene, std::string_view name, const DWFCore::Attributes& attributes,
                             unsigned depth);
    template <class Handler>
    Handler& begin(Handler& change, unsigned depth);
    void readPlane(const DWFCore::Attributes& attributes);

    std::unique_ptr<BBaseOpcodeHandler> m_change;  // filled by the elements inside its own, and recorded at its end
    unsigned m_changeDepth = 0;
    int32_t m_planesLeft = 0;
    std::optional<unsigned> m_unnamedInstanceDepth;
};

}  // namespace DWFPackaging

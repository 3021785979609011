#pragma once

// Turns the elements inside a model view node into the calls with which a program records a scene. What is unknown, out
// of place or lacks a required attribute is passed over; what the scene refuses is thrown. Not thread-safe.

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "dwfcore/Attributes.h"
#include "dwfcore/XMLParser.h"

class BBaseOpcodeHandler;

namespace DWFPackaging {

class DWFContentPresentationModelViewNode;
class DWFModelScene;

class ModelSceneReader {
public:
    // For what `callback` hears, which pays for the scenes and must outlive the reader.
    explicit ModelSceneReader(DWFCore::DWFXMLCallback& callback);
    ~ModelSceneReader();

    // For each model view node, whose declarations are written again.
    void startNode(unsigned depth) { m_nodes.push_back(depth); }
    // `scene` is null inside any other kind of node. REQUIRES: it lives until the element ends, or until reset().
    void startElement(DWFContentPresentationModelViewNode* scene, std::string_view name, const char** attributes,
                      unsigned depth);
    void endElement(unsigned depth);
    // Drops what is half read.
    void reset();

private:
    void startInstanceChange(DWFModelScene& scene, std::string_view name, const DWFCore::Attributes& attributes,
                             unsigned depth);
    template <class Handler>
    Handler& begin(Handler& change, unsigned depth);
    void readPlane(const DWFCore::Attributes& attributes);
    void readUserAttributes(const DWFCore::Attributes& attributes);

    DWFCore::DWFXMLCallback& m_callback;
    std::vector<unsigned> m_nodes;                 // the depths of the open model view nodes
    std::unique_ptr<BBaseOpcodeHandler> m_change;  // filled by the elements inside its own, and recorded at its end
    unsigned m_changeDepth = 0;
    int32_t m_planesLeft = 0;
    std::optional<unsigned> m_unnamedInstanceDepth;
};

}  // namespace DWFPackaging

#pragma once

// Turns the elements inside a model view node into the calls with which a program records a scene. What is unknown, out
// of place or lacks a required attribute is passed over; what the scene refuses is thrown. Not thread-safe.

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "dwfcore/Attributes.h"
#include "dwfcore/Budget.h"

class BBaseOpcodeHandler;

namespace DWFPackaging {

class DWFContentPresentationModelViewNode;
class DWFModelScene;

class ModelSceneReader {
public:
    explicit ModelSceneReader(DWFCore::BudgetShare& budget);
    ~ModelSceneReader();

    // For every element of the document, before it is read. Those of a model view node are written again.
    void noteDeclarations(const char** attributes, unsigned depth, bool ofModelViewNode);
    // `scene` is null inside any other kind of node. REQUIRES: it lives until the element ends, or until reset().
    void startElement(DWFContentPresentationModelViewNode* scene, std::string_view name, const char** attributes,
                      unsigned depth);
    void endElement(unsigned depth);
    // Drops what is half read.
    void reset();

private:
    struct Declaration {
        std::string xmlns;
        unsigned depth;
        bool ofModelViewNode;
    };
    using Declarations = std::vector<Declaration>;  // of one prefix, the innermost last

    void startInstanceChange(DWFModelScene& scene, std::string_view name, const DWFCore::Attributes& attributes,
                             unsigned depth);
    template <class Handler>
    Handler& begin(Handler& change, unsigned depth);
    void readPlane(const DWFCore::Attributes& attributes);
    void readUserAttributes(const DWFCore::Attributes& attributes, unsigned depth);

    DWFCore::BudgetShare& m_budget;
    std::map<std::string, Declarations, std::less<>> m_prefixes;
    std::vector<Declarations*> m_declared;         // in the order of the declarations that are in force
    std::unique_ptr<BBaseOpcodeHandler> m_change;  // filled by the elements inside its own, and recorded at its end
    unsigned m_changeDepth = 0;
    int32_t m_planesLeft = 0;
    std::optional<unsigned> m_unnamedInstanceDepth;
};

}  // namespace DWFPackaging

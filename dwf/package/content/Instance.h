#pragma once

// Places a feature or an object in the graphics of one section. Belongs to a DWFContent. Not thread-safe.

#include <cstdint>

#include "dwf/package/content/Elements.h"
#include "dwfcore/Budget.h"

namespace DWFPackaging {

struct InstanceList;

class DWFInstance : public DWFXMLBuildable, public DWFXMLSerializable {
public:
    enum GraphicsAttribute : unsigned { eVisible = 0x1, eTransparent = 0x2 };
    static constexpr int32_t kNoVariation = -1;

    // For reading.
    DWFInstance() = default;
    // DWFUnexpectedException for any other bit in `graphicsAttributes`.
    DWFInstance(DWFString id, DWFRenderable* renderable, int32_t node, unsigned graphicsAttributes = eVisible,
                int32_t geometricVariation = kNoVariation);

    const DWFString& id() const { return m_id; }
    // Null until a content has taken an instance that was read.
    DWFRenderable* renderable() const { return m_renderable.first(); }
    // The number of the graphics node that draws the element.
    int32_t node() const { return m_node; }
    unsigned graphicsAttributes() const { return (m_visible ? eVisible : 0u) | (m_transparent ? eTransparent : 0u); }
    int32_t geometricVariation() const { return m_geometricVariation; }

    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Only under eSectionContent.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    friend DWFContent;

    DWFString m_id;
    Links<DWFInstance, DWFRenderable> m_renderable{this};
    Links<DWFInstance, InstanceList> m_list{this};
    int32_t m_node = 0;
    int32_t m_geometricVariation = kNoVariation;
    bool m_visible = true;
    bool m_transparent = false;
};

// What a content knows of one section content resource.
struct InstanceList {
    DWFString resourceID;
    Links<InstanceList, DWFInstance> instances{this};
    // Whether it takes in all that the resource has stored.
    bool complete = false;
    // Whether reading the resource again would lose a change.
    bool modified = false;
    // How many renderables the content had removed when the resource came over from another one.
    size_t removalsBefore = 0;
    // What reading the resource took from the package's budget.
    BudgetShare cost;
};

}  // namespace DWFPackaging

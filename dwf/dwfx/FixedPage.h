#pragma once

// One sheet as an XPS page. Graphics are XAML fragments (whole elements in UTF-8, no declaration) and are copied into
// the page; rasters, fonts and the thumbnail stay parts of their own, to which the page has relationships.
// Resources and parts are only observed, and are on the page at most once. Not thread-safe.

#include <array>
#include <vector>

#include "dwf/dwfx/DWFSection.h"
#include "dwf/opc/XML.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/xps/FixedDocument.h"

namespace DWFPackaging {

class DWFXFixedPage : public XPSFixedPage {
public:
    // The size is that of the paper of an ePlot section, which must have one with units (DWFUnexpectedException).
    // With any other section the page has no size and cannot be written with anything on it.
    // REQUIRES: the section outlives the page.
    explicit DWFXFixedPage(DWFSection* section);

    // Whether role and MIME type allow a resource to be used so. The operations below refuse all others.
    static bool IsGraphic(const DWFResource& resource);
    static bool IsRaster(const DWFResource& resource);
    static bool IsThumbnail(const DWFResource& resource);

    DWFSection* section() const { return m_section; }

    // Removing what is not on the page is a DWFUnexpectedException.
    void addGraphicResource(DWFGraphicResource* resource);
    void removeGraphicResource(DWFGraphicResource* resource);
    void addRasterPart(DWFXResourcePart* part);
    void removeRasterPart(DWFXResourcePart* part);

    // The removals say whether there was a relationship.
    void addRequiredResourcePart(OPCPart* part);
    bool removeRequiredResourcePart(OPCPart* part);
    // Replaces the former one.
    void setThumbnailResourcePart(DWFXResourcePart* part);
    bool removeThumbnailResourcePart();

    // By z-order, then by role, then in the order of adding. Within a z-order the last lists graphics before images.
    IteratorPtr<DWFGraphicResource*> graphicResources() const;
    IteratorPtr<DWFXResourcePart*> rasterParts() const;
    IteratorPtr<DWFGraphicResource*> allGraphicResources() const;

    // Uses up the streams that are attached to the graphics.
    void serializeXML(DWFXMLSerializer& serializer) override;

private:
    // As XAML has it: m11, m12, m21, m22, offset x, offset y.
    using Transform = std::array<double, 6>;
    struct ImagePosition {
        DWFGraphicResource::Rectangle viewbox;
        DWFGraphicResource::Rectangle viewport;
        Transform transform;
    };
    // A graphic, or an image with its part.
    struct Item {
        DWFGraphicResource* resource;
        DWFXResourcePart* raster;
    };

    std::vector<Item> listedItems() const;
    const DWFPaper* paper() const;

    void _serializeToCanvas(DWFXMLSerializer& serializer, DWFGraphicResource& graphic) const;
    void _serializeToImageBrush(DWFXMLSerializer& serializer, const DWFXResourcePart& part) const;
    Transform _getGraphicsTransform(const DWFGraphicResource& graphic) const;
    ImagePosition _getImagePositionInfo(const DWFImageResource& image) const;

    DWFSection* m_section;
    DWFHeldList<DWFGraphicResource> m_graphics;
    DWFHeldList<DWFXResourcePart> m_rasters;
    OPCChildPart<DWFXResourcePart> m_thumbnail{*this, OPCXML::Relationship::Thumbnail};
};

}  // namespace DWFPackaging

/*
 * Builds sections and resources small enough to work out the expected markup by hand. addGraphic
 * and addPicture both go through addResource, which fills a resource and hands it to its section,
 * and then set its placement by a matrix from placement. The returned pointers serve for further
 * set-up.
 */
#pragma once

// Sections and resources to write packages from.

#include <memory>
#include <string>

#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwfcore/MIME.h"
#include "tests/opc/parts.h"

namespace testing_support {

using namespace DWFPackaging;
namespace Role = DWFXML::Role;

// 16 by 16 pixels: green above, cyan below.
inline const std::string kPicture(
    "\x89\x50\x4e\x47\x0d\x0a\x1a\x0a\x00\x00\x00\x0d\x49\x48\x44\x52\x00\x00\x00\x10\x00\x00\x00\x10\x08\x02\x00\x00"
    "\x00\x90\x91\x68\x36\x00\x00\x00\x1a\x49\x44\x41\x54\x78\xda\x63\x60\xf8\xcf\x40\x1a\x1a\xd5\x40\x23\x0d\xff\x49"
    "\x43\xa3\x1a\x68\xa1\x01\x00\xb6\x19\x7e\x90\x1e\xf1\xb3\x3e\x00\x00\x00\x00\x49\x45\x4e\x44\xae\x42\x60\x82",
    83);

// The caller has to pass the new section on or own it. The default paper measures 384 by 288 page
// units at 96 to the inch, the numbers many expectations rest on.
inline DWFEPlotSection* newSheet(const DWFString& title, const DWFPaper& paper = {4, 3, DWFPaper::eInches}) {
    return new DWFEPlotSection(title, u"id of " + title, 0, DWFSource(u"plan.src", u"test", {}), 0x102030, &paper);
}

// The section takes the resource over, so the pointer returned is not to be deleted.
template <class Resource = DWFResource>
Resource* addResource(DWFSection& section, const DWFString& role, const DWFString& mime, std::string bytes) {
    auto* resource = new Resource(u"a " + role, role, mime);
    resource->setInputStream(newStream(std::move(bytes)));
    section.addResource(resource, true);
    return resource;
}

// Points are rows multiplied from the left, with the offset in the last row: placement(0, 1, -1,
// 0, 5, 7) takes (1, 0) to (5, 8).
inline DWFGraphicResource::Matrix placement(double m00, double m01, double m10, double m11, double x, double y) {
    return {m00, m01, 0, 0, m10, m11, 0, 0, 0, 0, 1, 0, x, y, 0, 1};
}

// The markup counts in hundredths of a paper unit from the top left corner.
inline DWFGraphicResource* addGraphic(DWFSection& section, std::string markup, const DWFString& role = Role::Graphics2D,
                                      int zOrder = 0) {
    auto* graphic = addResource<DWFGraphicResource>(section, role, DWFXXML::kFixedPageMIME, std::move(markup));
    // The scale 0.01 makes 100 units of markup one paper unit; a test may configure the graphic
    // again.
    graphic->configureGraphic(placement(0.01, 0, 0, 0.01, 0, 0).data(), nullptr, nullptr, true, zOrder);
    return graphic;
}

// kPicture, one paper unit wide, with its lower left corner at that distance from the paper's.
inline DWFImageResource* addPicture(DWFSection& section, double x, double y,
                                    const DWFString& role = Role::RasterOverlay, int zOrder = 0) {
    constexpr double kPixels[] = {0, 0, 16, 16};
    auto* image = addResource<DWFImageResource>(section, role, DWFMIME::kPNG, kPicture);
    // Sixteen pixels of 1/16 each give the width of one paper unit.
    image->configureGraphic(placement(1 / 16., 0, 0, 1 / 16., x, y).data(), nullptr, nullptr, true, zOrder);
    image->configureImage(24, false, false, 0, kPixels);
    return image;
}

}  // namespace testing_support

/*
 * Collects the graphics, rasters and thumbnail of one sheet and writes the sheet as XPS markup.
 * Each add checks role and MIME type, and the writing code relies on that. serializeXML paints
 * from the bottom up: first the paper colour, then the items by z-order and role. A graphic
 * becomes a Canvas with its markup copied in, while an image becomes a brush that cites its part
 * by address. Ids and addresses must be assigned before that, as DWFXPackage does. Two helpers
 * turn the matrices, given in paper units with y upward, into page units of 1/96 inch with y
 * downward.
 */
#include "dwf/dwfx/FixedPage.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>

#include "dwf/opc/XMLStream.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/xps/XML.h"
#include "dwfcore/MIME.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

namespace {

namespace Role = DWFXML::Role;
using XPSXML::kUnitsPerInch;

constexpr double kMillimetersPerInch = 25.4;
// One millimetre in page units, which is 96 / 25.4.
constexpr double kUnitsPerMillimeter = 3.7795275590551185;

constexpr char16_t kNotForPage[] = u"Either the resource role or mime-type is not compatible with FixedPage.";

// Within one z-order, from the bottom up.
constexpr std::u16string_view kPaintingOrder[] = {Role::Graphics2D, Role::RasterOverlay, Role::VectorOverlay2D,
                                                  Role::RasterMarkup, Role::VectorMarkup2D};

bool isOneOf(const DWFString& text, std::initializer_list<std::u16string_view> texts) {
    return std::ranges::find(texts, text.view()) != texts.end();
}

bool hasThumbnailRole(const DWFResource& resource) {
    return isOneOf(resource.role(), {Role::Thumbnail, Role::Preview});
}

// Null when the part has no resource or one of another type. addRasterPart refuses such parts, so
// the code that writes a raster uses the result unchecked.
DWFImageResource* imageOf(const DWFXResourcePart& part) { return dynamic_cast<DWFImageResource*>(part.resource()); }

double pageUnitsPerPaperUnit(const DWFPaper& paper) {
    return paper.units() == DWFPaper::eMillimeters ? kUnitsPerMillimeter : kUnitsPerInch;
}

std::string numberList(std::span<const double> numbers) {
    std::string text;
    for (const double number : numbers) text += (text.empty() ? "" : ",") + formatDouble17(number);
    return text;
}

// Runs from the origin along the top edge and back along the bottom one. For 816 by 1056 the
// corners are 0,0, then 816,0, then 816,1056, then 0,1056.
std::string rectanglePath(double width, double height) {
    const std::string right = formatDouble17(width);
    const std::string bottom = formatDouble17(height);
    return "M 0, 0 L " + right + ",0 L" + right + "," + bottom + " L 0," + bottom + " z";
}

}  // namespace

DWFXFixedPage::DWFXFixedPage(DWFSection* section) : m_section(section) {
    if (!dynamic_cast<DWFEPlotSection*>(section)) return;

    const DWFPaper* sheet = paper();
    if (!sheet || (sheet->units() != DWFPaper::eMillimeters && sheet->units() != DWFPaper::eInches))
        throw DWFUnexpectedException(u"Unexpected paper units");
    // Millimetres are turned into inches first: a width of 210 mm gives 210 / 25.4 * 96, about
    // 793.7 units.
    const double perInch = sheet->units() == DWFPaper::eMillimeters ? kMillimetersPerInch : 1;
    setSize(sheet->width() / perInch * kUnitsPerInch, sheet->height() / perInch * kUnitsPerInch);
}

bool DWFXFixedPage::IsGraphic(const DWFResource& resource) {
    // The type must match in full here, whereas the test for page markup in DWFSection.cpp takes
    // whatever begins with it.
    return resource.mime() == DWFXXML::kFixedPageMIME &&
           isOneOf(resource.role(), {Role::Graphics2D, Role::VectorOverlay2D, Role::VectorMarkup2D});
}

// TIFF may be painted on a page, but IsThumbnail does not take it.
bool DWFXFixedPage::IsRaster(const DWFResource& resource) {
    return isOneOf(resource.role(), {Role::RasterOverlay, Role::RasterMarkup}) &&
           isOneOf(resource.mime(), {DWFMIME::kJPEG, DWFMIME::kPNG, DWFMIME::kTIFF});
}

bool DWFXFixedPage::IsThumbnail(const DWFResource& resource) {
    return hasThumbnailRole(resource) && isOneOf(resource.mime(), {DWFMIME::kJPEG, DWFMIME::kPNG});
}

void DWFXFixedPage::addGraphicResource(DWFGraphicResource* resource) {
    if (!resource) throw DWFNullPointerException(u"The resource pointer should not be NULL.");
    if (!IsGraphic(*resource)) throw DWFInvalidArgumentException(kNotForPage);
    m_graphics.add(resource, false);
}

void DWFXFixedPage::removeGraphicResource(DWFGraphicResource* resource) {
    if (!resource) throw DWFInvalidArgumentException(u"The resource pointer was NULL.");
    if (!m_graphics.remove(resource, false)) throw DWFUnexpectedException(u"The resource was not found.");
}

void DWFXFixedPage::addRasterPart(DWFXResourcePart* part) {
    if (!part) throw DWFNullPointerException(u"The part pointer was NULL.");
    if (!imageOf(*part))
        throw DWFInvalidArgumentException(u"The part for rasters does not reference a DWFImageResource.");
    if (!IsRaster(*part->resource())) throw DWFInvalidArgumentException(kNotForPage);
    // The list decides whether the part is new, so that adding a held part again brings no second
    // relationship.
    if (m_rasters.add(part, false)) addRequiredResourcePart(part);
}

void DWFXFixedPage::removeRasterPart(DWFXResourcePart* part) {
    if (!part) throw DWFInvalidArgumentException(u"The part pointer was NULL.");
    if (!imageOf(*part)) throw DWFInvalidArgumentException(u"The part does not reference an ImageResource.");
    // The list goes first. When the part is not in it, the exception leaves the relationships
    // untouched.
    if (!m_rasters.remove(part, false)) throw DWFUnexpectedException(u"The part or it's resource was not found.");
    removeRequiredResourcePart(part);
}

void DWFXFixedPage::addRequiredResourcePart(OPCPart* part) {
    if (!part) throw DWFInvalidArgumentException(u"A valid part must be provided");
    addRelationship(part, XPSXML::Relationship::RequiredResource);
}

bool DWFXFixedPage::removeRequiredResourcePart(OPCPart* part) {
    if (!part) throw DWFInvalidArgumentException(u"A valid part must be provided.");
    return deleteRelationshipsByTarget(part);
}

void DWFXFixedPage::setThumbnailResourcePart(DWFXResourcePart* part) {
    if (!part) throw DWFInvalidArgumentException(u"A valid part must be provided");
    // The role is checked before the type so that each failure has its own message. IsThumbnail
    // alone would not tell them apart.
    if (!part->resource() || !hasThumbnailRole(*part->resource()))
        throw DWFInvalidArgumentException(u"A part containing a thumbnail or preview resource was expected");
    if (!IsThumbnail(*part->resource()))
        throw DWFInvalidArgumentException(u"A part containing a resource with JPEG or PNG MIME type was expected");
    m_thumbnail.set(part, false);
}

bool DWFXFixedPage::removeThumbnailResourcePart() {
    if (!m_thumbnail.get()) throw DWFInvalidArgumentException(u"No thumbnail has been set");
    // The relationship is found through the held pointer, so this has to come before the pointer
    // is cleared.
    const bool wasRelated = deleteRelationshipsByTarget(m_thumbnail.get());
    m_thumbnail.set(nullptr, false);
    return wasRelated;
}

// Sorts anew on each call, so a z-order that was changed after the adding still counts. The stable
// sort keeps the order of adding among equal keys. A graphic with z-order 2, a raster with 1 and a
// graphic with 1 come out as the graphic with 1, the raster with 1 and the graphic with 2.
std::vector<DWFXFixedPage::Item> DWFXFixedPage::listedItems() const {
    std::vector<Item> items;
    for (DWFGraphicResource* graphic : m_graphics) items.push_back({graphic, nullptr});
    for (DWFXResourcePart* part : m_rasters) items.push_back({imageOf(*part), part});
    std::ranges::stable_sort(items, {}, [](const Item& item) {
        return std::tuple(item.resource->zOrder(), item.raster != nullptr, item.resource->role().view());
    });
    return items;
}

IteratorPtr<DWFGraphicResource*> DWFXFixedPage::graphicResources() const {
    // The iterator gets its own list of pointers. Later additions to the page or removals from it
    // do not show there.
    auto graphics = std::make_unique<DWFCachingIterator<DWFGraphicResource*>>();
    for (const Item& item : listedItems())
        if (!item.raster) graphics->add(item.resource);
    return graphics;
}

IteratorPtr<DWFXResourcePart*> DWFXFixedPage::rasterParts() const {
    auto parts = std::make_unique<DWFCachingIterator<DWFXResourcePart*>>();
    for (const Item& item : listedItems())
        if (item.raster) parts->add(item.raster);
    return parts;
}

IteratorPtr<DWFGraphicResource*> DWFXFixedPage::allGraphicResources() const {
    auto resources = std::make_unique<DWFCachingIterator<DWFGraphicResource*>>();
    for (const Item& item : listedItems()) resources->add(item.resource);
    return resources;
}

// Null for any section that is not an ePlot section, so callers have to check.
const DWFPaper* DWFXFixedPage::paper() const {
    const auto* sheet = dynamic_cast<const DWFEPlotSection*>(m_section);
    return sheet ? sheet->paper() : nullptr;
}

void DWFXFixedPage::serializeXML(DWFXMLSerializer& serializer) {
    startDocument(serializer, XPSXML::Element::FixedPage, XPSXML::kNamespace);
    serializer.addAttribute(XPSXML::Attribute::Height, height());
    serializer.addAttribute(XPSXML::Attribute::Width, width());
    serializer.addAttribute("lang", "und", "xml:");

    // White paper gets no path. Another colour is painted as a rectangle over the full page, and
    // before the items, so that it lies beneath them.
    if (const DWFPaper* sheet = paper(); sheet && sheet->color() != DWFPaper::kWhite) {
        char fill[8];
        // The mask limits the number to six digits, which together with the # and the closing zero
        // fill the 8 bytes exactly. 0xFF00 becomes #00ff00.
        std::snprintf(fill, sizeof fill, "#%6.6x", sheet->color() & 0xFFFFFF);
        serializer.startElement("Path");
        serializer.addAttribute("Fill", fill);
        serializer.addAttribute("Data", rectanglePath(width(), height()));
        serializer.endElement();
    }

    std::vector<Item> items = listedItems();
    // In XPS, later elements cover earlier ones, so the listing order will not do here. Within a
    // z-order the place in kPaintingOrder decides: a RasterOverlay at place 1 is written before a
    // VectorOverlay2D at place 2, although listedItems has graphics before images. Items of the
    // same role stay in the order of adding.
    std::ranges::stable_sort(items, {}, [](const Item& item) {
        return std::pair(item.resource->zOrder(), std::ranges::find(kPaintingOrder, item.resource->role().view()));
    });
    for (const Item& item : items) {
        if (item.raster)
            _serializeToImageBrush(serializer, *item.raster);
        else
            _serializeToCanvas(serializer, *item.resource);
    }
    serializer.endElement();
}

void DWFXFixedPage::_serializeToCanvas(DWFXMLSerializer& serializer, DWFGraphicResource& graphic) const {
    // The markup comes back with the names of other parts already replaced by their published
    // ones. Stream and transform are both fetched before the Canvas is started, so an exception
    // from either leaves no Canvas half written.
    const std::unique_ptr<DWFInputStream> markup = openToPublish(graphic, m_section);
    if (!markup) throw DWFNullPointerException(u"The resource did not return a valid input stream");
    const Transform transform = _getGraphicsTransform(graphic);

    serializer.startElement("Canvas");
    // The address that DWFXPackage::placePage publishes for the graphic ends in this id, and finds
    // the Canvas only while the two are equal.
    serializer.addAttribute("Name", graphic.internalID());
    serializer.addAttribute("RenderTransform", numberList(transform));
    serializer.insertXMLStream(markup.get());
    serializer.endElement();
}

DWFXFixedPage::Transform DWFXFixedPage::_getGraphicsTransform(const DWFGraphicResource& graphic) const {
    const DWFPaper* sheet = paper();
    if (!sheet) throw DWFInvalidTypeException(u"Logical-to-paper transform can only be calculated for EPlotSections.");

    const double scale = pageUnitsPerPaperUnit(*sheet);
    const double pageWidth = sheet->width() * scale;
    const double pageHeight = sheet->height() * scale;
    // Four rows of four. The sheet needs only the upper left 2 by 2 block and the offsets at 12
    // and 13.
    const DWFGraphicResource::Matrix& m = graphic.transform();
    const double m00 = m[0], m01 = m[1], m10 = m[4], m11 = m[5];

    // The offsets are not scaled: stored markup is made to fit that.
    double x = m[12], y = m[13];
    // The first row tells the turn. With (m00, m01) = (0, 1) this case applies, with (-1, 0) the
    // second, with (0, -1) the third, and with (1, 0) none, so that the offsets stay as they are.
    // On an exact diagonal two cases could match and the earlier one wins: (1, 1) counts as a
    // quarter turn.
    if (std::abs(m00) <= m01) {  // a quarter turn
        y = pageHeight - y;
    } else if (std::abs(m01) <= -m00) {  // a half turn
        x = pageWidth - x;
        y += pageHeight;
    } else if (-m01 >= std::abs(m00)) {  // three quarters
        x += pageWidth;
    }
    // Because y runs downward on the page, the two terms that mix x and y change their sign.
    return {m00 * scale, -(m01 * scale), -(m10 * scale), m11 * scale, x, y};
}

void DWFXFixedPage::_serializeToImageBrush(DWFXMLSerializer& serializer, const DWFXResourcePart& part) const {
    const DWFImageResource& image = *imageOf(part);
    const ImagePosition position = _getImagePositionInfo(image);

    serializer.startElement("Canvas");
    serializer.addAttribute("Name", image.internalID());
    serializer.startElement("Path");
    // The path is transformed with the image, and would cut off one that has more pixels than the page has units.
    serializer.addAttribute(
        "Data", rectanglePath(std::max(width(), position.viewport[2]), std::max(height(), position.viewport[3])));
    serializer.addAttribute("RenderTransform", numberList(position.transform));
    serializer.startElement("Path.Fill");
    serializer.startElement("ImageBrush");
    // The address is written as it is at this moment, so the part must already have its folder and
    // name.
    serializer.addAttribute("ImageSource", part.uri());
    serializer.addAttribute("Viewbox", numberList(position.viewbox));
    serializer.addAttribute("Viewport", numberList(position.viewport));
    serializer.addAttribute("ViewboxUnits", "Absolute");
    serializer.addAttribute("ViewportUnits", "Absolute");
    // Closes ImageBrush, Path.Fill, Path and Canvas.
    for (int open = 4; open > 0; --open) serializer.endElement();
}

DWFXFixedPage::ImagePosition DWFXFixedPage::_getImagePositionInfo(const DWFImageResource& image) const {
    const DWFPaper* sheet = paper();
    if (!sheet) throw DWFInvalidTypeException(u"Imagebrush position info can only be calculated for EPlotSections.");

    // An image without a resolution counts as having one dot per page unit. This also keeps the
    // divisions below from dividing by zero.
    const double dotsPerInch = image.scannedResolution() == 0 ? kUnitsPerInch : image.scannedResolution();
    const double dotsPerUnit =
        sheet->units() == DWFPaper::eMillimeters ? dotsPerInch / kMillimetersPerInch : dotsPerInch;
    const double scale = pageUnitsPerPaperUnit(*sheet);

    DWFGraphicResource::Rectangle box = image.originalExtents();
    // Kept in dots for the offsets below, since the loop overwrites the box with page units. At
    // 300 dots per inch an edge at 3000 becomes 3000 / 300 * 96 = 960.
    const double top = box[3];
    for (double& edge : box) edge = edge / dotsPerInch * kUnitsPerInch;

    const DWFGraphicResource::Matrix& m = image.transform();
    const double m00 = m[0], m01 = m[1], m10 = m[4], m11 = m[5], x = m[12], y = m[13];
    const double shear = -(m01 * dotsPerUnit);
    // The viewport already has the image at its scanned size, so the matrix, which goes from dots
    // to paper units, is multiplied by the resolution: at 300 dots per inch on inch paper, m00 =
    // 1/300 gives 1. The vertical offset counts from the top of the sheet. Height 11, m11 = 1/300,
    // top = 3000 and y = 0.5 give (11 - 10 - 0.5) * 96 = 48. Without shear the horizontal offset
    // is just x * scale.
    return {
        .viewbox = box,
        .viewport = {0, 0, box[2] - box[0], box[3] - box[1]},
        .transform = {m00 * dotsPerUnit, shear, -(m10 * dotsPerUnit), m11 * dotsPerUnit,
                      top / dotsPerUnit * scale * shear + x * scale, (sheet->height() - m11 * top - y) * scale},
    };
}

}  // namespace DWFPackaging

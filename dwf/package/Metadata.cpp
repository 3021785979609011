/*
 * Reads the small metadata elements from XML attribute lists into plain members and writes them
 * back as elements. On reading, an Attributes view built with the prefixes an element accepts
 * picks out the known names. Bookmarks alone form a tree: the root is written as a bare container,
 * and the bookmarks below it write themselves recursively with the prefix chosen at the root.
 */
#include "dwf/package/Metadata.h"

#include <algorithm>

#include "dwfcore/Attributes.h"

namespace DWFPackaging {
namespace {

using namespace DWFXML;

constexpr std::string_view kPaperPrefixes[] = {Prefix::dwf, Prefix::eCommon, Prefix::ePlot};
// By DWFUnits::Code.
constexpr const char* kUnitNames[] = {"mm", "cm", "m", "in", "ft"};

}  // namespace

void DWFSource::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::href, m_href);
    attributes.read(Attribute::provider, m_provider);
    attributes.read(Attribute::objectId, m_objectID);
}

void DWFSource::serializeXML(DWFXMLSerializer& serializer, unsigned) {
    serializer.startElement(Element::Source, Prefix::dwf);
    serializer.addAttribute(Attribute::provider, m_provider);
    serializer.addAttribute(Attribute::href, m_href);
    serializer.addAttribute(Attribute::objectId, m_objectID);
    serializer.endElement();
}

DWFPaper::DWFPaper(double width, double height, teUnits units, uint32_t color, const double* clip, bool show)
    : m_width(width), m_height(height), m_units(units), m_color(color), m_show(show) {
    // Without a clip the four values stay zero, and serializeXML then leaves the attribute out.
    if (clip) std::copy_n(clip, m_clip.size(), m_clip.begin());
}

void DWFPaper::parseAttributeList(const char** list) {
    const Attributes attributes(list, kPaperPrefixes);
    // Reading can only switch this on: a paper that already has it set keeps it, whatever the
    // attribute says.
    if (const char* const show = attributes.find(Attribute::show)) m_show |= parseBoolean(show);
    if (const char* const units = attributes.find(Attribute::units)) {
        // Only the first letter counts, in either case, so "mm" gives millimeters and "Inches"
        // gives inches. Other text leaves the units as they were.
        if (*units == 'm' || *units == 'M') m_units = eMillimeters;
        if (*units == 'i' || *units == 'I') m_units = eInches;
    }
    attributes.read(Attribute::width, m_width);
    attributes.read(Attribute::height, m_height);
    // An empty value keeps the color the paper already has, white by default.
    if (const char* const color = attributes.find(Attribute::color); color && *color) m_color = parseColor(color);
    attributes.read(Attribute::clip, m_clip);
}

void DWFPaper::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Paper, descriptorPrefix(flags));
    // The two enums number their units differently, so m_units cannot index the table itself:
    // DWFPaper::eInches is 1, where the table has "cm", while DWFUnits::eInches is 3, where it has
    // "in". Whatever is not millimeters, eNone included, becomes inches.
    serializer.addAttribute(Attribute::units,
                            kUnitNames[m_units == eMillimeters ? DWFUnits::eMillimeters : DWFUnits::eInches]);
    serializer.addAttribute(Attribute::width, m_width);
    serializer.addAttribute(Attribute::height, m_height);
    serializer.addAttribute(Attribute::color, formatColor(m_color));
    addUnlessZero(serializer, Attribute::clip, m_clip);
    serializer.endElement();
}

// The code is unsigned, so one comparison guards the table: 3 gives "in", while 5 is already past
// the five names.
DWFUnits::DWFUnits(Code code) : m_type(code < std::size(kUnitNames) ? kUnitNames[code] : "") {}

void DWFUnits::parseAttributeList(const char** list) {
    // The text is not checked against the known names, so an unfamiliar unit is written back as it
    // was read.
    Attributes(list, kCommonPrefixes).read(Attribute::type, m_type);
}

void DWFUnits::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    serializer.startElement(Element::Units, namespaceXML(flags));
    serializer.addAttribute(Attribute::type, m_type);
    serializer.endElement();
}

void DWFInterface::parseAttributeList(const char** list) {
    const Attributes attributes(list, kManifestPrefixes);
    attributes.read(Attribute::name, m_name);
    attributes.read(Attribute::href, m_href);
    attributes.read(Attribute::objectId, m_objectID);
}

void DWFInterface::serializeXML(DWFXMLSerializer& serializer, unsigned) {
    serializer.startElement(Element::Interface, Prefix::dwf);
    serializer.addAttribute(Attribute::objectId, m_objectID);
    serializer.addAttribute(Attribute::name, m_name);
    serializer.addAttribute(Attribute::href, m_href);
    serializer.endElement();
}

DWFBookmark::~DWFBookmark() {
    _notifyDelete();
    // The lambda lets clearTree reach the private child list of each bookmark below this one.
    clearTree(m_children, [](DWFBookmark& bookmark) -> auto& { return bookmark.m_children; });
}

void DWFBookmark::addChildBookmark(DWFBookmark* bookmark) {
    if (bookmark) adopt(bookmark, [&] { m_children.add(bookmark, true); });
}

void DWFBookmark::parseAttributeList(const char** list) {
    const Attributes attributes(list, kCommonPrefixes);
    attributes.read(Attribute::name, m_name);
    attributes.read(Attribute::href, m_href);
}

void DWFBookmark::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    if (m_children.empty()) return;
    const DWFString prefix = namespaceXML(flags);
    serializer.startElement(Element::Bookmark, prefix);
    // For a root that holds A, which holds B, this gives an unnamed element around A, with B
    // inside A.
    for (const DWFBookmark* child : m_children) child->_serializeBookmark(serializer, prefix);
    serializer.endElement();
}

void DWFBookmark::_serializeBookmark(DWFXMLSerializer& serializer, const DWFString& prefix) const {
    serializer.startElement(Element::Bookmark, prefix);
    serializer.addAttribute(Attribute::name, m_name);
    serializer.addAttribute(Attribute::href, m_href);
    // The children come before the end tag, so the nesting of the elements mirrors the tree. The
    // recursion goes as deep as the tree does.
    for (const DWFBookmark* child : m_children) child->_serializeBookmark(serializer, prefix);
    serializer.endElement();
}

}  // namespace DWFPackaging

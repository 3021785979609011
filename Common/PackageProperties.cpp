/*
 * Fills a metadata record from the properties of a package's ePlot sections. They are tried in
 * order, and the first with at least one property known to `kRules` ends the search. `Store` finds
 * the field through the table and writes the value as text or as an ISO date.
 */
#include <algorithm>

#include "Common/Metadata.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "platform/text/ascii.h"
#include "platform/text/unicode.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

constexpr struct PropertyRule {
    std::u16string_view name;
    std::u16string_view alias;  // in any mix of cases
    MetadataField MetadataRecord::*field;
    bool isDate;
} kRules[] = {
    {u"Author", u"creator", &MetadataRecord::author, false},
    {u"Title", {}, &MetadataRecord::title, false},
    {u"Subject", {}, &MetadataRecord::subject, false},
    {u"Keywords", {}, &MetadataRecord::keywords, false},
    {u"Creation Time", u"creationTime", &MetadataRecord::createDate, true},
    {u"Modification Time", u"modificationTime", &MetadataRecord::modifiedDate, true},
};

bool Matches(const PropertyRule& rule, std::u16string_view name) {
    // The name has to match exactly, the alias in any case: "CREATOR" sets the author, "AUTHOR"
    // does not. Rules without an alias hold an empty one, which an empty property name would
    // otherwise match.
    return name == rule.name || (!name.empty() && ascii::equal_ignoring_case(name, rule.alias));
}

// False when the property is none of ours.
bool Store(const DWFProperty& property, MetadataRecord& record) {
    for (const PropertyRule& rule : kRules) {
        if (!Matches(rule, property.name())) continue;
        if (rule.isDate) {
            FormatMetadataDate(property.value(), record.*rule.field, DateForm::Iso);
        } else {
            unicode::set_field(record.*rule.field, property.value());
        }
        return true;
    }
    return false;
}

}  // namespace

void ReadPackageProperties(const char16_t* fileName, MetadataRecord& record) {
    DWFPackageReader reader{DWFCore::DWFFile(fileName)};
    for (DWFSection* section : reader.getManifest()->findSectionsByType(DWFXML::SectionType::EPlot)) {
        section->readDescriptor();
        bool found = false;
        // `|=` does not short-circuit, so the remaining properties are stored too after the first
        // hit.
        for (const DWFProperty* property : section->getProperties()) found |= Store(*property, record);
        if (found) return;
    }
}

}  // namespace dwffilter

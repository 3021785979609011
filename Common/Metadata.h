#pragma once

// The properties of a document: from the informational objects of a W2D stream, or from the sections of a DWFx package.

#include <string_view>

#include "Common/dwffilter.h"

namespace dwffilter {

// Empty where the document has no such property.
using MetadataField = char16_t[FLT_METADATA_TEXT_LENGTH];

struct MetadataRecord {
    MetadataField title, subject, author, keywords, revisionNumber, lastSavedBy, createDate, modifiedDate;
};

// Fills a zeroed record from a file of any kind.
int ReadPackageMetadata(const char16_t* fileName, MetadataRecord& record);

// Fills the record from the first sheet of a DWFx package that has any of its properties. Throws on a broken package.
void ReadPackageProperties(const char16_t* fileName, MetadataRecord& record);

int32_t CountMetadataItems(const MetadataRecord& record);
// REQUIRES: the list has room for that count.
void WriteMetadataItems(MetadataItemList& list, const MetadataRecord& record);

enum class DateForm {
    W2d,  // 3/15/2006 2:05:09 PM
    Iso,  // 2006-03-15T14:05:09Z
};

// Writes "03/15/2006 02:05:09 PM": the clock time of the text, whatever its time zone or ours.
// A text that holds no date leaves the field empty.
void FormatMetadataDate(std::u16string_view text, MetadataField& field, DateForm form);

}  // namespace dwffilter

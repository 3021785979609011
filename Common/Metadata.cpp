#include "Common/Metadata.h"

#include <algorithm>

#include "Common/W2dStream.h"
#include "dwf/duzizu/info/informational.h"
#include "dwf/duzizu/info/timestamp.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

using FieldPointer = MetadataField MetadataRecord::*;

constexpr struct {
    std::u16string_view name;
    FieldPointer field;
} kItems[] = {
    {u"author", &MetadataRecord::author},
    {u"create_date", &MetadataRecord::createDate},
    {u"modified_date", &MetadataRecord::modifiedDate},
    {u"keywords", &MetadataRecord::keywords},
    {u"last_saved_by", &MetadataRecord::lastSavedBy},
    {u"revision_number", &MetadataRecord::revisionNumber},
    {u"subject", &MetadataRecord::subject},
    {u"title", &MetadataRecord::title},
};

void Store(const WT_Info_Text& info, MetadataField& field) {
    if (!info.text().empty()) unicode::set_field(field, info.text().units());
}

void Store(const WT_Time_Info& time, MetadataField& field) {
    FormatMetadataDate(time.string().units(), field, DateForm::W2d);
}

template <class Object, FieldPointer field>
WT_Result StoreIn(Object& object, WT_File& file) {
    const LoadContext* context = ContextOf(file);
    if (!context || !context->metadata) return WT_Result::Internal_Error;
    Store(object, context->metadata->*field);
    return WT_Result::Success;
}

constexpr auto OnW2dAuthor = StoreIn<WT_Author, &MetadataRecord::author>;
constexpr auto OnW2dTitle = StoreIn<WT_Title, &MetadataRecord::title>;
constexpr auto OnW2dSubject = StoreIn<WT_Subject, &MetadataRecord::subject>;
constexpr auto OnW2dKeywords = StoreIn<WT_Keywords, &MetadataRecord::keywords>;
constexpr auto OnW2dSourceCreated = StoreIn<WT_Source_Creation_Time, &MetadataRecord::createDate>;
constexpr auto OnW2dSourceModified = StoreIn<WT_Source_Modification_Time, &MetadataRecord::modifiedDate>;

// These objects may stand anywhere, so the whole stream is read.
int ReadW2dHeaderMetadata(LoadContext& context) {
    WT_File file;
    file.author_callback = OnW2dAuthor;
    file.title_callback = OnW2dTitle;
    file.subject_callback = OnW2dSubject;
    file.keywords_callback = OnW2dKeywords;
    file.comments_callback = W2dStreamNoop;
    file.source_creation_time_callback = OnW2dSourceCreated;
    file.source_modification_time_callback = OnW2dSourceModified;
    return ReadW2dStream(file, context);
}

}  // namespace

int ReadPackageMetadata(const char16_t* fileName, MetadataRecord& record) {
    // A file of no known kind is tried as a stream, whose reader says what is wrong with it.
    LoadContext context(fileName);
    FLT_TRY(context.open(1));
    if (context.kind == FileKind::Dwfx) {
        ReadPackageProperties(context.fileName.c_str(), record);
        return FLT_SUCCESS;
    }
    context.metadata = &record;
    return ReadW2dHeaderMetadata(context);
}

int32_t CountMetadataItems(const MetadataRecord& record) {
    return std::ranges::count_if(kItems, [&](const auto& item) { return (record.*item.field)[0] != 0; });
}

void WriteMetadataItems(MetadataItemList& list, const MetadataRecord& record) {
    MetadataItem* next = list.items;
    for (const auto& [name, field] : kItems) {
        if ((record.*field)[0] == 0) continue;
        unicode::set_field(next->name, name);
        unicode::set_field(next->value, unicode::field_text(record.*field));
        ++next;
    }
}

}  // namespace dwffilter

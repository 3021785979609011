// Opening, closing and the read loop. file_write.cpp has what the classes write through.

#include "dwf/XAML/file.h"

#include "dwf/XAML/drawables/macro.h"
#include "dwf/XAML/fonts/fonts.h"
#include "dwf/XAML/limits.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/reader/reader.h"
#include "dwf/XAML/rendition.h"
#include "dwf/XAML/writer.h"
#include "dwfcore/MIME.h"

using namespace xaml;
using namespace DWFCore;

WT_XAML_File::WT_XAML_File()
    : m_in_force(std::make_unique<WT_XAML_Rendition>()),
      m_wanted(std::make_unique<WT_XAML_Rendition>(WT_Rendition::Wanted{*this})),
      m_fonts(std::make_unique<Fonts>()),
      m_macros(std::make_unique<Macros>()) {
    options.target_version = toolkit_revision();
    stream_open_callback = stream_open;
    stream_close_callback = stream_close;
    stream_write_callback = nullptr;
}

WT_XAML_File::~WT_XAML_File() { WT_XAML_File::close(); }

WT_Rendition& WT_XAML_File::rendition() { return *m_in_force; }

WT_Rendition& WT_XAML_File::wanted_rendition() { return *m_wanted; }

WT_Result WT_XAML_File::setPageTransform(const WT_Matrix2D& page, double width, double height, double unit_factor) {
    if (m_writer && m_writer->has_drawn()) return WT_Result::Usage_Error;
    const std::optional<Page_Transform> made = Page_Transform::make(page, width, height, unit_factor);
    m_has_transform = made.has_value();
    if (!made) return WT_Result::Usage_Error;
    m_transform = *made;
    return WT_Result::Success;
}

WT_Result WT_XAML_File::registerFontName(const DWFString& name, const DWFString& uri) {
    return w2d::guarded([&] {
        m_fonts->register_name(name, uri);
        return WT_Result();
    });
}

const DWFString& WT_XAML_File::fontUri(std::u16string_view name) const { return m_fonts->fontUri(name); }

WT_Result WT_XAML_File::measureText(const WT_Counted_String& text, double& width, double& line_height, double& descent,
                                    double& ascent) {
    if (!opcResourceMaterializer) return WT_Result::Usage_Error;
    return w2d::guarded([&]() -> WT_Result {
        const DWFString& uri = m_fonts->part_for(wanted().font(), wanted().font_extension());
        const XamlFontMetrics* const metrics = uri.empty() ? nullptr : m_fonts->metrics(uri, *this);
        if (!metrics) return WT_Result::Internal_Error;
        const auto extent = metrics->measure(text, wanted().font().height().value());
        width = extent.width;
        line_height = extent.line_height();
        descent = extent.descent;
        ascent = extent.ascent;
        return WT_Result::Success;
    });
}

WT_Result WT_XAML_File::add_part(const DWFString& content_type, DWFString& name,
                                 std::unique_ptr<DWFOutputStream>& stream, WT_Result without_stream) {
    if (opcResourceSerializer) WT_TRY(opcResourceSerializer->getPartOutputStream(content_type, name, stream));
    return stream ? WT_Result() : without_stream;
}

WT_Result WT_XAML_File::open_part(const DWFString& uri, std::unique_ptr<DWFInputStream>& stream) {
    if (opcResourceMaterializer) WT_TRY(opcResourceMaterializer->getPartInputStream(uri, stream));
    return stream ? WT_Result::Success : WT_Result::Internal_Error;
}

WT_Result WT_XAML_File::read_part(const DWFString& uri, std::string& bytes) try {
    if (m_reader) m_reader->side_parser().spend(xaml::limits::cost_per_part);
    std::unique_ptr<DWFInputStream> stream;
    const WT_Result opened = open_part(uri, stream);
    // A reader goes on without a part that the caller cannot afford.
    if (opened == WT_Result::Out_Of_Memory) return WT_Result::Internal_Error;
    WT_TRY(opened);
    if (m_reader) m_reader->pay_for_part(stream->available());
    // Counted beforehand, since a part that is refused has been read up to the limit.
    const size_t allowed = std::min(xaml::limits::part_bytes, xaml::limits::all_part_bytes - m_part_bytes);
    if (allowed == 0) return WT_Result::Internal_Error;
    m_part_bytes += allowed;
    bytes = readAll(*stream, allowed);
    m_part_bytes -= allowed - bytes.size();
    return WT_Result::Success;
} catch (const DWFException&) {
    return WT_Result::Internal_Error;
}

WT_Result WT_XAML_File::open() {
    header_seen = false;
    return result_of([this] { return stream_open_callback(*this); });
}

WT_Result WT_XAML_File::stream_open(WT_File& file) {
    auto& page = static_cast<WT_XAML_File&>(file);
    if (page.m_reader || page.m_writer) return WT_Result::Already_Open;
    if (!page.opcResourceMaterializer) return WT_Result::Usage_Error;
    return page.file_mode() == Read || page.file_mode() == Block_Read ? page.open_for_reading()
                                                                      : page.open_for_writing();
}

WT_Result WT_XAML_File::open_for_reading() {
    if (!xamlInputStream) return WT_Result::Usage_Error;
    m_reader = std::make_unique<Reader>(*this);
    return WT_Result::Success;
}

WT_Result WT_XAML_File::open_for_writing() {
    if (!xamlOutputStream || !w2xOutputStream || !opcResourceSerializer) return WT_Result::Usage_Error;
    if (options.target_version < first_version || options.target_version > toolkit_revision())
        return WT_Result::Usage_Error;
    if (options.apply_transform && options.transform.translation == WT_Logical_Point()) turn_translation_with_page();

    DWFString dictionary_name;
    std::unique_ptr<DWFOutputStream> dictionary;
    WT_TRY(add_part(DWFMIME::kResourceDictionary, dictionary_name, dictionary));
    m_writer = std::make_unique<Writer>(*this, std::move(dictionary), dictionary_name);
    set_stream_user_data(this);
    return WT_Result::Success;
}

// A quarter turn takes the page to a far corner of logical space; this brings it back.
void WT_XAML_File::turn_translation_with_page() {
    const WT_Transform& turn = options.transform;
    const auto [width, height] = m_transform.page_size();
    const auto from_far_side = [](double size) { return w2d::wrapping_sub(w2d::logical_max, round_i32(size)); };
    const WT_Logical_Point translation(turn.rotation == 180 || turn.rotation == 270 ? from_far_side(width) : 0,
                                       turn.rotation == 90 || turn.rotation == 180 ? from_far_side(height) : 0);
    options.transform = WT_Transform(translation, turn.x_scale, turn.y_scale, turn.rotation);
}

WT_Result WT_XAML_File::close() {
    WT_Result result = m_writer ? flush_deferred_drawable() : WT_Result();
    result.keep_first(result_of([this] { return stream_close_callback(*this); }));
    // Whatever the action did, the base must find nothing to close.
    set_stream_user_data(nullptr);
    take_current_object();
    return result;
}

WT_Result WT_XAML_File::stream_close(WT_File& file) {
    auto& page = static_cast<WT_XAML_File&>(file);
    const WT_Result result = page.m_writer ? page.m_writer->finish() : WT_Result();
    page.m_writer.reset();
    page.m_reader.reset();
    page.m_objects = {};
    page.xamlOutputStream.reset();
    page.w2xOutputStream.reset();
    page.xamlInputStream.reset();
    page.w2xInputStream.reset();
    return result;
}

WT_Result WT_XAML_File::read_next_object() {
    if (!m_reader) return WT_Result::Internal_Error;
    std::unique_ptr<WT_Object> object = take_current_object();
    WT_TRY(m_reader->next(object));
    set_current_object(object.release());
    return WT_Result::Success;
}

// Null when it is the caller's.
std::unique_ptr<WT_Object> WT_XAML_File::take_current_object() {
    std::unique_ptr<WT_Object> object(options.deferred_delete ? nullptr : current_object());
    set_current_object(nullptr);
    return object;
}

void WT_XAML_File::updateQueuedObject(WT_Object& object) {
    object.materialized = true;
    m_objects.update();
}

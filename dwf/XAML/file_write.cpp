#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"
#include "dwf/XAML/writer.h"
#include "dwfcore/Exception.h"
#include "dwfcore/Override.h"

using namespace xaml;
using namespace DWFCore;

namespace {

constexpr std::string_view page_namespace = "http://schemas.microsoft.com/xps/2005/06";
constexpr std::string_view key_namespace = "http://schemas.microsoft.com/xps/2005/06/resourcedictionary-key";

// A name must begin with a letter.
std::string makeNamePrefix(DWFUUID& uuid) {
    std::string digits = uuid.next(false).utf8();
    std::erase(digits, '-');
    return (w2d::is_digit(digits[0]) ? "N" : "") + digits + '_';
}

}  // namespace

WT_Result xaml::result_of(const std::function<WT_Result()>& step) {
    try {
        return w2d::guarded(step);
    } catch (const DWFIOException&) {
        return WT_Result::Write_Failed;
    } catch (const std::exception&) {
        return WT_Result::Internal_Error;
    }
}

WT_XAML_File::Writer::Writer(WT_XAML_File& file, std::unique_ptr<DWFOutputStream> dictionary, DWFString dictionary_name)
    : m_dictionary_stream(std::move(dictionary)),
      m_dictionary_name(std::move(dictionary_name)),
      m_name_prefix(makeNamePrefix(m_uuid)) {
    m_page.attach(*file.xamlOutputStream);

    m_brushes.attach(*m_dictionary_stream);
    m_brushes.startElement("ResourceDictionary");
    m_brushes.addAttribute("xmlns", page_namespace);
    m_brushes.addAttribute("xmlns:x", key_namespace);

    m_side.attach(*file.w2xOutputStream);
    m_side.startElement("W2X");
    m_side.addAttribute("VersionMajor", file.options.target_version / 100);
    m_side.addAttribute("VersionMinor", file.options.target_version % 100);
    m_side.addAttribute("NamePrefix", m_name_prefix);
}

WT_Result WT_XAML_File::Writer::finish() {
    m_failure.keep_first(result_of([this] {
        end_group();
        end_rendition_sync();
        if (m_root_open) m_page.endElement();
        m_brushes.endElement();
        m_side.endElement();
        for (DWFXMLSerializer* document : {&m_page, &m_brushes, &m_side}) document->detach();
        return WT_Result();
    }));
    return m_failure;
}

void WT_XAML_File::Writer::end_rendition_sync() {
    if (std::exchange(m_sync_open, false)) m_side.endElement();
}

void WT_XAML_File::Writer::end_group() {
    if (std::exchange(m_group_open, false)) m_page.endElement();
}

// A step that answers has left the documents in order. One that throws has not.
WT_Result WT_XAML_File::guarded(const std::function<WT_Result()>& step) {
    if (!m_writer) return WT_Result::Internal_Error;
    WT_TRY(m_writer->m_failure);
    WT_Result answer;
    m_writer->m_failure.keep_first(result_of([&] {
        answer = step();
        return WT_Result();
    }));
    WT_TRY(m_writer->m_failure);
    return answer;
}

WT_Result WT_XAML_File::sync(uint32_t mask) { return m_wanted->sync(*this, mask); }

WT_Result WT_XAML_File::sync(uint32_t mask, bool filled) {
    if (wanted().fill().fill() != filled || in_force().fill().fill() != filled) m_wanted->fill().set(filled);
    return sync(mask | WT_Rendition::Fill_Bit);
}

DWFXMLSerializer& WT_XAML_File::w2x() { return m_writer->m_side; }

WT_Result WT_XAML_File::write_element(const Element& element, const std::function<WT_Result()>& content) {
    Writer& writer = *m_writer;
    if (element.place != Element::Anywhere && element.place != Element::Names_Last) WT_TRY(flush_deferred_drawable());
    if (writer.m_side_muted) return WT_Result::Success;

    DWFXMLSerializer& xml = writer.m_side;
    if (element.place == Element::In_Sync && !std::exchange(writer.m_sync_open, true)) {
        xml.startElement("RenditionSync");
        xml.addAttribute("refName", nameString());
    } else if (element.place != Element::In_Sync && element.place != Element::Anywhere) {
        writer.end_rendition_sync();
    }
    xml.startElement(element.name);
    if (element.place == Element::Names_Next) xml.addAttribute("refName", nameString());
    if (element.place == Element::Names_Last) xml.addAttribute("refName", lastName());
    const WT_Result result = content();
    xml.endElement();
    return result;
}

std::string WT_XAML_File::nameString() const { return m_writer->name_of(m_writer->m_count); }

std::string WT_XAML_File::lastName() const { return m_writer->name_of(m_writer->m_count - 1); }

int32_t WT_XAML_File::object_count() const { return m_writer->m_count; }

// The attributes that follow belong to the next name.
std::string WT_XAML_File::take_name() {
    if (m_writer->m_count == INT32_MAX) throw WT_Result(WT_Result::Usage_Error);
    m_writer->end_rendition_sync();
    return m_writer->name_of(m_writer->m_count++);
}

// What precedes every element of the page.
WT_Result WT_XAML_File::prepare_markup() {
    if (m_writer->m_root_open) return flush_deferred_drawable();
    if (!m_has_transform) return WT_Result::Usage_Error;

    DWFXMLSerializer& xml = m_writer->m_page;
    const auto [x, y] = m_transform.root_translation();
    xml.startElement("Canvas");
    xml.addAttribute("xmlns", page_namespace);
    xml.addAttribute("RenderTransform", number_list({1, 0, 0, 1, x, y}, 10));
    m_writer->m_root_open = true;
    attr::Resources resources;
    resources.value = m_writer->m_dictionary_name.utf8();
    return resources.serializeElement(m_writer->markup());
}

WT_Result WT_XAML_File::merge_or_delay_drawable(XamlPath&& path) {
    std::optional<XamlPath>& delayed = m_writer->m_delayed;
    if (options.allow_drawable_merging && delayed && delayed->merge(path)) return WT_Result::Success;
    WT_TRY(prepare_markup());
    path.get<attr::Name>() = take_name();
    delayed = std::move(path);
    return options.allow_drawable_merging ? WT_Result() : flush_deferred_drawable();
}

// The Path has been reported as written, so its loss is a failure of the whole page.
WT_Result WT_XAML_File::flush_deferred_drawable() {
    if (!m_writer) return WT_Result::Success;
    // A drawable of a plain class waits in the base, and has been reported as written too.
    if (std::exchange(delayed_drawable, nullptr)) m_writer->m_failure.keep_first(WT_Result::Usage_Error);
    if (!m_writer->m_delayed) return m_writer->m_failure;
    m_writer->m_failure.keep_first(guarded([this] { return m_writer->m_delayed->serialize(m_writer->markup()); }));
    m_writer->m_delayed.reset();
    return m_writer->m_failure;
}

WT_Result WT_XAML_File::write_path(const XamlPath& path) {
    WT_TRY(prepare_markup());
    return path.serialize(m_writer->markup());
}

WT_Result WT_XAML_File::write_glyphs(const XamlGlyphs& glyphs) {
    WT_TRY(prepare_markup());
    return glyphs.serialize(m_writer->markup());
}

// The element is open afterwards, even after a failure. REQUIRES: `prepare_markup` has succeeded.
WT_Result WT_XAML_File::start_canvas(XamlCanvas& canvas) {
    canvas.get<attr::Name>() = take_name();
    return canvas.serializeStartElement(m_writer->markup());
}

// It lies inside the viewport's Canvas, and so needs no clip; one would be turned and moved by its transform.
WT_Result WT_XAML_File::write_canvas(XamlCanvas&& canvas, const std::function<WT_Result()>& content) {
    WT_TRY(sync(WT_Rendition::Attribute_URL_Bit));
    WT_TRY(prepare_markup());
    canvas.get<attr::NavigateUri>() = first_address(in_force().attribute_url());
    WT_Result result = start_canvas(canvas);
    if (result == WT_Result::Success) result = content();
    result.keep_first(flush_deferred_drawable());
    m_writer->m_page.endElement();
    return result;
}

WT_Result WT_XAML_File::replace_group_canvas(XamlCanvas* next) {
    WT_TRY(next ? prepare_markup() : flush_deferred_drawable());
    m_writer->end_group();
    if (!next) return WT_Result::Success;
    m_writer->m_group_open = true;
    return start_canvas(*next);
}

WT_Result WT_XAML_File::without_side_file(const std::function<WT_Result()>& step) {
    const Override muted(m_writer->m_side_muted, true);
    const Override own_group(m_writer->m_group_open, false);
    WT_Result result = step();
    result.keep_first(replace_group_canvas(nullptr));
    return result;
}

#pragma once

// One fixed page, open for reading or for writing: its markup, its side file and its dictionary of brushes.
// It is used as any `WT_File`, with objects from `WT_XAML_Class_Factory`. A file object serves one page and is not
// thread-safe. docs/xaml.md describes the documents.
//
// Reading: set the input streams and the materializer, the mode and the page transform; `open`, and call
// `read_and_dispatch_next` until it answers anything but `Success`. A page need not have a side file.
//
// Writing: set the output streams, both part interfaces, the mode and the page transform; `open`, register the fonts,
// `serialize` objects, and `close`. Once a document could not be written, every later call gives that failure.

#include <functional>
#include <memory>
#include <optional>

#include "dwf/XAML/object_list.h"
#include "dwf/XAML/page_transform.h"
#include "dwf/XAML/parts.h"
#include "dwf/duzizu/file.h"
#include "dwfcore/XMLSerializer.h"

class WT_XAML_Rendition;
class XamlCanvas;
class XamlGlyphs;
class XamlPath;

namespace xaml {

class Fonts;
class Macros;
class Reader;

// How a class appears in the side file.
struct Element {
    enum Place {
        In_Sync,     // inside the "RenditionSync" of the next named element of the page
        Anywhere,    // wherever the side file stands
        Alone,       // outside any "RenditionSync"
        Names_Next,  // alone, and with the name that the next element of the page will get as its "refName"
        Names_Last,  // alone, and with the name of the element that was just written or held back
    };

    std::string_view name = {};
    Place place = In_Sync;
    bool waits_for_page = false;  // the object is not complete without the element of the page that has its name
    bool may_be_empty = false;    // without attributes; else such an element is dropped
    bool is_read = true;
};

}  // namespace xaml

class WT_XAML_File : public WT_File {
public:
    // The oldest version that has pages.
    static constexpr int32_t first_version = 700;

    WT_XAML_File();
    ~WT_XAML_File() override;

    // Null for a file of another class.
    static WT_XAML_File* of(WT_File& file) { return dynamic_cast<WT_XAML_File*>(&file); }

    // ---- What the caller sets before `open`. `close` releases the streams.

    std::unique_ptr<DWFCore::DWFInputStream> xamlInputStream, w2xInputStream;
    // Unless empty, the page to read is what stands in the first Canvas of this name, and the rest of the markup is
    // not.
    std::string canvasName;
    // For what takes time again on each page that names it: dictionaries, macros and overposts. What is taken from this
    // budget never goes back. Null is without limit.
    std::shared_ptr<DWFCore::Budget> sharedWork;
    std::unique_ptr<DWFCore::DWFOutputStream> xamlOutputStream, w2xOutputStream;
    WT_OpcResourceSerializer* opcResourceSerializer = nullptr;
    WT_OpcResourceMaterializer* opcResourceMaterializer = nullptr;

    // See `Page_Transform::make`. `Usage_Error` for what that refuses, and once something has been drawn.
    WT_Result setPageTransform(const WT_Matrix2D& page, double width, double height, double unit_factor);
    const xaml::Page_Transform& page_transform() const { return m_transform; }

    // The part that holds a face. A name keeps its first part.
    WT_Result registerFontName(const DWFCore::DWFString& name, const DWFCore::DWFString& uri);
    // Empty for a name that is not registered.
    const DWFCore::DWFString& fontUri(std::u16string_view name) const;
    // In logical units, as the wanted font's part would show it. `Internal_Error` without a part that is a font.
    WT_Result measureText(const WT_Counted_String& text, double& width, double& line_height, double& descent,
                          double& ascent);

    // ---- As for any file

    WT_Result open() override;
    WT_Result close() override;
    int32_t toolkit_revision_major() const override { return 7; }
    int32_t toolkit_revision_minor() const override { return 0; }
    // An object whose element of the page never comes is handed out without it. The last is a `WT_End_Of_DWF`; behind
    // that the answer is `Need_More_Data`. Broken markup is an `Internal_Error`, from then on.
    WT_Result read_next_object() override;
    WT_Rendition& rendition() override;
    WT_Rendition& wanted_rendition() override;
    WT_Result flush_deferred_drawable() override;
    // A page has no place for opcodes: `Usage_Error`. For a plain line that was held back, `close` says so.
    WT_Result write(size_t, const void*) override { return WT_Result::Usage_Error; }

    // ---- For the classes of the page: its state

    // Both renditions, to look at without marking anything as changed.
    const WT_XAML_Rendition& in_force() const { return *m_in_force; }
    const WT_XAML_Rendition& wanted() const { return *m_wanted; }
    xaml::Fonts& fonts() { return *m_fonts; }
    xaml::Macros& macros() { return *m_macros; }

    // A part to write, and one to read. `Internal_Error`, or `without_stream`, when the caller gives no stream.
    WT_Result add_part(const DWFCore::DWFString& content_type, DWFCore::DWFString& name,
                       std::unique_ptr<DWFCore::DWFOutputStream>& stream,
                       WT_Result without_stream = WT_Result::Internal_Error);
    WT_Result open_part(const DWFCore::DWFString& uri, std::unique_ptr<DWFCore::DWFInputStream>& stream);
    // `Internal_Error` too for a part that breaks off or is too large, for the caller, the archive or limits.h.
    WT_Result read_part(const DWFCore::DWFString& uri, std::string& bytes);

    // ---- Writing. REQUIRES for all the rest of this group: within `guarded`, as every `write` of a class is.

    // Runs `step` if the page is open for writing and still sound, and turns what it throws into a result.
    WT_Result guarded(const std::function<WT_Result()>& step);

    // Writes the wanted attributes among `mask` that have changed.
    WT_Result sync(uint32_t mask);
    // The same, after the wanted fill has been turned on or off.
    WT_Result sync(uint32_t mask, bool filled);

    // Writes the element of the side file, in its place, around what `content` writes to `w2x()`.
    // Unless it may stand anywhere or names the last element, the Path that is held back is written first.
    WT_Result write_element(const xaml::Element& element, const std::function<WT_Result()>& content);
    DWFCore::DWFXMLSerializer& w2x();

    // The name that the next named element of the page gets; the same, now given; and the one given last.
    std::string nameString() const;
    std::string take_name();
    std::string lastName() const;
    int32_t object_count() const;

    // Gives the Path the next name and holds it back, unless it continues the one that is held back already.
    // REQUIRES: it has all its attributes. `Usage_Error`, here and below, without a page transform.
    WT_Result merge_or_delay_drawable(XamlPath&& path);
    // These write at once, and give no name.
    WT_Result write_path(const XamlPath& path);
    WT_Result write_glyphs(const XamlGlyphs& glyphs);
    // A Canvas with the next name and the link of an attribute, around what `content` writes.
    WT_Result write_canvas(XamlCanvas&& canvas, const std::function<WT_Result()>& content);
    // Ends the Canvas that all drawables go into, if there is one, and with `next` begins another under the next name.
    WT_Result replace_group_canvas(XamlCanvas* next);
    // Runs `step` with nothing reaching the side file, and a group of its own.
    WT_Result without_side_file(const std::function<WT_Result()>& step);

    // ---- Reading

    using WT_XAML_ObjectList = xaml::Object_List;
    WT_XAML_ObjectList& object_list() { return m_objects; }
    // Makes a waiting object complete.
    void updateQueuedObject(WT_Object& object);
    // The attribute as the caller will have it behind the objects that are queued now.
    template <class Attribute>
    const Attribute& latest(const Attribute& in_force) const {
        const WT_Object* const queued = m_objects.findById(w2d::Row<Attribute>::id);
        return queued ? static_cast<const Attribute&>(*queued) : in_force;
    }
    // Null unless the page is open for reading.
    xaml::Reader* reader() { return m_reader.get(); }

private:
    class Writer;

    static WT_Result stream_open(WT_File& file);
    static WT_Result stream_close(WT_File& file);
    WT_Result open_for_reading();
    WT_Result open_for_writing();
    void turn_translation_with_page();
    WT_Result prepare_markup();
    WT_Result start_canvas(XamlCanvas& canvas);
    std::unique_ptr<WT_Object> take_current_object();

    std::unique_ptr<WT_XAML_Rendition> m_in_force, m_wanted;
    xaml::Page_Transform m_transform;
    bool m_has_transform = false;
    std::unique_ptr<xaml::Fonts> m_fonts;
    std::unique_ptr<xaml::Macros> m_macros;
    std::unique_ptr<Writer> m_writer;
    std::unique_ptr<xaml::Reader> m_reader;
    xaml::Object_List m_objects;
    size_t m_part_bytes = 0;
};

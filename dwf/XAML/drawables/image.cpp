/*
 * Writes raster images as a part of the package, a Path filled with a brush over that part, and an
 * element that describes both, and rebuilds images from such an element. The two classes check
 * their formats and pick the content type, then share `write_image` and `read_image`. Reading may
 * take two steps: `parseAttributeList` fetches the attributes and the bytes, and for a mapped
 * format `parseChild` must follow with the colour map before the image counts as materialized.
 */
#include "dwf/XAML/drawables/image.h"

#include "dwf/XAML/drawables/image_resolution.h"
#include "dwf/XAML/markup/elements.h"
#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/rendition.h"
#include "dwf/duzizu/drawables/needs.h"
#include "dwfcore/MIME.h"

using namespace xaml;
using namespace DWFCore;

namespace {

constexpr uint32_t needed = w2d::needs::any | WT_Rendition::Merge_Control_Bit | WT_Rendition::Delineate_Bit;
constexpr int32_t no_dpi = -1;

// The view borrows the bytes of the image, which has to outlive it.
std::string_view bytes_of(const WT_Raster& image) {
    return {reinterpret_cast<const char*>(image.data()), size_t(image.data_size())};
}

WT_Logical_Box corners_for(const WT_Raster& image, const WT_File& file) {
    const WT_Logical_Point min = image.min_corner(), max = image.max_corner();
    // An image of one pixel without data has just the corners to transform, so the real one, which
    // is const here, stays as it is.
    WT_Image frame(1, 1, WT_Image::JPEG, 0, nullptr, 0, nullptr, &min, &max, false);
    if (file.options.apply_transform) frame.transform(file.options.transform);
    return {frame.min_corner(), frame.max_corner()};
}

WT_Result write_part(const WT_Raster& image, const DWFString& content_type, WT_XAML_File& file, DWFString& part_name) {
    std::unique_ptr<DWFOutputStream> stream;
    // The name comes from `add_part`. The brush and the `Ref` attribute both use it, which is why
    // the part is written before either of them.
    WT_TRY(file.add_part(content_type, part_name, stream));
    writeAll(*stream, bytes_of(image));
    stream->flush();
    return WT_Result::Success;
}

XamlPath frame_of(const WT_Raster& image, const WT_Logical_Box& area, const DWFString& part_name, WT_XAML_File& file) {
    const WT_Logical_Point corners[] = {area.min, {area.max.x, area.min.y}, area.max, {area.min.x, area.max.y}};
    const WT_Point_Double low = file.page_transform().transformToXaml(area.min),
                          high = file.page_transform().transformToXaml(area.max);
    const WT_Matrix2D pixels(
        {(high.x - low.x) / image.columns(), 0, 0, 0, (low.y - high.y) / image.rows(), 0, low.x, low.y, 1});
    // What the header of the data says wins over the image's own figure, which is used only for
    // data that is neither PNG nor JFIF.
    const int32_t dpi = resolution_for_viewers(bytes_of(image)).value_or(image.dpi());

    XamlPath path;
    path.get<attr::Data>().add_polyline(corners, file.page_transform());
    path.get<attr::Fill>() = XamlImageBrush(part_name.utf8(), pixels, dpi, image.columns(), image.rows());
    file.in_force().provideLinkAndVisibility(path);
    return path;
}

WT_Result write_image(const WT_Raster& image, const Element& element, const DWFString& content_type,
                      const WT_Color_Map* color_map, WT_XAML_File& file) {
    // `frame_of` divides by the columns and the rows, so neither may be 0 beyond this point.
    if (image.rows() == 0 || image.columns() == 0 || image.data_size() == 0) return WT_Result::Usage_Error;
    DWFString part_name;
    WT_TRY(write_part(image, content_type, file, part_name));
    WT_TRY(file.flush_deferred_drawable());
    WT_TRY(file.sync(needed));

    // The corners are those after the file's transform. Path and `Area` both take them from here
    // and so agree, and a reader gets the transformed corners back.
    const WT_Logical_Box area = corners_for(image, file);
    WT_TRY(file.merge_or_delay_drawable(frame_of(image, area, part_name, file)));
    WT_TRY(file.write_element(element, [&] {
        Serializer& xml = file.w2x();
        write_value(xml, "Format", image.format());
        xml.addAttribute("Ref", part_name);
        write_value(xml, "Width", image.columns());
        write_value(xml, "Height", image.rows());
        // An image without a resolution gets no `Dpi` at all; `read_image` turns the missing
        // attribute back into `no_dpi`.
        write_value(xml, "Dpi", only_if(image.dpi() != no_dpi, image.dpi()));
        xml.addAttribute("Area", number_list({1. * area.min.x, 1. * area.min.y, 1. * area.max.x, 1. * area.max.y}, 10));
        return color_map ? write_color_map(file, *color_map) : WT_Result();
    }));
    // The Path may still be held back by `merge_or_delay_drawable`, and this writes it out before
    // the method ends.
    return file.flush_deferred_drawable();
}

template <class Image>
WT_Result read_image(Image& image, const Attribute_Map& map, WT_XAML_File& file) {
    if (map.empty()) return WT_Result::Internal_Error;
    // These four have no default. A missing `Dpi` is accepted, and a missing `Ref` goes to
    // `read_part` as an empty name.
    for (const char* name : {"Format", "Width", "Height", "Area"}) {
        if (!map.find(name)) return WT_Result::Corrupt_Data;
    }
    WT_Point_Double low, high;
    if (Number_Reader area(*map.find("Area")); !area.read(low) || !area.read(high)) return WT_Result::Internal_Error;
    std::string data;
    WT_TRY(file.read_part(map.find("Ref").value_or(""), data));
    if (data.empty()) return WT_Result::Internal_Error;

    const WT_Logical_Point min = round_point(low), max = round_point(high);
    // Height comes before width in this constructor. The colour map is null for now, even for a
    // mapped format, because it arrives with the child element.
    image = Image(value_of<uint16_t>(map, "Height"), value_of<uint16_t>(map, "Width"), value_of<uint8_t>(map, "Format"),
                  0, nullptr, data.size(), reinterpret_cast<const uint8_t*>(data.data()), &min, &max, true,
                  value_of(map, "Dpi", no_dpi));
    return WT_Result::Success;
}

WT_Result read_color_map(WT_Raster& image, const Attribute_Map& map, WT_XAML_File& file) {
    WT_XAML_Color_Map colors;
    WT_TRY(colors.parseAttributeList(map, file));
    WT_TRY(image.set_color_map(&colors));
    // Set only after the map has been accepted, so a failure above leaves the flag as
    // `parseAttributeList` set it.
    image.materialized = true;
    return WT_Result::Success;
}

}  // namespace

WT_Result WT_XAML_Image::write(WT_XAML_File& file) const {
    if (format() == JPEG) return write_image(*this, element, DWFMIME::kJPEG, nullptr, file);
    // Formats from `Bitonal_Mapped` up to, but not including, `JPEG` are known yet not writable
    // here; a value outside that range is no format of this class.
    return format() >= Bitonal_Mapped && format() < JPEG ? WT_Result::Usage_Error : WT_Result::Internal_Error;
}

WT_Result WT_XAML_Image::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(read_image<WT_Image>(*this, map, file));
    // A bitonal mapped image, or one for which `has_own_map` holds, stays unfinished until
    // `parseChild` has set its colours.
    materialized = format() != Bitonal_Mapped && !has_own_map();
    // Callers count on an image that was read having all its pixels.
    return lacks_pixels() ? WT_Result::Corrupt_Data : WT_Result::Success;
}

WT_Result WT_XAML_Image::parseChild(const Attribute_Map& map, WT_XAML_File& file) {
    return read_color_map(*this, map, file);
}

WT_Result WT_XAML_PNG_Group4_Image::write(WT_XAML_File& file) const {
    const bool mapped = format() == Group4X_Mapped;
    // Checked before `write_image` is called, so that no part is left behind for an image that
    // cannot be completed.
    if (mapped && !color_map()) return WT_Result::Usage_Error;
    // Any format but PNG is labelled as TIFF. A colour map that the image holds in another format
    // than the mapped one is not written.
    return write_image(*this, element, format() == PNG ? DWFMIME::kPNG : DWFMIME::kTIFF, mapped ? color_map() : nullptr,
                       file);
}

WT_Result WT_XAML_PNG_Group4_Image::parseAttributeList(const Attribute_Map& map, WT_XAML_File& file) {
    WT_TRY(read_image<WT_PNG_Group4_Image>(*this, map, file));
    // Only the mapped format has to wait for its child element.
    materialized = format() != Group4X_Mapped;
    return WT_Result::Success;
}

WT_Result WT_XAML_PNG_Group4_Image::parseChild(const Attribute_Map& map, WT_XAML_File& file) {
    return read_color_map(*this, map, file);
}

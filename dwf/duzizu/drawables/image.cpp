/*
 * Reads, converts and writes raster images, each with a pair of corners, an identifier, perhaps a
 * colour map, and its data. `WT_Raster` supplies the parts of the binary and the text form, and
 * the two image classes put them together in the order of the file: head, map, data. Binary
 * corners are steps from the file's current point, so reading or writing them also affects what
 * follows. `WT_Image` in addition checks the data size against the pixels, and swaps bytes or
 * recodes where memory and file differ.
 */
#include "dwf/duzizu/drawables/image.h"

#include "dwf/duzizu/drawables/group3x.h"
#include "dwf/duzizu/drawables/needs.h"
#include "dwf/duzizu/keywords.h"

using namespace w2d;

namespace {

// Used both ways: the number is the one in a binary opcode, the word the one in the text form.
// `Bitonal_Mapped` is listed although `WT_Image::read` refuses it.
constexpr Keyword image_formats[] = {
    {WT_Image::Bitonal_Mapped, "bitonal"},
    {WT_Image::Group3X_Mapped, "group 3X"},
    {WT_Image::Indexed, "indexed"},
    {WT_Image::Mapped, "mapped"},
    {WT_Image::RGB, "RGB"},
    {WT_Image::RGBA, "RGBA"},
    {WT_Image::JPEG, "JPEG"},
};

constexpr Keyword png_group4_formats[] = {
    {WT_PNG_Group4_Image::Group4, "Group4"},
    {WT_PNG_Group4_Image::PNG, "PNG"},
    {WT_PNG_Group4_Image::Group4X_Mapped, "group 4X"},
};

constexpr size_t format_name_bytes = 40;

WT_Result read_format(WT_File& file, const WT_Opcode& opcode, Keyword_Table formats, uint8_t& format) {
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        // The whole number is looked up before it is narrowed to 8 bits, or else 257 would pass
        // for 1.
        if (!word_for(formats, opcode.number())) return WT_Result::Corrupt_Data;
        format = static_cast<uint8_t>(opcode.number());
        return WT_Result::Success;
    }
    std::string name;
    WT_TRY(file.read_text(name, format_name_bytes));
    const std::optional<int32_t> named = value_for(formats, name);
    if (!named) return WT_Result::Unsupported_Data;
    format = static_cast<uint8_t>(*named);
    return WT_Result::Success;
}

WT_Logical_Box transformed(const WT_Logical_Box& corners, const WT_Transform& transform) {
    WT_Logical_Box box{corners.min.transform(transform), corners.max.transform(transform)};
    // A turn can leave the corners no longer lowest and highest. If a quarter turn takes (x, y) to
    // (-y, x), the corners (0, 0) and (4, 2) become (0, 0) and (-2, 4), and swapping x restores
    // the order as (-2, 0) and (0, 4).
    if (transform.rotation == 90 || transform.rotation == 180) std::swap(box.min.x, box.max.x);
    if (transform.rotation == 180 || transform.rotation == 270) std::swap(box.min.y, box.max.y);
    return box;
}

// Between the order of a binary operand and that of `WT_Color_RGBA`, either way.
void swap_red_and_blue(std::vector<uint8_t>& bytes, size_t pixels) {
    // Bytes beyond the last pixel stay as they are.
    const size_t size = std::min(bytes.size(), pixels * sizeof(WT_Color_RGBA));
    for (size_t i = 0; i < size; i += sizeof(WT_Color_RGBA)) std::swap(bytes[i], bytes[i + 2]);
}

}  // namespace

// ---- What both classes share

WT_Raster::WT_Raster(uint16_t rows, uint16_t columns, uint8_t format, int32_t identifier, const WT_Color_Map* color_map,
                     int32_t data_size, const uint8_t* data, const WT_Logical_Point* min_corner,
                     const WT_Logical_Point* max_corner, bool copy, int32_t dpi)
    : m_format(format),
      m_data(data_size, data, copy),
      m_rows(rows),
      m_columns(columns),
      m_identifier(identifier),
      m_dpi(dpi),
      m_color_map(std::shared_ptr<void>(), color_map),
      m_corners{min_corner ? *min_corner : WT_Logical_Point(), max_corner ? *max_corner : WT_Logical_Point()} {
    // Until here the pointer has no owner and refers to the caller's map, which must therefore
    // outlive the image unless `copy` is set.
    if (copy && color_map) m_color_map = std::make_shared<WT_Color_Map>(*color_map);
}

WT_Result WT_Raster::set_color_map(const WT_Color_Map* color_map) {
    if (!color_map) return WT_Result::Internal_Error;
    return guarded([&] {
        // Takes a copy in any case, so the caller need not keep its own map.
        m_color_map = std::make_shared<WT_Color_Map>(*color_map);
        return WT_Result();
    });
}

void WT_Raster::transform(const WT_Transform& transform) {
    // The flag keeps a second call from moving the corners again. `read_data` clears it when new
    // corners have come in.
    if (m_transformed) return;
    m_corners = transformed(m_corners, transform);
    m_transformed = true;
    bounds_set = false;
}

void WT_Raster::relativize(WT_File& file) {
    if (std::exchange(m_relativized, true)) return;
    // The braces fix the order of the two calls: the minimum is a step from the current point, the
    // maximum a step from the minimum. `de_relativize` depends on the same order.
    m_corners = {file.to_relative(m_corners.min), file.to_relative(m_corners.max)};
}

void WT_Raster::de_relativize(WT_File& file) {
    if (!std::exchange(m_relativized, false)) return;
    m_corners = {file.from_relative(m_corners.min), file.from_relative(m_corners.max)};
}

void WT_Raster::update_bounds(WT_File*) {
    extend_bounds(m_corners.min, nullptr);
    extend_bounds(m_corners.max, nullptr);
}

// The corners are read all the same, since the steps of the opcodes behind the image start from them.
WT_Result WT_Raster::skip_over(const WT_Opcode& opcode, WT_File& file) {
    if (opcode.type() == WT_Opcode::Extended_ASCII) return opcode.skip_past_matching_paren(file);
    constexpr size_t up_to_corners = sizeof opcode.number() + sizeof m_columns + sizeof m_rows + sizeof m_corners;
    // Also keeps the subtraction below from wrapping around, as the size must exceed what the head
    // takes up.
    if (opcode.binary_size() <= up_to_corners) return WT_Result::Corrupt_Data;
    WT_TRY(file.all_or_nothing([&] { return read_binary_head(file); }));
    return file.skip(opcode.binary_size() - up_to_corners);
}

WT_Result WT_Raster::read_binary_head(WT_File& file) {
    WT_TRY(read_binary(file, m_columns, m_rows, m_corners));
    // The corners have just arrived as steps. Without the flag, `de_relativize` would return at
    // once and leave them so.
    m_relativized = true;
    de_relativize(file);
    return WT_Result::Success;
}

WT_Result WT_Raster::read_binary_form(const WT_Opcode& opcode, WT_File& file, bool with_map) {
    WT_TRY(read_binary_head(file));
    WT_TRY(file.read(m_identifier));
    m_color_map = nullptr;
    if (with_map) {
        // The map is held locally until it has been read in full, so a failure leaves the image
        // without a map and not with half of one.
        const auto map = std::make_shared<WT_Color_Map>(opcode);
        WT_TRY(map->read_body(opcode, true, false, file));
        m_color_map = map;
    }
    return read_data(opcode, file);
}

WT_Result WT_Raster::read_text_head(WT_File& file) {
    m_color_map = nullptr;
    // Corners in text are positions already, so a flag left from earlier use must not have them
    // converted. The size has the columns first: 640,480 is 640 wide.
    m_relativized = false;
    return read_ascii(file, m_identifier, m_columns, ',', m_rows, m_corners);
}

WT_Result WT_Raster::read_text_map(WT_File& file) {
    WT_Opcode opcode;
    // Inside the image's text the map is an opcode of its own, so its opening has to be read
    // before its operands.
    WT_TRY(opcode.read_opcode(file));
    const auto map = std::make_shared<WT_Color_Map>(opcode);
    WT_TRY(map->read_operands(opcode, file));
    m_color_map = map;
    return WT_Result::Success;
}

WT_Result WT_Raster::read_data(const WT_Opcode& opcode, WT_File& file) {
    int32_t size = 0;
    m_data = {};
    if (opcode.type() == WT_Opcode::Extended_Binary) {
        // `size` is still 0 when the arguments are put together; it is read first and only then
        // gives the length of the array behind it.
        WT_TRY(read_binary(file, size, array(m_data.edit(), size), closing(opcode)));
    } else {
        WT_TRY(read_ascii(file, opening, size, hex_array(m_data.edit(), size), closing(opcode)));
    }
    // An object that is read again may have been transformed before, but its new corners have not.
    m_transformed = false;
    if (file.options.apply_transform) transform(file.options.transform);
    return WT_Result::Success;
}

WT_Result WT_Raster::check_color_map() const {
    // `has_binary_form` uses the map without looking for null, so callers with a map of their own
    // must pass this check first.
    if (!m_color_map) return WT_Result::Write_Failed;
    return m_color_map->has_text_form() ? WT_Result::Success : WT_Result::Usage_Error;
}

bool WT_Raster::has_binary_form(const WT_File& file, bool with_map) const {
    return file.options.allow_binary_data && (!with_map || m_color_map->has_binary_form());
}

WT_Logical_Box WT_Raster::corners_for_writing(const WT_File& file) const {
    // Works on a copy, so the image itself stays untransformed and can be written again with the
    // same result.
    return file.options.apply_transform && !m_transformed ? transformed(m_corners, file.options.transform) : m_corners;
}

WT_Result WT_Raster::write_binary_form(WT_File& file, bool with_map, std::span<const uint8_t> data) const {
    WT_Logical_Box corners = corners_for_writing(file);
    // Corners that are steps already go out as they stand. The others are converted minimum first,
    // as in `relativize`.
    if (!m_relativized) corners = {file.to_relative(corners.min), file.to_relative(corners.max)};
    const auto map = [&](WT_File& out) { return with_map ? m_color_map->serialize_body(out) : WT_Result(); };
    // The size written is that of the image's own data, so `data` must have the same length.
    return write_extended(file, m_format, m_columns, m_rows, corners, m_identifier, map, data_size(), all_of(data));
}

WT_Result WT_Raster::write_text_head(WT_File& file, std::string_view token, std::string_view format_name) const {
    return write_ascii(file, new_geometry_line, token, " '", format_name, "' ", m_identifier, ' ', m_columns, ',',
                       m_rows, ' ', corners_for_writing(file));
}

WT_Result WT_Raster::write_text_data(WT_File& file) const {
    // The first parenthesis closes the data, the second the image.
    return write_ascii(file, " (", data_size(), ' ', hex(m_data.view()), "))");
}

// ---- WT_Image

bool WT_Image::lacks_pixels() const {
    const size_t size = data_size();
    // For 3 rows of 10 columns this asks for 6 bytes bitonal, since each row fills 2 whole bytes,
    // and for 30 mapped, 90 RGB and 120 RGBA. The other formats have no size that follows from the
    // pixels, so nothing can be said of them. Surplus bytes are accepted.
    switch (m_format) {
        case Bitonal_Mapped: return size < rows() * group3x::packed_row_bytes(columns());
        case Indexed:
        case Mapped: return size < pixel_count();
        case RGB: return size < 3 * pixel_count();
        case RGBA: return size < 4 * pixel_count();
        default: return false;
    }
}

WT_Result WT_Image::read(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(read_format(file, opcode, image_formats, m_format));
    // Bitonal data exists only in memory; `serialize` turns it into group 3X first.
    if (m_format == Bitonal_Mapped) return WT_Result::Corrupt_Data;

    const bool binary = opcode.type() == WT_Opcode::Extended_Binary;
    if (binary) {
        WT_TRY(read_binary_form(opcode, file, has_own_map()));
    } else {
        WT_TRY(read_text_head(file));
        if (has_own_map()) WT_TRY(read_text_map(file));
        WT_TRY(read_data(opcode, file));
    }
    // A null `data()` passes here, but `serialize` answers it with `Usage_Error`.
    if (data() && lacks_pixels()) return WT_Result::Corrupt_Data;
    // Only the binary form has red and blue the other way round. The size check must come first,
    // since the swap reaches into each whole pixel.
    if (binary && m_format == RGBA) swap_red_and_blue(m_data.edit(), pixel_count());
    return WT_Result::Success;
}

WT_Result WT_Image::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    if (pixel_count() == 0 || !data()) return WT_Result::Usage_Error;
    if (m_format != Bitonal_Mapped) return write(file);
    // The conversion is done on a copy, because the image is const and keeps its bitonal data. It
    // fails unless the map has exactly two colours.
    WT_Image coded(*this);
    WT_TRY(coded.convert_bitonal_to_group3X());
    return coded.write(file);
}

WT_Result WT_Image::write(WT_File& file) const {
    const std::optional<std::string_view> format_name = word_for(image_formats, m_format);
    if (!format_name) return WT_Result::Internal_Error;
    if (has_own_map()) WT_TRY(check_color_map());
    if (lacks_pixels()) return WT_Result::Usage_Error;
    // Indexed pixels refer to the file's current colour map, so that has to be brought up to date
    // before the image.
    WT_TRY(sync(file, m_format == Indexed ? needs::any | WT_Rendition::Color_Map_Bit : needs::any));

    if (!has_binary_form(file, has_own_map())) {
        WT_TRY(write_text_head(file, opcodes.tokens[0], *format_name));
        if (has_own_map()) WT_TRY(write_ascii(file, ' ', *color_map()));
        return write_text_data(file);
    }
    if (m_format != RGBA) return write_binary_form(file, has_own_map(), m_data.view());
    // The swap needs a copy of the data, which has the same length, as `write_binary_form`
    // requires.
    std::vector reordered(data(), data() + data_size());
    swap_red_and_blue(reordered, pixel_count());
    return write_binary_form(file, false, reordered);
}

WT_Result WT_Image::convert_bitonal_to_group3X() {
    if (m_format == Group3X_Mapped) return WT_Result::Success;
    if (m_format != Bitonal_Mapped || !color_map() || color_map()->size() != 2) return WT_Result::Usage_Error;
    if (!data() || lacks_pixels()) return WT_Result::Corrupt_Data;
    // The new data is complete before `replace_data` drops the old, which the encoder reads
    // through a view.
    return guarded([this] { return replace_data(Group3X_Mapped, group3x::encode(m_data.view(), rows(), columns())); });
}

WT_Result WT_Image::convert_group3X_to_bitonal() {
    return decode_group3X(Bitonal_Mapped, [](std::span<const uint8_t> row, std::vector<uint8_t>& packed) {
        for (size_t column = 0; column < row.size(); ++column) {
            // Starting a byte at column 0 of each row puts rows on whole bytes. With 10 columns,
            // the last pixel lands in bit 6 of the second byte, and the 6 bits below it stay 0.
            if (column % 8 == 0) packed.push_back(0);
            packed.back() |= row[column] << (7 - column % 8);
        }
    });
}

WT_Result WT_Image::convert_group3X_to_mapped() {
    return decode_group3X(Mapped, [](std::span<const uint8_t> row, std::vector<uint8_t>& pixels) {
        // The decoder's bytes of 0 and 1 serve directly as indices into the map.
        pixels.insert(pixels.end(), row.begin(), row.end());
    });
}

WT_Result WT_Image::decode_group3X(Format format, void (*add_row)(std::span<const uint8_t>, std::vector<uint8_t>&)) {
    if (m_format == format) return WT_Result::Success;
    if (m_format != Group3X_Mapped) return WT_Result::Usage_Error;
    return guarded([&]() -> WT_Result {
        // Rows collect in a separate vector, so bad codes leave the image with its old data and
        // format.
        std::vector<uint8_t> decoded;
        WT_TRY(group3x::decode(m_data.view(), rows(), columns(), [&](auto row) { add_row(row, decoded); }));
        return replace_data(format, std::move(decoded));
    });
}

WT_Result WT_Image::replace_data(Format format, std::vector<uint8_t> data) {
    // Data sizes are 32-bit signed numbers in the file. The check comes before any change to the
    // image.
    if (data.size() > INT32_MAX) return WT_Result::Out_Of_Memory;
    m_data = {};
    m_data.edit() = std::move(data);
    m_format = format;
    return WT_Result::Success;
}

// ---- WT_PNG_Group4_Image

WT_Result WT_PNG_Group4_Image::read(const WT_Opcode& opcode, WT_File& file) {
    WT_TRY(read_format(file, opcode, png_group4_formats, m_format));
    const bool mapped = m_format == Group4X_Mapped;
    if (opcode.type() == WT_Opcode::Extended_Binary) return read_binary_form(opcode, file, mapped);

    uint16_t map_bytes = 0;
    WT_TRY(read_text_head(file));
    if (mapped) WT_TRY(file.read_text(map_bytes));
    // In text a number precedes the map, and 0 means that none follows. The image then has a null
    // map, and `serialize` gives `Write_Failed`.
    if (map_bytes > 0) WT_TRY(read_text_map(file));
    return read_data(opcode, file);
}

WT_Result WT_PNG_Group4_Image::serialize(WT_File& file) const {
    WT_TRY(file.flush_deferred_drawable());
    const std::optional<std::string_view> format_name = word_for(png_group4_formats, m_format);
    const bool mapped = m_format == Group4X_Mapped;
    if (!format_name) return WT_Result::Internal_Error;
    // Unlike `WT_Image`, this class does not compare the data size with the pixels; only the map
    // is checked.
    if (mapped) WT_TRY(check_color_map());
    WT_TRY(sync(file, needs::any));
    if (has_binary_form(file, mapped)) return write_binary_form(file, mapped, m_data.view());

    WT_TRY(write_text_head(file, opcodes.tokens[0], *format_name));
    if (mapped) {
        // Readers take 16 bits here, and look only at whether they are 0.
        const int32_t map_bytes = std::min(4 * color_map()->size() + 1, UINT16_MAX);
        // The number is at least 1, even for an empty map, so `read` knows that a map follows. Two
        // colours give 9.
        WT_TRY(write_ascii(file, ' ', map_bytes, ' ', *color_map()));
    }
    return write_text_data(file);
}

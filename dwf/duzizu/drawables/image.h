#pragma once

// Raster images, each stretched over a rectangle of the drawing. Their data is carried, not decoded.

#include <memory>
#include <span>

#include "dwf/duzizu/attributes/color_map.h"
#include "dwf/duzizu/held_array.h"
#include "dwf/duzizu/object.h"

// What the two classes of images share. A copy owns its data; a borrowed colour map stays borrowed.
class WT_Raster : public WT_Drawable {
public:
    // Without `copy` the colour map and the data are borrowed. A null corner is 0,0.
    WT_Raster(uint16_t rows, uint16_t columns, uint8_t format, int32_t identifier, const WT_Color_Map* color_map,
              int32_t data_size, const uint8_t* data, const WT_Logical_Point* min_corner,
              const WT_Logical_Point* max_corner, bool copy, int32_t dpi = -1);

    uint16_t rows() const { return m_rows; }
    uint16_t columns() const { return m_columns; }
    // One of the class's `Format`s, which are its binary opcode numbers too.
    uint8_t format() const { return m_format; }
    int32_t identifier() const { return m_identifier; }
    // Streams do not carry it.
    int32_t dpi() const { return m_dpi; }
    // The image's own; null without one.
    const WT_Color_Map* color_map() const { return m_color_map.get(); }
    int32_t data_size() const { return m_data.size(); }
    // Null without data.
    const uint8_t* data() const { return m_data.data(); }
    WT_Logical_Point min_corner() const { return m_corners.min; }
    WT_Logical_Point max_corner() const { return m_corners.max; }

    // Takes a copy. `Internal_Error` for null.
    WT_Result set_color_map(const WT_Color_Map* color_map);

    // Each does nothing when it has been done already. After a turn, the minimum corner is the lower left one again.
    virtual void transform(const WT_Transform& transform);
    virtual void relativize(WT_File& file);
    virtual void de_relativize(WT_File& file);

    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override;
    // The line weight does not widen them.
    void update_bounds(WT_File* file) override;

protected:
    WT_Raster(uint8_t format, int32_t dpi) : m_format(format), m_dpi(dpi) {}

    // The whole operand of the binary form, whose format the caller has checked.
    WT_Result read_binary_form(const WT_Opcode& opcode, WT_File& file, bool with_map);
    // The first parts of the ASCII form. The head runs from the identifier to the corners.
    WT_Result read_text_head(WT_File& file);
    WT_Result read_text_map(WT_File& file);
    // The last part of either form.
    WT_Result read_data(const WT_Opcode& opcode, WT_File& file);

    // The checks that come before the first byte: `Write_Failed` without a map, `Usage_Error` for one without a form.
    WT_Result check_color_map() const;
    bool has_binary_form(const WT_File& file, bool with_map) const;
    WT_Result write_binary_form(WT_File& file, bool with_map, std::span<const uint8_t> data) const;
    WT_Result write_text_head(WT_File& file, std::string_view token, std::string_view format_name) const;
    WT_Result write_text_data(WT_File& file) const;

    uint8_t m_format;
    w2d::Held_Array<uint8_t> m_data;

private:
    WT_Result read_binary_head(WT_File& file);
    WT_Logical_Box corners_for_writing(const WT_File& file) const;

    uint16_t m_rows = 0;
    uint16_t m_columns = 0;
    int32_t m_identifier = 0;
    int32_t m_dpi;
    std::shared_ptr<const WT_Color_Map> m_color_map;
    WT_Logical_Box m_corners;
    bool m_transformed = false;
    bool m_relativized = false;
};

// An image that is read has either no data or, in the formats of a fixed pixel size, all its pixels.
class WT_Image : public WT_Class<WT_Image, WT_Raster> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Image"}, .numbers = {2, 3, 4, 5, 6, 7, 8}};

    enum Format : uint8_t {
        Bitonal_Mapped = 2,  // a bit for each pixel, the first one highest; rows start on whole bytes. Never read.
        Group3X_Mapped,      // see group3x.h
        Indexed,             // a byte for each pixel, an index into the rendition's colour map
        Mapped,              // the same into the image's own
        RGB,
        RGBA,  // a `WT_Color_RGBA` for each pixel
        JPEG,
    };

    WT_Image() : WT_Image(RGBA) {}
    explicit WT_Image(uint8_t format) : WT_Class(format, -1) {}
    using WT_Class::WT_Class;

    // Each succeeds at once for an image that has the format it leads to, and is a `Usage_Error` for one that has not
    // the format it starts from. Data that is too short or badly coded is `Corrupt_Data`, and stays as it is.
    WT_Result convert_bitonal_to_group3X();
    WT_Result convert_group3X_to_bitonal();
    WT_Result convert_group3X_to_mapped();

    // A bitonal image goes out as group 3X. `Usage_Error` without rows, columns or enough data.
    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
    bool has_own_map() const { return m_format == Group3X_Mapped || m_format == Mapped; }
    bool lacks_pixels() const;

private:
    size_t pixel_count() const { return size_t{rows()} * columns(); }
    WT_Result write(WT_File& file) const;
    WT_Result decode_group3X(Format format, void (*add_row)(std::span<const uint8_t> row, std::vector<uint8_t>& data));
    WT_Result replace_data(Format format, std::vector<uint8_t> data);
};

class WT_PNG_Group4_Image : public WT_Class<WT_PNG_Group4_Image, WT_Raster> {
public:
    static constexpr WT_Opcodes opcodes{.tokens = {"(Group4PNGImage"}, .numbers = {9, 12, 13}};

    enum Format : uint8_t { Group4 = 9, PNG = 12, Group4X_Mapped = 13 };

    WT_PNG_Group4_Image() : WT_PNG_Group4_Image(PNG) {}
    explicit WT_PNG_Group4_Image(uint8_t format) : WT_Class(format, 0) {}
    using WT_Class::WT_Class;

    WT_Result serialize(WT_File& file) const override;

protected:
    WT_Result read(const WT_Opcode& opcode, WT_File& file) override;
};

#pragma once

#include "dwf/w3dtk/coding/handler.h"
#include "dwf/w3dtk/geometry/pixel_coding.h"

// A raster image in the scene. It holds its pixels, their compressed form, or both; a compressed form that was read or
// given is written again as it is.
class TK_Image : public w3d::Handler<TK_Image> {
public:
    static constexpr w3d::Traits traits{.tagged = true};
    enum Format : uint8_t { Mapped = 0, Mapped_16 = 1, RGB = 2, RGBA = 3, BGRA = 4, Four_Bytes = 5, No_Format = 255 };
    // Runs are for `Mapped`, JPEG is for the three formats of colours; an image that cannot have the compression asked
    // for, or gains nothing by runs, is written raw. So is one that is not compressed yet, in the text form.
    enum Compression : uint8_t { Raw = 0, Runs = 1, JPEG = 2, By_Reference = 99 };
    static constexpr uint8_t has_explicit_size = 0x10, has_name = 0x80;

    TK_Image() : Handler(TKE_Image) {}

    w3d::Point position{};
    uint8_t format = No_Format;
    uint8_t options = 0;  // the high four bits
    std::string name;
    w3d::Image_Size size{-1, -1};
    uint8_t compression = Raw;
    std::string reference;
    std::array<float, 2> explicit_size{};
    std::array<uint8_t, 2> explicit_units{};

    void SetName(std::string_view text);
    void SetReference(std::string_view text) { reference = text; }
    // The pixels, or their compressed form. A JPEG file brings compression, format and size with it.
    void SetBytes(std::span<const uint8_t> data, uint8_t data_compression = Raw);

    // Empty until `decompress_image` has run, for an image that is compressed or only named. `Read` runs it for the
    // former, unless the toolkit's options say no. The latter gets a checkerboard.
    const w3d::Bytes& pixels() const { return m_pixels; }
    TK_Status decompress_image(BStreamFileToolkit& toolkit);

    // Makes the form that `compression` asks for, and answers the one that there is now.
    uint8_t compress_image(BStreamFileToolkit& toolkit);

protected:
    void fields(w3d::Coder& io) override;
    bool prepare(BStreamFileToolkit& toolkit) override;

private:
    bool has_alpha() const { return format == RGBA || format == BGRA; }
    size_t pixel_count() const { return size_t(size[0]) * size_t(size[1]); }
    size_t raw_bytes() const;
    uint8_t compression_to_write(w3d::Coder& io);
    void data_fields(w3d::Coder& io);
    bool compress_jpeg(int quality);
    const char* decompress_jpeg();
    void make_checkerboard();

    w3d::Bytes m_pixels;
    uint8_t m_held = Raw;  // the compression of the next two
    w3d::Bytes m_coded;
    w3d::Bytes m_alpha;  // beside a JPEG: one byte for all pixels, or runs
};

// A small preview of the scene.
class TK_Thumbnail : public w3d::Handler<TK_Thumbnail> {
public:
    enum Format : uint8_t { RGB = 0, RGBA = 1, No_Format = 255 };

    TK_Thumbnail() : Handler(TKE_Thumbnail) {}

    uint8_t format = No_Format;
    w3d::Image_Size size{-1, -1};  // from 1 to 256
    std::string bytes;
    void SetBytes(std::string_view data) { bytes = data; }

    TK_Status Execute(BStreamFileToolkit&) override { return TK_Ok; }
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit&, int, int) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;
};

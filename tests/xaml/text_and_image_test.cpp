// Texts, images and Gouraud shapes: read back among other objects, and shown by a public viewer.

#include <png.h>

#include "tests/xaml/pages.h"

namespace xaml_test {
namespace {

// Colours as 0xRRGGBB, the form in which the viewer tests compare them with the pixels of a
// picture.
constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, black = 0;

// The span borrows the text, so the characters must outlive it. A literal comes through without
// its terminating zero: "bytes" gives five bytes.
std::span<const uint8_t> bytes_of(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Asks fontconfig once and keeps the file's bytes for the whole run, so spans over the result stay
// valid from one test to the next. The format prints the path without a line break, which lets the
// output serve directly as a file name.
const std::string& sans_serif() {
    static const std::string font =
        testing_support::readFile(testing_support::runCommand("fc-match -f '%{file}' Arial").output);
    return font;
}

void embed_font(WT_File& file) {
    const auto font = bytes_of(sans_serif()), name = bytes_of("Arial");
    EXPECT_OK(WT_XAML_Embedded_Font(1, 1, 1, font.size(), font.data(), name.size(), name.data(), 0, nullptr, false)
                  .serialize(file));
}

// Red and green above, blue and black below; eight pixels to a side.
std::vector<uint8_t> quartered_png() {
    std::vector<uint8_t> pixels;
    for (int i = 0; i < 64; ++i) {
        // The first term picks the upper or lower half, the second the left or right. Pixel 5
        // gives 0 + 1, green; pixel 36 gives 2 + 1, black.
        const uint32_t color = std::array{red, green, blue, black}[i / 32 * 2 + i % 8 / 4];
        pixels.insert(pixels.end(), {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)});
    }
    // The simplified libpng interface wants the structure zeroed and its version set before use.
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = image.height = 8;
    image.format = PNG_FORMAT_RGB;
    std::vector<uint8_t> file(1000);
    // Goes in as the room in the buffer and comes back as the bytes written, to which the buffer
    // is then cut. The call fails if the image does not fit.
    png_alloc_size_t size = file.size();
    EXPECT_TRUE(png_image_write_to_memory(&image, file.data(), &size, 0, pixels.data(), 0, nullptr));
    file.resize(size);
    return file;
}

// Claims eight by eight pixels whatever the data hold, so the data need to be a real image just
// where a viewer has to show them.
template <class Image>
Image image_of(uint8_t format, std::span<const uint8_t> data, const WT_Logical_Box& area, int32_t dpi,
               const WT_Color_Map* map = nullptr) {
    return Image(8, 8, format, 0, map, static_cast<int32_t>(data.size()), data.data(), &area.min, &area.max, true, dpi);
}

// Expects the letters to stand in their box, with nothing else around it.
void expect_letters(const Picture& picture, const WT_Logical_Box& letters, const WT_Logical_Box& around) {
    // Turns the share of ink in a box into a number of pixels, at ten units to a pixel with both
    // edges counted. A box of 1440 by 340 has 145 * 35 pixels. Shares of boxes of different sizes
    // could not be compared directly.
    const auto pixels = [&](const WT_Logical_Box& box) {
        return picture.ink(box) * ((box.max.x - box.min.x) / 10 + 1) * ((box.max.y - box.min.y) / 10 + 1);
    };
    // A few stray marks are not enough to pass for letters.
    EXPECT_GT(picture.ink(letters), 0.2) << letters.min.x;
    // The outer box must contain the inner one; less than about a twentieth of its ink may then
    // lie outside the letters.
    EXPECT_GT(pixels(letters), 0.95 * pixels(around)) << letters.min.x;
}

TEST(Texts, ComeBackWithTheirFontsAndColoursInEveryDress) {
    const Points bounds = {{10, 10}, {900, 10}, {900, 200}, {10, 200}};
    const uint16_t scores[] = {0, 2};
    const WT_XAML_Text text({10, 20}, u"{}Größe <1>", bounds.data(), 1, scores, 2, scores);
    // The comparison below is confined to these attributes; the contrast colour is set too, but is
    // not among them.
    constexpr uint32_t bits = WT_Rendition::Color_Bit | WT_Rendition::Font_Bit | WT_Rendition::Font_Extension_Bit |
                              WT_Rendition::Text_Background_Bit | WT_Rendition::Text_HAlign_Bit |
                              WT_Rendition::Text_VAlign_Bit | WT_Rendition::Visibility_Bit;
    std::vector<WT_XAML_Rendition> states;
    const Page page = write([&](WT_XAML_File& file) {
        embed_font(file);
        WT_Rendition& wanted = file.wanted_rendition();
        wanted.contrast_color() = WT_Contrast_Color(7, 7, 7);
        // The argument is an assignment, carried out before the call, so its value can be ignored
        // here. Each call writes the same text again and records what was wanted for it. The blue
        // part counts the texts from 0, so no two of them share a colour.
        const auto after = [&](const auto&) {
            wanted.color() = WT_Color(1, 2, static_cast<uint8_t>(states.size()));
            EXPECT_OK(text.serialize(file));
            states.emplace_back().take_attributes(file.wanted());
        };
        after(wanted.font() = WT_Font(u"Nowhere Süd", true, false, false, 2, 1, 32, 250, 1000, 900, 1100, 500, 3));
        after(wanted.font_extension() = WT_Font_Extension(u"Lög", "Arial"));
        after(wanted.text_halign() = WT_Text_HAlign::Right);
        after(wanted.text_valign() = WT_Text_VAlign::Capline);
        after(wanted.text_background() = WT_Text_Background(WT_Text_Background::Solid, 5));
        after(wanted.text_background() = WT_Text_Background(WT_Text_Background::Ghosted, 5));
        after(wanted.font().style() = WT_Font_Option_Style(false, true, true));
        // A hidden text is still expected in the file, as the count of drawables below includes
        // it.
        after(wanted.visibility() = false);
        after(wanted.visibility() = true);
    });
    expect_well_formed(page);
    EXPECT_EQ(drawables(page), Trace(states.size(), describe(text)));

    // Texts are matched with the recorded states by their order; one text too many makes at()
    // throw.
    size_t next = 0;
    read(page, [&](WT_Object& object, WT_File& file) {
        if (auto* font = dynamic_cast<WT_Embedded_Font*>(&object)) {
            EXPECT_TRUE(std::ranges::equal(font->data(), bytes_of(sans_serif())));
        } else if (auto* read = dynamic_cast<WT_Text*>(&object)) {
            // The rendition is looked at while the text is being read, when it holds the
            // attributes in force for that text.
            EXPECT_EQ(file.rendition().differences(states.at(next)) & bits, 0u) << next;
            EXPECT_TRUE(std::ranges::equal(read->bound_points().points(), bounds));
            EXPECT_TRUE(read->overscore().count() == 1 && std::ranges::equal(read->underscore().values(), scores));
            ++next;
        }
    });
}

TEST(Texts, AreMeasuredInTheWantedFont) {
    write([](WT_XAML_File& file) {
        double width = 0, line_height = 0, descent = 0, ascent = 0;
        // Without an embedded font there is nothing to measure with, and the call has to say so.
        EXPECT_EQ(file.measureText("00", width, line_height, descent, ascent), WT_Result::Internal_Error);
        embed_font(file);
        file.wanted_rendition().font().height().set(2000);
        EXPECT_OK(file.measureText("00", width, line_height, descent, ascent));
        // Each digit is 0.556 of the height wide: 2 * 0.556 * 2000 = 2224.
        EXPECT_NEAR(width, 2224, 2);
        EXPECT_NEAR(descent, 424, 2);
        EXPECT_DOUBLE_EQ(line_height, ascent + descent);
    });
}

TEST(ImagesAndGouraudShapes, ComeBackBetweenOtherShapesWithMergingOnAndOff) {
    const Points points = {{0, 0}, {0, 90}, {80, 5}, {85, 95}, {200, 40}};
    // Covers a missing alpha, a partial one, a zero one and two equal neighbours. The colour map
    // takes the first two, the shapes all five.
    const WT_Color_RGBA colors[] = {{1, 2, 3}, {4, 5, 6, 7}, {8, 9, 10}, {8, 9, 10}, {0, 0, 0, 0}};
    const WT_Logical_Box area{{-5, 10}, {640, 480}};
    for (const bool merging : {true, false}) {
        Trace written;
        const Page page = write([&](WT_File& file) {
            file.options.allow_drawable_merging = merging;
            const WT_Color_Map map(2, colors, file);
            // Puts a polygon after each drawable, so that no two polygons are adjacent and both
            // settings of merging must give the same sequence.
            const auto between_areas = [&](const WT_Object& drawable) {
                const auto polygon = through<WT_XAML_Polygon>({{0, 0}, {5, 0}, {0, 5}, {0, 0}});
                for (const WT_Object* object : {&drawable, static_cast<const WT_Object*>(&polygon)}) {
                    EXPECT_OK(object->serialize(file));
                    written.push_back(describe(*object));
                }
            };
            // The contents are no real JPEG; the bytes merely have to come back unchanged.
            between_areas(image_of<WT_XAML_Image>(WT_Image::JPEG, bytes_of("bytes"), area, 300));
            between_areas(image_of<WT_XAML_PNG_Group4_Image>(WT_PNG_Group4_Image::Group4X_Mapped, bytes_of("bytes"),
                                                             area, 300, &map));
            between_areas(WT_XAML_Gouraud_Polytriangle(5, points.data(), colors, false));
            between_areas(WT_XAML_Gouraud_Polyline(5, points.data(), colors, false));
            // The refused image is not added to the expected trace, so the comparison below also
            // fails if it leaves a drawable behind.
            EXPECT_EQ(image_of<WT_XAML_Image>(WT_Image::RGB, bytes_of("bytes"), area, -1).serialize(file),
                      WT_Result::Usage_Error);
        });
        expect_well_formed(page);
        EXPECT_EQ(drawables(page), written);
        EXPECT_EQ(trace(page).size(), written.size() + 1) << "no attribute but the fill";

        read(page, [&](WT_Object& object, WT_File&) {
            if (auto* shape = dynamic_cast<WT_Gouraud_Point_Set*>(&object)) {
                EXPECT_TRUE(std::ranges::equal(shape->colors(), colors));
            } else if (auto* image = dynamic_cast<WT_Raster*>(&object)) {
                EXPECT_EQ(std::string(image->data(), image->data() + image->data_size()), "bytes");
                EXPECT_TRUE(image->min_corner() == area.min && image->max_corner() == area.max && image->dpi() == 300);
                // The JPEG was given no map, the other image one of two colours.
                EXPECT_EQ(image->color_map() ? image->color_map()->size() : 0,
                          image->format() == WT_Image::JPEG ? 0 : 2);
            }
        });
    }
}

TEST(Viewer, ShowsTextsAndImagesWhereTheyBelong) {
    const Picture picture(write([](WT_File& file) {
        embed_font(file);
        WT_Rendition& wanted = file.wanted_rendition();
        const auto label = [&](int32_t x, int32_t y) { EXPECT_OK(WT_XAML_Text({x, y}, "HHHH").serialize(file)); };
        wanted.color() = WT_Color(0, 0, 0);
        wanted.font().height().set(500);
        label(1000, 9000);
        wanted.text_halign() = WT_Text_HAlign::Right;
        label(6000, 9000);
        wanted.text_halign() = WT_Text_HAlign::Left;
        // A quarter turn: the text runs upwards from its point, with its letters to the left of
        // it.
        wanted.font().rotation().set(16384);
        label(8000, 7000);
        wanted.font().rotation().set(0);

        // The label at 1000 would reach 2444, so the window cuts it, and its background, at 2000.
        const Points window = {{500, 5000}, {2000, 5000}, {2000, 8000}, {500, 8000}};
        wanted.viewport() = WT_Viewport(file, "window", 4, window.data());
        wanted.contrast_color() = WT_Contrast_Color(0, 255, 0);
        wanted.text_background() = WT_Text_Background(WT_Text_Background::Solid, 100);
        label(1000, 6000);
        // The image and the triangle lie below the window and would be cut away if it stayed in
        // force.
        wanted.viewport() = WT_Viewport();

        using Image = WT_XAML_PNG_Group4_Image;
        EXPECT_OK(image_of<Image>(Image::PNG, quartered_png(), {{1000, 1000}, {5000, 3000}}, 300).serialize(file));
        const Points corners = {{6000, 1000}, {9000, 1000}, {7500, 4000}};
        const WT_Color_RGBA colors[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
        EXPECT_OK(WT_XAML_Gouraud_Polytriangle(3, corners.data(), colors, false).serialize(file));
    }));

    // Four such letters are 1444 long and 344 high.
    const std::pair<WT_Logical_Box, WT_Logical_Box> texts[] = {
        {{{1000, 9000}, {2440, 9340}}, {{500, 8500}, {2900, 9900}}},
        {{{4560, 9000}, {6000, 9340}}, {{4000, 8500}, {6500, 9900}}},
        {{{7660, 7000}, {8000, 8440}}, {{7000, 6500}, {9900, 8900}}}};
    for (const auto& [letters, around] : texts) expect_letters(picture, letters, around);
    // Both points lie below the baseline at 6000, where there is background but no letter, one on
    // each side of the window's edge.
    EXPECT_EQ(picture.at(1900, 5900), green);
    EXPECT_EQ(picture.at(2100, 5900), white);

    // The image is split at 3000 across and 2000 up, and its first row is the upper one.
    EXPECT_EQ(picture.at(1500, 2700), red);
    EXPECT_EQ(picture.at(4500, 2700), green);
    EXPECT_EQ(picture.at(1500, 1300), blue);
    EXPECT_EQ(picture.at(4500, 1300), black);
    EXPECT_EQ(picture.at(5100, 1300), white);
    // Near a corner the other colours mix in, so just the top bit of each channel is compared. At
    // the second point blue has a weight of 2800 / 3000, about 238 of 255, and the others about 8.
    EXPECT_EQ(picture.at(6200, 1050) & 0x808080, red & 0x808080);
    EXPECT_EQ(picture.at(7500, 3800) & 0x808080, blue & 0x808080);
}

TEST(Viewer, ShowsTextsInTheirBoundsAndWithTheirSpacing) {
    const Picture picture(write([](WT_File& file) {
        embed_font(file);
        WT_Rendition& wanted = file.wanted_rendition();
        const auto label = [&](WT_Logical_Point at, const Points& bounds) {
            const WT_Logical_Point* const corners = bounds.empty() ? nullptr : bounds.data();
            EXPECT_OK(WT_XAML_Text(at, "HHHH", corners, 0, nullptr, 0, nullptr).serialize(file));
        };
        wanted.color() = WT_Color(0, 0, 0);
        wanted.font().height().set(500);
        // Bounds shrunk to a single point must leave the text at its usual size and place.
        label({1000, 9000}, Points(4, {1000, 9000}));
        wanted.text_valign() = WT_Text_VAlign::Capline;
        for (const auto& [alignment, y] : {std::pair(WT_Text_HAlign::Center, 7000), {WT_Text_HAlign::Right, 5000}}) {
            wanted.text_halign() = alignment;
            // The bounds are as wide as the text, so either alignment has to fill them. Aligned to
            // the point instead, the right-hand case would end at 3000.
            label({3000, y}, {{3000, y}, {4444, y}, {4444, y + 558}, {3000, y + 558}});
        }
        // The horizontal alignment stays Right from the last round of the loop, so the next label
        // ends at 6000.
        wanted.text_valign() = WT_Text_VAlign::Baseline;
        wanted.font().spacing().set(2048);
        wanted.font().style().set({false, false, true});
        label({6000, 3000}, {});
    }));
    expect_letters(picture, {{1000, 9000}, {2440, 9340}}, {{0, 8500}, {4000, 9900}});
    for (const int32_t y : {7000, 5000}) {
        expect_letters(picture, {{3000, y + 100}, {4440, y + 450}}, {{1000, y - 900}, {8000, y + 900}});
    }
    // Half an em is added between any two letters.
    expect_letters(picture, {{3800, 2880}, {6000, 3340}}, {{2000, 2000}, {8000, 3900}});
    EXPECT_EQ(picture.at(5950, 2894), black) << "the underline reaches as far as the text";
}

TEST(Viewer, ShowsTextsAsLargeAsTheFilesTransformMakesThem) {
    const Page page = write([](WT_File& file) {
        embed_font(file);
        file.options.apply_transform = true;
        // The point (500, 1000) goes to (2 * 500, 4000 - 2 * 1000) = (1000, 2000). The negative
        // factor must not turn the letters over: they still rise from their baseline.
        file.options.transform = WT_Transform({0, 4000}, 2, -2);
        file.wanted_rendition().color() = WT_Color(0, 0, 0);
        EXPECT_OK(WT_XAML_Text({500, 1000}, "HHHH").serialize(file));
    });
    // At a height of 2000 the letters are four times those at 500: 4 * 1444 = 5776 long and 4 *
    // 344 = 1376 high.
    expect_letters(Picture(page), {{1000, 2000}, {6780, 3380}}, {{0, 0}, {9990, 9990}});
    read(page, [](WT_Object& object, WT_File& file) {
        if (object.class_id() != WT_Object::Text_ID) return;
        EXPECT_EQ(file.rendition().font().height().value(), 2000);
    });
}

}  // namespace
}  // namespace xaml_test

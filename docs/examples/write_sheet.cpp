// Writes a DWFx package of one A4 sheet with a frame, a text and an image. Link dwf_writer.
//
//     write_sheet FONT.ttf IMAGE.png sheet.dwfx
//     cp sheet.dwfx sheet.xps && mutool draw -o sheet.png sheet.xps        mutool goes by the extension

#include <iostream>

#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwfcore/MIME.h"
#include "dwfcore/zip/FileDescriptor.h"

using namespace DWFPackaging;
namespace Role = DWFXML::Role;

// Without a transform, markup counts in the paper's units, here millimetres, from the top left corner.
// It is one element, as readers of DWFx want it.
constexpr char kMarkup[] = R"(
<Canvas>
  <Path Stroke="#000000" StrokeThickness="0.5" Data="M 10,10 L 287,10 287,200 10,200 z"/>
  <Glyphs Fill="#000080" FontUri="sans.ttf" FontRenderingEmSize="12" OriginX="20" OriginY="30"
          UnicodeString="Ground floor"/>
</Canvas>)";

static void addText(DWFSection& sheet, const DWFFile& fontFile) {
    auto* markup = new DWFGraphicResource(u"Frame and title", Role::Graphics2D, DWFXXML::kFixedPageMIME);
    sheet.addResource(markup, true);
    markup->setInputStream(new DWFBufferInputStream(std::string(kMarkup)));

    auto* font = new DWFResource(u"Sans", Role::Font, DWFMIME::kOpenType);
    sheet.addResource(font, true);
    font->setInputStream(DWFFileInputStream::Open(fontFile).release());
    font->setPublishedName(u"sans.ttf");  // as the markup has it
}

static void addImage(DWFSection& sheet, const DWFFile& pngFile) {
    // A PNG file has its width and height in bytes 16 to 23, the high byte first.
    uint8_t head[24] = {};
    readFully(*DWFFileInputStream::Open(pngFile), head, sizeof head);
    const double width = head[18] * 256 + head[19], height = head[22] * 256 + head[23];

    // 150 mm high, with its lower left corner 20 mm from the paper's.
    const double scale = 150 / height;
    const double pixelsToPaper[] = {scale, 0, 0, 0, 0, scale, 0, 0, 0, 0, 1, 0, 20, 20, 0, 1};
    const double pixels[] = {0, 0, width, height};

    auto* image = new DWFImageResource(u"Plan", Role::RasterOverlay, DWFMIME::kPNG);
    sheet.addResource(image, true);
    image->setInputStream(DWFFileInputStream::Open(pngFile).release());
    image->configureGraphic(pixelsToPaper);
    image->configureImage(24, false, false, 0, pixels);
}

int main(int argc, char** argv) try {
    if (argc != 4) {
        std::cerr << "usage: write_sheet FONT.ttf IMAGE.png OUTPUT.dwfx\n";
        return 2;
    }
    DWFXPackageWriter writer{DWFFile(argv[3])};
    const DWFPaper paper(297, 210, DWFPaper::eMillimeters);
    auto* sheet = new DWFEPlotSection(u"Ground floor", u"sheet-1", 1, DWFSource(), DWFPaper::kWhite, &paper);
    writer.addSection(sheet);  // which owns it from now on

    addText(*sheet, argv[1]);
    addImage(*sheet, argv[2]);
    writer.write(u"Example Ltd", u"write_sheet", u"1.0", u"Example Ltd", u"1.0", DWFZipFileDescriptor::eZipSmallest);
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}

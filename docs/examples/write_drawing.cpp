// Writes a drawing of 2D objects as a DWFx package: a frame with a link, a text and an image. Link xaml and dwf_writer.
//
//     write_drawing FONT.ttf IMAGE.png drawing.dwfx
//     cp drawing.dwfx drawing.xps && mutool draw -o drawing.png drawing.xps        mutool goes by the extension

#include <iostream>
#include <list>

#include "dwf/XAML/class_factory.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwfcore/MIME.h"
#include "dwfcore/UUID.h"
#include "dwfcore/zip/FileDescriptor.h"

using namespace DWFPackaging;
namespace Role = DWFXML::Role;

// What a page is made of, as resources of its sheet. Their bytes are collected first, and become streams in the end.
class PageParts : public WT_OpcResourceSerializer, public WT_OpcResourceMaterializer {
public:
    using Output = std::unique_ptr<DWFOutputStream>;

    // `transform` leads from the drawing's coordinates to the paper's.
    PageParts(DWFSection& sheet, const double (&transform)[16]) : m_sheet(sheet) {
        m_page = new DWFGraphicResource(u"Drawing", Role::Graphics2D, DWFXXML::kFixedPageMIME);
        m_page->configureGraphic(transform);
    }

    Output markup() { return add(m_page); }

    Output sideFile() { return add(related(new DWFResource(u"Side file", Role::GraphicsExtension2D, DWFMIME::kXML))); }

    // The page asks for its dictionary, fonts and images, and names them in its markup as they are published here.
    WT_Result getPartOutputStream(const DWFString& type, DWFString& name, Output& stream) override {
        DWFResource* part;
        if (type == DWFMIME::kResourceDictionary) {
            part = new DWFResource(u"Brushes", Role::GraphicsDictionary2D, type);
        } else if (type == DWFMIME::kObfuscatedOpenType) {
            part = new DWFResource(u"Font", Role::Font, type);
        } else {
            part = new DWFImageResource(u"Image", Role::RasterReference, type);
        }
        name = m_names.next(false) + u"." + DWFMIME::GetExtension(type);
        part->setPublishedName(name);
        stream = add(related(part));
        return WT_Result::Success;
    }

    // Only a text that has to be measured, as for a centred one, reads its font again.
    WT_Result getPartInputStream(const DWFString& name, std::unique_ptr<DWFInputStream>& stream) override {
        for (const auto& [part, bytes] : m_parts) {
            if (part->publishedName() != name) continue;
            stream = std::make_unique<DWFBufferInputStream>(std::string(bytes.view()));
            return WT_Result::Success;
        }
        return WT_Result::Open_Failed;
    }

    // Once the page file is closed.
    void finish() {
        for (auto& [part, bytes] : m_parts) part->setInputStream(new DWFBufferInputStream(bytes.release()));
    }

private:
    DWFResource* related(DWFResource* part) {
        m_page->addRelationship(part, DWFXXML::getRelationship(part->role().c_str()));
        return part;
    }

    Output add(DWFResource* part) {
        m_sheet.addResource(part, true);
        constexpr size_t kBlock = 4096;
        return std::make_unique<DWFBufferOutputStream>(&m_parts.emplace_back(part, kBlock).second, false, kBlock);
    }

    DWFSection& m_sheet;
    DWFGraphicResource* m_page;
    DWFUUID m_names;
    std::list<std::pair<DWFResource*, DWFBufferOutputStream>> m_parts;
};

static std::string contentOf(const char* fileName) {
    const auto file = DWFFileInputStream::Open(DWFFile(fileName));
    std::string bytes(file->available(), '\0');
    readFully(*file, bytes.data(), bytes.size());
    return bytes;
}

static const uint8_t* bytesOf(const std::string& text) { return reinterpret_cast<const uint8_t*>(text.data()); }

static WT_Result draw(WT_XAML_File& file, const std::string& font, const std::string& png) {
    // Fonts come first. A text is drawn with the part of its font's name.
    const std::string name = "Sans";
    WT_TRY(WT_XAML_Embedded_Font(1, 1, 1, font.size(), bytesOf(font), name.size(), bytesOf(name), 0, nullptr, false)
               .serialize(file));

    WT_Rendition& wanted = file.wanted_rendition();
    wanted.color() = WT_Color(0, 0, 128);
    wanted.line_weight() = WT_Line_Weight(30);
    wanted.url() = WT_URL(-1, "https://example.org/plans", "All plans");
    const WT_Logical_Point frame[] = {{500, 500}, {10500, 500}, {10500, 8000}, {500, 8000}, {500, 500}};
    WT_TRY(WT_XAML_Polyline(5, frame, false).serialize(file));
    wanted.url() = WT_URL();

    wanted.font().replace(WT_Font());
    wanted.font().font_name().set(name.c_str());
    wanted.font().height().set(400);
    WT_TRY(WT_XAML_Text({1000, 7200}, u"Größe: 120 m²").serialize(file));

    // A PNG file has its width and height in bytes 16 to 23, the high byte first.
    const uint8_t* const head = bytesOf(png);
    const int columns = head[18] * 256 + head[19], rows = head[22] * 256 + head[23];
    const WT_Logical_Point low = {1000, 1000}, high = {low.x + 5500 * columns / rows, 6500};
    return WT_XAML_PNG_Group4_Image(rows, columns, WT_PNG_Group4_Image::PNG, 0, nullptr, png.size(), head, &low, &high,
                                    false)
        .serialize(file);
}

// On paper of 11 by 8.5 inches, with 1000 of the drawing's units to the inch.
static WT_Result writePage(PageParts& parts, const std::string& font, const std::string& png) {
    WT_XAML_File file;
    file.xamlOutputStream = parts.markup();
    file.w2xOutputStream = parts.sideFile();
    file.opcResourceSerializer = &parts;
    file.opcResourceMaterializer = &parts;
    file.set_file_mode(WT_File::Write);
    WT_TRY(file.setPageTransform(WT_Matrix2D({0.001, 0, 0, 0, 0.001, 0, 0, 0, 1}), 11, 8.5, 1));
    WT_TRY(file.open());
    WT_TRY(draw(file, font, png));
    return file.close();
}

int main(int argc, char** argv) try {
    if (argc != 4) {
        std::cerr << "usage: write_drawing FONT.ttf IMAGE.png OUTPUT.dwfx\n";
        return 2;
    }
    DWFXPackageWriter writer{DWFFile(argv[3])};
    const DWFPaper paper(11, 8.5, DWFPaper::eInches);
    auto* sheet = new DWFEPlotSection(u"Ground floor", u"sheet-1", 1, DWFSource(), DWFPaper::kWhite, &paper);
    writer.addSection(sheet);  // which owns it from now on

    PageParts parts(*sheet, {0.001, 0, 0, 0, 0, 0.001, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1});
    const WT_Result result = writePage(parts, contentOf(argv[1]), contentOf(argv[2]));
    if (result != WT_Result::Success) {
        std::cerr << "failed with result " << result << '\n';
        return 1;
    }
    parts.finish();
    writer.write(u"Example Ltd", u"write_drawing", u"1.0", u"Example Ltd", u"1.0", DWFZipFileDescriptor::eZipSmallest);
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}

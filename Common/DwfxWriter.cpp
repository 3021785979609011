/*
 * Turns a drawing into a one-sheet package. WritePackage builds the sheet, lets Layout choose a
 * grid and its place on the paper, opens the page, embeds the fonts, saves the objects and has the
 * archive written last. The order matters, since SaveObjects selects among the fonts collected
 * before it and closes the file. Two results travel side by side: the returned one tells of the
 * package, `status` of the objects, whose failure does not stop the archive.
 */
#include "Common/DwfxWriter.h"

#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "Common/FixedPage.h"
#include "Common/PageFonts.h"
#include "Common/Results.h"
#include "Common/SaveContext.h"
#include "dwf/XAML/class_factory.h"
#include "dwf/duzizu/rendition.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/XML.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwfcore/MIME.h"
#include "dwfcore/Truncate.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

// In inches.
constexpr double kPaperWidth = 11, kPaperHeight = 8.5;
constexpr double kPaper[] = {0, 0, kPaperWidth, kPaperHeight};
// Left, bottom, right, top. Opposite margins are equal, as 0.5 + 10.5 = 11, so what is centred on
// the paper is centred in here too.
constexpr double kWithinMargins[] = {0.5000000000000009, 0.4002938706968937, 10.5, 8.099706129303106};

// Of the grid, along the longer side of the drawing.
constexpr double kStepsIfWide = 6528, kStepsIfTall = 8448;

double WidestPen(Vector& vector) {
    double widest = 0;
    const auto note = [](Vector* vector, ObjectHandle object, void* user) -> int {
        const ObjectData record(vector, object);
        FLT_TRY(record.result);
        double& widest = *static_cast<double*>(user);
        widest = std::max(widest, WidthOfSavedLines(record));
        return FLT_SUCCESS;
    };
    // Layout's constructor calls this and has no result to return, so a failure leaves as an
    // exception.
    if (Vectiq_EnumObjects(&vector, note, &widest, 0) != FLT_SUCCESS) throw std::bad_alloc();
    return widest;
}

// From the drawing's units to a grid of whole numbers, and from that to the middle of the paper.
struct Layout {
    // A drawing of 200 by 100 units without wide lines gets 6528 / 200 = 32.64 steps per unit, so
    // a grid of 6528 by 3264. The width decides with 652.8 steps per inch, against about 424 for
    // the height. The drawing becomes 10 by 5 inches, with its origin at (0.5, 1.75).
    explicit Layout(Vector& vector) {
        const double width = vector.maximum.x - vector.minimum.x, height = vector.maximum.y - vector.minimum.y;
        const double steps = width > height ? kStepsIfWide : kStepsIfTall, side = std::max(width, height);
        // A side of zero makes the quotient infinite, which is not normal. The scale then stays 1
        // and the size 0, which puts the origin at (5.5, 4.25), the middle of the paper.
        const bool measurable = std::isnormal(steps / side);
        if (measurable) gridScale = steps / side;
        const double gridWidth = measurable ? width * gridScale : 0, gridHeight = measurable ? height * gridScale : 0;

        // Wide lines keep their outer halves on the paper, short of shrinking the drawing to less than half.
        const double pen = std::min(WidestPen(vector) * gridScale, steps);

        const auto [left, bottom, right, top] = kWithinMargins;
        // The tighter direction decides. The last term matters for unmeasurable extents, where the
        // first two may both be 0 and would leave a division by zero.
        inchesPerStep = 1 / std::max({(gridWidth + pen) / (right - left), (gridHeight + pen) / (top - bottom),
                                      kStepsIfWide / (right - left)});
        origin = {(kPaperWidth - gridWidth * inchesPerStep) / 2, (kPaperHeight - gridHeight * inchesPerStep) / 2};
    }

    double gridScale = 1;
    double inchesPerStep;
    WT_Point_Double origin;
};

// Paper that is called black passes for unknown, and black lines on it are shown on white. So black is a shade lighter.
RastiqColor PaperColorFor(const Vector& vector) {
    const RastiqColor background = Vectiq_GetBackgroundColor(&vector);
    return background == 0 ? 0x010101 : background;
}

std::unique_ptr<DWFSection> NewSheet(RastiqColor background) {
    const DWFPaper paper(kPaperWidth, kPaperHeight, DWFPaper::eInches, SwapRedAndBlue(background), kPaper);
    const DWFSource source(u"XPSTest.cpp", u"DWFPackaging Samples", {});
    return std::make_unique<DWFEPlotSection>(u"Page 1", u"Page1", 1.0, source, 0xFF00FF, &paper);
}

WT_Result OpenPage(WT_XAML_File& file, OpcHelper& parts, const Layout& layout) {
    const double s = layout.inchesPerStep;
    const auto [x, y] = layout.origin;
    // Rows of four, with the translation in the last. It has to state the same mapping as the 3 by
    // 3 matrix given to the file below.
    const double transform[] = {s, 0, 0, 0, 0, s, 0, 0, 0, 0, 1, 0, x, y, 0, 1};
    auto page = std::make_unique<DWFGraphicResource>(u"XPSTest", DWFXML::Role::Graphics2D, DWFXXML::kFixedPageMIME,
                                                     u"Rovuzoda, Inc.", u"XPSTest Sample");
    page->configureGraphic(transform, kWithinMargins);
    file.xamlOutputStream = parts.AddResource(std::move(page));

    auto sideFile = std::make_unique<DWFResource>(u"W2X Resource", DWFXML::Role::GraphicsExtension2D, DWFMIME::kXML);
    parts.RelatePageTo(*sideFile);
    file.w2xOutputStream = parts.AddResource(std::move(sideFile));

    // The file holds plain pointers to `parts`, which WritePackage declares ahead of the file and
    // so destroys after it.
    file.opcResourceSerializer = &parts;
    file.opcResourceMaterializer = &parts;
    file.set_file_mode(WT_File::Write);
    WT_TRY(file.setPageTransform(WT_Matrix2D({s, 0, 0, 0, s, 0, x, y, 1}), kPaperWidth, kPaperHeight, 1));
    WT_TRY(file.open());
    file.wanted_rendition().color().set(WT_Color_RGBA(0, 0, 0));
    return WT_Result::Success;
}

int SaveObjects(Vector& vector, WT_XAML_File& file, const PageFonts& fonts, double scale) {
    WT_XAML_Class_Factory factory;
    SaveContext context(vector, scale, file, factory);
    context.statesRoundEnds = true;
    context.paperColor = PaperColorFor(vector);
    context.adjustFont = [&](const ObjectRecord& text, WT_Rendition& wanted) {
        fonts.Select(text, wanted);
        const double em = std::abs(text.textHeight) / CellHeightInEms(text.font);
        // Rounds to whole grid steps. A text height of 2.4 in a font whose cell is 1.2 ems gives
        // an em of 2; at a scale of 32.64 that is 65.28, which becomes 65.
        wanted.font().height().set(DWFCore::trunc_i32(em * scale + 0.5));
    };
    int status = context.SaveLayers();
    KeepFirstFailure(status, ResultCode(file.close()));
    return status;
}

// The path is examined after the failure: a writable file there is taken to mean that opening
// worked and writing did not. Exceptions of other types pass through to the caller.
int WriteArchive(DWFXPackageWriter& writer, const char16_t* fileName) try {
    writer.write(u"Rovuzoda", u"SimpleXPSWriter.cpp", {}, u"Rovuzoda", u"7.6.0.62", DWFZipFileDescriptor::eZipSmallest);
    return FLT_SUCCESS;
} catch (const DWFIOException&) {
    const std::string path = unicode::to_utf8(fileName);
    const bool wasCreated = access(path.c_str(), W_OK) == 0 && !std::filesystem::is_directory(path);
    return wasCreated ? FLT_WRITE_FAILED : FLT_OPEN_FAILED;
}

// `status` takes the failure of an object, which leaves the package worth having.
int WritePackage(Vector& vector, const char16_t* fileName, int& status) {
    // The sheet stays ours, since a writer that fails to add it may or may not have taken it.
    DWFCore::DWFHeldPtr<DWFSection> owner;
    DWFSection* const sheet = NewSheet(PaperColorFor(vector)).release();
    DWFCore::adopt(sheet, [&] { owner.reset(sheet, true); });
    DWFXPackageWriter writer{DWFFile(fileName)};
    writer.addSection(sheet);

    const Layout layout(vector);
    OpcHelper parts(*sheet);
    PageFonts fonts;
    WT_XAML_File file;
    FLT_TRY(ResultCode(OpenPage(file, parts, layout)));
    FLT_TRY(fonts.Collect(vector));
    FLT_TRY(fonts.Embed(parts, file));
    status = SaveObjects(vector, file, fonts, layout.gridScale);
    parts.Finish();
    return WriteArchive(writer, fileName);
}

bool IsPlainFileName(std::u16string_view name) { return name.find_first_of(u"\\/:") == name.npos; }

int CopyThroughKernel(const std::string& source, const char16_t* destination) {
    std::ifstream input(source, std::ios::binary);
    if (!input) return FLT_OPEN_FAILED;
    KernelFile output;
    if (!output.create(destination)) return FLT_CREATE_FAILED;
    // The read that meets the end of the input fails, yet gcount still counts its bytes, and they
    // are written: 25,000 bytes go as 10,240, 10,240 and 4,520.
    for (char block[10'240]; input.read(block, sizeof block).gcount() > 0;) {
        if (!output.write(block, input.gcount())) return FLT_WRITE_FAILED;
    }
    return input.bad() ? FLT_WRITE_FAILED : output.close();
}

int WriteThroughTemporaryFile(Vector& vector, const char16_t* fileName, int& status) {
    char16_t name[RASTIQ_TEMP_NAME_LENGTH];
    FLT_TRY(Rastiq_MakeTempFileName(name, u"dwf"));
    const std::string path = unicode::to_utf8(name);
    // Removes the temporary file on every return and on an exception. It points into `path`, which
    // therefore has to be declared before it.
    const std::unique_ptr<const char, int (*)(const char*)> remover(path.c_str(), unlink);
    FLT_TRY(WritePackage(vector, name, status));
    return CopyThroughKernel(path, fileName);
}

}  // namespace

int WriteDwfxPackage(Vector& drawing, const char16_t* fileName) {
    int status = FLT_SUCCESS;
    const int written =
        (IsPlainFileName(fileName) ? WriteThroughTemporaryFile : WritePackage)(drawing, fileName, status);
    // A failure of an object came first, so it outranks one of the archive or the copy.
    KeepFirstFailure(status, written);
    return status;
}

}  // namespace dwffilter

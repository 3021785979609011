#include "Common/FixedPage.h"

#include "Common/DrawingActions.h"
#include "Common/Results.h"
#include "dwf/XAML/file.h"
#include "dwf/duzizu/drawables/image.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/dwfx/reader/XML.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwfcore/Budget.h"
#include "dwfcore/BufferStream.h"
#include "platform/text/unicode.h"

namespace dwffilter {

using namespace DWFPackaging;

namespace {

using Stream = std::unique_ptr<DWFInputStream>;

// For a Canvas, "part?canvas", the whole part. It never delivers more than it says is available. Null when it cannot be
// read; the filter has no password for a protected one.
Stream PartBehind(const DWFResource& resource) {
    if (resource.isProtected()) return nullptr;
    const std::u16string_view href = resource.href().view();
    Stream part = resource.packageReader()->extract(href.substr(0, href.find(u'?')));
    // Data that inflates to nothing takes time too, and is paid from the archive's budget.
    if (!part || !part->budget()) return nullptr;
    return part->budget()->take(0) >= 0 ? std::move(part) : DWFCore::refused(Stream());
}

// A Canvas comes out of memory, but what its reader builds has to be paid from the archive's budget all the same.
class BudgetedStream : public DWFCore::DWFBufferInputStream {
public:
    BudgetedStream(DWFInputStream* source, std::shared_ptr<DWFCore::Budget> budget)
        : DWFBufferInputStream(source, true), m_budget(std::move(budget)) {}

    std::shared_ptr<DWFCore::Budget> budget() const override { return m_budget; }

private:
    std::shared_ptr<DWFCore::Budget> m_budget;
};

Stream CanvasOf(DWFResource& page, std::shared_ptr<DWFCore::Budget> budget) {
    Stream canvas = page.getInputStream();
    return canvas ? DWFCore::makeOver<BudgetedStream>(std::move(canvas), std::move(budget)) : nullptr;
}

int OpenMarkup(LoadContext& context, DWFResource& resource, Stream& stream, bool isHeld = false) {
    stream = PartBehind(resource);
    if (stream) context.allowance.shareWith(stream->budget(), context.vector);
    if (stream && isHeld) stream = CanvasOf(resource, stream->budget());
    FLT_TRY(context.allowance.admitMarkup(context.vector, stream ? stream->available() : 0));
    return stream ? FLT_SUCCESS : FLT_READ_FAILED;
}

// A page is read as it stands. One that is asked for again has several graphics or sheets, and the package takes them
// all out at once. From then on, as long as it surely holds them, each costs no more than its own markup.
int OpenPage(LoadContext& context, DWFResource& page, WT_XAML_File& file) {
    const std::u16string_view href = page.href().view();
    const size_t mark = href.find(u'?');
    const std::u16string part(href.substr(0, mark));
    const bool isHeld = context.pageHeld == part;
    FLT_TRY(OpenMarkup(context, page, file.xamlInputStream, isHeld));
    if (isHeld || mark == href.npos) return FLT_SUCCESS;
    if (context.pagesRead.insert(part).second) {
        file.canvasName = unicode::to_utf8(href.substr(mark + 1));
        return FLT_SUCCESS;
    }
    file.xamlInputStream = CanvasOf(page, file.xamlInputStream->budget());
    context.pageHeld = part;
    return file.xamlInputStream ? FLT_SUCCESS : FLT_READ_FAILED;
}

// Opens the parts that a page names: resources of its own section.
class Access : public WT_OpcResourceMaterializer {
public:
    Access(DWFSection& section, const DWFResource& page, LoadContext& context)
        : m_section(section), m_documents{&page}, m_context(context) {
        // The side file repeats the names of the dictionary, which may lie elsewhere together with its images.
        const auto dictionaries = section.findResourcesByRole(DWFXML::Role::GraphicsDictionary2D);
        if (dictionaries->valid()) m_documents.push_back(dictionaries->get());
    }

    WT_Result getPartInputStream(const DWFString& uri, Stream& stream) override {
        Allowance& allowance = m_context.allowance;
        if (!allowance.admitPart(searchBytes())) return WT_Result::Out_Of_Memory;
        Stream part;
        WT_TRY(open(uri, part));
        if (!allowance.admitPart(part->available())) return WT_Result::Out_Of_Memory;
        stream = std::move(part);
        return WT_Result::Success;
    }

    // The page pays for it, so that images cannot use up what the areas need.
    WT_Result getDictionaryInputStream(const DWFString& uri, Stream& stream) override {
        if (m_context.allowance.admitMarkup(m_context.vector, searchBytes()) != FLT_SUCCESS)
            return WT_Result::Out_Of_Memory;
        return open(uri, stream);
    }

private:
    // A search is paid for too, whatever it finds.
    uint64_t searchBytes() const { return m_documents.front()->href().bytes() + m_documents.back()->href().bytes(); }

    WT_Result open(const DWFString& uri, Stream& stream) const try {
        DWFResource* const resource = find(uri);
        if (!resource) return WT_Result::Named_View_Not_Found;
        stream = PartBehind(*resource);
        return stream ? WT_Result::Success : WT_Result::Internal_Error;
    } catch (const DWFCore::DWFException&) {
        return WT_Result::Internal_Error;
    }

    DWFResource* find(const DWFString& uri) const {
        for (const DWFResource* document : m_documents) {
            std::u16string_view name = uri.view();
            if (DWFResource* const resource = findNamedPart(m_section, *document, name)) return resource;
        }
        return nullptr;
    }

    const DWFSection& m_section;
    std::vector<const DWFResource*> m_documents;  // in whose folders its names are looked for
    LoadContext& m_context;
};

DWFResource* SideFileOf(const DWFResource& page, const DWFSection& section) {
    const char16_t* const type = DWFXXML::getRelationship(DWFXML::Role::GraphicsExtension2D);
    for (const DWFResourceRelationship* relationship : page.relationships()) {
        if (DWFXXML::sameType(relationship->type(), type))
            return section.findResourceByObjectID(relationship->resourceID());
    }
    return nullptr;
}

// False for a transform that the file refuses, which leaves it its default one.
bool SetPageTransform(WT_XAML_File& file, const DWFResource& page, const DWFPaper& paper) {
    constexpr double kInchesPerMillimeter = 0.03937;
    const auto* graphic = dynamic_cast<const DWFGraphicResource*>(&page);
    if (!graphic) return false;
    const DWFGraphicResource::Matrix& m = graphic->transform();
    return file.setPageTransform(WT_Matrix2D({m[0], m[1], 0, m[4], m[5], 0, m[12], m[13], 1}), paper.width(),
                                 paper.height(), paper.units() == DWFPaper::eMillimeters ? kInchesPerMillimeter : 1) ==
           WT_Result::Success;
}

// The host's decoder tells the formats apart by itself.
WT_Result AsPlainImage(WT_PNG_Group4_Image& image, WT_File& file) {
    const WT_Logical_Point min = image.min_corner(), max = image.max_corner();
    WT_Image plain(image.rows(), image.columns(), image.format(), image.identifier(), nullptr, image.data_size(),
                   image.data(), &min, &max, false);
    return file.image_callback(plain, file);
}

int ReadObjects(WT_XAML_File& file, LoadContext& context, ImageDecodeFunction decodeImage) {
    InstallDrawingActions(file, decodeImage);
    file.png_group4_image_callback = AsPlainImage;
    file.context = &context;
    file.set_file_mode(WT_File::Read);

    context.status = FLT_SUCCESS;
    context.url.reset();
    context.linked = nullptr;
    context.penStyle = VECTIQ_PEN_SOLID;
    context.penWeight = 1;
    WT_Result result = file.open();
    while (result == WT_Result::Success && context.status == FLT_SUCCESS) result = file.read_and_dispatch_next();
    return context.status == FLT_SUCCESS ? ResultCode(result) : context.status;
}

}  // namespace

int LoadFixedPage(LoadContext& context, DWFSection& section, DWFResource& page, ImageDecodeFunction decodeImage) {
    Access access(section, page, context);
    WT_XAML_File file;
    file.opcResourceMaterializer = &access;
    file.sharedWork = context.allowance.sharedWork();
    FLT_TRY(OpenPage(context, page, file));
    DWFResource* const sideFile = SideFileOf(page, section);
    int result = sideFile ? OpenMarkup(context, *sideFile, file.w2xInputStream) : FLT_SUCCESS;

    const auto* sheet = dynamic_cast<const DWFEPlotSection*>(&section);
    const DWFPaper* paper = sheet ? sheet->paper() : nullptr;
    if (paper && SetPageTransform(file, page, *paper)) context.toPaper = file.page_transform().to_paper();
    FLT_TRY(Vectiq_SetBackgroundColor(context.vector, SwapRedAndBlue(paper ? paper->color() : DWFPaper::kWhite)));

    KeepFirstFailure(result, ReadObjects(file, context, decodeImage));
    return result;
}

}  // namespace dwffilter

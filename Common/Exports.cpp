/*
 * Gives the host its entry points, which check the pointers of a request and then run the matching
 * function under a guard that turns its outcome into a result code. Information and loading share
 * the VectorPair in the host's FilterData: Info leaves the converted drawing there, Load paints
 * from it without reading the file again, and fltFreeData releases it. Saving measures the objects
 * before it hands them to a writer, and the reading of properties counts the items before it asks
 * the host for room.
 */
#include "Common/Conversion.h"
#include "Common/DwfWriter.h"
#include "Common/DwfxWriter.h"
#include "Common/Metadata.h"
#include "Common/Raster.h"
#include "Common/Results.h"
#include "Common/dwffilter.h"
#include "dwfcore/Refusal.h"
#include "dwfcore/StringPool.h"

// Describe fills the extended fields from this size on. Were the whole record smaller, a host that
// states its full size would get the basic fields alone.
static_assert(sizeof(FileInfoRecord) >= FLT_EXTENDED_INFO_SIZE);

namespace dwffilter {
namespace {

// ---- Vector pairs ----

void FreeVectorPair(VectorPair* pair) {
    const Here where = Here::current();
    // A vector that belongs to the host has `owned` at 0 and stays. The vector goes before the
    // block that holds its pointer.
    if (pair->owned) FreeVector{{where}}(pair->vector);
    Rastiq_FreeHostMemory(pair, where.line(), where.file_name());
}

using OwnedPair = std::unique_ptr<VectorPair, decltype([](VectorPair* pair) { FreeVectorPair(pair); })>;

// Without a vector of the host, the pair gets one of its own.
OwnedPair NewVectorPair(Vector* hostVector, Here where = Here::current()) {
    // The pair may pass to the host and come back through fltFreeData, so it lives in the host's
    // memory, to which FreeVectorPair returns it.
    void* block = Rastiq_AllocHostMemory(1, sizeof(VectorPair), where.line(), where.file_name());
    if (!block) throw std::bad_alloc();
    OwnedPair pair(static_cast<VectorPair*>(block));
    *pair = hostVector ? VectorPair{hostVector, 0} : VectorPair{NewVector(where).release(), 1};
    return pair;
}

VectorPair* PairIn(const FilterData* data) { return data ? data->pair : nullptr; }

// ---- Information ----

int Describe(const InfoRequest& request, const LoadContext& context) {
    FileInfoRecord& info = *request.info;
    // The host states how long its record is. Extended fields written into a shorter one would
    // land beyond its end.
    const bool extended = info.size >= FLT_EXTENDED_INFO_SIZE;
    SizeOptions size = extended ? request.extended : request.basic;
    if (size.width <= 0) size.width = 640;
    if (size.height <= 0) size.height = 480;
    if (extended) {
        info.vectorFlags[0] = 1;
        info.vectorFlags[1] = 0x40;
        info.minimum = context.vector->minimum;
        info.maximum = context.vector->maximum;
        info.units = context.unitsCode;
        info.sheetCount = context.sheetCount;
        if (request.hasBackground) Vectiq_SetBackgroundColor(context.vector, request.background);
    }
    if (size.fitMode != FLT_FIT_NONE) {
        FLT_TRY(Vectiq_GetImageSize(context.vector, size.fitMode, &size.width, &size.height));
    }

    info.format = context.kind == FileKind::Dwfx ? FLT_FORMAT_DWFX : FLT_FORMAT_DWF;
    info.hostFlags[0] = info.hostFlags[1] = 1;
    info.width = size.width;
    info.height = size.height;
    info.xResolution = request.pageOptions->xResolution;
    info.yResolution = request.pageOptions->yResolution;
    info.bitsPerPixel = extended && request.bitsPerPixel > 0 ? request.bitsPerPixel : 24;
    // Rows are padded to whole 32-bit units: 101 pixels of 24 bits are 2424 bits, or 303 bytes,
    // and take 304. The cast comes first so that the product is formed in 64 bits.
    const uint64_t lineBytes = (uint64_t(info.bitsPerPixel) * info.width + 31) / 32 * 4;
    info.imageBytes = lineBytes * info.height;
    return FLT_SUCCESS;
}

int Info(const InfoRequest& request) {
    LoadContext context(request.fileName);
    if (context.kind == FileKind::Unknown) return FLT_BAD_FORMAT;
    FLT_TRY(context.open(request.pageOptions->page));
    if (context.kind == FileKind::Dwf6) {
        // The host counts pages from 1, the context from 0.
        request.info->pageCount = context.pageCount();
        request.info->page = request.pageOptions->page = context.pageIndex + 1;
    }

    OwnedPair newPair = PairIn(request.filterData) ? nullptr : NewVectorPair(request.vector);
    Vector* vector = (newPair ? newPair.get() : request.filterData->pair)->vector;
    if (!vector) return FLT_MISSING_DATA;
    int result = ConvertW2dToVector(context, vector, request.decodeImage);
    if (result == FLT_SUCCESS) result = Describe(request, context);
    if (request.info->width < 2 || request.info->height < 2) return FLT_BAD_FORMAT;

    // The pair is handed over last, so a failed call leaves the host's FilterData without one. A
    // pair that is not handed over is freed on return, together with its vector if it owns that.
    if (result == FLT_SUCCESS && newPair && request.filterData) request.filterData->pair = newPair.release();
    return result;
}

// ---- Loading ----

// Ends with the context, so that the host has its own file routines again when the rows arrive.
int ReadInto(const LoadRequest& request, OwnedVector& ownVector) {
    LoadContext context(request.fileName);
    if (context.kind == FileKind::Unknown) return FLT_BAD_FORMAT;
    if (request.mode == FLT_LOAD_INTO_FILTER) ownVector = NewVector();
    Vector* vector = ownVector ? ownVector.get() : request.vector;
    if (!vector) return FLT_MISSING_DATA;

    FLT_TRY(context.open(request.pageOptions->page));
    FLT_TRY(ConvertW2dToVector(context, vector, request.decodeImage));
    // Comes after the conversion because LoadFixedPage sets the paper's colour, which would
    // replace the one the host asks for.
    return request.hasBackground ? Vectiq_SetBackgroundColor(vector, request.background) : FLT_SUCCESS;
}

int PaintAndDeliver(const LoadRequest& request, Vector* vector) {
    // Without a bitmap the host wants no rows, and the filled vector is the whole result.
    if (!request.bitmap) return FLT_SUCCESS;
    if (!vector || !request.rowCallback) return FLT_MISSING_DATA;
    Bitmap picture;
    FLT_TRY(PaintVector(request, vector, picture));
    return DeliverRows(request, picture);
}

int Load(const LoadRequest& request) {
    if (request.mode != FLT_LOAD_INTO_FILTER && request.mode != FLT_LOAD_INTO_VECTOR) return FLT_BAD_FORMAT;
    // A pair from an earlier call stands for the file, so not even a file name is needed. Loading
    // into a vector then has nothing left to do.
    if (const VectorPair* pair = PairIn(request.filterData)) {
        return request.mode == FLT_LOAD_INTO_FILTER ? PaintAndDeliver(request, pair->vector) : FLT_SUCCESS;
    }
    if (!request.fileName) return FLT_MISSING_DATA;
    OwnedVector ownVector;
    FLT_TRY(ReadInto(request, ownVector));
    return PaintAndDeliver(request, ownVector ? ownVector.get() : request.vector);
}

// ---- Saving ----

int Save(const SaveRequest& request) {
    if (request.dataKind != FLT_DATA_VECTOR) return FLT_BAD_FORMAT;
    if (!request.vector || !request.fileName) return FLT_MISSING_DATA;
    if (request.format != FLT_FORMAT_DWF && request.format != FLT_FORMAT_DWFX) return FLT_SUCCESS;

    // The extents have to be those of the objects, and the caller's are not ours to change.
    // The objects are only read, so a copy of the record will do.
    Vector measured = *request.vector;
    // Reads the host's vector but writes to the copy, which thus meets what both writers require
    // of the extents.
    FLT_TRY(Vectiq_MeasureObjects(request.vector, &measured.minimum, &measured.maximum));
    return (request.format == FLT_FORMAT_DWF ? WriteDwfFile : WriteDwfxPackage)(measured, request.fileName);
}

// ---- Document properties ----

int ReadItems(const MetadataRequest& request) {
    MetadataRecord record{};
    FLT_TRY(ReadPackageMetadata(request.fileName, record));
    const int32_t count = CountMetadataItems(record);
    // A file without properties succeeds before the list is looked at, so the host may leave it
    // out in that case.
    if (count == 0) return FLT_SUCCESS;
    if (!request.list || !request.makeRoom) return FLT_MISSING_DATA;
    FLT_TRY(request.makeRoom(request.list, count));
    if (!request.list->items) return FLT_MISSING_DATA;
    WriteMetadataItems(*request.list, record);
    return FLT_SUCCESS;
}

// No property outlives a call, so the texts of one file need not stay while the host goes on to the next. Whatever
// becomes of a file that has met a limit, its host hears that it would take too much.
template <class Request>
int GuardedReading(int (&read)(const Request&), const Request& request) {
    // Stands outside the guarded call, so it can still be asked once an exception has become a
    // result.
    const DWFCore::RefusalWatch watch;
    const int result = Guarded([&] {
        const DWFCore::DWFStringPool::Session session;
        return read(request);
    });
    // A refusal counts only together with a failure; a file that was read in spite of one keeps
    // its success.
    return result != FLT_SUCCESS && watch.refused() ? FLT_NO_MEMORY : result;
}

}  // namespace
}  // namespace dwffilter

using namespace dwffilter;

int32_t fltInfo(InfoRequest* request) {
    if (!request || !request->fileName || !request->info || !request->pageOptions) return FLT_MISSING_DATA;
    return GuardedReading(Info, *request);
}

int32_t fltLoad(LoadRequest* request) {
    // The file name is left to Load, which can do without it when there is a pair.
    if (!request || !request->pageOptions) return FLT_MISSING_DATA;
    return GuardedReading(Load, *request);
}

int32_t fltSave(SaveRequest* request) {
    if (!request) return FLT_MISSING_DATA;
    return Guarded([&] {
        const DWFCore::DWFStringPool::Session session;
        return Save(*request);
    });
}

int32_t fltReadFileMetaDataItems(MetadataRequest* request) {
    if (!request || !request->fileName) return FLT_MISSING_DATA;
    return GuardedReading(ReadItems, *request);
}

int32_t fltFreeData(VectorPair* pair, int32_t flags) {
    // Nonzero flags free nothing and still succeed. The host's FilterData is not touched here, so
    // its pointer to a freed pair must not be used again.
    if (pair && flags == 0) FreeVectorPair(pair);
    return FLT_SUCCESS;
}

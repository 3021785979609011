#pragma once

// The state of one reading call: its input, and what the W2D actions keep from one object to the next.
// All that it holds is given back when it dies.

#include <optional>
#include <string>

#include "Common/Allowance.h"
#include "Common/Ground.h"
#include "Common/PageTable.h"
#include "Common/Redirection.h"
#include "Common/Sniff.h"
#include "dwf/duzizu/file.h"
#include "dwf/duzizu/matrix.h"
#include "dwf/duzizu/navigation/url.h"
#include "dwfcore/Hash.h"
#include "dwfcore/Refusal.h"

namespace dwffilter {

struct MetadataRecord;

// Which layer of the vector each W2D layer number stands for.
struct LayerTable {
    DWFCore::HashMap<uint16_t, LayerHandle> byNumber;
    LayerHandle newest{};
    LayerHandle current{};
    // The layer that the vector starts with, while it exists and has no number.
    std::optional<LayerHandle> initial;
};

struct LoadContext {
    // Sniffs the file.
    explicit LoadContext(const char16_t* name) : kind(SniffDwfHeader(name)), fileName(name) {}

    // Makes the input ready for the W2D stream actions, and a DWFx package for being opened by `fileName`.
    // `pageNumber` counts from 1, and is brought into the range of a DWF 6 package.
    int open(int32_t pageNumber);
    // At least 1. REQUIRES: a DWF 6 package is open.
    int32_t pageCount() const;
    // False for a package without pages.
    bool hasStream() const { return !pageTable || pageStream; }

    const DWFCore::RefusalWatch watch;
    const FileKind kind;
    std::u16string fileName;  // of the temporary copy, once there is one
    TempCopyRecord tempCopy;
    IoRedirectRecord io;
    KernelFile file;
    std::unique_ptr<PageTable> pageTable;
    int32_t pageIndex = 0;
    std::optional<PageStream> pageStream;
    std::optional<PageTransform> pageTransform;
    const DWFPackaging::DWFPaper* paper = nullptr;  // of a DWF 6 page; null without one
    bool pageIsRefused = false;

    Vector* vector = nullptr;
    int status = FLT_SUCCESS;  // else what stopped the drawing
    bool drawn = false;        // a line or polygon has been added
    bool hasBackground = false;
    Ground ground;
    int32_t unitsCode = -1;
    int32_t sheetCount = 0;                      // of a package
    DWFCore::HashSet<std::u16string> pagesRead;  // the parts of a package that hold graphics
    std::u16string pageHeld;                     // the one that the package has taken apart last
    // Of the package's resource that is being read.
    ObjectHandle firstObject = nullptr;  // once there is one
    std::optional<WT_Matrix2D> toPaper;  // from the units in which it is drawn, if its package tells that
    Allowance allowance;
    ReusedBuffer<Point3> points;
    LayerTable layers;
    DWFCore::HashMap<uint64_t, ObjectHandle> images;  // the first of each, by the hash of its data
    std::optional<WT_URL_Item> url;
    ObjectHandle linked = nullptr;  // an object that has that link, once there is one
    int32_t penStyle = VECTIQ_PEN_SOLID;
    int32_t penWeight = 1;

    MetadataRecord* metadata = nullptr;
};

// Null when the file has none. A file that needs its stream user data for itself carries it as its `context`.
inline LoadContext* ContextOf(const WT_File& file) {
    void* userData = file.stream_user_data();
    return static_cast<LoadContext*>(userData ? userData : file.context);
}

}  // namespace dwffilter

#include "Common/Model.h"

#include "Common/ModelHandlers.h"
#include "Common/limits.h"
#include "dwf/package/GraphicResource.h"
#include "dwf/w3dtk/toolkit.h"
#include "dwfcore/Budget.h"

namespace dwffilter {
namespace {

// A stream that is newer than the toolkit is read as far as it goes.
TK_Status Parse(BStreamFileToolkit& toolkit, std::span<const char> bytes) {
    while (true) {
        const TK_Status status = toolkit.ParseStreamBuffer(bytes.data(), int(bytes.size()));
        if (status != TK_VersionTooNew) return status;
        bytes = bytes.last(toolkit.GetUnconsumed());
    }
}

// Whether the stream is sound. Its last Termination may be missing.
bool ParseAll(BStreamFileToolkit& toolkit, DWFCore::DWFInputStream& stream) {
    char block[16 * 1024];
    while (const size_t count = stream.read(block, sizeof block)) {
        const TK_Status status = Parse(toolkit, {block, count});
        if (status != TK_NeedMoreData) return status == TK_Done;
    }
    return toolkit.IsBetweenOpcodes() && !toolkit.accumulator.IsDecompressing();
}

// Null when the bytes cannot be had. The filter has no password, and a model is a whole part, never "part?canvas".
NoticedPtr<DWFCore::DWFInputStream> Open(DWFPackaging::DWFResource& resource) {
    if (resource.isProtected() || resource.href().findFirst(u'?') >= 0) return nullptr;
    auto stream = Noticed(resource.getInputStream());
    // Data that inflates to nothing never reaches the toolkit, and is paid from the archive's budget.
    const auto budget = stream ? stream->budget() : nullptr;
    return budget && budget->take(0) < 0 ? DWFCore::refused(nullptr) : std::move(stream);
}

// Pays for the toolkit's work, also when the package throws in the middle of the stream.
struct MeteredToolkit : BStreamFileToolkit {
    explicit MeteredToolkit(LoadContext& context) : allowance(context.allowance) {
        options.work_limit = allowance.modelWorkLeft();
        options.memory_limit = allowance.memoryLeft(context.vector);
    }
    ~MeteredToolkit() override { allowance.spendModelWork(limits::kModelStreamWork + state.work); }

    Allowance& allowance;
};

}  // namespace

int LoadModel(LoadContext& context, DWFPackaging::DWFResource& resource) {
    if (!dynamic_cast<DWFPackaging::DWFGraphicResource*>(&resource)) return FLT_SUCCESS;
    FLT_TRY(context.allowance.check(context.vector));
    const auto stream = Open(resource);
    if (stream) context.allowance.shareWith(stream->budget(), context.vector);
    W3dDrawState drawState{context};
    MeteredToolkit toolkit(context);
    toolkit.options.decompress_images = false;
    InstallModelHandlers(toolkit, drawState);

    const bool sound = stream && ParseAll(toolkit, *stream) && toolkit.state.header_seen;
    if (toolkit.state.out_of_memory || toolkit.state.over_limit) return FLT_NO_MEMORY;
    return sound ? FLT_SUCCESS : FLT_READ_FAILED;
}

}  // namespace dwffilter

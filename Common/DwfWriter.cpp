#include "Common/DwfWriter.h"

#include <algorithm>

#include "Common/Results.h"
#include "Common/SaveContext.h"
#include "Common/W2dStream.h"
#include "dwf/duzizu/w2d_class_factory.h"
#include "dwfcore/Override.h"

namespace dwffilter {
namespace {

constexpr std::string_view kHeader = "(DWF V00.55)";
constexpr int32_t kHeaderVersion = 55;
constexpr std::string_view kTrailer = "(EndOfDWF)";

// The longer side of the drawing fills a grid on which each step between two points has a 16-bit form.
double GridScale(const Vector& vector) {
    const double side = std::max(vector.maximum.x - vector.minimum.x, vector.maximum.y - vector.minimum.y);
    return side > 0 ? 32000 / side : 1;
}

WT_Result WriteBytes(KernelFile& output, std::string_view bytes) {
    return output.write(bytes.data(), bytes.size()) ? WT_Result::Success : WT_Result::Write_Failed;
}

WT_Result SaveStreamWrite(WT_File& file, size_t count, const void* bytes) {
    auto* output = static_cast<KernelFile*>(file.stream_user_data());
    if (!output) return WT_Result::Internal_Error;
    return WriteBytes(*output, {static_cast<const char*>(bytes), count});
}

// The file stays at its own target version, since at 55 it would add a directory. Its header is dropped and ours put
// in its place at once: going back to it later would not work on a pipe.
WT_Result Open(WT_File& file, KernelFile& output) {
    file.set_filename("file.dwf");
    file.stream_open_callback = file.stream_close_callback = W2dStreamNoop;
    file.stream_write_callback = [](WT_File&, size_t, const void*) { return WT_Result(); };
    file.set_file_mode(WT_File::Write);
    file.set_stream_user_data(&output);
    WT_TRY(file.open());
    WT_TRY(file.flush());
    file.stream_write_callback = SaveStreamWrite;
    file.options.allow_data_compression = true;
    return WriteBytes(output, kHeader);
}

// Later versions leave the background to the package, and would write none.
WT_Result SaveBackground(SaveContext& context, WT_File& file) {
    const DWFCore::Override version(file.options.target_version, kHeaderVersion);
    return context.SaveBackground();
}

int WriteStream(Vector& vector, KernelFile& output) {
    WT_File file;
    FLT_TRY(ResultCode(Open(file, output)));
    WT_W2D_Class_Factory factory;
    SaveContext context(vector, GridScale(vector), file, factory);
    int status = ResultCode(SaveBackground(context, file));
    KeepFirstFailure(status, context.SaveLayers());
    KeepFirstFailure(status, ResultCode(file.close()));
    KeepFirstFailure(status, ResultCode(WriteBytes(output, kTrailer)));
    return status;
}

}  // namespace

int WriteDwfFile(Vector& drawing, const char16_t* fileName) {
    KernelFile output;
    if (!output.create(fileName)) return FLT_OPEN_FAILED;
    int status = WriteStream(drawing, output);
    KeepFirstFailure(status, output.close());
    return status;
}

}  // namespace dwffilter

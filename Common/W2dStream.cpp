#include "Common/W2dStream.h"

#include "Common/Results.h"

namespace dwffilter {
namespace {

WT_Result W2dStreamRead(WT_File& file, size_t wanted, size_t& count, void* buffer) {
    LoadContext* context = ContextOf(file);
    if (!context) return WT_Result::Internal_Error;
    count = context->pageStream ? context->pageStream->read(buffer, wanted) : context->file.read(buffer, wanted);
    if (!context->pageStream) context->allowance.earn(count);
    return count > 0 ? WT_Result::Success : WT_Result::Read_Failed;
}

// The reader only ever skips ahead. A skip past the end shows in the next read.
WT_Result W2dStreamSeek(WT_File& file, int64_t distance, int64_t& moved) {
    LoadContext* context = ContextOf(file);
    if (!context || distance < 0) return WT_Result::Internal_Error;
    if (context->pageStream) {
        context->pageStream->skip(distance);
    } else if (!context->file.seek(distance, RASTIQ_SEEK_CURRENT)) {
        return WT_Result::Read_Failed;
    }
    moved = distance;
    return WT_Result::Success;
}

// The reader and the vector have one memory between them, but each keeps its own account.
class SharedMemory {
public:
    SharedMemory(w2d::Budget& budget, LoadContext& context) : m_budget(budget), m_context(context) {}

    // Before each opcode. An operand stands in memory twice while it grows, so the reader gets half of what is left.
    void settle() {
        const size_t left = m_budget.left();
        m_context.allowance.setStreamMemory(w2d::limits::kept_bytes - m_withheld - left);
        const uint64_t granted = m_context.allowance.memoryLeft(m_context.vector) / 2 + w2d::limits::text_bytes;
        if (left > granted && m_budget.keep(left - granted) == WT_Result::Success) m_withheld += left - m_budget.left();
    }

private:
    w2d::Budget& m_budget;
    LoadContext& m_context;
    size_t m_withheld = 0;
};

}  // namespace

int ReadW2dStream(WT_File& file, LoadContext& context) {
    if (!context.hasStream()) return FLT_SUCCESS;
    file.set_filename("file.dwf");
    file.stream_open_callback = file.stream_close_callback = W2dStreamNoop;
    file.stream_read_callback = W2dStreamRead;
    file.stream_seek_callback = W2dStreamSeek;
    file.set_file_mode(WT_File::Read);
    file.set_stream_user_data(&context);
    if (context.pageStream) {
        file.options.stored_bytes = context.allowance.fileBytes();
        context.allowance.shareWith(context.pageStream->budget(), context.vector);
    }

    WT_Result result = file.open();
    SharedMemory memory(file.budget, context);
    while (result == WT_Result::Success && context.status == FLT_SUCCESS) {
        memory.settle();
        result = file.read_and_dispatch_next();
    }
    const int code = context.status == FLT_SUCCESS ? ResultCode(result) : context.status;
    // The rest of a page that has asked for too much may be a gigabyte.
    if (code != FLT_NO_MEMORY && context.pageStream && !context.pageStream->finish())
        throw DWFCore::DWFIOException(u"The page is damaged");
    return code;
}

}  // namespace dwffilter

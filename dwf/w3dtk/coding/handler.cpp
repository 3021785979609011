/*
 * Drives a handler's one list of fields in both directions. `Read` can be called again when more
 * input has come: the stage tells a fresh start from a resumption, and the progress carries the
 * journal over to a new Coder, which replays it. `Write` runs the list once, between the opcode
 * and the tags. Interruptions and failed allocations become statuses on the way out of both.
 */
#include "dwf/w3dtk/coding/handler.h"

#include <cstdio>
#include <cstring>
#include <utility>

namespace w3d {
namespace {

constexpr int stage_complete = -1;
constexpr int stage_under_way = 1;

template <class Steps>
TK_Status status_of(BStreamFileToolkit& toolkit, Steps steps) {
    try {
        return steps();
    } catch (const Interruption& interruption) {
        return interruption.status;
    } catch (const std::bad_alloc&) {
        return toolkit.OutOfMemory();
    }
}

}  // namespace

void FieldHandler::run(Coder& io) {
    io.nested([&] {
        fields(io);
        if (!is_bare(Opcode()) && !io.is_left_open()) io.closing_tag();
    });
}

TK_Status FieldHandler::Read(BStreamFileToolkit& toolkit) {
    return status_of(toolkit, [&] {
        if (m_stage == stage_under_way) {
            TK_TRY(toolkit.Spend(limits::work_per_resumption));
        } else {
            clear();
            m_progress.journal.clear();
            // Moving the journal out and back lets its memory serve the next object, while the
            // other members return to their defaults.
            m_progress = {.journal = std::move(m_progress.journal), .nested = nullptr};
            m_stage = stage_under_way;
        }
        Coder io(toolkit, *this, &m_progress);
        run(io);
        // Reached only if the whole list ran. An interruption skips it, so the next Read resumes.
        m_stage = stage_complete;
        return TK_Ok;
    });
}

TK_Status FieldHandler::Write(BStreamFileToolkit& toolkit) {
    const bool outermost = !toolkit.accumulator.InUnit();
    const TK_Status status = status_of(toolkit, [&] {
        return toolkit.accumulator.AppendWhole([&] {
            if (!prepare(toolkit)) return TK_Ok;
            if (outermost) toolkit.state.opcode_offset = toolkit.accumulator.Total();
            // Nested objects are written at a deeper level and go on adding to the outer opcode's
            // sum, so the limit holds for the whole.
            if (toolkit.state.nesting == 0) toolkit.state.opcode_bytes = 0;
            return write_whole(toolkit);
        });
    });
    // It was said of this object, which the caller may still tag by itself, and not of the next one.
    std::optional<int64_t>& start = toolkit.state.object_offset;
    // TK_NeedMoreData leaves the offset in place for the call that tries again.
    if (outermost && start && class_traits().tagged && status != TK_NeedMoreData) {
        toolkit.state.opcode_offset = *std::exchange(start, {});
    }
    return status;
}

bool FieldHandler::prepare(BStreamFileToolkit& toolkit) {
    const int target = toolkit.options.target_version;
    return target >= class_traits().since && (toolkit.GetHsxMode() || target >= class_traits().binary_since);
}

TK_Status FieldHandler::write_whole(BStreamFileToolkit& toolkit) {
    const IndentScope element(toolkit);
    TK_TRY(WriteOpcode(toolkit, counted_objects(toolkit)));
    {
        const IndentScope inside(toolkit);
        Coder io(toolkit, *this, nullptr);
        run(io);
    }
    return write_tags(toolkit);
}

TK_Status FieldHandler::write_tags(BStreamFileToolkit& toolkit) {
    return class_traits().tagged && TaggingEnabled(toolkit) ? toolkit.Tag(-1) : TK_Ok;
}

void FieldHandler::Reset() {
    if (!class_traits().reset_keeps) clear();
    // Dropped even where the fields are kept, since a half-read inner object belongs to the
    // reading that is given up.
    m_progress.nested.reset();
    BBaseOpcodeHandler::Reset();
}

TK_Status FieldHandler::clone(BStreamFileToolkit& toolkit, BBaseOpcodeHandler** out) const {
    if (!class_traits().clonable) return BBaseOpcodeHandler::clone(toolkit, out);
    *out = nullptr;
    try {
        *out = create().release();
        return TK_Ok;
    } catch (const std::bad_alloc&) {
        // The name of a class outside all namespaces is encoded as its length and then its letters.
        const char* name = class_type().name();
        // On the stack, as memory has just run out; snprintf cuts a longer message off at 127
        // characters.
        char message[128];
        std::snprintf(message, sizeof message, "memory allocation in%s::clone failed",
                      name + std::strspn(name, "0123456789"));
        return toolkit.OutOfMemory(message);
    }
}

}  // namespace w3d

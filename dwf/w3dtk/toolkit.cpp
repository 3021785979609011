// The parse loop, the settings that handlers share, and the log.

#include "dwf/w3dtk/toolkit.h"

#include <algorithm>
#include <cinttypes>
#include <cmath>
#include <utility>

#include "dwf/w3dtk/limits.h"
#include "dwfcore/File.h"

using namespace w3d;

BStreamFileToolkit::BStreamFileToolkit() { install_handlers(); }

BStreamFileToolkit::~BStreamFileToolkit() = default;

void BStreamFileToolkit::Restart() {
    options.target_version = Options().target_version;
    options.jpeg_quality = Options().jpeg_quality;
    state = {};
    accumulator.Reset();
    keys.Clear();
    m_current = &m_default;
    m_unconsumed = 0;
    m_parsed_to = 0;
    m_left_at.clear();
    m_moved = m_parsing = false;
    m_last_keys.clear();
    m_visited.clear();
    ClearLists();

    // An open stream belongs to the caller and is only forgotten, whereas a file of the toolkit's
    // own is closed.
    m_stream = nullptr;
    if (m_file) CloseFile();
    m_file_name.clear();
    m_files.clear();
    m_current_file.reset();
    m_log = {};
    m_log_name.clear();

    for (const auto& handler : m_handlers) handler->Reset();
    for (const auto& handler : m_first_list) handler->Reset();
    for (const auto& handler : m_second_list) handler->Reset();
}

TK_Status BStreamFileToolkit::Error(const char* message) {
    if (options.logging && m_log.is_open()) {
        m_log.append("\nTK_Error.  ");
        if (message) m_log.append(message);
    }
    return TK_Error;
}

TK_Status BStreamFileToolkit::OutOfMemory(const char* message) {
    // The flag is set first, so that an override of `Error` can already see the reason in `state`.
    state.out_of_memory = true;
    return Error(message);
}

TK_Status BStreamFileToolkit::OverLimit(const char* message) {
    state.over_limit = true;
    return Error(message);
}

void BStreamFileToolkit::ReplaceOpcodeHandler(int opcode, BBaseOpcodeHandler* handler) {
    // Resetting a unique_ptr to the pointer it already holds would delete the handler and keep its
    // address, so that case leaves early. The next line keeps `m_current` from pointing at a
    // deleted handler.
    if (opcode < 0 || opcode > UINT8_MAX || m_handlers[opcode].get() == handler) return;
    if (m_current == m_handlers[opcode].get()) m_current = &m_default;
    m_handlers[opcode].reset(handler);
}

int BStreamFileToolkit::append(Handlers& list, BBaseOpcodeHandler* handler) {
    list.push_back(std::unique_ptr<BBaseOpcodeHandler>(handler));
    return int(list.size() - 1);
}

TK_Status BStreamFileToolkit::ParseStreamBuffer(const char* buffer, int size, int mode) {
    if (size < 0) return Error();
    TK_TRY(Spend(size));
    const bool own_log = options.logging && !m_log.is_open();
    // A log opened here lasts for this call alone. Until an opcode has been counted it starts
    // empty; later calls append to it.
    if (own_log) TK_TRY(open_own_log(state.sequence == 0 ? "w" : "a+"));

    // After a seek the old place means nothing: a running compressed stretch and a half-read
    // opcode are dropped, and the offset counts on from `m_sought`.
    if (std::exchange(m_moved, false)) {
        accumulator.StopDecompression(true);
        std::exchange(m_current, &m_default)->Reset();
        m_parsed_to = m_sought;
    }
    accumulator.SetInput({buffer, size_t(size)});
    m_left_at.clear();
    m_parsing = true;
    // The top context is entered here and whichever is on top afterwards is left below, so that
    // enter and leave pair up within one call. Catching bad_alloc in between keeps that true when
    // memory runs out.
    change_context(std::nullopt, top_context());
    TK_Status status;
    bool executed = false;
    try {
        status = parse_opcodes(mode, executed);
    } catch (const std::bad_alloc&) {
        status = OutOfMemory();
    }
    change_context(top_context(), std::nullopt);
    m_unconsumed = int(accumulator.Unconsumed());
    // Only the bytes taken count, since the caller hands in the rest again: 100 bytes with 30
    // unconsumed advance the offset by 70. The remainder must be asked for before the input is
    // cleared.
    m_parsed_to += size - m_unconsumed;
    m_parsing = false;
    accumulator.SetInput({});
    // This is only added up here; the limit is tested at the next `Spend`.
    state.work += accumulator.TakeDeflatedCount() * limits::work_per_deflated_byte;

    if (status == TK_Error && !executed) accumulator.StopDecompression(true);
    if (!executed) m_moved = false;  // an `Execute` has only looked elsewhere
    // After TK_NeedMoreData the current handler stays, so that the next buffer goes on in the
    // middle of its opcode. Any other answer abandons it.
    if (status != TK_NeedMoreData) std::exchange(m_current, &m_default)->Reset();
    if (status == TK_Done && !executed) OnStreamEnd();
    if (own_log) m_log.close();
    return status;
}

// A stop that `mode` or an `Execute` asks for leaves a compressed stretch running, so that the next call can go on
// inside it. `executed` says that the answer is that of an `Execute`.
TK_Status BStreamFileToolkit::parse_opcodes(int mode, bool& executed) {
    while (true) {
        // Between opcodes the current handler is `m_default`, through which `Dispatch` makes the
        // handler of the next opcode current. So `m_current` may change during this call, and what
        // is executed below is the new one.
        TK_Status status = m_current->Read(*this);
        if (status == TK_Pause && mode == Parse_To_Pause && options.write_flags & Write_Dictionary) return TK_Done;
        // A Termination with attributes open ends their group and not the stream. The flag is used
        // up here, so the next Termination is taken as the end.
        if (status == TK_Done && std::exchange(state.geometry_attributes_open, false)) {
            m_current = &m_default;
            continue;
        }
        if (status == TK_Done) accumulator.StopDecompression(true);
        if (status == TK_NeedMoreData) accumulator.KeepRemainder();
        if (status != TK_Ok && status != TK_Pause) return status;

        status = execute_current();
        if (status == TK_Continue) continue;
        executed = status != TK_Ok;
        if (executed) return status;
        if (mode == Parse_One_Object && state.segment_depth == 0 && !state.geometry_attributes_open) return TK_Done;
    }
}

TK_Status BStreamFileToolkit::execute_current() {
    // `Execute` may push or pop contexts, which by itself calls no hook. Comparing the top before
    // and after is what brings about the calls of `LeaveContext` and `EnterContext`.
    const std::optional<int> context = top_context();
    const TK_Status status = m_current->Execute(*this);
    change_context(context, top_context());
    std::exchange(m_current, &m_default)->Reset();
    return status;
}

BBaseOpcodeHandler& BStreamFileToolkit::Dispatch(uint8_t opcode) {
    NoteOpcode(opcode);
    if (opcode == TKE_Pause) ++state.pause_count;
    m_current = m_handlers[opcode].get();
    m_current->Reset();
    return *m_current;
}

bool BStreamFileToolkit::IsBetweenOpcodes() { return m_current == &m_default && accumulator.Peek(1).empty(); }

std::optional<int> BStreamFileToolkit::top_context() const {
    return m_contexts.empty() ? std::nullopt : std::optional(m_contexts.back());
}

void BStreamFileToolkit::change_context(std::optional<int> from, std::optional<int> to) {
    // Contexts are compared by key, so pushing the key that is already on top calls nothing. From
    // 5 to 7, 5 is left before 7 is entered; from none to 7, there is only the entering.
    if (from == to) return;
    if (from) LeaveContext(*from);
    if (to) EnterContext(*to);
}

int BStreamFileToolkit::PopContext() {
    const int key = GetContext();
    if (!m_contexts.empty()) m_contexts.pop_back();
    return key;
}

TK_Status BStreamFileToolkit::PrepareBuffer(char* buffer, int size) {
    return size < 0 ? Error() : accumulator.PrepareBuffer({buffer, size_t(size)});
}

void BStreamFileToolkit::NotePause(int64_t offset) {
    if (state.pause_offsets.size() < limits::pauses && std::in_range<int32_t>(offset)) {
        state.pause_offsets.push_back(int32_t(offset));
    }
}

// The first entry of the list is the place of the initial pause. It is made if the list is empty,
// and overwritten otherwise.
void BStreamFileToolkit::SetInitialPause(int32_t offset) {
    if (state.pause_offsets.empty()) state.pause_offsets.emplace_back();
    state.pause_offsets.front() = offset;
}

void BStreamFileToolkit::NoteQuantizationError(int steps, const float* bounding, int dimensions) {
    for (int axis = 0; axis < dimensions; ++axis) {
        // The error of an axis is the width of one step: from 0 to 10 in 1000 steps it is 0.01.
        // The largest one is kept across calls.
        const float error = std::abs(bounding[dimensions + axis] - bounding[axis]) / float(steps);
        m_quantization_error = std::max(m_quantization_error, error);
    }
}

void BStreamFileToolkit::SetSceneBounds(const float bounding[6]) {
    Box box;
    std::copy_n(bounding, box.size(), box.begin());
    m_scene_bounds = box;
}

void BStreamFileToolkit::SetSceneBoundsFromSphere(const float center[3], float radius) {
    m_scene_bounds = {center[0] - radius, center[1] - radius, center[2] - radius,
                      center[0] + radius, center[1] + radius, center[2] + radius};
}

TK_Status BStreamFileToolkit::OpenLogFile(const char* name, const char* mode) {
    return m_log.open(name, mode) ? TK_Ok : Error("Log file open failure");
}

TK_Status BStreamFileToolkit::open_own_log(const char* mode) {
    return OpenLogFile(m_log_name.empty() ? "hsf_import_log.txt" : m_log_name.c_str(), mode);
}

void BStreamFileToolkit::AppendLog(std::string_view text) {
    if (!options.logging) return;
    if (m_log.is_open()) {
        m_log.append(text);
    } else {
        // With no log open, `Error` writes nothing either, but an override of it gets the message.
        // The caller of `AppendLog` is not told.
        Error("Log file not open");
    }
}

// An "A" followed by a euro sign gives "A." on one line and "/0041/20ac/" on the next. A line feed
// breaks the line in both parts.
void BStreamFileToolkit::AppendLog(std::u16string_view text) {
    std::string letters, codes;
    for (const char16_t c : text) {
        letters += c < 256 ? char(c) : '.';
        codes += c == '\n' ? "/\n" : printed("/%04x", c);
    }
    AppendLog(letters + '\n' + codes + '/');
}

void BStreamFileToolkit::LogRule(size_t length, char fill) {
    // A length of 10 draws 30 characters, and one of 200 draws 80.
    AppendLog(std::string(std::clamp<size_t>(length, 30, 80), fill) + '\n');
}

void BStreamFileToolkit::LogOpcode(int64_t sequence, uint8_t opcode) {
    if (m_log.column() != 0) AppendLog("\n");
    if (Logs(Log_Sequence)) AppendLog(printed("%6" PRId64 ": ", sequence));
    AppendLog(FormatOpcodeName(opcode));
}

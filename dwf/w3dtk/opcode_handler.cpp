/*
 * Holds the default behaviour of opcode handlers and the two that stand in for a specific one. A
 * read starts in `TK_Default`, which takes an opcode from the stream and passes control to the
 * handler that the toolkit has for it; `TK_Unavailable` answers with an error. What a handler does
 * not override either reports an error or does nothing. Bytes in both directions go through the
 * toolkit's accumulator.
 */
#include "dwf/w3dtk/opcode_handler.h"

#include <algorithm>

#include "dwf/w3dtk/coding/text_form.h"
#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/toolkit.h"

using namespace w3d;

namespace {

TK_Status not_implemented(BStreamFileToolkit& toolkit, const char* operation, uint8_t opcode) {
    // The inner parentheses make a string first; two plain character pointers could not be added.
    return toolkit.Error((operation + (" function not implemented for opcode " + FormatOpcodeName(opcode))).c_str());
}

}  // namespace

TK_Status BBaseOpcodeHandler::Execute(BStreamFileToolkit& toolkit) {
    toolkit.ClearLastKeys();
    // Without the strict flag, a handler that has nothing to execute counts as a success.
    return toolkit.options.read_flags & Read_Strict ? not_implemented(toolkit, "Execute", m_opcode) : TK_Ok;
}

TK_Status BBaseOpcodeHandler::Interpret(BStreamFileToolkit& toolkit, int, const char*) {
    return not_implemented(toolkit, "Interpret(string)", m_opcode);
}

TK_Status BBaseOpcodeHandler::Interpret(BStreamFileToolkit& toolkit, int, int) {
    return not_implemented(toolkit, "Interpret", m_opcode);
}

void BBaseOpcodeHandler::Reset() {
    // Makes the handler ready for another opcode. The observer and the tag setting stay.
    m_stage = 0;
    m_logging_string.clear();
}

// Clears `out` first, so the caller is not left with a stale pointer beside the error.
TK_Status BBaseOpcodeHandler::clone(BStreamFileToolkit& toolkit, BBaseOpcodeHandler** out) const {
    *out = nullptr;
    return toolkit.Error();
}

void BBaseOpcodeHandler::NotifyObserver(void* data) {
    if (m_observer) m_observer->notify(this, data);
}

bool BBaseOpcodeHandler::TaggingEnabled(const BStreamFileToolkit& toolkit) const {
    return m_needs_tag || toolkit.options.write_flags & Write_Tag_Everything;
}

TK_Status BBaseOpcodeHandler::TakeBytes(BStreamFileToolkit& toolkit, void* data, size_t count) {
    return toolkit.accumulator.TakeBytes(data, count);
}

TK_Status BBaseOpcodeHandler::AppendBytes(BStreamFileToolkit& toolkit, const void* data, size_t count) {
    return toolkit.accumulator.AppendBytes(data, count);
}

TK_Status BBaseOpcodeHandler::WriteOpcode(BStreamFileToolkit& toolkit, int adjust) const {
    return toolkit.accumulator.AppendWhole([&] {
        if (toolkit.GetHsxMode()) {
            TextWriter(toolkit).open_element(m_opcode);
        } else {
            toolkit.accumulator.Unit() += char(m_opcode);
        }
        // `adjust` is the caller's change to the object count and may be 0 or negative.
        toolkit.state.object_count += adjust;
        toolkit.NoteOpcode(m_opcode);
        return TK_Ok;
    });
}

void BBaseOpcodeHandler::DebugLog(BStreamFileToolkit& toolkit, const char* text) {
    // Null repeats the text kept from before, while an empty string erases it and logs nothing.
    if (text) m_logging_string = text;
    if (!m_logging_string.empty()) toolkit.AppendLog(m_logging_string);
}

void BBaseOpcodeHandler::FloatsToBytes(const float* in, unsigned char* out, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        // Just under 256, so that the 256 byte values get nearly equal shares: 0.5 gives 127.9995
        // and so 127, and 1 gives 255.
        const float scaled = in[i] * 255.999f;
        // The limit is applied before the cast, as converting a float beyond the byte's range is
        // undefined.
        out[i] = scaled > 0 ? uint8_t(std::min(scaled, 255.f)) : 0;  // and for NaN
    }
}

void BBaseOpcodeHandler::BytesToFloats(const unsigned char* in, float* out, size_t count) {
    // Such a value returns to the same byte through `FloatsToBytes`: 128 becomes about 0.502, then
    // 128.5, and is cut to 128.
    for (size_t i = 0; i < count; ++i) out[i] = in[i] * (1.0f / 255);
}

TK_Status TK_Default::Read(BStreamFileToolkit& toolkit) {
    uint8_t opcode = 0;
    TK_TRY(read_opcode(toolkit, opcode));
    BBaseOpcodeHandler& handler = toolkit.Dispatch(opcode);
    // Starts afresh for each opcode, once its own code has been read.
    toolkit.state.opcode_bytes = 0;
    // A fixed charge before the handler runs, so even opcodes without data use up some of the
    // allowed work.
    TK_TRY(toolkit.Spend(limits::work_per_opcode));
    return handler.Read(toolkit);
}

TK_Status TK_Default::Write(BStreamFileToolkit& toolkit) { return toolkit.Error(); }

TK_Status TK_Unavailable::Read(BStreamFileToolkit& toolkit) {
    return toolkit.Error(("unhandled opcode " + FormatOpcodeName(Opcode()) + " read").c_str());
}

TK_Status TK_Unavailable::Write(BStreamFileToolkit& toolkit) { return toolkit.Error(); }

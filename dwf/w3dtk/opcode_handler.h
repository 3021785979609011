#pragma once

// What a toolkit knows of the object that reads, acts on and writes one opcode. To act on an opcode, derive from its
// class, override `Execute`, and give the toolkit an instance with `ReplaceOpcodeHandler`.
// The library's own classes are built on `w3d::Handler` (coding/handler.h).

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "dwf/w3dtk/opcodes.h"
#include "dwf/w3dtk/status.h"

class BBaseOpcodeHandler;
class BStreamFileToolkit;

namespace w3d {

// An object that a writer has noted, so that an equal one can be found again.
struct Instance_Record {
    int key;
    int variant;
    uint8_t opcode;
    int a, b, c;
};

}  // namespace w3d

class BaseOpcodeHandlerObserver {
public:
    virtual ~BaseOpcodeHandlerObserver() = default;
    virtual void notify(BBaseOpcodeHandler* handler, void* data) = 0;
};

class W3DOpcodeHandler {
public:
    virtual ~W3DOpcodeHandler() = default;
    virtual void NotifyObserver(void* data) = 0;

    // The oldest version of the stream that holds all that this handler has written.
    virtual int GetNeededVersion() const { return m_needed_version; }
    void NeedVersion(int version) { m_needed_version = std::max(m_needed_version, version); }

private:
    int m_needed_version = 0;
};

class BBaseOpcodeHandler : public W3DOpcodeHandler {
public:
    explicit BBaseOpcodeHandler(uint8_t opcode) : m_opcode(opcode) {}

    // Copying is for a class's own members. A copy has the opcode and starts as a new handler does; the target of an
    // assignment keeps its opcode, its observer and its stage.
    BBaseOpcodeHandler(const BBaseOpcodeHandler& other) noexcept : BBaseOpcodeHandler(other.m_opcode) {}
    BBaseOpcodeHandler& operator=(const BBaseOpcodeHandler&) noexcept { return *this; }

    uint8_t Opcode() const { return m_opcode; }

    // Reads the operands; the opcode itself is already taken. Goes on where it was after TK_NeedMoreData.
    virtual TK_Status Read(BStreamFileToolkit& toolkit) = 0;
    // Writes the opcode and its operands. Is called again, after `PrepareBuffer`, when it answers TK_NeedMoreData.
    virtual TK_Status Write(BStreamFileToolkit& toolkit) = 0;
    // Acts on what was read. Here: clears the last keys, and fails for a strict reader.
    virtual TK_Status Execute(BStreamFileToolkit& toolkit);
    // Fill the handler from an object of a scene, before it is written. Here: fail.
    virtual TK_Status Interpret(BStreamFileToolkit& toolkit, int key, const char* special);
    virtual TK_Status Interpret(BStreamFileToolkit& toolkit, int key, int variant);
    // Makes the handler ready for the next opcode.
    virtual void Reset();
    // Whether the handler holds the object that was noted.
    virtual bool Match(BStreamFileToolkit&, const w3d::Instance_Record&) { return false; }
    // A new, empty handler of the same class and opcode, which the caller deletes. Here: null and TK_Error.
    virtual TK_Status clone(BStreamFileToolkit& toolkit, BBaseOpcodeHandler** out) const;
    // The same for every class of the library, also for those that `clone` refuses. Here: null.
    virtual std::unique_ptr<BBaseOpcodeHandler> create() const { return nullptr; }

    void SetObserver(BaseOpcodeHandlerObserver* observer) { m_observer = observer; }
    void NotifyObserver(void* data) override;

    // Has a Tag written behind the object even when the write flags do not ask for one.
    void SetNeedsTag(bool needs_tag) { m_needs_tag = needs_tag; }
    bool TaggingEnabled(const BStreamFileToolkit& toolkit) const;

    // --- For handlers that are written by hand

    // All `count` numbers or none. A negative count is TK_Error.
    template <class Number>
        requires std::is_arithmetic_v<Number>
    static TK_Status ReadData(BStreamFileToolkit& toolkit, Number* data, int count) {
        return count < 0 ? TK_Error : TakeBytes(toolkit, data, count * sizeof(Number));
    }
    template <class Number>
        requires std::is_arithmetic_v<Number>
    static TK_Status WriteData(BStreamFileToolkit& toolkit, const Number* data, int count) {
        return count < 0 ? TK_Error : AppendBytes(toolkit, data, count * sizeof(Number));
    }

    // The opcode's byte or, in the text form, its opening tag. The stream counts `adjust` objects more.
    TK_Status WriteOpcode(BStreamFileToolkit& toolkit, int adjust = 1) const;

    void SetLoggingString(std::string_view text) { m_logging_string = text; }
    // Logs the text, which becomes the logging string; without one, the logging string.
    void DebugLog(BStreamFileToolkit& toolkit, const char* text = nullptr);

    static bool ValidateCount(int64_t count, int64_t limit) { return count >= 0 && count <= limit; }

    // Colour channels as the bytes that stand for them in a stream, cut to 0 and 1, and back.
    static void FloatsToBytes(const float* in, unsigned char* out, size_t count);
    static void BytesToFloats(const unsigned char* in, float* out, size_t count);

protected:
    // 0 before an opcode is read, -1 when it is complete; the values between are the class's own.
    int m_stage = 0;

private:
    static TK_Status TakeBytes(BStreamFileToolkit& toolkit, void* data, size_t count);
    static TK_Status AppendBytes(BStreamFileToolkit& toolkit, const void* data, size_t count);

    uint8_t m_opcode;
    bool m_needs_tag = false;
    BaseOpcodeHandlerObserver* m_observer = nullptr;
    std::string m_logging_string;
};

// The handler between opcodes: its `Read` takes an opcode and hands over to that opcode's handler.
class TK_Default : public BBaseOpcodeHandler {
public:
    TK_Default() : BBaseOpcodeHandler(TKE_Pseudo_Handler) {}

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Write(BStreamFileToolkit& toolkit) override;
};

// Stands for an opcode that cannot be read. Operands have no length, so nothing behind it can be read either.
class TK_Unavailable : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Write(BStreamFileToolkit& toolkit) override;
};

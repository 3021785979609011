#pragma once

// Drives toolkits as a caller does: a stream into a string, and a string through a reader into another writer.
// Shared by the tests, the benchmark and the fuzz target.

#include <string>
#include <vector>

#include "dwf/w3dtk/structure/levels_of_detail.h"
#include "dwf/w3dtk/toolkit.h"

namespace w3d::test {

enum Syntax : bool { Binary, Text };

// A toolkit that remembers its last message.
class Toolkit : public BStreamFileToolkit {
public:
    // It reads and writes that version without a header.
    explicit Toolkit(Syntax syntax = Binary, int version = newest_version) {
        SetHsxMode(syntax == Text);
        options.target_version = state.file_version = version;
    }

    TK_Status Error(const char* text) override {
        message = text ? text : "";
        return BStreamFileToolkit::Error(text);
    }

    // Hands in `bytes` in pieces of `chunk`, until one gets another answer than TK_NeedMoreData.
    TK_Status parse(std::string_view bytes, size_t chunk = SIZE_MAX, int mode = Parse_All) {
        TK_Status status;
        do {
            const std::string piece(bytes.substr(0, chunk));
            bytes.remove_prefix(piece.size());
            status = ParseStreamBuffer(piece.data(), int(piece.size()), mode);
        } while (status == TK_NeedMoreData && !bytes.empty());
        return status;
    }

    std::string message;
};

// Writes through a buffer of `room` bytes.
class Writer : public Toolkit {
public:
    explicit Writer(Syntax syntax = Binary, int version = newest_version, size_t room = 4096)
        : Toolkit(syntax, version), m_buffer(room) {}

    TK_Status put(BBaseOpcodeHandler& handler) {
        TK_Status status;
        while ((status = handler.Write(*this)) == TK_NeedMoreData) next_buffer();
        return status;
    }
    TK_Status put(BBaseOpcodeHandler&& handler) { return put(handler); }

    // All that has been written.
    const std::string& bytes() {
        while (next_buffer() != TK_Ok || GetOutputLength() > 0) {
        }
        return m_bytes;
    }

    // Drops what has been stored of it.
    void forget() { m_bytes.clear(); }

private:
    TK_Status next_buffer() {
        m_bytes.append(m_buffer.data(), GetOutputLength());
        return PrepareBuffer(m_buffer.data(), int(m_buffer.size()));
    }

    std::vector<char> m_buffer;
    std::string m_bytes;
};

// A reader that writes each opcode again as soon as it is read, the LOD opcode too.
class Relay : public Toolkit {
public:
    Relay(Writer& writer, Syntax syntax = Binary, int version = newest_version) : Toolkit(syntax, version) {
        ReplaceOpcodeHandler(TKE_LOD, new TK_LOD);
        for (int opcode = 0; opcode <= UINT8_MAX; ++opcode) {
            if (auto real = GetOpcodeHandler(opcode).create()) {
                ReplaceOpcodeHandler(opcode, new Passing(std::move(real), writer, refused));
            }
        }
    }

    int refused = 0;  // opcodes that the writer did not take

private:
    class Passing : public BBaseOpcodeHandler {
    public:
        Passing(std::unique_ptr<BBaseOpcodeHandler> real, Writer& writer, int& refused)
            : BBaseOpcodeHandler(real->Opcode()), m_real(std::move(real)), m_writer(writer), m_refused(refused) {}

        TK_Status Read(BStreamFileToolkit& toolkit) override {
            const TK_Status status = m_real->Read(toolkit);
            if (status == TK_Ok || status == TK_Pause || status == TK_Done) m_refused += m_writer.put(*m_real) != TK_Ok;
            return status;
        }
        TK_Status Write(BStreamFileToolkit& toolkit) override { return m_real->Write(toolkit); }
        TK_Status Execute(BStreamFileToolkit& toolkit) override { return m_real->Execute(toolkit); }
        void Reset() override { m_real->Reset(); }
        TK_Status clone(BStreamFileToolkit& toolkit, BBaseOpcodeHandler** out) const override {
            return m_real->clone(toolkit, out);
        }
        std::unique_ptr<BBaseOpcodeHandler> create() const override { return m_real->create(); }

    private:
        std::unique_ptr<BBaseOpcodeHandler> m_real;
        Writer& m_writer;
        int& m_refused;
    };
};

}  // namespace w3d::test

#pragma once

// The opcodes that frame a stream: header and comments, its end, pauses, compressed stretches and tags.

#include <optional>

#include "dwf/w3dtk/coding/handler.h"

namespace w3d {

// A header is the comment "; HSF V15.55 ". The version is missing when its digits are not followed by a blank.
bool is_header_comment(std::string_view comment);
std::optional<int> header_version(std::string_view comment);

}  // namespace w3d

// Writes the start of a stream, which is read as a comment and a File_Info.
class TK_Header : public BBaseOpcodeHandler {
public:
    TK_Header() : BBaseOpcodeHandler(TKE_Pseudo_Handler) {}

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Write(BStreamFileToolkit& toolkit) override;
};

// One line of text. The first comment of a stream is its header.
class TK_Comment : public w3d::Handler<TK_Comment> {
public:
    static constexpr w3d::Traits traits{.clonable = false};

    explicit TK_Comment(std::string_view comment = {}) : Handler(TKE_Comment), text(comment) {}

    std::string text;  // line feeds inside it are written as blanks
    void SetComment(std::string_view comment) { text = comment; }

    // Takes the stream's version from a header, and answers TK_VersionTooNew if it is newer than ours.
    TK_Status Execute(BStreamFileToolkit& toolkit) override;
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit&, int, int) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;
};

// The write flags of the stream.
class TK_File_Info : public w3d::Handler<TK_File_Info> {
public:
    static constexpr w3d::Traits traits{.clonable = false, .reset_keeps = true};

    TK_File_Info() : Handler(TKE_File_Info) {}

    uint32_t flags = 0;

    // Give the flags to the toolkit, and take them from it.
    TK_Status Execute(BStreamFileToolkit& toolkit) override;
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit& toolkit, int key, int variant) override;

protected:
    void fields(w3d::Coder& io) override;
};

// Termination, which ends the stream or a group of geometry attributes, and Pause, at which a viewer may show what it
// has. `Read` answers TK_Done and TK_Pause.
class TK_Terminator : public w3d::Handler<TK_Terminator> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .clonable = false};

    explicit TK_Terminator(uint8_t opcode = TKE_Termination) : Handler(opcode) {}

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Execute(BStreamFileToolkit& toolkit) override;

protected:
    void fields(w3d::Coder& io) override;
};

// Start_Compression and Stop_Compression. In the text form they have no effect.
class TK_Compression : public w3d::Handler<TK_Compression> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .clonable = false};

    explicit TK_Compression(uint8_t opcode) : Handler(opcode) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override;
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit&, int, int) override { return TK_Ok; }

protected:
    void fields(w3d::Coder& io) override;
};

// Is read like a Pause, and never written.
class TK_Streaming : public w3d::Handler<TK_Streaming> {
public:
    TK_Streaming() : Handler(TKE_Streaming_Mode) {}

    TK_Status Read(BStreamFileToolkit&) override { return TK_Pause; }
    TK_Status Write(BStreamFileToolkit&) override { return TK_Ok; }
};

// Gives the object before it the next index.
class TK_Tag : public w3d::Handler<TK_Tag> {
public:
    static constexpr w3d::Traits traits{.objects = 0, .clonable = false};

    TK_Tag() : Handler(TKE_Tag) {}

    TK_Status Execute(BStreamFileToolkit& toolkit) override;
    using Handler::Interpret;
    TK_Status Interpret(BStreamFileToolkit& toolkit, int key, int variant) override;

protected:
    void fields(w3d::Coder& io) override;
};

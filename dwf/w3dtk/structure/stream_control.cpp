/*
 * Codes the opcodes that frame a stream and passes what they say to the toolkit. Content goes
 * through `fields`, which serves both directions, and `Execute` then acts on what was read: the
 * first comment must be a header and gives the version, File_Info gives the write flags, and a Tag
 * numbers the keys that the object before it left in the toolkit.
 */
#include "dwf/w3dtk/structure/stream_control.h"

#include <utility>

using namespace w3d;

namespace {

constexpr std::string_view header_start = "; HSF V";
constexpr size_t logged_comment_chars = 64;

}  // namespace

bool w3d::is_header_comment(std::string_view comment) { return comment.starts_with(header_start); }

// Gathers the digits behind the prefix into one number and skips the dots, so "15.55 " gives 1555,
// but "15.5 " gives 155. Any other character, or the end of the text before a blank, leaves no
// version.
std::optional<int> w3d::header_version(std::string_view comment) {
    int64_t version = 0;
    for (const char c : comment.substr(std::min(header_start.size(), comment.size()))) {
        if (c == ' ') return int(version);
        if (c == '.') continue;
        if (c < '0' || c > '9') break;
        // However many digits come, the value stays at INT32_MAX, and 64 bits hold the product
        // before it is capped.
        version = std::min<int64_t>(version * 10 + (c - '0'), INT32_MAX);
    }
    return std::nullopt;
}

TK_Status TK_Header::Read(BStreamFileToolkit& toolkit) { return toolkit.Error(); }

TK_Status TK_Header::Write(BStreamFileToolkit& toolkit) {
    const int version = toolkit.options.target_version;
    if (version < 0) return toolkit.Error("error reading version number");
    return toolkit.accumulator.AppendWhole([&] {
        if (toolkit.GetHsxMode()) TextWriter(toolkit).open_document();
        // Two digits for the minor version let `header_version` get the number back: 1205 becomes
        // "12.05 ", where "12.5 " would be read as 125. The blank behind them is what it stops at.
        TK_TRY(
            TK_Comment(std::string(header_start) + printed("%d.%02d ", version / 100, version % 100)).Write(toolkit));
        TK_File_Info info;
        TK_TRY(info.Interpret(toolkit, -1, 0));
        TK_TRY(info.Write(toolkit));
        toolkit.state.header_seen = true;
        return TK_Ok;
    });
}

void TK_Comment::fields(Coder& io) {
    if (io.writing()) {
        std::string line = text;
        if (line.ends_with('\n')) line.pop_back();
        std::ranges::replace(line, '\n', ' ');
        io.line(line);
    } else {
        io.line(text);
        io.leave_open();
        // In the text form the closing tag stands on the same line, behind its indentation.
        io.decode([&] {
            const size_t tag = io.binary() ? text.npos : text.rfind("</TKE_Comment>");
            // If only tabs stand before the tag, the search gives npos, and adding 1 wraps to 0,
            // which leaves the text empty.
            if (tag != text.npos) text.resize(std::string_view(text).substr(0, tag).find_last_not_of('\t') + 1);
        });
    }
    io.log(Log_Always, [&] { return text.substr(0, logged_comment_chars); });
}

TK_Status TK_Comment::Execute(BStreamFileToolkit& toolkit) {
    if (std::exchange(toolkit.state.header_seen, true)) return TK_Ok;
    if (!is_header_comment(text)) return toolkit.Error("file does not appear to be HSF format");
    const std::optional<int> version = header_version(text);
    if (!version) return toolkit.Error("error reading version number");
    toolkit.state.file_version = *version;
    return *version > newest_version && !(toolkit.options.read_flags & Read_Any_Version) ? TK_VersionTooNew : TK_Ok;
}

// The earliest streams have the flag set when they lack a dictionary.
void TK_File_Info::fields(Coder& io) {
    const uint32_t inverted = io.since(105) ? 0u : Write_Dictionary;
    // The same bit is flipped on the way in and out: in a stream older than 105, flags of 0x0400
    // are stored as 0, and a stored 0 is read as 0x0400.
    flags = io.value<uint32_t>("Flags", flags ^ inverted, Hex) ^ inverted;
    io.log(Log_Always, [&] { return printed("%08X", flags); });
}

TK_Status TK_File_Info::Execute(BStreamFileToolkit& toolkit) {
    toolkit.options.write_flags = flags;
    return TK_Ok;
}

TK_Status TK_File_Info::Interpret(BStreamFileToolkit& toolkit, int, int) {
    flags = toolkit.options.write_flags;
    return TK_Ok;
}

void TK_Terminator::fields(Coder& io) {
    io.rest_of_line();
    io.log(Log_Always, [] { return "\n"; });
    if (io.reading()) return;

    BStreamFileToolkit& toolkit = io.toolkit();
    if (Opcode() == TKE_Pause) {
        toolkit.NotePause(toolkit.accumulator.Total());
        return;
    }
    Stream_State& state = toolkit.state;
    // A Termination inside open attributes closes just that group, unless Close_GeoAttributes was
    // already written and no segment is open; then it ends the document too.
    const bool may_end =
        !state.geometry_attributes_open || (state.geometry_attributes_closed && state.segment_depth == 0);
    state.geometry_attributes_open = false;
    if (may_end && !io.binary()) TextWriter(toolkit).close_document();
}

TK_Status TK_Terminator::Read(BStreamFileToolkit& toolkit) {
    TK_TRY(Handler::Read(toolkit));
    return Opcode() == TKE_Pause ? TK_Pause : TK_Done;
}

TK_Status TK_Terminator::Execute(BStreamFileToolkit& toolkit) {
    // The parse loop handles the TK_Done of a Termination without executing it, so one that gets
    // here is an error.
    return Opcode() == TKE_Pause ? TK_Ok : toolkit.Error();
}

void TK_Compression::fields(Coder& io) {
    if (io.reading() || !io.binary()) return;
    const bool starts = Opcode() == TKE_Start_Compression;
    io.check((starts ? io.toolkit().StartCompression() : io.toolkit().StopCompression()) == TK_Ok);
}

// A stretch ends where its compressed data does, so Stop_Compression has nothing to do.
TK_Status TK_Compression::Execute(BStreamFileToolkit& toolkit) {
    if (toolkit.GetHsxMode()) return TK_Ok;
    if (Opcode() == TKE_Start_Compression) TK_TRY(toolkit.StartDecompression());
    // TK_Continue takes the parse loop past its test for Parse_One_Object, so the start of a
    // stretch does not count as an object.
    return TK_Continue;
}

void TK_Tag::fields(Coder& io) {
    if (io.writing()) DebugLog(io.toolkit());
}

TK_Status TK_Tag::Execute(BStreamFileToolkit& toolkit) {
    const std::vector<int>& keys = toolkit.GetLastKeys();
    // Without any last key there is still one pass, with key -1, so that the tag takes its index.
    for (size_t i = 0; i < std::max<size_t>(keys.size(), 1); ++i) {
        TK_TRY(toolkit.Spend(limits::work_per_tag));
        TK_TRY(toolkit.AssignIndex(keys.empty() ? -1 : keys[i]));
        if (toolkit.Logs(Log_Indices)) {
            toolkit.AppendLog(printed("[%d]%s", toolkit.state.next_tag_index - 1, i % 10 == 9 ? "\n\t\t\t\t" : ""));
        }
    }
    return TK_Ok;
}

TK_Status TK_Tag::Interpret(BStreamFileToolkit& toolkit, int, int) {
    return toolkit.Error("TK_Tag::Interpret should never be possible");
}

// A libFuzzer target for the 3D stream. An input that begins with "<" or a tab is read as text, any other as binary.
// What is read is written again in one of the forms. That must be readable, and the same if the input comes in pieces.

#include <cstdio>
#include <cstdlib>

#include "tests/w3d/relay.h"

using namespace w3d::test;

namespace {

struct Outcome {
    bool sound;  // all was read, and all was written
    std::string bytes;

    bool operator==(const Outcome&) const = default;
};

Outcome relayed(std::string_view stream, Syntax from, Syntax to, int version, size_t chunk) {
    Writer writer(to, version, std::min<size_t>(chunk, 4096));
    Relay reader(writer, from);
    reader.options.read_flags = w3d::Read_Any_Version;
    const bool read = reader.parse(stream, chunk) != TK_Error;
    return {read && reader.refused == 0, writer.bytes()};
}

[[noreturn]] void fail(const std::string& message) {
    std::fprintf(stderr, "%s\n", message.c_str());
    std::abort();
}

void check_readable(std::string_view stream, Syntax syntax, int version) {
    Toolkit reader(syntax, version);
    reader.state.header_seen = true;
    reader.ReplaceOpcodeHandler(TKE_LOD, new TK_LOD);
    if (reader.parse(stream) == TK_Error) fail("Our own stream is refused: " + reader.message);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view stream(reinterpret_cast<const char*>(data), size);
    const Syntax from = stream.starts_with('<') || stream.starts_with('\t') ? Text : Binary;
    const Syntax to = size % 2 ? Text : Binary;

    // The writer's version is the stream's, if that begins with a header.
    Toolkit probe(from);
    probe.parse(stream.substr(0, 64));
    const int version = std::min(probe.state.file_version, w3d::newest_version);

    const Outcome whole = relayed(stream, from, to, version, SIZE_MAX);
    if (whole.sound) check_readable(whole.bytes, to, version);
    if (size % 3 == 0 && relayed(stream, from, to, version, 1 + size / 16) != whole) fail("Pieces give another result");
    return 0;
}

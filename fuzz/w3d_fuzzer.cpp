// A libFuzzer target for the 3D stream. An input that begins with "<" or a tab is read as text, any other as binary.
// What is read is written again in one of the forms, and that must be readable.

#include <cstdlib>

#include "tests/w3d/relay.h"

using namespace w3d::test;

namespace {

void check_readable(Writer& writer, Syntax syntax, int version) {
    Toolkit reader(syntax, version);
    reader.state.header_seen = true;
    reader.ReplaceOpcodeHandler(TKE_LOD, new TK_LOD);
    if (reader.parse(writer.bytes()) == TK_Error) {
        std::fprintf(stderr, "Our own stream is refused: %s\n", reader.message.c_str());
        std::abort();
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view stream(reinterpret_cast<const char*>(data), size);
    const Syntax from = stream.starts_with('<') || stream.starts_with('\t') ? Text : Binary;
    const Syntax to = size % 2 ? Text : Binary;
    const size_t chunk = size % 3 ? 16 * 1024 : 1 + size / 8;

    // The writer's version is the stream's, if that begins with a header.
    Toolkit probe(from);
    probe.parse(stream.substr(0, 64));
    const int version = std::min(probe.state.file_version, w3d::newest_version);

    Writer writer(to, version);
    Relay reader(writer, from);
    reader.options.read_flags = w3d::Read_Any_Version;
    const bool whole = reader.parse(stream, chunk) != TK_Error;
    if (whole && reader.refused == 0) check_readable(writer, to, version);
    return 0;
}

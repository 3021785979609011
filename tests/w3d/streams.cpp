/*
 * Spells streams by hand and drives them through a reader, a writer or both, reporting failures
 * straight to the test framework. `converted` is the centre: a Relay parses the input and hands
 * what it reads to a Writer, whose bytes come back for comparison. `expect_stable` compares them
 * with the input in one syntax, and `expect_forms` builds on it to compare the two syntaxes with
 * each other.
 */
#include "tests/w3d/streams.h"

#include <sstream>

namespace w3d::test {

std::string hex(std::string_view digits) {
    std::istringstream words{std::string(digits)};
    std::string bytes;
    // Reading stops at the first word that is not a hex number, and a value above FF keeps its low
    // byte, so 128 gives 28.
    for (int byte; words >> std::hex >> byte;) bytes += char(byte);
    return bytes;
}

std::string element(std::string_view name, std::initializer_list<std::pair<std::string, std::string>> fields) {
    std::string text = "\t<TKE_" + std::string(name) + ">\r\n";
    for (const auto& [tag, values] : fields) text += "\t\t<" + tag + "> \"" + values + "\" </" + tag + ">\r\n";
    return text + "\t</TKE_" + std::string(name) + ">\r\n";
}

std::string written(BBaseOpcodeHandler& handler, Syntax syntax, int version) {
    Writer writer(syntax, version);
    EXPECT_EQ(writer.put(handler), TK_Ok) << writer.message;
    return writer.bytes();
}

std::string write_error(BBaseOpcodeHandler& handler, Syntax syntax, int version) {
    Writer writer(syntax, version);
    EXPECT_EQ(writer.put(handler), TK_Error);
    EXPECT_EQ(writer.bytes(), "");
    return writer.message;
}

std::string read_error(std::string_view stream, Syntax syntax, int version) {
    Toolkit reader(syntax, version);
    reader.ReplaceOpcodeHandler(TKE_LOD, new TK_LOD);
    EXPECT_EQ(reader.parse(stream), TK_Error);
    return reader.message;
}

std::string converted(std::string_view stream, Syntax from, Syntax to, int version, size_t chunk) {
    // SIZE_MAX stands for the whole stream at once, which is no size for a buffer, so the writer's
    // side stops at 4096.
    Writer writer(to, version, std::min<size_t>(chunk, 4096));
    Relay reader(writer, from, version);
    const TK_Status status = reader.parse(stream, chunk);
    // A stream that ends without a terminator leaves the reader asking for more, which is fine
    // between opcodes but not inside one.
    EXPECT_TRUE(status == TK_Done || (status == TK_NeedMoreData && reader.IsBetweenOpcodes()))
        << "status " << status << ": " << reader.message;
    EXPECT_EQ(reader.refused, 0) << writer.message;
    return writer.bytes();
}

void expect_stable(std::string_view stream, Syntax syntax, int version) {
    for (const size_t chunk : {SIZE_MAX, size_t{1}, size_t{7}}) {
        ASSERT_EQ(converted(stream, syntax, syntax, version, chunk), stream) << "in pieces of " << chunk;
    }

    // Crashes, leaks and wild allocations show under the sanitizers. Long streams are sampled.
    Writer writer(syntax, version);
    Relay reader(writer, syntax, version);
    std::string changed(stream);
    // Below 200 bytes the step is 1, so no byte is skipped; at 1000 bytes it is 1 + 5 = 6.
    for (size_t at = 0; at < changed.size(); at += 1 + changed.size() / 200) {
        for (const char byte : syntax == Text ? std::string("9-") : hex("00 7F FF")) {
            changed[at] = byte;
            // `Restart` visits all handlers, which costs more than the reading.
            if (!reader.IsBetweenOpcodes()) reader.Restart();
            // What the last damaged stream left behind must go, and the version is set after the
            // state, which would otherwise wipe it.
            reader.accumulator.Reset();
            reader.state = {};
            reader.state.file_version = version;
            reader.parse(changed);
        }
        changed[at] = stream[at];
    }
}

void expect_forms(std::string_view binary, std::string_view text, int version) {
    expect_stable(binary, Binary, version);
    expect_stable(text, Text, version);
    EXPECT_EQ(converted(binary, Binary, Text, version), text);
    EXPECT_EQ(converted(text, Text, Binary, version), binary);
}

}  // namespace w3d::test

/*
 * Reads and writes texts, index lists and raw data, stored as a length or count with the contents
 * behind it. One `fields` serves both directions, so the length used is the one that `io` answers.
 * `TK_User_Options` also writes up to two borrowed handlers, even when its own text is empty.
 */
#include "dwf/w3dtk/attributes/user_data.h"

using namespace w3d;

namespace {

// Two bytes, of which 65,535 says that the length follows in four.
size_t options_length(Coder& io, size_t length) {
    // Length 70,000 goes out as 65,535 and then 70,000. Exactly 65,535 takes both fields too, as a
    // reader would otherwise take it for the mark.
    const size_t first = io.count<uint16_t>("Length", std::min<size_t>(length, UINT16_MAX));
    return first == UINT16_MAX ? io.length("Real_Length", length) : first;
}

}  // namespace

void TK_Conditions::fields(Coder& io) {
    io.needs(traits.since);
    if (const size_t length = io.escaped_length(string.size())) io.text("String", string, length);
}

void TK_User_Options::fields(Coder& io) {
    const size_t length = io.binary() ? options_length(io, string.size()) : io.length("Length", string.size());
    if (length > 0) io.text("String", string, length);
}

TK_Status TK_User_Options::Write(BStreamFileToolkit& toolkit) {
    if (!string.empty()) return Handler::Write(toolkit);
    const IndentScope as_if_in_element(toolkit);
    // One unit, so that the attached opcodes go out together or not at all. The indent above
    // offsets the outdent in `write_tags`.
    return toolkit.accumulator.AppendWhole([&] { return write_tags(toolkit); });
}

TK_Status TK_User_Options::write_tags(BStreamFileToolkit& toolkit) {
    const OutdentScope beside_element(toolkit);
    for (BBaseOpcodeHandler* handler : attached) {
        if (handler) TK_TRY(handler->Write(toolkit));
    }
    return TK_Ok;
}

void TK_User_Options::Reset() {
    for (BBaseOpcodeHandler* handler : attached) {
        if (handler) handler->Reset();
    }
    // Last, since it forgets the handlers that the loop has to reach.
    Handler::Reset();
}

void TK_Unicode_Options::fields(Coder& io) {
    io.array("String", units, options_length(io, units.size()));

    const IndentScope at_fields(io.toolkit());
    io.closing_tag();
    io.leave_open();
}

void TK_User_Index::SetIndices(int count, const int32_t* indices, const int32_t* values) {
    // Both lists get one count, as `fields` takes the size of the indices for the values too.
    this->indices = copied(indices, count);
    this->values = copied(values, count);
}

void TK_User_Index::fields(Coder& io) {
    const size_t count = io.count("Count", indices.size(), "bad User Index count");
    io.array("Indices", indices, count);
    if (io.binary()) return io.array("Values", values, count);
    io.list(values, count, [&](int32_t& value) { io.field("Values", value); });
}

void TK_User_Data::fields(Coder& io) {
    io.counted_text<int32_t>("Size", "Data", data);
    // When writing, the value comes back as given and the check holds; when reading, any other
    // byte fails it.
    io.check(io.value<uint8_t>("Stop_User_Data", TKE_Stop_User_Data) == TKE_Stop_User_Data);
}

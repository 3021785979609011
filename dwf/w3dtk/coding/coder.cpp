/*
 * Carries out the steps that a handler's list of fields calls, in both directions and both forms.
 * Writing, a step puts its values out at once. Reading, it first asks the journal through
 * `replayed`, takes input only if it is not finished yet, and records its result through `finish`;
 * `pass` and `fail` leave in between by throwing an Interruption. A replay matches results to
 * steps by the cursor alone, so the steps must come in the same order and sizes in every run.
 */
#include "dwf/w3dtk/coding/coder.h"

#include <bit>
#include <utility>

static_assert(std::endian::native == std::endian::little, "The binary form is copied to and from memory as it is");

namespace w3d {
namespace {

// Plain bytes were paid for when they were handed in.
TK_Status pay_for_inflating(BStreamFileToolkit& toolkit, size_t bytes) {
    return toolkit.accumulator.IsDecompressing() ? toolkit.Spend(bytes) : TK_Ok;
}

}  // namespace

bool Coder::needs(int version) const {
    if (writing() && since(version)) m_handler.NeedVersion(version);
    return since(version);
}

void Coder::fail(const char* message) const {
    m_toolkit.Error(message);
    throw Interruption{TK_Error};
}

void Coder::charge(uint64_t bytes) {
    size_t& taken = m_toolkit.state.opcode_bytes;
    // Compares with what is left instead of adding first, so that a huge 64-bit `bytes` cannot
    // wrap around. The subtraction relies on `taken` not being above the limit already.
    check_limit(bytes <= limits::opcode_bytes - taken, "opcode too large");
    taken += bytes;
    if (reading()) pass(m_toolkit.Spend(bytes));
}

// A step without a result leaves one byte in the journal, to say that it is finished.
bool Coder::replayed(void* result, size_t size) {
    if (m_cursor == m_progress->finished) return false;
    if (size > 0) std::memcpy(result, m_progress->journal.data() + m_cursor, size);
    m_cursor += std::max<size_t>(size, 1);
    return true;
}

void Coder::finish(const void* result, size_t size) {
    pass(m_toolkit.Spend(limits::work_per_step));
    Progress& progress = *m_progress;
    const char* bytes = size > 0 ? static_cast<const char*>(result) : "";
    // Drops the values that `fixed` has gathered behind the finished part, before the complete
    // result is put there. With 8 bytes finished and three floats gathered, the journal shrinks
    // from 20 bytes to 8 and ends at 20 again.
    progress.journal.resize(progress.finished);
    progress.journal.insert(progress.journal.end(), bytes, bytes + std::max<size_t>(size, 1));
    m_cursor = progress.finished = progress.journal.size();
    // The next step begins a field and an array of its own. Left as they were, these would make it
    // skip its opening tag or keep the old contents of its target.
    progress.phase = Phase::Opening_Tag;
    progress.array_begun = false;
    progress.room = 0;
}

void Coder::fixed(const Field& field, void* values, size_t count) {
    if (writing()) return put(field, values, count);
    const size_t size = count * field.width;
    if (replayed(values, size)) return;
    if (binary()) {
        pass(m_toolkit.accumulator.TakeBytes(values, size));
    } else {
        // `values` may be a local, so the ones that come before the input ends wait in the journal.
        fill(field, m_progress->journal, m_cursor, count);
        // Must come before `finish`, which cuts the journal back and fills it again from `values`.
        std::copy_n(m_progress->journal.data() + m_cursor, size, static_cast<char*>(values));
    }
    finish(values, size);
}

// Wide enough that a count which is too large is seen as such, and not as its low bits.
int64_t Coder::decimal(std::string_view tag, int64_t value) {
    fixed({tag, Decimal, Field::Signed, sizeof value, true}, &value, 1);
    return value;
}

void Coder::put(const Field& field, const void* values, size_t count) {
    if (m_text) return TextWriter(m_toolkit).field(field, values, count);
    m_toolkit.accumulator.Unit() += std::string_view(static_cast<const char*>(values), count * field.width);
}

// How many values to make room for: no more than the bytes at hand can hold, and at least one.
size_t Coder::batch(const Field& field, size_t wanted) {
    ByteAccumulator& input = m_toolkit.accumulator;
    const bool plain = binary() || field.form == Raw;
    const size_t least_bytes = plain ? field.width : 1;
    // With 10 bytes at hand, a binary field 4 bytes wide gets room for 2 values, and a decimal
    // text field for up to 10, as each takes at least one character.
    const size_t at_hand = input.Peek(least_bytes).size() / least_bytes;
    if (at_hand == 0) pass(input.Shortage());
    return std::min(wanted, at_hand);
}

TK_Status Coder::take(const Field& field, void* out, size_t count, size_t& taken) {
    if (m_text && field.form != Raw) return TextReader(m_toolkit).values(field, static_cast<char*>(out), count, taken);
    TK_TRY(pay_for_inflating(m_toolkit, count * field.width));
    taken = count;
    return m_toolkit.accumulator.TakeBytes(out, count * field.width);
}

void Coder::color(std::string_view tag, Color& color) {
    if (m_text) return field(tag, color);
    std::array<uint8_t, 3> bytes;
    BBaseOpcodeHandler::FloatsToBytes(color.data(), bytes.data(), bytes.size());
    field(tag, bytes);
    if (reading()) BBaseOpcodeHandler::BytesToFloats(bytes.data(), color.data(), bytes.size());
}

void Coder::matrix(const std::array<std::string_view, 4>& row_tags, Matrix& matrix) {
    for (size_t row = 0; row < 4; ++row) {
        field(row_tags[row], std::span(matrix).subspan(4 * row, 3));
        if (reading()) matrix[4 * row + 3] = row == 3 ? 1 : 0;
    }
}

void Coder::addends(std::string_view tag, std::vector<int32_t>& values, int64_t sum) {
    if (writing()) {
        // `array` charges 4 bytes a value and this adds 8, which makes the 12 that `item` charges
        // a reader.
        charge(2 * values.size() * sizeof(int32_t));  // as much more as `item` does
        return array(tag, values, values.size());
    }
    once([&] {
        const Field field = Field::of<int32_t>(tag, Decimal);
        int64_t& missing = m_progress->missing;
        if (!std::exchange(m_progress->array_begun, true)) missing = sum;
        if (m_text) pass(TextReader(m_toolkit).open_field(field, m_progress->phase));
        while (missing > 0) {
            int32_t value = 0;
            size_t taken = 0;
            pass(take(field, &value, 1, taken));
            item(values, values.size()) = value;
            // With a sum of 10, the values 4 and 6 leave 6 and then 0, while 4 and 7 end at -1. A
            // negative value is kept as well, and ends the list at once.
            missing = value < 0 ? 0 : missing - value;
        }
        if (m_text) pass(TextReader(m_toolkit).close_field(field, m_progress->phase));
    });
}

size_t Coder::escaped_length(size_t length) {
    constexpr size_t two_bytes = 254, four_bytes = 255;
    // In binary, 100 goes out as one byte. 254 and 255 cannot stand for themselves, so they go out
    // as 254 with the length behind it in two bytes, as does all up to 65535; 70000 goes out as
    // 255 and four bytes.
    const size_t first = count<uint8_t>("Length", length > UINT16_MAX ? four_bytes : std::min(length, two_bytes));
    if (first == two_bytes) return this->length<uint16_t>("Real_Length", length);
    return first == four_bytes ? this->length<int32_t>("Real_Length", length) : first;
}

void Coder::line(std::string& text) {
    ByteAccumulator& stream = m_toolkit.accumulator;
    if (writing()) {
        charge(2 * text.size());
        stream.Unit() += text;
        if (binary()) stream.Unit() += '\n';
        return;
    }
    once([&] {
        if (!std::exchange(m_progress->array_begun, true)) text.clear();
        for (bool ended = false; !ended;) {
            const std::string_view bytes = stream.Peek(1);
            if (bytes.empty()) pass(stream.Shortage());
            const std::string_view part = bytes.substr(0, bytes.find('\n'));
            // True only if a line feed was found, as `part` is otherwise all of `bytes`. From
            // "ab", a line feed and "cd", two bytes are added to the text and three consumed.
            ended = part.size() < bytes.size();
            charge(2 * part.size());  // while a string grows, it has its old room too
            pass(pay_for_inflating(m_toolkit, part.size()));
            text += part;
            stream.Consume(part.size() + ended);
        }
    });
}

void Coder::objects(Objects& objects, const char* uncloned) {
    if (reading()) return loop([&](size_t) { return read_object(objects, uncloned); });
    charge(objects.size() * limits::nested_opcode_bytes);
    for (const auto& object : objects) pass(object->Write(m_toolkit));
    if (m_text) {
        const IndentScope deeper(m_toolkit);
        TextWriter(m_toolkit).open_element(TKE_Termination);
    } else {
        m_toolkit.accumulator.Unit() += char(TKE_Termination);
    }
    m_toolkit.NoteOpcode(TKE_Termination);
}

// The toolkit's own handlers never read here: one of them is in the middle of the outer opcode.
bool Coder::read_object(Objects& objects, const char* uncloned) {
    std::unique_ptr<BBaseOpcodeHandler>& object = m_progress->nested;
    // An object is still here if the input ended in the middle of it. The next run then skips the
    // opcode, which is already consumed, and resumes the object's own Read.
    if (!object) {
        uint8_t opcode = 0;
        const TK_Status status = read_opcode(m_toolkit, opcode);
        check(status != TK_Done);
        pass(status);
        if (opcode == TKE_Termination) return false;

        charge(limits::nested_opcode_bytes);
        BBaseOpcodeHandler& model = m_toolkit.GetOpcodeHandler(opcode);
        BBaseOpcodeHandler* cloned = nullptr;
        m_progress->keep_nested = model.clone(m_toolkit, &cloned) == TK_Ok;
        object.reset(cloned);
        if (!object) {
            // From here on the object is read only to get past it. That is ruled out if the caller
            // gave a message, if the opcode is the handler's own, or if memory has run out.
            check(!uncloned && opcode != m_handler.Opcode() && !m_toolkit.state.out_of_memory, uncloned);
            object = model.create();
            if (!object) pass(TK_Unavailable(opcode).Read(m_toolkit));
        }
    }
    const TK_Status status = object->Read(m_toolkit);
    // TK_Pause counts as the end of the object too. Any other status but TK_Ok leaves with
    // `nested` still set, ready for the next run.
    if (status != TK_Pause) pass(status);
    if (m_progress->keep_nested) objects.push_back(std::move(object));
    object.reset();
    return true;
}

void Coder::group_line(std::string_view tag, bool closing) {
    if (binary()) return;
    if (writing()) return closing ? TextWriter(m_toolkit).close_group(tag) : TextWriter(m_toolkit).open_group(tag);
    once([&] { pass(closing ? TextReader(m_toolkit).closing_line() : TextReader(m_toolkit).opening_line()); });
}

bool Coder::comes(std::string_view tag, bool written) {
    bool found = written;
    if (writing() || replayed(&found, sizeof found)) return found;
    Phase phase = Phase::Opening_Tag;
    pass(TextReader(m_toolkit).try_field(tag, phase, found));
    finish(&found, sizeof found);
    // Put back after `finish`, which has reset it: `try_field` may already have read the opening
    // tag, and the next step has to go on from there.
    m_progress->phase = phase;
    return found;
}

void Coder::closing_tag() {
    if (binary()) return;
    if (reading()) return once([&] { pass(TextReader(m_toolkit).closing_line()); });
    // The list runs one level inside the element, so the tag steps back out to line up with the
    // opening one.
    const OutdentScope at_element(m_toolkit);
    TextWriter(m_toolkit).close_element(m_handler.Opcode());
    m_toolkit.NoteOpcode(m_handler.Opcode());
}

void Coder::rest_of_line() {
    if (m_text) decode([&] { pass(TextReader(m_toolkit).rest_of_line()); });
}

}  // namespace w3d

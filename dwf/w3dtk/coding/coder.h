#pragma once

// A handler describes its operands once, as calls on a coder, which reads or writes them, in binary or as text:
//
//     void TK_Circle::fields(Coder& io) {
//         io.field("Start", start);
//         ...
//         if (!io.needs(1215)) return;
//         io.field("Flags", flags, Hex);
//         if (flags & has_center) io.field("Center", center);
//     }
//
// Each call is a step. A step that fails, or finds the input at its end, does not return: it leaves `fields` by an
// exception that the handler turns into a status. So the code behind a step can rely on it.
//
// Writing runs the list once. Reading resumes by replay: when more input has come, the list runs again from its top,
// and the finished steps give the values that they gave before. Locals, and changes that can be repeated, therefore
// need no care. Three things do:
//  - `array`, `text` and `objects` keep no copy. Their target is a member, and only a `decode` step changes it later.
//  - Whatever must not be repeated, or costs time, is done inside `once` or `decode`.
//  - The finished turns of a loop are not replayed. What they hand on goes into members, behind their last step.

#include <algorithm>
#include <array>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "dwf/w3dtk/coding/field.h"
#include "dwf/w3dtk/coding/text_form.h"
#include "dwf/w3dtk/limits.h"
#include "dwf/w3dtk/toolkit.h"

namespace w3d {

using Point = std::array<float, 3>;
using Color = std::array<float, 3>;
using Matrix = std::array<float, 16>;  // row by row
using Objects = std::vector<std::unique_ptr<BBaseOpcodeHandler>>;

// What a handler keeps of a half-read opcode.
struct Progress {
    std::vector<char> journal;  // the results of the finished steps, and then what has come of the next one
    size_t finished = 0;        // bytes of the journal
    Phase phase = Phase::Opening_Tag;
    bool array_begun = false;
    size_t room = 0;      // of that array, as far as it is paid for
    int64_t missing = 0;  // of the sum of `addends`
    std::unique_ptr<BBaseOpcodeHandler> nested;
    bool keep_nested = false;
};

// How a step leaves the list.
struct Interruption {
    TK_Status status;
};

class Coder {
public:
    // Reads when it is given a `progress`, else writes.
    Coder(BStreamFileToolkit& toolkit, BBaseOpcodeHandler& handler, Progress* progress)
        : m_toolkit(toolkit), m_handler(handler), m_progress(progress), m_text(toolkit.GetHsxMode()) {}

    BStreamFileToolkit& toolkit() const { return m_toolkit; }
    BBaseOpcodeHandler& handler() const { return m_handler; }
    bool reading() const { return m_progress != nullptr; }
    bool writing() const { return !reading(); }
    bool binary() const { return !m_text; }

    // The version of the stream that is read, or the one that is written for.
    int version() const { return reading() ? m_toolkit.state.file_version : m_toolkit.options.target_version; }
    bool since(int version) const { return this->version() >= version; }
    // Like `since`; a writer then also notes that its object needs that version.
    bool needs(int version) const;

    // --- Values of a fixed size. The binary form holds them as their type has them.

    template <Number T>
    void field(std::string_view tag, T& value, Form form = Decimal) {
        fixed(Field::of<T>(tag, form, true), &value, 1);
    }
    template <Number T, size_t N>
    void field(std::string_view tag, std::array<T, N>& values, Form form = Decimal) {
        fixed(Field::of<T>(tag, form), values.data(), N);
    }
    // For a few values, such as a row of a matrix.
    template <Number T, size_t N>
    void field(std::string_view tag, std::span<T, N> values, Form form = Decimal) {
        fixed(Field::of<T>(tag, form), values.data(), values.size());
    }

    // Writes `value` as a `Wire`, or reads one. The answer is what stands in the stream.
    template <Number Wire>
    Wire value(std::string_view tag, auto value, Form form = Decimal) {
        Wire wire = static_cast<Wire>(value);
        field(tag, wire, form);
        return wire;
    }

    // The piece of a mask that begins at bit `shift` and is a `Wire` wide. A reader adds it to the mask.
    template <std::unsigned_integral Wire, std::integral Mask>
    void bits(std::string_view tag, Mask& mask, int shift, Form form = Hex) {
        const Wire piece = Wire(uint32_t(mask) >> shift);
        // In the text form, the first line may hold the whole mask.
        const uint32_t taken = m_text && shift == 0 ? value<uint32_t>(tag, piece, form) : value<Wire>(tag, piece, form);
        if (reading()) mask = Mask((shift == 0 ? 0 : uint32_t(mask)) | taken << shift);
    }

    // Three bytes in binary, three floats as text.
    void color(std::string_view tag, Color& color);

    // The four rows without their last column, which a reader sets to 0, 0, 0, 1.
    void matrix(const std::array<std::string_view, 4>& row_tags, Matrix& matrix);

    // --- Counts, and what they count

    // Writes `count` or reads one: a `Wire` in binary, any number as text. Fails, with `message`, for one that is
    // negative, above `limit` or too large for the wire.
    template <Number Wire = int32_t>
    size_t count(std::string_view tag, size_t count, const char* message = nullptr, size_t limit = limits::count) {
        if (binary()) limit = std::min<size_t>(limit, std::numeric_limits<Wire>::max());
        check(reading() || count <= limit, message);
        const int64_t stated = binary() ? value<Wire>(tag, count) : decimal(tag, int64_t(count));
        check(BBaseOpcodeHandler::ValidateCount(stated, int64_t(limit)), message);
        return size_t(stated);
    }

    // A count of bytes, which is bounded only by what the array behind it may take.
    template <Number Wire = int32_t>
    size_t length(std::string_view tag, size_t length, const char* message = nullptr) {
        return count<Wire>(tag, length, message, INT32_MAX);
    }

    // Writes the first `count` values, and fails if there are fewer. A reader's vector grows as they arrive.
    template <Number T>
    void array(std::string_view tag, std::vector<T>& values, size_t count, Form form = Decimal) {
        sequence(Field::of<T>(tag, form), values, count);
    }
    // The same for the bytes of a string, or for wider units that are kept in one.
    template <Number Unit = uint8_t>
    void text(std::string_view tag, std::string& text, size_t count, Form form = Raw) {
        sequence(Field::of<Unit>(tag, form), text, count);
    }

    // Numbers without a count: a reader takes them until they add up to `sum` or more, or one is negative.
    void addends(std::string_view tag, std::vector<int32_t>& values, int64_t sum);

    // "Length", a byte; its values 254 and 255 announce a "Real_Length" of two and of four bytes.
    size_t escaped_length(size_t length);

    // A text behind its length.
    template <Number Wire>
    void counted_text(std::string_view length_tag, std::string_view tag, std::string& text,
                      const char* too_long = nullptr) {
        this->text(tag, text, length<Wire>(length_tag, text.size(), too_long));
    }
    // The same where the text form has no line for an empty text.
    template <Number Wire>
    void optional_text(std::string_view length_tag, std::string_view tag, std::string& text) {
        if (const size_t stated = length<Wire>(length_tag, text.size())) this->text(tag, text, stated);
    }

    // Bytes up to a line feed, which is no part of `text`, without any tags.
    void line(std::string& text);

    // --- Loops

    // Calls `turn` with 0, 1, 2, ... until it answers false.
    template <class Turn>
    void loop(Turn turn);

    template <class Turn>
    void repeat(size_t count, Turn turn) {
        if (count > 0) loop([&](size_t i) { return turn(i), i + 1 < count; });
    }

    // Calls `each` on the first `count` items. A reader adds them one by one.
    template <class Item, class Each>
    void list(std::vector<Item>& items, size_t count, Each each) {
        check(reading() || count <= items.size());
        repeat(count, [&](size_t i) { each(item(items, i)); });
    }

    // Item `i`, which a reader adds if it is the next one. For loops that have no count.
    template <class Items>
    auto& item(Items& items, size_t i) {
        const bool added = reading() && i == items.size();
        if (added || writing())
            charge(3 * sizeof items[0]);  // while a vector grows, it has its old room and twice that
        if (added) items.emplace_back();
        return items[i];
    }

    // Whole opcodes, up to a Termination. Where the toolkit's handler of one cannot be cloned, a reader fails with
    // `uncloned`; without that message it reads and drops the object, unless that has this handler's own opcode.
    void objects(Objects& objects, const char* uncloned = nullptr);

    // Runs `inner` one level deeper, and fails beyond `limits::nesting`. For fields that recur.
    template <class Inner>
    void nested(Inner inner) {
        check_limit(m_toolkit.state.nesting < limits::nesting, "nested too deeply");
        const Level level(m_toolkit.state.nesting);
        inner();
    }

    // --- Steps that move no bytes

    // Runs `action`, which takes no steps, but not again in a replay.
    template <class Action>
    void once(Action action) {
        if (writing()) return action();
        if (replayed()) return;
        action();
        finish();
    }
    // The same, for a reader only.
    template <class Action>
    void decode(Action action) {
        if (reading()) once(action);
    }

    // Counts memory that a `decode` is about to take against `limits::opcode_bytes`. Arrays and lists do so themselves,
    // also in a writer, which so refuses what a reader would.
    void charge(uint64_t bytes);

    [[noreturn]] void fail(const char* message = nullptr) const;
    void check(bool holds, const char* message = nullptr) const {
        if (!holds) [[unlikely]]
            fail(message);
    }
    // The same for what may be sound, but would take too much.
    void check_limit(bool holds, const char* message) const {
        if (!holds) m_toolkit.state.over_limit = true;
        check(holds, message);
    }
    // Leaves the list with any status but TK_Ok.
    static void pass(TK_Status status) {
        if (status != TK_Ok) [[unlikely]]
            throw Interruption{status};
    }

    // Adds to the opcode's line in the log. `make` returns the text, and is called only when it is wanted.
    template <class Make>
    void log(Log_Option option, Make make) {
        // A step in any case: the log may be switched before a replay.
        once([&] {
            if (m_toolkit.Logs(option)) m_toolkit.AppendLog(make());
        });
    }

    // --- What only the text form has. In binary these move nothing.

    // The fields of `inner` between a pair of tags.
    template <class Inner>
    void group(std::string_view tag, Inner inner) {
        group_line(tag, false);
        {
            const IndentScope deeper(m_toolkit);
            inner();
        }
        group_line(tag, true);
    }

    // Whether the next field has this tag, for a choice that is made by the tag. A writer is given back `written`.
    // If so, the next step must be that field. REQUIRES: !binary().
    bool comes(std::string_view tag, bool written);

    // The element's closing tag, which the handler writes behind the list unless it is told `leave_open`.
    void closing_tag();
    void leave_open() { m_left_open = true; }
    bool is_left_open() const { return m_left_open; }

    void rest_of_line();

private:
    struct Level {
        explicit Level(int& depth) : m_depth(++depth) {}
        ~Level() { --m_depth; }
        int& m_depth;
    };

    // Whether the next step is finished already. If so, it gives its result once more.
    bool replayed(void* result = nullptr, size_t size = 0);
    void finish(const void* result = nullptr, size_t size = 0);

    void fixed(const Field& field, void* values, size_t count);
    int64_t decimal(std::string_view tag, int64_t value);
    template <class Values>
    void sequence(const Field& field, Values& values, size_t count);
    template <class Values>
    void fill(const Field& field, Values& values, size_t start, size_t count);

    void put(const Field& field, const void* values, size_t count);
    size_t batch(const Field& field, size_t wanted);
    TK_Status take(const Field& field, void* out, size_t count, size_t& taken);
    void group_line(std::string_view tag, bool closing);
    bool read_object(Objects& objects, const char* uncloned);

    BStreamFileToolkit& m_toolkit;
    BBaseOpcodeHandler& m_handler;
    Progress* m_progress;
    size_t m_cursor = 0;  // in the journal
    bool m_text;
    bool m_left_open = false;
};

// The journal holds a loop's counter and the steps of its present turn only, so a replay costs the same at every turn.
template <class Turn>
void Coder::loop(Turn turn) {
    if (writing()) {
        for (size_t i = 0; turn(i);) ++i;
        return;
    }
    constexpr size_t ended = SIZE_MAX;
    const size_t start = m_cursor;
    size_t next = 0;
    if (!replayed(&next, sizeof next)) finish(&next, sizeof next);
    while (next != ended) {
        next = turn(next) ? next + 1 : ended;
        m_progress->finished = start;
        finish(&next, sizeof next);
    }
}

template <class Values>
void Coder::sequence(const Field& field, Values& values, size_t count) {
    if (writing()) {
        check(count <= values.size() * sizeof values[0] / field.width, "fewer values than announced");
        charge(count * field.width);
        return put(field, values.data(), count);
    }
    if (replayed()) return;
    if (!m_progress->array_begun) {
        values.clear();
        m_progress->array_begun = true;
    }
    fill(field, values, 0, count);
    finish();
}

// Reads on until `values` has `count` of the field's values behind its first `start` elements.
template <class Values>
void Coder::fill(const Field& field, Values& values, size_t start, size_t count) {
    const size_t scale = field.width / sizeof values[0];  // the journal holds values of any width as bytes
    const size_t end = start + count * scale;
    if (m_text) pass(TextReader(m_toolkit).open_field(field, m_progress->phase));
    while (values.size() < end) {
        const size_t had = values.size();
        const size_t wanted = batch(field, (end - had) / scale);
        const size_t size = had + wanted * scale;
        if (m_progress->array_begun && size > m_progress->room) {
            // Room comes in steps of four that end at the announced size: never far ahead of what has arrived, and
            // little is copied twice. Nor is it paid sooner, since a damaged count may announce anything.
            size_t room = end;
            while (room / 4 >= size) room /= 4;
            charge((room - m_progress->room) * sizeof values[0]);
            m_progress->room = room;
            values.reserve(room);
        }
        values.resize(size);
        size_t taken = 0;
        const TK_Status status = take(field, values.data() + had, wanted, taken);
        values.resize(had + taken * scale);
        pass(status);
    }
    if (m_text) pass(TextReader(m_toolkit).close_field(field, m_progress->phase));
}

}  // namespace w3d

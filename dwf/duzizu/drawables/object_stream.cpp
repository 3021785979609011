/*
 * Reads and writes a bracketed list of objects within the operand of another opcode. `read`
 * alternates between `begin_object`, which identifies an object and creates it, and
 * `finish_object`, which reads its operand and hands it to `accept` and `add`. The members for the
 * stage, the bracket and the pending object keep the progress, so a call repeated after
 * `Need_More_Data` continues there. `read_with_head` and `write_with_head` put a derived class's
 * head before the list and ")" behind it.
 */
#include "dwf/duzizu/drawables/object_stream.h"

#include "dwf/duzizu/codec.h"
#include "dwf/duzizu/dispatch.h"
#include "dwf/duzizu/replay.h"
#include "dwfcore/Refusal.h"

using namespace w2d;

namespace {

// The most that points, texts and data take for each of their bytes in a stream.
constexpr size_t memory_per_operand_byte = 4;

}  // namespace

// The vector's pointers would delete the objects, so they are let go first when the list does not
// own them. A pending object was never handed out and is deleted either way.
WT_Object_Stream::~WT_Object_Stream() {
    if (owns_objects) return;
    for (auto& object : m_objects) (void)object.release();
}

// The ownership flag is swapped along with the objects, so that the old ones, now in `other`,
// still end by their own rule. Progress in reading is not moved.
WT_Object_Stream& WT_Object_Stream::operator=(WT_Object_Stream&& other) noexcept {
    std::swap(owns_objects, other.owns_objects);
    m_objects.swap(other.m_objects);
    std::swap(m_passed, other.m_passed);
    return *this;
}

WT_Result WT_Object_Stream::add(WT_Object* object) {
    if (!object) return WT_Result::Usage_Error;
    m_objects.emplace_back(object);
    return WT_Result::Success;
}

bool WT_Object_Stream::next() {
    if (m_passed == m_objects.size()) return false;
    ++m_passed;
    return true;
}

WT_Result WT_Object_Stream::serialize(WT_File& file) const {
    if (m_objects.empty()) return WT_Result::Success;
    // The points of a macro are counted from where it will be drawn.
    const WT_Transform& transform = file.options.transform;
    const Override unmoved(file.options.transform, file.in_macro ? transform.without_move() : transform);
    WT_TRY(file.write('('));
    for (const auto& object : m_objects) WT_TRY(replay(*object, file));
    // A drawable held back for merging has to come out before the bracket, or it would land behind
    // the list.
    WT_TRY(file.flush_deferred_drawable());
    return file.write(')');
}

WT_Result WT_Object_Stream::read(const WT_Opcode& enclosing, WT_File& file) {
    if (file.list_depth >= limits::list_depth) return DWFCore::refused(WT_Result::Corrupt_Data);
    const Override deeper(file.list_depth, file.list_depth + 1);
    const bool ascii = enclosing.type() == WT_Opcode::Extended_ASCII;
    const char open = ascii ? '(' : '{', close = ascii ? ')' : '}';

    uint8_t byte = 0;
    if (!m_inside) {
        WT_TRY(file.peek(byte));
        if (byte == close) return WT_Result::Success;
        WT_TRY(expect(file, open));
        m_inside = true;
    }
    for (;;) {
        // The opcode of a pending object is already consumed, so its operand must be finished
        // before another opcode is looked for.
        if (m_pending) WT_TRY(finish_object(file));
        WT_TRY(file.peek_past_blanks(byte));
        if (byte == close) break;
        WT_TRY(begin_object(file));
    }
    m_inside = false;
    return expect(file, close);
}

WT_Result WT_Object_Stream::begin_object(WT_File& file) {
    WT_TRY(m_pending_opcode.read_opcode(file));
    const Stream_Class* const named = class_for_opcode(m_pending_opcode, file.rendition());
    if (!named) return WT_Result::Corrupt_Data;
    WT_TRY(file.budget.hold(named->size));
    m_pending = named->make(m_pending_opcode);
    // Taken behind the opcode and kept across calls, so an operand of 100 bytes that arrives in
    // pieces is still charged 4 * 100 = 400 in the end.
    m_pending_start = file.bytes_consumed();
    return WT_Result::Success;
}

WT_Result WT_Object_Stream::finish_object(WT_File& file) {
    WT_TRY(m_pending->read_operands(m_pending_opcode, file));
    std::unique_ptr<WT_Object> object = std::move(m_pending);
    // A list has paid for its own objects.
    if (!dynamic_cast<const WT_Object_Stream*>(object.get())) {
        WT_TRY(file.budget.hold(memory_per_operand_byte * (file.bytes_consumed() - m_pending_start)));
    }
    WT_TRY(accept(*object, file));
    // Released only once `add` has succeeded; until then a failure deletes the object here.
    WT_TRY(add(object.get()));
    (void)object.release();
    return WT_Result::Success;
}

WT_Result WT_Object_Stream::read_with_head(const WT_Opcode& opcode, WT_File& file) {
    materialized = false;
    if (opcode.type() != WT_Opcode::Extended_ASCII) return WT_Result::Wrong_Opcode_Form;
    if (m_stage == At_Head) {
        // An interrupted head is read again from its start, whereas the list keeps its own
        // progress and so stays outside `all_or_nothing`.
        WT_TRY(file.all_or_nothing([&] { return read_head(file); }));
        m_stage = At_List;
    }
    if (m_stage == At_List) {
        WT_TRY(guarded([&] { return WT_Object_Stream::read(opcode, file); }));
        m_stage = At_End;
    }
    WT_TRY(expect(file, ')'));
    m_stage = At_Head;
    file.nesting_level = opcode.start_level();
    materialized = true;
    return WT_Result::Success;
}

WT_Result WT_Object_Stream::write_with_head(WT_File& file) const {
    if (file.list_depth >= limits::list_depth) return WT_Result::Usage_Error;
    WT_TRY(sync(file, WT_Rendition::All_Bits));
    WT_TRY(file.flush_deferred_drawable());
    const Override unmerged(file.options.allow_drawable_merging, false);
    const Override deeper(file.list_depth, file.list_depth + 1);
    // An overpost within a macro turns this off, but the transform has already lost its move in
    // the macro's own `serialize`.
    const Override kind(file.in_macro, class_id() == Macro_Definition_ID);

    const WT_Rendition before = file.wanted_rendition();
    return file.note_failure(guarded([&]() -> WT_Result {
        WT_TRY(write_head(file));
        WT_TRY(WT_Object_Stream::serialize(file));
        want_members(before, before.differences(file.wanted_rendition()), file);
        return file.write(')');
    }));
}

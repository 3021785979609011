#pragma once

#include <memory>
#include <vector>

#include "dwf/duzizu/object.h"

// Objects that stand between brackets inside the operand of another. By itself it is no opcode: reading, skipping and
// processing it are a `Usage_Error`. A copy starts empty, and an assignment leaves the objects alone; a move takes them
// along.
class WT_Object_Stream : public WT_Object {
public:
    WT_Object_Stream() = default;
    WT_Object_Stream(const WT_Object_Stream& other) : WT_Object(other) {}
    WT_Object_Stream(WT_Object_Stream&& other) noexcept { *this = std::move(other); }
    WT_Object_Stream& operator=(const WT_Object_Stream&) { return *this; }
    WT_Object_Stream& operator=(WT_Object_Stream&& other) noexcept;
    ~WT_Object_Stream() override;

    // Appends the object and takes it over. `Usage_Error` for null.
    virtual WT_Result add(WT_Object* object);
    // While this is off, the objects outlive the list: whoever turns it off deletes them.
    bool owns_objects = true;

    size_t count() const { return m_objects.size(); }
    WT_Object& operator[](size_t index) const { return *m_objects[index]; }
    // A cursor, which starts before the first object and stays on the last.
    void reset() { m_passed = 0; }
    bool next();
    WT_Object* current() const { return m_passed > 0 ? m_objects[m_passed - 1].get() : nullptr; }

    WT_Type object_kind() const override { return Unknown; }
    WT_ID class_id() const override { return Unknown_ID; }
    WT_Result read_operands(const WT_Opcode&, WT_File&) override { return WT_Result::Usage_Error; }
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override { return read_operands(opcode, file); }
    WT_Result process(WT_File&) override { return WT_Result::Usage_Error; }

    // The objects between parentheses, up to the first failure; nothing at all for an empty list.
    WT_Result serialize(WT_File& file) const override;
    // Appends the objects between the brackets of `enclosing`'s form. The closing bracket of `enclosing` in place of
    // the opening one is an empty list, and stays in the stream. After `Need_More_Data` it goes on where it stopped,
    // so that no object is accepted twice. REQUIRES: not within `WT_File::all_or_nothing`.
    WT_Result read(const WT_Opcode& enclosing, WT_File& file) override;
    // Sees each object that is read, before it is added. A failure ends the reading.
    virtual WT_Result accept(WT_Object&, WT_File&) { return WT_Result::Success; }
    // Whether attributes inside the list can hold behind it, as they do in a stream. Those of a page end with it.
    virtual bool acts_outside() const { return true; }

protected:
    // For the opcodes that are a head, the list and ")". Both call the class for its head.
    WT_Result read_with_head(const WT_Opcode& opcode, WT_File& file);
    // The wanted attributes are afterwards what they were before. A refusal of one of the objects is a failure of the
    // file, since the opcode has begun.
    WT_Result write_with_head(WT_File& file) const;
    virtual WT_Result read_head(WT_File&) { return WT_Result::Success; }
    virtual WT_Result write_head(WT_File&) const { return WT_Result::Success; }

private:
    WT_Result begin_object(WT_File& file);
    WT_Result finish_object(WT_File& file);

    std::vector<std::unique_ptr<WT_Object>> m_objects;
    size_t m_passed = 0;

    enum { At_Head, At_List, At_End } m_stage = At_Head;
    bool m_inside = false;                 // the opening bracket has been read
    std::unique_ptr<WT_Object> m_pending;  // waits for the rest of its operand
    WT_Opcode m_pending_opcode;
    int64_t m_pending_start = 0;
};

#pragma once

// The bases of everything that stands in a 2D stream. One opcode is one object: it reads its operand from a `WT_File`,
// is handed to the file's action for its class, and writes itself back.
//
// A class derives from `WT_Class`, `WT_Attribute_Of` or `WT_Value_Attribute`, has a row in classes.def, states its
// `opcodes`, and defines `read` and `serialize`. All else is given here. attributes/line_weight.h is a small example.

#include <cstdint>
#include <span>
#include <tuple>

#include "dwf/duzizu/geometry.h"
#include "dwf/duzizu/opcode.h"
#include "dwf/duzizu/result.h"

class WT_Drawing_Info;
#define WT_CLASS(Name, field, id, kind) class WT_##Name;
#include "dwf/duzizu/classes.def"

class WT_Object {
public:
    enum WT_Type { Unknown, Attribute, Drawable, Definition, Compression, Wrapper = 6, Option, Informational };
    enum WT_ID {
        Generic_Option_ID = 47,
#define WT_CLASS(Name, field, id, kind) Name##_ID = id,
#define WT_PART(Name, id, kind) Name##_ID = id,
#include "dwf/duzizu/classes.def"
    };

    WT_Object() = default;
    // A copy has not been read from anywhere.
    WT_Object(const WT_Object&) noexcept {}
    WT_Object& operator=(const WT_Object&) = default;
    virtual ~WT_Object() = default;

    virtual WT_Type object_kind() const = 0;
    virtual WT_ID class_id() const = 0;

    // Reads the operand that follows `opcode`. After `Need_More_Data`, call it again when the stream has more.
    virtual WT_Result read_operands(const WT_Opcode& opcode, WT_File& file);
    // Consumes the operand for a caller that has no use for it, even one whose values `read_operands` refuses.
    virtual WT_Result skip_over(const WT_Opcode& opcode, WT_File& file);
    // Calls the file's action for the class.
    virtual WT_Result process(WT_File& file) = 0;
    // Writes the opcode in the form that the file's options ask for. The object stays as it is.
    virtual WT_Result serialize(WT_File& file) const = 0;

    // Whether the whole operand has been read.
    bool materialized = false;

protected:
    // Reads the operand from its first byte to its last, the closing bracket included. When it fails, the file goes
    // back to where the operand began, and `read` may be run afresh: so it keeps no stage, overwrites rather than
    // appends, and does whatever others can see only behind its last read.
    virtual WT_Result read(const WT_Opcode& opcode, WT_File& file);
    // For an operand that may be very long: the file does not go back, and `read` goes on where it stopped.
    virtual bool resumes(const WT_Opcode&) const { return false; }

private:
    WT_Result attempt_read(const WT_Opcode& opcode, WT_File& file);
};

// A piece of the state that drawables are drawn with; see `WT_Rendition`.
class WT_Attribute : public WT_Object {
public:
    WT_Type object_kind() const override { return Attribute; }

    // Writes the attribute and makes it the file's current one, unless it is that already.
    virtual WT_Result sync(WT_File& file) const = 0;
    // Of the same class, and equal in value.
    virtual bool operator==(const WT_Attribute& other) const = 0;
};

class WT_Drawable : public WT_Object {
public:
    WT_Type object_kind() const override { return Drawable; }

    // The box around the geometry, widened by half the current line weight of `file` if there is one.
    // Worked out at the first call; clear `bounds_set` to have it done again.
    WT_Logical_Box bounds(WT_File* file = nullptr);
    bool bounds_set = false;

    // For the classes whose neighbours can be joined; see `WT_File::merge_or_delay_drawable`.
    // Makes a copy of this the file's delayed drawable.
    virtual WT_Result defer(WT_File& file) const;
    // Writes the opcode now.
    virtual WT_Result flush_deferred(WT_File& file) const;
    // Takes in the geometry of `other` if the two join. REQUIRES: `other` is of the same class.
    virtual bool merge(const WT_Drawable& other);

    // Calls `extend_bounds` with the geometry.
    virtual void update_bounds(WT_File*) {}
    void extend_bounds(std::span<const WT_Logical_Point> points, WT_File* file);
    void extend_bounds(const WT_Logical_Point& point, WT_File* file) { extend_bounds({&point, 1}, file); }

private:
    WT_Logical_Box m_bounds;
};

// A field of another object's operand, which is read and written only as a part of that.
class WT_Option : public WT_Object {
public:
    WT_Type object_kind() const override { return Option; }
    WT_ID class_id() const override { return Generic_Option_ID; }
    WT_Result process(WT_File&) override { return WT_Result::Success; }
    WT_Result serialize(WT_File&) const override { return WT_Result::Usage_Error; }
    using WT_Object::read_operands;
    using WT_Object::skip_over;

    virtual WT_Result read_operands(WT_Object& parent, const WT_Option_Opcode& opcode, WT_File& file);
    virtual WT_Result serialize(const WT_Object& parent, WT_File& file) const;
    virtual WT_Result skip_over(const WT_Option_Opcode& opcode, WT_File& file);
};

namespace w2d {

// A class's row in classes.def.
template <class Class>
struct Row;

#define WT_CLASS(Name, field, number, type)                             \
    template <>                                                         \
    struct Row<WT_##Name> {                                             \
        static constexpr WT_Object::WT_ID id = WT_Object::Name##_ID;    \
        static constexpr WT_Object::WT_Type kind = WT_Object::type;     \
        static WT_Result call_action(WT_##Name& object, WT_File& file); \
    };
#include "dwf/duzizu/classes.def"

// The attribute of that class in the file's current rendition, which is marked as changed.
template <class Attribute>
Attribute& current(WT_File& file);

// Before an attribute is written, be it by `sync` or by its own `serialize`: readers will have it from here on, unless
// it stands in a macro. For those that mean something without the others.
template <class Attribute>
void enter_force(const Attribute& attribute, WT_File& file);

#define WT_MEMBER(Name, field, id, bit) \
    template <>                         \
    WT_##Name& current(WT_File& file);  \
    template <>                         \
    void enter_force(const WT_##Name& attribute, WT_File& file);
#define WT_PAGE_MEMBER(Name, field, id, bit) \
    template <>                              \
    WT_##Name& current(WT_File& file);
#include "dwf/duzizu/classes.def"

}  // namespace w2d

// What follows from a class's row and its `opcodes`.
template <class Self, class Base = WT_Object>
class WT_Class : public Base {
public:
    using Base::Base;

    WT_Object::WT_Type object_kind() const override { return w2d::Row<Self>::kind; }
    WT_Object::WT_ID class_id() const override { return w2d::Row<Self>::id; }

    WT_Result read_operands(const WT_Opcode& opcode, WT_File& file) override {
        return Self::opcodes.has_form_of(opcode) ? Base::read_operands(opcode, file) : wrong_form;
    }
    WT_Result skip_over(const WT_Opcode& opcode, WT_File& file) override {
        return Self::opcodes.has_form_of(opcode) ? Base::skip_over(opcode, file) : wrong_form;
    }
    WT_Result process(WT_File& file) override { return w2d::Row<Self>::call_action(static_cast<Self&>(*this), file); }

    // The action of a new file. A class that has more to do declares its own.
    static WT_Result default_callback(Self&, WT_File&) { return WT_Result::Success; }

private:
    static constexpr WT_Result wrong_form = WT_Result::Wrong_Opcode_Form;
};

// An attribute of the rendition. The class says what counts in a comparison by a public
// `auto fields() const { return std::tie(...); }`, or by an `equals` of its own.
template <class Self>
class WT_Attribute_Of : public WT_Class<Self, WT_Attribute> {
public:
    bool equals(const Self& other) const { return self().fields() == other.fields(); }
    friend bool operator==(const Self& a, const Self& b) { return a.equals(b); }
    bool operator==(const WT_Attribute& other) const override {
        return other.class_id() == this->class_id() && self().equals(static_cast<const Self&>(other));
    }

    WT_Result sync(WT_File& file) const override {
        Self& current = w2d::current<Self>(file);
        if (self().equals(current)) return WT_Result::Success;
        // First, so that one that is refused costs a caller who sets it for each drawable only the first.
        current = self();
        return this->serialize(file);
    }

    static WT_Result default_callback(Self& attribute, WT_File& file) {
        w2d::current<Self>(file) = attribute;
        return WT_Result::Success;
    }

private:
    const Self& self() const { return static_cast<const Self&>(*this); }
};

// An attribute that is one number, flag or keyword.
template <class Self, class Value, Value initial = Value{}>
class WT_Value_Attribute : public WT_Attribute_Of<Self> {
public:
    WT_Value_Attribute(Value value = initial) : m_value(value) {}

    Value value() const { return m_value; }
    virtual void set(Value value) { m_value = value; }
    Value fields() const { return m_value; }

protected:
    Value m_value;
};

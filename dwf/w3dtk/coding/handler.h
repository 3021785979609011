#pragma once

// The base of the library's handlers. A class is its members, which are public, its traits and its field list:
//
//     class TK_Reopen_Segment : public w3d::Handler<TK_Reopen_Segment> {
//     public:
//         TK_Reopen_Segment() : Handler(TKE_Reopen_Segment) {}
//         int32_t index = -1;
//
//     protected:
//         void fields(w3d::Coder& io) override;
//     };
//
// `Read` starts from the members of a new handler, so nothing that a stream leaves out is stale. `Write` gives the
// whole opcode or, when it fails or has no room at all, nothing; it can be repeated without `Reset`.

#include <memory>
#include <type_traits>
#include <typeinfo>

#include "dwf/w3dtk/coding/coder.h"
#include "dwf/w3dtk/opcode_handler.h"

namespace w3d {

struct Traits {
    int since = 0;             // for an older target, nothing is written
    int binary_since = 0;      // the same, where the text form is written for any target
    int objects = 1;           // what the opcode adds to the stream's count of objects
    bool tagged = false;       // a Tag may follow it
    bool clonable = true;      // so that it is kept when it stands in a collection
    bool reset_keeps = false;  // `Reset` leaves the members as they are
};

// An empty handler for that opcode, whether its class serves one or several.
template <class Class>
Class blank(uint8_t opcode) {
    if constexpr (std::is_constructible_v<Class, uint8_t>) {
        return Class(opcode);
    } else {
        return Class();
    }
}

// `count` values from a caller's array, or as many zeros for a null pointer. None for a negative count.
template <class T>
std::vector<T> copied(const T* values, int64_t count) {
    const size_t size = size_t(std::max<int64_t>(count, 0));
    return values ? std::vector<T>(values, values + size) : std::vector<T>(size);
}

// The part of `Handler` that is the same for all classes.
class FieldHandler : public BBaseOpcodeHandler {
public:
    using BBaseOpcodeHandler::BBaseOpcodeHandler;
    FieldHandler(const FieldHandler& other) noexcept : BBaseOpcodeHandler(other) {}
    FieldHandler& operator=(const FieldHandler&) noexcept { return *this; }

    TK_Status Read(BStreamFileToolkit& toolkit) override;
    TK_Status Write(BStreamFileToolkit& toolkit) override;
    void Reset() override;
    TK_Status clone(BStreamFileToolkit& toolkit, BBaseOpcodeHandler** out) const override;

protected:
    virtual void fields(Coder&) {}

    // Whether anything is written at all; and the place for what must be settled before the opcode goes out.
    virtual bool prepare(BStreamFileToolkit& toolkit);
    virtual int counted_objects(const BStreamFileToolkit&) const { return class_traits().objects; }
    // Writes what follows the opcode, and in the text form its element.
    virtual TK_Status write_tags(BStreamFileToolkit& toolkit);

    // Gives the members the values of a new handler.
    virtual void clear() = 0;

private:
    virtual const Traits& class_traits() const = 0;
    virtual const std::type_info& class_type() const = 0;

    void run(Coder& io);
    TK_Status write_whole(BStreamFileToolkit& toolkit);

    Progress m_progress;
};

template <class Self, class Base = FieldHandler>
class Handler : public Base {
public:
    static constexpr Traits traits{};

    explicit Handler(uint8_t opcode) : Base(opcode) {}

    std::unique_ptr<BBaseOpcodeHandler> create() const override {
        return std::make_unique<Self>(blank<Self>(this->Opcode()));
    }

protected:
    void clear() override {
        Self& self = static_cast<Self&>(*this);
        // Moved out first, since a string that is only assigned to keeps its room.
        if constexpr (!Self::traits.reset_keeps) {
            [[maybe_unused]] const Self dropped(std::move(self));
        }
        self = blank<Self>(this->Opcode());
    }

private:
    const Traits& class_traits() const final { return Self::traits; }
    const std::type_info& class_type() const final { return typeid(Self); }
};

}  // namespace w3d

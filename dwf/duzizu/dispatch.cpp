/*
 * Maps an opcode to the class that reads it and makes the object, and ties each class to its
 * callback. The table of single bytes is computed at compile time, and those of extended tokens
 * and numbers when a class is first looked up. All of them are filled by including classes.def
 * with `WT_CLASS` defined as the step for one class. Where two classes claim the same opcode, the
 * state of the rendition decides.
 */
#include "dwf/duzizu/dispatch.h"

#include <unordered_map>

#include "dwf/duzizu/file.h"
#include "dwf/duzizu/rendition.h"

#define WT_INCLUDE_CLASSES
#include "dwf/duzizu/classes.def"

using namespace w2d;

namespace {

template <class Class>
std::unique_ptr<WT_Object> make(const WT_Opcode& opcode) {
    if constexpr (std::is_constructible_v<Class, const WT_Opcode&>) {
        return std::make_unique<Class>(opcode);
    } else {
        return std::make_unique<Class>();
    }
}

// A class without a `reusable` constant simply fails the concept, so `stream_class` needs no
// special case for it.
template <class Class>
concept Reusable = Class::reusable && std::derived_from<Class, WT_Drawable>;

// One constant per class with a fixed address, which is what the `Claimants` keep.
template <class Class>
constexpr Stream_Class stream_class{make<Class>, Class::opcodes.when, Reusable<Class>, sizeof(Class)};

template <class Class>
constexpr void claim_bytes(std::array<Claimants, 256>& table) {
    if constexpr (requires { Class::opcodes; }) {
        // The conversion to `uint8_t` matters for opcodes above 127: as a signed `char`, 0x92
        // would be a negative index.
        for (uint8_t byte : Class::opcodes.bytes) table[byte].add(stream_class<Class>);
    }
}

// Of the extended opcodes.
struct Tables {
    Tables() {
// The order of the rows counts: of two claimants, the condition of the one added first is tested,
// and the second gets whatever that one declines.
#define WT_CLASS(Name, field, id, kind) add<WT_##Name>();
#include "dwf/duzizu/classes.def"
    }

    template <class Class>
    void add() {
        if constexpr (requires { Class::opcodes; }) add(Class::opcodes, stream_class<Class>);
    }

    void add(const WT_Opcodes& opcodes, const Stream_Class& claimant) {
        for (std::string_view token : opcodes.tokens) {
            // An empty token or the number 0 claims nothing, so neither gets an entry in the maps.
            if (!token.empty()) tokens[token].add(claimant);
        }
        for (uint16_t number : opcodes.numbers) {
            if (number != 0) numbers[number].add(claimant);
        }
    }

    // The keys are views into the `opcodes` constants of the classes, which outlast the table.
    std::unordered_map<std::string_view, Claimants> tokens;
    std::unordered_map<uint16_t, Claimants> numbers;
};

const Stream_Class* look_up(const auto& table, auto key, const WT_Rendition& rendition) {
    const auto found = table.find(key);
    return found == table.end() ? &stream_class<WT_Unknown> : found->second.choose(rendition);
}

}  // namespace

constexpr std::array<Claimants, 256> w2d::single_bytes = [] {
    std::array<Claimants, 256> table;
#define WT_CLASS(Name, field, id, kind) claim_bytes<WT_##Name>(table);
#include "dwf/duzizu/classes.def"
    return table;
}();

const Stream_Class* w2d::class_for_opcode(const WT_Opcode& opcode, const WT_Rendition& rendition) {
    // Built once, on the first call with any type of opcode, and only read after that.
    static const Tables tables;
    switch (opcode.type()) {
        case WT_Opcode::Single_Byte: return class_for_byte(opcode.byte(), rendition);
        case WT_Opcode::Extended_Binary: return look_up(tables.numbers, opcode.number(), rendition);
        case WT_Opcode::Extended_ASCII:
            // Writers end this one token as they like.
            if (opcode.token().starts_with("(Comment")) return &stream_class<WT_Comments>;
            return look_up(tables.tokens, opcode.token(), rendition);
        default: return nullptr;
    }
}

std::unique_ptr<WT_Object> WT_Opcode::make_object_for_opcode(const WT_Rendition& rendition, WT_Result& result) const {
    std::unique_ptr<WT_Object> object;
    result = guarded([&]() -> WT_Result {
        const Stream_Class* const named = class_for_opcode(*this, rendition);
        // Extended opcodes always find at least `WT_Unknown`. Null for anything but a single byte
        // thus means a type that names no class at all, such as the end of options.
        if (!named) return m_type == Single_Byte ? WT_Result::Unknown_Opcode : WT_Result::Internal_Error;
        object = named->make(*this);
        return WT_Result::Success;
    });
    return object;
}

// Through a lambda, since a class may take its object as a constant or as one of its bases.
WT_Object_Actions::WT_Object_Actions() : drawing_info_callback(WT_Drawing_Info::default_callback) {
#define WT_CLASS(Name, field, id, kind) \
    field##_callback = [](WT_##Name& object, WT_File& file) { return WT_##Name::default_callback(object, file); };
#include "dwf/duzizu/classes.def"
}

// Code that knows only the class can reach the matching callback of this file, including one that
// has replaced the default.
#define WT_CLASS(Name, field, id, kind)                                            \
    WT_Result w2d::Row<WT_##Name>::call_action(WT_##Name& object, WT_File& file) { \
        return file.field##_callback(object, file);                                \
    }
#include "dwf/duzizu/classes.def"

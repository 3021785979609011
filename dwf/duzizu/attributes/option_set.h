#pragma once

// What fonts and line styles have in common: they are sets of options, such as "(Height 250)", of which an opcode
// carries only some and leaves the others as they were.

#include <string_view>
#include <tuple>
#include <utility>

#include "dwf/duzizu/codec.h"

namespace w2d {

// An option that is a token and one value.
template <class Value>
class Value_Option : public WT_Option {
public:
    const Value& value() const { return m_value; }
    virtual void set(const Value& value) { m_value = value; }
    bool operator==(const Value_Option& other) const { return m_value == other.m_value; }

    // With its "(".
    std::string_view token() const { return m_token; }
    // Its place in the mask of its set.
    uint16_t bit() const { return m_bit; }

protected:
    Value_Option(const char* token, uint16_t bit, Value value)
        : m_value(std::move(value)), m_bit(bit), m_token(token) {}

    Value m_value;

private:
    uint16_t m_bit;
    const char* m_token;
};

// One option of each class, in the order in which they are written.
template <class... Options>
class Option_Set {
public:
    Option_Set() = default;
    Option_Set(uint16_t present, Options... options) : present(present), m_options(std::move(options)...) {}

    template <class Option>
    const Option& get() const {
        return std::get<Option>(m_options);
    }
    // Makes the option present.
    template <class Option>
    Option& change() {
        present |= get<Option>().bit();
        return std::get<Option>(m_options);
    }

    // The bits of the options whose values differ, be they present or not.
    uint16_t differences(const Option_Set& other) const {
        return ((get<Options>() == other.get<Options>() ? 0 : get<Options>().bit()) | ...);
    }
    // Copies the values that `mask` names.
    void take(const Option_Set& other, uint16_t mask) {
        ((mask & get<Options>().bit() ? void(std::get<Options>(m_options) = other.get<Options>()) : void()), ...);
    }

    // Calls `step` with each option that `mask` names, up to the first failure.
    WT_Result for_each(uint16_t mask, auto&& step) { return visit(m_options, mask, step); }
    WT_Result for_each(uint16_t mask, auto&& step) const { return visit(m_options, mask, step); }

    // Reads options in their text form and the end of `opcode`. Those that it finds are the present ones afterwards;
    // foreign ones are passed over.
    WT_Result read_text(WT_Object& parent, const WT_Opcode& opcode, WT_File& file) {
        present = 0;
        WT_Option_Opcode head;
        WT_TRY(read_options(file, head, [&] {
            const uint16_t bit = ((get<Options>().token() == head.token() ? get<Options>().bit() : 0) | ...);
            if (bit == 0) return skip_option(file, head);
            present |= bit;
            return for_each(bit, [&](WT_Option& option) { return option.read_operands(parent, head, file); });
        }));
        return opcode.skip_past_matching_paren(file);
    }

    uint16_t present = 0;

private:
    static WT_Result visit(auto& options, uint16_t mask, auto& step) {
        WT_Result result;
        const auto go_on = [&](auto& option) {
            return !(mask & option.bit()) || (result = step(option)) == WT_Result::Success;
        };
        (void)(go_on(std::get<Options>(options)) && ...);
        return result;
    }

    std::tuple<Options...> m_options;
};

}  // namespace w2d

#pragma once

// What the tests of all handlers share: streams spelt by hand, and the checks that every opcode must pass.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/w3d/relay.h"

namespace w3d::test {

// hex("28 01") is those two bytes.
std::string hex(std::string_view digits);

// The bytes of numbers as the binary form has them.
template <class... Numbers>
std::string raw(Numbers... numbers) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    return bytes;
}

// An element at the top of a document, from the tags and values of its fields.
std::string element(std::string_view name, std::initializer_list<std::pair<std::string, std::string>> fields);

// What the handler writes.
std::string written(BBaseOpcodeHandler& handler, Syntax syntax = Binary, int version = newest_version);
inline std::string written(BBaseOpcodeHandler&& handler, Syntax syntax = Binary, int version = newest_version) {
    return written(handler, syntax, version);
}

// The message with which writing or reading fails. A test fails if it does not, or if a writer has left any bytes.
std::string write_error(BBaseOpcodeHandler& handler, Syntax syntax = Binary, int version = newest_version);
std::string read_error(std::string_view stream, Syntax syntax = Binary, int version = newest_version);

// The stream, read in pieces of `chunk` and written again.
std::string converted(std::string_view stream, Syntax from, Syntax to, int version = newest_version,
                      size_t chunk = SIZE_MAX);

// Checks that a stream of whole opcodes is written as it was read, however it is cut into buffers on either side,
// and that changing any one byte of it does no harm.
void expect_stable(std::string_view stream, Syntax syntax, int version = newest_version);

// Checks that of both streams, and that each is converted into the other.
void expect_forms(std::string_view binary, std::string_view text, int version = newest_version);

// Has the toolkit hand over each object of class `Class` that it reads under that opcode.
template <class Class>
void collect(BStreamFileToolkit& toolkit, uint8_t opcode, std::vector<Class>& objects) {
    struct Collecting : Class {
        Collecting(uint8_t opcode, std::vector<Class>& objects) : Class(blank<Class>(opcode)), m_objects(objects) {}
        TK_Status Execute(BStreamFileToolkit& toolkit) override {
            const TK_Status status = Class::Execute(toolkit);
            m_objects.push_back(std::move(static_cast<Class&>(*this)));
            return status;
        }
        std::vector<Class>& m_objects;
    };
    toolkit.ReplaceOpcodeHandler(opcode, new Collecting(opcode, objects));
}

// The one object of that opcode in the stream.
template <class Class>
Class read_one(uint8_t opcode, std::string_view stream, Syntax syntax = Binary, int version = newest_version) {
    std::vector<Class> objects;
    Toolkit toolkit(syntax, version);
    collect(toolkit, opcode, objects);
    EXPECT_NE(toolkit.parse(stream), TK_Error) << toolkit.message;
    EXPECT_EQ(objects.size(), 1u);
    return objects.empty() ? blank<Class>(opcode) : std::move(objects.front());
}

}  // namespace w3d::test

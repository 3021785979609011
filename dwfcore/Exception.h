#pragma once

// How every package-level class reports failure:
//
//     throw DWFIOException(u"No file currently open");
//
// The exception notes by itself the qualified name of the function that throws ("DWFCore::DWFFile::open"), the source
// file and the line. A helper that throws on its caller's behalf passes that caller's std::source_location, or a
// function name, as the second argument. Making or copying an exception never allocates and never fails.

#include <cstddef>
#include <exception>
#include <new>
#include <source_location>
#include <string_view>

namespace DWFCore {

class DWFException : public std::exception {
public:
    // Longer messages are cut.
    static constexpr size_t kMaxMessageChars = 511;

    // Takes a literal, a null pointer (no message), or anything that converts to a view, such as a DWFString.
    struct Message {
        Message(const char16_t* chars) noexcept : text(chars ? chars : u"") {}
        template <class Text>
            requires(std::is_class_v<Text> && std::is_convertible_v<const Text&, std::u16string_view>)
        Message(const Text& chars) noexcept : text(chars) {}

        std::u16string_view text;
    };

    explicit DWFException(Message message, std::source_location where = std::source_location::current()) noexcept;
    DWFException(Message message, const char* function,
                 std::source_location where = std::source_location::current()) noexcept;
    // `file` is not copied.
    DWFException(Message message, const char* function, const char* file, unsigned line) noexcept;

    // The name of the class, without its namespace.
    virtual const char16_t* type() const noexcept = 0;

    const char16_t* message() const noexcept { return m_message; }
    // The message in UTF-8.
    const char* what() const noexcept override { return m_what; }
    const char* function() const noexcept { return m_function; }
    const char* file() const noexcept { return m_file; }
    unsigned line() const noexcept { return m_line; }

private:
    char16_t m_message[kMaxMessageChars + 1] = {};
    char m_what[kMaxMessageChars * 3 + 1] = {};
    char m_function[160] = {};
    const char* m_file;
    unsigned m_line;
};

// A literal that can be a template argument.
template <size_t Size>
struct ExceptionName {
    constexpr ExceptionName(const char16_t (&name)[Size]) { std::char_traits<char16_t>::copy(text, name, Size); }
    char16_t text[Size] = {};
};

// The kinds of exception differ in nothing but their name and their base.
template <ExceptionName Name, class Base = DWFException>
class ExceptionKind : public Base {
public:
    using Base::Base;
    const char16_t* type() const noexcept override { return Name.text; }
};

using DWFIOException = ExceptionKind<u"DWFIOException">;
using DWFZlibDataException = ExceptionKind<u"DWFZlibDataException", DWFIOException>;
using DWFXMLDuplicateAttributeException = ExceptionKind<u"DWFXMLDuplicateAttributeException", DWFIOException>;
using DWFMemoryException = ExceptionKind<u"DWFMemoryException">;
using DWFNotImplementedException = ExceptionKind<u"DWFNotImplementedException">;
using DWFNullPointerException = ExceptionKind<u"DWFNullPointerException">;
using DWFInvalidArgumentException = ExceptionKind<u"DWFInvalidArgumentException">;
using DWFOverflowException = ExceptionKind<u"DWFOverflowException">;
using DWFUnexpectedException = ExceptionKind<u"DWFUnexpectedException">;
using DWFStringException = ExceptionKind<u"DWFStringException">;
using DWFDoesNotExistException = ExceptionKind<u"DWFDoesNotExistException">;
using DWFIllegalStateException = ExceptionKind<u"DWFIllegalStateException">;
using DWFInvalidPasswordException = ExceptionKind<u"DWFInvalidPasswordException">;
using DWFInvalidTypeException = ExceptionKind<u"DWFInvalidTypeException">;
using DWFTypeMismatchException = ExceptionKind<u"DWFTypeMismatchException">;
using DWFUserCancelledException = ExceptionKind<u"DWFUserCancelledException">;

// Runs `step`, and reports a lack of memory in it as a DWFMemoryException with that message, in the caller's name.
template <class Step>
decltype(auto) allocating(const char16_t* message, Step&& step,
                          std::source_location where = std::source_location::current()) {
    try {
        return step();
    } catch (const std::bad_alloc&) {
        throw DWFMemoryException(message, where);
    }
}

}  // namespace DWFCore

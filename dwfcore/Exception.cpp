/*
 * Fills an exception's fixed buffers without allocating. The message is kept in UTF-16 and UTF-8,
 * and the function's name is either copied as given or cut out of the compiler's signature. The
 * texts rely on the zeros that the buffers start with for their end.
 */
#include "dwfcore/Exception.h"

#include <span>

#include "platform/text/unicode.h"

namespace DWFCore {
namespace {

// Reduces the compiler's "T& Space::Class<T>::get(int) [with T = int]" to "Space::Class::get".
// REQUIRES: `out` is filled with zeros.
void copyQualifiedName(std::string_view signature, std::span<char> out) {
    constexpr std::string_view kUnnamed[] = {"{anonymous}::", "(anonymous namespace)::"};
    constexpr std::string_view kOperator = "::operator";

    size_t length = 0;
    int templateDepth = 0;
    bool inOperator = false;  // whose name may hold any of the characters that otherwise shape a signature
    // One byte stays free for the final zero, so 160 bytes hold a name of up to 159.
    for (; !signature.empty() && length + 1 < out.size(); signature.remove_prefix(1)) {
        // Must precede the test for a parenthesis, which would otherwise end the name at
        // "(anonymous namespace)".
        for (std::string_view unnamed : kUnnamed)
            if (signature.starts_with(unnamed)) signature.remove_prefix(unnamed.size());
        const char c = signature.front();
        if (templateDepth == 0 && c == '(') break;
        // In "T* DWFHeldPtr<T>::operator->() const" the last ">" is thus copied and closes no
        // template.
        if (templateDepth == 0 && signature.starts_with(kOperator)) inOperator = true;

        if (inOperator)
            out[length++] = c;
        else if (c == '<' || c == '>')
            templateDepth += c == '<' ? 1 : -1;
        else if (templateDepth == 0 && (c == ' ' || c == '*' || c == '&'))
            length = 0;  // all so far was the result type
        else if (templateDepth == 0)
            out[length++] = c;
    }
    out[length] = 0;
}

}  // namespace

DWFException::DWFException(Message message, const char* function, const char* file, unsigned line) noexcept
    : m_file(file), m_line(line) {
    std::u16string_view text = message.text.substr(0, kMaxMessageChars);
    text.copy(m_message, text.size());
    // A UTF-16 unit takes at most three bytes, and a surrogate pair four, so 511 units fit with
    // room for the zero.
    for (char* out = m_what; !text.empty();) out = unicode::put_utf8(unicode::take_leniently(text), out);
    if (function) std::string_view(function).copy(m_function, sizeof m_function - 1);
}

DWFException::DWFException(Message message, const char* function, std::source_location where) noexcept
    : DWFException(message, function, where.file_name(), where.line()) {}

DWFException::DWFException(Message message, std::source_location where) noexcept
    : DWFException(message, nullptr, where) {
    // The null passed above leaves m_function all zeros, as copyQualifiedName() requires.
    copyQualifiedName(where.function_name(), m_function);
}

}  // namespace DWFCore

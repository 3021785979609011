/*
 * Decodes bytes of a numbered code page into UTF-16. Windows-1252 and UTF-8 have decoders of their
 * own; other pages go through iconv, with Windows-1252 as the fallback for a page it does not
 * know.
 */
#include "platform/text/code_page.h"

#include <iconv.h>

#include <cerrno>
#include <cstring>
#include <new>

#include "platform/text/unicode.h"

namespace unicode {
namespace {

constexpr int32_t kWestern = 1252, kUtf8 = 65001;

class Converter {
public:
    explicit Converter(int32_t page) : m_handle(iconv_open("UTF-16LE", ("CP" + std::to_string(page)).c_str())) {
        // Lack of memory must not pass for an unknown page, or the text would silently be decoded
        // as Windows-1252.
        if (!isOpen() && errno == ENOMEM) throw std::bad_alloc();
    }
    Converter(const Converter&) = delete;
    ~Converter() {
        if (isOpen()) iconv_close(m_handle);
    }

    bool isOpen() const { return m_handle != iconv_t(-1); }

    std::u16string convert(std::string_view bytes) const {
        // One unit per byte is the most the result may take; the unused end is cut off below.
        std::u16string text(bytes.size(), 0);
        char* from = const_cast<char*>(bytes.data());
        char* to = reinterpret_cast<char*>(text.data());
        size_t left = bytes.size(), room = sizeof(char16_t) * text.size();
        // At a byte it cannot convert, iconv stops with the pointers and counts already moved past
        // the good ones. One U+FFFD then stands for that byte and conversion resumes at the next.
        while (iconv(m_handle, &from, &left, &to, &room) == size_t(-1) && room > 0) {
            constexpr char16_t replacement = kReplacement;
            to = static_cast<char*>(std::memcpy(to, &replacement, sizeof replacement)) + sizeof replacement;
            room -= sizeof replacement;
            ++from, --left;
        }
        // Some pages hold a letter back, in case an accent follows.
        iconv(m_handle, nullptr, nullptr, &to, &room);
        // `room` counts bytes: if 4 bytes of input gave 2 units, 4 of the 8 bytes are left and 2
        // units go.
        text.resize(text.size() - room / sizeof(char16_t));
        return text;
    }

private:
    iconv_t m_handle;
};

}  // namespace

std::u16string from_code_page(int32_t page, std::string_view bytes) {
    if (page == kWestern) return from_windows1252(bytes);
    if (page == kUtf8) return from_utf8(bytes);
    const Converter converter(page);
    return converter.isOpen() ? converter.convert(bytes) : from_windows1252(bytes);
}

}  // namespace unicode

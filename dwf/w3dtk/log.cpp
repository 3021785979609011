/*
 * Appends text to a log file, flushing each piece and tracking how long the unfinished last line
 * is, and formats short texts, cutting them at 127 characters.
 */
#include "dwf/w3dtk/log.h"

#include <cstdarg>

namespace w3d {

bool Log::open(const std::string& name, const char* mode) {
    m_file.reset(std::fopen(name.c_str(), mode));
    return is_open();
}

void Log::append(std::string_view text) {
    std::fwrite(text.data(), 1, text.size(), m_file.get());
    std::fflush(m_file.get());
    const size_t line_end = text.rfind('\n');
    // After "ab\ncd" the column is 5 - 2 - 1 = 2.
    m_column = line_end == text.npos ? m_column + text.size() : text.size() - line_end - 1;
}

std::string printed(const char* format, ...) {
    char text[128];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

}  // namespace w3d

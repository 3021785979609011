#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace unicode {

// Never more units than bytes. A code page that the system lacks counts as Windows-1252, and what is no character of
// its page becomes U+FFFD.
std::u16string from_code_page(int32_t page, std::string_view bytes);

}  // namespace unicode

#pragma once

// Numbers to text and back, the same in every locale.

#include <cstdint>
#include <string>
#include <string_view>

namespace DWFCore {

std::string formatGeneral(double value, int digits);  // "%.*g"
std::string formatFixed(double value, int decimals);  // "%.*f"

// These two read back to the same value.
inline std::string formatFloat9(float value) { return formatGeneral(value, 9); }
inline std::string formatDouble17(double value) { return formatGeneral(value, 17); }

// A version number: two significant digits and always a point ("%#.2g"), as in "6.0", "1.2" and "0.60".
std::string formatVersion(double version);

// Blanks, a sign, digits. Clamps to the range of the type; 0 when there are no digits.
int32_t parseDecimal32(std::string_view text);

// An optional "-", digits, a separator, digits, an exponent; reads as far as the text has that shape and never fails.
// ANY character serves as the separator, so "2,5" is 2.5, but "+5" and " 5" are 0.5.
double parseDouble(std::string_view text);
double parseDouble(std::u16string_view text);

}  // namespace DWFCore

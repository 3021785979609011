#include "dwfcore/Attributes.h"

#include <algorithm>
#include <cmath>

#include "dwfcore/NumberText.h"

namespace DWFCore {
namespace {

// Takes the next piece off the front of `text`; empty when there is none left.
std::string_view takePiece(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    const std::string_view piece = text.substr(0, text.find(' '));
    text.remove_prefix(piece.size());
    return piece;
}

}  // namespace

std::string_view withoutPrefix(std::string_view name, Prefixes prefixes) {
    for (const std::string_view prefix : prefixes)
        if (name.starts_with(prefix)) return name.substr(prefix.size());
    return name;
}

std::vector<std::string_view> splitAtSpaces(std::string_view text) {
    std::vector<std::string_view> pieces;
    for (std::string_view piece = takePiece(text); !piece.empty(); piece = takePiece(text)) pieces.push_back(piece);
    return pieces;
}

bool parseBoolean(std::string_view text) { return text.find_first_of("tTyY1") == 0; }

uint32_t parseColor(std::string_view text) {
    uint32_t color = 0;
    for (int channel = 0; channel < 3; ++channel) color = color << 8 | uint8_t(parseDecimal32(takePiece(text)));
    return color;
}

std::string formatColor(uint32_t color) {
    const auto channel = [color](int shift) { return std::to_string(color >> shift & 0xFF); };
    return channel(16) + ' ' + channel(8) + ' ' + channel(0);
}

Attributes::Attributes(const char* const* list, Prefixes prefixes, std::source_location caller)
    : m_list(list), m_prefixes(prefixes) {
    if (!list) throw DWFInvalidArgumentException(u"No attributes provided", caller);
}

const char* Attributes::findEither(std::string_view name, std::string_view otherName) const {
    for (const auto attribute : m_list) {
        const std::string_view bare = withoutPrefix(attribute.name, m_prefixes);
        if (bare == name || bare == otherName) return attribute.value;
    }
    return nullptr;
}

bool Attributes::read(std::string_view name, DWFString& text) const {
    const char* const value = find(name);
    if (value) text = value;
    return value;
}

bool Attributes::read(std::string_view name, bool& flag) const {
    const char* const value = find(name);
    if (value) flag = parseBoolean(value);
    return value;
}

bool Attributes::read(std::string_view name, int32_t& number) const {
    const char* const value = find(name);
    if (value) number = parseDecimal32(value);
    return value;
}

bool Attributes::read(std::string_view name, std::span<double> numbers) const {
    const char* const value = find(name);
    if (!value) return false;
    std::string_view rest = value;
    for (double& number : numbers) {
        const std::string_view piece = takePiece(rest);
        const bool hasDigits = piece.find_first_of("0123456789") != piece.npos;
        if (const double parsed = parseDouble(piece); hasDigits && std::isfinite(parsed)) number = parsed;
    }
    return true;
}

}  // namespace DWFCore

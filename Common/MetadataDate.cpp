#include <array>
#include <charconv>
#include <chrono>
#include <cstdio>

#include "Common/Metadata.h"
#include "platform/text/unicode.h"

namespace dwffilter {
namespace {

struct ClockTime {
    int year, month, day, hour, minute, second;

    bool valid() const {
        const auto within = [](int value, int least, int most) { return value >= least && value <= most; };
        return within(year, 1000, 9999) && within(month, 1, 12) && within(day, 1, 31) &&
               (std::chrono::year(year) / month / day).ok() && within(hour, 0, 23) && within(minute, 0, 59) &&
               within(second, 0, 60);
    }
};

// The number with which each of the first tokens begins; 0 where there is none.
std::array<int, 6> LeadingNumbers(std::string_view text, std::string_view delimiters) {
    std::array<int, 6> numbers{};
    for (int& number : numbers) {
        text.remove_prefix(std::min(text.find_first_not_of(delimiters), text.size()));
        std::from_chars(text.data(), text.data() + text.size(), number);
        text.remove_prefix(std::min(text.find_first_of(delimiters), text.size()));
    }
    return numbers;
}

ClockTime ParseW2dTime(std::string_view text) {
    auto [month, day, year, hour, minute, second] = LeadingNumbers(text, "/: ");
    if (text.ends_with("PM") && hour < 12) hour += 12;
    if (text.ends_with("AM") && hour == 12) hour = 0;
    return {year, month, day, hour, minute, second};
}

ClockTime ParseIsoTime(std::string_view text) {
    const auto [year, month, day, hour, minute, second] = LeadingNumbers(text, "-T: ");
    return {year, month, day, hour, minute, second};
}

}  // namespace

void FormatMetadataDate(std::u16string_view text, MetadataField& field, DateForm form) {
    const std::string narrow = unicode::to_utf8(text);
    const ClockTime time = form == DateForm::W2d ? ParseW2dTime(narrow) : ParseIsoTime(narrow);
    // Neither mktime nor strftime: the one moves times that our own zone skips, the other follows the locale.
    char formatted[FLT_METADATA_TEXT_LENGTH] = "";
    if (time.valid()) {
        std::snprintf(formatted, sizeof formatted, "%02d/%02d/%d %02d:%02d:%02d %s", time.month, time.day, time.year,
                      (time.hour + 11) % 12 + 1, time.minute, time.second, time.hour < 12 ? "AM" : "PM");
    }
    unicode::set_field(field, unicode::from_utf8(formatted));
}

}  // namespace dwffilter

#pragma once

// Lets a test compare what was thrown with one text.

#include <ostream>
#include <string>

#include "dwfcore/String.h"

namespace DWFCore {

inline void PrintTo(const DWFString& text, std::ostream* out) { *out << '"' << text.utf8() << '"'; }

// "<class>: <message>"; empty when nothing is thrown.
template <class Work>
std::string failureOf(Work&& work) {
    try {
        work();
    } catch (const DWFException& exception) {
        return DWFString(exception.type()).utf8() + ": " + exception.what();
    }
    return {};
}

// The function that an exception names as its origin.
template <class Work>
std::string throwerOf(Work&& work) {
    try {
        work();
    } catch (const DWFException& exception) {
        return exception.function();
    }
    return {};
}

}  // namespace DWFCore

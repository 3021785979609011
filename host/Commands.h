#pragma once

// What the program does, each through the filter's exports alone. A command that fails throws a Failure.

#include <optional>
#include <string>

#include "Common/dwffilter.h"

namespace dwfhost {

struct Size {
    int32_t width, height;
};

struct Options {
    std::string input;
    std::string output;
    int32_t page = 1;
    std::optional<Size> size;
    int32_t fitMode = FLT_FIT_NONE;
    int32_t bitsPerPixel = 24;
    std::optional<RastiqColor> background;
};

void printInfo(const Options& options);
void render(const Options& options);
void printProperties(const Options& options);
void convert(const Options& options);

}  // namespace dwfhost

#pragma once

#include <string>

#include "Common/dwffilter.h"

namespace dwfhost {

// What decodes the images of `file`, which are JPEG or PNG, at 24 bits: no more pixels in all than the filter takes
// from a file of this size. Any other data, and a picture that is damaged or too large, gets an empty bitmap, so that
// the rest of the page is still drawn, and the first of each kind a warning.
ImageDecodeFunction imageDecoderFor(const std::string& file);

}  // namespace dwfhost

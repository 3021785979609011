#pragma once

#include "Common/dwffilter.h"

namespace dwfhost {

// The ImageDecodeFunction of this host, for JPEG and PNG at 24 bits. Any other data, and a picture that is damaged or
// too large, gets an empty bitmap, so that the rest of the page is still drawn, and the first time a warning.
int decodeImage(const void* data, BitmapRecord* bitmap, int recordSize, int bitsPerPixel, int order, int bytes, int,
                int);

}  // namespace dwfhost

#pragma once

#include <vector>

#include "Common/dwffilter.h"

namespace dwfhost {

// Finds out whether the rows of a picture show anything but its background.
class BlankWatch {
public:
    explicit BlankWatch(RastiqColor background) : m_background(background) {}

    // `bitmap` is the host's record, with the width, the depth and the palette of the row.
    void look(const BitmapRecord& bitmap, const uint8_t* pixels);
    bool isBlank() const { return m_isBlank; }

private:
    const RastiqColor m_background;
    std::vector<uint8_t> m_blankRow;
    bool m_isBlank = true;
};

}  // namespace dwfhost

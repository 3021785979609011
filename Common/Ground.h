#pragma once

// On which colour a drawing is shown that names none. It watches the objects as they come.

#include <array>
#include <cmath>

#include "platform/vectiq/vectiq.h"

namespace dwffilter {

class Ground {
public:
    // REQUIRES: the objects come in the order in which they are painted.
    void note(const ObjectRecord& record);

    // `known`, the colour of the paper or of a preview, or white, unless the drawing was clearly made for another.
    // Writers that know no paper may call it black, and draw in black on it. A stream that `beginsOnBlack` has white
    // lines by default, and its writer may state only what differs.
    RastiqColor colorFor(RastiqColor known, bool beginsOnBlack) const;

private:
    struct Bounds {
        void add(double x, double y);
        void add(const Bounds& other);
        bool holds(const Bounds& other) const;
        bool operator==(const Bounds&) const = default;

        double left = INFINITY, bottom = INFINITY, right = -INFINITY, top = -INFINITY;
    };

    // The lines and texts in one kind of colour that stand on the bare ground.
    struct Ink {
        bool liesAround(const Ink& other) const { return bounds.holds(other.bounds) && bounds != other.bounds; }

        Bounds bounds;
        size_t points = 0;
        size_t doubtful = 0;  // texts that may stand on an area, and areas with nothing on them, which are no masks
        bool isUsed = false;  // also for areas, or on them
    };

    struct Area {
        Bounds bounds;
        Ink* ink = nullptr;
        bool isBare = true;
    };

    static bool wasMadeFor(const Ink& shown, const Ink& lost);

    Ink m_white, m_dark, m_colored;  // dark is black, or as good as that
    bool m_hasBlackLines = false;
    std::array<Area, 32> m_areas;  // the latest
    size_t m_areaCount = 0;
    Bounds m_forgotten;  // of all the earlier ones
};

}  // namespace dwffilter

#include "Common/Ground.h"

#include <algorithm>
#include <span>
#include <utility>

namespace dwffilter {
namespace {

constexpr RastiqColor kWhite = 0xFFFFFF, kBlack = 0;

// Black, or what the inks of a press make of it.
bool IsDark(RastiqColor color) {
    constexpr RastiqColor kDarkest = 0x30;
    return (color & 0xFF) < kDarkest && (color >> 8 & 0xFF) < kDarkest && color >> 16 < kDarkest;
}

}  // namespace

void Ground::Bounds::add(double x, double y) {
    left = std::min(left, x), right = std::max(right, x);
    bottom = std::min(bottom, y), top = std::max(top, y);
}

void Ground::Bounds::add(const Bounds& other) {
    left = std::min(left, other.left), right = std::max(right, other.right);
    bottom = std::min(bottom, other.bottom), top = std::max(top, other.top);
}

bool Ground::Bounds::holds(const Bounds& other) const {
    // Without branches, since objects are held against many areas, and which of the four fails can't be foreseen.
    return (left <= other.left) & (right >= other.right) & (bottom <= other.bottom) & (top >= other.top);
}

void Ground::note(const ObjectRecord& record) {
    // An image's pen means nothing.
    const RastiqColor color = record.pen.color;
    const bool isImage = record.type == VECTIQ_IMAGE, isText = record.type == VECTIQ_TEXT;
    Ink& ink = isImage ? m_colored : IsDark(color) ? m_dark : color == kWhite ? m_white : m_colored;
    ink.isUsed = true;
    const bool isArea = isImage || (!isText && record.brush.style != VECTIQ_BRUSH_HOLLOW);

    Bounds bounds;
    for (const Point3& point : std::span(record.points, record.pointCount)) {
        bounds.add(point.x - record.radiusX, point.y - record.radiusY);
        bounds.add(point.x + record.radiusX, point.y + record.radiusY);
    }
    if (isArea) {
        // Through a hatch the ground is seen.
        if (record.brush.style == VECTIQ_BRUSH_HATCHED) return;
        // Small areas don't push out the large one on which they lie.
        const auto isUnder = [&](const Area& area) {
            return (area.ink == &ink || area.ink == &m_colored) && area.bounds.holds(bounds);
        };
        if (std::ranges::any_of(m_areas, isUnder)) return;
        Area& area = m_areas[m_areaCount++ % m_areas.size()];
        m_forgotten.add(area.bounds);
        area = {bounds, &ink};
        ++ink.doubtful;
        return;
    }
    bool isOnOther = false;
    for (Area& area : std::span(m_areas).first(std::min(m_areaCount, m_areas.size()))) {
        if (!area.bounds.holds(bounds)) continue;
        if (std::exchange(area.isBare, false)) --area.ink->doubtful;
        isOnOther |= area.ink != &ink;
    }
    // What lies on an area of another colour is seen on any ground.
    if (isOnOther || &ink == &m_colored) return;
    if (isText && m_forgotten.holds(bounds)) {
        ++ink.doubtful;
        return;
    }
    m_hasBlackLines |= !isText && color == kBlack;
    ink.bounds.add(bounds);
    ink.points += record.pointCount;
}

// For the ground on which `shown` is seen and `lost` is not. The frame and the lines of a plan go around the few things
// that have the other colour for a reason. Where neither does, the larger part counts. What is doubtful decides only
// where nothing else stands on the bare ground.
bool Ground::wasMadeFor(const Ink& shown, const Ink& lost) {
    if (shown.points + lost.points == 0) return shown.doubtful > lost.doubtful;
    return shown.liesAround(lost) || (!lost.liesAround(shown) && shown.points > lost.points);
}

RastiqColor Ground::colorFor(RastiqColor known, bool beginsOnBlack) const {
    if (known == kBlack) {
        const bool isAllDark = m_dark.isUsed && !m_white.isUsed && !m_colored.isUsed;
        return isAllDark || wasMadeFor(m_dark, m_white) ? kWhite : kBlack;
    }
    const bool mayBeOnBlack = known == kWhite && beginsOnBlack && !m_hasBlackLines;
    return mayBeOnBlack && wasMadeFor(m_white, m_dark) ? kBlack : known;
}

}  // namespace dwffilter

#pragma once

// What an object is apart from pen and brush: its type, its points, and the details that only some types have.

#include <memory>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/text/shaper.h"
#include "platform/vectiq/arena.h"
#include "platform/vectiq/geometry.h"

namespace vectiq {

struct Arc {
    double radiusX, radiusY;
    double startAngle, sweepAngle;
};

struct PointTypes {
    std::vector<uint8_t> values;
};

struct ListSizes {
    std::vector<int32_t> values;
};

// Words in a font. Shaping is slow, so it is done once and outlives moving, turning and copying the text.
struct Label {
    // A copy of the label and of all that it points to.
    const Label* keptIn(Arena& arena) const;

    std::u16string_view characters;  // a zero follows them
    FontRecord record;               // without its escapement
    const text::Font* font;          // these three as in text::ShapedText
    std::span<const text::Glyph> glyphs;
    double advance;
};

struct Text {
    // Its ems, from the left end of the baseline. REQUIRES: the label has a font.
    Frame frame(Point position) const;
    // In that frame.
    Box cell() const;

    const Label* label;
    double height, width;
    int32_t alignment;
    int32_t escapement;
};

struct Image {
    // The unit square covers the picture, with row 0 at y = 0.
    Frame frame(Point lowerLeft, Point upperRight) const;

    std::shared_ptr<const BitmapRecord> bitmap;
    double angle;
};

using Details = std::variant<std::monostate, Arc, PointTypes, ListSizes, Text, Image>;

struct Shape {
    int type;
    std::span<const Point> points;
    const Details& details;
};

// Whether the record holds all that an object of that type needs.
bool fitsType(const ObjectRecord& record, int type);

// A copy of the record's details. What is costly and unchanged is shared with `earlier`. REQUIRES: fitsType().
Details takeDetails(const ObjectRecord& record, int type, Arena& arena, const Details& earlier = {});

// The reverse. The record's pointers point into `details`.
void lendDetails(const Details& details, ObjectRecord& record);

bool isFinite(const Details& details);

}  // namespace vectiq

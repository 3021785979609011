/*
 * Copies the part of a caller's record that depends on its type into a Details value, and lends it
 * back. fitsType has to come first, since takeDetails follows the record's pointers by its counts
 * without testing them again. The words and glyphs of a text go into the arena, while the pixels
 * of a picture get a shared block of their own; both are taken over from the earlier details where
 * they still apply. The frames turn the stored sizes and angles into places in the drawing.
 */
#include "platform/vectiq/shape.h"

#include <cstring>
#include <numeric>

#include "platform/text/unicode.h"

namespace vectiq {
namespace {

// Joins several lambdas into one callable for std::visit. The using line brings their call
// operators into one scope; without it a call would be ambiguous between the bases.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

// Sizes 3 and 4 fit 7 points. Sizes -1 and 8 also add up to 7 but are refused, because each has to
// be at least 0. The sum has 64 bits, so two sizes of 2147483647 cannot wrap round to a count that
// seems to fit.
bool listsFit(const ObjectRecord& record) {
    if (record.listCount < 0 || (record.listCount > 0 && !record.listSizes)) return false;
    const std::span sizes(record.listSizes, record.listCount);
    return std::ranges::all_of(sizes, [](int32_t size) { return size >= 0; }) &&
           std::accumulate(sizes.begin(), sizes.end(), int64_t{0}) == record.pointCount;
}

// A bitmap with data has to pass a trial read. One without data passes at once, and takeBitmap
// then has no bytes to copy.
bool isSound(const BitmapRecord* bitmap) {
    uint32_t pixel;
    return bitmap && (!bitmap->data || Rastiq_ReadPixels(bitmap, 0, 0, 1, &pixel) == RASTIQ_SUCCESS);
}

const Label* takeLabel(const ObjectRecord& record, Arena& arena, const Text* earlier) {
    const std::u16string_view characters = record.text;
    FontRecord font = record.font;
    // Cleared before the comparison, so that a text turned from 0 to 900 still finds its label and
    // is not shaped again. Text keeps the angle instead.
    font.escapement = 0;
    // The record has no padding, so comparing bytes is exact. Characters behind the end of the
    // face name count as well: a difference there costs a new shaping, but cannot pick a wrong
    // label.
    if (earlier && earlier->label->characters == characters &&
        std::memcmp(&earlier->label->record, &font, sizeof font) == 0) {
        return earlier->label;
    }
    const TextFace face = {.name = std::u16string(unicode::field_text(font.faceName)),
                           .pitch_family = font.pitchAndFamily,
                           .bold = font.weight >= VECTIQ_WEIGHT_BOLD,
                           .italic = font.italic != 0};
    const text::ShapedText shaped = text::shape(face, characters);
    // This temporary label only borrows the caller's characters; keptIn copies them and the glyphs
    // before either can go away.
    return Label{characters, font, shaped.font, shaped.glyphs, shaped.advance}.keptIn(arena);
}

// Too large to stay in the arena once it is replaced, or to be doubled with the drawing.
std::shared_ptr<const BitmapRecord> takeBitmap(const BitmapRecord& bitmap, Arena& arena, const Image* earlier) {
    // A record filled by lendDetails carries the stored bitmap's own address, so writing it back
    // copies no pixels.
    if (earlier && earlier->bitmap.get() == &bitmap) return earlier->bitmap;
    // Header and pixels in one object, so that a single shared pointer owns both. The pointer
    // remembers that it has to destroy a Copy, although it is handed out as a BitmapRecord.
    struct Copy : BitmapRecord {
        rastiq::Block<uint8_t> bytes;
    };
    const auto copy = std::make_shared<Copy>(bitmap);
    arena.count(sizeof(Copy));
    if (bitmap.data) {
        // Widened before multiplying: 40000 rows of 120000 bytes are 4.8 billion, more than 32
        // bits hold.
        const size_t size = size_t(bitmap.height) * bitmap.bytesPerLine;
        copy->bytes = rastiq::newBlock<uint8_t>(size);
        copy->data = static_cast<uint8_t*>(std::memcpy(copy->bytes.get(), bitmap.data, size));
        // The pixels lie outside the arena and are only added to its count.
        arena.count(size < rastiq::kLargeBlock ? size : rastiq::wholeLargePages(size));
    }
    return copy;
}

}  // namespace

const Label* Label::keptIn(Arena& arena) const {
    Label kept = *this;
    // One unit more than the size takes the closing zero along. lendDetails hands out the bare
    // pointer, so readers need that zero to find the end.
    kept.characters = {arena.keep(std::span(characters.data(), characters.size() + 1)), characters.size()};
    kept.glyphs = {arena.keep(glyphs), glyphs.size()};
    return arena.keep<Label>({&kept, 1});
}

// With a height of 12, a cell height of 1.2 and an advance of 5, an em is 10 and the text is 50
// long. A width of 100 makes the steps along the baseline 20 instead, while those across stay 10.
// Right alignment then moves the origin back by 20 * 5 = 100. CENTER wins when both flags are set.
Frame Text::frame(Point position) const {
    const double advance = label->advance;
    const double em = std::abs(height) / label->font->metrics().cellHeight;
    const Point along = direction(escapement / 10.0);
    const Point xStep = along * (width != 0 && advance > 0 ? std::abs(width) / advance : em);
    const double before = alignment & VECTIQ_ALIGN_CENTER ? 0.5 : alignment & VECTIQ_ALIGN_RIGHT ? 1 : 0;
    return {position - xStep * (advance * before), xStep, leftOf(along) * em};
}

Box Text::cell() const {
    const text::FontMetrics& metrics = label->font->metrics();
    return {{0, -metrics.descent}, {label->advance, metrics.cellHeight - metrics.descent}};
}

// The steps are turned first, then the origin is chosen so that the middle stays put. Corners (0,
// 0) and (4, 2) at 90 degrees give the steps (0, 4) and (-2, 0) and the origin (3, -1); half of
// both steps further on lies (2, 1), the old middle.
Frame Image::frame(Point lowerLeft, Point upperRight) const {
    const Point size = upperRight - lowerLeft;
    const Point xStep = direction(angle) * size.x, yStep = leftOf(direction(angle)) * size.y;
    return {lowerLeft + (size - xStep - yStep) * 0.5, xStep, yStep};
}

bool fitsType(const ObjectRecord& record, int type) {
    const int count = record.pointCount;
    if (count < 0 || (count > 0 && !record.points)) return false;
    switch (type) {
        case VECTIQ_POINT:
        case VECTIQ_MARKER:
        case VECTIQ_ELLIPSE:
        case VECTIQ_CIRCLE:
        case VECTIQ_ARC:
        case VECTIQ_ELLIPTICAL_ARC:
        case VECTIQ_PIE:
        case VECTIQ_CHORD: return count == 1;
        case VECTIQ_LINE:
        case VECTIQ_RECTANGLE:
        case VECTIQ_FRAME: return count == 2;
        case VECTIQ_POLYLINE:
        case VECTIQ_BEZIERS:
        case VECTIQ_POLYGON:
        case VECTIQ_RING: return true;
        case VECTIQ_PATH: return count == 0 || record.pointTypes;
        case VECTIQ_POLYLINE_SET: return listsFit(record);
        case VECTIQ_TEXT: return count == 1 && record.text;
        case VECTIQ_IMAGE: return count == 2 && isSound(record.bitmap);
        // Refuses 0 too, which marks a deleted object in the store.
        default: return false;
    }
}

Details takeDetails(const ObjectRecord& record, int type, Arena& arena, const Details& earlier) {
    switch (type) {
        case VECTIQ_ELLIPSE:
        case VECTIQ_CIRCLE:
        case VECTIQ_ARC:
        case VECTIQ_ELLIPTICAL_ARC:
        case VECTIQ_PIE:
        case VECTIQ_CHORD: return Arc{record.radiusX, record.radiusY, record.startAngle, record.sweepAngle};
        // An empty path may bring a null pointer; adding 0 to it gives an empty range.
        case VECTIQ_PATH: return PointTypes{{record.pointTypes, record.pointTypes + record.pointCount}};
        case VECTIQ_POLYLINE_SET: return ListSizes{{record.listSizes, record.listSizes + record.listCount}};
        case VECTIQ_TEXT:
            return Text{takeLabel(record, arena, std::get_if<Text>(&earlier)), record.textHeight, record.textWidth,
                        record.alignment, record.font.escapement};
        case VECTIQ_IMAGE:
            return Image{takeBitmap(*record.bitmap, arena, std::get_if<Image>(&earlier)), record.startAngle};
        default: return {};
    }
}

// Sets only the fields of the kind that is held; the others stay as the caller left them.
void lendDetails(const Details& details, ObjectRecord& record) {
    std::visit(Overloaded{
                   [](std::monostate) {},
                   [&](const Arc& arc) {
                       record.radiusX = arc.radiusX;
                       record.radiusY = arc.radiusY;
                       record.startAngle = arc.startAngle;
                       record.sweepAngle = arc.sweepAngle;
                   },
                   [&](const PointTypes& types) { record.pointTypes = types.values.data(); },
                   [&](const ListSizes& sizes) {
                       record.listSizes = sizes.values.data();
                       record.listCount = static_cast<int32_t>(sizes.values.size());
                   },
                   [&](const Text& text) {
                       record.text = text.label->characters.data();
                       record.font = text.label->record;
                       // Has to follow the copy of the whole font, whose own escapement is 0.
                       record.font.escapement = text.escapement;
                       record.textHeight = text.height;
                       record.textWidth = text.width;
                       record.alignment = text.alignment;
                   },
                   [&](const Image& image) {
                       record.bitmap = image.bitmap.get();
                       record.startAngle = image.angle;
                   },
               },
               details);
}

// The last lambda takes the kinds without floating-point numbers; for the others the exact match
// is preferred to it.
bool isFinite(const Details& details) {
    return std::visit(
        Overloaded{
            [](const Arc& arc) {
                return isFinite(Point{arc.radiusX, arc.radiusY}) && isFinite(Point{arc.startAngle, arc.sweepAngle});
            },
            [](const Text& text) { return std::isfinite(text.height) && std::isfinite(text.width); },
            [](const Image& image) { return std::isfinite(image.angle); },
            [](const auto&) { return true; },
        },
        details);
}

}  // namespace vectiq

#include "platform/vectiq/paint/filler.h"

#include <bit>
#include <new>
#include <utility>

#include "platform/vectiq/limits.h"
#include "platform/vectiq/paint/clip.h"

namespace vectiq {
namespace {

using Surface = text::Owned<cairo_surface_t, cairo_surface_destroy>;

// As many as an Octet has numbers.
using Bytes = uint8_t __attribute__((vector_size(kOctet)));

constexpr int kHatchPeriod = 8;

// A new surface whose pixels are pixelAt(x, y), asked for row by row.
template <class PixelAt>
Surface makeSurface(cairo_format_t format, int width, int height, PixelAt pixelAt) {
    Surface surface(cairo_image_surface_create(format, width, height));
    auto* pixel = reinterpret_cast<Pixel*>(cairo_image_surface_get_data(surface.get()));
    if (!pixel) throw std::bad_alloc();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) *pixel++ = pixelAt(x, y);
    }
    cairo_surface_mark_dirty(surface.get());
    return surface;
}

bool isOnHatch(int hatch, int x, int y) {
    const bool falling = x == y, rising = x + y == kHatchPeriod - 1;
    switch (hatch) {
        case VECTIQ_HATCH_VERTICAL: return x == 0;
        case VECTIQ_HATCH_FALLING: return falling;
        case VECTIQ_HATCH_RISING: return rising;
        case VECTIQ_HATCH_CROSS: return x == 0 || y == 0;
        case VECTIQ_HATCH_DIAGONAL_CROSS: return falling || rising;
        default: return y == 0;
    }
}

// How many pixels to keep of a bitmap's side that is shown `shown` pixels long: less than twice as many, because
// cairo's quick filter looks at no more than two neighbours and would drop the thin lines of a scan. `inFewSizes`
// halves the side as often as that allows, so that many lengths have one result.
int reducedSide(int side, double shown, bool inFewSizes) {
    const auto exact = unsigned(std::clamp<double>(side / shown, 1, side));
    const int factor = int(inFewSizes ? std::bit_floor(exact) : exact);
    return std::min(side / factor, limits::kTileSide);
}

// Each pixel of the result is the mean of those that it stands for.
Surface reduce(const BitmapRecord& bitmap, int width, int height) {
    const auto row = [&](int64_t y) { return int(y * bitmap.height / height); };
    std::vector<int> columns(width + 1);
    for (int64_t x = 0; x <= width; ++x) columns[x] = int(x * bitmap.width / width);
    std::vector<Pixel> block;
    int rows = 0;  // of the block
    return makeSurface(CAIRO_FORMAT_RGB24, width, height, [&](int x, int y) {
        const int left = columns[x], right = columns[x + 1];
        if (x == 0) {
            rows = row(y + 1) - row(y);
            block.resize(size_t(rows) * bitmap.width);
            for (int i = 0; i < rows; ++i) {
                Rastiq_ReadPixels(&bitmap, row(y) + i, 0, bitmap.width, &block[size_t(i) * bitmap.width]);
            }
        }
        const uint64_t count = uint64_t(rows) * (right - left);
        if (count == 1) return block[left];
        uint64_t red = count / 2, green = count / 2, blue = count / 2;
        for (int i = 0; i < rows; ++i) {
            for (const Pixel pixel : std::span(&block[size_t(i) * bitmap.width + left], right - left)) {
                red += pixel >> 16 & 0xFF;
                green += pixel >> 8 & 0xFF;
                blue += pixel & 0xFF;
            }
        }
        // As exact as divisions, which would take longer than all the rest.
        const double share = 1.0 / count;
        const auto mean = [share](uint64_t sum) { return Pixel((sum + 0.5) * share); };
        return mean(red) << 16 | mean(green) << 8 | mean(blue);
    });
}

// Cairo puts the edges of each row in order by moving one past the other. Only among very many does that tell.
double pairsOfEdgesInRows(std::span<const Point> corners) {
    constexpr size_t kFewCorners = 1000;
    if (corners.size() <= kFewCorners) return 0;
    const Box box = boxAround(corners);
    std::vector<uint32_t> edges(size_t(box.high.y - box.low.y) + 1);
    double pairs = 0;
    for (size_t i = 1; i < corners.size(); ++i) {
        const auto [top, bottom] = std::minmax({corners[i - 1].y - box.low.y, corners[i].y - box.low.y});
        for (int row = int(top); row < bottom; ++row) pairs += edges[row]++;
    }
    return pairs;
}

}  // namespace

Filler::Filler(Canvas& canvas, Point corner)
    : m_canvas(canvas),
      m_box(canvas.box()),
      m_corner(corner),
      m_picture(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(canvas.row(0)), CAIRO_FORMAT_RGB24,
                                                    canvas.width(), canvas.height(),
                                                    int(canvas.stride() * sizeof(Pixel)))) {}

// Blanks the mask. For each of its rows, pressIn(row) gives what is then called with the place and the coverage of each
// eight pixels of which something was covered.
template <class PressIn>
void Filler::pressMask(int octetWork, PressIn pressIn) {
    cairo_surface_t* mask = m_mask->surface.get();
    const Stretch rows = std::exchange(m_touchedRows, {});
    for (int row = rows.begin; row < rows.end; ++row) {
        const auto [begin, end] = std::exchange(m_touched[row], {});
        if (begin >= end) continue;
        m_canvas.spend((end - begin) / kOctet * int64_t{octetWork});
        uint8_t* coverage = cairo_image_surface_get_data(mask) + ptrdiff_t{row} * cairo_image_surface_get_stride(mask);
        const auto press = pressIn(row);
        for (int x = begin / kOctet * kOctet; x < end; x += kOctet) {
            uint64_t eight;
            std::memcpy(&eight, coverage + x, sizeof eight);
            if (eight == 0) continue;
            std::memset(coverage + x, 0, sizeof eight);
            press(x, eight);
        }
    }
}

void Filler::fill(const Figures& figures, int fillRule, Pixel color) {
    fillMask(figures, fillRule);
    pressMask(1, [&](int row) {
        return [ink = Ink(color), pixels = m_canvas.row(row), under = m_canvas.under(row)](int x, uint64_t eight) {
            if (eight == UINT64_MAX) return ink.fill(pixels + x);
            const auto shares = __builtin_convertvector(std::bit_cast<Bytes>(eight), Octet);
            ink.cover(pixels + x, under + x, shares + (shares >> 7));
        };
    });
}

void Filler::mark(const Figures& figures, int fillRule, Coverage& coverage) {
    fillMask(figures, fillRule);
    pressMask(1, [&](int row) {
        return [&coverage, row](int x, uint64_t eight) {
            coverage.add(row, x, __builtin_convertvector(std::bit_cast<Bytes>(eight), Octet) * 0x101);
        };
    });
}

void Filler::hatch(const Figures& figures, int fillRule, Pixel color, int hatch) {
    static_assert(kHatchPeriod == kOctet, "each eight pixels of a row have the same pattern");
    fillMask(figures, fillRule);
    pressMask(limits::kHatchWork, [&](int row) {
        const auto phase = [](double place) { return int(int64_t(place) & (kHatchPeriod - 1)); };
        std::array<uint8_t, kHatchPeriod> pattern;
        for (int x = 0; x < kHatchPeriod; ++x)
            pattern[x] = isOnHatch(hatch, phase(m_corner.x + x), phase(m_corner.y + row)) ? 0xFF : 0;
        const auto shown = std::bit_cast<uint64_t>(pattern);
        return [ink = Ink(color), pixels = m_canvas.row(row), shown](int x, uint64_t eight) {
            const auto shares = __builtin_convertvector(std::bit_cast<Bytes>(eight & shown), Octet);
            ink.blend(pixels + x, shares + (shares >> 7));
        };
    });
}

void Filler::fillImage(const BitmapRecord& bitmap, const Frame& frame) {
    // Beyond these sizes there is nothing to see, and cairo might find the matrix singular and give up for good.
    constexpr double kShortest = 1e-2, kLongest = 1e12;
    const double shownWidth = length(frame.xStep), shownHeight = length(frame.yStep);
    // Thinner than a pixel, it could lie between their middles. Otherwise it also takes those on its very edge, as
    // there are all around a picture that fills the page.
    const auto reachOf = [](double shown) { return shown < 1 ? 0.5 / shown : 0.5 + 1 / (64 * shown); };
    const Point reach = {reachOf(shownWidth), reachOf(shownHeight)};
    const std::array<Point, 4> corners = frame.corners({Point{0.5, 0.5} - reach, Point{0.5, 0.5} + reach});
    if (std::min(shownWidth, shownHeight) < kShortest || std::max(shownWidth, shownHeight) > kLongest ||
        !boxAround(corners).meets(m_box)) {
        return;
    }
    // An image that is shown in ever new sizes must not use up what the rest of the picture needs.
    const bool inFewSizes = m_readingWork > m_canvas.workLeft() / 8;
    const int width = reducedSide(bitmap.width, shownWidth, inFewSizes);
    const int height = reducedSide(bitmap.height, shownHeight, inFewSizes);
    const Point xStep = frame.xStep * (1.0 / width), yStep = frame.yStep * (1.0 / height);
    cairo_matrix_t matrix = {xStep.x, xStep.y, yStep.x, yStep.y, frame.origin.x, frame.origin.y};
    if (cairo_matrix_invert(&matrix) != CAIRO_STATUS_SUCCESS) return;
    Figures outline;
    outline.addPolygon(corners);
    // Each pixel belongs to the one image that holds its middle, so the tiles of a larger picture join without a trace.
    cairo_set_antialias(m_picture.cairo.get(), CAIRO_ANTIALIAS_NONE);
    fillWith(outline, VECTIQ_FILL_WINDING, reduced(bitmap, width, height), matrix);
    cairo_set_antialias(m_picture.cairo.get(), CAIRO_ANTIALIAS_DEFAULT);
}

cairo_surface_t* Filler::reduced(const BitmapRecord& bitmap, int width, int height) {
    const std::tuple key(&bitmap, width, height);
    if (const auto known = m_reduced.find(key); known != m_reduced.end()) return known->second.get();
    const int64_t work = int64_t{bitmap.width} * bitmap.height * limits::kStoredPixelWork;
    m_canvas.spend(work);
    m_readingWork += work;
    const size_t pixels = size_t(width) * height;
    if (m_reducedPixels + pixels > limits::kReducedPixels) {
        m_reduced.clear();
        m_reducedPixels = 0;
    }
    m_reducedPixels += pixels;
    return (m_reduced[key] = reduce(bitmap, width, height)).get();
}

void Filler::fillWith(const Figures& figures, int fillRule, cairo_surface_t* source, const cairo_matrix_t& toSource) {
    cairo_t* cairo = m_picture.cairo.get();
    cairo_set_source_surface(cairo, source, 0, 0);
    cairo_pattern_t* pattern = cairo_get_source(cairo);
    cairo_pattern_set_matrix(pattern, &toSource);
    cairo_pattern_set_extend(pattern, CAIRO_EXTEND_PAD);
    cairo_pattern_set_filter(pattern, CAIRO_FILTER_BILINEAR);
    fillSheet(m_picture, figures, fillRule, limits::kImagePixelWork);
}

void Filler::fillSheet(const Sheet& sheet, const Figures& figures, int fillRule, int pixelWork) {
    m_canvas.spend(limits::kFillWork + figures.pointCount() * limits::kPointWork);
    // Cairo computes in 24 bits, so whatever reaches far outside is cut here first.
    const Box near = m_box.widened(1024);
    cairo_t* cairo = sheet.cairo.get();
    for (size_t i = 0; i < figures.count(); ++i) {
        const Box box = boxAround(figures[i]);
        if (!figures.isClosed(i) || !box.meets(m_box)) continue;
        if (near.contains(box)) {
            addPolygon(sheet, figures[i], pixelWork);
        } else {
            addPolygon(sheet, clipPolygon(near, figures[i]), pixelWork);
        }
    }
    cairo_set_fill_rule(cairo, fillRule == VECTIQ_FILL_WINDING ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
    // The other roads write to the same pixels.
    cairo_surface_mark_dirty(sheet.surface.get());
    cairo_fill(cairo);
    cairo_surface_flush(sheet.surface.get());
    if (cairo_status(cairo) != CAIRO_STATUS_SUCCESS) throw std::bad_alloc();
}

void Filler::addPolygon(const Sheet& sheet, std::span<const Point> corners, int pixelWork) {
    // The triangles from the first corner to each edge cover the polygon, however it crosses itself.
    double area = 0, edgeWork = 0;
    for (size_t i = 1; i < corners.size(); ++i) {
        const Point step = corners[i] - corners[i - 1];
        area += std::abs(cross(corners[i] - corners[0], step)) / 2;
        edgeWork += std::abs(step.y) * limits::kRowWork + std::abs(step.x) * limits::kSmoothPixelWork;
    }
    m_canvas.spend(int64_t(edgeWork + std::min(area, m_box.high.x * m_box.high.y) * pixelWork));
    m_canvas.spend(int64_t(pairsOfEdgesInRows(corners) * limits::kEdgePairWork));

    if (&sheet != &m_picture) touchRows(corners);
    cairo_t* cairo = sheet.cairo.get();
    cairo_new_sub_path(cairo);
    for (const Point corner : corners) cairo_line_to(cairo, corner.x, corner.y);
    cairo_close_path(cairo);
}

void Filler::touchRows(std::span<const Point> corners) {
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point& before = i > 0 ? corners[i - 1] : corners.back();
        const auto [top, bottom] = std::minmax(before, corners[i], [](Point a, Point b) { return a.y < b.y; });
        // Where a level edge ends, others begin.
        if (top.y == bottom.y) continue;
        const auto columnAt = [&, height = bottom.y - top.y](double y) {
            return top.x + (bottom.x - top.x) * ((std::clamp(y, top.y, bottom.y) - top.y) / height);
        };
        const Stretch rows = {int(std::clamp(top.y, 0.0, m_box.high.y)),
                              ceilToInt(std::clamp(bottom.y, 0.0, m_box.high.y))};
        for (int row = rows.begin; row < rows.end; ++row) {
            const double from = columnAt(row), to = columnAt(row + 1);
            // Cairo rounds differently.
            const auto [left, right] = std::minmax(from, to);
            m_touched[row].add(
                {int(std::clamp(left - 1, 0.0, m_box.high.x)), int(std::clamp(right + 2, 0.0, m_box.high.x))});
        }
        if (rows.begin < rows.end) m_touchedRows.add(rows);
    }
}

void Filler::fillMask(const Figures& figures, int fillRule) {
    if (!m_mask) {
        const int width = m_canvas.width() + Canvas::kMargin;
        m_mask.emplace(cairo_image_surface_create(CAIRO_FORMAT_A8, width, m_canvas.height()));
        m_touched.resize(m_canvas.height());
    }
    fillSheet(*m_mask, figures, fillRule, 1);
}

}  // namespace vectiq

#include "platform/vectiq/paint/lettering.h"

#include <bit>

#include "platform/vectiq/limits.h"

namespace vectiq {
namespace {

constexpr double kLargestStamp = 256;  // pixels to the em
constexpr double kGlyphReach = 3;      // ems from its origin, which no glyph passes

// Sizes and positions are rounded to these parts of a pixel, so that stamps can be used again.
constexpr double kSizeSteps = 8;
constexpr int kShiftBits = 2;
constexpr int kShiftSteps = 1 << kShiftBits;

int16_t sizeSteps(double pixels) {
    return static_cast<int16_t>(floorToInt(std::clamp(pixels, -kLargestStamp, kLargestStamp) * kSizeSteps + 0.5));
}

// The larger a glyph, the less a part of a pixel shows and the more its stamps cost.
int placesInPixel(double size) { return size <= 32 ? kShiftSteps : size <= 64 ? 2 : 1; }

int shiftSteps(double position, int places) { return floorToInt(position * places + 0.5) * (kShiftSteps / places); }

}  // namespace

size_t Lettering::PoseHash::operator()(const Pose& pose) const noexcept {
    constexpr uint64_t kMixer = 0x9E3779B97F4A7C15;
    const uint64_t place = (pose.glyph * kShiftSteps + pose.shiftX) * kShiftSteps + pose.shiftY;
    // A file cannot know the font's address, and so cannot choose poses that collide.
    const uint64_t turn = (std::bit_cast<uint64_t>(pose.steps) ^ std::bit_cast<uintptr_t>(pose.font)) * kMixer;
    return (std::rotl(turn, 32) ^ place) * kMixer;
}

void Lettering::draw(std::span<const text::Glyph> glyphs, const Frame& frame, Pixel color) {
    const double size = std::max(length(frame.xStep), length(frame.yStep));
    const Box near = m_canvas.box().widened(size * kGlyphReach + 1);
    const bool followsAxis = frame.xStep.x == 0 || frame.xStep.y == 0;
    const std::array steps = {sizeSteps(frame.xStep.x), sizeSteps(frame.yStep.x), sizeSteps(frame.xStep.y),
                              sizeSteps(frame.yStep.y)};
    for (const text::Glyph& glyph : glyphs) {
        const Point origin = frame.at({glyph.x, glyph.y});
        if (!near.contains(origin)) continue;
        if (size > kLargestStamp) {
            fill(glyph, {origin, frame.xStep, frame.yStep}, color);
            continue;
        }
        // There are thousands of ideographs, and each stands in a square of its own, so whole pixels do for them.
        const int places = glyph.isIdeograph && followsAxis ? 1 : placesInPixel(size);
        const int x = shiftSteps(origin.x, places), y = shiftSteps(origin.y, places);
        const Pose pose = {glyph.font, glyph.index, steps, uint8_t(x & (kShiftSteps - 1)),
                           uint8_t(y & (kShiftSteps - 1))};
        press(stampOf(pose), x >> kShiftBits, y >> kShiftBits, Ink(color));
    }
}

Lettering::Stamp Lettering::cutStamp(const Pose& pose) {
    const auto [xx, xy, yx, yy] = pose.steps;
    const text::GlyphMask mask =
        pose.font->render(pose.glyph, {xx / kSizeSteps, xy / kSizeSteps, yx / kSizeSteps, yy / kSizeSteps,
                                       double(pose.shiftX) / kShiftSteps, double(pose.shiftY) / kShiftSteps});
    const int quads = (mask.width + kQuad - 1) / kQuad;
    std::vector<Quad> shares(quads * mask.height);
    for (int y = 0; y < mask.height; ++y) {
        for (int x = 0; x < mask.width; ++x) {
            const uint8_t coverage = mask.coverage[y * mask.width + x];
            shares[y * quads + x / kQuad][x % kQuad] = coverage + (coverage >> 7);
        }
    }
    return {mask.left, mask.top, quads, mask.height, std::move(shares)};
}

const Lettering::Stamp& Lettering::stampOf(const Pose& pose) {
    if (const auto known = m_stamps.find(pose); known != m_stamps.end()) return known->second;
    if (m_stampBytes > limits::kGlyphCacheBytes) {
        m_stamps.clear();
        m_stampBytes = 0;
    }
    const Stamp& stamp = m_stamps.emplace(pose, cutStamp(pose)).first->second;
    m_canvas.spend(limits::kGlyphWork + stamp.shares.size() * kQuad * limits::kSmoothPixelWork);
    m_stampBytes += sizeof pose + sizeof stamp + std::span(stamp.shares).size_bytes();
    return stamp;
}

// A quad that is partly on the canvas has the rest in the margin.
void Lettering::press(const Stamp& stamp, int x, int y, Ink ink) {
    m_canvas.spend(stamp.shares.size() * kQuad);
    const int left = x + stamp.left, top = y + stamp.top;
    const int firstQuad = std::max(0, -left) / kQuad;
    const int endQuad = std::min(stamp.quadsInRow, (m_canvas.width() - left + kQuad - 1) / kQuad);
    const int endRow = std::min(stamp.height, m_canvas.height() - top);
    for (int row = std::max(0, -top); row < endRow; ++row) {
        const Quad* shares = stamp.shares.data() + row * stamp.quadsInRow;
        Pixel* pixels = m_canvas.row(top + row);
        for (int quad = firstQuad; quad < endQuad; ++quad) ink.blend(pixels + (left + quad * kQuad), shares[quad]);
    }
}

void Lettering::fill(const text::Glyph& glyph, const Frame& frame, Pixel color) {
    m_contours.clear();
    for (const text::GlyphCurve& curve : glyph.font->contours(glyph.index)) {
        const auto point = [&](int i) { return frame.at({curve.x[i], curve.y[i]}); };
        if (curve.jump) {
            if (m_contours.count() > 0) m_contours.close();
            m_contours.moveTo(point(2));
        } else {
            m_contours.curveTo(point(0), point(1), point(2));
        }
    }
    if (m_contours.count() == 0) return;
    m_contours.close();
    m_filler.fill(m_contours, VECTIQ_FILL_WINDING, color);
}

}  // namespace vectiq

#pragma once

// The layers and objects of one vector. An object takes 44 bytes and 16 for each point (24 when any z is not 0);
// styles and links are shared. Objects never move. Not thread-safe.

#include <bit>
#include <deque>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "platform/vectiq/pool.h"
#include "platform/vectiq/shape.h"

struct VectiqObject {
    vectiq::Point* points;  // followed by their z values when `hasDepth`
    uint32_t pointCount;
    uint32_t layer;
    uint32_t style;  // these three are numbers in the store's tables; 0 is no details, no link
    uint32_t details;
    uint32_t link;
    RastiqColor penColor;
    RastiqColor brushColor;
    uint8_t type;  // 0 once deleted
    bool hasDepth;
    bool isFinite;
};

namespace vectiq {

using Object = VectiqObject;

// Pen and brush without their colours, which may differ from each object to the next.
struct Style {
    double realWidth() const { return std::bit_cast<double>(realWidthBits); }
    auto operator<=>(const Style&) const = default;

    uint64_t realWidthBits;  // as a number, a NaN would have no place in an order
    int32_t penStyle, penWidth, penWidthY;
    int32_t brushStyle, hatch, fillRule;
};

struct Link {
    bool exists = false;
    std::u16string address;
    std::u16string name;

    // Any order will do, and bytes are compared many times faster than 16-bit units.
    auto key() const {
        const auto bytes = [](std::u16string_view text) {
            return std::string_view(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
        };
        return std::tuple(exists, bytes(address), bytes(name));
    }
    bool operator==(const Link& other) const { return key() == other.key(); }
    bool operator<(const Link& other) const { return key() < other.key(); }
};

struct Layer {
    LayerRecord record;
    bool deleted = false;
    std::vector<uint32_t> objects{};
};

class Store {
public:
    static constexpr int32_t kNoLayer = -1;

    Store() = default;
    Store(const Store& other);

    // The id of the layer of that name, and whether it is new.
    std::pair<int32_t, bool> addLayer(const LayerRecord& record);
    // Null when there is no such layer (any more).
    const Layer* findLayer(int32_t id) const;
    // REQUIRES: the layer exists.
    void deleteLayer(int32_t id);
    const std::vector<int32_t>& layerIds() const { return m_layerIds; }

    // Also the deleted ones. A layer's `objects` are places in this list.
    std::pmr::deque<Object>& objects() { return m_objects; }
    const std::pmr::deque<Object>& objects() const { return m_objects; }
    bool isShown(const Object& o) const { return o.type != 0 && o.isFinite && m_layers[o.layer].record.visible; }

    // REQUIRES: the layer exists, and fitsType(record, type). After an exception the store shows no change.
    Object& add(int32_t layer, int type, const ObjectRecord& record);
    void replace(Object& object, int type, const ObjectRecord& record);
    // Fills the fields that the object uses. REQUIRES: `record.points` has room for its points.
    void read(const Object& object, ObjectRecord& record) const;

    // False unless both are images.
    bool shareBitmap(Object& object, const Object& shown);

    Shape shapeOf(const Object& o) const { return {o.type, {o.points, o.pointCount}, m_details[o.details]}; }
    const Style& styleOf(const Object& object) const { return m_styles[object.style]; }
    const Link& linkOf(const Object& object) const { return m_links[object.link]; }
    void setLink(Object& object, const Link& link);

    // The lowest and the highest coordinates of what is shown; the origin twice when that is nothing.
    std::pair<Point3, Point3> measure() const;
    size_t bytes() const { return m_arena.bytes(); }

    int32_t activeLayer = kNoLayer;

private:
    Point* allocatePoints(size_t bytes);

    Arena m_arena;
    std::vector<Layer> m_layers;      // by id
    std::vector<int32_t> m_layerIds;  // of those not deleted
    std::map<std::u16string, int32_t> m_layerNames;
    std::pmr::deque<Object> m_objects{&m_arena};
    std::pmr::deque<Details> m_details{1, &m_arena};
    Pool<Style> m_styles;
    Pool<Link> m_links;
};

// The object's z values; none when all are 0.
inline std::span<double> depthsOf(const Object& object) {
    return {reinterpret_cast<double*>(object.points + object.pointCount), object.hasDepth ? object.pointCount : 0};
}

}  // namespace vectiq

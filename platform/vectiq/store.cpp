/*
 * Holds objects as small entries whose points and details lie in an arena, while styles and links
 * are numbered in pools. Both adding and changing go through replace, which does everything that
 * can fail before it touches what is visible. Deleting only marks entries, because layer ids and
 * object places are indices that must not shift. The arena gives nothing back while the store
 * lives, so replaced points and labels stay in it.
 */
#include "platform/vectiq/store.h"

#include <cstring>
#include <new>
#include <utility>

#include "platform/text/unicode.h"
#include "platform/vectiq/limits.h"
#include "platform/vectiq/path.h"

namespace vectiq {
namespace {

// With the 4 bytes of its place in the layer's list, an object takes 44.
static_assert(sizeof(Object) == 40);

// Three points take 48 bytes, or 72 with depths.
size_t pointBytes(size_t count, bool hasDepth) { return count * (sizeof(Point) + (hasDepth ? sizeof(double) : 0)); }

std::u16string nameOf(const LayerRecord& record) { return std::u16string(unicode::field_text(record.name)); }

}  // namespace

Store::Store(const Store& other)
    : activeLayer(other.activeLayer),
      m_layers(other.m_layers),
      m_layerIds(other.m_layerIds),
      m_layerNames(other.m_layerNames),
      m_objects(other.m_objects, &m_arena),
      m_details(other.m_details, &m_arena),
      m_styles(other.m_styles),
      m_links(other.m_links) {
    // The copied entries still point into the other store's arena, so points and labels are moved
    // into this one. Pictures stay shared. An object without points keeps its old pointer, which
    // is not read; replace allocates before it writes any point there.
    for (Object& object : m_objects) {
        if (const size_t bytes = pointBytes(object.pointCount, object.hasDepth)) {
            object.points = static_cast<Point*>(std::memcpy(allocatePoints(bytes), object.points, bytes));
        }
    }
    for (Details& details : m_details) {
        if (auto* text = std::get_if<Text>(&details)) text->label = text->label->keptIn(m_arena);
    }
}

std::pair<int32_t, bool> Store::addLayer(const LayerRecord& record) {
    std::u16string name = nameOf(record);
    // The names of deleted layers stay in the map, so the id has to be looked up as well. After
    // layer 0 named A is deleted, a new A gets id 1 and takes over the entry.
    if (const auto taken = m_layerNames.find(name); taken != m_layerNames.end() && findLayer(taken->second)) {
        return {taken->second, false};
    }
    // It counts as deleted until nothing can fail any more.
    const auto id = static_cast<int32_t>(m_layers.size());
    m_layers.push_back({record, true});
    m_layerNames[std::move(name)] = id;
    // Ids only grow, which keeps this list sorted for the binary search in deleteLayer.
    m_layerIds.push_back(id);
    m_layers.back().deleted = false;
    return {id, true};
}

const Layer* Store::findLayer(int32_t id) const {
    return id >= 0 && size_t(id) < m_layers.size() && !m_layers[id].deleted ? &m_layers[id] : nullptr;
}

void Store::deleteLayer(int32_t id) {
    Layer& layer = m_layers[id];
    for (const uint32_t place : std::exchange(layer.objects, {})) m_objects[place].type = 0;
    layer.deleted = true;
    // The search gives the first id not below this one, which is the right entry only because the
    // layer exists.
    m_layerIds.erase(std::ranges::lower_bound(m_layerIds, id));
    if (activeLayer == id) activeLayer = kNoLayer;
}

Object& Store::add(int32_t layer, int type, const ObjectRecord& record) {
    const size_t place = m_objects.size();
    if (place >= limits::kObjects) throw std::bad_alloc();
    Object object{};
    object.layer = layer;
    // Works on a local object with details 0, so a failure here leaves the lists of objects and
    // places as they were.
    replace(object, type, record);
    // It counts as deleted until its layer knows of it.
    Object& stored = m_objects.emplace_back();
    m_layers[layer].objects.push_back(static_cast<uint32_t>(place));
    m_arena.count(sizeof(uint32_t));
    return stored = object;
}

// Up to the writing of the details any step may throw, and the object is still untouched. From
// there on nothing allocates, so the old points can be overwritten in place.
void Store::replace(Object& object, int type, const ObjectRecord& record) {
    const std::span<const Point3> points(record.points, record.pointCount);
    const Pen& pen = record.pen;
    Details details = takeDetails(record, type, m_arena, m_details[object.details]);

    Object next = object;
    next.type = static_cast<uint8_t>(type);
    next.pointCount = record.pointCount;
    // A NaN differs from 0, so it is kept as a depth too.
    next.hasDepth = std::ranges::any_of(points, [](const Point3& point) { return point.z != 0; });
    next.isFinite = isFinite(details) && std::isfinite(pen.realWidth);
    next.penColor = pen.color;
    next.brushColor = record.brush.color;
    next.style = m_styles.numberOf({std::bit_cast<uint64_t>(pen.realWidth), pen.style, pen.width, pen.widthY,
                                    record.brush.style, record.brush.hatch, record.fillRule});
    const size_t bytes = pointBytes(next.pointCount, next.hasDepth);
    // The old block is used again when it is large enough: 3 flat points and 2 points with depth
    // both take 48 bytes. Only the present count is known, so an object cut to 1 point and grown
    // to 3 gets a new block.
    if (bytes > pointBytes(object.pointCount, object.hasDepth)) next.points = allocatePoints(bytes);
    // An object keeps its entry even when its new type has no details. Entry 0 is the empty one
    // that many objects share and must not be written.
    if (object.details != 0) {
        m_details[object.details] = std::move(details);
    } else if (!std::holds_alternative<std::monostate>(details)) {
        m_details.push_back(std::move(details));
        next.details = static_cast<uint32_t>(m_details.size() - 1);
    }

    // The depths begin behind the last point, so block and count have to be settled first.
    const std::span<double> depths = depthsOf(next);
    for (size_t i = 0; i < points.size(); ++i) {
        next.points[i] = flat(points[i]);
        if (next.hasDepth) depths[i] = points[i].z;
        next.isFinite &= isFinite(next.points[i]) && std::isfinite(points[i].z);
    }
    object = next;
}

void Store::read(const Object& object, ObjectRecord& record) const {
    const Style& style = styleOf(object);
    record.type = object.type;
    record.pointCount = object.pointCount;
    record.pen = {sizeof(Pen), style.penStyle, style.penWidth, style.penWidthY, object.penColor, style.realWidth()};
    record.brush = {sizeof(Brush), style.brushStyle, object.brushColor, style.hatch};
    record.fillRule = style.fillRule;
    lendDetails(m_details[object.details], record);
    const std::span<const double> depths = depthsOf(object);
    for (size_t i = 0; i < object.pointCount; ++i) {
        record.points[i] = raised(object.points[i], object.hasDepth ? depths[i] : 0);
    }
}

bool Store::shareBitmap(Object& object, const Object& shown) {
    // Objects without details lead to the empty entry 0, which holds no image, so they give false.
    auto* const image = std::get_if<Image>(&m_details[object.details]);
    const auto* const other = std::get_if<Image>(&m_details[shown.details]);
    if (image && other) image->bitmap = other->bitmap;
    return image && other;
}

void Store::setLink(Object& object, const Link& link) {
    const size_t known = m_links.size();
    // A new link gets the size the pool had before, so with 3 links known it becomes number 3.
    // Only then are its bytes counted.
    object.link = m_links.numberOf(link);
    // The pool holds a value twice.
    if (object.link == known)
        m_arena.count(2 * (sizeof link + (link.address.size() + link.name.size()) * sizeof(char16_t)));
}

std::pair<Point3, Point3> Store::measure() const {
    Box all;
    double lowest = Box::kInfinity, highest = -Box::kInfinity;
    Path scratch;
    for (const Object& object : m_objects) {
        if (object.type == 0 || !object.isFinite) continue;
        const Box box = boundsOf(shapeOf(object), scratch);
        // Left out before its depths are looked at, so an object that covers nothing does not
        // widen the z range either.
        if (!box.isBounded()) continue;
        all.add(box);
        // Flat objects count as z 0: one of them beside depths from 2 to 5 gives 0 to 5. An object
        // with depth has at least one point, as minmax needs.
        const auto [low, high] =
            object.hasDepth ? std::ranges::minmax(depthsOf(object)) : std::ranges::minmax_result<double>{0, 0};
        lowest = std::min(lowest, low);
        highest = std::max(highest, high);
    }
    if (!all.isBounded()) return {};
    return {raised(all.low, lowest), raised(all.high, highest)};
}

Point* Store::allocatePoints(size_t bytes) { return static_cast<Point*>(m_arena.allocate(bytes, alignof(Point))); }

}  // namespace vectiq

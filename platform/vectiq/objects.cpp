// The exports for single objects.

#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/rastiq/guarded.h"
#include "platform/text/unicode.h"
#include "platform/vectiq/drawing.h"
#include "platform/vectiq/limits.h"
#include "platform/vectiq/path.h"

using namespace vectiq;
using rastiq::guarded;

namespace {

// The state from which records start. Vectiq_GetObjectData() and rotate() lay it down before the
// store reads an object into it, and its brush stands in for a null one in Vectiq_GetBrushInfo().
constexpr ObjectRecord kDefaultRecord = [] {
    ObjectRecord record{};
    record.size = sizeof record;
    record.pen = {sizeof(Pen), VECTIQ_PEN_SOLID, 1, 0, 0, 0};
    record.brush = {sizeof(Brush), VECTIQ_BRUSH_HOLLOW, 0, 0};
    record.fillRule = VECTIQ_FILL_ALTERNATE;
    record.font.size = sizeof(FontRecord);
    return record;
}();

// Type 0 stands for a null handle as well as for an entry without an object, so this one test
// refuses both before `use` touches the object.
template <class Use>
int withObject(const Vector* vector, ObjectHandle object, Use use) {
    Store* store = storeOf(vector);
    if (!store || Vectiq_GetObjectType(object) == 0) return RASTIQ_BAD_ARGUMENT;
    return guarded([&]() -> int { return use(*store); });
}

// The type that can hold the shape at any angle.
int turnedType(int type) {
    switch (type) {
        case VECTIQ_ELLIPSE:
        case VECTIQ_ELLIPTICAL_ARC: return VECTIQ_PATH;
        case VECTIQ_RECTANGLE: return VECTIQ_POLYGON;
        case VECTIQ_FRAME: return VECTIQ_RING;
        // For the others rotate() need only move the points and add to the start angle and the
        // escapement.
        default: return type;
    }
}

// Reads the object into a record, turns that and puts it back under the same handle, if need be
// with another type. The angle is in degrees and must be finite.
void rotate(Store& store, Object& object, double angle, Point center) {
    std::vector<Point3> points(object.pointCount);
    ObjectRecord record = kDefaultRecord;
    record.points = points.data();
    store.read(object, record);

    // As a path it would be saved as a polygon.
    const bool staysEllipse =
        object.type == VECTIQ_ELLIPSE && record.brush.style != VECTIQ_BRUSH_HOLLOW && std::fmod(angle, 90) == 0;
    // After an odd number of quarter turns the radii change places: at 90 or -90 they are swapped,
    // at 180 they stay.
    if (staysEllipse && std::fmod(angle, 180) != 0) std::swap(record.radiusX, record.radiusY);

    // Declared out here because record.pointTypes may point into it until store.replace() is done.
    Path path;
    const int type = staysEllipse ? VECTIQ_ELLIPSE : turnedType(object.type);
    if (type != object.type) {
        path.trace(store.shapeOf(object));
        // Taken before the points are cleared. The traced outline is flat, so all its points get
        // the depth of the first.
        const double z = points[0].z;
        points.clear();
        for (const Point point : path.points()) points.push_back(raised(point, z));
        // The vector may have moved its memory while growing, so the pointer is set anew.
        record.points = points.data();
        record.pointCount = static_cast<int32_t>(points.size());
        record.pointTypes = path.pointTypes().data();
    }

    // With its origin in the centre, it turns whatever is given relative to that centre. Around
    // (10, 10) by 90 degrees, (12, 10) is (2, 0) from the centre and comes to (10, 12).
    const Frame turned = {center, direction(angle), leftOf(direction(angle))};
    for (Point3& point : points) {
        // An image's corners stay those of the upright picture; only its middle travels.
        const Point pivot = type == VECTIQ_IMAGE ? middle(object.points[0], object.points[1]) : flat(point);
        // Except for an image the pivot is the point itself, and the second term is zero. An image
        // from (0, 0) to (4, 2), turned by 90 degrees around (0, 0), has its middle go from (2, 1)
        // to (-1, 2), and its corners to (-3, 1) and (1, 3). The middle is taken from the object,
        // since the loop is changing the record's points.
        point = raised(turned.at(pivot - center) + (flat(point) - pivot), point.z);
    }
    record.startAngle += angle;
    // The escapement counts tenths of a degree and is brought into 0 to 3599. From 100, a turn by
    // -30 degrees gives -200; the floor of -200 / 3600 is -1, so 3400 is stored. Whole turns are
    // taken off the angle first, so that a huge one still fits the integer.
    const double tenths = std::round(record.font.escapement + 10 * std::fmod(angle, 360));
    record.font.escapement = static_cast<int32_t>(tenths - 3600 * std::floor(tenths / 3600));
    store.replace(object, type, record);
}

}  // namespace

int Vectiq_InitObjectRecord(ObjectRecord* record) {
    if (!record) return RASTIQ_BAD_ARGUMENT;
    *record = kDefaultRecord;
    return RASTIQ_SUCCESS;
}

int Vectiq_AddObject(Vector* vector, const LayerHandle* layer, int type, const ObjectRecord* record,
                     ObjectHandle* object) {
    // Cleared before any test, so that the caller finds null after every failure.
    if (object) *object = nullptr;
    Store* store = storeOf(vector);
    if (!store || !record || !fitsType(*record, type)) return RASTIQ_BAD_ARGUMENT;
    // Without a layer the object goes to the active one. Either way the layer must be found in
    // this vector before anything is added.
    const LayerHandle target = layer ? *layer : LayerHandle{VECTIQ_LAYER_HANDLE, store->activeLayer};
    if (!layerOf(vector, &target)) return RASTIQ_BAD_ARGUMENT;
    return guarded([&] {
        Object& added = store->add(target.id, type, *record);
        // A handle is the address of the stored object, so objects must stay where they are while
        // handles are in use.
        if (object) *object = &added;
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_GetObjectType(ObjectHandle object) { return object ? object->type : 0; }

// The caller releases the points with Vectiq_FreeObjectData(). The record is reset first, so it
// must not own points from an earlier call; after a wrong type it holds the defaults.
int Vectiq_GetObjectData(const Vector* vector, ObjectHandle object, int type, ObjectRecord* record) {
    if (!record) return RASTIQ_BAD_ARGUMENT;
    *record = kDefaultRecord;
    return withObject(vector, object, [&](const Store& store) {
        if (type != object->type) return RASTIQ_BAD_ARGUMENT;
        // At least one point is asked for, because malloc may answer a request for zero bytes with
        // null, which would be taken for a lack of memory.
        record->points = static_cast<Point3*>(std::malloc(std::max(object->pointCount, 1u) * sizeof(Point3)));
        if (!record->points) return RASTIQ_NO_MEMORY;
        store.read(*object, *record);
        return RASTIQ_SUCCESS;
    });
}

// The type is the one that the object is to have; it need not be its present one.
int Vectiq_SetObjectData(Vector* vector, ObjectHandle object, int type, const ObjectRecord* record) {
    if (!record || !fitsType(*record, type)) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, object, [&](Store& store) {
        store.replace(*object, type, *record);
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_FreeObjectData(int, ObjectRecord* record) {
    if (!record) return RASTIQ_BAD_ARGUMENT;
    // The pointer is set to null, so a second call frees nothing.
    std::free(std::exchange(record->points, nullptr));
    record->pointCount = 0;
    return RASTIQ_SUCCESS;
}

int Vectiq_EnumObjects(Vector* vector, ObjectCallback callback, void* user, int) {
    if (!storeOf(vector) || !callback) return RASTIQ_BAD_ARGUMENT;
    for (Object& object : storeOf(vector)->objects()) {
        if (object.type == 0) continue;
        // The first result other than success ends the walk and is handed to the caller.
        if (const int result = callback(vector, &object, user); result != RASTIQ_SUCCESS) return result;
    }
    return RASTIQ_SUCCESS;
}

int Vectiq_EnumLayerObjects(Vector* vector, const LayerHandle* layer, ObjectCallback callback, void* user, int) {
    if (!layerOf(vector, layer) || !callback) return RASTIQ_BAD_ARGUMENT;
    auto& objects = storeOf(vector)->objects();
    // A layer lists its objects by their index in the store, and they are visited in the order of
    // that list.
    for (const uint32_t place : layerOf(vector, layer)->objects) {
        if (const int result = callback(vector, &objects[place], user); result != RASTIQ_SUCCESS) return result;
    }
    return RASTIQ_SUCCESS;
}

int Vectiq_RotateObject(Vector* vector, const Point3* angles, ObjectHandle object, const Point3* center, int) {
    // Only a turn within the plane is possible, so an angle about x or y is refused.
    if (!angles || !center || angles->x != 0 || angles->y != 0 || !std::isfinite(angles->z)) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, object, [&](Store& store) {
        // A zero angle must not reach rotate(), which would still make a polygon of a rectangle.
        if (angles->z != 0 && object->isFinite) rotate(store, *object, angles->z, flat(*center));
        return RASTIQ_SUCCESS;
    });
}

// The end lies one advance along the text's own x step from its start. For a label without a font
// both are the object's first point.
int Vectiq_GetTextExtent(const Vector* vector, ObjectHandle object, Point3* start, Point3* end, int) {
    return withObject(vector, object, [&](const Store& store) {
        const auto* text = std::get_if<Text>(&store.shapeOf(*object).details);
        if (!text || !start || !end) return RASTIQ_BAD_ARGUMENT;
        const double z = object->hasDepth ? depthsOf(*object)[0] : 0;
        *start = *end = raised(object->points[0], z);
        if (text->label->font) {
            const Frame frame = text->frame(object->points[0]);
            *start = raised(frame.origin, z);
            *end = raised(frame.at({text->label->advance, 0}), z);
        }
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_ShareBitmap(Vector* vector, ObjectHandle image, ObjectHandle shown) {
    if (!shown) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, image, [&](Store& store) {
        return store.shareBitmap(*image, *shown) ? RASTIQ_SUCCESS : RASTIQ_BAD_ARGUMENT;
    });
}

int Vectiq_AttachLink(Vector* vector, ObjectHandle object, const LinkRecord* link) {
    if (!link) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, object, [&](Store& store) {
        // This replaces the whole link and leaves its name empty, so a name has to be set after
        // the address.
        store.setLink(*object, {true, std::u16string(unicode::field_text(link->address)), {}});
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_SetLinkName(Vector* vector, ObjectHandle object, const char16_t* name) {
    return withObject(vector, object, [&](Store& store) {
        const Link& link = store.linkOf(*object);
        if (!name || !link.exists) return RASTIQ_BAD_ARGUMENT;
        // A name may be very long and is set again for every object, so its end is not looked for beyond the limit.
        size_t length = 0;
        while (length <= limits::kLinkNameLength && name[length]) ++length;
        const std::u16string_view kept = unicode::cut({name, length}, limits::kLinkNameLength);
        store.setLink(*object, {true, link.address, std::u16string(kept)});
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_ShareLink(Vector* vector, ObjectHandle object, ObjectHandle linked) {
    if (!linked) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, object, [&](Store&) {
        object->link = linked->link;
        return RASTIQ_SUCCESS;
    });
}

// The strings stay the store's: the caller must not free them, nor use them after the link has
// changed. Both are null when there is no link.
int Vectiq_GetLink(const Vector* vector, ObjectHandle object, const char16_t** address, const char16_t** name) {
    if (!address || !name) return RASTIQ_BAD_ARGUMENT;
    return withObject(vector, object, [&](const Store& store) {
        const Link& link = store.linkOf(*object);
        *address = link.exists ? link.address.c_str() : nullptr;
        *name = link.exists ? link.name.c_str() : nullptr;
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_GetPenInfo(const Pen* pen, PenInfo* info) {
    if (!pen || !info) return RASTIQ_BAD_ARGUMENT;
    *info = {pen->style, pen->width, pen->widthY, pen->color, pen->realWidth};
    return RASTIQ_SUCCESS;
}

int Vectiq_GetBrushInfo(const Brush* brush, BrushInfo* info) {
    if (!info) return RASTIQ_BAD_ARGUMENT;
    if (!brush) brush = &kDefaultRecord.brush;
    *info = {brush->style, brush->color, brush->hatch};
    return RASTIQ_SUCCESS;
}

// Needs no vector: the shape is built from the record alone and traced.
int Vectiq_GetObjectOutline(const ObjectRecord* record, Outline* outline) {
    if (outline) *outline = {};
    if (!record || !outline || record->type == VECTIQ_TEXT || record->type == VECTIQ_IMAGE ||
        !fitsType(*record, record->type)) {
        return RASTIQ_BAD_ARGUMENT;
    }
    return guarded([&] {
        std::vector<Point> given(record->pointCount);
        std::transform(record->points, record->points + given.size(), given.begin(), flat);
        // Holds what takeDetails() puts aside while the path is traced, and goes with this call.
        Arena unused;
        Path path;
        path.trace({record->type, given, takeDetails(*record, record->type, unused)});
        const size_t count = path.points().size();
        if (count == 0) return RASTIQ_SUCCESS;

        // One block: the points, then their types.
        auto* points = count <= INT32_MAX ? static_cast<Point3*>(std::malloc(count * (sizeof(Point3) + 1))) : nullptr;
        // A count that does not fit the outline's 32 bits is reported as a lack of memory too. The
        // points come first because the types are single bytes and may begin at any address.
        if (!points) return RASTIQ_NO_MEMORY;
        std::ranges::transform(path.points(), points, [&](Point point) { return raised(point, record->points[0].z); });
        const void* types = std::memcpy(points + count, path.pointTypes().data(), count);
        *outline = {static_cast<int32_t>(count), points, static_cast<const uint8_t*>(types)};
        return RASTIQ_SUCCESS;
    });
}

int Vectiq_FreeOutline(Outline* outline) {
    if (!outline) return RASTIQ_BAD_ARGUMENT;
    // The types lie in the same block as the points, so one call frees both.
    std::free(const_cast<Point3*>(std::exchange(*outline, {}).points));
    return RASTIQ_SUCCESS;
}

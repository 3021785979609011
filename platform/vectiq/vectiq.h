#pragma once

// The vector kernel: a drawing (a "vector") of layers and objects, and its painter. A C interface; no exception
// leaves it. Functions that return a code give RASTIQ_SUCCESS, RASTIQ_NO_MEMORY, RASTIQ_BAD_ARGUMENT (a null pointer,
// an unknown layer, a record that does not fit its type) or VECTIQ_LAYER_EXISTS. Every `flags` argument without
// constants of its own is not looked at. One vector is used by one thread at a time.
//
// The y axis points up, z is kept but not shown, and angles are degrees, counter-clockwise. Any number is accepted;
// an object whose numbers are not finite is stored, but neither measured nor painted.

#include "platform/rastiq/rastiq.h"

#define VECTIQ_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

enum { VECTIQ_LAYER_EXISTS = -504 };

typedef struct Point3 {
    double x, y, z;
    uint32_t spare;  // not kept
} Point3;

// Pixels from the top left corner of a picture; `right` and `bottom` lie just outside.
typedef struct PixelRect {
    int32_t left, top, right, bottom;
} PixelRect;

// ---- The vector ----

enum { VECTIQ_STAMP = 0x2002 };

typedef struct Vector {
    PixelRect paintRect;  // where the painter puts the drawing; when empty, on the whole bitmap
    int32_t paintFlag;    // the host's wish for smooth painting, which this painter grants anyway
    Point3 minimum;       // the extents in force; Vectiq_ApplyExtents writes them
    Point3 maximum;
    int32_t stamp;                // the caller's; VECTIQ_STAMP while a filter works on the vector
    struct VectiqDrawing* store;  // the kernel's own
} Vector;

// Sets up everything but the stamp: no layers, no extents, a white background.
VECTIQ_API int Vectiq_InitVector(Vector* vector);
// Frees the contents, not the record. Harmless on a zeroed or freed record.
VECTIQ_API int Vectiq_FreeVector(Vector* vector);
// Removes all layers, objects and extents. Background and units stay.
VECTIQ_API int Vectiq_EmptyVector(Vector* vector);
// Makes `to`, which has been set up, a deep copy of `from`.
VECTIQ_API int Vectiq_CopyVector(Vector* to, const Vector* from, int flags);
// About as many bytes as the objects added to this vector have taken, with their texts, images and links.
VECTIQ_API size_t Vectiq_GetMemoryUse(const Vector* vector);

VECTIQ_API int Vectiq_SetBackgroundColor(Vector* vector, RastiqColor color);
VECTIQ_API RastiqColor Vectiq_GetBackgroundColor(const Vector* vector);

typedef struct UnitsRecord {
    int32_t size;
    int32_t code;  // kept for the host; -1 until it is set
} UnitsRecord;

VECTIQ_API int Vectiq_SetUnits(Vector* vector, const UnitsRecord* units);
VECTIQ_API int Vectiq_GetUnits(const Vector* vector, UnitsRecord* units);

// The box around the objects: curves and texts as they are shown, pen widths left out; the origin when there are none.
VECTIQ_API int Vectiq_MeasureObjects(const Vector* vector, Point3* minimum, Point3* maximum);
// Proposes new extents. A null corner is measured from the objects.
VECTIQ_API int Vectiq_SetExtents(Vector* vector, const Point3* minimum, const Point3* maximum);
// Puts the proposed extents in force.
VECTIQ_API int Vectiq_ApplyExtents(Vector* vector, int flags);
VECTIQ_API int Vectiq_GetExtents(const Vector* vector, Point3* minimum, Point3* maximum);

// ---- Layers ----

enum {
    VECTIQ_LAYER_HANDLE = 0x208,
    VECTIQ_LAYER_NAME_LENGTH = 64,
    VECTIQ_ACTIVATE_LAYER = 4,  // flag of Vectiq_AddLayer
};

typedef struct LayerHandle {
    int32_t kind;  // VECTIQ_LAYER_HANDLE
    int32_t id;    // counts up from 0 and is not used twice
} LayerHandle;

typedef struct LayerRecord {
    int32_t size;
    char16_t name[VECTIQ_LAYER_NAME_LENGTH];
    int32_t visible;  // 0: the layer's objects are not painted
} LayerRecord;

// Appends a layer; it becomes the active one when asked for or when there is none. When the name is taken the result
// is VECTIQ_LAYER_EXISTS and `handle` (which may be null) is that of the layer that has it.
VECTIQ_API int Vectiq_AddLayer(Vector* vector, const LayerRecord* record, LayerHandle* handle, int flags);
VECTIQ_API int Vectiq_SetActiveLayer(Vector* vector, const LayerHandle* layer);
// Deletes the layer with its objects. Their memory is given back when the vector is emptied.
VECTIQ_API int Vectiq_DeleteLayer(Vector* vector, const LayerHandle* layer);
// The count itself.
VECTIQ_API int Vectiq_GetLayerCount(const Vector* vector);
VECTIQ_API int Vectiq_GetLayerByIndex(const Vector* vector, int index, LayerHandle* handle);
VECTIQ_API int Vectiq_GetLayerInfo(const Vector* vector, const LayerHandle* layer, LayerRecord* record);
// 1 when the layer exists and holds no object, else 0.
VECTIQ_API int Vectiq_IsLayerEmpty(const Vector* vector, const LayerHandle* layer);

// ---- Objects ----

// The types, with the fields of ObjectRecord that they use besides pen and brush. Only closed shapes are filled.
enum {
    VECTIQ_POINT = 1,            // 1 point
    VECTIQ_LINE = 2,             // 2 points
    VECTIQ_RECTANGLE = 3,        // 2 opposite corners
    VECTIQ_POLYLINE = 4,         // any number of points
    VECTIQ_BEZIERS = 5,          // 4 points for each cubic curve
    VECTIQ_POLYGON = 6,          // any number of points, fillRule
    VECTIQ_ELLIPSE = 7,          // the centre, radiusX, radiusY
    VECTIQ_CIRCLE = 8,           // the centre, radiusX
    VECTIQ_ARC = 9,              // the centre, radiusX, startAngle, sweepAngle
    VECTIQ_ELLIPTICAL_ARC = 10,  // as an arc, and radiusY; the angles are those of the circle before it is squeezed
    VECTIQ_PIE = 11,             // as an arc; closed by its two radii
    VECTIQ_CHORD = 12,           // as an arc; closed by a straight line
    VECTIQ_PATH = 13,            // any number of points, pointTypes, fillRule
    VECTIQ_TEXT = 14,            // 1 point on the baseline, text, alignment, textHeight, textWidth, font; pen's colour
    VECTIQ_IMAGE = 15,           // lower left and upper right corner, bitmap; turned by startAngle about its middle
    VECTIQ_FRAME = 16,           // 2 opposite corners of a box that is never filled
    VECTIQ_MARKER = 17,          // 1 point, shown as a small cross
    VECTIQ_POLYLINE_SET = 18,    // the points of several polylines one after another, listSizes, listCount
    VECTIQ_RING = 19,            // any number of points; a closed line that is never filled
};

// The kinds of a path's points. A curve takes three points; VECTIQ_CLOSE_FIGURE is added to the last of a figure.
enum { VECTIQ_CLOSE_FIGURE = 1, VECTIQ_LINE_TO = 2, VECTIQ_BEZIER_TO = 4, VECTIQ_MOVE_TO = 6 };

enum { VECTIQ_FILL_ALTERNATE = 1, VECTIQ_FILL_WINDING = 2 };

enum {
    VECTIQ_PEN_SOLID = 0,
    VECTIQ_PEN_DASH = 1,
    VECTIQ_PEN_DOT = 2,
    VECTIQ_PEN_DASH_DOT = 3,
    VECTIQ_PEN_DASH_DOT_DOT = 4,
    VECTIQ_PEN_NONE = 5,
};

// Ends and joints are round. A pen adds nothing to a solid fill of its own colour.
typedef struct Pen {
    int32_t size;
    int32_t style;
    int32_t width;  // the whole-number pair, kept for the host; the painter does not look at it
    int32_t widthY;
    RastiqColor color;
    double realWidth;  // in drawing units; 0 is the thinnest line, and no line is thinner than a pixel
} Pen;

enum { VECTIQ_BRUSH_SOLID = 0, VECTIQ_BRUSH_HOLLOW = 1, VECTIQ_BRUSH_HATCHED = 2 };

enum {
    VECTIQ_HATCH_HORIZONTAL = 0,
    VECTIQ_HATCH_VERTICAL = 1,
    VECTIQ_HATCH_FALLING = 2,
    VECTIQ_HATCH_RISING = 3,
    VECTIQ_HATCH_CROSS = 4,
    VECTIQ_HATCH_DIAGONAL_CROSS = 5,
};

typedef struct Brush {
    int32_t size;
    int32_t style;
    RastiqColor color;
    int32_t hatch;
} Brush;

enum { VECTIQ_FACE_NAME_LENGTH = 32, VECTIQ_WEIGHT_BOLD = 700 };

// The painter looks at escapement, weight, italic, underline, strikeOut, pitchAndFamily and faceName.
typedef struct FontRecord {
    int32_t size;
    int32_t height;
    int32_t width;
    int32_t escapement;  // the angle of the baseline in tenths of a degree
    int32_t orientation;
    int32_t weight;
    uint8_t italic, underline, strikeOut, charSet, outPrecision, clipPrecision, quality, pitchAndFamily;
    char16_t faceName[VECTIQ_FACE_NAME_LENGTH];
} FontRecord;

// Where a text's point lies on its baseline: at the start, unless CENTER or RIGHT is added.
enum {
    VECTIQ_ALIGN_RIGHT = 0x1,
    VECTIQ_ALIGN_CENTER = 0x2,
    VECTIQ_ALIGN_BASELINE = 0x8,
    VECTIQ_ALIGN_COMPRESSED = 0x20,  // a note that the height was lowered to make the text narrow; only kept
};

// One record serves all types. Every position of an object stands in `points`, so moving an object never depends on
// its type.
typedef struct ObjectRecord {
    int32_t size;
    int32_t type;
    Point3* points;
    int32_t pointCount;
    int32_t listCount;
    const int32_t* listSizes;   // they add up to pointCount
    const uint8_t* pointTypes;  // one for each point
    const char16_t* text;
    int32_t alignment;
    double textHeight;  // of the font's cell, from descent to ascent
    double textWidth;   // the text is stretched to this length; 0 leaves it as the font makes it
    Pen pen;
    Brush brush;
    int32_t fillRule;
    double radiusX, radiusY;
    double startAngle, sweepAngle;
    FontRecord font;
    const BitmapRecord* bitmap;  // one without data shows nothing
} ObjectRecord;

// Good for the vector that gave it, until its layer is deleted or the vector emptied.
typedef struct VectiqObject* ObjectHandle;

// All sizes set, a thin solid black pen of width 1, a hollow brush, VECTIQ_FILL_ALTERNATE, everything else 0.
VECTIQ_API int Vectiq_InitObjectRecord(ObjectRecord* record);
// Adds a copy of the record and of all it points to. A null `layer` is the active one; `object` may be null.
VECTIQ_API int Vectiq_AddObject(Vector* vector, const LayerHandle* layer, int type, const ObjectRecord* record,
                                ObjectHandle* object);

// The type itself; 0 for null.
VECTIQ_API int Vectiq_GetObjectType(ObjectHandle object);
// Fills the whole record. `points` is the caller's own copy until Vectiq_FreeObjectData, which is also harmless after
// a failure; the other pointers are lent until the object is next changed.
VECTIQ_API int Vectiq_GetObjectData(const Vector* vector, ObjectHandle object, int type, ObjectRecord* record);
// Replaces the object, which keeps its place, layer and link. Allowed during a walk.
VECTIQ_API int Vectiq_SetObjectData(Vector* vector, ObjectHandle object, int type, const ObjectRecord* record);
VECTIQ_API int Vectiq_FreeObjectData(int type, ObjectRecord* record);

// Walks in the order in which the objects were added, which is also the order of painting. Any result of the callback
// but RASTIQ_SUCCESS ends the walk and is its result. The callback may change objects, but not add or delete any.
typedef int (*ObjectCallback)(Vector* vector, ObjectHandle object, void* user);
VECTIQ_API int Vectiq_EnumObjects(Vector* vector, ObjectCallback callback, void* user, int flags);
VECTIQ_API int Vectiq_EnumLayerObjects(Vector* vector, const LayerHandle* layer, ObjectCallback callback, void* user,
                                       int flags);

// Turns an object about `center` by angles->z, which must be finite; x and y must be 0. A text keeps the angle in its
// font's escapement. An ellipse or elliptical arc becomes a path, a rectangle a polygon and a frame a ring, unless the
// angle is 0. A filled ellipse also stays one under quarter turns.
VECTIQ_API int Vectiq_RotateObject(Vector* vector, const Point3* angles, ObjectHandle object, const Point3* center,
                                   int flags);
// The two ends of a text's baseline.
VECTIQ_API int Vectiq_GetTextExtent(const Vector* vector, ObjectHandle object, Point3* start, Point3* end, int flags);

// Gives an image the bitmap of another one of the same vector, at no cost for its pixels.
VECTIQ_API int Vectiq_ShareBitmap(Vector* vector, ObjectHandle image, ObjectHandle shown);

enum { VECTIQ_LINK_ADDRESS_LENGTH = 264 };

typedef struct LinkRecord {
    int32_t kind;  // 0: a URL
    char16_t address[VECTIQ_LINK_ADDRESS_LENGTH];
} LinkRecord;

VECTIQ_API int Vectiq_AttachLink(Vector* vector, ObjectHandle object, const LinkRecord* link);
// Names the object's link; a name is cut after 1,024 characters. REQUIRES: the object has a link.
VECTIQ_API int Vectiq_SetLinkName(Vector* vector, ObjectHandle object, const char16_t* name);
// Gives an object the link of another one of the same vector, at no cost for its texts.
VECTIQ_API int Vectiq_ShareLink(Vector* vector, ObjectHandle object, ObjectHandle linked);
// Lends address and name until the vector is emptied; both are null for an object without a link.
VECTIQ_API int Vectiq_GetLink(const Vector* vector, ObjectHandle object, const char16_t** address,
                              const char16_t** name);

// ---- For writers ----

typedef struct PenInfo {
    int32_t style;
    int32_t width;
    int32_t widthY;
    RastiqColor color;
    double realWidth;
} PenInfo;

typedef struct BrushInfo {
    int32_t style;
    RastiqColor color;
    int32_t hatch;
} BrushInfo;

VECTIQ_API int Vectiq_GetPenInfo(const Pen* pen, PenInfo* info);
// A null brush is a hollow one.
VECTIQ_API int Vectiq_GetBrushInfo(const Brush* brush, BrushInfo* info);

typedef struct Outline {
    int32_t pointCount;
    const Point3* points;
    const uint8_t* pointTypes;
} Outline;

// The object's lines as a path, for every type but text and image. Give it back with Vectiq_FreeOutline.
VECTIQ_API int Vectiq_GetObjectOutline(const ObjectRecord* record, Outline* outline);
VECTIQ_API int Vectiq_FreeOutline(Outline* outline);

// ---- Painting ----

enum { VECTIQ_FIT_BOX = 0, VECTIQ_FIT_WIDTH = 2, VECTIQ_FIT_HEIGHT = 3 };

// Gives a size the proportions of the extents: within the box (any other mode), or keeping its width or its height.
// A side that is computed is at least 2. Extents without width or height leave the size as it is.
VECTIQ_API int Vectiq_GetImageSize(const Vector* vector, int fitMode, int32_t* width, int32_t* height);

// No offset and no view rectangle.
VECTIQ_API int Vectiq_ResetView(Vector* vector, int flags);
// Moves the drawing right and down by whole pixels.
VECTIQ_API int Vectiq_SetViewOffset(Vector* vector, int32_t x, int32_t y);
// Nothing is painted outside this rectangle. It does not change the drawing's size or place.
VECTIQ_API int Vectiq_SetViewRect(Vector* vector, const PixelRect* rect);

// Painting gives up with RASTIQ_NO_MEMORY after as much work as filling so many pixels takes; a picture beyond 1600 by
// 1600 may take more, in step with its area. A new or emptied vector has no limit.
VECTIQ_API int Vectiq_SetPaintLimit(Vector* vector, uint64_t work);

// A flag of Vectiq_PaintToDC for a picture that will be cut down to 1 bit: thin lines and small texts become ink as a
// whole where a broad line of their colour would.
enum { VECTIQ_PAINT_FOR_1_BIT = 2 };

// Fills the paint rectangle with the background, then paints the objects into it. The extents are centred and made as
// large as fits, reaching the middle of the outermost pixels, so that a thin line along their edge is shown whole.
// They are made smaller where a wide line along their edge needs the room.
VECTIQ_API int Vectiq_PaintToDC(RastiqDC* dc, const Vector* vector, int flags);

#ifdef __cplusplus
}
#endif

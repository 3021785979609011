/*
 * Lets a test build a vector drawing in a few lines, render it to memory and check the pixels.
 * Sketch::add turns a list of points into an ObjectRecord, lets a Change fill in further fields
 * and hands the record to the library; paint then sets the extents and returns a Bitmap, whose at
 * and ink read the result. Changes are closures joined with +, so a test names just the fields it
 * cares about. Library results are checked with EXPECT_EQ, which records a failure but lets the
 * test run on.
 */
#pragma once

// A vector to draw into and the picture that comes out of it.

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/text/unicode.h"
#include "platform/vectiq/vectiq.h"

namespace platform_test {

// Red sits in the lowest byte and blue in the third, the reverse of the order in which pixels are
// stored.
inline constexpr RastiqColor kBlack = 0, kWhite = 0xFFFFFF, kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000;

struct Bitmap : BitmapRecord {
    Bitmap(int width, int height, int bits = 24) {
        EXPECT_EQ(Rastiq_InitBitmap(this, sizeof(BitmapRecord), width, height, bits), RASTIQ_SUCCESS);
        EXPECT_EQ(Rastiq_AllocBitmapData(this, 1), RASTIQ_SUCCESS);
    }
    // Takes over the pixel buffer: clearing the source's pointer keeps its destructor from freeing
    // the same data. Declaring this move also rules out copies.
    Bitmap(Bitmap&& other) : BitmapRecord(other) { other.data = nullptr; }
    ~Bitmap() { Rastiq_FreeBitmapData(this); }

    // Counted from the bottom left, like the drawing.
    RastiqColor at(int x, int y) const {
        uint32_t pixel = 0;
        EXPECT_EQ(Rastiq_ReadPixels(this, y, x, 1, &pixel), RASTIQ_SUCCESS);
        // Swaps blue and red and drops the fourth byte. A red pixel is read as 0xFF0000, swaps to
        // 0x0000FF00 and shifts down to 0x0000FF, which is kRed.
        return __builtin_bswap32(pixel) >> 8;
    }
    void set(int x, int y, RastiqColor color) {
        const uint32_t pixel = __builtin_bswap32(color) >> 8;
        EXPECT_EQ(Rastiq_WritePixels(this, y, x, 1, &pixel), RASTIQ_SUCCESS);
    }

    // Of black on white, in pixels. REQUIRES: 24 bits.
    double ink(int x, int y) const { return 1 - data[size_t(y) * bytesPerLine + x * 3 + 1] / 255.0; }
    double ink() const {
        double sum = 0;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) sum += ink(x, y);
        }
        return sum;
    }
};

using Change = std::function<void(ObjectRecord&)>;

// The second change runs last, so it wins where both set the same field. Neither may be empty,
// since calling an empty std::function throws.
inline Change operator+(const Change& first, const Change& second) {
    return [=](ObjectRecord& record) {
        first(record);
        second(record);
    };
}

inline Change pen(double width, int style = VECTIQ_PEN_SOLID, RastiqColor color = kBlack) {
    return [=](ObjectRecord& record) { record.pen = {sizeof(Pen), style, 1, 0, color, width}; };
}

inline Change brush(RastiqColor color = kBlack, int style = VECTIQ_BRUSH_SOLID, int hatch = 0) {
    return [=](ObjectRecord& record) { record.brush = {sizeof(Brush), style, color, hatch}; };
}

inline Change arc(double radiusX, double radiusY = 0, double start = 0, double sweep = 0) {
    return [=](ObjectRecord& record) {
        record.radiusX = radiusX;
        record.radiusY = radiusY;
        record.startAngle = start;
        record.sweepAngle = sweep;
    };
}

inline Change pointTypes(std::vector<uint8_t> types) {
    // The record points into the vector held by this closure, so the Change must outlive the call
    // that reads the record; add's parameter does.
    return [=](ObjectRecord& record) { record.pointTypes = types.data(); };
}

inline Change listSizes(std::vector<int32_t> sizes) {
    return [=](ObjectRecord& record) {
        record.listSizes = sizes.data();
        record.listCount = static_cast<int32_t>(sizes.size());
    };
}

inline Change words(std::u16string text, double height, int alignment = 0, std::u16string face = u"Arial") {
    return [=](ObjectRecord& record) {
        // Points into the closure's own string, under the same lifetime rule as pointTypes.
        record.text = text.c_str();
        record.textHeight = height;
        record.alignment = VECTIQ_ALIGN_BASELINE | alignment;
        unicode::set_field(record.font.faceName, face);
    };
}

inline Change picture(const BitmapRecord& bitmap) {
    // Captured by reference: the bitmap must still exist when the change runs and the record is
    // read.
    return [&](ObjectRecord& record) { record.bitmap = &bitmap; };
}

struct Xy {
    double x, y, z = 0;
};

// What Vectiq_GetObjectData gives.
struct Data : ObjectRecord {
    Data(const Vector& vector, ObjectHandle object) {
        EXPECT_EQ(Vectiq_GetObjectData(&vector, object, Vectiq_GetObjectType(object), this), RASTIQ_SUCCESS);
    }
    // A copy would free the same object data twice.
    Data(const Data&) = delete;
    ~Data() { Vectiq_FreeObjectData(type, this); }
};

// Starts with one layer.
struct Sketch : Vector {
    Sketch() : Vector{} {
        EXPECT_EQ(Vectiq_InitVector(this), RASTIQ_SUCCESS);
        addLayer(u"first");
    }
    Sketch(const Sketch&) = delete;
    ~Sketch() { Vectiq_FreeVector(this); }

    LayerHandle addLayer(std::u16string_view name, bool visible = true, int expected = RASTIQ_SUCCESS) {
        LayerRecord record = {sizeof record, {}, visible};
        unicode::set_field(record.name, name);
        LayerHandle handle{};
        EXPECT_EQ(Vectiq_AddLayer(this, &record, &handle, VECTIQ_ACTIVATE_LAYER), expected);
        return handle;
    }

    ObjectHandle add(int type, const std::vector<Xy>& given, const Change& change = {}, int expected = RASTIQ_SUCCESS) {
        std::vector<Point3> points;
        for (const Xy& point : given) points.push_back({point.x, point.y, point.z, 0});
        ObjectRecord record;
        Vectiq_InitObjectRecord(&record);
        record.points = points.data();
        record.pointCount = static_cast<int32_t>(points.size());
        // Runs after the points are set, so a change can replace them too. The test is needed
        // because the default Change is empty.
        if (change) change(record);
        ObjectHandle object;
        EXPECT_EQ(Vectiq_AddObject(this, nullptr, type, &record, &object), expected);
        return object;
    }

    void rotate(ObjectHandle object, double degrees, Xy about) {
        const Point3 angles = {0, 0, degrees, 0}, center = {about.x, about.y, 0, 0};
        EXPECT_EQ(Vectiq_RotateObject(this, &angles, object, &center, 0), RASTIQ_SUCCESS);
    }

    // Left, bottom, right and top of the objects, which become the extents.
    std::vector<double> measure() {
        EXPECT_EQ(Vectiq_SetExtents(this, nullptr, nullptr), RASTIQ_SUCCESS);
        Vectiq_ApplyExtents(this, 0);
        return {minimum.x, minimum.y, maximum.x, maximum.y};
    }

    void setExtents(Xy low, Xy high) {
        const Point3 corners[] = {{low.x, low.y, 0, 0}, {high.x, high.y, 0, 0}};
        Vectiq_SetExtents(this, &corners[0], &corners[1]);
        Vectiq_ApplyExtents(this, 0);
    }

    Bitmap paintExtents(int width, int height, int bits = 24) {
        Bitmap bitmap(width, height, bits);
        RastiqDC* dc = Rastiq_CreateBitmapDC(&bitmap);
        EXPECT_EQ(Vectiq_PaintToDC(dc, this, 1), RASTIQ_SUCCESS);
        // Released before the return, while the bitmap it was created on is still at the same
        // address.
        Rastiq_DeleteBitmapDC(dc);
        return bitmap;
    }

    // One unit is one pixel, and whole coordinates are the middles of pixels.
    Bitmap paint(int width = 100, int height = 100) {
        // A width of 100 gives extents from 0 to 99, the middles of the first and last pixels.
        // Writing 1.0 makes the values doubles, as braces reject a narrowing int.
        setExtents({0, 0}, {width - 1.0, height - 1.0});
        return paintExtents(width, height);
    }
};

}  // namespace platform_test

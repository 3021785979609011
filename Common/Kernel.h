#pragma once

// Owners for what the filter takes from the two kernels. Each gives it back when it dies, and tells the raster kernel
// the source position of the code that made it. A lack of memory is thrown as std::bad_alloc.

#include <memory>
#include <new>
#include <source_location>
#include <span>
#include <utility>

#include "Common/dwffilter.h"

// Leaves the calling function with the code of a step that did not succeed.
#define FLT_TRY(...)                                                                            \
    do {                                                                                        \
        if (const int flt_result = (__VA_ARGS__); flt_result != FLT_SUCCESS) return flt_result; \
    } while (false)

namespace dwffilter {

using Here = std::source_location;

class Uncopyable {
public:
    Uncopyable() = default;
    Uncopyable(const Uncopyable&) = delete;
    Uncopyable& operator=(const Uncopyable&) = delete;
};

// ---- Memory ----

struct FreeMemory {
    Here where;
    void operator()(void* block) const { Rastiq_FreeMemory(block, where.line(), where.file_name()); }
};

template <class T>
using KernelMemory = std::unique_ptr<T, FreeMemory>;

// Zeroed. T is a plain record or an array of them.
template <class T>
KernelMemory<T> Allocate(size_t count = 1, Here where = Here::current()) {
    using Element = std::remove_extent_t<T>;
    void* block = Rastiq_AllocMemory(count, sizeof(Element), where.line(), where.file_name());
    if (!block) throw std::bad_alloc();
    return {static_cast<Element*>(block), {where}};
}

// An array that is used again and again, and so only ever grows.
template <class T>
class ReusedBuffer {
public:
    // What the buffer held before may be lost.
    std::span<T> take(size_t count, Here where = Here::current()) {
        if (count > m_capacity) {
            m_elements = Allocate<T[]>(count, where);
            m_capacity = count;
        }
        return {m_elements.get(), count};
    }

private:
    KernelMemory<T[]> m_elements;
    size_t m_capacity = 0;
};

// The raster kernel is told before the filter deletes an object of the package layer.
struct NoticedDelete {
    Here where;
    template <class T>
    void operator()(T* object) const {
        Rastiq_NoteDeleteRequest(RASTIQ_DELETE_OBJECT, object, where.line(), where.file_name());
        Rastiq_NoteDelete(RASTIQ_DELETE_OBJECT, object, where.line(), where.file_name());
        delete object;
    }
};

template <class T>
using NoticedPtr = std::unique_ptr<T, NoticedDelete>;

template <class T>
NoticedPtr<T> Noticed(std::unique_ptr<T> object, Here where = Here::current()) {
    return {object.release(), {where}};
}

// ---- Files ----

class KernelFile : Uncopyable {
public:
    ~KernelFile() { close(); }

    // REQUIRES: no file is open.
    bool openForReading(const char16_t* name) { return open(name, RASTIQ_OPEN_READ, RASTIQ_MODE_READ); }
    bool create(const char16_t* name) { return open(name, RASTIQ_OPEN_CREATE, RASTIQ_MODE_WRITE); }

    // Fewer bytes than asked for only at the end of the file.
    size_t read(void* buffer, size_t bytes) { return Rastiq_ReadFile(m_handle, buffer, portion(bytes)); }
    bool write(const void* buffer, size_t bytes) {
        return std::cmp_equal(Rastiq_WriteFile(m_handle, buffer, portion(bytes)), bytes);
    }
    bool seek(int64_t offset, int origin) { return Rastiq_SeekFile(m_handle, offset, origin) == 0; }
    // FLT_WRITE_FAILED when not all that was written has reached the file.
    int close() {
        return m_handle == RASTIQ_NO_FILE ? FLT_SUCCESS : Rastiq_CloseFile(std::exchange(m_handle, RASTIQ_NO_FILE));
    }

private:
    bool open(const char16_t* name, int flags, int mode) {
        m_handle = Rastiq_OpenFile(name, flags, mode);
        return m_handle != RASTIQ_NO_FILE;
    }
    static int portion(size_t bytes) { return bytes < INT32_MAX ? static_cast<int>(bytes) : INT32_MAX; }

    int m_handle = RASTIQ_NO_FILE;
};

// ---- Bitmaps and vectors ----

// Owns the data of its record.
struct Bitmap : BitmapRecord, Uncopyable {
    Bitmap() : BitmapRecord{} {}
    ~Bitmap() { Rastiq_FreeBitmapData(this); }
};

struct FreeVector : FreeMemory {
    void operator()(Vector* vector) const {
        Vectiq_FreeVector(vector);
        FreeMemory::operator()(vector);
    }
};

using OwnedVector = std::unique_ptr<Vector, FreeVector>;

// Set up, and empty.
inline OwnedVector NewVector(Here where = Here::current()) {
    OwnedVector vector(Allocate<Vector>(1, where).release(), {{where}});
    vector->stamp = VECTIQ_STAMP;
    if (Vectiq_InitVector(vector.get()) != RASTIQ_SUCCESS) throw std::bad_alloc();
    return vector;
}

// An object of a vector as a record, which is good when `result` is FLT_SUCCESS.
struct ObjectData : ObjectRecord, Uncopyable {
    ObjectData(const Vector* vector, ObjectHandle object)
        : result(Vectiq_GetObjectData(vector, object, Vectiq_GetObjectType(object), this)) {}
    ~ObjectData() { Vectiq_FreeObjectData(type, this); }

    const int result;
};

inline std::span<Point3> PointsOf(const ObjectRecord& record) { return {record.points, size_t(record.pointCount)}; }

// Puts new extents in force; a null corner is measured from the objects.
inline void PutExtents(Vector* vector, const Point3* minimum, const Point3* maximum) {
    Vectiq_SetExtents(vector, minimum, maximum);
    Vectiq_ApplyExtents(vector, 0);
    Vectiq_ResetView(vector, 0);
}

}  // namespace dwffilter

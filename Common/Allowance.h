#pragma once

// What one page may cost. Compression lets a few kilobytes bring millions of objects, so a page has a fixed allowance
// of memory, effort and pixels, and earns more with each byte of its file.

#include <memory>
#include <set>
#include <string>
#include <tuple>

#include "Common/dwffilter.h"
#include "dwfcore/Budget.h"

namespace dwffilter {

class Allowance {
public:
    void earn(uint64_t fileBytes) { m_fileBytes += fileBytes; }
    uint64_t fileBytes() const { return m_fileBytes; }

    // FLT_NO_MEMORY once the objects have taken too much memory or effort. Such a page is refused as a whole.
    int check(const Vector* vector);
    // For what takes more time than memory; a character is 1.
    void spendEffort(uint64_t effort) { m_effort += effort; }
    // As check(), before a list of points is copied.
    int admitPoints(const Vector* vector, uint64_t count);

    // As check(), before a fixed page or its side file is inflated.
    int admitMarkup(const Vector* vector, uint64_t bytes);

    // For the dictionaries and nested streams of all fixed pages.
    std::shared_ptr<DWFCore::Budget> sharedWork();

    // Before an image or font of a fixed page is inflated. One that is refused leaves room for smaller ones.
    bool admitPart(uint64_t bytes);
    // Images only accompany a drawing: those for which nothing is left are passed over.
    bool mayDecodeImage(const Vector* vector);
    // Pays for what the decoder has done, also in vain. False when the bitmap is too large to keep.
    bool admitImage(const Vector* vector, const BitmapRecord& bitmap);

    // Looking for a face is slow. False for a new one after too many, which is then to go without its name.
    bool admitFace(const FontRecord& font);

    // The package's readers and the vector have one memory between them. These two tell each side what the other has
    // taken so far: the first before a part is read, the second before the package is asked for more.
    void shareWith(std::shared_ptr<DWFCore::Budget> package, const Vector* vector);
    void settle(const Vector* vector);
    // What the reader of a 2D stream keeps at present.
    void setStreamMemory(uint64_t bytes) { m_streamMemory = bytes; }

    // For readers that keep their own accounts.
    uint64_t memoryLeft(const Vector* vector) const;
    uint64_t modelWorkLeft() const;
    void spendModelWork(uint64_t work) { m_modelWork += work; }

    // For Vectiq_SetPaintLimit: only the painter learns how much of the picture an object covers.
    uint64_t paintLimit() const;

private:
    uint64_t memoryUse(const Vector* vector) const;
    bool hasRoom(const Vector* vector, uint64_t bytes);

    uint64_t m_fileBytes = 0;
    uint64_t m_effort = 0;
    uint64_t m_markupBytes = 0;
    uint64_t m_partBytes = 0;
    uint64_t m_pixels = 0;
    uint64_t m_longestList = 0;
    uint64_t m_modelWork = 0;
    uint64_t m_streamMemory = 0;
    uint64_t m_packageMemory = 0;
    std::shared_ptr<DWFCore::Budget> m_package, m_sharedWork;
    int64_t m_takenFromPackage = 0;
    std::set<std::tuple<std::u16string, int32_t, uint8_t, uint8_t>, std::less<>> m_faces;
};

}  // namespace dwffilter

#include "Common/Allowance.h"

#include <algorithm>
#include <utility>

#include "Common/limits.h"
#include "dwfcore/Override.h"
#include "dwfcore/limits.h"
#include "platform/text/unicode.h"

namespace dwffilter {

int Allowance::check(const Vector* vector) {
    const bool inTime =
        m_effort <= limits::kPageEffort.of(m_fileBytes) && m_markupBytes <= limits::kMarkupBytes.of(m_fileBytes);
    return inTime && hasRoom(vector, 0) ? FLT_SUCCESS : DWFCore::refused(FLT_NO_MEMORY);
}

int Allowance::admitPoints(const Vector* vector, uint64_t count) {
    if (count <= m_longestList) return FLT_SUCCESS;
    m_longestList = count;
    return check(vector);
}

int Allowance::admitMarkup(const Vector* vector, uint64_t bytes) {
    m_markupBytes += std::max(bytes, limits::kLeastPartBytes);
    return check(vector);
}

std::shared_ptr<DWFCore::Budget> Allowance::sharedWork() {
    if (!m_sharedWork) m_sharedWork = std::make_shared<DWFCore::Budget>(limits::kSharedWork.of(m_fileBytes));
    return m_sharedWork;
}

bool Allowance::admitPart(uint64_t bytes) {
    const uint64_t total = m_partBytes + std::max(bytes, limits::kLeastPartBytes);
    if (total > limits::kPartBytes.of(m_fileBytes)) return false;
    m_partBytes = total;
    return true;
}

// Only the decoder learns the size of an image, so there has to be room for a large one, as far as pixels are left.
bool Allowance::mayDecodeImage(const Vector* vector) {
    // The reader of a fixed page may hold a good deal at this time, and gives it back before the drawing is done.
    const DWFCore::Override current(m_packageMemory, m_packageMemory);
    settle(vector);
    const uint64_t left = limits::kPagePixels.left(m_fileBytes, m_pixels);
    return left > 0 && hasRoom(vector, 3 * std::min(left, limits::kPagePixels.base));
}

bool Allowance::admitImage(const Vector* vector, const BitmapRecord& bitmap) {
    const uint64_t rows = std::max(bitmap.height, 0);
    m_pixels += std::max(rows * std::max(bitmap.width, 0), limits::kLeastImagePixels);
    const uint64_t bytes = bitmap.data ? rows * std::max(bitmap.bytesPerLine, 0) : 0;
    return m_pixels <= limits::kPagePixels.of(m_fileBytes) && hasRoom(vector, bytes);
}

bool Allowance::admitFace(const FontRecord& font) {
    const std::tuple face(unicode::field_text(font.faceName), font.weight, font.italic, font.pitchAndFamily);
    return m_faces.contains(face) || (m_faces.size() < limits::kPageFaces && m_faces.emplace(face).second);
}

void Allowance::shareWith(std::shared_ptr<DWFCore::Budget> package, const Vector* vector) {
    if (!m_package) m_package = std::move(package);
    settle(vector);
}

// Only the budget that every archive has is shared. What a large one has earned beyond that is its readers' alone.
void Allowance::settle(const Vector* vector) {
    constexpr int64_t kShared = DWFCore::limits::kLeastBudgetBytes;
    if (!m_package) return;
    const int64_t left = m_package->take(0) + m_takenFromPackage;
    m_packageMemory = std::clamp<int64_t>(kShared - left, 0, kShared);
    const int64_t taken = std::clamp<int64_t>(Vectiq_GetMemoryUse(vector), 0, kShared - m_packageMemory);
    m_package->take(taken - std::exchange(m_takenFromPackage, taken));
}

uint64_t Allowance::memoryLeft(const Vector* vector) const {
    return limits::kPageMemory.left(m_fileBytes, memoryUse(vector));
}

uint64_t Allowance::modelWorkLeft() const { return limits::kModelWork.left(m_fileBytes, m_modelWork); }

uint64_t Allowance::paintLimit() const { return limits::kPagePainting.of(m_fileBytes); }

uint64_t Allowance::memoryUse(const Vector* vector) const {
    // Reader, scale pass and painter each have a buffer for the longest list of points.
    const uint64_t buffers = 3 * sizeof(Point3) * m_longestList;
    return Vectiq_GetMemoryUse(vector) + buffers + m_streamMemory + m_packageMemory;
}

bool Allowance::hasRoom(const Vector* vector, uint64_t bytes) {
    const uint64_t room = limits::kPageMemory.of(m_fileBytes);
    if (memoryUse(vector) + bytes <= room) return true;
    settle(vector);  // the package's readers may have let go of something since
    return memoryUse(vector) + bytes <= room;
}

}  // namespace dwffilter

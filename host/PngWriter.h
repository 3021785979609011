#pragma once

#include <png.h>

#include <cstdio>
#include <string>
#include <vector>

#include "Common/dwffilter.h"

namespace dwfhost {

// Writes the rows that the filter delivers into a PNG file, which it opens at the first and closes at the last.
// Pictures of up to 8 bits keep their depth and palette; all others are stored with 24.
class PngWriter {
public:
    explicit PngWriter(std::string path) : m_path(std::move(path)) {}
    PngWriter(const PngWriter&) = delete;
    PngWriter& operator=(const PngWriter&) = delete;
    ~PngWriter();

    // A RowCallback whose `user` is the writer. The host's bitmap record must hold the size of the picture.
    static int takeRow(void*, BitmapRecord* bitmap, const uint8_t* pixels, uint32_t flags, int32_t, int32_t,
                       void* user);

    // Whether it was the writer that stopped the delivery.
    bool failed() const { return m_failed; }

private:
    int open(const BitmapRecord& bitmap);
    int write(const BitmapRecord& bitmap, const uint8_t* pixels, uint32_t flags);
    void writeHeader(const BitmapRecord& bitmap);
    const uint8_t* widened(const uint8_t* pixels16);

    const std::string m_path;
    std::FILE* m_file = nullptr;
    png_structp m_png = nullptr;
    png_infop m_info = nullptr;
    std::vector<uint8_t> m_wideRow;
    bool m_failed = false;
};

}  // namespace dwfhost

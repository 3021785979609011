#pragma once

// Lists of whole numbers that a stream holds in 1, 2 or 4 bytes each.

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

namespace w3d {

struct NarrowNumbers {
    size_t width;
    bool is_signed = false;

    // The narrowest form that gives all the values back. Four bytes hold any.
    static NarrowNumbers holding(std::span<const int32_t> values, bool is_signed) {
        int32_t least = 0, greatest = 0;
        for (const int32_t value : values) least = std::min(least, value), greatest = std::max(greatest, value);
        NarrowNumbers form{1, is_signed};
        const auto holds = [&]<class T>(T) { return std::in_range<T>(least) && std::in_range<T>(greatest); };
        while (!form.with_type(holds)) form.width *= 2;
        return form;
    }

    // Calls `use` with a zero of the type that the numbers have in the stream.
    template <class Use>
    std::invoke_result_t<Use, int32_t> with_type(Use use) const {
        if (width == 1) return is_signed ? use(int8_t{}) : use(uint8_t{});
        if (width == 2) return is_signed ? use(int16_t{}) : use(uint16_t{});
        return use(int32_t{});
    }

    void append(std::span<const int32_t> values, std::vector<uint8_t>& bytes) const {
        const size_t start = bytes.size();
        bytes.resize(start + values.size() * width);
        with_type([&, out = bytes.data() + start]<class T>(T) {
            for (size_t i = 0; i < values.size(); ++i) std::memcpy(out + i * sizeof(T), &values[i], sizeof(T));
        });
    }

    // The numbers that `bytes` holds whole.
    std::vector<int32_t> widened(std::span<const uint8_t> bytes) const {
        std::vector<int32_t> values(bytes.size() / width);
        with_type([&]<class T>(T narrow) {
            for (size_t i = 0; i < values.size(); ++i) {
                std::memcpy(&narrow, &bytes[i * sizeof(T)], sizeof(T));
                values[i] = narrow;
            }
        });
        return values;
    }
};

}  // namespace w3d

/*
 * Turns the regions of a shape's faces into runs and back. A writer has `runs_of` choose the
 * method and the numbers, which go out in a width that holds them all. A reader takes method and
 * width from the scheme byte, and `expand` fills the faces. As text, the regions stand in full.
 */
#include "dwf/w3dtk/shapes/face_regions.h"

#include "dwf/w3dtk/shapes/narrow_numbers.h"

namespace w3d {
namespace {

// What the numbers are.
enum Method : uint8_t {
    Each_Face,     // a region for each face
    From_Zero,     // the lengths of the runs of regions 0, 1, 2, ...
    From_Base,     // a first region, and then the lengths from that one on
    Region_Pairs,  // for each run, its region and its length
};
constexpr uint8_t method_mask = 0x03, one_byte = 0x08, two_bytes = 0x10;

struct Runs {
    Method method = Each_Face;
    int32_t count = 0;
    std::vector<int32_t> numbers;
};

// REQUIRES: there is a face.
Runs runs_of(const std::vector<int32_t>& regions) {
    // Region and length of each run in turn: 2, 2, 3, 3, 3 gives the pairs 2, 2 and 3, 3. These
    // regions follow one another, so `From_Base` holds the two runs as 2, 2, 3.
    std::vector<int32_t> pairs;
    bool consecutive = true;
    for (size_t i = 0; i < regions.size(); ++i) {
        if (i == 0 || regions[i] != regions[i - 1]) {
            consecutive &= i == 0 || regions[i] == int64_t{regions[i - 1]} + 1;
            pairs.insert(pairs.end(), {regions[i], 0});
        }
        ++pairs.back();
    }
    const int32_t count = int32_t(pairs.size() / 2);
    // A run costs two numbers as a pair, so pairs pay only below half as many runs as faces: 2
    // runs over 6 faces go as 4 numbers, but 3 runs go as the 6 regions.
    if (!consecutive)
        return size_t(count) < regions.size() / 2 ? Runs{Region_Pairs, count, pairs} : Runs{Each_Face, 0, regions};

    Runs runs{regions[0] == 0 ? From_Zero : From_Base, count, {}};
    if (runs.method == From_Base) runs.numbers.push_back(regions[0]);
    for (size_t i = 1; i < pairs.size(); i += 2) runs.numbers.push_back(pairs[i]);
    return runs;
}

// Runs end with the last face.
void expand(Method method, std::span<const int32_t> numbers, std::vector<int32_t>& regions) {
    uint32_t region = method == From_Base ? numbers[0] : 0;
    auto face = regions.begin();
    for (size_t i = method == From_Base; i < numbers.size(); ++i, ++region) {
        if (method == Each_Face) region = numbers[i];
        if (method == Region_Pairs) region = numbers[i++];
        // A length past the last face is cut there, and `fill_n` writes nothing for a negative
        // one.
        const ptrdiff_t length = method == Each_Face ? 1 : numbers[i];
        face = std::fill_n(face, std::min(length, regions.end() - face), int32_t(region));
    }
}

void binary_fields(Coder& io, const Runs& runs, std::vector<int32_t>& regions, size_t faces,
                   std::vector<uint8_t>& block) {
    // The count shares the width of the numbers, so it is measured too: 200 runs of one face each
    // need two bytes, as a signed byte ends at 127.
    size_t width = std::max(NarrowNumbers::holding(runs.numbers, true).width,
                            NarrowNumbers::holding({&runs.count, 1}, true).width);
    const uint8_t scheme = io.value<uint8_t>("", runs.method | (width == 1 ? one_byte : width == 2 ? two_bytes : 0));
    io.check(!(scheme & one_byte && scheme & two_bytes), "unknown region compression");
    width = scheme & one_byte ? 1 : scheme & two_bytes ? 2 : 4;
    const Method method = Method(scheme & method_mask);

    size_t count = faces;
    if (method != Each_Face) {
        count = NarrowNumbers{width}.with_type([&]<class Wire>(Wire) { return io.length<Wire>("", runs.count); });
        // The stated count leaves out the base and takes a pair as one; from here on it is that of
        // the numbers in the block.
        count = method == From_Base ? count + 1 : method == Region_Pairs ? 2 * count : count;
    }
    const NarrowNumbers form{width, true};
    if (io.writing()) form.append(runs.numbers, block);
    io.array("", block, count * width);
    io.once([&] { io.charge((count + faces) * sizeof(int32_t)); });
    io.decode([&] {
        regions.resize(faces);
        expand(method, form.widened(block), regions);
    });
}

}  // namespace

void region_fields(Coder& io, std::vector<int32_t>& regions, size_t faces, std::vector<uint8_t>& block) {
    const Runs runs = io.writing() ? runs_of(regions) : Runs{};
    if (io.binary()) return binary_fields(io, runs, regions, faces, block);
    io.group("Face_Regions", [&] {
        io.value<uint8_t>("Compression_Scheme", runs.method);
        if (faces > 0) io.array("Face_Regions", regions, faces);
    });
}

}  // namespace w3d

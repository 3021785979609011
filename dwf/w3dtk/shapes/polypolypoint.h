#pragma once

#include "dwf/w3dtk/coding/handler.h"

// PolyPolyline: many polylines in one opcode. An axis that varies inside none of them is stored once for each, once for
// all, or not at all; a writer finds that out by itself.
class TK_PolyPolypoint : public w3d::Handler<TK_PolyPolypoint> {
public:
    static constexpr w3d::Traits traits{.since = 702, .tagged = true};

    enum Suboption : uint16_t {
        Compressed = 0x0001,  // in the binary form
        Counted = 0x0002,     // the number of polylines is stated
        Single = 0x0004,      // there is only one, so no lengths are
        Global_Quantization = 0x0008,
        Sharing = 0x3F00,  // two bits for each axis
    };
    enum Scheme : uint8_t { Quantized = 1, Exact = 4, Line_Extend = 6 };

    explicit TK_PolyPolypoint(uint8_t opcode = TKE_PolyPolyline) : Handler(opcode) {}

    uint16_t suboptions = 0;  // a writer leaves out or adds those that the data demands
    uint8_t scheme = Exact;   // compressed points are written `Quantized`, unless this is `Line_Extend`
    std::vector<float> points;
    std::vector<int32_t> lengths;  // in points, adding up to their number

    void SetPoints(int count, const float* points = nullptr) { this->points = w3d::copied(points, int64_t{3} * count); }
    void SetLengths(int count, const int* lengths = nullptr) { this->lengths = w3d::copied(lengths, count); }

    // Leaves one last key for each polyline.
    TK_Status Execute(BStreamFileToolkit& toolkit) override;

protected:
    void fields(w3d::Coder& io) override;
    int counted_objects(const BStreamFileToolkit&) const override { return int(lengths.size()); }

private:
    class Layout;

    uint16_t suboptions_to_write(const w3d::Coder& io) const;
    uint16_t analyze_points() const;
    void length_fields(w3d::Coder& io, uint16_t options, size_t count);
    void mangle(const Layout& layout);
    void unmangle(const Layout& layout);
    void compressed_points(w3d::Coder& io, const Layout& layout, uint8_t used_scheme);
    void leftovers(w3d::Coder& io, const Layout& layout, int bits);

    // The coordinates as they are stored: the varying axes of each point, and then the leftovers of the shared axes.
    std::vector<float> m_mangled;
    std::vector<uint8_t> m_packed_points, m_packed_leftovers;
};

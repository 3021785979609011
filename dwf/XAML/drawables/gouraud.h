#pragma once

// XPS has no colour per vertex, so a Gouraud shape is a Canvas of Paths with linear gradients. The side file announces
// its number of points, and a reader takes them from the Paths; one that never gets all has those that came.

#include "dwf/XAML/markup/numbers.h"
#include "dwf/XAML/object.h"
#include "dwf/duzizu/drawables/gouraud.h"

namespace xaml {

template <class Self, class Plain>
class Gouraud_Shape : public Object<Self, Plain> {
public:
    using Object<Self, Plain>::Object;

    WT_Result write_content(WT_XAML_File& file) const {
        write_value(file.w2x(), "Count", this->count());
        return WT_Result::Success;
    }

    WT_Result parseAttributeList(const Attribute_Map& map, WT_XAML_File&) {
        if (map.empty()) return WT_Result::Internal_Error;
        m_announced = value_of<int32_t>(map, "Count");
        return m_announced < 0 ? WT_Result::Corrupt_Data : WT_Result::Success;
    }

protected:
    bool has_all_points() const { return this->count() >= m_announced; }

    void store(WT_Point_Double point, WT_Color_RGBA color, WT_XAML_File& file) {
        if (has_all_points()) return;
        this->append(std::array{round_point(point)});
        this->m_colors.edit().push_back(color);
        if (has_all_points()) file.updateQueuedObject(*this);
    }

private:
    int32_t m_announced = 0;
};

}  // namespace xaml

// Each triangle is filled three times: from the colour of each vertex to transparent at the opposite edge.
class WT_XAML_Gouraud_Polytriangle : public xaml::Gouraud_Shape<WT_XAML_Gouraud_Polytriangle, WT_Gouraud_Polytriangle> {
public:
    using Gouraud_Shape::Gouraud_Shape;
    static constexpr xaml::Element element{"Gouraud_Polytriangle", xaml::Element::Names_Next, true};

    WT_Result write(WT_XAML_File& file) const;
    // For each Path in turn: where its gradient starts, in logical coordinates. `Internal_Error` once all have come.
    WT_Result addPoint(WT_Point_Double vertex, WT_Color_RGBA color, WT_XAML_File& file);

private:
    int m_pass = 0;
};

// Each segment is a thin line of its own, whatever the line weight.
class WT_XAML_Gouraud_Polyline : public xaml::Gouraud_Shape<WT_XAML_Gouraud_Polyline, WT_Gouraud_Polyline> {
public:
    using Gouraud_Shape::Gouraud_Shape;
    static constexpr xaml::Element element{"Gouraud_Polyline", xaml::Element::Names_Next, true};

    WT_Result write(WT_XAML_File& file) const;
    // For each segment in turn. `Internal_Error` once all points have come.
    WT_Result addPoint(WT_Point_Double from, WT_Point_Double to, WT_Color_RGBA from_color, WT_Color_RGBA to_color,
                       WT_XAML_File& file);
};

#pragma once

// How a segment is drawn. A mask says which options are set, and a value whether each is on. Most that are on bring
// operands, and groups of operands have masks of their own. Bits that have no name here are passed on as they are.
// Where a bit says that more of a mask follows in the stream, a writer adds it if it is missing.

#include "dwf/w3dtk/coding/handler.h"

class TK_Rendering_Options : public w3d::Handler<TK_Rendering_Options> {
public:
    static constexpr w3d::Traits traits{.reset_keeps = true};
    // A reader keeps so many entries of a list, and a writer refuses more.
    static constexpr size_t list_entries = 8;

    // Of `mask` and `value`. For the first two, the mask alone brings the operand.
    enum Option : int32_t {
        Hidden_Surfaces = 0x3000,
        Technique = 0xC'0000,
        Late_Option = 0x1'0000,
        Debug = 0x2'0000,
        Attribute_Lock = 0x10'0000,
        Face_Displacement = 0x20'0000,
        Fog = 0x40'0000,
        Buffer_Options = 0x80'0000,
        Hidden_Line_Options = 0x100'0000,
        LOD_Options = 0x400'0000,
        NURBS_Curve_Options = 0x800'0000,
        NURBS_Surface_Options = 0x1000'0000,
        Stereo_Separation = 0x4000'0000,
        Extended = INT32_MIN,
    };
    // Of `extended_mask` and `extended_value`.
    enum Extended_Option : int32_t {
        Tessellation_Options = 0x1,
        Transparency_Options = 0x2002,
        Cut_Geometry_Options = 0x8,
        Depth_Range = 0x10,
        Mask_Transform = 0x20,
        Image_Scale = 0x40,
        Simple_Shadow = 0x100,
        Geometry_Options = 0x200,
        Image_Tint = 0x400,
        General_Displacement = 0x4000,
        Join_Cutoff_Angle = 0x8000,
        Late_Values = 0x1'0000,
        Late_Value = 0x2'0000,
        Small_Group = 0x4'0000,
        Large_Group = 0x8'0000,
    };

    struct Locks {
        enum : int32_t { Colors = 0x4, Visibility = 0x800'0000 };
        enum Kind {
            Face,
            Back,
            Edge,
            Line,
            Text,
            Marker,
            Vertex,
            Window,
            Face_Contrast,
            Edge_Contrast,
            Line_Contrast,
            Text_Contrast,
            Marker_Contrast,
            Vertex_Contrast,
            Window_Contrast,
            Simple_Reflection,
            Cut_Face,
            Cut_Edge,
            Kind_Count
        };
        struct Channels {
            int16_t mask = 0, value = 0;
        };

        int32_t mask = 0, value = 0;
        int32_t color_mask = 0, color_value = 0;    // of `w3d::Colored_Geometry`
        std::array<Channels, Kind_Count> colors{};  // of the kinds that `color_value` names
        int32_t visibility_mask = 0, visibility_value = 0;
    };

    struct Buffer {
        enum : uint8_t { Size_Limit = 0x1 };

        uint8_t mask = 0, value = 0;
        int32_t size_limit = 0;
    };

    struct Hidden_Line {
        enum : uint32_t {
            Pattern = 0x4,
            Displacement = 0x8,
            Dim_Factor = 0x10,
            Color = 0x1'0000,
            Weight = 0x2'0000,
            Algorithm = 0x10'0000
        };

        uint32_t options = 0;
        int32_t pattern = 0;
        float dim_factor = 0, face_displacement = 0;
        w3d::Color color{};
        float weight = 0;  // -1 has no units
        uint8_t weight_units = 0, algorithm = 0;
    };

    struct NURBS {
        enum : uint16_t {
            Curve_Budget = 0x1,
            Curve_Continued_Budget = 0x2,
            Curve_Deviation = 0x8,
            Surface_Budget = 0x10,
            Trim_Budget = 0x20,
            Facet_Width = 0x40,
            Facet_Angle = 0x100,
            Facet_Deviation = 0x200,
            Trim_Deviation = 0x400,
            Curve_Angle = 0x1000,
            Curve_Length = 0x2000
        };

        uint16_t mask = 0, value = 0;
        int32_t curve_budget = 0, curve_continued_budget = 0, surface_budget = 0, trim_budget = 0;
        float max_trim_deviation = 0, max_facet_angle = 0, max_facet_deviation = 0, max_facet_width = 0;
        float max_curve_angle = 0, max_curve_deviation = 0, max_curve_length = 0;
    };

    struct LOD {
        // The mask alone brings the operands of the first five.
        enum : int32_t {
            Ratios = 0x100,
            Thresholds = 0x200,
            Min_Triangles = 0x400,
            Levels = 0x1000,
            Algorithm = 0x8'0000,
            Bounding = 0x80,
            Clamp = 0x800,
            Max_Degree = 0x2000,
            Usefulness = 0x8000,
            Cutoffs = 0x1'0000,
            Fallback = 0x2'0000
        };

        int32_t mask = 0, value = 0;
        uint8_t algorithm = 0, clamp = 0, fallback = 0, levels = 0, threshold_type = 0, usefulness_heuristic = 0;
        int32_t max_degree = 0, min_triangle_count = 0;
        w3d::Box bounding{};
        std::vector<float> cutoffs, ratios, thresholds;
    };

    struct Tessellation {
        enum : uint8_t { Cylinder = 0x1, Sphere = 0x2 };

        uint8_t options = 0;
        std::vector<uint8_t> cylinder, sphere;
    };

    struct Transparency {
        enum : uint8_t { Peeling_Layers = 0x10, Peeling_Min_Area = 0x20 };

        uint8_t options = 0, peeling_layers = 0;
        float peeling_min_area = 0;
    };

    struct Cut_Geometry {
        enum : uint8_t { Level = 0x1, Tolerance = 0x2, Match_Color = 0x4 };

        uint8_t options = 0, level = 0, match_color = 0;
        float tolerance = 0;
    };

    struct Shadow {
        enum : uint16_t { Plane = 0x4, Light = 0x8, Color = 0x10, Resolution = 0x20, Blur = 0x40, Late_Value = 0x200 };

        uint16_t options = 0, resolution = 0;
        std::array<float, 4> plane{};
        w3d::Point light_direction{};
        w3d::Color color{};
        uint8_t blur = 0;
        uint32_t late_value = 0;  // only passed on, and only by the binary form
    };

    struct Geometry {
        enum : uint8_t { Dihedral = 0x1 };

        uint8_t options = 0;
        float dihedral = 0;
    };

    // Only passed on, and only by the binary form. A group's members are named after the bit that brings them.
    struct Late {
        uint8_t option = 0;
        std::array<uint32_t, 4> values{};
        uint32_t value = 0;
        struct {
            uint8_t options = 0;
            uint16_t with_04 = 0;
            uint8_t with_08 = 0;
        } small_group;
        struct {
            uint16_t options = 0;
            std::array<uint32_t, 4> with_04{};
            uint32_t with_08 = 0, with_40 = 0;
            std::array<uint32_t, 2> with_100{};
        } large_group;
    };

    TK_Rendering_Options() : Handler(TKE_Rendering_Options) {}

    int32_t mask = 0, value = 0;
    int32_t extended_mask = 0, extended_value = 0;

    uint8_t hsr = 0, tq = 0, mask_transform = 0;
    int32_t face_displacement = 0, general_displacement = 0, join_cutoff_angle = 0, debug = 0;
    float stereo_separation = 0;
    std::array<float, 2> fog_limits{}, depth_range{}, image_scale{};
    w3d::Color image_tint{};

    // Writing for a target that lacks the lock of reflections, threshold type 4 or fallback 5 changes those members.
    Locks locks;
    Buffer buffer;
    Hidden_Line hidden_line;
    NURBS nurbs;
    LOD lod;
    Tessellation tessellation;
    Transparency transparency;
    Cut_Geometry cut_geometry;
    Shadow shadow;
    Geometry geometry;
    Late late;

    // Unsets all options. Most operands keep their values.
    void Reset() override;

protected:
    void fields(w3d::Coder& io) override;

private:
    void note_needed_version();
    void extended_fields(w3d::Coder& io, int32_t on);
};

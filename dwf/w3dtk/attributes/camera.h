/*
 * Keeps a camera's position, target, up vector, field and projection as plain numbers. The setters
 * replace one group at a time, and the getters copy a group into an array that the caller owns.
 * Nothing is checked or normalized on the way.
 */
#pragma once

#include <algorithm>
#include <array>

// A camera as a value, for the scenes of presentations. In a stream a camera is a `TK_Camera`.
class W3DCamera {
public:
    static constexpr int orthographic = 0, perspective = 1;

    // Leaves position and target both at the origin and the field at zero size, so the setters
    // must run before this describes a view.
    W3DCamera() = default;
    // `kCameraNumbers` lists its attribute names in this order, so a change to one needs the same
    // change to the other.
    W3DCamera(float position_x, float position_y, float position_z, float target_x, float target_y, float target_z,
              float up_x, float up_y, float up_z, float field_width, float field_height, int projection)
        : m_position{position_x, position_y, position_z},
          m_target{target_x, target_y, target_z},
          m_up{up_x, up_y, up_z},
          m_field{field_width, field_height},
          m_projection(projection) {}
    W3DCamera(const W3DCamera&) = default;
    W3DCamera& operator=(const W3DCamera&) = default;
    virtual ~W3DCamera() = default;

    void setPosition(float x, float y, float z) { m_position = {x, y, z}; }
    void setTarget(float x, float y, float z) { m_target = {x, y, z}; }
    void setUpVector(float x, float y, float z) { m_up = {x, y, z}; }
    void setField(float width, float height) { m_field = {width, height}; }
    void setProjection(int projection) { m_projection = projection; }

    // The size in the parameter is not enforced: `out` needs room for three floats, or two for
    // `getField`.
    void getPosition(float out[3]) const { std::ranges::copy(m_position, out); }
    void getTarget(float out[3]) const { std::ranges::copy(m_target, out); }
    void getUpVector(float out[3]) const { std::ranges::copy(m_up, out); }
    void getField(float out[2]) const { std::ranges::copy(m_field, out); }
    int getProjection() const { return m_projection; }

private:
    std::array<float, 3> m_position{}, m_target{}, m_up{};
    std::array<float, 2> m_field{};
    int m_projection = perspective;
};

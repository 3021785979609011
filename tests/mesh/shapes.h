#pragma once

// Shapes for tests and benchmarks: manifold triangle meshes without doubled or unused points, whose faces all turn
// counter-clockwise as seen from outside (from +z for the open ones).

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <numeric>
#include <random>
#include <vector>

namespace w3d::shapes {

struct Shape {
    std::vector<float> points;   // x, y, z
    std::vector<int32_t> faces;  // 3, a, b, c

    int32_t point_count() const { return int32_t(points.size() / 3); }
    int32_t triangle_count() const { return int32_t(faces.size() / 4); }

    int32_t add_point(double x, double y, double z) {
        points.insert(points.end(), {float(x), float(y), float(z)});
        return point_count() - 1;
    }

    void add_triangle(int32_t a, int32_t b, int32_t c) { faces.insert(faces.end(), {3, a, b, c}); }

    // Adds another shape as a piece of its own, moved along x.
    void add_piece(const Shape& piece, float shift = 0) {
        const int32_t first = point_count();
        for (size_t i = 0; i < piece.points.size(); i += 3)
            add_point(piece.points[i] + shift, piece.points[i + 1], piece.points[i + 2]);
        for (size_t i = 0; i < piece.faces.size(); i += 4)
            add_triangle(first + piece.faces[i + 1], first + piece.faces[i + 2], first + piece.faces[i + 3]);
    }
};

constexpr double full_turn = 2 * std::numbers::pi;

enum class Closed { nowhere, along_rows, both_ways };

// Rows of points, each added by place(shape, row, column), with two triangles between any four neighbours.
template <class Place>
Shape grid(int rows, int columns, Closed closed, Place place) {
    Shape shape;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) place(shape, row, column);
    const auto at = [&](int row, int column) { return row % rows * columns + column % columns; };
    for (int row = 0; row < rows - (closed != Closed::both_ways); ++row)
        for (int column = 0; column < columns - (closed == Closed::nowhere); ++column) {
            shape.add_triangle(at(row, column), at(row, column + 1), at(row + 1, column + 1));
            shape.add_triangle(at(row, column), at(row + 1, column + 1), at(row + 1, column));
        }
    return shape;
}

// Gentle waves over the unit square: 2 * rows * columns triangles.
inline Shape sheet(int rows, int columns) {
    return grid(rows + 1, columns + 1, Closed::nowhere, [&](Shape& shape, int row, int column) {
        const double x = double(column) / columns, y = double(row) / rows;
        shape.add_point(x, y, 0.1 * std::sin(7 * x) * std::cos(5 * y));
    });
}

// A flat ring from radius 1 in to `inner`: 2 * bands * segments triangles, two boundaries.
inline Shape ring(int bands, int segments, double inner = 0.5) {
    return grid(bands + 1, segments, Closed::along_rows, [&](Shape& shape, int row, int column) {
        const double radius = 1 - (1 - inner) * row / std::max(bands, 1), angle = full_turn * column / segments;
        shape.add_point(radius * std::cos(angle), radius * std::sin(angle), 0);
    });
}

// A flat disc of radius 1: (2 * bands - 1) * segments triangles, one boundary.
inline Shape disc(int bands, int segments) {
    Shape shape = ring(bands - 1, segments, 1.0 / bands);
    const int32_t centre = shape.add_point(0, 0, 0), last_row = centre - segments;
    for (int i = 0; i < segments; ++i) shape.add_triangle(last_row + i, last_row + (i + 1) % segments, centre);
    return shape;
}

// The unit sphere: 2 * (bands - 1) * segments triangles. REQUIRES: bands >= 2.
inline Shape sphere(int bands, int segments) {
    Shape shape = grid(bands - 1, segments, Closed::along_rows, [&](Shape& made, int row, int column) {
        const double from_south = std::numbers::pi * (row + 1) / bands, angle = full_turn * column / segments;
        const double radius = std::sin(from_south);
        made.add_point(radius * std::cos(angle), radius * std::sin(angle), -std::cos(from_south));
    });
    const int32_t south = shape.add_point(0, 0, -1), north = shape.add_point(0, 0, 1), last_row = south - segments;
    for (int i = 0; i < segments; ++i) {
        shape.add_triangle((i + 1) % segments, i, south);
        shape.add_triangle(last_row + i, last_row + (i + 1) % segments, north);
    }
    return shape;
}

// A tube of radius 0.3 around the unit circle: 2 * bands * segments triangles. REQUIRES: both at least 3.
inline Shape torus(int bands, int segments) {
    return grid(bands, segments, Closed::both_ways, [&](Shape& shape, int row, int column) {
        const double around_tube = full_turn * row / bands, angle = full_turn * column / segments;
        const double radius = 1 + 0.3 * std::cos(around_tube);
        shape.add_point(radius * std::cos(angle), radius * std::sin(angle), 0.3 * std::sin(around_tube));
    });
}

// The same surface with its points, its faces and their first corners in a random order.
inline Shape shuffled(const Shape& shape, unsigned seed) {
    std::mt19937 random(seed);
    const auto permutation = [&](int32_t count) {
        std::vector<int32_t> order(count);
        std::iota(order.begin(), order.end(), 0);
        std::ranges::shuffle(order, random);
        return order;
    };
    const std::vector<int32_t> place = permutation(shape.point_count());
    Shape result{shape.points, {}};
    for (size_t i = 0; i < place.size(); ++i) std::copy_n(&shape.points[3 * i], 3, &result.points[3 * place[i]]);
    for (const int32_t face : permutation(shape.triangle_count())) {
        const int32_t* corners = &shape.faces[4 * face + 1];
        const size_t first = random() % 3;
        result.add_triangle(place[corners[first]], place[corners[(first + 1) % 3]], place[corners[(first + 2) % 3]]);
    }
    return result;
}

}  // namespace w3d::shapes

// Triangles must tile their face exactly.

#include "dwf/w3dtk/mesh/simplify/triangulate.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "tests/mesh/shapes.h"

namespace w3d {
namespace {

using Outline = std::vector<std::array<float, 2>>;

// A flat face, laid into space along two directions.
struct Face {
    // Every corner gets a point of its own, even where two lie at the same place, so touching
    // loops share positions but no indices.
    Face(const std::vector<Outline>& outlines, Vector3 u = {1, 0, 0}, Vector3 v = {0, 1, 0}) {
        for (const Outline& outline : outlines) {
            std::vector<int32_t>& loop = indices.emplace_back();
            for (const auto [a, b] : outline) {
                const Vector3 point = u * a + v * b;
                loop.push_back(shape.add_point(point.x, point.y, point.z));
            }
        }
    }

    bool cut() { return triangulate_face(shape.points, std::vector<Loop>(indices.begin(), indices.end()), triangles); }
    Vector3 at(int32_t index) const { return point_at(shape.points, index); }

    // Gives a vector along the normal that is twice as long as the area of the loop: a unit square
    // gives the length 2. It does not depend on where the origin is, and it points the other way
    // when the loop is reversed.
    Vector3 area_vector(Loop loop) const {
        Vector3 sum;
        for (size_t i = 0; i < loop.size(); ++i) sum = sum + cross(at(loop[i]), at(loop[(i + 1) % loop.size()]));
        return sum;
    }

    shapes::Shape shape;
    std::vector<std::vector<int32_t>> indices;
    std::vector<Triangle> triangles;
};

// Triangles that all turn one way, and whose edges cancel but for those of the loops, cover the face exactly once.
void expect_tiling(Face face) {
    // The face came by value, so cutting it here leaves the caller's face as it was.
    ASSERT_TRUE(face.cut());
    const Vector3 normal = face.area_vector(face.indices[0]);
    // The smaller index comes first in the key, and the sign of the count tells which way the edge
    // was passed. Two triangles on either side of an edge pass it in opposite directions and so
    // add up to 0.
    std::map<std::pair<int32_t, int32_t>, int> edges;
    const auto add_edges = [&](Loop loop, int sign) {
        for (size_t i = 0; i < loop.size(); ++i) {
            const int32_t a = loop[i], b = loop[(i + 1) % loop.size()];
            edges[std::minmax(a, b)] += a < b ? sign : -sign;
        }
    };
    for (const Triangle& triangle : face.triangles) {
        // This rules out triangles without area as well as those that are turned over.
        ASSERT_GT(dot(face.area_vector(triangle), normal), 0);
        add_edges(triangle, 1);
    }
    add_edges(face.indices[0], -1);
    // The triangles pass the edges of a hole against the sense of the outline. A hole that turns
    // like the outline is therefore added to cancel them, and one that turns the other way is
    // taken off.
    for (size_t hole = 1; hole < face.indices.size(); ++hole)
        add_edges(face.indices[hole], dot(face.area_vector(face.indices[hole]), normal) > 0 ? 1 : -1);
    for (const auto& [edge, count] : edges) ASSERT_EQ(count, 0);
    size_t corners = 0;
    for (const std::vector<int32_t>& loop : face.indices) corners += loop.size();
    // Each loop after the first adds two triangles beyond its own corners. A square with a square
    // hole has 8 corners and 2 loops, so it takes 8 + 4 - 4 = 8 triangles, while a plain square
    // takes 2.
    EXPECT_EQ(face.triangles.size(), corners + 2 * face.indices.size() - 4);
}

Outline square(float x, float y, float size) { return {{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}}; }

// On whole numbers, so that many corners are level or in line.
Outline random_star(std::mt19937& random, float x, float y, int least_radius) {
    // The directions go once round in order of their angle, so the star cannot cross itself
    // whatever its radii are.
    const Outline directions = {{1, 0}, {2, 1}, {1, 1}, {0, 1}, {-1, 2}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
    Outline star;
    for (const auto [dx, dy] : directions) {
        const float radius = float(least_radius * (1 + random() % 4));
        star.push_back({x + dx * radius, y + dy * radius});
    }
    // Outlines and holes can thus turn either way, independently of each other.
    if (random() % 2) std::ranges::reverse(star);
    return star;
}

TEST(Triangulate, TilesFacesInAnyPlane) {
    // The fourth has a corner in the middle of each side, where a careless cut would give a
    // triangle without area. The fifth is a comb, with teeth that hide corners from each other.
    const std::vector<Outline> faces[] = {
        {square(0, 0, 1)},
        {square(0, 0, 3), square(1, 1, 1)},
        {{{0, 0}, {9, 0}, {0, 9}}, square(1, 1, 1)},
        {{{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}, {1, 2}, {0, 2}, {0, 1}}},
        {{{0, 0}, {5, 0}, {5, 3}, {4, 3}, {4, 1}, {3, 1}, {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 3}, {0, 3}}},
    };
    // The last is a low wall that runs diagonally.
    const std::pair<Vector3, Vector3> planes[] = {
        {{1, 0, 0}, {0, 1, 0}}, {{0, 1, 0}, {1, 0, 0}}, {{1, 0, 0}, {0, -1, 0}},
        {{0, 1, 0}, {0, 0, 1}}, {{1, 0, 0}, {0, 0, 1}}, {{8, 8, 0}, {0, 0, 1}},
    };
    for (const auto& outlines : faces)
        for (const auto& [u, v] : planes) {
            // Names the outlines in the message, since a failure inside expect_tiling would not
            // tell which face it was.
            SCOPED_TRACE(testing::PrintToString(outlines));
            expect_tiling(Face(outlines, u, v));
        }
}

TEST(Triangulate, TilesRandomStarsWithHoles) {
    std::mt19937 random(1);
    for (int round = 0; round < 200 && !HasFailure(); ++round) {
        std::vector<Outline> outlines = {random_star(random, 0, 0, 60)};
        // A hole reaches at most 8 from its centre along either axis and the centres are 20 apart,
        // so holes never touch each other. The corners of the outline are at least 60 from the
        // middle.
        for (const float x : {-20, 0, 20})
            for (const float y : {-20, 0, 20})
                if (random() % 2) outlines.push_back(random_star(random, x, y, 1));
        SCOPED_TRACE(testing::PrintToString(outlines));
        expect_tiling(Face(outlines));
    }
}

// The same face as one loop, which slits join to its holes. It grows triangle by triangle, from the first one on; where
// it comes to lie against itself, a slit is left.
Face with_slits(Face face, std::mt19937& random) {
    EXPECT_TRUE(face.cut());
    // Takes the triangles out and leaves the list empty, ready for the next cut of the face that
    // is returned.
    std::vector<Triangle> rest = std::exchange(face.triangles, {});
    std::ranges::shuffle(rest, random);
    std::vector<int32_t> loop(rest.back().begin(), rest.back().end());
    rest.pop_back();
    const auto add = [&](Triangle triangle) {
        // Turns the triangle so that each of its three edges gets its chance to fit.
        for (int turn = 0; turn < 3; ++turn, std::ranges::rotate(triangle, triangle.begin() + 1))
            for (size_t i = 0; i < loop.size(); ++i)
                if (loop[i] == triangle[1] && loop[(i + 1) % loop.size()] == triangle[0]) {
                    // The loop passes the shared edge one way and the triangle the other, so the
                    // third corner goes between the two. The loop 0, 1, 2 and the triangle 1, 0, 5
                    // make 0, 5, 1, 2.
                    loop.insert(loop.begin() + i + 1, triangle[2]);
                    return true;
                }
        return false;
    };
    while (std::erase_if(rest, add) > 0) continue;
    // The passes go on until nothing fits, because a triangle must wait until one of its
    // neighbours is in. Any that is left over would mean that the triangles do not hang together.
    EXPECT_TRUE(rest.empty());
    face.indices = {loop};
    return face;
}

// With a further corner on one side of each slit.
Face with_lopsided_slits(Face face) {
    const std::vector<int32_t> loop = std::exchange(face.indices[0], {});
    std::set<std::pair<int32_t, int32_t>> passed;
    for (size_t i = 0; i < loop.size(); ++i) {
        const int32_t from = loop[i], to = loop[(i + 1) % loop.size()];
        face.indices[0].push_back(from);
        // Steps are kept with their direction. When the opposite step has been seen already, this
        // is the second side of a slit, and only that side gets the further corner.
        passed.emplace(from, to);
        if (!passed.contains({to, from})) continue;
        const Vector3 middle = (face.at(from) + face.at(to)) / 2;
        // The new corner lies on the edge, so the area stays the same, but the two sides of the
        // slit no longer match corner by corner.
        face.indices[0].push_back(face.shape.add_point(middle.x, middle.y, middle.z));
    }
    return face;
}

void expect_covered(Face face) {
    EXPECT_TRUE(face.cut());
    double covered = 0;
    for (const Triangle& triangle : face.triangles) covered += length(face.area_vector(triangle));
    const double area = length(face.area_vector(face.indices[0]));
    // Both values are twice the area, so they can be compared as they are. The tolerance is for
    // the middle points, which are rounded to floats and may be slightly off the edge.
    EXPECT_NEAR(covered, area, 1e-5 * area);
}

TEST(Triangulate, TilesFacesWithSlitsToTheirHoles) {
    const std::pair<Vector3, Vector3> planes[] = {
        {{1, 0, 0}, {0, 1, 0}}, {{0, 1, 0}, {1, 0, 0}}, {{2, 1, 2}, {1, 2, -2}}, {{-1, 3, 0}, {1, 1, -4}}};
    std::mt19937 random(3);
    for (int round = 0; round < 400 && !HasFailure(); ++round) {
        std::vector<Outline> outlines = {round % 2 ? square(-60, -60, 120) : random_star(random, 0, 0, 60)};
        // The three holes lie either on the axis or on the diagonal, each by chance, so slits run
        // at different slopes.
        for (const float x : {-20, 0, 20}) outlines.push_back(random_star(random, x, x * float(random() % 2), 1));
        const auto& [u, v] = planes[random() % std::size(planes)];
        const Face face = with_slits(Face(outlines, u, v), random);
        SCOPED_TRACE(testing::PrintToString(std::pair(face.shape.points, face.indices)));
        // The loop passes each slit once in either direction, so these steps cancel among
        // themselves. With one loop, n corners must give n - 2 triangles.
        expect_tiling(face);
        expect_covered(with_lopsided_slits(face));
    }
}

TEST(Triangulate, CoversFacesWhoseLoopsTouchOrRepeatCorners) {
    // The areas are what the outline leaves after its holes: 16 - 1 - 1 where two holes touch at a
    // corner, 16 - 1.5 where a hole touches a corner of the outline, 16 - 4 where it lies along a
    // side, and 9 - 1 for the slit.
    const std::pair<std::vector<Outline>, double> cases[] = {
        {{{{0, 0}, {2, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}}}, 4},
        {{square(0, 0, 4), square(1, 1, 1), square(2, 2, 1)}, 14},
        {{square(0, 0, 4), {{0, 0}, {2, 1}, {1, 2}}}, 14.5},
        {{square(0, 0, 4), {{0, 0}, {0, 4}, {1, 4}, {1, 0}}}, 12},
        // A hole that is joined to the outline by a slit.
        {{{{0, 0}, {3, 0}, {3, 3}, {0, 3}, {0, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {1, 1}}}, 8},
    };
    // Turning one axis round mirrors the face and reverses its sense, and turning both restores
    // it, so each case is cut from both sides.
    for (const auto& [outlines, expected] : cases)
        for (const double u : {1, -1})
            for (const double v : {1, -1}) {
                SCOPED_TRACE(testing::PrintToString(std::tuple(outlines, u, v)));
                Face face(outlines, {u, 0, 0}, {0, v, 0});
                EXPECT_TRUE(face.cut());
                double covered = 0;
                for (const Triangle& triangle : face.triangles) covered += length(face.area_vector(triangle)) / 2;
                EXPECT_EQ(covered, expected);
            }
}

TEST(Triangulate, RefusesOrSurvivesNonsense) {
    // Two corners enclose nothing, and a corner that is no number has no place in the plane. Both
    // must be refused, not cut somehow.
    EXPECT_FALSE(Face({{{0, 0}, {1, 1}}}).cut());
    EXPECT_FALSE(Face({{{0, 0}, {1, 0}, {NAN, 1}, {0, 1}}}).cut());

    std::mt19937 random(2);
    int refused = 0;
    for (int round = 0; round < 2000; ++round) {
        // Up to three loops with 3 to 10 corners on a grid of 5 by 5 points, so most cross
        // themselves, each other or both.
        std::vector<Outline> outlines(1 + random() % 3, Outline(3 + random() % 8));
        for (Outline& outline : outlines)
            for (auto& corner : outline) corner = {float(random() % 5), float(random() % 5)};
        Face face(outlines);
        refused += !face.cut();
        // A proper cut has as many triangles as corners plus two for each loop, less four. As a
        // loop has at least three corners, that stays below twice the corners, so this catches a
        // cut that runs away.
        ASSERT_LE(face.triangles.size(), 2u * face.shape.point_count());
    }
    EXPECT_GT(refused, 0);
}

}  // namespace
}  // namespace w3d

#pragma once

// The face list of a shell, and the one way to walk it.
//
// A face list is a sequence of runs: a count n, then |n| point indices. What a run means depends on the form:
//
//             n > 0               n < 0
//   polygons  a face              a hole in the face before it
//   strips    a triangle strip    a triangle fan around its first point
//
// Counts and indices come out of files, so no walk trusts them. It ends before a run that the list does not hold
// whole, and passes over runs that are empty or name a point that does not exist, and over holes without a face.
// Neither is an error: old files hold lists whose end is senseless, and what stands before it is good.

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace w3d {

enum class FaceForm { polygons, strips };

// Point indices.
using Loop = std::span<const int32_t>;
using Triangle = std::array<int32_t, 3>;

struct Run {
    Loop indices;   // Never empty, and every one names a point.
    bool negative;  // A hole or a fan.
    size_t face;    // The number of its (first) face, or of the face that has this hole. Faces passed over count.
};

// A view of a face list; the words must outlive it.
class FaceList {
public:
    FaceList(std::span<const int32_t> words, size_t point_count, FaceForm form = FaceForm::polygons)
        : m_words(words), m_point_count(point_count), m_form(form) {}

    // Polygons, or triangles of strips and fans. Those with a bad index count, since face attributes number them too.
    size_t face_count() const;

    // Whether every run is whole and every index names a point.
    bool is_sound() const;

    // Whether any whole run has a negative count.
    bool has_negative_runs() const;

    // Calls visit(const Run&).
    template <class Visit>
    void for_each_run(Visit&& visit) const {
        Cursor cursor;
        while (const std::optional<Run> run = next(cursor)) visit(*run);
    }

    // Calls visit(std::span<const Loop>) for each face: its outline, then its holes. Strips and fans come as their
    // triangles, all turning as the first of their run does. The loops last for the call only.
    template <class Visit>
    void for_each_face(Visit&& visit) const {
        std::vector<Loop> loops;
        const auto finish_face = [&] {
            if (!loops.empty()) visit(std::span<const Loop>(loops));
            loops.clear();
        };
        for_each_run([&](const Run& run) {
            if (m_form == FaceForm::polygons) {
                if (!run.negative) finish_face();
                loops.push_back(run.indices);
                return;
            }
            for (size_t i = 0; i + 2 < run.indices.size(); ++i) {
                const Triangle triangle = strip_triangle(run, i);
                const Loop outline = triangle;
                visit(std::span<const Loop>(&outline, 1));
            }
        });
        finish_face();
    }

    // The edges of all faces and holes, each once with its smaller index first, in ascending order: two words each.
    std::vector<int32_t> edges() const;

private:
    struct Cursor {
        size_t word = 0;
        size_t faces = 0;
        bool in_face = false;  // Whether a hole that came now would have a face.
    };

    // The next whole run, whatever its indices are.
    std::optional<Run> next_unchecked(Cursor& cursor) const;
    std::optional<Run> next(Cursor& cursor) const;
    bool names_points(Loop indices) const;
    static Triangle strip_triangle(const Run& run, size_t number);

    std::span<const int32_t> m_words;
    size_t m_point_count;
    FaceForm m_form;
};

// Appends a face or a hole to `words` after some of its points were merged: index i becomes new_index[i], and corners
// that fall on the one before them are left out. False, and nothing appended, where fewer than three points remain.
bool append_merged_run(const Run& run, std::span<const int32_t> new_index, std::vector<int32_t>& words);

}  // namespace w3d

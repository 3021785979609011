/*
 * Walks the runs of a face list and derives counts, triangles and edges from them.
 * next_unchecked() finds the borders of runs and numbers their faces; next() builds on it and
 * drops what cannot be used. Counting and checking use the first, so that they see bad runs too,
 * while edges() and the visits of the header go through the second.
 */
#include "dwf/w3dtk/mesh/face_list.h"

#include <algorithm>
#include <cstdlib>

namespace w3d {

std::optional<Run> FaceList::next_unchecked(Cursor& cursor) const {
    if (cursor.word == m_words.size()) return std::nullopt;
    // In 64 bits, where the least 32-bit number has an absolute value.
    const int64_t count = m_words[cursor.word];
    const size_t length = size_t(std::abs(count));
    if (length >= m_words.size() - cursor.word) return std::nullopt;

    // The run takes the number before its own faces are added. A hole belongs to the face before,
    // hence one less; a hole ahead of all faces stays at 0.
    Run run{m_words.subspan(cursor.word + 1, length), count < 0, cursor.faces};
    cursor.word += 1 + length;
    if (m_form == FaceForm::strips)
        cursor.faces += std::max<size_t>(length, 2) - 2;
    else if (count > 0)
        ++cursor.faces;
    else if (run.face > 0)
        --run.face;
    return run;
}

std::optional<Run> FaceList::next(Cursor& cursor) const {
    while (const std::optional<Run> run = next_unchecked(cursor)) {
        const bool usable = !run->indices.empty() && names_points(run->indices);
        const bool hole = m_form == FaceForm::polygons && run->negative;
        // A face that is passed over takes its holes with it, but a bad hole does not affect the
        // holes after it.
        if (!hole) cursor.in_face = usable;
        if (usable && cursor.in_face) return run;
    }
    return std::nullopt;
}

bool FaceList::names_points(Loop indices) const {
    return std::ranges::all_of(indices, [this](int32_t index) { return index >= 0 && size_t(index) < m_point_count; });
}

Triangle FaceList::strip_triangle(const Run& run, size_t number) {
    const Loop at = run.indices;
    if (run.negative) return {at[0], at[number + 1], at[number + 2]};
    // Every second triangle of a strip turns the other way, so its first two corners are swapped:
    // number 1 of a, b, c, d is c, b, d.
    if (number % 2) return {at[number + 1], at[number], at[number + 2]};
    return {at[number], at[number + 1], at[number + 2]};
}

size_t FaceList::face_count() const {
    Cursor cursor;
    while (next_unchecked(cursor)) continue;
    return cursor.faces;
}

bool FaceList::is_sound() const {
    Cursor cursor;
    while (const std::optional<Run> run = next_unchecked(cursor))
        if (!names_points(run->indices)) return false;
    // The walk also stops before a run that is cut short, and then words are left over.
    return cursor.word == m_words.size();
}

bool FaceList::has_negative_runs() const {
    Cursor cursor;
    while (const std::optional<Run> run = next_unchecked(cursor))
        if (run->negative) return true;
    return false;
}

std::vector<int32_t> FaceList::edges() const {
    std::vector<uint64_t> pairs;  // The smaller index in the high half, so that they sort as numbers.
    const auto add = [&](int32_t a, int32_t b) {
        pairs.push_back(uint64_t(std::min(a, b)) << 32 | uint32_t(std::max(a, b)));
    };
    for_each_run([&](const Run& run) {
        const Loop at = run.indices;
        for (size_t i = 1; i < at.size(); ++i) add(at[i - 1], at[i]);
        // A polygon lacks its closing edge. A strip a, b, c, d lacks ac and bd, a fan ac and ad.
        if (m_form == FaceForm::polygons)
            add(at.back(), at.front());
        else
            for (size_t i = 2; i < at.size(); ++i) add(at[run.negative ? 0 : i - 2], at[i]);
    });
    std::ranges::sort(pairs);
    pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());

    std::vector<int32_t> edges;
    edges.reserve(2 * pairs.size());
    for (const uint64_t pair : pairs) edges.insert(edges.end(), {int32_t(pair >> 32), int32_t(pair)});
    return edges;
}

bool append_merged_run(const Run& run, std::span<const int32_t> new_index, std::vector<int32_t>& words) {
    const size_t start = words.size();
    words.push_back(0);
    // Starts from the last corner, since the outline is closed: a first corner that falls on the
    // last is left out.
    int32_t previous = new_index[run.indices.back()];
    for (const int32_t index : run.indices) {
        if (new_index[index] != previous) words.push_back(new_index[index]);
        previous = new_index[index];
    }
    // Counting the corners would not do: a, b, a, b has four.
    const Loop kept = Loop(words).subspan(start + 1);
    // If all corners fell on one point nothing is kept, and the test holds without reading
    // kept[0].
    if (std::ranges::all_of(kept, [&](int32_t index) { return index == kept[0] || index == kept[1]; })) {
        words.resize(start);
        return false;
    }
    words[start] = run.negative ? -int32_t(kept.size()) : int32_t(kept.size());
    return true;
}

}  // namespace w3d

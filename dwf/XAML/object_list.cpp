/*
 * Queues the objects of a turn and hands them out in a new order. Insertion sorts them into two
 * chains, in general 0 for attributes and 1 for the rest, each with a complete and a waiting part;
 * a bare run of points leaves a null in chain 1 and becomes an object on removal. Whoever
 * completes a waiting object must call `update`, or it stays in the waiting part. Removing the
 * last object ends the turn and resets the shared state.
 */
#include "dwf/XAML/object_list.h"

#include <typeinfo>

#include "dwf/XAML/drawables/shapes.h"

namespace xaml {
namespace {

template <class Drawable>
std::unique_ptr<WT_Object> filled(std::unique_ptr<WT_Object> object, std::span<const WT_Logical_Point> points) {
    // Only the exact class is reused, as the cast below is unchecked; null or another class leads
    // to a new object.
    if (const WT_Object* spent = object.get(); !spent || typeid(*spent) != typeid(Drawable))
        object = std::make_unique<Drawable>();
    auto& drawable = static_cast<Drawable&>(*object);
    std::ranges::copy(points, drawable.overwrite(points.size()).begin());
    // A reused object would otherwise keep the bounds of its former points.
    drawable.bounds_set = false;
    drawable.materialized = true;
    return object;
}

}  // namespace

void Object_List::insert(std::unique_ptr<WT_Object> object) {
    if (!object) return;
    WT_Object* const added = object.get();
    const WT_Object::WT_ID id = added->class_id();
    const WT_Object::WT_Type kind = added->object_kind();
    if (id == WT_Object::DWF_Header_ID && !m_header) {
        m_header = std::move(object);
    } else {
        const bool early_overpost = id == WT_Object::Overpost_ID && !m_has_drawables;
        // The condition is the index: false is 0, true is 1. After `keep_order`, attributes go to
        // chain 1 too.
        Chain& chain = m_chains[m_keeps_order || (kind != WT_Object::Attribute && !early_overpost)];
        if (early_overpost) {
            // It may draw the macros before it.
            std::ranges::move(m_chains[1].ready, std::back_inserter(chain.ready));
            m_chains[1].ready.clear();
        }
        (added->materialized ? chain.ready : chain.waiting).push_back(std::move(object));
    }
    ++m_count;

    Class_Index& index = m_classes.at(id);
    // Pointers from an earlier turn may lead to objects that are gone, so they are dropped at the
    // first insertion of the class.
    if (index.turn != m_turn) index.waiting.clear();
    index.turn = m_turn;
    index.last = added;
    m_has_drawables |= kind == WT_Object::Drawable;
    if (added->materialized) return;
    index.waiting.objects.push_back(added);
    if (kind == WT_Object::Drawable) m_drawables.objects.push_back(added);
    if (id == WT_Object::Polygon_ID || id == WT_Object::Contour_Set_ID || id == WT_Object::Filled_Ellipse_ID) {
        m_areas.objects.push_back(added);
    }
}

std::span<WT_Logical_Point> Object_List::insert_points(WT_Object::WT_ID id, size_t count, bool is_winding) {
    m_points.resize(m_points.size() + count);
    m_runs.push_back({id, static_cast<uint32_t>(count), is_winding});
    // The null holds the run's place among the ready objects. `insert` ignores null, so `remove`
    // cannot mistake it for anything else.
    m_chains[1].ready.emplace_back();
    m_has_drawables = true;
    ++m_count;
    return std::span(m_points).last(count);
}

// Only for the first Path of a turn, or the vectors would grow by small steps.
void Object_List::expect_points(size_t objects, size_t points) {
    if (!m_runs.empty()) return;
    m_runs.reserve(objects);
    m_points.reserve(points);
    m_chains[1].ready.reserve(objects);
}

WT_Object* Object_List::findFirst(WT_Object::WT_ID id) {
    return m_classes[id].turn == m_turn ? m_classes[id].waiting.first() : nullptr;
}

std::unique_ptr<WT_Object> Object_List::remove(std::unique_ptr<WT_Object> spent) {
    // Chain 1 has its turn once chain 0 is empty, waiting objects included.
    std::unique_ptr<WT_Object> object = m_header ? std::move(m_header) : m_chains[m_chains[0].empty()].take();
    if (!object) object = take_run(std::move(spent));
    // `take_run` has already copied the points, so the reset does not touch the returned object.
    if (--m_count == 0) end_turn();
    return object;
}

std::unique_ptr<WT_Object> Object_List::take_run(std::unique_ptr<WT_Object> spent) {
    const Run run = m_runs[m_runs_taken++];
    // Runs lie end to end: after a first one of 3 points, the next starts at 3.
    const auto points = std::span(m_points).subspan(m_points_taken, run.count);
    m_points_taken += run.count;
    switch (run.id) {
        case WT_Object::Polyline_ID: return filled<WT_XAML_Polyline>(std::move(spent), points);
        case WT_Object::Polygon_ID:
            spent = filled<WT_XAML_Polygon>(std::move(spent), points);
            // Set each time, since a reused polygon still has its former rule.
            static_cast<WT_XAML_Polygon&>(*spent).set_winding(run.is_winding);
            return spent;
        default: return filled<WT_XAML_Polytriangle>(std::move(spent), points);
    }
}

void Object_List::end_turn() {
    ++m_turn;
    for (Chain& chain : m_chains) chain.clear();
    m_drawables.clear();
    m_areas.clear();
    m_has_drawables = m_keeps_order = false;
    m_runs.clear();
    m_points.clear();
    m_runs_taken = m_points_taken = 0;
}

// Stops at the first incomplete object: if B behind A is completed first, B stays until A is
// complete, and then both move in order.
void Object_List::Chain::advance() {
    while (cursor < waiting.size() && waiting[cursor]->materialized) ready.push_back(std::move(waiting[cursor++]));
}

void Object_List::Chain::clear() {
    ready.clear();
    waiting.clear();
    cursor = taken = 0;
}

WT_Object* Object_List::Waiting::first() {
    while (passed < objects.size() && objects[passed]->materialized) ++passed;
    return passed < objects.size() ? objects[passed] : nullptr;
}

void Object_List::Waiting::clear() {
    objects.clear();
    passed = 0;
}

}  // namespace xaml

#pragma once

#include <array>
#include <memory>
#include <vector>

#include "dwf/duzizu/object.h"

namespace xaml {

// The objects of one turn of the reader, between the parsers and the caller. It is filled, and then emptied whole.
//
// An object that the side file announces and the page has still to complete is not `materialized`: it waits.
// Attributes leave before the other objects, and among each of the two, complete ones overtake those that wait. An
// overpost that no drawable precedes keeps its place among the attributes, for those behind it are not its own, and
// takes the definitions before it along.
class Object_List {
public:
    // Null is ignored. REQUIRES: nothing has been removed since the list was last empty.
    void insert(std::unique_ptr<WT_Object> object);
    // The same for a complete polyline, polygon or polytriangle, whose points the caller fills in at once. One Path may
    // hold millions of them, so the object is made only when it is removed.
    std::span<WT_Logical_Point> insert_points(WT_Object::WT_ID id, size_t count, bool is_winding = false);
    // What is inserted from here on, attributes too, stays behind the complete objects that are there.
    void keep_order() { m_keeps_order = true; }
    // A hint before many of these.
    void expect_points(size_t objects, size_t points);
    // After a queued object has become complete.
    void update() {
        for (Chain& chain : m_chains) chain.advance();
    }

    // The object of that class that came last, or null.
    WT_Object* findById(WT_Object::WT_ID id) const {
        return m_classes[id].turn == m_turn ? m_classes[id].last : nullptr;
    }
    // The first object of that class that waits, or null.
    WT_Object* findFirst(WT_Object::WT_ID id);
    // The same for any drawable, and for a polygon, a contour set or a filled ellipse.
    WT_Object* findFirstDrawable() { return m_drawables.first(); }
    WT_Object* findFirstArea() { return m_areas.first(); }
    bool has_drawables() const { return m_has_drawables; }

    bool empty() const { return m_count == 0; }
    // The next object, complete or not; it may be `spent` with new content. Only a header goes before the attributes.
    // REQUIRES: !empty().
    std::unique_ptr<WT_Object> remove(std::unique_ptr<WT_Object> spent = nullptr);

private:
    using Objects = std::vector<std::unique_ptr<WT_Object>>;

    struct Chain {
        Objects ready;    // from `taken` on; null stands for the next of `m_runs`
        Objects waiting;  // from `cursor` on; the first of them is not complete
        size_t taken = 0, cursor = 0;

        void advance();
        bool empty() const { return taken == ready.size() && cursor == waiting.size(); }
        std::unique_ptr<WT_Object> take() {
            return std::move(taken < ready.size() ? ready[taken++] : waiting[cursor++]);
        }
        void clear();
    };

    // Objects that came incomplete. Each is looked at once after its completion, so all searches of a turn are linear.
    struct Waiting {
        std::vector<WT_Object*> objects;
        size_t passed = 0;

        WT_Object* first();
        void clear();
    };

    // Counts only in the turn that it names, which spares the clearing of all classes after each.
    struct Class_Index {
        size_t turn = 0;
        WT_Object* last = nullptr;
        Waiting waiting;
    };

    struct Run {
        WT_Object::WT_ID id;
        uint32_t count;
        bool is_winding;
    };

    std::unique_ptr<WT_Object> take_run(std::unique_ptr<WT_Object> spent);
    void end_turn();

    std::unique_ptr<WT_Object> m_header;
    std::array<Chain, 2> m_chains;
    std::array<Class_Index, WT_Object::Attribute_URL_ID + 1> m_classes;
    Waiting m_drawables, m_areas;
    std::vector<Run> m_runs;
    std::vector<WT_Logical_Point> m_points;  // of all runs
    size_t m_runs_taken = 0, m_points_taken = 0;
    bool m_has_drawables = false, m_keeps_order = false;
    size_t m_count = 0;
    size_t m_turn = 1;
};

}  // namespace xaml

#pragma once

// One side of a relation between objects that do not own each other. Each of two related objects has a Links member
// that lists the other, so either side can be asked, and whichever dies first vanishes from the other's list:
//
//     struct Group  { Links<Group, Member> members{this}; };
//     struct Member { Links<Member, Group> groups{this}; };
//     group.members.add(member.groups);
//
// Both lists keep the order in which the links were made. Making or cutting a link takes constant time; a search
// walks only the shorter list. A loop must not cut the link on which it stands. Not thread-safe.

#include <algorithm>
#include <cstddef>
#include <list>
#include <vector>

namespace DWFPackaging {

template <class Holder, class Other>
class Links {
    using Peer = Links<Other, Holder>;
    friend Peer;

    struct End {
        Peer* peer;
        typename std::list<typename Peer::End>::iterator twin;  // the same link in the peer's list
    };
    using Position = typename std::list<End>::const_iterator;

public:
    struct Cursor {
        Other* operator*() const { return position->peer->m_holder; }
        void operator++() { ++position; }
        bool operator==(const Cursor&) const = default;

        Position position;
    };

    explicit Links(Holder* holder) : m_holder(holder) {}
    Links(const Links&) = delete;
    Links& operator=(const Links&) = delete;
    ~Links() { clear(); }

    bool empty() const { return m_ends.empty(); }
    size_t size() const { return m_ends.size(); }
    Cursor begin() const { return {m_ends.begin()}; }
    Cursor end() const { return {m_ends.end()}; }
    // Both are null when there is no link.
    Other* first() const { return empty() ? nullptr : m_ends.front().peer->m_holder; }
    Other* last() const { return empty() ? nullptr : m_ends.back().peer->m_holder; }

    std::vector<Other*> toVector() const {
        std::vector<Other*> others;
        others.reserve(size());
        for (Other* other : *this) others.push_back(other);
        return others;
    }

    bool contains(const Peer& peer) const {
        if (peer.size() < size()) return peer.contains(*this);
        for (const End& end : m_ends)
            if (end.peer == &peer) return true;
        return false;
    }

    // Also when the two are linked already.
    void add(Peer& peer) {
        // Allocated apart and then spliced, so that running out of memory leaves no half of a link.
        std::list<End> mine(1);
        std::list<typename Peer::End> theirs(1);
        mine.front() = {&peer, theirs.begin()};
        theirs.front() = {this, mine.begin()};
        m_ends.splice(m_ends.end(), mine);
        peer.m_ends.splice(peer.m_ends.end(), theirs);
    }

    void addOnce(Peer& peer) {
        if (!contains(peer)) add(peer);
    }

    // Cuts every link to `peer`; false when there was none.
    bool remove(Peer& peer) {
        if (peer.size() < size()) return peer.remove(*this);
        const size_t before = size();
        for (Position position = m_ends.begin(); position != m_ends.end();)
            position = position->peer == &peer ? cut(position) : std::next(position);
        return size() != before;
    }

    // Cuts the oldest link to `peer`; false when there was none.
    bool removeFirst(Peer& peer) {
        if (peer.size() < size()) return peer.removeFirst(*this);
        const Position position = std::ranges::find(m_ends, &peer, &End::peer);
        if (position == m_ends.end()) return false;
        cut(position);
        return true;
    }

    void clear() {
        while (!empty()) cut(m_ends.begin());
    }

    // All who list this side list `heir` from now on, in the same places.
    void handOver(Links& heir) {
        for (End& end : m_ends) end.twin->peer = &heir;
        heir.m_ends.splice(heir.m_ends.end(), m_ends);
    }

private:
    Position cut(Position position) {
        position->peer->m_ends.erase(position->twin);
        return m_ends.erase(position);
    }

    Holder* m_holder;
    std::list<End> m_ends;
};

}  // namespace DWFPackaging

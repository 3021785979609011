#include "dwfcore/Ownable.h"

#include <utility>

namespace DWFCore {

void DWFOwnable::own(DWFOwner& owner) {
    if (m_owner == &owner) return;
    if (DWFOwner* former = m_owner) {
        // Taking the new owner's place among the observers needs no memory, which a destructor may not get.
        if (auto place = m_observers.extract(&owner)) {
            place.value() = former;
            m_observers.insert(std::move(place));
        } else {
            m_observers.insert(former);
        }
        former->notifyOwnerChanged(*this);
    }
    m_owner = &owner;
    m_observers.erase(&owner);
}

bool DWFOwnable::disown(DWFOwner& owner, bool forget) {
    if (m_owner != &owner) return false;
    if (!forget) m_observers.insert(&owner);
    owner.notifyOwnerChanged(*this);
    m_owner = nullptr;
    return true;
}

void DWFOwnable::observe(DWFOwner& observer) {
    if (m_owner != &observer) m_observers.insert(&observer);
}

bool DWFOwnable::unobserve(DWFOwner& observer) {
    if (m_owner == &observer) return false;
    m_observers.erase(&observer);
    return true;
}

void DWFOwnable::_notifyDelete() {
    // A notice may remove or even destroy other observers, so no position in the set is kept across one.
    while (!m_observers.empty()) {
        DWFOwner* observer = m_observers.extract(m_observers.begin()).value();
        observer->notifyOwnableDeletion(*this);
    }
}

}  // namespace DWFCore

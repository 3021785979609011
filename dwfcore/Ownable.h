#pragma once

// Objects that several containers point to have one owner, who deletes them, and any number of observers. The links
// are plain pointers: an owner or observer that dies first must take itself out with disown(*this, true) or
// unobserve(*this). Not thread-safe.

#include <set>

namespace DWFCore {

class DWFOwnable;

class DWFOwner {
public:
    virtual ~DWFOwner() = default;

    // This owner is losing the object, to another or through disown(); owner() still answers with this one.
    virtual void notifyOwnerChanged(DWFOwnable&) {}
    // An observed object is dying. Only compare its address: the derived parts may be gone already.
    virtual void notifyOwnableDeletion(DWFOwnable&) {}
};

class IDWFOwnable {
public:
    virtual ~IDWFOwnable() = default;

    // Makes `owner` the owner and an observer. The former owner is told, and stays an observer.
    virtual void own(DWFOwner& owner) = 0;
    // False unless `owner` is the owner. With `forget` it stops observing too.
    virtual bool disown(DWFOwner& owner, bool forget) = 0;
    virtual DWFOwner* owner() const = 0;
    virtual void observe(DWFOwner& observer) = 0;
    // False for the owner, who cannot leave this way; true for everyone else.
    virtual bool unobserve(DWFOwner& observer) = 0;
};

// The links belong to the object, not to its value: a copy starts without any, and assignment leaves them alone.
class DWFOwnable : public IDWFOwnable {
public:
    DWFOwnable() = default;
    DWFOwnable(const DWFOwnable&) {}
    DWFOwnable& operator=(const DWFOwnable&) { return *this; }

    void own(DWFOwner& owner) override;
    bool disown(DWFOwner& owner, bool forget) override;
    DWFOwner* owner() const override { return m_owner; }
    void observe(DWFOwner& observer) override;
    bool unobserve(DWFOwner& observer) override;

protected:
    // Tells every observer EXCEPT the owner of the deletion, once, however often it is called. The destructor of a
    // derived class calls it while the object is still whole; ~DWFOwnable does not. Observers may leave meanwhile.
    void _notifyDelete();

private:
    DWFOwner* m_owner = nullptr;
    std::set<DWFOwner*> m_observers;  // without the owner
};

}  // namespace DWFCore

#pragma once

// Where package objects keep their properties, at most one for each category and name. A container may also own
// further containers and refer to others. Whatever it lists drops out when it is deleted elsewhere. Not thread-safe.

#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "dwf/package/Property.h"
#include "dwf/package/utility/Links.h"
#include "dwfcore/Held.h"
#include "dwfcore/Iterator.h"

namespace DWFPackaging {

class DWFPropertyContainer {
    // Category and name. They point into the string pool, so that finding and deleting page no property in.
    using Key = std::pair<std::u16string_view, std::u16string_view>;
    using Index = std::map<Key, DWFProperty*>;

public:
    using tList = std::vector<DWFPropertyContainer*>;
    using PropertyList = DWFHeldList<DWFProperty, Index::iterator>;
    using References = Links<DWFPropertyContainer, DWFPropertyContainer>;

    // The container as something to be written.
    class _Serializer : public DWFXMLSerializable {
    public:
        explicit _Serializer(DWFPropertyContainer& container) : m_container(container) {}
        void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override {
            m_container.serializeProperties(serializer, flags);
        }

    private:
        DWFPropertyContainer& m_container;
    };

    explicit DWFPropertyContainer(DWFString id = {});
    virtual ~DWFPropertyContainer();

    virtual const DWFString& id() const { return m_id; }
    virtual void setId(const DWFString& id) { m_id = id; }
    // The id by which a document names the container. One that has none is given one, which it keeps.
    const DWFString& ensureId(DWFXMLSerializer& serializer);

    // Among this container's own properties; null when there is none. The empty category is one like any other.
    virtual DWFProperty* findProperty(const DWFString& name, const DWFString& category = {});
    // One category by name, null when it has no properties; for the empty one all, by category and then by name.
    virtual IteratorPtr<DWFProperty*> getProperties(const DWFString& category = {});
    // Never null. The empty category stands for all.
    virtual IteratorPtr<DWFProperty*> getPropertiesInAddOrder(const DWFString& category = {});

    // A property of the same category and name is replaced, and the new one goes to the end.
    virtual DWFProperty* addProperty(const DWFString& name, const DWFString& value, const DWFString& category = {},
                                     const DWFString& type = {}, const DWFString& units = {});
    // Without `own` a copy is added and the argument stays the caller's.
    virtual void addProperty(DWFProperty* property, bool own);
    // Removes the property, or else the one held under its category and name.
    virtual void removeProperty(DWFProperty* property, bool deleteIfOwned);

    // Takes ownership.
    virtual void addPropertyContainer(DWFPropertyContainer* container);
    virtual void referencePropertyContainer(DWFPropertyContainer* container);

    // These append to `containers`, the owned before the referenced ones.
    virtual void getOwnedPropertyContainers(tList& containers);
    virtual void getReferencedPropertyContainers(tList& containers);
    virtual void getAllPropertyContainers(tList& containers);
    // These do so too, and let go: what was owned now belongs to the caller.
    virtual void removeOwnedPropertyContainers(tList& containers, bool makeReferences);
    virtual void removeReferencedPropertyContainers(tList& containers);
    virtual void removeAllPropertyContainers(tList& containers);

    // The first owned or referenced container with that id; null for an empty id.
    DWFPropertyContainer* findPropertyContainer(const DWFString& id) const;
    DWFPropertyContainer* findReferencedPropertyContainer(const DWFString& id) const;
    // False when the container is not listed.
    bool removeOwnedPropertyContainer(DWFPropertyContainer* container, bool deleteContainer);
    bool removeReferencedPropertyContainer(DWFPropertyContainer* container);

    // Adds copies of the source's properties and refers to what it refers to. The containers that it owns move here
    // with `takeOwnership` (with `makeReferences` the source goes on referring to them), and are referred to without.
    virtual void copy(DWFPropertyContainer& source, bool takeOwnership, bool makeReferences);

    // Writes the owned containers and then, beside them, a "Properties" element unless that would be empty.
    virtual void serializeProperties(DWFXMLSerializer& serializer, unsigned flags);
    _Serializer& serializer() { return m_serializer; }

    // Views for range-based loops, in the order of addition. They copy nothing.
    const PropertyList& properties() const { return m_properties; }
    const DWFHeldList<DWFPropertyContainer>& ownedContainers() const { return m_owned; }
    const References& referencedContainers() const { return m_referenced; }
    // The containers that refer to this one.
    References& referrers() { return m_referrers; }

    // What a DWFHeldList holds a container by. It is no base because many derived classes are ownable themselves.
    DWFOwnable& ownable() { return m_ownable; }

protected:
    // Both give a container without an id a new one, which it keeps.
    void writeId(DWFXMLSerializer& serializer);
    void writeReferences(DWFXMLSerializer& serializer);

private:
    struct Ownable : DWFOwnable {
        using DWFOwnable::_notifyDelete;
    };

    void remove(DWFProperty* property, bool deleteIfOwned);

    DWFString m_id;
    Ownable m_ownable;
    Index m_index;
    PropertyList m_properties;
    DWFHeldList<DWFPropertyContainer> m_owned;
    References m_referenced{this};
    References m_referrers{this};
    _Serializer m_serializer{*this};
};

}  // namespace DWFPackaging

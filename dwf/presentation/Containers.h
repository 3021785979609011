#pragma once

// The lists of which a presentations document is made. They keep the order of addition. An item replaces the one that
// has its id, unless that is empty; adding an item that is listed already changes nothing; and one that is deleted
// elsewhere drops out. Views, nodes and property references are owned, and leave their former container when they are
// added to another. Adding null is a DWFInvalidArgumentException; removing what is not listed does nothing.
//
// Iterators are never null and run over a copy of the list. Not thread-safe.

#include "dwf/package/XMLSerializable.h"
#include "dwf/package/content/IdList.h"
#include "dwfcore/Iterator.h"
#include "dwfcore/XMLBuildable.h"

namespace DWFPackaging {

class DWFContentPresentation;
class DWFContentPresentationNode;
class DWFContentPresentationView;
class DWFPropertyReference;

// The passes of writing, as the presentation classes know them.
inline constexpr unsigned eSerializeManifest = DWFXMLSerializable::eManifest;
inline constexpr unsigned eSerializeDocument = DWFXMLSerializable::ePresentations;
inline constexpr unsigned eSerializeDescriptor = DWFXMLSerializable::eDescriptor;
inline constexpr unsigned eSerializeElementStarted = DWFXMLSerializable::eElementOpen;

// What the four containers share. `Container` is the class that derives from this.
template <class Container, class Item>
class ItemContainer {
public:
    // The container as something to be written. Without eSerializeDocument it only visits the items.
    class _Serializer : public DWFXMLSerializable {
    public:
        explicit _Serializer(ItemContainer& container) : m_container(container) {}
        void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;

    private:
        ItemContainer& m_container;
    };

    virtual ~ItemContainer();

    _Serializer serializer() { return _Serializer(*this); }

protected:
    using Position = typename IdList<Item>::Position;

    ItemContainer();

    // Both remove the item's namesake; add() puts the item in its place, or else at the end.
    void add(Item* item, bool own);
    void insert(Position before, Item* item, bool own);
    void remove(Item* item, bool deleteIfOwned);

    IdList<Item> m_items;

private:
    template <class List, class ChildrenOf>
    friend void DWFCore::clearTree(List&, ChildrenOf);
    bool empty() const { return m_items.empty(); }
    auto begin() const { return m_items.begin(); }
    bool owns(const Item* item) const { return m_items.owns(item); }

    // The other item that has this one's id; null when there is none.
    Item* namesakeOf(const Item* item) const;
};

// What the items share: an id, and the container to which they were added last.
template <class Container, class Item>
class ContainedItem : public DWFXMLBuildable, public DWFXMLSerializable, public DWFOwnable {
public:
    virtual const DWFString& getID() const { return m_id; }
    // Null when there is none.
    virtual Container* getContainer() const { return static_cast<Container*>(m_container); }

    // An item without id is given one, which it keeps.
    const DWFString& ensureId(DWFXMLSerializer& serializer) {
        if (m_id.empty()) m_id = serializer.nextUUID(true);
        return m_id;
    }

protected:
    explicit ContainedItem(DWFString id) : m_id(std::move(id)) {}
    ContainedItem(const ContainedItem&) = delete;
    ContainedItem& operator=(const ContainedItem&) = delete;

    DWFString m_id;

private:
    friend ItemContainer<Container, Item>;

    ItemContainer<Container, Item>* m_container = nullptr;
};

class DWFContentPresentationContainer : public ItemContainer<DWFContentPresentationContainer, DWFContentPresentation> {
public:
    static constexpr const char* kElement = DWFXML::Element::Presentations;

    // Without `own` it is only observed, and is never deleted here. Several containers may list one presentation.
    virtual void addPresentation(DWFContentPresentation* presentation, bool own = true);
    virtual IteratorPtr<DWFContentPresentation*> getPresentations() const { return snapshotOf(m_items); }
    virtual void removePresentation(DWFContentPresentation* presentation, bool deleteIfOwned = true);
    size_t presentationCount() const { return m_items.size(); }
};

class DWFContentPresentationViewContainer
    : public ItemContainer<DWFContentPresentationViewContainer, DWFContentPresentationView> {
public:
    static constexpr const char* kElement = DWFXML::Element::Views;

    virtual void addView(DWFContentPresentationView* view);
    virtual IteratorPtr<DWFContentPresentationView*> getViews() const { return snapshotOf(m_items); }
    virtual void removeView(DWFContentPresentationView* view, bool deleteView = true);
};

// A node that would come to lie inside itself is a DWFInvalidArgumentException.
class DWFContentPresentationNodeContainer
    : public ItemContainer<DWFContentPresentationNodeContainer, DWFContentPresentationNode> {
public:
    static constexpr const char* kElement = DWFXML::Element::Nodes;

    virtual void addNode(DWFContentPresentationNode* node);
    // In front of the node that stands at `position` now; a node that is listed already moves there.
    // A position beyond the end is a DWFUnexpectedException.
    virtual void insertAt(DWFContentPresentationNode* node, size_t position);
    virtual IteratorPtr<DWFContentPresentationNode*> getNodes() const { return snapshotOf(m_items); }
    virtual void removeNode(DWFContentPresentationNode* node, bool deleteNode = true);

private:
    void requireInsertable(const DWFContentPresentationNode* node,
                           std::source_location caller = std::source_location::current()) const;
};

class DWFPropertyReferenceContainer : public ItemContainer<DWFPropertyReferenceContainer, DWFPropertyReference> {
public:
    static constexpr const char* kElement = DWFXML::Element::PropertyReferences;

    // Always at the end, also when it replaces another.
    virtual void addPropertyReference(DWFPropertyReference* reference);
    virtual IteratorPtr<DWFPropertyReference*> getPropertyReferences() const { return snapshotOf(m_items); }
    virtual void removePropertyReference(DWFPropertyReference* reference, bool deleteReference = true);
};

extern template class ItemContainer<DWFContentPresentationContainer, DWFContentPresentation>;
extern template class ItemContainer<DWFContentPresentationViewContainer, DWFContentPresentationView>;
extern template class ItemContainer<DWFContentPresentationNodeContainer, DWFContentPresentationNode>;
extern template class ItemContainer<DWFPropertyReferenceContainer, DWFPropertyReference>;

}  // namespace DWFPackaging

#include "dwf/presentation/Containers.h"

#include "dwf/presentation/Nodes.h"

namespace DWFPackaging {

template <class Container, class Item>
ItemContainer<Container, Item>::ItemContainer() = default;

template <class Container, class Item>
ItemContainer<Container, Item>::~ItemContainer() {
    if constexpr (std::is_same_v<Item, DWFContentPresentationNode>)
        clearTree(*this, [](ItemContainer& node) -> ItemContainer& { return node; });
    else
        while (!empty()) remove(*begin(), true);
}

template <class Container, class Item>
Item* ItemContainer<Container, Item>::namesakeOf(const Item* item) const {
    Item* const found = item->getID().empty() ? nullptr : m_items.find(item->getID());
    // The one that was filed under this id may have been given another since.
    return found && found != item && found->getID() == item->getID() ? found : nullptr;
}

template <class Container, class Item>
void ItemContainer<Container, Item>::insert(Position before, Item* item, bool own) {
    if constexpr (!std::is_same_v<Item, DWFContentPresentation>)
        if (item->m_container && item->m_container != this) item->m_container->remove(item, false);
    // The namesake goes last, because the item may have come from inside it.
    Item* const namesake = m_items.contains(item) ? nullptr : namesakeOf(item);
    const auto list = [&] { m_items.insert(before, item->getID(), item, own); };
    own ? adopt(item, list) : list();
    item->m_container = this;
    remove(namesake, true);
}

template <class Container, class Item>
void ItemContainer<Container, Item>::add(Item* item, bool own) {
    insert(m_items.position(namesakeOf(item)), item, own);
}

template <class Container, class Item>
void ItemContainer<Container, Item>::remove(Item* item, bool deleteIfOwned) {
    if (item && item->m_container == this) item->m_container = nullptr;
    m_items.remove(item, deleteIfOwned);
}

template <class Container, class Item>
void ItemContainer<Container, Item>::_Serializer::serializeXML(DWFXMLSerializer& serializer, unsigned flags) {
    const bool writing = (flags & eSerializeDocument) && !m_container.m_items.empty();
    if (writing) serializer.startElement(Container::kElement, descriptorPrefix(flags));
    for (Item* item : m_container.m_items) item->serializeXML(serializer, flags & ~eSerializeElementStarted);
    if (writing) serializer.endElement();
}

template class ItemContainer<DWFContentPresentationContainer, DWFContentPresentation>;
template class ItemContainer<DWFContentPresentationViewContainer, DWFContentPresentationView>;
template class ItemContainer<DWFContentPresentationNodeContainer, DWFContentPresentationNode>;
template class ItemContainer<DWFPropertyReferenceContainer, DWFPropertyReference>;

void DWFContentPresentationContainer::addPresentation(DWFContentPresentation* presentation, bool own) {
    if (!presentation) throw DWFInvalidArgumentException(u"A non-null presentation must be provided");
    add(presentation, own);
}

void DWFContentPresentationContainer::removePresentation(DWFContentPresentation* presentation, bool deleteIfOwned) {
    remove(presentation, deleteIfOwned);
}

void DWFContentPresentationViewContainer::addView(DWFContentPresentationView* view) {
    if (!view) throw DWFInvalidArgumentException(u"A non-null view must be provided");
    add(view, true);
}

void DWFContentPresentationViewContainer::removeView(DWFContentPresentationView* view, bool deleteView) {
    remove(view, deleteView);
}

void DWFContentPresentationNodeContainer::requireInsertable(const DWFContentPresentationNode* node,
                                                            std::source_location caller) const {
    if (!node) throw DWFInvalidArgumentException(u"A non-null node must be provided", caller);
    auto* ancestor = dynamic_cast<const DWFContentPresentationNode*>(this);
    // A node without children is nobody's ancestor, which spares the walk while a deep tree is built.
    while (ancestor && ancestor != node && !node->m_items.empty())
        ancestor = dynamic_cast<const DWFContentPresentationNode*>(ancestor->getContainer());
    if (ancestor == node)
        throw DWFInvalidArgumentException(u"A node cannot be added to itself or below itself", caller);
}

void DWFContentPresentationNodeContainer::addNode(DWFContentPresentationNode* node) {
    requireInsertable(node);
    add(node, true);
}

void DWFContentPresentationNodeContainer::insertAt(DWFContentPresentationNode* node, size_t position) {
    requireInsertable(node);
    if (position > m_items.size()) throw DWFUnexpectedException(u"The insertion index is larger than the vector size");
    const auto before = position == m_items.size() ? m_items.end() : std::next(m_items.begin(), position);
    if (before != m_items.end() && *before == node) return;
    remove(node, false);
    insert(before, node, true);
}

void DWFContentPresentationNodeContainer::removeNode(DWFContentPresentationNode* node, bool deleteNode) {
    remove(node, deleteNode);
}

void DWFPropertyReferenceContainer::addPropertyReference(DWFPropertyReference* reference) {
    if (!reference) throw DWFInvalidArgumentException(u"A non-null property reference must be provided");
    insert(m_items.end(), reference, true);
}

void DWFPropertyReferenceContainer::removePropertyReference(DWFPropertyReference* reference, bool deleteReference) {
    remove(reference, deleteReference);
}

}  // namespace DWFPackaging

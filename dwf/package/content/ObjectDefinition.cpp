#include "dwf/package/content/ObjectDefinition.h"

#include <algorithm>
#include <ranges>
#include <unordered_set>

#include "dwf/package/reader/Cost.h"
#include "dwfcore/NumberText.h"

namespace DWFPackaging {

using namespace DWFXML;

namespace {

constexpr std::string_view kRoots[] = {Element::ObjectDefinition, Element::PageObjectDefinition,
                                       Element::SpaceObjectDefinition, Element::GlobalObjectDefinition};

template <class Visit>
void forEachReference(const char** attributes, Visit&& visit) {
    Attributes(attributes, kCommonPrefixes).forEach([&](std::string_view name, const char* value) {
        if (name == Attribute::refs) std::ranges::for_each(splitAtSpaces(value), visit);
    });
}

template <class T>
T* findIn(const std::map<DWFString, std::unique_ptr<T>>& table, const DWFString& id) {
    const auto found = table.find(id);
    return found == table.end() ? nullptr : found->second.get();
}

template <class T>
T* keepFirst(std::map<DWFString, std::unique_ptr<T>>& table, T* element) {
    if (findIn(table, element->id()) == element) return element;
    std::unique_ptr<T> given(element);
    return table.try_emplace(element->id(), std::move(given)).first->second.get();
}

}  // namespace

DWFObjectDefinitionReader::DWFObjectDefinitionReader(DWFPackageReader* reader, unsigned providerFlags)
    : DWFXMLReader(kCommonPrefixes), m_packageReader(reader), m_flags(providerFlags) {}

void DWFObjectDefinitionReader::onStartElement(std::string_view name, const char** attributes) {
    budgetShare().spend(costOfElement(name, attributes));
    if (depth() > 2) return startInsideEntry(name, attributes);
    const bool inPlace = depth() == 0   ? startRoot(name, attributes)
                         : depth() == 1 ? startSection(name, attributes)
                                        : startEntry(name, attributes);
    if (!inPlace) skipElement();
}

bool DWFObjectDefinitionReader::startRoot(std::string_view name, const char** attributes) {
    if (std::ranges::find(kRoots, name) == std::end(kRoots)) return false;
    const char* const version = Attributes(attributes, prefixes()).find(Attribute::version);
    if (version && (m_flags & eProvideVersion))
        _provide(&DWFObjectDefinitionReader::provideVersion, parseDouble(version));
    return true;
}

bool DWFObjectDefinitionReader::startSection(std::string_view name, const char** attributes) {
    m_section = m_flags & (name == Element::Properties  ? eProvideProperties
                           : name == Element::Objects   ? eProvideObjects
                           : name == Element::Instances ? eProvideInstances
                                                        : 0u);
    if (m_section == eProvideProperties) {
        Attributes(attributes, prefixes()).read(Attribute::id, m_set.id);
        forEachReference(attributes, [&](std::string_view id) { m_set.references.emplace_back(id); });
    }
    return m_section != 0;
}

bool DWFObjectDefinitionReader::startEntry(std::string_view name, const char** attributes) {
    if (m_section == eProvideProperties && name == Element::Property)
        m_set.properties.push_back(elementBuilder().buildProperty(attributes));
    else if (m_section == eProvideObjects && name == Element::Object)
        m_object = elementBuilder().buildDefinedObject(attributes);
    else if (m_section == eProvideInstances && name == Element::Instance)
        m_instance = elementBuilder().buildDefinedObjectInstance(attributes, ++m_instanceCount);
    return m_object || m_instance;
}

void DWFObjectDefinitionReader::startInsideEntry(std::string_view name, const char** attributes) {
    DWFDefinedObject& entry = m_object ? *m_object : *m_instance;
    if (depth() == 3 && name == Element::Properties && (m_flags & eProvideProperties))
        forEachReference(attributes, [&](std::string_view id) { entry.addPropertyRef(std::string(id).c_str()); });
    else if (depth() == 4 && name == Element::Property)
        entry.addProperty(elementBuilder().buildProperty(attributes).release(), true);
}

void DWFObjectDefinitionReader::onEndElement(std::string_view) {
    if (depth() == 1 && m_section == eProvideProperties)
        _provideProperties();
    else if (depth() == 2 && m_object)
        _provideBuilt(&DWFObjectDefinitionReader::provideObject, std::move(m_object));
    else if (depth() == 2)
        _provideBuilt(&DWFObjectDefinitionReader::provideInstance, std::move(m_instance));
}

void DWFObjectDefinitionReader::_provideProperties() {
    OpenSet set = std::exchange(m_set, {});
    if (getFilter()) getFilter()->provideProperties(set.id, set.references, set.properties);
    std::erase(set.properties, nullptr);
    provideProperties(set.id, set.references, set.properties);
}

void DWFObjectDefinitionReader::onReset() {
    m_set = {};
    m_object.reset();
    m_instance.reset();
}

DWFDefinedObject* DWFObjectDefinition::findObject(const DWFString& id) const { return findIn(m_objects, id); }

DWFDefinedObjectInstance* DWFObjectDefinition::findInstance(const DWFString& id) const {
    return findIn(m_instances, id);
}

void DWFObjectDefinition::provideProperties(const DWFString& id, tReferenceList& references,
                                            tPropertyList& properties) {
    if (properties.empty()) return;
    _tPropertySet& set = m_sets[id];
    set.properties = std::move(properties);
    for (const DWFString& reference : references) set.references.push_back(&m_sets[reference]);
}

DWFDefinedObject* DWFObjectDefinition::provideObject(DWFDefinedObject* object) {
    return object ? keepFirst(m_objects, object) : nullptr;
}

DWFDefinedObjectInstance* DWFObjectDefinition::provideInstance(DWFDefinedObjectInstance* instance) {
    if (!instance) return nullptr;
    makeRoomFor(*instance);
    return keepFirst(m_instances, instance);
}

// A number that stands in for a missing id must not cost the document an instance that has this very id.
void DWFObjectDefinition::makeRoomFor(DWFDefinedObjectInstance& instance) {
    DWFDefinedObjectInstance* const held = findInstance(instance.id());
    if (!held || held == &instance || !(instance.hasNumberAsID() || held->hasNumberAsID())) return;

    DWFDefinedObjectInstance& yielding = instance.hasNumberAsID() ? instance : *held;
    while (m_instances.contains(yielding.id())) yielding.renumber();
    if (&yielding == &instance) return;
    auto entry = m_instances.extract(instance.id());
    entry.key() = held->id();
    m_instances.insert(std::move(entry));
    m_instanceProperties.erase(instance.id());
}

void DWFObjectDefinition::linkInstances() {
    for (const auto& [id, instance] : m_instances) {
        if (DWFDefinedObject* const object = findObject(instance->getObjectID())) instance->setObject(object);
        for (const DWFString& childID : instance->getChildIDs()) {
            DWFDefinedObjectInstance* const child = findInstance(childID);
            if (!child) continue;
            child->setParent(instance.get());
            instance->resolveChild(child);
        }
    }
}

// The strongest first. In this direction a set that is reached twice counts at its first place, so one visit will do.
std::vector<DWFProperty*> DWFObjectDefinition::propertiesByRank(const DWFDefinedObjectInstance& instance) const {
    std::vector<DWFProperty*> ranked;
    std::unordered_set<const _tPropertySet*> visited;
    const DWFDefinedObject* const sources[] = {&instance, instance.getObject()};
    for (const DWFDefinedObject* source : sources) {
        if (!source) continue;
        std::reverse_copy(source->properties().begin(), source->properties().end(), std::back_inserter(ranked));

        std::vector<const _tPropertySet*> waiting;
        for (const DWFString& id : source->getPropertyRefs())
            if (const auto set = m_sets.find(id); set != m_sets.end()) waiting.push_back(&set->second);
        while (!waiting.empty()) {
            const _tPropertySet* const set = waiting.back();
            waiting.pop_back();
            if (!visited.insert(set).second) continue;
            for (const auto& property : std::views::reverse(set->properties)) ranked.push_back(property.get());
            waiting.insert(waiting.end(), set->references.begin(), set->references.end());
        }
    }
    return ranked;
}

DWFPropertyContainer* DWFObjectDefinition::getInstanceProperties(const DWFString& instanceID) {
    if (DWFPropertyContainer* const known = findIn(m_instanceProperties, instanceID)) return known;
    const DWFDefinedObjectInstance* const instance = findInstance(instanceID);
    if (!instance) throw DWFDoesNotExistException(u"Unknown instance ID");

    auto properties = std::make_unique<DWFPropertyContainer>();
    const std::vector<DWFProperty*> ranked = propertiesByRank(*instance);
    for (DWFProperty* property : std::views::reverse(ranked)) properties->addProperty(property, false);
    return (m_instanceProperties[instanceID] = std::move(properties)).get();
}

}  // namespace DWFPackaging

#pragma once

// A content library: the elements (see Elements.h) and shared property sets of a package, and the instances that its
// sections make of them. One that a manifest names is empty until load(); one that a content manager makes is complete
// from the start.
//
// The content owns all that it hands out, until that is removed or unloaded. What is removed leaves no reference
// behind. Lookups know an element by the id that it had when it came. Not thread-safe.

#include <functional>
#include <map>
#include <set>

#include "dwf/package/content/ContentReader.h"
#include "dwf/package/content/IdList.h"
#include "dwf/package/content/IdTable.h"
#include "dwf/package/content/NamespaceTable.h"
#include "dwfcore/Vector.h"

namespace DWFPackaging {

class DWFContentManager;

// Both readers of a content have a provideVersion(), and an override in DWFContent itself would replace both.
class VersionKeepingReader : public DWFContentReader {
public:
    // Of the content document.
    const DWFString& version() const { return m_version; }
    const char* provideVersion(const char* version) override {
        m_version = version;
        return version;
    }

private:
    DWFString m_version = u"1.0";
};

class DWFContent : public VersionKeepingReader,
                   public DWFContentResourceReader,
                   public DWFOwnable,
                   public DWFXMLBuildable,
                   public DWFXMLSerializable {
public:
    // For reading. The reader must outlive every load().
    explicit DWFContent(DWFPackageReader* reader, const DWFString& id = {});
    // For writing. Without an id it takes a new one.
    explicit DWFContent(DWFContentManager* manager, const DWFString& id = {});
    ~DWFContent() override;

    const DWFString& id() const { return m_id; }
    // An empty id changes nothing. A content made for writing changes its href too.
    void setID(const DWFString& id);
    // The name of the content document. An empty one is first made from the id.
    DWFString getHRef();
    void setHRef(const DWFString& href) { m_href = href; }
    // The manager that took the content last, also after it has let go. Null once that has died.
    DWFContentManager* contentManager() const { return m_manager.get(); }
    void setContentManager(DWFContentManager* manager);
    // DWFNullPointerException without a manager.
    DWFUUID* getIDProvider() const;
    // To be declared on the root of the content document.
    const DWFXMLNamespace& addNamespace(const DWFString& prefix, const DWFString& xmlns) override;

    // --- Loading

    bool isLoaded() const { return m_loaded; }
    // Reads the content document, once. After a failure what had been read stays until the next attempt.
    virtual void load(DWFContentReader* filter = nullptr, unsigned providerFlags = DWFContentReader::eProvideAll);
    // Reads also what the flags of load() have left out, and refers to it. Elements that are there already stay as they
    // are, those that were added under an id of the document too, and what belongs to removed ones is not added.
    void loadWhole();
    // Parses the content document into another callback, and leaves this content as it is.
    virtual void load(DWFXMLCallback& callback);
    // Deletes all elements and instances. False, and nothing happens, with `onlyIfUnchanged` when instances changed.
    virtual bool unload(bool onlyIfUnchanged = true);

    // --- Lookups, null when they find nothing

    DWFClass* findClass(const DWFString& id) const { return m_classes.find(id); }
    DWFFeature* findFeature(const DWFString& id) const { return m_features.find(id); }
    DWFEntity* findEntity(const DWFString& id) const { return m_entities.find(id); }
    DWFObject* findObject(const DWFString& id) const { return m_objects.find(id); }
    DWFGroup* findGroup(const DWFString& id) const { return m_groups.find(id); }
    DWFInstance* findInstance(const DWFString& id) const { return m_instances.find(id); }
    DWFPropertySet* findSharedProperty(const DWFString& id) const { return m_sharedProperties.find(id); }
    // Among objects, groups, entities, features and classes, in that order.
    DWFContentElement* findElement(const DWFString& id) const;

    // Who refers to an element, in the order in which the references were made.
    IteratorPtr<DWFClass*> findClassesByBaseClass(DWFClass* base) const;
    IteratorPtr<DWFEntity*> findEntitiesByClass(DWFClass* element) const;
    IteratorPtr<DWFFeature*> findFeaturesByClass(DWFClass* element) const;
    IteratorPtr<DWFObject*> findObjectsByEntity(DWFEntity* entity) const;
    IteratorPtr<DWFEntity*> findEntitiesByFeature(DWFFeature* feature) const;
    IteratorPtr<DWFObject*> findObjectsByFeature(DWFFeature* feature) const;
    IteratorPtr<DWFGroup*> findGroupsByElement(DWFContentElement* element) const;
    auto findClassesByBaseClass(const DWFString& id) const { return findClassesByBaseClass(findClass(id)); }
    auto findEntitiesByClass(const DWFString& id) const { return findEntitiesByClass(findClass(id)); }
    auto findFeaturesByClass(const DWFString& id) const { return findFeaturesByClass(findClass(id)); }
    auto findObjectsByEntity(const DWFString& id) const { return findObjectsByEntity(findEntity(id)); }
    auto findEntitiesByFeature(const DWFString& id) const { return findEntitiesByFeature(findFeature(id)); }
    auto findObjectsByFeature(const DWFString& id) const { return findObjectsByFeature(findFeature(id)); }
    auto findGroupsByElement(const DWFString& id) const { return findGroupsByElement(findElement(id)); }

    // --- Editing

    // Without an id the element takes a new one; an id that its kind has already is a DWFInvalidArgumentException.
    // Null entries of a list are passed over.
    DWFClass* addClass(const DWFOrderedVector<DWFClass*>& baseClasses, const DWFString& id = {});
    DWFClass* addClass(DWFClass* baseClass = nullptr, const DWFString& id = {});
    DWFFeature* addFeature(const DWFOrderedVector<DWFClass*>& classes, const DWFString& id = {});
    DWFFeature* addFeature(DWFClass* element = nullptr, const DWFString& id = {});
    DWFEntity* addEntity(const DWFOrderedVector<DWFClass*>& classes, DWFEntity* parent = nullptr,
                         const DWFString& id = {});
    DWFEntity* addEntity(DWFEntity* parent = nullptr, const DWFString& id = {});
    DWFObject* addObject(DWFEntity* entity, DWFObject* parent = nullptr, const DWFString& id = {});
    DWFGroup* addGroup(const DWFOrderedVector<DWFContentElement*>& members, const DWFString& id = {});
    DWFGroup* addGroup(const DWFString& id = {});
    // Takes the place of a set with the same id, also with those that refer to it.
    DWFPropertySet* addSharedProperty(const DWFString& label = {}, const DWFString& id = {});

    // These do nothing for null, and none makes a relation a second time.
    void addBaseClass(DWFClass* element, DWFClass* base);
    void addClassToEntity(DWFEntity* entity, DWFClass* element);
    void addClassToFeature(DWFFeature* feature, DWFClass* element);
    void addFeatureToEntity(DWFEntity* entity, DWFFeature* feature);
    void addFeatureToObject(DWFObject* object, DWFFeature* feature);
    void addMemberToGroup(DWFGroup* group, DWFContentElement* member);
    void addSharedPropertyReference(DWFPropertyContainer* container, DWFPropertySet* set);
    static void addChildEntity(DWFEntity* parent, DWFEntity* child);
    static void addChildObject(DWFObject* parent, DWFObject* child);

    void removeBaseClass(DWFClass* element, DWFClass* base);
    void removeClassFromEntity(DWFEntity* entity, DWFClass* element);
    void removeClassFromFeature(DWFFeature* feature, DWFClass* element);
    void removeFeatureFromEntity(DWFEntity* entity, DWFFeature* feature);
    void removeFeatureFromObject(DWFObject* object, DWFFeature* feature);
    void removeMemberFromGroup(DWFGroup* group, DWFContentElement* member);
    void removeSharedPropertyReference(DWFPropertyContainer* container, DWFPropertySet* set);
    static void removeChildEntity(DWFEntity* parent, DWFEntity* child);
    static void removeChildObject(DWFObject* parent, DWFObject* child);

    // These delete the element, if it is this content's. An entity takes its objects along, an object its children,
    // and objects and features their instances.
    void removeClass(DWFClass* element) { m_classes.erase(element); }
    void removeFeature(DWFFeature* feature);
    void removeEntity(DWFEntity* entity);
    void removeObject(DWFObject* object);
    void removeGroup(DWFGroup* group) { m_groups.erase(group); }
    void removeSharedProperty(DWFPropertySet* set) { m_sharedProperties.erase(set); }
    void removeClass(const DWFString& id) { removeClass(findClass(id)); }
    void removeFeature(const DWFString& id) { removeFeature(findFeature(id)); }
    void removeEntity(const DWFString& id) { removeEntity(findEntity(id)); }
    void removeObject(const DWFString& id) { removeObject(findObject(id)); }
    void removeGroup(const DWFString& id) { removeGroup(findGroup(id)); }
    void removeSharedProperty(const DWFString& id) { removeSharedProperty(findSharedProperty(id)); }

    // Adds the elements, properties and relations of `other`, matched by id, after loading both. With `keep` this
    // content's values win, and an object that the two hold under different parents is a DWFUnexpectedException.
    // An element that both hold keeps its label. Instances are not merged. A failure leaves what was merged so far.
    void mergeContent(DWFContent* other, bool keep);

    // --- Instances, listed by the object id of their section content resource

    DWFInstance* addInstance(const DWFString& resourceID, DWFRenderable* renderable, int32_t node,
                             unsigned graphicsAttributes = DWFInstance::eVisible,
                             int32_t geometricVariation = DWFInstance::kNoVariation);
    void removeInstance(DWFInstance* instance);
    void removeInstance(const DWFString& id) { removeInstance(findInstance(id)); }

    // Whether there is a list for the resource, be it empty.
    bool isResourceLoaded(const DWFString& resourceID) const { return m_lists.contains(resourceID); }
    // Begins the list of a new resource.
    void addResourceObjectID(const DWFString& resourceID) { listOf(resourceID).complete = true; }
    // Where both ids have a list, the two are joined.
    void updateResourceObjectID(const DWFString& oldID, const DWFString& newID);
    // Reads the stored document of a resource. After a failure it can be read again.
    void loadResourceInstances(const DWFString& resourceID, DWFInputStream& document,
                               DWFContentResourceReader* filter = nullptr);
    // False, and nothing happens, without such a list or with `onlyIfUnchanged` when it changed.
    virtual bool unloadResourceInstances(const DWFString& resourceID, bool onlyIfUnchanged = true);
    // Whether the list takes in all that the resource has stored.
    bool isResourceComplete(const DWFString& resourceID) const;
    bool isResourceModified(const DWFString& resourceID) const;
    // Then a resource that has not been read may name what is gone. Reading it drops those instances.
    bool hasRemovedRenderables() const { return !m_removedRenderables.empty(); }
    // Or may name it by an id that it no longer has.
    bool hasRenamedRenderables() const { return m_renamedRenderables; }
    // Begins the list of a resource that comes over from another content, and is yet to be read into this one.
    void expectResource(const DWFString& resourceID);
    // The ids under which features and objects are written, which are all that an instance may name.
    std::set<DWFString> renderableIDs() const;

    // These three are null when they find nothing.
    IteratorPtr<DWFString> getModifiedResourceIDs() const;
    // Those of one renderable stand together. DWFInvalidArgumentException without such a list.
    IteratorPtr<DWFInstance*> findInstancesByResourceID(const DWFString& resourceID) const;
    // An empty resource id stands for all, in their order.
    IteratorPtr<DWFInstance*> findInstancesByRenderable(DWFRenderable* renderable,
                                                        const DWFString& resourceID = {}) const;
    auto findInstancesByRenderable(const DWFString& id, const DWFString& resourceID = {}) const {
        return findInstancesByRenderable(findRenderable(id), resourceID);
    }
    // Null only without a renderable or without any list.
    IteratorPtr<DWFString> findResourceIDsByRenderable(DWFRenderable* renderable) const;
    auto findResourceIDsByRenderable(const DWFString& id) const {
        return findResourceIDsByRenderable(findRenderable(id));
    }

    // --- Documents

    // Reads the entry of the manifest.
    void parseAttributeList(const char** attributes) override;
    using DWFXMLBuildable::parseAttributeList;
    // Under eManifest writes that entry, under eContent the content document, and under eSectionContent the instances
    // of the current resource. No reader takes a content document that was written with the flag of a section kind.
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
    void setCurrentResourceID(const DWFString& resourceID) { m_currentResourceID = resourceID; }

    // An element whose id is repeated takes the place of the earlier one, also with those that refer to it. A reference
    // that names nothing is dropped; only an object's to its entity and an instance's to its renderable throw.
    using VersionKeepingReader::provideVersion;
    DWFClass* provideClass(DWFClass* element, tUnresolvedList& unresolved) override;
    DWFFeature* provideFeature(DWFFeature* feature, tUnresolvedList& unresolved) override;
    DWFEntity* provideEntity(DWFEntity* entity, tUnresolvedList& unresolved) override;
    DWFObject* provideObject(DWFObject* object, tUnresolvedList& unresolved) override;
    DWFGroup* provideGroup(DWFGroup* group, tUnresolvedList& unresolved) override;
    DWFPropertySet* provideSharedProperty(DWFPropertySet* set, tUnresolvedList& unresolved) override;
    DWFObject* provideChildObject(DWFObject* child, DWFObject* parent, tUnresolvedList& unresolved) override;
    DWFPropertySet* providePropertySet(DWFPropertySet* set, DWFPropertyContainer* owner,
                                       tUnresolvedList& unresolved) override;
    DWFInstance* provideInstance(DWFInstance* instance, const DWFString& renderableID,
                                 const DWFString& resourceID) override;
    void notifyEndOfClasses() override;
    void notifyEndOfEntities() override;
    void notifyEndOfGroups() override;
    void notifyEndOfDocument() override;

private:
    friend DWFRenderable;
    class Merger;

    // The references of a document that wait for the end of their section, or for its own. Everything is only observed,
    // because a filter may delete an element after the sets inside it have been provided.
    struct Pending {
        template <class Element>
        using References = DWFHeldList<Element, std::vector<DWFString>>;

        void clear();

        References<DWFClass> baseClasses;
        References<DWFEntity> childEntities;
        References<DWFGroup> members;
        References<DWFPropertySet> sets;
        IdList<DWFPropertySet> nestedSets;
        // To something in a section that load() has left out.
        struct Unread {
            DWFString id;
            std::function<bool(const DWFString& id)> relate;
        };
        DWFHeldList<DWFPropertySet, std::vector<Unread>> unread;
        // By the caller, while something is yet to be read. That gives way to them.
        DWFHeldList<DWFPropertySet> added;
    };

    DWFRenderable* findRenderable(const DWFString& id) const;
    std::unique_ptr<DWFInputStream> _openContentStream(std::source_location caller = std::source_location::current());
    void read(DWFInputStream& document, DWFContentReader* filter, unsigned flags);

    DWFString idOrNew(const DWFString& id) const;
    template <class Element, class... Arguments>
    Element* create(IdTable<Element>& table, const DWFString& id, const char16_t* whenTaken,
                    std::source_location caller, Arguments... arguments);
    void noteAdded(DWFPropertySet& set);
    // False when the element has been deleted, since the caller has added another under its id.
    template <class Element>
    bool file(IdTable<Element>& table, Element* element, const tUnresolvedList& unresolved);
    // Also when the two are related already. False, and nothing happens, for a null target.
    template <class Referrer, class Target>
    static bool relate(Links<Referrer, Target>& references, std::type_identity_t<Target>* target,
                       Links<Target, Referrer> Target::*referrers) {
        if (target) references.add(target->*referrers);
        return target != nullptr;
    }
    void deferSetReferences(DWFPropertySet& set, const tUnresolvedList& unresolved);
    // Whether loadWhole() may still bring what is missing now.
    bool expectsMore() const { return m_unread & ~providerFlags(); }
    // `relate` makes the reference to an id, and says whether it has found that.
    template <class Relate>
    void relateOrWait(DWFPropertySet& referrer, const DWFString& id, Relate&& relate);

    // The earlier element keeps only its properties.
    void supersede(DWFClass& earlier, DWFClass& heir);
    void supersede(DWFFeature& earlier, DWFFeature& heir);
    void supersede(DWFEntity& earlier, DWFEntity& heir);
    void supersede(DWFObject& earlier, DWFObject& heir);
    void supersede(DWFGroup& earlier, DWFGroup& heir);
    void supersede(DWFPropertySet& earlier, DWFPropertySet& heir);
    void supersedeElement(DWFContentElement& earlier, DWFContentElement& heir);
    void isolate(DWFPropertySet& set);

    InstanceList& listOf(const DWFString& resourceID);
    DWFInstance* fileInstance(std::unique_ptr<DWFInstance> instance, InstanceList& list);
    void removeInstancesOf(DWFRenderable& renderable, const DWFString* storedID);
    void noteRenamed(DWFRenderable& renderable);

    void writeManifestEntry(DWFXMLSerializer& serializer);
    void writeDocument(DWFXMLSerializer& serializer, unsigned flags);
    void writeInstances(DWFXMLSerializer& serializer, unsigned flags);

    DWFString m_id;
    DWFString m_href;
    NamespaceTable m_namespaces;
    DWFHeldPtr<DWFContentManager> m_manager;
    DWFPackageReader* m_reader = nullptr;
    bool m_loaded = false;
    bool m_partlyLoaded = false;
    unsigned m_unread = 0;  // the flags of what loadWhole() would read

    IdTable<DWFClass> m_classes;
    IdTable<DWFFeature> m_features;
    IdTable<DWFEntity> m_entities;
    IdTable<DWFObject> m_objects;
    IdTable<DWFGroup> m_groups;
    IdTable<DWFPropertySet> m_sharedProperties;
    Pending m_pending;

    IdTable<DWFInstance> m_instances;
    std::map<DWFString, InstanceList> m_lists;
    std::map<DWFString, size_t> m_removedRenderables;  // the id as stored, and the number of its last removal
    size_t m_removals = 0;
    bool m_renamedRenderables = false;
    DWFString m_currentResourceID;
};

}  // namespace DWFPackaging

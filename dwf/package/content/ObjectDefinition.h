#pragma once

// The older way in which a section describes what it shows: property sets, objects that refer to them, and instances
// of those objects. Not thread-safe.

#include <map>
#include <memory>
#include <vector>

#include "dwf/package/content/DefinedObject.h"
#include "dwf/package/reader/XMLElementBuilder.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

// Keeps nothing; what it provides belongs to the receiver. Elements that stand outside their place are passed over,
// and so is a document with another root.
class DWFObjectDefinitionReader : public DWFXMLReader,
                                  public DWFFilterChain<DWFObjectDefinitionReader>,
                                  public BuildingReader {
public:
    enum ProviderFlags : unsigned {
        eProvideVersion = 0x01,
        eProvideProperties = 0x02,
        eProvideObjects = 0x04,
        eProvideInstances = 0x08,
        eProvideAll = 0xFF,
    };
    using tReferenceList = std::vector<DWFString>;
    using tPropertyList = std::vector<std::unique_ptr<DWFProperty>>;

    explicit DWFObjectDefinitionReader(DWFPackageReader* reader = nullptr, unsigned providerFlags = eProvideAll);

    virtual double provideVersion(double version) { return version; }
    // The lists last only for the call: take out of them what is to be kept. A filter sees them first.
    virtual void provideProperties(const DWFString& /*id*/, tReferenceList&, tPropertyList&) {}
    virtual DWFDefinedObject* provideObject(DWFDefinedObject* object) { return object; }
    virtual DWFDefinedObjectInstance* provideInstance(DWFDefinedObjectInstance* instance) { return instance; }

protected:
    DWFPackageReader* m_packageReader;

private:
    struct OpenSet {
        DWFString id;
        tReferenceList references;
        tPropertyList properties;
    };

    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

    // Each says whether the element stands in its place.
    bool startRoot(std::string_view name, const char** attributes);
    bool startSection(std::string_view name, const char** attributes);
    bool startEntry(std::string_view name, const char** attributes);
    void startInsideEntry(std::string_view name, const char** attributes);
    void _provideProperties();

    const unsigned m_flags;
    unsigned m_section = 0;  // its flag
    uint32_t m_instanceCount = 0;
    OpenSet m_set;
    std::unique_ptr<DWFDefinedObject> m_object;
    std::unique_ptr<DWFDefinedObjectInstance> m_instance;
};

// Keeps all that is read into it, from any number of documents, and owns all that it hands out.
class DWFObjectDefinition : public DWFObjectDefinitionReader {
public:
    explicit DWFObjectDefinition(DWFPackageReader* reader = nullptr) : DWFObjectDefinitionReader(reader) {}

    double version() const { return m_version; }
    // Null when there is none.
    DWFDefinedObject* findObject(const DWFString& id) const;
    DWFDefinedObjectInstance* findInstance(const DWFString& id) const;

    // Gives every instance its object, its parent and its children.
    void linkInstances();
    // All that apply to an instance, as they were when first asked for. The instance's own go before those of its sets,
    // these before its object's, and those before the object's sets'. DWFDoesNotExistException for an unknown id.
    DWFPropertyContainer* getInstanceProperties(const DWFString& instanceID);

    double provideVersion(double version) override { return m_version = version; }
    // A set without properties leaves no trace.
    void provideProperties(const DWFString& id, tReferenceList& references, tPropertyList& properties) override;
    // Of two with one id the first is kept, and returned.
    DWFDefinedObject* provideObject(DWFDefinedObject* object) override;
    DWFDefinedObjectInstance* provideInstance(DWFDefinedObjectInstance* instance) override;

private:
    struct _tPropertySet {
        tPropertyList properties;
        std::vector<const _tPropertySet*> references;
    };

    std::vector<DWFProperty*> propertiesByRank(const DWFDefinedObjectInstance& instance) const;
    void makeRoomFor(DWFDefinedObjectInstance& instance);

    double m_version = 0;
    std::map<DWFString, _tPropertySet> m_sets;
    std::map<DWFString, std::unique_ptr<DWFDefinedObject>> m_objects;
    std::map<DWFString, std::unique_ptr<DWFDefinedObjectInstance>> m_instances;
    std::map<DWFString, std::unique_ptr<DWFPropertyContainer>> m_instanceProperties;
};

}  // namespace DWFPackaging

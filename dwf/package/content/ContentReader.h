#pragma once

// The readers of a content document and of the instances that a section makes of its elements. They keep nothing:
// each element is provided when it ends, so after those inside it, and belongs to the receiver. Not thread-safe.

#include <memory>
#include <vector>

#include "dwf/package/content/Instance.h"
#include "dwf/package/content/ResourceFilterChain.h"
#include "dwf/package/reader/XMLElementBuilder.h"

namespace DWFPackaging {

// A document with another root provides nothing. An element that stands in the section of another kind, or an object
// inside a property set, is a DWFUnexpectedException. The end of a document drops the filter and selects everything.
class DWFContentReader : public DWFXMLReader, public DWFFilterChain<DWFContentReader>, public BuildingReader {
public:
    enum ProviderFlags : unsigned {
        eProvideClasses = 0x001,
        eProvideFeatures = 0x002,
        eProvideEntities = 0x004,
        eProvideObjects = 0x008,
        eProvideGroups = 0x010,
        eProvideSharedProperties = 0x020,
        eProvideVersion = 0x100,
        eProvideAll = 0xFFF,
    };

    explicit DWFContentReader(unsigned providerFlags = eProvideAll);

    unsigned providerFlags() const { return m_flags; }
    void setProviderFlags(unsigned flags) { m_flags = flags; }

    // The list holds the references that the element's attributes make. It lasts only for the call.
    virtual const char* provideVersion(const char* version) { return version; }
    virtual DWFClass* provideClass(DWFClass* element, tUnresolvedList&) { return element; }
    virtual DWFFeature* provideFeature(DWFFeature* feature, tUnresolvedList&) { return feature; }
    virtual DWFEntity* provideEntity(DWFEntity* entity, tUnresolvedList&) { return entity; }
    virtual DWFObject* provideObject(DWFObject* object, tUnresolvedList&) { return object; }
    virtual DWFGroup* provideGroup(DWFGroup* group, tUnresolvedList&) { return group; }
    virtual DWFPropertySet* provideSharedProperty(DWFPropertySet* set, tUnresolvedList&) { return set; }
    // The parent and the owner are still the reader's, and are deleted when the document breaks off inside them.
    virtual DWFObject* provideChildObject(DWFObject* child, DWFObject* /*parent*/, tUnresolvedList&) { return child; }
    virtual DWFPropertySet* providePropertySet(DWFPropertySet* set, DWFPropertyContainer* /*owner*/, tUnresolvedList&) {
        return set;
    }

    // For the sections that the flags select. A filter does not hear these.
    virtual void notifyEndOfClasses() {}
    virtual void notifyEndOfFeatures() {}
    virtual void notifyEndOfEntities() {}
    virtual void notifyEndOfObjects() {}
    virtual void notifyEndOfGroups() {}
    virtual void notifyEndOfDocument() {}

private:
    struct Section;
    struct OpenElement {
        unsigned depth;
        std::unique_ptr<DWFPropertySet> set;
        tUnresolvedList unresolved;
    };

    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

    void startRoot(std::string_view name, const char** attributes);
    void startSection(std::string_view name);
    void startNested(std::string_view name, const char** attributes);
    template <auto Build>
    void open(const char** attributes);
    template <class Element, auto Provide>
    void close(OpenElement& element);

    void _provideChildObject(OpenElement& child);

    unsigned m_flags;
    bool m_isContent = false;
    const Section* m_section = nullptr;
    std::vector<OpenElement> m_open;
};

// REQUIRES: setResourceObjectID() before each document, or its first instance is a DWFUnexpectedException.
class DWFContentResourceReader : public DWFXMLReader,
                                 public ResourceFilterChain<DWFContentResourceReader>,
                                 public BuildingReader {
public:
    enum ProviderFlags : unsigned { eProvideVersion = 0x01, eProvideAll = 0xFF };

    // The flags hold for the first document.
    explicit DWFContentResourceReader(unsigned providerFlags = eProvideAll);

    virtual const char* provideVersion(const char* version) { return version; }
    virtual DWFInstance* provideInstance(DWFInstance* instance, const DWFString& /*renderableID*/,
                                         const DWFString& /*resourceObjectID*/) {
        return instance;
    }
    virtual void notifyEndOfInstances() {}

private:
    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override { m_instance.reset(); }

    void _provideInstance();

    unsigned m_flags;
    std::unique_ptr<DWFInstance> m_instance;
    DWFString m_renderableID;
};

}  // namespace DWFPackaging

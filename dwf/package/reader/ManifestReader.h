#pragma once

// Turns a manifest into calls. DWFManifest is the reader that keeps everything; to pick out single things instead,
// derive from this class, ask for them with the provider flags and override their provide operations. An object that
// is provided belongs to the receiver, and the operations here keep nothing.

#include <cstdint>
#include <memory>

#include "dwf/package/reader/XMLElementBuilder.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

class DWFSection;

class DWFManifestReader : public DWFXMLReader, public DWFFilterChain<DWFManifestReader>, public BuildingReader {
public:
    enum ProviderFlags : uint8_t {
        eProvideVersion = 0x01,
        eProvideObjectID = 0x02,
        eProvideDependencies = 0x04,
        eProvideInterfaces = 0x08,
        eProvideProperties = 0x10,
        eProvideSections = 0x20,
        eProvideContents = 0x40,
        eProvideContentPresentations = 0x80,
        eProvideAll = 0xFF,
    };

    // Without a package reader all sections are plain ones, and no resource has bytes.
    explicit DWFManifestReader(DWFPackageReader* reader = nullptr, uint8_t providerFlags = eProvideAll);

    virtual double provideVersion(double version) { return version; }
    virtual const char* provideObjectID(const char* id) { return id; }
    virtual DWFDependency* provideDependency(DWFDependency* dependency) { return dependency; }
    virtual DWFInterface* provideInterface(DWFInterface* interface) { return interface; }
    virtual DWFProperty* provideProperty(DWFProperty* property) { return property; }
    // With its source and its resources.
    virtual DWFSection* provideSection(DWFSection* section) { return section; }
    virtual DWFContent* provideContent(DWFContent* content) { return content; }
    virtual DWFPackageContentPresentations* provideContentPresentations(DWFPackageContentPresentations* presentations) {
        return presentations;
    }

protected:
    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

private:
    void startRoot(std::string_view name, const char** attributes);
    void startList(std::string_view name, const char** attributes);
    void startItem(const char** attributes);
    void startInSection(std::string_view name, const char** attributes);
    template <class Item>
    void provideCurrent(Item* (DWFManifestReader::*operation)(Item*));

    DWFPackageReader* m_packageReader;
    uint8_t m_providerFlags;
    uint8_t m_list = 0;  // the flag of the list that is being read
    std::unique_ptr<DWFXMLBuildable> m_current;
};

}  // namespace DWFPackaging

#pragma once

// The readers of section descriptors. A section derives from the reader of its kind and keeps what is provided; to
// pick out single things instead, derive from that reader, ask for them with its provider flags and override their
// provide operations. An object that is provided belongs to the receiver, and the operations here keep nothing.

#include <cstdint>
#include <memory>
#include <vector>

#include "dwf/package/reader/XMLElementBuilder.h"
#include "dwfcore/XMLReader.h"

namespace DWFPackaging {

// Knows only the root element.
class DWFSectionDescriptorReader : public DWFXMLReader,
                                   public DWFFilterChain<DWFSectionDescriptorReader>,
                                   public BuildingReader {
public:
    enum RootFlags : uint8_t { eProvideRootAttributes = 0x1, eProvideRootElement = 0x2 };

    explicit DWFSectionDescriptorReader(DWFPackageReader* reader = nullptr, uint8_t rootFlags = 0xFF)
        : DWFSectionDescriptorReader(reader, rootFlags, {}) {}

    // The name as the document spells it. A filter that answers false keeps it from the reader.
    virtual bool provideRootElement(const char* /*name*/) { return true; }
    virtual void provideRootAttributes(const char** /*attributes*/) {}

    void notifyStartElement(const char* name, const char** attributes) override;

protected:
    DWFSectionDescriptorReader(DWFPackageReader* reader, uint8_t rootFlags, Prefixes prefixes)
        : DWFXMLReader(prefixes), m_packageReader(reader), m_rootFlags(rootFlags) {}

    void onStartElement(std::string_view, const char**) override {}

    bool _provideRootElement(const char* name);
    // The value of the attribute with exactly this name; empty when there is none.
    static DWFString _findAttributeValue(std::string_view name, const char** attributes);

    DWFPackageReader* const m_packageReader;

private:
    uint8_t m_rootFlags;
};

// What sets the descriptors of one section kind apart.
struct DescriptorFormat;

// Reads the descriptors of any kind, by its format. Of the provide operations it calls those that the kind has.
class DescriptorEngine : public DWFSectionDescriptorReader, public DWFFilterChain<DescriptorEngine> {
    using Chain = DWFFilterChain<DescriptorEngine>;

public:
    ~DescriptorEngine() override;

    // This filter sees the values below. The one of DWFSectionDescriptorReader sees only the root element.
    using Chain::getFilter;
    using Chain::setFilter;

    virtual const char* provideName(const char* name) { return name; }
    virtual const char* provideObjectID(const char* id) { return id; }
    virtual double provideVersion(double version) { return version; }
    virtual double providePlotOrder(double order) { return order; }
    // 0x00RRGGBB.
    virtual uint32_t provideColor(uint32_t color) { return color; }
    virtual DWFPaper* providePaper(DWFPaper* paper) { return paper; }
    virtual DWFUnits* provideUnits(DWFUnits* units) { return units; }
    virtual DWFProperty* provideProperty(DWFProperty* property) { return property; }
    // The root, with its whole tree.
    virtual DWFBookmark* provideBookmark(DWFBookmark* bookmark) { return bookmark; }

    // A resource arrives when its element ends, complete with what lies inside.
    virtual DWFResource* provideResource(DWFResource* resource) { return resource; }
    virtual DWFFontResource* provideFontResource(DWFFontResource* resource) { return resource; }
    virtual DWFGraphicResource* provideGraphicResource(DWFGraphicResource* resource) { return resource; }
    virtual DWFImageResource* provideImageResource(DWFImageResource* resource) { return resource; }
    virtual DWFSignatureResource* provideSignatureResource(DWFSignatureResource* resource) { return resource; }
    virtual DWFContentPresentationResource* provideContentPresentationResource(
        DWFContentPresentationResource* resource) {
        return resource;
    }

    void provideRootAttributes(const char** attributes) override;

protected:
    DescriptorEngine(const DescriptorFormat& format, DWFPackageReader* reader, uint32_t providerFlags);

    void onStartElement(std::string_view name, const char** attributes) override;
    void onEndElement(std::string_view name) override;
    void onReset() override;

private:
    enum class Container { eNone, eProperties, eResources };
    using Chain::_provide;
    using Chain::_provideBuilt;

    bool wanted(std::string_view name) const;
    void startTopLevel(std::string_view name, const char** attributes);
    std::unique_ptr<DWFResource> buildResource(std::string_view name, const char** attributes);
    void startInResource(std::string_view name, const char** attributes);
    void startBookmark(const char** attributes);
    void endResource(std::string_view name);
    template <class Resource>
    void provideCurrent(Resource* (DescriptorEngine::*operation)(Resource*));

    const DescriptorFormat& m_format;
    const uint32_t m_providerFlags;
    Container m_container = Container::eNone;
    std::unique_ptr<DWFResource> m_resource;
    DWFCoordinateSystem* m_coordinateSystem = nullptr;  // belongs to m_resource
    std::unique_ptr<DWFBookmark> m_rootBookmark;
    std::vector<DWFBookmark*> m_bookmarkPath;  // for each level from the root down, the last one that started there
};

// In all five, what lies inside "Resources" needs both eProvideResources and the flag of its own element.

class DWFEPlotSectionDescriptorReader : public DescriptorEngine {
public:
    enum ProviderFlags : uint32_t {
        eProvideName = 0x1,
        eProvideVersion = 0x2,
        eProvidePlotOrder = 0x4,
        eProvideColor = 0x8,
        eProvideObjectID = 0x10,
        eProvidePaper = 0x20,
        eProvideProperties = 0x40,
        eProvideResources = 0x80,
        eProvideResource = 0x100,
        eProvideFontResource = 0x200,
        eProvideGraphicResource = 0x400,
        eProvideImageResource = 0x800,
        eProvideContentPresentationResource = 0x1000,
        eProvideAll = 0xFFFF,
    };

    explicit DWFEPlotSectionDescriptorReader(DWFPackageReader* reader = nullptr, uint32_t providerFlags = eProvideAll);
};

class DWFEModelSectionDescriptorReader : public DescriptorEngine {
public:
    enum ProviderFlags : uint32_t {
        eProvideName = 0x1,
        eProvideVersion = 0x2,
        eProvidePlotOrder = 0x4,
        eProvideProperties = 0x10,
        eProvideResources = 0x20,
        eProvideUnits = 0x40,
        eProvideResource = 0x80,
        eProvideFontResource = 0x100,
        eProvideGraphicResource = 0x200,
        eProvideImageResource = 0x400,
        eProvideContentPresentationResource = 0x1000,
        eProvideAll = 0xFFFF,
    };

    explicit DWFEModelSectionDescriptorReader(DWFPackageReader* reader = nullptr, uint32_t providerFlags = eProvideAll);
};

class DWFDataSectionDescriptorReader : public DescriptorEngine {
public:
    enum ProviderFlags : uint32_t {
        eProvideName = 0x1,
        eProvideVersion = 0x2,
        eProvidePlotOrder = 0x4,
        eProvideObjectID = 0x8,
        eProvideProperties = 0x10,
        eProvideResources = 0x20,
        eProvideResource = 0x40,
        eProvideFontResource = 0x80,
        eProvideImageResource = 0x100,
        eProvideContentPresentationResource = 0x200,
        eProvideAll = 0xFFF,
    };

    explicit DWFDataSectionDescriptorReader(DWFPackageReader* reader = nullptr, uint32_t providerFlags = eProvideAll);
};

class DWFSignatureSectionDescriptorReader : public DescriptorEngine {
public:
    enum ProviderFlags : uint32_t {
        eProvideName = 0x1,
        eProvideVersion = 0x2,
        eProvideObjectID = 0x4,
        eProvideProperties = 0x10,
        eProvideResources = 0x20,
        eProvideResource = 0x40,
        eProvideSignatureResource = 0x80,
        eProvideAll = 0xFF,
    };

    explicit DWFSignatureSectionDescriptorReader(DWFPackageReader* reader = nullptr,
                                                 uint32_t providerFlags = eProvideAll);
};

class DWFGlobalSectionDescriptorReader : public DescriptorEngine {
public:
    enum ProviderFlags : uint32_t {
        eProvideName = 0x1,
        eProvideVersion = 0x2,
        eProvideProperties = 0x10,
        eProvideResources = 0x20,
        eProvideBookmark = 0x40,
        eProvideResource = 0x80,
        eProvideFontResource = 0x100,
        eProvideGraphicResource = 0x200,
        eProvideImageResource = 0x400,
        eProvideAll = 0xFFF,
    };

    explicit DWFGlobalSectionDescriptorReader(DWFPackageReader* reader = nullptr, uint32_t providerFlags = eProvideAll);
};

}  // namespace DWFPackaging

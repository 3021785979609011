#pragma once

// The kinds of section that the format knows. Each is the reader of its own descriptor. The constructors that take a
// package reader are for reading, the others for writing.

#include <optional>

#include "dwf/package/Section.h"
#include "dwf/package/reader/SectionDescriptorReader.h"

namespace DWFPackaging {

class DWFSignature;
class DWFSignatureReader;

// What sets the written form of one kind apart.
struct SectionKind;

// A section that keeps what its `Reader` provides, and writes it again.
template <class Reader>
class DescribedSection : public DWFSection, public Reader {
public:
    DWFResource* readDescriptor(DWFSectionDescriptorReader* reader = nullptr) override;
    using DWFSection::readDescriptor;

    std::unique_ptr<DWFInterface> buildInterface() const override;
    void serializeXML(DWFXMLSerializer& serializer, unsigned flags) override;
    bool writesDescriptorRoot() const override;

    // The descriptor's name is the section's title.
    const char* provideName(const char* name) override;
    const char* provideObjectID(const char* id) override;
    double provideVersion(double version) override;
    double providePlotOrder(double order) override;
    DWFProperty* provideProperty(DWFProperty* property) override;
    // Each replaces the resource of the same href, which the manifest listed.
    DWFResource* provideResource(DWFResource* resource) override;
    DWFFontResource* provideFontResource(DWFFontResource* resource) override;
    DWFGraphicResource* provideGraphicResource(DWFGraphicResource* resource) override;
    DWFImageResource* provideImageResource(DWFImageResource* resource) override;
    DWFSignatureResource* provideSignatureResource(DWFSignatureResource* resource) override;
    DWFContentPresentationResource* provideContentPresentationResource(
        DWFContentPresentationResource* resource) override;

protected:
    DescribedSection(const SectionKind& kind, const DWFString& type, const DWFString& name, const DWFString& title,
                     DWFPackageReader* reader)
        : DWFSection(type, name, title, reader), Reader(reader), m_kind(kind) {}
    DescribedSection(const SectionKind& kind, const DWFString& type, const DWFString& title, const DWFString& objectID,
                     double version, double plotOrder, const DWFSource& source)
        : DWFSection(type, title, objectID, version, plotOrder, source), m_kind(kind) {}

    // The kind's own attributes and elements: what comes before the properties, and after the resources.
    virtual void writeHead(DWFXMLSerializer& /*serializer*/, unsigned /*flags*/) {}
    virtual void writeTail(DWFXMLSerializer& /*serializer*/, unsigned /*flags*/) {}

private:
    template <class Resource>
    Resource* keep(Resource* resource);
    void startRoot(DWFXMLSerializer& serializer, unsigned flags);

    const SectionKind& m_kind;
};

extern template class DescribedSection<DWFEPlotSectionDescriptorReader>;
extern template class DescribedSection<DWFEModelSectionDescriptorReader>;
extern template class DescribedSection<DWFDataSectionDescriptorReader>;
extern template class DescribedSection<DWFSignatureSectionDescriptorReader>;
extern template class DescribedSection<DWFGlobalSectionDescriptorReader>;

template <class Section, const char16_t* Type, class Base = DWFSection::Factory>
class KindFactory : public Base {
public:
    KindFactory() : Base(Type) {}

    std::unique_ptr<DWFSection> build(const DWFString& name, const DWFString& title,
                                      DWFPackageReader* reader) override {
        return std::make_unique<Section>(name, title, reader);
    }
    using Base::build;
};

// A 2D sheet.
class DWFEPlotSection : public DescribedSection<DWFEPlotSectionDescriptorReader> {
public:
    using Factory = KindFactory<DWFEPlotSection, DWFXML::SectionType::EPlot>;

    DWFEPlotSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
    DWFEPlotSection(const DWFString& title, const DWFString& objectID, double plotOrder, const DWFSource& source,
                    uint32_t color, const DWFPaper* paper);

    // 0x00RRGGBB. White stands for none.
    uint32_t color() const { return m_color; }
    // Null when there is none.
    const DWFPaper* paper() const { return m_paper ? &*m_paper : nullptr; }
    // Keeps a copy.
    virtual void setPaper(const DWFPaper* paper);

    uint32_t provideColor(uint32_t color) override { return m_color = color; }
    // Keeps a copy, deletes the argument and returns null.
    DWFPaper* providePaper(DWFPaper* paper) override;

protected:
    void writeHead(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    uint32_t m_color = DWFPaper::kWhite;
    std::optional<DWFPaper> m_paper;
};

// A 3D model.
class DWFEModelSection : public DescribedSection<DWFEModelSectionDescriptorReader> {
public:
    using Factory = KindFactory<DWFEModelSection, DWFXML::SectionType::EModel>;

    DWFEModelSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
    DWFEModelSection(const DWFString& title, const DWFString& objectID, double plotOrder, const DWFSource& source,
                     const DWFUnits* units);

    // Null when there are none.
    const DWFUnits* units() const { return m_units ? &*m_units : nullptr; }

    // Keeps a copy, deletes the argument and returns null.
    DWFUnits* provideUnits(DWFUnits* units) override;

protected:
    void writeHead(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    std::optional<DWFUnits> m_units;
};

// Resources that are not drawn, such as tables.
class DWFDataSection : public DescribedSection<DWFDataSectionDescriptorReader> {
public:
    using Factory = KindFactory<DWFDataSection, DWFXML::SectionType::Data>;

    DWFDataSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
};

// The signatures over a package. A writer does not rename it, because they quote its name.
class DWFSignatureSection : public DescribedSection<DWFSignatureSectionDescriptorReader> {
public:
    using Factory = KindFactory<DWFSignatureSection, DWFXML::SectionType::Signatures>;

    DWFSignatureSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
    DWFSignatureSection(const DWFString& title, const DWFString& objectID, double plotOrder, const DWFSource& source);

    // Null unless the resource has the role "signature".
    std::unique_ptr<DWFSignature> getSignature(DWFResource* resource, DWFSignatureReader* filter = nullptr);
};

// What concerns all sections of one kind. Only the two derived classes write a root element.
class DWFGlobalSection : public DescribedSection<DWFGlobalSectionDescriptorReader> {
public:
    class Factory : public DWFSection::Factory {
    public:
        explicit Factory(DWFString type) : DWFSection::Factory(std::move(type)) {}
    };

    DWFGlobalSection(const DWFString& type, const DWFString& name, const DWFString& title, DWFPackageReader* reader);
    DWFGlobalSection(const DWFString& type, const DWFString& name, const DWFString& title, double version,
                     const DWFSource& source);

    // The root of the tree; null when there is none.
    DWFBookmark* bookmark() const { return m_bookmark.get(); }
    // Takes ownership, in place of the former tree.
    DWFBookmark* provideBookmark(DWFBookmark* bookmark) override;

protected:
    DWFGlobalSection(const SectionKind& kind, const DWFString& type, const DWFString& name, const DWFString& title,
                     DWFPackageReader* reader);

    void writeTail(DWFXMLSerializer& serializer, unsigned flags) override;

private:
    DWFHeldPtr<DWFBookmark> m_bookmark;
};

class DWFEPlotGlobalSection : public DWFGlobalSection {
public:
    using Factory = KindFactory<DWFEPlotGlobalSection, DWFXML::SectionType::EPlotGlobal, DWFGlobalSection::Factory>;

    DWFEPlotGlobalSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
};

class DWFEModelGlobalSection : public DWFGlobalSection {
public:
    using Factory = KindFactory<DWFEModelGlobalSection, DWFXML::SectionType::EModelGlobal, DWFGlobalSection::Factory>;

    DWFEModelGlobalSection(const DWFString& name, const DWFString& title, DWFPackageReader* reader);
};

}  // namespace DWFPackaging

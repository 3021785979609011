#pragma once

// Writes a DWFx package (docs/dwfx.md):
//
//     DWFXPackageWriter writer(file);
//     writer.addSection(sheet);
//     writer.write(u"Maker", u"Product", u"1.0", u"Maker", u"1.0", DWFZipFileDescriptor::eZipSmallest);
//
// Add and set in any order, then write once. Sections that were read need their package reader until then.
// Not thread-safe.

#include <memory>

#include "dwf/package/PropertySet.h"
#include "dwf/package/writer/PackageWriter.h"

class DWFXFormatVersionProvider {
public:
    virtual ~DWFXFormatVersionProvider() = default;

    // Such as "7.00", which is also what an empty text stands for.
    virtual DWFCore::DWFString formatVersion() = 0;
};

namespace DWFPackaging {

class DWFXCustomProperties;
class DWFXDWFProperties;
class DWFXPackage;
class DWFXPartTree;
class OPCCoreProperties;

class DWFXPackageWriter : public DWFPackageWriter {
public:
    // When the proxy section is written; with any other value, never.
    enum ProxyMode : int { eProxyAlways = 0, eProxyIfNoPages = 1, eProxyIfAnyPageMissing = 2 };

    // A password protects the resources of all that is given to addSection(), and nothing else: manifest, descriptors,
    // properties, contents and what is given to addGlobalSection() stay readable. The provider stays the caller's.
    explicit DWFXPackageWriter(const DWFFile& file, DWFString password = {},
                               DWFXFormatVersionProvider* versionProvider = nullptr, bool optionFlag = true);
    ~DWFXPackageWriter() override;

    void addSection(DWFSection* section, DWFInterface* interface = nullptr) override;
    void addGlobalSection(DWFGlobalSection* section) override;

    // The first two refuse a set without their schema id (DWFUnexpectedException) and ignore names they do not know.
    // A core property keeps the first value it gets; the others are replaced by later calls.
    void setCoreProperties(DWFPropertySet& set) override;
    void setDWFProperties(DWFPropertySet& set) override;
    void setCustomProperties(DWFPropertySet& set) override;

    // Takes a sheet that only XPS viewers see, in place of the sections that they cannot show. It replaces a former
    // one, and its page comes first or last.
    virtual void addProxyGraphicsSection(DWFSection* section, int mode, bool first);
    // Makes that sheet from the pages and fonts of an XPS file, which is not needed afterwards.
    virtual void addProxyPage(const DWFString& xpsFile);

    // The level is zlib's, -1 to 9; only 8 and 9 give a file that the filter recognises. The file is complete and
    // closed on return. It is not touched when the package would be unreadable or would have lost something (see
    // docs/packages.md; the message names the part) or when resources are read from it
    // (DWFIOException); after a later failure, such as a full disk, it holds what had been written.
    void write(const DWFString& sourceProductVendor, const DWFString& sourceProductName,
               const DWFString& sourceProductVersion, const DWFString& dwfProductVendor,
               const DWFString& dwfProductVersion, int compressionLevel) override;

private:
    class DWFXUndeclaredResourceReceiver;
    class DWFXUndeclaredContentTypeReceiver;
    class DWFXUndeclaredPackageRelationshipsReceiver;

    void _preparePackageProperties(const DWFString& sourceProductVendor, const DWFString& sourceProductName,
                                   const DWFString& sourceProductVersion, const DWFString& dwfProductVendor,
                                   const DWFString& dwfProductVersion);
    void sortManifestProperties();

    DWFSection* proxyToWrite() const;
    void prepareSection(DWFSection& section, DWFUUID& ids) const;
    void addDocumentParts(DWFXPartTree& tree);
    void addSections(DWFXPartTree& tree, DWFSection* proxy) const;
    void writeArchive(DWFXPackage& package, int compressionLevel) const;

    DWFString m_password;
    DWFXFormatVersionProvider* m_versionProvider;
    std::unique_ptr<OPCCoreProperties> m_coreProperties;
    std::unique_ptr<DWFXDWFProperties> m_dwfProperties;
    std::unique_ptr<DWFXCustomProperties> m_customProperties;
    DWFHeldPtr<DWFSection> m_proxy;
    int m_proxyMode = eProxyAlways;
    bool m_proxyFirst = true;
    bool m_written = false;
};

}  // namespace DWFPackaging

#pragma once

// The way into a DWF 6 or DWFx package:
//
//     DWFPackageReader reader(file);
//     for (DWFSection* section : reader.getManifest()->getSections()) {
//         section->readDescriptor();
//         for (DWFResource* page : section->findResourcesByRole(DWFXML::Role::Graphics2D))
//             draw(page->getInputStream());
//     }
//
// Nothing is read before it is asked for, and only what succeeded is remembered: a call that failed fails again. The
// reader owns all that it returns by plain pointer. Names are looked up in the archive only and never reach the file
// system. Several threads may call extract() on a reader over a file; everything else is for one thread at a time.

#include <array>
#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

#include "dwf/package/XMLSerializable.h"
#include "dwfcore/File.h"
#include "dwfcore/TempFile.h"
#include "dwfcore/zip/FileDescriptor.h"

namespace DWFPackaging {

class DWFManifest;
class DWFManifestReader;
class DWFResource;
class DWFSectionBuilder;
class DWFXCustomProperties;
class DWFXDWFProperties;
class DWFXFixedPageResourceExtractor;
class OPCCoreProperties;
class OPCPart;
class OPCRelationshipContainer;

class DWFPackageReader {
public:
    struct tPackageInfo {
        enum eType : int {
            eDWFPackage = 0,
            eDWFPackageEncrypted = 1,
            eW2DStream = 2,
            eDWFStream = 3,  // a classic file, before version 6
            eZIPFile = 4,
            eUnknown = 5,
            eDWFXPackage = 6,
            eDWFXPackageEncrypted = 7,
        };

        unsigned version = 0;  // times one hundred; 0 when none could be read
        eType type = eUnknown;
        DWFString text;
        bool dwfSigned = false;  // a DWFx package with signatures other than those of XPS
    };

    static constexpr size_t kHeaderBytes = 12;

    DWFPackageReader();
    explicit DWFPackageReader(const DWFFile& file, DWFString password = {});
    // REQUIRES: the stream can seek, and outlives the reader and the streams that it hands out.
    explicit DWFPackageReader(DWFInputStream& stream, DWFString password = {});
    virtual ~DWFPackageReader();

    // Has no name when the reader works on a stream.
    const DWFFile& file() const { return m_file; }
    // Whether the package lies in that file, under any of its names.
    bool readsFrom(const DWFFile& file) const;

    void setPassword(const DWFString& password) { m_password = password; }
    // The password of a protected resource. Returns its size in bytes.
    virtual size_t getResourcePassword(const DWFResource& resource, DWFString& password) const;

    void getPackageInfo(tPackageInfo& info);
    // By the first kHeaderBytes alone, so never an encrypted type or DWFx.
    static void getHeaderInfo(const void* header, tPackageInfo& info);

    // Never null. The filter sees the manifest only on the call that reads it.
    // DWFInvalidPasswordException when a protected package does not open with the password.
    DWFManifest* getManifest(DWFManifestReader* filter = nullptr);
    // Reads the manifest into a reader of the caller's.
    void getManifest(DWFManifestReader& reader);

    // One entry of the archive or, in DWFx, the canvas "page?name" of a fixed page. What is missing gives null in DWFx
    // and DWFDoesNotExistException in DWF 6. Nothing is inflated before the stream of an entry is read, and its
    // available() is the size that the archive claims.
    // With `cache`, an entry that has been read to its end is served from a temporary file from then on.
    virtual std::unique_ptr<DWFInputStream> extract(const DWFString& name, bool cache = false);

    // Add factories before the manifest is read, to get sections of classes of your own.
    DWFSectionBuilder& getSectionBuilder();

    // Null unless the type is eDWFXPackage and the package names such a part.
    DWFXDWFProperties* getDWFProperties();
    DWFXCustomProperties* getCustomProperties();
    // Here a part that is not named is a DWFUnexpectedException, and one that is missing gives null.
    OPCCoreProperties* getCoreProperties();

protected:
    // The archive, opened for reading. All descriptors share one open file and one directory.
    virtual std::unique_ptr<DWFZipFileDescriptor> _open();

    void _makeSectionBuilder();
    DWFString _getManifestFilename();

    // Null unless the type is eDWFXPackage.
    std::unique_ptr<OPCPart> _getDWFXManifestPart(bool loadContent, bool loadRelationships);
    bool _hasDWFSignatures();
    bool _hasDWFSignaturesIn(OPCRelationshipContainer& origin);

private:
    // Empty until a reader of the entry has reached the end, which may happen on any thread.
    struct TemporaryCopy {
        std::mutex mutex;
        std::shared_ptr<DWFTempFile> file;
    };
    struct ParsedPage {
        DWFString name;
        std::unique_ptr<DWFXFixedPageResourceExtractor> extractor;
    };

    const tPackageInfo& packageInfo();
    std::array<char, kHeaderBytes> readHeader();
    void classify();
    void classifyDWFx();

    std::unique_ptr<DWFInputStream> openEntry(const DWFString& name);
    std::unique_ptr<DWFInputStream> openDWFxPart(const DWFString& name);
    std::unique_ptr<DWFInputStream> openDocument(const DWFString& name);
    std::unique_ptr<DWFInputStream> copying(const DWFString& name, std::unique_ptr<DWFInputStream> stream);
    DWFXFixedPageResourceExtractor* parsedPage(const DWFString& name);

    DWFString findDWFxManifest();
    std::optional<DWFString> findPackageTarget(std::u16string_view type);
    template <class Part>
    Part* manifestProperties(std::unique_ptr<Part>& cached, std::u16string_view type);
    void probePassword();

    DWFFile m_file;
    DWFInputStream* m_stream = nullptr;
    DWFString m_password;
    std::recursive_mutex m_mutex;  // extracting may classify, which extracts
    tPackageInfo m_info;
    unzLocal_EntryIndex m_index;
    std::map<DWFString, std::shared_ptr<TemporaryCopy>> m_copies;
    std::list<ParsedPage> m_pages;  // the oldest first
    std::map<DWFString, std::list<ParsedPage>::iterator> m_pagesByName;
    size_t m_pageBytes = 0;
    DWFString m_manifestName;
    std::unique_ptr<DWFXDWFProperties> m_dwfProperties;
    std::unique_ptr<DWFXCustomProperties> m_customProperties;
    std::unique_ptr<OPCCoreProperties> m_coreProperties;
    std::unique_ptr<DWFSectionBuilder> m_sectionBuilder;
    std::unique_ptr<DWFManifest> m_manifest;
};

}  // namespace DWFPackaging

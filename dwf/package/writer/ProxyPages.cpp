// The sheet that DWFXPackageWriter shows to XPS viewers in place of the sections that they cannot draw.

#include <algorithm>
#include <set>

#include "dwf/opc/limits.h"
#include "dwf/package/SectionKinds.h"
#include "dwf/package/writer/DWFXPackageWriter.h"
#include "dwf/package/writer/PartTree.h"
#include "dwf/xps/ResourceExtractors.h"
#include "dwfcore/MIME.h"

namespace DWFPackaging {

namespace {

constexpr double kClip[] = {0, 0, 11, 8.5};

template <class Extractor>
std::vector<DWFString> urisIn(DWFZipFileDescriptor& archive, const DWFString& partName) {
    Extractor extractor(archive.unzip(partName), true);
    extractor.parse();
    return extractor.resourceURIs();
}

// Copies the pages of an XPS file, one on top of the other, into one sheet.
class ProxySheetBuilder {
public:
    explicit ProxySheetBuilder(const DWFFile& xpsFile) : m_archive(xpsFile, DWFZipFileDescriptor::eUnzip) {
        const DWFPaper paper(8.5, 11, DWFPaper::eInches, DWFPaper::kWhite, kClip);
        const DWFSource source(u"DWFXPackageWriter", u"DWFPackaging", {});
        m_sheet = std::make_unique<DWFEPlotSection>(u"Proxy Page", DWFString(), 1, source, 0, &paper);
        m_sheet->rename(m_ids.next(false));
        m_sheet->setPublishOptions({.bAssignName = false});
    }

    std::unique_ptr<DWFSection> build() {
        m_archive.open();
        DWFGraphicResource* lastGraphic = nullptr;
        for (const auto& document : urisIn<XPSDocRefResourceExtractor>(m_archive, XPSFixedDocumentSequence::kName)) {
            for (const DWFString& page : urisIn<XPSFixedDocumentResourceExtractor>(m_archive, document)) {
                lastGraphic = addGraphic(page);
                addFonts(page);
            }
        }
        for (DWFResource* font : m_sheet->findResourcesByRole(DWFXML::Role::Font))
            lastGraphic->addRelationship(font, DWFXXML::getRelationship(DWFXML::Role::Font));
        return std::move(m_sheet);
    }

private:
    DWFGraphicResource* addGraphic(const DWFString& page) {
        XPSFixedPageResourceExtractor extractor(m_archive.unzip(page), true);
        extractor.parse();
        std::unique_ptr<DWFInputStream> markup = extractor.getFixedPageStream();
        if (!markup) throw DWFUnexpectedException(u"The part is not a fixed page [" + page + u"]");

        auto* graphic = new DWFGraphicResource(u"ProxyFixedPage", DWFXML::Role::Graphics2D, DWFXXML::kFixedPageMIME);
        m_sheet->addResource(graphic, true);
        graphic->setObjectID(m_ids.next(true));
        graphic->setInputStream(markup.release());

        constexpr double kInch = 1 / XPSXML::kUnitsPerInch;
        constexpr double kPageToPaper[] = {kInch, 0, 0, 0, 0, kInch, 0, 0, 0, 0, kInch, 0, 0, 0, 0, kInch};
        graphic->configureGraphic(kPageToPaper, nullptr, kClip);
        return graphic;
    }

    void addFonts(const DWFString& page) {
        const DWFString relationships = OPCPartName::relationshipsOf(page);
        if (!m_archive.locate(relationships)) return;

        for (const DWFString& uri : urisIn<XPSFontResourceExtractor>(m_archive, relationships)) {
            // The name must stay as it is: the markup quotes it, and it is the key of the obfuscation.
            const DWFString name = OPCPartName::fileName(uri);
            if (!m_fonts.insert(name).second) continue;

            const std::unique_ptr<DWFInputStream> stored(m_archive.unzip(uri));
            auto* font = new DWFResource(u"Font File", DWFXML::Role::Font, DWFMIME::kObfuscatedOpenType);
            m_sheet->addResource(font, true);
            font->setPublishedName(name);
            font->setInputStream(new DWFBufferInputStream(readAll(*stored, limits::kFontBytes)));
        }
    }

    DWFZipFileDescriptor m_archive;
    std::unique_ptr<DWFEPlotSection> m_sheet;
    DWFUUID m_ids;
    std::set<DWFString> m_fonts;
};

}  // namespace

void DWFXPackageWriter::addProxyGraphicsSection(DWFSection* section, int mode, bool first) {
    if (!section) throw DWFInvalidArgumentException(u"No section provided");

    readStoredDescriptor(*section);
    ensureName(*section);
    m_proxy.reset(section, true);
    m_proxyMode = mode;
    m_proxyFirst = first;
}

void DWFXPackageWriter::addProxyPage(const DWFString& xpsFile) {
    addProxyGraphicsSection(ProxySheetBuilder(xpsFile).build().release(), eProxyIfAnyPageMissing, true);
}

DWFSection* DWFXPackageWriter::proxyToWrite() const {
    const auto hasPage = [](DWFSection* section) { return DWFXPartTree::_hasPageGraphics(*section); };
    const bool isWanted = m_proxyMode == eProxyAlways ||
                          (m_proxyMode == eProxyIfNoPages && std::ranges::none_of(m_sections, hasPage)) ||
                          (m_proxyMode == eProxyIfAnyPageMissing && !std::ranges::all_of(m_sections, hasPage));
    return isWanted ? m_proxy.get() : nullptr;
}

}  // namespace DWFPackaging

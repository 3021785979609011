// What both kinds of package have in common, and DWF 6. The rest is in PackageReaderDWFx.cpp.

#include "dwf/package/reader/PackageReader.h"

#include "dwf/dwfx/reader/CustomProperties.h"
#include "dwf/dwfx/reader/DWFProperties.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/opc/CoreProperties.h"
#include "dwf/package/Manifest.h"
#include "dwf/package/SectionKinds.h"
#include "dwfcore/MonitoredStream.h"

namespace DWFPackaging {
namespace {

using Info = DWFPackageReader::tPackageInfo;

constexpr char16_t kManifestEntry[] = u"manifest.xml";
constexpr unsigned kFirstPackageVersion = 600;
constexpr const char* kGetPackageInfo = "DWFPackaging::DWFPackageReader::getPackageInfo";

bool isDWF6(const Info& info) { return info.type == Info::eDWFPackage || info.type == Info::eDWFPackageEncrypted; }
bool isDWFx(const Info& info) { return info.type == Info::eDWFXPackage || info.type == Info::eDWFXPackageEncrypted; }

// "06.00)" gives 600.
std::optional<unsigned> parseVersion(std::string_view text) {
    // Needs six characters. The caller cuts a prefix of six from a header of twelve, which leaves
    // exactly that many.
    if (text[2] != '.' || text[5] != ')') return std::nullopt;
    unsigned version = 0;
    // The dot at index 2 is stepped over: for "06.20)" the version grows through 0, 6 and 62 to
    // 620.
    for (const char digit : {text[0], text[1], text[3], text[4]}) {
        if (digit < '0' || digit > '9') return std::nullopt;
        version = 10 * version + (digit - '0');
    }
    return version;
}

}  // namespace

DWFPackageReader::DWFPackageReader() = default;

DWFPackageReader::DWFPackageReader(const DWFFile& file, DWFString password)
    : m_file(file), m_password(std::move(password)) {}

DWFPackageReader::DWFPackageReader(DWFInputStream& stream, DWFString password)
    : m_stream(&stream), m_password(std::move(password)) {}

DWFPackageReader::~DWFPackageReader() = default;

bool DWFPackageReader::readsFrom(const DWFFile& file) const {
    return m_stream ? m_stream->readsFrom(file) : m_file.isSameFile(file);
}

size_t DWFPackageReader::getResourcePassword(const DWFResource&, DWFString& password) const {
    password = m_password;
    return password.bytes();
}

void DWFPackageReader::getHeaderInfo(const void* header, tPackageInfo& info) {
    // The header must hold kHeaderBytes readable bytes. It needs no terminator, as the length is
    // given here.
    const std::string_view text(static_cast<const char*>(header), kHeaderBytes);
    info = {};
    if (text.starts_with("PK\x03\x04")) info.type = Info::eZIPFile;

    const bool dwf = text.starts_with("(DWF V");
    const auto version = dwf || text.starts_with("(W2D V") ? parseVersion(text.substr(6)) : std::nullopt;
    if (!version) return;
    info.version = *version;
    // "(DWF V06.00)" becomes a package, "(DWF V05.50)" a classic stream and "(W2D V06.00)" a W2D
    // stream. "(W2D V05.50)" keeps eUnknown, though its version 550 is filled in.
    if (*version >= kFirstPackageVersion)
        info.type = dwf ? Info::eDWFPackage : Info::eW2DStream;
    else if (dwf)
        info.type = Info::eDWFStream;
}

void DWFPackageReader::getPackageInfo(tPackageInfo& info) { info = packageInfo(); }

const Info& DWFPackageReader::packageInfo() {
    // Version 0 stands for not classified yet. It also ends the recursion: classifyDWFx() sets a
    // version before it extracts parts, so the nested call returns here with what is known so far.
    // A plain ZIP file keeps version 0 and is examined again on each call.
    if (m_info.version != 0) return m_info;
    try {
        classify();
    } catch (...) {
        // A failure can come after the version was set. Without this, the next call would take the
        // half-filled result for a finished one.
        m_info = {};
        throw;
    }
    return m_info;
}

// Works on m_info itself: the later steps extract parts, which they can only once the type says so.
void DWFPackageReader::classify() {
    getHeaderInfo(readHeader().data(), m_info);
    if (m_info.type == Info::eZIPFile) return classifyDWFx();
    if (m_info.type != Info::eDWFPackage) return;

    const auto archive = _open();
    // Only the state matters here, so the result of the lookup is ignored. A missing manifest
    // shows up later, when it is opened.
    if (archive->archiveState() == DWFZipFileDescriptor::eUnknown) archive->locate(kManifestEntry);
    if (archive->archiveState() == DWFZipFileDescriptor::eEncrypted) m_info.type = Info::eDWFPackageEncrypted;
}

std::array<char, DWFPackageReader::kHeaderBytes> DWFPackageReader::readHeader() {
    std::array<char, kHeaderBytes> header;
    const auto readFrom = [&header](DWFInputStream& stream, const char16_t* failure) {
        // The caller's stream may stand anywhere, also because of earlier reads from it, so the
        // position is set each time.
        stream.seek(SEEK_SET, 0);
        // Input of fewer than twelve bytes is an exception, not a package of unknown type.
        if (readFully(stream, header.data(), kHeaderBytes) < kHeaderBytes)
            throw DWFIOException(failure, kGetPackageInfo);
    };
    if (m_stream)
        readFrom(*m_stream, u"Invalid DWF stream");
    else
        readFrom(*DWFFileInputStream::Open(m_file), u"Invalid DWF file");
    return header;
}

std::unique_ptr<DWFZipFileDescriptor> DWFPackageReader::_open() {
    auto archive = m_stream ? std::make_unique<DWFZipFileDescriptor>(m_stream)
                            : std::make_unique<DWFZipFileDescriptor>(m_file, DWFZipFileDescriptor::eUnzip);
    // The index is a member, so descriptors opened later find the directory that an earlier one
    // has filled.
    archive->openIndexed(&m_index);
    return archive;
}

std::unique_ptr<DWFInputStream> DWFPackageReader::extract(const DWFString& name, bool cache) {
    // Guards the classification, the page cache and the map of copies. It is held only until the
    // stream is returned; the reading itself happens outside it, which is why each copy has a
    // mutex of its own.
    const std::scoped_lock lock(m_mutex);
    if (const auto copy = m_copies.find(name); copy != m_copies.end()) {
        const std::scoped_lock copyLock(copy->second->mutex);
        // The entry in the map is made when copying starts, so the file is still null until some
        // reader has reached the end. Until then the request goes to the archive as usual.
        if (const auto& file = copy->second->file) return std::unique_ptr<DWFInputStream>(file->getInputStream());
    }

    const Info& info = packageInfo();
    if (!isDWF6(info) && !isDWFx(info)) throw DWFIllegalStateException(u"Not a package format");
    auto stream = isDWF6(info) ? openEntry(name) : openDWFxPart(name);
    // A missing DWFx part is null here and gets no entry in m_copies.
    return cache && stream ? copying(name, std::move(stream)) : std::move(stream);
}

std::unique_ptr<DWFInputStream> DWFPackageReader::openEntry(const DWFString& name) {
    auto archive = _open();
    if (!archive->locate(name))
        throw DWFDoesNotExistException(u"Requested archive not found in DWF package",
                                       "DWFPackaging::DWFPackageReader::extract");
    std::unique_ptr<DWFUnzippingInputStream> stream(archive->unzip(name, m_password));
    // The stream reads through the archive, so it takes the descriptor over and keeps it for as
    // long as it lives. Each entry has its own descriptor, so several can be open at once.
    stream->attach(archive.release(), true);
    return stream;
}

// The file belongs to the stream until it is whole, so a reader that stops early leaves nothing behind.
std::unique_ptr<DWFInputStream> DWFPackageReader::copying(const DWFString& name,
                                                          std::unique_ptr<DWFInputStream> stream) {
    auto& copy = m_copies[name];
    if (!copy) copy = std::make_shared<TemporaryCopy>();

    const std::shared_ptr<DWFTempFile> file(DWFTempFile::Create(u"_dwfpkgreader_", true));
    auto monitor = makeOver<DWFMonitoredInputStream>(std::move(stream), true);
    monitor->attach(file->getOutputStream(), false);
    // The stream may outlive this reader. With a weak pointer the copy is then simply not kept,
    // and the file goes when its last owner does. The callback takes the mutex of the copy but not
    // m_mutex.
    monitor->onCopyComplete([file, place = std::weak_ptr(copy)] {
        // Ends the writing now: otherwise every copy would keep a file open.
        const std::unique_ptr<DWFInputStream> finished(file->getInputStream());
        if (const auto kept = place.lock()) {
            const std::scoped_lock lock(kept->mutex);
            kept->file = file;
        }
    });
    return monitor;
}

std::unique_ptr<DWFInputStream> DWFPackageReader::openDocument(const DWFString& name) {
    auto stream = extract(name);
    // Turns the null of a missing DWFx part into an exception. In DWF 6 extract() has already
    // thrown.
    if (!stream) throw DWFDoesNotExistException(u"The package has no part " + name);
    return stream;
}

DWFManifest* DWFPackageReader::getManifest(DWFManifestReader* filter) {
    if (m_manifest) return m_manifest.get();
    // In its place already while it is read, because what is built from it may ask for it.
    m_manifest = std::make_unique<DWFManifest>(this);
    try {
        // The filter is attached for this one reading only; a manifest that is already there is
        // returned above without it.
        const ScopedFilter<DWFManifestReader> filtering(*m_manifest, filter);
        getManifest(*m_manifest);
    } catch (...) {
        // Also reached when the password fails, so after setPassword() the next call parses and
        // tests afresh.
        m_manifest.reset();
        throw;
    }
    return m_manifest.get();
}

void DWFPackageReader::getManifest(DWFManifestReader& reader) {
    reader.parse(*openDocument(_getManifestFilename()));
    // Opening the document has classified the package, so m_info can be read directly. The test
    // comes after the parsing because it needs the resources: a caller's reader has been given
    // everything by the time a wrong password throws. For such a reader, probePassword() loads the
    // manifest of the package as well.
    if (m_info.type == Info::eDWFXPackageEncrypted) probePassword();
}

DWFString DWFPackageReader::_getManifestFilename() {
    const Info& info = packageInfo();
    if (isDWF6(info)) return kManifestEntry;
    if (!isDWFx(info)) throw DWFUnexpectedException(u"Not a package file format");
    // Empty means not looked up yet, as findDWFxManifest() throws rather than return an empty
    // name.
    if (m_manifestName.empty()) m_manifestName = findDWFxManifest();
    return m_manifestName;
}

DWFSectionBuilder& DWFPackageReader::getSectionBuilder() {
    _makeSectionBuilder();
    return *m_sectionBuilder;
}

void DWFPackageReader::_makeSectionBuilder() {
    if (m_sectionBuilder) return;
    // Filled before it is stored, so an exception on the way leaves the member null instead of a
    // builder that lacks some kinds. Factories that a caller adds come after these six.
    auto builder = std::make_unique<DWFSectionBuilder>();
    builder->addFactory(std::make_unique<DWFEPlotSection::Factory>());
    builder->addFactory(std::make_unique<DWFEModelSection::Factory>());
    builder->addFactory(std::make_unique<DWFDataSection::Factory>());
    builder->addFactory(std::make_unique<DWFSignatureSection::Factory>());
    builder->addFactory(std::make_unique<DWFEPlotGlobalSection::Factory>());
    builder->addFactory(std::make_unique<DWFEModelGlobalSection::Factory>());
    m_sectionBuilder = std::move(builder);
}

}  // namespace DWFPackaging

/*
 * Gathers sections and properties and, on write(), turns them into a tree of parts that goes into
 * a zip file. The stages depend on each other: sections are checked and given missing ids,
 * contents are merged and checked, and then the parts are added and serialized. The first part
 * written opens the file, after the documents have been tried, so a refusal before that leaves an
 * existing file alone. Providers add relationships and content types before serializing, and
 * further entries after it.
 */
#include "dwf/package/writer/DWFXPackageWriter.h"

#include <algorithm>
#include <list>
#include <utility>

#include "dwf/package/content/Content.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/package/writer/Checks.h"
#include "dwf/package/writer/PartTree.h"
#include "dwf/package/writer/ProtectedSection.h"
#include "dwf/presentation/ContentPresentationDocument.h"

namespace DWFPackaging {

namespace {

[[noreturn]] void refuseToOverwrite(const DWFString& part,
                                    std::source_location caller = std::source_location::current()) {
    throw DWFIOException(u"A package cannot be written over a file that it is read from [" + part + u"]", caller);
}

// Leaves the file alone until there is something to put into it, which is after all parts have their places and
// their names have been checked. Only then can the documents be tried.
class LateOpeningZipWriter : public OPCZipWriter {
public:
    LateOpeningZipWriter(const OPCPackage& package, const DWFFile& file, int level)
        : OPCZipWriter(new DWFZipFileDescriptor(file, level)), m_package(package) {}

    using OPCZipWriter::write;
    void write(const DWFString& name, DWFInputStream* stream, int mode) override {
        // `exchange` returns the old value, so the first part alone gets in here. The documents
        // are tried before open(), which is the call that touches the file.
        if (!std::exchange(m_opened, true)) {
            requireReadable(m_package);
            open();
        }
        OPCZipWriter::write(name, stream, mode);
    }

private:
    const OPCPackage& m_package;
    bool m_opened = false;
};

bool readsFrom(const DWFResource& resource, const DWFFile& file) {
    // An attached stream decides alone, because it replaces the stored bytes: a resource that came
    // from the target file but was given new bytes does not stand in the way.
    if (const DWFInputStream* stream = resource.attachedStream()) return stream->readsFrom(file);
    return resource.packageReader() && resource.packageReader()->readsFrom(file);
}

}  // namespace

class DWFXPackageWriter::DWFXUndeclaredResourceReceiver : public UndeclaredResource::Receiver {
public:
    DWFXUndeclaredResourceReceiver(OPCZipWriter& archive, const DWFFile& file) : m_archive(archive), m_file(file) {}

    void notify(const DWFString& name, DWFInputStream* stream, int mode) override {
        if (!stream || name.empty()) return;
        if (stream->readsFrom(m_file)) refuseToOverwrite(name);
        m_archive.write(name, stream, mode);
    }

private:
    OPCZipWriter& m_archive;
    const DWFFile& m_file;
};

class DWFXPackageWriter::DWFXUndeclaredContentTypeReceiver : public UndeclaredContentType::Receiver {
public:
    explicit DWFXUndeclaredContentTypeReceiver(OPCPackage& package) : m_package(package) {}

    void notify(const DWFString& extension, const DWFString& contentType) override {
        if (!extension.empty() && !contentType.empty()) m_package.contentTypes().addDefault(extension, contentType);
    }

private:
    OPCPackage& m_package;
};

// Its relationships last only as long as the receiver, which holds their targets.
class DWFXPackageWriter::DWFXUndeclaredPackageRelationshipsReceiver : public UndeclaredPackageRelationships::Receiver {
public:
    explicit DWFXUndeclaredPackageRelationshipsReceiver(OPCPackage& package) : m_package(package) {}

    void notify(OPCRelationship* relationship) override {
        if (!relationship) return;
        const DWFString target = relationship->targetURI();
        // The last slash splits the target; a backslash counts only when there is no slash.
        // "/a/b.xml" gives the path "/a" and the name "b.xml", and "a\b.xml" gives "a" and
        // "b.xml". A target without either is left out.
        const int slash = target.findLast(u'/');
        const int separator = slash >= 0 ? slash : target.findLast(u'\\');
        if (separator < 0) return;

        OPCPart& placeholder = m_placeholders.emplace_back();
        placeholder.setPath(target.view().substr(0, separator));
        placeholder.setName(target.view().substr(separator + 1));
        m_package.addRelationship(&placeholder, relationship->type())->setId(relationship->id());
    }

private:
    OPCPackage& m_package;
    // A list, because the package is given pointers to its elements, and a growing vector would
    // move them.
    std::list<OPCPart> m_placeholders;
};

DWFXPackageWriter::DWFXPackageWriter(const DWFFile& file, DWFString password,
                                     DWFXFormatVersionProvider* versionProvider, bool optionFlag)
    : DWFPackageWriter(file), m_password(std::move(password)), m_versionProvider(versionProvider) {
    // The base class gets the flag inverted: the default, true, arrives there as false.
    DWFPackageWriter::setOptionFlag(!optionFlag);
}

// Defaulted here because the header only declares the property classes, and a unique_ptr needs the
// complete type to delete its object.
DWFXPackageWriter::~DWFXPackageWriter() = default;

void DWFXPackageWriter::addSection(DWFSection* section, DWFInterface* interface) {
    if (!section) throw DWFInvalidArgumentException(u"No section provided");
    if (m_password.empty()) return DWFPackageWriter::addSection(section, interface);

    // Held here so that the interface is deleted if reading the descriptor throws, before the base
    // class has taken it over.
    std::unique_ptr<DWFInterface> given(interface);
    readStoredDescriptor(*section);
    DWFPackageWriter::addSection(new DWFXProtectedSection(section), given.release());
}

void DWFXPackageWriter::addGlobalSection(DWFGlobalSection* section) {
    if (!section) throw DWFInvalidArgumentException(u"No section provided");
    DWFPackageWriter::addGlobalSection(section);
}

void DWFXPackageWriter::write(const DWFString& sourceProductVendor, const DWFString& sourceProductName,
                              const DWFString& sourceProductVersion, const DWFString& dwfProductVendor,
                              const DWFString& dwfProductVersion, int compressionLevel) {
    if (!m_manifest) throw DWFNullPointerException(u"Cannot write package - no manifest exists");
    if (compressionLevel < DWFZipFileDescriptor::eZip || compressionLevel > DWFZipFileDescriptor::eZipSmallest)
        throw DWFInvalidArgumentException(u"The compression level must lie between -1 and 9");
    // Set after the arguments have passed, so a call with level 12 can be repeated with 9. A later
    // failure, even a missing interface, uses the writer up.
    if (std::exchange(m_written, true)) throw DWFIllegalStateException(u"A package writer writes only once");
    requireWatchedSections();
    if (!m_manifest->getInterfaces()->valid())
        throw DWFDoesNotExistException(u"There must be at least one document interface");

    // Chosen while m_proxy still holds the section. `ownedProxy` is declared before the tree and
    // so outlives it, as it must, because the tree is given the proxy.
    DWFSection* proxy = proxyToWrite();
    const std::unique_ptr<DWFSection> ownedProxy = m_proxy.release();

    std::vector<DWFSection*> sections;
    for (const auto* list : {&m_globalSections, &m_sections})
        for (DWFSection* section : *list) sections.push_back(&DWFXProtectedSection::Unwrap(*section));
    // Copied before the proxy joins: its streams and bytes are checked like the others, but its
    // content definitions are not.
    const std::vector<DWFSection*> listed = sections;
    if (proxy) sections.push_back(&DWFXProtectedSection::Unwrap(*proxy));

    requirePresentations(sections);
    requireOwnStreams(sections);
    DWFUUID ids;
    // Missing object ids are filled in before the check for duplicates, in which two empty ids
    // would clash.
    for (DWFSection* section : sections) prepareSection(*section, ids);
    requireDistinctDefinitions(listed);
    // Merging has to come before requireContents(), which looks in the manifest for the content of
    // each definition.
    if (m_mergePending) _mergeContents();
    requireContents(*m_manifest, listed);
    requireBytes(sections);
    _preparePackageProperties(sourceProductVendor, sourceProductName, sourceProductVersion, dwfProductVendor,
                              dwfProductVersion);

    DWFXPartTree tree(*m_manifest, m_password);
    addDocumentParts(tree);
    addSections(tree, proxy);
    writeArchive(tree.package(), compressionLevel);
}

void DWFXPackageWriter::prepareSection(DWFSection& section, DWFUUID& ids) const {
    const DWFSection::tPublishOptions options = section.publishOptions();
    if (!options.bWriteDescriptor)
        throw DWFUnexpectedException(u"A section cannot be written without its descriptor [" + section.name() + u"]");
    if (!options.bResourcesInManifest)
        throw DWFUnexpectedException(u"A section cannot be written without its resources in the manifest [" +
                                     section.name() + u"]");

    // An id set in this loop files the resource anew in the indexes of the section. The loop
    // therefore walks the list in order of addition, not an iterator over those indexes, which
    // must not change meanwhile.
    for (DWFResource* resource : section.resources()) {
        if (resource->role() == DWFXML::Role::Descriptor) continue;
        if (readsFrom(*resource, m_file)) refuseToOverwrite(nameInMessages(section, *resource));
        // Relationships and content mappings find their resources by id.
        if (resource->objectID().empty()) resource->setObjectID(ids.next(true));
    }
}

void DWFXPackageWriter::addDocumentParts(DWFXPartTree& tree) {
    DWFXDWFDocument& document = tree.document();
    if (m_coreProperties) tree.package().setCoreProperties(m_coreProperties.release(), true);
    auto* properties = m_dwfProperties.release();
    DWFCore::adopt(properties, [&] { document.setDWFProperties(properties, true); });
    if (m_customProperties) document.setCustomProperties(m_customProperties.release(), true);

    if (DWFContentManager* manager = m_manifest->getContentManager()) {
        for (DWFContent* content : manager->getContents()) {
            // The stored href is needed for loading, and is no file name in this package.
            content->loadWhole();
            content->setHRef({});
            document.addContentPart(new DWFXContentPart(content), true);
        }
    }

    DWFPackageContentPresentations& presentations = handPresentationsToManifest();
    if (presentations.presentationCount() > 0) {
        presentations.setHRef(DWFPackageContentPresentations::makeHRef(DWFUUID().uuid(false)));
        document.setDocumentPresentationsPart(new DWFXDocumentPresentationsPart(&presentations), true);
    }
}

void DWFXPackageWriter::addSections(DWFXPartTree& tree, DWFSection* proxy) const {
    for (DWFSection* section : m_globalSections) tree.addGlobalSection(*section);
    // The proxy comes right before or right after the ordinary sections; the global ones precede
    // it either way.
    if (proxy && m_proxyFirst) tree._addSectionParts(*proxy);
    for (DWFSection* section : m_sections) tree.addOrdinarySection(*section);
    if (proxy && !m_proxyFirst) tree._addSectionParts(*proxy);

    // Relationships wait until the sections have their parts, so that one may lead to a part of a
    // section added later.
    if (proxy) tree._addSectionRelationships(*proxy);
    for (DWFSection* section : m_globalSections) tree._addSectionRelationships(*section);
    for (DWFSection* section : m_sections) tree._addSectionRelationships(*section);
}

void DWFXPackageWriter::writeArchive(DWFXPackage& package, int compressionLevel) const {
    // Must outlive serialize(), as the relationships of the package point to the placeholders in
    // it. Both this provider and the next are asked before serialize(), so that what they add is
    // written with the package.
    DWFXUndeclaredPackageRelationshipsReceiver relationships(package);
    if (m_relationshipsProvider) m_relationshipsProvider->provide(relationships);
    DWFXUndeclaredContentTypeReceiver contentTypes(package);
    if (m_contentTypeProvider) m_contentTypeProvider->provide(contentTypes);

    LateOpeningZipWriter archive(package, m_file, compressionLevel);
    package.serialize(archive);
    DWFXUndeclaredResourceReceiver resources(archive, m_file);
    if (m_resourceProvider) m_resourceProvider->provide(resources);
    // Closed by hand, so that a failure to finish the archive can reach the caller as an
    // exception, which a destructor could not well throw.
    archive.close();
}

}  // namespace DWFPackaging

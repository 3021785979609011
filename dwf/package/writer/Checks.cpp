/*
 * Tries out, before anything is written, whether the sections and then the finished package can be
 * stored without loss. The checks on sections read instance documents against their contents, open
 * the bytes of resources and look up the parts that markup names; the last check parses the
 * documents of the package itself. openBytes() puts a buffer in place of an attached stream, so
 * that the writer can still read it. requireOwnStreams() therefore has to run before the checks
 * that read: once buffers are in place, a shared stream no longer shows.
 */
#include "dwf/package/writer/Checks.h"

#include <map>
#include <set>

#include "dwf/dwfx/DWFSection.h"
#include "dwf/dwfx/FixedPage.h"
#include "dwf/dwfx/reader/FixedPageResourceExtractor.h"
#include "dwf/opc/Package.h"
#include "dwf/package/DocumentResources.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"

namespace DWFPackaging {

namespace {

namespace Role = DWFXML::Role;

[[noreturn]] void refuse(const DWFString& problem, const DWFString& part) {
    throw DWFUnexpectedException(problem + u" [" + part + u"]", "DWFPackaging::DWFXPackageWriter::write");
}

// Whatever goes wrong in `check` is told with the name of the part.
template <class Check>
void checking(const DWFString& part, Check&& check) {
    try {
        check();
    } catch (const DWFMemoryException&) {
        // This handler must stay ahead of the general one, which would turn a shortage of memory
        // into a fault of the part.
        throw;
    } catch (const DWFException& failure) {
        refuse(failure.message(), part);
    }
}

void requireWellFormed(DWFInputStream& document) {
    struct Ignoring : DWFXMLCallback {
        void notifyStartElement(const char*, const char**) override {}
    } callback;
    parseInto(callback, document);
}

// Leaves an attached stream attached.
std::unique_ptr<DWFInputStream> openBytes(DWFResource& resource) {
    if (resource.attachedStream()) {
        // Reading uses the stream up, so the resource gets a buffer over the same bytes instead.
        // The two buffers share one string but are separate streams: what the caller reads from
        // his does not move the one left behind.
        const auto bytes = std::make_shared<const std::string>(readAll(*resource.getInputStream()));
        resource.setInputStream(new DWFBufferInputStream(bytes));
        return std::make_unique<DWFBufferInputStream>(bytes);
    }
    std::unique_ptr<DWFInputStream> bytes = resource.getInputStream();
    // Behind a spent stream a package may still have the bytes that it was to replace.
    if (!bytes || resource.isStreamSpent()) throw DWFDoesNotExistException(u"The resource has no bytes");
    return bytes;
}

// One content of the package, as the reader of instance documents that keeps nothing.
class InstanceChecker : public DWFContentResourceReader {
public:
    explicit InstanceChecker(DWFContent& content) : m_content(content) {
        content.loadWhole();
        m_renderables = content.renderableIDs();
    }

    void check(DWFResource& resource) {
        // bind() has to come before openBytes(), so that the bytes are taken after the instances
        // were refreshed or the resource was moved to this content. parseResource() then hands
        // what it reads to provideInstance(), which does the comparing.
        bind(resource);
        parseResource(resource.objectID(), *openBytes(resource));
    }

    DWFInstance* provideInstance(DWFInstance* instance, const DWFString& renderableID, const DWFString&) override {
        // The instance is owned from here on and deleted on both ways out, the refusal included.
        // Its share of the budget ends with a local, so dropped instances do not add up over a
        // long document.
        const std::unique_ptr<DWFInstance> dropped(instance);
        BudgetShare returned;  // what is dropped takes nothing
        budgetShare().handOver(returned);
        if (!m_renderables.contains(renderableID))
            throw DWFUnexpectedException(u"The content lacks the renderable element \"" + renderableID + u"\"");
        return nullptr;
    }

private:
    void bind(DWFResource& resource) {
        auto* const bound = dynamic_cast<DWFSectionContentResource*>(&resource);
        if (!bound) return refreshInstances(resource, m_content);
        // Another object with the same id means two contents that cannot be told apart, so it is
        // refused. A different id is no conflict: a resource bound to content "A" whose first id
        // names "B" is simply moved to "B".
        if (bound->content() && bound->content() != &m_content && bound->content()->id() == m_content.id())
            refuseSecondContent(m_content.id());
        // Its mapping may name a content that its section could not find at the time.
        bound->moveTo(m_content);
    }

    DWFContent& m_content;
    std::set<DWFString> m_renderables;
};

// By the ids that the contents have now, which are those that are written.
using Contents = std::map<DWFString, InstanceChecker>;

Contents contentsOf(const DWFManifest& manifest) {
    Contents contents;
    if (!manifest.getContentManager()) return contents;
    for (DWFContent* content : manifest.getContentManager()->getContents()) {
        // Tested by hand because try_emplace() would keep the first content and pass over the
        // second in silence.
        if (contents.contains(content->id())) refuseSecondContent(content->id());
        checking(content->getHRef(), [&] { contents.try_emplace(content->id(), *content); });
    }
    return contents;
}

void checkDefinition(DWFResource& resource, Contents& contents) {
    const DWFString id = resource.contentIDs().empty() ? DWFString() : resource.contentIDs().front();
    const auto content = contents.find(id);
    if (content == contents.end())
        throw DWFUnexpectedException(u"The content \"" + id + u"\" is not in the package; see requestContentMerge()");
    content->second.check(resource);
}

// A document out of a package names parts of that. In the copy it would miss those that the section lacks.
class NamedPartsChecker : public DWFXMLCallback {
public:
    NamedPartsChecker(const DWFSection& section, const DWFResource& document)
        : m_section(section), m_document(document), m_folder(OPCPartName::folderOf(document.href())) {}

    void notifyStartElement(const char*, const char** attributes) override {
        // A value goes into m_checked before it is checked, so markup that repeats it in many
        // elements costs one check. The transparent comparison finds a repeated value without
        // building a string.
        for (const auto [name, value] : XMLAttributes(attributes))
            if (namesPart(name) && !m_checked.contains(std::string_view(value))) check(*m_checked.insert(value).first);
    }

private:
    void check(const DWFString& name) {
        std::u16string_view quoted = name;
        if (findNamedPart(m_section, m_document, quoted) || isPublished(name)) return;
        // wasGivenUp() compares exactly, so the name is first brought to the spelling that the
        // section knows: with "/a/p.png" removed, markup that says "/A/P.PNG" yields "/a/p.png".
        const DWFString part = m_section.spellingOf(OPCPartName::resolve(name, m_folder));
        // An image with a colour profile is named by an expression, which is written as it stands.
        const bool isFarExpression = name.startsWith(u"{") && name.findFirst(u'/') >= 0;
        // An expression is not resolved, so one with a slash that nothing matched is refused
        // outright. A plain name is refused only if it resolves to an absolute part name, the
        // source has that part and it does not count as removed.
        if (isFarExpression || (part.startsWith(u"/") && !isMissing(part) && !isRemoved(part)))
            throw DWFUnexpectedException(u"The markup names a part that the section lacks, \"" + name + u"\"");
    }

    // A caller may have given the name to a part of his own.
    bool isPublished(const DWFString& name) const {
        return std::ranges::any_of(m_section.resources(),
                                   [&](const DWFResource* other) { return other->publishedName() == name; });
    }

    // What the source lacks too is no loss. A name with an escape or a fragment may still lead to something there.
    bool isMissing(const DWFString& part) const {
        // A name beside the document is looked up as it stands, even with "%" or "#" in it.
        // Elsewhere such a name counts as present without a look, so it is refused unless the part
        // was removed.
        const bool isBeside = OPCPartName::folderOf(part) == m_folder;
        if (!isBeside && part.view().find_first_of(u"%#") != part.view().npos) return false;
        try {
            return !m_document.packageReader()->extract(part);
        } catch (const DWFDoesNotExistException&) {
            return true;
        }
    }

    // A caller may remove a picture from a page, but must not get another one in its place.
    bool isRemoved(const DWFString& part) const {
        // With "/a/1.png" removed and "/b/1.png" still held, the same file name stands for another
        // picture, so the removal does not excuse the reference.
        const std::u16string_view file = OPCPartName::fileName(part);
        return m_section.wasGivenUp(part) && std::ranges::none_of(m_section.resources(), [&](const DWFResource* other) {
                   return OPCPartName::fileName(other->href()) == file;
               });
    }

    const DWFSection& m_section;
    const DWFResource& m_document;
    const DWFString m_folder;
    std::set<std::string, std::less<>> m_checked;
};

void checkNamedParts(const DWFSection& section, const DWFResource& resource, DWFInputStream& bytes) {
    if (!mayNameParts(resource)) return;
    NamedPartsChecker checker(section, resource);
    try {
        parseNamingParts(checker, resource, readAll(bytes));
    } catch (const DWFIOException&) {
        // A broken one is copied as it is.
    }
}

void checkBytes(const DWFSection& section, DWFResource& resource) {
    // Opening is a test in itself, for it throws when there is nothing to read.
    const std::unique_ptr<DWFInputStream> bytes = openBytes(resource);
    checkNamedParts(section, resource, *bytes);
    const auto* const presentations = dynamic_cast<DWFContentPresentationResource*>(&resource);
    if (presentations && presentations->hasHeldPresentations()) requireWellFormed(*bytes);
}

// Pages go on naming such a font as they did, so two of one name must be the same.
void checkKeyedFonts(const DWFSection& section) {
    std::map<DWFString, DWFResource*> fonts;
    for (DWFResource* font : section.resources()) {
        if (!isKeyedByName(*font)) continue;
        const DWFString name = OPCPartName::fileName(font->href());
        // `first` is this font when the name is new, and otherwise the earliest one of that name.
        // Of "/a/K.odttf" and "/b/K.odttf", the second is compared with the first byte by byte.
        DWFResource* const first = fonts.try_emplace(name, font).first->second;
        checking(nameInMessages(section, *font), [&] {
            const bool isRenamed = font->publishedHRef().empty() && !font->publishedName().empty();
            if (isRenamed && font->publishedName() != name)
                throw DWFUnexpectedException(u"The name of an obfuscated font is its key, and must stay as it is");
            if (first != font && readAll(*openBytes(*first)) != readAll(*openBytes(*font)))
                throw DWFUnexpectedException(u"Two obfuscated fonts have the same name");
        });
    }
}

}  // namespace

DWFString nameInMessages(const DWFSection& section) { return section.name() + u" \"" + section.title() + u"\""; }

DWFString nameInMessages(const DWFSection& section, const DWFResource& resource) {
    const DWFString& name = resource.title().empty() ? resource.href() : resource.title();
    return nameInMessages(section) + u", " + resource.role() + u" \"" + name + u"\"";
}

void refuseSecondContent(const DWFString& id) { refuse(u"Two contents have the same id", id); }

void requireOwnStreams(std::span<DWFSection* const> sections) {
    std::map<const DWFInputStream*, const DWFResource*> owners;
    std::set<const void*> cursors;
    DWFString culprit;
    for (DWFSection* section : sections) {
        for (DWFResource* resource : section->resources()) {
            const DWFInputStream* const stream = resource->attachedStream();
            if (!stream) continue;
            // Only noted, not thrown yet: the loop has to go on until each shared stream is left
            // with one owner, or two resources would delete it. With several culprits the last is
            // named.
            if (!cursors.insert(stream->cursor()).second) culprit = nameInMessages(*section, *resource);
            // A resource that is listed twice is its own first owner and keeps its stream. Another
            // one gives up the pointer through the base class, without deleting the stream.
            if (owners.try_emplace(stream, resource).first->second != resource)
                (void)resource->DWFResource::getInputStream().release();
        }
    }
    if (!culprit.empty()) refuse(u"Two parts share a stream, which can be read only once", culprit);
}

void requirePresentations(std::span<DWFSection* const> sections) {
    for (const DWFSection* section : sections) {
        const auto* const presentations =
            section->packageReader() ? section->packageReader()->getManifest()->getContentPresentations() : nullptr;
        if (presentations && presentations->isTooLarge())
            refuse(u"The presentations of its package were too large to be read", nameInMessages(*section));
    }
}

void requireDistinctDefinitions(std::span<DWFSection* const> sections) {
    // One set serves the whole package, so ids must differ between sections too.
    std::set<DWFString> ids;
    for (DWFSection* section : sections)
        for (const DWFResource* resource : section->findResourcesByRole(Role::ContentDefinition))
            if (!ids.insert(resource->objectID()).second)
                refuse(u"Two content definitions have the same object id", nameInMessages(*section, *resource));
}

void requireContents(const DWFManifest& manifest, std::span<DWFSection* const> sections) {
    Contents contents = contentsOf(manifest);
    for (DWFSection* section : sections)
        for (DWFResource* resource : section->findResourcesByRole(Role::ContentDefinition))
            checking(nameInMessages(*section, *resource), [&] { checkDefinition(*resource, contents); });
}

void requireBytes(std::span<DWFSection* const> sections) {
    for (DWFSection* section : sections) {
        checkKeyedFonts(*section);
        // A resource with an attached stream and no names to check is passed over: its stream is
        // there, and openBytes() would hold all of it in memory.
        for (DWFResource* resource : section->resources())
            if (resource->role() != Role::Descriptor && (!resource->attachedStream() || mayNameParts(*resource)))
                checking(nameInMessages(*section, *resource), [&] { checkBytes(*section, *resource); });
    }
}

void requireReadable(const OPCPackage& package) {
    for (OPCPart* part : package.parts()) {
        const auto* const descriptor = dynamic_cast<DWFXDWFSection*>(part);
        checking(descriptor ? nameInMessages(*descriptor->section()) : part->name(), [&] {
            if (dynamic_cast<OPCXMLPart*>(part) && !dynamic_cast<DWFXFixedPage*>(part))
                requireWellFormed(*part->getInputStream());
            if (part->relationshipCount() > 0) requireWellFormed(*part->getRelationshipsInputStream());
        });
    }
}

}  // namespace DWFPackaging

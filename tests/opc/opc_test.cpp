/*
 * Builds packages from small parts held in memory, and checks how the parts are named, owned,
 * linked and typed, and how they are written and read. Parts go into containers or a package,
 * which passes them on in a fixed order to a recording writer or to a zip archive, where names and
 * bytes are compared. Relationships tie a source to a target that may be destroyed first, so many
 * tests watch what remains when one side goes. Names are checked for conflicts as well, both in
 * the package and in the zip writer.
 */
#include <gmock/gmock.h>

#include "dwf/opc/Package.h"
#include "dwf/opc/limits.h"
#include "tests/opc/parts.h"
#include "tests/support/scratch.h"

namespace {

using namespace DWFCore;
using namespace DWFPackaging;
using namespace testing_support;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::StartsWith;

// A part whose content follows from its name, so that bytes can be traced back to it. The
// destructor reports through the flag, which must therefore outlive the part.
struct NamedPart : OPCPart {
    NamedPart(const DWFString& path, const DWFString& name, bool* deleted = nullptr) : deleted(deleted) {
        setPath(path);
        setName(name);
        setInputStream(newStream("bytes of " + name.utf8()), 0, true);
    }
    ~NamedPart() override {
        if (deleted) *deleted = true;
    }
    bool* deleted;
};

// Keeps the order of the container, which the tests rely on.
Texts urisOf(const OPCPartContainer& container) {
    Texts uris;
    for (const OPCPart* part : container.parts()) uris.push_back(part->uri().utf8());
    return uris;
}

TEST(OPCPart, JoinsPathAndName) {
    // The relationships of a part lie in a folder _rels beside it. Folders within the name count
    // too, so a/x.xml in /dwf/ leads to /dwf/a/_rels. An empty path gives a part without a leading
    // slash, while its relationships still have one.
    const struct {
        const char *path, *name, *uri, *relationships;
    } cases[] = {
        {"/", "x.xml", "/x.xml", "/_rels/x.xml.rels"},
        {"/dwf", "x.xml", "/dwf/x.xml", "/dwf/_rels/x.xml.rels"},
        {"/dwf/", "a/x.xml", "/dwf/a/x.xml", "/dwf/a/_rels/x.xml.rels"},
        {"", "x.xml", "x.xml", "/_rels/x.xml.rels"},
    };
    for (const auto& c : cases) {
        const NamedPart part(c.path, c.name);
        EXPECT_EQ(part.uri().utf8(), c.uri);
        EXPECT_EQ(part.relationshipUri().utf8(), c.relationships);
    }
}

TEST(OPCPart, RefusesNamesThatLeaveItsFolderAndNeedsOne) {
    OPCPart part;
    part.setPath(u"/a");
    // A path alone makes no address, so asking for one before the name is set throws.
    EXPECT_THROW(part.uri(), DWFUnexpectedException);
    part.setName(u"kept");
    for (const char16_t* name : {u"/a.xml", u"../a.xml"})
        EXPECT_EQ(failureOf([&] { part.setName(name); }),
                  "DWFUnexpectedException: A part name cannot start with '/' or '..'");
    // The name is checked before it is stored, so a refusal leaves the old one in place.
    EXPECT_EQ(part.name(), u"kept");
}

TEST(OPCPart, XMLOfAnySizeOutlivesItsPart) {
    struct Filler : OPCXMLPart {
        void serializeXML(DWFXMLSerializer& serializer) override {
            DWFBufferInputStream content(std::string(size, 'x'));
            serializer.startElement("a");
            serializer.insertXMLStream(&content);
            serializer.endElement();
        }
        size_t size = 0;
    };
    // One size is well below the limit for keeping XML in memory and the other just above it, so
    // both ways of storing it are taken.
    for (const size_t size : {size_t(10), DWFPackaging::limits::kXMLPartMemoryBytes + 10}) {
        auto part = std::make_unique<Filler>();
        part->size = size;
        const auto stream = part->getInputStream();
        // The stream is read only after its part is gone, so it may not refer to anything that the
        // part owned.
        part.reset();
        EXPECT_TRUE(bytesOf(stream) == "<a>" + std::string(size, 'x') + "</a>");
    }
}

TEST(OPCPartContainer, KeepsOrderAndDeletesOnlyWhatItOwns) {
    bool ownedDeleted = false, observedDeleted = false;
    NamedPart observed(u"/", u"observed", &observedDeleted), stranger(u"/", u"stranger");
    {
        OPCPartContainer container;
        auto* owned = new NamedPart(u"/", u"owned", &ownedDeleted);
        container.addPart(owned, true);
        // Adding a part again must neither list it twice nor delete it twice when the container
        // goes.
        container.addPart(owned, true);
        // The stranger is not in the container, so there is no place to insert at. The call fails
        // and takes no ownership, although it was offered.
        EXPECT_FALSE(container.insertPart(&observed, &stranger, true));
        EXPECT_EQ(observed.owner(), nullptr);
        // The second argument is the part to insert behind, and null means the front. That is how
        // the order below comes about.
        EXPECT_TRUE(container.insertPart(&observed, nullptr, false));
        {
            // This part is destroyed while the container still lists it. It must take itself out,
            // or the container would be left with a dangling pointer.
            NamedPart shortLived(u"/", u"short");
            EXPECT_TRUE(container.insertPart(&shortLived, &observed, false));
            EXPECT_EQ(urisOf(container), (Texts{"/observed", "/short", "/owned"}));
        }
        EXPECT_EQ(container.findPart(u"/short"), nullptr);
        EXPECT_EQ(container.findPart(u"/owned"), owned);
        EXPECT_TRUE(container.removePart(&observed, true));
        EXPECT_FALSE(container.removePart(&observed, true));
    }
    EXPECT_TRUE(ownedDeleted);
    EXPECT_FALSE(observedDeleted);
}

TEST(OPCRelationships, AreWrittenWithLastingIdsAndReadBack) {
    NamedPart a(u"/", u"a&b"), b(u"/x", u"b");
    OPCRelationshipContainer written;
    written.addRelationship(&a, u"t/one");
    // The given id replaces the generated one, which would be an underscore and 36 characters.
    written.addRelationship(&b, u"t/two", OPCRelationship::eExternal)->setId(u"mine");

    const std::string xml = bodyOf(written.getInputStream());
    EXPECT_THAT(xml,
                MatchesRegex(R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)"
                             R"(<Relationship Target="/a&amp;b" Id="_[0-9A-F-]{36}" Type="t/one"/>)"
                             R"(<Relationship Target="/x/b" TargetMode="External" Id="mine" Type="t/two"/>)"
                             R"(</Relationships>)"));
    // Writing again must not generate new ids, since others may refer to the first ones.
    EXPECT_EQ(bodyOf(written.getInputStream()), xml);

    OPCRelationshipContainer read;
    read.loadRelationships(written.getInputStream().get());
    EXPECT_EQ(bodyOf(read.getInputStream()), xml);
    EXPECT_EQ(read.relationshipsByTargetURI(u"/x/b")->get()->type(), u"t/two");
    // Types are compared with regard to case.
    EXPECT_EQ(read.relationshipsByType(u"t/One"), nullptr);
    // Loading the same relationships again is refused as a whole, and the two that are there stay
    // as they were.
    EXPECT_THROW(read.loadRelationships(written.getInputStream().get()), DWFUnexpectedException);
    EXPECT_EQ(read.relationshipCount(), 2u);
}

TEST(OPCRelationships, GoWithTheirTarget) {
    NamedPart source(u"/", u"source"), kept(u"/", u"kept");
    auto dying = std::make_unique<NamedPart>(u"/", u"dying");
    OPCRelationship* first = source.addRelationship(dying.get(), u"one");
    source.addRelationship(&kept, u"two");
    source.addRelationship(dying.get(), u"three");

    OPCRelationship stranger;
    // A relationship that belongs to no source is not found here, and nothing is deleted.
    EXPECT_FALSE(source.deleteRelationship(&stranger));
    EXPECT_TRUE(source.deleteRelationship(first));
    // The first relationship was deleted by hand, so the third one is left to go with its target.
    dying.reset();
    EXPECT_EQ(linksOf(source), Texts{"two /kept"});
    EXPECT_TRUE(source.deleteRelationshipsByTarget(&kept));
    EXPECT_FALSE(source.deleteRelationshipsByTarget(&kept));
    // With the last relationship gone the source gives null, not an empty iterator, so callers
    // must check before they use it.
    EXPECT_EQ(source.relationships(), nullptr);

    EXPECT_THROW(source.deleteRelationshipsByTarget(nullptr), DWFInvalidArgumentException);
    EXPECT_THROW(source.addRelationship(nullptr, u"type"), DWFInvalidArgumentException);
    EXPECT_THROW(source.addRelationship(&kept, {}), DWFInvalidArgumentException);
}

TEST(OPCContentTypes, EveryPartGetsItsOwnType) {
    OPCContentTypes types;
    // The first type seen for an extension becomes its default, and a part that differs from it,
    // such as /b.png, gets an override. The dot in /d.e/f belongs to the folder, and /g. has
    // nothing behind its dot, so neither can have a default.
    const std::pair<const char*, const char*> parts[] = {
        {"/a.png", "image/png"},  {"/b.png", "image/jpeg"}, {"/c.PNG", "image/png"},
        {"/d.e/f", "text/plain"}, {"/g.", "text/xml"},      {"/h.jpeg", "image/jpeg"},
    };
    for (const auto& [name, type] : parts) types.addPart(name, type);
    for (const auto& [name, type] : parts) EXPECT_EQ(types.contentTypeForPart(name).utf8(), type);

    // Repeating a default that is already there succeeds, whereas an override for a part that has
    // one is refused.
    EXPECT_TRUE(types.addDefault(u"png", u"image/png"));
    EXPECT_FALSE(types.addOverride(u"/b.png", u"image/jpeg"));
    // Nothing is known about this extension, and the answer is an empty type, not an exception.
    EXPECT_TRUE(types.contentTypeForPart(u"/x.xps").empty());
    EXPECT_THAT(bodyOf(types.getInputStream()),
                StartsWith(R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)"
                           R"(<Default Extension="jpeg" ContentType="image/jpeg"/>)"
                           R"(<Default Extension="png" ContentType="image/png"/>)"
                           R"(<Override PartName="/b.png" ContentType="image/jpeg"/>)"));
}

TEST(OPCCoreProperties, AreWrittenByGroupAndReadBehindAnyPrefix) {
    OPCCoreProperties written;
    // The year is not looked at: 2007 has no 29 February, but the date is accepted and written.
    written.setModified(2007, 2, 29);
    written.setTitle(u"Grüße <1>");
    written.setTitle(u"second");
    written.setKeywords(u"k");
    written.setCategory(u"c");
    const std::string xml = bodyOf(written.getInputStream());
    // The properties come out by group and not in the order in which they were set: first the core
    // ones, then the title, then the date.
    EXPECT_THAT(xml, MatchesRegex("<coreProperties xmlns=\"[^\"]*/core-properties\" xmlns:dc=\"[^\"]*\" "
                                  "xmlns:dcterms=\"[^\"]*\" xmlns:xsi=\"[^\"]*\">"
                                  "<category>c</category><keywords>k</keywords><dc:title>.*</dc:title>"
                                  "<dcterms:modified xsi:type=\"dcterms:W3CDTF\">2007-02-29T00:00:00</dcterms:modified>"
                                  "</coreProperties>"));

    OPCCoreProperties read;
    parseInto(read, xml);
    // Neither the outer element nor the stray text means anything to the reader, but it still
    // finds the properties inside. The revision is new and is taken, while the keywords were
    // already read and stay.
    parseInto(read, "<cp:x>stray<cp:revision>7</cp:revision><keywords>later</keywords></cp:x>");
    EXPECT_EQ(read.getTitle(), u"Grüße <1>");
    EXPECT_EQ(read.getModified(), u"2007-02-29T00:00:00");
    EXPECT_EQ(read.getKeywords(), u"k");
    EXPECT_EQ(read.getRevision(), u"7");
    EXPECT_EQ(read.getDublinCoreProperties()->get().first, u"title");
    // A group without any values is null.
    EXPECT_EQ(OPCCoreProperties().getCoreGroupProperties(), nullptr);
}

TEST(OPCCoreProperties, RefuseDaysThatNoYearHas) {
    // February may have 29 days, so only the 30th is refused there.
    const std::tuple<int, int, const char*> cases[] = {
        {13, 1, "month or day."}, {1, 0, "month or day."}, {2, 30, "day in February."}, {4, 31, "for day."}};
    OPCCoreProperties properties;
    for (const auto& [month, day, message] : cases)
        EXPECT_THAT(failureOf([&] { properties.setCreated(2007, month, day); }), HasSubstr(message));
    // A refused date leaves nothing behind, not even the parts of it that were valid.
    EXPECT_TRUE(properties.getCreated().empty());
}

TEST(OPCPackage, WritesEachPartBeforeItsRelationships) {
    OPCPackage package;
    auto *a = new NamedPart(u"/d", u"a"), *b = new NamedPart({}, u"b");
    package.addPart(a, true);
    package.addPart(b, true);
    a->addRelationship(b, u"type");
    package.setThumbnail(b);
    package.setThumbnail(a);
    // The second thumbnail has replaced the first, so there is one relationship for it and not
    // two. The core properties are linked without being asked for.
    EXPECT_EQ(linksOf(package), (Texts{"core-properties /CoreProperties.xml", "thumbnail /d/a"}));

    RecordingWriter writer;
    package.serialize(writer);
    // The relationships of the package and the content types come first, then the core properties.
    // Part b has no relationships, so no file is written for them.
    EXPECT_EQ(writer.names,
              (Texts{"_rels/.rels", "/[Content_Types].xml", "/CoreProperties.xml", "/d/a", "/d/_rels/a.rels", "b"}));
    EXPECT_EQ(writer.bytes[3], "bytes of a");

    // A part without a stream stops the writing, and the message names it.
    b->setInputStream(nullptr);
    EXPECT_EQ(failureOf([&] { package.serialize(writer); }), "DWFUnexpectedException: Error acquiring streams [b]");
}

TEST(OPCPackage, ReplacedCorePropertiesLeaveButHandOnTheirRelationships) {
    NamedPart target(u"/", u"target");
    // The package only borrows these properties, so they are declared before it and outlive it.
    OPCCoreProperties borrowed;
    OPCPackage package;
    package.coreProperties()->addRelationship(&target, u"type");
    package.setCoreProperties(&borrowed, false);
    package.setCoreProperties(&borrowed, false);
    package.setCoreProperties(new OPCCoreProperties, true);

    EXPECT_EQ(urisOf(package), (Texts{"/[Content_Types].xml", "/CoreProperties.xml"}));
    EXPECT_EQ(package.relationshipCount(), 1u);
    // The relationship was given to the first properties and has passed through the borrowed ones
    // to the last.
    EXPECT_EQ(linksOf(*package.coreProperties()), Texts{"type /target"});
    EXPECT_THROW(package.setCoreProperties(nullptr, true), DWFNullPointerException);
}

TEST(OPCPackage, RefusesUnsafeAndRepeatedNamesBeforeWritingAnything) {
    // The first ones climb out of their folder or use forms and characters that a part name may
    // not have. The last two clash with what the package writes itself: its core properties, which
    // differ only in case, and its own relationships.
    const std::pair<const char*, const char*> names[] = {
        {"/a/../..", "x"},   {"/a", "b/../../x"}, {"/a//", "x"},  {"//etc", "x"}, {"/a", "."},
        {"/a", "b\\x"},      {"/a", "x?y"},       {"/a", "x\ny"}, {"/a", "x/"},   {"/", "coreproperties.XML"},
        {"/_rels", ".rels"},
    };
    for (const auto& [path, name] : names) {
        // Each name gets a new package, as one bad part would make every later attempt fail too.
        OPCPackage package;
        package.addPart(new NamedPart(path, name), true);
        RecordingWriter writer;
        EXPECT_THROW(package.serialize(writer), DWFUnexpectedException) << path << " " << name;
        // All names are checked before the first part is written, so a refusal cannot leave half a
        // package behind.
        EXPECT_TRUE(writer.names.empty());
    }
}

TEST(OPCZip, ReadsWhatItWroteAndHandsTheArchiveToAStream) {
    const Scratch scratch;
    const DWFFile file((scratch / "p.zip").c_str());
    OPCPackage written;
    written.addPart(new NamedPart(u"/d", u"a"), true);
    OPCZipWriter writer(new DWFZipFileDescriptor(file, DWFZipFileDescriptor::eZip));
    writer.open();
    written.serialize(writer);
    DWFBufferInputStream more(std::string("more"));
    // This is d/a once more but for its case, and the writer refuses it as a repeated name.
    EXPECT_THROW(writer.write(u"/D/A", &more), DWFUnexpectedException);
    EXPECT_THROW(writer.write(u"../a", &more), DWFUnexpectedException);
    // The archive must be closed before another program can list it. The listing then shows that
    // the refused names left no entries, and that leading slashes are dropped.
    writer.close();
    EXPECT_EQ(runCommand("unzip -Z1 " + shellWord(file.name().utf8())).output,
              "_rels/.rels\n[Content_Types].xml\nCoreProperties.xml\nd/a\n");

    auto reader = std::make_unique<OPCZipFileReader>(new DWFZipFileDescriptor(file, DWFZipFileDescriptor::eUnzip));
    reader->open();
    OPCPackage read;
    read.readRelationships(reader.get());
    EXPECT_EQ(linksOf(read), Texts{"core-properties /CoreProperties.xml"});
    // Asking to hand over the archive has no effect when the entry is missing: the reader can
    // still be used for the next read.
    EXPECT_EQ(reader->read(u"d/missing", true), nullptr);

    // From here on the archive belongs to the stream. The reader can open nothing more, and
    // destroying it must not close the archive under the stream.
    const auto stream = reader->read(u"d/a", true);
    EXPECT_THROW(reader->read(u"d/a"), DWFIOException);
    reader.reset();
    EXPECT_EQ(bytesOf(stream), "bytes of a");

    // The mode of the descriptor must suit the class. Constructing the writer or reader is not
    // refused; it is open() that notices.
    EXPECT_THROW(OPCZipWriter(new DWFZipFileDescriptor(file, DWFZipFileDescriptor::eUnzip)).open(), DWFIOException);
    EXPECT_THROW(OPCZipFileReader(new DWFZipFileDescriptor(file, DWFZipFileDescriptor::eZip)).open(), DWFIOException);
}

}  // namespace

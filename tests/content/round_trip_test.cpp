// Everything that a package says beyond its lines, written into a DWFx package, read, edited and written again.

#include "dwf/package/DocumentResources.h"
#include "dwf/package/content/CoordinateSystem.h"
#include "dwf/package/content/ObjectDefinition.h"
#include "dwf/package/signature/Signature.h"
#include "tests/content/library.h"
#include "tests/content/presentations.h"
#include "tests/content/signatures.h"
#include "tests/dwfx/archive.h"

namespace DWFPackaging::test {
namespace {

using namespace testing_support;

// Both constants are in the form in which the writer gives them, so they serve as input and as
// expected output.
const std::string kObject = R"(<Object id="o"><Properties refs="s "/></Object>)";
const std::string kInstance = R"(<Instance id="1" object="o" nodes="7" children="2 "><Properties id="1">)"
                              R"(<Property name="b" value="2"/></Properties></Instance>)";

// Instance 1 has b=2 of its own and gets a=1 through its object, which refers to the shared set s.
// Its full properties are therefore "a=1 b=2".
std::string definitionDocument(const std::string& object, const std::string& instance) {
    return R"(<ObjectDefinition><Properties id="s"><Property name="a" value="1"/></Properties><Objects>)" + object +
           "</Objects><Instances>" + instance + "</Instances></ObjectDefinition>";
}

// The section takes ownership of the resource, so the returned pointer is valid as long as the
// section keeps it.
template <class Resource>
Resource* attach(DWFSection& section, Resource* resource, const std::string& bytes) {
    resource->setInputStream(new DWFBufferInputStream(bytes));
    section.addResource(resource, true);
    return resource;
}

template <class Resource = DWFResource>
Resource& resourceOf(DWFSection& section, const DWFString& role) {
    // Takes the first resource with the role, which must exist. A resource of another class makes
    // the cast throw, and the test fails there.
    return dynamic_cast<Resource&>(*section.findResourcesByRole(role)->get());
}

// A package that has been opened, with the descriptors of its sheet and its signatures read.
struct Opened {
    explicit Opened(const DWFFile& file) : reader(file) {
        for (DWFSection* section : manifest.getSections()) section->readDescriptor();
    }

    DWFSection& section(const DWFString& type) { return *manifest.findSectionsByType(type)->get(); }
    DWFSection& sheet() { return section(DWFXML::SectionType::EPlot); }
    DWFContent& content() { return *manifest.getContentManager()->getContent(); }
    DWFString instancesID() { return resourceOf(sheet(), Role::ContentDefinition).objectID(); }

    // The renderable and the node of each.
    std::string instances() {
        // Called for its effect: it reads the instances into the library, where they are filed
        // under the object id of this resource.
        sheet().getContentDefinition();
        std::string list;
        for (DWFInstance* instance : content().findInstancesByResourceID(instancesID()))
            list += instance->renderable()->id().utf8() + std::to_string(instance->node()) + " ";
        return list;
    }

    // Writes everything the opened package holds into a new file. The presentations are passed
    // with false because they still belong to the manifest.
    void writeTo(const DWFFile& file) {
        DWFXPackageWriter writer(file);
        writer.requestContentMerge(DWFPackageWriter::eGather);
        for (DWFSection* section : manifest.getSections()) writer.addSection(section);
        for (auto* presentation : manifest.getContentPresentations()->getPresentations())
            writer.addPresentation(presentation, false);
        write(writer);
        // Gathering lends the library to the writer. It has to be handed back before the writer
        // goes, or the opened package would be left without it.
        writer.restoreMergedContents();
    }

    // The reader has to stay above the manifest, because members are initialised in this order and
    // the manifest is obtained from the reader.
    DWFPackageReader reader;
    DWFManifest& manifest = *reader.getManifest();
};

class ContentRoundTrip : public testing::Test {
protected:
    void SetUp() override {
        DWFXPackageWriter writer(m_first);
        DWFSection* const sheet = newSheet(u"Plan");
        addContent(writer, *sheet);
        addPresentations(writer, *sheet);
        addDefinitions(*sheet);
        writer.addSection(sheet);

        auto* const signatures = new DWFSignatureSection(u"Signed", u"id", 2, {});
        DWFSignature signature;
        parse(signature, kSignature);
        // The signature is a local object, so the resource is given its text and does not depend
        // on it.
        attach(*signatures, new DWFSignatureResource, writtenWithPrefix(signature));
        writer.addSection(signatures);
        write(writer);
    }

    void addContent(DWFPackageWriter& writer, DWFSection& sheet) {
        DWFContent& content = *writer.getContentManager()->getContent();
        parse(static_cast<DWFContentReader&>(content), contentDocument(kHouse));
        content.addGroup(u"added");
        Library annex(
            R"(<Entities><Entity id="oak"/></Entities><Objects><Object id="annex" entityRef="oak"/></Objects>)");
        // The annex is gone when this method returns, while the writer uses the content later.
        // Whatever was merged must not depend on it by then.
        content.mergeContent(&annex.content, true);
        // Recorded after the added group and the merge, so that both count as part of what has to
        // survive.
        m_body = bodyOf(content);

        auto* const instances = new DWFSectionContentResource(&content);
        // The resource is made before the instances because its object id is the key under which
        // they are filed.
        sheet.addResource(instances, true);
        content.addInstance(instances->objectID(), content.findObject(u"leaf"), 1);
        content.addInstance(instances->objectID(), content.findFeature(u"lock"), 2);
    }

    void addPresentations(DWFPackageWriter& writer, DWFSection& sheet) {
        auto* const resource = new DWFContentPresentationResource(Role::ContentPresentation);
        sheet.addResource(resource, true);
        parse(*resource, kTour);
        // The same presentation goes into the sheet's resource, which owns it, and into the
        // package's own list, which observes it. It is thus written in two places, and both are
        // checked later.
        writer.addPresentation(resource->getPresentations()->get(), false);
    }

    void addDefinitions(DWFSection& sheet) {
        DWFObjectDefinition definition;
        parse(definition, definitionDocument(kObject, kInstance));
        // The document is put together from what the parsed object and instance write, so they
        // pass through the reader and the writer once before they reach the package.
        attach(
            sheet, new DWFResource({}, Role::ObjectDefinition, u"text/xml"),
            definitionDocument(written(*definition.findObject(u"o"), 0), written(*definition.findInstance(u"1"), 0)));

        // These numbers test precision: 1e-9 is very small, and a third has no finite decimal
        // form.
        auto* const system = new DWFCoordinateSystem(DWFCoordinateSystem::eMarkedUp, {0.1, -2, 1e-9},
                                                     {0, 1, 0, -1, 0, 0, 0, 0, 1.0 / 3}, u"site", {});
        system->addProperty(u"datum", u"sea");
        addPicture(sheet, 0, 0)->addCoordinateSystem(system);
        m_system = written(*system, 0);
    }

    void expectWhole(const DWFFile& file) {
        Unpacked(file).expectSound();
        Opened package(file);
        // Has to come first. With false as the second argument the call does not read anything, so
        // it gives null until instances() below has read the definition.
        EXPECT_EQ(package.sheet().getContentDefinition(nullptr, false), nullptr);
        EXPECT_EQ(package.instances(), "leaf1 lock2 ");
        EXPECT_EQ(bodyOf(package.content()), m_body);

        EXPECT_EQ(written(*package.manifest.getContentPresentations(), eSerializeDocument), kTour);
        package.sheet().readContentPresentations();
        EXPECT_EQ(written(resourceOf(package.sheet(), Role::ContentPresentation), eSerializeDocument), kTour);

        const auto definition = package.sheet().getObjectDefinition();
        EXPECT_EQ(values(definition->getInstanceProperties(u"1")->getProperties()), "a=1 b=2");
        EXPECT_EQ(written(*definition->findObject(u"o"), 0) + written(*definition->findInstance(u"1"), 0),
                  kObject + kInstance);

        auto& picture = dynamic_cast<DWFGraphicResource&>(*package.sheet().findResourcesByMIME(u"image/png")->get());
        // Ids that are made anew on reading or writing would differ, so they are taken out of both
        // sides.
        EXPECT_EQ(withoutNewIds(written(*picture.getCoordinateSystems()->get(), 0)), withoutNewIds(m_system));

        auto& signatures = dynamic_cast<DWFSignatureSection&>(package.section(DWFXML::SectionType::Signatures));
        EXPECT_EQ(writtenWithPrefix(*signatures.getSignature(&resourceOf(signatures, Role::Signature))), kSignature);

        // The size that the descriptor states must match the number of bytes that the package
        // really delivers.
        for (const DWFString role : {Role::ContentDefinition, Role::ContentPresentation}) {
            const DWFResource& resource = resourceOf(package.sheet(), role);
            EXPECT_EQ(resource.size(), drainStream(*package.reader.extract(resource.href())));
        }
    }

    // The directory has to be declared before the two files, whose paths are built from it.
    Scratch m_scratch;
    const DWFFile m_first = (m_scratch / "first.dwfx").c_str();
    const DWFFile m_second = (m_scratch / "second.dwfx").c_str();
    std::string m_body;
    std::string m_system;
};

TEST_F(ContentRoundTrip, LosesNothing) {
    // The first file is checked on its own, so that a failure on the second points to the reading
    // and rewriting in between.
    expectWhole(m_first);
    Opened package(m_first);
    package.writeTo(m_second);
    expectWhole(m_second);
    // After writing, the library must be back with the manifest it came from.
    EXPECT_EQ(package.content().contentManager(), package.manifest.getContentManager());
}

TEST_F(ContentRoundTrip, EditsReachTheInstancesWhetherOrNotTheyWereRead) {
    // Removing front also costs the instance of leaf, while removing back costs none. In the third
    // case the instance of lock goes and a second one of leaf is added, which must join the stored
    // one even if that has not been read yet.
    const std::pair<std::function<void(Opened&)>, const char*> cases[] = {
        {[](Opened& package) { package.content().removeObject(u"front"); }, "lock2 "},
        {[](Opened& package) { package.content().removeObject(u"back"); }, "leaf1 lock2 "},
        {[](Opened& package) {
             package.content().removeFeature(u"lock");
             package.content().addInstance(package.instancesID(), package.content().findObject(u"leaf"), 1);
         },
         "leaf1 leaf1 "},
    };
    for (const auto& [edit, expected] : cases) {
        for (const bool readFirst : {true, false}) {
            Opened package(m_first);
            package.content().load();
            if (readFirst) package.instances();
            edit(package);
            package.writeTo(m_second);
            EXPECT_EQ(Opened(m_second).instances(), expected) << readFirst;
        }
    }
}

TEST_F(ContentRoundTrip, ARemovedPresentationStaysRemoved) {
    Opened package(m_first);
    // The presentations are read twice, first through a reader that is destroyed at the end of its
    // statement. The second read must neither use that reader nor bring anything in double, as the
    // one removal below has to leave the resource empty.
    auto& resource = resourceOf<DWFContentPresentationResource>(package.sheet(), Role::ContentPresentation);
    package.sheet().readContentPresentations(std::make_unique<DWFContentPresentationReader>().get(), &resource);
    package.sheet().readContentPresentations();
    resource.removePresentation(resource.getPresentations()->get(), true);
    package.writeTo(m_second);

    Opened copy(m_second);
    // The resource has to be written from its present, empty state. Copying the bytes from the
    // first file would bring the presentation back.
    EXPECT_THAT(readAll(*resourceOf(copy.sheet(), Role::ContentPresentation).getInputStream()),
                testing::EndsWith(R"(<ContentPresentation version="1.0"/>)"));
}

TEST_F(ContentRoundTrip, TheLibraryOutlivesTheResourceThatOwnedIt) {
    Opened package(m_first);
    package.sheet().readDescriptor();
    // The descriptor has now been read a second time, and this must not double the instances.
    EXPECT_EQ(package.instances(), "leaf1 lock2 ");
    package.sheet().removeResource(resourceOf(package.sheet(), Role::ContentDefinition), true);
    // The resource through which the library was reached has been removed and deleted, but the
    // manifest still holds the library whole.
    EXPECT_EQ(bodyOf(package.content()), m_body);
}

TEST(PackagePresentations, NeverCostADrawingItsPages) {
    const std::string manifest = R"(<dwf:Manifest version="6.0"><dwf:Presentations href="p.xml"/><dwf:Sections>)"
                                 R"(<dwf:Section type="t" name="page"/></dwf:Sections></dwf:Manifest>)";
    // In turn: no document at all, broken markup, very deep nesting, an empty id, and a colour
    // outside a scene. Whatever becomes of the presentations, the package must open and show its
    // section.
    for (const std::string& document :
         {std::string(), std::string("<a><b"), repeated("<Node>", 5000),
          presentationsDocument(R"(<Presentation id=""/>)"),
          presentationsDocument(
              "<Presentation><Views><View><ModelViewNode><Color/></ModelViewNode></View></Views></Presentation>")}) {
        Entries entries = {{"manifest.xml", manifest}};
        // The empty string leaves the entry out, so the manifest names a document that the package
        // does not have.
        if (!document.empty()) entries["p.xml"] = document;
        EXPECT_EQ(Package(entries).firstSection().name(), u"page");
    }
}

}  // namespace
}  // namespace DWFPackaging::test

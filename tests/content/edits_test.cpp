// A package is read, changed and written. Either the change is in the new file, or the writer says why not.

#include "dwf/package/DocumentResources.h"
#include "tests/content/library.h"
#include "tests/content/presentations.h"
#include "tests/dwfx/archive.h"

namespace DWFPackaging::test {
namespace {

using namespace testing_support;
using testing::HasSubstr;

// Takes the first resource that plays the role. The role must be present in the section, because
// the iterator is dereferenced without a look at valid().
DWFResource& resourceOf(DWFSection& section, const DWFString& role) {
    return *section.findResourcesByRole(role)->get();
}

// The cast is to a reference, so a resource of another class throws std::bad_cast here instead of
// handing on a null pointer.
DWFContentPresentationResource& presentationsOf(DWFSection& section) {
    return dynamic_cast<DWFContentPresentationResource&>(resourceOf(section, Role::ContentPresentation));
}

// Gives the section instances of the objects "<content id>1" and "<content id>2", which are made if need be.
DWFResource* addInstances(DWFSection& section, DWFContent& content) {
    auto* const resource = new DWFSectionContentResource(&content);
    section.addResource(resource, true);
    // The entity and the objects are looked up before they are made, so that a second section over
    // the same content gives its instances the same objects. Adding them again would throw, as ids
    // must be unique.
    DWFEntity* const entity = content.findEntity(u"e") ? content.findEntity(u"e") : content.addEntity(nullptr, u"e");
    for (const int node : {1, 2}) {
        // For the content "b" the ids are "b1" and "b2", and the digit is also the node number of
        // the instance.
        const DWFString id = content.id() + std::to_string(node);
        DWFObject* const object = content.findObject(id);
        content.addInstance(resource->objectID(), object ? object : content.addObject(entity, nullptr, id), node);
    }
    return resource;
}

// A package opened for editing, with its sections in one list: those of getSections() first, the
// global ones after them. For the first package, index 0 is the sheet "old", 1 the sheet "other"
// and 2 the global section. Sections and contents belong to the reader's manifest, so a Source
// must live until whatever was made from them has been written.
struct Source {
    explicit Source(const DWFFile& file) : reader(file) {
        for (const auto& list : {manifest.getSections(), manifest.getGlobalSections()})
            for (DWFSection* section : list) sections.push_back(section);
    }

    // Reads the descriptor on the first request and leaves it alone later, so edits made in
    // between are not read over. An index out of range throws from at().
    DWFSection& described(size_t index) {
        if (!sections.at(index)->isDescriptorRead()) sections[index]->readDescriptor();
        return *sections[index];
    }
    DWFResource& definition(size_t index) { return resourceOf(described(index), Role::ContentDefinition); }
    // The content is loaded before it is handed out, so that an edit finds the stored elements.
    // The id must be known to the manager, as the pointer is not tested.
    DWFContent& content(const DWFString& id) {
        DWFContent& content = *manifest.getContentManager()->getContent(id);
        content.load();
        return content;
    }

    // Section by section, the objects that have an instance there.
    std::string instances() {
        // The set sorts the ids and drops repeats, so an object with two instances in a section is
        // listed once. The untouched first package gives "a1 a2 | b1 b2 | b1 b2 | ". As a side
        // effect the call reads the descriptors and instances, and one test below uses it for just
        // that.
        std::string list;
        for (size_t i = 0; i < sections.size(); ++i) {
            DWFContent* const content = described(i).getContentDefinition(&definition(i), nullptr, true);
            std::set<std::string> objects;
            // findInstancesByResourceID throws for a resource id it does not know, so a section
            // left without instances has to be passed over first.
            if (content->isResourceLoaded(definition(i).objectID()))
                for (DWFInstance* instance : content->findInstancesByResourceID(definition(i).objectID()))
                    objects.insert(instance->renderable()->id().utf8());
            for (const std::string& object : objects) list += object + " ";
            list += "| ";
        }
        return list;
    }

    void addTo(DWFPackageWriter& writer, int mergeMode = DWFPackageWriter::eGather) {
        // The merge mode is set before the first section goes in.
        writer.requestContentMerge(mergeMode);
        for (DWFSection* section : sections) {
            auto* const global = dynamic_cast<DWFGlobalSection*>(section);
            // Global sections go in by their own method, and a null result of the cast marks the
            // ordinary ones.
            global ? writer.addGlobalSection(global) : writer.addSection(section);
        }
    }

    void writeTo(const DWFFile& file, int mergeMode = DWFPackageWriter::eGather) {
        DWFXPackageWriter writer(file);
        addTo(writer, mergeMode);
        write(writer);
        // Merging may have moved contents about for the writing. They are put back while both the
        // writer and the source still exist, and a write that throws does not get this far.
        writer.restoreMergedContents();
    }

    // Members are initialised in the order in which they stand: the manifest comes out of the
    // reader, and the constructor's body then fills the list from the manifest.
    DWFPackageReader reader;
    DWFManifest& manifest = *reader.getManifest();
    std::vector<DWFSection*> sections;
};

// The first package has a sheet over the content "a", and a sheet and a global section over "b".
class PackageEdits : public testing::Test {
protected:
    // Each test starts with a well-formed presentation document. A test that needs another one
    // calls writeFirst again, which replaces the file.
    void SetUp() override { writeFirst(kTour); }

    void writeFirst(const std::string& presentations) {
        DWFXPackageWriter writer(m_first);
        DWFSection* const sections[] = {newSheet(u"old"), newSheet(u"other"),
                                        new DWFEPlotGlobalSection({}, {}, nullptr)};
        for (DWFSection* section : sections) {
            // The first section gets "a" and the other two get "b", so that a change to "b" has
            // two instance documents to reach.
            addInstances(*section, *writer.getContentManager()->addContent(section == sections[0] ? u"a" : u"b"));
            writer.addSection(section);
        }

        DWFSection& sheet = *sections[0];
        sheet.setLabel(u"old");
        // A later test changes one of these two properties and leaves the other, which tells a
        // replaced value from a lost one.
        sheet.addProperty(u"edited", u"old");
        sheet.addProperty(u"untouched", u"old");
        addPicture(sheet, 2, 1);
        addResource(sheet, Role::Note, u"text/plain", "old");
        addResource(sheet, Role::Font, DWFMIME::kOpenType, "old");
        addResource(sheet, Role::Icon, DWFMIME::kPNG, "old");
        auto* const resource = new DWFContentPresentationResource(Role::ContentPresentation);
        resource->setInputStream(newStream(presentations));
        sheet.addResource(resource, true);
        write(writer);
    }

    // Returns the stored bytes of the first sheet's presentations without parsing them, so that a
    // test can also compare a document that cannot be parsed.
    std::string writtenPresentations() {
        Source copy(m_second);
        return readAll(*presentationsOf(copy.described(0)).getInputStream());
    }

    // Stands before the two file names because they are built from it.
    Scratch m_scratch;
    const DWFFile m_first = (m_scratch / "first.dwfx").c_str();
    const DWFFile m_second = (m_scratch / "second.dwfx").c_str();
};

// Each case prepares a writer whose write() must fail. The message has to name both the problem
// and the part concerned, and the file that stood at the target must still hold its old bytes.
TEST_F(PackageEdits, WhatWouldBeLostIsRefusedBeforeTheFileIsTouched) {
    using Writer = DWFXPackageWriter;
    // The sheet is added first and spoiled afterwards, so the fault has to be found by write() and
    // cannot be caught by addSection().
    const auto onNewSheet = [](auto spoil) {
        return [spoil](Writer& writer, Source&, Source&) {
            DWFSection* const sheet = newSheet(u"culprit");
            writer.addSection(sheet);
            spoil(writer, *sheet);
        };
    };
    // The two sources given to fill are separate readings of the same first package, so equal ids
    // in them belong to different objects.
    const struct {
        std::function<void(Writer&, Source&, Source&)> fill;
        const char *problem, *part;
    } cases[] = {
        {[](Writer& writer, Source& one, Source&) { writer.addSection(one.sections[0]); }, "is not in the package",
         "\"old\""},
        {[](Writer& writer, Source& one, Source&) {
             // The descriptor is read while the content is still called "a". After the renaming
             // the sheet asks for an id that is no longer there.
             one.described(0);
             one.content(u"a").setID(u"renamed");
             one.addTo(writer);
         },
         "is not in the package", "\"old\""},
        {[](Writer& writer, Source& one, Source&) {
             // The writer's own manager now has an "a", and the sheet brings another from its
             // package.
             writer.getContentManager()->addContent(u"a");
             writer.addSection(one.sections[0]);
         },
         "Two contents have the same id", "[a]"},
        {[](Writer& writer, Source& one, Source& two) {
             // Both sections are over "b", but each reader has made its own content of that name,
             // and gathering does not merge the two.
             writer.requestContentMerge(Writer::eGather);
             writer.addSection(one.sections[1]);
             writer.addSection(two.sections[2]);
         },
         "Two contents have the same id", "[b]"},
        {[](Writer& writer, Source& one, Source& two) {
             // Here equal contents may be merged, so the clash that remains is the one between the
             // two sheets themselves.
             writer.requestContentMerge(Writer::eMergeKeeping);
             for (Source* source : {&one, &two}) writer.addSection(source->sections[0]);
         },
         "have the same object id", "\"old\""},
        {[](Writer& writer, Source& one, Source&) {
             // The resource is pointed at "a" without the elements of "b" being merged into it, so
             // its instances name "b1" and "b2", which "a" does not have.
             one.described(1).updateResourceContentMapping(&one.definition(1), u"b", u"a");
             one.addTo(writer);
         },
         "renderable element", "\"other\""},
        {[](Writer& writer, Source& one, Source&) {
             // The replaced instance document names "x", while the content "a" has just "a1" and
             // "a2".
             one.definition(0).setInputStream(newStream(instancesDocument(R"(<Instance renderableRef="x"/>)")));
             one.addTo(writer);
         },
         "renderable element", "\"old\""},
        {[](Writer& writer, Source& one, Source&) {
             // setId accepts an id that is taken, so the duplicate comes to light when the content
             // is written.
             one.content(u"a").findObject(u"a1")->setId(u"a2");
             one.addTo(writer);
         },
         "Two elements have the same id", "a.content.xml"},
        {[](Writer& writer, Source& one, Source&) {
             DWFContent& content = one.content(u"a");
             // References are stored as lists divided by blanks. A class derived from "Interior
             // door" would be read back as one with two bases, "Interior" and "door".
             content.addClass(content.addClass(nullptr, u"Interior door"));
             one.addTo(writer);
         },
         "[Interior door]", "a.content.xml"},
        {onNewSheet([](Writer& writer, DWFSection& sheet) {
             addInstances(sheet, *writer.getContentManager()->addContent(u"House 1"));
         }),
         "[House 1]", "\"culprit\""},
        {[](Writer& writer, Source& one, Source&) {
             DWFContent& content = one.content(u"a");
             DWFObject* parent = nullptr;
             // The first round has no parent and makes a root. Each later object goes under the
             // one before, which gives a chain 1100 deep. The empty problem text matches whatever
             // message comes, so this case checks just the part.
             for (int depth = 0; depth < 1100; ++depth) parent = content.addObject(content.findEntity(u"e"), parent);
             one.addTo(writer);
         },
         "", "a.content.xml"},
        {[&](Writer& writer, Source& one, Source&) {
             one.addTo(writer);
             // The temporary source dies at the end of this statement and takes its section along.
             // The writer has to notice that before it uses the pointer, and must still be able to
             // name the section.
             writer.addSection(Source(m_first).sections[1]);
         },
         "has been deleted", "\"other\""},
        {[](Writer& writer, Source& one, Source&) {
             one.addTo(writer);
             // The href is changed after the section was added and leads to nothing in the
             // package, so the writer must look for the bytes when it writes.
             resourceOf(*one.sections[0], Role::Note).setHRef(u"/nowhere");
         },
         "has no bytes", "a note"},
        {[](Writer& writer, Source& one, Source&) {
             one.addTo(writer);
             resourceOf(*one.sections[0], Role::Note).setInputStream(newStream("new"));
             // Asking for the stream takes it out of the resource, so the new bytes are gone by
             // the time of writing.
             resourceOf(*one.sections[0], Role::Note).getInputStream();
         },
         "has no bytes", "a note"},
        {onNewSheet([](Writer& writer, DWFSection& sheet) {
             DWFSection* const second = newSheet(u"culprit");
             // One picture resource stands in two sheets, and its stream can be read for just one
             // of them.
             second->addResource(addPicture(sheet, 0, 0), false);
             writer.addSection(second);
         }),
         "share a stream", "\"culprit\""},
        {onNewSheet([](Writer&, DWFSection& sheet) {
             DWFInputStream* const stream = newStream("once");
             // The same stream object is given to three notes, although it can be read through
             // once.
             for (int i = 0; i < 3; ++i) addResource(sheet, Role::Note, {}, "")->setInputStream(stream);
         }),
         "share a stream", "\"culprit\""},
        {onNewSheet([](Writer&, DWFSection& sheet) {
             // The two wrappers are different objects over one source, so comparing the outer
             // pointers would not find the sharing. The source is static because the writing comes
             // after this lambda has returned.
             static DWFBufferInputStream source(std::string("once"));
             for (int i = 0; i < 2; ++i)
                 addResource(sheet, Role::Note, {}, "")->setInputStream(new DWFBufferInputStream(&source, false));
         }),
         "share a stream", "\"culprit\""},
        {onNewSheet([](Writer&, DWFSection& sheet) { sheet.addProperty(u"half a pair", u"\xD800"); }),
         "Not a valid Unicode string", "\"culprit\""},
        {onNewSheet([](Writer&, DWFSection& sheet) {
             DWFPropertyContainer* const set = new DWFPropertyContainer;
             // The prefix contains a blank and so cannot be part of an XML name.
             set->addProperty(u"n", u"v")->addXMLAttribute({u"no prefix", u"urn:x"}, u"a", u"b");
             addResource(sheet, Role::Note, {}, "")->addPropertyContainer(set);
         }),
         "Not a valid XML name", "\"culprit\""},
        {onNewSheet([](Writer&, DWFSection& sheet) { sheet.setTitle(u"\xD800"); }), "Not a valid Unicode string",
         "manifest.xml"},
        {[](Writer& writer, Source& one, Source&) {
             // The model section reaches the writer as proxy graphics beside three sound sections,
             // and the message must pick it out.
             auto* const model = new DWFEModelSection(u"culprit", {}, 0, {}, nullptr);
             addPicture(*model, 0, 0);
             one.addTo(writer);
             writer.addProxyGraphicsSection(model, Writer::eProxyAlways, true);
         },
         "Only a sheet has a paper", "\"culprit\""},
        {[](Writer& writer, Source&, Source&) { writer.addGlobalSection(new DWFEPlotGlobalSection({}, {}, nullptr)); },
         "at least one document interface", ""},
    };
    for (const auto& c : cases) {
        for (const char16_t* password : {u"", u"password"}) {
            SCOPED_TRACE(&c - cases);
            // Written anew for each run, so that the comparison below cannot profit from an
            // earlier one.
            writeFile(m_second.name().utf8(), "precious");
            // Declared before the writer and so destroyed after it, which keeps the sections alive
            // for as long as the writer may point to them.
            Source one(m_first), two(m_first);
            DWFXPackageWriter writer(m_second, password);
            // Stands outside failureOf: a case that throws while it is being prepared fails the
            // test, as the refusal has to come from write().
            c.fill(writer, one, two);
            EXPECT_THAT(failureOf([&] { write(writer); }), testing::AllOf(HasSubstr(c.problem), HasSubstr(c.part)));
            // Compared inside EXPECT_TRUE so that a failure does not print the bytes of a whole
            // package.
            EXPECT_TRUE(readFile(m_second.name().utf8()) == "precious");
        }
    }
}

// The same edits are made to a sheet whose descriptor was read and to one known from the manifest
// alone. Both must give the same file, so what is read later must not cover what was set before.
TEST_F(PackageEdits, ArriveWhetherOrNotTheDescriptorWasRead) {
    for (const bool readFirst : {true, false}) {
        SCOPED_TRACE(readFirst);
        Source source(m_first);
        auto& sheet = dynamic_cast<DWFEPlotSection&>(readFirst ? source.described(0) : *source.sections[0]);
        const DWFPaper paper(9, 9, DWFPaper::eInches);
        sheet.setPaper(&paper);
        sheet.setTitle(u"new");
        sheet.setLabel(u"new");
        sheet.addProperty(u"edited", u"new");
        // The note is removed through the section and the icon by deleting the object itself. Both
        // ways must keep the resource out of the new file.
        sheet.removeResource(resourceOf(sheet, Role::Note), true);
        delete &resourceOf(sheet, Role::Icon);

        DWFResource& picture = resourceOf(sheet, Role::RasterOverlay);
        // Bytes, type and name change together. The name becomes the last part of the href, and
        // the size must follow the new stream.
        picture.setInputStream(newStream("new picture"));
        picture.setMIME(DWFMIME::kJPEG);
        picture.setPublishedName(u"new.jpg");
        picture.addProperty(u"edited", u"new");
        sheet.setLabelIconResource(&picture);

        // The new font takes the href of the stored one. Reading back must give "new font", so the
        // stored bytes under that href must not win.
        auto* const font = new DWFResource(u"new", Role::Font, {}, resourceOf(sheet, Role::Font).href());
        font->setInputStream(newStream("new font"));
        sheet.addResource(font, true);
        source.writeTo(m_second);

        Unpacked(m_second).expectSound();
        Source copy(m_second);
        auto& result = dynamic_cast<DWFEPlotSection&>(copy.described(0));
        EXPECT_EQ(result.title() + u" " + result.label(), u"new new");
        EXPECT_EQ(result.paper()->width(), 9);
        EXPECT_THAT(values(result.getProperties()), HasSubstr("edited=new untouched=old"));
        EXPECT_FALSE(result.findResourcesByRole(Role::Note)->valid());
        EXPECT_FALSE(result.findResourcesByRole(Role::Icon)->valid());
        EXPECT_EQ(bytesOf(resourceOf(result, Role::Font).getInputStream()), "new font");

        auto& image = dynamic_cast<DWFImageResource&>(resourceOf(result, Role::RasterOverlay));
        EXPECT_EQ(bytesOf(image.getInputStream()), "new picture");
        // The length of "new picture": 3 + 1 + 7 = 11.
        EXPECT_EQ(image.size(), 11u);
        EXPECT_EQ(image.mime(), DWFMIME::kJPEG);
        EXPECT_TRUE(image.href().endsWith(u"/new.jpg"));
        EXPECT_EQ(values(image.getProperties()), "edited=new");
        // The 2 that writeFirst gave to addPicture. The picture's place was not edited and has to
        // survive the change of its bytes.
        EXPECT_EQ(image.transform()[12], 2);
        EXPECT_EQ(result.labelIconResourceID(), image.objectID());
    }
}

// The label is stored in the descriptor as the property "_Label". If the descriptor is read after
// the label was cleared, "old" must not come back from there.
TEST_F(PackageEdits, AClearedLabelStaysCleared) {
    const std::string manifest =
        "<Manifest><Sections><Section name='S' type='com.rovuzoda.dwf.ePlot'><Toc><Resource role='descriptor' "
        "href='d'/></Toc></Section></Sections></Manifest>";
    // The property is tried with a category and without, since clearing must find it in both
    // forms.
    for (const char* category : {"hidden", ""}) {
        const Entries entries{{"manifest.xml", manifest},
                              {"d",
                               "<Page><Paper units='in' width='4' height='3'/><Properties><Property name='_Label' "
                               "value='old' category='" +
                                   std::string(category) + "'/></Properties></Page>"}};
        for (const bool readFirst : {true, false}) {
            SCOPED_TRACE(category + std::to_string(readFirst));
            Package source(entries);
            DWFSection& sheet = source.firstSection();
            if (readFirst) sheet.readDescriptor();
            sheet.setLabel({});
            DWFXPackageWriter writer(m_second);
            writer.addSection(&sheet);
            // Checked between adding and writing as well, as adding the section must not bring the
            // stored label back either.
            EXPECT_EQ(sheet.label().utf8(), "");
            write(writer);
            EXPECT_EQ(Source(m_second).described(0).label().utf8(), "");
        }
    }
}

// The second and third sections share the content "b" but have an instance document each. An edit
// to the content must show in both, even if a document had not been read when the edit was made.
TEST_F(PackageEdits, ReachEveryInstanceDocument) {
    // Tells both sections to look in "a" for what they had from "b". This works together with
    // merge, which brings the elements there.
    const auto remap = [](Source& source) {
        for (const size_t i : {1, 2}) source.described(i).updateResourceContentMapping(&source.definition(i), "b", "a");
    };
    const auto merge = [](Source& source) { source.content(u"a").mergeContent(&source.content(u"b"), true); };
    // Adds one more instance of an object, at node 3, to both sections.
    const auto add = [](Source& source, const char* content, const char* object) {
        for (const size_t i : {1, 2})
            source.content(content).addInstance(source.definition(i).objectID(),
                                                source.content(content).findObject(object), 3);
    };
    const std::pair<std::function<void(Source&)>, const char*> cases[] = {
        {[](Source&) {}, "a1 a2 | b1 b2 | b1 b2 | "},
        {[](Source& s) { s.content(u"b").removeObject(u"b1"); }, "a1 a2 | b2 | b2 | "},
        {[](Source& s) { s.content(u"b").findObject(u"b1")->setId(u"x"); }, "a1 a2 | b2 x | b2 x | "},
        {[](Source& s) {
             // The object is renamed before it is removed. The stored documents still call it
             // "b1", so the removal has to reach their instances under the old name.
             DWFObject* const object = s.content(u"b").findObject(u"b1");
             object->setId(u"x");
             s.content(u"b").removeObject(object);
         },
         "a1 a2 | b2 | b2 | "},
        {[](Source& s) {
             // The new "b1" is another object. Stored instances of the removed one must not attach
             // themselves to it because the ids are equal, so just "b2" is left.
             s.content(u"b").removeObject(u"b1");
             s.content(u"b").addObject(s.content(u"b").findEntity(u"e"), nullptr, u"b1");
         },
         "a1 a2 | b2 | b2 | "},
        {[&](Source& s) {
             // After the merge "b1" is removed from "a", not from "b", and the instances read from
             // the old documents must follow. What is left is "b2" and the added "a1".
             merge(s);
             remap(s);
             s.content(u"a").removeObject(u"b1");
             add(s, "a", "a1");
         },
         "a1 a2 | a1 b2 | a1 b2 | "},
        {[&](Source& s) {
             // The edits come before the merge and the remapping before the elements have moved.
             // The removed "b1" must not return with the merge, and "b3" must keep its instances.
             s.content(u"b").removeObject(u"b1");
             s.content(u"b").addObject(s.content(u"b").findEntity(u"e"), nullptr, u"b3");
             add(s, "b", "b3");
             remap(s);
             merge(s);
             s.content(u"a").removeObject(u"b2");
         },
         "a1 a2 | b3 | b3 | "},
        {[&](Source& s) {
             // In the run without prior reading, just one of the two sections over "b" has its
             // descriptor read when the manager merges the contents.
             s.described(1);
             s.manifest.getContentManager()->mergeContent(true);
             remap(s);
             s.content(u"a").removeObject(u"b2");
         },
         "a1 a2 | b1 | b1 | "},
        {[&](Source& s) {
             s.content(u"b").addObject(s.content(u"b").findEntity(u"e"), nullptr, u"b3");
             add(s, "b", "b3");
             // Instances are kept under the object id of their resource. With new ids "1" and "2",
             // both the stored ones and the added "b3" have to move along.
             for (const size_t i : {1, 2}) s.definition(i).setObjectID(std::to_string(i));
         },
         "a1 a2 | b1 b2 b3 | b1 b2 b3 | "},
        // An id that one content has given up is still good for what the other brings.
        {[&](Source& s) {
             s.content(u"a").removeObject(u"a1");
             s.content(u"b").findObject(u"b1")->setId(u"a1");
         },
         "a2 | a1 b2 | a1 b2 | "},
    };
    for (const auto& c : cases) {
        for (const int mode : {DWFPackageWriter::eGather, DWFPackageWriter::eMergeKeeping}) {
            for (const bool readFirst : {true, false}) {
                SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", mode " << mode << ", " << readFirst);
                Source source(m_first);
                // Listing the instances loads them all, so the edits then work on objects in
                // memory. Otherwise they come before the stored documents are read.
                if (readFirst) source.instances();
                c.first(source);
                // An exception is noted for this combination, and the loop goes on with the next.
                EXPECT_NO_THROW({
                    source.writeTo(m_second, mode);
                    EXPECT_EQ(Source(m_second).instances(), c.second);
                });
            }
        }
    }
}

TEST_F(PackageEdits, AnAddedPresentationJoinsTheStoredOnes) {
    Source source(m_first);
    DWFContentPresentationResource& resource = presentationsOf(source.described(0));
    // The stored presentations have not been asked for at this point, and the new one must come
    // after them without taking their place.
    resource.addPresentation(new DWFContentPresentation(u"Added", u"q"));
    source.writeTo(m_second);
    EXPECT_EQ(valuesOf("id", writtenPresentations()).back(), "q");
    EXPECT_THAT(writtenPresentations(), HasSubstr("knob"));

    const DWFContentPresentation* const stored = resource.getPresentations()->get();
    // Reading again must keep the objects already there. The pointer taken before would otherwise
    // dangle, and the added presentation would be lost.
    source.sections[0]->readContentPresentations();
    EXPECT_EQ(resource.getPresentations()->get(), stored);
}

TEST_F(PackageEdits, PresentationsThatBreakOffAreNeverTakenForWhole) {
    // The first presentation is whole and the second fails on a node with an empty id. A reader
    // that kept what it had so far would show "p" alone.
    const std::string broken =
        presentationsDocument(R"(<Presentation id="p"/><Presentation id="q"><Views><View><Node id=""/></View></Views>)"
                              R"(</Presentation>)");
    writeFirst(broken);
    Source source(m_first);
    DWFContentPresentationResource& resource = presentationsOf(source.described(0));
    DWFContentPresentation added(u"Added", u"r");
    // The second round shows that a failed reading is not remembered as a finished one.
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_THROW(source.sections[0]->readContentPresentations(), DWFInvalidArgumentException);
        EXPECT_THROW(source.sections[0]->readContentPresentations(nullptr, &resource), DWFInvalidArgumentException);
        // Adding reads the stored presentations first, so it fails as well. The object stands on
        // the stack and is therefore passed with false.
        EXPECT_THROW(resource.addPresentation(&added, false), DWFInvalidArgumentException);
    }
    EXPECT_EQ(resource.presentationCount(), 0u);
    source.writeTo(m_second);
    // Since nothing was taken over, the stored bytes are copied as they were, broken part
    // included.
    EXPECT_EQ(writtenPresentations(), broken);

    // Presentations that belong to the package, and not to a section, must follow the same rule.
    Shelf shelf;
    shelf.documents["p.xml"] = broken;
    DWFPackageContentPresentations ofPackage(&shelf);
    ofPackage.setHRef(u"p.xml");
    EXPECT_THROW(ofPackage.load(), DWFInvalidArgumentException);
    EXPECT_EQ(ofPackage.presentationCount(), 0u);
}

}  // namespace
}  // namespace DWFPackaging::test

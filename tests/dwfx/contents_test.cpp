/*
 * Writes packages whose sheets show instances of a content, reads them back and compares what
 * those instances resolve to. addContentWithSheets builds the input and instancesIn turns a
 * written file into lines of content, object and colour, so one list shows which content survived
 * a merge and whose properties won. The fixture keeps the files in a scratch folder. Sections
 * taken from a reader stay tied to it, so the readers here are declared before the writer that
 * borrows from them and outlive it.
 */
#include <gmock/gmock.h>

#include "dwf/package/DocumentResources.h"
#include "dwf/package/content/ContentManager.h"
#include "dwf/package/reader/PackageReader.h"
#include "tests/dwfx/archive.h"

namespace {

using namespace testing_support;

// An entity "door" of that colour, and an object named like the content, with an instance on each of two new sheets.
void addContentWithSheets(DWFPackageWriter& writer, const DWFString& id, const DWFString& colour) {
    DWFContent* content = writer.getContentManager()->addContent(id);
    DWFEntity* door = content->addEntity(nullptr, u"door");
    door->addProperty(u"colour", colour);
    DWFObject* object = content->addObject(door, nullptr, id);
    for (const int node : {1, 2}) {
        DWFSection* sheet = newSheet(id);
        auto* instances = new DWFSectionContentResource(content);
        // The resource joins the sheet before its objectID is used as the key of the instance;
        // instancesIn later finds the instances by that same kind of key.
        sheet->addResource(instances, true);
        content->addInstance(instances->objectID(), object, node);
        writer.addSection(sheet);
    }
}

// For each instance of each sheet: its content, its object and the colour of that one's entity.
Texts instancesIn(const DWFFile& file, const DWFString& password = {}) {
    Unpacked(file).expectSound();
    DWFPackageReader reader(file, password);
    Texts found;
    for (DWFSection* section : reader.getManifest()->getSections()) {
        // The descriptor is read first, because the search by role on the next line works on the
        // resources of the section.
        section->readDescriptor();
        DWFResource* resource = section->findResourcesByRole(Role::ContentDefinition)->get();
        DWFContent* content = section->getContentDefinition(resource, nullptr, true);
        // Filtering by the resource's own id keeps sheets apart: two sheets share one content, yet
        // each contributes just its single instance.
        for (const DWFInstance* instance : content->findInstancesByResourceID(resource->objectID())) {
            const DWFString& colour = content->findEntity(u"door")->findProperty(u"colour")->value();
            found.push_back((content->id() + u" " + instance->renderable()->id() + u" " + colour).utf8());
        }
    }
    return found;
}

class DWFXContents : public testing::Test {
protected:
    DWFFile fileNamed(const std::string& name) const { return (m_scratch / name).c_str(); }

    DWFFile packageWith(const char* id, const char* colour) const {
        DWFXPackageWriter writer(fileNamed(id));
        addContentWithSheets(writer, id, colour);
        write(writer);
        return fileNamed(id);
    }

    Scratch m_scratch;
    // Initialised through fileNamed, which uses m_scratch, so it has to stay declared after that
    // member.
    DWFFile m_file = fileNamed("written.dwfx");
};

TEST_F(DWFXContents, TravelWithTheSectionsOfOtherPackagesWhenAskedTo) {
    const std::pair<int, Texts> cases[] = {
        {DWFPackageWriter::eGather, {"a a red", "a a red", "b b blue", "b b blue"}},
        {DWFPackageWriter::eMergeKeeping, {"p a red", "p a red", "p b red", "p b red"}},
        {DWFPackageWriter::eMergeOverwriting, {"p a blue", "p a blue", "p b blue", "p b blue"}},
    };
    const DWFFile first = packageWith("a", "red"), second = packageWith("b", "blue");
    // Three modes with two passwords make six rounds. Gathering keeps a and b apart. Both merges
    // move everything into "p", the writer's first content, where the two "door" entities collide:
    // keeping leaves the red of a, which is added first, and overwriting leaves the blue of b.
    for (const auto& [mode, expected] : cases) {
        for (const char16_t* password : {u"", u"password"}) {
            DWFPackageReader a(first), b(second);
            // The content of a gets its entities loaded beforehand while that of b is left as
            // opened, so the merge meets both states.
            a.getManifest()->getContentManager()->getContent(u"a")->load(nullptr, DWFContentReader::eProvideEntities);
            {
                DWFXPackageWriter writer(m_file, password);
                writer.getContentManager()->addContent(u"p");
                writer.requestContentMerge(mode);
                for (DWFPackageReader* source : {&a, &b})
                    for (DWFSection* section : source->getManifest()->getSections()) writer.addSection(section);
                write(writer);
                // Called after the write and while the readers still live; the check below then
                // finds content "a" in its own manifest again.
                writer.restoreMergedContents();
            }
            EXPECT_EQ(instancesIn(m_file, password), expected);
            EXPECT_NE(a.getManifest()->getContentManager()->getContent(u"a"), nullptr);
        }
    }
}

TEST_F(DWFXContents, EverySheetFollowsAContentThatIsMergedAway) {
    DWFXPackageWriter writer(m_file);
    addContentWithSheets(writer, u"a", u"red");
    addContentWithSheets(writer, u"b", u"blue");
    writer.requestContentMerge(DWFPackageWriter::eMergeKeeping);
    write(writer);

    // Object b keeps its name but now belongs to content a, and its door is red because the entity
    // of a was kept.
    EXPECT_EQ(instancesIn(m_file), (Texts{"a a red", "a a red", "a b red", "a b red"}));
    EXPECT_EQ(Unpacked(m_file).parts(".content.xml").size(), 1u);
}

TEST_F(DWFXContents, AnIdCannotLeadOutOfTheFolder) {
    // The first id climbs four levels at once. The second goes one level down and five up, so it
    // ends just as high although it begins with an ordinary folder name.
    for (const char* id : {"../../../../x", "a/../../../../../x"}) {
        DWFXPackageWriter writer(m_file);
        addContentWithSheets(writer, id, u"red");
        EXPECT_THROW(write(writer), DWFUnexpectedException);
        // The failed write must not leave a file behind, even while the writer still exists.
        EXPECT_FALSE(std::filesystem::exists(m_file.name().utf8()));
    }
}

TEST_F(DWFXContents, PresentationsSurviveTwoWritings) {
    DWFXPackageWriter writer(m_file);
    writer.addSection(newSheet(u"sheet"));
    writer.addPresentation(new DWFContentPresentation(u"views", u"id"), true);
    write(writer);

    DWFPackageReader reader(m_file);
    DWFXPackageWriter copier(fileNamed("copy.dwfx"));
    copier.addSection(reader.getManifest()->getSections()->get());
    // The flag is false here because the presentation comes from the reader's manifest; the one
    // created with new above was handed over with true.
    copier.addPresentation(reader.getManifest()->getContentPresentations()->getPresentations()->get(), false);
    write(copier);

    Unpacked(fileNamed("copy.dwfx")).expectSound();
    DWFPackageReader copy(fileNamed("copy.dwfx"));
    EXPECT_EQ(copy.getManifest()->getContentPresentations()->getPresentations()->get()->getLabel(), u"views");
}

}  // namespace

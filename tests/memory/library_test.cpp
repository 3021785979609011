// The libraries when memory runs out.

#include "tests/content/library.h"
#include "dwf/XAML/class_factory.h"
#include "dwf/duzizu/w2d_class_factory.h"
#include "dwf/presentation/ModelViewNode.h"
#include "dwf/presentation/SceneChanges.h"
#include "dwfcore/OutputBufferDescriptor.h"
#include "tests/content/presentations.h"
#include "tests/memory/allocator.h"

namespace memory_test {
namespace {

using namespace DWFPackaging;
using namespace DWFPackaging::test;

// Each call runs with its very first allocation and all later ones refused. The exception is only
// kept during the run and is looked at afterwards, when there is memory again to compare its text.
TEST(OutOfMemory, IsADWFMemoryException) {
    const DWFString text(std::string(100, 'x'));
    const std::string utf8 = text.utf8();
    const WT_Logical_Point points[3] = {};
    // The archive is opened ahead of the runs, so that allocation 0 is one that the unzipping
    // makes and not one that opening makes.
    DWFBufferInputStream bytes(zipOf({{"a", "b"}}));
    DWFZipFileDescriptor archive(&bytes);
    archive.open();

    const std::pair<const char*, std::function<void()>> cases[] = {
        {"Failed to allocate buffer", [&] { DWFString(size_t(100)); }},
        {"Failed to allocate buffer", [&] { text.substring(1); }},
        {"Failed to allocate buffer", [&] { text.utf8(); }},
        {"Failed to allocate decoding buffer", [&] { DWFString().append(utf8.c_str()); }},
        {"Failed to allocate new heap buffer", [&] { DWFString{text}; }},
        {"Failed to allocate new heap buffer", [&] { DWFString() = text; }},
        {"Failed to allocate new heap buffer", [&] { DWFString().append(text); }},
        {"Failed to allocate buffer", [&] { DWFBufferOutputStream(16).write(utf8.data(), utf8.size()); }},
        {"Failed to allocate buffer", [&] { DWFStreamOutputBufferDescriptor(100).open(); }},
        {"Failed to allocate unzipping reader stream", [&] { delete archive.unzip(u"a"); }},
        {"Failed to allocate Polyline...", [&] { delete WT_W2D_Class_Factory().Create_Polyline(3, points, true); }},
    };
    for (const auto& [message, work] : cases) {
        std::exception_ptr thrown;
        // The lambda becomes a std::function before the watch starts, so that conversion is not
        // counted. No exception may leave it, because runFailing would then not get to reset
        // `watch`.
        runFailing(0, Shortage::eForGood, [&thrown, &work = work] {
            try {
                work();
            } catch (...) {
                thrown = std::current_exception();
            }
        });
        ASSERT_TRUE(thrown) << message;
        EXPECT_EQ(failureOf([&] { std::rethrow_exception(thrown); }), std::string("DWFMemoryException: ") + message);
    }
}

TEST(OutOfMemory, MakesThePageFactoryAnswerNullOrThrowForWhatTheObjectHolds) {
    const WT_Logical_Point points[3] = {};
    // Gives the outcome as a pointer to a literal, which takes no memory to note while allocations
    // fail. A polygon that was made is deleted inside the run.
    const auto outcome = [&](size_t failing) {
        const char* result = "";
        runFailing(failing, Shortage::eOnce, [&] {
            try {
                const std::unique_ptr<WT_Polygon> made(WT_XAML_Class_Factory().Create_Polygon(3, points, true));
                result = made ? "made" : "null";
            } catch (const DWFCore::DWFMemoryException&) {
                result = "thrown";
            }
        });
        return result;
    };
    // Allocation 0 is for the object itself, and its failure comes back as null. Allocation 1 is
    // for what the object holds, and its failure is thrown. Refusing number 2 no longer keeps the
    // polygon from being made.
    EXPECT_STREQ(outcome(0), "null");
    EXPECT_STREQ(outcome(1), "thrown");
    EXPECT_STREQ(outcome(2), "made");
}

TEST(OutOfMemory, LeavesAChangeWithItsCallerOrItsScene) {
    const DWFString id(u"an id of some length");
    for (const Shortage shortage : {Shortage::eOnce, Shortage::eForGood}) {
        const char* fault = "";
        const auto record = [&] {
            fault = "";
            // Both nodes are made anew in each run and destroyed within it, so whatever they still
            // hold at the end is freed before the blocks are counted.
            DWFContentPresentationModelViewNode node, other;
            try {
                node.setCurrentInstanceID(id);
                node.setDisplayMode(DWFModelScene::eEdges);
                // Until NotifyObserver returns, the color belongs to the caller, and a throw must
                // delete it. After that the scene has it, and the release() keeps it from being
                // deleted a second time. Without the unique_ptr, a throw would show up in the
                // sweep as lost blocks.
                std::unique_ptr<TK_Color> color(&node.getColorHandler());
                color->NotifyObserver(nullptr);
                (void)color.release();
                other.insertSceneChanges(node);
                node.getModelSceneChanges(other);
            } catch (const DWFMemoryException&) {
            } catch (const std::bad_alloc&) {
                // A DWFMemoryException is the accepted answer to a refusal. A bare std::bad_alloc
                // means that some allocation was not translated into one.
                fault = "std::bad_alloc";
            }
        };
        // The argument is ignored, since the same rule holds whether or not an allocation was
        // refused.
        sweep(shortage, record, [&](bool) { return fault; });
    }
}

// The documents that no export reads.
TEST(OutOfMemory, LeavesNothingOfAPackageBehind) {
    // Zipped once, ahead of both sweeps, so that building the package is neither counted nor
    // refused and every run reads the same bytes.
    const auto bytes = std::make_shared<const std::string>(
        kHeader +
        zipOf({{"manifest.xml",
                "<Manifest><Interfaces><Interface objectId='an interface'/></Interfaces><Presentations href='tour'/>"
                "<Contents><Content href='house' contentId='c'/></Contents><Sections>"
                "<Section type='com.rovuzoda.dwf.ePlot'><Toc><Resource role='descriptor' href='sheet'/></Toc></Section>"
                "<Section type='com.rovuzoda.dwf.ePlotGlobal'><Toc><Resource role='descriptor' href='global'/></Toc>"
                "</Section></Sections></Manifest>"},
               {"sheet",
                "<Page><Resources><Resource role='content definition' href='instances' objectId='i' contentIds='c'/>"
                "<GraphicResource href='g'><Relationships><Relationship objectId='i'/></Relationships>"
                "<CoordinateSystems><CoordinateSystem/></CoordinateSystems></GraphicResource></Resources></Page>"},
               {"global", "<Global><Bookmark><Bookmark name='b'/></Bookmark></Global>"},
               {"instances", instancesDocument("<Instance id='1' renderableRef='leaf' node='1'/>")},
               {"house", contentDocument(kHouse)},
               {"tour", kTour}}));

    for (const Shortage shortage : {Shortage::eOnce, Shortage::eForGood}) {
        bool read = false;
        const auto readAll = [&] {
            read = false;
            try {
                DWFBufferInputStream stream(bytes);
                DWFPackageReader reader(stream);
                DWFSection& sheet = *reader.getManifest()->getSections()->get();
                sheet.readDescriptor();
                reader.getManifest()->getGlobalSections()->get()->readDescriptor();
                drainStream(*reader.extract(u"tour", true));
                // Set last, so it is true only if every step before it went through and the sheet
                // has found its content definition.
                read = sheet.getContentDefinition() != nullptr;
            } catch (const std::exception&) {
            }
        };
        // After a refusal any exception will do, as long as nothing stays behind. The final run,
        // in which nothing is refused, has to read everything.
        sweep(shortage, readAll, [&](bool failed) { return read || failed ? "" : "not read"; });
    }
}

}  // namespace
}  // namespace memory_test

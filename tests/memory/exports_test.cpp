// Every export on every kind of file, with each allocation failing in turn.

#include "tests/filter/support.h"
#include "tests/memory/allocator.h"

namespace memory_test {
namespace {

using namespace filter_test;

// A sweep takes time by the square of the allocations, so samples should be small.
struct Sample {
    const char* name;
    const char* path;
    bool draws = true;
    bool redirected = false;  // read through the host's file routines, which takes a temporary copy
    bool large = false;
    size_t share = 0, shares = 1;  // of the allocations that are tried
};

const Sample kFixedPage{.name = "FixedPage", .path = "fuzz/seeds/read/fixed-page-texts.dwfx", .large = true};
const Sample kSamples[] = {
    {.name = "SheetSet", .path = "samples/sheet-set.dwf", .large = true},
    {"AsciiStream", "fuzz/seeds/read/ascii-601.w2d"},
    {"CompressedStream", "fuzz/seeds/read/binary-601-compressed.w2d"},
    {"ClassicWithBlocks", "fuzz/seeds/read/binary-55.w2d"},
    {"OldCompression", "fuzz/seeds/read/binary-36-compressed.w2d"},
    {.name = "RedirectedPackage", .path = "fuzz/seeds/read/package.dwf", .redirected = true},
    {"ModelViews", "fuzz/seeds/read/model-views.dwf"},
    {.name = "DWFx", .path = "fuzz/seeds/read/package.dwfx", .draws = false},
    kFixedPage,
    {.name = "Model", .path = "fuzz/seeds/read/model.dwfx"},
};

// What a call has delivered. It takes no memory.
struct Outcome {
    void note(const void* bytes, size_t count) {
        for (const char byte : std::string_view(static_cast<const char*>(bytes), count)) digest = digest * 31 + byte;
    }

    int code = 0;
    size_t digest = 0;
};

int decodeImage(const void*, BitmapRecord* bitmap, int recordSize, int bitsPerPixel, int, int, int, int) {
    const int result = Rastiq_InitBitmap(bitmap, recordSize, 2, 2, bitsPerPixel);
    return result == FLT_SUCCESS ? Rastiq_AllocBitmapData(bitmap, 1) : result;
}

class Exports : public Filter, public testing::WithParamInterface<std::tuple<Sample, Shortage>> {
protected:
    static constexpr int kPixels = 16;

    Exports() {
        const std::string bytes = readFile(std::filesystem::path(DWF_SOURCE_DIR) / sample.path);
        setFile(bytes);
        if (sample.redirected) redirect();
        infoRequest.decodeImage = loadRequest.decodeImage = decodeImage;
    }
    ~Exports() override {
        if (sample.redirected) Rastiq_ExchangeIoFunctions(&io);
    }

    void redirect() {
        io.open = [](const char16_t* name, int flags, int mode, void* user) {
            return Rastiq_DefaultFileIo1(name, flags, mode, user);
        };
        io.read = Rastiq_DefaultFileIo2;
        io.write = Rastiq_DefaultFileIo3;
        io.seek = Rastiq_DefaultFileIo4;
        io.close = Rastiq_DefaultFileIo5;
        Rastiq_ExchangeIoFunctions(&io);
        ASSERT_TRUE(Rastiq_IsIoRedirected());
    }

    // `call` fills `outcome`; `afterwards` adds what takes memory to look at. Where `whole`, a success must have
    // delivered the same as with all the memory there is. A drawing may instead load as far as it was read.
    void sweepCall(
        bool whole, const std::function<int()>& call, const std::function<void()>& afterwards = [] {}) {
        const auto work = [&] {
            outcome = {};
            outcome.code = call();
        };
        work();
        afterwards();
        const Outcome expected = outcome;
        ASSERT_EQ(expected.code, FLT_SUCCESS);

        const auto judge = [&](bool failed) -> std::string {
            if (outcome.code != FLT_SUCCESS)
                return failed && outcome.code < 0 ? "" : "code " + std::to_string(outcome.code);
            afterwards();
            return outcome.digest == expected.digest || (failed && !whole) ? "" : "success with another result";
        };
        // Of a large sample, every allocation is tried only in the one way, and without the sanitizers.
        const Shortage shortage = std::get<Shortage>(GetParam());
        const size_t step = sample.large && (kSanitized || shortage == Shortage::eForGood) ? 29 : 1;
        sweep(shortage, work, judge, step * sample.shares, step * sample.share);
    }

    const Sample sample = std::get<Sample>(GetParam());
    RastiqIoFunctions io{};
    Outcome outcome;
};

class DrawingExports : public Exports {};

TEST_P(DrawingExports, InfoAndFreeData) {
    sweepCall(false, [&] {
        FilterData data{};
        infoRequest.filterData = &data;
        const int code = fltInfo(&infoRequest);
        outcome.note(&info.pageCount, sizeof info.pageCount);
        outcome.note(&info.maximum.x, sizeof info.maximum.x);
        return fltFreeData(data.pair, 0) == FLT_SUCCESS ? code : 0;
    });
}

TEST_P(DrawingExports, Load) {
    loadRequest.mode = FLT_LOAD_INTO_FILTER;
    loadRequest.width = loadRequest.height = kPixels;
    loadRequest.user = &outcome;
    loadRequest.rowCallback = [](void*, BitmapRecord*, const uint8_t* pixels, uint32_t, int32_t, int32_t, void* user) {
        static_cast<Outcome*>(user)->note(pixels, kPixels);
        return int(FLT_SUCCESS);
    };
    sweepCall(false, [&] {
        BitmapRecord bitmap{};
        bitmap.bitsPerPixel = 8;
        loadRequest.bitmap = &bitmap;
        return fltLoad(&loadRequest);
    });
}

TEST_P(DrawingExports, Save) {
    ASSERT_EQ(fltLoad(&loadRequest), FLT_SUCCESS);
    SaveRequest request{fileName.c_str(), FLT_FORMAT_DWF, FLT_DATA_VECTOR, &drawing};
    sweepCall(
        true, [&] { return fltSave(&request); }, [&] { outcome.digest = readFile(path).size(); });
}

TEST_P(Exports, Properties) {
    sweepCall(true, [&] {
        MetadataItem items[8] = {};
        MetadataItemList list{nullptr, items};
        MetadataRequest request{fileName.c_str(), &list, [](MetadataItemList*, int32_t) -> int { return FLT_SUCCESS; }};
        const int code = fltReadFileMetaDataItems(&request);
        outcome.note(items, sizeof items);
        return code;
    });
}

std::string nameOf(const testing::TestParamInfo<Exports::ParamType>& info) {
    const Sample& sample = std::get<Sample>(info.param);
    return sample.name + (sample.shares > 1 ? std::to_string(sample.share + 1) : "") +
           (std::get<Shortage>(info.param) == Shortage::eOnce ? "Once"s : "ForGood"s);
}

auto everyShortageOn(bool onlyDrawings) {
    std::vector<Sample> samples(std::begin(kSamples), std::end(kSamples));
    std::erase_if(samples, [&](const Sample& sample) { return onlyDrawings && !sample.draws; });
    return testing::Combine(testing::ValuesIn(samples), testing::Values(Shortage::eOnce, Shortage::eForGood));
}

INSTANTIATE_TEST_SUITE_P(OutOfMemory, Exports, everyShortageOn(false), nameOf);
INSTANTIATE_TEST_SUITE_P(OutOfMemory, DrawingExports, everyShortageOn(true), nameOf);

TEST_F(Filter, KeepsNoTextsOfFormerFiles) {
    MetadataRequest request{fileName.c_str(), nullptr, nullptr};
    loadRequest.mode = FLT_LOAD_INTO_FILTER;  // a vector of the host's would keep what is loaded
    const std::function<void()> calls[] = {[&] { fltInfo(&infoRequest); }, [&] { fltLoad(&loadRequest); },
                                           [&] { fltReadFileMetaDataItems(&request); }};
    int texts = 0;
    const auto blocksKeptOfANewFile = [&](const std::function<void()>& call) {
        std::string manifest = "<Manifest><Properties>";
        for (int i = 0; i < 50; ++i) manifest += "<Property name='" + std::to_string(++texts) + "'/>";
        setFile("(DWF V06.00)" + zip({{"manifest.xml", manifest + "</Properties></Manifest>"}}));
        return runFailing(SIZE_MAX, Shortage::eOnce, call).blocksKept;
    };
    for (const auto& call : calls) {
        blocksKeptOfANewFile(call);
        EXPECT_EQ(blocksKeptOfANewFile(call), 0u);
    }
}

// Judged by its page and side file, less the names that are new each time. A font that there was no memory to cut
// down is embedded whole.
class DwfxExport : public Exports {};

TEST_P(DwfxExport, Save) {
    ASSERT_EQ(fltLoad(&loadRequest), FLT_SUCCESS);
    SaveRequest request{fileName.c_str(), FLT_FORMAT_DWFX, FLT_DATA_VECTOR, &drawing};
    const std::string show =
        "unzip -p " + shellWord(path) + " '*.fpage' '*-????????????.xml' | sed -E 's/N?[-0-9A-F]{32,}//g'";
    sweepCall(
        true, [&] { return fltSave(&request); },
        [&] { outcome.digest = std::hash<std::string>()(runCommand(show).output); });
}

// Takes longer than all others together, and so is shared out among tests that can run side by side.
std::vector<Sample> sharesOf(Sample sample, size_t count) {
    std::vector<Sample> shares(count, sample);
    for (size_t i = 0; i < count; ++i) shares[i].share = i, shares[i].shares = count;
    return shares;
}

INSTANTIATE_TEST_SUITE_P(OutOfMemory, DwfxExport,
                         testing::Combine(testing::ValuesIn(sharesOf(kFixedPage, 8)),
                                          testing::Values(Shortage::eOnce, Shortage::eForGood)),
                         nameOf);

// A broken descriptor is passed over. One that there was no memory for is not broken.
TEST_F(Filter, APageNeverLosesItsScaleForLackOfMemory) {
    setFile("(DWF V06.00)" +
            zip({{"manifest.xml",
                  "<Manifest><Sections><Section type='com.rovuzoda.dwf.ePlot'><Toc><Resource href='w'/>"
                  "<Resource role='descriptor' mime='text/xml' href='d'/></Toc></Section></Sections></Manifest>"},
                 {"d",
                  "<Page><Resources><GraphicResource href='w' transform='2 0 0 0 0 2 0 0 0 0 1 0 0 0 0 1'/>"
                  "</Resources>" +
                      std::string(200, ' ') + "</Page>"},
                 {"w", stream("L 0,0 100,50 ")}}));
    int code = 0;
    sweep(
        Shortage::eOnce, [&] { code = fltInfo(&infoRequest); },
        [&](bool failed) { return (code == FLT_SUCCESS ? info.maximum.x == 200 : failed) ? "" : "another scale"; });
}

}  // namespace
}  // namespace memory_test

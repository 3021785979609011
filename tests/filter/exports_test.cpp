/*
 * Checks the exported functions of the filter as a host sees them: their results for good, missing
 * and damaged input, the records they fill, and the rows of pixels they deliver. The fixture holds
 * one request for each kind of call, and a test changes the fields it is about and then calls the
 * function directly. What fltInfo has read can be kept in a pair that a later fltLoad paints from
 * and the host frees at the end. Several tests replace the file routines of the host and then
 * compare opened with closed files.
 */
#include "tests/filter/support.h"

namespace filter_test {
namespace {

using Exports = Filter;

// Twice as wide as high. The sizes expected from fltInfo below follow from this shape.
const std::string kWide = stream("(Color 0,0,0,255) L 0,0 1000,500 ");

// The header is included into an empty source and compiled as C11 with warnings as errors, so
// anything that only C++ understands fails here.
TEST(Interface, HeaderIsC) {
    const auto [status, output] = runCommand("gcc -std=c11 -pedantic -Wall -Wextra -Werror -fsyntax-only -I" +
                                             shellWord(DWF_SOURCE_DIR) + " -x c -include Common/dwffilter.h /dev/null");
    EXPECT_EQ(status, 0) << output;
}

#ifdef DWFFILTER_LIBRARY
// The list is complete and sorted by name. A function newly exported has to be added in its place,
// and a helper that becomes visible by accident is noticed.
TEST(Interface, LibraryShowsFiveSymbols) {
    EXPECT_EQ(runCommand("LC_ALL=C nm -D --defined-only --format=just-symbols " + shellWord(DWFFILTER_LIBRARY)).output,
              "fltFreeData\nfltInfo\nfltLoad\nfltReadFileMetaDataItems\nfltSave\n");
}
#endif

// The letters and the version must fit together: 00.55 goes with DWF, 06.00 with W2D. The last two
// W2D cases differ by one blank, 15 bytes against 16. Only the longer one is recognised, and then
// fails with -7 for having no content.
TEST_F(Exports, KnowsStreamsByTheirFirstBytes) {
    const std::pair<std::string, int> cases[] = {
        {"(DWF V00.55) L 0,0 9,9 (EndOfDWF)", 1},
        {"(W2D V06.00) L 0,0 9,9 (EndOfDWF)", 1},
        {"(W2D V05.00) L 0,0 9,9 (EndOfDWF)", -9},
        {"(DWF V05.00) L 0,0 9,9 (EndOfDWF)", -9},
        {"(DWF V06.00) L 0,0 9,9 (EndOfDWF)", -9},
        {"(W2D V06.01)   ", -9},
        {"(W2D V06.01)    ", -7},
        {"", -9},
    };
    for (const auto& [bytes, result] : cases) EXPECT_EQ(load(bytes), result) << bytes;
}

TEST_F(Exports, RefusesWhatIsNoFile) {
    EXPECT_EQ(fltInfo(&infoRequest), -9);
    EXPECT_EQ(fltLoad(&loadRequest), -9);
    EXPECT_EQ(readProperties(), -14);
    std::filesystem::create_directory(path);
    EXPECT_EQ(fltInfo(&infoRequest), -9);
    EXPECT_EQ(readProperties(), -14);
}

// Both names lead to a readable file in memory, so only the length can be the reason for the
// refusal: 263 characters pass, 264 do not.
TEST_F(Exports, RefusesNamesThatAreTooLong) {
    MemoryFiles memory;
    for (const auto& [length, result] : {std::pair{263, 1}, {264, -14}}) {
        const std::u16string name(length, u'n');
        memory.files[name] = kWide;
        // The string lives for one pass of the loop, so the call has to follow within it.
        loadRequest.fileName = name.c_str();
        EXPECT_EQ(fltLoad(&loadRequest), result);
    }
    EXPECT_EQ(memory.opened, memory.closed);
}

TEST_F(Exports, MissingDataIsReported) {
    setFile(kWide);
    // Takes the request by value and clears one pointer in the copy, so each check starts from a
    // request that is otherwise complete.
    const auto without = [](auto call, auto request, auto member) {
        request.*member = nullptr;
        return call(&request);
    };
    EXPECT_EQ(fltInfo(nullptr), -13);
    EXPECT_EQ(without(fltInfo, infoRequest, &InfoRequest::fileName), -13);
    EXPECT_EQ(without(fltInfo, infoRequest, &InfoRequest::info), -13);
    EXPECT_EQ(without(fltInfo, infoRequest, &InfoRequest::pageOptions), -13);
    EXPECT_EQ(fltLoad(nullptr), -13);
    EXPECT_EQ(without(fltLoad, loadRequest, &LoadRequest::fileName), -13);
    EXPECT_EQ(without(fltLoad, loadRequest, &LoadRequest::vector), -13);
    EXPECT_EQ(without(fltLoad, loadRequest, &LoadRequest::pageOptions), -13);
    BitmapRecord bitmap{};
    // Once there is a bitmap to paint into, the callback for its rows is required as well.
    loadRequest.bitmap = &bitmap;
    EXPECT_EQ(without(fltLoad, loadRequest, &LoadRequest::rowCallback), -13);

    const SaveRequest save{fileName.c_str(), FLT_FORMAT_DWF, FLT_DATA_VECTOR, &drawing};
    EXPECT_EQ(fltSave(nullptr), -13);
    EXPECT_EQ(without(fltSave, save, &SaveRequest::fileName), -13);
    EXPECT_EQ(without(fltSave, save, &SaveRequest::vector), -13);

    setFile(stream("(Title t)"));
    MetadataItemList list{};
    // The callback reports success without providing any room, which the filter has to notice
    // before it writes an item. The title above makes sure that there is one to write.
    MetadataRequest metadata{fileName.c_str(), &list, [](MetadataItemList*, int32_t) { return 1; }};
    EXPECT_EQ(fltReadFileMetaDataItems(nullptr), -13);
    EXPECT_EQ(without(fltReadFileMetaDataItems, metadata, &MetadataRequest::fileName), -13);
    EXPECT_EQ(without(fltReadFileMetaDataItems, metadata, &MetadataRequest::list), -13);
    EXPECT_EQ(without(fltReadFileMetaDataItems, metadata, &MetadataRequest::makeRoom), -13);
    EXPECT_EQ(fltReadFileMetaDataItems(&metadata), -13) << "the list was given no room";
    EXPECT_EQ(fltFreeData(nullptr, 0), 1);
}

TEST_F(Exports, UnknownLoadModeIsRefused) {
    loadRequest.mode = 2;
    EXPECT_EQ(load(kWide), -9);
}

TEST_F(Exports, InfoFillsTheRecord) {
    setFile(kWide);
    page = {96, 72, 5};
    // Values that fltInfo must leave alone, as the check below shows.
    info.page = info.pageCount = 77;
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    EXPECT_EQ(std::tuple(info.format, info.width, info.height, info.bitsPerPixel, info.imageBytes),
              std::tuple(0x91, 640, 480, 24, 1920u * 480));
    EXPECT_EQ(std::tuple(info.xResolution, info.yResolution, info.units), std::tuple(96, 72, 0));
    EXPECT_EQ(std::tuple(info.page, info.pageCount, page.page), std::tuple(77, 77, 5));
    EXPECT_THAT(info.hostFlags, testing::ElementsAre(1, 1));
    EXPECT_THAT(info.vectorFlags, testing::ElementsAre(1, 0x40));
    // The line of 1000 by 500 is fitted to 8 by 4 and moved by a margin of 0.25.
    EXPECT_EQ((Points{xy(info.minimum), xy(info.maximum)}), (Points{{0.25, 0.25}, {8.25, 4.25}}));
}

// Sizes of zero or less fall back to 640 by 480, an unknown way of fitting counts as the box, and
// 0 bits count as 24. Rows are filled up to a multiple of 4 bytes: 33 pixels of 1 bit need 5
// bytes, take 8, and make 80 in 10 rows. The last case needs more than 32 bits for its
// 30,000,000,000 bytes.
TEST_F(Exports, InfoSizesThePicture) {
    setFile(kWide);
    const struct {
        SizeOptions asked;
        int32_t bits, width, height;
        uint64_t bytes;
    } cases[] = {
        {{33, 10, FLT_FIT_NONE}, 1, 33, 10, 80},
        {{-1, 0, FLT_FIT_BOX}, 8, 640, 320, 640 * 320},
        {{400, 100, 99}, 32, 200, 100, 800 * 100},
        {{400, 100, FLT_FIT_WIDTH}, 32, 400, 200, 1600 * 200},
        {{100, 100, FLT_FIT_HEIGHT}, 32, 200, 100, 800 * 100},
        {{100'000, 100'000, FLT_FIT_NONE}, 0, 100'000, 100'000, 30'000'000'000},
    };
    for (const auto& [asked, bits, width, height, bytes] : cases) {
        infoRequest.extended = asked;
        infoRequest.bitsPerPixel = bits;
        ASSERT_EQ(fltInfo(&infoRequest), 1);
        EXPECT_EQ(std::tuple(info.width, info.height, info.imageBytes), std::tuple(width, height, bytes));
    }
    infoRequest.extended = {1, 100, FLT_FIT_NONE};
    EXPECT_EQ(fltInfo(&infoRequest), -9);
}

TEST_F(Exports, BasicRecordGetsBasicFieldsOnly) {
    setFile(kWide);
    // One byte short of the extended record. The filter then goes by the basic size, ignores the
    // bits asked for and must not touch units, which may lie beyond the memory of the host.
    info.size = FLT_EXTENDED_INFO_SIZE - 1;
    info.units = 77;
    infoRequest.basic = {30, 20, FLT_FIT_NONE};
    infoRequest.extended = {50, 40, FLT_FIT_NONE};
    infoRequest.bitsPerPixel = 8;
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    EXPECT_EQ(std::tuple(info.width, info.height, info.bitsPerPixel, info.units), std::tuple(30, 20, 24, 77));
}

// The stream breaks off within a polygon. The same file gives -9 at first and -7 once width and
// height are set, and neither call may leave a pair that the host would have to free.
TEST_F(Exports, FailedInfoHandsOutNothing) {
    setFile("(W2D V06.01) P 3 0,0 1,");
    FilterData data{};
    infoRequest.filterData = &data;
    EXPECT_EQ(fltInfo(&infoRequest), -9);
    info.width = info.height = 2;
    EXPECT_EQ(fltInfo(&infoRequest), -7);
    EXPECT_EQ(data.pair, nullptr);
}

TEST_F(Exports, HostsVectorIsFilledButNotFreed) {
    setFile(kWide);
    FilterData data{};
    infoRequest.filterData = &data;
    infoRequest.vector = &drawing;
    drawing.stamp = 5;
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    VectorPair* const pair = data.pair;
    // Not owned means that freeing the pair spares the drawing, and its stamp stays as the host
    // set it.
    EXPECT_EQ(std::tuple(pair->vector, pair->owned, drawing.stamp), std::tuple(&drawing, 0, 5));

    setFile(stream("L 0,0 1,1 L 5,5 6,6 "));
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    // The second call fills the existing pair again instead of making another one, so there is
    // only one to free.
    EXPECT_EQ(data.pair, pair);
    EXPECT_EQ(fltFreeData(pair, 1), 1) << "must leave the pair for the next call to free";
    EXPECT_EQ(fltFreeData(pair, 0), 1);
    // The drawing is still usable after the pair is gone, and holds just the two lines of the
    // second file.
    EXPECT_EQ(drawing.layers(), "Layer:2");
}

// ---- Rows ----

class Rows : public Filter {
protected:
    // Asks for rows instead of a drawing. The callback is a plain function pointer and finds its
    // fixture through the user pointer. It expects rows one at a time, counted from 0, and uses
    // the number of flags collected so far as the number of the next row.
    Rows() {
        bitmap.bitsPerPixel = 24;
        loadRequest.mode = FLT_LOAD_INTO_FILTER;
        loadRequest.bitmap = &bitmap;
        loadRequest.user = this;
        loadRequest.hostPointer = &page;
        loadRequest.rowCallback = [](void* host, BitmapRecord* bitmap, const uint8_t* pixels, uint32_t flags,
                                     int32_t row, int32_t count, void* user) {
            Rows& me = *static_cast<Rows*>(user);
            EXPECT_EQ(std::tuple(host, bitmap, row, count), std::tuple(&me.page, &me.bitmap, int(me.flags.size()), 1));
            me.flags.push_back(flags);
            // With 8 bits a pixel is an index into the palette. With 24 bits pixel 10 lies at
            // bytes 30 to 32 as blue, green and red, which are put together with red lowest.
            me.middle.push_back(bitmap->bitsPerPixel == 8 ? bitmap->palette[pixels[10]]
                                                          : pixels[32] | pixels[31] << 8 | pixels[30] << 16);
            me.redirected = Rastiq_IsIoRedirected();
            return row == me.stopAt ? 0 : 1;
        };
        // Red above, blue below.
        setFile(stream(
            "F (Color 255,0,0,255) P 4 0,50 100,50 100,100 0,100 (Color 0,0,255,255) P 4 0,0 100,0 100,40 0,40 "));
    }

    // The rows collected before are dropped first, because the callback checks each row number
    // against their count.
    int paint(int32_t width, int32_t height) {
        flags.clear();
        middle.clear();
        loadRequest.width = width;
        loadRequest.height = height;
        return fltLoad(&loadRequest);
    }

    BitmapRecord bitmap{};
    int32_t stopAt = -1;
    std::vector<uint32_t> flags;
    std::vector<RastiqColor> middle;  // pixel 10 of each row
    bool redirected = false;
};

// Every row carries 3, the first adds 4 and the last adds 8, so a single row has 15. After the
// callback returned 0 no further row arrives, and the load returns 0 as well.
TEST_F(Rows, AreFlaggedAndCanBeStopped) {
    EXPECT_EQ(paint(21, 1), 1);
    EXPECT_THAT(flags, testing::ElementsAre(15));
    EXPECT_EQ(paint(21, 3), 1);
    EXPECT_THAT(flags, testing::ElementsAre(7, 3, 11));
    stopAt = 1;
    EXPECT_EQ(paint(21, 3), 0);
    EXPECT_THAT(flags, testing::ElementsAre(7, 3));
}

TEST_F(Rows, ComeFromTheTopInTheHostsDepth) {
    page = {300, 150, 0};
    loadRequest.hasBackground = 1;
    loadRequest.background = 0x00FF00;
    for (const int bits : {24, 8}) {
        bitmap.bitsPerPixel = bits;
        // The square picture is fitted to the width of 21 and centred in 101 rows, so it covers
        // about rows 40 to 60. Row 10 is background, 45 lies in the red upper half and 56 in the
        // blue lower one.
        ASSERT_EQ(paint(21, 101), 1);
        EXPECT_EQ(std::tuple(middle[10], middle[45], middle[56]), std::tuple(0x00FF00u, 0x0000FFu, 0xFF0000u)) << bits;
    }
    EXPECT_EQ(std::tuple(bitmap.xResolution, bitmap.yResolution), std::tuple(300, 150));
}

TEST_F(Rows, ImpossiblePicturesDeliverNone) {
    EXPECT_EQ(paint(0, 10), -13);
    EXPECT_EQ(paint(100'000, 100'000), -1);
    bitmap.bitsPerPixel = 7;
    EXPECT_EQ(paint(21, 21), -13);
    EXPECT_THAT(flags, testing::IsEmpty());
}

TEST_F(Rows, PairIsPaintedWithoutTheFile) {
    FilterData data{};
    infoRequest.filterData = loadRequest.filterData = &data;
    infoRequest.hasBackground = 1;
    infoRequest.background = 0x123456;
    ASSERT_EQ(fltInfo(&infoRequest), 1);
    // From here on only the pair can supply the picture. The background given to fltInfo is kept
    // with it, as row 10 shows.
    std::filesystem::remove(path);
    ASSERT_EQ(paint(21, 101), 1);
    EXPECT_EQ(std::tuple(middle[10], middle[45]), std::tuple(0x123456u, 0x0000FFu));

    // When a drawing is asked for, no rows are delivered even though the bitmap and the callback
    // are still set.
    loadRequest.mode = FLT_LOAD_INTO_VECTOR;
    EXPECT_EQ(paint(21, 101), 1);
    EXPECT_THAT(flags, testing::IsEmpty());
    fltFreeData(data.pair, 0);
}

// Coordinates, line width, radius and text height are at the ends of 32 bits, and the plot reaches
// to 1e300. Sums and products of these must not break the painting; how the picture looks is not
// checked.
TEST_F(Rows, SurviveCoordinatesAtTheEndsOfTheirRange) {
    setFile(stream(plotInfo("in", "-1e300 -1e300 1e300 1e300") +
                   "(LineWeight 2147483647) L -2147483648,-2147483648 2147483647,2147483647 "
                   "R 2147483647,0 2147483647 (Font (Height 2147483647))(Text -2147483648,0 wide)"));
    EXPECT_EQ(paint(21, 21), 1);
}

// A package held by the host's own file routines is first copied to the folder named by TMP. The
// copy must be gone after success as well as after failure, and the routines of the host must be
// in force again each time.
TEST_F(Rows, OfARedirectedPackageComeThroughACopyThatIsGoneAfterwards) {
    const Scratch temporary;
    const std::string package = readFile(DWF_SOURCE_DIR "/samples/sheet-set.dwf");
    std::filesystem::remove(path);
    MemoryFiles memory;
    memory.files[fileName] = package;
    setenv("TMP", temporary.path().c_str(), 1);
    EXPECT_EQ(paint(21, 3), 1);
    EXPECT_TRUE(redirected) << "the host has its routines back before the rows arrive";
    EXPECT_EQ(readProperties(), 1);
    // Cut off after 200 bytes, the package can still be copied but not read, so the copy has to be
    // removed on the way out of an error.
    memory.files[fileName].resize(200);
    EXPECT_EQ(fltInfo(&infoRequest), -9);
    EXPECT_TRUE(std::filesystem::is_empty(temporary.path()));

    // With no folder to copy to, the call fails before it can read the package, and the file
    // opened from the host must be closed all the same.
    setenv("TMP", (temporary / "missing").c_str(), 1);
    EXPECT_EQ(fltInfo(&infoRequest), -14);
    unsetenv("TMP");
    EXPECT_TRUE(Rastiq_IsIoRedirected());
    EXPECT_EQ(memory.opened, memory.closed);
}

}  // namespace
}  // namespace filter_test

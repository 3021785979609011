/*
 * Runs the command line program through a shell, as a user would, and judges it by its exit
 * status, its exact messages, the files it leaves and the pixels it paints. A test writes a
 * drawing as text into its own scratch folder, runs commands there, and reads the resulting PNG
 * back to look at single pixels or to compare two pictures. Helpers in the middle build JPEG, PNG
 * and package bytes by hand, so that broken, giant or costly images can be tried. The later tests
 * also open saved packages with independent viewers and compare those pictures with the program's
 * own. Several tests run commands in which a later step uses files of an earlier one, so the order
 * within them matters.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <png.h>
#include <zlib.h>

#include <vector>

#include "host/limits.h"
#include "tests/support/dwfx.h"
#include "tests/support/scratch.h"

// This one needs <cstdio> before it.
#include <jpeglib.h>

namespace {

using namespace testing_support;
using namespace std::string_literals;
using testing::HasSubstr;
using testing::StartsWith;
namespace fs = std::filesystem;

// Words of a shell command.
const std::string kHost = shellWord(DWFHOST);
// Already quoted for the shell, so these can be joined into a command as they are, but not
// compared with a path in a message.
const std::string kPlan = shellWord(DWF_SOURCE_DIR "/samples/floor-plan.w2d");
const std::string kSet = shellWord(DWF_SOURCE_DIR "/samples/sheet-set.dwf");

// Holds the decoded pixels of a PNG file as packed rows of red, green and blue, top row first. A
// file that cannot be read fails the test without stopping it.
struct Picture {
    explicit Picture(const fs::path& path) {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        EXPECT_TRUE(png_image_begin_read_from_file(&image, path.c_str())) << image.message;
        image.format = PNG_FORMAT_RGB;
        width = image.width;
        height = image.height;
        bytes.resize(PNG_IMAGE_SIZE(image));
        // The stride of 0 asks for rows without padding, on which the index in at() relies.
        EXPECT_TRUE(png_image_finish_read(&image, nullptr, bytes.data(), 0, nullptr)) << image.message;
    }

    // 0xRRGGBB.
    int at(int x, int y) const {
        // Only the first byte is checked against the end of the buffer. A y below the picture
        // throws, but an x beyond the width quietly reads from the next row.
        const size_t i = 3 * (y * width + x);
        return bytes.at(i) << 16 | bytes[i + 1] << 8 | bytes[i + 2];
    }

    // The share of the colour values that differ plainly.
    double differenceTo(const Picture& other) const {
        // Counts single channels, not pixels, and a step of 64 or less is ignored, so smoothing
        // and JPEG loss hardly matter. The other picture must have at least as many bytes, or at()
        // throws; surplus bytes in it go unnoticed.
        size_t count = 0;
        for (size_t i = 0; i < bytes.size(); ++i) count += std::abs(bytes[i] - other.bytes.at(i)) > 64;
        return double(count) / bytes.size();
    }

    int width, height;
    std::vector<uint8_t> bytes;
};

// GoogleTest makes a new fixture object for each test, so each one starts with its own scratch
// folder and a fresh in.w2d.
class Host : public testing::Test {
protected:
    Host() {
        // Red above and blue below, twice as wide as high.
        draw("F (Color 255,0,0,255) P 4 0,50 200,50 200,100 0,100 (Color 0,0,255,255) P 4 0,0 200,0 200,50 0,50 ");
    }

    // The name is fixed, so a second call within a test replaces the drawing that the constructor
    // or an earlier call wrote.
    void draw(const std::string& opcodes) { writeFile(scratch / "in.w2d", "(W2D V06.01)" + opcodes + "(EndOfDWF)"); }

    // Runs a shell command in the scratch folder, where "host" is the program.
    CommandResult run(const std::string& command) {
        // "$@" passes the arguments on with their quoting intact. As a shell function, "host"
        // cannot be started by tools such as timeout, and in the background it would run within a
        // subshell; tests that need the program itself use kHost.
        return runCommand("cd " + shellWord(scratch.path()) + "; host() { " + kHost + " \"$@\"; }; " + command);
    }

    // The output holds standard error as well as standard output, so warnings appear in it. The
    // status is that of the last command: in "a; b" or "a | b" a failure of a goes unnoticed here.
    std::string succeed(const std::string& command) {
        const auto [status, output] = run(command);
        EXPECT_EQ(status, 0) << command << ": " << output;
        return output;
    }

    // The empty output is part of the check: a picture painted with a warning fails here. Tests
    // that expect a warning call succeed() and read out.png themselves.
    Picture render(const std::string& arguments) {
        EXPECT_EQ(succeed("host render " + arguments + " out.png"), "");
        return Picture(scratch / "out.png");
    }

    Scratch scratch;
};

TEST_F(Host, ExplainsItself) {
    EXPECT_EQ(succeed("host --version"), "dwfhost " DWF_VERSION "\n");
    EXPECT_THAT(succeed("host --help"), HasSubstr("properties"));
    EXPECT_THAT(succeed("host render --help"), HasSubstr("--background RRGGBB"));
    // The unquoted $c vanishes when it is empty, so the first turn asks for the general help. grep
    // finds lines of more than 80 characters and exits with 1 when there are none, hence the "||
    // true".
    EXPECT_EQ(succeed("for c in '' info render convert; do host $c --help; done | grep -E '.{81}' || true"), "");
}

TEST_F(Host, PrintsInformation) {
    // 640 by 480 pixels of 3 bytes make the 921600 bytes. The drawing of 200 by 100 units covers 8
    // by 4 inches, from 0.25 to 8.25 and from 0.25 to 4.25.
    EXPECT_EQ(succeed("host info in.w2d"),
              "format: 0x91\nkind: W2D stream\nwidth: 640\nheight: 480\nbits: 24\nbytes: 921600\n"
              "minimum: 0.25 0.25\nmaximum: 8.25 4.25\nunits: 0\nunit: inches\n");
    // Fitting to the width ignores the height of 10: a sheet of 420 by 297 millimetres at 420
    // pixels is 297 high, and 420 * 297 * 3 is 374220.
    EXPECT_EQ(succeed("host info " + kSet + " --page 2 --size 420x10 --fit width"),
              "format: 0x91\nkind: DWF 6 package\nwidth: 420\nheight: 297\nbits: 24\nbytes: 374220\n"
              "minimum: 0 0\nmaximum: 420 297\nunits: 5\nunit: millimetres\npage: 2\npages: 3\n");
    EXPECT_THAT(succeed("host convert in.w2d saved.dwf; host info saved.dwf"), HasSubstr("kind: classic DWF file\n"));
}

TEST_F(Host, PrintsEachPropertyOnOneLine) {
    // The hexadecimal title is an omega, a line feed, an escape and an x. Both control characters
    // must come out as spaces, or a property could break its line or steer the terminal.
    draw("(Title \"03A9000A001B0078\")(Author me)");
    EXPECT_EQ(succeed("host properties in.w2d"), "author: me\ntitle: Ω  x\n");
}

TEST_F(Host, PicturesHaveTheSizeAskedFor) {
    // The drawing is twice as wide as high. In a box of 300x50 the height is the limit, which
    // gives 100x50; by width it becomes 300x150. Without --fit the size is taken as it is,
    // whatever the proportions.
    const std::tuple<const char*, int, int> cases[] = {
        {"", 1600, 800},
        {"--size 33x70", 33, 70},
        {"--size 1x1", 1, 1},
        {"--size 300x50 --fit box", 100, 50},
        {"--size 300x50 --fit width", 300, 150},
        {"--size 30x50 --fit height", 100, 50},
    };
    for (const auto& [options, width, height] : cases) {
        const Picture picture = render(std::string(options) + " in.w2d");
        EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(width, height)) << options;
    }
}

TEST_F(Host, PicturesAreUprightAndTrueAtEveryDepth) {
    for (const std::string bits : {"4", "8", "16", "24", "32"}) {
        // In a square of 41 pixels the drawing is 41 wide and about 20 high, so it lies between
        // rows 10 and 31. Row 2 is therefore background, row 15 the red half and row 25 the blue
        // one. An upside-down picture would swap the last two.
        const Picture p = render("in.w2d --size 41x41 --background 00FFFF --bits " + bits);
        EXPECT_EQ(std::tuple(p.at(20, 2), p.at(20, 15), p.at(20, 25)), std::tuple(0x00FFFF, 0xFF0000, 0x0000FF))
            << bits;
    }
    // Here the drawing lies between rows 40 and 61, and row 55 is in its blue half, which turns
    // black, while the paper stays white.
    const Picture p = render("in.w2d --size 41x101 --bits 1");
    EXPECT_EQ(std::tuple(p.at(20, 2), p.at(20, 55)), std::tuple(0xFFFFFF, 0));
}

TEST_F(Host, AThinGreyLineStaysWholeInAPictureOfOneBit) {
    // Grey 134 is just lighter than the middle of the scale, so plain rounding to one bit would
    // turn the line white. The frame fixes the scale at one pixel a unit.
    draw("(Color 134,134,134,255) P 5 0,0 200,0 200,100 0,100 0,0 L 0,40 200,43 ");
    const Picture p = render("in.w2d --size 201x101 --bits 1");
    // The line runs from row 60 on the left to row 57 on the right, well within rows 50 to 69. The
    // frame's own lines stay outside the columns and rows looked at, so any ink found belongs to
    // the slanted line.
    for (int x = 2; x < 199; ++x) {
        int ink = 0;
        for (int y = 50; y < 70; ++y) ink += p.at(x, y) == 0;
        ASSERT_GE(ink, 1) << x;
    }
}

TEST_F(Host, FailuresAreOneLineAndLeaveNoFile) {
    writeFile(scratch / "junk", "This is a letter, not a drawing.");
    writeFile(scratch / "cut", "(W2D V06.01) P 3 0,0 1,");
    // Messages show the path as it was given, without the shell's quotes, so kSet would not match.
    const std::string set = DWF_SOURCE_DIR "/samples/sheet-set.dwf";
    // Each entry is a command and the whole of what it may print. A line break in a file name is
    // shown as "?", which keeps the message on one line. The "ulimit -f 1" entries make a write
    // fail midway, and /dev/full makes it fail at once. A name without an ending, such as "out",
    // is accepted; a wrong ending is not.
    const std::pair<std::string, std::string> cases[] = {
        {"host info none", "none: the file is missing (-9)"},
        {"host properties none", "none: the file is missing (-14)"},
        {"host render . out", ".: a folder, not a drawing (-9)"},
        {"host render junk out", "junk: not a drawing that can be read (-9)"},
        {"host convert cut out", "cut: the drawing is damaged or cut short (-7)"},
        {"host info cut", "cut: the drawing is damaged or cut short (-7)"},
        {"host render cut out", "cut: the drawing is damaged or cut short (-7)"},
        {"host info 'two\nlines'", "two?lines: the file is missing (-9)"},
        {"host info in.w2d --size 9x1", "in.w2d: a side of 1 pixel is too short (-9)"},
        {"host render in.w2d in.w2d", "in.w2d: pictures are written as PNG only; end the name with .png"},
        {"host render in.w2d .jpg", ".jpg: pictures are written as PNG only; end the name with .png"},
        {"host render in.w2d out --size 0x9", "in.w2d: a picture of 0x9 pixels and 24 bits is impossible (-13)"},
        {"host render in.w2d out --size 9x9 --bits 7",
         "in.w2d: a picture of 9x9 pixels and 7 bits is impossible (-13)"},
        {"host render in.w2d out --size 100000x100000",
         "in.w2d: a picture of 100000x100000 pixels and 24 bits would take too much memory or time; "
         "try a smaller --size (-1)"},
        {"host render " + kSet + " out --page 9", set + ": there is no page 9, only pages 1 to 3"},
        {"host convert " + kSet + " out --page 0", set + ": there is no page 0, only pages 1 to 3"},
        {"host info in.w2d --page 2", "in.w2d: there is no page 2, only page 1"},
        {"host render in.w2d plan.JPG", "plan.JPG: pictures are written as PNG only; end the name with .png"},
        {"host convert in.w2d plan.png", "plan.png: convert saves drawings; render paints pictures"},
        {"host convert in.w2d ./plan.dxf",
         "./plan.dxf: drawings are saved as DWF or DWFx; end the name with .dwf or .dwfx"},
        {"host render in.w2d none/out", "none/out: cannot be created: No such file or directory (-14)"},
        {"host convert in.w2d .", ".: cannot be created: Is a directory (-14)"},
        {"ulimit -f 1; host convert in.w2d out.dwfx", "out.dwfx: cannot be written to the end (-5)"},
        {"host convert in.w2d /dev/full", "/dev/full: cannot be written to the end (-5)"},
        {"host render in.w2d /dev/full --size 9x9", "/dev/full: cannot be written to the end (-5)"},
        {"ulimit -f 1; host render in.w2d out", "out: cannot be written to the end (-5)"},
        {"host info in.w2d >/dev/full", "standard output: cannot be written to the end (-5)"},
        {"host info in.w2d --size 5", "dwfhost: --size: \"5\" is not of the form WxH; see --help"},
    };
    for (const auto& [command, line] : cases) {
        const auto [status, output] = run(command);
        EXPECT_EQ(std::pair(status, output), std::pair(1, line + "\n")) << command;
        // The same three files must remain after each command. The -A shows hidden names too, so a
        // temporary file left behind would be noticed.
        EXPECT_EQ(succeed("ls -A"), "cut\nin.w2d\njunk\n") << command;
    }
}

TEST_F(Host, PipesAndLinksStayWhatTheyAre) {
    // Opening a pipe for writing waits for a reader, so cat is started first, in the background.
    // The final wait lets it finish piped.png before that is read.
    succeed("mkfifo pipe; cat pipe >piped.png & host render in.w2d pipe --size 9x7; wait");
    EXPECT_TRUE(fs::is_fifo(scratch / "pipe"));
    EXPECT_EQ(Picture(scratch / "piped.png").height, 7);

    // Only root may give it any group.
    const std::string group = succeed("echo old >target; chgrp 12345 target 2>/dev/null; stat -c %g target");
    // Writing through the link must change the target's content but keep the link, the group and
    // the mode. Replacing the link by a new file would lose all three.
    succeed("chmod 640 target; ln -s target link; host convert in.w2d link");
    EXPECT_TRUE(fs::is_symlink(scratch / "link"));
    EXPECT_EQ(succeed("stat -c %g target"), group);
    EXPECT_EQ(fs::status(scratch / "target").permissions(), fs::perms(0640));
    // The bytes sent through a pipe must equal those saved to the file. The status is that of cmp.
    succeed("host convert in.w2d /dev/stdout | cmp - target");
}

TEST_F(Host, SavingWaitsForAPipesReaderAndNoticesWhenItLeaves) {
    // timeout needs a program, not the shell function, and ends the test after 20 seconds if
    // saving never returns.
    const std::string convert = "timeout 20 " + kHost + " convert in.w2d ";
    // For half a second the pipe has no reader, and saving must wait instead of failing. The 12
    // bytes that head takes are exactly the header. A plain wait returns 0, so a complaint by the
    // writer would show in the output only.
    EXPECT_EQ(succeed("mkfifo pipe; " + convert + "pipe & sleep 0.5; timeout 20 head -c 12 pipe; wait"),
              "(DWF V00.55)");

    std::string lines;  // more than a pipe holds
    // The product i * i * i exceeds 32 bits from i = 1626 on. Being unsigned it wraps by
    // definition, where int would be undefined. The scattered points pack poorly, which keeps the
    // saved data large.
    for (unsigned i = 0; i < 40'000; ++i)
        lines += "P 1 " + std::to_string(i * i % 31'991) + "," + std::to_string(i * i * i % 30'011) + " ";
    draw(lines);
    // The status is that of head, so succeed() holds although saving fails. The message goes to
    // standard error and is not swallowed by /dev/null.
    EXPECT_EQ(succeed(convert + "/dev/stdout | head -c 12 >/dev/null"),
              "/dev/stdout: cannot be written to the end (-5)\n");
}

TEST_F(Host, APageThatShowsNothingGetsAWarning) {
    for (const std::string options : {"", "--bits 1", "--bits 8", "--bits 16", "--bits 32"}) {
        // The second drawing does paint a line, but in the colour of its background, so it counts
        // as empty too.
        for (const std::string opcodes : {"", "(Background 9,99,199,255)(Color 9,99,199,255) L 0,0 9,9 "}) {
            draw(opcodes);
            EXPECT_EQ(succeed("host render in.w2d out.png --size 33x9 " + options),
                      "warning: page 1 of in.w2d is empty\n")
                << options << opcodes;
            const std::string warning = "warning: out.dwf shows nothing; images and models are not saved\n";
            // The first conversion makes a new file and the second replaces one that is itself
            // empty. Both must pass with a warning; replacing a drawing that shows something is
            // refused, as a later test checks.
            EXPECT_EQ(succeed("rm -f out.dwf; host convert in.w2d out.dwf; host convert in.w2d out.dwf"),
                      warning + warning)
                << opcodes;
        }
        // The counterpart: one black polygon covers the whole page. The picture has a single
        // colour, yet the page is not empty, and render() insists on silence.
        draw("(Color 0,0,0,255) F P 4 0,0 32,0 32,8 0,8 ");
        render("in.w2d --size 33x9 " + options);
    }
}

TEST_F(Host, APageThatLosesItsTextsForWantOfAFontGetsAWarning) {
    // This configuration names no font folder, so fontconfig finds no font at all. Its cache goes
    // to the scratch folder as well.
    writeFile(scratch / "fonts.conf", "<fontconfig><cachedir>cache</cachedir></fontconfig>");
    const std::string renderWithoutFonts = "FONTCONFIG_FILE=$PWD/fonts.conf " + kHost + " render in.w2d out.png";
    EXPECT_EQ(succeed(renderWithoutFonts), "");
    for (const std::string others : {"", "L 0,0 9,9 "}) {
        // U+200B has no width and no ink, so nothing is lost by lacking a font. The page may still
        // be reported as empty, which is why only the word "font" is ruled out.
        draw("(Color 0,0,0,255)" + others + "(Font (Height 9))(Text 0,0 \"200B\")");
        EXPECT_THAT(succeed("host render in.w2d out.png"), testing::Not(testing::HasSubstr("font")));
        // With and without a line beside the text the output must be this one warning; a page left
        // blank for want of a font is not called empty as well.
        draw("(Color 0,0,0,255)" + others + "(Font (Height 9))(Text 0,0 Mill)");
        EXPECT_EQ(succeed(renderWithoutFonts),
                  "warning: page 1 of in.w2d is painted without its texts: no font is installed\n");
        render("in.w2d");
    }
}

TEST_F(Host, APageThatIsPaintedOverWithoutEndIsRefused) {
    // 20,000 rounds of four points make the 80000 announced. The outline crosses the same area
    // again and again, so the cost grows with the picture's size: the default size is refused,
    // while 9x9 pixels are painted.
    std::string zigzag = "(Color 0,0,0,255) F P 80000 ";
    for (int i = 0; i < 20'000; ++i) zigzag += "0,0 9,9 0,9 9,0 ";
    draw(zigzag);
    EXPECT_THAT(run("host render in.w2d out.png").output, HasSubstr(" too much memory or time; try a smaller --size"));
    render("in.w2d --size 9x9");
}

TEST_F(Host, ASavedTextKeepsItsStandIn) {
    // The font is not expected to be installed under this name, so another takes its place. The
    // saved file must lead to the same choice, or the letters would differ: of the 60,000 colour
    // values fewer than 60 may.
    draw("(Color 0,0,0,255)(Font (Name simplex))(Text 0,0 Mill)");
    const Picture source = render("in.w2d --size 200x100");
    succeed("host convert in.w2d saved.dwf");
    EXPECT_LT(render("saved.dwf --size 200x100").differenceTo(source), 0.001);
}

TEST_F(Host, ConvertingOntoItselfWorksOrLeavesTheFile) {
    succeed("cp " + kPlan + " plan");
    // The size limit makes the write fail midway. The comparison after it shows that the source is
    // not touched until the new file is complete.
    EXPECT_EQ(run("ulimit -f 1; host convert plan plan").status, 1);
    succeed("cmp plan " + kPlan);
    succeed("host convert plan plan");
    // The new header proves that the second attempt did replace the file.
    EXPECT_THAT(readFile(scratch / "plan"), StartsWith("(DWF V00.55)"));
}

TEST_F(Host, ASetIsNotReplacedByOneOfItsSheets) {
    const Sheet sheet{"<Path Stroke='#FF0000' Data='M0,6000L8000,0'/>"};
    writeFile(scratch / "two.dwfx", packDwfx(dwfxParts({sheet, sheet})));
    writeFile(scratch / "one.dwfx", packDwfx(dwfxParts({sheet})));
    succeed("cp " + kSet + " three.dwf; ln -s three.dwf link.dwf");
    const std::string keeps = " sheets or models and would be left with one; name another file\n";
    // The same file is named by another path, and then through a link. The refusal must go by the
    // file itself, not by the spelling of its name.
    EXPECT_EQ(run("host convert three.dwf ./three.dwf --page 2").output, "./three.dwf: has 3" + keeps);
    EXPECT_EQ(run("host convert three.dwf link.dwf").output, "link.dwf: has 3" + keeps);
    EXPECT_EQ(run("host convert two.dwfx two.dwfx").output, "two.dwfx: has 2" + keeps);
    succeed("cmp three.dwf " + kSet);
    // One sheet may replace one sheet, and a new name is free to take a single sheet of a set. The
    // && makes each step count.
    succeed("host convert one.dwfx one.dwfx && host convert three.dwf first.dwf && host convert first.dwf first.dwf");
}

TEST_F(Host, ADrawingIsNotReplacedByItsPicture) {
    // The copy has no ending, so the rule about .png does not stop the command first, and the
    // check for the same file is what is reached.
    EXPECT_EQ(run("cp in.w2d plan; host render plan ./plan").output,
              "./plan: is the drawing itself; name another file\n");
    succeed("cmp plan in.w2d");
}

TEST_F(Host, AnXpsFileIsADwfxPackage) {
    succeed("host convert in.w2d saved.XPS");
    EXPECT_THAT(succeed("host info saved.XPS"), HasSubstr("kind: DWFx package\n"));
}

TEST_F(Host, AProgramThatIsStoppedLeavesNothingBehind) {
    // Saving must last long enough for its temporary file to be seen, because the loop below ends
    // only then. The changing colours keep the lines from being merged into a few.
    std::string lines;
    for (int i = 0; i < 300'000; ++i) {
        const std::string shade = std::to_string(i % 256);
        lines += "(Color " + shade + ",0,0,255) L " + std::to_string(i) + ",0 0," + shade + " ";
    }
    draw(lines);
    for (const char* name : {"out.dwfx", "out.dwf"}) {
        const std::string convert = kHost + " convert in.w2d " + name;
        // TMP points into the scratch folder so that files left there would be listed. The loop
        // waits for the temporary file, then the program gets the signal twice, the second perhaps
        // during its cleanup. 143 is 128 + 15, the status of a process ended by SIGTERM. kHost is
        // used directly so that $! is the program and not a subshell.
        EXPECT_EQ(
            succeed("exec 2>/dev/null; mkdir -p temporary; export TMP=$PWD/temporary; " + convert +
                    " & until ls .dwfhost-*; do :; done >/dev/null; kill $! $!; wait $!; echo $?; ls -A . temporary"),
            "143\n.:\nin.w2d\ntemporary\n\ntemporary:\n");
    }
}

TEST_F(Host, SavedSheetsLookLikeTheirSources) {
    const Picture first = render(kPlan + " --size 840x594");
    for (const std::string page : {"1", "2", "3"}) {
        const Picture source = render(kSet + " --size 840x594 --page " + page);
        // Page 1 looks like the plan and the others must not, which proves that --page chooses.
        // Without this, saving page 1 each time could pass.
        EXPECT_EQ(source.differenceTo(first) > 0.02, page != "1") << page;
        succeed("host convert " + kSet + " saved.dwf --page " + page);
        EXPECT_LT(render("saved.dwf --size 840x594").differenceTo(source), 0.001) << page;
    }
}

// ---- Embedded images: 16 by 16 pixels, red above and blue below ----

std::vector<uint8_t> imagePixels() {
    std::vector<uint8_t> pixels(16 * 16 * 3);
    // The first 128 pixels are the upper 8 rows of 16. They get full red, channel 0, and the rest
    // full blue, channel 2.
    for (size_t i = 0; i < 16 * 16; ++i) pixels[3 * i + (i < 128 ? 0 : 2)] = 255;
    return pixels;
}

std::string pngImage() {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = image.height = 16;
    image.format = PNG_FORMAT_RGB;
    std::string bytes(1000, '\0');
    // Goes in as the room available and comes back as the length used.
    png_alloc_size_t size = bytes.size();
    png_image_write_to_memory(&image, bytes.data(), &size, 0, imagePixels().data(), 0, nullptr);
    return bytes.substr(0, size);
}

// The same pixels as cyan, magenta, yellow and black.
std::vector<uint8_t> imageInks(uint8_t full) {
    // With full = 255, magenta is set throughout, with yellow above and cyan below: magenta and
    // yellow give red, cyan and magenta give blue. With full = 0 all values are inverted, black
    // included.
    std::vector<uint8_t> inks(16 * 16 * 4, 255 - full);
    for (size_t i = 0; i < 16 * 16; ++i) inks[4 * i + 1] = inks[4 * i + (i < 128 ? 2 : 0)] = full;
    return inks;
}

// With `scans` it is progressive, and each scan after the first brings one coefficient. Inks are inverted for Adobe.
enum class Jpeg { eColors, eInks, eAdobeInks };
std::string jpegImage(int scans = 0, Jpeg kind = Jpeg::eColors) {
    jpeg_compress_struct encoder;
    jpeg_error_mgr errors;
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    // The result is taken from this array, but the library moves to memory of its own when the
    // room runs out. The image must therefore stay below 4000 bytes.
    uint8_t bytes[4000], *start = bytes;
    unsigned long size = sizeof bytes;
    jpeg_mem_dest(&encoder, &start, &size);
    encoder.image_width = encoder.image_height = 16;
    const bool hasInks = kind != Jpeg::eColors;
    encoder.input_components = hasInks ? 4 : 3;
    encoder.in_color_space = hasInks ? JCS_CMYK : JCS_RGB;
    // Needs the colour space set before it. It also chooses whether the Adobe marker is written,
    // so that is overridden afterwards.
    jpeg_set_defaults(&encoder);
    encoder.write_Adobe_marker = kind == Jpeg::eAdobeInks;
    std::vector<jpeg_scan_info> script = {{3, {0, 1, 2}, 0, 0, 0, 0}};
    // Scan 1 brings coefficient 1 of component 1, scan 2 that of component 2, scan 3 that of
    // component 0, and scan 4 coefficient 2 of component 1. The last coefficient is 63, so there
    // can be at most 190 scans, and this works for three components only.
    for (int i = 1; i < scans; ++i) script.push_back({1, {i % 3}, (i + 2) / 3, (i + 2) / 3, 0, 0});
    if (scans > 0) encoder.scan_info = script.data();
    encoder.num_scans = scans;
    jpeg_start_compress(&encoder, TRUE);
    std::vector<uint8_t> pixels = hasInks ? imageInks(kind == Jpeg::eInks ? 255 : 0) : imagePixels();
    // The library advances next_scanline with each row written; the step is 48 bytes for colours
    // and 64 for inks.
    for (JSAMPROW row = pixels.data(); encoder.next_scanline < 16; row += 16 * encoder.input_components)
        jpeg_write_scanlines(&encoder, &row, 1);
    jpeg_finish_compress(&encoder);
    jpeg_destroy_compress(&encoder);
    return {bytes, bytes + size};
}

std::string imageAlone(const std::string& bytes, const std::string& opcode = "Image JPEG") {
    std::string hex;
    // Taking each char as uint8_t matters: a negative one would index before the digits. The count
    // in the opcode is that of the bytes, half that of the digits.
    for (const uint8_t byte : bytes) hex += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return "(" + opcode + " 1 16,16 0,0 100,100 (" + std::to_string(bytes.size()) + " " + hex + "))";
}

// The image fills the left half, and a green square behind it in the stream the right one.
std::string withImage(const std::string& bytes, const std::string& opcode = "Image JPEG") {
    return imageAlone(bytes, opcode) + " F (Color 0,255,0,255) P 4 100,0 200,0 200,100 100,100 ";
}

TEST_F(Host, OfAStreamsImagesOnlyThoseMarkedAsJpegAreShown) {
    // The image covers the left 32 columns, so one sample lies in its red half and one in its blue
    // half. The mask keeps the top two bits of a channel, which lets a JPEG's slightly wrong 254
    // pass as 255.
    const auto halves = [&](const std::string& opcodes) {
        draw(opcodes);
        const Picture p = render("in.w2d --size 64x32");
        const int strong = 0xC0C0C0;
        return std::pair(p.at(8, 4) & strong, p.at(8, 28) & strong);
    };
    const std::pair shown(0xC00000, 0x0000C0), paper(0xC0C0C0, 0xC0C0C0);
    EXPECT_EQ(halves(withImage(jpegImage())), shown);
    EXPECT_EQ(halves(withImage(jpegImage(dwfhost::limits::kJpegScans))), shown);
    EXPECT_EQ(halves(withImage(jpegImage(0, Jpeg::eInks))), shown);
    EXPECT_EQ(halves(withImage(jpegImage(0, Jpeg::eAdobeInks))), shown);
    // The last two bytes are the end marker. Losing them is harmless, whereas a cut of four bytes,
    // tried further down, makes the image unreadable.
    EXPECT_EQ(halves(withImage(jpegImage().substr(0, jpegImage().size() - 2))), shown) << "without its end marker";
    EXPECT_EQ(halves(withImage(pngImage(), "Group4PNGImage PNG")), paper);
    EXPECT_EQ(halves(withImage(pngImage())), shown) << "the decoder goes by the bytes, not by the mark";
    // The closing chunk takes 12 bytes. The other 8 are the checksum of the data chunk and that of
    // the packed data, so all rows are still there.
    EXPECT_EQ(halves(withImage(pngImage().substr(0, pngImage().size() - 20))), shown)
        << "nothing behind the rows counts";
}

TEST_F(Host, ADrawingIsNotReplacedByAnEmptyOne) {
    // What does not show beside the scan does not count.
    draw("(Background 255,255,255,255) F P 4 0,0 200,0 200,200 0,200 (Color 0,0,0,255)(Text 0,0 ' ')" +
         imageAlone(jpegImage()));
    // new.dwf exists but has no content, so there is nothing to lose and a warning is enough. The
    // other two targets hold something and must stay as they are.
    succeed("cp in.w2d scan.dwf; cp " + kPlan + " plan.dwf; touch new.dwf");
    const std::string refusal = ": would be replaced by an empty drawing; images and models are not saved\n";
    EXPECT_EQ(run("host convert scan.dwf scan.dwf").output, "scan.dwf" + refusal);
    EXPECT_EQ(run("host convert scan.dwf plan.dwf").output, "plan.dwf" + refusal);
    succeed("cmp scan.dwf in.w2d && cmp plan.dwf " + kPlan);
    // The second turn replaces the empty drawing saved by the first, which is allowed as well.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(succeed("host convert scan.dwf new.dwf"),
                  "warning: new.dwf shows nothing; images and models are not saved\n");
    }
    // Only its paper is read, and that does not show.
    draw("(Background 255,255,255,255) F P 4 0,0 200,0 200,200 0,200 " + imageAlone(pngImage(), "Group4PNGImage PNG"));
    EXPECT_EQ(run("host convert scan.dwf in.w2d").output, "in.w2d" + refusal);
}

TEST_F(Host, OtherImagesCostAWarningOnly) {
    const std::string png = pngImage(), jpeg = jpegImage();
    // Behind the two bytes of the marker come two of length and one of precision, so the height
    // and width start at offset 5. Both become 0x3FFF, or 16383, which claims some 268 million
    // pixels for a file of a few hundred bytes.
    const std::string giant = std::string(jpeg).replace(jpeg.find("\xFF\xC0") + 5, 4, "\x3F\xFF\x3F\xFF");
    // Cuts before the last of nine scans. A progressive image that lacks a scan could be shown
    // coarsely, but it is expected to be left out.
    const std::string coarse = jpegImage(9).substr(0, jpegImage(9).rfind("\xFF\xDA"));
    const std::string unreadable = "no JPEG or PNG that can be read";
    const std::pair<std::string, std::string> cases[] = {
        {"GIF89a", unreadable},
        {png.substr(0, 60), unreadable},
        {jpeg.substr(0, jpeg.size() - 4), unreadable},
        {coarse, unreadable},
        {giant, unreadable},
        {giant + std::string(30'000, ' '), "too large"},  // long enough for its header to be believed
        {jpegImage(dwfhost::limits::kJpegScans + 1), unreadable}};
    for (const auto& [image, reason] : cases) {
        // The same image twice must cost one warning, not two.
        draw(withImage(image) + withImage(image));
        EXPECT_EQ(succeed("host render in.w2d out.png --size 64x32"),
                  "warning: an image is left out: it is " + reason + "\n");
        const Picture p(scratch / "out.png");
        // Where the image is left out the paper stays white, and the green square after it is
        // still painted.
        EXPECT_EQ(std::pair(p.at(16, 16), p.at(48, 16)), std::pair(0xFFFFFF, 0x00FF00));
    }
}

// ---- Images that ask for much ----

std::string bigEndian(uint32_t number) {
    // Built from a list of characters because a C string would end at the first zero byte: 8200
    // becomes 00 00 20 08.
    return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
}

std::string packed(const std::string& bytes) {
    // compressBound gives the largest size that packing can reach, so the buffer always suffices.
    std::string result(compressBound(bytes.size()), '\0');
    uLongf size = result.size();
    compress(reinterpret_cast<Bytef*>(result.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
             bytes.size());
    return result.substr(0, size);
}

std::string pngChunk(const std::string& body) {
    // The body starts with the four letters of the chunk's type. PNG leaves them out of the length
    // but includes them in the checksum, so "IEND" alone has length 0.
    return bigEndian(body.size() - 4) + body +
           bigEndian(crc32(0, reinterpret_cast<const Bytef*>(body.data()), body.size()));
}

std::string blackPng(uint32_t side, const std::string& otherChunks = "") {
    // One bit a pixel, rounded up to whole bytes, plus a filter byte for each row: a side of 1
    // needs 2 bytes, a side of 8200 needs 1026 * 8200 = 8,413,200. All zero means unfiltered rows
    // of black.
    const std::string size = bigEndian(side), rows((side + 7) / 8 * side + side, '\0');
    // The s suffix keeps the zero bytes of the header, at which a plain literal would end.
    return "\x89PNG\r\n\x1A\n" + pngChunk("IHDR" + size + size + "\1\0\0\0\0"s) + otherChunks +
           pngChunk("IDAT" + packed(rows)) + pngChunk("IEND");
}

TEST_F(Host, ADeepImageHasTheColoursOfAFlatOne) {
    // A filter byte and three channels of 16 bits. Dropping the lower halves of 8080, 4040 and
    // C8C8 gives the expected 8040C8.
    const std::string size = bigEndian(1), pixel = "\0\x80\x80\x40\x40\xC8\xC8"s;
    draw(withImage("\x89PNG\r\n\x1A\n" + pngChunk("IHDR" + size + size + "\x10\2\0\0\0"s) +
                   pngChunk("IDAT" + packed(pixel)) + pngChunk("IEND")));
    EXPECT_EQ(render("in.w2d --size 64x32").at(16, 16), 0x8040C8);
}

TEST_F(Host, AnImageMayHaveAllThePixelsThatTheFilterTakes) {
    // These are 67,240,000 pixels, but all of them zero, so the file itself stays small.
    draw(withImage(blackPng(8200)));
    EXPECT_EQ(render("in.w2d --size 64x32").at(16, 16), 0);
}

TEST_F(Host, TextsAndLargeProfilesOfAnImageAreNotUnpacked) {
    // A minimal colour profile of 7.9 million bytes: its own size first, then the colour spaces at
    // 16 and the signature at 36. Nearly all zero, it packs very small.
    std::string profile(7'900'000, '\0');
    profile.replace(0, 4, bigEndian(profile.size())).replace(16, 8, "GRAYXYZ ").replace(36, 4, "acsp");
    const std::string text = pngChunk("zTXta\0\0"s + packed(profile));
    std::string texts, images = "<PNG_Group4_Image Format='12' Ref='a' Width='1' Height='1' Area='0,0,100,100'/>";
    // Unpacking a thousand texts would mean 7.9 billion bytes, and so would unpacking the profile
    // of image b for each of its thousand uses. The limit of 5 seconds of processor time below
    // catches either.
    for (int i = 0; i < 1000; ++i) {
        texts += text;
        images += "<PNG_Group4_Image Format='12' Ref='b' Width='1' Height='1' Area='100,0,200,100'/>";
    }
    const std::string profiled = blackPng(1, pngChunk("iCCPa\0\0"s + packed(profile)));
    const Sheet sheet{.sideFile = images, .parts = {{"a", blackPng(1, texts)}, {"b", profiled}}};
    writeFile(scratch / "in.dwfx", packDwfx(dwfxParts({sheet})));
    EXPECT_EQ(succeed("ulimit -t 5; host render in.dwfx out.png --size 64x32"), "");
    const Picture p(scratch / "out.png");
    EXPECT_EQ(std::pair(p.at(16, 16), p.at(48, 16)), std::pair(0, 0));
}

// ---- DWFx, beside public viewers ----

class Viewers : public Host {
protected:
    Picture mutool(const std::string& file, const std::string& options, const std::string& page = "1") {
        // The copy stays behind as seen.xps, and the tests that run xpstopng read it, so they must
        // call this first. Anything the viewer says beyond the one known warning fails the test.
        const std::string said =
            succeed("cp " + file + " seen.xps; mutool draw -q -c rgb -o seen.png " + options + " seen.xps " + page);
        EXPECT_THAT(said, testing::AnyOf("", "warning: ICC support is not available\n"));
        return Picture(scratch / "seen.png");
    }

    // Left, top, right and bottom of what is not white.
    static std::array<int, 4> inkOf(const Picture& picture) {
        // Starts inside out, so the first inked pixel sets all four sides. A white picture returns
        // it unchanged, and right and bottom are the last inked pixels, not one past them.
        std::array box{picture.width, picture.height, 0, 0};
        for (int i = 0; i < picture.width * picture.height; ++i) {
            const int x = i % picture.width, y = i / picture.width;
            if (picture.at(x, y) == 0xFFFFFF) continue;
            box = {std::min(box[0], x), std::min(box[1], y), std::max(box[2], x), std::max(box[3], y)};
        }
        return box;
    }
};

// A frame around the whole paper makes our picture that of the page. `origin` is the logical x and y of its corner.
Sheet sheetByHand(int origin) {
    const auto at = [&](int offset) { return std::to_string(origin + offset); };
    // The page counts y downwards and the logical space upwards from the corner, on a height of
    // 6000. The arc's centre at 6500,2000 on the page is therefore 6500,4000 here, and the text's
    // baseline at 5000 becomes 1000.
    return {
        "<Path Name='N0' Stroke='#000000' Data='M0,0H8000V6000H0z'/>"
        "<Path Name='N1' Fill='#FF0000' Data='M500,500h2000v2000h-700v-1300h-600v1300h-700z'/>"
        "<Path Name='N2' Fill='#00FF00' Data='M3000,2500l900,-300 900,300 0,-2000 -1800,500'/>"
        "<Path Name='N3' Stroke='#0000FF' StrokeThickness='150' Data='M7500,2000a1000,1000 0 1 0 -1000,1000'/>"
        "<Glyphs Name='N4' Fill='#000000' FontRenderingEmSize='1200' FontUri='sans.ttf' OriginX='500' "
        "OriginY='5000' UnicodeString='HEMMING'/>",
        "<Polygon refName='N1'/><RenditionSync refName='N3'><Line_Weight Weight='150'/></RenditionSync>"
        "<Outline_Ellipse refName='N3' CenterX='" +
            at(6500) + "' CenterY='" + at(4000) +
            "' Start='0' End='49152'/>"
            "<RenditionSync refName='N4'><Font Name='Arial' Height='1200'/></RenditionSync>"
            "<Text refName='N4' StartPoint='" +
            at(500) + "," + at(1000) + "'/>"};
}

TEST_F(Viewers, OurPictureOfAPageByHandIsTheirs) {
    // The second origin still fits an int with the offsets added. The transform takes it back:
    // 2,000,000,000 * 0.0254 is 50,800,000, and 8000 units become the 203.2 millimetres of the
    // paper. Both sheets must look the same, which lost digits would prevent.
    Sheet inches = sheetByHand(0), farInMillimetres = sheetByHand(2'000'000'000);
    farInMillimetres.paper = "<Paper units='mm' width='203.2' height='152.4'/>";
    farInMillimetres.transform = "0.0254 0 0 0 0 0.0254 0 0 0 0 1 0 -50800000 -50800000 0 1";
    for (Sheet sheet : {inches, farInMillimetres}) {
        // fc-match prints the path without a line break, so it can be used directly.
        sheet.parts["sans.ttf"] = readFile(succeed("fc-match -f '%{file}' Arial"));
        writeFile(scratch / "in.dwfx", packDwfx(dwfxParts({sheet})));
        EXPECT_LT(render("in.dwfx --size 800x600").differenceTo(mutool("in.dwfx", "-r 100")), 0.012) << sheet.paper;
    }
    EXPECT_THAT(succeed("host info in.dwfx"), StartsWith("format: 0x178\n"));
}

TEST_F(Viewers, ImagesOfAFixedPageAreShown) {
    const Sheet sheet{.sideFile =
                          "<Image Format='8' Ref='a.jpg' Width='16' Height='16' Area='0,0,100,100'/>"
                          "<PNG_Group4_Image Format='12' Ref='b.png' Width='16' Height='16' Area='100,0,200,100'/>",
                      .parts = {{"a.jpg", jpegImage()}, {"b.png", pngImage()}}};
    writeFile(scratch / "in.dwfx", packDwfx(dwfxParts({sheet})));
    const Picture p = render("in.dwfx --size 64x32");
    // One column in the middle of each image: the JPEG on the left and the PNG on the right.
    for (const int x : {16, 48}) {
        EXPECT_EQ(std::pair(p.at(x, 4) & 0xC0C0C0, p.at(x, 28) & 0xC0C0C0), std::pair(0xC00000, 0x0000C0)) << x;
    }
}

TEST_F(Host, EqualObjectsOpenAgainHoweverWellTheyPack) {
    const auto at = [](int x, int y) { return std::to_string(x) + "," + std::to_string(y) + " "; };
    const auto ellipse = [&](int x, int y) { return "E " + at(x, y) + "4,3 "; };
    const auto triangle = [&](int x, int y) { return "P 3 " + at(x, y) + at(x + 5, y) + at(x, y + 5); };
    const auto reopen = [&](const std::string& name, int count, const auto& shape) {
        std::string all = "F ";
        // A grid of 1000 in a row, 10 units apart, so the shapes do not touch. They are alike, yet
        // no two share a place.
        for (int i = 0; i < count; ++i) all += shape(i % 1000 * 10, i / 1000 * 10);
        draw("(Color 255,0,0,255)" + all);
        succeed("host convert in.w2d " + name + " && host info " + name);
        // Less than a byte an object. The info command before this fails the test if a file packed
        // so tightly is refused when it is opened again.
        EXPECT_LT(fs::file_size(scratch / name), 300'000u) << name;
    };
    reopen("out.dwf", 300'000, ellipse);
    reopen("out.dwfx", 500'000, triangle);
}

TEST_F(Viewers, WhatTheExamplesWriteIsShown) {
    const std::string examples = shellWord(EXAMPLES);
    const std::string inputs =
        " \"$(fc-match -f '%{file}' Arial)\" " + shellWord(DWF_SOURCE_DIR "/samples/floor-plan.png") + " ";
    // The && stops at the first example that fails, and the status then tells.
    succeed(examples + "/copy_stream && " + examples + "/write_model model.dwfx && " + examples + "/write_sheet" +
            inputs + "sheet.dwfx && " + examples + "/write_drawing" + inputs + "drawing.dwfx");
    for (const char* file : {"text.w2d", "binary.w2d", "model.dwfx", "sheet.dwfx"}) render(file);

    // Our picture is that of the frame, which begins half an inch within the paper.
    const Picture ours = render("drawing.dwfx --size 1000x750"), theirs = mutool("drawing.dwfx", "-r 100");
    const auto inkWithin = [](const Picture& picture, int left, int top, int width, int height) {
        double count = 0;
        for (int i = 0; i < width * height; ++i) count += picture.at(left + i % width, top + i / width) != 0xFFFFFF;
        return count / (width * height);
    };
    for (const auto& [left, top, width, height] : {std::array{40, 40, 300, 70}, {50, 150, 778, 550}}) {
        // Compares the share of inked pixels, as the two painters differ in detail. The lower
        // bound of 0.1 keeps two blank areas from passing as equal.
        const double seen = inkWithin(theirs, left + 50, top + 50, width, height);
        EXPECT_GT(seen, 0.1);
        EXPECT_NEAR(inkWithin(ours, left, top, width, height), seen, 0.05);
    }

    succeed(examples + "/merge_packages both.dwfx sheet.dwfx drawing.dwfx");
    // The drawing was merged second, so it must be page 2 and match to the byte.
    EXPECT_EQ(mutool("both.dwfx", "-r 100", "2").bytes, theirs.bytes);
}

TEST_F(Viewers, ASavedPackageIsSoundAndLooksLikeItsSource) {
    succeed("host convert " + kPlan + " out.dwfx && unzip -q out.dwfx -d parts");
    // Fonts are not XML and are skipped. With "+", find itself fails when xmllint does, so a
    // malformed part is noticed.
    succeed("find parts -type f ! -name '*.odttf' -exec xmllint --noout {} +");
    // Takes each part named in the page and counts its relationships of the required kind. After
    // sort -u a single "1" means that each has exactly one; a missing or doubled one would add a
    // line, and a page naming no part would print nothing.
    EXPECT_EQ(
        succeed("cd parts/dwf/documents/*/sections/*; grep -oE '[-0-9A-F]{36}[.][a-z]+' *.fpage | sort -u | while "
                "read part; do grep -oE '<Relationship [^>]*>' _rels/*.fpage.rels | grep -F $part | "
                "grep -c /required-resource; done | sort -u"),
        "1\n");
    // The picture is dropped, but the call checks the viewer's messages and leaves seen.xps for
    // the next command.
    mutool("out.dwfx", "");
    EXPECT_EQ(succeed("xpstopng -r 30 seen.xps other"), "");
    EXPECT_LT(render("out.dwfx --size 400x283").differenceTo(render(kPlan + " --size 400x283")), 0.005);
}

TEST_F(Viewers, ASavedDrawingStandsUprightAndAsLargeAsTheMarginsAllow) {
    // Ink expected at 10 pixels an inch. The drawing of 200 by 100 is limited by the width: 100
    // pixels, and so 50 high. The other two are limited by the height of about 75 and are centred
    // between the sides.
    const std::pair<std::string, std::array<int, 4>> cases[] = {
        {"200", {5, 17, 104, 67}}, {"100", {16, 4, 93, 80}}, {"50", {35, 4, 74, 80}}};
    for (const auto& [right, box] : cases) {
        draw("F (Color 255,0,0,255) P 4 0,50 " + right + ",50 " + right + ",100 0,100 (Color 0,0,255,255) P 4 0,0 " +
             right + ",0 " + right + ",50 0,50 ");
        succeed("host convert in.w2d out.dwfx");
        const Picture seen = mutool("out.dwfx", "-r 10");
        const std::array ink = inkOf(seen);
        for (const int side : {0, 1, 2, 3}) EXPECT_NEAR(ink[side], box[side], 1) << right;
        EXPECT_EQ(std::pair(seen.at(55, 30), seen.at(55, 55)), std::pair(0xFF0000, 0x0000FF));
    }
}

TEST_F(Viewers, SavedWideLinesEndRoundAndLinesBehindAnArcKeepTheirPlace) {
    // The last line starts and ends at the same point, so it shows only if its ends are round. Its
    // middle is at (5000 / 25 + 20, 2000 / 25 + 30), which is 220,110 in the picture.
    draw(
        "(Color 0,0,0,255) P 5 0,0 10000,0 10000,7000 0,7000 0,0 (Circle 2000,2000 1000 0,16384) "
        "L 6000,1000 9000,1000 (LineWeight 1000) L 5000,5000 5000,5000 ");
    succeed("host convert in.w2d out.dwfx");
    EXPECT_EQ(mutool("out.dwfx", "-r 40").at(220, 110), 0);
    succeed("xpstopng -r 40 seen.xps other");
    const Picture other(scratch / "other-1.png");
    // The thin line may fall on either row and may be faint, so the darker one counts and any
    // clear tint is enough.
    EXPECT_LT(std::min(other.at(340, 260), other.at(340, 261)), 0xF0F0F0);
}

TEST_F(Viewers, AWideLineAlongTheExtentsStaysWithinTheMargins) {
    // Half of the pen's width lies outside the points, so the scale must leave room for it. The
    // box is that of the full area within the margins.
    draw("(Color 0,0,0,255)(LineWeight 3000) P 3 0,0 10000,0 10000,7000 ");
    succeed("host convert in.w2d out.dwfx");
    const std::array ink = inkOf(mutool("out.dwfx", "-r 10")), box{5, 4, 104, 80};
    for (const int side : {0, 1, 2, 3}) EXPECT_NEAR(ink[side], box[side], 1);
}

TEST_F(Viewers, ATinyArcIsNotSavedAsAWholeEllipse) {
    // The two lines only set the extents. The ellipse's centre falls on 220,170 and its half width
    // is 24 pixels, so a whole one would cross the row at 196. The scan ends before 244, where the
    // tiny arc itself may show.
    draw("(Color 0,0,0,255) L 0,0 10000,0 L 0,7000 1,7000 (Ellipse 5000,3500 600,300 100,101 0)");
    succeed("host convert in.w2d out.dwfx");
    const Picture seen = mutool("out.dwfx", "-r 40");
    for (int x = 150; x < 230; ++x) ASSERT_EQ(seen.at(x, 170), 0xFFFFFF) << x;
}

// The frame lies half an inch from the left edge of the page, and three quarters from the top.
TEST_F(Viewers, SavedTextsHaveThePaintersLetters) {
    const std::pair<std::string, std::string> cases[] = {{"(Name Arial)", "\"0048006D002090E85C4B00200048\""},
                                                         {"(Name Times)(Style bold italic)", "'Hemming'"},
                                                         {"(Name Nonesuch)(Style bold)", "'{}Hem'"}};
    for (const auto& [font, text] : cases) {
        draw("(Color 0,0,0,255) P 5 0,0 10000,0 10000,7000 0,7000 0,0 (Font " + font + "(Height 2000))(Text 300,3000 " +
             text + ")");
        succeed("host convert in.w2d out.dwfx");
        const Picture page = mutool("out.dwfx", "-r 40"), ours = render("in.w2d --size 400x280");
        int ink = 0, different = 0;
        // Leaves out a border of 5 pixels, where the frame is.
        for (int y = 5; y < 275; ++y) {
            for (int x = 5; x < 395; ++x) {
                const int theirs = page.at(x + 20, y + 30) & 0xFF, mine = ours.at(x, y) & 0xFF;
                ink += mine < 128;
                // Only near black against near white counts, so smoothed edges do not.
                different += std::abs(theirs - mine) > 200;
            }
        }
        // A page without any ink fails as well, because 0 is not less than 0.
        EXPECT_LT(different, ink / 10) << font;
    }
}

}  // namespace

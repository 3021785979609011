// dwfhost plays the host of the DWF filter: it fills the request records, calls the exports and shows what came back.

#include <CLI/CLI.hpp>
#include <charconv>
#include <csignal>
#include <cstdio>

#include "host/Commands.h"
#include "host/Failure.h"

namespace dwfhost {
namespace {

// Takes the text only if the whole of it is a number that fits the type. std::from_chars skips no
// blanks, accepts no plus sign and no 0x prefix, and reports an empty text or an overflow as an
// error.
template <class Number>
bool parseNumber(std::string_view text, Number& number, int base = 10) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    // from_chars stops without an error at the first character it cannot use, so "12px" would pass
    // as 12 if the end were not compared too.
    return error == std::errc() && end == text.data() + text.size();
}

// "640x480" splits at index 3 into 640 and 480. Only the form is checked here, so a zero passes.
// The size is set before the text is known to be good, which does no harm because addCommand
// throws when this returns false.
bool parseSize(std::string_view text, Options& options) {
    const size_t x = text.find('x');
    Size& size = options.size.emplace();
    // The test for npos has to come first: npos + 1 wraps to 0, and the second substr would then
    // take the whole text for the height.
    return x != text.npos && parseNumber(text.substr(0, x), size.width) && parseNumber(text.substr(x + 1), size.height);
}

// An unknown word falls through to FLT_FIT_HEIGHT as well, so the second line accepts that mode
// only if the word really was "height".
bool parseFit(std::string_view text, Options& options) {
    options.fitMode = text == "box" ? FLT_FIT_BOX : text == "width" ? FLT_FIT_WIDTH : FLT_FIT_HEIGHT;
    return options.fitMode != FLT_FIT_HEIGHT || text == "height";
}

// The length is checked because a shorter hexadecimal number would parse too. "0x1234" has six
// characters but is refused, as parsing stops at the x.
bool parseBackground(std::string_view text, Options& options) {
    uint32_t rgb = 0;
    if (text.size() != 6 || !parseNumber(text, rgb, 16)) return false;
    // Swaps the outer bytes, since the filter's colours keep red in the lowest one: FF8000 becomes
    // 0x0080FF.
    options.background = rgb >> 16 | (rgb & 0xFF00) | (rgb & 0xFF) << 16;
    return true;
}

// An option whose value a function of ours takes apart.
struct Choice {
    const char* name;
    const char* form;
    const char* help;
    bool (*parse)(std::string_view text, Options& options);
};

// The lambdas capture nothing, so they convert to the plain function pointer that Choice holds.
constexpr Choice kPage{"--page", "N", "The page of a package; 1 unless you name another",
                       [](std::string_view text, Options& options) { return parseNumber(text, options.page); }};
constexpr Choice kSize{"--size", "WxH", "The size of the picture in pixels; else 640x480", parseSize};
// Parses just as kSize does and differs only in the help, because a painted picture has another
// default size.
constexpr Choice kPaintedSize{"--size", "WxH",
                              "The size of the picture in pixels; else its longer\n"
                              "side has 1600, or with --fit the size is 640x480",
                              parseSize};
constexpr Choice kFit{"--fit", "box|width|height",
                      "Give the picture the drawing's proportions: within\nthe size, or keeping one side", parseFit};
constexpr Choice kBits{"--bits", "N", "Bits per pixel: 1, 4, 8, 16, 24 (default) or 32",
                       [](std::string_view text, Options& options) { return parseNumber(text, options.bitsPerPixel); }};
constexpr Choice kBackground{"--background", "RRGGBB", "A colour in place of the drawing's own background",
                             parseBackground};

// One subcommand: its help, the options it accepts and the function that runs once they are all
// parsed.
struct Command {
    const char* name;
    const char* help;
    const char* outputHelp;  // null without an output file
    std::vector<Choice> choices;
    void (*run)(const Options& options);
};

// Registers a subcommand whose callbacks fire later, inside app.parse. They hold `options` by
// reference, so it must outlive the parsing, but they copy the choice and the function pointer and
// need nothing of `command` by then.
void addCommand(CLI::App& app, const Command& command, Options& options) {
    CLI::App& parser = *app.add_subcommand(command.name, command.help);
    parser.add_option("FILE", options.input, "A DWF or W2D file")->type_name("")->required();
    if (command.outputHelp) parser.add_option("OUT", options.output, command.outputHelp)->type_name("")->required();
    for (const Choice& choice : command.choices) {
        // A text that the choice refuses becomes a ValidationError, which is a CLI::ParseError, so
        // main reports it with the hint at --help.
        const auto take = [choice, &options](const std::string& text) {
            if (!choice.parse(text, options)) {
                throw CLI::ValidationError(choice.name, "\"" + text + "\" is not of the form " + choice.form);
            }
        };
        parser.add_option_function<std::string>(choice.name, take, choice.help)->type_name(choice.form);
    }
    // CLI11 calls this after the subcommand's options have been taken, so `options` is complete.
    // What the command throws leaves through app.parse and reaches main.
    parser.callback([run = command.run, &options] { run(options); });
}

// Sets up the parser, and the command itself runs within app.parse. All subcommands share one
// Options, which works because exactly one of them must be given.
void run(int argc, char** argv) {
    const Command commands[] = {
        {"info", "Print kind, size, extents and pages", nullptr, {kPage, kSize, kFit}, printInfo},
        {"render",
         "Paint a page into a PNG file",
         "The picture; replaces a file of that name",
         {kPage, kPaintedSize, kFit, kBits, kBackground},
         render},
        {"properties", "Print title, author, dates and the like", nullptr, {}, printProperties},
        {"convert",
         "Save the first page, or another, as DWF or DWFx",
         "The new drawing; DWFx if it ends in .dwfx or .xps.\n"
         "Replaces a file of that name",
         {kPage},
         convert},
    };
    CLI::App app("Shows, describes and converts DWF drawings.", "dwfhost");
    app.set_version_flag("--version", "dwfhost " DWF_VERSION);
    app.require_subcommand(1);
    Options options;
    for (const Command& command : commands) addCommand(app, command, options);
    try {
        app.parse(argc, argv);
    } catch (const CLI::Success& helpOrVersion) {
        // Help and version arrive as exceptions although nothing went wrong. app.exit prints their
        // text, and the flush below then checks that output like any other.
        app.exit(helpOrVersion);
    }
    // Output is buffered, so a full disk may show only at this flush. ferror also catches a write
    // that failed earlier, while the command was printing.
    if (std::fflush(stdout) != 0 || std::ferror(stdout)) {
        throw Failure("standard output", "cannot be written to the end", FLT_WRITE_FAILED);
    }
}

}  // namespace
}  // namespace dwfhost

// Returns 0 on success and 1 after any failure. CLI::ParseError is a std::exception too, so its
// handler must stand before the general one to add the hint.
int main(int argc, char** argv) {
    // A closed pipe and a limit on the size of files are failed writes like any other: reported, and cleaned up.
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);
    try {
        dwfhost::run(argc, argv);
        return 0;
    } catch (const dwfhost::Failure& failure) {
        dwfhost::tell(failure.what());
    } catch (const CLI::ParseError& error) {
        dwfhost::tell(std::string("dwfhost: ") + error.what() + "; see --help");
    } catch (const std::exception& error) {
        dwfhost::tell(std::string("dwfhost: ") + error.what());
    }
    return 1;
}

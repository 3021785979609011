// Prints the segments, lines and shells of a 3D stream, or of all those in a package. Link dwf_package and w3d.
//
//     read_model FILE

#include <iostream>

#include "dwf/package/Manifest.h"
#include "dwf/package/reader/PackageReader.h"
#include "dwf/w3dtk/geometry/primitives.h"
#include "dwf/w3dtk/shapes/shell.h"
#include "dwf/w3dtk/structure/segments.h"

using namespace DWFPackaging;

namespace {

// A file may open any number of segments, or close more than it has opened.
std::ostream& indented(int64_t depth) { return std::cout << std::string(2 * std::clamp<int64_t>(depth, 0, 20), ' '); }

// `Execute` is called when the handler's members hold an opcode that was read.
struct SegmentPrinter : TK_Open_Segment {
    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        indented(toolkit.state.segment_depth - 1) << "segment \"" << name << "\"\n";
        return TK_Open_Segment::Execute(toolkit);
    }
};

struct LinePrinter : TK_Line {
    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        indented(toolkit.state.segment_depth) << "line";
        for (const float coordinate : points) std::cout << ' ' << coordinate;
        std::cout << '\n';
        return TK_Line::Execute(toolkit);
    }
};

struct ShellPrinter : TK_Shell {
    TK_Status Execute(BStreamFileToolkit& toolkit) override {
        indented(toolkit.state.segment_depth)
            << "shell of " << point_count() << " points, " << face_count() << " faces\n";
        return TK_Shell::Execute(toolkit);
    }
};

// Whether the stream was read to its Termination.
bool print_model(DWFInputStream& stream) {
    BStreamFileToolkit toolkit;
    toolkit.options.read_flags = w3d::Read_Any_Version;
    toolkit.ReplaceOpcodeHandler(TKE_Open_Segment, new SegmentPrinter);
    toolkit.ReplaceOpcodeHandler(TKE_Line, new LinePrinter);
    toolkit.ReplaceOpcodeHandler(TKE_Shell, new ShellPrinter);

    char buffer[16 * 1024];
    while (const size_t size = stream.read(buffer, sizeof buffer)) {
        const TK_Status status = toolkit.ParseStreamBuffer(buffer, int(size));
        if (status != TK_NeedMoreData) return status == TK_Done;
    }
    return false;
}

bool print_models(const DWFFile& file) {
    DWFPackageReader reader(file);
    DWFPackageReader::tPackageInfo info;
    reader.getPackageInfo(info);
    if (info.type == info.eUnknown) return print_model(*DWFFileInputStream::Open(file));
    for (DWFSection* section : reader.getManifest()->getSections()) {
        for (DWFResource* model : section->findResourcesByRole(DWFXML::Role::Graphics3D)) {
            std::cout << model->href().utf8() << '\n';
            const std::unique_ptr<DWFInputStream> stream = model->getInputStream();
            if (!stream || !print_model(*stream)) return false;
        }
    }
    return true;
}

}  // namespace

int main(int argc, char** argv) try {
    if (argc != 2) {
        std::cerr << "usage: read_model FILE\n";
        return 2;
    }
    if (print_models(DWFFile(argv[1]))) return 0;
    std::cerr << "The 3D stream is damaged or cut short\n";
    return 1;
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}

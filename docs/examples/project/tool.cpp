// Counts the lines of a 2D stream.

#include <iostream>

#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/file.h"

int main(int argc, char** argv) {
    if (argc != 2) {
        std::cerr << "usage: tool DRAWING.w2d\n";
        return 2;
    }
    // Static, so that the callback can count without capturing anything.
    static int lines = 0;
    WT_File file;
    file.set_filename(argv[1]);
    file.set_file_mode(WT_File::Read);
    file.polyline_callback = [](WT_Polyline&, WT_File&) -> WT_Result {
        ++lines;
        return WT_Result::Success;
    };
    WT_Result result = file.open();
    while (result == WT_Result::Success) result = file.read_and_dispatch_next();
    // Printed after a failure too, with the lines met until then: 0 if the file did not open. Only
    // End_Of_Drawing counts as success.
    std::cout << lines << " lines\n";
    return result == WT_Result::End_Of_Drawing ? 0 : 1;
}

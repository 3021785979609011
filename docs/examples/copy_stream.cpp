// Writes a 2D stream as text, copies it into a binary one, and reads that. Link w2d.
//
//     copy_stream        leaves text.w2d and binary.w2d in the current folder

#include <iostream>

#include "dwf/duzizu/drawables/polyline.h"
#include "dwf/duzizu/file.h"
#include "dwf/duzizu/rendition.h"

static WT_Result open(WT_File& file, const char* name, WT_File::WT_File_Mode mode) {
    file.set_filename(name);
    file.set_file_mode(mode);
    return file.open();
}

static WT_Result write_text(const char* name) {
    WT_File file;
    file.options.allow_binary_data = false;
    WT_TRY(open(file, name, WT_File::Write));

    // Attributes are written when a drawable needs them.
    file.wanted_rendition().color() = WT_Color(255, 0, 0);
    const WT_Logical_Point corners[] = {{0, 0}, {100, 0}, {100, 50}};
    WT_TRY(WT_Polyline(3, corners, true).serialize(file));
    return file.close();  // a failure to write may show only here
}

static WT_Result copy(const char* from, const char* to) {
    WT_File source, target;
    source.set_filename(from);
    WT_TRY(open(target, to, WT_File::Write));
    WT_TRY(target.copy_objects_from(source));
    return target.close();
}

static WT_Result print_lines(const char* name) {
    WT_File file;
    file.polyline_callback = [](WT_Polyline& line, WT_File& file) -> WT_Result {
        std::cout << "a line with " << int(file.rendition().color().rgba().r) << " of red:";
        for (const WT_Logical_Point& point : line.points()) std::cout << ' ' << point.x << ',' << point.y;
        std::cout << '\n';
        return WT_Result::Success;
    };
    WT_TRY(open(file, name, WT_File::Read));

    WT_Result result;
    while (result == WT_Result::Success) result = file.read_and_dispatch_next();
    return result == WT_Result::End_Of_Drawing ? file.close() : result;
}

static WT_Result run() {
    WT_TRY(write_text("text.w2d"));
    WT_TRY(copy("text.w2d", "binary.w2d"));
    return print_lines("binary.w2d");
}

int main() {
    const WT_Result result = run();
    if (result != WT_Result::Success) std::cerr << "failed with result " << result << '\n';
    return result;
}

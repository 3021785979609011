// How the cost of a 2D stream grows with the layers, links and object nodes that it defines and then refers to.

#include <memory>
#include <stdexcept>
#include <string>

#include "bench/measure.h"
#include "dwf/duzizu/file.h"
#include "dwf/duzizu/rendition.h"
#include "dwfcore/TempFile.h"

namespace {

using Select = void (*)(WT_File& file, int number, const WT_Counted_String& name);

// Throws on anything but the expected result, so a run that broke off early cannot be reported as
// a fast one.
void check(WT_Result result, WT_Result expected = WT_Result::Success) {
    if (result != expected) throw std::runtime_error("result " + std::to_string(result));
}

// The name and the mode have to be set before the file is opened.
void open(WT_File& file, const WT_Counted_String& name, WT_File::WT_File_Mode mode) {
    file.set_filename(name);
    file.set_file_mode(mode);
    check(file.open());
}

// Each is selected twice: the first time defines it, and the second has to find it.
void write_stream(const WT_Counted_String& name, Select select, int count) {
    WT_File file;
    open(file, name, WT_File::Write);
    // With a count of 50,000, step 50,000 selects number 1 and "item0" again, just as step 0 did.
    // A repeat thus comes a whole round after its definition, when all the others have been
    // defined too.
    for (int i = 0; i < 2 * count; ++i) {
        select(file, i % count + 1, std::string_view("item" + std::to_string(i % count)));
        // Selecting changes no more than the wanted rendition; this is what brings the file into
        // line with it.
        check(file.wanted_rendition().sync(file, WT_Rendition::All_Bits));
    }
    check(file.close());
}

void read_stream(const WT_Counted_String& name) {
    WT_File file;
    open(file, name, WT_File::Read);
    WT_Result result;
    while (result == WT_Result::Success) result = file.read_and_dispatch_next();
    // The loop stops at the first result that is not a success, and the end of the drawing is the
    // one that may stop it.
    check(result, WT_Result::End_Of_Drawing);
}

// The target is the null device, so the cost of storing the copy stays out of the figure.
void copy_stream(const WT_Counted_String& name) {
    WT_File source, target;
    source.set_filename(name);
    open(target, "/dev/null", WT_File::Write);
    check(target.copy_objects_from(source));
}

// The temporary file has to live as long as the measurements, since all of them work on its name.
void measure(const std::string& what, Select select) {
    const std::unique_ptr<DWFCore::DWFTempFile> scratch(DWFCore::DWFTempFile::Create(u"_lists_bench_", true));
    const WT_Counted_String name(scratch->file().name().view());
    const auto costs = [&](int count) {
        // The elements of a braced list are evaluated in order, so the stream is written before it
        // is read and copied. Each count overwrites the stream of the one before.
        return std::array{bench::seconds([&] { write_stream(name, select, count); }),
                          bench::seconds([&] { read_stream(name); }), bench::seconds([&] { copy_stream(name); })};
    };
    // Twice the items should cost twice the time, hence the target of 2. A search through all
    // earlier items would bring the ratio close to 4.
    const auto few = costs(50'000), many = costs(100'000);
    const char* const work[] = {"writing", "reading", "copying"};
    for (size_t i = 0; i < few.size(); ++i) {
        bench::report((work[i] + (" 100,000 " + what) + " / 50,000").c_str(), many[i], few[i], 2.0);
    }
}

}  // namespace

// The lambdas capture nothing, which lets them convert to the plain function pointer that Select
// is.
int main() {
    measure("layers", [](WT_File& file, int number, const WT_Counted_String& name) {
        file.wanted_rendition().layer() = WT_Layer(file, number, name);
    });
    measure("links", [](WT_File& file, int number, const WT_Counted_String& name) {
        file.wanted_rendition().url() = WT_URL(number, name, name);
    });
    measure("object nodes", [](WT_File& file, int number, const WT_Counted_String& name) {
        file.wanted_rendition().object_node() = WT_Object_Node(file, number, name);
    });
}

// Writes a fixed page with its side file, and reads the two back. Link xaml.
//
//     write_page        leaves page.xaml, page.w2x and part0.xml, the dictionary, in the current folder

#include <iostream>

#include "dwf/XAML/class_factory.h"
#include "dwfcore/File.h"

using namespace DWFCore;

static std::unique_ptr<DWFOutputStream> create(const DWFString& name) {
    auto descriptor = std::make_unique<DWFStreamFileDescriptor>(DWFFile(name), "wb");
    descriptor->open();
    auto stream = std::make_unique<DWFFileOutputStream>();
    stream->attach(descriptor.release(), true);
    return stream;
}

// A page reaches its dictionary, fonts and images through these two. In a package they are parts; here, files.
struct Parts : WT_OpcResourceSerializer, WT_OpcResourceMaterializer {
    WT_Result getPartOutputStream(const DWFString& /*content_type*/, DWFString& name,
                                  std::unique_ptr<DWFOutputStream>& stream) override {
        name = "part" + std::to_string(count++) + ".xml";
        stream = create(name);
        return WT_Result::Success;
    }
    WT_Result getPartInputStream(const DWFString& /*uri*/, std::unique_ptr<DWFInputStream>& /*stream*/) override {
        return WT_Result::Open_Failed;  // only fonts and images are ever asked for
    }

    int count = 0;
};

// A sheet of 11 by 8.5 inches, with 1000 logical units to the inch.
static WT_Result open(WT_XAML_File& file, Parts& parts, WT_File::WT_File_Mode mode) {
    file.opcResourceSerializer = &parts;
    file.opcResourceMaterializer = &parts;
    file.set_file_mode(mode);
    WT_TRY(file.setPageTransform(WT_Matrix2D({0.001, 0, 0, 0, 0.001, 0, 0, 0, 1}), 11, 8.5, 1));
    return file.open();
}

static WT_Result write_page(Parts& parts) {
    WT_XAML_File file;
    file.xamlOutputStream = create("page.xaml");
    file.w2xOutputStream = create("page.w2x");
    WT_TRY(open(file, parts, WT_File::Write));

    // Attributes are set as in any stream, but the drawables must be of the page's own classes.
    file.wanted_rendition().layer() = WT_Layer(file, 1, "Walls");
    file.wanted_rendition().color() = WT_Color(255, 0, 0);
    const WT_Logical_Point corners[] = {{1000, 1000}, {4000, 1000}, {4000, 3000}};
    WT_TRY(WT_XAML_Polyline(3, corners, true).serialize(file));
    WT_TRY(WT_XAML_Filled_Ellipse({6000, 5000}, 500, 500).serialize(file));
    return file.close();  // a failure to write may show only here
}

static WT_Result read_page(Parts& parts) {
    WT_XAML_File file;
    file.xamlInputStream = DWFFileInputStream::Open(DWFFile("page.xaml"));
    file.w2xInputStream = DWFFileInputStream::Open(DWFFile("page.w2x"));
    file.polyline_callback = [](WT_Polyline& line, WT_File& file) -> WT_Result {
        std::cout << "a line of " << line.count() << " points on layer " << file.rendition().layer().layer_number()
                  << '\n';
        return WT_Result::Success;
    };
    file.filled_ellipse_callback = [](WT_Filled_Ellipse& disc, WT_File&) -> WT_Result {
        std::cout << "a disc of radius " << disc.major() << " at " << disc.centre().x << ',' << disc.centre().y << '\n';
        return WT_Result::Success;
    };
    WT_TRY(open(file, parts, WT_File::Read));

    WT_Result result;
    while (result == WT_Result::Success) result = file.read_and_dispatch_next();
    return result == WT_Result::End_Of_Drawing ? file.close() : result;
}

int main() try {
    Parts parts;
    WT_Result result = write_page(parts);
    if (result == WT_Result::Success) result = read_page(parts);
    if (result != WT_Result::Success) std::cerr << "failed with result " << result << '\n';
    return result;
} catch (const DWFException& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}

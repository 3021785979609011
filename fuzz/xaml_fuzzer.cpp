// Reads a fixed page, and writes what it gets into another. An input is the markup, a zero byte, and the side file;
// without the zero byte the page has no side file. Every part that the page asks for is the input itself.

#include "dwf/XAML/class_factory.h"
#include "dwfcore/BufferStream.h"

using namespace DWFCore;

namespace {

constexpr int most_objects = 2000;

struct Nowhere : DWFOutputStream {
    void flush() override {}
    size_t write(const void*, size_t count) override { return count; }
};

struct Package : WT_OpcResourceSerializer, WT_OpcResourceMaterializer {
    explicit Package(std::string_view part) : part(part) {}

    WT_Result getPartOutputStream(const DWFString&, DWFString& name,
                                  std::unique_ptr<DWFOutputStream>& stream) override {
        name = "0123456789ABCDEF0123456789ABCDEF.part";
        stream = std::make_unique<Nowhere>();
        return WT_Result::Success;
    }
    WT_Result getPartInputStream(const DWFString&, std::unique_ptr<DWFInputStream>& stream) override {
        stream = std::make_unique<DWFBufferInputStream>(part.data(), part.size());
        return WT_Result::Success;
    }

    std::string_view part;
};

void open(WT_XAML_File& file, WT_File::WT_File_Mode mode, Package& package) {
    file.set_file_mode(mode);
    file.opcResourceSerializer = &package;
    file.opcResourceMaterializer = &package;
    file.setPageTransform(WT_Matrix2D({0.001, 0, 0, 0, 0.001, 0, 0.5, 0.5, 1}), 11, 8.5, 1);
    file.open();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const std::string_view markup = input.substr(0, input.find('\0'));
    Package package(input);

    WT_XAML_File page, copy;
    page.xamlInputStream = std::make_unique<DWFBufferInputStream>(std::string(markup));
    if (markup.size() < size) {
        page.w2xInputStream = std::make_unique<DWFBufferInputStream>(std::string(input.substr(markup.size() + 1)));
    }
    open(page, WT_File::Read, package);
    copy.xamlOutputStream = std::make_unique<Nowhere>();
    copy.w2xOutputStream = std::make_unique<Nowhere>();
    open(copy, WT_File::Write, package);
    copy.registerFontName("Arial", "0123456789ABCDEF0123456789ABCDEF.odttf");

    for (int count = 0; page.read_and_dispatch_next() == WT_Result::Success; ++count) {
        if (count < most_objects) page.current_object()->serialize(copy);
    }
    return 0;
}

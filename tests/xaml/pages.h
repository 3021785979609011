#pragma once

// Pages in memory: written through the page file, read back through its loop, and shown by a public viewer.

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "dwf/XAML/class_factory.h"
#include "dwfcore/Budget.h"
#include "dwfcore/BufferStream.h"
#include "tests/support/scratch.h"

namespace xaml_test {

using Points = std::vector<WT_Logical_Point>;
using Trace = std::vector<std::string>;

// 1000 logical units to the inch on a sheet of 10 by 10 inches, so that the markup has y = 10000 - y.
inline const WT_Matrix2D sheet({0.001, 0, 0, 0, 0.001, 0, 0, 0, 1});

// The documents of a page, and the other parts of its package by their names.
struct Page : WT_OpcResourceSerializer, WT_OpcResourceMaterializer {
    Page() = default;
    Page(std::string markup, std::string side_file) : xaml(std::move(markup)), w2x(std::move(side_file)) {}

    WT_Result getPartOutputStream(const DWFCore::DWFString& content_type, DWFCore::DWFString& name,
                                  std::unique_ptr<DWFCore::DWFOutputStream>& stream) override;
    // For "throws" and "takes too much" it throws, as the openers of the library do.
    WT_Result getPartInputStream(const DWFCore::DWFString& uri,
                                 std::unique_ptr<DWFCore::DWFInputStream>& stream) override;
    // The first part that was asked for.
    const std::string& dictionary() const { return parts.begin()->second; }

    std::string xaml, w2x;  // an empty side file is none
    std::map<std::string, std::string> parts;
    WT_Matrix2D transform = sheet;
    std::shared_ptr<DWFCore::Budget> budget;  // of the archive that the documents pretend to come out of
    std::shared_ptr<DWFCore::Budget> shared_work;
};

// Gives the file all that it needs to be opened for writing into `page`.
void attach(WT_XAML_File& file, Page& page);
// Expects `open` and `close` to succeed.
Page write(const std::function<void(WT_XAML_File&)>& draw, const WT_Matrix2D& transform = sheet);
// Markup and side file by hand, inside their roots. Names are "N" and a number.
Page by_hand(const std::string& markup, const std::string& side_elements);

// Calls `visit` behind the action of each object, the header and the end too. Returns what ended the loop.
// With `copy`, each object is written there too.
WT_Result read(Page page, const std::function<void(WT_Object&, WT_XAML_File&)>& visit, WT_File* copy = nullptr);
// The class, and for shapes, texts and the simplest attributes the value: "Polyline 0,0 10,5", "Color #FF0000".
std::string describe(const WT_Object& object);
// The objects between header and end, which it expects to reach; or only the drawables among them.
Trace trace(const Page& page);
Trace drawables(const Page& page);

template <class Drawable>
Drawable through(const Points& points) {
    return Drawable(static_cast<int32_t>(points.size()), points.data(), true);
}

size_t count(std::string_view text, std::string_view piece);
// Expects xmllint to accept the three documents.
void expect_well_formed(const Page& page);

// The page as mutool draws it, a pixel to ten logical units. With XAML_PICTURES set, a copy goes to that folder.
class Picture {
public:
    explicit Picture(const Page& page);
    // The pixel at a logical point as 0xRRGGBB.
    uint32_t at(int32_t x, int32_t y) const;
    // The share of the pixels in the box that are not white.
    double ink(const WT_Logical_Box& box) const;

private:
    std::string m_pixels;
};

#define EXPECT_OK(...) EXPECT_EQ(WT_Result::Enum(__VA_ARGS__), WT_Result::Success)

}  // namespace xaml_test

// How a file spells its doubles, and the arithmetic of the plane's matrix.

#include "dwf/duzizu/matrix.h"
#include "tests/w2d/streams.h"

using namespace w2d_test;

namespace {

// A refused format must leave the accepted one in force, since the number is written after the
// refusals. The angle brackets make the padding part of the comparison.
TEST(DoubleFormat, IsOneConversionAndNothingElse) {
    const std::pair<const char*, const char*> cases[] = {
        {"%f", "-12.500000"}, {"%8.2lf", "  -12.50"}, {"%08.2f", "-0012.50"}, {"%.2e", "-1.25e+01"}, {"%g", "-12.5"}};
    for (const auto& [format, expected] : cases) {
        WT_File file;
        Memory_Stream stream(file, "");
        file.set_file_mode(WT_File::Write);
        ASSERT_EQ(file.open(), WT_Result::Success);
        ASSERT_EQ(file.set_double_format(format), WT_Result::Success);
        for (const char* refused : {"", "f", "%s", "%n", "%f%f", "%999f", "%.999f"})
            EXPECT_EQ(file.set_double_format(refused), WT_Result::Usage_Error) << refused;
        EXPECT_EQ(file.write("<"), WT_Result::Success);
        EXPECT_EQ(file.write_text(-12.5), WT_Result::Success);
        EXPECT_EQ(file.write(">"), WT_Result::Success);
        ASSERT_EQ(file.close(), WT_Result::Success);
        EXPECT_NE(stream.data.find('<' + std::string(expected) + '>'), std::string::npos) << stream.data;
    }
}

// Worked by hand: x is 2*2 - 4 + 10 = 10, y is 2 + 3*4 + 20 = 34 and the divisor is 0.5*2 + 1 = 2,
// which gives 5 and 17.
TEST(Matrix2D, ItsInverseTakesAPointBackAlsoInPerspective) {
    WT_Matrix2D matrix({2, 1, 0.5, -1, 3, 0, 10, 20, 1});
    WT_Point_Double there, back;
    EXPECT_EQ(matrix.transform({2, 4}, there), 2);
    EXPECT_EQ(there.x, 5);
    EXPECT_EQ(there.y, 17);

    // Source and target are the same matrix, so no element may be overwritten while it is still
    // needed.
    matrix.get_inverse(matrix);
    matrix.transform(there, back);
    EXPECT_NEAR(back.x, 2, 1e-9);
    EXPECT_NEAR(back.y, 4, 1e-9);
}

}  // namespace

// make_drawing lines|plain|motley|triangles|texts|chinese|wide COUNT STEM [REACH]
//
// Writes one random drawing of COUNT objects three times: STEM.ascii.w2d, STEM.binary.w2d, and STEM.pdf, whose page
// is 640 x 480 points. Neighbouring points of an object lie up to REACH pixels apart in each direction.
// "plain" is lines in one colour, and "motley" lines of which each has another colour than the one before.
// Chinese labels are left out of the PDF.

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <string>
#include <vector>

namespace {

// Ten units make one pixel, and the 0.1 scale that the constructor puts on the PDF page turns them
// back: kWidth is 6400 units, which come out as 640 points.
constexpr int kPixel = 10;  // drawing units
constexpr int kWidth = 640 * kPixel, kHeight = 480 * kPixel;
constexpr int kTextEm = 9 * kPixel, kTextCell = 10 * kPixel, kTextRoom = 80 * kPixel;
constexpr int kWideLine = 4 * kPixel;
constexpr int kObjectsPerColor = 100;

struct Point {
    int x, y;
};

// Takes the length from snprintf, which counts the whole result and not what fitted into the
// buffer. So a result has to stay below 256 characters; longer pieces, such as the page in pdf(),
// are joined with + instead.
template <class... Values>
std::string format(const char* pattern, Values... values) {
    char text[256];
    return {text, static_cast<size_t>(std::snprintf(text, sizeof text, pattern, values...))};
}

// Builds the ASCII stream, the binary stream and the PDF page side by side: a call adds its object
// or state to all three, except that wide texts skip the page. State applies to what is added
// after it, so a colour or weight has to be set before the objects that it is for.
class Drawing {
public:
    Drawing() {
        m_ascii = m_binary = "(W2D V06.00)";
        // The scale has to come first on the page, since the operators after it are written in
        // drawing units.
        setState(format("(Font (Name Arial) (Height %d))", kTextCell), format("%g 0 0 %g 0 0 cm 0 w", 0.1, 0.1));
    }

    // Sets both PDF colours, because lines are stroked (RG) while triangles and texts are filled
    // (rg). 200, 0, 100 becomes 0.784 0.000 0.392.
    void setColor(int red, int green, int blue) {
        const std::string rgb = format("%.3f %.3f %.3f", red / 255.0, green / 255.0, blue / 255.0);
        setState(format("(Color %d,%d,%d,255)", red, green, blue), rgb + " RG " + rgb + " rg");
    }

    // The two ones ask the PDF for round caps and round joins. A weight of 40 units is 4 points
    // wide on the page.
    void setWeight(int weight) { setState(format("(LineWeight %d)", weight), format("%d w 1 J 1 j", weight)); }

    void addPolyline(const std::vector<Point>& points) { addPoints('P', 'p', points, "S\n"); }
    void addTriangle(const std::vector<Point>& points) { addPoints('T', 't', points, "f\n"); }

    // The text goes in as it is, without escapes, so it must hold no quote, parenthesis or
    // backslash.
    void addText(Point at, const std::string& text) {
        m_ascii += format("\n(Text %d,%d '%s')", at.x, at.y, text.c_str());
        m_binary += 'x';
        addBinary(at);
        m_binary += "'" + text + "'";
        m_page += format("BT /F %d Tf %d %d Td (%s) Tj ET\n", kTextEm, at.x, at.y, text.c_str());
    }

    // Each UTF-16 unit becomes four hexadecimal digits in both streams: U+4E00 followed by a space
    // gives 4E000020.
    void addWideText(Point at, const std::u16string& text) {
        std::string digits;
        for (const char16_t unit : text) digits += format("%04X", unit);
        m_ascii += format("\n(Text %d,%d \"%s\")", at.x, at.y, digits.c_str());
        m_binary += 'x';
        addBinary(at);
        m_binary += '"' + digits + '"';
    }

    bool save(const std::string& stem) const {
        // Flushing before the stream is tested lets a failure to write out the last bytes count
        // too, not just a failure to open.
        const auto write = [&](const char* ending, const std::string& bytes) {
            return bool(std::ofstream(stem + ending, std::ios::binary) << bytes << std::flush);
        };
        // The end marks go onto copies, so saving leaves the drawing as it was. The first file
        // that fails keeps the later ones from being written.
        return write(".ascii.w2d", m_ascii + "\n(EndOfDWF)") && write(".binary.w2d", m_binary + "(EndOfDWF)") &&
               write(".pdf", pdf());
    }

private:
    void setState(const std::string& opcode, const std::string& operators) {
        m_ascii += '\n' + opcode;
        m_binary += opcode;
        m_page += operators + '\n';
    }

    // Two points 10,20 and 30,25 become "P 2 10,20 30,25" in ASCII, and "10 20 m 30 25 l" and the
    // painting operator on the page.
    void addPoints(char asciiOpcode, char binaryOpcode, const std::vector<Point>& points, const char* painting) {
        m_ascii += format("\n%c %zu", asciiOpcode, points.size());
        // The binary count is a single byte, so an object can have 255 points at most; here it has
        // 3 or 5.
        m_binary += {binaryOpcode, static_cast<char>(points.size())};
        for (const Point& point : points) {
            m_ascii += format(" %d,%d", point.x, point.y);
            addBinary(point);
            // Comparing addresses finds the first point even if a later one has the same
            // coordinates. It starts the path with m, and the others extend it with l.
            m_page += format("%d %d %c ", point.x, point.y, &point == points.data() ? 'm' : 'l');
        }
        m_page += painting;
    }

    // Writes the step from the point before, as two 32-bit numbers in the machine's byte order:
    // after 100,200 the point 130,180 is stored as 30,-20. Points and texts share one m_last, so
    // this has to be called once for each point, in stream order.
    void addBinary(Point point) {
        const int32_t step[] = {point.x - m_last.x, point.y - m_last.y};
        m_binary.append(reinterpret_cast<const char*>(step), sizeof step);
        m_last = point;
    }

    std::string pdf() const {
        // An object's place in this array is its number in the file, and the references rely on
        // it: the page, third, names the font as 4 and its contents as 5.
        const std::string objects[] = {
            "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
            "<</Type/Page/Parent 2 0 R/MediaBox[0 0 640 480]/Contents 5 0 R/Resources<</Font<</F 4 0 R>>>>>>",
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
            format("<</Length %zu>>\nstream\n", m_page.size()) + m_page + "\nendstream"};
        std::string file = "%PDF-1.4\n", index = "xref\n0 6\n0000000000 65535 f \n";
        for (int number = 0; const std::string& object : objects) {
            // Taken before the object is appended, the size of the file is the object's offset.
            // The first one is 9, the length of the header line. An entry has to be 20 bytes long,
            // hence the space before its line break.
            index += format("%010zu 00000 n \n", file.size());
            file += format("%d 0 obj\n", ++number) + object + "\nendobj\n";
        }
        // The table follows the objects directly, so the size of the file without it is where it
        // starts.
        return file + index + format("trailer\n<</Size 6/Root 1 0 R>>\nstartxref\n%zu\n%%%%EOF\n", file.size());
    }

    std::string m_ascii, m_binary, m_page;
    // The first binary point is a step from the origin, that is, its own coordinates.
    Point m_last = {0, 0};
};

// Both ends are included, and low must not exceed high. The engine keeps its default seed, so
// running the program again with the same arguments draws the same thing.
int between(int low, int high) {
    static std::mt19937 random;
    return low + static_cast<int>(random() % (high - low + 1));
}

std::vector<Point> wander(size_t count, int reach) {
    // Clips the range to the page before drawing a number from it: with a reach of 100, a point at
    // 50 moves to somewhere from 0 to 150.
    const auto near = [&](int at, int limit) { return between(std::max(at - reach, 0), std::min(at + reach, limit)); };
    std::vector<Point> points = {{between(0, kWidth), between(0, kHeight)}};
    while (points.size() < count) points.push_back({near(points.back().x, kWidth), near(points.back().y, kHeight)});
    return points;
}

// Leaves 800 units to the right of the starting point and one text height above it, so x ends at
// 5600 and y at 4700.
Point placeOfText() { return {between(0, kWidth - kTextRoom), between(0, kHeight - kTextCell)}; }

// As long as "Room 123", out of a thousand ideographs.
std::u16string chineseLabel(int number) {
    // The highest unit is 0x4E00 + 20 * 999 = 0x9C0C, still within the block of unified
    // ideographs.
    std::u16string label;
    while (label.size() < 4) label += static_cast<char16_t>(0x4E00 + 20 * between(0, 999));
    for (const char c : format(" %d", number)) label += c;
    return label;
}

}  // namespace

int main(int argc, char** argv) {
    // With too few arguments the kind stays empty and matches nothing below, so the usage is
    // printed before argv[2] and argv[3] are read.
    const std::string kind = argc > 3 ? argv[1] : "";
    const char* const kinds[] = {"lines", "plain", "motley", "triangles", "texts", "chinese", "wide"};
    if (std::ranges::count(kinds, kind) == 0) {
        std::fputs("usage: make_drawing lines|plain|motley|triangles|texts|chinese|wide COUNT STEM [REACH]\n", stderr);
        return 2;
    }
    // A COUNT that is not a number reads as 0 and gives a drawing without objects. REACH is
    // clamped in pixels and then scaled, so the default of 10 becomes 100 units.
    const int count = std::atoi(argv[2]), reach = std::clamp(argc > 4 ? std::atoi(argv[4]) : 10, 0, 640) * kPixel;

    Drawing drawing;
    if (kind == "wide") drawing.setWeight(kWideLine);
    for (int i = 0; i < count; ++i) {
        if (kind == "motley") {
            // The red part alternates between 0 and 200, so neighbours differ for certain, which
            // random colours would not ensure.
            drawing.setColor(i % 2 * 200, 0, 100);
        } else if (kind == "plain" ? i == 0 : i % kObjectsPerColor == 0) {
            drawing.setColor(between(0, 200), between(0, 200), between(0, 200));
        }
        if (kind == "triangles") {
            drawing.addTriangle(wander(3, reach));
        } else if (kind == "texts") {
            drawing.addText(placeOfText(), format("Room %d", i));
        } else if (kind == "chinese") {
            drawing.addWideText(placeOfText(), chineseLabel(i));
        } else {
            drawing.addPolyline(wander(5, reach));
        }
    }
    if (drawing.save(argv[3])) return 0;
    std::fprintf(stderr, "make_drawing: cannot write %s\n", argv[3]);
    return 1;
}

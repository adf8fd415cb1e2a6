/*
 * Checks the SVG reader in two stages: ParseSvg turns text into shapes made of curves, and
 * RasterizeSvg turns those into RGBA pixels. Parse wraps a fragment in a root element, so most
 * cases give only the part that matters. Either stage refuses by returning nothing, and the tests
 * tell apart which of them has to: a bad size or root fails in parsing, a drawing too costly to
 * paint fails in rasterizing.
 */
#include "graph/svg.h"

#include <string>

#include <gmock/gmock.h>

#include "graph/pixels.h"

namespace {
// A given head replaces the default size altogether, so an empty one leaves the root without any.
std::optional<SvgImage> Parse(const std::string& body, const std::string& head = "width=\"100\" height=\"100\"") {
    std::string text = "<svg xmlns=\"http://www.w3.org/2000/svg\" " + head + ">" + body + "</svg>";
    return ParseSvg(text.c_str(), text.size());
}

// The bounds are those of the first path, after all transforms.
struct PathCase {
    const char* body;
    int paths, curves;  // curves of the first path
    bool closed;
    float minX, minY, maxX, maxY;
};

TEST(SvgTest, ReadsOutlines) {
    // Transforms apply from the inside out: (5, 0) turned by 90 degrees is (0, 5), and moved by
    // (10, 20) it is (10, 25). The packed forms are legal too: a minus sign starts a new number,
    // and arc flags need no space behind them.
    const PathCase cases[] = {
        {"<path d='M10 20L30 20V40H10Z'/>", 1, 4, true, 10, 20, 30, 40},
        {"<path d='m10,20 20,0 0,20 -20,0z'/>", 1, 4, true, 10, 20, 30, 40},
        {"<path d='M0 0L9 0M20-5.5e0L30 5'/>", 2, 1, false, 0, 0, 9, 0},
        {"<path d='M0 0C0 10 10 10 10 0S20-10 20 0'/>", 1, 2, false, 0, -10, 20, 10},
        {"<path d='M0 0q5 9 10 0'/>", 1, 1, false, 0, 0, 10, 6},
        {"<path d='M0 5a5 5 0 0110 0'/>", 1, 2, false, 0, 0, 10, 5},
        {"<path d='M0 0L10 0L5 x'/>", 1, 1, false, 0, 0, 10, 0},  // read up to the fault
        {"<rect x='1' y='2' width='3' height='4'/>", 1, 8, true, 1, 2, 4, 6},
        {"<polygon points='0,0 4,0 4,4'/>", 1, 3, true, 0, 0, 4, 4},
        {"<g transform='translate(10 20)'><g transform='rotate(90)'><path d='M0 0L5 0'/></g></g>", 1, 1, false, 10, 20,
         10, 25},
        {"<g transform='matrix(2 0 0 3 1 1)'><path d='M1 1L2 2'/></g>", 1, 1, false, 3, 4, 5, 7},
    };
    for (const PathCase& c : cases) {
        auto image = Parse(c.body);
        ASSERT_TRUE(image) << c.body;
        ASSERT_EQ(image->shapes.size(), 1u) << c.body;
        ASSERT_EQ(int(image->shapes[0].paths.size()), c.paths) << c.body;
        const SvgPath& path = image->shapes[0].paths[0];
        // Straight lines are stored as cubic curves too: a start point, then three points for each
        // curve. The first case has three drawn sides and the closing one, hence 4 curves and 13
        // points.
        EXPECT_EQ(int(path.points.size()), 1 + 3 * c.curves) << c.body;
        EXPECT_EQ(path.closed, c.closed) << c.body;
        EXPECT_NEAR(path.minX, c.minX, 0.01) << c.body;
        EXPECT_NEAR(path.minY, c.minY, 0.01) << c.body;
        EXPECT_NEAR(path.maxX, c.maxX, 0.01) << c.body;
        // Bounds enclose the control points, not just the curve: "q5 9 10 0" rises to 4.5, but as
        // a cubic its control points lie at two thirds of 9, which is 6.
        EXPECT_NEAR(path.maxY, c.maxY, 0.01) << c.body;
    }
}

TEST(SvgTest, DrawsHolesStrokesAndOpacity) {
    auto image = Parse(
        "<path d='M0 0H20V20H0ZM5 5H15V15H5Z' fill='#f00' fill-rule='evenodd'/>"
        "<g opacity='.5'><rect x='30' width='20' height='20' style='fill:white' fill='black'/></g>"
        "<path d='M60 10H80' fill='none' stroke='lime' stroke='#0f0' stroke-width='4'/>"
        "<rect x='90%' y='50%' width='10%' height='50%' fill='#00ff0080'/>",
        "viewBox='0 0 100 50' width='200' height='100'");
    ASSERT_TRUE(image);
    EXPECT_EQ(image->width, 200);
    // Drawn at the size of the viewBox, not at the 200 by 100 of the attributes, so one pixel is
    // one unit of the drawing.
    Pixels pixels = RasterizeSvg(*image, 100, 50).value();
    EXPECT_EQ(pixels.At(2, 2)[0], 255);
    EXPECT_EQ(pixels.At(2, 2)[3], 255);
    EXPECT_EQ(pixels.At(10, 10)[3], 0) << "a hole";
    EXPECT_NEAR(pixels.At(40, 10)[3], 128, 1);
    // The style beats the fill attribute, and full red at half opacity shows that colours are not
    // multiplied by alpha.
    EXPECT_EQ(pixels.At(40, 10)[0], 255);
    EXPECT_EQ(pixels.At(70, 10)[3], 255) << "a stroke";
    // A stroke 4 wide around y = 10 covers 8 to 12.
    EXPECT_EQ(pixels.At(70, 14)[3], 0);
    EXPECT_EQ(pixels.At(95, 24)[3], 0) << "shares of the height";
    // Half of the viewBox height is 25, so row 24 is empty and row 26 filled.
    EXPECT_EQ(pixels.At(95, 26)[1], 255);
    EXPECT_EQ(pixels.At(95, 26)[3], 128);
}

TEST(SvgTest, LeavesOutWhatLiesBeyondAllMeasure) {
    auto image = Parse(
        "<path d='M-9 0L9 1e-37L0 9Z' transform='scale(3e38 1) scale(9 1)'/>"
        "<path d='M0 0H9V9' fill='none' stroke='red' stroke-width='3e38' transform='scale(9)'/>");
    ASSERT_TRUE(image);
    // Scaling 3e38 by 9 leaves the range of a float. Such shapes are dropped, but the picture
    // itself still has to come back, empty.
    EXPECT_THAT(RasterizeSvg(*image, 10, 10)->data, testing::Each(0));
    EXPECT_FALSE(Parse("", "width='1e30' height='1'"));
}

// Files of a few kilobytes that would take gigabytes or hours.
TEST(SvgTest, HostileDrawingsAreRefused) {
    auto repeat = [](const std::string& text, int times) {
        std::string all;
        for (int i = 0; i < times; i++) all += text;
        return all;
    };
    const struct {
        const char* what;
        std::string body;
        int width, height;
    } cases[] = {
        {"many points", "<rect width='9' height='9'/>", 16384, 8000},
        {"thick strokes", "<path d='M0 0" + repeat("L4000 0L0 4000", 20000) + "Z' stroke='red' stroke-width='3000'/>",
         4000, 4000},
        {"one over the other", repeat("<rect width='100%' height='100%'/>", 5000), 4000, 4000},
        {"to and fro", "<path fill-rule='evenodd' d='M0 0" + repeat("H9999V4000H0V0", 20000) + "Z'/>", 4000, 4000},
    };
    for (const auto& [what, body, width, height] : cases) {
        const std::string head = "width='" + std::to_string(width) + "' height='" + std::to_string(height) + "'";
        auto image = Parse(body, head);
        // Parsing has to accept all of these; the refusal belongs to the rasterizer, which knows
        // the cost. 16384 by 8000 pixels alone take 524 MB at four bytes each, and 5000 full
        // rectangles on 4000 by 4000 mean 80 billion pixels to paint.
        ASSERT_TRUE(image) << what;
        EXPECT_FALSE(RasterizeSvg(*image, width, height)) << what;
    }
}

TEST(SvgTest, RefusesWhatIsNoPicture) {
    EXPECT_FALSE(Parse("<rect/>", ""));
    EXPECT_FALSE(ParseSvg("<html/>", 7));
    EXPECT_FALSE(ParseSvg("<svg", 4));
    std::string deep;
    for (int i = 0; i < 3000; i++) deep += "<g>";
    Parse(deep);  // unclosed and endless: no crash
}
}  // namespace

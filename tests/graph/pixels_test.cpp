/*
 * Checks decoding, resizing and contrast on pictures in memory, with no display. Each format holds
 * the same 16 x 16 picture, so one test decodes them all and then feeds in damaged copies.
 * Difference gives the worst channel, which may be off by a few steps, since lossy formats and
 * rounding move colours.
 */
#include "graph/pixels.h"

#include <array>
#include <fstream>
#include <iterator>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "build_folders.h"

namespace {
std::vector<uint8_t> ReadFixture(const std::string& name) {
    std::ifstream file(std::string(SourceFolder) + "/tests/graph/images/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

int Difference(const uint8_t* a, const std::array<int, 4>& b) {
    int worst = 0;
    for (size_t i = 0; i < 4; i++) worst = std::max(worst, std::abs(a[i] - b[i]));
    return worst;
}

class PictureFormatTest : public testing::TestWithParam<const char*> {};

// The same four squares in every format.
TEST_P(PictureFormatTest, DecodesAndRefusesDamage) {
    std::vector<uint8_t> data = ReadFixture(GetParam());
    auto pixels = DecodePixels(data.data(), data.size());
    ASSERT_TRUE(pixels);
    ASSERT_EQ(pixels->width, 16);
    ASSERT_EQ(pixels->height, 16);
    // 3 and 12 lie well inside squares of 8 pixels, away from the edges where lossy formats blur.
    EXPECT_LE(Difference(pixels->At(3, 3), {212, 65, 13, 255}), 3);
    EXPECT_LE(Difference(pixels->At(12, 3), {99, 159, 252, 255}), 3);
    EXPECT_LE(Difference(pixels->At(3, 12), {22, 144, 115, 255}), 3);
    EXPECT_LE(Difference(pixels->At(12, 12), {252, 224, 42, 255}), 3);
    int width = 0, height = 0;
    EXPECT_TRUE(GetPictureSize(data.data(), data.size(), width, height));
    EXPECT_EQ(width * 100 + height, 1616);

    testing::internal::CaptureStderr();  // a library tells everybody what it dislikes
    EXPECT_FALSE(DecodePixels(data.data(), data.size() / 2)) << "cut in half";
    for (size_t i = 0; i < data.size(); i++) {
        std::vector<uint8_t> damaged = data;
        // Turns one bit of byte i and sets a second byte to 255, so each byte of the file is
        // damaged in turn; for i = 0 both fall on byte 0.
        damaged[i] ^= uint8_t(1 << (i % 8));
        damaged[(i * 7) % data.size()] = 0xff;
        DecodePixels(damaged.data(), damaged.size());  // any result, no crash
    }
    testing::internal::GetCapturedStderr();
}
INSTANTIATE_TEST_SUITE_P(Formats, PictureFormatTest,
                         testing::Values("four.png", "four.jpg", "four.webp", "four.jxl", "four.svg"));

TEST(PixelsTest, ResizingKeepsLightAndEdges) {
    // Black and white squares of one pixel have the light of a grey of 188.
    Pixels board(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++)
            for (int c = 0; c < 4; c++) board.At(x, y)[c] = c == 3 || (x + y) % 2 ? 255 : 0;
    // Each new pixel covers 4 x 4 old ones, half of them white. Half the light is 188 in sRGB,
    // while averaging the bytes would give 128.
    Pixels small = ResizePixels(board, 16, 16);
    EXPECT_LE(Difference(small.At(8, 8), {188, 188, 188, 255}), 2);

    // White beside nothing at all stays white while it fades, whichever way colours are kept.
    for (bool multiplied : {false, true}) {
        Pixels shape(64, 64);
        for (int y = 0; y < 64; y++)
            for (int x = 0; x < 30; x++) std::fill_n(shape.At(x, y), 4, uint8_t(255));
        shape.multiplied = multiplied;
        // A new pixel covers about 9.1 columns, so the 30 white ones end inside column 3: that one
        // fades, while 0 is full and 6 empty.
        Pixels result = ResizePixels(shape, 7, 7);
        for (int x = 0; x < 7; x++) {
            const uint8_t* pixel = result.At(x, 3);
            if (pixel[3] == 0) continue;
            // Multiplied colours shrink with opacity, so white equals its alpha; otherwise it
            // stays 255.
            EXPECT_NEAR(pixel[0], multiplied ? pixel[3] : 255, 1) << x;
        }
        EXPECT_EQ(result.At(0, 3)[3], 255);
        EXPECT_EQ(result.At(6, 3)[3], 0);
    }
    Pixels large = ResizePixels(small, 160, 40);
    EXPECT_LE(Difference(large.At(80, 20), {188, 188, 188, 255}), 3);
}

TEST(PixelsTest, ContrastTurnsAboutMiddleGrey) {
    Pixels pixels(3, 1);
    const uint8_t greys[3] = {64, 128, 250};
    // All four channels get the value, so the first pixel has opacity 64 and shows whether
    // contrast leaves it alone.
    for (int x = 0; x < 3; x++) std::fill_n(pixels.At(x, 0), 4, greys[x]);
    ApplyContrast(pixels, 64);
    EXPECT_LT(pixels.At(0, 0)[0], 30);
    EXPECT_EQ(pixels.At(1, 0)[0], 128);
    EXPECT_EQ(pixels.At(2, 0)[0], 255);
    EXPECT_EQ(pixels.At(0, 0)[3], 64) << "opacity stays";
}
}  // namespace

/*
 * Draws through the sprite batch and compares single pixels of the screen with colours worked out
 * by hand. Shapes wait in the batch until FlushSpriteBatch, so each test flushes before it takes
 * the screen. Covered are mixed textures, blend modes and the joints of thick lines.
 */
#include "graph/batch2d.h"
#include "graph/thick_polyline.h"
#include "test_display.h"

namespace {
TEST(DrawingTest, TakesPlainAndTexturedShapesInOneCall) {
    TestDisplay display(640, 360);
    Pixels atlas(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            // The atlas has four quarters: yellow and green above, red and black below.
            const uint8_t color[4] = {uint8_t(x < 32 ? 255 : 0), uint8_t(y < 32 ? 255 : 0), 0, 255};
            std::copy_n(color, 4, atlas.At(x, y));
        }
    display.PutPicture("atlas.png", atlas);
    AtlasSprite sprite{GetLazyImage("atlas.png"), 0, 0, 64, 64};
    FlushSpriteBatch();
    int draws = CountBatchDraws();
    BatchFilledRect(0, 0, 100, 100, Rgb(0, 0, 255));
    BatchSpriteSized(&sprite, 100, 0, 100, 100);
    BatchSoftDisc(250, 50, 0, 40, Rgb(0, 0, 255), 1);
    BatchSpriteSized(&sprite, 300, 0, -100, 100);  // mirrored
    FlushSpriteBatch();
    EXPECT_EQ(CountBatchDraws() - draws, 1);
    Pixels screen = TestDisplay::Screen();
    // Gives a digit each for red, green and blue, 1 only at the full 255, so yellow is 110. It
    // holds screen by reference and reads the new picture once screen is assigned again.
    auto colorAt = [&](int x, int y) {
        const uint8_t* p = screen.At(x, y);
        return p[0] / 255 * 100 + p[1] / 255 * 10 + p[2] / 255;
    };
    EXPECT_EQ(colorAt(50, 50), 1);
    EXPECT_EQ(colorAt(120, 20), 110);
    EXPECT_EQ(colorAt(180, 80), 0);
    // The sprite runs left from 300 to 200, so 220 lies 80 of 100 into it, in the green quarter;
    // unmirrored it would be yellow.
    EXPECT_EQ(colorAt(220, 20), 10) << "mirrored";

    // A mesh of one's own with no texture goes on beside sprites.
    FlushBatchAndSetTexture(nullptr);
    const BatchVertex vertices[3] = {
        {0, 200, 0, 0, 0, Rgb(0, 255, 0)}, {200, 200, 0, 0, 0, Rgb(0, 255, 0)}, {0, 360, 0, 0, 0, Rgb(0, 255, 0)}};
    const int indices[3] = {0, 1, 2};
    AppendToBatch(vertices, indices);
    BatchSpriteSized(&sprite, 300, 200, 100, 100);
    FlushSpriteBatch();
    screen = TestDisplay::Screen();
    EXPECT_EQ(colorAt(20, 220), 10);
    EXPECT_EQ(colorAt(320, 220), 110);
}

TEST(DrawingTest, MaximumKeepsTheStrongerPart) {
    TestDisplay display(128, 64);
    Pixels picture(4, 4);
    for (int i = 0; i < 16; i++) picture.At(i % 4, i / 4)[i < 8 ? 1 : 0] = picture.At(i % 4, i / 4)[3] = 255;
    display.PutPicture("halves.png", picture);  // green above red
    AtlasSprite sprite{GetLazyImage("halves.png")};
    BatchFilledRect(0, 0, 128, 64, Rgb(100, 50, 0));
    // Nothing is flushed between the changes of mode, so each shape must keep the mode it was
    // queued in.
    SetBlendMode(BlendMode::Maximum);
    BatchFilledRect(0, 0, 64, 64, Rgb(50, 200, 10));
    BatchSpriteSizedTinted(&sprite, 64, 0, 64, 64, Rgb(80, 80, 80, 80));
    SetBlendMode(BlendMode::Normal);
    BatchFilledRect(0, 0, 8, 8, Rgb(0, 0, 0));
    FlushSpriteBatch();
    Pixels screen = TestDisplay::Screen();
    auto at = [&](int x, int y) { return std::vector<uint8_t>(screen.At(x, y), screen.At(x, y) + 3); };
    // Each channel keeps the larger value: 100, 50, 0 with 50, 200, 10 gives 100, 200, 10. The
    // tint turns the sprite's 255 into 80, which beats the green 50 but not the red 100.
    EXPECT_EQ(at(32, 32), (std::vector<uint8_t>{100, 200, 10}));
    EXPECT_EQ(at(96, 16), (std::vector<uint8_t>{100, 80, 0}));
    EXPECT_EQ(at(96, 48), (std::vector<uint8_t>{100, 50, 0}));
    EXPECT_EQ(at(2, 2), (std::vector<uint8_t>{0, 0, 0}));
}

TEST(DrawingTest, ThickLinesAreWholeWhateverTheirTurns) {
    TestDisplay display(400, 400);
    std::vector<Vec2> points;
    // A point given twice and one that is not a number must not break the line, which runs through
    // the four corners below.
    points = {{50, 50}, {350, 60}, {350, 60}, {60, 120}, {NAN, 3}, {200, 350}};
    BatchThickPolyline(points, PaletteWhite, 12);
    BatchThickPolyline({{5, 5}}, PaletteWhite, 12);
    FlushSpriteBatch();
    Pixels screen = TestDisplay::Screen("lines");
    const Vec2 corners[4] = {{50, 50}, {350, 60}, {60, 120}, {200, 350}};
    for (int i = 0; i < 3; i++)
        for (float t = 0; t <= 1; t += 0.01f) {
            Vec2 p = corners[i] * (1 - t) + corners[i + 1] * t;
            EXPECT_GE(screen.At(int(p.x), int(p.y))[0], 250) << p.x << " " << p.y;
        }
    EXPECT_EQ(screen.At(200, 40)[0], 0);
}
}  // namespace

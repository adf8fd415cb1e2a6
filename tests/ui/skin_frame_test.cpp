/*
 * Tests the frames and bars drawn from skin sprites: whether a draw call reports the mouse as over
 * the frame, whether frames drawn in pairs look like two single ones laid over each other, and how
 * the whole set looks in a picture. The first test compares return values at the edge pixels, the
 * second compares two pictures byte by byte. The last mainly makes a picture for people and checks
 * a single pixel.
 */
#include "ui/skin_frame.h"

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "test_window.h"

namespace {

// The mouse stands on a place while something is drawn.
bool IsOver(int x, int y, const std::function<bool()>& draw) {
    // Set directly, without the window system: no frame runs in between, so the draw call sees
    // just this place.
    Input.mouse = {x, y};
    return draw();
}

TEST(SkinFrameTest, FramesKnowWhetherTheMouseIsOverThem) {
    TestWindow window;
    // The corner sprite gives the thickness of the border, which an ordinary window frame adds
    // outside its rectangle.
    int leftBorder = GetSpriteWidth(SkinSpriteTable[Main2_WindowTop_Left]);
    int topBorder = GetSpriteHeight(SkinSpriteTable[Main2_WindowTop_Left]);
    ASSERT_GT(leftBorder, 0);
    auto outside = [] { return DrawWindowFrame(200, 150, 300, 200); };
    // The last argument draws the border inward, so the mouse counts only within the rectangle
    // itself.
    auto inside = [] { return DrawWindowFrame(200, 150, 300, 200, 1); };
    auto bar = [] { return DrawThreeSlice(Main2_Button_Left, 200, 500, 150); };
    // Edges are half open: a bar at x 200 that is 150 wide takes in 200 to 349, and 350 is
    // outside. An outer frame 300 wide from 200 ends at 499 plus the border.
    struct {
        std::function<bool()> draw;
        int x, y;
        bool over;
    } cases[] = {
        {outside, 200 - leftBorder, 150 - topBorder, true},
        {outside, 199 - leftBorder, 200, false},
        {outside, 499 + leftBorder, 349 + topBorder, true},
        {outside, 500 + leftBorder, 200, false},
        {inside, 200, 150, true},
        {inside, 199, 150, false},
        {inside, 499, 349, true},
        {inside, 500, 349, false},
        {bar, 200, 500, true},
        {bar, 349, 501, true},
        {bar, 350, 501, false},
        {bar, 210, 499, false},
    };
    // The place is printed with a failure, since the cases share this one line.
    for (auto& c : cases) EXPECT_EQ(IsOver(c.x, c.y, c.draw), c.over) << c.x << " " << c.y;
}

TEST(SkinFrameTest, PairsOfFramesLookLikeOneDrawnOverTheOther) {
    TestWindow window;
    const Color back = ScaledColor(Rgb(25, 25, 25), 0.8f), front = Rgb(200, 40, 90);
    // Draws 40 frames in 5 rows of 8, each of another size and at broken coordinates, so that
    // rounding at the edges is tested too. Number 10 stands in column 2 of row 1, at 300.8 and
    // 140.7, and is 43 wide and 108.5 high with a border of 6.45. The widest is 109.7 and the
    // tallest 120, so no frame touches its neighbour.
    auto show = [&](auto&& draw) {
        al_clear_to_color(al_map_rgb(60, 120, 180));
        for (int i = 0; i < 40; i++) {
            const float width = 20 + 2.3f * float(i);
            draw(float(i % 8) * 150.4f, float(i / 8) * 140.7f, width, 130 - width / 2, 0.15f * width);
        }
    };
    show([&](float x, float y, float width, float height, float border) {
        BatchBorderFrame(Main2_WhiteWindowTop_Left, x, y, 0, width, height, border, back);
        BatchBorderFrame(Main2_WhiteEmptyBoldWindowTop_Left, x, y, 0, width, height, border, front);
    });
    // The frames are only collected until now; without this the picture would be taken before they
    // are drawn.
    FlushSpriteBatch();
    const Pixels expected = TestDisplay::Screen();
    {
        // The braces end the life of this object before the next picture is taken. No other flush
        // stands between, so what it holds has to be drawn by then.
        BorderFramePairs frames(Main2_WhiteWindowTop_Left, Main2_WhiteEmptyBoldWindowTop_Left);
        show([&](float x, float y, float width, float height, float border) {
            frames.Add(x, y, width, height, border, back, front);
        });
    }
    const Pixels pairs = TestDisplay::Screen("frame_pairs");
    int farthest = 0;
    // Four bytes make a pixel, so this compares each channel of each pixel and keeps the largest
    // difference.
    for (int y = 0; y < pairs.height; y++)
        for (int x = 0; x < pairs.width * 4; x++)
            farthest = std::max(farthest, std::abs(int(pairs.At(0, y)[x]) - int(expected.At(0, y)[x])));
    EXPECT_LE(farthest, 4) << "they are rounded once instead of twice";
}

// To look at: every frame and bar, the cursors, a tooltip and floating labels.
TEST(SkinFrameTest, ShowsFramesBarsAndCursors) {
    TestWindow window;
    // The labels are given no place of their own, so the mouse is moved first, and two frames let
    // the move arrive.
    TestWindow::Move(930, 560);
    TestWindow::RunFrames(2);
    AddFloatingText("+ 12", 4, PaletteSand);
    TestWindow::Move(730, 560);
    TestWindow::RunFrames(2);
    AddFloatingIcon(CursorDisabled);
    TestWindow::Move(930, 590);
    auto draw = [](InputRecord*) {
        DrawWindowFrame(40, 40, 240, 130);
        DrawHeaderWindowFrame(340, 40, 240, 130);
        DrawInsetFrame(640, 40, 240, 130);
        DrawAccentFrame(940, 40, 240, 130);
        DrawCityNameFrame(60, 240, 0, 120, 20);
        BatchBorderFrame(Main2_WindowTop_Left, 240, 220, 0, 200, 60, 14);
        // Sends off the collected frame before the direct drawing that follows.
        FlushBatchAndSetTexture(nullptr);
        DrawTitleBarFitted(500, 230, 300, 34);
        DrawThreeSlice(Main2_Button_Left, 40, 330, 200);
        DrawThreeSlice(Main2_Button_Selected_Left, 280, 330, 200);
        BatchThreeSliceScaled(Message_Button_Left, 520, 330, 0, 200, 1);
        BatchThreeSliceScaled(Message_Button_Blue_Left, 760, 330, 0, 200, 1);
        FlushBatchAndSetTexture(nullptr);
        DrawUIStringBox(1166, 60, 430, 4);
        // Shape 0 is left out; shape 1 stands at x 350 and each further one 50 pixels to the
        // right.
        for (int shape = 1; shape < CursorShapeCount; shape++) {
            const AtlasSprite* picture = GetCursorPicture(shape);
            DrawSpriteQuad(picture, float(300 + shape * 50), 430, 0, float(GetSpriteWidth(picture)),
                           float(GetSpriteHeight(picture)));
        }
        CursorTooltip.line1 = "Out of range";
        CursorTooltip.line2 = "412 km";
        // Has to be set within the frame, because TestWindow::Frame puts the standard cursor back
        // at the start of each one.
        SetMouseCursor(CursorTarget);
        AdvanceCursorAnimation();
    };
    TestWindow::RunFrames(6, draw);
    Pixels picture = TestDisplay::Screen("frames");
    // The point lies inside the first window frame. 24 is the blue that Frame clears the window
    // with, so another value shows that something was drawn there.
    EXPECT_NE(picture.At(160, 100)[2], 24);  // glass, not the ground
}
}  // namespace

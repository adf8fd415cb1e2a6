/*
 * Draws the widgets in a real window and checks how they answer the mouse: which button it is
 * over, which pixels of a sprite button count, how far a drag moves a scroll bar or a slider, and
 * how timed messages are placed and fade. Most widgets are drawn anew in each frame and report
 * through a return value or a reference, so the tests keep a screen function and run it for some
 * frames after each move. The frames in between let the input arrive before anything is checked.
 */
#include "core/text/language.h"
#include "core/usage_counters.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "test_window.h"
#include "ui/icon_button.h"
#include "ui/label_button.h"
#include "ui/scroll_bar.h"
#include "ui/skin_frame.h"
#include "ui/slider.h"
#include "ui/sprite_button.h"
#include "ui/timed_message.h"

namespace {

// Numbers of texts in the language tables; a button also reports its text number when the mouse is
// over it.
constexpr int YesText = 62, NoText = 63, CancelText = 2419;

TEST(WidgetsTest, ButtonsTellWhichOneTheMouseIsOver) {
    TestWindow window;
    LoadLanguageTables();
    int over = -1;
    auto draw = [&](InputRecord*) {
        // A button writes here only when the mouse is on it, so the value of the last frame has to
        // be cleared first.
        over = -1;
        DrawWindowFrame(60, 60, 560, 560);
        DrawMenuButton(80, 80, 200, YesText, false, over);
        DrawMenuButton(300, 80, 200, NoText, true, over);
        DrawLabelButtonScaled(80, 150, 200, 0.8f, CancelText, over, 2);
        DrawSmallLabelButton(300, 150, CancelText, over);
        // Kept apart from over, so it can't disturb the result. It must change from -1 to 0
        // wherever the mouse stands, since the check runs in every frame of every case.
        int selected = -1;
        DrawLabelButton(80, 210, 200, 0, Main2_Button_Left, Main2_Button_Selected_Left, selected);
        EXPECT_EQ(selected, 0);
        DrawColouredTextButton(300, 210, 200, 40, NoText, 4, PaletteText, PaletteHovered, over);

        const AtlasSprite* icon = SkinSpriteTable[Info_MoveIcon];
        const AtlasSprite* square = SkinSpriteTable[Main2_Button_Square];
        bool pressed = DrawIconButton(80, 290, icon, square);
        DrawIconButton(150, 290, icon, square, nullptr, 1.5f, true, false);
        DrawIconButtonTinted(240, 290, 0, 0.5f, icon, square, nullptr, 1, true, true);
        DrawIconButtonSized(310, 290, icon, square, SkinSpriteTable[Info_FollowIcon], 0.5f, 1, 0.6f);
        DrawIconInFrame(380, 290, 0, icon, 318, 80, 60, nullptr);
        DrawIconOnBackground(480, 290, 0, icon, square, true, 1, false);
        IconPulse = true;
        IconAlphaMult = 0.7f;
        DrawIconButton(550, 290, icon, square);
        // Both settings are global and would go on changing the icons drawn after this one.
        IconPulse = false;
        IconAlphaMult = 1;
        SetDrawColor(PaletteText);
        DrawIconTextBar(80, 400, 0, 200, 30, icon, "Fleet", Blue_Back_Mid, 4);
        DrawTintedNumberLabel(400, 420, "12", false, 1, 0);
        DrawTintedNumberLabel(460, 420, "0", true, 1, 0);
        DrawTintedFramedLabel(540, 410, "4:30", Main2_HostedNumberTint_Left, 1, 1);
        DrawUsageHint(180, 470);
        // An icon button has no text number, so 1000 stands for it. The mouse only rests there in
        // this test, so the return value is true without a click.
        if (pressed) over = 1000;
    };
    struct {
        // The first button is 200 wide from x 80: 279 is its last pixel, and 280 already belongs
        // to none.
        int x, y, number;
    } cases[] = {{80, 80, YesText},      {279, 100, YesText},    {280, 100, -1},     {310, 90, NoText},
                 {100, 160, CancelText}, {310, 160, CancelText}, {310, 230, NoText}, {90, 300, 1000}};
    for (auto& c : cases) {
        window.Move(c.x, c.y);
        window.RunFrames(4, draw);
        EXPECT_EQ(over, c.number) << c.x << " " << c.y;
    }
    window.Screen("buttons");
    FreeLanguageTables();
}

TEST(WidgetsTest, SpriteButtonsReactOnTheirOpaquePixels) {
    TestWindow window;
    Pixels disc(64, 64), bright(80, 80);
    auto paint = [](Pixels& pixels, int radius, uint8_t level) {
        int middle = pixels.width / 2;
        for (int y = 0; y < pixels.height; y++) {
            for (int x = 0; x < pixels.width; x++) {
                // For the disc of 64 pixels the middle is 32. At (3, 3) the sum is 841 + 841 =
                // 1682, more than 32 * 32 = 1024, so the corner stays transparent.
                bool inside = (x - middle) * (x - middle) + (y - middle) * (y - middle) < radius * radius;
                uint8_t* pixel = pixels.At(x, y);
                pixel[0] = pixel[1] = pixel[2] = level;
                pixel[3] = inside ? 255 : 0;
            }
        }
    };
    paint(disc, 32, 90);
    paint(bright, 40, 160);
    window.PutPicture("disc.png", disc);
    window.PutPicture("bright.png", bright);
    SpriteButton button;
    // The picture is 64 pixels wide and drawn three times as large, which gives the 192 units
    // checked below before the scale of the interface.
    InitSpriteButton(button, "disc.png", nullptr, 1800, 900, 0, 0, 3, "bright.png");
    SetSpriteButtonLabel(button, "Start", 4);
    button.caption = "A new game";
    button.tooltip = "Choose a nation, a map and the length of the war. Nothing is decided before you press Start.";
    ASSERT_FLOAT_EQ(button.width, 192 * UIScale.x);
    int left = int(button.x), top = int(button.y), middleX = int(button.x + button.width / 2),
        middleY = int(button.y + button.height / 2);
    bool over = false, pressed = false;
    auto screen = [&](InputRecord* record) {
        over = UpdateSpriteButton(button, record && record->Is(LeftDown), record && record->Is(LeftUp));
        // Collected over all frames, because the button may be pressed in only one of the four.
        pressed |= button.pressed;
        DrawSpriteButton(button);
    };

    // A transparent corner: inside the rectangle of the button but outside its disc.
    window.Click(left + 3, top + 3);
    window.RunFrames(4, screen);
    EXPECT_FALSE(over || pressed);
    MakeSpriteButtonFullyClickable(button);
    // The mouse hasn't moved. The same corner counts now, because the whole rectangle does.
    window.RunFrames(1, screen);
    EXPECT_TRUE(over);

    window.Click(middleX, middleY);
    window.RunFrames(4, screen);
    EXPECT_TRUE(pressed);
    // The tooltip comes after a second of rest.
    Pixels before = window.Screen("sprite_button");
    // At 60 frames a second this is just over the second that the tooltip waits.
    window.RunFrames(62, screen);
    Pixels after = window.Screen("tooltip");
    EXPECT_NE(before.data, after.data);
    window.Move(5, 5);
    window.RunFrames(2, screen);
    EXPECT_FALSE(over);
}

TEST(WidgetsTest, ScrollBarsFollowTheMouse) {
    TestWindow window;
    ScrollBar list, knob;
    InitScrollBar(list);
    SetScrollBarRect(list, 300, 100, 16, 400, false);
    // 400 of 1600 units are in sight, so the offset ends at 1200. The bar is 400 pixels long, and
    // each pixel of a drag moves the content by 4 units.
    SetScrollBarSizes(list, 400);
    list.FilledThumb = list.arrows = list.CentreGroove = true;
    list.highlightColor = PaletteHovered;
    list.normalColor = PaletteEdge;
    const Box track{500, 300, 400, 20};
    float offset = 0, value = 300;
    auto screen = [&](InputRecord* record) {
        // The order matters: take the movement since the last origin, limit it, show it, then set
        // the origin anew. Without the last step the same movement would be added again in the
        // next frame.
        offset -= GetScrollBarDrag(list);
        ClampScrollOffset(list, offset);
        UpdateScrollBar(list, 0, 1600, offset);
        SetScrollBarDragOrigin(list);
        DrawScrollBar(list);
        DrawSlider(knob, track, value, 0, 1000, 100);
        // Most frames bring no event, but the drag above still has to be followed in them.
        if (!record) return;
        if (record->Is(LeftDown) && IsMouseOverScrollBar(list, 0, 0.5f)) StartScrollBarDrag(list);
        if (record->Is(LeftDown) && track.HasMouse()) StartScrollBarDrag(knob);
        for (ScrollBar* bar : {&list, &knob})
            if (record->Is(LeftUp)) EndScrollBarDrag(*bar);
    };
    auto drag = [&](int fromX, int fromY, int toX, int toY) {
        window.Move(fromX, fromY);
        window.Do("mousedown 1");
        window.RunFrames(3, screen);
        for (int i = 1; i <= 20; i++) {
            // Goes in 20 small steps with a frame after each, as a hand would. The last step is
            // exactly the target, whatever the integer division cut off before.
            window.Move(fromX + (toX - fromX) * i / 20, fromY + (toY - fromY) * i / 20);
            window.RunFrames(1, screen);
        }
        window.RunFrames(2, screen);
        window.Screen(fromX < 400 ? "scroll_bar" : "slider");
        window.Do("mouseup 1");
        window.RunFrames(3, screen);
    };
    // Gives the bar its range and place before the first press looks for it.
    window.RunFrames(1, screen);
    // 50 pixels at 4 units each give 200.
    drag(308, 150, 308, 200);
    EXPECT_FLOAT_EQ(offset, 200);
    // 500 pixels would ask for 2000 units more, but the offset stops at 1200.
    drag(308, 200, 308, 700);
    EXPECT_FLOAT_EQ(offset, 1200);
    // The slider starts at 300, and 100 pixels to the right bring it to 600.
    drag(630, 310, 730, 310);
    EXPECT_FLOAT_EQ(value, 600);
}

TEST(WidgetsTest, NoticesStackAndFade) {
    TestWindow window;
    // The messages are global, so those of an earlier test could still be in the list.
    ClearTimedMessages();
    ShowTimedMessage("The cease-fire ends in a minute", 6);
    ShowTimedMessage("Paris is under attack", "by 12 bombers", {}, 6)->background = true;
    TimedMessage* atMouse = ShowTimedMessage("Out of reach", 2);
    atMouse->additive = false;
    // Five pixels from the right edge: a text centred on the mouse would run out of the window.
    window.Move(1275, 700);
    window.RunFrames(2);
    PositionTimedMessage(*atMouse, 0, 0);
    // Here x is the middle of the text. Its right end must stay 64 scaled units inside the window;
    // the 1 allows for rounding.
    EXPECT_LT(atMouse->x + atMouse->widths[0] / 2, 1280 - 64 * UIScale.x + 1);
    window.RunFrames(2);
    Pixels shown = window.Screen("notices");
    window.RunFrames(122);
    Pixels gone = window.Screen();
    EXPECT_NE(shown.data, gone.data);
    // 10 is the red that Frame clears the window with, so nothing is left of a notice at this
    // place.
    EXPECT_EQ(*gone.At(640, 245), 10);
}

TEST(WidgetsTest, ANewerNoticeLeavesTheOlderOneInSight) {
    TestWindow window;
    ClearTimedMessages();
    auto show = [&](const char* text, float y) {
        TimedMessage& notice = *ShowTimedMessage(text, 8);
        notice.y = y;
        notice.background = true;
        // Keeps the notice from fading between the two pictures, which would make them differ for
        // another reason.
        notice.expiry += 1000;
        window.RunFrames(2);
        return window.Screen(text);
    };
    // The pictures are taken from left to right: the first before "War" exists, the second with
    // both. At 415 the newer notice would lie across the older one if it weren't moved.
    const Pixels older = show("Italy falls to Gallia", 400), both = show("War", 415);
    const int end = 400 + GetFontLineHeight(8);
    // Compares whole pixel rows over the height of the older text; they must not have changed at
    // all.
    EXPECT_TRUE(std::equal(older.At(0, 400), older.At(0, end), both.At(0, 400)));
    // Without this the test would also pass if the second notice never appeared.
    EXPECT_NE(older.data, both.data);
    // Their longer life would carry them into the next test.
    ClearTimedMessages();
}

}  // namespace

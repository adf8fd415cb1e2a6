/*
 * Plays mouse and keys against message popups, while a screen behind them counts the clicks and K
 * presses that still get through. The game's clock is held and moves a fixed time per frame, so
 * waits measured in time can be tested by counting frames. Popups are opened by the Show
 * functions, and their flags are then set in the shared MessagePopupState. That state outlives a
 * test, so the fixture clears it at the end.
 */
#include "core/failure.h"
#include "core/text/language.h"
#include "test_clock.h"
#include "test_window.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"

namespace {

ScreenPoint Middle(const DialogButton& button) {
    return {int(button.x + button.width / 2), int(button.y + button.height / 2)};
}

class MessagePopupTest : public testing::Test {
  protected:
    MessagePopupTest() { LoadLanguageTables(); }
    // This body runs before the members are destroyed, so the popup is closed while the window
    // still exists.
    ~MessagePopupTest() override {
        FreeLanguageTables();
        CloseMessagePopup();
        MessagePopupState = {};
        InterfaceReady = false;
    }
    void Frames(int count) {
        for (; count > 0; count--) {
            // Time passes before the frame, so the frame already sees the new time. Ten frames of
            // 17 ms make 170 ms.
            clock.Pass(frameTime);
            // The record is null in a frame without input. What a popup keeps for itself must not
            // arrive here as a release or a key press.
            window.RunFrames(1, [&](InputRecord* record) {
                if (record && record->Is(LeftUp)) clicksOnScreen++;
                if (record && record->IsKeyPress(ALLEGRO_KEY_K)) keysOnScreen++;
            });
        }
    }
    void Click(ScreenPoint place) {
        window.Click(place.x, place.y);
        Frames(10);
    }

    TestWindow window;
    // Declared after the window, so the window's first frames still run on the real clock, and the
    // clock is released before the window goes.
    TestClock clock;
    std::chrono::milliseconds frameTime{17};
    int clicksOnScreen = 0, keysOnScreen = 0;
};

TEST_F(MessagePopupTest, AnAnswerMayOpenTheNextPopup) {
    InterfaceReady = true;
    ShowMessagePopup("The game \"Autumn war\" can't be read. Do you want to look for an older copy of it?", true);
    // The flags and labels are set after the Show call, on the popup that is already open.
    MessagePopupState.okButton = MessagePopupState.cancelButton = true;
    MessagePopupState.thirdLabel = "Ask later";
    MessagePopupState.fourthLabel = "Help";
    // The answer opens a second popup from within the first one's callback. Closing the first must
    // not wipe out the text of the second.
    MessagePopupState.onOk = [] { ShowErrorPopup("There is no %s copy.", "older"); };
    Frames(5);
    ScreenPoint ok = Middle(MessagePopupDialog.leftButtons[0]);
    window.Move(ok.x, ok.y);
    Frames(2);
    window.Screen("popup_question");

    // Its own buttons answer at once; the screen behind sees nothing.
    Click(ok);
    ASSERT_EQ(MessagePopupState.text, "There is no older copy.");
    // The question had a cancel button; the error that follows it must not inherit that.
    EXPECT_FALSE(MessagePopupState.cancelButton);
    window.Screen("popup_error");
    // The press falls beside the place of the last click while the popup is open, and the popup
    // has to swallow it.
    window.Do("mousemove_relative 0 40 mousedown 1");
    Frames(5);
    EXPECT_FALSE(IsOtherButtonHeld());  // and no selection box opens
    window.Do("mouseup 1");
    Frames(5);
    EXPECT_EQ(clicksOnScreen, 0);

    // A key that was meant for the screen doesn't answer a popup that has only just come.
    window.Do("key Return k");
    // At most 25 frames, or 425 ms, have passed since this popup opened, so Return is still
    // ignored. With 45 more frames it has been open for over a second, and Return closes it.
    Frames(5);
    EXPECT_TRUE(IsMessagePopupOpen());
    Frames(45);
    window.Do("key Return");
    Frames(5);
    EXPECT_FALSE(IsMessagePopupOpen());
    EXPECT_EQ(keysOnScreen, 0);
    // The same kinds of input count again as soon as no popup is open.
    window.Do("key k");
    Click({100, 650});
    EXPECT_EQ(keysOnScreen, 1);
    EXPECT_EQ(clicksOnScreen, 1);
}

TEST_F(MessagePopupTest, KeysWaitNoLongerWhereFramesAreSlow) {
    // The wait goes by time and not by frames. The first Return is handled within 600 ms and
    // ignored; the second comes after 1400 ms, though only seven frames have run.
    frameTime = std::chrono::milliseconds(200);
    ShowNoticePopup("The enemy is beaten.");
    Frames(2);
    window.Do("key Return");
    Frames(1);
    EXPECT_TRUE(IsMessagePopupOpen());
    Frames(4);
    window.Do("key Return");
    Frames(1);
    EXPECT_FALSE(IsMessagePopupOpen());
}

TEST_F(MessagePopupTest, ANoticeLeavesTheScreenAlive) {
    ShowMessagePopup("Radar stations see further from high ground.", false);
    // With keysPass the popup leaves the K to the screen behind it.
    MessagePopupState.okButton = MessagePopupState.keysPass = true;
    MessagePopupState.anchor = 4;
    AppendMessagePopup("They cost nothing while they are switched off, and they can be moved at any time.", false);
    MessagePopupState.arrowOn = true;
    MessagePopupState.arrowTipX = 300;
    MessagePopupState.arrowTipY = 200;
    Frames(5);
    window.Screen("popup_notice");
    EXPECT_TRUE(MessagePopupState.text.starts_with("Radar stations see further from high ground.\nThey"));
    const DialogButton& button = MessagePopupDialog.leftButtons[0];
    // The window is 720 pixels high, so the button must end within it even with the appended text.
    EXPECT_LE(button.y + button.height, 720);

    window.Do("key k");
    Click({100, 100});
    EXPECT_EQ(keysOnScreen, 1);
    EXPECT_EQ(clicksOnScreen, 1);
    // A click on the popup itself, five pixels inside its corner, doesn't reach the screen, unlike
    // the click beside it just before.
    Click({int(MessagePopupDialog.x) + 5, int(MessagePopupDialog.y) + 5});
    EXPECT_EQ(clicksOnScreen, 1);
    Click(Middle(button));
    EXPECT_FALSE(IsMessagePopupOpen());
    EXPECT_EQ(clicksOnScreen, 1);
}

TEST_F(MessagePopupTest, LongTextsKeepTheirButtonsOnTheScreen) {
    std::string text;
    for (int i = 0; i < 70; i++) text += "(Units/Units.txt, " + std::to_string(i) + ") Expected a number, found Tank\n";
    InterfaceReady = true;
    // The text goes in as an argument of "%s", so no percent sign in it could be read as a format.
    ShowErrorPopup("%s", text.c_str());
    Frames(3);
    window.Screen("popup_long");
    const DialogButton& button = MessagePopupDialog.leftButtons[0];
    EXPECT_LE(button.y + button.height, 720);
    EXPECT_GE(MessagePopupDialog.y, 0);
}

TEST_F(MessagePopupTest, BeforeTheInterfaceStandsAnErrorIsFatal) {
    GuardedLoad guard;
    // InterfaceReady is false here, so no popup opens; under the guard the error arrives as an
    // exception that a test can catch.
    EXPECT_THROW(ShowErrorPopup("no %s", "data"), DataError);
}

}  // namespace

#include "ui/game_input.h"

#include "core/files/settings.h"
#include "seams/turns.h"
#include "test_window.h"

namespace {

// What the window system would have sent.
void Send(unsigned type, unsigned button, int x = 100) {
    ALLEGRO_EVENT event{};
    event.type = type;
    event.mouse.button = button;
    event.mouse.x = x;
    event.mouse.y = 100;
    HandleMouseEvent(event);
}
constexpr unsigned Press = ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, Release = ALLEGRO_EVENT_MOUSE_BUTTON_UP;

class GameInputTest : public testing::Test {
  protected:
    void SetUp() override { Input.ring.Clear(); }
    void TearDown() override {
        ClearGameInputQueue();
        ScrollMapWithLeftClick = false;
    }

    TestWindow window{640, 360};
    bool suppress = false, selection = false;
};

TEST_F(GameInputTest, ActionsWaitWhileTheWorldIsBusy) {
    Send(Press, 1, 40);
    Send(Release, 1, 50);
    Send(Press, 2, 60);
    EXPECT_EQ(PollGameInput(false, suppress, selection), nullptr);
    EXPECT_TRUE(GameInputPending);
    Send(SyntheticMoveEvent, 0, 120);
    InputRecord* move = PollGameInput(false, suppress, selection);
    ASSERT_NE(move, nullptr);
    EXPECT_EQ(move->flags, uint32_t(MouseMoved));

    // In their order, the oldest first, before anything new. Each counts where it happened.
    Send(Release, 2, 70);
    int x = 40;
    for (uint32_t flag : {LeftDown, LeftUp, RightDown, RightUp}) {
        InputRecord* record = PollGameInput(true, suppress, selection);
        ASSERT_NE(record, nullptr);
        EXPECT_TRUE(record->Is(flag));
        EXPECT_EQ(Input.mouse.x, std::exchange(x, x + 10));
        EXPECT_EQ(GameInputPending, flag == LeftDown || flag == LeftUp);
    }
}

TEST_F(GameInputTest, DragsAreToldFromClicks) {
    struct {
        bool leftPans;
        unsigned panButton, otherButton;
    } cases[] = {{false, 3, 1}, {true, 1, 3}};
    for (auto& c : cases) {
        ScrollMapWithLeftClick = c.leftPans;
        // A press whose button is up again when it is read begins a drag with its mark; so does the selection's.
        Send(Press, c.panButton);
        Send(Release, c.panButton);
        Send(Press, c.otherButton);
        Send(Release, c.otherButton);
        PollGameInput(false, suppress, selection);
        EXPECT_TRUE(PollGameInput(true, suppress, selection)->Is(PanDragMark));
        PollGameInput(true, suppress, selection);
        EXPECT_TRUE(PollGameInput(true, suppress, selection)->Is(SelectionDragMark));
        ClearGameInputQueue();

        // The release that closes the selection box is no click on the map.
        Input.otherButtonHeld = selection = true;
        Input.ring.Append({.flags = uint32_t(c.leftPans ? MiddleUp : LeftUp)});
        PollGameInput(false, suppress, selection);
        EXPECT_FALSE(selection);
        EXPECT_FALSE(GameInputPending);
        Input.otherButtonHeld = false;
    }
}
}  // namespace

#include "ui/input.h"

#include <thread>
#include <vector>

#include "core/key_names.h"
#include "core/text/text.h"
#include "test_clock.h"
#include "test_window.h"
#include "ui/game_input.h"

namespace {

ALLEGRO_EVENT KeyEvent(unsigned type, int key, int character = 0) {
    ALLEGRO_EVENT event{};
    event.type = type;
    event.keyboard.keycode = key;
    event.keyboard.unichar = character;
    return event;
}

ALLEGRO_EVENT ButtonEvent(unsigned type, unsigned button, int x, int y) {
    ALLEGRO_EVENT event{};
    event.type = type;
    event.mouse.button = button;
    event.mouse.x = x;
    event.mouse.y = y;
    return event;
}

class InputStateTest : public testing::Test {
  protected:
    InputStateTest() {
        EXPECT_TRUE(al_init() && al_install_keyboard());
        Input = {};
        UITick = 1000;
        SetDisplaySize(1920, 1080);
        ScrollMapWithLeftClick = false;
        StartInertialDrag();
    }
    static uint32_t Flags() {
        InputRecord* record = Input.ring.Take();
        return record ? record->flags : 0;
    }

    TestClock clock;
};

TEST_F(InputStateTest, KeysAndModifiers) {
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_DOWN, ALLEGRO_KEY_RCTRL));
    EXPECT_TRUE(IsCtrlDown());
    EXPECT_EQ(Input.ring.Take()->modifiers, RightCtrlHeld);
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_DOWN, ALLEGRO_KEY_LSHIFT));
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_CHAR, ALLEGRO_KEY_K, 0x41A));
    Input.ring.Take();
    InputRecord* letter = Input.ring.Take();
    EXPECT_EQ(letter->character, 0x41A);
    EXPECT_EQ(letter->modifiers, RightCtrlHeld | LeftShiftHeld);

    // Its release takes all keys along: the system keeps theirs to itself.
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_UP, ALLEGRO_KEY_COMMAND));
    EXPECT_FALSE(IsShiftDown());
    EXPECT_FALSE(IsCtrlDown());

    Input.ring.Clear();
    BlockAllKeys();
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_DOWN, ALLEGRO_KEY_A));
    EXPECT_EQ(Input.ring.Take(), nullptr);
    EXPECT_FALSE(IsKeyHeld(ALLEGRO_KEY_A));
    UnblockAllKeys();
    EXPECT_TRUE(IsKeyHeld(ALLEGRO_KEY_A));
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_DOWN, 5000));  // no such key

    EXPECT_EQ(FindKeyCodeByName("ESCAPE"), ALLEGRO_KEY_ESCAPE);
    EXPECT_EQ(FindKeyCodeByName("escape"), -1);
}

TEST_F(InputStateTest, HeldKeysRepeatEvenly) {
    HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_DOWN, ALLEGRO_KEY_BACKSPACE));
    std::vector<int64_t> repeats;
    for (int tick = 0; tick <= 40; tick++, UITick++) {
        InputRecord* record = nullptr;
        ProcessKeyRepeat(record);
        if (record) {
            EXPECT_TRUE(record->IsKeyPress(ALLEGRO_KEY_BACKSPACE));
            repeats.push_back(tick);
        }
    }
    EXPECT_EQ(repeats, (std::vector<int64_t>{21, 25, 29, 33, 37}));
}

TEST_F(InputStateTest, DoubleClicksAreQuickAndNear) {
    struct {
        int distance, pause;
        bool isDouble;
    } cases[] = {{0, 0, true}, {3, 0, true}, {4, 0, false}, {0, 330, false}};  // 5 units are 3 pixels
    for (auto& c : cases) {
        HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 1, 500, 500));
        HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 1, 500, 500));
        clock.Pass(std::chrono::milliseconds(c.pause));
        HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 1, 500 + c.distance, 500));
        HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 1, 500 + c.distance, 500));
        Flags(), Flags(), Flags();
        EXPECT_EQ((Flags() & DoubleClick) != 0, c.isDouble) << c.distance << " " << c.pause;
        clock.Pass(std::chrono::milliseconds(310));
    }
}

// Frames of 400 ms: the clicks are 100 ms apart, and the mouse goes 100 pixels in 100 ms.
TEST_F(InputStateTest, SlowFramesChangeNothingAboutDoubleClicksAndDrags) {
    auto handle = [](unsigned type, unsigned button, int x, double secondsAgo) {
        ALLEGRO_EVENT event = ButtonEvent(type, button, x, 500);
        event.any.timestamp = al_get_time() - secondsAgo;
        HandleMouseEvent(event);
        return Flags();
    };
    handle(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 1, 500, 0.001);
    handle(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 1, 500, 0.001);
    clock.Pass(std::chrono::milliseconds(400));
    handle(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 1, 500, 0.3);
    EXPECT_TRUE(handle(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 1, 500, 0.3) & DoubleClick);

    handle(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 3, 500, 0.2);
    handle(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 3, 600, 0.1);
    clock.Pass(std::chrono::seconds(10));
    float x = 0, y = 0;
    ApplyInertialDrag(x, y);
    EXPECT_GT(x, 100);
    EXPECT_LT(x, 400);
}

TEST_F(InputStateTest, TheRingKeepsTheLatestActions) {
    for (int i = 0; i < 105; i++) HandleKeyboardEvent(KeyEvent(ALLEGRO_EVENT_KEY_CHAR, ALLEGRO_KEY_A, i));
    EXPECT_EQ(Input.ring.Take()->character, 7);
    Input.ring.Clear();
    // The way to a click doesn't hold it up, and a click doesn't swallow the next.
    for (int x = 0; x < 50; x++) HandleMouseEvent(ButtonEvent(SyntheticMoveEvent, 0, x, 5));
    HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 2, 60, 5));
    HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 2, 60, 5));
    InputRecord* press = Input.ring.Take();
    EXPECT_EQ(press->flags, uint32_t(RightDown | MouseMoved));
    EXPECT_EQ(press->x, 60);
    EXPECT_EQ(Flags(), uint32_t(RightUp));

    BlockMouseInput();
    HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 1, 900, 5));
    UnblockMouseInput();
    EXPECT_EQ(Input.mouse.x, 60);
    EXPECT_TRUE(Input.ring.IsEmpty());
}

TEST_F(InputStateTest, ADragGoesOnAfterItsReleaseAndSlowsDown) {
    using namespace std::chrono_literals;
    HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, 3, 500, 500));
    for (int i = 1; i <= 10; i++) {
        clock.Pass(10ms);
        HandleMouseEvent(ButtonEvent(SyntheticMoveEvent, 0, 500 + 10 * i, 500));
    }
    const double speed = 1000;  // pixels a second
    float x = 0, y = 0;
    ApplyInertialDrag(x, y);
    EXPECT_EQ(x, 0);  // the mouse still leads
    HandleMouseEvent(ButtonEvent(ALLEGRO_EVENT_MOUSE_BUTTON_UP, 3, 600, 500));
    EXPECT_TRUE(WasDragReleasedRecently());
    // The same way whether the frames are long or short: v / 60 / (1 - 0.925), less what a pixel a second leaves.
    clock.Pass(50ms);
    ApplyInertialDrag(x, y);
    float first = x;
    EXPECT_GT(first, 5);
    for (int i = 0; i < 200; i++) {
        clock.Pass(10ms);
        ApplyInertialDrag(x, y);
    }
    EXPECT_NEAR(x, speed / 60 / 0.075, 0.25 * speed / 60 / 0.075);
    EXPECT_EQ(y, 0);
}

TEST(InputWindowTest, KeysAndClicksReachTheScreen) {
    TestWindow window;
    std::string typed;
    std::vector<InputRecord> clicks;
    int64_t clickFrame = -1;
    auto screen = [&](InputRecord* record) {
        if (!record) return;
        if (record->kind == KeyInput && record->flags & KeyCharacter && record->character >= 32) {
            AppendUtf8(typed, char32_t(record->character));
        }
        if (record->kind == MouseInput && record->IsAction()) clicks.push_back(*record);
        if (record->Is(LeftDown)) clickFrame = FrameCounter;
    };
    TestWindow::Do("type 'Paris Київ Αθήνα'");
    TestWindow::RunFrames(120, screen);
    EXPECT_EQ(typed, "Paris Київ Αθήνα");

    TestWindow::Move(300, 200);
    TestWindow::RunFrames(3, screen);
    EXPECT_EQ(Input.mouse, (ScreenPoint{300, 200}));
    TestWindow::Do("click 1 click 4");
    int64_t before = FrameCounter;
    TestWindow::RunFrames(6, screen);
    ASSERT_GE(clicks.size(), 3u);
    EXPECT_TRUE(clicks[0].Is(LeftDown));
    EXPECT_TRUE(clicks[1].Is(LeftUp));
    EXPECT_EQ(clicks[2].wheelZ, 1);
    EXPECT_LE(clickFrame, before + 1);  // answered in the next frame

    // At the cursor, in the window, whatever its size.
    Pixels picture = TestDisplay::Screen("cursor");
    EXPECT_GT(picture.At(304, 206)[0], 100);
}

// The key's number, what it is to the game, and what it writes.
TEST(InputWindowTest, KeysOfOtherAlphabetsAreNamedByTheirPlace) {
    const struct {
        const char* layout;
        int place, key;
        char32_t letter;
    } cases[] = {{"ru", 33, ALLEGRO_KEY_P, U'з'},   {"ru", 47, ALLEGRO_KEY_SEMICOLON, U'ж'},
                 {"gr", 24, ALLEGRO_KEY_Q, U';'},   {"th", 10, ALLEGRO_KEY_1, U'ๅ'},
                 {"fr", 24, ALLEGRO_KEY_A, U'a'},   {"de", 52, ALLEGRO_KEY_Y, U'y'},
                 {"us,ru", 33, ALLEGRO_KEY_P, U'p'}};
    const auto use = [](const std::string& layout) {
        al_uninstall_keyboard();
        al_remove_config_section(al_get_system_config(), "xkeymap");
        EXPECT_EQ(std::system(("setxkbmap " + layout).c_str()), 0);
        InitInput();
    };
    TestWindow window(800, 450);
    for (const auto& [layout, place, key, letter] : cases) {
        SCOPED_TRACE(layout);
        use(layout);
        int pressed = 0, typed = 0;
        TestWindow::Do("key " + std::to_string(place));
        TestWindow::RunFrames(5, [&](const InputRecord* record) {
            if (record && record->Is(KeyDown)) pressed = record->key;
            if (record && record->Is(KeyCharacter)) typed = record->character;
        });
        EXPECT_EQ(pressed, key);
        EXPECT_EQ(char32_t(typed), letter);
    }
    use("us");
}

TEST(InputWindowTest, FramesKeepTheirRateWhileTheMouseMoves) {
    TestWindow window(800, 450);
    std::jthread mouse([](std::stop_token stop) {
        for (int i = 0; !stop.stop_requested(); i++) {
            // One process moves it a hundred times.
            std::string moves;
            for (int k = 0; k < 100; k++) {
                moves +=
                    "mousemove " + std::to_string(100 + k * 3) + " " + std::to_string(100 + i % 50) + " sleep 0.003 ";
            }
            EXPECT_EQ(std::system(("xdotool " + moves).c_str()), 0);
        }
    });
    for (int rate : {60, 30}) {
        CustomFrameRate = rate;
        TestWindow::RunFrames(10);
        auto start = std::chrono::steady_clock::now();
        int64_t frames = FrameCounter, ticks = UITick;
        TestWindow::RunFrames(rate);
        double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        EXPECT_GT(seconds, 0.93) << rate;  // never faster, but the first frame may come early after a late one
        EXPECT_NEAR(double(FrameCounter - frames), rate, rate * 0.05);
        EXPECT_NEAR(double(UITick - ticks), rate, rate * 0.05);  // one tick a frame at most

        // Nor slower, where the machine allows it: some frame comes on time.
        bool onTime = false;
        for (int frame = 0; frame < 2000 && !onTime; frame++) {
            TestWindow::Frame();
            onTime = LastFrameTime < 1.2 / rate;
        }
        EXPECT_TRUE(onTime) << rate;
    }
}
}  // namespace

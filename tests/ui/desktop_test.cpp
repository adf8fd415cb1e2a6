#include "ui/desktop.h"

#include "graph/color.h"
#include "test_window.h"

namespace {

TEST(DesktopTest, RectanglesAreTakenApart) {
    const ScreenRect rect{10, 10, 50, 40};
    struct {
        ScreenRect hole;
        VisibleRegion left;
    } cases[] = {
        {{60, 0, 90, 90}, {rect}},
        {{0, 0, 90, 90}, {}},
        {{20, 20, 30, 30}, {{10, 10, 50, 20}, {10, 20, 20, 30}, {30, 20, 50, 30}, {10, 30, 50, 40}}},
        {{40, 0, 90, 90}, {{10, 10, 40, 40}}},
    };
    for (auto& c : cases) {
        VisibleRegion left;
        SubtractRect(rect, c.hole, left);
        EXPECT_EQ(left, c.left);
    }
}

class RecordingWindow : public Window {
  public:
    using Window::Window;
    std::string seen;

  protected:
    void OnLeftDown(ScreenPoint place) override { seen += "down" + std::to_string(place.x) + " "; }
    void OnLeftUp(ScreenPoint) override { seen += "up "; }
    void OnEnter() override { seen += "enter "; }
    void OnLeave() override { seen += "leave "; }
};

TEST(DesktopTest, WindowsTakeClicksAndFollowDrags) {
    TestWindow window(640, 360);
    BuildDesktop();
    auto* below = new RecordingWindow(Desktop.get(), {100, 100, 300, 200}, WindowRaisesOnClick | WindowLeftDragMoves);
    auto* above = new RecordingWindow(Desktop.get(), {200, 100, 400, 200}, WindowRaisesOnClick);
    EXPECT_EQ(below->region, (VisibleRegion{{100, 100, 200, 200}}));
    Desktop->Update();
    Desktop->screen.Clean();

    auto send = [](uint32_t flags, int x, int y) {
        Desktop->Dispatch({.kind = MouseInput, .flags = flags, .x = int16_t(x), .y = int16_t(y)});
    };
    send(MouseMoved, 110, 150);
    send(LeftDown, 110, 150);
    EXPECT_EQ(Desktop->children.back().get(), below);
    send(MouseMoved, 120, 150);
    send(MouseMoved, 150, 170);
    send(LeftUp, 150, 170);
    send(MouseMoved, 20, 20);
    EXPECT_EQ(below->seen, "enter down10 up leave ");
    EXPECT_EQ(below->rect, (ScreenRect{140, 120, 340, 220}));
    EXPECT_TRUE(Desktop->screen.IsDirty(4, 4));
    EXPECT_FALSE(Desktop->screen.IsDirty(15, 8));

    above->Close();
    above->Close();
    Desktop->Update();
    ASSERT_EQ(Desktop->children.size(), 1u);
    FreeDesktop();
}

TEST(DesktopTest, NothingJumpsWhenTheDisplayIsMadeAnew) {
    TestWindow window(640, 360);
    BuildDesktop();
    TestWindow::Move(200, 100);
    TestWindow::RunFrames(3);
    int64_t tick = UITick;
    ASSERT_EQ(Input.mouse, (ScreenPoint{200, 100}));
    ASSERT_TRUE(CreateDisplay(640, 360, true));
    BuildDesktop();
    TestWindow::RunFrames(1);
    EXPECT_EQ(Input.mouse, (ScreenPoint{200, 100}));
    EXPECT_GE(UITick, tick);
    // Input still comes in.
    TestWindow::RunFrames(5);
    bool clicked = false;
    TestWindow::Click(210, 100);
    TestWindow::RunFrames(4, [&](InputRecord* record) { clicked |= record && record->Is(LeftDown); });
    EXPECT_TRUE(clicked);
    FreeDesktop();
}
}  // namespace

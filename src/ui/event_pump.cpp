/*
 * Paces the program and feeds it input. A screen calls RunEventLoopStep, which sleeps or drains
 * Allegro's queue until a frame is due, lets HandleEvent turn events into records in Input.ring or
 * changes of the window's state, begins the frame and returns a record. PresentFrame later draws
 * the fade and the frame rate, waits out the cap and flips. Two grids divide the timing:
 * frameStarts says when a frame may begin, presents when it may be shown. Handlers that lose or
 * regain the window also call ForgetHeldInput, since releases may go unseen meanwhile.
 */
#include "ui/event_pump.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <numeric>

#include <allegro5/allegro.h>

#include "core/clock.h"
#include "core/failure.h"
#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/gpu_queue.h"
#include "graph/text.h"
#include "session/simulation_speed.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/music.h"

bool DisplayInactive = false;
bool DisplayLost = false;
void (*WindowResized)(Size2 old) = nullptr;
bool (*MayCloseWindow)() = nullptr;
std::atomic<bool> WindowCloseRequested = false;
bool SlowFrames = false;
std::atomic<bool> TextureStreamingPaused = false;

namespace {

constexpr double NanosecondsPerSecond = 1e9;
constexpr double TickSeconds = 1.0 / 60;
constexpr int FadeFrames = 10;
constexpr int EventsOfALateFrame = 32;  // or typing would lag behind slow frames
constexpr int EventsPerCall = 1000;     // a flood of them must not stop the frames
constexpr int64_t ResetPauseNanoseconds = 10'000'000'000;

// Due times on an even grid, so that a late frame doesn't delay those after it. After a whole missed frame the grid
// begins anew.
class FrameGrid {
  public:
    // Nanoseconds until the next frame; not above 0 when it is due.
    int64_t Wait(int64_t period) const { return m_last + period - SteadyClockNow(); }
    // Moves the due time on by one period, not to the present moment, which keeps the average rate
    // when a frame is late. With a period of 16 ms and a last due time of 100, a pass at 120 sets
    // 116, so the next is due at 132. A pass at 140 is 24 behind, more than a period, and sets
    // 140.
    void Pass(int64_t period) {
        int64_t now = SteadyClockNow();
        m_last += period;
        if (now - m_last > period || now < m_last - period) m_last = now;
    }

  private:
    int64_t m_last = 0;
};

FrameGrid frameStarts, presents;
int64_t lastFrameStart = 0;
int64_t lastTickTime = 0;
double tickBudget = 0;
int64_t lastReset = 0;

int fadeCounter = 0;
int64_t lastPresent = 0;
std::array<float, 60> frameRates{};

// The player's choice in the options comes first.
int FrameRateCap() { return CapFPS > 0 ? CapFPS.Get() : CustomFrameRate.Get(); }

// 0 means no cap. SlowFrames overrules the cap only here: PresentFrame works out its own period
// from FrameRateCap.
int64_t FramePeriod() {
    double rate = SlowFrames ? 1 : FrameRateCap();
    return rate > 0 ? int64_t(NanosecondsPerSecond / rate) : 0;
}

void BeginFrame() {
    int64_t now = SteadyClockNow();
    FrameCounter++;
    LastFrameTime = double(now - lastFrameStart) / NanosecondsPerSecond;
    lastFrameStart = now;

    // tickBudget is the time that was left at the last tick, and frames without a tick don't
    // rewrite it. At 144 frames a second a budget of 16.7 ms outlasts two frames; the third finds
    // 20.8 ms gone, ticks and stores 12.5 ms, so its lateness shortens the next wait.
    double budget = tickBudget - double(now - lastTickTime) / NanosecondsPerSecond;
    UITickAdvanced = budget < 0;
    if (UITickAdvanced) {
        UITick++;
        // A frame gives one tick at most. What is owed beyond that is cut to 0, so below 60 frames
        // a second the ticks slow down with the frames.
        tickBudget = std::max(0.0, budget + TickSeconds);
        lastTickTime = now;
    }

    RunGpuQueue();
    if (VideoMemoryExhausted && now - lastReset > ResetPauseNanoseconds) {
        // The flag stays set during the pause, so a shortage soon after a reset still leads to
        // another one, once ten seconds have passed.
        lastReset = now;
        VideoMemoryExhausted = false;
        ReleaseGraphicsForDeviceReset();
    }
}

void QueueWheelRecord(const ALLEGRO_MOUSE_EVENT& event) {
    // Axes events also come for plain movement, which has no wheel part and ends here;
    // RefreshMousePosition reports it instead. The wheel is ignored too while the middle button is
    // held, unless the left one scrolls the map.
    if ((event.dz == 0 && event.dw == 0) || (!ScrollMapWithLeftClick && IsMiddleButtonHeld())) return;
    if (Input.mouseBlocked) return;
    InputRecord record{.kind = MouseInput,
                       .flags = WheelTurned,
                       .x = int16_t(event.x),
                       .y = int16_t(event.y),
                       .wheelZ = int16_t(event.dz),
                       .wheelW = int16_t(event.dw),
                       .modifiers = Input.modifiers,
                       .tick = UITick};
    MessagePopupMouseFilter(record);
    if (record.flags) Input.ring.Append(record);
}

void LoseDisplay() {
    DisplayInactive = DisplayLost = true;
    SuspendMusic();
    // Raised before the graphics are released, and lowered as the last step of FindDisplay.
    TextureStreamingPaused = true;
    ReleaseGraphicsForDeviceReset();
    ForgetHeldInput();
}

void HandleEvent(const ALLEGRO_EVENT& event);

// What was typed or clicked meanwhile is void; what became of the window is not.
void DropWaitingInput() {
    for (ALLEGRO_EVENT event; al_get_next_event(GetEventQueue(), &event);)
        if (event.type == ALLEGRO_EVENT_DISPLAY_CLOSE || event.type == ALLEGRO_EVENT_DISPLAY_RESIZE) HandleEvent(event);
}

void FindDisplay() {
    DisplayInactive = DisplayLost = false;
    ReleaseGraphicsForDeviceReset();
    DropWaitingInput();
    ForgetHeldInput();
    ReinstallMouse();
    TextureStreamingPaused = false;
}

void SwitchIn() {
    DisplayInactive = false;
    DropWaitingInput();
    ForgetHeldInput();
    ReinstallMouse();
}

void SwitchOut() {
    DisplayInactive = true;
    al_ungrab_mouse();
    ForgetHeldInput();
}

void TakeNewSize(ALLEGRO_DISPLAY* display) {
    const Size2 old = DisplaySize;
    // Allegro gives the new width and height only once the resize is acknowledged. WindowResized
    // comes last, so that it finds DisplaySize and the clip limits already changed and gets the
    // old size from the copy.
    al_acknowledge_resize(display);
    SetDisplaySize(al_get_display_width(display), al_get_display_height(display));
    Input.clipX2 = DisplaySize.width;
    Input.clipY2 = DisplaySize.height;
    ResetDrawingState();
    if (WindowResized && (old.width != DisplaySize.width || old.height != DisplaySize.height)) WindowResized(old);
}

void CloseWindow() {
    if (!MayCloseWindow || MayCloseWindow()) ExitAfterDisplayClose();
}

void HandleEvent(const ALLEGRO_EVENT& event) {
    switch (event.type) {
        case ALLEGRO_EVENT_KEY_DOWN:
        case ALLEGRO_EVENT_KEY_CHAR:
        case ALLEGRO_EVENT_KEY_UP:
            return HandleKeyboardEvent(event);
        case ALLEGRO_EVENT_MOUSE_AXES:
            return QueueWheelRecord(event.mouse);
        case ALLEGRO_EVENT_MOUSE_BUTTON_DOWN:
        case ALLEGRO_EVENT_MOUSE_BUTTON_UP:
            return HandleMouseEvent(event);
        case ALLEGRO_EVENT_DISPLAY_CLOSE:
            return CloseWindow();
        case ALLEGRO_EVENT_DISPLAY_LOST:
            return LoseDisplay();
        case ALLEGRO_EVENT_DISPLAY_FOUND:
            return FindDisplay();
        case ALLEGRO_EVENT_DISPLAY_SWITCH_IN:
            return SwitchIn();
        case ALLEGRO_EVENT_DISPLAY_SWITCH_OUT:
            return SwitchOut();
        case ALLEGRO_EVENT_DISPLAY_RESIZE:
            return TakeNewSize(event.display.source);
        default:
            return;
    }
}

// Sleeps to the nanosecond clock, which SteadyClockNow reads.
void SleepUntil(int64_t nanoseconds) {
    timespec time{.tv_sec = nanoseconds / 1'000'000'000, .tv_nsec = nanoseconds % 1'000'000'000};
    // The deadline is absolute, so a sleep that a signal breaks off begins again without growing
    // longer.
    while (clock_nanosleep(CLOCK_MONOTONIC, TIMER_ABSTIME, &time, nullptr) == EINTR) {
    }
}

void DrawFade() {
    if (fadeCounter <= 0) return;
    // Counts presented frames, not time: 10 gives an alpha of 255, then come 229, 204 and so on,
    // down to 25 on the tenth frame.
    int alpha = fadeCounter * 255 / FadeFrames;
    BatchFilledRect(0, 0, float(DisplaySize.width), float(DisplaySize.height), Rgb(0, 0, 0, alpha));
    FlushSpriteBatch();
    fadeCounter--;
}

void DrawFrameRate(float rate) {
    // The oldest rate goes to the end and is overwritten. The array starts with zeros, so Min
    // shows 0 until 60 frames have been measured.
    std::rotate(frameRates.begin(), frameRates.begin() + 1, frameRates.end());
    frameRates.back() = rate;
    float average = std::accumulate(frameRates.begin(), frameRates.end(), 0.f) / float(frameRates.size());
    float least = *std::min_element(frameRates.begin(), frameRates.end());
    char line[512];
    SimulationSpeed speed;
    if (DrawServerSpeedStat && GetAchievedSpeedRatio(speed)) {
        snprintf(line, sizeof line, "FPS: %3.2f, Min: %3.2f, Mult: %3.3f, ServerEx: %d (%3.1f%%) - x%3.1f",
                 double(average), double(least), double(speed.multiplier), speed.ticksPerSecond,
                 double(speed.share) * 100, double(speed.factor));
    } else {
        snprintf(line, sizeof line, "FPS: %3.2f, Min: %3.2f", double(average), double(least));
    }
    DrawOutlinedTextScaled(0, 0, line, PaletteWhite, PaletteBlack, 7);
}

}  // namespace

InputRecord* RunEventLoopStep(bool force) {
    UITickAdvanced = false;
    if (WindowCloseRequested.exchange(false)) CloseWindow();
    ALLEGRO_EVENT_QUEUE* queue = GetEventQueue();
    ALLEGRO_EVENT event;
    int64_t period = FramePeriod();
    // An empty queue ends this loop once the frame is due or there is nothing to wait for; a wait
    // that ends early without an event goes round again. Without `force` a steady stream of events
    // can hold the frame back until 1000 are handled, with it only until the frame is due and more
    // than 32 are.
    for (int handled = 0; queue && handled < EventsPerCall; handled++) {
        // What the player did is answered at once; else the program sleeps here.
        int64_t wait = !Input.ring.HoldsAction() && period > 0 ? frameStarts.Wait(period) : 0;
        bool arrived = wait > 0 ? al_wait_for_event_timed(queue, &event, float(double(wait) / NanosecondsPerSecond))
                                : al_get_next_event(queue, &event);
        if (arrived) {
            HandleEvent(event);
            if (force && handled >= EventsOfALateFrame && frameStarts.Wait(period) <= 0) break;
        } else if (wait <= 0 || frameStarts.Wait(period) <= 0) {
            break;
        }
    }
    // The cap itself is held by PresentFrame: a frame that it has let through is not turned away here for a moment that
    // it came early.
    if (frameStarts.Wait(period) <= period / 4) {
        // When an action in the ring ends the wait early, a frame begins only if at most a quarter
        // of the period is left, such as 5 ms of 20 at a cap of 50. Otherwise the call just hands
        // over a record, with UITickAdvanced false.
        frameStarts.Pass(period);
        BeginFrame();
    }
    return TakeInput();
}

void PresentFrame() {
    DrawFade();
    SetDrawColor(PaletteWhite);
    int64_t period = FrameRateCap() > 0 ? int64_t(NanosecondsPerSecond / FrameRateCap()) : 0;
    if (period > 0) {
        int64_t wait = presents.Wait(period);
        if (wait > 0) SleepUntil(SteadyClockNow() + wait);
        presents.Pass(period);
    }
    int64_t now = SteadyClockNow();
    if (DrawFPS) DrawFrameRate(float(NanosecondsPerSecond / double(std::max<int64_t>(now - lastPresent, 1000))));
    lastPresent = now;
    al_flip_display();
}

void StartFadeFromBlack() { fadeCounter = FadeFrames; }
void CancelFade() { fadeCounter = 0; }

void RefreshMousePosition() {
    if (!al_is_mouse_installed() || Input.mouseBlocked) return;
    ALLEGRO_MOUSE_STATE state;
    al_get_mouse_state(&state);
    ScreenPoint before = Input.mouse;
    ALLEGRO_EVENT event{};
    event.type = SyntheticMoveEvent;
    event.mouse.x = state.x;
    event.mouse.y = state.y;
    // Polling turns a whole run of movements into one record at most. The comparison is made in
    // interface points, while the event carries the raw position.
    if (ToInterfacePoint(state.x, state.y) != before) HandleMouseEvent(event);
}

float GeneralWheelFactor = 1;

float ScaleScrollDelta(int delta) {
    float pixels = float(delta) * GeneralWheelFactor * MouseScrollSpeed * float(DisplaySize.height) / 600;
    if (!InertialZoom) return pixels;
    // Damps small turns and boosts large ones: 16 pixels become 1.25 * 4^1.5 = 10, and 64 become
    // 1.25 * 16^1.5 = 80. The power needs a base that isn't negative, so copysign puts the sign
    // back afterwards.
    return std::copysign(1.25f * std::pow(std::abs(0.25f * pixels), 1.5f), pixels);
}

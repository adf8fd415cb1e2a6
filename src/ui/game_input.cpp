/*
 * Holds back presses and keys for the game screen, and keeps the map gliding after a drag.
 * PollGameInput fills its queue from RunEventLoopStep or takes from it, and GameInputPending
 * follows whether the queue holds anything. The glide has one shared state: TrackInertialDrag
 * starts the measuring, RecordMotionSample collects the latest movement, EndInertialDrag turns it
 * into a velocity, and repeated calls of ApplyInertialDrag move a position while that velocity
 * fades.
 */
#include "ui/game_input.h"

#include <cmath>
#include <deque>

#include "core/clock.h"
#include "core/files/settings.h"
#include "hud/hud_input.h"
#include "seams/turns.h"
#include "ui/event_pump.h"
#include "ui/input.h"

namespace {

constexpr double ClockTicksPerSecond = 1e9;
constexpr float SampledSeconds = 0.1f;  // of motion before the release
constexpr double DecaySeconds = 1.0 / 60;
constexpr float DecayFactor = 0.925f;
constexpr float SlowestVelocity = 1;
constexpr double RecentSeconds = 0.5;

std::deque<InputRecord> queue;

struct MotionSample {
    float dx, dy, seconds;
};

struct InertialDrag {
    bool tracking = false;
    ScreenPoint previous;
    int64_t previousTime = 0;
    std::deque<MotionSample> samples;
    // Totals over `samples`. They must change together with it: Add with a sign of -1 takes a
    // sample out again, so the window slides without being summed anew.
    float sumX = 0, sumY = 0, sumSeconds = 0;
    float velocityX = 0, velocityY = 0;  // pixels a second
    int64_t decayTime = 0;
    double sinceDecay = 0;  // seconds
    int64_t releaseTime = 0;

    void Add(const MotionSample& sample, float sign) {
        sumX += sign * sample.dx;
        sumY += sign * sample.dy;
        sumSeconds += sign * sample.seconds;
    }
    void DropFirst() {
        Add(samples.front(), -1);
        samples.pop_front();
        if (samples.empty()) sumX = sumY = sumSeconds = 0;  // no rounding remains
    }
    void DropAll() {
        samples.clear();
        sumX = sumY = sumSeconds = 0;
    }
    bool IsSlow() const { return std::abs(velocityX) + std::abs(velocityY) <= SlowestVelocity; }
} drag;

constexpr uint32_t ButtonFlags = LeftDown | LeftUp | RightDown | RightUp | MiddleDown | MiddleUp | DoubleClick;
constexpr uint32_t KeyFlags = KeyDown | KeyUp | KeyCharacter;

// Marks what begins a drag, settles the loop's own marks, and tells whether the record is to wait in the queue.
bool PrepareForQueue(InputRecord& record, bool& suppress, bool& selection) {
    bool leftPans = ScrollMapWithLeftClick;
    uint32_t panPress = leftPans ? LeftDown : MiddleDown, panRelease = leftPans ? LeftUp : MiddleUp;
    bool keep = true;
    if (!IsPanDragActive()) {
        if (record.flags & panPress && (!leftPans || !IsMouseOverHud())) record.flags |= PanDragMark;
    } else if (record.flags & panRelease) {
        // The release that ends a suppressed drag isn't queued, unless the left button pans and
        // the mouse is over the HUD.
        keep = !suppress || (leftPans && IsMouseOverHud());
        suppress = false;
    }

    uint32_t otherPress = leftPans ? MiddleDown : LeftDown, otherRelease = leftPans ? MiddleUp : LeftUp;
    if (IsOtherButtonHeld()) {
        if (record.flags & otherRelease) {
            // With the middle button panning, the left release that ends a selection is queued
            // only over the HUD. With the left button panning, the middle release that ends one
            // isn't queued at all.
            if (selection) keep = !leftPans && IsMouseOverHud();
            selection = false;
        }
    } else if (record.flags & otherPress && (leftPans || !IsMouseOverHud())) {
        record.flags |= SelectionDragMark;
    }
    return keep;
}

}  // namespace

InputRecord* PollGameInput(bool takeQueued, bool& suppress, bool& selection) {
    if (takeQueued && !queue.empty()) {
        static InputRecord taken;
        // Copied out because pop_front destroys the element. No step of the event loop runs on
        // this path, so taking a queued record begins no frame.
        taken = queue.front();
        queue.pop_front();
        if (queue.empty()) GameInputPending = false;
        PutMouseWhereClicked(taken);
        return &taken;
    }
    InputRecord* record = RunEventLoopStep();
    if (takeQueued) return record;
    // Presses and keys are copied, since a record is good only until the next one is taken. The
    // loop stops at the first move or turn of the wheel, which is returned, or at null.
    for (; record && record->flags & (ButtonFlags | KeyFlags); record = TakeInput()) {
        if (!PrepareForQueue(*record, suppress, selection)) continue;
        GameInputPending = true;
        queue.push_back(*record);
    }
    if (queue.empty()) GameInputPending = false;
    return record;
}

void PutBackGameInput(const InputRecord& record, bool first) {
    queue.insert(first ? queue.begin() : queue.end(), record);
    GameInputPending = true;
}

void ClearGameInputQueue() {
    queue.clear();
    GameInputPending = false;
}

void StartInertialDrag() {
    drag.DropAll();
    drag.decayTime = SteadyClockNow();
    drag.sinceDecay = 0;
    drag.velocityX = drag.velocityY = 0;
    drag.tracking = false;
}

void TrackInertialDrag() {
    StartInertialDrag();
    drag.previous = Input.mouse;
    drag.previousTime = Input.mouseTime;
    drag.tracking = true;
}

void EndInertialDrag() {
    drag.tracking = false;
    drag.releaseTime = drag.decayTime = SteadyClockNow();
    drag.sinceDecay = 0;
    bool moved = drag.sumSeconds > 0;
    drag.velocityX = moved ? drag.sumX / drag.sumSeconds : 0;
    drag.velocityY = moved ? drag.sumY / drag.sumSeconds : 0;
    drag.DropAll();
}

void RecordMotionSample(int x, int y) {
    if (!drag.tracking) return;
    // Keeps a sample from having a negative duration when Input.mouseTime lies before the start of
    // tracking or the last sample.
    const int64_t time = std::max(Input.mouseTime, drag.previousTime);
    MotionSample sample{float(drag.previous.x - x), float(drag.previous.y - y),
                        float(double(time - drag.previousTime) / ClockTicksPerSecond)};
    drag.previous = {x, y};
    drag.previousTime = time;
    drag.Add(sample, 1);
    // With samples of 0.03 s the fourth brings the sum to 0.12 s and pushes out the first. The
    // newest stays however long it lasted, unless it holds no movement: still samples at the front
    // go, so a mouse that rests long enough before the release leaves no velocity.
    drag.samples.push_back(sample);
    while (drag.sumSeconds > SampledSeconds && drag.samples.size() > 1) drag.DropFirst();
    while (!drag.samples.empty() && drag.samples.front().dx == 0 && drag.samples.front().dy == 0) drag.DropFirst();
}

void ApplyInertialDrag(float& x, float& y) {
    if (drag.tracking || drag.IsSlow()) return;
    int64_t now = SteadyClockNow();
    double elapsed = double(now - drag.decayTime) / ClockTicksPerSecond;
    drag.decayTime = now;
    // Moves in slices of 1/60 s and slows down between them, so the path doesn't depend on the
    // frame rate. From 120 pixels a second, 0.025 s give 2 pixels in the first slice and then
    // 0.925 at a velocity of 111; sinceDecay keeps the half slice for the next call.
    while (!drag.IsSlow()) {
        double step = std::min(elapsed, DecaySeconds - drag.sinceDecay);
        x -= drag.velocityX * float(step);
        y -= drag.velocityY * float(step);
        elapsed -= step;
        drag.sinceDecay += step;
        if (elapsed <= 0) return;
        drag.velocityX *= DecayFactor;
        drag.velocityY *= DecayFactor;
        drag.sinceDecay = 0;
    }
    drag.velocityX = drag.velocityY = 0;
    drag.sinceDecay = elapsed;
}

void SetInertialVelocity(float dx, float dy) {
    SetInertialVelocityX(dx);
    SetInertialVelocityY(dy);
}
// Negative because ApplyInertialDrag subtracts the velocity: a dx of 3 is stored as -180 and adds
// 3 to x in the first sixtieth of a second.
void SetInertialVelocityX(float dx) { drag.velocityX = -60 * dx; }
void SetInertialVelocityY(float dy) { drag.velocityY = -60 * dy; }

bool WasDragReleasedRecently() {
    return double(SteadyClockNow() - drag.releaseTime) / ClockTicksPerSecond < RecentSeconds;
}

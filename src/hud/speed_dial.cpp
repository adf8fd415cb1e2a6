// The dial in the lower right corner, the game's clock, and a replay's time line.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/hud_parts.h"
#include "hud/news.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/pause.h"
#include "net/network_session.h"
#include "render/primitive_mesh.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/journal/log.h"
#include "session/replay.h"
#include "session/simulation_speed.h"
#include "session/view/event_log_panel.h"
#include "session/view/game_loop.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/texts.h"
#include "ui/timed_message.h"

using namespace hudkit;

namespace {

enum { PausesLeftText = 2624, PausingText = 2625, SlowingText = 2626, SecondsText = 2627, SlowedText = 3972 };
constexpr float OuterRadius = 195, InnerRadius = 128, StepReach = 60;
constexpr int Steps = SpeedDial::Steps, ClockSize = 5;
constexpr float StepAngle = Pi / 2 / Steps, MarkSpread = Pi / 2 / (Steps + 0.5f);

Box FromCorner(int element) {
    return SkinBox(element, ScreenWidth() + OffsetX(element), ScreenHeight() + OffsetY(element));
}
Vec2 GetCentre() {
    const Box inner = FromCorner(Clock2_Rotating_Inner);
    return {inner.CentreX(), inner.CentreY()};
}
// From the left, clockwise.
Vec2 OnDial(float angle, float radius) {
    return GetCentre() + Vec2{-std::cos(angle) * radius, -std::sin(angle) * radius};
}

Replay* GetReplay() { return Session.replayPlayer.get(); }
int GetChosenSpeed(const SpeedDial& dial, int player) {
    return dial.speeds[player] ? dial.speeds[player] : dial.savedSpeeds[player];
}

// ---- The dial ----

void PaintInCorner(int element) {
    PaintAt(element, ScreenWidth() - SkinWidth(element), ScreenHeight() - SkinHeight(element));
}

void PaintTurned(int element, int64_t period, float direction, const Color& tint = {}) {
    const AtlasSprite* sprite = Skin(element);
    if (!sprite) return;
    const float angle = direction * 2 * Pi * float(displayWorld->tick % period) / float(period);
    FlushSpriteBatch();
    DrawSpriteRotated(sprite, GetCentre().x, GetCentre().y, GetSpriteNaturalWidth(sprite) / 2,
                      GetSpriteNaturalHeight(sprite) / 2, UIScale.x, UIScale.y, angle, tint);
}

// The lit steps are a fan cut from a picture of the whole quarter, whose lower right corner is the dial's centre.
void PaintLitSteps(int speed) {
    const AtlasSprite* sprite = Skin(Clock2_Ticks_High);
    if (!sprite || speed < 1) return;
    const Box box = FromCorner(Clock2_Ticks_High);
    const auto fan = BuildSpriteSectorMesh(*sprite, Pi, StepAngle * float(std::min(speed, Steps)));
    for (BatchVertex& vertex : fan->vertices) {
        vertex.x += box.Right();
        vertex.y += box.Bottom();
        vertex.z = 0;
    }
    FlushBatchAndSetTexture(GetLazyImageBitmap(sprite->image));
    AppendToBatch(fan->vertices, fan->indices);
}

void DrawFace(const SpeedDial& dial) {
    const Replay* replay = GetReplay();
    const bool paused = replay ? replay->paused : dial.IsPausing(LocalPlayer);
    PaintInCorner(Clock2_Background);
    PaintTurned(Clock2_RotatingLines, 6000, -1);
    PaintInCorner(Clock2_Background_Top);
    Paint(paused ? Clock2_Play_Button : Clock2_Pause_Button, FromCorner(Clock2_Play_Button));
    PaintTurned(Clock2_Rotating_Inner, 1200, 1, Faded(paused ? Pulse(180) : 1));
    PaintLitSteps(replay ? replay->speedIndex : LocalPlayer >= 0 ? GetChosenSpeed(dial, LocalPlayer) : 0);
}

// ---- In a network game ----

void DrawOtherPlayersMarks(const SpeedDial& dial) {
    const bool pausing = LocalPlayer >= 0 && dial.IsPausing(LocalPlayer);
    const float radius = SkinWidth(pausing ? Clock_Red : dial.IsPausing(-1) ? Clock_Green : Clock_Blue) / 2;
    for (int player = 0; player < PlayerCount; player++) {
        if (player == LocalPlayer || !IsActiveHuman(player)) continue;
        const float angle = StepAngle * float(GetChosenSpeed(dial, player) - 1) +
                            MarkSpread * (1 - float(player + 1) / float(PlayerCount + 1));
        const Vec2 from = OnDial(angle, radius), to = OnDial(angle, radius * (1.05f + 0.15f * Pulse(180, 0)));
        BatchThickLine(from.x, from.y, to.x, to.y, PlayerTable[player].CurrentColor, 5);
    }
}

Box GetGaugeBox() {
    return SkinBox(Clock_Pause_Frame, ScreenWidth() - OffsetX(Clock_Pause_Frame),
                   ScreenHeight() - OffsetY(Clock_Pause_Frame));
}

void DrawPauseGauge(const SpeedDial& dial) {
    constexpr Color FillTint{0, 0.25f, 0, 0.25f};
    const Box gauge = GetGaugeBox();
    Paint(Clock_Pause_Frame, gauge);
    if (LocalPlayer < 0) return WriteCentred(gauge, GetUIString(SpectatorText), 3, PaletteRed);
    const int full = GetFullPauseBudget();
    const float left = full > 0 ? float(dial.budgets[LocalPlayer]) / float(full) : 0;
    {
        ClipScope clip({gauge.Right() - left * gauge.width, gauge.y, left * gauge.width, gauge.height});
        Paint(Clock_Pause_Filler, gauge, FillTint);
    }
    WriteCentred(gauge, FormatText(GetUIString(PausesLeftText), std::lround(100 * left)), 3);
}

// Between the clock, with the countdowns beside it, and the gauge.
void DrawWhoHoldsBack(const SpeedDial& dial, float left) {
    auto rank = [&](int player) { return std::pair(int(dial.speeds[player]), -dial.budgets[player]); };
    int slowest = -1;
    for (int player = 0; player < PlayerCount; player++)
        if (IsActiveHuman(player) && (slowest < 0 || rank(player) < rank(slowest))) slowest = player;
    const int cost = slowest < 0 ? 0 : dial.GetBudgetCostPerMs(slowest);
    if (cost <= 0) return;
    const Player& player = PlayerTable[slowest];
    const Box gauge = GetGaugeBox();
    const std::string notice =
        FormatText(GetUIString(dial.IsPausing(slowest) ? PausingText : SlowingText), NameOf(player));
    const float right = gauge.x - Sx(24), room = right - left;
    const bool raised = room < Sx(260);  // above the buttons
    const float x = raised ? gauge.Right() : right, width = raised ? x : room;
    const int size = TextWidth(notice, 3) < width ? 3 : 2;
    const float y = (raised ? gauge.y - Sy(200) : ScreenHeight()) - LineHeight(2);
    WriteWrapped(x - width, y - WrappedHeight(width, notice, size), width, notice, size, player.CurrentColor, Right);
    Write(x, y, FormatText(GetUIString(SecondsText), dial.budgets[slowest] / cost / 1000), 2, PaletteSand, Right);
}

// In a line from the clock, with the countdowns beside it, to the dial. Without room for its place it goes without, and
// beside a long countdown it stands above the buttons.
void TellOfSlowingMissile(float left) {
    const Unit* missile = FindSlowingMissile();
    if (!missile || !missile->MissileType || missile->Owner < 0) return;
    const Box gauge = GetGaugeBox();
    const std::string name =
        FormatText(GetUIString(SlowedText), NameOf(*missile->MissileType), NameOf(PlayerTable[missile->Owner]));
    const bool raised = TextWidth(name, 1) > gauge.Right() - left;
    const float room = gauge.Right() - (raised ? 0 : left);
    std::string text = AddPlace(name, missile->Position);
    if (TextWidth(text, 1) > room) text = name;
    const float bottom = raised ? gauge.y - Sy(200) : ScreenHeight() - Sy(8);
    Write(gauge.Right(), bottom - LineHeight(2), text, FindFontSizeForWidth(text, room, 2, 1), PaletteSand, Right);
}

// ---- The clock ----

// The recording of a loaded game begins at the tick of its save.
float GetPlayedPart(const Replay& replay, int64_t tick) {
    const int64_t first = replay.seekPoints.front().tick;
    return std::min(float(tick - first) / float(std::max<int64_t>(replay.lastTick - first, 1)), 1.f);
}

void DrawTimeLine(GameHud& hud, const Box& clock, float length, const Replay& replay) {
    const float y = clock.CentreY(), radius = clock.height / 4;
    BatchThickLine(0, y, clock.x - Sx(8), y, PaletteSand, radius);
    for (const Replay::SeekPoint& point : replay.seekPoints) {
        const float x = length * GetPlayedPart(replay, point.tick) + radius;
        const bool hovered = IsMouseWithin(2 * radius, x, y);
        BatchSoftDisc(x, y, 0, radius, hovered ? PaletteGood : PaletteSand, 1);
        if (hovered) hud.hoveredSnapshot = int(point.tick);
    }
}

// When it begins, and when it is about to run out, a countdown also stands large at the top of the map. A panel has its
// buttons there.
constexpr int AnnouncementTicks = 300, AnnouncementSize = 11;
float GetAnnouncementTop() { return 1.5f * LineHeight(AnnouncementSize); }

void AnnounceCountdown(SpeedDial& dial, const std::string& countdown) {
    if (dial.countdownStart < 0 || IsEndGameCountdownNear()) dial.countdownStart = UITick;
    const float age = float(UITick - dial.countdownStart) / AnnouncementTicks;
    const int size = FindFontSizeForWidth(countdown, 0.45f * ScreenWidth(), AnnouncementSize, 1);  // beside the reserve
    if (age < 1 && !IsAnySidePanelShown())
        Write(ScreenWidth() / 2, GetAnnouncementTop(), countdown, size,
              ScaledColor(PaletteRed, 0.75f * std::sqrt(1 - age)), Centre, TextOutlined);
}

// Gives their right edge.
float DrawTimers(const Box& clock) {
    std::vector<std::string> lines{FormatShortPeaceCountdown(), FormatNoNukesCountdownText()};
    std::erase(lines, "");
    if (lines.empty()) return clock.Right();
    const float height = LineHeight(2), margin = Sx(12), x = clock.Right() + Sx(24) + margin;
    float width = 0;
    for (const std::string& line : lines) width = std::max(width, TextWidth(line, 2));
    Box plate{x - margin, 0, width + 2 * margin, height * float(std::ssize(lines))};
    plate.y = ScreenHeight() - Sy(4) - plate.height;
    Fill(plate, ScaledColor(PaletteInk, 0.8f));
    float y = plate.y;
    for (const std::string& line : lines) {
        const size_t time = line.rfind(' ') + 1;
        const float words = Write(x, y, line.substr(0, time), 2, PaletteText);
        Write(x + words, y, line.substr(time), 2, PaletteSand);
        y += height;
    }
    return plate.Right();
}

// Gives the right edge of all that stands there.
float DrawClock(GameHud& hud, SpeedDial& dial) {
    const std::string countdown = FormatEndGameCountdownText();
    const std::string text = countdown.empty() ? FormatElapsedGameTime() : countdown;
    // The width grows in steps, so that the changing figures don't shake the clock.
    auto measure = [](const std::string& shown) {
        return std::ceil(TextWidth(shown, ClockSize) / Sx(20)) * Sx(20) + Sx(4);
    };
    const float width = measure(text), room = ScreenWidth() - OffsetX(Clock_Pause_Frame) / 2;
    Box clock{((IsNetworkGame() ? room : ScreenWidth()) - width) / 2, ScreenHeight() - Sy(64), width,
              LineHeight(ClockSize)};
    if (hud.unitPanelSize.x > 0) clock.x = std::max(clock.x, hud.unitPanelSize.x + Sx(16));  // a 4:3 screen is narrow
    if (const Replay* replay = GetReplay()) {
        // The points stay where they are when the longer countdown takes the clock's place.
        const float point = clock.height / 2 + Sx(8);  // the last one stands before the clock
        const float length = room - measure(FormatElapsedGameTime()) - point;
        clock.x = std::min(length * GetPlayedPart(*replay, displayWorld->tick) + point, room - width);
        DrawTimeLine(hud, clock, length, *replay);
    }
    Write(clock.x, clock.y, text, ClockSize, countdown.empty() ? PaletteText : PaletteRed);
    if (!countdown.empty()) AnnounceCountdown(dial, countdown);
    return DrawTimers(clock);
}

// ---- Clicks ----

constexpr int CentrePart = 0, NoPart = -1;

// A step, or one of the two.
int GetPartUnderMouse() {
    const Vec2 centre = GetCentre();
    if (IsMouseWithin(0.75f * Sy(InnerRadius), centre.x, centre.y)) return CentrePart;
    if (IsMouseWithin(Sy(InnerRadius), centre.x, centre.y) || !IsMouseWithin(Sy(OuterRadius), centre.x, centre.y))
        return NoPart;
    int nearest = NoPart;
    float reach = Sy(StepReach);
    for (int step = 1; step <= Steps; step++) {
        const Vec2 point = OnDial(StepAngle * float(step - 1) + MarkSpread / 2, Sy(OuterRadius + InnerRadius) / 2);
        if (const float distance = std::hypot(point.x - MouseX(), point.y - MouseY()); distance < reach) {
            reach = distance;
            nearest = step;
        }
    }
    return nearest;
}

void SteerReplay(Replay& replay, int part) {
    if (part == CentrePart)
        replay.paused = !replay.paused;
    else
        replay.speedIndex = part;
    Play(part != CentrePart ? SpeedSound : replay.paused ? PauseSound : ResumeSound);
}

void TogglePauseFromDial(bool resume) { resume ? TogglePause() : RequestPause(true); }

void SteerGame(const SpeedDial& dial, int part) {
    if (!CheckTutorialControlAllowed(TutorialControl::Clocks)) return;
    if (part == CentrePart) return TogglePauseFromDial(dial.IsPausing(LocalPlayer));
    RequestGameSpeed(part);
    Play(SpeedSound);
}

}  // namespace

void DrawSpeedDial(GameHud& hud) {
    SpeedDial& dial = *TheSpeedDial;
    const float bandHeight = SkinHeight(Clock2_Timer_Tint);
    Paint(Clock2_Timer_Tint, {0, ScreenHeight() - bandHeight, ScreenWidth(), bandHeight});
    DrawFace(dial);
    if (IsNetworkGame()) {
        DrawOtherPlayersMarks(dial);
        DrawPauseGauge(dial);
    }
    const float right = DrawClock(hud, dial);
    IsNetworkGame() ? DrawWhoHoldsBack(dial, right + Sx(8)) : TellOfSlowingMissile(right + Sx(8));
}

bool IsMouseOverSpeedDial() {
    // The last row and column scroll the map.
    return HudExists() && IsMouseWithin(Sy(OuterRadius), GetCentre().x, GetCentre().y) &&
           MouseX() < ScreenWidth() - 1 && MouseY() < ScreenHeight() - 1;
}

bool HandleSpeedDialClick(bool click, int hoveredSnapshot) {
    Replay* replay = GetReplay();
    if (LocalPlayer < 0 && !replay) return false;
    if (const int part = GetPartUnderMouse(); part != NoPart) {
        if (click) replay ? SteerReplay(*replay, part) : SteerGame(*TheSpeedDial, part);
        return true;
    }
    if (!click || !replay || hoveredSnapshot < 0) return false;
    WhenWorldIsFree([replay, hoveredSnapshot] {
        replay->GoBackTo(hoveredSnapshot);
        ClearTimedMessages();  // of what has not happened yet
        ClearNews();
    })();
    return true;
}

void TogglePause() {
    if (IsInAutoPauseGrace()) return;  // the key was to stop the game
    if (IsEventLogOpen()) {
        Play(CloseJournalSound);
        CloseEventLog();
    }
    if (!IsPlayerPausing(LocalPlayer)) return RequestPause(true);
    if (IsBriefingPending()) DismissBriefing(TheHud());  // else the war would begin behind it
    RequestResume(true);
}

float GetCountdownBottom() {
    const int64_t start = GetSpeedDial().countdownStart;
    const bool shown = displayWorld->EndGameCountdown != -1 && start >= 0 && UITick - start < AnnouncementTicks;
    return shown ? GetAnnouncementTop() + LineHeight(AnnouncementSize) : 0;
}

/*
 * Draws the list of events that slides in from the left edge, and handles its mouse input, its
 * scrolling and the pause that comes with it. The state lives in `Log`. DrawEventLog rebuilds
 * `Log.hover` while it paints, and HandleEventLogClick acts on what the last drawing found.
 * Opening first notes whether the player was pausing already, since that decides later whether an
 * order to the unit concerned lets time run on. The switches send messages instead of changing the
 * settings here.
 */
#include "session/view/event_log_panel.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <vector>

#include "core/clock.h"
#include "core/text/language.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/fonts.h"
#include "graph/sound.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/hud_drawing.h"
#include "hud/news.h"
#include "hud/score_panel.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/events.h"
#include "net/messages/pause.h"
#include "session/game_sounds.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/journal/log.h"
#include "session/view/camera_focus.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "ui/check_box.h"
#include "ui/cursors.h"
#include "ui/texts.h"
#include "units/unit_queries.h"
#include "warplan/view/plan_editing.h"

namespace {

using hudkit::Sx, hudkit::Sy;

constexpr int SlideFrames = 20;
constexpr int GraceTicks = 25, GraceFrames = 10;
constexpr int PauseOrLeaveOutText = 4655;
constexpr int TextSize = 3;
constexpr int NoEntry = -1;

struct Hover {
    bool panel = false, closeButton = false, pauseSwitch = false;
    int code = 0;         // whose box is under the mouse
    int entry = NoEntry;  // counted from the oldest, so that new ones don't change it
};

struct Panel {
    bool open = false;
    // At most one of the two is above zero, because Open and CloseEventLog clear the one when they
    // set the other.
    int opening = 0, closing = 0;       // frames left
    float listTop = 0, listHeight = 0;  // as the last frame had it
    float scroll = 0;
    // Measured while drawing; ScrollEventLog goes no further down while it holds.
    bool scrolledToEnd = false;
    int topEntry = NoEntry;  // in view, where it stood in the whole list, and of when it was
    float topEntryY = 0;
    int64_t topEntryTick = 0;
    bool wasPausing = false;  // before it opened
    bool stoppedTime = false;
    bool announced = true;  // to the tutorial
    // Set back by the length of the grace, so that none seems to run before the first automatic
    // pause: at UITick 0 the difference is 10, which isn't below GraceFrames.
    int64_t autoPauseTick = -GraceFrames;
    int64_t autoPauseRealTick = -GraceTicks;
    uint32_t autoPausedUnit = 0;
    Hover hover;
} Log;

bool IsLocalPlayerPausing() { return LocalPlayer >= 0 && IsPlayerPausing(LocalPlayer); }

void Open() {
    // Must be read before the log asks for a pause, or that pause would pass for the player's own.
    Log.wasPausing = IsLocalPlayerPausing();
    Log.open = true;
    Log.announced = false;
    Log.scroll = 0;
    Log.scrolledToEnd = false;
    // Reopening during a closing slide doesn't take the full time again: with 15 frames of closing
    // left, 5 frames of opening remain.
    Log.opening = SlideFrames - std::exchange(Log.closing, 0);
}

// The part of its width by which it is off the screen.
float GetHiddenPart() {
    // With 10 of 20 frames left, opening gives 0.5 cubed, or 0.125, and closing the fourth root of
    // 0.5, about 0.84: both slides are quick at first and slow towards the end.
    const float opening = float(Log.opening) / SlideFrames, closed = 1 - float(Log.closing) / SlideFrames;
    return Log.closing > 0 ? std::pow(closed, 0.25f) : opening * opening * opening;
}

float Slide() {
    // Read before the counters go down, so that a fresh opening is first drawn from fully hidden.
    const float hidden = GetHiddenPart();
    // While it closes, the list runs back towards its newest entries.
    if (Log.closing > 0) Log.scroll *= 0.75f;
    if (UITickAdvanced) {
        Log.opening = std::max(0, Log.opening - GetTicksOfLastFrame());
        Log.closing = std::max(0, Log.closing - GetTicksOfLastFrame());
    }
    return hidden;
}

Box PlaceBar(float hiddenPart) {
    const float width = hudkit::OffsetX(Main2_Journal_Background_Top);
    // A hidden part of 0 puts the bar flush with the left edge, 1 wholly beyond it.
    return {-width * hiddenPart, 0, width, Sy(96)};
}

void DrawGlass(const Box& part) {
    hudkit::Fill(part, ScaledColor(PaletteInk, 0.88f));
    hudkit::Paint(Main2_Journal_Background_Center, part);
}

Box PlaceCheckBox(float x, float middleY) {
    return hudkit::SkinBox(Main2_CheckboxEmpty, x, middleY - SkinHeight(Main2_CheckboxEmpty) / 2);
}

void DrawTitleBar(const Box& bar) {
    const Box icon = hudkit::PaintAt(Main2_Journal_Icon, bar.x + hudkit::OffsetX(Main2_Journal_Icon),
                                     hudkit::OffsetY(Main2_Journal_Icon));
    const Box arrow = hudkit::PaintAt(Main2_Journal_Arrow_Left, icon.x + hudkit::OffsetX(Main2_Journal_Arrow_Right),
                                      icon.y + hudkit::OffsetY(Main2_Journal_Arrow_Right));
    // The whole left part of the bar reacts, from its edge to the end of the arrow.
    Log.hover.closeButton = Box{bar.x, 0, arrow.Right() - bar.x, bar.height}.HasMouse();
    if (Log.hover.closeButton && IsLocalPlayerPausing()) {
        constexpr int GoOnText = 3694;
        hudkit::WritePlate(arrow.Right() + Sx(160), bar.Bottom() + Sy(8), GetUIString(GoOnText), 2, PaletteTitle);
    }
    hudkit::Paint(Main2_Journal_Background_Top,
                  {bar.x, bar.Bottom(), bar.width, SkinHeight(Main2_Journal_Background_Top)});
    if (LocalPlayer < 0) return;  // who watches pauses for nothing

    const char* label = GetUIString(PauseOnEventsText);
    const float width = SkinWidth(Main2_CheckboxEmpty) + Sx(12) + hudkit::TextWidth(label, TextSize);
    // Placed from the right edge by its own width, so that a longer label grows to the left.
    const Box control{bar.Right() - width - Sx(24), bar.y, width, bar.height};
    Log.hover.pauseSwitch = control.HasMouse();
    const Box box = PlaceCheckBox(control.x, bar.CentreY());
    BatchCheckBox(box, TickIf(!AutoPauseOff[LocalPlayer]));
    hudkit::Write(box.Right() + Sx(12), bar.CentreY() - hudkit::LineHeight(TextSize) / 2, label, TextSize,
                  Log.hover.pauseSwitch ? PaletteHovered : PaletteText);
}

// Measures an entry without drawing it, so that DrawEntry and the upkeep of the scroll position
// agree on heights. Each initialiser after the first builds on members set before it, so the order
// in which the fields are declared must stay.
struct EntryLayout {
    EntryLayout(const EventLogEntry& entry, const Box& list)
        : time(FormatElapsedTicks(entry.tick) + ": "),
          timeX(list.x + SkinWidth(Main2_CheckboxEmpty) + Sx(12)),
          textX(timeX + hudkit::TextWidth(time, TextSize)),
          textWidth(list.Right() - textX),
          height(std::max(hudkit::WrappedHeight(textWidth, entry.text, TextSize), hudkit::LineHeight(TextSize))) {}

    std::string time;
    float timeX, textX, textWidth, height;
};

// Gives its height.
float DrawEntry(const EventLogEntry& entry, int number, const Box& list, float y) {
    const auto& [time, timeX, textX, textWidth, height] = EntryLayout(entry, list);
    // An entry above the list still gives its height, since the caller adds it up to place the
    // next.
    if (y + height < list.y) return height;

    if (const EventCode* code = FindEventCode(entry.code); code && LocalPlayer >= 0) {
        const Box box = PlaceCheckBox(list.x, y + hudkit::LineHeight(TextSize) / 2);
        BatchCheckBox(box, TickIf(code->pause[LocalPlayer]));
        if (list.HasMouse() && box.HasMouse()) {
            Log.hover.code = entry.code;
            hudkit::WriteHint(box.Right(), box.y - hudkit::LineHeight(0), PauseOrLeaveOutText, hudkit::Left);
        }
    }
    // Begins to the right of the check box, so that a click on the box isn't taken for one on the
    // text.
    const bool hovered = list.HasMouse() && Box{timeX, y, list.Right() - timeX, height}.HasMouse();
    if (hovered) Log.hover.entry = number;
    const EventLogEntry& latest = GetLatestNews();
    // Times stand in for identity, so entries that share both with the latest news are bright as
    // well.
    const bool newest = entry.postTime == latest.postTime && entry.tick == latest.tick;
    hudkit::Write(timeX, y, time, TextSize, PaletteSand);
    hudkit::WriteWrapped(textX, y, textWidth, entry.text, TextSize,
                         hovered ? PaletteHovered : GetEventColour(entry, newest ? PaletteTitle : PaletteDim));
    return height;
}

void DrawEntries(const Box& list) {
    constexpr int NothingYetText = 3663;
    Log.listHeight = list.height;
    if (EventLog.empty()) hudkit::Write(list.x, list.y, GetUIString(NothingYetText), 2, PaletteDim);
    ClipScope clip(list);
    // An entry that stands for later ones too has their time, and goes up with it.
    std::vector<int> order(EventLog.size());
    // `EventLog` has the newest entry in front, whereas numbers count from the oldest. With three
    // entries this gives 2, 1, 0, and entryOf(2) is EventLog[0].
    std::iota(order.rbegin(), order.rend(), 0);
    auto entryOf = [](int number) -> const EventLogEntry& { return EventLog[EventLog.size() - 1 - size_t(number)]; };
    // Stable, so that entries of the same tick keep the later number first.
    std::ranges::stable_sort(order, std::greater(), [&](int number) { return entryOf(number).tick; });

    // Whoever reads further down keeps his place while news comes in above.
    const float gap = Sy(10);
    // At scroll 0 nothing is held, so that fresh news shows at once. Otherwise the list moves by
    // as much as the entry did: if it stood at 100 and one of 30 plus a gap of 10 came in above,
    // `scroll` grows by 40. An entry whose tick has changed has moved up itself and is no longer a
    // hold.
    if (const auto top = std::ranges::find(order, Log.topEntry);
        Log.scroll > 0 && top != order.end() && entryOf(*top).tick == Log.topEntryTick) {
        float topY = 0;
        for (auto newer = order.begin(); newer != top; ++newer) topY += EntryLayout(entryOf(*newer), list).height + gap;
        Log.scroll += topY - Log.topEntryY;
    }
    Log.topEntry = NoEntry;

    float y = list.y - Log.scroll;
    auto number = order.begin();
    for (; number != order.end() && y < list.Bottom(); ++number) {
        const float before = y;
        y += DrawEntry(entryOf(*number), *number, list, y) + gap;
        // The first entry that ends below the upper edge becomes the hold for the next frame; its
        // place is stored as an offset in the whole list, independent of the scroll.
        if (Log.topEntry != NoEntry || y <= list.y) continue;
        Log.topEntry = *number;
        Log.topEntryY = before - list.y + Log.scroll;
        Log.topEntryTick = entryOf(*number).tick;
    }
    // The loop must have run out of entries and ended in view, with one unit of slack.
    Log.scrolledToEnd = number == order.end() && y < list.Bottom() + 1;
    // Empty space under the last entry is taken back for the next frame: with a scroll of 100 and
    // 30 free, 70 remains. A list shorter than the panel ends at 0.
    if (y < list.Bottom()) Log.scroll = std::max(0.0f, Log.scroll - (list.Bottom() - y));
}

void SayThatTimeStands() {
    if (IsLocalPlayerPausing()) ShowPauseNews(nullptr);
}

bool MayUseLog(bool click) { return CheckTutorialControlAllowed(TutorialControl::Journal, click); }

EventLogAnswer SwitchAutoPause() {
    // LocalPlayer is an index here and must not be negative; DrawTitleBar sets the hover that
    // leads here after its check for that.
    const bool off = AutoPauseOff[LocalPlayer];
    PlaySoundEffect(off ? ClickSound : AutoPauseOffSound);
    if (!MayUseLog(true) || !CheckTutorialControlAllowed(TutorialControl::NuclearMode)) return EventLogRefused;
    SendEventAutopause(LocalPlayer, !off);
    RaiseTutorialEvent("NUCLEAR WAR MODE");
    return EventLogHandled;
}

EventLogAnswer SwitchPauseOf(const EventCode& code) {
    PlaySoundEffect(SwitchSound);
    if (!MayUseLog(true)) return EventLogRefused;
    // Sends the opposite of what is set now; `pause` itself isn't written here.
    SendEventFilter(LocalPlayer, code.code, !code.pause[LocalPlayer], false);
    return EventLogHandled;
}

// The unit that the event is about, while the player may select it.
Unit* FindUnitToSelect(const EventLogEntry& entry) {
    // The first unit is preferred, and the second stands in when that one is gone or out of sight.
    // Without a local player, sight isn't asked for.
    for (Unit* unit : {entry.about.unit, entry.about.unit2})
        if (unit && IsOperational(*unit) && (LocalPlayer < 0 || unit->Visibility[LocalPlayer].vis)) return unit;
    return nullptr;
}

}  // namespace

bool IsEventLogOpen() { return Log.open; }
bool HasEventLogStoppedTime() { return Log.open && Log.stoppedTime; }
// Stays true during the closing slide, so that it can be seen, but a side panel hides the log at
// once.
bool IsEventLogShown() { return (Log.open || Log.closing > 0) && !IsAnySidePanelShown(); }
void ResetEventLogPanel() { Log = {}; }
void ResetEventLogHover() { Log.hover = {}; }

void ToggleEventLog() {
    if (Log.open) {
        CloseEventLog();
        return SayThatTimeStands();
    }
    Open();
    // Open has just set `wasPausing`. If the player had stopped time already, or has switched
    // automatic pauses off, the log asks for none and doesn't count as having stopped it.
    Log.stoppedTime = LocalPlayer >= 0 && !Log.wasPausing && !AutoPauseOff[LocalPlayer];
    if (Log.stoppedTime) RequestPause(true);
}

void CloseEventLog() {
    // A second call changes nothing, or the slide would start over.
    if (!std::exchange(Log.open, false)) return;
    Log.closing = SlideFrames - std::exchange(Log.opening, 0);
    ResetEventLogHover();
}

void CloseEventLogAndResume() {
    if (IsLocalPlayerPausing() && !IsBriefingPending()) RequestResume(true);  // the war would begin behind it
    CloseEventLog();
}

void OpenEventLogForPause(const Unit* ownUnit) {
    if (!Log.open && !IsPlanOpen()) Open();  // it would lie over the plan
    // When a plan keeps the log shut, `wasPausing` may be left from an earlier opening. Clearing
    // it keeps that old value from blocking ResumeAfterOrderTo.
    Log.wasPausing = Log.wasPausing && Log.open;
    Log.stoppedTime = true;
    Log.autoPausedUnit = GetUnitUIDOrZero(ownUnit);
    Log.autoPauseTick = UITick;
    Log.autoPauseRealTick = GetRealTick();
}

void ForgetAutoPausedUnit() { Log.autoPausedUnit = 0; }

// In real time, or a slow machine would long ignore its player; but some frames must have shown him the pause.
bool IsInAutoPauseGrace() {
    // The grace lasts until both spans are over: 10 frames within 5 real ticks still wait for the
    // 25th tick, and 25 ticks with 3 frames wait for the tenth frame.
    return IsLocalPlayerPausing() &&
           (UITick - Log.autoPauseTick < GraceFrames || GetRealTick() - Log.autoPauseRealTick < GraceTicks);
}

void ResumeAfterOrderTo(const Unit& unit) {
    // Time runs on when the order goes to the very unit for which the automatic pause came, but
    // not if the player was pausing before. Clearing the UID makes this happen once per pause.
    if (!IsLocalPlayerPausing() || Log.wasPausing || Log.autoPausedUnit != unit.UID) return;
    Log.autoPausedUnit = 0;
    PlaySoundEffect(EventLogCloseSound);
    CloseEventLogAndResume();
}

bool JumpToLogEntry(const EventLogEntry* entry) {
    if (IsEventLogOpen()) SayThatTimeStands();
    CloseEventLog();
    // Without an entry the latest news is meant, which needs a log that isn't empty.
    if (!entry && EventLog.empty()) return false;
    const EventLogEntry& event = entry ? *entry : GetLatestNews();
    if (event.kind == EventLogEntry::OfCity) {
        FocusViewOnLocation(event.about.city->Position, false);
        return true;
    }
    if (event.kind == EventLogEntry::OfTechnology) OpenResearchPanelOn(event.about.technology);
    // Selected without moving the camera, because the position below does that; a unit that can't
    // be selected any more still leaves the place to look at.
    if (event.kind == EventLogEntry::OfUnit)
        if (Unit* unit = FindUnitToSelect(event)) SelectUnitAndShow(*unit, true, false);
    if (event.HasPosition()) FocusViewOnPoint(event.position.mapX, event.position.mapY);
    return event.kind != EventLogEntry::Plain || event.HasPosition();
}

float ScrollEventLog(float amount) {
    amount = std::clamp(amount, -Log.listHeight, Log.listHeight);  // no entry is passed over unseen
    // Positive amounts go up to newer entries. Moves down stop once the last drawing saw the end;
    // the flag is cleared after a move because the next drawing must find out anew.
    if (amount > 0 || !Log.scrolledToEnd) {
        Log.scroll = std::max(0.0f, Log.scroll - amount);
        Log.scrolledToEnd = false;
    }
    return Log.scroll;
}

Color GetEventColour(const EventLogEntry& entry, const Color& usual) {
    const EventCode* code = FindEventCode(entry.code);
    return code && code->manner & EventKind::Loss ? WarColour : usual;
}

void DrawEventLogBehindReserve() {
    const Box bar = PlaceBar(GetHiddenPart());
    // Fills the gap between bar and list, with `listTop` as the last DrawEventLog left it.
    DrawGlass({bar.x, bar.Bottom(), bar.width, std::max(Log.listTop - bar.Bottom(), 0.f)});
    FinishLayer();
}

void DrawEventLog(float highest, float lowest) {
    ResetEventLogHover();
    const Box bar = PlaceBar(Slide());
    // At a screen height of 1000, a top of 100 gives a bottom at 550 and a top of 300 one at 700;
    // `lowest` less the lower border caps both.
    const float top = std::max(highest, bar.Bottom()),
                bottom = std::min(std::max(0.55f * hudkit::ScreenHeight(), top + 0.4f * hudkit::ScreenHeight()),
                                  lowest - SkinHeight(Main2_Journal_Background_Bottom));
    const Box panel{bar.x, top, bar.width, std::max(bottom - top, 0.f)};
    Log.listTop = top;
    Log.hover.panel = Box{bar.x, 0, bar.width, panel.Bottom()}.HasMouse() && !TheHud().placement.overBar;

    FontFaceScope face(FontCondensed);
    DrawGlass(bar);
    DrawGlass(panel);
    hudkit::Paint(Main2_Journal_Background_Bottom,
                  {panel.x, panel.Bottom(), panel.width, SkinHeight(Main2_Journal_Background_Bottom)});
    DrawTitleBar(bar);
    DrawEntries({panel.x + Sx(20), top + Sy(16), panel.width - Sx(40), panel.height - Sy(28)});
    FinishLayer();

    if (!Log.open) Log.hover = {.panel = Log.hover.panel};  // it still keeps clicks off the map
    // Raised once per opening, after the panel has been drawn for the first time.
    if (!std::exchange(Log.announced, true)) RaiseTutorialEvent("JOURNAL");
}

EventLogAnswer HandleEventLogClick(bool click) {
    // A copy, since a click may close the log and thereby reset `Log.hover`.
    const Hover hover = Log.hover;
    if (hover.pauseSwitch) return click ? SwitchAutoPause() : EventLogHandled;
    if (hover.closeButton) {
        if (click) PlaySoundEffect(EventLogButtonSound);
        return MayUseLog(click) ? EventLogCloseButton : EventLogRefused;
    }
    if (const EventCode* code = FindEventCode(hover.code); code && click) return SwitchPauseOf(*code);
    if (hover.entry == NoEntry) return hover.panel ? OverEventLog : NotOverEventLog;

    if (click) PlaySoundEffect(EventJumpSound);
    if (!MayUseLog(click)) return EventLogRefused;
    // Hover numbers count from the oldest entry, which stands last in `EventLog`, hence the
    // reverse iterator: 0 is the oldest. `click` is tested first, so that mere hovering doesn't
    // jump.
    return click && JumpToLogEntry(&EventLog.rbegin()[hover.entry]) ? EventLogJumped : OverEventLog;
}

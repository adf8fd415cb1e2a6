/*
 * Turns key events into actions of the game and held keys into armed commands. HandleGameKeyEvent
 * offers an event to the HUD first, then to Escape and the keys for map makers, and at last looks
 * for the hotkey that fits best, which HandleGameHotkey carries out. ArmHeldCommands works apart
 * from the events and fills the held flags of the HUD panel toggles from the keys that are down at
 * that moment. Both ways share MatchBinding, one with the modifiers stored in the event, the other
 * with the present ones. What the tutorial restricts is asked for before the action.
 */
#include "session/view/game_keys.h"

#include <allegro5/keycodes.h>

#include "ai/map/places.h"
#include "ai/threads.h"
#include "core/hotkeys.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/sound.h"
#include "hud/game_hud.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/units/group_selection.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "menus/save_games.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/pause.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "online/chat_panel.h"
#include "render/ai_map_overlay.h"
#include "render/map_camera.h"
#include "render/unit_display.h"
#include "rules/units/unit_type.h"
#include "session/game_sounds.h"
#include "session/game_speed.h"
#include "session/journal/codes.h"
#include "session/replay.h"
#include "session/view/event_log_panel.h"
#include "session/view/game_loop.h"
#include "session/view/game_mouse.h"
#include "session/view/leaving.h"
#include "session/view/order_input.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "units/combat/weapon_choice.h"
#include "units/deferred_commands.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"
#include "warplan/view/plan_editing.h"

namespace {

constexpr int TrackingText = 3359;
constexpr int NoticeSize = 7;
// Lengths of runs of consecutive hotkey numbers, which HandleNumberedHotkey turns into a speed, a
// group or a button.
constexpr int SpeedCount = 4, GroupCount = 9, UnitCommandCount = 4;

struct Modifiers {
    bool shift, alt, ctrl;
};

// How many modifiers a matching binding asks for; -1 for one that doesn't match.
template <class IsKey>
int MatchBinding(int binding, Modifiers held, IsKey isKey) {
    // A binding marked as colliding never matches, whatever its slots hold. Otherwise the best of
    // its matching slots counts.
    int most = -1;
    if (Hotkeys[binding].CollidingIndex != -1) return most;
    for (const HotkeySlot& slot : Hotkeys[binding].Slots)
        if (!slot.IsEmpty() && isKey(slot.Key) && MatchesHotkeySlot(slot, slot.Key, held.shift, held.alt, held.ctrl)) {
            // Only modifiers that must be held add to the rank: a slot that demands Shift and Ctrl
            // gives 2, a plain key gives 0, which is still a match.
            const KeyRule rules[] = {slot.Shift, slot.Alt, slot.Ctrl};
            most = std::max(most, int(std::ranges::count(rules, KeyRule::Held)));
        }
    return most;
}

// With the modifiers of that moment: in a slow frame they may be up again.
int MatchPressedKey(int binding, const InputRecord& event) {
    // The left and the right key of Shift and of Ctrl count alike.
    const Modifiers held{bool(event.modifiers & (LeftShiftHeld | RightShiftHeld)), bool(event.modifiers & AltHeld),
                         bool(event.modifiers & (LeftCtrlHeld | RightCtrlHeld))};
    return MatchBinding(binding, held, [&](int key) { return key == event.key; });
}

// Of "G" and "Shift + G" the second one is meant while Shift is held. -1 when the key is free.
int FindPressedHotkey(const InputRecord& event) {
    int found = -1;
    // Starts at -1, so that a match without modifiers (0) is enough, and one with Shift (1) then
    // replaces it. Between equal matches the binding with the lower number stays, because the
    // comparison is strict.
    for (int binding = 0, most = -1; binding < HotkeyCount; binding++)
        if (const int modifiers = MatchPressedKey(binding, event); modifiers > most) {
            most = modifiers;
            found = binding;
        }
    return found;
}

// Closes the first thing that is open: what is in hand, then the journal, which may have opened by itself. A panel of
// the whole screen hides these, so it goes first.
bool CloseSomething() {
    // Closes one thing per call and returns true if the key is used up by that, so several open
    // things take several presses.
    const bool panelOpen = IsLeftPanelOpen() || IsRightPanelOpen() || IsBottomPanelOpen();
    if (GetPlacementUnit()) {
        EndPlacement(true);
    } else if (!panelOpen && !IsPlanOpen() && CloseAllHudPanels()) {
        return true;
    } else if (IsEventLogOpen() && !panelOpen) {
        PlaySoundEffect(EventLogCloseSound);
        // Time goes on with the closing if the journal stopped it as it opened, or if the player
        // hasn't turned the automatic pause off. An observer has no such setting, hence the check
        // before the index.
        const bool pauses = HasEventLogStoppedTime() || (LocalPlayer >= 0 && !AutoPauseOff[LocalPlayer]);
        pauses ? CloseEventLogAndResume() : ToggleEventLog();
    } else if (IsRenameBoxOpen()) {
        CloseRenameBoxIfOpen();
    } else if (panelOpen) {
        CloseAllSidePanels();
    } else if (IsPlanOpen()) {
        // If the tutorial forbids it the plan stays open, but the key still counts as used, so
        // Escape doesn't go on to leave the game.
        if (CheckTutorialControlAllowed(TutorialControl::StrikePlannerCancel)) EndPlanEdit(false);
    } else {
        // Closes the filter dialog and tells in one step whether it was open. False means that
        // nothing was left to close.
        return std::exchange(CurrentMap->FilterDialog, false);
    }
    return true;
}

// Goes outwards step by step: first what is open, then the selection, then the game itself. The
// tutorial asks about leaving even while a unit is selected. Once the game is over, outside the
// tutorial, neither the selection nor the network question stands in the way.
void HandleEscape() {
    if (CloseSomething()) return;
    const bool gameOver = referenceWorld->gameOver;
    if (IsTutorialRunning()) {
        AskToLeaveTutorial();
    } else if (GetSelectedUnit() && !gameOver) {
        ClearUnitSelection();
    } else if (IsNetworkGame() && !gameOver) {
        AskToLeaveNetworkGame();
    } else {
        LeaveGame();
    }
}

// A replay is paused by its own flag, without asking the tutorial. A running game needs a player,
// so an observer can't pause it with this key.
void TogglePauseByKey() {
    if (Replay* replay = Session.replayPlayer.get()) {
        replay->paused = !replay->paused;
        PlaySoundEffect(replay->paused ? ReplayPauseSound : ReplayResumeSound);
    } else if (LocalPlayer >= 0 && CheckTutorialControlAllowed(TutorialControl::Clocks)) {
        TogglePause();
    }
}

// The level runs from 1 to 4. A replay takes it directly as its speed index, while a running game
// gets a request, for which the local side must exist and the tutorial agree.
void ChooseSpeed(int level) {
    if (Session.replayPlayer)
        Session.replayPlayer->speedIndex = level;
    else if (LocalPlayer >= 0 && CheckTutorialControlAllowed(TutorialControl::Clocks))
        RequestGameSpeed(level);
    PlaySoundEffect(SpeedSound);
}

void PressPanelButton(int button) {
    HudPanelToggles& toggles = GetHudPanelToggles();
    if (!GetSelectedUnit() || toggles.IsLocked(button)) return;
    // A button with an action of its own does it at once and leaves the open panels alone.
    if (toggles.commands[button].action) return toggles.commands[button].action();
    // Read before everything is closed, so that a second press leaves the button closed instead of
    // opening it again.
    const bool wasOpen = toggles.open[button];
    CloseAllHudPanels();
    toggles.open[button] = !wasOpen;
}

// Off again when it is what is shown already.
void ToggleOverlay(MapStruct& map, MapOverlay overlay) {
    // Only the view bit of the flags is changed, the others are kept. From production to terrain
    // the type changes and the bit stays set; terrain pressed again clears the bit but keeps the
    // type.
    const bool shown = map.DrawOwnershipOverlay & OverlayViewBit && map.DrawOverlayType == overlay;
    map.DrawOverlayType = overlay;
    if (shown) {
        map.DrawOwnershipOverlay &= ~OverlayViewBit;
    } else {
        map.DrawOwnershipOverlay |= OverlayViewBit;
        PlaySoundEffect(OverlaySound);
    }
}

void ToggleRadarCoverage(MapStruct& map) {
    map.DrawRadarCoverage = !map.DrawRadarCoverage;
    if (map.DrawRadarCoverage) PlaySoundEffect(CoverageSound);
    RaiseTutorialEvent("RADAR COVERAGE");
}

void ToggleSidePanel(bool allowed, void (*toggle)()) {
    if (!allowed) return;
    PlaySoundEffect(PanelSound, true);
    toggle();
}

// The tutorial answers with a notice, while an observer or a replay gets no reaction. The message
// appears only if the saving succeeded.
void SaveQuickly() {
    if (IsTutorialRunning()) return ShowMenuNotice();
    if (LocalPlayer < 0 || Session.replayPlayer) return;
    if (QuickSave(IsNetworkGame())) ShowTimedMessage(GetUIString(GameSavedText), NoticeSize);
}

// Cities are out, and so is what the local player can't see; an observer has no such limit. Of the
// rest, missiles, satellites and whatever carries missiles or has a usable weapon qualify.
bool IsWorthTracking(const Unit& unit) {
    if (unit.City || (LocalPlayer >= 0 && !unit.Visibility[LocalPlayer].vis)) return false;
    return unit.MissileType || unit.Type->UnitClass == SatelliteClass || !unit.Missiles.empty() ||
           HasUsableWeapon(unit, true);
}

void TrackHoveredUnit(MapStruct& map) {
    const Unit* unit = GetHoveredHudUnit();
    // Cleared first, so that the key pressed over nothing, or over a unit not worth it, ends the
    // tracking.
    map.CameraFollowMeUnitUID = -1;
    if (!unit || !IsWorthTracking(*unit)) return;
    map.CameraFollowMeUnitUID = static_cast<int32_t>(unit->UID);
    ShowTimedMessage(FormatText(GetUIString(TrackingText), GetDisplayName(*unit)), NoticeSize);
}

// For map makers, after the computer players' places have been worked out anew.
bool ShowPlacesOfComputerPlayers(int key) {
    // Exactly one of Ctrl and Alt must be held; equal states mean none or both. Ctrl + 3 draws
    // picture 3, Alt + 3 picture 13, Ctrl with minus 10 and Ctrl with equals 11.
    if (!CurrentMap->AIMapImage || IsCtrlDown() == IsAltDown()) return false;
    constexpr int digits = 10;
    if (key >= ALLEGRO_KEY_0 && key <= ALLEGRO_KEY_9)
        DrawAIMapOverlay(key - ALLEGRO_KEY_0 + (IsAltDown() ? digits : 0));
    else if (IsCtrlDown() && (key == ALLEGRO_KEY_MINUS || key == ALLEGRO_KEY_EQUALS))
        DrawAIMapOverlay(digits + (key == ALLEGRO_KEY_EQUALS));
    else
        return false;
    return true;
}

void TakeOverSide(int player) {
    // Held until the function returns, so it covers the whole change of sides.
    const AIHold thinkers(AIHold::ForReading);
    const int old = std::exchange(LocalPlayer, player);
    // The old side goes to the computer and its speeds move along with the player. This has to
    // come before the new side is taken: if both are the same, the later assignment leaves it in
    // the player's hands.
    if (old >= 0) {
        PlayerTable[old].AI = true;
        SpeedDial& dial = GetSpeedDial();
        dial.speeds[player] = dial.speeds[old];
        dial.savedSpeeds[player] = dial.savedSpeeds[old];
    }
    PlayerTable[player].AI = false;
    PlayerTable[player].Active = true;
    ClearDeferredCommands(player);
}

// For map makers too.
bool SwitchSideByKey(int key) {
    // Keys other than digits give numbers too, which the range check below sorts out.
    const int player = key - ALLEGRO_KEY_0;
    if (!CurrentMap->AIMapImage || !IsShiftDown() || IsNetworkGame() || !headWorld) return false;
    if (player < 0 || player >= PlayerCount) return false;
    // The number is captured by value, so the action doesn't depend on a variable of this call.
    WhenWorldIsFree([player] { TakeOverSide(player); })();
    return true;
}

// Actions of which there is one for each speed, button or group. False for the others.
bool HandleNumberedHotkey(int action) {
    int number = 0;
    // Leaves the offset in number for the branch that follows: with a run of 4 from 20, action 22
    // gives 2, and so speed 3.
    auto isOneOf = [&](int first, int count) {
        number = action - first;
        return number >= 0 && number < count;
    };
    if (isOneOf(FirstSpeedHotkey, SpeedCount)) {
        ChooseSpeed(number + 1);
    } else if (isOneOf(FirstLaunchHotkey, LaunchButtonCount + UnitCommandCount)) {
        PressPanelButton(FirstLaunchButton + number);
    } else if (isOneOf(FirstSelectGroupHotkey, GroupCount)) {
        if (CheckTutorialControlAllowed(TutorialControl::SelectUnit) && SelectSelectionGroup(number))
            PlaySoundEffect(SelectSound);
    } else if (isOneOf(FirstAssignGroupHotkey, GroupCount)) {
        constexpr int GroupOfOneText = 3686;
        if (GetSelectedUnitList().empty()) {  // it would only take the old group away
            RefuseClick(GetUIString(GroupOfOneText));
            return true;
        }
        PlaySoundEffect(ClickSound);
        AssignSelectionGroup(number);
    } else {
        return false;
    }
    return true;
}

}  // namespace

bool AreKeysFree() { return !IsChatPanelOpen() && !IsRenameBoxOpen() && !IsPlanOpen(); }

// A slot with a negative key asks for modifiers only, so its key counts as held. Empty slots have
// been skipped before that.
bool IsHotkeyHeld(int binding) {
    return MatchBinding(binding, {IsShiftDown(), IsAltDown(), IsCtrlDown()},
                        [](int slotKey) { return slotKey < 0 || IsKeyHeld(slotKey); }) >= 0;
}

// True means that the key is used up and no hotkey is looked for. Escape is always used up, even
// if all it did was to open a question.
bool HandleGameKey(int key) {
    if (key != ALLEGRO_KEY_ESCAPE) return SwitchSideByKey(key) || ShowPlacesOfComputerPlayers(key);
    HandleEscape();
    return true;
}

void HandleGameHotkey(int action) {
    if (HandleNumberedHotkey(action)) return;
    MapStruct& map = *CurrentMap;
    // Move, attack and follow have no case here, as ArmHeldCommands reads them while they are
    // held. The chat is opened in HandleGameKeyEvent.
    switch (action) {
        case PauseHotkey:
            return TogglePauseByKey();
        case StopHotkey:
            return PressPanelButton(StopButton);
        case CloseEventLogHotkey:
            PlaySoundEffect(EventJumpSound);
            if (IsEventLogOpen()) ToggleEventLog();
            return;
        case EventLogHotkey:
            // The tutorial is asked only about opening; an open journal may always be closed.
            if (!IsEventLogOpen() && !CheckTutorialControlAllowed(TutorialControl::Journal)) return;
            PlaySoundEffect(EventLogSound);
            return ToggleEventLog();
        case GlobeHotkey:
            PlaySoundEffect(GlobeSound);
            return ToggleGlobeView(map);
        case RegionValuesHotkey: {
            // The overlays numbered below the territories are the values of regions. If one of
            // them was chosen last it is toggled again, otherwise production is taken.
            const bool isChosen = map.DrawOverlayType < TerritoriesOverlay;
            return ToggleOverlay(map, isChosen ? MapOverlay(map.DrawOverlayType) : ProductionOverlay);
        }
        case TerrainHotkey:
            return ToggleOverlay(map, TerrainOverlay);
        case RadarCoverageHotkey:
            return ToggleRadarCoverage(map);
        case ProductionHotkey:
            return ToggleSidePanel(MayOpenProduction(), ToggleRightPanel);
        case ResearchHotkey:
            return ToggleSidePanel(MayOpenResearch(), ToggleLeftPanel);
        case DiplomacyHotkey:
            if (MayOpenDiplomacy()) ToggleBottomPanel();
            return;
        case QuickSaveHotkey:
            return SaveQuickly();
        case SelectAllHotkey:
            if (CheckTutorialControlAllowed(TutorialControl::SelectUnit) && SelectAllUnits())
                PlaySoundEffect(SelectSound);
            return;
        case TrackUnitHotkey:
            return TrackHoveredUnit(map);
        case UnitFilterHotkey:
            PlaySoundEffect(ClickSound);
            map.FilterDialog = !map.FilterDialog;
            return;
    }
}

// The chat opens with the release, for the press would go into its line. What closed a text field or a window with its
// press is released here too.
void HandleGameKeyEvent(const InputRecord& event) {
    static bool chatKeyWaits = false;
    // Any press takes the waiting back, so the chat opens only if no other key went down between
    // the press and the release of its own. This stands before the HUD gets the event, so that a
    // press used up there cancels it as well.
    if (event.Is(KeyDown)) chatKeyWaits = false;
    EndWheelRun();
    if (HandleHudKey(event)) return;
    // The exchange comes last in the condition, so the release of another key doesn't use up the
    // waiting.
    if (event.Is(KeyUp) && MatchPressedKey(ChatHotkey, event) >= 0 && std::exchange(chatKeyWaits, false))
        ToggleChatPanel();
    if (!event.Is(KeyDown) || HandleGameKey(event.key)) return;
    const int binding = FindPressedHotkey(event);
    chatKeyWaits = binding == ChatHotkey && IsNetworkGame() && !referenceWorld->gameOver;
    if (binding >= 0) HandleGameHotkey(binding);
}

// Starts from nothing at each call, so a released key disarms its command. While the chat, the
// rename box or the plan is open, all flags stay off.
void ArmHeldCommands() {
    HudPanelToggles& toggles = GetHudPanelToggles();
    toggles.held = {};
    if (!AreKeysFree()) return;
    toggles.held[MoveButton] = IsHotkeyHeld(MoveHotkey);
    toggles.held[AttackButton] = IsHotkeyHeld(AttackHotkey);
    toggles.held[FollowButton] = IsHotkeyHeld(FollowHotkey);
    for (int i = 0; i < LaunchButtonCount; i++)
        toggles.held[FirstLaunchButton + i] = IsHotkeyHeld(FirstLaunchHotkey + i);

    // A unit that has no weapons of its own attacks with the first thing that it launches.
    if (!toggles.held[AttackButton] || !toggles.IsLocked(AttackButton)) return;
    // If the first two launch buttons are locked, the third is armed. The attack flag stays set
    // beside it, and if all are locked it remains alone.
    for (int button = FirstLaunchButton; button < FirstLaunchButton + LaunchButtonCount; button++)
        if (!toggles.IsLocked(button)) {
            toggles.held[button] = true;
            return;
        }
}

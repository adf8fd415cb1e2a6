#include "session/view/game_loop.h"

#include "core/clock.h"
#include "core/log.h"
#include "core/stop_hooks.h"
#include "core/text/language.h"
#include "core/threads/thread_settings.h"
#include "core/ui_clock.h"
#include "graph/sound.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/units/command_panel.h"
#include "hud/units/panel_toggles.h"
#include "hud/units/selection.h"
#include "menus/tutorial/tutorial.h"
#include "nav/path_workers.h"
#include "net/messages/departure.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "online/multiplayer.h"
#include "players/land/ownership_jobs.h"
#include "players/votes.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/occupation_areas.h"
#include "render/unit_display.h"
#include "rules/technologies/research.h"
#include "seams/loading.h"
#include "session/achievements.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/network_frame.h"
#include "session/reference_step.h"
#include "session/replay.h"
#include "session/simulation_thread.h"
#include "session/view/game_cursor.h"
#include "session/view/game_keys.h"
#include "session/view/game_mouse.h"
#include "session/view/leaving.h"
#include "session/view/loading_screen.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "session/view/view_input.h"
#include "state/map/map_struct.h"
#include "state/players_hand.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/game_input.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/music.h"
#include "ui/timed_message.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"
#include "warplan/plan_steps.h"

GameLoopFlags GameLoop;

namespace {

// Only then may the main thread change the worlds: no batch of the head world runs or is about to.
bool IsWorldFree() { return StepHandoff == MainTurn; }

std::vector<std::function<void()>> WaitingWork;

void UseFreeWorld() {
    ProcessNetworkFrame();
    for (const auto& work : std::exchange(WaitingWork, {})) work();
}

void PrepareView(MapStruct& map) {
    NormaliseView(map);
    ZoomAt(map, 1, ScreenWidth() / 2, ScreenHeight() / 2);
    map.TargetMapScale = map.MapScale;
}

// Without a head world there is nothing to wait for. A client gets one when it takes the host's place.
void KeepSimulationGoing() {
    if (headWorld) return StartSimulationThread();
    StopSimulationThread();
    StepHandoff = MainTurn;
    StepOwnershipMapJobs();
}

void AwaitFreeWorld() {
    for (KeepSimulationGoing(); !IsWorldFree();) SleepForMilliseconds(1);
}

void RepeatHeldKey() {
    InputRecord* repeated = nullptr;
    ProcessKeyRepeat(repeated);
    if (repeated && IsKeyHeld(repeated->key)) HandleHudKey(*repeated);
}

void DrawMap() {
    MapStruct& map = *CurrentMap;
    ClearToBackground();
    EndPlacementOfLostUnits();
    FrameTickFraction = FrameTimeFraction / TickTime;
    DrawWorld(map, GetPlacementUnit());
    if (Unit* selected = GetSelectedUnit()) FillCommandPanel(*selected, GetHudPanelToggles());
    SetSoundListener(map.ViewCentre.mapX, map.ViewCentre.mapY, 1 / map.MapScale);
}

// Silence falls with a pause, in which the world may still take some ticks, and wherever it stands still.
void HearWorld() {
    constexpr int64_t StandstillNanoseconds = 400'000'000;  // longer than a slow frame's work
    static int64_t heardTick = -1, lastMove = 0;
    const int64_t now = SteadyClockNow();
    if (std::exchange(heardTick, referenceWorld->tick) != referenceWorld->tick) lastMove = now;
    UpdatePositionalSounds(!IsPlayerPausing(-1) && now - lastMove < StandstillNanoseconds);
}

// The worlds have drifted apart: this client leaves, to join anew.
void ForceReconnect() {
    constexpr int Farewells = 10, FarewellMs = 50;
    LogWarning("Forced reconnect - %lld!\n", static_cast<long long>(CurrentWorldTick()));
    ResyncRequested = false;
    SendClientDisconnected();
    ClearEventMonitor();
    for (int i = 0; i < Farewells; i++) {
        SleepForMilliseconds(FarewellMs);
        ProcessNetworkFrame();
    }
    LeaveNetworkSession();
    GameEndState = GameConnectionLost;
}

void CheckForExit() {
    if (ResyncRequested && IsNetworkGame() && !headWorld) ForceReconnect();
    if (std::exchange(Session.connectionLost, false)) GameEndState = GameConnectionLost;
    if (std::exchange(LeaveGameRequested, false) || GameEndState != GameInProgress || !referenceWorld)
        GameLoop.exitRequested = true;
}

bool IsPointerOnHud() { return IsMouseOverHud() || GetPlacementUnit(); }

void ShowHandToWorld() {
    float x = 0, y = 0;
    ScreenToMapInView(*CurrentMap, float(Input.mouse.x), float(Input.mouse.y), x, y);
    TheHand.mapX = x;
    TheHand.mapY = y;
    TheHand.selected = GetSelectedUnit();
    TheHand.reserve.assign(GetPlacementUnitList().begin(), GetPlacementUnitList().end());
    if (const Unit* ghost = GetPlacementUnit()) TheHand.reserve.push_back(ghost);
}

void PlayNetworkGameOnce() {
    RunGameLoop();
    WriteReconnectAchievements(true);
    FinishPlansAtGameEnd();
}

// What was ordered while the host didn't hear it isn't repeated.
void TellOfLostOrders() {
    constexpr int LostOrdersText = 3753, NoticeSize = 7;
    if (LocalPlayer >= 0) ShowTimedMessage(GetUIString(LostOrdersText), NoticeSize)->intoGame = true;
}

void NoteHowTheGameEnded() {
    if (NetworkGameUnfinished) {
        ShowNetworkLeaveMessage();
        GameEndState = GameConnectionLost;
    }
    if (referenceWorld && referenceWorld->gameOver) GameEndState = GameWon;
    StartFadeFromBlack();
}

}  // namespace

GameScreen::GameScreen() : m_outerScreen(ActiveScreen), m_uiTick(UITick), m_frame(FrameCounter) {
    ActiveScreen = ScreenGame;
    GameLoop.exitRequested = LeaveGameRequested = false;
    GameLoop.networkGameAtStart = IsNetworkGame();
    NetworkGameUnfinished = IsNetworkGame() && !referenceWorld->gameOver;  // who comes back late sees the results alone
    UseHudSkin(CurrentMap->UIToUse);
    if (!HudExists()) ResetHud();
    ResetViewInput();
    ResetOccupationAreas();
    ClearGameInputQueue();
    TakeTimedMessagesIntoGame();
    SetMouseCursor(CursorStandard);
    ComputeTechnologyTotalCosts();
    PrepareView(*CurrentMap);
    displayWorld = referenceWorld;
    NoteStartOfReplay();

    ResetSimulationPacing();
    GameLoop.running = true;
    AddStopHook(StopOrder::HandOver, "network game", LeaveNetworkGameOnClose);
    StartWarPlanThread();
    StartOwnershipMapThread();
    StartPathWorkers();
}

GameScreen::~GameScreen() {
    GameLoop.running = false;
    AddStopHook(StopOrder::HandOver, "network game", [] {});
    StopWarPlanThread();
    StopSimulationThread();
    StopOwnershipMapThread();
    StopPathWorkerThreads();
    WaitingWork.clear();
    ClearOrderPreview();
    ClearGameInputQueue();
    ClearTimedMessages();
    StopPositionalSounds();
    ActiveScreen = m_outerScreen;
}

bool GameScreen::Pass() {
    KeepSimulationGoing();
    UpdateMusic();
    if (m_newUiTick && referenceWorld) HearWorld();
    if (m_newFrame) {
        HoldMouse();
        m_mouseOnMap = Input.mouse;
        DrawMap();
    }
    if (IsWorldFree()) UseFreeWorld();
    if (!referenceWorld) GameLoop.exitRequested = true;
    if (GameLoop.exitRequested) return false;

    HandleInput();
    MoveView(m_newFrame, AreKeysFree());
    if (m_newUiTick) ReplayRememberedTutorialEvents(IsWorldFree());
    if (m_newFrame) FinishFrame();
    PumpNetworkCallbacks();
    CheckForExit();
    return m_newFrame;
}

// What is clicked while the view is on its way to where the player has sent it is meant for there: it arrives at once,
// and when he can see it there, it takes the click.
bool GameScreen::HasViewArrived() {
    CameraFlight& flight = CurrentMap->CameraFlight;
    if (flight.Active && !flight.Unasked) {
        if (GameInputPending) flight.EndTick = UITick;
        m_arrival = FrameCounter + 1;
    }
    return FrameCounter > m_arrival;
}

// What lies under the mouse is found while it is drawn. Who jumps to a place and clicks or turns the wheel at once
// means what is there.
bool GameScreen::MustWaitForPicture(const InputRecord& event, bool isOldest) {
    constexpr uint32_t Aimed = LeftDown | LeftUp | RightDown | RightUp | WheelTurned;
    const ScreenPoint place{event.x, event.y};
    if (event.kind != MouseInput || !event.Is(Aimed) || Drags.map || Drags.box || place == m_mouseShown) return false;
    PutBackGameInput(event, isOldest);
    if (!m_awaitedPlace) m_awaitedPlace = place;
    return true;
}

// Who clicks on the map while it glides to what he has put down, or before he can have seen where that led, means what
// he had before him, and gets it back. For all else that he does the view arrives at once.
bool GameScreen::MustMoveView(const InputRecord& event) {
    constexpr int64_t ReactionNanoseconds = 250'000'000;
    constexpr uint32_t Clicks = LeftDown | LeftUp | RightDown | RightUp;
    CameraFlight& flight = CurrentMap->CameraFlight;
    if (!flight.Unasked || !event.IsAction() || event.Is(WheelTurned)) return false;
    const bool isHasty = m_isGliding || event.time - m_glideSeen < ReactionNanoseconds;
    if (isHasty && event.kind == MouseInput && event.Is(Clicks) && !IsMouseOverHud())
        flight.Start(*CurrentMap, 0, flight.FromX, flight.FromY);
    else if (flight.Active)
        flight.EndTick = UITick + 1;
    else
        return false;
    m_arrival = FrameCounter + 1;
    if (event.kind == MouseInput) m_awaitedPlace = {event.x, event.y};
    PutBackGameInput(event, true);
    return true;
}

void GameScreen::HoldMouse() const {
    if (m_awaitedPlace) Input.mouse = *m_awaitedPlace;
}

void GameScreen::HandleInput() {
    const bool worldFree = IsWorldFree();
    bool boxWasOpen = Drags.box;
    const bool isReady = worldFree && HasViewArrived() && (!m_awaitedPlace || m_awaitedPlace == m_mouseShown);
    const InputRecord* event = PollGameInput(isReady, Drags.map, Drags.box);
    if (isReady) m_awaitedPlace.reset();
    if (event) boxWasOpen |= OpenMissedBox(*event);
    if (event && (MustWaitForPicture(*event, isReady) || MustMoveView(*event))) event = nullptr;
    m_newUiTick = UITickAdvanced = std::exchange(m_uiTick, UITick) != UITick;
    m_newFrame = std::exchange(m_frame, FrameCounter) != FrameCounter;

    AnswerInput(event, worldFree, boxWasOpen);
    if (worldFree) RepeatHeldKey();
    FixShiftRelease();
    ArmHeldCommands();
}

void GameScreen::AnswerInput(const InputRecord* event, bool worldFree, bool boxWasOpen) {
    const ModifiersOf held(event);
    if (event) UpdateHudSelection();
    m_pointerOnHud = IsPointerOnHud();
    RenewOrderPreview(worldFree);
    if (event && event->kind == KeyInput) HandleGameKeyEvent(*event);
    if (event && event->kind == MouseInput) HandleGameMouseEvent(*event, m_pointerOnHud);
    if (boxWasOpen && !Drags.box) SelectUnitsInBox();
}

void GameScreen::RenewOrderPreview(bool worldFree) const {
    if (!m_pointerOnHud && GetSelectedUnit()) {
        if (worldFree) BuildOrderPreview();
        return;
    }
    ClearOrderPreview();
    if (!m_pointerOnHud) CloseAllHudPanels();
}

void GameScreen::FinishFrame() {
    SetMouseCursor(CursorStandard);
    HoldMouse();
    m_mouseShown = m_mouseOnMap == Input.mouse ? Input.mouse : ScreenPoint{-1, -1};
    DrawHud(m_pointerOnHud);
    // The mouse has just left the HUD, and nobody has looked yet what lies under it on the map.
    if (m_pointerOnHud && !IsPointerOnHud()) m_mouseShown = {-1, -1};
    if (IsNetworkGame()) DrawNetworkOverlay();
    FlushAllTextLayers();
    RefreshMousePosition();
    DrawCursorAndFrameEnd(m_pointerOnHud);
    if (m_isGliding) m_glideSeen = SteadyClockNow();
    if (!IsWorldFree()) FollowHeadWorld();
    if (IsWorldFree()) {
        UpdateVotes();
        ShowHandToWorld();
        StepReferenceWorld();
    }
    m_isGliding = CurrentMap->CameraFlight.Active;
    GetSpeedDial().UpdatePauseBudgets();
}

void PlayOnBehindDialog() {
    if (!GameLoop.running || !referenceWorld) return;
    if (UITickAdvanced) HearWorld();
    if (!IsNetworkGame()) return;
    AwaitFreeWorld();
    UpdateVotes();
    StepReferenceWorld();
    GetSpeedDial().UpdatePauseBudgets();
    AwaitFreeWorld();  // for what the dialog does
}

std::function<void()> WhenWorldIsFree(std::function<void()> work) {
    return [work = std::move(work)] { WaitingWork.push_back(work); };
}

void RunGameLoop() {
    if (!CurrentMap || !referenceWorld) return;
    const ScreenFinderScope finder(nullptr);
    GameScreen screen;
    while (!GameLoop.exitRequested) screen.Pass();
}

void RunGame() {
    GameLoop.rejoinAllowed = true;
    StartFadeFromBlack();
    PlayNetworkGameOnce();
    while (NetworkGameUnfinished && GameLoop.rejoinAllowed) {
        GameEndState = GameConnectionLost;
        if (!ReconnectDuringGame(false, DrawMapAsBackground)) break;
        GameEndState = GameInProgress;
        TellOfLostOrders();
        PlayNetworkGameOnce();
    }
    NoteHowTheGameEnded();
}

void RunSinglePlayerGame() {
    GameLoop.rejoinAllowed = false;
    StartFadeFromBlack();
    RunGameLoop();  // which may only be a look into the menu: plans run on
    NoteHowTheGameEnded();
}

void DrawMapAsBackground() {
    ClearToBackground();
    if (CurrentMap) DrawWorld(*CurrentMap, false);
}

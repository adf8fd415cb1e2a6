#include "online/game_room.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "menus/main/main_menu.h"
#include "menus/menu_screen.h"
#include "menus/setup/dialogs.h"
#include "menus/setup/preview.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/summary.h"
#include "menus/single_player.h"
#include "net/messages/events.h"
#include "net/network_session.h"
#include "online/chat_panel.h"
#include "online/hosted_game.h"
#include "online/lobby_data.h"
#include "online/multiplayer.h"
#include "online/online_screens.h"
#include "online/player_rating.h"
#include "online/room_messages.h"
#include "online/tournament.h"
#include "online/tournament_games.h"
#include "online/tournament_state.h"
#include "seams/loading.h"
#include "session/game_end.h"
#include "session/journal/files.h"
#include "session/loading.h"
#include "session/messages/game_info.h"
#include "session/replay.h"
#include "session/rule_editing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "ui/texts.h"
#include "ui/timed_message.h"

namespace {

enum {
    ReadyText = 2358,
    PublishText = 2434,
    PublishedText = 2436,
    RatingTooLowText = 2474,
    YouLeadText = 2478,
    StartQuestionText = 2650,
    WithComputerText = 2651,
    PlayersOnlyText = 2652,
    ShowRulesText = 2726,
    NotReadyText = 2767,
    RoomClosedText = 2828,
    PlayersNotReadyText = 2833,
};
constexpr int NoticeSize = 8;

int CountReadyPlayers() {
    return static_cast<int>(std::ranges::count_if(Session.connectedPeers,
                                                  [](const NetPeer& peer) { return peer.slot != -1 && peer.ready; }));
}

class GameRoom : public MenuScreen {
  public:
    explicit GameRoom(GameParameters& setup);

  private:
    bool IsTournamentGame() const { return !m_setup.TournamentId.empty(); }
    bool MayEdit() const { return Session.isHost && !m_published; }
    bool IsChooserOpen() const { return m_widgets.portraitChooser || m_widgets.sideList.IsColourChooserOpen(); }

    void Reset();
    void EveryFrame() override;
    bool Intercept(const InputRecord& record) override;
    bool HandleKey(const InputRecord& record);
    bool HandleWidgetClick();

    void Publish();
    void AskToStart();
    void Start(bool keepComputerSides);
    void EditForces();
    void EditRules();
    void ChooseMap();
    void ChooseRegions();

    void Draw() override;
    void FollowSession();
    void DrawPage(Box window);
    void DrawMapAndChat(Box& column);
    void DrawSidesAndRules(Box column);
    void DrawButtons(Box row);
    void DrawStartDialog();

    GameParameters& m_setup;
    SetupScreenState m_widgets;
    bool m_published = false;
    bool m_startDialogOpen = false;
    bool m_toldOfRefusal = false;
    int m_lastSide = -1;
    PlayerSet m_lastSidesInGame;
    int m_hoveredLevel = -1;
    TournamentWatch m_tournament;  // who may take part changes while others play
};

GameRoom::GameRoom(GameParameters& setup) : m_setup(setup) {
    m_widgets.setup = &setup;
    if (!Session.isHost) return;
    Reset();
    if (IsTournamentGame()) Publish();
}

void GameRoom::Reset() {
    ResetSetupScreenState(m_widgets);
    ResetRoomSides();
    m_lastSide = -1;
    m_lastSidesInGame = {};
}

// ---- Input ----

void GameRoom::EveryFrame() {
    if (Session.startReceived) return Close(true);
    if (IsTournamentGame() && Session.isHost) m_tournament.Poll();
    if (!IsNetworkGame()) return Close(false);  // the host has gone, or the way to him
    bool refused = Session.checksumMismatch || Session.joinPhase == JoinDeclined;
    if (refused && !std::exchange(m_toldOfRefusal, true)) {
        ShowAttentionPopup(GetUIString(Session.checksumMismatch ? DataDifferText : JoinFailedText));
        Close(false);
    }
}

bool GameRoom::Intercept(const InputRecord& record) {
    if (!m_startDialogOpen && HandleSetupWidgetInput(m_widgets, record)) return true;
    if (record.kind == KeyInput) return HandleKey(record);
    if (m_startDialogOpen || !CurrentMap) return false;
    if (record.Is(WheelTurned) && ChatPanelHitTest(false)) ScrollChatLog(ScaleScrollDelta(record.wheelZ));
    return record.Is(LeftUp) && (HandleWidgetClick() || HandleChatPanelMouse(true));
}

// Only Escape is left to the screen.
bool GameRoom::HandleKey(const InputRecord& record) {
    if (record.IsKeyPress(ALLEGRO_KEY_ESCAPE)) return std::exchange(m_startDialogOpen, false);
    if (record.key != ALLEGRO_KEY_ESCAPE && record.key != ALLEGRO_KEY_TAB) HandleChatKey(record);
    return true;
}

bool GameRoom::HandleWidgetClick() {
    SideListWidget& list = m_widgets.sideList;
    if (!list.IsColourChooserOpen() && m_lastSide != -1 && HandlePortraitClick(m_widgets, m_lastSide)) return true;
    if (list.IsColourChooserOpen() || list.hoveredColourBox >= 0) {
        if (list.hoveredColour >= 0) RequestMapSide(m_lastSide, list.hoveredColour);
        list.ToggleColourChooser();
    } else if (list.hoveredSide >= 0) {
        RequestPlayerSlot(list.hoveredSide == PlayerCount ? -1 : list.hoveredSide);
    } else if (list.hoveredInGameBox >= 0 && Session.isHost && SideOwnsRegions(m_setup, list.hoveredInGameBox)) {
        ToggleLobbySideInGame(list.hoveredInGameBox);
    } else if (m_widgets.hoveredEditButton != -1) {
        PlayMenuSound(ClickSound);
        EditForces();
        return true;
    } else {
        return false;
    }
    PlayMenuSound(ToggleSound);
    return true;
}

// ---- Actions ----

void GameRoom::Publish() {
    m_published = true;
    DealForces(m_setup);
    TakeSideMasksFromPlayers(m_setup);
    WriteLobbyData(IsTournamentGame());
    ShowTimedMessage(GetUIString(PublishedText), NoticeSize);
}

void GameRoom::AskToStart() {
    if (HasUnreadyPlayers()) return ShowAttentionPopup(GetUIString(PlayersNotReadyText));
    if (IsTournamentGame() || m_setup.PredefinedTeams || !HasComputerSides()) return Start(!IsTournamentGame());
    m_startDialogOpen = true;
}

void GameRoom::Start(bool keepComputerSides) {
    m_startDialogOpen = false;
    StartHostedGame(keepComputerSides);
}

// The session goes on under a dialog, and may have ended or begun its game when the dialog returns.
void GameRoom::EditForces() {
    float budget = m_setup.TotalPointsToDistribute;
    if (!RunDistributionEditor(budget, m_setup, false) || Session.startReceived) return;
    m_setup.FitWorkingToRules();  // the host may have changed them, and takes no forces that cost too much
    SendSideSetup(LocalPlayer);
}

void GameRoom::EditRules() {
    TakeSideMasksFromPlayers(m_setup);
    const bool accepted = RunAdvancedSettingsDialog(m_setup, !MayEdit(), false);
    if (!MayEdit()) return;
    for (int side : ListSidesAtOddsWithRegions(m_setup))  // a preset brings its owners, also when it isn't accepted
        if (PlayerTable[side].Active) ToggleLobbySideInGame(side);
    if (!accepted) return;
    if (LocalPlayer != -1 && m_setup.MinAllowedRating > GetPlayerRating()) {
        RequestPlayerSlot(-1);
        SendDistributionTo(Session.hostPeerId);
    } else {
        SendGameInfoToAll(true);
    }
    m_setup.ApplyTechLevel(m_setup.TechLevel);
}

void GameRoom::ChooseMap() {
    if (!RunMapListScreen(m_setup)) return;
    if (!LoadRoomMap()) return Close(false);
    StartHosting();
    Reset();
}

void GameRoom::ChooseRegions() {
    RunRegionDistributionScreen(m_setup);
    for (int side : ListSidesAtOddsWithRegions(m_setup)) ToggleLobbySideInGame(side);
    Session.repaintRequested = true;
}

// ---- Drawing ----

void GameRoom::FollowSession() {
    bool sideChanged = std::exchange(m_lastSide, LocalPlayer) != LocalPlayer;
    bool sidesChanged = std::exchange(m_lastSidesInGame, GetActivePlayerMask()) != GetActivePlayerMask();
    m_setup.SelectedSide = LocalPlayer;
    if (sideChanged) ResetSetupScreenState(m_widgets);
    if (!std::exchange(Session.repaintRequested, false) && !sideChanged && !sidesChanged) return;
    RepaintSetupPreview(-1);
    RepaintSetupPreview(m_lastSide);
}

void GameRoom::DrawMapAndChat(Box& column) {
    Box head = column.TakeTop(MenuUnits(60), MenuUnits(20));
    if (MayEdit()) Button(head.TakeRight(MenuUnits(248), MenuUnits(12)), OtherMapText, [this] { ChooseMap(); });
    if (MayEdit() && !m_setup.Regions.empty())
        Button(head.TakeRight(MenuUnits(248), MenuUnits(12)), RegionsText, [this] { ChooseRegions(); });
    DrawMenuText(head.TakeRight(MenuUnits(360), MenuUnits(12)).Inset(MenuUnits(12), 0),
                 FormatText(GetUIString(MapNameText), CurrentMap->Name), 4, PaletteDim, TextAlign::Right);
    {
        FontFaceScope bold(FontBold);
        DrawMenuText(head, Session.lobbyName, 7, PaletteTitle);
    }
    Box map = column.TakeTop(std::round(column.width / 2), MenuUnits(32));
    DrawMenuInset(map);
    DrawMapPreview(*CurrentMap, FitPreviewToMap(*CurrentMap, map), GetSetupOwnerGrid(),
                   {.player = LocalPlayer, .pulse = !m_setup.RandomSide});
    FinishLayer();
    // The chat lies over the map, on a shade that deepens towards its newest lines.
    BatchShadedRect(map.x, map.y + map.height / 2, map.Right(), map.Bottom(), PaletteClear,
                    ScaledColor(PaletteInk, 0.85f));
    FlushSpriteBatch();
    Box chat = map.Inset(MenuUnits(20));
    float width = chat.width / 1.05f;
    ChatChannelMask = 1 << ChatToAll;
    DrawChatPanel(chat.Right() - 0.5025f * width, chat.y, width, chat.height, false, false);
}

void GameRoom::DrawSidesAndRules(Box column) {
    DrawSidesAndSummary(m_widgets.sideList, m_setup, false, column);
    Tooltip(m_widgets.sideList.hoveredRule >= 0, m_widgets.sideList.hoveredRule);
    std::string pauseTime = FormatText(GetUIString(SecondsText), m_setup.PauseTime / 1000);
    column.TakeTop(DrawSetupSummaryLine(column.x, column.y, PauseTimeText, pauseTime, SummaryTextSize));
    m_hoveredLevel = -1;
    if (GetPlayerRating() < m_setup.MinAllowedRating) {
        DrawMenuText(column.TakeTop(MenuUnits(80)), GetUIString(RatingTooLowText), 3, PaletteWarning);
        DrawSetupSummaryLine(column.x, column.y, EntryRatingText,
                             FormatText("%d", int64_t{m_setup.MinAllowedRating} + ShownRatingBase), SummaryTextSize);
        return;
    }
    DrawTechLevelChooser(m_setup, column.x, column.y, SummaryTextSize, m_hoveredLevel);
    OnClick(m_hoveredLevel >= 0 && MayEdit(), ToggleSound,
            [this, level = m_hoveredLevel] { ChooseTechLevel(m_setup, level); });
}

void GameRoom::DrawButtons(Box row) {
    const float gap = MenuUnits(12), width = std::floor((row.width - 2 * gap) / 3);
    bool fieldComplete = !IsTournamentGame() || !CurrentTournament ||
                         CountReadyPlayers() == CountExpectedTournamentPlayers(*CurrentTournament);
    if (MayEdit()) {
        Button(row.TakeLeft(width, gap), PublishText, [this] { Publish(); });
    } else if (Session.isHost && fieldComplete) {
        Button(row.TakeLeft(width, gap), StartText, [this] { AskToStart(); });
    } else if (!Session.isHost && LocalPlayer != -1) {
        bool ready = IsSlotReady(LocalPlayer);
        Button(row.TakeLeft(width, gap), ready ? NotReadyText : ReadyText, [ready] { SendPlayerReady(!ready); });
    }
    Button(row.TakeLeft(width, gap), CancelText, [this] { Close(false); });
    Button(row.TakeRight(width), MayEdit() ? GameRulesText : ShowRulesText, [this] { EditRules(); });
}

void GameRoom::DrawStartDialog() {
    const float gap = MenuUnits(20);
    FinishLayer();
    FillMenuRect(WholeScreen(), ScaledColor(PaletteInk, 0.6f));
    Box dialog = WholeScreen().Centred(MenuUnits(960), MenuUnits(112) + 2 * MenuButtonHeight() + gap);
    DrawMenuWindow(dialog);
    DrawMenuCaption(dialog.TakeTop(MenuUnits(80), MenuUnits(32)), GetUIString(StartQuestionText), 6);
    Box row = dialog.TakeTop(MenuButtonHeight(), gap);
    const float width = (row.width - gap) / 2;
    Button(
        row.TakeLeft(width, gap), PlayersOnlyText, [this] { Start(false); }, CountReadyPlayers() > 1);
    Button(row, WithComputerText, [this] { Start(true); });
    Button(dialog.Centred(width, dialog.height), AbandonText, [this] { m_startDialogOpen = false; });
}

void GameRoom::DrawPage(Box window) {
    Box left = window.TakeLeft(MenuUnits(880), MenuUnits(48));
    DrawButtons(left.TakeBottom(MenuButtonHeight()));
    DrawSidesAndRules(left);
    DrawMapAndChat(window);
    m_widgets.panel = window;
    DrawSidePanel(m_widgets, m_lastSide);
}

void GameRoom::Draw() {
    ActiveScreen = ScreenGameRoom;
    if (!Session.gameInfoReceived || !CurrentMap) {
        DrawMenuBackdrop();
        return DrawMenuText(WholeScreen(), GetUIString(WaitingForSetupText), NoticeSize, PaletteText,
                            TextAlign::Centre);
    }
    FollowSession();
    const float height = MenuUnits(1485);
    const Box window = BeginWindow(1.65f * height, height + MenuUnits(128), {});
    m_startDialogOpen || IsChooserOpen() ? DrawWithoutMouse([&] { DrawPage(window); }) : DrawPage(window);
    if (m_lastSide != -1) {
        DrawColourChooser(m_widgets.sideList, m_setup, false);
        DrawPortraitChooserIfOpen(m_widgets);
    }
    if (m_startDialogOpen) DrawStartDialog();
    DrawTechLevelTooltip(m_hoveredLevel);
}

void TellRandomSide() {
    TimedMessage* message =
        ShowTimedMessage(FormatText(GetUIString(YouLeadText), PlayerTable[LocalPlayer].ResolvedName), NoticeSize);
    message->positioned = message->intoGame = true;
    message->x = static_cast<float>(DisplaySize.width) / 2;
    message->y = static_cast<float>(DisplaySize.height) / 3;
}

// A host who is alone plays as a single player does.
void PlayStartedGame(const GameParameters& setup) {
    bool alone = Session.connectedPeers.size() + Session.leftPeers.size() < 2;
    if (setup.RandomSide && LocalPlayer != -1) TellRandomSide();
    StartTournamentMatch();
    if (!alone) return PlayNetworkGame();
    LeaveNetworkSession();
    StartReplayRecording();  // that of the session has gone with it
    ReadAutopauseConfig();
    SendEventAutopause(LocalPlayer, false);
    GameEndState = GameInProgress;
    RunGameSession();
}

}  // namespace

void RunGameRoom(GameParameters& setup) {
    ShowChatPanelAtOnce(true);
    StartFadeFromBlack();
    bool started = GameRoom(setup).Run();
    ShowChatPanelAtOnce(false);
    ResetChatInput(false);
    const bool mayStay = LocalPlayer != -1 || setup.AllowObservers;  // others are sent away as the game begins
    const bool takesPart = Session.isHost || mayStay;
    StartFadeFromBlack();
    if (started && takesPart && !Session.checksumMismatch && EnterStartedGame()) {
        PlayStartedGame(setup);
    } else {
        const bool gone = !IsNetworkGame(), cutOff = Session.sessionState == LobbyFailed && mayStay;
        AbandonNetworkGame();
        if (gone) ShowAttentionPopup(GetUIString(cutOff ? ConnectionLostText : RoomClosedText));
    }
    ReturnToMainPage();
}

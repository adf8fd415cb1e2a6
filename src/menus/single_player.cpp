#include "menus/single_player.h"

#include <utility>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "hud/hud.h"
#include "menus/main/campaign.h"
#include "menus/main/main_menu.h"
#include "menus/save_games.h"
#include "menus/save_slots.h"
#include "menus/screen_parts.h"
#include "menus/setup/dialogs.h"
#include "menus/tutorial/tutorial.h"
#include "menus/user_files.h"
#include "net/network_game.h"
#include "online/chat_panel.h"
#include "online/player_stats.h"
#include "players/player_names.h"
#include "render/tile_streaming.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "session/distribution.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "session/journal/files.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/simulation_thread.h"
#include "session/view/game_loop.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/message_popup.h"
#include "ui/modal_loop.h"
#include "ui/music.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "world/scenario_info.h"

std::string CurrentTutorialMission, NextTutorialMission;

// The running game, and the one that waits in the resume slot.
static struct {
    bool hasResumeSlot = false;  // it was read from there
    bool isDemo = false, demoWaits = false;
} Resuming;

// ---- Closing ----

static bool IsLesson() { return IsTutorialRunning() || !CurrentTutorialMission.empty(); }
static bool IsGameDecided() { return GameEndState >= GameWon; }

bool IsGameInProgress() { return !IsLesson() && GameEndState == GameInProgress; }

void ForgetLastGame() {
    AbortBigTextureCycle();
    EndTutorial();
    CloseGame();
    ResetTechnologyResearchState();
    ClearEventMonitor();
    ResetChatInput(true);
    for (Player& player : PlayerTable) player.ColorRemap = -1;
    Resuming.hasResumeSlot = Resuming.isDemo = false;
    GameEndState = NoGame;
}

// Under the message about the save.
static bool AskToGiveUpGame() {
    constexpr int QuestionText = 1179;
    if (!IsMessagePopupOpen()) return true;  // there is no screen to ask on
    bool leaves = false;
    MessagePopup& popup = MessagePopupState;
    popup.text += std::string("\n\n") + GetUIString(QuestionText);
    popup.okLabel = GetUIString(LeaveText);
    popup.cancelLabel = GetUIString(StayText);
    popup.cancelButton = true;
    popup.enterAccepts = false;
    popup.onOk = [&leaves] { leaves = true; };
    RunModalLoop([](const InputRecord*) { return IsMessagePopupOpen(); }, DrawMenuBackdrop);
    return leaves;
}

static bool KeepGameInProgress() {
    constexpr int ResumeSaveText = 1154;
    if (!IsGameInProgress() || LocalPlayer < 0) return true;
    if (!WriteSave(std::string(ResumeSaveFolder) + "/", GetUIString(ResumeSaveText), false)) return false;
    Resuming.demoWaits = Resuming.isDemo;
    if (!Resuming.isDemo) NameWaitingGame();  // the demo can always be had again
    return true;
}

bool SaveForResuming() { return KeepGameInProgress() || AskToGiveUpGame(); }

bool SaveForResumingOnClose() {
    static bool wasTold = false;
    if (IsNetworkGame() || NetworkGameUnfinished || !referenceWorld || referenceWorld->gameOver) return true;
    StopSimulationThread();
    return KeepGameInProgress() || std::exchange(wasTold, true);
}

bool CloseSessionAndSaveResume(bool saveResume) {
    if (saveResume && !SaveForResuming()) return false;
    if (IsGameDecided() && !IsLesson()) MarkSlotDeleted(ResumeSaveFolder, "DELETED");
    ForgetLastGame();
    ClearTimedMessages();
    UnmountGameMode();
    RefreshSingleSaveFlags();
    RefreshMultiSaveFlags();
    return true;
}

static bool HasGameAside = false;

bool PutGameAside() {
    if (!IsGameInProgress()) return true;
    return HasGameAside = CloseSessionAndSaveResume(true);
}

// ---- Building a new game ----

static void ResearchInAdvance(int level) {
    for (Technology* technology : Technologies.all) {
        if (BannedInCurrentWorld(*technology) || !IsGrantedAtTechLevel(*technology, level)) continue;
        for (int player = 0; player < MaxPlayers; player++)
            if (!IsDisabledFor(*technology, player))
                for (auto& world : technology->progress) world[player] = technology->points;
    }
}

bool StartNewGameWorld(GameParameters& setup) {
    ForgetLastGame();
    if (!LoadGameWorld(setup, {.applySetup = true}) || !CurrentMap) return false;
    if (!CurrentMap->ScenarioInfo && setup.TechLevel > 0) ResearchInAdvance(setup.TechLevel);
    LocalPlayer = setup.SelectedSide < PlayerCount ? setup.SelectedSide : -1;
    if (LocalPlayer >= 0) PlayerTable[LocalPlayer].AI = false;
    for (int i = 0; i < PlayerCount; i++) UpdateDisplayName(PlayerTable[i]);
    RecomputeProjectedValues(-1);
    CopyProjectedValuesToHeadWorld();
    if (CurrentMap->ScenarioInfo && LocalPlayer >= 0) CurrentMap->ScenarioInfo->CaptureStartingTechs();
    ResetHud();
    ReadAutopauseConfig();
    GameEndState = GameInProgress;
    ResetGameMusic();
    return true;
}

// What the scenario and the last map's result give the player. False when he leaves the editor of his forces.
static bool TakeScenarioSettings(GameParameters& setup, ScenarioInfo& scenario) {
    int score = setup.ScenarioTotalScore;
    setup.ApplyMapSettings();
    setup.ScenarioTotalScore = score;
    setup.TotalPointsToDistribute = setup.MaxPointsToDistribute = CurrentMap->AvailablePoints;
    if (setup.SelectedSide < 0) return true;
    scenario.ApplyTransitionFile(setup);
    if (float budget = setup.TotalPointsToDistribute; budget > 0) {
        if (!RunDistributionEditor(budget, setup, true)) return false;
        scenario.RemainingPoints = 2 * budget;
        setup.StoreWorkingIntoSide(setup.SelectedSide);
    }
    TechnologyLinkList& technologies = setup.Side[setup.SelectedSide].technologies;
    technologies.insert(technologies.begin(), setup.GrantedTechnologies.rbegin(), setup.GrantedTechnologies.rend());
    return true;
}

enum class Preparation { Started, Cancelled, Failed };

static Preparation PrepareScenario(GameParameters& setup) {
    ForgetLastGame();
    if (!LoadGameWorld(setup, {.fromSetup = true, .finalBuild = false}) || !CurrentMap) return Preparation::Failed;
    ScenarioInfo* scenario = CurrentMap->ScenarioInfo.get();
    bool accepted = !scenario || TakeScenarioSettings(setup, *scenario);
    float pointsLeft = scenario ? scenario->RemainingPoints : 0;
    setup.SaveDistributionSnapshot();
    CloseGame();
    if (!accepted) return Preparation::Cancelled;
    setup.RestoreDistributionSnapshot();
    if (!StartNewGameWorld(setup)) return Preparation::Failed;
    if (CurrentMap->ScenarioInfo) CurrentMap->ScenarioInfo->RemainingPoints = pointsLeft;
    return Preparation::Started;
}

// ---- Running ----

static bool LoadResumeSave() {
    AwaitAutoSave();
    std::optional<SaveSlotInfo> newest = FindNewestResumeSave();
    if (!newest || !LoadSinglePlayerSave(newest->Folder + "/")) return false;
    Resuming.hasResumeSlot = newest->Folder == ResumeSaveFolder;
    Resuming.isDemo = Resuming.hasResumeSlot && Resuming.demoWaits;
    return true;
}

bool CanSaveGame() { return IsGameInProgress() || HasGameAside; }
bool TakeUpGame() { return IsGameInProgress() || LoadResumeSave(); }

static bool AskToGoOnAfterDefeat() {
    constexpr int QuestionText = 2937;
    bool goOn = true;
    ShowNoticePopup(GetUIString(QuestionText));
    MessagePopupState.cancelButton = true;
    MessagePopupState.onCancel = [&goOn] { goOn = false; };
    RunModalLoop([](const InputRecord*) { return IsMessagePopupOpen(); }, DrawMenuBackdrop);
    return goOn;
}

static bool LoadSave(const std::string& folder) {
    if (!LoadSinglePlayerSave(folder)) return false;
    Resuming.isDemo = folder == DemoFolder;
    return true;
}

static bool StartFollowingScenario(bool won) {
    GameParameters setup;
    setup.MapPath = std::exchange(NextScenarioPath, {});
    setup.SelectedSide = std::exchange(NextScenarioSide, -1);
    if (setup.MapPath.empty() || !(won || AskToGoOnAfterDefeat())) return false;
    if (!PutGameAside()) return false;
    if (setup.MapPath.starts_with(DemoFolder)) return LoadSave(DemoFolder);  // no map, but a saved game
    setup.ScenarioTotalScore = ReadLatestScenarioScore(setup.MapPath).value_or(0);
    return PrepareScenario(setup) == Preparation::Started;
}

void RunGameSession() {
    if (GameEndState != GameInProgress && !IsLesson() && !LoadResumeSave()) return ReturnToMainPage();
    if (!IsLesson()) {
        HasGameAside = false;
        if (!std::exchange(Resuming.hasResumeSlot, true)) KeepWaitingGame();
    }
    for (bool playing = GameEndState == GameInProgress; playing;) {
        NextScenarioPath.clear();  // a network game may have left one
        RunSinglePlayerGame();
        if (const WorldState* world = GetCurrentWorld(); !world || world->gameOver) DecideGameOutcome();
        bool won = GameEndState == GameWon;
        if (IsGameDecided()) CloseSessionAndSaveResume(false);
        playing = StartFollowingScenario(won);
    }
    ReturnToMainPage();
}

// ---- The roads from the menu ----

void StartNewGame(int modeText) {
    if (!PutGameAside()) return;
    ForgetLastGame();
    SelectGameMode(modeText, true, false);
    GameParameters setup;
    if (modeText != CampaignMode) setup.LoadNewGameSettings();
    if (RunNewGameScreen(setup) && StartNewGameWorld(setup)) RunGameSession();
    ReturnToMainPage();
}

void StartScenarioGame() {
    if (!PutGameAside()) return;
    ForgetLastGame();
    SelectGameMode(CampaignMode, true, false);
    for (Preparation result = Preparation::Cancelled; result == Preparation::Cancelled;) {
        GameParameters setup;
        if (!RunScenarioListScreen(setup)) break;
        result = PrepareScenario(setup);
        if (result == Preparation::Started) RunGameSession();
    }
    ReturnToMainPage();
}

void StartSavedGame(const std::string& folder) {
    if (!PutGameAside()) return;
    if (LoadSave(folder)) RunGameSession();
    ReturnToMainPage();
}

// ---- Lessons ----

static std::string MissionFolder(int number) { return FormatText("TUTORIAL/MISSION%d/", number); }

bool HasTutorialMission(int number) { return FileExists((MissionFolder(number) + "tutorial.txt").c_str()); }

static bool LoadLesson(const std::string& folder) {
    try {
        if (!LoadSinglePlayerSave(folder)) {
            if (!IsMessagePopupOpen()) ShowErrorPopup("%s%s", GetUIString(CannotLoadText), folder.c_str());
            return false;
        }
        const GuardedLoad guard;
        Parser script;
        script.OpenFile((folder + "tutorial.txt").c_str());
        LoadTutorialScript(script);
        return true;
    } catch (const DataError& error) {
        ForgetLastGame();
        ShowErrorPopup("%s%s", GetUIString(CannotLoadText), error.what());
        return false;
    }
}

void StartTutorialMission(int number) {
    if (!PutGameAside()) return;
    NextTutorialMission = MissionFolder(number);
    while (!NextTutorialMission.empty()) {
        CurrentTutorialMission = std::exchange(NextTutorialMission, {});
        if (!LoadLesson(CurrentTutorialMission)) break;
        WriteUserText(CurrentTutorialMission + "available.txt", "available");
        RunGameSession();
        CloseSessionAndSaveResume(false);
        SyncTutorialProgress();
    }
    CurrentTutorialMission.clear();
    ReturnToMainPage();
}

void SyncTutorialProgress() {
    constexpr int AllLessonsAchievement = 0;
    if (!AreStatsReady() || IsAchievementUnlocked(AllLessonsAchievement)) return;
    int missions = 0, played = 0;
    for (int number = 1; number <= TutorialMissionCount; number++) {
        if (!HasTutorialMission(number)) continue;
        missions++;
        played += FileExists((MissionFolder(number) + "available.txt").c_str());
    }
    bool raised = GetIntStat(StatTutorial) < played;
    if (raised) SetIntStat(StatTutorial, played, false);
    if (missions > 0 && played >= missions)
        UnlockAchievement(AllLessonsAchievement, true);
    else if (raised)
        StoreStats();
}

#pragma once

#include <string>

struct GameParameters;

// The roads from the main menu into a game without other players. Each returns when the player is back in the menu.
void StartNewGame(int modeText);
void StartScenarioGame();
void StartTutorialMission(int number);
void StartSavedGame(const std::string& folder);
constexpr char DemoFolder[] = "DEMO/";
// Goes on with the game in progress, else with the newest save to resume, and with the scenarios that follow it.
void RunGameSession();

bool StartNewGameWorld(GameParameters& setup);  // false when the map can't be loaded

// A game that isn't a lesson is loaded and not over.
bool IsGameInProgress();
// Writes a game in progress, to be continued later. When that fails the player is asked: false when he wants to stay.
bool SaveForResuming();
// The same when the window is closed, also in the middle of a game. The second time he may leave all the same.
bool SaveForResumingOnClose();
// Ends whatever game is loaded. One in progress may be kept first; false, with the game as it was, when he stays.
bool CloseSessionAndSaveResume(bool saveResume);
// Before anything else begins: keeps and closes a game in progress.
bool PutGameAside();
bool CanSaveGame();  // the game in progress, or the one that was put aside last
bool TakeUpGame();   // loads the one that was put aside
// Before another game is loaded: closes the last one and forgets its research, journal, chat and lesson.
void ForgetLastGame();

// Folders of lessons: the one that runs, and the one that follows it when its game ends.
extern std::string CurrentTutorialMission, NextTutorialMission;
constexpr int TutorialMissionCount = 12;
bool HasTutorialMission(int number);  // from 1
void SyncTutorialProgress();          // with the player's statistics

#pragma once

#include <cstdint>
#include <string_view>

class Parser;

// A lesson: a script that shows texts, waits for what the player does, and holds back keys and controls.

void LoadTutorialScript(Parser& reader);  // errors are fatal, or end the guarded load
void EndTutorial();                       // when its game is left; does nothing without one
void ListenForTutorial();                 // from now on it hears what happens in the world

// Main thread, in each frame of a game, with the ticks that the reference world went on.
void TickTutorial(int ticks);
void AdvanceTutorial();  // ends the current step
// Offers the waiting step what happened before its time; without `apply` that is put off until the next call with it.
void ReplayRememberedTutorialEvents(bool apply);

// ---- What the player did, from any thread. A step that waits for it may keep the value in a variable ----

void RaiseTutorialEvent(const char* event, int value = 0);
// The word is followed by these details, each in square brackets.
void RaiseTutorialEventInt(const char* event, int64_t a, int value = 0);
void RaiseTutorialEventIntInt(const char* event, int64_t a, int64_t b, int value = 0);
void RaiseTutorialEventIntText(const char* event, int64_t a, std::string_view text, int value = 0);
void RaiseTutorialEventIntTextText(const char* event, int64_t a, std::string_view first, std::string_view second,
                                   int value = 0);
void RaiseTutorialEventText(const char* event, std::string_view text, int value = 0);
void RaiseTutorialEventTextText(const char* event, std::string_view first, std::string_view second, int value = 0);

// ---- What the player may do ----

enum class TutorialControl {
    Journal,
    Clocks,
    Diplomacy,
    TerritoryOverlay,
    RadarCoverage,
    ViewSwitch,
    SCE,  // the screens of science, construction and espionage
    SelectUnit,
    DeployUnit,
    ConstructUnit,
    DeleteCQ,  // from the construction queue
    Espionage,
    Science,
    APSplitter,
    Shifter,
    StrikePlanner,
    NuclearMode,
    StrikePlannerOK,
    StrikePlannerCancel,
    StrikePlannerExec,
    StrikePlannerAdvanced,
    Count
};
bool CheckTutorialControlAllowed(TutorialControl control, bool showNotice = true);
void ShowTutorialBlockedMessage();  // "Not now", while a tutorial runs
void ShowMenuNotice();              // that an entry of a menu can't be used

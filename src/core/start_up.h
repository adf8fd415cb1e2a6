#pragma once

#include <span>

// One part of the game's life. Steps start in the order of their table and stop in the opposite one; a row may have
// only a start or only a stop, where the two orders differ. What runs in the background also adds a stop hook, for the
// ends without a shut-down: see core/stop_hooks.h.
struct StartUpStep {
    const char* name;
    void (*start)() = nullptr;
    void (*stop)() = nullptr;
    // Reads the game's data: an error in them is shown, and the player may have them read again.
    bool readsData = false;
};

// Over any table. A step that has not started is not stopped.
void StartSteps(std::span<const StartUpStep> steps);
void StopSteps(std::span<const StartUpStep> steps);

// Shows an error in the game's data and asks whether to read them again. Without one, such an error ends the program.
using ReloadQuestion = bool (*)(const char* message);
void SetReloadQuestion(ReloadQuestion question);

// How far the loading screen's bar has come; 0 while there is no such screen. Each step moves it on and has it drawn.
extern int LoadingStage;
constexpr int LastLoadingStage = 11;
void SetLoadingStageScreen(void (*draw)());
// The switch "-MIPS" of the command line.
extern bool MipsSwitch;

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

// Every subsystem's rows, in src/core/start_up_steps.cpp.
std::span<const StartUpStep> StartUpSteps();

// Runs the game from its first step to its last; gives the exit code.
int RunProgram(int argc, char** argv);

// The pieces of that, over any table. A step that has not started is not stopped.
void StartSteps(std::span<const StartUpStep> steps);
void StopSteps(std::span<const StartUpStep> steps);

// Shows an error in the game's data and asks whether to read them again. Without one, such an error ends the program.
using ReloadQuestion = bool (*)(const char* message);
void SetReloadQuestion(ReloadQuestion question);

// What the start-up screen shows: 0 for none, else its picture.
extern int LoadingStage;
// The switch "-MIPS" of the command line.
extern bool MipsSwitch;

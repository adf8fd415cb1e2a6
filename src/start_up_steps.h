#pragma once

#include "core/start_up.h"

// Every subsystem's rows.
std::span<const StartUpStep> StartUpSteps();

// Runs the game from its first step to its last; gives the exit code.
int RunProgram(int argc, char** argv);

#pragma once

// Runs the game from its first step to its last; gives the exit code.
int RunGame(int argc, char** argv);

// Ends the program because its window was closed: every thread is stopped, the code is 3.
[[noreturn]] void ExitAfterDisplayClose();

// Stops every background thread but the calling one, whatever state the game is in. For ends without a shut-down.
void HaltBackgroundWork();

// What the start-up screen shows.
extern int LoadingStage;
// The switch "-MIPS" of the command line.
extern bool MipsSwitch;

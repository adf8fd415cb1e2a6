#pragma once

#include <cstdint>

void CheckGameEnd();
bool IsEndGameCountdownNear();
// How the last game stands for this process.
enum EndState : int32_t { GameInProgress = 0, NoGame = 1, GameConnectionLost = 3, GameWon = 4, GameLost = 5 };
extern int32_t GameEndState;
extern bool NetworkGameUnfinished;  // cleared when a network game ends as it should

void DecideGameOutcome();  // won or lost
void EndGameAndSaveReplay();
bool AreAllPlayersAllied(bool singleSideCounts);
void RunPendingTicks();  // the reference world goes as far as it may

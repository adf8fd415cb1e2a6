#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "core/threads/relaxed.h"
#include "seams/turns.h"
#include "state/player.h"

class BitExchange;

// How fast each player wants the game to run. Players pause and slow it down at the cost of a budget.
struct SpeedDial {
    static constexpr int Steps = GameSpeedSteps;
    static constexpr int PausePerMs = 30;  // of the budget

    SpeedDial() { Reset(); }
    void Reset();

    ByPlayer<Relaxed<int32_t>> speeds;  // 1 to 4, 0 while the player pauses
    ByPlayer<Relaxed<int32_t>> savedSpeeds;
    ByPlayer<Relaxed<int32_t>> budgets;
    int64_t lastBudgetUpdateMs = -1;
    int64_t countdownStart = -1;  // UI tick
    bool skipNextResume = false;

    void SetPlayerSpeed(int player, int step);
    void PausePlayer(int player, bool withSound);
    void ResumePlayer(int player, bool withSound);
    bool IsPausing(int player) const;  // -1: some active human player
    int GetVotedSpeed() const;
    int GetBudgetCostPerMs(int player) const;  // of pausing, or of holding the game below the others' choice
    void UpdatePauseBudgets();                 // once in each frame of a game
};
// Null before the first game; then nobody pauses. It outlives the game, since other threads read it.
extern std::unique_ptr<SpeedDial> TheSpeedDial;
void ResetSpeedDial();
SpeedDial& GetSpeedDial();  // makes it when there is none

void SetPlayerPause(bool pause, int player, bool withSound);
void SetPlayerSpeed(int player, int step);
int GetPauseTimeLeft(int player);  // milliseconds
int GetPauseBudget(int player);
void SetPauseBudget(int player, int budget);
int GetFullPauseBudget();
int GetGameSpeedLevel();  // at which the game runs, 0 to 4
bool CanAdvanceReferenceWorld();
void ExchangeChosenSpeeds(BitExchange& form);  // at which the players go on

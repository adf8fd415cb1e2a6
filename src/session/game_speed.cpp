/*
 * Keeps each player's chosen speed and pause budget, and works out from them how fast the game
 * runs. A pause sets the speed to 0 and puts the old one into savedSpeeds, from which a resume
 * takes it back. In network games the budgets shrink or refill with the time that passes between
 * updates, and a player without budget loses the say over the speed.
 */
#include "session/game_speed.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "core/clock.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "seams/turns.h"
#include "state/game_parameters.h"
#include "state/player_kind.h"
#include "state/world_events.h"
#include "state/world_state.h"

std::unique_ptr<SpeedDial> TheSpeedDial;

int GetFullPauseBudget() {
    // A host or a file may have named any time.
    constexpr int perMs = SpeedDial::PausePerMs, longest = std::numeric_limits<int>::max() / perMs;
    const bool chosen = IsNetworkGame() && Session.setup;  // an earlier room may have left its choice
    // The upper bound keeps the product within an int. The default of 30000 milliseconds gives a
    // budget of 900000.
    return std::clamp(chosen ? Session.setup->PauseTime : 30000, 0, longest) * perMs;
}

// Every player starts out as pausing, with speed 1 for the first resume.
void SpeedDial::Reset() {
    speeds.fill(0);
    savedSpeeds.fill(1);
    budgets.fill(GetFullPauseBudget());
    lastBudgetUpdateMs = countdownStart = -1;
    skipNextResume = false;
}

// While the player pauses, the step is only kept for the resume and doesn't end the pause.
void SpeedDial::SetPlayerSpeed(int player, int step) {
    if (speeds[player] == 0)
        savedSpeeds[player] = step;
    else
        speeds[player] = std::clamp(step, 0, Steps);
    Happened.speedChosen(step);
}

void SpeedDial::PausePlayer(int player, bool withSound) {
    // A second pause would store 0 as the speed to go back to.
    if (speeds[player] == 0) return;
    skipNextResume = false;
    savedSpeeds[player] = speeds[player];
    speeds[player] = 0;
    Happened.speedChosen(0);
    if (withSound) Happened.paused();
}

void SpeedDial::ResumePlayer(int player, bool withSound) {
    if (std::exchange(skipNextResume, false)) return;
    speeds[player] = savedSpeeds[player];
    if (withSound) Happened.resumed();
}

bool SpeedDial::IsPausing(int player) const {
    if (player >= 0) return speeds[player] == 0;
    for (int i = 0; i < PlayerCount; i++)
        if (IsActiveHuman(i) && speeds[i] == 0) return true;
    return false;
}

// Pausing players don't vote, and a single voter or none gives 1. The commonest choice wins, and a
// tie goes to the faster one, so 1 and 3 give 3. When more than two voters all differ, the mean
// decides: 1, 2, 3 and 4 add up to 10, and (20 + 4) / 8 gives 3. A mean that nobody chose moves up
// to the next chosen step.
int SpeedDial::GetVotedSpeed() const {
    std::array<int, Steps + 1> votes{};
    int voters = 0, sum = 0;
    for (int i = 0; i < PlayerCount; i++) {
        int speed = speeds[i];
        if (!IsActiveHuman(i) || speed < 1 || speed > Steps) continue;
        votes[speed]++;
        voters++;
        sum += speed;
    }
    if (voters <= 1) return 1;
    int best = Steps;
    for (int step = Steps; step >= 1; step--)
        if (votes[step] > votes[best]) best = step;
    if (votes[best] > 1 || voters <= 2) return best;
    int mean = (2 * sum + voters) / (2 * voters);  // half up
    while (mean < Steps && !votes[mean]) mean++;
    return mean;
}

// A positive cost drains the budget and a negative one refills it. A pause costs 30, so 900000
// lasts 30 seconds, but it is free when all active humans pause. With choices of 4, 4 and 2 the
// vote is 4, and the third player pays 10, which lasts 90 seconds.
int SpeedDial::GetBudgetCostPerMs(int player) const {
    const int speed = speeds[player], slower = GetVotedSpeed() - speed;
    auto pauses = [&](int other) { return !IsActiveHuman(other) || speeds[other] == 0; };
    if (speed == 0) return std::ranges::all_of(std::views::iota(0, PlayerCount), pauses) ? 0 : PausePerMs;
    if (slower < 0 || IsPausing(-1)) return -10;
    return slower == 0 ? -6 : slower == 1 ? 6 : slower == 2 ? 10 : 15;
}

void SpeedDial::UpdatePauseBudgets() {
    if (!IsNetworkGame()) return;
    int64_t now = GetMicroseconds() / 1000;
    // The first update after a reset only notes the time and charges nobody.
    int64_t elapsed = lastBudgetUpdateMs < 0 ? 0 : now - lastBudgetUpdateMs;
    lastBudgetUpdateMs = now;
    for (int i = 0; i < PlayerCount; i++)
        if (IsActiveHuman(i))
            budgets[i] = static_cast<int32_t>(
                std::clamp<int64_t>(budgets[i] - GetBudgetCostPerMs(i) * elapsed, 0, GetFullPauseBudget()));
}

void ResetSpeedDial() {
    if (!TheSpeedDial) TheSpeedDial = std::make_unique<SpeedDial>();
    TheSpeedDial->Reset();
}

SpeedDial& GetSpeedDial() {
    if (!TheSpeedDial) ResetSpeedDial();
    return *TheSpeedDial;
}

bool IsPlayerPausing(int player) { return TheSpeedDial && TheSpeedDial->IsPausing(player); }

void SetPlayerPause(bool pause, int player, bool withSound) {
    if (!TheSpeedDial || player < 0 || player >= MaxPlayers) return;
    AwaitHeadWorld();  // it would stop at any tick
    if (pause)
        TheSpeedDial->PausePlayer(player, withSound);
    else
        TheSpeedDial->ResumePlayer(player, withSound);
}

void SetPlayerSpeed(int player, int step) {
    if (TheSpeedDial) TheSpeedDial->SetPlayerSpeed(player, step);
}

int GetPauseBudget(int player) {
    return TheSpeedDial && player >= 0 ? int(TheSpeedDial->budgets[player]) : 30000 * SpeedDial::PausePerMs;
}
int GetPauseTimeLeft(int player) { return player < 0 ? 0 : GetPauseBudget(player) / SpeedDial::PausePerMs; }
void SetPauseBudget(int player, int budget) {
    if (TheSpeedDial && player >= 0) TheSpeedDial->budgets[player] = budget;
}

// The slowest choice among active humans with budget left counts, and a pausing player takes part
// with the saved speed. With one player at 3 and another at 1 whose budget is empty, the game runs
// at 3.
int GetGameSpeedLevel() {
    if (!TheSpeedDial) return 0;
    const SpeedDial& dial = *TheSpeedDial;
    auto chosen = [&](int player) -> int {
        return dial.speeds[player] ? dial.speeds[player] : dial.savedSpeeds[player];
    };
    int slowest = SpeedDial::Steps + 1;
    for (int i = 0; i < PlayerCount; i++)
        if (IsActiveHuman(i) && dial.budgets[i] > 0) slowest = std::min(slowest, chosen(i));
    if (slowest <= SpeedDial::Steps) return slowest;
    bool someHuman = std::any_of(PlayerTable.begin(), PlayerTable.begin() + PlayerCount,
                                 [](const Player& player) { return !player.AI; });
    // Reached when no active human has budget left. Without a local player the level starts at 1
    // if some player is human and at 0 otherwise, which makes GetSpeedChoice turn to the map.
    int level = LocalPlayer >= 0 ? int(dial.speeds[LocalPlayer]) : someHuman;
    for (int i = 0; i < PlayerCount; i++)
        if (IsActiveHuman(i)) level = std::min(level, chosen(i));
    return level;
}

// Writes the speed behind a pause instead of 0. Reading fills savedSpeeds only, so whoever pauses
// goes on pausing, and the clamp keeps out a 0, with which a resume would not end the pause.
void ExchangeChosenSpeeds(BitExchange& form) {
    SpeedDial& dial = GetSpeedDial();
    for (size_t i = 0; i < dial.speeds.size(); i++) {
        int speed = dial.speeds[i] ? dial.speeds[i] : dial.savedSpeeds[i];
        form.As<uint8_t>(speed);
        if (!form.Writing()) dial.savedSpeeds[i] = std::clamp(speed, 1, SpeedDial::Steps);
    }
}

bool CanAdvanceReferenceWorld() { return GetCurrentWorld()->tick < Session.AllowedTick; }

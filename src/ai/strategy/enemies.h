#pragma once

#include "core/memory/player_set.h"

struct AIStrategy;

// Whom a computer player fights, and how far it goes.

// Of its people, the share that a player can lose before it strikes back at cities.
constexpr float LossTolerance = 0.75f;

// How a player stands to the others.
struct PlayerStandings {
    PlayerSet self{};
    PlayerSet everybody{};
    PlayerSet partners{};   // with the permanent allies and the player itself
    PlayerSet permanent{};  // with the player itself
    PlayerSet doubtful{};   // partners who are no weaker
    PlayerSet neighbours{};
    PlayerSet humans{};
    PlayerSet untouchable{};  // out of the game, or not to be attacked
    PlayerSet ceaseFire{};
    PlayerSet ceaseFireEnding{};
    PlayerSet enemies{};    // at war, or to be attacked by order
    PlayerSet prey{};       // neighbours who have surrendered, and owners of regions whose invasion is approved
    PlayerSet intruders{};  // enemies with units in the player's regions
    PlayerSet rivals{};     // neighbours to whom nothing binds it
    PlayerSet weakRivals{};
    bool sparesHumans = false;  // an easy game
};
struct MissionMasks {
    PlayerSet target, secondary, hostile;
};
MissionMasks ChooseMissionMasks(const PlayerStandings& standings);

// From the job's readiness and its wish for a global attack: fills the job's masks of whom to attack, and may begin
// that attack.
void ChooseAttackMasks(AIStrategy& strategy);
void PruneForcedRegions(AIStrategy& strategy);

#pragma once

#include <cstdint>

struct AIStrategy;

// Whom a computer player fights, and how far it goes.

// Of its people, the share that a player can lose before it strikes back at cities.
constexpr float LossTolerance = 0.75f;

// How a player stands to the others. All are masks of players.
struct PlayerStandings {
    uint32_t self = 0;
    uint32_t everybody = 0;
    uint32_t partners = 0;   // with the permanent allies and the player itself
    uint32_t permanent = 0;  // with the player itself
    uint32_t doubtful = 0;   // partners who are no weaker
    uint32_t neighbours = 0;
    uint32_t humans = 0;
    uint32_t untouchable = 0;  // out of the game, or not to be attacked
    uint32_t ceaseFire = 0;
    uint32_t ceaseFireEnding = 0;
    uint32_t enemies = 0;    // at war, or to be attacked by order
    uint32_t prey = 0;       // neighbours who have surrendered, and owners of regions whose invasion is approved
    uint32_t intruders = 0;  // enemies with units in the player's regions
    uint32_t rivals = 0;     // neighbours to whom nothing binds it
    uint32_t weakRivals = 0;
    bool sparesHumans = false;  // an easy game
};
struct MissionMasks {
    uint32_t target = 0, secondary = 0, hostile = 0;
};
MissionMasks ChooseMissionMasks(const PlayerStandings& standings);

// From the job's readiness and its wish for a global attack: fills the job's masks of whom to attack, and may begin
// that attack.
void ChooseAttackMasks(AIStrategy& strategy);
void PruneForcedRegions(AIStrategy& strategy);

#pragma once

#include <cstdint>
#include <vector>

#include "players/ai_diplomacy.h"

struct AIStrategyDef;

// A computer player's memory between its turns.
struct AIStrategy {
    int32_t player = -1;
    const AIStrategyDef* definition = nullptr;

    // Player masks, but for the weapon categories. Snapshots hold them in this order.
    uint32_t PreferredEnemyBitscale = 0;
    uint32_t AttackersBitscale = 0;
    uint32_t ForceGlobalAttackBitscale = 0;
    uint32_t LimitedAttackBitscale = 0;
    uint32_t DisabledWeaponCategoriesBitscale = 0;
    uint32_t BlockedAttackBitscale = 0;
    uint32_t BlockedInvasionBitscale = 0;

    std::vector<int32_t> ForcedInvasionRegion;
    std::vector<int32_t> ForcedDefenceRegion;

    bool WasGlobalAttack = false;
    bool WartimeEconomy = false;
    AIDiplomacy diplomacy;
};

// Null for a player without one.
AIStrategy* GetStrategy(int player);

// What the strategy's definition says.
struct StrategyTraits {
    bool WantShareNuclear = false;
    bool BlockShareNuclear = false;
    float lossTolerance = 1;  // the share of its people that the player can bear to lose
    float readiness = 0;      // for the last means, 0 to 1
};
StrategyTraits GetStrategyTraits(int player);
// Technologies that it names, with their priorities; 0 or less: better without.
std::vector<TechnologyLink> GetTechnologyPriorities(int player);
// How much the player's forces rest on a missile type, or with a number below 0 on the weapons of a category.
struct WeaponDependence {
    float own = 0, shared = 0;
};
WeaponDependence GetWeaponDependence(int player, int32_t missilesOrCategory);
// Production cost of the units on missions against the other player.
float GetMissionCost(int player, int other);
// Of the strategies that apply to a human player, the highest readiness against it.
float GetReadinessAgainst(int human);

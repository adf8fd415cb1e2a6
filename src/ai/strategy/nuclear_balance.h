#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "ai/groups/support_sizing.h"
#include "core/memory/by_player.h"

struct AIMissionSet;
struct AIStrategy;

// How the player's nuclear forces compare with another's; in the player's own entry, with the strongest of all. The
// vectors of numbers go by nuclear type.
struct PlayerNuclearBalance {
    std::vector<float> targetNeed;      // strength that is still missing
    std::vector<float> wantedStrength;  // of the groups that are asked for
    std::vector<float> shareOfWanted, ratioAgainstNeed;
    std::vector<float> maxStrength;
    std::vector<int32_t> maxCount;
    AIWantedGroups required, optional;
};

// A player's means of delivery, by nuclear type. It hangs on a mission set.
struct NuclearBalance {
    std::vector<std::vector<Unit*>> units;  // good only in the planning cycle that collected them
    std::vector<float> strength;
    std::vector<int32_t> count;
    ByPlayer<std::optional<PlayerNuclearBalance>> perPlayer;

    NuclearBalance();
    void Update(AIStrategy& strategy);
};

// The set's balance, made when it has none.
NuclearBalance& GetNuclearBalanceOf(AIMissionSet& set);
void CollectNuclearUnits(AIMissionSet& set, int player);
NuclearBalance& GetNuclearBalanceRecord(AIStrategy& strategy);  // of the current set
// The player's share in the nuclear strength of the two.
float GetNuclearBalance(int player, int other);
// The damage that one full load does to cities. Who has the role by what it hosts is worth what that can load.
float GetStrikePower(const UnitType& type, int player, int nuclearType);
bool CanStopMissiles(const UnitType& type, int player);

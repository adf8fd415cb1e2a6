#pragma once

#include <vector>

#include "rules/units/unit_type.h"

// Which loadout suits a target best.
struct WeaponCandidate {
    UnitType* type = nullptr;
    WeaponConfig* config = nullptr;
    float mark = 0;  // below 0: out of the question
};
WeaponConfig* FindBestWeaponConfig(UnitType& type, int player, bool acceptWithoutBuildable, bool acceptWithBuildable,
                                   bool allowSpecial, const UnitType* target, int targetPlayer,
                                   const std::vector<WeaponConfig*>* among);
WeaponCandidate* ChooseBestWeaponCandidate(int player, bool acceptWithoutBuildable, bool acceptWithBuildable,
                                           bool allowSpecial, const UnitType* target, int targetPlayer,
                                           std::vector<WeaponCandidate>& candidates);
void CollectBestWeaponConfigs(UnitType& type, int player, std::vector<WeaponCandidate>& results,
                              bool acceptWithoutBuildable, bool acceptWithBuildable, bool allowSpecial,
                              const UnitType* target);

// One search among loadouts, fed one after the other.
struct WeaponConfigSearch {
    int player = -1;
    bool allowSpecial = false;
    bool gateBuildable = false;  // whether loadouts that must be built take part
    bool gateOther = false;      // and the others
    const UnitType* attacker = nullptr;
    const UnitType* target = nullptr;
    int opponent = -1;
    float targetReach = -1;  // the target's reach against the attacker, worked out when first needed
    float bestScore = 0;
    WeaponConfig* best = nullptr;
    bool found = false;
};
void ScoreWeaponConfigAgainstType(WeaponConfigSearch& search, WeaponConfig& config);

#pragma once

#include <functional>
#include <vector>

#include "warplan/unit_plan_state.h"

// What a unit could fire for a plan. It is judged as it will be once it attacks.

struct WeaponInReach {
    const MissileLoadEntry* entry = nullptr;  // null: none can attack the target
    float range = -1;                         // km

    MissileType* Missile() const { return entry ? entry->type : nullptr; }
};
// One that is spent only where nothing else aboard can attack the target.
WeaponInReach ChooseLongestRangeWeapon(const Unit& unit, const MissileList& weapons, const Unit* target);
const MissileList& GetWeapons(const Unit& unit, const WeaponConfig* config);  // without one, those that are loaded
bool CanChangeWeapons(const Unit& unit);       // far from all supplies it has to do with those that are loaded
bool HasTargetButNoMissile(const Unit& unit);  // it is the first to get one

// Whether it can fire at the target in the same salvo as at those that it has been assigned.
bool HasSalvoCapacityFor(const Unit& unit, const Unit& target, const WeaponConfig* config);
// From its own, from its carrier's or from the nation's stock; `fromStockpile` is what has been taken from the last.
bool ReserveMissileFor(Unit& unit, const Unit& target, const WeaponConfig* config, MissileList& fromStockpile);

// The waves in which the host can launch the guests that go, that of the shortest reach first.
std::vector<LaunchWave> BuildLaunchWaves(const Unit& host, const std::function<bool(const Unit&)>& goes);

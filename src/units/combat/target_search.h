#pragma once

#include <vector>

#include "core/memory/player_set.h"
#include "state/unit_type_list.h"
#include "state/units/hosted_list.h"

struct ContactSchedule;
struct GlobePoint;
struct MissileType;
struct Unit;

// Objects that the unit may shoot at.
std::vector<Unit*> ListUnitsInRange(const ContactSchedule& contacts);
// Whom a unit attacks by itself.
Unit* FindBestTargetInList(const Unit& unit, const std::vector<Unit*>& candidates, const HostedList& guests,
                           bool requireReach);
Unit* FindNearestAirIntruder(const Unit& unit, const std::vector<Unit*>& candidates, bool requireReach);
Unit* ChooseAirTarget(const Unit& unit, const std::vector<Unit*>& candidates, bool option);
struct TargetChoice {
    Unit* unit = nullptr;
    float score = 0;  // the unit's firepower against it, for that of the target against the unit
    float distance = 0;
};
void ConsiderTarget(const Unit& unit, Unit& candidate, const HostedList& guests, TargetChoice& choice);
// Orders an attack on the nearest one in reach of the types, or of those that the unit's type looks for.
void ChooseNearbyTarget(Unit& unit, const UnitTypeCountList* types);
// Whether one of the units threatens aircraft on the way. Player -1 knows all and is nobody's friend.
bool IsArcWithinEnemyAirDefence(const Unit& unit, const std::vector<Unit*>& others, int player, const GlobePoint& from,
                                const GlobePoint& to);
bool IsThreatTo(const Unit& unit, PlayerSet enemies, const Unit& other, bool acceptAutomatic);
bool MayAttackUnit(const Unit& unit, const Unit& target);
bool MayAttack(const Unit& unit, const Unit& target);  // by agreements and relations

// Automatic patrols. LaunchPatrols tells whether one was launched.
bool LaunchPatrols(Unit& unit);

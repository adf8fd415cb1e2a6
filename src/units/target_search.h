/*
 * Declares how a unit finds targets by itself, the tests of whether it may attack, and the
 * launching of automatic patrols.
 */
#pragma once

#include <cstdint>
#include <vector>

#include "rules/unit_type_list.h"

struct ContactSchedule;
// Forward declarations are enough for signatures that take pointers and references; code that
// looks inside these types, or fills a vector of HostedEntry, needs the full definitions.
struct HostedEntry;
struct MissileType;
struct Unit;

// Whom a unit attacks by itself.
Unit* FindBestTargetInList(const Unit& unit, const std::vector<Unit*>& candidates,
                           const std::vector<HostedEntry>& guests, bool requireReach);
Unit* FindBestTargetInContacts(const Unit& unit, const ContactSchedule& contacts,
                               const std::vector<HostedEntry>& guests, bool requireReach);
Unit* FindNearestAirIntruder(const Unit& unit, const ContactSchedule& contacts, bool requireReach);
Unit* ChooseAirTarget(const Unit& unit, const std::vector<Unit*>& candidates, bool option);
bool IsThreatTo(const Unit& unit, uint32_t enemyMask, const Unit& other, bool acceptAutomatic);
bool MayAttackUnit(const Unit& unit, const Unit& target);
bool MayAttack(const Unit& unit, const Unit& target);  // by agreements and relations

// Automatic patrols. LaunchPatrols tells whether one was launched.
bool LaunchPatrols(Unit& unit);
bool NeedsPatrolUnits(const Unit& unit, const UnitTypeCountList& patrols);

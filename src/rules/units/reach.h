/*
 * Answers how far a type reaches with its weapons, hosted types and radars, and how well it does
 * against a target. Most functions compute afresh for a player; the class reach functions read
 * what ComputeClassReach has stored in the type.
 */
#pragma once

#include <vector>

#include "rules/units/unit_type.h"

// How far a type can strike, and which of its loadouts suits a target best. Ranges are in km.
float GetEffectiveAttackRadius(const UnitType& type, int player);
float GetEffectiveAttackRadiusForLocalPlayer(const UnitType& type);
// `bestType` is an output: the type that provides the range, or null when the result is -1.
float GetBestWeaponRange(const UnitType& type, int player, uint32_t classes, const UnitType*& bestType);
float GetMaxWeaponReach(const UnitType& type, int player, const Unit* unit, const Unit* target);
float GetMaxWeaponReachAgainstType(const UnitType& type, int player, const UnitType& target, int targetPlayer);
float GetMaxWeaponReachAgainstUnit(const UnitType& type, int player, const Unit& target);
float GetMissileListReachAgainstUnit(const UnitType& type, int player, const MissileList& missiles, const Unit& target);
// Null when neither the type nor, if asked for, a hosted one has a usable weapon.
UnitType* FindArmedTypeAgainstType(UnitType& type, int player, const UnitType& target, bool searchHosted);
// Has to run before GetBestClassReach and GetHostedReachAgainstClass.
void ComputeClassReach(UnitType& type);
float GetBestClassReach(const UnitType& type);
float GetHostedReachAgainstClass(const UnitType& type, int unitClass, int player, bool fullRadius);
float SumCounterValueAgainst(const WeaponConfig& config, int player, const UnitType* target);
float GetAttackValueAgainst(const UnitType& attacker, int attackerPlayer, const UnitType& target, int targetPlayer,
                            bool includeHosted, bool costWeighted);
float GetRadarReachAgainstType(const UnitType& type, int player, const UnitType& target,
                               int targetPlayer);                                      // -1: no radar
float GetRadarReachAgainstUnit(const UnitType& type, int player, const Unit& target);  // likewise

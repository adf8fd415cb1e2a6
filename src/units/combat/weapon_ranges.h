#pragma once

#include <limits>

#include "state/missile_list.h"
#include "state/units/hosted_list.h"

struct Unit;
struct UnitType;

// What a unit reaches with its weapons and radars, in km; -1 for none.
struct RangeQuestion {
    bool withHosted = false;
    bool loadedOnly = false;
    bool withGroup = false;
    bool withLaunched = false;
    float distance = -1;
    bool nuclear = true;
    bool chemicalOrBiological = true;
    bool tryOtherConfigs = false;
    bool fullReachForGuests = false;  // else they must come back
};
constexpr RangeQuestion OwnWeapons{};  // loaded or not, and without guests
constexpr RangeQuestion AllWeapons{.withHosted = true, .withLaunched = true};
constexpr RangeQuestion ReadyWeapons{
    .withHosted = true, .loadedOnly = true, .withLaunched = true};  // for an attack now
// Against a target, or at all without one. `precise`: the best weapon needs a precisely seen target.
float EvaluateWeaponRange(const Unit& unit, const Unit* target, const RangeQuestion& question, bool* precise = nullptr);

struct WeaponRanges {
    float Total = 0;  // with guests and launched units
    float Own = 0;
    float AirOnMap = 0;  // against aircraft, while the unit is on the map
    float Air = 0;
    float AntiMissile = 0;
};
WeaponRanges ComputeWeaponRanges(const Unit& unit);
float GetBestEngagementRange(const Unit& unit, const MissileList& weapons, const Unit* target);
float GetConfiguredStrikeRange(const Unit& unit);
// Whom it looks out for: with the flights of itself and its guests, and at any height.
float GetDisplayedAttackRange(const Unit& unit, const Unit* target);

float GetRadarRange(const Unit& unit);
float GetDetectionRangeAgainst(const Unit& unit, const Unit& target, bool withGuests);
float GetDetectionRangeAgainstType(const Unit& unit, const UnitType& target, int targetOwner, bool withGuests);

// Damage per unit of time. What exceeds `enough` needn't be counted to the end.
constexpr float AllFirepower = std::numeric_limits<float>::infinity();
float EstimateFirepower(const Unit& unit, const Unit* target, bool loadedOnly, bool checkReach,
                        float enough = AllFirepower);
float EstimateFirepowerWithGuests(const Unit& unit, const Unit* target, const HostedList& guests, bool loadedOnly,
                                  bool checkReach);
// No target makes that more.
float GetMostFirepowerWithGuests(const Unit& unit, const HostedList& guests);
// The unit's firepower against the target in proportion to what that answers with; -1 without any.
// Below `toBeat` it may be too high, but stays below.
float CompareFirepower(float firepower, const Unit& unit, const Unit* target, bool loadedOnly, float toBeat = 0);
float EstimateRouteTime(const Unit& unit, float speed);

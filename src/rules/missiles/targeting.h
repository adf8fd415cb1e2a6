#pragma once

#include <cstdint>

#include "rules/missiles/missile_type.h"

struct FlightCurve;

// What a missile may be fired at. A target may be null where the text says point: that is a position on the map.
bool CanBeUsedAgainstClass(const MissileType& type, int unitClass);
bool CanBeUsedAgainstClassMask(const MissileType& type, uint32_t classes);
bool CanHitAirborne(const MissileType& type);
bool CanHitMissiles(const MissileType& type);
bool CanBeUsedAgainstType(const MissileType& type, const UnitType* target);                    // or point
bool CanBeUsedAgainstUnit(const MissileType& type, const Unit& launcher, const Unit* target);  // or point
bool CanAffectUnit(const MissileType& type, const Unit* target);                               // or point
bool IsWithinElevation(const MissileType& type, const Unit& launcher, const Unit* target, float height);

// While one lives, the calling thread lets missiles reach any height.
class AnyElevation {
  public:
    AnyElevation();
    ~AnyElevation();
    AnyElevation(const AnyElevation&) = delete;
    AnyElevation& operator=(const AnyElevation&) = delete;

  private:
    bool m_outer;
};

// -1 when the launcher can't fire it; with `check` also when the target can't be attacked.
float GetValueAgainstTarget(const MissileType& type, int property, const Unit& launcher, const Unit* target,
                            bool check);

// How far it usefully reaches: a moving launcher pays for the turn.
float GetEngagementRange(const MissileType& type, const Unit* launcher, const Unit* target, bool force, bool check);
float GetEngagementRangeForUnitType(const MissileType& type, int player, const UnitType& unitType, const Unit* target,
                                    bool force);
float GetEffectiveRange(const MissileType& type, const UnitType* unitType);  // fully improved

// How far along its way it is, and its share of the greatest height, in place of the share given.
void GetFlightProgress(const MissileType& type, float fraction, const FlightCurve* profile, float& progress,
                       float& share);

#pragma once

#include <cstdint>

#include "core/memory/player_set.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"

struct GlobePoint;

// Who takes a city, or another unit that can be taken, by standing around it. In the calling thread's world.

inline bool Besieges(const Unit& unit) { return unit.Type->OccupationRadius > 0; }

// Whoever holds the land around him: his coming is an invasion.
inline bool CanOccupy(const UnitType& type) {
    constexpr float LeastRadiusKm = 25;
    return type.OccupationRadius > LeastRadiusKm;
}

// Whether troops of the player take the target, or back from others, when they go there; or anything of that owner.
enum class Taking {
    Never,        // a friend's or nobody's, or nothing that can be taken
    AfterTreaty,  // or after the first peace
    NeedsWar,     // which has to be declared first
    Free,
};
Taking FindTaking(int player, const Unit& target);
Taking FindTaking(int player, int owner);

int64_t GetTickOfFall(const Unit& unit);                    // of one that is besieged, if the siege lasts
bool IsTaken(const Unit& unit);                             // a city has its old owner until its region changes hands
PlayerSet GetBesiegerMask(const Unit& unit, bool wantAll);  // without wantAll the strongest one
PlayerSet GetTakerMask(const Unit& unit, bool wantAll);     // the besiegers, once it is taken
bool IsTakenBySideOf(const Unit& unit, int player);
// An order against the city that was given at that tick is settled since.
bool HasBeenTakenSince(const Unit& city, int64_t tick, int player);
// Troops do, and the guns that are set down with them: they fire by themselves at whom they meet there. Who must stand
// still to fire does so from afar, until his own side stands there.
bool GoesToTake(const Unit& unit, const Unit& target);
bool HasHostileIntentToward(const Unit& unit, int player);

void SiegeTick(Unit& unit);
// Where a guest that is set down near besiegers comes to stand.
void FindSiegeDeployPoint(const Unit& unit, const GlobePoint& releasePoint, const GlobePoint& target,
                          GlobePoint& point);

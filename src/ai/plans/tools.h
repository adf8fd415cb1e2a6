#pragma once

#include <algorithm>
#include <vector>

#include "core/geometry/globe.h"
#include "state/player_kind.h"
#include "state/units/unit.h"

struct LandingStructWater;

// Small questions and orders that plans, missions and transports share.

constexpr int EasyDifficulty = 1, NormalDifficulty = 2, HardDifficulty = 3;

bool MustKeepPeace(int player, int owner);  // by a treaty, or until a demand is answered
// Always where the player may build; else unless a treaty, an open demand or a promise to leave keeps them out.
bool MaySendTroopsTo(int player, int owner);
bool MaySendTo(const GlobePoint& point, int player, const UnitType& type);  // borders are none to some types
bool IsAlliedOwner(int player, int owner);                                  // nobody is no ally

template <class Range, class Value>
bool Holds(const Range& range, const Value& value) {
    return std::ranges::find(range, value) != std::ranges::end(range);
}
template <class T>
void Append(std::vector<T>& list, const std::vector<T>& more) {
    list.insert(list.end(), more.begin(), more.end());
}
// The first with the smallest measure; null for none.
template <class Measure>
Unit* FindLeast(const std::vector<Unit*>& units, Measure&& measure) {
    auto least = std::ranges::min_element(units, {}, [&](const Unit* unit) { return measure(*unit); });
    return least == units.end() ? nullptr : *least;
}

// ---- Units ----
bool IsShip(const UnitType& type);       // or submarine
bool IsSeaworthy(const UnitType& type);  // a ship that moves by itself
bool IsGround(const Unit& unit);
bool IsMainForce(const UnitType& type);
bool ServesSupportType(const UnitType& type, int supportType);
float MainStrength(const std::vector<Unit*>& units);  // as they are, damaged or not
bool NeedsProducerNearby(const UnitType& type);
bool IsSeenBy(int player, const Unit& unit);
float GetAttackRangeAgainst(const Unit& unit, const Unit& target, bool withHosted, bool loadedOnly);
std::vector<Unit*> ListHosted(const Unit& unit);
std::vector<Unit*> ListLaunched(const Unit& unit);
std::vector<Unit*> ListHostedAndLaunched(const Unit& unit);
std::vector<UnitType*> ListHostedTypes(const UnitType& type);  // without what it carries in its hangar
std::vector<Unit*> ListUnitsOf(int player);                    // in the calling thread's world
Unit* GetCityUnit(const City& city);                           // likewise

// Game time, or NoEstimate.
float EstimateTravelTime(float km, UnitType& type, int player);
float EstimateProductionTime(const UnitType& type, int player);  // ordered now, with its guests and weapons

// ---- Places. A region's index is -1 where there is none ----
int RegionIndexOf(const Unit& unit);
int RegionIndexAt(const GlobePoint& point);
GlobePoint DestinationOf(const Unit& unit);
GlobePoint ToGlobePoint(const LandingStructWater& place);
int GetAreaFor(const UnitType& type, const GlobePoint& point);
bool IsNeighbour(const Region& region, const Region* other);
// Random places for a type; each gives the centre when it finds none.
GlobePoint PlaceInRing(const GlobePoint& centre, float innerKm, float widthKm, const UnitType& type, int owner,
                       int region);
GlobePoint PlaceInOccupationRange(const UnitType& type, const GlobePoint& centre, int owner);
GlobePoint PlaceInOccupationRangeOfRegion(const UnitType& type, const GlobePoint& centre, int region);

// ---- Orders, all as requests ----
void OrderMove(Unit& unit, const GlobePoint& point);
void OrderFollow(Unit& unit, Unit& leader, const GlobePoint& point);
void OrderStateSwitch(Unit& unit, OrderKind kind);  // unless there is none, or it has the order
void DropOrdersOfKind(Unit& unit, OrderKind kind);

#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/by_player.h"
#include "rules/construction_item.h"

class BitExchange;
struct City;
struct MissileType;
struct Region;
struct Unit;

// What the statistics pass worked out for a player in the calling thread's world. Rates are points per tick.
int64_t GetPopulation(int player);
float GetProductionDegradation(int player);
float GetScienceRate(int player);
int GetTechnologyLevel(int player);
float GetReparationTotal(int player);
ByPlayer<int64_t> GetCityPopulations(bool headWorld);  // of the cities that stand
float GetAverageStatistic(int player);

// Sums over regions that the player owns, or once owned.
struct RegionTotals {
    float production = 0, science = 0, espionage = 0;
};
RegionTotals GetRegionTotals(int player, bool byOriginalOwner, const std::vector<Region*>& regions);
float GetRegionTotalsMean(int player, bool byOriginalOwner, const std::vector<Region*>& regions);

bool AppendConstructionItem(int player, ConstructionItem item);  // false when the queue is full
// Both take the item by its id, and give the one that it stood before when the two could be merged, else null.
ConstructionItem* RemoveConstructionItem(int player, int item);
ConstructionItem* MoveConstructionItemToFront(int player, int item);

// Shares of production, science and espionage are worked out from three weights; `snap` rounds to even or whole shares.
void SetAPDistribution(int player, float production, float espionage, float science, bool snap);
void ExchangeOutputShares(BitExchange& form);  // to the last bit: research and production add up what they give
void ExchangeReferencePopulations(BitExchange& form);

enum PointKind { ProductionPoints = 0, EspionagePoints = 1, SciencePoints = 2 };
// How long the player takes to gather the points; -1 when it gathers none.
int EstimateTicksForPoints(int player, int pointKind, float points);

// Strength against another player, or in general with -1; worked out once a tick.
float GetCachedStrength(int player, int other, int which);

void AddScore(int player, float points);
void AddKillScore(int player, float share);
void AddLossScore(int player, float share);
void AddPollutionScore(int player, float pollution);
void AddScoreExtra(int player, float points);
float GetOccupationScore(float share);
float GetTerritoryLossScore(float share);
// What its lands yield, in thousandths: in a war of conquest players are measured by it.
int64_t GetConquestScore(int player);
bool IsDominating(int player);  // a human so far ahead that all others unite

// Notes the figures of active players for the statistics screens where they changed.
void UpdateStatHistories();

// What a strike would do to the city's people, of whom it reaches `cap`, and to the player's score. Without a missile:
// `cap`, or all people. -1 warheads: as many as the launcher, or the player, puts on the missile.
int EstimateCityPopulationLoss(const City& city, const MissileType* missile, const Unit& launcher, int cap);
float EstimateCityStrikeDamage(int player, const City& city, const MissileType* missile, const Unit* launcher,
                               int warheads, int cap);
float EstimateCityStrikeValueForPlayer(const City& city, int player, const MissileType* missile, int warheads);

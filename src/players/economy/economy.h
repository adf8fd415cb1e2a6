#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/by_player.h"
#include "core/memory/by_world.h"
#include "state/construction_item.h"

class BitExchange;
struct City;
struct MissileType;
struct Region;
struct Unit;

float GetReparationTotal(int player);
ByPlayer<int64_t> GetCityPopulations(WorldHalf half);  // of the cities that stand
float GetAverageStatistic(int player);

// Shares of production, science and espionage are worked out from three weights; `snap` rounds to even or whole shares.
void SetAPDistribution(int player, float production, float espionage, float science, bool snap);
void ExchangeOutputShares(BitExchange& form);  // to the last bit: research and production add up what they give
void ExchangeReferencePopulations(BitExchange& form);

enum PointKind { ProductionPoints = 0, EspionagePoints = 1, SciencePoints = 2 };
// How long the player takes to gather the points; -1 when it gathers none.
int EstimateTicksForPoints(int player, int pointKind, float points);

// What its lands yield, in thousandths: in a war of conquest players are measured by it.
int64_t GetConquestScore(int player);
float GetConquestLead(int player);  // how many times the average of those who are left
constexpr float RunawayLead = 2;
bool IsDominating(int player);  // a human so far ahead that all others unite

// Notes the figures of active players for the statistics screens where they changed.
void UpdateStatHistories();

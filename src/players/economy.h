#pragma once

#include <cstdint>

#include "rules/construction_item.h"

struct City;
struct MissileType;
struct Unit;

// What the statistics pass worked out for a player in the calling thread's world. Rates are points per tick.
int64_t GetPopulation(int player);
float GetProductionDegradation(int player);
float GetScienceRate(int player);
int GetTechnologyLevel(int player);

void AppendConstructionItem(int player, ConstructionItem item);

enum PointKind { ProductionPoints = 0, EspionagePoints = 1, SciencePoints = 2 };
// How long the player takes to gather the points; -1 when it gathers none.
int EstimateTicksForPoints(int player, int pointKind, float points);

// What hitting a city is worth to the player; -1 warheads: as many as the missile carries.
float EstimateCityStrikeValueForPlayer(const City& city, int player, MissileType* missile, int warheads);
// The people that a strike would cost the city, and what that does to the score; `cap` without a missile. -1 warheads:
// as many as the launcher's missile carries.
float EstimateCityStrikeDamage(int player, const City& city, const MissileType* missile, const Unit* launcher,
                               int warheads, int cap);

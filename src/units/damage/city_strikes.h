#pragma once

#include "core/memory/by_world.h"

struct City;
struct ExplosionType;
struct GlobePoint;
struct Unit;

// What the people of a city suffer.

float GetPopulationScale(int people);
float GetCityRadius(float populationScale);  // km
float PopulationLossCurve(float strength);
// Two parts of the people, each with the strength that it suffers.
int ComputePopulationLoss(int population, float weight1, float strength1, float weight2, float strength2);
int EstimateStrikeLoss(const City& city, const ExplosionType& explosion, const Unit* attacker, int count,
                       int population);
int ApplyPopulationLoss(City& city, int base, float weight1, float strength1, float weight2, float strength2);
void AddStrikeStat(City& city, const ExplosionType& explosion, const GlobePoint& location, WorldHalf half);

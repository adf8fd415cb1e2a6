#pragma once

#include <random>
#include <vector>

#include "ai/map/survey.h"

// What the steps that make the computer players' places share.

// Each list draws from an engine of its own: the same map gives the same places on any number of threads.
std::mt19937 MakeEngineForList(AIListId list);
// The indexes of up to `count` of the scores, drawn in proportion to them; all when there are no more, or none scores.
std::vector<size_t> DrawByScore(std::vector<float> scores, int count, std::mt19937& engine);
AIPoint MakeAIPoint(AIListId list, Vec2 place, float score, int reachDistance = 0);

// Around silos, far radars and air bases, which are linked to them.
void CreateObjectDefencePoints(const AIMapSurvey& survey, AIPointTable& table);
// In each region, along its border to another and some way back from it.
void CreateBorderDefencePoints(const AIMapSurvey& survey, AIPointTable& table);
void CreateCityControlPoints(const AIMapSurvey& survey, AIPointTable& table);
// Places of attack to each region's nearest naval bases and to hiding places, and these to naval bases.
void LinkPointsAtSea(const AIMapSurvey& survey, AIPointTable& table);

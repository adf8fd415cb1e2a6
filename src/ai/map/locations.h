#pragma once

#include <vector>

#include "ai/map/survey.h"

// What is around a place, and how good that makes it for each category.
struct AILocationEvaluation {
    Vec2 Place;
    int Region = NoRegion;
    bool InCity = false;
    bool OnOcean = false;
    bool CoastalSea = false;
    bool NearShore = false;  // land with water close by
    bool ClearLand = false;
    int BorderNeighbour = -1, WideBorderNeighbour = -1;
    float WaterShare = 0;

    // In relation to the greatest values of the region, once they are normalised.
    float NearestCityDistance = 0;
    float DistancePerPopulation = 0;
    float DefendedPopulation = 0;
    AIReach Reach;

    void RaiseTo(const AILocationEvaluation& other);
    void Normalise(const AILocationEvaluation& maxima);
    // For the first side, against the second; with equal sides in general. Above 0 makes a point.
    float CategoryScore(int first, int second, size_t band, int category, int regionCount) const;
};

// Evaluates places in relation to the best of their region, for which it looks at every pixel of the map first.
class AILocationJudge {
  public:
    explicit AILocationJudge(const AIMapSurvey& survey);

    AILocationEvaluation EvaluateAILocation(Vec2 place) const;
    // All the ocean near a region's coasts.
    const std::vector<Vec2>& CoastalSeaOf(int region) const { return m_coastalSea[region]; }

  private:
    void Measure(Vec2 place, AILocationEvaluation& location) const;
    void MeasureCities(AILocationEvaluation& location) const;
    int FindBorderNeighbourRegion(Vec2 place, int region, float innerHalfSide, float outerHalfSide) const;
    float MeasureWaterShare(Vec2 place) const;

    const AIMapSurvey& m_survey;
    std::vector<AILocationEvaluation> m_maxima;  // by region, NoRegion too
    std::vector<std::vector<Vec2>> m_coastalSea;
};

#pragma once

#include <vector>

#include "core/geometry/globe.h"

class TextExchange;

struct TrailSettings;
struct Unit;

// The way that a missile has flown, in the world that is shown.
struct Trail {
    static constexpr float GlobeRadiusKm = 6370;  // saves and shaders have heights in radii
    struct Point {
        GlobePoint place;
        float toNext = 0;  // radians
    };
    std::vector<Point> points;  // the oldest first
    // Of each point the cosine between the ways to its neighbours: -1 on a straight line; 1 keeps it.
    std::vector<double> bends;
    float length = 0;  // radians

    // Old points go when it is too long, those on straight stretches when there are too many.
    void Append(const GlobePoint& place, const TrailSettings& settings);
};

// With where the missile is now, if the player may see that. Any thread that steps the missile.
void ExtendTrail(Unit& missile);
// While one lives, the trails that its thread extends only take note of it; in the end all grow side by side.
class TrailsGrowTogether {
  public:
    TrailsGrowTogether();
    ~TrailsGrowTogether();
    TrailsGrowTogether(const TrailsGrowTogether&) = delete;
    TrailsGrowTogether& operator=(const TrailsGrowTogether&) = delete;

  private:
    friend void ExtendTrail(Unit& missile);
    struct Growth {
        Unit* missile;
        GlobePoint place;
    };
    std::vector<Growth> m_growths;
};
void ExchangeTrail(TextExchange& form, Unit& missile);

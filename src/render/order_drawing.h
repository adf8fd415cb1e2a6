#pragma once

#include <vector>

#include "ui/box.h"

struct AtlasSprite;
struct GlobePoint;
struct MapStruct;
struct Unit;
struct UnitOrder;

// What units have been told to do, as lines on the ground and icons at their ends.

// Marks at the ends of lines. They lie in another image than the lines' patterns, so that each would make the card draw
// what it has by then: they wait for the last line.
class EndMarks {
  public:
    EndMarks() = default;
    ~EndMarks();  // draws them
    EndMarks(const EndMarks&) = delete;
    void Add(const AtlasSprite* mark, const Box& box) { marks.push_back({mark, box}); }

  private:
    struct Mark {
        const AtlasSprite* sprite;
        Box box;
    };
    std::vector<Mark> marks;
};

void DrawOrders(Unit& unit, const MapStruct& map, EndMarks& marks);
void DrawOrbit(const Unit& satellite, const GlobePoint& start, const MapStruct& map);
// From the point to where a launch is aimed.
void DrawOrderTargetLine(const Unit& unit, const MapStruct& map, const GlobePoint& from, const UnitOrder& order,
                         bool withRing);
void DrawOrderTargetIcons(const Unit& unit, const MapStruct& map);
void DrawFormationLeaderRing(const Unit& unit, const MapStruct& map);
// What the plan that is open has in store for the unit.
void DrawWarPlanTargetLines(const Unit& unit, const MapStruct& map);
void DrawWarPlanTargetIcons(Unit& unit, const MapStruct& map);

#pragma once

#include <cstdint>
#include <list>

#include "core/color.h"
#include "core/geometry/great_circle.h"
#include "core/memory/pool_allocator.h"

class BitStream;
class FileStruct;
class Parser;
struct AtlasSprite;
struct MapStruct;

// One great-circle arc of a route. Steps keep their addresses while others come and go.
struct RouteStep {
    int32_t tag = 0;  // 0 an ordinary or water leg, 1 a landing step, 2 the land leg after it
    GreatCircleArc arc{};
};

// How a route is drawn: widths are multiples of the normal one.
struct RouteStyle {
    Color color{1, 1, 1, 1};
    const AtlasSprite* pattern = nullptr;
    float width = 1;
};

// The path that a moving unit follows over the globe. Lengths are angles in radians. What each step on land or at sea
// asks for stands in the first line of the cache, where the end's map coordinates are the last.
struct alignas(64) Route {
    static void* operator new(size_t) { return PoolAllocator<Route>().allocate(1); }
    static void operator delete(void* route) { PoolAllocator<Route>().deallocate(static_cast<Route*>(route), 1); }

    PooledList<RouteStep> steps;
    float total = 0;     // of all steps
    bool stale = false;  // the unit has come into another connection area since the steps were made
    GlobePoint start;
    GlobePoint end;
    float processed = 0;  // already travelled

    void Clear();  // start and end stay
    void ResetToPoint(const GlobePoint& point);
    void SetStraight(const GlobePoint& from, const GlobePoint& to);
    void AppendStep(const GlobePoint& from, const GlobePoint& to, int tag);
    void SetStepTags(int tag);
    // Takes the steps of the other, with total, start and end; null just clears them.
    void TakeOver(Route* other);
    // The same way. Tags don't go along; without `deep`, nor do the steps.
    void Copy(const Route& source, bool deep);

    // The step on which the point lies; null, with the end of the route, when the length reaches so far.
    const RouteStep* PointAtLength(float length, Vec3& point) const;
    void TruncateToLength(float length);
    // The unit has travelled so far: the route begins there.
    void Advance(float distance);

    // One line; reading begins at the word Route.
    void ReadText(Parser& parser);
    void WriteText(FileStruct& file) const;
    // A message has room for 255 steps: of a longer route the last step leads straight to the end.
    void ReadBits(BitStream& stream);
    void WriteBits(BitStream& stream) const;

    struct DrawOptions {
        bool pulse = false;
        bool flow = false;
        bool marker = false;  // at the end
        // Steps that lie on this closed line are left out.
        const std::vector<GlobePoint>* matchPolyline = nullptr;
        const GlobePoint* stopPoint = nullptr;  // drawing ends with the step that leads there
    };
    // Landing steps have a style of their own.
    void DrawLegs(const MapStruct& map, const RouteStyle& style, const RouteStyle& landingStyle,
                  const DrawOptions& options) const;
};

/*
 * Searches the grid of landing pairs and the links between regions. Searches for pairs visit grid
 * cells in boxes around a point or along an arc and keep the cheapest fitting pair, whose id packs
 * its cell and its position there. Points on the way are found by stepping along an arc or a route
 * and testing where a type may stand. Crossings are tried nearest first, and where none fits, a
 * place on the border is found by halving a step of the route. The crossing functions work on
 * CurrentMap, the others on the map they are given.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "core/geometry/great_circle.h"
#include "nav/path_search.h"
#include "rules/units/availability.h"
#include "rules/units/ground.h"
#include "state/map/map_struct.h"
#include "state/units/questions.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "world/access.h"
#include "world/landing.h"

// Where ships and the units that they carry meet the coast, and where units cross from region to region.

namespace {

constexpr int GridSize = LandingGrid::Size;
// The cost of no choice yet; a candidate has to be below it to be taken.
constexpr float Far = 2147483648.0f;
// 100 km as an angle, since arcs and routes are measured in radians.
constexpr float ApproachStep = 100 * RadiansPerKm;

struct GridCell {
    int column, row;  // row GridSize lies outside
    bool operator==(const GridCell&) const = default;
};

GridCell CellOf(float x, float y) {
    // Wraps x, so that 1 falls into column 0 again, and takes values a little below 0 as well: in
    // a grid of 128, x = 0.25 gives (128 + 32) % 128 = 32. A y of 1 gives the row outside the
    // grid.
    int column = (GridSize - static_cast<int>(-GridSize * x)) % GridSize;
    return {std::max(0, column), std::clamp(static_cast<int>(GridSize * y), 0, GridSize)};
}

// Seven bits each for column and row, so the grid can't have more than 128 of either. Column 3,
// row 2, position 5 give 3 + 256 + 81920 = 82179.
int PairId(GridCell cell, size_t position) { return cell.column | cell.row << 7 | static_cast<int>(position) << 14; }

// Calls visit(pair, id) for the pairs of a cell; columns wrap, rows outside the grid hold nothing.
template <class Visit>
void VisitCell(const MapStruct& map, GridCell cell, Visit&& visit) {
    if (cell.row < 0 || cell.row >= GridSize) return;
    // Wrapped before the id is made, so that a pair has the same id from whichever side it was
    // reached. One added turn is enough for columns down to -GridSize.
    cell.column = (cell.column + GridSize) % GridSize;
    const std::vector<LandingPair>& pairs = map.LandingGrid.At(cell.column, cell.row);
    for (size_t i = 0; i < pairs.size(); i++) visit(pairs[i], PairId(cell, i));
}

// The best candidate so far. Of equal costs the first offered stays, so the order of visits
// decides ties.
struct Choice {
    const LandingPair* pair = nullptr;
    int id = -1;
    float cost = Far;

    void Offer(const LandingPair& candidate, int candidateId, float candidateCost) {
        if (candidateCost >= cost) return;
        pair = &candidate;
        id = candidateId;
        cost = candidateCost;
    }
    // With nothing chosen this gives null and -1.
    int Take(const LandingPair*& out) const {
        out = pair;
        return id;
    }
};

// Visits ever wider boxes around the centre, until one beyond the centre's own cell gave a choice. A column is as wide
// as two rows.
template <class Visit>
void SearchRings(const MapStruct& map, const GlobePoint& centre, Choice& choice, Visit&& visit) {
    const GridCell cell = CellOf(centre.mapX, centre.mapY);
    // The first box around this cell is visited even if the cell gave a choice, since a pair just
    // across its border may be nearer.
    VisitCell(map, cell, visit);
    for (int ring = 1; ring < GridSize; ring++) {
        // Visits just the cells that the last box didn't have: ring 2 takes columns -2 and 2
        // whole, and of those between them rows -4, -3, 3 and 4.
        for (int x = -ring; x <= ring; x++)
            for (int y = -2 * ring; y <= 2 * ring; y++)
                if (std::abs(x) == ring || std::abs(y) > 2 * (ring - 1))
                    VisitCell(map, {cell.column + x, cell.row + y}, visit);
        if (choice.pair) return;
    }
}

int AreaAt(const MapStruct& map, const GlobePoint& point, int layer) {
    int32_t cell = 0;
    map.SampleRaster(point.mapX, point.mapY, layer, cell);
    return DecodeCellConnectionArea(cell);
}

int OwnerAt(const MapStruct& map, float x, float y) {
    int32_t cell = 0;
    map.SampleOwnershipRaster(x, y, cell);
    return DecodeCellOwner(cell);
}

float RangeUnits(const GlobePoint& point, const LandingStructWater& place) {
    return GetGlobeDistanceToVectorInRangeUnits(point, place.vector);
}

// Calls visit(cell) for each new grid cell along the arc; stops when it gives false.
template <class Visit>
void WalkCells(const GreatCircleArc& arc, bool fromEnd, Visit&& visit) {
    // A row of the grid is Pi / GridSize high, so a step is no longer than that. An arc without
    // length is done in one step.
    float step = arc.angle > 0 ? std::min(1.0f, Pi / GridSize / arc.angle) : 1;
    // CellOf gives no negative cell, so the first one counts as new.
    GridCell previous{-1, -1};
    for (float t = 0; t <= 1; t += step) {
        GlobePoint point;
        arc.PointAt(fromEnd ? 1 - t : t, point);
        GridCell cell = CellOf(point.mapX, point.mapY);
        if (cell == previous) continue;
        previous = cell;
        if (!visit(cell)) return;
    }
}

}  // namespace

// ---- Landing pairs ----

const LandingPair* GetLandingPairById(const MapStruct& map, int id) {
    if (id < 0) return nullptr;
    const std::vector<LandingPair>& pairs = map.LandingGrid.At(id & 127, id >> 7 & 127);
    size_t position = id >> 14;
    return position < pairs.size() ? &pairs[position] : nullptr;
}

// Tries the point's own cell first and then its eight neighbours, because rounding can put a
// nearly equal point across a border. The first match is kept.
const LandingPair* FindLandingPairByWaterPoint(const MapStruct& map, const GlobePoint& point) {
    const LandingPair* found = nullptr;
    GridCell cell = CellOf(point.mapX, point.mapY);
    auto compare = [&](const LandingPair& pair, int) {
        if (!found && ArePointsNearlyEqual(Vec2{pair.water.x, pair.water.y}, Vec2{point.mapX, point.mapY}))
            found = &pair;
    };
    VisitCell(map, cell, compare);
    for (int column : {-1, 0, 1})
        for (int row : {-1, 0, 1})
            if (column != 0 || row != 0) VisitCell(map, {cell.column + column, cell.row + row}, compare);
    return found;
}

// Looks just into the point's own cell, so a pair is found here if the grid holds it under the
// cell of its land point.
const LandingPair* FindLandingPairByLandPoint(const MapStruct& map, const GlobePoint& point) {
    const LandingPair* found = nullptr;
    VisitCell(map, CellOf(point.mapX, point.mapY), [&](const LandingPair& pair, int) {
        if (!found && ArePointsNearlyEqual(Vec2{pair.land.x, pair.land.y}, Vec2{point.mapX, point.mapY})) found = &pair;
    });
    return found;
}

// Measures to the water points within nine cells and doesn't widen the search, so null means that
// none is close by.
const LandingPair* FindNearestLandingPairAround(const MapStruct& map, const GlobePoint& point,
                                                const LandingPair* reference) {
    Choice choice;
    GridCell cell = CellOf(point.mapX, point.mapY);
    for (int column : {-1, 0, 1})
        for (int row : {-1, 0, 1})
            VisitCell(map, {cell.column + column, cell.row + row}, [&](const LandingPair& pair, int id) {
                if (reference && (pair.land.area != reference->land.area || pair.land.region != reference->land.region))
                    return;
                choice.Offer(pair, id, AngularDistance(point.vector, pair.water.vector));
            });
    return choice.pair;
}

int MapStruct::FindLandingPair(const Unit& unit, const GlobePoint& destination, const LandingPair*& out,
                               bool checkOwner, bool aroundUnit) const {
    return FindLandingPairFromPoint(unit.Position, AreaAt(*this, unit.Position, WaterLayer), destination, out,
                                    checkOwner, aroundUnit);
}

// The cost is the way from the start to the water point plus the way from the land point to the
// destination: 300 + 50 beats 200 + 180. The search ends at the first box with a choice, so its
// centre matters: the result is the best near that centre and not on the whole map.
int MapStruct::FindLandingPairFromPoint(const GlobePoint& start, int waterArea, const GlobePoint& destination,
                                        const LandingPair*& out, bool checkOwner, bool aroundStart) const {
    int landArea = AreaAt(*this, destination, LandLayer), owner = OwnerAt(*this, destination.mapX, destination.mapY);
    Choice choice;
    SearchRings(*this, aroundStart ? start : destination, choice, [&](const LandingPair& pair, int id) {
        if (pair.water.area != waterArea || pair.land.area != landArea) return;
        float cost = RangeUnits(start, pair.water) + RangeUnits(destination, pair.land);
        // Tested ahead of the owner, so that the ownership raster is sampled just for pairs that
        // could win.
        if (cost >= choice.cost) return;
        if (checkOwner) {
            int landOwner = OwnerAt(*this, pair.land.x, pair.land.y);
            // The landing place must belong to the owner of the destination or to nobody.
            if (landOwner != owner && landOwner != NoOwner) return;
        }
        choice.Offer(pair, id, cost);
    });
    return choice.Take(out);
}

// The flag changes which point the distance is measured to; the water area has to be the unit's in
// both cases.
int MapStruct::FindNearestLandingPairForUnit(const Unit& unit, bool byLandPoint, const LandingPair*& out) const {
    int waterArea = AreaAt(*this, unit.Position, WaterLayer);
    Choice choice;
    SearchRings(*this, unit.Position, choice, [&](const LandingPair& pair, int id) {
        const LandingStructWater& place = byLandPoint ? pair.land : pair.water;
        if (pair.water.area == waterArea) choice.Offer(pair, id, RangeUnits(unit.Position, place));
    });
    return choice.Take(out);
}

int MapStruct::FindBoardingPair(const Unit& unit, const GlobePoint& destination, PlayerSet owners,
                                const LandingPair*& out) const {
    // Runs from the destination to the unit. The first walk follows it to find where to land, the
    // second goes back from the unit's end to find where to board.
    GreatCircleArc arc(destination.vector, unit.Position.vector);
    int landArea = AreaAt(*this, destination, LandLayer);
    Choice shore;  // where the ship sets the unit ashore
    WalkCells(arc, false, [&](GridCell cell) {
        VisitCell(*this, cell, [&](const LandingPair& pair, int id) {
            if (pair.land.area == landArea) shore.Offer(pair, id, RangeUnits(destination, pair.land));
        });
        // Stops at the first cell with a choice, so the pair is the best of that cell and not of
        // the whole arc.
        return !shore.pair;
    });
    Choice boarding;
    if (!shore.pair) return boarding.Take(out);
    int unitArea = GetConnectionAreaId(const_cast<Unit&>(unit));
    WalkCells(arc, true, [&](GridCell cell) {
        VisitCell(*this, cell, [&](const LandingPair& pair, int id) {
            // Both pairs must touch the same water, or no ship could sail between them, and the
            // boarding place must be on the unit's own land.
            if (pair.water.area != shore.pair->water.area || pair.land.area != unitArea) return;
            if (!owners.Has(OwnerAt(*this, pair.water.x, pair.water.y))) return;
            boarding.Offer(pair, id, DistanceKmToPoint(unit, pair.land.vector));
        });
        return !boarding.pair;
    });
    return boarding.Take(out);
}

// ---- Points on the way ----

bool FindApproachPoint(const MapStruct& map, const UnitType* type, int owner, const GlobePoint& end,
                       const UnitType* otherType, float distance, const GlobePoint& start, GlobePoint& out) {
    GreatCircleArc arc(start.vector, end.vector);
    // The share of the arc at which the distance is just left: with 1000 km to go and a distance
    // of 200, t is 0.8.
    float t = arc.angle > 0 ? (arc.angle - distance * RadiansPerKm) / arc.angle : 0;
    out = start;
    // The start is near enough already and is taken without a test of the ground.
    if (t <= 0) return true;
    float step = std::max(arc.angle / 10, ApproachStep);  // of t: finer the shorter the flight
    int area = AreaAt(map, start, LandLayer), startOwner = OwnerAt(map, start.mapX, start.mapY);
    const UnitType* standing = otherType ? otherType : type;
    for (; t <= 1; t += step) {
        // Each try overwrites the result, so after a failure it holds the last point tried and not
        // a usable one.
        arc.PointAt(t, out);
        if (AreaAt(map, out, LandLayer) == area && standing &&
            CanBePlacedAt(owner, out.mapX, out.mapY, *standing, startOwner))
            return true;
    }
    return false;
}

bool FindUnloadPointAlongPath(const MapStruct& map, const UnitType* type, int owner, const GlobePoint& start,
                              const UnitType* otherType, float maxDistance, const GlobePoint& destination,
                              GlobePoint& out, float& walkedBack) {
    constexpr float nowhere = 40960;
    // Stays at this value if no point is found.
    walkedBack = nowhere;
    Route route;
    if (!FindPath(route, map, start, destination, owner, otherType, true, true)) return false;
    // A twentieth of the route but at least 100 km: 5000 km are walked in steps of 250, 1000 km in
    // steps of 100.
    float length = route.total, step = std::max(length / 20, ApproachStep);
    int area = AreaAt(map, destination, LandLayer), endOwner = OwnerAt(map, destination.mapX, destination.mapY);
    const UnitType* standing = otherType ? otherType : type;
    // Goes back from the destination, starting one step short of it, so the point found is the
    // closest to it of those tried.
    for (float left = length - step; left > 0; left -= step) {
        // The same route is cut shorter again and again, which works because the length left just
        // falls.
        route.TruncateToLength(left);
        out = route.end;
        // The greatest distance counts from the start, while the land has to be connected to the
        // destination.
        if (GetGlobeDistanceInRangeUnits(start, out) > maxDistance || AreaAt(map, out, LandLayer) != area) continue;
        if (!standing || !CanBePlacedAt(owner, out.mapX, out.mapY, *standing, endOwner)) continue;
        walkedBack = (length - left) * KmPerRadian;
        return true;
    }
    return false;
}

// ---- Crossings between regions ----

namespace {

struct CrossingCandidate {
    float angle;
    int pair;
};

// Tries the nearest first; the test of the way is what costs.
int PickFirstFree(std::vector<CrossingCandidate>& candidates, float& best, auto&& isFree) {
    // Stable, so that pairs at equal angles keep their order in the link.
    std::ranges::stable_sort(candidates, {}, &CrossingCandidate::angle);
    for (const CrossingCandidate& candidate : candidates)
        if (isFree(candidate.pair)) {
            best = candidate.angle;
            return candidate.pair;
        }
    return -1;
}

// Without a current map the way counts as free.
bool IsStraightWayFree(const Vec3& from, const Vec3& to) {
    return !CurrentMap || !FindBlockingSegmentBetween(*CurrentMap, from, to, LandLayer);
}

int LandAreaAt(const GlobePoint& point) { return GetConnectionAreaAtPoint(point, LandLayer); }

}  // namespace

// Finds the pair whose first point lies nearest to the arc and has a free way to the arc's end.
// The last argument goes both ways: pairs not below it are skipped, and it is lowered when one is
// found.
int RegionLink::FindCrossingNearArc(const GreatCircleArc& arc, int area, bool ignoreBlocking, float& best) const {
    std::vector<CrossingCandidate> candidates;
    for (size_t i = 0; i < Pairs.size(); i++) {
        if (Pairs[i].first.area != area) continue;
        ArcPart part;
        float angle = arc.NearestPart(Pairs[i].first.vector, part);
        // A point for which the arc's end is the nearest part is left out.
        if (part != ArcPart::End && angle < best) candidates.push_back({angle, static_cast<int>(i)});
    }
    return PickFirstFree(candidates, best, [&](int pair) {
        return ignoreBlocking || IsStraightWayFree(Pairs[pair].first.vector, arc.end);
    });
}

// Like the search along an arc, but by the distance to one point, and the tested way runs from
// that point to the crossing. An area of -1 stands for the point's own.
int RegionLink::FindNearestReachableCrossing(const GlobePoint& point, int area, float& best) const {
    if (area == -1) area = LandAreaAt(point);
    std::vector<CrossingCandidate> candidates;
    for (size_t i = 0; i < Pairs.size(); i++) {
        float angle = AngularDistance(point.vector, Pairs[i].first.vector);
        if (Pairs[i].first.area == area && angle < best) candidates.push_back({angle, static_cast<int>(i)});
    }
    return PickFirstFree(candidates, best,
                         [&](int pair) { return IsStraightWayFree(point.vector, Pairs[pair].first.vector); });
}

// Region and area are those of the arc's end, and -1 has them looked up there. An unknown region
// gives -1 and null.
int FindLandCrossingFromRegion(const GlobePoint& point, const GlobePoint& end, int region, int area,
                               const uint8_t* allowed, bool ignoreBlocking, const LandCrossingPair*& out) {
    out = nullptr;
    GreatCircleArc arc(point.vector, end.vector);
    if (region == -1) region = GetRegionIndexAtPoint(end);
    if (area == -1) area = LandAreaAt(end);
    const Region* from = GetRegionByIndex(region);
    if (!from) return -1;
    int id = -1;
    float best = std::numeric_limits<float>::max();
    for (size_t i = 0; i < from->Links.size(); i++) {
        const RegionLink& link = from->Links[i];
        if (allowed && !allowed[link.Region->Index]) continue;
        // A link gives a pair just if it beats the best of the links before it, so the result can
        // be overwritten without a comparison.
        int pair = link.FindCrossingNearArc(arc, area, ignoreBlocking, best);
        if (pair == -1) continue;
        out = &link.Pairs[pair];
        // Ten bits each for region and link: region 5, link 2, pair 3 give 5 + 2048 + 3145728 =
        // 3147781.
        id = region | static_cast<int>(i) << 10 | pair << 20;
    }
    return id;
}

namespace {

void SetCrossingPoint(LandingStructLand& place, const GlobePoint& point, int area, int region) {
    place.x = point.mapX;
    place.y = point.mapY;
    place.vector = point.vector;
    place.area = area;
    place.region = region;
}

// Halves the segment until its ends lie close on both sides of the border.
void FindCrossingOnSegment(GlobePoint start, GlobePoint end, int region, int area, const uint8_t* allowed,
                           LandCrossingPair& crossing) {
    // Without a list every region is open; with one, an index outside it counts as closed.
    auto isAllowed = [&](int index) { return !allowed || (index >= 0 && index < MaxRegions && allowed[index]); };
    SetCrossingPoint(crossing.first, start, area, region);
    SetCrossingPoint(crossing.second, end, area, GetRegionIndexAtPoint(end));
    // At least 1 km, so that the halving below comes to an end: 64 km take about six rounds.
    float tolerance = std::max(1.0f, CurrentMap->BOARD_TOLERANCE) * RadiansPerKm;
    while (start.DistanceTo(end) > tolerance) {
        GlobePoint middle;
        GreatCircleArc(start.vector, end.vector).PointAt(0.5f, middle);
        int middleRegion = GetRegionIndexAtPoint(middle);
        // A middle inside the region becomes the new start, so the first point stays on the
        // region's side.
        if (middleRegion == region) {
            start = middle;
            SetCrossingPoint(crossing.first, middle, area, region);
            continue;
        }
        end = middle;
        // The segment shrinks in any case, but the second point doesn't move from an open region
        // into a closed one.
        if (!isAllowed(crossing.second.region) || isAllowed(middleRegion))
            SetCrossingPoint(crossing.second, middle, area, middleRegion);
    }
}

}  // namespace

// Gives the id of a crossing into the destination's region. If there is none and the caller passed
// a crossing to fill, that gets a place on the border and the id is still -1, so the caller has to
// look at both.
int FindLandRouteCrossing(const Unit& unit, const GlobePoint& destination, int region, int area, const uint8_t* allowed,
                          const LandCrossingPair*& out, LandCrossingPair* crossing) {
    out = nullptr;
    Route route;
    // The route is asked for backwards, from the destination to the unit, so the first step that
    // leaves the region is where the unit would enter it last.
    if (!CurrentMap || !FindPathForUnit(route, *CurrentMap, destination, unit.Position, &unit, true, true)) return -1;
    if (region == -1) region = GetRegionIndexAtPoint(destination);

    auto leaves = [&](const RouteStep& step) { return GetRegionIndexAtPoint(GlobePoint(step.arc.end)) != region; };
    auto leaving = std::ranges::find_if(route.steps, leaves);
    if (leaving == route.steps.end()) return -1;
    GlobePoint start(leaving->arc.start), end(leaving->arc.end);
    int id = FindLandCrossingFromRegion(end, start, region, area, allowed, false, out);
    // The second try uses the arc from the end of the first step to the destination. If the first
    // step already leaves the region, that arc was tried above.
    if (id == -1 && leaving != route.steps.begin())
        id = FindLandCrossingFromRegion(GlobePoint(route.steps.front().arc.end), destination, region, area, allowed,
                                        false, out);
    if (id != -1 || !crossing) return id;

    FindCrossingOnSegment(start, end, region, area, allowed, *crossing);
    int endRegion = GetRegionIndexAtPoint(end);
    // The step ends in an open region, so the border point found by halving can stand.
    if (!allowed || (endRegion < MaxRegions && allowed[endRegion])) return -1;
    // The way leads through regions that are closed; the crossing ends where it comes into an open one.
    for (auto step = std::next(leaving); step != route.steps.end(); ++step) {
        GlobePoint from(step->arc.start), to(step->arc.end);
        int toRegion = GetRegionIndexAtPoint(to);
        bool open = toRegion < MaxRegions && allowed[toRegion];
        // Passes over steps that end in closed regions, but the last one is tried in any case.
        if (!open && std::next(step) != route.steps.end()) continue;
        // Takes just the far side of the linked crossing; the near side stays at the border of the
        // destination's region.
        if (FindLandCrossingFromRegion(to, from, GetRegionIndexAtPoint(from), area, allowed, false, out) != -1)
            crossing->second = out->second;
        break;
    }
    return -1;
}

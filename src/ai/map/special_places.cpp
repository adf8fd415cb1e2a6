/*
 * Adds points that defend objects, borders and cities to the table, and links points at sea to
 * naval bases and hiding places. Object defence needs the silos, radars and airbases in the table
 * beforehand, and the sea links need both of their ends there, because the code works with what
 * the lists hold at that moment. Parallel steps either hand back results that are stored
 * afterwards, append under a lock, or write only to points of their own region.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <utility>

#include "ai/map/making.h"
#include "core/threads/parallel.h"
#include "nav/layer_graph.h"
#include "nav/path_search.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "units/placement.h"

// The places that follow from other places, from borders and from cities.

namespace {

// ---- Defence of objects ----

// By region: every fourth pixel with room for a building.
std::vector<std::vector<GlobePoint>> SampleClearLand(const AIMapSurvey& survey) {
    constexpr int step = 4;
    std::vector<std::vector<GlobePoint>> samples(survey.regionCount);
    for (int column = 0; column < survey.width; column += step)
        for (int row = 0; row < survey.height; row += step) {
            const AIMapSurvey::Pixel& pixel = survey.PixelAt(column, row);
            Vec2 place = survey.PlaceOf(column, row);
            // The cheap tests of the pixel come first, since IsLandAround examines an area of the
            // raster.
            if (pixel.region != NoRegion && pixel.land && survey.IsLandAround(place))
                samples[pixel.region].emplace_back(place.x, place.y);
        }
    return samples;
}

// What one step hands back without changing the table. The links hold an index into points,
// because a point gets its final address only when it is appended to the table.
struct ObjectDefences {
    std::vector<AIPoint> points;
    std::vector<std::pair<AIPoint*, size_t>> links;  // from an object to one of the points
};

// 0 for a place right beside one of the objects.
float ScoreDefence(const Vec3& place, const std::vector<Vec3>& objects, float range) {
    // The cosine falls as the angle grows, so a dot product at or below this limit means out of
    // range, and the angle itself is worked out only for objects within it.
    const float inRange = std::cos(range);
    float score = 0;
    for (const Vec3& object : objects) {
        if (DotVec3(place, object) <= inRange) continue;
        float share = std::min(AngularDistance(place, object) / range, 1.0f);
        // One object nearer than a tenth of the range rejects the place whatever the others add;
        // with a range of 1000 that is below 100. An object at three quarters of the range adds
        // sqrt(0.25) = 0.5, so two of them make 1.
        if (share < 0.1f) return 0;
        score += std::sqrt(1 - share);
    }
    return score;
}

ObjectDefences ChooseObjectDefences(const AIMapSurvey& survey, const AIPointTable& table, AIListId list,
                                    const std::vector<GlobePoint>& samples) {
    AIPointList objects;
    for (int category : {PlacementMissileSilo, PlacementOverHorizonRadar, PlacementAirbase})
        for (AIPoint* object : table.List(list.first, list.second, category)) objects.push_back(object);
    std::vector<Vec3> places;
    for (const AIPoint* object : objects) places.push_back(object->Position().vector);
    // Scores count objects out to the full range, but an object picks only from samples within
    // half of it.
    const float range = float(survey.settings.MISSILE_DEFENCE_DIST) * RadiansPerKm, covering = std::cos(range / 2);
    std::vector<float> scores;
    for (const GlobePoint& sample : samples) scores.push_back(ScoreDefence(sample.vector, places, range));

    ObjectDefences defences;
    // Lets objects that draw the same sample share one point: the first draw creates it, later
    // ones only add a link.
    std::map<size_t, size_t> pointOfSample;
    std::mt19937 engine = MakeEngineForList(list);
    for (size_t object = 0; object < objects.size(); object++) {
        std::vector<size_t> near;
        std::vector<float> nearScores;
        for (size_t i = 0; i < samples.size(); i++) {
            if (scores[i] <= 0 || DotVec3(samples[i].vector, places[object]) <= covering) continue;
            near.push_back(i);
            nearScores.push_back(scores[i]);
        }
        // The quota goes to each object's draw separately. The draw yields positions in
        // nearScores, which near turns into sample numbers.
        for (size_t drawn : DrawByScore(nearScores, survey.settings.quotas[list.category][list.first], engine)) {
            size_t i = near[drawn];
            auto [entry, isNew] = pointOfSample.try_emplace(i, defences.points.size());
            if (isNew) defences.points.push_back(MakeAIPoint(list, {samples[i].mapX, samples[i].mapY}, scores[i]));
            defences.links.emplace_back(objects[object], entry->second);
        }
    }
    return defences;
}

// ---- Defence of borders ----

// How far the land around a region is from it, over land and up to a limit, in range units.
class BorderDistances {
  public:
    BorderDistances(const AIMapSurvey& survey, int region, int limit)
        : m_survey(survey), m_region(region), m_limit(limit) {}

    // Spreads from one cell of the region into the foreign land around it. The distance is the
    // straight one from the seed, not the length of the path. A cell is followed only if this seed
    // lowers its distance, which brings the loop to an end and keeps the least distance over the
    // seeds so far. Seeds away from the border stop at once, having no foreign neighbour.
    void SpreadBorderDistance(RasterCell seed) {
        const GlobePoint origin = PointOf(seed);
        for (std::vector<RasterCell> open{seed}; !open.empty();) {
            RasterCell cell = open.back();
            open.pop_back();
            for (int rows = -1; rows <= 1; rows++)
                for (int columns = -1; columns <= 1; columns++) {
                    // Columns wrap around the globe, so -1 becomes width - 1; rows beyond a pole
                    // are turned down by IsForeignLand.
                    RasterCell next{(cell.column + columns + m_survey.width) % m_survey.width, cell.row + rows};
                    if (IsForeignLand(next) && Lower(next, GetGlobeDistanceInRangeUnits(origin, PointOf(next))))
                        open.push_back(next);
                }
        }
    }

    std::map<std::pair<int, int>, int> distances;  // by column and row

  private:
    GlobePoint PointOf(RasterCell cell) const {
        Vec2 place = m_survey.PlaceOf(cell.column, cell.row);
        return {place.x, place.y};
    }
    bool IsForeignLand(RasterCell cell) const {
        if (cell.row < 0 || cell.row >= m_survey.height) return false;
        const AIMapSurvey::Pixel& pixel = m_survey.PixelAt(cell.column, cell.row);
        return pixel.land && pixel.region != m_region;
    }
    bool Lower(RasterCell cell, float rangeUnits) {
        int distance = int(std::lround(rangeUnits));
        if (distance >= m_limit) return false;
        // A new cell starts at the limit, and a distance that gets here is below it, so the map
        // holds no cell at or beyond the limit.
        int& known = distances.try_emplace({cell.column, cell.row}, m_limit).first->second;
        return distance < known && (known = distance, true);
    }

    const AIMapSurvey& m_survey;
    int m_region, m_limit;
};

// By the region that they lie in: places with room for a building in the band along this region's borders.
std::map<int, std::vector<GlobePoint>> FindBorderBand(const AIMapSurvey& survey, int region,
                                                      const std::vector<RasterCell>& ground) {
    // The defaults 40 and 20 give 133 and 66, so the band keeps distances from 66 to 132.
    const int outer = int(survey.settings.WIDE_BORDER_DIST * 10 / 3);
    const int inner = int(survey.settings.WIDE_BORDER_MIN_DIST * 10 / 3);
    BorderDistances border(survey, region, outer);
    for (RasterCell cell : ground) border.SpreadBorderDistance(cell);
    // A region gets an entry only with its first candidate, so no list in the result is empty.
    std::map<int, std::vector<GlobePoint>> band;
    for (const auto& [cell, distance] : border.distances) {
        int neighbour = survey.PixelAt(cell.first, cell.second).region;
        Vec2 place = survey.PlaceOf(cell.first, cell.second);
        if (distance >= inner && neighbour != NoRegion && survey.IsLandAround(place))
            band[neighbour].emplace_back(place.x, place.y);
    }
    return band;
}

// The first anywhere, each further one as far from the others as can be.
std::vector<AIPoint> PlaceBorderDefencePoints(AIListId list, const std::vector<GlobePoint>& candidates, int count,
                                              float spacing) {
    std::vector<AIPoint> points;
    // The distance from each candidate to the closest chosen point. The huge start value lets the
    // first choice pass the spacing test.
    std::vector<float> room(candidates.size(), std::numeric_limits<float>::max());
    // Needs at least one candidate, as a remainder by zero is undefined.
    size_t next = MakeEngineForList(list)() % candidates.size();
    // Ends at the quota, or once even the candidate with the most room is within the spacing. For
    // candidates at 0, 3 and 10 on a line, a spacing of 2 and a first choice of 3, the room
    // becomes 3, 0 and 7, so 10 follows, then 0, and then no room is left.
    for (; count > 0 && room[next] > spacing; count--) {
        const GlobePoint& chosen = candidates[next];
        points.push_back(MakeAIPoint(list, {chosen.mapX, chosen.mapY}, 1));
        for (size_t i = 0; i < candidates.size(); i++) room[i] = std::min(room[i], chosen.DistanceTo(candidates[i]));
        next = std::ranges::max_element(room) - room.begin();
    }
    return points;
}

// ---- Ways at sea ----

// Links places at sea to naval bases and hiding places.
class SeaLinks {
  public:
    // Works out the ways for the targets up front, so that AddLinksFrom only reads them. The
    // entries are created by one thread; the others then fill the empty optionals of separate
    // entries. Pointers to entries of an unordered_map stay valid while it grows.
    SeaLinks(const AIMapSurvey& survey, const CPGraph& graph, const AIPointTable& table)
        : m_survey(survey), m_graph(graph), m_table(table) {
        std::vector<std::pair<const AIPoint* const, std::optional<WaysFrom>>*> targets;
        for (int region = 0; region < survey.regionCount; region++)
            for (int category : {PlacementNavalBase, PlacementSubmarineHide})
                for (const AIPoint* target : table.List(region, region, category))
                    targets.push_back(&*m_ways.try_emplace(target).first);
        ParallelFor(0, targets.size(), 1, [&](size_t first, size_t end) {
            for (size_t i = first; i < end; i++)
                targets[i]->second.emplace(graph, *survey.water, targets[i]->first->Position());
        });
    }

    // Attack points are linked to naval bases of each region but to hiding places of their own
    // region only, and hiding places to their own naval bases. It writes only to points of this
    // region, so regions can be handled side by side.
    void AddLinksFrom(int region) const {
        for (int category : {PlacementSubmarineAttack, PlacementCarrierAttack})
            for (AIPoint* from : m_table.List(region, region, category)) {
                const WaysEnd here(m_graph, *m_survey.water, from->Position());
                for (int home = 0; home < m_survey.regionCount; home++)
                    LinkAIPointToNearest(*from, here, PlacementNavalBase, home);
                LinkAIPointToNearest(*from, here, PlacementSubmarineHide, region);
            }
        for (AIPoint* from : m_table.List(region, region, PlacementSubmarineHide))
            LinkAIPointToNearest(*from, {m_graph, *m_survey.water, from->Position()}, PlacementNavalBase, region);
    }

  private:
    // Up to four links to those of a region that are nearest by sea.
    void LinkAIPointToNearest(AIPoint& from, const WaysEnd& here, int category, int region) const {
        constexpr ptrdiff_t mostLinks = 4;
        std::vector<AIPointLink> candidates, links;
        for (AIPoint* target : m_table.List(region, region, category))
            candidates.push_back({target, here.place.DistanceTo(WaysOf(target).Place()), category, uint16_t(region)});
        // At this stage the weight is the straight distance; the length of the way by sea replaces
        // it below.
        std::ranges::stable_sort(candidates, {}, &AIPointLink::Weight);

        for (AIPointLink candidate : candidates) {
            auto longest = std::ranges::max_element(links, {}, &AIPointLink::Weight);
            if (longest != links.end() && candidate.Weight >= longest->Weight) break;
            candidate.Weight = WaysOf(candidate.Target).LengthTo(here);
            // An infinite length means that there is no way by sea, so no link is made.
            if (std::isinf(candidate.Weight)) continue;
            if (longest != links.end() && longest->Weight > candidate.Weight)
                *longest = candidate;
            else if (std::ssize(links) < mostLinks)
                links.push_back(candidate);
        }
        // Appended, because earlier calls may have left links to other regions or categories.
        from.Links.insert(from.Links.end(), links.begin(), links.end());
    }

    const WaysFrom& WaysOf(const AIPoint* target) const { return *m_ways.at(target); }

    const AIMapSurvey& m_survey;
    const CPGraph& m_graph;
    const AIPointTable& m_table;
    std::unordered_map<const AIPoint*, std::optional<WaysFrom>> m_ways;
};

}  // namespace

// Takes one step for each ordered pair of regions, the first being where the points lie: with 5
// regions, step 13 is the list of 2 and 3. The steps only read the table. One thread then stores
// points and links in the order of the pairs, so the timing of the threads has no influence on it.
void CreateObjectDefencePoints(const AIMapSurvey& survey, AIPointTable& table) {
    const std::vector<std::vector<GlobePoint>> samples = SampleClearLand(survey);
    const size_t sides = survey.regionCount;
    auto listOf = [&](size_t pair) { return AIListId{int(pair / sides), int(pair % sides), PlacementObjectDefence}; };
    std::vector<ObjectDefences> chosen(sides * sides);
    RunWithProgress("Collecting ObjectDefence points... %d%% done.", chosen.size(), [&](size_t pair) {
        chosen[pair] = ChooseObjectDefences(survey, table, listOf(pair), samples[pair / sides]);
    });
    for (size_t pair = 0; pair < chosen.size(); pair++) {
        AIPointList added;
        // The addresses are kept for the links, so they must stay valid while further points are
        // appended.
        for (const AIPoint& point : chosen[pair].points) added.push_back(&table.Append(listOf(pair), point));
        for (auto [object, defence] : chosen[pair].links)
            object->Links.push_back({added[defence], 0, PlacementObjectDefence, object->Side1});
    }
}

void CreateBorderDefencePoints(const AIMapSurvey& survey, AIPointTable& table) {
    std::vector<std::vector<RasterCell>> ground(survey.regionCount);
    for (int row = 0; row < survey.height; row++)
        for (int column = 0; column < survey.width; column++)
            if (const auto& pixel = survey.PixelAt(column, row); pixel.land && pixel.region != NoRegion)
                ground[pixel.region].push_back({column, row});

    const float spacing = survey.map.MIN_POSITIONING_DISTANCE * RadiansPerKm;
    std::mutex adding;  // each list is filled by one step alone, so their order doesn't matter
    // Each step is for the region being faced: the points lie in its neighbours, and the list
    // names the neighbour first.
    RunWithProgress("Creating BorderDefence points %3.2f%%", ground.size(), [&](size_t faced) {
        for (const auto& [region, candidates] : FindBorderBand(survey, int(faced), ground[faced])) {
            AIListId list{region, int(faced), PlacementBorderDefence};
            auto points =
                PlaceBorderDefencePoints(list, candidates, survey.settings.quotas[list.category][region], spacing);
            // Only the appending is locked; the costly search and placing run outside.
            std::lock_guard lock(adding);
            for (const AIPoint& point : points) table.Append(list, point);
        }
    });
}

void CreateCityControlPoints(const AIMapSurvey& survey, AIPointTable& table) {
    constexpr int mostPerCity = 60;
    ShowLoadingProgress("Collecting CityControl points... ");
    const std::vector<AIDistanceBand>& bands = survey.settings.bands;
    // The first band that serves this category gives the ring; without one it runs from 25 to 100.
    auto named = std::ranges::find_if(bands, [](const auto& band) { return band.Serves(PlacementCityControl); });
    const AIDistanceBand ring = named != bands.end() ? *named : AIDistanceBand{.maximum = 100, .minimum = 25};

    for (const auto& city : survey.map.Cities) {
        const int region = city->RegionIndex;
        if (region < 0 || region >= survey.regionCount) continue;
        std::vector<Vec2> places = ScatterPlacementPoints(city->Position, float(ring.minimum) / MapWidthKm,
                                                          float(ring.maximum - ring.minimum) / MapWidthKm, TerrainLand,
                                                          region, -1, mostPerCity);
        // A city of 4 million people has a worth of 2, so its points weigh 3, 2, 1, 0.67 and so
        // on.
        const float worth = std::sqrt(float(city->Population.reference) / 1e6f);
        const AIListId list{region, region, PlacementCityControl};
        for (size_t i = 0; i < places.size(); i++)
            table.Append(list, MakeAIPoint(list, places[i], i == 0 ? worth + 1 : worth / float(i)));
    }
}

void LinkPointsAtSea(const AIMapSurvey& survey, AIPointTable& table) {
    // Holding the shared pointer keeps the graph alive until the links are done. Without a graph
    // for water no links are made.
    const std::shared_ptr<CPGraph> graph = survey.map.CPGraphSlots[WaterLayer];
    if (!graph) return;
    const SeaLinks links(survey, *graph, table);
    RunWithProgress("Creating links between Naval Bases and Attack points... %d%% done.", survey.regionCount,
                    [&](size_t region) { links.AddLinksFrom(int(region)); });
}

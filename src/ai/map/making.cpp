/*
 * Builds the table of places for computer players from a surveyed map. ScoredPoints does its heavy
 * work while it is constructed: it evaluates a grid of locations, then gathers single pixels for
 * regions where the grid found too little, and tops those regions up. AddTo only reads that state,
 * so it can score and draw many lists at once. The other kinds of places and the links are added
 * to the table after that, and the numbering comes last. The engines used here are seeded from
 * list ids, so thread timing has no influence on what is drawn.
 */
#include "ai/map/making.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "ai/map/locations.h"
#include "ai/map/places.h"
#include "core/threads/parallel.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "state/world_events.h"

namespace {

// For these categories AddAIPointsForLocations passes over locations without ClearLand before it
// scores them. A category that is left out here is scored on any ground.
constexpr bool NeedsClearLand(int category) {
    switch (category) {
        case PlacementMissileSilo:
        case PlacementCityDefence:
        case PlacementRadar:
        case PlacementOverHorizonRadar:
        case PlacementAirbase:
        case PlacementMobileMissile:
        case PlacementObjectDefence:
        case PlacementTroopsTraining:
        case PlacementIndustry:
            return true;
        default:
            return false;
    }
}

// These are filed under the region that they threaten, wherever they lie.
constexpr bool LiesOnHighSeas(int category) {
    return category == PlacementSubmarineAttack || category == PlacementSubmarineHide ||
           category == PlacementCarrierAttack;
}

// Makes the points that come from the scores of locations, and the orbits.
class ScoredPoints {
  public:
    explicit ScoredPoints(const AIMapSurvey& survey)
        : m_survey(survey), m_judge(survey), m_regions(survey.regionCount) {
        EvaluateGrid();
        FindCandidatesOfSmallRegions();
        // A call changes only its own region's entry and has its own engine, so the order in which
        // regions are done doesn't matter.
        RunWithProgress("Collecting additional AI points... %d%%", m_regions.size(),
                        [&](size_t region) { TopUp(int(region)); });
    }

    void AddTo(AIPointTable& table) const {
        ShowLoadingProgress("Creating Satellite routes...");
        AddOrbits(table);
        ShowLoadingProgress("Selecting AI points...");
        std::vector<AIListId> lists;
        for (int first = 0; first < m_survey.regionCount; first++)
            for (int second = 0; second < m_survey.regionCount; second++)
                for (int category = 0; category < AIPointCategoryCount; category++)
                    if (category != PlacementOrbit) lists.push_back({first, second, category});
        // One slot for each list: the tasks write only to their own slots, and the table is filled
        // afterwards in list order, by one thread.
        std::vector<std::vector<AIPoint>> chosen(lists.size());
        ParallelFor(0, lists.size(), AIPointCategoryCount, [&](size_t first, size_t end) {
            for (size_t i = first; i < end; i++) chosen[i] = Select(lists[i]);
        });
        for (size_t i = 0; i < lists.size(); i++)
            for (const AIPoint& point : chosen[i]) table.Append(lists[i], point);
    }

  private:
    void AddOrbits(AIPointTable& table) const {
        for (int region = 0; region < m_survey.regionCount; region++) {
            // An orbit concerns one region, so that region is both sides of its list.
            const AIListId list{region, region, PlacementOrbit};
            for (const AIPoint& point : Select(list)) table.Append(list, point);
        }
    }

    struct RegionLocations {
        std::vector<AILocationEvaluation> evaluated;
        // What the grid alone found. TopUp works out from these how much is lacking and doesn't
        // raise them. A place can count both at sea and at the coast.
        int onLand = 0, atSea = 0, atCoast = 0;
        std::vector<Vec2> landCandidates, seaCandidates;  // every pixel, where the grid finds too little
    };

    void EvaluateGrid() {
        std::vector<AILocationEvaluation> grid(m_survey.cells.size());
        RunWithProgress("Collecting AI points... %d%% done.", m_survey.columns, [&](size_t column) {
            // Each column fills its own stretch of the grid: with 100 rows, column 3 and row 5 go
            // to 305.
            for (int row = 0; row < m_survey.rows; row++)
                grid[column * m_survey.rows + row] =
                    m_judge.EvaluateAILocation(m_survey.PlaceOf(int(column) * AIMapCell::Side, row * AIMapCell::Side));
        });
        // Sorting into regions is done by one thread, since it appends to shared lists. Locations
        // in no region are kept only on the ocean, for the high seas categories.
        for (AILocationEvaluation& location : grid) {
            if (location.Region == NoRegion) {
                if (location.OnOcean) m_openSea.push_back(std::move(location));
                continue;
            }
            RegionLocations& region = m_regions[location.Region];
            const AIMapSurvey::Pixel& pixel = m_survey.PixelAt(location.Place);
            region.atSea += pixel.water;
            region.atCoast += location.CoastalSea;
            // A pixel that is both land and water counts as sea only.
            region.onLand += !pixel.water && pixel.land;
            region.evaluated.push_back(std::move(location));
        }
    }

    void FindCandidatesOfSmallRegions() {
        for (int row = 0; row < m_survey.height; row++)
            for (int column = 0; column < m_survey.width; column++) {
                const AIMapSurvey::Pixel& pixel = m_survey.PixelAt(column, row);
                if (pixel.region == NoRegion) continue;
                RegionLocations& region = m_regions[pixel.region];
                // Only regions below the minimum collect pixels: with a minimum of 10, a region
                // with 9 places on land gets all its land pixels, one with 10 gets none.
                // MakeOrbits depends on these lists too.
                if (pixel.land && region.onLand < m_survey.settings.MIN_AI_LAND_POINTS)
                    region.landCandidates.push_back(m_survey.PlaceOf(column, row));
                else if (pixel.water && region.atSea < m_survey.settings.MIN_AI_SEA_POINTS)
                    region.seaCandidates.push_back(m_survey.PlaceOf(column, row));
            }
    }

    void TopUp(int index) {
        RegionLocations& region = m_regions[index];
        const AIMapSettings& settings = m_survey.settings;
        // The three calls draw from this one engine in turn, so changing their order would change
        // the places.
        std::mt19937 engine = MakeEngineForList({index, NoAISide, 0});
        AddAdditionalAIPoints(region, region.landCandidates, settings.MIN_AI_LAND_POINTS - region.onLand, engine);
        AddAdditionalAIPoints(region, region.seaCandidates, settings.MIN_AI_SEA_POINTS - region.atSea, engine);
        AddAdditionalAIPoints(region, m_judge.CoastalSeaOf(index), settings.MIN_AI_SHORE_POINTS - region.atCoast,
                              engine);
    }

    // Takes the candidates by value because it thins them out, while MakeOrbits still needs the
    // region's own list. A count of 0 or less adds nothing.
    void AddAdditionalAIPoints(RegionLocations& region, std::vector<Vec2> candidates, int count,
                               std::mt19937& engine) const {
        // In the map's coordinates, which run from 0 to 1: a MIN_POSITIONING_DISTANCE of 1024
        // gives 0.025. It holds between the places added in one call, not towards those of the
        // grid.
        const float spacing = m_survey.map.MIN_POSITIONING_DISTANCE * 0.1f / 4096;
        // Ends early when the spacing has used up the candidates, so a small region can stay below
        // its minimum.
        for (; count > 0 && !candidates.empty(); count--) {
            Vec2 place = candidates[engine() % candidates.size()];
            std::erase_if(candidates, [&](Vec2 other) {
                float distance = std::hypot(other.x - place.x, other.y - place.y);
                // The second test removes the chosen place itself even if the spacing is 0;
                // otherwise it could be drawn again.
                return distance < spacing || distance == 0;
            });
            region.evaluated.push_back(m_judge.EvaluateAILocation(place));
        }
    }

    std::vector<AIPoint> Select(AIListId list) const {
        std::mt19937 engine = MakeEngineForList(list);
        std::vector<AIPoint> points = list.category == PlacementOrbit ? MakeOrbits(list, engine) : Score(list);
        std::vector<float> scores;
        for (const AIPoint& point : points) scores.push_back(point.Score);
        std::vector<AIPoint> chosen;
        // The quota depends on the category and the first region, so it applies in full to each
        // second region. An index is drawn at most once, which allows the point to be moved out.
        for (size_t i : DrawByScore(std::move(scores), m_survey.settings.quotas[list.category][list.first], engine))
            chosen.push_back(std::move(points[i]));
        return chosen;
    }

    std::vector<AIPoint> Score(AIListId list) const {
        std::vector<AIPoint> points;
        if (!LiesOnHighSeas(list.category)) {
            AddAIPointsForLocations(m_regions[list.first].evaluated, list, points);
        } else if (list.first == list.second) {
            // Every ocean location competes for each region, including those off other regions'
            // coasts. Lists of two different regions stay empty for these categories.
            AddAIPointsForLocations(m_openSea, list, points);
            for (const RegionLocations& region : m_regions) AddAIPointsForLocations(region.evaluated, list, points);
        }
        return points;
    }

    void AddAIPointsForLocations(const std::vector<AILocationEvaluation>& locations, AIListId list,
                                 std::vector<AIPoint>& points) const {
        const bool needsOcean = LiesOnHighSeas(list.category) || list.category == PlacementNavalBase;
        const std::vector<AIDistanceBand>& bands = m_survey.settings.bands;
        // A location can give several points, one for each band that serves the category, each
        // with that band's maximum as its reach.
        for (size_t band = 0; band < bands.size(); band++) {
            if (!bands[band].Serves(list.category)) continue;
            for (const AILocationEvaluation& location : locations) {
                if ((needsOcean && !location.OnOcean) || (NeedsClearLand(list.category) && !location.ClearLand))
                    continue;
                float score =
                    location.CategoryScore(list.first, list.second, band, list.category, m_survey.regionCount);
                if (score > 0) points.push_back(MakeAIPoint(list, location.Place, score, bands[band].maximum));
            }
        }
    }

    std::vector<AIPoint> MakeOrbits(AIListId list, std::mt19937& engine) const {
        std::vector<AIPoint> points;
        auto add = [&](Vec2 place, int direction, float score) {
            points.push_back(MakeAIPoint(list, place, score));
            points.back().Normal = GetOrbitNormal(place, direction);
        };
        // A cell can give one point for each direction, all at its centre; the weight becomes the
        // score.
        for (const AIMapSurvey::LandInCell& land : m_survey.landOfRegion[list.first])
            for (int direction = 0; direction < AIMapCell::OrbitDirections; direction++)
                if (float weight = land.cell->OrbitWeight[direction]; weight > 0)
                    add(land.cell->Centre, direction, weight);
        const std::vector<Vec2>& candidates = m_regions[list.first].landCandidates;
        // Without any weighted cell, each direction gets a random land pixel with equal score.
        // Only regions short of land places on the grid have such pixels.
        if (points.empty() && !candidates.empty())
            for (int direction = 0; direction < AIMapCell::OrbitDirections; direction++)
                add(candidates[engine() % candidates.size()], direction, 1);
        return points;
    }

    const AIMapSurvey& m_survey;
    AILocationJudge m_judge;
    std::vector<RegionLocations> m_regions;
    std::vector<AILocationEvaluation> m_openSea;
};

}  // namespace

std::mt19937 MakeEngineForList(AIListId list) {
    // The list {2, 3, 5} gives 131845. Seeds differ between lists as long as the second side and
    // the category stay below 256.
    return std::mt19937(uint32_t(list.first << 16 | list.second << 8 | list.category));
}

std::vector<size_t> DrawByScore(std::vector<float> scores, int count, std::mt19937& engine) {
    std::vector<size_t> left(scores.size()), drawn;
    std::iota(left.begin(), left.end(), 0);
    double sum = std::accumulate(scores.begin(), scores.end(), 0.0);
    // Checks the sum first, so that lists without any score are returned whole, whatever the
    // count.
    if (sum <= 0 || std::cmp_less_equal(scores.size(), count)) return left;
    while (std::cmp_less(drawn.size(), count)) {
        // A point on the line of all remaining scores, laid end to end. With scores 1, 3 and 6 and
        // a draw of 0.35, rest is 3.5: the first leaves 2.5, the second brings it below 0, so
        // index 1 is drawn. The next draw is over a sum of 7.
        double rest = sum * double(engine()) / double(std::mt19937::max());
        auto reached = std::ranges::find_if(left, [&](size_t i) { return (rest -= scores[i]) <= 0; });
        // Rounding can leave a little of rest after the last score; the draw then ends with fewer
        // than count.
        if (reached == left.end()) break;
        drawn.push_back(*reached);
        sum -= scores[*reached];
        left.erase(reached);
    }
    return drawn;
}

AIPoint MakeAIPoint(AIListId list, Vec2 place, float score, int reachDistance) {
    AIPoint point;
    // The position in the list isn't known yet, so the key gets number 0 until the table is
    // renumbered.
    point.Key = MakeAIPointKey(list, 0);
    point.X = place.x;
    point.Y = place.y;
    point.Score = score;
    point.ReachDistance = reachDistance;
    point.Side1 = uint16_t(list.first);
    point.Side2 = uint16_t(list.second);
    return point;
}

// Naval bases need no moving onto the ocean afterwards: they are made on its pixels' corners alone.
static AIPointTable GenerateAIPoints(const AIMapSurvey& survey) {
    AIPointTable table;
    // Has to come first: object defences are placed around points already in the table, and the
    // links at sea join such points. The evaluated locations are freed at the end of this
    // statement.
    ScoredPoints(survey).AddTo(table);
    CreateObjectDefencePoints(survey, table);
    CreateBorderDefencePoints(survey, table);
    CreateCityControlPoints(survey, table);
    LinkPointsAtSea(survey, table);
    table.Renumber();
    return table;
}

void CreateAIMaps(Parser& reader, MapStruct& map) {
    AIMapSurvey survey(map, ReadAIMapSettings(reader, map));
    Happened.aiMapSurveyed(map, survey);
    AIPointTable table = GenerateAIPoints(survey);
    ShowLoadingProgress("Releasing AI maps...");
    // The old tables are kept until the new one is complete.
    ClearAIPointTables();
    AIPlayerPointTable = std::move(table);
}

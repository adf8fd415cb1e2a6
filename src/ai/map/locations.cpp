/*
 * Measures places on the world map and scores how well they suit a kind of placement. The
 * constructor measures the whole map once to find the greatest values in each region and to
 * collect the coastal sea. EvaluateAILocation later measures one place in the same way and divides
 * by the maxima of its region, so a score ranks places within a region rather than across regions.
 * It then adds borders and shores, which need no maximum, and CategoryScore turns the finished
 * evaluation into a number.
 */
#include "ai/map/locations.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <mutex>

#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "units/damage/city_strikes.h"

namespace {

constexpr float SettingUnit = 1.0f / 4096;  // of the map's width
// An area that has only these classes is free of the one left out, so the negated test means that
// some water, or some land, is near.
constexpr int AllButWater = 0xFF & ~(1 << TerrainWater), AllButLand = 0xFF & ~(1 << TerrainLand);

// A maximum of zero means that the value is zero throughout the region, and it is left as it is
// instead of being divided.
void DivideBy(float& value, float greatest) {
    if (greatest > 0) value /= greatest;
}

float Overlap(float from, float to, float otherFrom, float otherTo) {
    return std::max(0.0f, std::min(to, otherTo) - std::max(from, otherFrom));
}

}  // namespace

void AILocationEvaluation::RaiseTo(const AILocationEvaluation& other) {
    NearestCityDistance = std::max(NearestCityDistance, other.NearestCityDistance);
    DistancePerPopulation = std::max(DistancePerPopulation, other.DistancePerPopulation);
    DefendedPopulation = std::max(DefendedPopulation, other.DefendedPopulation);
    // A fresh evaluation has no reach values, so it takes over those of the other before the two
    // are compared one by one.
    if (Reach.values.empty()) Reach = other.Reach;
    Reach.SetEach([](float a, float b) { return a < b ? b : a; }, Reach, other.Reach);
}

void AILocationEvaluation::Normalise(const AILocationEvaluation& maxima) {
    DivideBy(NearestCityDistance, maxima.NearestCityDistance);
    DivideBy(DistancePerPopulation, maxima.DistancePerPopulation);
    DivideBy(DefendedPopulation, maxima.DefendedPopulation);
    // Runs over the values of the maxima, so these must not be more than the evaluation's own.
    // Empty maxima leave the reach unchanged.
    for (size_t i = 0; i < maxima.Reach.values.size(); i++) DivideBy(Reach.values[i], maxima.Reach.values[i]);
}

// Expects a normalised evaluation. With two different regions it scores a place in the first for
// use against the second; with the same region twice it scores the place in general.
float AILocationEvaluation::CategoryScore(int first, int second, size_t band, int category, int regionCount) const {
    if (InCity) return 0;
    const bool nearBorder = BorderNeighbour != -1, sheltered = !nearBorder && !CoastalSea;
    // The root lifts low values, so moderately remote places still score: 0.25 becomes 0.5.
    const float remoteness = std::sqrt(DistancePerPopulation);

    if (first != second) {
        switch (category) {
            case PlacementMissileSilo:
                return sheltered ? remoteness * Reach.People(second, band) : 0;
            case PlacementRadar:
                // The reach is at most 1 after normalising, so the 1 added at a border puts such
                // places level with or ahead of those inland.
                return Reach.Area(second, band) + float(nearBorder);
            case PlacementOverHorizonRadar:
            case PlacementAirbase:
            case PlacementMobileMissile:
                return Reach.Area(second, band);
            default:
                return 0;
        }
    }

    // Sums over all regions but the place's own, with the greatest single area kept apart for
    // industry.
    float foreignArea = 0, foreignPeople = 0, greatestForeignArea = 0;
    for (int region = 0; region < regionCount; region++) {
        if (region == first) continue;
        foreignArea += Reach.Area(region, band);
        foreignPeople += Reach.People(region, band);
        greatestForeignArea = std::max(greatestForeignArea, Reach.Area(region, band));
    }
    const float area = Reach.Area(first, band);
    constexpr float hidingReach = 0.1f;
    switch (category) {
        case PlacementMissileSilo:
            return sheltered ? remoteness * foreignPeople : 0;
        case PlacementCityDefence:
            return DefendedPopulation;
        case PlacementRadar:
            return float(nearBorder);
        case PlacementOverHorizonRadar:
        case PlacementAirbase:
        case PlacementMobileMissile:
            return foreignArea;
        case PlacementSubmarineAttack:
            return Reach.People(first, band);
        case PlacementSubmarineHide:
            // Favours places from which little, but not nothing, is in reach: an area of 0.02
            // gives 0.8, and both 0 and anything from 0.1 up give 0.
            return area > 0 && area < hidingReach ? (hidingReach - area) / hidingReach : 0;
        case PlacementCarrierAttack:
            return area;
        case PlacementNavalBase:
            return CoastalSea ? 1 : area;
        case PlacementShore:
            return NearShore ? WaterShare : 0;
        case PlacementBorderDefence:
            return WideBorderNeighbour != -1 ? Reach.People(WideBorderNeighbour, band) : 0;
        case PlacementMarinesLanding:
            // The added 1 keeps a shore with nobody in reach ahead of places that are not on a
            // shore.
            return NearShore ? Reach.People(first, band) + 1 : 0;
        case PlacementAirborneTroopsLanding:
            return remoteness * foreignArea;
        case PlacementTroopsTraining:
            return 1 - std::sqrt(NearestCityDistance);
        case PlacementIndustry:
            // The factor lies between 1.5, with no foreign area in reach, and 0.5 at the greatest,
            // so exposure lowers the score without ruling a place out.
            return sheltered ? remoteness * (1.5f - greatestForeignArea) : 0;
        default:
            return 0;
    }
}

AILocationJudge::AILocationJudge(const AIMapSurvey& survey)
    : m_survey(survey), m_maxima(NoRegion + 1), m_coastalSea(survey.regionCount) {
    // Each row gathers its own maxima and takes the lock only once to merge them. Coastal places
    // go to a slot of the row's own and are joined in row order afterwards, so their order does
    // not depend on which row finished first.
    std::mutex raising;
    std::vector<std::vector<Vec2>> coastalSeaOfRow(survey.height);
    RunWithProgress("Generating AI maps... %d%% done.", survey.height, [&](size_t row) {
        std::map<int, AILocationEvaluation> maxima;
        AILocationEvaluation location;
        // Measure fills the reach but does not size it, so this must come first. The one
        // evaluation then serves the whole row.
        location.Reach = survey.MakeEmptyReach();
        for (int column = 0; column < survey.width; column++) {
            Measure(survey.PlaceOf(column, int(row)), location);
            maxima[location.Region].RaiseTo(location);
            // The lists of coastal sea have no entry for NoRegion, unlike the maxima, which have
            // one more for it.
            if (location.CoastalSea && location.Region != NoRegion) coastalSeaOfRow[row].push_back(location.Place);
        }
        std::lock_guard lock(raising);
        for (const auto& [region, greatest] : maxima) m_maxima[region].RaiseTo(greatest);
    });
    for (const std::vector<Vec2>& row : coastalSeaOfRow)
        for (Vec2 place : row) m_coastalSea[survey.PixelAt(place).region].push_back(place);
}

// The values that have a maximum.
void AILocationJudge::Measure(Vec2 place, AILocationEvaluation& location) const {
    const AIMapSurvey::Pixel& pixel = m_survey.PixelAt(place);
    location.Place = place;
    location.Region = pixel.region;
    location.OnOcean = pixel.ocean;
    // The evaluation may still hold the previous place, so whatever is not set on every way
    // through is reset here.
    location.InCity = location.CoastalSea = false;
    location.NearestCityDistance = location.DistancePerPopulation = location.DefendedPopulation = 0;

    const bool ashore = pixel.land && pixel.region != NoRegion;
    if (ashore)
        MeasureCities(location);
    else if (pixel.ocean)
        location.CoastalSea = !m_survey.water->AreaHasOnlyClasses(
            place.x, place.y, m_survey.settings.SHORE_DIST * SettingUnit, AllButLand);

    // Coastal sea, inland water and land without a region have no reach; zeros must replace what
    // the previous place left.
    if (ashore || (pixel.ocean && !location.CoastalSea))
        m_survey.InterpolateAIMapCellReach(place, pixel.region, location.Reach);
    else
        std::ranges::fill(location.Reach.values, 0.0f);
}

void AILocationJudge::MeasureCities(AILocationEvaluation& location) const {
    constexpr float cityZone = 80, none = std::numeric_limits<float>::max();
    const float defended = float(m_survey.settings.MISSILE_DEFENCE_DIST);
    const Vec3 here = MapCoordsToVector(location.Place.x, location.Place.y);
    float nearest = none, perPopulation = none;
    for (const City* city : m_survey.citiesOfRegion[location.Region]) {
        float distance = AngularDistance(here, city->Position.vector) * KmPerRadian;
        location.InCity = distance < GlobalCitySizeModifier * cityZone * GetPopulationScale(city->Population.reference);
        // The search ends at the first city that covers the place. Values from the cities before
        // it remain, but CategoryScore returns 0 for a place in a city before it looks at them.
        if (location.InCity) break;
        float millions = float(city->Population.reference) / 1e6f;
        if (distance < defended) {
            // Falls with the square of the distance: a city of 4 million at 50 km, with a limit of
            // 200 km, adds 4 * 0.75 * 0.75 = 2.25.
            float closeness = 1 - distance / defended;
            location.DefendedPopulation += millions * closeness * closeness;
        }
        nearest = std::min(nearest, distance);
        // Large cities keep places from being remote over a longer distance: 100 km from 2 million
        // people counts as 50, the same as 50 km from 1 million. The smallest value over all
        // cities holds, and empty cities are passed over to avoid dividing by zero.
        if (millions > 0) perPopulation = std::min(perPopulation, distance / millions);
    }
    // Without cities the zero set by Measure stays; the start value would otherwise become the
    // region's maximum and press all other places towards 0.
    if (nearest != none) location.NearestCityDistance = nearest;
    if (perPopulation != none) location.DistancePerPopulation = perPopulation;
}

// The one neighbour that lies within the outer square and not within the inner one; -1 at a coast or where three meet.
int AILocationJudge::FindBorderNeighbourRegion(Vec2 place, int region, float innerHalfSide, float outerHalfSide) const {
    // With an inner square only that one must be all land, so water farther out does not spoil a
    // wide border. Without one, the outer square must be.
    float dry = innerHalfSide > 0 ? innerHalfSide : outerHalfSide;
    if (!m_survey.land->AreaHasOnlyClasses(place.x, place.y, dry, 1 << TerrainLand)) return -1;
    uint8_t outer[NoRegion]{}, inner[NoRegion]{};
    m_survey.regions->CollectOwnersInArea(place.x, place.y, outerHalfSide, outer);
    if (innerHalfSide > 0) m_survey.regions->CollectOwnersInArea(place.x, place.y, innerHalfSide, inner);
    // The region's own mark is removed, so that exactly one remaining mark means exactly one
    // neighbour. The region is used as an index and must not be NoRegion.
    outer[region] = 0;
    if (std::ranges::count(outer, 1) != 1) return -1;
    int other = int(std::ranges::find(outer, 1) - outer);
    return m_survey.map.RegionAdjacency[region][other] && !inner[other] ? other : -1;
}

// How much of the surroundings is water, each body of water counted by its size against the ocean's.
float AILocationJudge::MeasureWaterShare(Vec2 place) const {
    const float half = 2 * m_survey.settings.INLAND_SHORE_DIST * SettingUnit;
    const float ocean = float(m_survey.waterOfArea[m_survey.settings.WATER_SEGMENT]);
    // Both are divisors below.
    if (half <= 0 || ocean <= 0) return 0;
    const float x = place.x, y = place.y / 2;
    float sum = 0;
    for (const LeafSquare& leaf : m_survey.water->CollectLeavesInArea(place.x, place.y, half)) {
        if (DecodeCellTerrainClass(leaf.value) != TerrainWater) continue;
        // Shifts a leaf by whole map widths to the side nearer the place. For a place at 0.01, a
        // leaf from 0.98 to 1 is moved to -0.02 and so overlaps a square that reaches across the
        // map's edge.
        float left = leaf.x - std::round(leaf.x + leaf.side / 2 - x);  // on this side of the date line
        sum += float(m_survey.waterOfArea[DecodeCellConnectionArea(leaf.value)]) *
               Overlap(left, left + leaf.side, x - half, x + half) *
               Overlap(leaf.y, leaf.y + leaf.side, y - half, y + half);
    }
    // Divides by the full square, whose side is twice the half, and by the ocean's size. Ocean on
    // half of the square gives 0.5; a lake a tenth as large as the ocean on the same half gives
    // 0.05.
    return sum / (ocean * 4 * half * half);
}

AILocationEvaluation AILocationJudge::EvaluateAILocation(Vec2 place) const {
    AILocationEvaluation location;
    location.Reach = m_survey.MakeEmptyReach();
    Measure(place, location);
    location.Normalise(m_maxima[location.Region]);
    location.ClearLand = m_survey.IsLandAround(place);
    // Water and places without a region end here and keep the defaults for borders and shore. This
    // also keeps NoRegion from being used as an index in the border search.
    if (!m_survey.PixelAt(place).land || location.Region == NoRegion) return location;

    const AIMapSettings& settings = m_survey.settings;
    // An inner side of 0 accepts a neighbour however close. The wide search below wants one that
    // begins only beyond the inner distance, so a place right at the border does not count for it.
    location.BorderNeighbour = FindBorderNeighbourRegion(place, location.Region, 0, settings.BORDER_DIST * SettingUnit);
    location.WideBorderNeighbour = FindBorderNeighbourRegion(
        place, location.Region, settings.WIDE_BORDER_MIN_DIST * SettingUnit, settings.WIDE_BORDER_DIST * SettingUnit);
    location.NearShore =
        !m_survey.land->AreaHasOnlyClasses(place.x, place.y, settings.INLAND_SHORE_DIST * SettingUnit, AllButWater);
    // Measured only near a shore, since CategoryScore ignores the share elsewhere.
    if (location.NearShore) location.WaterShare = MeasureWaterShare(place);
    return location;
}

/*
 * Chooses a point from which a region's cities can be reached, or measures how well the points
 * around reach them. Both functions first mark the regions whose points may serve, then call Score
 * once, which goes through the lists of the player and the enemies. Points outside the marked
 * regions are skipped, so the marking has to be complete by then. Each scored point lands in
 * `near` or `far`, and those that aren't too far also update the coverage.
 */
#include "ai/map/point_choice.h"
#include "ai/strategy/tools.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "world/access.h"

namespace {

// How well the points in some regions reach the cities of one.
class RegionPointScores {
  public:
    // The target's owner counts as an enemy whenever it isn't the player, even if allied. With
    // `neutral`, allies are friends only if SharesBases says so. Query and target are kept by
    // reference and must outlive this object.
    RegionPointScores(const RegionPointQuery& query, const Region& target)
        : m_query(query), m_target(target), m_enemies(GetEnemyMask(query.player)), m_friends(PlayerSet(query.player)) {
        if (target.Owner != query.player) m_enemies.Add(target.Owner);
        if (!query.neutral || SharesBases(query.player)) m_friends |= GetAllyMask(query.player);
    }

    bool IsSafe(const Region& region) const {
        return m_friends.Has(region.Owner) && !(region.OccupationBitscale & m_enemies);
    }
    void Include(const Region& region) { m_included[region.Index] = hasRegions = true; }
    void Score() {
        const int player = m_query.player;
        // First the player's points against itself and each enemy, then those that the enemies
        // have for themselves.
        for (int side : m_enemies | PlayerSet(player)) ScoreLists(player, side);
        for (int side : m_enemies - PlayerSet(player)) ScoreLists(side, side);
    }

    bool hasRegions = false;
    std::vector<AIPointLink> near, far;
    RegionCoverage coverage{Unlimited, Unlimited, 0};

  private:
    void ScoreLists(int first, int second) {
        static const std::vector<int> Land{PlacementMissileSilo,  PlacementRadar,         PlacementOverHorizonRadar,
                                           PlacementAirbase,      PlacementMobileMissile, PlacementShore,
                                           PlacementBorderDefence};
        static const std::vector<int> Sea{PlacementNavalBase, PlacementCarrierAttack}, Harbours{PlacementNavalBase};
        for (int category : m_query.land ? Land : m_query.neutral ? Harbours : Sea)
            for (AIPoint* point : AIPlayerPointTable.List(first, second, category))
                if (point->Side1 < MaxRegions && m_included[point->Side1]) ScorePoint(*point, first);
    }

    bool IsFar(const AIPoint& point, int side) const {
        constexpr float Slack = 1.25f;
        // Within the target the distance to the centre doesn't matter. Elsewhere a reach of 400 km
        // allows up to 500 km.
        if (point.Side1 != m_target.Index &&
            m_target.Centre.DistanceKmToMapCoords(point.X, point.Y) > Slack * m_query.reachKm)
            return true;
        return m_query.farFromBorder && m_query.land && CurrentMap->IsNonAlliedRegionAt(point.X, point.Y, side);
    }

    float GetAngleToStrangers(const AIPoint& point) const {
        float nearest = 2 * Pi;
        if (const Region* home = GetRegionByIndex(point.Side1))
            for (const RegionLink& link : home->Links)
                if (!m_friends.Has(link.Region->Owner))
                    nearest = std::min(nearest, link.Region->Centre.DistanceToMapCoords(point.X, point.Y));
        return nearest;
    }

    void ScorePoint(AIPoint& point, int side) {
        const GlobePoint position = point.Position();
        float closeness = 0, nearest = Unlimited, farthest = 0, reached = 0;
        for (const City* city : m_target.Cities) {
            const float km = GetGlobeDistanceInRangeUnits(city->Position, position);
            // Weighs the points in `far`, so that nearer ones are favoured even out of reach: with
            // a reach of 500, a city at 1001 adds 0.5.
            closeness += (m_query.reachKm + 1) / (km + 1);
            nearest = std::min(nearest, km);
            farthest = std::max(farthest, km);
            reached += km < m_query.reachKm;
        }
        if (IsFar(point, side)) return far.push_back({&point, closeness});
        coverage = {std::min(coverage.nearestCity, nearest), std::min(coverage.leastToCoverAll, farthest),
                    std::max(coverage.mostToCoverAll, farthest)};
        if (m_query.fullCover && reached == 0) return far.push_back({&point, closeness});

        // The 0.01 keeps a point drawable that reaches no city. Three cities in reach give 9.01.
        // With fullCover, four out of four give 400.01, but three out of four only 3.01.
        float score = 0.01f + reached * (!m_query.fullCover ? reached : farthest < m_query.reachKm ? 100 : 1);
        if (m_query.farFromBorder) score *= GetAngleToStrangers(point) * GetAngleToStrangers(point);
        near.push_back({&point, score});
    }

    const RegionPointQuery& m_query;
    const Region& m_target;
    PlayerSet m_enemies, m_friends;
    RegionFlags m_included{};
};

AIPoint* Draw(const std::vector<AIPointLink>& points) {
    std::vector<double> weights;
    for (const AIPointLink& link : points) weights.push_back(link.Weight);
    return points.empty() ? nullptr : points[DrawByWeight(weights)].Target;
}

}  // namespace

AIPoint* PickPointForRegion(const RegionPointQuery& query) {
    const Region* target = GetRegionByIndex(query.region);
    if (!target) return nullptr;
    RegionPointScores scores(query, *target);
    // A sea query without `neutral` takes in every neighbour, safe or not.
    for (const RegionLink& link : target->Links)
        if (!(query.land || query.neutral) || scores.IsSafe(*link.Region)) scores.Include(*link.Region);
    if (query.extraRegion) scores.Include(*query.extraRegion);
    // The target serves if asked for, or if neither a neighbour nor the extra region was marked.
    if ((query.includeRegion || !scores.hasRegions) && (!query.neutral || scores.IsSafe(*target)))
        scores.Include(*target);
    if (!scores.hasRegions) return nullptr;
    scores.Score();
    // A far point is drawn only when there is no near one.
    return Draw(scores.near.empty() ? scores.far : scores.near);
}

RegionCoverage MeasureRegionCoverage(int player, int region, bool land) {
    const Region* target = GetRegionByIndex(region);
    if (!target) return {};
    // With unlimited reach the distance to the centre isn't meant to rule out any point, so all
    // can count in the coverage.
    const RegionPointQuery query{
        .player = player, .region = region, .reachKm = Unlimited, .land = land, .neutral = true};
    RegionPointScores scores(query, *target);
    for (const RegionLink& link : target->Links)
        if (scores.IsSafe(*link.Region)) scores.Include(*link.Region);
    if (!scores.hasRegions && scores.IsSafe(*target)) scores.Include(*target);
    if (!scores.hasRegions) return {};
    scores.Score();
    // If the marked regions hold no suitable point, the two minima are still Unlimited and the
    // maximum is 0.
    return scores.coverage;
}

/*
 * Picks one place for a computer player out of the point lists in AIPlayerPointTable. The
 * collecting functions gather points by side, category and reach, and PickAIPoint hands them to an
 * AIPointChooser, which draws and tests until a point passes. A PointChecks object reads the
 * occupying units and the plans once, when it is built, so it serves one choice and isn't kept.
 * The searches for near points go their own way, by weights that fall with distance or by the
 * length of a route. The points handed out still belong to the table; FindNearestNavalBase takes
 * the AI gate itself, the other functions leave that to their callers.
 */
#include "ai/map/point_choice.h"

#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "nav/path_search.h"
#include "seams/places.h"
#include "state/gate.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/route.h"
#include "state/world_state.h"
#include "units/placement.h"
#include "units/unit_queries.h"

namespace {

constexpr size_t MostCandidates = 100;

// These lie on a side's own coast, whoever asks.
bool IsFiledByOwner(int category) {
    return category == PlacementNavalBase || category == PlacementShore || category == PlacementMarinesLanding;
}

// With PlacementAny the list runs through the categories from 0 up and the extras are dropped,
// being in it already. Otherwise the extras follow unchecked, so one that repeats the main
// category lists its points twice and doubles their chance in an even draw.
std::vector<int32_t> CategoriesOf(int category, std::span<const int32_t> extra) {
    std::vector<int32_t> categories(category == PlacementAny ? AIPointCategoryCount : 1);
    std::iota(categories.begin(), categories.end(), category == PlacementAny ? 0 : category);
    if (category != PlacementAny) categories.insert(categories.end(), extra.begin(), extra.end());
    return categories;
}

template <class Take>
void ForEachPoint(const AIPointQuery& query, int side, Take&& take) {
    for (int32_t category : CategoriesOf(query.category, query.extraCategories)) {
        // Extras are looked up by the rule of the main category, not by their own: when a shore is
        // asked for, an extra radar is also read from the side's own list. With PlacementAny each
        // category follows its own rule.
        bool ownersOwn = query.perOwner || IsFiledByOwner(query.category == PlacementAny ? category : query.category);
        for (AIPoint* point : AIPlayerPointTable.List(ownersOwn ? side : query.player, side, category))
            if (point->ReachDistance <= query.maxReach) take(point);
    }
}

void Thin(AIPointList& points) {
    if (points.size() <= MostCandidates) return;
    // A partial shuffle: place i receives a random one of the points from i on, so the first 100
    // places end as an even sample without repeated places. Of 250 points, place 0 draws among 250
    // and place 99 among 151.
    for (size_t i = 0; i < MostCandidates; i++)
        std::swap(points[i], points[i + RandomBelow(static_cast<int>(points.size() - i))]);
    points.resize(MostCandidates);
}

AIPoint* TakeAt(AIPointList& points, size_t index) {
    AIPoint* point = points[index];
    points.erase(points.begin() + static_cast<ptrdiff_t>(index));
    return point;
}

std::vector<const AIPoint*> CollectPlanPoints(int player, int kinds) {
    std::vector<const AIPoint*> points;
    if (const AIStrategy* strategy = GetStrategy(player))
        for (const auto& plan : strategy->Plans) {
            if (kinds & SpreadFromTargets) points.push_back(plan->Target);
            if (kinds & SpreadFromWaits) points.push_back(plan->Wait);
            if (kinds & SpreadFromDeployments) points.push_back(plan->Deployment);
        }
    // A plan may lack any of the three, and the chooser calls Position() on what it gets, so nulls
    // have to go.
    std::erase(points, nullptr);
    return points;
}

// What may speak against a point.
class PointChecks {
  public:
    explicit PointChecks(int player) : m_player(player) {
        CollectOccupyingUnits(player, player, m_allied, m_foreign);
        // The plans belong to those who think in the reference world.
        if (!InHeadWorld())
            m_planPoints = CollectPlanPoints(player, SpreadFromTargets | SpreadFromWaits | SpreadFromDeployments);
    }
    // Without foreign units nobody can hold the place, which saves the query for each point.
    bool IsFree(const AIPoint& point) const {
        return m_foreign.empty() || !GetDominantSideAt(point.Position(), m_allied, m_foreign, true);
    }
    // It is the point itself that counts, not its coordinates. In the head world the list stays
    // empty, so nothing is planned there.
    bool IsPlanned(const AIPoint& point) const { return IsListed(m_planPoints, &point); }
    bool IsClear(const AIPoint& point) const { return IsAIPointClearOfOwnUnits(point.X, point.Y, m_player, nullptr); }
    // IsFree is required either way; `full` adds the tests against the player's own plans and
    // units.
    bool Passes(const AIPoint& point, bool full) const {
        return (!full || (!IsPlanned(point) && IsClear(point))) && IsFree(point);
    }

  private:
    int m_player;
    std::vector<Unit*> m_allied, m_foreign;
    std::vector<const AIPoint*> m_planPoints;
};

// One chooser serves several draws for the same query, so that they share the checks and the
// references. It copies what it needs, so neither the query nor the reference list has to outlive
// the constructor.
class AIPointChooser {
  public:
    AIPointChooser(const AIPointQuery& query, const std::vector<GlobePoint>* references)
        : m_checks(query.player), m_spreads(query.spread) {
        // A list that is passed in replaces the plans' points even when it is empty; Draw then
        // goes by score or by chance. Without a spread bit the references play no part.
        if (references) m_references = *references;
        if (!references && m_spreads)
            for (const AIPoint* point : CollectPlanPoints(query.player, query.spread))
                m_references.push_back(point->Position());
    }

    // Points that fail leave the list.
    AIPoint* Draw(AIPointList& points, bool weighted, bool fullCheck) const {
        // Taken before any point is dropped, so that the weights of the rest don't shift as
        // failures leave the list.
        const float poorest = points.empty() ? 0 : std::ranges::min(points, {}, &AIPoint::Score)->Score;
        // Each round either returns or shortens the list by one, so the loop ends even if no point
        // passes. Spread comes before weight: with references at hand the scores are ignored.
        while (!points.empty()) {
            size_t index = m_spreads && !m_references.empty() ? FindFarthest(points)
                           : weighted                         ? DrawByScore(points, poorest)
                                                              : RandomBelow(static_cast<int>(points.size()));
            // With spread, points that lie exactly on a reference are refused, not drawn in
            // another way.
            if (index == points.size()) return nullptr;
            if (m_checks.Passes(*points[index], fullCheck)) return points[index];
            TakeAt(points, index);
        }
        return nullptr;
    }

  private:
    // The end of the list when all lie on a reference.
    size_t FindFarthest(const AIPointList& points) const {
        // For each point the distance to its nearest reference counts, and the greatest of these
        // wins: of 0.1, 0.4 and 0.3 the second is chosen. Starting from 0 and skipping on `<=`
        // leaves out points on a reference and gives ties to the earlier one.
        size_t farthest = points.size();
        float greatest = 0;
        for (size_t i = 0; i < points.size(); i++) {
            const GlobePoint position = points[i]->Position();
            float nearest = Unlimited;
            for (const GlobePoint& reference : m_references)
                nearest = std::min(nearest, reference.DistanceTo(position));
            if (nearest <= greatest) continue;
            greatest = nearest;
            farthest = i;
        }
        return farthest;
    }
    // What counts is how far a point stands out from the poorest.
    static size_t DrawByScore(const AIPointList& points, float poorest) {
        std::vector<double> weights;
        // Scores of 1, 2 and 5 give 0.01, 1.01 and 4.01, so the poorest keeps a slight chance and
        // equal positive scores share evenly. Subtracting the whole minimum would leave nothing
        // but zeros in a list of equals.
        for (const AIPoint* point : points) weights.push_back(point->Score - 0.99f * poorest);
        return DrawByWeight(weights);
    }

    PointChecks m_checks;
    bool m_spreads;
    std::vector<GlobePoint> m_references;
};

// With the full check a crowded point is still better than none.
AIPoint* PickAIPoint(AIPointList candidates, AIPointList preferred, const AIPointQuery& query,
                     const std::vector<GlobePoint>* references) {
    if (candidates.empty() && preferred.empty()) return nullptr;
    // Without other candidates the preferred points get a second round with the lax check. If
    // there are others, the preferred ones are tried once and then given up.
    if (candidates.empty()) candidates = preferred;
    // Only the candidates are cut down, so with spread the farthest is sought among at most 100 of
    // them.
    Thin(candidates);
    const AIPointChooser chooser(query, references);
    if (AIPoint* best = chooser.Draw(preferred, true, query.fullCheck)) return best;
    // The lax draw removes only points that aren't free. Those would fail the full check as well,
    // so the second draw misses nothing, and the tolerable point is still in the list for it.
    AIPoint* tolerable = chooser.Draw(candidates, false, false);
    AIPoint* good = query.fullCheck ? chooser.Draw(candidates, false, true) : nullptr;
    return good ? good : tolerable;
}

// What was asked for a moment ago counts: several are sent with one click.
bool IsDestinationOfAny(std::span<Unit* const> units, const AIPoint& point) {
    // A goto order in any of the unit's lists goes before its current destination. The unit's
    // position is filled in first, so that `destination` holds a real place before GetDestination
    // is asked.
    return std::ranges::any_of(units, [&](const Unit* unit) {
        GlobePoint destination = unit->Position;
        if (const UnitOrder* move = FindOrderOfKindAnyList(*unit, otGoto))
            destination = move->point;
        else
            GetDestination(*unit, destination);
        return destination.DistanceKmToMapCoords(point.X, point.Y) < CurrentMap->MIN_POSITIONING_DISTANCE;
    });
}

bool IsRegionIndex(int region) { return region >= 0 && region < MaxRegions; }

// Those whose places serve as well, the best first.
std::vector<int> ListFallbackCategories(int category) {
    constexpr int Silo = PlacementMissileSilo, Airbase = PlacementAirbase, Radar = PlacementRadar,
                  FarRadar = PlacementOverHorizonRadar, Shore = PlacementShore, Mobile = PlacementMobileMissile,
                  Object = PlacementObjectDefence, Town = PlacementCityDefence;
    // The order is a ranking, since the caller stops at the first category that yields a point.
    // The relation isn't mutual: a town falls back on a silo, but a silo not on a town. A category
    // without a case has no substitute.
    switch (category) {
        case Silo:
            return {Airbase, Radar, FarRadar, Shore, Mobile, Object};
        case Town:
            return {Silo, Airbase, Radar, Shore};
        case Radar:
            return {FarRadar, Airbase, Silo, Shore, Mobile, Object};
        case FarRadar:
            return {Radar, Silo, Airbase, Shore, Mobile, Object};
        case Airbase:
            return {Silo, Radar, FarRadar, Shore, Mobile, Object};
        case Mobile:
            return {Airbase, Radar, FarRadar, Shore, Silo, Object};
        case Object:
            return {Airbase, Radar, FarRadar, Shore, Mobile, Silo};
        case Shore:
            return {PlacementMarinesLanding, Radar};
        case PlacementCityControl:
            return {Town};
        case PlacementBorderDefence:
            return {Radar, Town, Shore, Object};
        case PlacementMarinesLanding:
            return {Shore};
        case PlacementAirborneTroopsLanding:
            return {Town, Object, Airbase, Silo, Mobile, FarRadar};
        case PlacementTroopsTraining:
            return {PlacementIndustry, Town, Silo, Airbase, FarRadar};
        case PlacementIndustry:
            return {PlacementTroopsTraining, Silo, Airbase, FarRadar};
        default:
            return {};
    }
}

}  // namespace

// The points of all the sides go into one list, so in an even draw a side with more points is
// chosen more often. None are passed on as preferred, so scores have no influence here.
AIPoint* CollectAIPoints(const AIPointQuery& query, PlayerSet sides, const std::vector<GlobePoint>* references,
                         const RegionFlags* regions) {
    AIPointList candidates;
    for (int side : sides)
        ForEachPoint(query, side, [&](AIPoint* point) {
            // The range test has to come before the look-up: Side1 is a bare 16-bit number, and
            // one from MaxRegions up would read past the flags.
            if (!regions || (IsRegionIndex(point->Side1) && (*regions)[point->Side1])) candidates.push_back(point);
        });
    return PickAIPoint(std::move(candidates), {}, query, references);
}

AIPoint* CollectAIPointsWithFallback(const AIPointQuery& query, PlayerSet sides) {
    // The asked-for category itself isn't tried here, so a caller who wants it asks
    // CollectAIPoints first. The rest of the query, extras included, is used again for each
    // substitute, while the filing rule follows the substitute: a shore is read from the side's
    // own list.
    AIPointQuery standIn = query;
    for (int category : ListFallbackCategories(query.category)) {
        standIn.category = category;
        // A crowded point of an earlier category beats a clear one of a later category, as
        // PickAIPoint treats the full check as a preference.
        if (AIPoint* point = CollectAIPoints(standIn, sides)) return point;
    }
    return nullptr;
}

AIPoint* CollectAIPointsInRegion(const AIPointQuery& query, int region, bool preferHeavy) {
    if (!IsRegionIndex(region)) return nullptr;
    AIPointList candidates, preferred;
    // Points are filed by owner, not by region, so the owner's lists are read and narrowed down by
    // Side1. A score of exactly 1 isn't heavy yet.
    ForEachPoint(query, CurrentMap->RegionOwnerTable[region], [&](AIPoint* point) {
        if (point->Side1 == region) (preferHeavy && point->Score > 1 ? preferred : candidates).push_back(point);
    });
    return PickAIPoint(std::move(candidates), std::move(preferred), query, nullptr);
}

AIPoint* PickAIPointNear(int player, int category, int32_t maxReach, bool checkClear, const AIPoint& reference,
                         bool avoidPlanPoints) {
    constexpr float PerRadian = 1000, WhenPlanned = 10000;
    // The key tells which pair of sides the reference is filed under, and candidates are sought
    // under the same pair. With PlacementAny, shores and marine landings are read from the second
    // side's own lists instead.
    const AIListId list = GetAIListOfKey(reference.Key);
    const GlobePoint centre = reference.Position();
    const PointChecks checks(player);
    AIPointList points;
    std::vector<double> weights;
    for (int32_t kind : CategoriesOf(category, {})) {
        bool onTheirCoast = category == PlacementAny && (kind == PlacementShore || kind == PlacementMarinesLanding);
        for (AIPoint* point : AIPlayerPointTable.List(onTheirCoast ? list.second : list.first, list.second, kind)) {
            if (point == &reference || point->ReachDistance > maxReach) continue;
            points.push_back(point);
            weights.push_back(PerRadian * centre.DistanceToMapCoords(point->X, point->Y) +
                              (avoidPlanPoints && checks.IsPlanned(*point) ? WhenPlanned : 0));
        }
    }
    const double farthest = weights.empty() ? 0 : std::ranges::max(weights);
    // Turns distance into attraction: 0.1, 0.2 and 0.4 radians were weighted 100, 200 and 400 and
    // now become 90000, 40000 and 0. The farthest, and so also a lone candidate, ends at 0, which
    // the loop below counts as spent.
    for (double& weight : weights) weight = (farthest - weight) * (farthest - weight);
    while (std::ranges::any_of(weights, [](double weight) { return weight > 0; })) {
        const size_t drawn = DrawByWeight(weights);
        const AIPoint& point = *points[drawn];
        if (!checks.IsPlanned(point) && (!checkClear || checks.IsClear(point)) && checks.IsFree(point))
            return points[drawn];
        // Set to zero and not erased, so that weights and points keep the same indices. When no
        // weight above 0 is left, the search gives up.
        weights[drawn] = 0;
    }
    return nullptr;
}

AIPoint* PickLinkedAIPoint(int player, const AIPoint& point, int category, bool checkClear, bool ownSideOnly) {
    AIPointList linked;
    // Links lead to points of the map. InPlayersLists turns each into the one that stands in a
    // player's list, and links without such a point are passed over.
    for (const AIPointLink& link : point.Links)
        if (AIPoint* target = link.Target->InPlayersLists();
            target && link.Category == category && (!ownSideOnly || CurrentMap->RegionOwnerTable[link.Side] == player))
            linked.push_back(target);
    // Here the full check is binding, unlike in PickAIPoint: with `checkClear` the result is null
    // if each linked point is planned, crowded or occupied.
    return linked.empty() ? nullptr : AIPointChooser({.player = player}, nullptr).Draw(linked, false, checkClear);
}

bool IsAIPointClearOfOwnUnits(float mapX, float mapY, int player, const Unit* ignored) {
    return IsClearOfOwnUnits(mapX, mapY, player, ignored);
}

std::vector<AIPointLink> SortAIPointsByDistance(std::span<AIPoint* const> points, const GlobePoint& reference) {
    std::vector<AIPointLink> sorted;
    for (AIPoint* point : points) sorted.push_back({point, reference.DistanceToMapCoords(point->X, point->Y)});
    // Stable, so that equally distant points keep the order they came in.
    std::ranges::stable_sort(sorted, {}, &AIPointLink::Weight);
    return sorted;
}

AIPoint* FindNearestReachableAIPoint(int player, int category, const Unit& unit, std::span<Unit* const> others) {
    const PointChecks checks(player);
    AIPoint* nearest = nullptr;
    float shortest = Unlimited;
    for (const AIPointLink& link :
         SortAIPointsByDistance(AIPlayerPointTable.List(player, player, category), unit.Position)) {
        // A route is no shorter than the direct distance, so once that reaches the best route no
        // later point can win. With direct distances of 0.10, 0.15 and 0.30 and routes of 0.25 and
        // 0.20 to the first two, the third needs no search. This relies on the ascending order and
        // on route.total having the same measure as Weight.
        if (link.Weight >= shortest) break;
        // Tested before the path search, so that no route is worked out to a point that can't be
        // used.
        if (IsDestinationOfAny(others, *link.Target) || !checks.IsFree(*link.Target)) continue;
        Route route;
        if (!FindPathForUnit(route, *CurrentMap, unit.Position, link.Target->Position(), &unit, true, false)) continue;
        if (route.total >= shortest) continue;
        shortest = route.total;
        nearest = link.Target;
    }
    return nearest;
}

bool FindNearestNavalBase(const Unit& ship, const std::vector<Unit*>& others, Vec2& place) {
    // Taken before the first look at the lists, which may be made anew outside the gate. Only
    // coordinates are handed out, not the point.
    const AwaitedAIGate gate;  // people's ships ask too
    const AIPoint* base = FindNearestReachableAIPoint(ship.Owner, PlacementNavalBase, ship, others);
    if (!base) base = FindNearestReachableAIPoint(ship.Owner, PlacementNavalBase, ship);  // full, but there is no other
    // `place` stays untouched when both searches fail.
    if (base) place = {base->X, base->Y};
    return base;
}

/*
 * Builds the mission record of a region: its weight, its opponent, and which forces of both sides
 * are there, away or near. EvaluateRegionMission fills in the basics first, because the two
 * censuses read the region and the opponent from the record, and then walks the strategy's unit
 * trees once. The player's trees go to one SideCensus and those of considered enemies to the
 * other, which descends into the cargo and files units under main force, support types and
 * threatened cities. The first opponent suggested is kept, so the order of the suggestions is
 * their order of preference.
 */
#include "ai/missions/sides.h"

#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/geometry/near_places.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "units/unit_queries.h"

namespace {

// Sorts units into the lists of one side of a mission.
class SideCensus {
  public:
    SideCensus(AIRegionMission& mission, MissionSide& side)
        : m_mission(mission), m_region(*mission.Region), m_side(side), m_own(&side == &mission.OwnSide) {
        // One entry for each city, in the order of the region's Cities, so that an index into one
        // list fits the other.
        side.CityThreats.resize(m_region.Cities.size());
    }

    // True when the unit, or one that it carries, has to be reckoned with.
    bool EvaluateUnitTreeNode(const UnitTreeNode& node) {
        if (node.RegionAt == &m_region && Holds(AISupport.mainForceProducers, node.Unit->Type)) m_side.ProducerCount++;
        // Bit 0 of the capabilities stands for the main force; ListSupport masks it out and deals
        // with the higher bits.
        const bool mainForce = node.SupportCaps & 1;
        // A plan under forced redeployment counts only for its destination, as a nearby unit.
        // Returning here skips the children and the other lists, so its strength is not credited
        // to the region it is about to leave.
        if (node.Plan && node.Plan->ForceRedeploymentForAttack != -1) {
            CollectPlan(node.Plan);
            const bool comesHere = mainForce && node.Plan->ForceRedeploymentForAttack == m_region.Index;
            if (comesHere) m_side.NearbyUnits.push_back(node.Unit);
            return comesHere;
        }

        bool listed = mainForce && ListMainForce(node);
        if (mainForce) ThreatenCities(node);
        listed |= ListSupport(node, listed);
        bool counts = listed || (mainForce && IsMobile(*node.Unit->Type));
        // The `|=` matters: with a short-circuiting `||` the children would no longer be visited
        // once something counted.
        for (const UnitTreeNode& child : node.Children) counts |= EvaluateUnitTreeNode(child);
        // Runs after the children, so that its duplicate check sees those they have already put
        // among the nearby units.
        counts |= ListAirborneForces(node);
        if (listed) CollectPlan(node.Plan);
        return counts;
    }

  private:
    float KmToNearestCity(const Unit& unit) const {
        const City* city = m_region.FindNearestCity(GetTopCarrier(unit).Position);
        return city ? DistanceKmToLocation(unit, city->Position) : NoEstimate;
    }

    bool IsNearACity(const Unit& unit, float rangeKm) const {
        const Vec3& place = GetTopCarrier(unit).Position.vector;
        return std::ranges::any_of(m_region.Cities, [&](const City* entry) {
            const GlobePoint& city = entry->Position;
            return MayBeWithinKm(place, city.vector, rangeKm) && DistanceKmToLocation(unit, city) < rangeKm;
        });
    }

    // Inside the region the plan's region decides, and without one the home region: a unit here
    // whose plan is for another region is in transit. Outside, immobile units are dropped, and
    // HomeRegion is tested before the neighbours, so a unit of this region that stands next door
    // is away, not nearby.
    std::vector<Unit*>* ChooseMainForceList(const UnitTreeNode& node) const {
        if (node.RegionAt == &m_region) {
            const bool assigned = node.Plan && node.Plan->Region != -1;
            const bool belongs = assigned ? node.Plan->Region == m_region.Index : node.PlainHomeRegion == &m_region;
            return belongs ? &m_side.TypeUnits[MainForce] : &m_side.TransitUnits;
        }
        if (!IsMobile(*node.Unit->Type)) return nullptr;
        if (node.HomeRegion == &m_region) return &m_side.AwayUnits;
        if (IsNeighbour(m_region, node.CarrierRegion)) return &m_side.NearbyUnits;
        return node.PlainHomeRegion == &m_region ? &m_side.AwayUnits : nullptr;
    }

    bool ListMainForce(const UnitTreeNode& node) {
        std::vector<Unit*>* list = ChooseMainForceList(node);
        if (list) list->push_back(node.Unit);
        return list;
    }

    // The opponent's mobile forces also count where they are going, or for a city that they can soon reach.
    void ThreatenCities(const UnitTreeNode& node) {
        Unit& unit = *node.Unit;
        const float radius = unit.Type->OccupationRadius;
        // Reads the mission's opponent, which is why one is looked for on the map before the trees
        // are walked.
        const bool mayCome = IsMobile(*unit.Type) && IsAlliedWith(unit.Owner, m_mission.Opponent);
        auto threaten = [&](CityThreat& threat) {
            threat.Strength += unit.power;
            threat.Units.push_back(&unit);
        };
        const bool headsHere = mayCome && node.RegionAt == &m_region;
        const Vec3& place = GetTopCarrier(unit).Position.vector;
        bool atACity = false;
        CityThreat* fallback = nullptr;
        for (size_t i = 0; i < m_region.Cities.size(); i++) {
            const City& city = *m_region.Cities[i];
            // Twice the radius is the farthest that matters below. Units heading here skip this
            // test, as their destination may be near a city that they are still far from.
            if (!headsHere && !MayBeWithinKm(place, city.Position.vector, 2 * radius)) continue;
            float km = DistanceKmToLocation(unit, city.Position);
            if (headsHere) km = std::min(km, city.GetRangeDistanceTo(node.Destination));
            // The full power goes to every city within the radius, so strengths must not be summed
            // over cities.
            if (km < radius) {
                threaten(m_side.CityThreats[i]);
                atACity = true;
            } else if (mayCome && km < 2 * radius) {
                // At radius 50, a city at 80 km is threatened only if none is closer than 50. Of
                // several such cities just one is charged, the last in the list.
                fallback = &m_side.CityThreats[i];
            }
        }
        if (fallback && !atACity) threaten(*fallback);
    }

    // Support based here always serves, as does support without a home that stands here. Support
    // based in another region must be at its home and have a city of this region in range, so it
    // does not count while it is under way.
    bool IsInReach(const UnitTreeNode& node, float rangeKm) const {
        const Region* home = node.PlainHomeRegion;
        if (home ? home == &m_region : node.RegionAt == &m_region) return true;
        return (!home || node.RegionAt == home) && IsNearACity(*node.Unit, rangeKm);
    }

    bool ListSupport(const UnitTreeNode& node, bool listedAlready) {
        const uint32_t caps = node.SupportCaps & ~1u;
        if (!caps) return false;
        const Unit& unit = *node.Unit;
        const SupportRoleMasks& masks = AISupport.masks;
        // Collects the capabilities that really serve this region; each of the three ranges can
        // only grant those in its own mask.
        uint32_t served = 0;
        for (auto [types, range] : {std::pair{masks.Plain, node.SurfaceRange},
                                    {masks.AntiAir, node.AntiAirRange},
                                    {masks.AntiMissile, node.AntiMissileRange}})
            if ((caps & types) && IsInReach(node, range)) served |= caps & types;
        const bool planCounts = node.Plan && (served || listedAlready);
        // The looser rule by territory is for units whose plan, if any, has not yet counted here.
        // A satellite holds no territory, so it takes the other branch and needs the region's
        // centre within radar range.
        if (!planCounts && (caps & masks.SimpleOnTerritory)) {
            if (node.RegionAt == &m_region && unit.Type->UnitClass != SatelliteClass)
                served |= caps & masks.SimpleOnTerritory;
            else if (DistanceKmToLocation(unit, m_region.Centre) <= node.RadarRange)
                served |= caps & masks.CheckRadar;
        }
        if ((caps & masks.CityInOccupationRange) && IsNearACity(unit, unit.Type->OccupationRadius))
            served |= caps & masks.CityInOccupationRange;

        // Bit n files the unit in TypeUnits[n], so one unit may stand in several lists.
        for (int type = AuxForce; type < SupportTypeCount(); type++)
            if (served >> type & 1) m_side.TypeUnits[type].push_back(node.Unit);
        return served;
    }

    // Troops in the air that are about to be set down next door.
    bool ListAirborneForces(const UnitTreeNode& node) {
        if (!IsFlyingClass(node.Unit->Type->UnitClass) || !IsNeighbour(m_region, node.OrderRegion)) return false;
        const float km = KmToNearestCity(*node.Unit);
        return km < node.CombatRadius && AddHostedNodesInReach(node, km);
    }

    // Descends to the first mobile main force unit on each branch and lists that one, not its
    // cargo. A child that cannot cover the distance is dropped with all it carries: at 30 km, a
    // combat radius of 25 is too short.
    bool AddHostedNodesInReach(const UnitTreeNode& node, float km) {
        if ((node.SupportCaps & 1) && IsMobile(*node.Unit->Type)) {
            if (!Holds(m_side.NearbyUnits, node.Unit)) m_side.NearbyUnits.push_back(node.Unit);
            CollectPlan(node.Plan);
            return true;
        }
        bool any = false;
        for (const UnitTreeNode& child : node.Children)
            any |= child.CombatRadius > km && AddHostedNodesInReach(child, km);
        return any;
    }

    // With those that carry it.
    void CollectPlan(AIPlan* plan) {
        // Does nothing for the enemy side. Stopping at a plan already collected is enough, as the
        // plans that carry it were added along with it.
        for (; m_own && plan && m_collected.insert(plan).second; plan = GetCarrierPlan(*plan))
            m_mission.PresentPlans.push_back(plan);
    }

    AIRegionMission& m_mission;
    const Region& m_region;
    MissionSide& m_side;
    const bool m_own;
    PlanSet m_collected;
};

float WeighRegion(const Region& region, int player) {
    auto isHuman = [](const RegionLink& link) {
        return link.Region->IsOwned() && PlayerTable[link.Region->Owner].Active && !PlayerTable[link.Region->Owner].AI;
    };
    // An AI's own region that borders a human player's weighs half as much again: a share of 0.04
    // becomes 0.06.
    const bool facesHuman =
        PlayerTable[player].AI && region.Owner == player && std::ranges::any_of(region.Links, isHuman);
    return region.GdpShare * (facesHuman ? 1.5f : 1);
}

// The region's owner or a neighbour; -1 when none of them is considered.
int FindOpponentOnTheMap(const AIMissionSet& set, const Region& region) {
    if ((set.TargetMask | set.SecondaryMask).Has(region.Owner)) return region.Owner;
    // A target found at any link comes before a secondary opponent, even one at an earlier link.
    for (PlayerSet players : {set.TargetMask, set.SecondaryMask})
        for (const RegionLink& link : region.Links)
            if (players.Has(link.Region->Owner)) return link.Region->Owner;
    return -1;
}

}  // namespace

std::unique_ptr<AIRegionMission> EvaluateRegionMission(const AIMissionSet& set, const AIStrategy& strategy,
                                                       Region& region, bool reachable) {
    const int player = strategy.player;
    auto mission = std::make_unique<AIRegionMission>();
    mission->StrategyDef = strategy.definition;
    mission->Region = &region;
    mission->Reachable = reachable;
    mission->Coastal = !region.CoastalWaterAreas.empty();
    mission->Isolated = mission->Coastal && !reachable;
    mission->Weight = WeighRegion(region, player);
    mission->KeepRatio = 1;
    // The player's own number means that no opponent has been found yet, and it stays if none of
    // the suggestions gives one.
    int32_t& opponent = mission->Opponent = player;
    auto suggestOpponent = [&](int other) {
        if (opponent == player && other != -1) opponent = other;
    };
    suggestOpponent(FindOpponentOnTheMap(set, region));

    const PlayerSet considered = set.TargetMask | set.SecondaryMask;
    // When the region's owner is considered, only that owner's units make up the enemy side;
    // otherwise those of all considered players do.
    const PlayerSet enemies = considered.Has(region.Owner) ? PlayerSet(region.Owner) : considered;
    // On easy, enemy units count only if the player sees them.
    const bool seesAll = GetGameDifficulty() > EasyDifficulty;
    SideCensus own(*mission, mission->OwnSide), enemy(*mission, mission->EnemySide);
    for (const UnitTreeNode& tree : strategy.UnitTrees) {
        const Unit& unit = *tree.Unit;
        if (!IsAlive(unit)) continue;
        if (unit.Owner == player)
            own.EvaluateUnitTreeNode(tree);
        else if (enemies.Has(unit.Owner) && (seesAll || IsSeenBy(player, unit)) && enemy.EvaluateUnitTreeNode(tree))
            suggestOpponent(unit.Owner);
    }
    // The masks come last, for when neither the map nor a unit that counts has given an opponent.
    suggestOpponent(FirstPlayerOfMask(set.TargetMask));
    suggestOpponent(FirstPlayerOfMask(set.SecondaryMask));
    return mission;
}

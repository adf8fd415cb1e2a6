/*
 * Chooses the point where a requested unit is to stand for a mission. The strategy's group entry
 * first adjusts the placement, then a place is looked for in a fixed order: the leader, a unit to
 * follow, an asset to guard, a suitable AI point, and last a city. Ground forces may be stopped on
 * the way, at a crossing into the region or at a coast where they embark. Early steps set
 * m_atBorder and m_outside, which the last one reads, so the order of the calls matters. An empty
 * result means that there is no place for the unit now.
 */
#include "ai/missions/points.h"

#include "ai/groups/defence.h"
#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/missions/regions.h"
#include "ai/plans/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/random.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/placement.h"
#include "units/unit_queries.h"
#include "world/access.h"
#include "world/landing.h"

namespace {

using Place = std::optional<MissionPoint>;

template <class T>
const T& PickAny(const std::vector<T>& list) {
    // The list must not be empty.
    return list[RandomBelow(static_cast<int>(list.size()))];
}

class MissionPointChoice {
  public:
    // The plan must have a strategy and a composition, and the request a wanted type. The
    // placement is a copy that the group entry may change; the alternatives are only a view of the
    // composition's list.
    MissionPointChoice(MemberRequest& request, AIRegionMission& mission, const AIPlan& plan)
        : m_request(request),
          m_mission(mission),
          m_plan(plan),
          m_strategy(*plan.Strategy),
          m_region(*mission.Region),
          m_type(*request.WantedType),
          m_placement(plan.Composition->PlacementType),
          m_alternatives(plan.Composition->AlternativePlacement) {}

    Place Run(int supportType) {
        if (!ApplyGroupEntry()) return {};
        Place place = FindPlace(supportType);
        if (!place) return {};
        // Set as soon as a place is found, even if the unit turns out below not to be allowed
        // there.
        if (m_plan.Composition->CanOccupy) m_mission.Dirty = true;
        if (m_type.UnitClass == SatelliteClass)
            ChooseSatelliteOrbit(m_strategy, m_region.Index, m_type, place->point, place->orbitNormal,
                                 place->point.height);
        if (m_type.UnitClass != GroundClass) return place;
        place = FindPlaceOnLand(*place);
        // The test applies to the final point, so a place at the border or port can fail it too.
        return place && MaySendTo(place->point, m_plan.Player, m_type) ? place : Place();
    }

  private:
    Place FindPlaceOnLand(Place place) {
        // New troops start at home, and drive from there.
        const bool isNew = !m_request.Candidate && !m_request.Producer;
        // If a new unit couldn't have been placed at the goal, it is to gather on the outer side
        // of the border.
        if (isNew && !MayHaveBeenPlacedAt(m_type, place->point, m_plan.Player)) m_atBorder = m_outside = true;
        // Even without a border order, a place near a needy city isn't approached directly.
        if (!m_atBorder && !IsPointNearNeedyCity(m_mission, place->point, &m_type)) return place;

        place = m_mission.StagingMission ? FindEmbarkation(place->point) : FindBorder(place->point);
        if (place) place->point = PlacePointNear(m_plan, m_type, place->point, place->region);
        return place;
    }

    // ---- What the strategy says about the group ----

    bool IsStillGathering() const {
        if (m_mission.Kind == DefendMission || m_mission.Kind == AttackMission) return true;
        // An invasion counts as gathering only for mobile ground units that pass the redeployment
        // test; a guard mission never does.
        return m_mission.Kind == InvadeMission && m_type.UnitClass == GroundClass && IsMobile(m_type) &&
               SkipRedeploymentToRegion(m_request.Candidate, &m_region);
    }

    // False when the group must not be placed yet.
    bool ApplyGroupEntry() {
        const AIGroupEntry* entry = m_request.SlotComposition;
        if (!entry) return true;
        // An entry's own placement replaces the default, and the alternatives belong to the
        // default, so they go with it.
        if (entry->placement.IsSet()) {
            m_placement = entry->placement;
            m_alternatives = {};
        }
        const AIPositioning& positioning = entry->positioning;
        // Once gathering is over the positioning no longer holds, so a Block is lifted as well.
        const AIPositioning::Kind kind = IsStillGathering() ? positioning.kind : AIPositioning::None;
        m_atBorder = kind == AIPositioning::Border || kind == AIPositioning::SafeBorder;
        m_outside = kind == AIPositioning::SafeBorder;
        if (kind == AIPositioning::Dynamic) m_placement = positioning.placement;
        if (kind == AIPositioning::Add) {
            m_placement.flags |= positioning.placement.flags;
            m_placement.followMask |= positioning.placement.followMask;
        }
        return kind != AIPositioning::Block;
    }

    // ---- The place itself ----

    Place FindPlace(int supportType) {
        const Unit* leader = m_plan.Leader;
        if (leader && IsOperational(*leader) && !m_plan.Composition->LeaderAcceptsType(m_type))
            return GuardLeader(*leader);
        if (const Unit* followed = PickUnitToFollow(supportType)) return PickPointNearDestination(*followed, -1);

        const int group = m_placement.defenceGroup;
        if (m_placement.Has(PlaceByDefenceGroup) && group >= 0 && group < std::ssize(AIDefenceGroups)) {
            const int asset = PickDefenceAsset(m_strategy, group, &m_region, m_type.UnitClass == GroundClass,
                                               m_placement.Has(PlaceNoNegative));
            if (asset != -1) return Guard(*GetDefenceAssetUnit(m_strategy, group, asset), group, asset);
            // There is nothing here to guard, and the candidate is needed where it is, so it isn't
            // moved at all.
            if (m_request.Candidate && GetDefenceNeedWithout(m_strategy, *m_request.Candidate, false) > 0) return {};
        }
        const AIPoint* point = m_placement.category == PlacementNearby ? FindPointNearby()
                               : m_placement.category == PlacementAny  ? nullptr
                                                                       : FindPointInRegion();
        return point ? PlaceAt(*point) : PlaceAtAnyCity();
    }

    Place PickPointNearDestination(const Unit& unit, float withinKm) const {
        // With a spacing of 10 and no limit given, the reach is 50 and the ring gets 10 and 40.
        // With a limit of 8 the reach is 7.92 and the ring gets 7.92 and 0, because a negative
        // difference is cut off.
        const float apart = CurrentMap->MIN_POSITIONING_DISTANCE, reach = withinKm > 0 ? 0.99f * withinKm : 5 * apart;
        GlobePoint centre;
        // The ring lies around where the unit is going, not where it is now.
        GetPlannedDestination(unit, centre);
        const GlobePoint point = PlaceInRing(centre, std::min(reach, apart), std::max(reach - apart, 0.0f), m_type,
                                             IsShip(m_type) ? -1 : unit.Owner, RegionIndexOf(unit));
        return MissionPoint{point, RegionIndexAt(point)};
    }

    // Unless the candidate would be missed more where it is now.
    Place Guard(const Unit& unit, int group, int asset) const {
        const Unit* candidate = m_request.Candidate;
        // An equal need lets the candidate go. Without an asset there is nothing to compare, and
        // the column becomes -1.
        if (candidate && asset != -1 &&
            GetDefenceNeedWithout(m_strategy, *candidate, false) > GetDefenceAssetNeed(m_strategy, group, asset))
            return {};
        m_request.DefenceRow = group;
        m_request.DefenceColumn = asset;
        return PickPointNearDestination(unit, AIDefenceGroups[group].distance * KmPerRadian);
    }

    Place GuardLeader(const Unit& leader) const {
        // With no group for this pair of types the unit stays close, and no asset is recorded in
        // the request.
        const int group = FindDefenceGroup(m_type, *leader.Type);
        return group == -1 ? PickPointNearDestination(leader, -1)
                           : Guard(leader, group, FindDefenceAsset(m_strategy, group, leader));
    }

    const Unit* PickUnitToFollow(int supportType) const {
        if (!m_placement.Has(PlaceFollow)) return nullptr;
        const MissionSide& own = m_mission.OwnSide;
        std::vector<Unit*> units;
        auto offer = [&](const std::vector<Unit*>& list) {
            // Ships follow only ships, and others only what isn't a ship. A unit in several lists
            // is offered once.
            for (Unit* unit : list)
                if (IsShip(*unit->Type) == IsShip(m_type) && !Holds(units, unit)) units.push_back(unit);
        };
        // Each bit of the mask is a support type: 5 offers types 0 and 2.
        for (int type = 0; type < SupportTypeCount(); type++)
            if (m_placement.followMask >> type & 1) offer(own.TypeUnits[type]);
        if (m_placement.followMask >> MainForce & 1) offer(own.AwayUnits);
        // With 3 units to follow, 5 of this type leave room for another and 6 don't. An empty list
        // also ends here, so PickAny never sees one.
        if (own.TypeUnits[supportType].size() >= 2 * units.size()) return nullptr;
        const Unit* followed = PickAny(units);
        return IsOperational(*followed) ? followed : nullptr;
    }

    const Region* GetStagingRegion() const {
        return m_mission.Kind != InvadeMission && m_mission.StagingMission ? m_mission.StagingMission->Region : nullptr;
    }

    const AIPoint* FindPointNearby() const {
        const int player = m_plan.Player;
        const bool safe = m_placement.Has(PlaceSafe), isNew = !m_request.Candidate;
        const Region* staging = GetStagingRegion();
        const bool friendly = m_region.IsOwned() && IsPermanentAllyOf(player, m_region.Owner);
        // The reach is cut to nine tenths, so 100 km count as 90. For ships the region itself is
        // excluded only when a safe place is wanted and there is a staging region to use instead;
        // for others it is included only if it is friendly and no safe place is asked for.
        const AIPoint* point =
            PickPointForRegion({.player = player,
                                .region = m_region.Index,
                                .reachKm = 0.9f * GetMaxWeaponReach(m_type, player, m_request.Candidate, nullptr),
                                .includeRegion = (!safe && friendly) || (IsShip(m_type) && (!safe || !staging)),
                                .land = !IsShip(m_type),
                                .farFromBorder = m_placement.Has(PlaceFarFromBorder),
                                .fullCover = m_placement.Has(PlaceFullCover),
                                .neutral = isNew,
                                .extraRegion = staging});
        if (!point || !isNew) return point;
        // New units can only use a point in a region of one of the base owners; no second point is
        // tried, and the caller falls back to a city.
        const Region* region = GetRegionByIndex(point->Side1);
        return region && GetBaseOwners(player).Has(region->Owner) ? point : nullptr;
    }

    // New ships can't be launched off a foreign coast.
    const Region* FindRegionToDeployIn() const {
        const int player = m_plan.Player;
        // Units that exist, and all other categories, stay with the mission's region.
        if (m_placement.category != PlacementNavalBase || m_request.Candidate) return &m_region;
        if (m_region.IsOwned() && CanBuildOnTerritoryOf(player, m_region.Owner)) return &m_region;
        // The mission's staging coast must be the player's own; otherwise the nearest guarded
        // coast on the same sea takes its place. The distance to that one is not used.
        if (const Region* staging = GetStagingRegion(); staging && staging->Owner == player) return staging;
        float distance = 0;
        const AIRegionMission* coast = FindStagingMission(m_strategy.GetMissionSet(), m_mission, distance);
        return coast ? coast->Region : nullptr;
    }

    const AIPoint* FindPointInRegion() const {
        const Region* region = FindRegionToDeployIn();
        if (!region) return nullptr;
        const bool atCities = m_placement.category == PlacementCityControl;
        return CollectAIPointsInRegion({.player = m_plan.Player,
                                        .category = m_placement.category,
                                        .extraCategories = m_alternatives,
                                        .fullCheck = true,
                                        .perOwner = atCities},
                                       region->Index, atCities);
    }

    Place PlaceAt(const AIPoint& point) const {
        // Ground forces that halt at the border use the point only as the goal of their way, so it
        // is taken as it is.
        const bool exact = (m_atBorder && m_type.UnitClass == GroundClass) || m_type.UnitClass == SatelliteClass;
        return MissionPoint{exact ? point.Position() : PlacePointNear(m_plan, m_type, point.Position(), point.Side1),
                            point.Side1, point.Normal};
    }

    Place PlaceAtAnyCity() {
        // Ships can't stand in a city, so they end up without a place.
        if (IsShip(m_type)) return {};
        // No point was found near the region, so the unit heads for a city inside but halts at the
        // border.
        if (m_placement.category == PlacementNearby) {
            m_atBorder = true;
            m_outside |= m_placement.Has(PlaceSafe);
        }
        const GlobePoint& centre = m_region.Cities.empty() ? m_region.Centre : PickAny(m_region.Cities)->Position;
        return MissionPoint{PlaceInOccupationRange(m_type, centre, m_region.Owner), m_region.Index};
    }

    // ---- Where ground forces wait on their way to the place ----

    static Place AtCrossing(const LandingStructLand& crossing) {
        return MissionPoint{ToGlobePoint(crossing), crossing.region};
    }

    Place FindEmbarkation(const GlobePoint& goal) const {
        const Region& coast = *m_mission.StagingMission->Region;
        const City* nearest = coast.FindNearestCity(goal);
        if (!nearest) return {};
        const LandingPair* port = nullptr;
        CurrentMap->FindBoardingPair(*GetCityUnit(*nearest), goal, PlayerSet(m_plan.Player), port);
        // Without a boarding point any city will do that lies on the same land as the nearest one,
        // which is itself in the list, so the list is never empty.
        if (port) return AtCrossing(port->land);
        std::vector<const City*> cities;
        for (const City* city : coast.Cities)
            if (city->LandArea == nearest->LandArea) cities.push_back(city);
        return MissionPoint{PickAny(cities)->Position, coast.Index};
    }

    std::optional<LandCrossingPair> FindCrossingOnWay(const Unit& unit, const GlobePoint& goal,
                                                      const RegionFlags& from) const {
        const int area = GetConnectionAreaAtPoint(goal, LandLayer);
        const LandCrossingPair* known = nullptr;
        LandCrossingPair onRoute;
        FindLandRouteCrossing(unit, goal, m_region.Index, area, from.data(), known, &onRoute);
        // Blocked crossings are accepted only when no other is found.
        for (bool ignoreBlocking : {false, true})
            if (!known)
                FindLandCrossingFromRegion(unit.Position, goal, m_region.Index, area, from.data(), ignoreBlocking,
                                           known);
        if (known) return *known;
        if (onRoute.second.region == -1) return {};
        // The corners of a way may lie just off the coast, where nobody can stand.
        auto isOnLand = [&](const LandingStructLand& side) { return GetAreaFor(m_type, ToGlobePoint(side)) == area; };
        return isOnLand(onRoute.first) && isOnLand(onRoute.second) ? onRoute : FindNearestCrossing(goal, from);
    }

    std::optional<LandCrossingPair> FindNearestCrossing(const GlobePoint& goal, const RegionFlags& from) const {
        std::optional<LandCrossingPair> nearest;
        float angle = 2 * Pi;
        for (const RegionLink& link : m_region.Links) {
            if (!from[link.Region->Index]) continue;
            if (const int pair = link.FindNearestReachableCrossing(goal, -1, angle); pair != -1)
                nearest = link.Pairs[pair];
        }
        return nearest;
    }

    Place FindBorder(const GlobePoint& goal) const {
        const RegionFlags from = MarkRegionsForRelocation(m_plan.Player, &m_region);
        const Unit* unit = m_request.Candidate;
        // A unit that has yet to be built has no way to follow, so the crossing nearest to the
        // goal must do.
        const std::optional<LandCrossingPair> crossing =
            unit ? FindCrossingOnWay(*unit, goal, from) : FindNearestCrossing(goal, from);
        if (!crossing) return {};
        // The second side of a crossing lies outside the region, the first inside.
        return AtCrossing(m_outside ? crossing->second : crossing->first);
    }

    MemberRequest& m_request;
    AIRegionMission& m_mission;
    const AIPlan& m_plan;
    AIStrategy& m_strategy;
    const Region& m_region;
    const UnitType& m_type;
    AIPlacement m_placement;
    std::span<const int32_t> m_alternatives;
    bool m_atBorder = false;  // ground forces stop there
    bool m_outside = false;   // on its far side from the region
};

}  // namespace

std::optional<MissionPoint> ChooseMissionPlanPoint(MemberRequest& request, int supportType, AIRegionMission& mission,
                                                   const AIPlan& plan) {
    return MissionPointChoice(request, mission, plan).Run(supportType);
}

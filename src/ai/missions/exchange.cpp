/*
 * Moves units between plans and spreads plan leaders over the cities of their mission's region.
 * TakeOptionalsFromExisting fills open optional places with the nearest suitable units of other
 * plans, and MergePlansWithSameDestination lets marching plans fill up from those behind them.
 * Both rely on Transfer for the move and on the lists of missing optional entries, which they keep
 * in step with the members. SpreadLeadersOverCities hands the leaders of a changed mission to
 * DistributeForces.
 */
#include "ai/missions/distribution.h"
#include "ai/missions/planning.h"
#include "ai/missions/regions.h"
#include "ai/plans/members.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "nav/path_search.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

// The plans of a mission trade members and cities.

namespace {

// Brings the list up to date first if the plan's build requests are no longer valid. The reference
// is to the plan's own list, so what callers erase or append there lasts.
PlanNeeds& GetOpenPlaces(AIPlan& plan) {
    if (!plan.BuildRequestsValid) ComputeMissingEntries(plan, true);
    return plan.MissingOptionalEntries;
}

bool CanChangePlan(const Unit& unit) { return IsOperational(unit) && !unit.AISuspended; }

void Transfer(Unit& unit, AIPlan& from, AIPlan& to) {
    // Orders from the old plan are cleared before the unit changes hands. Membership and the
    // unit's own link to its plan are separate records, so both must be changed together.
    CancelOrders(unit, true);
    DropOrdersOfKind(unit, otFollow);
    RemoveMember(from, unit);
    AddMember(to, unit);
    SetPlan(unit, &to);
}

// ---- Optional members from other plans ----

struct TransferCandidate {
    AIPlan* receiver = nullptr;
    Unit* unit = nullptr;
    float angle = 0;
    // An index, so it holds only as long as nothing is erased from that list; used places are set
    // to null until all transfers are done.
    size_t place = 0;  // among the receiver's open ones
};

void CollectTransferCandidates(const AIRegionMission& mission, const AIStrategy& strategy, const PlanSet& fighting,
                               std::vector<TransferCandidate>& candidates) {
    auto gives = [&](const AIPlan& donor) {
        const AIGroupComposition& composition = *donor.Composition;
        // A plan in a fight gives nothing away. Nor does one of this mission that takes optionals
        // itself, which also keeps a receiver from being its own donor.
        return composition.CanDetachOptionals && !fighting.contains(&donor) &&
               !(composition.CanAquireOptionalsFromExisting && Holds(mission.PresentPlans, &donor));
    };
    for (AIPlan* receiver : mission.PresentPlans) {
        if (!receiver->Composition->CanAquireOptionalsFromExisting || !receiver->Leader) continue;
        // Outside invasions, a plan that gives optionals away doesn't also collect them.
        if (mission.Kind != InvadeMission && receiver->Composition->CanDetachOptionals) continue;
        const PlanNeeds& open = GetOpenPlaces(*receiver);
        if (open.empty()) continue;
        for (const auto& donor : strategy.Plans) {
            if (!gives(*donor)) continue;
            for (Unit* unit : donor->Members) {
                // The unit is offered for the first open place that accepts its type, so it
                // appears once for each receiver that could use it.
                const auto place = std::ranges::find_if(
                    open, [&](const AIGroupMember* entry) { return entry->AcceptsType(*unit->Type); });
                if (place == open.end() || !CanChangePlan(*unit)) continue;
                candidates.push_back(
                    {receiver, unit, AngleToLocation(*receiver->Leader, unit->Position), size_t(place - open.begin())});
            }
        }
    }
}

// ---- Plans on their way to the same region ----

bool IsMarchingInCompany(const AIPlan& plan) {
    return plan.Composition->CanJoinAnotherPlanWithSameDestination && plan.Region != -1 && plan.SpecificDestination &&
           plan.Leader;
}

float MeasureWay(const Unit& unit, const GlobePoint& goal) {
    const Route* known = unit.Route.get();
    // Reuses the unit's current route if it is fresh and ends at the goal, which saves a path
    // search. If the search finds no way, a full turn around the globe stands in for the length.
    if (known && !known->stale && !known->steps.empty() && ArePointsNearlyEqual(known->end, goal)) return known->total;
    Route way;
    return FindPathForUnit(way, *CurrentMap, unit.Position, goal, &unit, true, true) ? way.total : 2 * Pi;
}

Unit* FindMemberFor(const AIGroupMember& place, const AIPlan& donor) {
    if (!donor.Composition->CanDetachOptionals) return nullptr;
    const auto member = std::ranges::find_if(
        donor.Members, [&](const Unit* unit) { return place.AcceptsType(*unit->Type) && CanChangePlan(*unit); });
    return member == donor.Members.end() ? nullptr : *member;
}

bool FillFrom(std::span<AIPlan* const> donors, AIPlan& receiver, const AIGroupMember& place) {
    for (AIPlan* donor : donors) {
        Unit* unit = FindMemberFor(place, *donor);
        if (!unit) continue;
        Transfer(*unit, *donor, receiver);
        // The donor now lacks what the receiver got, so it can ask the plans behind it for a
        // replacement when its own turn comes.
        donor->MissingOptionalEntries.push_back(&place);
        return true;
    }
    return false;
}

// Whatever the order of their march.
bool HasAnythingToTrade(const std::vector<AIPlan*>& company) {
    return std::ranges::any_of(company, [&](const AIPlan* receiver) {
        return std::ranges::any_of(receiver->MissingOptionalEntries, [&](const AIGroupMember* place) {
            return std::ranges::any_of(
                company, [&](const AIPlan* donor) { return donor != receiver && FindMemberFor(*place, *donor); });
        });
    });
}

// Those that are ahead fill up from those behind.
void CloseRanks(const std::vector<AIPlan*>& company, const GlobePoint& goal) {
    std::vector<std::pair<float, AIPlan*>> ways;
    for (AIPlan* plan : company) ways.emplace_back(MeasureWay(*plan->Leader, goal), plan);
    // With ways of 0.1, 0.3 and 0.2 the column is first, third, second. The first fills up from
    // the two others, then the third from the second; the last one just gives.
    std::ranges::stable_sort(ways, {}, [](const auto& way) { return way.first; });
    std::vector<AIPlan*> column;
    for (const auto& [length, plan] : ways) column.push_back(plan);
    for (size_t i = 0; i + 1 < column.size(); i++)
        std::erase_if(column[i]->MissingOptionalEntries, [&](const AIGroupMember* place) {
            // Donors come from further back in the column, so the entries that FillFrom appends
            // never go into the list that is being erased from here.
            return FillFrom(std::span(column).subspan(i + 1), *column[i], *place);
        });
}

void MergeMissionPlans(const AIRegionMission& mission) {
    // A plan without an open place is left out altogether, so it doesn't serve as a donor either.
    auto hasRoom = [](AIPlan& plan) { return IsMarchingInCompany(plan) && !GetOpenPlaces(plan).empty(); };
    for (AIPlan* plan : mission.PresentPlans) {
        if (!hasRoom(*plan)) continue;
        std::vector<AIPlan*> company{plan};
        for (AIPlan* other : mission.PresentPlans)
            if (other != plan && other->Region == plan->Region && hasRoom(*other)) company.push_back(other);
        // The ways are long to search.
        if (company.size() > 1 && HasAnythingToTrade(company)) CloseRanks(company, plan->SpecificPoint);
    }
}

// ---- Leaders over the cities ----

bool TakesACity(const AIRegionMission& mission, const Unit& unit) {
    const AIPlan* plan = GetPlan(unit);
    if (!plan || plan->Leader != &unit || !IsAlive(unit) || !IsMainForce(*unit.Type) || !IsMobile(*unit.Type))
        return false;
    if (mission.Kind == InvadeMission) return true;
    const bool retreating = plan->RetreatingToRegion != -1;
    const int sentTo = plan->MissionDestination.Region;
    // Outside an invasion, a leader standing in the region takes part if it is retreating or its
    // plan's mission destination is -1.
    if (GetRegion(unit) == mission.Region && (retreating || sentTo == -1)) return true;
    // From elsewhere it joins if it isn't retreating and is either bound for this region or has no
    // destination assigned.
    return !retreating && (sentTo == mission.Region->Index || sentTo >= PlanDestination::NotAssigned);
}

float MeasureThreat(const Unit& city, int player) {
    float threat = 0;
    for (const UnitRefNode& near : city.PotentialBlockers) {
        const int owner = near.unit->Owner;
        // Counts those at war with the player and also allies of the city's owner, unless they are
        // permanent allies of the player. With nobody near the threat is 0.
        if (IsAtWarWith(player, owner) || (IsAlliedWith(owner, city.Owner) && !IsPermanentAllyOf(player, owner)))
            threat += GetFullPower(*near.unit);
    }
    return threat;
}

void SpreadLeaders(const AIRegionMission& mission, int player) {
    const Region& region = *mission.Region;
    std::vector<Unit*> leaders = mission.OwnSide.MainForce();
    Append(leaders, mission.OwnSide.AwayUnits);
    // What remains leads a plan, which DistributeForces depends on when it works without the war
    // planner.
    std::erase_if(leaders, [&](const Unit* unit) { return !TakesACity(mission, *unit); });
    if (leaders.empty() || region.Cities.empty()) return;

    std::vector<GuardedPosition> cities;
    for (const City* entry : region.Cities) {
        Unit* city = GetCityUnit(*entry);
        cities.push_back({city, float(entry->Population.reference), MeasureThreat(*city, player)});
    }
    // Population serves as the value of a city and the threat around it as the need, so twice the
    // threat is aimed for. Leaders may be sent to other land areas.
    DistributeForces(cities, leaders, {.region = region.Index, .anyArea = true});
    if (mission.Kind != DefendMission) return;
    const RegionFlags open = MarkRegionsForRelocation(player, &region);
    // In a defence, leaders still outside the region are then directed to an entry into it.
    for (const Unit* leader : leaders)
        if (GetRegion(*leader) != &region) AimAtRegionEntry(*GetPlan(*leader), open, false, false);
}

}  // namespace

void TakeOptionalsFromExisting(AIMissionSet& set, AIStrategy& strategy) {
    const std::unique_lock working(strategy.missionWorkLock, std::try_to_lock);
    // If other work holds the lock, this round is skipped instead of waiting.
    if (!working) return;
    PlanSet fighting;
    for (const MissionList* fights : {&set.DefendMissions, &set.InvadeMissions})
        for (const auto& mission : *fights) fighting.insert(mission->PresentPlans.begin(), mission->PresentPlans.end());
    std::vector<TransferCandidate> candidates;
    for (const AIRegionMission* mission : ListMissions(set))
        CollectTransferCandidates(*mission, strategy, fighting, candidates);
    // Sorted over all missions together, so the closest pair goes first whichever mission it
    // belongs to.
    std::ranges::stable_sort(candidates, {}, &TransferCandidate::angle);

    UnitWalk moved;
    for (const auto& [receiver, unit, angle, place] : candidates) {
        const AIGroupMember*& open = receiver->MissingOptionalEntries[place];
        AIPlan* donor = GetPlan(*unit);
        // Earlier transfers may have filled the place or changed the plans, so all is tested
        // again. Visit comes last: a unit whose place is gone isn't marked as moved and can still
        // go to another receiver.
        if (!open || !donor || !receiver->Leader || !moved.Visit(*unit)) continue;
        Transfer(*unit, *donor, *receiver);
        open = nullptr;
    }
    // Now that no index is needed any more, the emptied places can go.
    for (const TransferCandidate& candidate : candidates)
        std::erase(candidate.receiver->MissingOptionalEntries, nullptr);
}

void MergePlansWithSameDestination(AIMissionSet& set, AIStrategy& strategy) {
    const std::unique_lock working(strategy.missionWorkLock, std::try_to_lock);
    if (!working) return;
    for (const AIRegionMission* mission : ListMissions(set)) MergeMissionPlans(*mission);
}

void SpreadLeadersOverCities(AIMissionSet& set, AIStrategy& strategy) {
    CheckPlanMembership(strategy);
    // The flag is cleared when the mission is handled, so leaders aren't spread again until
    // something sets it anew. Attack missions are tested first and keep theirs.
    for (AIRegionMission* mission : ListMissions(set))
        if (mission->Kind != AttackMission && std::exchange(mission->Dirty, false))
            SpreadLeaders(*mission, strategy.player);
}

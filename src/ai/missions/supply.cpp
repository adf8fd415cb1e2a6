/*
 * Turns the gaps in the groups of each mission into pending requests, filled from the reserve,
 * from free units and, if gaps remain, from units lent by other missions. MatchMissionSupplies
 * gathers the producers and region clusters that the missions share, then runs one SupplyMatching
 * per mission. That lists the demands first, because offers are tested against them, then sorts
 * the candidates and serves the demands. While loans are matched, AssignedStrength is a running
 * balance between missions and is cleared afterwards. Neither the reserve nor the free units
 * shrink from one mission to the next, so several missions can request the same unit.
 */
#include "ai/missions/supply.h"

#include "ai/groups/support_sizing.h"
#include "ai/missions/priority.h"
#include "ai/missions/regions.h"
#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "units/placement.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

constexpr float LongestWayToHelp = 10800;  // invasions wait for anything

// Whether the receiver would still need the unit more than the giver once it has it. If so, and with `keep`, it has.
bool TransferUnitForce(const Unit& unit, AIRegionMission& receiver, AIRegionMission& giver, bool keep) {
    // Whole copies let a refused or merely tried transfer be undone exactly, with no rounding left
    // over from adding and subtracting floats.
    const std::vector<float> received = receiver.AssignedStrength, given = giver.AssignedStrength;
    bool justified = true;
    for (int type = 0; type < SupportTypeCount() && justified; type++) {
        if (!ServesSupportType(*unit.Type, type)) continue;
        const float force = UnitSupportValue(type, unit, false);
        receiver.AssignedStrength[type] += force;
        giver.AssignedStrength[type] -= force;
        // The first type in which the receiver no longer ranks ahead ends the loop. A unit that
        // serves no support type moves nothing and counts as justified.
        justified = CompareMissionPriority(receiver, type, giver);
    }
    if (!justified || !keep) {
        receiver.AssignedStrength = received;
        giver.AssignedStrength = given;
    }
    return justified;
}

// From the least important source on, and from each the nearest first.
void SortCandidates(std::vector<MemberRequest>& candidates) {
    std::vector<AIRegionMission*> sources;
    for (const MemberRequest& candidate : candidates)
        if (candidate.SourceMission && !Holds(sources, candidate.SourceMission))
            sources.push_back(candidate.SourceMission);
    SortMissions(sources, CompareMissionPriority, MainForce);
    // The key counts back from the end of the sorted sources: three of them get 3, 2 and 1, so the
    // last in priority comes first. A candidate without a source isn't found and gets 0, which
    // puts reserve and free units before all loans.
    std::ranges::stable_sort(candidates, {}, [&](const MemberRequest& candidate) {
        return std::pair(sources.end() - std::ranges::find(sources, candidate.SourceMission), candidate.TravelTime);
    });
}

// What all missions of one player draw on.
struct Supply {
    int player = -1;
    const AvailableForces& forces;
    std::vector<Unit*> producers{};
    RegionClusterCache blocks{};
    // Grows over all missions, so a type is counted again for each mission and each stock that
    // lacked it.
    UnitTypeCountList lackingProducers{};
};

// Finds members for the groups of one mission.
class SupplyMatching {
  public:
    SupplyMatching(AIRegionMission& mission, Supply& supply)
        : m_mission(mission), m_region(*mission.Region), m_supply(supply), m_player(supply.player) {}

    // Works in two rounds, and loans are looked at only when the first leaves a demand open. The
    // matching empties the candidate list, so the second round sees nothing but loans.
    void Run(const UnitTypeCountList& reserve) {
        CollectDemands();
        for (const UnitTypeCountNode& stock : reserve) OfferReserve(stock);
        for (Unit* unit : m_supply.forces.free) OfferUnit(*unit, nullptr);
        MatchSupplyToDemands();
        // No candidate of the first round has a source mission, so no strength has been moved yet
        // and none needs clearing.
        if (m_demands.empty()) return;

        OfferLoans();
        MatchSupplyToDemands();
        // The balance holds for this mission's loans only; left in place, it would distort the
        // comparisons made for the next one.
        for (const auto& loan : m_supply.forces.loans) std::ranges::fill(loan.mission->AssignedStrength, 0.0f);
        std::ranges::fill(m_mission.AssignedStrength, 0.0f);
    }

  private:
    struct Demand {
        const AIGroupMember* entry = nullptr;
        int slot = 0;
        const AIGroupEntry* group = nullptr;  // null for a gap in a present plan
    };

    // Fights take what they need; the others only from missions that need it less.
    bool IsPrimary() const { return m_mission.Kind == DefendMission || m_mission.Kind == InvadeMission; }
    // Compares by main force alone. It is false for defence and invasion, and for candidates that
    // no mission lends.
    bool IsOutrankedBy(const AIRegionMission* source) const {
        return !IsPrimary() && source && CompareMissionPriority(*source, MainForce, m_mission);
    }
    bool IsInTime(float time) const {
        return m_mission.Kind == InvadeMission ? IsEstimated(time) : time < LongestWayToHelp;
    }

    void CollectDemands() {
        int slot = 0;
        for (const AIPlan* plan : m_mission.PresentPlans) {
            // A plan without a leader, or whose leader is itself among the free units, isn't
            // filled up.
            if (plan->Leader && !Holds(m_supply.forces.free, plan->Leader))
                for (const AIGroupMember* entry : ListMissingRequiredEntries(*plan, false))
                    m_demands.push_back({entry, slot});
            // Skipped plans use up a number too. With two present plans and one wanted group the
            // slots are 0, 1 and 2, and the wanted group adds an empty place to SlotPlans.
            slot++;
        }
        for (const WantedGroupList* groups : {&m_mission.WantedGroups, &m_mission.WantedSupportGroups}) {
            for (const AIGroupEntry* group : *groups) {
                for (const AIGroupMember& entry : group->composition->members) {
                    // Optional entries, entries without a type available to the player and types
                    // that the group's leader can't accept raise no demand.
                    const UnitType* type = entry.IsRequired() ? entry.FindAvailableType(m_player) : nullptr;
                    if (type && group->composition->LeaderAcceptsType(*type))
                        m_demands.push_back({&entry, slot, group});
                }
                m_mission.SlotPlans.push_back(nullptr);
                slot++;
            }
        }
        // Groups of the same composition share their entries, so OfferUnit tests each entry once
        // rather than once per demand.
        for (const Demand& demand : m_demands)
            if (!Holds(m_entries, demand.entry)) m_entries.push_back(demand.entry);
    }

    // ---- Candidates ----

    bool CanBuildNearby() const {
        const PlayerSet owners = GetBaseOwners(m_player);
        return owners.Has(m_region.Owner) || std::ranges::any_of(m_region.Links, [&](const RegionLink& link) {
                   return owners.Has(link.Region->Owner);
               });
    }

    Unit* FindNearestProducer(const UnitType& type) const {
        // A copy, because the city units of this region are added for this one search and mustn't
        // pile up in the shared list.
        std::vector<Unit*> producers = m_supply.producers;
        for (const City* city : m_region.Cities)
            if (city->Owner == m_player) producers.push_back(GetCityUnit(*city));
        std::erase_if(producers, [&](const Unit* unit) { return !ProducesUnitType(*unit->Type, type); });
        return FindLeast(producers, [&](const Unit& unit) { return AngleToLocation(unit, m_region.Centre); });
    }

    float EstimateDeliveryTime(UnitType& type, const Unit& producer) const {
        // What covers the distance is the unit itself if it is mobile, else its producer, else a
        // host for that producer. With none of them there is no estimate.
        UnitType* mover = IsMobile(type)             ? &type
                          : IsMobile(*producer.Type) ? producer.Type
                                                     : FindHostFor(*producer.Type, m_player, type);
        return mover ? EstimateTravelTime(DistanceKmToLocation(producer, m_region.Centre), *mover, m_player)
                     : NoEstimate;
    }

    void OfferReserve(const UnitTypeCountNode& stock) {
        UnitType& type = *stock.type;
        MemberRequest candidate{.WantedType = &type, .Count = stock.count};
        if (!NeedsProducerNearby(type)) {
            // Satellites are offered wherever the mission lies; other types need a base owner in
            // the region or in one linked to it. The travel time keeps its default.
            if (type.UnitClass == SatelliteClass || CanBuildNearby()) m_candidates.push_back(candidate);
        } else if ((candidate.Producer = FindNearestProducer(type))) {
            candidate.TravelTime = EstimateDeliveryTime(type, *candidate.Producer);
            if (IsInTime(candidate.TravelTime)) m_candidates.push_back(candidate);
        } else {
            // Reached only when no producer exists at all; one that is merely too far away records
            // nothing here.
            for (UnitType* producer : UnitTypes())
                if (ProducesUnitType(*producer, type) && IsAvailableToPlayer(*producer, m_player))
                    AddUnitTypeCount(m_supply.lackingProducers, producer, 1);
        }
    }

    void OfferUnit(Unit& unit, AIRegionMission* source) {
        // The type test comes first to spare the travel estimate for units that no demand could
        // use.
        if (std::ranges::none_of(m_entries, [&](const AIGroupMember* entry) { return entry->AcceptsType(*unit.Type); }))
            return;
        const TravelEstimate travel = EstimateTimeToRegion(m_region, unit, m_supply.blocks);
        if (!IsInTime(travel.time)) return;
        m_candidates.push_back({.WantedType = unit.Type,
                                .Candidate = &unit,
                                .Plan = GetPlan(unit),
                                .Producer = travel.carrier,
                                .TravelTime = travel.time,
                                .SourceMission = source});
    }

    void OfferLoans() {
        for (const auto& [unit, lender] : m_supply.forces.loans) {
            if (lender == &m_mission) continue;
            // Leaving the loop, not just skipping this loan, relies on the loans being listed with
            // the less important lenders first.
            if (IsOutrankedBy(lender)) return;
            if (const AIPlan* plan = GetPlan(*unit); !plan || plan->Region != m_region.Index) OfferUnit(*unit, lender);
        }
    }

    // ---- Matching ----

    bool MayTake(const MemberRequest& candidate, bool keep) const {
        // Defence and invasion take a loan without moving any strength. For the others, `keep`
        // decides whether the transfer stays on the books.
        return IsPrimary() || !candidate.SourceMission ||
               TransferUnitForce(*candidate.Candidate, m_mission, *candidate.SourceMission, keep);
    }

    static MemberRequest MakeRequest(MemberRequest candidate, int slot, const AIGroupEntry* group) {
        candidate.Count = 1;
        candidate.Slot = slot;
        candidate.SlotComposition = group;
        return candidate;
    }

    bool Serve(const Demand& demand) {
        for (auto candidate = m_candidates.begin(); candidate != m_candidates.end();) {
            // Candidates are sorted by rising importance of their source, so once one is outranked
            // the later ones are too.
            if (IsOutrankedBy(candidate->SourceMission)) return false;
            // No group is broken up to fill a gap in another.
            if ((!demand.group && candidate->Plan) || !demand.entry->AcceptsType(*candidate->WantedType)) {
                ++candidate;
            } else if (!MayTake(*candidate, true)) {
                // A refused loan is dropped for the rest of this round, so later demands don't try
                // it again.
                candidate = m_candidates.erase(candidate);
            } else {
                m_mission.PendingRequests.push_back(MakeRequest(*candidate, demand.slot, demand.group));
                const bool ranksChanged =
                    !IsPrimary() && candidate->SourceMission && IsMainForce(*candidate->WantedType);
                // A stock of 3 serves three demands before it goes. Erasing and sorting invalidate
                // the iterator, which is why the function returns right after.
                if (--candidate->Count <= 0) m_candidates.erase(candidate);
                if (ranksChanged) SortCandidates(m_candidates);
                return true;
            }
        }
        return false;
    }

    bool CanStandIn(const MemberRequest& candidate, const MemberRequest& request) const {
        if (!IsStateVariantOf(*request.WantedType, *candidate.WantedType)) return false;
        // Without a plan on both sides, only stock can replace stock; a single free unit is no
        // substitute. Otherwise the loan is only tried, not booked.
        if (!candidate.Plan || !request.Plan) return !candidate.Candidate && !request.Candidate;
        return MayTake(candidate, false);
    }

    // Candidates that are left over become the second choice of the requests that they could serve.
    void MatchSupplyToDemands() {
        SortCandidates(m_candidates);
        std::erase_if(m_demands, [&](const Demand& demand) { return Serve(demand); });
        // The exchange empties the list for the next round. One leftover can be nested in several
        // requests, each time with a count of 1.
        for (const MemberRequest& candidate : std::exchange(m_candidates, {}))
            for (MemberRequest& request : m_mission.PendingRequests)
                if (CanStandIn(candidate, request))
                    request.Nested.push_back(MakeRequest(candidate, request.Slot, request.SlotComposition));
    }

    AIRegionMission& m_mission;
    const Region& m_region;
    Supply& m_supply;
    const int m_player;
    std::vector<Demand> m_demands;
    PlanNeeds m_entries;  // of all demands, each once
    std::vector<MemberRequest> m_candidates;
};

}  // namespace

UnitTypeCountList MatchMissionSupplies(AIMissionSet& set, const AIStrategy& strategy, const AvailableForces& forces) {
    Supply supply{strategy.player, forces, ListUnitsOf(strategy.player)};
    // Units that are dead or can't produce anything would only lengthen each search for the
    // nearest producer.
    std::erase_if(supply.producers,
                  [](const Unit* unit) { return unit->Type->ProducesUnits.empty() || !IsAlive(*unit); });
    BuildRegionClusters(supply.blocks, strategy.player);
    const UnitTypeCountList forDefence = CollectSupportProduction(*strategy.definition, strategy.player, true);
    const UnitTypeCountList forInvasion = CollectSupportProduction(*strategy.definition, strategy.player, false);
    for (AIRegionMission* mission : ListMissions(set))
        SupplyMatching(*mission, supply).Run(mission->Defensive ? forDefence : forInvasion);

    // Heaviest first, with equal weights left in their order: 2, 5, 2 becomes 5, 2, 2.
    for (MissionList* fights : {&set.DefendMissions, &set.InvadeMissions})
        std::ranges::stable_sort(*fights, std::greater(), &AIRegionMission::Weight);
    // A member of a local isn't moved implicitly on return, so without the move the list would be
    // copied.
    return std::move(supply.lackingProducers);
}

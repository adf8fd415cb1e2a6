/*
 * Turns the requests left in the missions into units placed in plans, in one pass under the
 * strategy's work lock. Defences and invasions are served first, then guards and attacks, with
 * reachable missions ahead of the others. Within such a group one support type is dealt with for
 * all missions before the next, and the missions are reordered as units are handed out. A request
 * takes an existing unit or creates one from the reserve, and puts it in the slot's plan, in the
 * plan it leads, or in a new one. Units and plans already used are remembered, so that later
 * requests leave them alone.
 */
#include "ai/groups/defence.h"
#include "ai/groups/support_sizing.h"
#include "ai/missions/forces.h"
#include "ai/missions/planning.h"
#include "ai/missions/points.h"
#include "ai/missions/priority.h"
#include "ai/missions/regions.h"
#include "ai/plans/creation.h"
#include "ai/plans/members.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/war_stat.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

constexpr int32_t EagerForTransport = 2;

bool CompareByWeight(const AIRegionMission& a, int, const AIRegionMission& b) { return a.Weight > b.Weight; }

// A negative need stands for a shortfall; one support type with a shortfall is enough.
bool LacksStrength(const AIRegionMission* mission) {
    for (int type = 0; type < SupportTypeCount(); type++)
        if (GetMissionNeed(*mission, type) < 0) return true;
    return false;
}

// Nearness alone is not enough: two points within the tolerance but on different sides of a region
// border count as different places.
bool IsAtPlace(const GlobePoint& point, const GlobePoint& place) {
    return GetGlobeDistanceInRangeUnits(point, place) < CurrentMap->BOARD_TOLERANCE &&
           RegionIndexAt(point) == RegionIndexAt(place);
}

// The plan that the unit leads, if any.
AIPlan* FindLedPlan(const Unit* unit) {
    AIPlan* plan = unit ? GetPlan(*unit) : nullptr;
    return plan && plan->Leader == unit ? plan : nullptr;
}

// Serves the requests that the force allocation has left in the missions.
class Assignment {
  public:
    Assignment(AIMissionSet& set, AIStrategy& strategy, UnitTypeCountList& reserve)
        : m_set(set), m_strategy(strategy), m_reserve(reserve), m_nextId(GetNextPlanId(strategy)) {
        auto isWanted = [](const auto& plan) { return plan->MinRequired || plan->Dynamic; };
        // The position of the first plan that is neither MinRequired nor Dynamic, or the end of
        // the list if there is none.
        m_insertAt = std::ranges::find_if_not(strategy.Plans, isWanted) - strategy.Plans.begin();
        // Forces that are withdrawn are given these regions to choose from, so a defence or
        // invasion that cannot be kept must not be among them.
        for (const AIRegionMission* mission : ListMissions(set))
            if (mission->Kind == GuardMission || (mission->Kind != AttackMission && !CannotBeKept(*mission)))
                m_keptRegions.push_back(mission->Region);
        // Members of plans with a specific target count as taken from the start, so no request can
        // draw them away.
        for (const auto& plan : strategy.Plans)
            if (plan->SpecificTarget) MarkMembers(*plan);
    }

    void Run(std::vector<Unit*>& freeUnits) {
        ServeFights();
        // Any defence or invasion, even one just given up, keeps guard and attack missions from
        // being marked urgent in this pass.
        m_urgentFound = !m_set.DefendMissions.empty() || !m_set.InvadeMissions.empty();
        // Unreachable missions get what the reachable ones have left over.
        for (bool reachable : {true, false}) {
            ServeGuardMissions(reachable);
            ServeAttackMissions(reachable);
        }
        std::erase_if(freeUnits, [&](const Unit* unit) { return m_taken.IsMarked(*unit); });
        ShortenWays();
        // Requests that could not be served are dropped here and do not carry over to a later
        // pass.
        for (AIRegionMission* mission : ListMissions(m_set)) {
            mission->PendingRequests.clear();
            mission->ActiveRequests.clear();
        }
        if (m_plansAdded) LinkParentPlans(m_strategy);
    }

  private:
    // ---- Missions in their order ----

    void GiveUp(const AIRegionMission& mission) const {
        const Region& region = *mission.Region;
        if (mission.Kind == InvadeMission) GiveUpInvasion(m_strategy, region.Index);
        WithdrawFromMission(mission, m_keptRegions);
        // Only a region of some worth is recorded as lost: 0.1 science and 0.2 production make 0.3
        // and count, while 0.2 in all does not.
        if (mission.Kind == DefendMission && region.Science + region.Production + region.Espionage > 0.25f)
            AddWarStatEvent(m_strategy.player, mission.Opponent, RegionLost);
    }

    void ServeFights() {
        // Defences and invasions share one list, so a heavy invasion can be served before a light
        // defence. A mission that is given up stays out of the list, and its requests are never
        // taken up.
        for (const MissionList* fights : {&m_set.DefendMissions, &m_set.InvadeMissions}) {
            for (const auto& mission : *fights) {
                if (CannotBeKept(*mission) && !IsForcedMission(*mission, m_strategy))
                    GiveUp(*mission);
                else
                    m_missions.push_back(mission.get());
            }
        }
        for (int type = 0; type < SupportTypeCount(); type++)
            if (Activate(type, CompareByWeight)) ServeActiveRequests(type, CompareByWeight);
    }

    void ListByReach(const MissionList& missions, bool reachable) {
        m_missions.clear();
        for (const auto& mission : missions)
            if (mission->Reachable == reachable) m_missions.push_back(mission.get());
    }

    void MarkUrgent(std::vector<AIRegionMission*>::iterator mission) {
        // At most one mission is marked in a pass: the first call that has a mission to offer
        // settles it.
        if (m_urgentFound || mission == m_missions.end()) return;
        (*mission)->Urgent = 1;
        m_urgentFound = true;
    }

    void ServeGuardMissions(bool reachable) {
        ListByReach(m_set.GuardMissions, reachable);
        for (int type = 0; type < SupportTypeCount(); type++)
            if (Activate(type, CompareMissionsByNeed)) ServeActiveRequests(type, CompareMissionsByNeed);
        // Judged after the guards have been served, so the mark goes to one that is still short of
        // strength.
        if (reachable) MarkUrgent(std::ranges::find_if(m_missions, LacksStrength));
    }

    void ServeAttackMissions(bool reachable) {
        ListByReach(m_set.AttackMissions, reachable);
        // Main forces standing in a region that is not approved for invasion are pulled out before
        // new units are handed to the attacks.
        for (const AIRegionMission* mission : m_missions)
            if (!mission->OwnSide.MainForce().empty() && !IsRegionApproved(m_strategy, mission->Region->Index))
                WithdrawFromMission(*mission, m_keptRegions);
        for (int type = 0; type < SupportTypeCount(); type++) {
            if (!Activate(type, CompareAttackMissions)) continue;
            // Unlike with the guards, the shortfall is judged before the main force is handed out,
            // right after the missions have been sorted for it.
            if (reachable && type == MainForce) MarkUrgent(std::ranges::find_if(m_missions, LacksStrength));
            ServeActiveRequests(type, CompareAttackMissions);
        }
        // If nothing was found to be short, the attack mission at the head of the list is marked.
        if (reachable) MarkUrgent(m_missions.begin());
    }

    // Takes up the requests of a support type; when there are any, the missions are put in order for them.
    bool Activate(int type, MissionOrder before) {
        bool any = false;
        for (AIRegionMission* mission : m_missions) {
            std::vector<MemberRequest>& pending = mission->PendingRequests;
            // Requests of other types move to the front and keep their order; those for this type
            // are left at the end, ready to be cut off.
            const auto served = std::ranges::stable_partition(
                pending, [&](const MemberRequest& request) { return !ServesSupportType(*request.WantedType, type); });
            // Stored backwards because they are taken from the back. From pending A1, M, A2, with
            // both A requests of this type, M stays pending and the active list becomes A2, A1, so
            // that A1 is served first.
            mission->ActiveRequests.assign(std::make_reverse_iterator(served.end()),
                                           std::make_reverse_iterator(served.begin()));
            any |= !served.empty();
            pending.erase(served.begin(), served.end());
        }
        if (any) SortMissions(m_missions, before, type);
        return any;
    }

    // A mission that got a unit falls back in the order; one whose request failed has had its turn.
    void ServeActiveRequests(int type, MissionOrder before) {
        // The turn does not advance after a success. If A of A, B, C gets a unit and now ranks
        // behind B but ahead of C, the order becomes B, A, C and B is next.
        for (size_t turn = 0; turn < m_missions.size();) {
            AIRegionMission& mission = *m_missions[turn];
            std::vector<MemberRequest>& requests = mission.ActiveRequests;
            const bool served = !requests.empty() && Serve(mission, requests.back(), type);
            // Whether served or failed, a request is tried once.
            if (!requests.empty()) requests.pop_back();
            if (!served) turn++;
            for (size_t i = turn; served && i + 1 < m_missions.size() && before(*m_missions[i + 1], type, mission); i++)
                std::swap(m_missions[i], m_missions[i + 1]);
        }
    }

    // ---- One request ----

    bool Serve(AIRegionMission& mission, MemberRequest& request, int type) {
        // Slots count through the present plans first and then the slot plans: with 2 present
        // plans, slot 1 is PresentPlans[1] and slot 3 is SlotPlans[1].
        const int wantedSlot = request.Slot - static_cast<int>(mission.PresentPlans.size());
        AIPlan*& slotPlan = wantedSlot < 0 ? mission.PresentPlans[request.Slot] : mission.SlotPlans[wantedSlot];
        // An empty slot whose candidate already leads a plan takes over that whole plan instead of
        // getting a new one.
        const bool adopts = !slotPlan && FindLedPlan(request.Candidate);
        AIPlan* plan = adopts ? FindLedPlan(request.Candidate) : slotPlan;
        // Owns a new plan until it is registered; if the request fails before that, the plan is
        // destroyed on return.
        std::unique_ptr<AIPlan> made;
        if (!plan)
            plan =
                (made = std::make_unique<AIPlan>(m_strategy, request.SlotComposition->composition, DefencePlan)).get();
        if (plan->ListsReleased || m_reinforced.contains(plan)) return false;

        // The plan is passed by reference, since deploying a unit that leads a plan of its own
        // replaces it with that one.
        const std::optional<MissionPoint> place = ChooseMissionPlanPoint(request, type, mission, *plan);
        Unit* unit = place ? DeploySlotUnit(request, *place, plan, adopts) : nullptr;
        if (!unit) return false;

        if (made) {
            Register(std::move(made), place->region);
        } else {
            if (adopts && plan->TransportSuggestion == 0) plan->TransportSuggestion = EagerForTransport;
            plan->Region = mission.Region->Index;
            CancelCargoTransport(*plan);
        }
        // The slot is a reference into the mission, so later requests for the same slot find this
        // plan.
        if (!slotPlan) slotPlan = plan;
        Enlist(*unit, *plan, mission);
        return true;
    }

    void Register(std::unique_ptr<AIPlan> plan, int region) {
        // Ids of new plans count downwards: after -5 comes -6.
        plan->ID = m_nextId--;
        plan->Dynamic = true;
        plan->Region = region;
        plan->TransportSuggestion = EagerForTransport;
        // Moving the insertion point along keeps new plans in the order of their creation. The
        // list holds pointers, so plans referred to elsewhere stay where they are.
        m_strategy.Plans.insert(m_strategy.Plans.begin() + m_insertAt++, std::move(plan));
        m_plansAdded = true;
    }

    void Enlist(Unit& unit, AIPlan& plan, AIRegionMission& mission) {
        m_reinforced.insert(&plan);
        // Must be asked before the unit is added, as it also decides below whether planning is
        // requested.
        const bool isNew = !HasMember(plan, &unit);
        if (isNew) AddMember(plan, unit);
        SetPlan(unit, &plan);
        for (int type = 0; type < SupportTypeCount(); type++)
            mission.AssignedStrength[type] += UnitSupportValue(type, unit, false);
        // A group that is only sent elsewhere changes nothing; new plans would send it on before it arrives.
        if (mission.Dirty && isNew) RequestPlanning(m_strategy);
    }

    void MarkMembers(const AIPlan& plan) const {
        for (const Unit* member : plan.Members) m_taken.Mark(*member);
    }

    bool IsAvailable(const MemberRequest& request) const {
        const Unit* unit = request.Candidate;
        // Without a candidate the unit has to come from the reserve, which must still hold one of
        // the wanted type.
        if (!unit) return HasUnitTypeWithCount(m_reserve, request.WantedType);
        return IsAlive(*unit) && unit->Owner == m_strategy.player && !m_taken.IsMarked(*unit);
    }

    Unit* Create(const MemberRequest& request, const MissionPoint& place) {
        UnitType& type = *request.WantedType;
        UnitPlacing placing{.point = place.point, .orbit = {place.point, place.orbitNormal}};
        // A producer overrides the place of the mission: the unit appears at the producer's
        // topmost carrier and has to travel from there.
        if (request.Producer) {
            if (!IsAlive(*request.Producer)) return nullptr;
            const std::optional<GlobePoint> point = PlaceAtProducer(GetTopCarrier(*request.Producer), type);
            if (!point) return nullptr;
            placing.point = *point;
        }
        // The failures above return before this point and so cost the reserve nothing.
        RemoveUnitTypeCount(m_reserve, &type, 1);
        const std::vector<Unit*> created = CreateFromReserve(m_strategy.player, type, placing);
        return created.empty() ? nullptr : created.front();
    }

    // A leader brings its own plan along, which takes the place of the one given; any other unit leaves its plan.
    void Detach(Unit& unit, AIPlan*& plan) const {
        if (AIPlan* led = FindLedPlan(&unit)) {
            plan = led;
            plan->ForceRedeploymentForAttack = -1;
            // The followers go along with their leader, so they must not be handed to another
            // request.
            MarkMembers(*plan);
        } else if (AIPlan* former = GetPlan(unit)) {
            RemoveMember(*former, unit);
            plan->NeedChangeTheTarget = plan->NeedNewPoints = true;
        }
    }

    // Null when there is no unit, or nothing for it to do.
    Unit* DeploySlotUnit(MemberRequest& request, const MissionPoint& place, AIPlan*& plan, bool tryOthers) {
        if (!IsAvailable(request)) {
            // Alternatives are tried only when a plan was to be adopted, and one level deep, since
            // the inner call passes false.
            for (MemberRequest& other : request.Nested)
                if (Unit* unit = tryOthers ? DeploySlotUnit(other, place, plan, false) : nullptr) return unit;
            return nullptr;
        }
        const bool defends = request.DefenceRow != -1 && request.DefenceColumn != -1;
        Unit* unit = request.Candidate;
        if (unit) {
            Detach(*unit, plan);
            if (defends) GetDefenceNeedWithout(m_strategy, *unit, true);
        } else if (!(unit = Create(request, place))) {
            return nullptr;
        }
        // Marked before the checks below, so the unit stays taken even if there turns out to be
        // nothing for it to do.
        m_taken.Mark(*unit);

        // A unit made from the reserve without a producer is created at the place itself and needs
        // no destination.
        if (request.Candidate || request.Producer) {
            // A plan already heading for the place counts as placed, which spares it a second
            // order to go there.
            const bool placed = IsAtPlace(unit->Position, place.point) ||
                                (plan->SpecificDestination && IsAtPlace(plan->SpecificPoint, place.point));
            if (placed && HasMember(*plan, unit)) return nullptr;
            if (!placed) SetSpecificDestination(*plan, place.point);
            DropOrdersOfKind(*unit, otFollow);
        }
        // Reached only when a unit is really deployed, so a failed request leaves the defence need
        // as it was.
        if (defends) ReduceDefenceNeed(m_strategy, request.DefenceRow, request.DefenceColumn, *request.WantedType);
        return unit;
    }

    void ShortenWays() const {
        std::vector<AIPlan*> travelling;
        // Picks plans whose leader was used in this pass and still has to cross into another
        // region; these are the ones whose way could be shortened by a swap.
        for (const auto& plan : m_strategy.Plans)
            if (plan->Leader && m_taken.IsMarked(*plan->Leader) && plan->SpecificDestination &&
                RegionIndexOf(*plan->Leader) != plan->Region)
                travelling.push_back(plan.get());
        for (AIPlan* plan : travelling) HandOverDestination(m_strategy, m_taken, *plan);
        ExchangeDestinations(m_strategy, m_taken);
    }

    AIMissionSet& m_set;
    AIStrategy& m_strategy;
    UnitTypeCountList& m_reserve;
    std::vector<AIRegionMission*> m_missions;  // that are being served
    std::vector<Region*> m_keptRegions;
    // Units that no further request of this pass may use.
    UnitWalk m_taken;
    PlanSet m_reinforced;  // a plan gets one unit in a pass
    int64_t m_nextId;
    ptrdiff_t m_insertAt = 0;  // new plans go before the optional ones
    bool m_plansAdded = false;
    bool m_urgentFound = false;
};

}  // namespace

void AssignPlansToMissions(AIMissionSet& set, AIStrategy& strategy, UnitTypeCountList& reserve,
                           std::vector<Unit*>& freeUnits) {
    const std::unique_lock working(strategy.missionWorkLock, std::try_to_lock);
    // If other work holds the lock, the pass is skipped and requests, reserve and free units stay
    // untouched.
    if (!working) return;
    CheckPlanMembership(strategy);
    Assignment(set, strategy, reserve).Run(freeUnits);
}

/*
 * Shares out a computer player's forces among its missions and turns the outcome into destinations
 * for its plans. The nuclear balance is updated first, because the edge over other players is read
 * from it. Forces are then evaluated and matched with what the missions need, and every defence
 * and invasion gets a KeepRatio from the strength it can count on. Destinations come last, set in
 * the order defence, invasion, guard, and finally the region where the leader already is.
 */
#include "ai/missions/invasion.h"
#include "ai/missions/placement.h"
#include "ai/missions/planning.h"
#include "ai/missions/supply.h"
#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"

namespace {

// In some leg of the triad the other has no answer, and in none is it ahead.
bool HasNuclearEdge(const AIMissionSet& set, const AIStrategy& strategy, int other) {
    const PlayerNuclearBalance* balance = FindNuclearBalance(set, other);
    AIStrategy* opponent = GetStrategy(other);
    if (!balance || !opponent) return false;
    bool edge = false;
    for (int type = 0; type < std::min(TriadSize, NuclearTypeCount()); type++) {
        if (GetWantedNuclearShare(strategy, type) <= 0) continue;
        // A ratio of 1.2 with own strength in this leg gives an edge. A later leg at 0.8 discards
        // it if the opponent has strength there, and leaves it standing if he has none.
        if (balance->ratioAgainstNeed[type] >= 1)
            edge |= set.TypeTable->strength[type] > 0;
        else if (GetNuclearBalanceRecord(*opponent).strength[type] > 0)
            return false;
    }
    return edge;
}

// An invasion that has had its time and is not far ahead is called off when some support is all but missing.
bool LacksVitalSupport(const AIRegionMission& mission, const AIStrategy& strategy) {
    const MissionSide &own = mission.OwnSide, &enemy = mission.EnemySide;
    // Every city counts like one more enemy unit: against 4 cities and 3 enemy units, 7 own units
    // are far ahead.
    const bool farAhead = own.MainForce().size() + own.TransitUnits.size() >=
                          mission.Region->Cities.size() + enemy.MainForce().size() + enemy.TransitUnits.size();
    if (mission.Isolated || farAhead || CurrentMap->AggressiveAISettings ||
        !IsInvasionApprovalDue(strategy, mission.Region->Index))
        return false;
    const AIStrategyDef& definition = *mission.StrategyDef;
    // With a keep factor of 1 and a threshold of 1 this is 0.05, so a support type with a critical
    // threshold of 0.8 is missing once the own share falls below 0.04.
    const float vital = GetKeepFactor(mission) * 0.05f * definition.CannotKeepRegionThresholdForSupport;
    for (int type = AuxForce; type < SupportTypeCount(); type++)
        if (enemy.TypeStrength[type] > 0 &&
            vital * definition.InvasionSupport.Row(type, false).limits.CriticalThreshold > mission.OwnShare[type])
            return true;
    return false;
}

// Counts units on the way or away and the candidates of pending requests as well as those present,
// so a mission is judged by the force it is about to have.
void ComputeMissionForceRatio(AIRegionMission& mission, const AIStrategy& strategy, bool nuclearEdge) {
    const MissionSide& own = mission.OwnSide;
    std::vector<Unit*> forces;
    for (const auto* units : {&own.TransitUnits, &own.MainForce(), &own.AwayUnits}) Append(forces, *units);
    for (const MemberRequest& request : mission.PendingRequests)  // some stand there already
        if (request.Candidate && !Holds(forces, request.Candidate)) forces.push_back(request.Candidate);

    // A force with fewer units than the region has cities fails here even with a nuclear edge,
    // which makes up only for missing support.
    const bool hopeless = mission.Kind == InvadeMission && (forces.size() < mission.Region->Cities.size() ||
                                                            (!nuclearEdge && LacksVitalSupport(mission, strategy)));
    // The 0.01 keeps the division defined when the enemy has no main force; a strength of 5 then
    // gives a ratio of about 500.
    mission.KeepRatio = hopeless ? 0 : MainStrength(forces) / (mission.EnemySide.TypeStrength[MainForce] + 0.01f);
}

// The first region given stays. Neither a destination set earlier nor the -1 of a plan without a
// leader is overwritten.
void SendIfUnassigned(AIPlan* plan, int region) {
    if (plan && plan->MissionDestination.Region == PlanDestination::NotAssigned)
        plan->MissionDestination = {.Region = region};
}

void ApplyMissionDestinations(AIMissionSet& set, AIStrategy& strategy) {
    for (const auto& plan : strategy.Plans) {
        ChooseLeader(*plan);
        // The leader must have been chosen by now, since a plan without one gets -1 and is thereby
        // closed to SendIfUnassigned.
        plan->MissionDestination = {.Region = plan->Leader ? PlanDestination::NotAssigned : -1};
    }
    for (const auto& defence : set.DefendMissions) PlaceDefencePlans(*defence, strategy);
    for (const auto& invasion : set.InvadeMissions) PlaceInvasionPlans(*invasion, strategy);
    for (const auto& guard : set.GuardMissions)
        for (const auto* units : {&std::as_const(guard->OwnSide.AwayUnits), &guard->OwnSide.MainForce()})
            for (const Unit* unit : *units) SendIfUnassigned(GetPlan(*unit), guard->Region->Index);
    for (const auto& plan : strategy.Plans)
        if (plan->Composition->CanOccupy && plan->Leader) SendIfUnassigned(plan.get(), RegionIndexOf(*plan->Leader));
}

}  // namespace

UnitTypeCountList AllocateMissionForces(AIMissionSet& set, AIStrategy& strategy) {
    strategy.reassignReserve = true;
    GetNuclearBalanceOf(set).Update(strategy);
    set.FreeSupportTypes = 0;
    set.NuclearEdgeMask = PlayersWhere([&](int other) {
        return other != strategy.player && PlayerTable[other].Active && HasNuclearEdge(set, strategy, other);
    });

    const AvailableForces forces = EvaluateMissionForces(set, strategy);
    UnitTypeCountList lackingProducers = MatchMissionSupplies(set, strategy, forces);
    for (const Unit* unit : forces.free) {
        if (AIPlan* plan = GetPlan(*unit)) plan->ForceRedeploymentForAttack = -1;
        set.FreeSupportTypes |= unit->Type->SupportType.any;
    }
    // The ratios include the candidates of pending requests, so they are worked out after the
    // supplies have been matched.
    for (const MissionList* fights : {&set.DefendMissions, &set.InvadeMissions})
        for (const auto& mission : *fights)
            ComputeMissionForceRatio(*mission, strategy, MayUseNuclearEdge(set, strategy, mission->Opponent));
    ApplyMissionDestinations(set, strategy);
    return lackingProducers;
}

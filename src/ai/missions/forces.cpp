/*
 * Compares both sides of each mission, decides which groups it wants and keeps, and collects the
 * units that can be had for other tasks. Holdings first records whom the fights lay claim to,
 * which thins out the nearby units of the missions. EvaluateMissionSides then measures strengths,
 * with the enemy's scaled up by the wanted superiority, and GroupChoice sizes the groups from
 * them. What comes out are free units and loans, the latter being units that a mission without a
 * fight would have to give up. A unit ends up in one of the two lists at most, and loans of the
 * lowest ranked missions come first.
 */
#include "ai/missions/forces.h"

#include <unordered_map>

#include "ai/groups/support_sizing.h"
#include "ai/map/point_choice.h"
#include "ai/missions/priority.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "units/unit_queries.h"

namespace {

// How much stronger than the enemy a mission wants to be.
constexpr float FightingSuperiority = 1.1f, ForcedSuperiority = 2.75f;

using UnitSet = std::unordered_set<const Unit*>;
using Loan = AvailableForces::Loan;

// ---- One mission ----

// Those that the mission's main force is made of.
std::vector<Unit*> ListOwnMainForces(const AIRegionMission& mission) {
    std::vector<Unit*> units = mission.OwnSide.MainForce();
    Append(units, mission.OwnSide.AwayUnits);
    // An attack that is still being prepared also counts the units next door as its own.
    if (mission.Kind == AttackMission) Append(units, mission.OwnSide.NearbyUnits);
    return units;
}

void MeasureSide(MissionSide& side, float mainStrength, float ratio, bool defends, int player) {
    // The ratio applies to all strengths measured here but not to the unit counts. At a
    // superiority of 1.1 an enemy of 100 counts as 110, at 2.75 as 275.
    for (CityThreat& threat : side.CityThreats) threat.Strength = MainStrength(threat.Units) * ratio;
    side.NearbyStrength = MainStrength(side.NearbyUnits) * ratio;
    for (int type = 0; type < SupportTypeCount(); type++) {
        const float strength = type == MainForce ? mainStrength : SumSupportValues(type, side.TypeUnits[type], false);
        side.TotalStrength[type] = side.TypeStrength[type] = strength * ratio;
        side.UnitCount[type] = CountUnits(side, type, defends, player);
    }
    // Must follow the loop, which sets the strength of AuxForce. A defender adds that, an attacker
    // its nearby units. AwayStrength goes in as it is, so the caller has to scale it beforehand.
    side.TotalStrength[MainForce] += side.AwayStrength + (defends ? side.TypeStrength[AuxForce] : side.NearbyStrength);
}

float SumSupportTypeForce(const std::vector<AIPlan*>& plans, int supportType) {
    float strength = 0;
    for (const AIPlan* plan : plans) strength += SumSupportValues(supportType, plan->Members, false);
    return strength;
}

// Decides which groups a mission wants, and which of those that it has it keeps.
class GroupChoice {
  public:
    GroupChoice(AIRegionMission& mission, int player) : m_mission(mission), m_player(player) {}

    void Run() {
        AIRegionMission& mission = m_mission;
        Choose(MainForce, ListOwnMainForces(mission), mission.WantedGroups, mission.WantedOptionalGroups);
        // Types with naval support are passed over unless the mission is coastal.
        for (int type = AuxForce; type < SupportTypeCount(); type++)
            if (mission.Coastal || !AISupport.types[type].NavalSupport)
                Choose(type, mission.OwnSide.TypeUnits[type], mission.WantedSupportGroups,
                       mission.WantedOptionalSupportGroups);
        for (int type = 0; type < SupportTypeCount(); type++) {
            // The part of the final strength that is already there: 30 present and 10 wanted give
            // 0.75. With nothing present and nothing wanted the share is 1, which also avoids a
            // division by zero.
            const float own = mission.OwnSide.TypeStrength[type], all = own + mission.WantedStrength[type];
            mission.OwnShare[type] = all > 0 ? own / all : 1;
        }
    }

  private:
    // The km that it takes to cover all cities from outside.
    float MeasureReach(bool land) {
        if (m_mission.Defensive || (!land && !m_mission.Coastal)) return 0;
        // Measured at most once for land and once for sea, as several support types ask for the
        // same figure.
        std::optional<float>& reach = land ? m_landReach : m_seaReach;
        if (!reach) reach = MeasureRegionCoverage(m_player, m_mission.Region->Index, land).leastToCoverAll;
        return *reach;
    }

    bool IsOnInvasion() const { return m_mission.Kind == DefendMission || m_mission.Kind == AttackMission; }

    bool IsUnderSeriousAttack() const {
        const MissionSide& enemy = m_mission.EnemySide;
        // Three enemy units are enough, or as many as there are cities if these are fewer: two for
        // a region with two cities, three for one with five. Without cities the threshold is 0, so
        // such a region always meets it when defensive.
        return m_mission.Defensive && enemy.AwayUnits.size() + enemy.MainForce().size() >=
                                          std::min<size_t>(3, m_mission.Region->Cities.size());
    }

    SupportNeed MeasureNeed(int type, const AISupportRow& row) const {
        const MissionSide &enemy = m_mission.EnemySide, &own = m_mission.OwnSide;
        SupportNeed need = EvaluateEnemyChecks(row, {enemy.UnitCount, enemy.TotalStrength},
                                               {own.UnitCount, own.TotalStrength}, IsOnInvasion());
        if (type == MainForce && m_mission.Defensive) {
            // In a defence AuxForce takes over part of the main force's task: a need of 50 with 20
            // of it present leaves 30. Where it exceeds the need, the result is 0 and not
            // negative.
            need.strength = std::max(need.strength - own.TotalStrength[AuxForce], 0.0f);
            need.count = std::max(need.count - own.UnitCount[AuxForce], 0);
        }
        return need;
    }

    // Sizes the groups of one support type. The groups led by the given units are offered to
    // SizeSupportGroups, which says which are kept and which are wanted besides; the kept ones
    // become the mission's chosen units.
    void Choose(int type, const std::vector<Unit*>& units, WantedGroupList& required, WantedGroupList& optional) {
        const AIStrategyDef& definition = *m_mission.StrategyDef;
        const AISupportRow& row = (m_mission.Defensive ? definition.DefenseSupport : definition.InvasionSupport)
                                      .Row(type, m_mission.Isolated);
        std::vector<AIPlan*> groups;
        CollectLedPlans(type, units, groups);
        // The reach is passed as a function, so that the coverage of the region is measured only
        // if the sizing asks for it.
        const SizedGroups sized =
            SizeSupportGroups(row,
                              {.player = m_player,
                               .type = type,
                               .region = m_mission.Region,
                               .need = MeasureNeed(type, row),
                               .allowOptional = IsUnderSeriousAttack(),
                               .onInvasion = IsOnInvasion(),
                               .reachLimit = [&] { return MeasureReach(!AISupport.types[type].NavalSupport); }},
                              groups);
        Append(required, sized.required);
        Append(optional, sized.optional);
        for (const AIPlan* kept : sized.kept) Append(m_mission.ChosenUnits, kept->Members);
        // What is present counts beyond the groups that the need was already set off against.
        std::erase_if(groups, [&](const AIPlan* group) { return Holds(sized.kept, group); });
        m_mission.PresentStrength[type] = SumSupportTypeForce(groups, type);
        m_mission.NeededStrength[type] = sized.missingStrength;
        // Optional groups aren't included, so they don't lower the share computed in Run.
        m_mission.WantedStrength[type] = SumSupportValues(type, sized.required, m_player);
    }

    AIRegionMission& m_mission;
    int m_player;
    std::optional<float> m_landReach, m_seaReach;
};

void EvaluateMissionSides(AIRegionMission& mission, int player, float superiority) {
    MissionSide& enemy = mission.EnemySide;
    std::vector<Unit*> inRegion = enemy.MainForce();
    Append(inRegion, enemy.TransitUnits);
    // Set before MeasureSide, which adds it to the total without scaling it.
    enemy.AwayStrength = MainStrength(enemy.AwayUnits) * superiority;
    // The enemy may well be repaired before it comes to a fight.
    MeasureSide(enemy, SumSupportValues(MainForce, inRegion, true), superiority, !mission.Defensive, mission.Opponent);
    // Our own side is measured at a ratio of 1; the superiority is asked for by enlarging the
    // enemy alone.
    MeasureSide(mission.OwnSide, MainStrength(ListOwnMainForces(mission)), 1, mission.Defensive, player);
    GroupChoice(mission, player).Run();
    // Replaces the figure used for the choice of groups by the plain main strength of the same
    // units. This has to wait until Run is done, and the total keeps the earlier value.
    enemy.TypeStrength[MainForce] = MainStrength(inRegion) * superiority;
}

// ---- Who is free ----

bool IsRedeploying(const Unit& unit) { return GetPlan(unit) && GetPlan(unit)->ForceRedeploymentForAttack != -1; }

// The units that fights have a claim on.
class Holdings {
  public:
    enum Holder { Defence, Invasion };

    // Later claims overwrite earlier ones, so a unit that is wanted for a defence and an invasion
    // is recorded under Invasion. Forced guards claim units with or without a plan, the fights
    // just those that have one.
    Holdings(const AIMissionSet& set, const AIStrategy& strategy) {
        for (const auto& guard : set.GuardMissions) {
            if (!IsForcedMission(*guard, strategy)) continue;
            const MissionSide& own = guard->OwnSide;
            for (const auto* units : {&own.MainForce(), &own.AwayUnits, &own.TransitUnits})
                for (const Unit* unit : *units) Claim(*unit, Defence);
        }
        for (const auto& defence : set.DefendMissions)
            ClaimPlanned({&defence->OwnSide.MainForce(), &defence->OwnSide.AwayUnits}, Defence);
        for (const auto& invasion : set.InvadeMissions)
            ClaimPlanned({&invasion->OwnSide.MainForce(), &invasion->OwnSide.AwayUnits, &invasion->OwnSide.NearbyUnits},
                         Invasion);
        for (const auto& plan : strategy.Plans)
            if (plan->ForceRedeploymentForAttack != -1 || plan->SpecificTarget)
                for (const Unit* member : plan->Members) m_holders[member] = Invasion;
    }

    bool IsHeld(const Unit& unit) const { return m_holders.contains(&unit); }

    // Those who are busy won't come from next door, but invaders would turn back to defend.
    void FilterMissionUnits(AIRegionMission& mission) const {
        std::erase_if(mission.OwnSide.NearbyUnits, [&](const Unit* unit) {
            const auto holder = m_holders.find(unit);
            if (holder == m_holders.end() || (holder->second == Invasion && mission.Kind == DefendMission))
                return false;
            // A unit that is being redeployed to this very region stays on its list although it is
            // held.
            return !GetPlan(*unit) || GetPlan(*unit)->ForceRedeploymentForAttack != mission.Region->Index;
        });
    }

  private:
    void Claim(const Unit& unit, Holder holder) {
        m_holders[&unit] = holder;
        // Whoever is carried by a claimed unit is claimed along with it, down through all levels.
        for (const HostedEntry& hosted : unit.Hosted) Claim(*hosted.unit, holder);
    }

    void ClaimPlanned(std::initializer_list<const std::vector<Unit*>*> lists, Holder holder) {
        for (const auto* units : lists)
            for (const Unit* unit : *units)
                if (GetPlan(*unit)) Claim(*unit, holder);
    }

    std::unordered_map<const Unit*, Holder> m_holders;
};

void CollectFreeHostedUnits(Unit& unit, const Holdings& holdings, std::vector<Unit*>& free) {
    // The search ends at a mobile main force unit: it is free if it is neither held nor in a plan,
    // and its own guests aren't looked at. Any other host is searched for guests.
    if (IsMainForce(*unit.Type) && IsMobile(*unit.Type)) {
        if (!holdings.IsHeld(unit) && !GetPlan(unit)) free.push_back(&unit);
        return;
    }
    for (Unit* guest : ListHosted(unit))
        if (IsAvailableToPlayer(*guest->Type, unit.Owner)) CollectFreeHostedUnits(*guest, holdings, free);
}

std::vector<Unit*> CollectUnclaimed(const AIStrategy& strategy, const Holdings& holdings) {
    std::vector<Unit*> free;
    // Members of a plan that is forced to redeploy are free although Holdings has them as claimed,
    // since their task is to be assigned to an attack.
    for (const auto& plan : strategy.Plans)
        if (plan->ForceRedeploymentForAttack != -1) Append(free, plan->Members);
    for (Unit* unit : ListUnitsOf(strategy.player)) {
        const bool isBase = !IsMobile(*unit->Type) && IsAvailableToPlayer(*unit->Type, unit->Owner);
        if (isBase || IsMainForce(*unit->Type)) CollectFreeHostedUnits(*unit, holdings, free);
        // Catches units whose own plan is being redeployed but that haven't been listed yet.
        if (IsRedeploying(*unit) && !Holds(free, unit)) free.push_back(unit);
    }
    return free;
}

// Whoever leads a group, or has none, and is wanted by no mission.
void AddUnwanted(const AIStrategy& strategy, UnitSet wanted, AvailableForces& forces) {
    // Units already free or on loan are added to the set so that they aren't listed a second time.
    wanted.insert(forces.free.begin(), forces.free.end());
    for (const Loan& loan : forces.loans) wanted.insert(loan.unit);
    for (Unit* unit : ListUnitsOf(strategy.player)) {
        const AIPlan* plan = GetPlan(*unit);
        // Members that don't lead are passed over; their leader stands for the group.
        if (wanted.contains(unit) || (plan && plan->Leader != unit)) continue;
        if (IsOperational(*unit) && IsMobile(*unit->Type) && !IsFlyingClass(unit->Type->UnitClass))
            forces.free.push_back(unit);
    }
}

bool CanBeLent(const Unit& unit) {
    const AIPlan* plan = GetPlan(unit);
    // A leader may be lent with its group. Another member may leave only if the composition lets
    // it be detached, and a plan with a specific target lends nobody.
    if (plan && (plan->SpecificTarget || (plan->Leader != &unit && !plan->Composition->CanDetachOptionals)))
        return false;
    return IsMobile(*unit.Type) && !unit.Type->Slave;
}

// Of the missions that count on a unit: that of its plan's region, or without one the most important.
AIRegionMission* FindLender(const Unit& unit, const std::vector<AIRegionMission*>& missions) {
    const AIPlan* plan = GetPlan(unit);
    const Region* home = plan ? GetRegionByIndex(plan->Region) : nullptr;
    AIRegionMission* lender = nullptr;
    for (AIRegionMission* mission : missions)
        if (home ? mission->Region == home : !lender || CompareMissionPriority(*mission, MainForce, *lender))
            lender = mission;
    return lender;
}

// Leaves one loan for each unit that can be had.
void SelectLoans(AvailableForces& forces) {
    std::unordered_map<const Unit*, std::vector<AIRegionMission*>> claims;
    // The claims must be complete before the first lender is chosen, because a unit can be on the
    // lists of several missions.
    for (const Loan& loan : forces.loans) claims[loan.unit].push_back(loan.mission);
    UnitSet met(forces.free.begin(), forces.free.end());
    for (const Loan& loan : std::exchange(forces.loans, {})) {
        // The set starts with the free units, so one that is free gets no loan besides, and
        // repeated loans of a unit are looked at once.
        if (!met.insert(loan.unit).second || !CanBeLent(*loan.unit)) continue;
        if (AIRegionMission* lender = FindLender(*loan.unit, claims[loan.unit]))
            forces.loans.push_back({loan.unit, lender});
    }
}

void SortLoans(const AIMissionSet& set, std::vector<Loan>& loans) {
    std::vector<AIRegionMission*> ranking = ListMissions(set);
    SortMissions(ranking, CompareMissionPriority, MainForce);
    std::unordered_map<const AIRegionMission*, size_t> places;  // the last one is 1; others have none
    // With three missions the places are 3, 2 and 1, so the ascending sort puts the loans of the
    // mission ranked last in front. Within a mission the UID gives a fixed order.
    for (size_t i = 0; i < ranking.size(); i++) places[ranking[i]] = ranking.size() - i;
    std::ranges::sort(loans, {}, [&](const Loan& loan) { return std::pair(places[loan.mission], loan.unit->UID); });
}

}  // namespace

bool IsForcedMission(const AIRegionMission& mission, const AIStrategy& strategy) {
    const Region& region = *mission.Region;
    // A defensive mission is forced by the strategy's list alone; against others, the surrender of
    // the region's owner has the same effect as being listed.
    if (mission.Defensive) return Holds(strategy.ForcedDefenceRegion, region.Index);
    return Holds(strategy.ForcedInvasionRegion, region.Index) || HasSurrendered(region.Owner);
}

// Call it once per round of planning: each call counts down the approvals of the invasions and
// appends to the missions' chosen units and wanted groups.
AvailableForces EvaluateMissionForces(AIMissionSet& set, AIStrategy& strategy) {
    // Has to be built before the filter runs, because it reads the nearby units of the invasions,
    // which the filter may remove.
    const Holdings holdings(set, strategy);
    for (AIRegionMission* mission : ListMissions(set)) holdings.FilterMissionUnits(*mission);
    AvailableForces forces{CollectUnclaimed(strategy, holdings), {}};

    UnitSet used;
    auto use = [&](const std::vector<Unit*>& units) { used.insert(units.begin(), units.end()); };
    for (AIRegionMission* mission : ListMissions(set)) {
        const MissionSide& own = mission->OwnSide;
        const bool forced = IsForcedMission(*mission, strategy);
        if (mission->Kind == InvadeMission) CountDownInvasionApproval(strategy, mission->Region->Index);
        // Fighting missions lend nothing. Their chosen, main force and transit units are marked as
        // used, which keeps them from being taken for unwanted ones.
        if (mission->Kind == DefendMission || mission->Kind == InvadeMission) {
            EvaluateMissionSides(*mission, strategy.player, forced ? ForcedSuperiority : FightingSuperiority);
            for (const auto* units : {&std::as_const(mission->ChosenUnits), &own.MainForce(), &own.TransitUnits})
                use(*units);
            continue;
        }
        EvaluateMissionSides(*mission, strategy.player, 1);
        // The units that a guard or attack mission would keep are offered as loans, those of a
        // forced guard included.
        for (Unit* unit : mission->ChosenUnits) forces.loans.push_back({unit, mission});
        if (mission->Kind != GuardMission || !forced) continue;
        // A forced guard also keeps its remaining units from being listed as free.
        use(own.TransitUnits);
        use(own.AwayUnits);
        for (const auto& units : own.TypeUnits) use(units);
    }

    AddUnwanted(strategy, std::move(used), forces);
    // Dead and suspended units are removed before the loans are selected, so they neither become
    // loans nor block one.
    std::erase_if(forces.free, [](const Unit* unit) { return unit->AISuspended || !IsAlive(*unit); });
    std::erase_if(forces.loans, [](const Loan& loan) { return loan.unit->AISuspended || !IsAlive(*loan.unit); });
    SelectLoans(forces);
    SortLoans(set, forces.loans);
    return forces;
}

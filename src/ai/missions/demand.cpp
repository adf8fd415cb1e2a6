/*
 * Works out which groups a computer player should build next. One part polls the missions for the
 * groups they want, grades these by urgency and keeps the most pressing grade; nuclear groups are
 * listed separately with fixed grades. The other part looks for support types in which missions
 * fall below their critical threshold, and can name the compositions that would help against the
 * worst shortfall.
 */
#include "ai/missions/demand.h"

#include "ai/missions/invasion.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "rules/units/unit_type.h"

namespace {

// Gathers what the missions want, by how pressing it is.
class DemandPoll {
  public:
    void AddMissionDemand(const AIRegionMission& mission, DemandList& demand) {
        constexpr int FightLevel = 2, OptionalDiscount = 2;
        const bool fights = mission.Kind == DefendMission || mission.Kind == InvadeMission;
        // Fights get 2, reachable missions their Urgent value and unreachable ones -1. Optional
        // groups rank 2 lower, so those of a fight are level with the required groups of a
        // reachable mission that is not urgent.
        const int level = fights ? FightLevel : mission.Reachable ? mission.Urgent : -1;
        auto add = [&](const WantedGroupList& groups, int groupLevel, bool votes) {
            for (const AIGroupEntry* group : groups) {
                // The highest level seen so far, which is final only when the last mission has
                // been added.
                m_level = std::max(m_level, groupLevel);
                m_votes[group->composition->index] += votes;
                demand.push_back({group->composition, false, !mission.Defensive, groupLevel, mission.Region->Index});
            }
        };
        add(mission.WantedGroups, level, true);
        add(mission.WantedOptionalGroups, level - OptionalDiscount, false);
        add(mission.WantedSupportGroups, level, true);
        add(mission.WantedOptionalSupportGroups, level - OptionalDiscount, true);
    }

    void AddMostWanted(DemandList& demand) const {
        auto most = std::ranges::max_element(m_votes);
        // Carries the highest level, so DropLessPressing keeps it. Among compositions with equal
        // votes the first in the table wins.
        if (most != m_votes.end() && *most > 0)
            demand.push_back({AICompositions()[most - m_votes.begin()], false, true, m_level, -1});
    }

    void DropLessPressing(DemandList& demand) const {
        demand.remove_if([&](const DemandEntry& entry) { return entry.Level < m_level; });
    }

  private:
    // Lower than the least level handed out, which is -3 for optional groups of an unreachable
    // mission.
    int m_level = -10;
    std::vector<int> m_votes = std::vector<int>(AICompositions().size());
};

// The worst of several shortfalls.
struct Shortfall {
    const AIRegionMission* mission = nullptr;
    int type = -1;
    float size = -1;

    void Consider(const AIRegionMission* where, int ofType, float wanted, float held) {
        // Relative to what is wanted, so types of different scale can be compared: 0.2 held of 0.8
        // wanted gives a gap of about 0.75.
        const float gap = (wanted - (held + 0.001f)) / wanted;
        if (type == -1 || gap > size) *this = {where, ofType, gap};
    }
};

void Favour(const WantedGroupList& groups, int player, AIRoleMasks UnitType::*roles, int role,
            CompositionSet& favoured) {
    for (const AIGroupEntry* group : groups) {
        const UnitType* leader = group->composition->LeadingMember().FindAvailableType(player);
        // The shift binds tighter than the mask, so this tests the bit of the role. A group for
        // which the player has no leading type available is passed over.
        if (leader && (leader->*roles).any >> role & 1) favoured.insert(group->composition);
    }
}

struct SupportReview {
    CompositionSet* favoured = nullptr;
    uint32_t lacking = 0;
    Shortfall worst{};

    void MarkLackingSupport(const AIRegionMission& mission, bool evenUnopposed) {
        const AISupportTable& table =
            mission.Defensive ? mission.StrategyDef->DefenseSupport : mission.StrategyDef->InvasionSupport;
        for (int type = 0; type < SupportTypeCount(); type++) {
            const AISupportRow& row = table.Row(type, mission.Isolated);
            if (mission.OwnShare[type] >= row.limits.CriticalThreshold) continue;
            // An attack that lacks even its main force needs no support yet.
            if (type == MainForce && !mission.Defensive && !mission.StagingMission) return;
            const bool opposed = GetOpposingStrength(mission, type, row) > 0;
            // A shortfall without opposing strength counts only for a staging mission or when the
            // caller asks for it.
            if (!opposed && !evenUnopposed && !mission.StagingMission) continue;
            // Support type 2, for example, sets the bit with value 4.
            lacking |= 1u << type;
            if (type != MainForce) {
                // Only opposed shortfalls compete for the worst; an unopposed one still sets its
                // bit.
                if (opposed) worst.Consider(&mission, type, row.limits.CriticalThreshold, mission.OwnShare[type]);
            } else if (favoured) {
                for (const AIGroupEntry* group : mission.WantedGroups) favoured->insert(group->composition);
            }
        }
    }
};

void FavourNuclearGroups(AIMissionSet& set, const AIStrategy& strategy, CompositionSet& favoured) {
    GetNuclearBalanceOf(set);
    const PlayerNuclearBalance* own = FindNuclearBalance(set, strategy.player);
    if (!own) return;
    Shortfall worst;
    for (int type = 0; type < NuclearTypeCount(); type++)
        if (const float wanted = GetWantedNuclearShare(strategy, type); own->shareOfWanted[type] < wanted)
            worst.Consider(nullptr, type, wanted, own->shareOfWanted[type]);
    if (worst.size > 0) Favour(own->required, strategy.player, &UnitType::NuclearType, worst.type, favoured);
}

}  // namespace

void CollectCompositionDemand(const AIMissionSet& set, const std::vector<Region*>& ownRegions,
                              std::vector<DemandList>& byRegion, DemandList& global) {
    DemandPoll poll;
    for (const AIRegionMission* mission : ListMissions(set)) {
        // The position in ownRegions is also the index into byRegion, so both must be in the same
        // order. A defensive mission outside the own regions adds neither entries nor votes.
        const auto own = std::ranges::find(ownRegions, mission->Region);
        if (!mission->Defensive)
            poll.AddMissionDemand(*mission, global);
        else if (own != ownRegions.end())
            poll.AddMissionDemand(*mission, byRegion[own - ownRegions.begin()]);
    }
    // Needs the votes of all missions, and must come before the lists are cut down to the final
    // level.
    poll.AddMostWanted(global);
    for (DemandList& demand : byRegion) poll.DropLessPressing(demand);
    poll.DropLessPressing(global);
}

void AddTypeTableDemand(AIMissionSet& set, int player, DemandList& demand) {
    GetNuclearBalanceOf(set);
    const PlayerNuclearBalance* own = FindNuclearBalance(set, player);
    if (!own) return;
    // Required groups get level 0 and optional ones -1. Region -1 ties them to no region.
    for (const AIGroupEntry* group : own->required) demand.push_back({group->composition, false, true, 0, -1});
    for (const AIGroupEntry* group : own->optional) demand.push_back({group->composition, false, true, -1, -1});
}

uint32_t ChooseLackingSupport(AIMissionSet& set, const AIStrategy& strategy, CompositionSet* favoured) {
    SupportReview review{favoured};
    // Guards against target players come first and count unopposed gaps too; attacks on targets
    // follow. Guards against other players are looked at only if nothing was lacking so far.
    for (const auto& guard : set.GuardMissions)
        if (guard->Reachable && set.TargetMask.Has(guard->Opponent)) review.MarkLackingSupport(*guard, true);
    for (const auto& attack : set.AttackMissions)
        if (attack->Reachable && set.TargetMask.Has(attack->Region->Owner)) review.MarkLackingSupport(*attack, false);
    if (!review.lacking)
        for (const auto& guard : set.GuardMissions)
            if (guard->Reachable && !set.TargetMask.Has(guard->Opponent)) review.MarkLackingSupport(*guard, false);

    if (!favoured) return review.lacking;
    // Support groups are favoured for the single worst shortfall, and not for every type whose bit
    // is set.
    if (const Shortfall& worst = review.worst; worst.mission)
        Favour(worst.mission->WantedSupportGroups, strategy.player, &UnitType::SupportType, worst.type, *favoured);
    FavourNuclearGroups(set, strategy, *favoured);
    return review.lacking;
}

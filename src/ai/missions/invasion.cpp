/*
 * Picks the attack missions that are to become invasions, then frees the plans around an invaded
 * region and declares the wars that follow. ChooseInvasionTargets first takes approved regions and
 * those of surrendered owners, then puts the other hostile ones through a readiness test, nuclear
 * deterrence and diplomatic approval, in that order. The tests read strengths, shares and wanted
 * groups stored in the missions, so those must be measured beforehand. War is declared from the
 * set's InvadeMissions, not from the chosen list, so a choice has no such effect until it is
 * entered there.
 */
#include "ai/missions/invasion.h"

#include "ai/missions/priority.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "net/messages/diplomacy.h"
#include "rules/missiles/ai_categories.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

// What makes a player bolder than its forces alone would.
struct Boldness {
    bool cityStrike = false;  // any city taken scores
    bool nuclearEdge = false;
    bool mayUseNuclear = false;
};

const AISupportRow& InvasionRow(const AIRegionMission& mission, int supportType) {
    return mission.StrategyDef->InvasionSupport.Row(supportType, mission.Isolated);
}

// Without groups for it, or beyond the sea without anything that could carry them, an invasion is given up at once.
bool HasMeansToInvade(const AIRegionMission& mission, int player) {
    auto suits = [&](const AIGroupEntry& entry) {
        // By land any listed group will do. For an isolated region the entry itself or one of its
        // alternatives must have a transport composition, whether by air, sea or under water. An
        // empty group list means no invasion in either case.
        constexpr int AnyTransport = AirTransportKind | SeaTransportKind | SubwaterTransportKind;
        return !mission.Isolated || !FindTransportCompositions(*entry.composition, player, AnyTransport).empty();
    };
    return std::ranges::any_of(InvasionRow(mission, MainForce).groups, [&](const AIGroupEntry& entry) {
        return suits(entry) || std::ranges::any_of(entry.alternatives, suits);
    });
}

// Gives one bit per support type that falls short. The main force is left out because
// IsReadyToInvade tests it separately.
uint32_t GetLowSupportMask(const AIRegionMission& mission) {
    const float factor = GetKeepFactor(mission);
    uint32_t low = 0;
    for (int type = AuxForce; type < SupportTypeCount(); type++) {
        const AISupportRow& row = InvasionRow(mission, type);
        // The threshold shrinks with the keep factor: at a factor of 0.5 and a threshold of 0.8, a
        // share of 0.4 is enough. A type that the enemy gives no cause for is not counted as
        // lacking.
        if (factor * row.limits.CriticalThreshold > mission.OwnShare[type] &&
            GetOpposingStrength(mission, type, row) > 0)
            low |= 1u << type;
    }
    return low;
}

// A region that nobody defends only takes a unit for each city.
void AskForOccupiers(const AIRegionMission& mission, AIStrategy& strategy, const Boldness& boldness) {
    if (mission.WantedGroups.empty() || (mission.EnemySide.TypeStrength[MainForce] > 0 && !boldness.nuclearEdge))
        return;
    // Bit 0 is the main force, the first support type.
    const bool noneFree = !(strategy.GetMissionSet().FreeSupportTypes & 1);
    // Missing support stops the request, except with a nuclear edge while no main force is free.
    if (!mission.WantedSupportGroups.empty() && GetLowSupportMask(mission) && !(boldness.nuclearEdge && noneFree))
        return;
    // Only the leading member of the first wanted group is asked for, and nothing at all if the
    // player has no available type for it.
    if (UnitType* type = mission.WantedGroups.front()->composition->LeadingMember().FindAvailableType(strategy.player))
        RequestUnitType(strategy, *type, nullptr);
}

// Tests run from treaties to unit count, means, main force and support. A mission adds to
// `lowSupport` only when support is all that holds it back, so the mask does not name types for
// invasions that would fail anyway.
bool IsReadyToInvade(const AIRegionMission& mission, AIStrategy& strategy, const Boldness& boldness,
                     uint32_t& lowSupport) {
    const int owner = mission.Region->Owner;
    if (IsPeaceTimerActive() || IsCeaseFireActive(strategy.player, owner) ||
        IsAttackBlockedWith(strategy.player, owner))
        return false;
    const int units = CountSideUnitsInRegion(mission, mission.OwnSide);
    const int cities = static_cast<int>(mission.Region->Cities.size());
    if (units >= cities) {
        if (!HasMeansToInvade(mission, strategy.player)) return false;
        if (mission.OwnShare[MainForce] < InvasionRow(mission, MainForce).limits.CriticalThreshold) return false;
        // Despite the name, a positive value is a surplus: HasForcesToSpare adds it as strength
        // left over. The invasion needs more of it than the slack.
        if (GetAttackNeed(mission, MainForce) <= NeedSlack) return false;
        // In these cases gaps in support neither stop the invasion nor get reported.
        if (CurrentMap->AggressiveAISettings || boldness.mayUseNuclear || mission.WantedSupportGroups.empty())
            return true;
        const uint32_t low = GetLowSupportMask(mission);
        lowSupport |= low;
        return !low;
    }
    // A nuclear edge alone does not tempt across the sea; that takes a city strike and a coast to
    // start from.
    const bool tempted =
        mission.Isolated ? boldness.cityStrike && mission.StagingMission : boldness.cityStrike || boldness.nuclearEdge;
    // The division rounds down: with 5 cities, 2 to 4 units lead to a request, and with a single
    // city even none will do.
    if (tempted && units >= cities / 2) AskForOccupiers(mission, strategy, boldness);
    return false;
}

// Whether what is left over on some borders makes up for what others lack.
bool HasForcesToSpare(const AIMissionSet& set, int player) {
    const PlayerSet enemies = GetEnemyMask(player);
    // While there are enemies, everybody else is ignored. Without any, only cease-fire partners
    // and permanent allies are.
    const PlayerSet harmless =
        enemies ? PlayerSet::Everybody - enemies : GetCeaseFirePlayers(player) | GetPermanentAllyMask(player);
    auto matters = [&](const AIRegionMission& mission, int other, PlayerSet ignored) {
        return mission.Reachable && !ignored.Has(other) && !IsAttackBlockedWith(player, other);
    };
    // Surpluses of attacks are set against shortfalls of guards. Attacks at 3 and -1 with guards
    // at -2 and 4 give 3 - 2 = 1, which is enough. Weak attacks cost nothing, overmanned guards
    // add nothing, and with no mission that matters the answer is true.
    float balance = 0;
    for (const auto& attack : set.AttackMissions)
        if (matters(*attack, attack->Region->Owner, harmless))
            balance += std::max(GetAttackNeed(*attack, MainForce), 0.0f);
    for (const auto& guard : set.GuardMissions)
        if (matters(*guard, guard->Opponent, harmless | set.NuclearEdgeMask) && !guard->WantedGroups.empty())
            balance += std::min(GetMissionNeed(*guard, MainForce), 0.0f);
    return balance >= 0;
}

// For each nuclear type the better of the two ratios must reach the wanted share, and a single
// type below it deters. With 0.5 wanted, 0.3 and 0.6 pass while 0.3 and 0.4 deter. A player
// already at war is not deterred.
bool IsDeterredBy(const AIMissionSet& set, const AIStrategy& strategy, int other) {
    const PlayerNuclearBalance* balance = FindNuclearBalance(set, other);
    if (IsAtWarWith(strategy.player, other) || !balance || balance->required.empty()) return false;
    for (int type = 0; type < NuclearTypeCount(); type++)
        if (std::max(balance->shareOfWanted[type], balance->ratioAgainstNeed[type]) <
            GetWantedNuclearShare(strategy, type))
            return true;
    return false;
}

}  // namespace

float GetOpposingStrength(const AIRegionMission& mission, int supportType, const AISupportRow& row) {
    const std::vector<float>& enemy = mission.EnemySide.TypeStrength;
    float strength = enemy[supportType];
    // A row may list its own type among the checks; skipping it keeps that strength from counting
    // twice.
    for (const AIEnemyCheck& check : row.limits.checks)
        if (check.supportType != supportType) strength += enemy[check.supportType];
    return strength;
}

bool MayUseNuclearEdge(const AIMissionSet& set, const AIStrategy& strategy, int against) {
    return set.NuclearEdgeMask.Has(against) &&
           !(strategy.DisabledWeaponCategoriesBitscale & AICategoryMasks[StrategicCategory]);
}

float GetKeepFactor(const AIRegionMission& mission) {
    const MissionSide& side = mission.EnemySide;
    const float own =
        mission.PresentStrength[MainForce] + mission.AssignedStrength[MainForce] + mission.OwnSide.NearbyStrength;
    const float enemy = side.TypeStrength[MainForce] + side.AwayStrength + side.NearbyStrength +
                        (IsAuxiliaryMerged() ? side.TypeStrength[AuxForce] : 0);
    // Own 200 against 100 gives 0.5, and 1000 against 100 is held at 0.25, as long as the slack
    // does not outweigh the lead. Up to 1.25 times the enemy the full share is needed.
    return own > enemy * 1.25f + NeedSlack ? std::max(0.25f, enemy / own) : 1;
}

// Without any boldness the readiness test cannot reach the request for occupiers, so asking here
// orders no units. The support mask is dropped.
bool CanInvadeNow(const AIRegionMission& mission, AIStrategy& strategy) {
    uint32_t lowSupport = 0;
    return IsReadyToInvade(mission, strategy, {}, lowSupport);
}

bool ChooseInvasionTargets(const AIMissionSet& set, bool mayBegin, AIStrategy& strategy, RegionFlags skipped,
                           std::vector<AIRegionMission*>& chosen, uint32_t& lowSupport) {
    for (const auto& attack : set.AttackMissions) {
        if (!attack->AttackApproved && !HasSurrendered(attack->Region->Owner)) continue;
        // Marking the region keeps it from being chosen twice and from being tested again in the
        // second loop.
        if (!std::exchange(skipped[attack->Region->Index], 1)) chosen.push_back(attack.get());
    }
    // Once something is chosen, the conditions for beginning no longer matter. Otherwise one
    // defend mission is enough to rule out a new attack.
    if (chosen.empty() && !(mayBegin && set.DefendMissions.empty() && HasForcesToSpare(set, strategy.player)))
        return false;

    const bool cityStrike =
        set.InvadeMissions.empty() && CurrentMap->ScoringMode == ScoringConquest && strategy.CurrentBuildStage == 0;
    for (const auto& attack : set.AttackMissions) {
        const int owner = attack->Region->Owner;
        if (skipped[attack->Region->Index] || !set.HostileMask.Has(owner)) continue;
        const Boldness boldness{cityStrike, set.NuclearEdgeMask.Has(owner), MayUseNuclearEdge(set, strategy, owner)};
        // Approval comes last so that diplomacy is asked only about targets that pass the other
        // tests. Readiness comes first, so even a deterred target can report missing support or
        // ask for occupiers.
        if (IsReadyToInvade(*attack, strategy, boldness, lowSupport) && !IsDeterredBy(set, strategy, owner) &&
            strategy.diplomacy.RequestAttackApproval(owner, ApproveMissions))
            chosen.push_back(attack.get());
    }
    // True means that invading was open to the player; `chosen` may still be empty.
    return true;
}

void ForceRedeployForInvasion(const AIRegionMission& mission) {
    PlanSet met;
    auto redeploy = [&](const std::vector<Unit*>& units, bool onlyOverLand) {
        for (const Unit* unit : units) {
            AIPlan* plan = GetPlan(*unit);
            if (!plan || !met.insert(plan).second || (onlyOverLand && !mission.Region->HasConnectionAreaOf(*unit)))
                continue;
            // -1 means that no redeployment is set. A plan already bound to another region or to a
            // specific target keeps its task.
            if (plan->ForceRedeploymentForAttack == -1 && !plan->SpecificTarget)
                plan->ForceRedeploymentForAttack = mission.Region->Index;
        }
    };
    const MissionSide& own = mission.OwnSide;
    for (const auto& units : own.TypeUnits) redeploy(units, false);
    redeploy(own.AwayUnits, false);
    // Neighbouring units come by land, so only they must share a connected area with the region.
    redeploy(own.NearbyUnits, true);
    redeploy(own.TransitUnits, false);
}

void DeclareWarOnInvasionTargets(const AIMissionSet& set, const AIStrategy& strategy) {
    const int player = strategy.player;
    for (const auto& invasion : set.InvadeMissions) {
        const int owner = invasion->Region->Owner;
        // Units in transit, away or next door do not count here: war waits until the region's own
        // main force stands in it.
        if (invasion->OwnSide.MainForce().empty() || !CanDeclareWar(player, owner) || AwaitsAnswer(player, owner))
            continue;
        // A partner has taken the region from the enemy, or the enemy has become one.
        if (!IsAlliedWith(player, owner) || IsRegionApproved(strategy, invasion->Region->Index))
            ChangeRelation(player, owner, RelationWar, 0);
    }
}

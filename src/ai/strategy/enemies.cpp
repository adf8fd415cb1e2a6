#include "ai/strategy/enemies.h"

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/diplomacy/war_course.h"
#include "ai/missions/planning.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/settings.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "net/messages/ai_settings.h"
#include "players/economy/statistics.h"
#include "rules/missiles/ai_categories.h"
#include "rules/technologies/research.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

float ScoreSum(int player) { return PlayerTable[player].Score + PlayerTable[player].ScoreExtra; }

// ---- Whom the missions concern ----

PlayerSet FindWeaker(int player, PlayerSet among) {
    constexpr float EvenShare = 0.5f;
    return PlayersWhere([&](int other) {
        return among.Has(other) && GetPowerBalance(player, other, true, GetGlobalTension()) > EvenShare;
    });
}

// A human is expected to strike sooner.
bool IsCeaseFireEndingSoon(int player, int other) {
    int64_t left = StateOf(player).CeaseFire[other] - CurrentWorldTick();
    return (PlayerTable[other].AI ? left : left / 4) < CurrentMap->CeasefireTimeout;
}

PlayerStandings SurveyPlayers(const AIStrategy& strategy) {
    constexpr int Easy = 1;
    const int player = strategy.player;
    PlayerStandings to;
    to.self = PlayerSet(player);
    to.everybody = PlayersWhere([](int) { return true; });
    to.partners = GetSideMask(player);
    to.permanent = GetPermanentSideMask(player);
    to.doubtful = to.partners - to.permanent;
    to.doubtful -= FindWeaker(player, to.doubtful & GetActivePlayerMask());
    to.neighbours = CurrentMap->PlayerNeighbourMasks[player];
    to.humans = PlayersWhere([](int other) { return !PlayerTable[other].AI; });
    // A war with somebody who has lost his connection goes on.
    to.untouchable = NationOf(strategy).BlockedAttackBitscale | PlayersWhere([&](int other) {
                         return !PlayerTable[other].Active && !HasSurrendered(other) && !IsAtWarWith(player, other);
                     });
    to.ceaseFire = GetCeaseFirePlayers(player);
    to.ceaseFireEnding = to.ceaseFire & PlayersWhere([&](int other) { return IsCeaseFireEndingSoon(player, other); });
    to.enemies = (GetLiveEnemyMask(player) | strategy.ForceGlobalAttackBitscale) - to.untouchable;

    to.prey = to.neighbours & PlayersWhere(HasSurrendered);
    for (const InvasionApproval& approval : strategy.ApprovedForInvasion)
        to.prey |= (PlayerSet(approval.owner) & to.everybody) - to.permanent;
    to.prey -= to.untouchable;
    for (const auto& region : CurrentMap->Regions)
        if (region->Owner == player) to.intruders |= region->OccupationBitscale & to.enemies;

    to.rivals = to.neighbours - (to.untouchable | to.prey | to.enemies | to.partners | to.ceaseFire);
    to.weakRivals = FindWeaker(player, to.rivals);
    to.sparesHumans = GetGameDifficulty() <= Easy;
    return to;
}

// ---- Whom the plans attack ----

bool IsAtSeriousWar(int player, int other) {
    return IsAtWarWith(player, other) && HasIntensified(PlayerTable[player].WarStats[other]);
}

PlayerSet ChooseGlobalAttackMask(const AIStrategy& strategy, bool ready) {
    if (ready && !InConquestMode()) return PlayerSet::Everybody;
    return strategy.ForceGlobalAttackBitscale | PlayersWhere([&](int other) {
               return PlayerTable[other].Active &&
                      (ready ? IsAtWarWith(strategy.player, other) : IsAtSeriousWar(strategy.player, other));
           });
}

PlayerSet FindWartimeTargets(int player) {
    PlayerSet targets;
    for (int other : GetActiveAIPlayerMask()) {
        const AIStrategy* strategy = GetStrategy(other);
        if (!strategy || !strategy->WartimeEconomy.active || !IsPlayer(strategy->WartimeEconomy.Against)) continue;
        int against = strategy->WartimeEconomy.Against;
        if (IsAlliedWith(player, other) || (!IsAlliedWith(player, against) && !IsAtWarWith(player, other)))
            targets.Add(against);
    }
    return targets;
}

bool HasLostTooManyPeople(int player) {
    const StatisticsTable& statistics = CurrentStatistics();
    auto once = static_cast<float>(statistics.ownerInitialPopulation[player]);
    return once > 0 && (once - static_cast<float>(statistics.ownerPopulation[player])) / once > LossTolerance;
}

bool JustifiesStrategicWeapons(const AIStrategy& strategy, int other) {
    const int player = strategy.player;
    if (other == player || !PlayerTable[other].Active || !IsAtWarWith(player, other)) return false;
    return IsAtSeriousWar(player, other) || PlayerTable[other].WarStats[player].ev[StrategicHit] ||
           (strategy.GetMissionSet().NuclearEdgeMask.Has(other) && PlayerTable[player].WarStats[other].ev[Provocation]);
}

uint32_t ChooseHeldBackWeapons(const AIStrategy& strategy) {
    uint32_t strategic = AICategoryMasks[StrategicCategory], held = strategy.DisabledWeaponCategoriesBitscale;
    bool released = bool(PlayersWhere([&](int other) { return JustifiesStrategicWeapons(strategy, other); }));
    return released ? held & ~strategic : held | strategic;
}

// A player that isn't ready for more still answers a human's limited attack on its cities.
PlayerSet ChooseCitiesInPeace(const AIStrategy& strategy) {
    const int player = strategy.player;
    bool unready = std::ranges::any_of(strategy.definition->NoNukeCitiesBefore, [&](const AITechRequirement& entry) {
        return !IsTechnologyResearched(*entry.technology, player);
    });
    if (!unready) return strategy.ForceGlobalAttackBitscale;
    PlayerSet ahead = PlayersWhere([&](int other) { return PlayerTable[other].Score > PlayerTable[player].Score; });
    return strategy.ForceGlobalAttackBitscale | (strategy.LimitedAttackBitscale & (ahead | FindWartimeTargets(player)) &
                                                 (GetEnemyMask(player) - GetActiveAIPlayerMask()));
}

// Enemies who have struck at clearly more cities than they have lost.
PlayerSet FindCityBombers(int player) {
    return GetLiveEnemyMask(player) & PlayersWhere([&](int other) {
               int32_t theirs = PlayerTable[other].b_c[player], own = PlayerTable[player].b_c[other];
               return theirs > own && (own == 0 || own + 1 < theirs);
           });
}

void EndLimitedAttack(AIStrategy& strategy, int other) {
    if (!strategy.LimitedAttackBitscale.Has(other)) return;
    strategy.job.countdown = 0;
    strategy.LimitedAttackBitscale.Remove(other);
    Tell(AILimitedAttack{strategy.player, strategy.LimitedAttackBitscale});
}

// False once the attack's time is over.
bool ContinueLimitedAttack(AIStrategy& strategy, int other) {
    constexpr int64_t Duration = 24000, Rest = 144000;
    const int64_t now = CurrentWorldTick();
    AttackInfo& attack = strategy.AttackInfo[other];
    if (!attack.active) attack = {true, now, now + Duration, ScoreSum(other), ScoreSum(strategy.player)};
    if (now <= attack.Finish) return true;
    EndLimitedAttack(strategy, other);
    if (now > attack.Finish + Rest) attack.active = false;
    return false;
}

PlayerSet ChooseRetaliation(AIStrategy& strategy) {
    const int player = strategy.player;
    const PlayerSet enemies = GetLiveEnemyMask(player);
    PlayerSet targets = strategy.LimitedAttackBitscale | NationOf(strategy).AttackersBitscale | enemies;
    for (int other = 0; other < PlayerCount; other++) {
        bool forgiven = !InConquestMode() && !strategy.LimitedAttackBitscale.Has(other) &&
                        (PlayerTable[player].Score > PlayerTable[other].Score || IsAlliedWith(player, other));
        if (forgiven) strategy.AttackInfo[other].active = false;
        if (forgiven || ((targets - enemies).Has(other) && !ContinueLimitedAttack(strategy, other)))
            targets.Remove(other);
    }
    return targets;
}

// The fouler the world, the fewer are spared.
PlayerSet ChooseLastEnemies(int player, const AIDifficultyLimits& limits) {
    const float pollution = CurrentMap->GlobalPollution;
    const PlayerSet others = GetActivePlayerMask() - PlayerSet(player);
    PlayerSet targets = others - GetSideMask(player);
    if (!targets || pollution > limits.KillAllButAlliesWithLessScore)
        targets =
            others - PlayersWhere([&](int i) { return IsAlliedWith(player, i) && ScoreSum(i) < ScoreSum(player); });
    return !targets || pollution > limits.KillAll ? others : targets;
}

PlayerSet WidenToGlobalAttack(AIStrategy& strategy, PlayerSet targets) {
    AIStrategyJob& job = strategy.job;
    const AIDifficultyLimits& limits = GetDifficultyLimits();
    if ((job.globalAttack && job.nuclearForcesReady) || (job.warStart && !InConquestMode()) ||
        (IsTutorialRunning() && TutorialLetsComputerAct())) {
        job.globalAttack = true;
        targets |= GetAttackMask(strategy, false);
    }
    if (!job.globalAttack && strategy.ForceGlobalAttackBitscale) {
        job.globalAttack = true;
        targets = strategy.ForceGlobalAttackBitscale;
        NationOf(strategy).AttackersBitscale |= targets;
    }
    if (!InConquestMode() && CurrentMap->GlobalPollution > limits.KillAllButAllies) {
        job.globalAttack = true;
        targets = ChooseLastEnemies(strategy.player, limits);
    }
    return targets;
}

PlayerSet KeepApproved(AIStrategy& strategy, PlayerSet targets) {
    if (PlayerTable[strategy.player].Suspended || PlayerTable[strategy.player].AIDiplomacySuspended) return targets;
    for (int other : targets - GetEnemyMask(strategy.player))
        if (!strategy.diplomacy.RequestAttackApproval(other, ApproveAgainstIntruders)) targets.Remove(other);
    return targets;
}

}  // namespace

// Each ring of players counts only while the ones before it are empty: those with whom there is a fight, rivals next
// door, neighbours behind a cease-fire or a doubtful partnership, distant players, and at last the own partners.
MissionMasks ChooseMissionMasks(const PlayerStandings& to) {
    const PlayerSet nobody, spared = to.sparesHumans ? to.humans : nobody;
    const PlayerSet rivals = to.rivals - spared;
    const PlayerSet fought = to.prey | to.enemies;
    const PlayerSet near = to.neighbours - to.untouchable;
    const PlayerSet distant = to.everybody - to.untouchable - to.neighbours;
    const PlayerSet ending = near & to.ceaseFireEnding;
    const PlayerSet uneasy = near & (to.doubtful | to.ceaseFire);

    // While there is prey, enemies are only targets where they have come in.
    const PlayerSet waitingEnemies = to.prey ? to.enemies : nobody;
    PlayerSet target = !fought ? rivals : to.prey ? to.prey | to.intruders : to.enemies;
    PlayerSet secondary = waitingEnemies | (fought ? rivals : nobody) | ending;
    const PlayerSet hostile = waitingEnemies | (fought ? to.weakRivals - spared : nobody);
    if (!(target | ending)) {
        if (near & to.ceaseFire)
            secondary |= uneasy;
        else
            target = near & to.doubtful;
    }

    PlayerSet met = fought | rivals | uneasy;
    const PlayerSet strangers = distant - met - to.partners - to.ceaseFire;
    if (!met) target |= strangers;
    met |= strangers;
    const PlayerSet distantTruces = (distant - to.partners) & to.ceaseFire;
    if (!met) secondary |= distantTruces;
    met |= distantTruces;
    const PlayerSet trusted = to.partners - to.doubtful - to.permanent;
    if (!met) secondary |= near & trusted;
    met |= near & trusted;
    if (!met) target |= distant & to.doubtful;
    met |= distant & to.doubtful;
    if (!met) secondary |= distant & trusted;

    // Against a human, computer players forget their own quarrels.
    if (to.enemies & target & to.humans) secondary &= to.humans;
    return {target, secondary, hostile | target};
}

void PrepareMissionSet(AIStrategy& strategy) {
    const MissionMasks masks = ChooseMissionMasks(SurveyPlayers(strategy));
    strategy.WorkingMissionSet = std::make_shared<AIMissionSet>();
    AIMissionSet& set = *strategy.WorkingMissionSet;
    set.TargetMask = masks.target;
    set.SecondaryMask = masks.secondary;
    set.HostileMask = masks.hostile;
    CollectNuclearUnits(set, strategy.player);
    if (PlayerTable[strategy.player].AI && (set.TargetMask || set.SecondaryMask))
        EnumerateRegionMissions(set, strategy);
}

void ChooseAttackMasks(AIStrategy& strategy) {
    AIStrategyJob& job = strategy.job;
    const int player = strategy.player;
    if (IsPeaceTimerActive()) {
        job.attackers = job.cityAttackMask = job.globalAttackMask = {};
        job.globalAttack = false;
        return;
    }
    const bool ready = NuclearNeedsMet(strategy.GetMissionSet(), strategy);
    const bool calm = !InConquestMode() && CurrentMap->GlobalPollution <= GetDifficultyLimits().StartWar;
    job.globalAttackMask = ChooseGlobalAttackMask(strategy, ready);

    PlayerSet cities = InConquestMode() ? strategy.ForceGlobalAttackBitscale
                       : calm           ? ChooseCitiesInPeace(strategy)
                                        : PlayerSet::Everybody;
    if (InConquestMode() && HasLostTooManyPeople(player)) {
        cities |= GetLiveEnemyMask(player);
        job.globalAttack = true;
    }
    cities |= FindCityBombers(player);
    SetDisabledWeapons(player, player, ready || calm ? 0 : ChooseHeldBackWeapons(strategy));

    PlayerSet targets = WidenToGlobalAttack(strategy, ChooseRetaliation(strategy));
    targets &= GetActivePlayerMask() - GetCeaseFirePlayers(player) - NationOf(strategy).BlockedAttackBitscale -
               GetPermanentSideMask(player) - job.spared;
    job.attackers = job.globalAttack ? targets : KeepApproved(strategy, targets);
    job.cityAttackMask = cities & job.attackers;
}

void PruneForcedRegions(AIStrategy& strategy) {
    auto prune = [&](std::vector<int32_t>& regions, bool (*isOver)(int, int)) {
        std::erase_if(regions, [&](int32_t index) {
            const Region* region = GetRegionByIndex(index);
            return region && (!region->IsOwned() || isOver(strategy.player, region->Owner));
        });
    };
    prune(strategy.ForcedInvasionRegion, IsPermanentAllyOf);
    prune(strategy.ForcedDefenceRegion, IsAtWarWith);
}

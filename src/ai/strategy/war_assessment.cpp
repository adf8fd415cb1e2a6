/*
 * Judges how a computer player stands against one opponent and whether to end the war, press on or
 * open a front. AssessWar resets the record, lets MissionReview count and weigh the missions, adds
 * nuclear balance and war trend, and then calls DecideWar, which needs these values in place.
 * JudgeFronts gives the first verdict and DecideWar corrects it. HasBetterWar runs AssessWar again
 * on other enemies, one level deep.
 */
#include "ai/strategy/war_assessment.h"

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/diplomacy/war_course.h"
#include "ai/missions/invasion.h"
#include "ai/missions/priority.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/threads.h"
#include "ai/unit_roles.h"
#include "players/forces.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "units/traversal.h"

namespace {

constexpr float Margin = 0.25f;  // what a mission must have to spare to count as won

// ---- How the missions against the opponent fare ----

class MissionReview {
  public:
    MissionReview(WarAssessment& assessment, AIStrategy& strategy) : m_is(assessment), m_strategy(strategy) {}

    void Run() {
        const AIMissionSet& set = m_strategy.GetMissionSet();
        for (const auto& mission : set.GuardMissions)
            if (mission->Reachable && mission->Opponent == m_is.opponent) ReviewGuard(*mission);
        for (const auto& mission : set.AttackMissions)
            if (mission->Reachable && mission->Region->Owner == m_is.opponent) ReviewAttack(*mission);
        for (const auto& mission : set.InvadeMissions)
            if (mission->Region->Owner == m_is.opponent) ReviewInvasion(*mission);
        for (const auto& mission : set.DefendMissions)
            if (mission->Opponent == m_is.opponent) ReviewDefence(*mission);
        const float forces = m_is.ownForce + m_is.enemyForce;
        // Own 30 against 10 gives 0.75; without forces on either side the share counts as even,
        // which also avoids a division by zero.
        m_is.advantage = forces > 0 ? m_is.ownForce / forces : 0.5f;
    }

  private:
    void ReviewGuard(const AIRegionMission& mission) {
        if (GetMissionCoverState(mission) < -1 && GetMissionNeed(mission, MainForce) < Margin) m_is.losingAttacks++;
        AddForces(mission);
    }
    void ReviewAttack(const AIRegionMission& mission) {
        if (!mission.Isolated) m_is.contested = true;
        // The margin is taken off first: 0.4 adds 0.15 to the sum and 0.1 takes 0.15 from it. A
        // negative sum, which JudgeFronts tests, means that the attacks on the whole fall short of
        // the margin.
        const float spare = GetAttackNeed(mission, MainForce) - Margin;
        m_is.defenceSum += spare;
        if (GetMissionCoverState(mission) > 1 && spare > 0) m_is.winningDefences++;
        if (CanInvadeNow(mission, m_strategy)) Claim(mission);
        AddForces(mission);
    }
    void ReviewInvasion(const AIRegionMission& mission) {
        m_is.contested = true;
        if (CannotBeKept(mission)) {
            m_is.lostRegions.push_back(mission.Region->Index);
            m_is.lostOwn++;
        } else {
            m_is.winningDefences++;
            Claim(mission);
        }
        AddForces(mission);
    }
    void ReviewDefence(const AIRegionMission& mission) {
        m_is.contested = true;
        if (CannotBeKept(mission)) {
            m_is.lostRegions.push_back(mission.Region->Index);
            m_is.lostTheirs++;
        }
        AddForces(mission);
    }

    // An invasion that has begun leads before any that is only planned.
    void Claim(const AIRegionMission& mission) {
        // Within one kind the greater weight wins and a tie keeps the earlier mission. A different
        // kind replaces the key whatever its weight, so the order in Run matters: invasions are
        // reviewed after attacks.
        const AIRegionMission* key = m_is.keyMission;
        if (key && mission.Weight <= key->Weight && mission.Kind == key->Kind) return;
        m_is.keyMission = &mission;
        m_is.keyRegion = mission.Region->Index;
    }
    void AddForces(const AIRegionMission& mission) {
        const ForceTotals totals = GetForceTotals(mission);
        // m_counted lives as long as the review and serves both sides, so what was visited for one
        // mission is still known at the next.
        m_is.ownForce += totals.own + SumUncounted(mission.OwnSide, m_is.player);
        m_is.enemyForce += totals.enemy + SumUncounted(mission.EnemySide, m_is.opponent);
    }
    float SumUncounted(const MissionSide& side, int owner) const {
        float sum = 0;
        for (const Unit* unit : side.MainForce())
            if (unit->Owner == owner && m_counted.Visit(*unit)) sum += UnitSupportValue(MainForce, *unit, false);
        return sum;
    }

    WarAssessment& m_is;
    AIStrategy& m_strategy;
    UnitWalk m_counted;
};

// ---- What follows ----

bool IsFalling(int trend) { return trend == WarTurnsAgainstFast || trend == WarTurnsAgainst; }
bool IsRising(int trend) { return trend == WarTurnsFor || trend == WarTurnsForFast; }

}  // namespace

void JudgeFronts(WarAssessment& is, const AIMissionSet& set, bool atWar) {
    const int trend = is.warTrend;
    // The ratio needs a count of both forces: it is asked for last.
    const bool slipping = IsFalling(trend) && is.GetForceRatio() < 0.4f;
    // In war, a fast turn for the worse with a force ratio under 0.4, or a nuclear balance of 0 or
    // less, settles the matter before the fronts are compared.
    if (atWar && ((trend == WarTurnsAgainstFast && slipping) || is.balance <= 0)) {
        is.stopWar = true;
    } else if (is.lostOwn + is.lostTheirs > 0) {
        is.stopWar = is.defenceSum < 0 || slipping;
    } else if (is.winningDefences < is.losingAttacks && trend != WarTurnsForFast) {
        // One loss more than wins is still bearable: 2 against 3 is not outmatched, 1 against 3
        // is.
        const bool outmatched = is.winningDefences + 1 < is.losingAttacks;
        is.stopWar = atWar ? IsFalling(trend) || (!IsRising(trend) && outmatched) : outmatched;
        is.pressOn = is.keyMission;
    } else if (!is.keyMission) {
        is.stopWar = is.losingAttacks <= 0 && atWar && !IsRising(trend) && is.GetForceRatio() < 0.85f;
    } else if (IsRising(trend) || is.losingAttacks < 1 || !set.InvadeMissions.empty()) {
        // The claim on the next line is made whatever this test says: pressOn against a player in
        // HostileMask, openFront against another.
        is.stopWar = atWar && (slipping || (trend == WarTrendUnknown && is.GetForceRatio() < 0.45f));
        (set.HostileMask.Has(is.opponent) ? is.pressOn : is.openFront) = true;
    } else if (!atWar && is.losingAttacks < is.winningDefences) {
        // Reached in peace with a key mission but no invade missions: it takes more than half of
        // the forces, and exactly 0.5 is too little.
        is.openFront = is.GetAdvantage() > 0.5f;
    }
}

namespace {

// Of two wars, the one that goes worse is ended.
bool HasBetterWar(WarAssessment& is, const AIMissionSet& set) {
    const PlayerSet others = (set.TargetMask & GetEnemyMask(is.player)) - PlayerSet(is.opponent);
    if (!others || is.GetForceRatio() >= 0.5f) return false;
    for (int other : others) {
        WarAssessment war;
        // Passing false for third parties ends the recursion here. The other war must be worth
        // going on with by its own verdict and have the better ratio.
        if (AssessWar(war, is.player, other, false, false) && !war.stopWar && war.GetForceRatio() > is.GetForceRatio())
            return true;
    }
    return false;
}

void DecideWar(WarAssessment& is, const AIStrategy& strategy, bool lookAtThirdParties) {
    constexpr int64_t ShortestWar = 36000;
    constexpr float TooRisky = 0.15f;
    is.globalAttack = strategy.WasGlobalAttack;
    if (!is.engaged || is.globalAttack) return;
    const AIMissionSet& set = strategy.GetMissionSet();
    const bool atWar = IsAtWarWith(is.player, is.opponent);
    JudgeFronts(is, set, atWar);
    if (!is.stopWar && lookAtThirdParties && !IsRising(is.warTrend)) is.stopWar = HasBetterWar(is, set);
    // A share of 0.3 in power and 0.4 in nuclear strength gives 0.12 and drops the claims; 0.5 and
    // 0.5 give 0.25 and keep them.
    if (is.Claims() && GetPowerBalance(is.player, is.opponent, true, 0) * is.balance < TooRisky)
        is.pressOn = is.openFront = false;
    // Has to follow the test above: a young war goes on unless a claim is left, so dropping the
    // claims can also take back stopWar.
    if (atWar && !is.Claims() && GetWarDuration(is.player, is.opponent) < ShortestWar) is.stopWar = false;
}

}  // namespace

float WarAssessment::GetForceRatio() {
    // Worked out once per record; later calls return the stored number even if the forces have
    // changed.
    if (forceRatio < 0) forceRatio = GetPowerBalance(player, opponent, true, GetGlobalTension());
    return forceRatio;
}

float WarAssessment::GetAdvantage() {
    if (advantage < 0) advantage = GetForceRatio();
    return advantage;
}

bool WarAssessment::IsRegionLost(int region) const { return IsListed(lostRegions, region); }

bool AssessWar(WarAssessment& assessment, int player, int opponent, bool withIntruders, bool lookAtThirdParties) {
    assessment = {};
    assessment.player = player;
    assessment.opponent = opponent;
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy || strategy->replanRequested) return false;

    // Keeps the planning threads from thinking while the missions are read. A nested call from
    // HasBetterWar, or a call on such a thread, takes no second hold.
    AIHold hold(AIHold::ForReading);
    const AIMissionSet& set = strategy->GetMissionSet();
    assessment.engaged = (set.TargetMask | set.SecondaryMask).Has(opponent);
    if (assessment.engaged) {
        MissionReview(assessment, *strategy).Run();
    } else {
        // A negative share makes GetAdvantage fall back on the force ratio.
        assessment.advantage = -1;
        assessment.contested = CurrentMap && CurrentMap->PlayerNeighbourMasks[player].Has(opponent);
    }
    assessment.balance = GetNuclearBalance(player, opponent);
    if (withIntruders) assessment.intruders = HasForeignUnitsInTerritory(player, opponent, false);
    if (IsAtWarWith(player, opponent)) assessment.warTrend = AssessTrend(PlayerTable[player].WarStats[opponent]);
    DecideWar(assessment, *strategy, lookAtThirdParties);
    return true;
}

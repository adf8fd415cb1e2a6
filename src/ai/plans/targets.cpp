#include "ai/plans/targets.h"

#include "ai/map/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "core/threads/world_slot.h"
#include "players/economy/economy.h"
#include "rules/units/ground.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_choice.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

namespace {

// The scores at no distance. They fall by 1 up to the attacker's range.
constexpr float LeaderScore = 2, OtherScore = 4;

float GetDamageFactor(const Unit& target) {
    const float full = GetFullPower(target), lost = full - target.power;
    return lost > 1 ? 1 + 4 * lost / full : 1;
}

float CountPeople(const Unit& city) { return float(city.City->Population[CurrentWorldHalf()]); }

float GetCityFactor(const Unit& target) {
    const int64_t people = IsPlayer(target.Owner) ? GetPopulation(target.Owner) : 0;
    return people > 0 ? 40 * CountPeople(target) / float(people) : 1;
}

// The search for a plan's best attacker against one target.
class AttackerSearch {
  public:
    AttackerSearch(const AIPlan& plan, const Unit& target)
        : m_plan(plan), m_target(target), m_rule(plan.Composition->Target(*target.Type)) {
        m_choice.attackKinds = m_rule.attackTypes & (IsNoNukesTimerRunning() ? ~NuclearAttackKind : ~0);
    }

    bool IsWorthwhile() const { return m_rule.Priority > 0 && m_choice.attackKinds != 0; }

    // From within the distance that the composition allows.
    AttackChoice ScoreTargetInRange(Unit* preferred) {
        if (UnitType* armed = preferred ? FindArmed(*preferred, true) : nullptr) {
            const float km = KnownDistance(*preferred), range = AllowedRange(*armed);
            if (km < range && Qualifies(*preferred)) Take(*preferred, armed, OtherScore - km / range);
        } else if (m_plan.Leader) {
            ConsiderLeaderInRange(*m_plan.Leader);
            for (Unit* launched : ListLaunched(*m_plan.Leader))
                if (HasWeaponAgainstTarget(*launched)) ConsiderInRange(*launched, false);
            for (Unit* member : m_plan.Members)
                if (member != m_plan.Leader && CanAttack(*member)) ConsiderInRange(*member, true);
        }
        return Weighted(m_target.City ? float(CountPeople(m_target) > 0) : GetDamageFactor(m_target));
    }

    // As far as the weapons and the fuel reach.
    AttackChoice ScoreTargetByContact(Unit* preferred) {
        if (const float range = preferred ? ContactRange(*preferred) : 0; range > 0) {
            if (UnitType* armed = FindStriker(*preferred, true))
                Take(*preferred, armed, OtherScore - TrueDistance(*preferred) / range);
        } else if (m_plan.Leader) {
            ConsiderLeaderByContact(*m_plan.Leader);
            for (Unit* launched : ListLaunched(*m_plan.Leader))
                if (HasWeaponAgainstTarget(*launched)) ConsiderByContact(*launched);
        }
        return Weighted(m_target.City ? GetCityFactor(m_target) : GetDamageFactor(m_target));
    }

  private:
    bool Qualifies(const Unit& unit) const { return (m_choice.attackKinds & ConventionalAttackKind) || unit.Armed; }
    bool CanAttack(const Unit& unit) const { return GetAttackRangeAgainst(unit, m_target, true, false) >= 0; }
    float TrueDistance(const Unit& unit) const { return DistanceKmToLocation(unit, m_target.Position); }
    float KnownDistance(const Unit& unit) const {
        return DistanceKmToLocation(unit, GetSeenPosition(m_target, unit.Owner));
    }

    bool HasWeaponAgainstTarget(const Unit& unit) const {
        return CanAttack(unit) && unit.ConfigUsed &&
               SumCounterValueAgainst(*unit.ConfigUsed, m_plan.Player, m_target.Type) > 0;
    }

    UnitType* FindArmed(const Unit& unit, bool withHosted) const {
        return FindArmedTypeAgainstType(unit, *m_target.Type, withHosted, true, true);
    }

    UnitType* FindStriker(const Unit& unit, bool withHosted) const {
        if (!Qualifies(unit)) return nullptr;
        return FindStrikeCapableTypeInAttackState(unit, &m_target, m_target.Position,
                                                  {.includeHosted = withHosted, .tryOtherConfigs = true});
    }

    float AllowedRange(const UnitType& armed) const {
        return m_rule.MaxDist >= 0 ? m_rule.MaxDist : GetMaxWeaponReachAgainstUnit(armed, m_plan.Player, m_target);
    }

    float ContactRange(const Unit& unit) const {
        const float weapons = GetHostedReachAgainstClass(*unit.Type, m_target.Type->UnitClass, m_plan.Player, false);
        return weapons + (unit.Type->Range > 0 ? unit.RangeLeft : 0);
    }

    bool CanMarchThere(const Unit& unit) const {
        const int from = RegionIndexOf(unit), to = RegionIndexOf(m_target);
        return IsGround(unit) && IsMobile(*unit.Type) && from != -1 && to != -1 &&
               (from == to || CurrentMap->RegionAdjacency[from][to]) &&
               GetConnectionAreaId(unit) == GetConnectionAreaId(m_target);
    }

    void Take(Unit& unit, UnitType* armed, float score) {
        m_choice.attacker = &unit;
        m_choice.armedType = armed;
        m_choice.score = score;
        if (&unit == m_plan.Leader) m_choice.leaderScore = score;
    }

    void ConsiderLeaderInRange(Unit& leader) {
        m_nearest = KnownDistance(leader);
        UnitType* armed = Qualifies(leader) ? FindArmed(leader, true) : nullptr;
        const float range = armed ? AllowedRange(*armed) : 0;
        if (range <= 0) return;
        const float share = m_nearest / range;
        Take(leader, armed, share <= 1 ? LeaderScore - share : CanMarchThere(leader) ? 1 / (share * share) : 0);
    }

    void ConsiderInRange(Unit& unit, bool withHosted) {
        const float km = KnownDistance(unit);
        if (!Qualifies(unit) || (m_choice.score > 0 && km >= m_nearest)) return;
        UnitType* armed = FindArmed(unit, withHosted);
        const float range = armed ? AllowedRange(*armed) : 0;
        if (km >= range) return;
        Take(unit, armed, OtherScore - km / range);
        m_nearest = km;
    }

    void ConsiderLeaderByContact(Unit& leader) {
        m_nearest = TrueDistance(leader);
        const float range = ContactRange(leader);
        if (UnitType* armed = FindStriker(leader, true))
            Take(leader, armed, range > 0 ? LeaderScore - m_nearest / range : 1);
    }

    void ConsiderByContact(Unit& unit) {
        const float km = TrueDistance(unit), range = ContactRange(unit);
        if (m_choice.score > 0 && (km >= m_nearest || km >= range)) return;
        UnitType* armed = FindStriker(unit, false);
        if (!armed) return;
        Take(unit, armed, range > 0 ? OtherScore - km / range : m_choice.score);
        m_nearest = km;
    }

    AttackChoice Weighted(float factor) {
        for (float* score : {&m_choice.score, &m_choice.leaderScore})
            *score = WeightAttackScore(factor, *score, m_rule.Priority, m_plan.Player, m_target.Owner);
        return m_choice;
    }

    const AIPlan& m_plan;
    const Unit& m_target;
    const AITargetRule& m_rule;
    AttackChoice m_choice;
    float m_nearest = NoEstimate;  // km, of the best attacker so far
};

bool AttacksWithinRange(const AIPlan& plan, const Unit& target) {
    const AttackStrategy strategy = plan.Composition->Target(*target.Type).strategy;
    if (strategy == AttackStrategy::Immediate && MayAttack(plan, target, nullptr)) return true;
    const bool defends = strategy == AttackStrategy::Defence || plan.plan_type == DefencePlan;
    return defends && IsInTerritoryAccessibleTo(target, plan.Player);
}

void NoteAttackOrders(AIPlan& plan, Unit& attacker) {
    for (const UnitOrder& order : attacker.CurrentOrder) {
        if (order.kind != otAttack || !order.target) continue;
        if (std::ranges::find(plan.AttackTargets, order.target, &AITargetEntry::target) != plan.AttackTargets.end())
            continue;
        const bool nuclear = order.opt.joinsAttacks && !IsNoNukesTimerRunning();
        plan.AttackTargets.insert(plan.AttackTargets.begin(),
                                  {.target = order.target,
                                   .attacker = &attacker,
                                   .plan = &plan,
                                   .score = ChooseAttacker(plan, *order.target, &attacker).score,
                                   .flags = uint8_t(nuclear ? NuclearAttackKind : 0)});
    }
}

}  // namespace

bool IsNoNukesTimerRunning() { return GetCurrentWorld()->tick < GetCurrentWorld()->noNukesTimer; }

AttackChoice ChooseAttacker(const AIPlan& plan, const Unit& target, Unit* preferred) {
    AttackerSearch search(plan, target);
    if (!search.IsWorthwhile()) return {};
    return AttacksWithinRange(plan, target) ? search.ScoreTargetInRange(preferred)
                                            : search.ScoreTargetByContact(preferred);
}

AttackChoice ScoreTarget(const AIPlan& plan, const Unit& target) {
    AttackChoice choice = plan.Leader ? ChooseAttacker(plan, target, nullptr) : AttackChoice{};
    if (choice.score <= 0) return {};
    bool attackerEngaged = false, leaderEngaged = false;
    for (const AITargetEntry& engagement : plan.AttackTargets) {
        if (engagement.attacker == choice.attacker) {
            if (choice.score > plan.Composition->PriorityDivider * engagement.score) return choice;
            attackerEngaged = true;
        }
        leaderEngaged |= engagement.attacker == plan.Leader;
    }
    if (!attackerEngaged) return choice;
    if (leaderEngaged) return {};
    choice.attacker = plan.Leader;
    choice.score = choice.leaderScore;
    return choice;
}

float WeightAttackScore(float factor, float score, float priority, int player, int targetOwner) {
    if (score <= 0) return 0;
    if (const AIStrategy* strategy = GetStrategy(player)) {
        if (NationOf(*strategy).PreferredEnemyBitscale.Has(targetOwner)) factor *= 1.5f;
        if (strategy->ForceGlobalAttackBitscale.Has(targetOwner)) factor *= 2;
        if (NationOf(*strategy).AttackersBitscale.Has(targetOwner)) factor *= 3;
    }
    auto points = [](int of) { return PlayerTable[of].Score + PlayerTable[of].ScoreExtra; };
    if (IsPlayer(targetOwner) && points(targetOwner) > points(player)) factor *= 2;
    return factor * score * priority;
}

void CollectAttackTargets(AIPlan& plan) {
    plan.AttackTargets.clear();
    if (!plan.Leader) return;
    for (Unit* member : plan.Members) {
        if (member == plan.Leader) NoteAttackOrders(plan, *member);
        for (Unit* launched : ListLaunched(*member)) NoteAttackOrders(plan, *launched);
    }
}

float DistanceFromUnit(const AIPlan& plan, const Unit& unit) {
    float km = 4096;
    for (const Unit* member : plan.Members) km = std::min(km, DistanceKmToLocation(unit, member->Position));
    const AIPoint* place = plan.Wait ? plan.Wait : plan.Target ? plan.Target : plan.Deployment;
    return plan.Members.empty() && place ? DistanceKmToLocation(unit, place->Position()) : km;
}

bool IsAtTarget(const AIPlan& plan, const Unit* leader) {
    if (!plan.Target || !plan.Composition->AttackType.IsSet() || !leader) return true;
    return !HasOrderOfKind(*leader, otGoto) &&
           DistanceKmToLocation(*leader, plan.Target->Position()) < CurrentMap->HOST_TOLERANCE;
}

bool MayAttack(const AIPlan& plan, const Unit& target, const Unit* attacker) {
    if (!attacker) attacker = plan.Leader;
    if (attacker) return MayAttack(*attacker, target);
    return IsAtWarWith(plan.Player, target.Owner) && !MustKeepPeace(plan.Player, target.Owner);
}

bool HasAttackers(const Unit* unit) { return unit && !unit->LastAttacked.empty(); }

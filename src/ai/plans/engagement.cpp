/*
 * Turns a plan's scored target candidates into orders. Targets are drawn at random by score, and
 * each drawn pair of attacker and target then goes through an Engagement, which readies the unit,
 * weighs the new target against the current one, and either sends the plan closer or orders the
 * attack. Closing in sets the plan's specific target and destination, which ReviewSpecificTarget
 * later keeps or drops. ReactToAttackers feeds in targets from the other side, by marking those
 * that hit the leader from afar.
 */
#include "ai/plans/engagement.h"

#include "ai/map/blocked_zones.h"
#include "ai/plans/relocation.h"
#include "ai/plans/targets.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/random.h"
#include "nav/path_search.h"
#include "net/messages/unit_states.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

namespace {

// Serves both as the slack when judging a destination and as the stride along a route.
constexpr float ApproachStepKm = 100;

bool DrawOne(std::vector<AITargetEntry>& candidates, std::vector<AITargetEntry>& chosen) {
    float sum = 0;
    for (const AITargetEntry& candidate : candidates) sum += candidate.score;
    // Chance follows score. With scores 1, 3 and 6 and a roll of 0.35, left starts at 3.5, falls
    // to 2.5 and then to -0.5, so the second candidate is drawn.
    float left = RandomUnitFloat() * sum;
    auto drawn =
        std::ranges::find_if(candidates, [&](const AITargetEntry& entry) { return (left -= entry.score) <= 0; });
    // Reached for an empty list, which callers use as the sign to stop drawing.
    if (drawn == candidates.end()) return false;
    chosen.insert(chosen.begin(), *drawn);
    candidates.erase(drawn);
    return true;
}

// A defence that has destroyed the player's units is worth more with every one.
float WeighByKills(const AIStrategy& strategy, const Unit& target, float score) {
    int kills = 0;
    for (const BlockedZoneList* zones : {&strategy.airDefenceZones, &strategy.missileDefenceZones})
        for (const BlockedZone& zone : *zones)
            if (zone.confirmed && zone.unit == &target) kills += zone.unitKills + zone.missileKills;
    // One kill doubles the score and two multiply it by 6; without kills it stays as it is.
    return kills > 0 ? score * float((kills + 1) * kills) : score;
}

// One attacker and the target that was drawn for it.
class Engagement {
  public:
    // Holds references to the plan and the drawn entry, so it must not outlive that entry in
    // ChosenTargets. Without a hosted type the weapon's type stays null, which stands for the
    // attacker's own weapons.
    Engagement(AIPlan& plan, const AITargetEntry& entry)
        : m_plan(plan),
          m_entry(entry),
          m_attacker(*entry.attacker),
          m_target(*entry.target),
          m_weapon{entry.config, entry.hostedType ? GetNthHostedType(*m_attacker.Type, entry.hostedType) : nullptr} {}

    bool ordered = false;
    // Tells the caller to stop with the other targets, since the whole plan now has somewhere to
    // go.
    bool approaching = false;

    void Run() {
        const OrderKind stateSwitch = GetStateSwitchOrder(*m_attacker.Type, AttackShift);
        const bool mustSwitch = stateSwitch != otNone && FindPreferredConfig(m_attacker);
        // A state switch counts as an order even if the target is turned down right after it.
        ordered = mustSwitch && GetReady(stateSwitch);
        if (!CompareTargets()) return;
        if (CanReachWeaponStockpile(m_attacker)) LoadWeapons();
        // A nuclear attack by a unit that must switch state ends here for this call: weapons have
        // been asked for, but no attack order is given.
        if (mustSwitch && (m_entry.flags & NuclearAttackKind)) return;

        const float range = GetAttackRangeAgainst(m_attacker, m_target, true, true);
        const GlobePoint known = GetSeenPosition(m_target, m_attacker.Owner);
        // A negative range means the attacker has no usable attack on this target. The position is
        // the one the attacker's owner knows, not the true one.
        if (range < 0 || !CanReachAndReturnToHost(m_attacker, known.vector)) return;
        approaching = MustCloseIn(range, known) && CloseIn(range, known);
        CancelCargoTransport(m_plan);
        if (approaching) return;

        // A seen target needs no special pursuit once the attack goes ahead, unless it has
        // priority; then the plan keeps it.
        if (m_plan.SpecificTarget == &m_target && IsSeenBy(m_plan.Player, m_target) &&
            !IsPriorityTarget(*m_plan.Strategy, &m_target))
            m_plan.SpecificTarget = nullptr;
        // While the switch is still among the unit's orders the attack is held back; a later call
        // can give it.
        if (stateSwitch != otNone && HasOrderOfKind(m_attacker, stateSwitch)) return;
        GiveOrder(m_attacker, MakeAttackOrder(known), true);
        ordered = true;
    }

  private:
    // Not before the weapons will be ready too.
    bool GetReady(OrderKind stateSwitch) {
        // With a switch time of 5 and a weapon wait of 20 the unit stays as it is; once the wait
        // is down to 5 the switch is ordered.
        if (HasOrderOfKind(m_attacker, stateSwitch) ||
            GetStateSwitchTime(*m_attacker.Type, stateSwitch) < GetCostlyWeaponWait(m_attacker, &m_target))
            return false;
        OrderStateSwitch(m_attacker, stateSwitch);
        return true;
    }

    bool CompareTargets() {
        constexpr float Margin = 1.35f;
        const Unit* current = GetAttackTarget(m_attacker);
        // Already under attack by this unit, so a repeated order would gain nothing.
        if (current == &m_target) return false;
        AIStrategy& strategy = *m_plan.Strategy;
        const AttackChoice choice = ChooseAttacker(m_plan, m_target, &m_attacker);
        const UnitType* bearer = m_weapon.type ? m_weapon.type : m_attacker.Type;
        const UnitType* armed = m_weapon.config ? bearer : choice.armedType;
        // The path is checked for defences when something other than the attacker itself carries
        // the weapon, or when an aircraft does. Too many of them rule the target out.
        if (armed && (armed != m_attacker.Type || armed->UnitClass == AirborneClass) &&
            CountDefencesOnPath(strategy, m_attacker, *armed, m_target, m_entry.flags, GetEnemyMask(m_plan.Player),
                                nullptr, &m_weapon) > MostDefencesOnPath)
            return false;
        // The margin stops units from swinging between targets of like worth: against a current
        // target worth 10, a new one must be worth more than 13.5. An idle unit takes any target
        // that got this far.
        return !current ||
               WeighByKills(strategy, m_target, choice.score) >
                   Margin * WeighByKills(strategy, *current, ChooseAttacker(m_plan, *current, &m_attacker).score);
    }

    void LoadWeapons() {
        // A configuration fixed at the draw is requested as it is; only without one are weapons
        // selected from the kinds of attack in the flags.
        if (m_entry.config) return RequestWeaponConfig(m_attacker, m_entry.hostedType, m_entry.config);
        const WeaponConfigWish wish{.conventional = bool(m_entry.flags & ConventionalAttackKind),
                                    .nuclear = (m_entry.flags & NuclearAttackKind) && !IsNoNukesTimerRunning(),
                                    .otherCategories = m_entry.flags & SpecialAttackKind ? ~0u : 0u};
        // Reset first, so that a missile needed for an earlier target does not linger when this
        // selection needs none.
        m_plan.NeededMissile = nullptr;
        // A named object, so it lasts until the method ends and covers the selection below; a
        // temporary would be gone before it.
        const WithoutCategories heldBack(GetHeldBackCategories(*m_plan.Strategy));
        SelectWeaponConfigsForTarget(m_attacker, &m_target, wish, &m_plan.NeededMissile);
    }

    bool MustCloseIn(float range, const GlobePoint& known) const {
        // A unit that already attacks something, sits in a host or cannot move is never sent
        // closer.
        return !GetAttackTarget(m_attacker) && !m_attacker.Host && IsMobile(*m_attacker.Type) &&
               range < DistanceKmToLocation(m_attacker, known);
    }

    // True when the plan has to go somewhere else first.
    bool CloseIn(float range, const GlobePoint& known) {
        std::optional<GlobePoint> point = DestinationOf(m_attacker);
        // With a range of 300, a destination 380 km from the target is near enough and the attack
        // order can follow at once; one at 450 km calls for an approach point.
        const bool elsewhere = GetGlobeDistanceInRangeUnits(known, *point) > range + ApproachStepKm;
        if (elsewhere) point = FindApproachPoint(m_attacker, range, m_target);
        // No approach point leaves the plan untouched, and the caller goes on to order the attack
        // from where the unit is.
        if (!point) return false;
        SetSpecificDestination(m_plan, *point);
        m_plan.SpecificTarget = &m_target;
        m_plan.Region = RegionIndexOf(m_target);
        return elsewhere;
    }

    UnitOrder MakeAttackOrder(const GlobePoint& known) const {
        const UnitType& type = *m_attacker.Type;
        UnitOrder attack = InitUnitOrder(otAttack, known, &m_target);
        if (m_attacker.Host || type.HostingSlotCount > 0 || IsSeenBy(m_attacker.Owner, m_target))
            attack.opt.once = true;
        // Replaces earlier attacks when the plan already has its full number of targets; flying
        // units do so in any case.
        if (std::ssize(m_plan.AttackTargets) >= m_plan.Composition->MaxTargets || IsFlyingClass(type.UnitClass))
            attack.opt.replacesAttacks = true;
        attack.opt.retreatsAfter = m_plan.Composition->ChangePositionAfterAttack;
        const int32_t config = GetWeaponConfigNumber(m_weapon.type ? *m_weapon.type : type, m_weapon.config);
        // The order has one byte for the number, so values outside 1 to 255 are left out, and the
        // hosted type with them.
        if (config > 0 && config <= UINT8_MAX) {
            attack.ConfigID = static_cast<uint8_t>(config);
            attack.HostedTypeID = m_entry.hostedType;
        }
        return attack;
    }

    AIPlan& m_plan;
    const AITargetEntry& m_entry;
    Unit& m_attacker;
    Unit& m_target;
    // Must stay declared after m_attacker: members are initialised in order of declaration, and
    // this one reads the attacker's type.
    WeaponChoice m_weapon;
};

// What can be struck back at: the attacker itself, or the base of an aircraft.
Unit* FindSourceOfAttack(Unit& attacker) {
    if (IsGround(attacker) || IsShip(*attacker.Type)) return &attacker;
    // An aircraft in the air has no host and so gives no source, nor does one whose host itself
    // flies.
    const bool hasBase =
        attacker.Type->UnitClass == AirborneClass && attacker.Host && !IsFlyingClass(attacker.Host->Type->UnitClass);
    return hasBase ? attacker.Host : nullptr;
}

void GuessPosition(int player, Unit& unit) {
    constexpr int PercentExact = 10;
    constexpr float ErrorKm = 100;
    // One guess in ten or so is exact; the others fall somewhere within 100 km of the unit.
    const bool exact = RandomBelow(100) < PercentExact;
    RequestKnownPosition(unit, player,
                         exact ? unit.Position : PlaceInRing(unit.Position, 0, ErrorKm, *unit.Type, -1, -1));
}

bool KeepsSeenTarget(AIPlan& plan, const Unit& leader, const Unit& target) {
    // A leader with orders, or a plan under way to a destination, is left alone; only an idle one
    // has its target judged.
    if (!leader.CurrentOrder.empty() || plan.SpecificDestination) return true;
    const float range = GetAttackRangeAgainst(leader, target, true, false);
    // Already within range, so the pursuit has done its work and the target can be released.
    if (range >= DistanceKmToLocation(leader, GetSeenPosition(target, plan.Player))) return false;
    const std::optional<GlobePoint> point = FindApproachPoint(leader, range, target);
    if (point) SetSpecificDestination(plan, *point);
    return point.has_value();
}

bool KeepsUnseenTarget(AIPlan& plan, const Unit& leader, const Unit& target) {
    const float km = DistanceKmToLocation(leader, target.Position);
    // The leader is close enough to detect and strike, yet the target is still not seen. The
    // journey is called off, and the target goes with it.
    if (GetDetectionRangeAgainst(leader, target, true) > km && GetAttackRangeAgainst(leader, target, true, false) > km)
        plan.SpecificDestination = false;
    return plan.SpecificDestination;
}

}  // namespace

// Draws up to MaxTargets primary targets and one secondary: a limit of 2 gives at most 3. Each
// draw goes to the front, so the secondary is engaged first and the primaries follow in reverse
// order of drawing. Both candidate lists are used up.
void DrawTargets(AIPlan& plan) {
    plan.ChosenTargets.clear();
    for (int drawn = 0; drawn < plan.Composition->MaxTargets; drawn++)
        if (!DrawOne(plan.PrimaryCandidates, plan.ChosenTargets)) break;
    DrawOne(plan.SecondaryCandidates, plan.ChosenTargets);
    plan.PrimaryCandidates.clear();
    plan.SecondaryCandidates.clear();
}

bool EngageChosenTargets(AIPlan& plan) {
    // A plan being transported towards its specific target is not distracted by other attacks.
    if (!plan.TransportOrders.empty() && plan.SpecificTarget) return false;
    bool ordered = false;
    for (const AITargetEntry& entry : plan.ChosenTargets) {
        // Targets may have been drawn some time ago, so both sides are checked again before
        // anything is ordered.
        if (entry.attacker->AISuspended || !IsOperational(*entry.attacker) || !IsAlive(*entry.target)) continue;
        const int owner = entry.target->Owner;
        if (IsAttackBlockedWith(plan.Player, owner) || plan.Strategy->job.spared.Has(owner)) continue;
        Engagement engagement(plan, entry);
        engagement.Run();
        ordered |= engagement.ordered;
        if (engagement.approaching) break;
    }
    return ordered;
}

std::optional<GlobePoint> FindApproachPoint(const Unit& unit, float rangeKm, const Unit& target) {
    const PublishedRaster* raster = nullptr;
    // Both units must use the same water raster; otherwise no approach point is sought.
    if (CurrentMap->SelectWaterRasterForUnit(&unit, raster) != CurrentMap->SelectWaterRasterForUnit(&target, raster))
        return {};
    // Far enough for the weapons to get ready before the target can shoot.
    const float whileArming = GetSpeed(unit) * unit.Type->WeaponsActivationDelay * GlobalMissileLaunchDelayModifier;
    // With a range of 500, 60 km covered while arming and a target range of 200, the safe distance
    // is 260 and 0.8 of the range wins with 400. A target range of 450 would make 510, which is
    // capped at 500 so the attacker can still fire.
    const float safeKm = std::min(whileArming + GetAttackRangeAgainst(target, unit, true, false), rangeKm);
    const float standOff = std::max(0.8f * rangeKm, safeKm) * RadiansPerKm;
    const float step = ApproachStepKm * RadiansPerKm, apart = std::max(step, standOff);

    const GlobePoint known = GetSeenPosition(target, unit.Owner);
    Route way;
    // A route no longer than the stand-off means that there is nothing left to approach.
    if (!FindPathForUnit(way, *CurrentMap, unit.Position, target.Position, &unit, true, true) || way.total <= standOff)
        return {};
    const float arrived = CurrentMap->HOST_TOLERANCE * RadiansPerKm;
    // Walks back from the target towards the unit. On a 1000 km route with 400 km to keep, it
    // tries 599, 499 and so on, and gives up close to the unit's own position.
    for (float length = way.total - apart - RadiansPerKm; length > arrived; length -= step) {
        Vec3 point;
        way.PointAtLength(length, point);
        // Routes bend, so a point far back along the way may still be near the target; the direct
        // distance decides.
        if (known.DistanceTo(point) >= apart) return GlobePoint(point);
    }
    return {};
}

void ReactToAttackers(AIPlan& plan) {
    const Unit& leader = *plan.Leader;
    if (GetGameDifficulty() < NormalDifficulty) return;
    // Only a leader that lays siege or has AttackIfDestroyed set calls for this reaction.
    if (!Besieges(leader) && !leader.Type->AttackIfDestroyed) return;
    for (const UnitRefNode& node : leader.LastAttacked) {
        Unit* attacker = node.unit;
        if (!attacker || Besieges(*attacker) || IsPermanentAllyOf(plan.Player, attacker->Owner)) continue;
        // Attackers the leader can nearly reach by itself are passed over: with a range of 100 km,
        // only those beyond 125 km go on.
        if (DistanceKmToUnit(leader, attacker) <= 1.25f * GetAttackRangeAgainst(leader, *attacker, true, false))
            continue;
        Unit* source = FindSourceOfAttack(*attacker);
        if (!source || !IsAlive(*source)) continue;
        // A seen source becomes a priority target; for an unseen one the player gets no more than
        // a rough position.
        if (IsSeenBy(plan.Player, *source))
            SetPriorityTarget(*plan.Strategy, source->UID, CurrentWorldTick());
        else if (!source->Type->AttackIfDestroyed)
            GuessPosition(plan.Player, *source);
    }
}

void ReviewSpecificTarget(AIPlan& plan) {
    const Unit* target = plan.SpecificTarget;
    if (!target) return;
    // A retreating plan gives up its target. The leader is read only past this test, so a plan
    // that still pursues must have one.
    bool keep = IsOperational(*target) && plan.RetreatingToRegion == -1;
    if (keep) {
        const bool seen = IsSeenBy(plan.Player, *target) || IsPriorityTarget(*plan.Strategy, target);
        keep = (seen ? KeepsSeenTarget : KeepsUnseenTarget)(plan, *plan.Leader, *target);
    }
    if (!keep) plan.SpecificTarget = nullptr;
}

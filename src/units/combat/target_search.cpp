/*
 * Picks targets out of lists of candidates, sends aircraft on patrol and decides whom a unit may
 * fire on. The choosers walk their list once and return one unit, or null when none qualifies. The
 * questions of threat and permission are answered from ownership, territory, relations and orders,
 * with the first rule that applies deciding. LaunchPatrols combines the contact list, a random
 * point and the rules of territory before it releases an aircraft from its host.
 */
#include "units/combat/target_search.h"

#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/owners.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

std::vector<Unit*> ListUnitsInRange(const ContactSchedule& contacts) {
    std::vector<Unit*> units;
    // The queue can still hold events that are out of date, so each must pass IsCurrent before its
    // subject is used.
    for (const ContactEvent& event : contacts.queues[UnitsInRange].events)
        if (IsCurrent(event)) units.push_back(event.subject->unit);
    return units;
}

Unit* FindBestTargetInList(const Unit& unit, const std::vector<Unit*>& candidates, const HostedList& guests,
                           bool requireReach) {
    // Asked once and without extra distance, so this says nothing about single candidates.
    // FindNearestAirIntruder asks anew with the distance to each.
    if (requireReach && !CanReachAndReturnWithExtra(unit, 0)) return nullptr;
    TargetChoice choice;
    for (Unit* candidate : candidates) ConsiderTarget(unit, *candidate, guests, choice);
    return choice.unit;
}

Unit* FindNearestAirIntruder(const Unit& unit, const std::vector<Unit*>& candidates, bool requireReach) {
    int landlord = GetTerritoryOwner(unit);
    // Over its own territory, or when it is airborne itself, the unit takes only aircraft that
    // IsThreatTo confirms. Elsewhere the other tests are enough.
    bool asksForThreat = landlord == unit.Owner || unit.Type->UnitClass == AirborneClass;
    Unit* nearest = nullptr;
    float best = 2147483648.0f;
    for (Unit* other : candidates) {
        if (other->Type->UnitClass != AirborneClass || !IsOperational(*other) || !OwnerSees(unit, *other)) continue;
        float distance = DistanceKmToUnit(unit, other);
        // The distance is compared first, so weapon ranges are worked out only for those nearer
        // than the best so far. At equal distance the earlier candidate stays.
        if (distance >= best || EvaluateWeaponRange(unit, other, ReadyWeapons) < 0) continue;
        if (requireReach && !CanReachAndReturnWithExtra(unit, distance)) continue;
        if (asksForThreat && !IsThreatTo(unit, GetAttackableMask(unit.Owner), *other, IsPlayer(landlord))) continue;
        nearest = other;
        best = distance;
    }
    return nearest;
}

Unit* ChooseAirTarget(const Unit& unit, const std::vector<Unit*>& candidates, bool option) {
    Unit* chosen = nullptr;
    float bestScore = -1, bestDistance = 0;
    for (Unit* other : candidates) {
        if (other->Type->UnitClass != AirborneClass || !OwnerSees(unit, *other)) continue;
        if (other->TargetedCount >= MaxMissilesPerTarget) continue;
        // This is the candidate's firepower against the unit, not the reverse: the most dangerous
        // one wins, and distance only settles equal scores.
        float score = EstimateFirepower(*other, &unit, true, option);
        float distance = DistanceKmToUnit(unit, other);
        // Aircraft that have enough missiles on them count as farther away: 100 km with a count of
        // 3 ranks as 300 km, once 3 reaches the minimum. At the maximum they were dropped above.
        if (other->TargetedCount >= MinMissilesPerTarget) distance *= other->TargetedCount;
        if (chosen && (score < bestScore || (score == bestScore && distance >= bestDistance))) continue;
        chosen = other;
        bestScore = score;
        bestDistance = distance;
    }
    return chosen;
}

bool IsThreatTo(const Unit& unit, PlayerSet enemies, const Unit& other, bool acceptAutomatic) {
    bool armed = HasSurfaceAttackMissile(other), attacksAlly = HasAttackOrderOnAllyOf(other, unit.Owner);
    // An enemy must be seen, but guests aboard are enough to make it a threat even when it is
    // unarmed.
    if (enemies.Has(other.Owner)) return OwnerSees(unit, other) && (armed || attacksAlly || !other.Hosted.empty());
    int landlord = GetTerritoryOwner(other);
    // Over the land of an ally sight isn't required, and weapons or an attack order against an
    // ally are each enough. Over other land, the last line asks for sight and both.
    if (IsPlayer(landlord) && unit.Owner >= 0 && IsAlliedWith(unit.Owner, landlord)) {
        if (attacksAlly || armed) return true;
        // What is left here is neither armed nor attacking. It counts only if the caller or a
        // computer player admits it, and then not while its first order is an automatic one.
        if (!acceptAutomatic && !PlayerTable[unit.Owner].AI) return false;
        return other.CurrentOrder.empty() || !other.CurrentOrder.front().automatic;
    }
    return OwnerSees(unit, other) && armed && attacksAlly;
}

// ---- Patrols ----

namespace {

bool IsOfTypeFamily(const Unit& unit, const UnitType& type) {
    return unit.Type == &type || IsStateVariantOf(type, *unit.Type);
}

// Nodes may have lost their unit or hold a dead one. State variants are counted too, so an
// aircraft that has changed its form still fills its place in the patrol.
int CountLaunched(const Unit& host, const UnitType& type) {
    return int(std::ranges::count_if(host.LaunchedHosted, [&](const UnitRefNode& node) {
        return node.unit && IsAlive(*node.unit) && IsOfTypeFamily(*node.unit, type);
    }));
}

GlobePoint ChoosePatrolPoint(const Unit& host, const Unit& aircraft) {
    // A fraction of half a turn away from the heading. Underway it is squared with its sign kept,
    // which draws patrols ahead: 0.5, or 90 degrees, becomes 0.25, or 45 degrees.
    float turn = float(RandomShort() % 360 - 180) / 180;
    if (IsUnderway(host)) turn *= std::fabs(turn);
    float km = (0.25f + 0.5f * RandomUnitFloat()) * GetCombatRadius(aircraft);
    float turnSpeed = GetTurnSpeedForUnit(*aircraft.Type, aircraft);
    // Fast flyers that turn slowly get a point farther out. The test of the turn speed also keeps
    // the division from zero.
    if (IsFlyingClass(aircraft.Type->UnitClass) && turnSpeed > 0)
        km += 2 * GetSpeedForUnit(*aircraft.Type, aircraft) / turnSpeed / (Pi / 2);
    const Vec3& centre = host.Position.vector;
    // The heading is stored as the normal of its great circle. It is turned about the host's
    // position, then serves as the axis about which the position moves by the distance as an
    // angle.
    Vec3 heading = RotateVec3Copy(host.TargetHeadingNormal, centre, turn * Pi);
    return GlobePoint(RotateVec3Copy(centre, heading, km * RadiansPerKm));
}

bool IsFreeForPatrols(const Unit& host, const GlobePoint& point) {
    int landlord = GetTerritoryOwnerAt(point.mapX, point.mapY);
    // Land of another player who is no ally is open only when the host itself sits in a host on
    // that same player's land.
    return !IsPlayer(landlord) || (host.Owner >= 0 && IsAlliedWith(host.Owner, landlord)) ||
           (host.Host && landlord == GetTerritoryOwner(*host.Host));
}

bool LaunchPatrol(Unit& host, Unit& aircraft) {
    // One point is drawn for each attempt. If it is refused, the next ready aircraft draws its
    // own.
    GlobePoint point = ChoosePatrolPoint(host, aircraft);
    if (IsArcWithinEnemyAirDefence(aircraft, ListUnitsInRange(*host.ContactSchedule), host.Owner, host.Position, point))
        return false;
    if (!IsFreeForPatrols(host, point) || !CanEnterTerritoryAt(aircraft, host.Position, *aircraft.Type)) return false;
    Release release;
    release.point = &point;
    release.autoOrders = true;
    return ReleaseHosted(host, aircraft, release);
}

}  // namespace

bool LaunchPatrols(Unit& unit) {
    constexpr size_t patrolBits = 7;
    const UnitTypeCountList& patrols = unit.Type->Patrol;
    // Bits 0 to 6 switch the first seven patrols: a value of 5 enables entries 0 and 2. The
    // contact schedule is tested here because LaunchPatrol dereferences it.
    if (patrols.empty() || !(unit.PatrolEnabledBitscale & ((1 << patrolBits) - 1)) || !unit.ContactSchedule)
        return false;
    if (HasOrderOfKind(unit, otAttack) || HasOrderOfKind(unit, otLaunchAircraft)) return false;
    if (std::ranges::any_of(unit.LaunchedHosted,
                            [](const UnitRefNode& node) { return node.unit && HasOrderOfKind(*node.unit, otAttack); }))
        return false;
    std::vector<Unit*> ready = ListLaunchableHosted(unit);
    for (size_t i = 0; i < std::min(patrols.size(), patrolBits); i++) {
        const UnitTypeCountNode& patrol = patrols[i];
        if (!(unit.PatrolEnabledBitscale >> i & 1) || !patrol.type || !IsAvailableToPlayer(*patrol.type, unit.Owner))
            continue;
        if (CountLaunched(unit, *patrol.type) >= patrol.count) continue;
        // The first success ends the call, so one aircraft leaves at a time and earlier entries
        // are filled first.
        for (Unit* aircraft : ready)
            if (aircraft->Type == patrol.type && LaunchPatrol(unit, *aircraft)) return true;
    }
    return false;
}

// ---- Leave to attack ----

// Aircraft answer for the ship or base that they come from.
static bool WasAttackedBy(const Unit& unit, const Unit& attacker) {
    return std::ranges::count(unit.LastAttacked, &attacker, &UnitRefNode::unit) ||
           (unit.Host && WasAttackedBy(*unit.Host, attacker));
}

bool MayAttack(const Unit& unit, const Unit& target) {
    if (unit.Owner < 0 || target.Owner < 0) return true;
    if (IsAttackBlockedWith(unit.Owner, target.Owner)) return false;
    if (target.Type->DoesNotTriggerWarWhenAttacked || unit.Type->DoesNotTriggerWarOnAttack) return true;
    // Such a target of a computer player is spared outside conquest scoring, unless
    // MayAttackPlayer consents or it has attacked the unit or a host of it. This stands before the
    // test for war, so war alone doesn't lift it.
    if (target.Type->AttackIfDestroyed && PlayerTable[target.Owner].AI && CurrentMap &&
        CurrentMap->ScoringMode != ScoringConquest && !MayAttackPlayer(target.Owner, unit.Owner) &&
        !WasAttackedBy(unit, target))
        return false;
    if (IsAtWarWith(unit.Owner, target.Owner)) return true;
    int targetClass = target.Type->UnitClass;
    if (targetClass != AirborneClass && targetClass != MissileClass && targetClass != HighMissileClass) return false;
    return GetTerritoryOwner(target) != target.Owner && GetTerritoryOwner(unit) != unit.Owner;
}

bool MayAttackUnit(const Unit& unit, const Unit& target) {
    if (!target.City && target.Type->TimeToOccupyMult > 0) return false;
    // Unlike in MayAttack, a missing owner on either side forbids the attack here.
    if (unit.Owner < 0 || target.Owner < 0 || unit.Owner == target.Owner) return false;
    if (IsAtWarWith(unit.Owner, target.Owner)) return true;
    // Short of war, the target must stand on the unit owner's territory, with neither a cease-fire
    // nor a right to build there.
    if (IsCeaseFireActive(unit.Owner, target.Owner) || GetTerritoryOwner(target) != unit.Owner ||
        CanBuildOnTerritoryOf(unit.Owner, target.Owner))
        return false;
    if (target.Type->DoesNotTriggerWarWhenAttacked || HasHostileIntentToward(target, unit.Owner)) return true;
    if (target.Type->UnitClass != GroundClass || HidesOwnershipFrom(target, unit.Owner)) return false;
    // Approval is requested only for computer players. For others the answer is no, and no request
    // is made.
    return PlayerTable[unit.Owner].AI && RequestAttackApproval(unit.Owner, target.Owner);
}

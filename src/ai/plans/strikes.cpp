/*
 * Times the attacks of a player's mobile main forces so that those striking the same group of
 * human ground units arrive together. SynchroniseStrikes gathers the attackers of each cluster,
 * and SynchroniseArrivals delays the faster ones with wait orders. Units already in the fight, or
 * attacking alone, lose their waits.
 */
#include "ai/plans/strikes.h"

#include <array>

#include "ai/plans/tools.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// Used both for targets that form one cluster and for how near a route must end to its target.
constexpr float ClusterKm = 250;
constexpr float ArrivalTolerance = 5;

struct Arrival {
    Unit* unit = nullptr;
    float travel = 0;
    float waits = 0;

    float Total() const { return travel + waits; }
    // Units of very different distances don't wait for each other.
    size_t Wave() const { return travel < 2.25f ? 0 : travel < 4.5f ? 1 : travel < 9 ? 2 : 3; }
    void StopWaiting() {
        if (waits > 0) DropOrdersOfKind(*unit, otWait);
        waits = 0;
    }
};

float EstimateTimeToTarget(const Unit& unit, const Unit& target) {
    const Route* route = unit.Route.get();
    // A route that ends far from the target belongs to some other movement, so the straight
    // distance is used instead.
    bool leadsThere = route && !route->steps.empty() && DistanceKmToLocation(target, route->end) < ClusterKm;
    float km = leadsThere ? route->total * KmPerRadian : DistanceKmToUnit(unit, &target);
    return EstimateTravelTime(km, *unit.Type, unit.Owner);
}

Arrival EstimateArrival(Unit& unit) {
    Arrival arrival{&unit};
    for (const UnitOrder& order : unit.CurrentOrder) {
        // Only waits ahead of the first attack with a target count, as later ones don't delay the
        // arrival.
        if (order.kind == otWait) arrival.waits += order.compl_;
        if (order.kind != otAttack || !order.target) continue;
        arrival.travel = EstimateTimeToTarget(unit, *order.target);
        break;
    }
    return arrival;
}

void SynchroniseArrivals(const std::vector<Unit*>& attackers) {
    std::vector<Arrival> arrivals;
    for (Unit* attacker : attackers) arrivals.push_back(EstimateArrival(*attacker));

    // These point into arrivals, which must not grow from here on.
    std::array<Arrival*, 4> slowest{};
    for (Arrival& arrival : arrivals) {
        Arrival*& last = slowest[arrival.Wave()];
        if (!last || arrival.travel > last->travel) last = &arrival;
    }
    // The slowest of each wave must stop waiting before the loop below, since its total is what
    // the others are timed by.
    for (Arrival* last : slowest)
        if (last) last->StopWaiting();

    for (Arrival& arrival : arrivals) {
        const float due = slowest[arrival.Wave()]->Total();
        if (std::fabs(arrival.Total() - due) <= ArrivalTolerance) continue;
        arrival.StopWaiting();
        UnitOrder wait = InitUnitOrder(otWait, arrival.unit->Position);
        // With 20 due and a travel of 12, the wait is 20 - 12 - 2.5 = 5.5. The total of 17.5 is
        // then within tolerance, so the next run leaves it alone.
        wait.compl_ = due - arrival.travel - ArrivalTolerance / 2;
        if (wait.compl_ > 0) GiveOrder(*arrival.unit, wait, true);
    }
}

bool IsMobileMainForce(const Unit& unit) { return IsMainForce(*unit.Type) && IsMobile(*unit.Type); }

const Unit* FindHumanGroundTarget(const Unit& unit) {
    for (const UnitOrder& order : unit.CurrentOrder) {
        const Unit* target = order.kind == otAttack ? order.target : nullptr;
        if (target && IsPlayer(target->Owner) && !PlayerTable[target->Owner].AI && IsGround(*target)) return target;
    }
    return nullptr;
}

// Either side's reach is enough: the unit can hit the target, or the target can hit the unit.
bool IsInTheFight(const Unit& unit, const Unit& target) {
    float km = DistanceKmToUnit(unit, &target);
    return km <= unit.Type->ClassReach[GroundClass] ||
           km <= GetHostedReachAgainstClass(*target.Type, unit.Type->UnitClass, target.Owner, false);
}

bool AttacksCluster(const Unit& unit, const Unit& centre) {
    const Unit* target = GetAttackTarget(unit);
    return target && target->Owner == centre.Owner && IsGround(*target) && IsMobileMainForce(*target) &&
           IsOperational(*target) && DistanceKmToUnit(*target, &centre) < ClusterKm;
}

}  // namespace

void SynchroniseStrikes(int player) {
    std::vector<Unit*> forces = ListUnitsOf(player);
    std::erase_if(forces, [](const Unit* unit) { return !IsMobileMainForce(*unit) || !GetAttackTarget(*unit); });

    UnitWalk handled;
    for (Unit* unit : forces) {
        const Unit* target = handled.IsMarked(*unit) ? nullptr : FindHumanGroundTarget(*unit);
        if (!target) continue;
        if (IsInTheFight(*unit, *target)) {
            DropOrdersOfKind(*unit, otWait);
            handled.Mark(*unit);
            continue;
        }
        std::vector<Unit*> attackers;
        // Visit comes last because it marks the unit; one that fails the other tests must stay
        // free for another cluster.
        for (Unit* other : forces)
            if (MovesByItself(*other->Type) && AttacksCluster(*other, *target) && handled.Visit(*other))
                attackers.push_back(other);
        if (attackers.size() == 1)
            DropOrdersOfKind(*attackers.front(), otWait);
        else
            SynchroniseArrivals(attackers);
    }
}

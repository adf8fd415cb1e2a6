/*
 * Places the followers of a group around its leader and sets the group's speed. MeasureFormation
 * must run first, because counts and radius determine every slot position. UpdateFormation then
 * only moves the known slots along with the leader, or, in the head world, hands them out anew
 * when the formation has changed or its regular tick comes. Slot numbers and points are kept in
 * the follow orders. FormUnitGroup uses the same plan to put units straight into their places.
 */
#include "units/movement/formation.h"

#include <algorithm>
#include <functional>
#include <limits>

#include "nav/path_search.h"
#include "rules/units/ground.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/units/unit_group.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

constexpr int Rings = 3;

// Numbered from 1. Bearings count from the leader's heading.
struct SlotPlan {
    explicit SlotPlan(const UnitGroup& group)
        : leader(*group.leader), radius(group.formationRadius), ground(group.groundCount), air(group.airCount) {
        if (!leader.Type->FixedRotationAngle) return;
        // Neighbours with fixed pictures shouldn't all stand alike.
        float digit = Pi / 4;
        // Each three bits of the serial add a finer turn. Serial 10 has the digits 2 and 1, which
        // gives 2 * Pi/4 + 1 * Pi/32 = 17 Pi/32. The sum always stays below a full circle.
        for (int serial = UIDSerial(leader.UID); serial; serial >>= 3, digit /= 8) turn += float(serial & 7) * digit;
    }

    GlobePoint GroundSlot(int number) const {
        // Needs at least one ground unit, or this divides by zero; the callers' limit of Rings *
        // ground sees to that. The rings share one radius and differ only in bearing.
        int ring = (number - 1) / ground, index = number - 1;
        float step = 2 * Pi / ground;
        float base = ground > 2 ? -Pi - Pi / (2 * ground + 1) : -5 * Pi / 4;
        // With four units the step is Pi/2: the second ring is shifted by Pi/4 and so falls
        // between the places of the first, and the third ends up Pi/8 before the first.
        if (ring >= 1) base = ground > 2 ? base + step / 2 : Pi;
        if (ring >= 2) base += ground > 2 ? -0.75f * step : step / 2;
        return At(Fan(base + turn, step, index));
    }
    // Slot 1 lies on the middle line straight behind the leader. An even number of aircraft leaves
    // it free, so two take slots 2 and 3, one on each side.
    int FirstAirSlot() const { return air % 2 == 0 ? 2 : 1; }
    GlobePoint AirSlot(int number) const { return At(Fan(air > 1 ? Pi : -4 * Pi / 3, 3 * Pi / (4 * air), number - 1)); }

    const Unit& leader;
    const float radius;
    const int ground, air;

  private:
    static float Fan(float base, float step, int index) {
        // Indexes alternate around the base: 0 is the base, 1 is one step up, 2 one step down, 3
        // two steps up.
        float angle = float((index + 1) / 2) * step;
        return index % 2 ? base + angle : base - angle;
    }
    GlobePoint At(float bearing) const {
        const Vec3& centre = leader.Position.vector;
        // The inner rotation turns the heading normal about the leader's position, and the outer
        // one moves the position about that axis. The radius is therefore an angle on the globe,
        // not a length.
        GlobePoint point(RotateVec3Copy(centre, RotateVec3Copy(leader.HeadingNormal, centre, bearing), radius));
        point.height = leader.Position.height;
        return point;
    }

    float turn = 0;
};

bool IsAirborne(const Unit& unit) { return unit.Type->UnitClass == AirborneClass; }

bool IsReachableFromLeader(const Unit& leader, const GlobePoint& slot) {
    if (!CurrentMap) return true;
    // Judged by the leader's type and position, not by those of the unit that will get the slot.
    return GetConnectionAreaAtForType(slot.mapX, slot.mapY, *leader.Type) == GetConnectionAreaId(leader) &&
           !FindBlockingSegmentBetweenForUnit(*CurrentMap, leader.Position, slot, &leader);
}

// The first follow order that comes before any other movement.
UnitOrder* FindLeadingFollow(Unit& unit) {
    for (UnitOrder& order : unit.CurrentOrder) {
        if (order.kind == otFollow) return &order;
        if (order.kind == otGoto || order.kind == otAttack) break;
    }
    return nullptr;
}

struct Follower {
    Unit* unit;
    UnitOrder* order;
};

// The nearest one takes the place; who had it before is a little nearer. Null when nobody is left.
Follower TakeNearest(std::vector<Follower>& candidates, const GlobePoint& slot, int number) {
    constexpr float loyalty = 0.75f;
    // The former holder of slot 3 at 12 km counts as 9 km away and beats a newcomer at 10 km. This
    // keeps units from swapping places over small differences.
    auto distance = [&](const Follower& follower) {
        float km = DistanceKmToLocation(*follower.unit, slot);
        return follower.order && follower.order->FormationSlot == number ? km * loyalty : km;
    };
    auto nearest = std::ranges::min_element(candidates, {}, distance);
    if (nearest == candidates.end()) return {};
    Follower taken = *nearest;
    // Taken out of the list, so nobody gets two slots and the callers' loops come to an end.
    candidates.erase(nearest);
    return taken;
}

// Without a slot, 0, it follows as it can.
void SetSlotNumber(const Follower& follower, int number) {
    // Orders are marked for notice only if the number really changes; a new point alone doesn't do
    // it.
    if (std::exchange(follower.order->FormationSlot, uint8_t(number)) != number)
        follower.unit->NotifyFlags |= NotifyOrders;
}

void GiveSlot(const Follower& follower, int number, const GlobePoint& slot) {
    SetSlotNumber(follower, number);
    follower.order->point = slot;
}

void AssignSlots(UnitGroup& group) {
    SlotPlan plan(group);
    std::vector<Follower> ground, air;
    for (const UnitGroupMember& member : group.members)
        if (UnitOrder* order = FindOrderOfKind(*member.unit, otFollow))
            (IsAirborne(*member.unit) ? air : ground).push_back({member.unit, order});
    // Slots out of reach are passed over, which is why up to three times as many are tried as
    // there are ground units. Who still has none then gets 0.
    for (int number = 1; number <= Rings * plan.ground && !ground.empty(); number++) {
        GlobePoint slot = plan.GroundSlot(number);
        if (IsReachableFromLeader(plan.leader, slot)) GiveSlot(TakeNearest(ground, slot, number), number, slot);
    }
    for (const Follower& left : ground) SetSlotNumber(left, 0);
    // Aircraft need no reachable place, so each round settles one and the loop ends when the list
    // is empty.
    for (int number = plan.FirstAirSlot(); !air.empty(); number++) {
        GlobePoint slot = plan.AirSlot(number);
        GiveSlot(TakeNearest(air, slot, number), number, slot);
    }
}

void RefreshSlotPoints(UnitGroup& group) {
    SlotPlan plan(group);
    for (const UnitGroupMember& member : group.members) {
        UnitOrder* order = FindOrderOfKind(*member.unit, otFollow);
        // Numbers stay as they are and only the points follow the leader. A ground slot beyond the
        // present plan keeps its old point: with two ground units that is any number above 6.
        if (!order || !order->FormationSlot) continue;
        if (IsAirborne(*member.unit))
            order->point = plan.AirSlot(order->FormationSlot);
        else if (order->FormationSlot <= Rings * plan.ground)
            order->point = plan.GroundSlot(order->FormationSlot);
    }
}

float GetSpeedFactor(const UnitGroup& group) {
    constexpr float usual = 0.9f, gathering = 0.8f;
    const Unit& leader = *group.leader;
    if (leader.Owner < 0 || !PlayerTable[leader.Owner].AI) return usual;
    bool scattered = std::ranges::any_of(group.members, [&](const UnitGroupMember& member) {
        // Compares angles, as the formation radius is one. A single straggler is enough to slow a
        // computer player's group.
        return AngleToPoint(leader, member.unit->Position.vector) > 3 * group.formationRadius;
    });
    return scattered ? gathering : usual;
}

void DropOldSlots(UnitGroup& group) {
    for (const UnitGroupMember& member : group.members) {
        UnitOrder* order = FindLeadingFollow(*member.unit);
        if (!order) continue;
        // Old numbers mean other bearings once counts change, so they must not earn the bonus in
        // TakeNearest. Units with a move or attack order before the follow order are left alone.
        order->FormationSlot = 0;
        ReplaceMoveOrders(*member.unit, nullptr);
        member.unit->NotifyFlags |= NotifyOrders;
    }
}

// Only who stands abroad already has others there.
bool IsOpenTo(const Unit& leader, const GlobePoint& slot) {
    auto isOpen = [&](const GlobePoint& place) {
        return CanPlayerEnterTerritoryAt(leader.Owner, place.mapX, place.mapY);
    };
    // A closed slot is still accepted if the leader itself stands where its owner may not enter.
    return isOpen(slot) || !isOpen(leader.Position);
}

void PutAt(Unit& unit, const GlobePoint& slot) {
    unit.Position = slot;
    ResetPlaceCache(unit);
}

}  // namespace

void MeasureFormation(UnitGroup& group) {
    constexpr float anglePerRadius = Pi / 3 / 1500;
    const UnitType& leading = *group.leader->Type;
    // The leader takes part in speed and width but not in the counts, which stand for followers
    // only.
    float slowest = GetSpeed(leading, group.leader->Owner), widest = leading.FollowRadius;
    group.groundCount = group.airCount = 0;
    for (const UnitGroupMember& member : group.members) {
        const UnitType& type = *member.unit->Type;
        slowest = std::min(slowest, GetSpeed(type, member.unit->Owner));
        widest = std::max(widest, type.FollowRadius);
        (IsAirborne(*member.unit) ? group.airCount : group.groundCount)++;
    }
    group.formationRadius = widest * anglePerRadius;
    // Must come after the radius is set, since GetSpeedFactor reads it. A slowest speed of 50
    // gives 45, or 40 while the group gathers.
    group.speed = slowest * GetSpeedFactor(group);
}

void UpdateFormation(UnitGroup& group) {
    constexpr int64_t assignPeriod = 14, assignPhase = 12;
    MeasureFormation(group);
    Unit& leader = *group.leader;
    // Compared with the values the leader kept from the last update, so this has to happen before
    // they are overwritten.
    bool changed = leader.FormationGroundCount != group.groundCount || leader.FormationAirCount != group.airCount ||
                   leader.FormationRadius != group.formationRadius;
    leader.FormationGroundCount = group.groundCount;
    leader.FormationAirCount = group.airCount;
    leader.FormationRadius = group.formationRadius;
    // The head world says who goes where: which places can be reached is a matter of the moment.
    if (!InHeadWorld() || (!changed && !IsWorldTick(assignPeriod, assignPhase))) return RefreshSlotPoints(group);
    // Old slots are dropped only after a change. On the regular tick they stay, and with them the
    // preference for the former holder.
    if (changed) DropOldSlots(group);
    AssignSlots(group);
}

void FormUnitGroup(Unit* existing, Unit& leader, const std::vector<Unit*>& units, bool respectBorders) {
    // This group lives only during the call. What remains are the units' new positions and the
    // points in their follow orders.
    UnitGroup group;
    group.leader = &leader;
    if (existing) {
        // A unit of another player is only escorted: the new one leads, and keeps its place.
        Unit* followed = existing->Group && existing->Group->leader ? existing->Group->leader : existing;
        // If both have the same owner, the present leader goes on leading and the new one joins as
        // a member.
        if (followed->Owner == leader.Owner) {
            group.leader = followed;
            group.members.push_back({&leader});
        } else {
            group.escorted = followed;
        }
        // Mark -1 stands for units that are already in the formation and must not be moved.
        if (existing->Group)
            for (const UnitGroupMember& member : existing->Group->members)
                if (member.unit != followed) group.members.push_back({member.unit, -1});
    }
    for (Unit* unit : units) group.members.push_back({unit});
    MeasureFormation(group);
    RefreshSlotPoints(group);

    SlotPlan plan(group);
    std::vector<Follower> ground;
    std::vector<Unit*> air, settled;
    for (const UnitGroupMember& member : group.members) {
        if (member.mark == -1) settled.push_back(member.unit);
        // Settled ground units compete as well, so that their slots count as taken, though they
        // aren't put there.
        if (!IsAirborne(*member.unit))
            ground.push_back({member.unit, FindOrderOfKind(*member.unit, otFollow)});
        else if (member.mark != -1)
            air.push_back(member.unit);
    }
    for (int number = 1; number <= Rings * plan.ground && !ground.empty(); number++) {
        GlobePoint slot = plan.GroundSlot(number);
        // Slots that are blocked or, if borders count, closed are skipped. Ground units left over
        // after the last ring stay where they are.
        if (!IsReachableFromLeader(plan.leader, slot) || (respectBorders && !IsOpenTo(plan.leader, slot))) continue;
        Follower taken = TakeNearest(ground, slot, number);
        if (std::ranges::find(settled, taken.unit) == settled.end()) PutAt(*taken.unit, slot);
    }
    for (size_t i = 0; i < air.size(); i++) PutAt(*air[i], plan.AirSlot(int(i) + 1));
}

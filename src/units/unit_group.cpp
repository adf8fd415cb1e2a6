#include "units/unit_group.h"

#include <algorithm>

#include "net/unit_order_messages.h"
#include "players/player.h"
#include "rules/unit_type.h"
#include "session/world_state.h"
#include "units/formation.h"
#include "units/orders.h"
#include "units/reactions.h"
#include "units/step_tools.h"
#include "units/target_search.h"
#include "units/traversal.h"
#include "units/unit_display.h"
#include "units/unit_queries.h"
#include "units/weapon_ranges.h"

namespace {

std::list<UnitGroup>& GetGroups(int player) { return GetCurrentWorld()->players[player].unitGroups; }

void ForgetGroups(Unit& unit) {
    unit.Group = nullptr;
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) ForgetGroups(*hosted.unit);
}

// ---- Groups that share somebody are one ----

void Merge(UnitGroup& group, UnitGroup& other) {
    if (other.escorted) {
        Unit* joins = other.leader;
        if (!group.escorted) {
            group.escorted = other.escorted;
            std::swap(joins, group.leader);
        }
        group.members.insert(group.members.begin(), {joins});
    }
    group.members.insert(group.members.end(), other.members.begin(), other.members.end());
}

bool MergeInto(UnitGroup& group, std::list<UnitGroup>& groups) {
    UnitWalk own;
    if (group.escorted) own.Mark(*group.escorted);
    own.Mark(*group.leader);
    for (const UnitGroupMember& member : group.members) own.Mark(*member.unit);
    return groups.remove_if([&](UnitGroup& other) {
        if (&other == &group) return false;
        bool linked = (other.escorted && own.IsMarked(*other.escorted)) || own.IsMarked(*other.leader);
        if (linked) Merge(group, other);
        return linked;
    }) > 0;
}

void MergeUnitGroups(std::list<UnitGroup>& groups) {
    for (UnitGroup& group : groups)
        while (MergeInto(group, groups)) {
        }
}

void DropLeaderFromMembers(UnitGroup& group) {
    std::erase_if(group.members, [&](const UnitGroupMember& member) { return member.unit == group.leader; });
}

void RebuildGroupsOf(int player) {
    std::list<UnitGroup>& groups = GetGroups(player);
    MergeUnitGroups(groups);
    for (UnitGroup& group : groups) {
        DropLeaderFromMembers(group);
        if (IsAlive(*group.leader)) group.leader->Group = &group;
        for (const UnitGroupMember& member : group.members) member.unit->Group = &group;
        UpdateFormation(group);
    }
}

// ---- Follow orders ----

bool RemoveFollowOrders(Unit& unit, const Unit& followed) {
    return unit.CurrentOrder.remove_if(
               [&](const UnitOrder& order) { return order.kind == otFollow && order.target == &followed; }) > 0;
}

void FollowInstead(UnitGroup& group, const Unit& followed, Unit* other) {
    for (const UnitGroupMember& member : group.members)
        for (UnitOrder& order : member.unit->CurrentOrder)
            if (order.kind == otFollow && order.target == &followed && other != member.unit) order.target = other;
}

Unit* ChooseNewLeader(const UnitGroup& group) {
    Unit* best = nullptr;
    for (const UnitGroupMember& member : group.members)
        if (IsOperational(*member.unit) && (!best || member.unit->Type->DrawSize > best->Type->DrawSize))
            best = member.unit;
    return best;
}

const UnitOrder* FindFollowOrder(const Unit& unit) { return FindOrderOfKind(unit, otFollow); }

bool Follows(const Unit& unit, const Unit& followed) {
    UnitWalk seen;
    const Unit* next = &unit;
    while (next && seen.Visit(*next)) {
        const UnitOrder* order = FindFollowOrder(*next);
        next = order ? order->target : nullptr;
        if (next == &followed) return true;
        if (next && next->Owner != unit.Owner) return false;
    }
    return false;
}

}  // namespace

void FormGroupFromFollowOrder(Unit& unit) {
    const UnitOrder* order = FindFollowOrder(unit);
    if (order && order->target && order->target != &unit && unit.Owner >= 0) {
        UnitGroup& group = GetGroups(unit.Owner).emplace_front();
        bool follows = order->target->Owner == unit.Owner;
        group.leader = follows ? order->target : &unit;
        if (follows)
            group.members = {{&unit}};
        else
            group.escorted = order->target;
    }
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) FormGroupFromFollowOrder(*hosted.unit);
}

void RebuildUnitGroups(int player) {
    WorldState& world = *GetCurrentWorld();
    auto concerns = [&](int owner) { return player < 0 || owner == player; };
    for (const UnitNode& node : world.units)
        if (concerns(node.unit->Owner)) ForgetGroups(*node.unit);
    for (int owner = 0; owner < MaxPlayers; owner++)
        if (concerns(owner)) GetGroups(owner).clear();
    for (const UnitNode& node : world.units)
        if (concerns(node.unit->Owner)) FormGroupFromFollowOrder(*node.unit);
    for (int owner = 0; owner < MaxPlayers; owner++)
        if (concerns(owner)) RebuildGroupsOf(owner);
    if (!world.isHead) return;
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        if (!concerns(unit.Owner) || (unit.Group && unit.Group->leader == &unit)) continue;
        unit.FormationGroundCount = unit.FormationAirCount = -1;
        unit.FormationRadius = 0;
    }
}

void LeaveGroup(Unit& unit) {
    UnitGroup* group = std::exchange(unit.Group, nullptr);
    if (!group) return;
    if (group->leader == &unit) {
        Unit* leader = ChooseNewLeader(*group);
        if (!leader) return;
        group->leader = leader;
        if (RemoveFollowOrders(*leader, unit) && InHeadWorld()) leader->NotifyFlags |= NotifyOrders;
        FollowInstead(*group, unit, leader);
    } else {
        const UnitOrder* order = FindFollowOrder(unit);
        FollowInstead(*group, unit, order && order->target ? order->target : group->leader);
        std::erase_if(group->members, [&](const UnitGroupMember& member) { return member.unit == &unit; });
    }
    DropLeaderFromMembers(*group);
}

void BreakFollowCycle(Unit& followed, Unit& follower, bool request) {
    if (followed.Owner != follower.Owner || !Follows(followed, follower)) return;
    OrderList before = followed.CurrentOrder;
    if (!followed.CurrentOrder.remove_if([](const UnitOrder& order) { return order.kind == otFollow; })) return;
    if (request) {
        RequestUnitOrder(followed, false);
        followed.CurrentOrder = std::move(before);
    } else if (InHeadWorld()) {
        followed.NotifyFlags |= NotifyOrders;
    }
}

std::vector<Unit*> ListOperationalMembers(const UnitGroup& group) {
    std::vector<Unit*> units;
    for (auto member = group.members.rbegin(); member != group.members.rend(); ++member)
        if (IsOperational(*member->unit)) units.push_back(member->unit);
    if (group.leader && IsOperational(*group.leader)) units.push_back(group.leader);
    return units;
}

void AttackWithGroup(Unit& unit, Unit& target, const UnitOrder& order, bool request) {
    if (!unit.Group) return;
    std::vector<Unit*> targets;
    if (target.Group) targets = ListOperationalMembers(*target.Group);
    for (const UnitGroupMember& entry : std::vector(unit.Group->members)) {
        Unit& member = *entry.unit;
        if (!target.Group) {
            if (EvaluateWeaponRange(member, &target, {}) >= 0) GiveOrder(member, order, request);
        } else if (Unit* chosen = FindBestTargetInList(member, targets, {}, false)) {
            UnitOrder attack = InitOrderCopy(order);
            attack.target = chosen;
            attack.point = GetKnownPosition(member, *chosen);
            GiveOrder(member, attack, request);
        }
    }
}

void SelectMembers(UnitGroup& group) {
    if (group.leader) Select(*group.leader, true);
    for (const UnitGroupMember& member : group.members) Select(*member.unit, true);
}

bool AllSelected(const UnitGroup& group) {
    return (!group.leader || group.leader->Selected) &&
           std::ranges::all_of(group.members, [](const UnitGroupMember& member) { return member.unit->Selected; });
}

void RegisterAttacker(UnitGroup& group, Unit& attacker, Unit* source) {
    if (group.leader) NoteAttacker(*group.leader, attacker, source);
    for (const UnitGroupMember& member : group.members) NoteAttacker(*member.unit, attacker, source);
}

#include "units/unit_group.h"

#include <algorithm>
#include <array>
#include <utility>

#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/units/guest_changes.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/formation.h"
#include "units/orders/new_orders.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/traversal.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"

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

// The groups of a list by whom they follow or escort.
class GroupLinks {
  public:
    explicit GroupLinks(std::list<UnitGroup>& groups) : m_next(2 * groups.size()) {
        m_first = NewVisitStamps(int(m_next.size()));
        for (auto group = groups.begin(); group != groups.end(); ++group) m_groups.push_back(group);
        for (size_t i = m_groups.size(); i-- > 0;) {
            Link(m_groups[i]->leader, 2 * i);
            if (m_groups[i]->escorted) Link(m_groups[i]->escorted, 2 * i + 1);
        }
    }

    size_t Count() const { return m_groups.size(); }
    std::list<UnitGroup>::iterator operator[](size_t i) const { return m_groups[i]; }
    // Adds those that name the unit and are not gone yet; then they are.
    void Take(const Unit& unit, std::vector<bool>& gone, std::vector<size_t>& found) const {
        for (size_t link = FirstOf(unit); link < m_next.size(); link = m_next[link])
            if (!gone[link / 2]) {
                gone[link / 2] = true;
                found.push_back(link / 2);
            }
    }

  private:
    size_t FirstOf(const Unit& unit) const { return size_t(GetVisitStamp(unit, m_lock.slot) - m_first); }
    void Link(const Unit* unit, size_t link) {
        m_next[link] = FirstOf(*unit);
        GetVisitStamp(*unit, m_lock.slot) = m_first + int64_t(link);
    }

    TimestampLock m_lock;
    int64_t m_first = 0;         // the stamp that stands for the first link; older ones are none
    std::vector<size_t> m_next;  // of the same unit: two links for each group
    std::vector<std::list<UnitGroup>::iterator> m_groups;
};

void MergeUnitGroups(std::list<UnitGroup>& groups) {
    if (groups.size() < 2) return;
    const GroupLinks links(groups);
    std::vector<bool> gone(links.Count());
    for (size_t i = 0; i < links.Count(); i++) {
        if (gone[i]) continue;
        gone[i] = true;  // it doesn't join itself
        UnitGroup& group = *links[i];
        std::vector<const Unit*> joined{group.leader};
        if (group.escorted) joined.push_back(group.escorted);
        for (const UnitGroupMember& member : group.members) joined.push_back(member.unit);
        // Whoever joins brings along those who follow him.
        for (std::vector<size_t> linked; !joined.empty(); linked.clear()) {
            for (const Unit* unit : joined) links.Take(*unit, gone, linked);
            std::ranges::sort(linked);
            joined.clear();
            for (size_t other : linked) {
                const UnitGroup& merged = *links[other];
                joined.push_back(merged.leader);
                if (merged.escorted && !group.escorted) joined.push_back(merged.escorted);
                for (const UnitGroupMember& member : merged.members) joined.push_back(member.unit);
                Merge(group, *links[other]);
                groups.erase(links[other]);
            }
        }
        gone[i] = false;
    }
}

void DropLeaderFromMembers(UnitGroup& group) {
    std::erase_if(group.members, [&](const UnitGroupMember& member) { return member.unit == group.leader; });
}

// Who has fallen leads until the end of the tick, when he leaves the map and another one is chosen.
bool MayLead(const Unit& unit) { return IsAlive(unit) || std::ranges::count(ListUnitsOnMap(), &unit) > 0; }

void RebuildGroupsOf(int player) {
    std::list<UnitGroup>& groups = GetGroups(player);
    MergeUnitGroups(groups);
    for (UnitGroup& group : groups) {
        DropLeaderFromMembers(group);
        if (MayLead(*group.leader)) group.leader->Group = &group;
        for (const UnitGroupMember& member : group.members) member.unit->Group = &group;
        UpdateFormation(group);
    }
}

// ---- Follow orders ----

const UnitOrder* FindFollowOrder(const Unit& unit) { return FindOrderOfKind(unit, otFollow); }

bool RemoveFollowOrders(Unit& unit, const Unit& followed) {
    return unit.CurrentOrder.remove_if(
               [&](const UnitOrder& order) { return order.kind == otFollow && order.target == &followed; }) > 0;
}

void FollowInstead(UnitGroup& group, const Unit& followed, Unit* other) {
    for (const UnitGroupMember& member : group.members)
        for (UnitOrder& order : member.unit->CurrentOrder)
            if (order.kind == otFollow && order.target == &followed && other != member.unit) order.target = other;
}

// What a person has told a member to do before it comes back to its group.
const UnitOrder* FindOwnTask(const Unit& member) {
    if (!IsHuman(member.Owner)) return nullptr;
    const auto task = std::ranges::find_if(member.CurrentOrder, [](const UnitOrder& order) {
        return order.kind == otFollow || order.kind == otGoto || order.kind == otBoard || order.kind == otAttack ||
               order.opt.leadsLanding;
    });
    const bool isTask = task != member.CurrentOrder.end() && task->kind != otFollow && !task->automatic;
    return isTask ? &*task : nullptr;
}

// All would go after one who was sent elsewhere. Whom the head world has already sent on follows nobody any more.
Unit* ChooseNewLeader(const UnitGroup& group) {
    auto rank = [](const Unit& unit) {
        const bool isElsewhere = FindOwnTask(unit) && FindFollowOrder(unit);
        return std::pair(!isElsewhere, unit.Type->DrawSize);
    };
    Unit* best = nullptr;
    for (const UnitGroupMember& member : group.members)
        if (IsOperational(*member.unit) && (!best || rank(*member.unit) > rank(*best))) best = member.unit;
    return best;
}

// A person's group goes on where he sent it. One that holds a city does so from the same place: around another one its
// ring would reach too far from there. Aircraft fly home.
void GoOnInPlaceOf(const Unit& fallen, Unit& leader, const UnitGroup& group) {
    if (!InHeadWorld() || !IsHuman(leader.Owner) || IsFlyingClass(leader.Type->UnitClass) || FindOwnTask(leader))
        return;
    if (!fallen.PatrolPoints.empty()) {
        leader.PatrolPoints = fallen.PatrolPoints;
        RequestPatrolPoints(leader, nullptr);
    }
    OrderList way = fallen.CurrentOrder;
    way.remove_if(
        [](const UnitOrder& order) { return order.kind != otGoto || order.target || order.automatic || order.wp; });
    const float ringKm = group.formationRadius * KmPerRadian;
    if (way.empty() && CurrentMap &&
        !CurrentMap->CollectUnitsNear(fallen.Position, ringKm, PlayerSet::Everybody).empty())
        way = {InitMoveOrder(fallen.Position)};
    if (way.empty()) return;
    GiveOrder(leader, way, false);
    FlushNotifications(leader);
}

// Who follows whom, in the order of the units. Groups stand as long as this does.
using FollowList = std::vector<std::pair<const Unit*, const Unit*>>;
struct BuiltGroups {
    const WorldState* world = nullptr;
    FollowList follows;
    size_t count = 0;  // of the groups that they made
};
ByWorld<BuiltGroups> builtGroups;

// Who has died between two ticks leaves the lists with the next one, and has no orders any more in some worlds.
bool FollowsSomebody(const Unit& unit, const UnitOrder* order) {
    return order && order->target && order->target != &unit && unit.Owner >= 0 && IsAlive(unit);
}

void ListFollows(const Unit& unit, FollowList& follows) {
    const UnitOrder* order = FindFollowOrder(unit);
    if (FollowsSomebody(unit, order)) follows.emplace_back(&unit, order->target);
    FetchListed(unit.Hosted);
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) ListFollows(*hosted.unit, follows);
}

size_t CountGroups() {
    size_t count = 0;
    for (int player = 0; player < MaxPlayers; player++) count += GetGroups(player).size();
    return count;
}

// False when they have to be built anew.
bool KeepGroups(const WorldState& world, const std::vector<char>& followers) {
    BuiltGroups& built = builtGroups[world.Half()];
    const std::vector<Unit*>& units = ListUnitsOnMap();
    FollowList follows;
    follows.reserve(built.follows.size());
    for (size_t i = 0; i < units.size(); i++)
        if (followers.size() == units.size() ? followers[i] : FollowsOrCarriesFollowers(*units[i]))
            ListFollows(*units[i], follows);
    if (built.world != &world || built.follows != follows || built.count != CountGroups()) {
        built = {&world, std::move(follows)};
        return false;
    }
    for (int player = 0; player < MaxPlayers; player++)
        for (UnitGroup& group : GetGroups(player)) UpdateFormation(group);
    return true;
}

// As it has been asked for last.
bool Follows(const Unit& unit, const Unit& followed) {
    UnitWalk seen;
    const Unit* next = &unit;
    while (next && seen.Visit(*next)) {
        const UnitOrder* order = FindOrderOfKindAnyList(*next, otFollow);
        next = order ? order->target : nullptr;
        if (next == &followed) return true;
        if (next && next->Owner != unit.Owner) return false;
    }
    return false;
}

// It holds, whatever the others attack.
bool HasOtherTask(const Unit& member, const UnitGroup& attacked) {
    const UnitOrder* task = FindOwnTask(member);
    return task && (task->kind != otAttack || !task->target || task->target->Group != &attacked);
}

Unit* ChooseTargetAmong(const std::vector<Unit*>& targets, const Unit& member, const UnitGroup& attacked,
                        bool request) {
    if (!request && HasOtherTask(member, attacked)) return nullptr;
    Unit* chosen = FindBestTargetInList(member, targets, member.Hosted, false);
    return chosen && EvaluateWeaponRange(member, chosen, ReadyWeapons) >= 0 ? chosen : nullptr;
}

}  // namespace

bool AreFollowersAboard(const Unit& host) {
    FetchListed(host.Hosted);
    return std::ranges::any_of(host.Hosted, [](const HostedEntry& guest) {
        return guest.unit && (FindFollowOrder(*guest.unit) || AreFollowersAboard(*guest.unit));
    });
}

void FormGroupFromFollowOrder(Unit& unit) {
    const UnitOrder* order = FindFollowOrder(unit);
    if (FollowsSomebody(unit, order)) {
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

bool FollowsOrCarriesFollowers(const Unit& unit) {
    if (FindFollowOrder(unit)) return true;
    return !unit.Hosted.empty() && (AreGuestsAsTidied(unit) ? unit.CarriesFollowers : AreFollowersAboard(unit));
}

static void BuildUnitGroups(int player) {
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
    if (player < 0)
        builtGroups[world.Half()].count = CountGroups();
    else
        builtGroups[world.Half()] = {};
    if (!world.isHead) return;
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        if (!concerns(unit.Owner) || (unit.Group && unit.Group->leader == &unit)) continue;
        unit.FormationGroundCount = unit.FormationAirCount = -1;
        unit.FormationRadius = 0;
    }
}

void KeepUnitGroups(const std::vector<char>& followers) {
    if (!KeepGroups(*GetCurrentWorld(), followers)) BuildUnitGroups(-1);
}

void RebuildUnitGroups(int player) {
    if (player < 0)
        KeepUnitGroups({});
    else
        BuildUnitGroups(player);
}

void LeaveGroup(Unit& unit) {
    UnitGroup* group = std::exchange(unit.Group, nullptr);
    if (!group) return;
    builtGroups[CurrentWorldHalf()] = {};
    if (group->leader == &unit) {
        Unit* leader = ChooseNewLeader(*group);
        if (!leader) return;
        if (RemoveFollowOrders(*leader, unit) && InHeadWorld()) leader->NotifyFlags |= NotifyOrders;
        GoOnInPlaceOf(unit, *leader, *group);  // before he leads the others, who go on with their attacks
        group->leader = leader;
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
    auto isFollow = [](const UnitOrder& order) { return order.kind == otFollow; };
    if (request) {
        OrderList left = GetLatestOrders(followed);
        if (left.remove_if(isFollow)) RequestUnitOrder(followed, left, false);
    } else if (followed.CurrentOrder.remove_if(isFollow) && InHeadWorld()) {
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
        if (request && !GetLeaderToFollow(member)) continue;
        if (!target.Group) {
            if (EvaluateWeaponRange(member, &target, ReadyWeapons) >= 0) GiveOrder(member, order, request);
        } else if (Unit* chosen = ChooseTargetAmong(targets, member, *target.Group, request)) {
            GiveOrder(member, InitUnitOrder(otAttack, GetSeenPosition(*chosen, member.Owner), chosen), request);
        }
    }
}

bool AllSelected(const UnitGroup& group) {
    return (!group.leader || group.leader->Selected) &&
           std::ranges::all_of(group.members, [](const UnitGroupMember& member) { return member.unit->Selected; });
}

void RegisterAttacker(UnitGroup& group, Unit& attacker, Unit* source) {
    if (group.leader) NoteAttacker(*group.leader, attacker, source);
    for (const UnitGroupMember& member : group.members) NoteAttacker(*member.unit, attacker, source);
}

#include <algorithm>

#include "rules/units/unit_type.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/sieges/siege.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/traversal.h"
#include "units/unit_group.h"
#include "units/unit_queries.h"

// Who attacks whom. An attack on a unit is one on its group, its host and all that the host has launched; and the same
// circle around the attacker is held to account for it.

namespace {

// Computer players may tell where a human's unseen shots come from, for units that matter.
bool CanTellAttacker(const Unit& unit, const Unit& attacker) {
    if (unit.Owner < 0 || attacker.Visibility[unit.Owner].ghost) return true;
    return IsComputerPlayer(unit.Owner) && !IsComputerPlayer(attacker.Owner) &&
           (Besieges(unit) || unit.Type->AttackIfDestroyed);
}

template <class Action>
void ForEachLaunched(const Unit& host, Action action) {
    for (const UnitRefNode& launched : host.LaunchedHosted)
        if (launched.unit) action(*launched.unit);
}

template <class Action>
void ForEachTarget(const Unit& unit, Action action) {
    for (const UnitOrder& order : unit.CurrentOrder)
        if (order.kind == otAttack && order.target && IsOperational(*order.target)) action(*order.target);
}

void RegisterOwnAttack(Unit& unit, Unit& target, const UnitWalk& registered) {
    registered.Mark(unit);
    RegisterAttacker(target, unit, &target);
}

// The member answers for its group's attack on `target`, and for its own ones on others.
void RegisterGroupAttack(Unit& member, Unit& target, const UnitWalk& registered) {
    RegisterAttacker(target, member, nullptr);
    registered.Mark(member);
    ForEachTarget(member, [&](Unit& other) {
        if (&other != &target && (!target.Group || other.Group != target.Group))
            RegisterOwnAttack(member, other, registered);
    });
}

}  // namespace

void NoteAttacker(Unit& unit, Unit& attacker, Unit* source) {
    if (IsAlliedWith(unit.Owner, attacker.Owner) || (&unit != source && !CanTellAttacker(unit, attacker))) return;
    const auto known = std::ranges::find(unit.LastAttacked, &attacker, &UnitRefNode::unit);
    if (known != unit.LastAttacked.end())
        known->value = CurrentWorldTick();
    else
        PrependUnitRefUnique(unit.LastAttacked, attacker, CurrentWorldTick());
    if (!IsOperational(attacker)) NoteLeaver(attacker);
}

void RegisterAttacker(Unit& target, Unit& attacker, Unit* source) {
    if (Unit* host = target.Host) {
        if (host->Type->AutoAttack) NoteAttacker(*host, attacker, source);
        ForEachLaunched(*host, [&](Unit& launched) { NoteAttacker(launched, attacker, source); });
    }
    if (target.Group)
        RegisterAttacker(*target.Group, attacker, source);
    else if (!target.Host)
        NoteAttacker(target, attacker, source);
}

void RegisterAttacks(Unit& unit, const UnitWalk& registered) {
    ForEachTarget(unit, [&](Unit& target) {
        if (const UnitGroup* group = unit.Group) {
            if (group->leader && IsOperational(*group->leader)) RegisterGroupAttack(*group->leader, target, registered);
            for (const UnitGroupMember& member : group->members)
                if (IsAlive(*member.unit)) RegisterGroupAttack(*member.unit, target, registered);
        } else {
            RegisterOwnAttack(unit, target, registered);
        }
        if (!unit.Host) return;
        auto registerUnmarked = [&](Unit& other) {
            if (!registered.IsMarked(other)) RegisterAttacker(target, other, nullptr);
        };
        registerUnmarked(*unit.Host);
        ForEachLaunched(*unit.Host, registerUnmarked);
    });
}

void SpreadAttackNotice(Unit& attacker, Unit& target, Unit* source) {
    if (attacker.City || attacker.MissileType) return;
    auto blame = [&](Unit& unit) { RegisterAttacker(target, unit, source); };
    if (Unit* host = attacker.Host) {
        if (host->Type->AutoAttack) blame(*host);
        ForEachLaunched(*host, blame);
    }
    if (const UnitGroup* group = attacker.Group) {
        if (group->leader) blame(*group->leader);
        for (const UnitGroupMember& member : group->members) blame(*member.unit);
    } else if (!attacker.Host) {
        blame(attacker);
    }
}

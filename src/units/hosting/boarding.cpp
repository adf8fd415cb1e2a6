/*
 * Keeps the ties between a host and its guests: the guest's Host, the host's Hosted list of those
 * aboard and its LaunchedHosted list of those away. EnterHost is the centre: it tries the host's
 * own guests first, then cuts the old ties, arms the newcomer and lists it. The ties must change
 * together, and Host must never form a ring, since IsCarriedBy follows it to its end.
 */
#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "seams/scripts.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/tick/outlook.h"
#include "units/tick/step_tools.h"
#include "units/traversal.h"
#include "units/unit_copy.h"
#include "units/unit_queries.h"

namespace {

auto FindReference(UnitRefList& list, const Unit& unit) { return std::ranges::find(list, &unit, &UnitRefNode::unit); }

// Guests that can carry others take them first, so that a landing ship in a dock is loaded there.
bool EnterGuestOf(Unit& host, Unit& guest, bool notify, int reason) {
    for (size_t i = 0; i < host.Hosted.size(); i++) {
        Unit& inner = *host.Hosted[i].unit;
        // Also skips the guest itself, should it be aboard already, and whatever it carries.
        if (IsCarriedBy(inner, guest) || !CanHostUnit(inner, guest, true)) continue;
        Unit* previous = guest.Host;
        const bool wasListed = RemoveLaunchedHosted(host, guest);
        AddLaunchedHosted(inner, guest);
        // The guest is made the inner unit's own for the attempt. If boarding fails, the old host
        // and the entry among the launched are put back, though that entry then stands first and
        // bears the current tick.
        SetHost(guest, &inner);
        if (EnterHost(inner, guest, notify, reason)) return true;
        RemoveLaunchedHosted(inner, guest);
        if (wasListed) AddLaunchedHosted(host, guest);
        guest.Host = previous;
    }
    return false;
}

void TakeAboard(Unit& host, Unit& guest) {
    // The old host may be this very one, as with a returning aircraft. Both its lists let go of
    // the guest before the new tie is made.
    if (guest.Host) {
        RemoveLaunchedHosted(*guest.Host, guest);
        RemoveHosted(*guest.Host, guest);
    }
    SetHost(guest, &host);
    guest.OnMap = false;
    NoteLeaver(guest);
    guest.State &= ~CalledBack;
    if (guest.ContactSchedule && guest.ContactSchedule->subject) guest.ContactSchedule->subject->generation++;
    if (guest.Route) guest.Route->ResetToPoint(host.Position);
    if (IsFlyingClass(guest.Type->UnitClass)) guest.Delays.clear();
    guest.PatrolPoints.clear();
    guest.RangeLeft = GetRangeForUnit(*guest.Type, guest);
    ResetContacts(guest);
}

// As the host has it for guests of the type. Cargo keeps what it was given ashore; the first of a type tells the host.
void Arm(Unit& host, Unit& guest) {
    auto chosen = std::ranges::find(host.HostedConfigs, guest.Type, &GuestConfig::type);
    WeaponConfig* config = chosen == host.HostedConfigs.end()
                               ? GetPreferredWeaponConfig(*guest.Type, guest.Owner, nullptr)
                               : chosen->config;
    // The host's entry for the type is overwritten only while no such guest is aboard, so later
    // ones don't change it. This relies on the newcomer not being in Hosted yet.
    if (guest.ConfigUsed && CanCarryType(*host.Type, *guest.Type)) {
        config = guest.ConfigUsed;
        auto isAlike = [&](const HostedEntry& hosted) { return hosted.unit->Type == guest.Type; };
        if (chosen != host.HostedConfigs.end() && std::ranges::none_of(host.Hosted, isAlike))
            *chosen = {guest.Type, config};
    }
    if (config && config != guest.ConfigUsed)
        SetWeaponConfig(guest, config, true, true);
    else
        RefillWeapons(guest, false);
    // Back to each weapon's default first; the player's exceptions then turn some of them round.
    for (MissileLoadEntry& weapon : guest.Missiles) weapon.Enabled = !weapon.type->StartsOff;
    ApplyDefaultMissileSwitches(host.Owner, *guest.Type, guest.Missiles);
}

}  // namespace

bool IsCarriedBy(const Unit& unit, const Unit& carrier) {
    // Ends because SetHost admits no ring.
    const Unit* place = &unit;
    while (place && place != &carrier) place = place->Host;
    return place;
}

void SetHost(Unit& unit, Unit* host) {
    // Called for the old host and again for the new one, as the guests of both change.
    NoteGuestChangeOf(unit.Host);
    unit.Host = host && !IsCarriedBy(*host, unit) ? host : nullptr;
    NoteGuestChangeOf(unit.Host);
}

bool EnterHost(Unit& host, Unit& guest, bool notify, int reason) {
    if (!IsAlive(guest) || guest.City || IsCarriedBy(host, guest)) return false;
    // Done ahead of the checks for room, which thus judge the guest in its base state.
    if (notify && guest.Type != GetBaseStateType(*guest.Type)) ChangeType(guest, GetBaseStateType(*guest.Type));
    if (EnterGuestOf(host, guest, notify, reason)) return true;
    if (std::ranges::any_of(host.Hosted, [&](const HostedEntry& hosted) { return hosted.unit->UID == guest.UID; })) {
        // Already aboard, possibly as another object with the same UID, so nothing is added.
        ResetContacts(guest);
        return false;
    }
    if (!CanHostUnit(host, guest, true)) return false;

    TakeAboard(host, guest);
    Arm(host, guest);
    // Keeps Hosted sorted by UID: among 3, 7 and 9, a guest with 5 goes before 7.
    auto place =
        std::ranges::find_if(host.Hosted, [&](const HostedEntry& hosted) { return hosted.unit->UID >= guest.UID; });
    host.Hosted.insert(place, {&guest});
    // Needs the newcomer in the list, so it follows the insertion.
    ShareHostedMissiles(host);
    guest.Selected = false;
    if (notify) {
        Tell(ComeAboard{&host, &guest});
        PostUnitPairEvent(host.Owner, ScriptEventBoarded, guest, &host);
    }
    return true;
}

void AddLaunchedHosted(Unit& host, Unit& guest) {
    // A guest already listed keeps its place and its tick. New ones go to the front.
    if (FindReference(host.LaunchedHosted, guest) != host.LaunchedHosted.end()) return;
    host.LaunchedHosted.insert(host.LaunchedHosted.begin(), {&guest, int32_t(CurrentWorldTick())});
    if (!InHeadWorld()) Happened.guestLaunched(host, guest);
}

bool RemoveLaunchedHosted(Unit& host, Unit& guest) {
    bool found = false;
    // Clears out empty and dead entries on the way, but the result speaks only of the guest.
    erase_if(host.LaunchedHosted, [&](const UnitRefNode& launched) {
        found |= launched.unit == &guest;
        return launched.unit == &guest || !launched.unit || !IsAlive(*launched.unit);
    });
    return found;
}

bool RemoveHosted(Unit& host, Unit& guest) {
    auto found = std::ranges::find(host.Hosted, &guest, &HostedEntry::unit);
    if (found == host.Hosted.end()) return false;
    host.Hosted.erase(found);
    if (InHeadWorld()) return true;
    // Outside the head world a removal also marks a preference. If the host is itself aboard
    // something, its own carrier learns which type it held; otherwise the host learns what the
    // guest carries.
    if (host.Host) {
        MarkPreferredHostedOfType(*host.Host, *host.Type, *guest.Type);
    } else if (!guest.Hosted.empty()) {
        const Unit* preferred = guest.Hosted.front().unit;
        // The last guest with priority wins, and the first in the list if none has it.
        for (const HostedEntry& inner : guest.Hosted)
            if (inner.priority) preferred = inner.unit;
        MarkPreferredHostedOfType(host, *guest.Type, *preferred->Type);
    }
    return true;
}

void RecallLaunchedHosted(Unit& host) {
    // Walks a copy, since the orders given here may change the host's own list.
    for (const UnitRefNode& launched : UnitRefList(host.LaunchedHosted)) {
        if (!launched.unit) continue;
        Unit& guest = *launched.unit;
        CancelOrders(guest, true);
        Unit* nearest = FindLandingPlace(guest);
        // The host itself serves when no landing place is found.
        Unit& home = nearest ? *nearest : host;
        UnitOrder landing = InitUnitOrder(otGoto, home.Position, &home);
        landing.opt.beyondReturnRange = true;
        GiveOrder(guest, landing, true);
        if (!guest.PatrolPoints.empty() && IsOnPatrolRoute(guest)) RequestPatrolPoints(guest, nullptr);
        Happened.unitResponded(guest, StopResponse);
    }
}

void ApplyDefaultMissileSwitches(int player, const UnitType& type, MissileList& weapons) {
    if (player < 0 || !GetCurrentWorld()) return;
    const auto& overrides = GetCurrentWorld()->players[player].MTSwitchOverride;
    for (MissileLoadEntry& weapon : weapons)
        if (weapon.type->Switchable &&
            std::ranges::any_of(overrides, [&](const std::pair<UnitType*, MissileType*>& other) {
                // An exception made for one state of a unit type holds for its other states too.
                // The weapon gets the opposite of its default: one that starts off is enabled.
                return other.second == weapon.type && IsStateVariantOf(type, *other.first);
            }))
            weapon.Enabled = weapon.type->StartsOff;
}

// ---- Lists of references to units ----

bool PrependUnitRefUnique(UnitRefList& list, Unit& unit, int64_t value) {
    if (FindReference(list, unit) != list.end()) return false;
    // The value is cut to 32 bits.
    list.insert(list.begin(), {&unit, int32_t(value)});
    return true;
}

bool RemoveUnitFromList(UnitRefList& list, const Unit& unit) {
    auto found = FindReference(list, unit);
    if (found == list.end()) return false;
    list.erase(found);
    return true;
}

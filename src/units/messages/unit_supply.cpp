/*
 * Carries choices of weapon configurations, refills and missile switches between worlds. Each
 * Request function sends a message, and the first three kinds are deferred instead while unit
 * commands are being held back. Allows checks availability and supply for a player's wish, Answer
 * carries it out and tells the others, and Apply repeats it there. Configuration and storage
 * requests marked as counted raise a counter of the local player, which the answer lowers again.
 */
#include "net/messages/unit_supply.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/schedule.h"
#include "units/deferred_commands.h"
#include "units/hosting/supply.h"
#include "units/ranges/rings.h"

namespace {

// Requests in flight, which hold back automatic ones.
void ChangePendingRequests(int player, int change) {
    if (player < 0) return;
    PendingRequestCounters& counters = PlayerTable[player].WarPlanCounters;
    // Never falls below 0, so an answer without a matching request does no harm: 0 - 1 stays 0.
    // The age starts anew with a request as well as with an answer.
    counters.PendingWeaponRequests = std::max(0, counters.PendingWeaponRequests + change);
    counters.PendingAge = 0;
}

void CountAnswer(bool counted, const Unit& unit) {
    // The head world is left out, since the count is raised where the request is made.
    if (counted && !InHeadWorld()) ChangePendingRequests(unit.Owner, -1);
}

UnitType& GetArmedType(const ChooseWeapons& choice) { return choice.guests ? *choice.guests : *choice.unit->Type; }

// The unit may get another type before the message counts.
WeaponConfig* GetConfig(const ChooseWeapons& choice) {
    // The message holds a number, which is looked up afresh each time in the list of the type that
    // it has then.
    return GetWeaponConfigByNumber(GetArmedType(choice), choice.config);
}

constexpr MessageKind UnitSupplyKinds[] = {
    MessageRow<ChooseWeapons>("ID_UNIT_SET_WEAPON_CONFIG", BlockingMessage),
    MessageRow<RefillStores>("ID_UNIT_REFILL_STORAGE", BlockingMessage),
    MessageRow<RefillUnit>("ID_UNIT_REFILL", BlockingMessage),
    MessageRow<EnableMissile>("ID_SWITCH_MISSILE"),
    MessageRow<EnableMissileOfType>("ID_SET_DEFAULT_MISSILE"),
};

void Defer(Unit& unit, DeferredUnitCommand::Code code, uint8_t flag = 0) {
    DeferredUnitCommand command;
    command.unit = &unit;
    command.code = code;
    command.flag = flag;
    AddDeferredCommand(std::move(command));
}

}  // namespace

constexpr MessageFamily UnitSupplyMessages = UnitSupplyKinds;

// ---- Weapon configurations ----

void ChooseWeapons::Apply() {
    WeaponConfig* chosen = GetConfig(*this);
    // No configuration for a unit that already uses one means a refresh of its settings only.
    // Everything else goes through a full change of load.
    if (guests)
        SetHostedTypeWeaponConfig(*unit, guests, chosen);
    else if (!chosen && unit->ConfigUsed)
        RefreshLoadedWeaponSettings(*unit);
    else
        SetWeaponConfig(*unit, chosen, true, true);
    CountAnswer(counted, *unit);
}

// Weapons that the player knows, where they can be had. A host arms its guests wherever it is.
bool ChooseWeapons::Allows(int player) const {
    const WeaponConfig* chosen = GetConfig(*this);
    // Keeping the configuration in use, or naming none, skips this test. For guests the host's own
    // ability to choose a load doesn't matter.
    if (chosen && chosen != unit->ConfigUsed &&
        (!IsAvailableToPlayer(*chosen, player) || (!guests && !CouldChooseLoad(*unit))))
        return false;
    // Away from a stockpile a unit may still switch if it isn't in flight and already holds the
    // missiles for the chosen configuration. Choosing none is refused there.
    return guests || CouldReachWeaponStockpile(*unit) ||
           (chosen && !IsInFlight(*unit) && HasMissilesForWeaponConfig(*unit, *chosen, nullptr));
}

void ChooseWeapons::Answer(const MessageSender&) {
    WeaponConfig* chosen = GetConfig(*this);
    if (guests)
        SetHostedTypeWeaponConfig(*unit, guests, chosen);
    else
        SetWeaponConfig(*unit, chosen, true, true);
    // Written back from the configuration really found, so that the others receive the number that
    // was carried out.
    config = static_cast<uint8_t>(GetWeaponConfigNumber(GetArmedType(*this), chosen));
    Tell(*this);
}

void RequestUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config, bool counted) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::ChangeWeaponConfig;
        command.hostedType = hostedType;
        command.config = config;
        AddDeferredCommand(std::move(command));
        return;
    }
    // Deferred commands have returned before this and aren't counted.
    if (IsRequest() && counted) ChangePendingRequests(LocalPlayer, 1);
    // The guest type must be in the message before the number is worked out, because GetArmedType
    // decides whose list is numbered.
    ChooseWeapons choice{counted, &unit, hostedType};
    choice.config = static_cast<uint8_t>(GetWeaponConfigNumber(GetArmedType(choice), config));
    TellOrAsk(choice);
}

// ---- Stores and weapons ----

void RefillStores::Arrive() { CountAnswer(counted, *unit); }
void RefillStores::Apply() { RefillStoredMissiles(*unit, false); }
bool RefillStores::Allows(int) const { return CouldReachWeaponStockpile(*unit); }
void RefillStores::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestRefillStorage(Unit& unit, bool counted) {
    if (DefersUnitCommands()) return Defer(unit, DeferredUnitCommand::RefillStorage);
    if (IsRequest() && counted) ChangePendingRequests(LocalPlayer, 1);
    TellOrAsk(RefillStores{counted, &unit});
}

void RefillUnit::Apply() {
    RefillWeapons(*unit, mode);
    if (refreshDisplay) RebuildWeaponRangeDisplay(*unit);
}
bool RefillUnit::Allows(int) const { return CouldReachWeaponStockpile(*unit); }
// Unlike Apply, this leaves the range display alone; refreshDisplay only travels on to the
// receivers.
void RefillUnit::Answer(const MessageSender&) {
    RefillWeapons(*unit, mode);
    Tell(*this);
}

void RequestRefill(Unit& unit, bool mode, bool refreshDisplay) {
    if (DefersUnitCommands()) return Defer(unit, DeferredUnitCommand::Refill, mode);
    TellOrAsk(RefillUnit{&unit, mode, refreshDisplay});
}

// ---- Missiles that are switched on and off ----

void EnableMissile::Apply() {
    for (MissileLoadEntry& entry : unit->Missiles)
        if (entry.type == missile) entry.Enabled = on;
}
void EnableMissile::Answer(const MessageSender&) {
    Apply();
    // Contacts are reset only where the wish is answered, not where the result is applied.
    ResetContacts(*unit);
    Tell(*this);
}

// Kept are the choices that differ from the missile's own setting.
void EnableMissileOfType::Apply() {
    auto& overrides = StateOf(player).MTSwitchOverride;
    // Older choices for this missile go first, for all state variants of the type, so that no two
    // entries contradict each other.
    std::erase_if(overrides,
                  [&](const auto& pair) { return pair.second == missile && IsStateVariantOf(*pair.first, *unitType); });
    // Equal values mean a departure from the default: a missile that starts off and is switched on
    // is stored, while one that starts on and is switched on needs no entry.
    if (on == missile->StartsOff) overrides.emplace_back(unitType, missile);
}
void EnableMissileOfType::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on) {
    EnableMissileOfType change{player, &unitType, &missileType, on};
    // Whoever isn't asking changes his own state first. Repeating it is harmless, as Apply erases
    // before it adds.
    if (!IsRequest()) change.Apply();
    TellOrAsk(change);
}

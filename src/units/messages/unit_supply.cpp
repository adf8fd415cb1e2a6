#include "net/messages/unit_supply.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/player.h"
#include "state/units/displays.h"
#include "state/units/schedule.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"

namespace {

// Requests in flight, which hold back automatic ones.
void ChangePendingRequests(int player, int change) {
    if (player < 0) return;
    PendingRequestCounters& counters = PlayerTable[player].WarPlanCounters;
    counters.PendingWeaponRequests = std::max(0, counters.PendingWeaponRequests + change);
    counters.PendingAge = 0;
}

void CountAnswer(GameMessage& message) {
    if (message.flag && message.unit && !GetCurrentWorld()->isHead) ChangePendingRequests(message.unit->Owner, -1);
    message.flag = false;
}

template <class T>
T* ReadType(BitStream& stream, T* (*find)(int32_t)) {
    uint32_t id = 0;
    return stream.ReadUInt32(id) && id ? find(static_cast<int32_t>(id)) : nullptr;
}

// ---- Weapon configurations ----

void DecodeWeaponConfig(GameMessage& message, BitStream& stream) {
    message.flag = stream.ReadBit();
    message.unit = ReadMessageUnit(message, stream);
    message.unitType = ReadType(stream, FindUnitTypeById);
    uint8_t number = 0;
    stream.ReadByte(number);
    message.int0 = number;
}

// The unit may get another type before the message counts.
WeaponConfig* GetConfig(const GameMessage& message) {
    return GetWeaponConfigByNumber(message.unitType ? *message.unitType : *message.unit->Type, message.int0);
}

// Weapons that the player knows, where they can be had.
bool MayChooseConfig(GameMessage& message, int player) {
    const Unit& unit = *message.unit;
    const WeaponConfig* config = GetConfig(message);
    if (config && config != unit.ConfigUsed && !IsAvailableToPlayer(*config, player)) return false;
    return CouldReachWeaponStockpile(unit) || (config && HasMissilesForWeaponConfig(unit, *config, message.unitType));
}

bool MayRefill(GameMessage& message, int) { return CouldReachWeaponStockpile(*message.unit); }

void ApplyWeaponConfig(GameMessage& message) {
    Unit& unit = *message.unit;
    WeaponConfig* config = GetConfig(message);
    if (message.unitType)
        SetHostedTypeWeaponConfig(unit, message.unitType, config);
    else if (!config && unit.ConfigUsed)
        RefreshLoadedWeaponSettings(unit);
    else
        SetWeaponConfig(unit, config, true, true);
    CountAnswer(message);
}

void HandleUnitSetWeaponConfigRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeUnitRequest(stream, sender, __func__);
    if (!message) return;
    Unit& unit = *message->unit;
    WeaponConfig* config = GetConfig(*message);
    if (message->unitType)
        SetHostedTypeWeaponConfig(unit, message->unitType, config);
    else
        SetWeaponConfig(unit, config, true, true);
    SendUnitWeaponConfig(unit, message->unitType, config, message->flag, false);
}

// ---- Stores and weapons ----

void DecodeRefillStorage(GameMessage& message, BitStream& stream) {
    message.flag = stream.ReadBit();
    message.unit = ReadMessageUnit(message, stream);
    if (!GetCurrentWorld()->isHead) CountAnswer(message);
}

void HandleUnitRefillStorageRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeUnitRequest(stream, sender, __func__);
    if (!message) return;
    RefillStoredMissiles(*message->unit, false);
    SendRefillStorage(*message->unit, message->flag, false);
}

void DecodeRefill(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.int0 = stream.ReadBit();
    message.int1 = stream.ReadBit();
}

void ApplyRefill(GameMessage& message) {
    RefillWeapons(*message.unit, message.int0 != 0);
    if (message.int1) RebuildWeaponRangeDisplay(*message.unit);
}

void HandleUnitRefillRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeUnitRequest(stream, sender, __func__);
    if (!message) return;
    RefillWeapons(*message->unit, message->int0 != 0);
    SendRefill(*message->unit, message->int0 != 0, message->int1 != 0, false);
}

// ---- Missiles that are switched on and off ----

void DecodeSwitchMissile(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.missileType = ReadType(stream, FindMissileTypeById);
    message.int0 = stream.ReadBit();
    if (!message.missileType) message.valid = false;
}

void ApplySwitchMissile(GameMessage& message) {
    for (MissileLoadEntry& entry : message.unit->Missiles)
        if (entry.type == message.missileType) entry.Enabled = message.int0 != 0;
}

void HandleSwitchMissileRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplySwitchMissile(*message);
    ResetContacts(*message->unit);
    SendSwitchMissile(*message->unit, *message->missileType, message->int0 != 0, false);
}

void DecodeDefaultMissile(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.unitType = ReadType(stream, FindUnitTypeById);
    message.missileType = ReadType(stream, FindMissileTypeById);
    message.int0 = stream.ReadBit();
    if (!message.unitType || !message.missileType) message.valid = false;
}

// Kept are the choices that differ from the missile's own setting.
void SetDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on) {
    auto& overrides = GetCurrentWorld()->players[player].MTSwitchOverride;
    std::erase_if(overrides, [&](const auto& pair) {
        return pair.second == &missileType && IsStateVariantOf(*pair.first, unitType);
    });
    if (on == missileType.StartsOff) overrides.emplace_back(&unitType, &missileType);
}

void ApplyDefaultMissile(GameMessage& message) {
    SetDefaultMissile(message.int1, *message.unitType, *message.missileType, message.int0 != 0);
}

void HandleDefaultMissileRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyDefaultMissile(*message);
    SendDefaultMissile(message->int1, *message->unitType, *message->missileType, message->int0 != 0, false);
}

constexpr MessageKind UnitSupplyKinds[] = {
    {.id = ID_UNIT_SET_WEAPON_CONFIG,
     .name = "ID_UNIT_SET_WEAPON_CONFIG",
     .flags = BlockingMessage,
     .decode = DecodeWeaponConfig,
     .apply = ApplyWeaponConfig,
     .onHost = HandleUnitSetWeaponConfigRequest,
     .speaker = OwnerOfUnitBehindBit,
     .allows = MayChooseConfig},
    {.id = ID_UNIT_REFILL_STORAGE,
     .name = "ID_UNIT_REFILL_STORAGE",
     .flags = BlockingMessage,
     .decode = DecodeRefillStorage,
     .apply = [](GameMessage& message) { RefillStoredMissiles(*message.unit, false); },
     .onHost = HandleUnitRefillStorageRequest,
     .speaker = OwnerOfUnitBehindBit,
     .allows = MayRefill},
    {.id = ID_UNIT_REFILL,
     .name = "ID_UNIT_REFILL",
     .flags = BlockingMessage,
     .decode = DecodeRefill,
     .apply = ApplyRefill,
     .onHost = HandleUnitRefillRequest,
     .speaker = OwnerOfFirstUnit,
     .allows = MayRefill},
    {.id = ID_SWITCH_MISSILE,
     .name = "ID_SWITCH_MISSILE",
     .decode = DecodeSwitchMissile,
     .apply = ApplySwitchMissile,
     .onHost = HandleSwitchMissileRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_SET_DEFAULT_MISSILE,
     .name = "ID_SET_DEFAULT_MISSILE",
     .decode = DecodeDefaultMissile,
     .apply = ApplyDefaultMissile,
     .onHost = HandleDefaultMissileRequest,
     .speaker = FirstPlayer},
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
    bool request = !GetCurrentWorld()->isHead;
    if (request && counted) ChangePendingRequests(LocalPlayer, 1);
    SendUnitWeaponConfig(unit, hostedType, config, counted, request);
}

void RequestRefillStorage(Unit& unit, bool counted) {
    if (DefersUnitCommands()) return Defer(unit, DeferredUnitCommand::RefillStorage);
    bool request = !GetCurrentWorld()->isHead;
    if (request && counted) ChangePendingRequests(LocalPlayer, 1);
    SendRefillStorage(unit, counted, request);
}

void RequestRefill(Unit& unit, bool mode, bool refreshDisplay) {
    if (DefersUnitCommands()) return Defer(unit, DeferredUnitCommand::Refill, mode);
    SendRefill(unit, mode, refreshDisplay, !GetCurrentWorld()->isHead);
}

void RequestSwitchMissile(Unit& unit, MissileType& type, bool on) {
    SendSwitchMissile(unit, type, on, !GetCurrentWorld()->isHead);
}

void RequestDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on) {
    if (GetCurrentWorld()->isHead) SetDefaultMissile(player, unitType, missileType, on);
    SendDefaultMissile(player, unitType, missileType, on, !GetCurrentWorld()->isHead);
}

void SendUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config, bool counted, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_SET_WEAPON_CONFIG);
    stream.WriteBit(counted);
    stream.WriteUInt32(unit.UID);
    stream.WriteUInt32(hostedType ? static_cast<uint32_t>(hostedType->Id) : 0);
    stream.WriteByte(static_cast<uint8_t>(GetWeaponConfigNumber(hostedType ? *hostedType : *unit.Type, config)));
    DeliverMessage(stream, request);
}

void SendRefillStorage(Unit& unit, bool counted, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_REFILL_STORAGE);
    stream.WriteBit(counted);
    stream.WriteUInt32(unit.UID);
    DeliverMessage(stream, request);
}

void SendRefill(Unit& unit, bool mode, bool refreshDisplay, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_REFILL);
    stream.WriteUInt32(unit.UID);
    stream.WriteBit(mode);
    stream.WriteBit(refreshDisplay);
    DeliverMessage(stream, request);
}

void SendSwitchMissile(Unit& unit, MissileType& type, bool on, bool request) {
    BitStream stream;
    StartMessage(stream, ID_SWITCH_MISSILE);
    stream.WriteUInt32(unit.UID);
    stream.WriteUInt32(static_cast<uint32_t>(type.Id));
    stream.WriteBit(on);
    DeliverMessage(stream, request);
}

void SendDefaultMissile(int player, UnitType& unitType, MissileType& missileType, bool on, bool request) {
    BitStream stream;
    StartMessage(stream, ID_SET_DEFAULT_MISSILE);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(unitType.Id));
    stream.WriteUInt32(static_cast<uint32_t>(missileType.Id));
    stream.WriteBit(on);
    DeliverMessage(stream, request);
}

#include "net/messages/reserve.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "state/awaited_answers.h"
#include "state/missile_list.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_ids.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

// Others no longer know of what the player gave out. Gives who did.
uint32_t ForgetInIntelligence(int owner, const UnitType* type, int count) {
    uint32_t spies = 0;
    for (int i = 0; i < PlayerCount; i++)
        if (RemoveUnitTypeCount(GetCurrentWorld()->players[i].SpyUnit[owner], type, count)) spies |= 1u << i;
    return spies;
}

void AddUnits(int player, UnitType& type, int count) {
    PlayerWorldState& state = GetCurrentWorld()->players[player];
    if (PlayerTable[player].AI || type.NoAutoDeploy)
        AddUnitTypeCount(state.AvailableUnits, &type, count);
    else
        AddUnitTypeCountAtCurrentTick(state.AvailableUnits, &type, count);  // they deploy themselves after a while
    if (GetCurrentWorld()->isHead) return;  // what follows belongs to no world, and counts once
    if (player == LocalPlayer) Happened.built(type.Name, type.Id);
    if (type.UnitClass == NavalClass && type.HostingSlotCount > 0)
        PlayerTable[player].Stats.achievementCount += static_cast<uint16_t>(count);
    const bool flies = IsFlyingClass(type.UnitClass) && type.UnitClass != SatelliteClass;
    if (type.SupportType.own && !flies) RequestReplan(player);
}

void AddMissiles(int player, MissileType& type, int count) {
    AddMissilesToList(GetCurrentWorld()->players[player].AvailableMissiles, &type, count);
    if (GetCurrentWorld()->isHead) return;
    if (PlayerStats& stats = PlayerTable[player].Stats; stats.megatons <= 0)
        stats.achievementValue += std::max(1, static_cast<int>(GetProjectedValue(type, HeadsProperty, player)));
    if (player != LocalPlayer) return;
    Happened.built(type.Name, type.Id);
    RequestRefillFromStockpile();
}

// One by one: a person's deliveries may stand here in other entries than where it was decided.
void TakeUnits(int player, const UnitType& type, int count) {
    UnitTypeCountList& reserve = GetCurrentWorld()->players[player].AvailableUnits;
    for (int left = count; left > 0 && RemoveUnitTypeCount(reserve, &type, 1); left--) continue;
    ForgetInIntelligence(player, &type, count);
}

void TakeMissiles(int player, const MissileType& type, int count) {
    RemoveMissilesFromList(GetCurrentWorld()->players[player].AvailableMissiles, &type, count);
    ForgetInIntelligence(player, type.CompanionUnitType, count);
}

void ReadType(GameMessage& message, BitStream& stream) {
    int32_t id = 0;
    stream.ReadInt32(id);
    if (IsUnitTypeId(static_cast<uint32_t>(id)))
        message.unitType = FindUnitTypeById(id);
    else
        message.missileType = FindMissileTypeById(id);
    if (!message.unitType && !message.missileType) message.valid = false;
}

// The number names a type with a count, or a unit that was withdrawn.
void DecodeReserveChange(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    size_t place = stream.ReadPosition();
    uint32_t id = 0;
    stream.ReadUInt32(id);
    stream.SetReadPosition(place);
    if (IsUnitId(id)) {
        message.unit = ReadMessageUnit(message, stream);
        return;
    }
    ReadType(message, stream);
    stream.ReadInt32(message.int0);
}

void ApplyReserveChange(GameMessage& message) {
    int player = message.int1, count = message.int0;
    if (message.unit)
        message.unit->Withdrawn = true;
    else if (message.unitType && count > 0)
        AddUnits(player, *message.unitType, count);
    else if (message.unitType)
        TakeUnits(player, *message.unitType, -count);
    else if (count > 0)
        AddMissiles(player, *message.missileType, count);
    else
        TakeMissiles(player, *message.missileType, -count);
}

void HandleReserveChangeRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || message->unit) return;
    ApplyReserveChange(*message);
    SendReserveChange(message->int1, message->unitType, message->missileType, message->int0, false);
}

void DecodeTakeReserveUnit(GameMessage& message, BitStream& stream) {
    ReadType(message, stream);
    message.int1 = ReadMessagePlayer(message, stream);
    message.int0 = stream.ReadBit();
}

void ApplyTakeReserveUnit(GameMessage& message) {
    int player = message.int1;
    if (message.int0 && message.unitType && NoteTakenUnit(player, *message.unitType)) return;
    if (message.unitType)
        TakeUnits(player, *message.unitType, 1);
    else
        TakeMissiles(player, *message.missileType, 1);
}

void HandleTakeReserveUnitRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || !message->unitType) return;
    int player = message->int1;
    const bool held = RemoveUnitTypeCount(GetCurrentWorld()->players[player].AvailableUnits, message->unitType, 1);
    if (NetPeer* peer = FindPeerOfSlot(player)) {
        if (sender.remote) AddUnitTypeCount(peer->unitsToPlace, message->unitType, 1);
        if (!held) AddUnitTypeCount(peer->reserveCredits, message->unitType, 1);
    }
    ForgetInIntelligence(player, message->unitType, 1);
    SendTakeReserveUnit(player, message->unitType, message->int0 != 0, false);
}

constexpr MessageKind ReserveKinds[] = {
    {.id = ID_RESERVE_CHANGE,
     .name = "ID_RESERVE_CHANGE",
     .flags = AuthorityMessage,
     .decode = DecodeReserveChange,
     .apply = ApplyReserveChange,
     .onHost = HandleReserveChangeRequest},
    {.id = ID_TAKE_RESERVE_UNIT,
     .name = "ID_TAKE_RESERVE_UNIT",
     .flags = BlockingMessage,
     .decode = DecodeTakeReserveUnit,
     .apply = ApplyTakeReserveUnit,
     .onHost = HandleTakeReserveUnitRequest,
     .speaker = PlayerBehind<32>},
};

}  // namespace

constexpr MessageFamily ReserveMessages = ReserveKinds;

void SendReserveChange(int player, UnitType* unitType, MissileType* missileType, int count, bool request) {
    BitStream stream;
    StartMessage(stream, ID_RESERVE_CHANGE);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(unitType ? unitType->Id : missileType->Id));
    stream.WriteUInt32(static_cast<uint32_t>(count));
    DeliverMessage(stream, request);
}

void ChangeMissileReserve(int player, MissileType& type, int count) {
    WorldState& world = *GetCurrentWorld();
    if (world.isHead) AddMissilesToList(world.players[player].AvailableMissiles, &type, count);
    SendReserveChange(player, nullptr, &type, count, !world.isHead);
}

void ChangeUnitReserve(int player, UnitType& type, int count) {
    SendReserveChange(player, &type, nullptr, count, !GetCurrentWorld()->isHead);
}

void SendUnitWithdrawn(int owner, Unit& unit) {
    BitStream stream;
    StartMessage(stream, ID_RESERVE_CHANGE);
    stream.WriteByte(static_cast<uint8_t>(owner));
    stream.WriteUInt32(unit.UID);
    BroadcastMessage(stream);
}

uint32_t RequestTakeReserveUnit(int player, UnitType& type) {
    const bool request = !GetCurrentWorld()->isHead;
    const uint32_t spies = ForgetInIntelligence(player, &type, 1);
    if (request) AwaitTakenUnit(player, type, spies);
    SendTakeReserveUnit(player, &type, request, request);
    return spies;
}

void SendTakeReserveUnit(int player, UnitType* type, bool taken, bool request) {
    BitStream stream;
    StartMessage(stream, ID_TAKE_RESERVE_UNIT);
    stream.WriteUInt32(static_cast<uint32_t>(type->Id));
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteBit(taken);
    DeliverMessage(stream, request);
}

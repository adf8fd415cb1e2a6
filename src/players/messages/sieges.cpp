#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/messages/unit_states.h"
#include "players/relation_changes.h"
#include "players/strike_reactions.h"
#include "seams/leaders.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"

// Sieges of cities, what nations make of them, and orders to leave a country.

namespace {

void DecodeOccupiedSince(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.extra = ReadMessageTick(stream);
}

void ApplyOccupiedSince(GameMessage& message) {
    Unit& unit = *message.unit;
    unit.OccupiedSince = message.extra;
    unit.OccupiedBy = 0;
    if (unit.City && unit.OccupiedSince < 0) unit.City->Captured[GetCurrentWorld()->isHead] = false;
    int owner = unit.Owner;
    if (!headWorld || !unit.City || unit.OccupiedSince <= 0 || owner < 0 || !PlayerTable[owner].Active) return;
    int besieger = FirstPlayerOfMask(static_cast<uint32_t>(GetBesiegerMask(unit, false)) & GetActivePlayerMask());
    if (besieger < 0 || besieger == owner || IsAttackBlockedWith(owner, besieger)) return;
    bool allied = IsAlliedWith(owner, besieger);
    if (!allied && IsInAttackersBitscale(owner, besieger)) return;
    if (allied && IsPermanentAllyOf(besieger, owner)) return;
    RegisterNuclearAttacker(owner, besieger, false, unit.City->RegionIndex);
    if (allied)
        PunishTreason(besieger, owner);
    else
        QueueRelationChange(owner, besieger, RelationWar, 0);
}

// ---- Further changes, by kind ----

enum MiscUpdate { CityOccupied = 1, ForceWithdraw = 2, ForcedDefenceRegion = 3 };

void DecodeMisc(GameMessage& message, BitStream& stream) {
    stream.ReadInt32(message.subKind);
    if (message.subKind == CityOccupied) {
        message.unit = ReadMessageUnit(message, stream);
        if (!message.unit || !message.unit->City) message.valid = false;
    } else if (message.subKind == ForceWithdraw) {
        message.int1 = ReadMessagePlayer(message, stream);
        message.int0 = ReadMessagePlayer(message, stream);
    } else if (message.subKind == ForcedDefenceRegion) {
        message.int1 = ReadMessagePlayer(message, stream);
        stream.ReadInt32(message.int0);
        message.int2 = stream.ReadBit();
    } else {
        message.valid = false;
    }
}

void ApplyMisc(GameMessage& message);

// Of other players' processes nothing is needed: the host sees for itself what they tell of.
void HandleMiscRequest(BitStream& stream, const MessageSender& sender) {
    if (sender.remote) return;
    auto message = TakeRequest(stream, sender);
    if (!message || message->subKind != ForceWithdraw) return;
    ApplyMisc(*message);
    SendForceWithdraw(message->int1, message->int0, false);
}

void ApplyMisc(GameMessage& message) {
    if (message.subKind == CityOccupied) {
        City& city = *message.unit->City;
        if (!std::exchange(city.Captured[GetCurrentWorld()->isHead], true)) Happened.cityCapturedFirst(*message.unit);
        Happened.cityOccupied(*message.unit);
    } else if (message.subKind == ForceWithdraw) {
        OrderWithdrawal(message.int1, message.int0);
    } else {
        EditForcedDefenceRegions(message.int1, message.int0, message.int2 != 0);
    }
}

constexpr MessageKind SiegeKinds[] = {
    {.id = ID_UNIT_CHANGE_OCCUPIED_SINCE,
     .name = "ID_UNIT_CHANGE_OCCUPIED_SINCE",
     .flags = AuthorityMessage,
     .decode = DecodeOccupiedSince,
     .apply = ApplyOccupiedSince},
    {.id = ID_MISC_UPDATE,
     .name = "ID_MISC_UPDATE",
     .flags = MemberMessage,
     .decode = DecodeMisc,
     .apply = ApplyMisc,
     .onHost = HandleMiscRequest},
};

}  // namespace

constexpr MessageFamily SiegeMessages = SiegeKinds;

void SendOccupiedSince(Unit& unit, int64_t tick) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_CHANGE_OCCUPIED_SINCE);
    stream.WriteUInt32(unit.UID);
    stream.WriteInt64(tick);
    BroadcastMessage(stream);
}

void SendCityOccupied(Unit& unit) {
    BitStream stream;
    StartMessage(stream, ID_MISC_UPDATE);
    stream.WriteUInt32(CityOccupied);
    stream.WriteUInt32(unit.UID);
    BroadcastMessage(stream);
}

// A client's own change in its reference world is enough there; the host makes it for all others.
void RequestForceWithdraw(int player, int other) {
    OrderWithdrawal(player, other);
    SendForceWithdraw(player, other, !GetCurrentWorld()->isHead);
}

void SendForceWithdraw(int player, int other, bool request) {
    BitStream stream;
    StartMessage(stream, ID_MISC_UPDATE);
    stream.WriteUInt32(ForceWithdraw);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteByte(static_cast<uint8_t>(other));
    DeliverMessage(stream, request);
}

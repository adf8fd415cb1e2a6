#include "net/messages/events.h"

#include "core/memory/bit_stream.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "session/event_monitor.h"
#include "session/game_speed.h"
#include "session/head_world.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

namespace {

constexpr uint8_t PauseMark = 0x80;  // beside the player's number

// Somebody leads the side, is in the game already, and has time left for pauses.
bool MayPause(int player) {
    if (!IsNetworkGame()) return player == LocalPlayer;
    if (GetPauseTimeLeft(player) < 1) return false;
    auto peer = std::ranges::find(Session.connectedPeers, player, &NetPeer::slot);
    return peer != Session.connectedPeers.end() && peer->started;
}

// Every process is stopped at the tick of an event that pauses the game. False when there is nothing to send.
bool StartEvent(BitStream& stream, GameMessageId id, int player, int number, bool mayPause = true) {
    const EventCode* code = FindEventCode(number);
    if (player < 0 || player >= PlayerCount || !code) return false;
    const WorldState& world = *GetCurrentWorld();
    const bool pauses = mayPause && world.isHead && MayPause(player) && code->pause[player] && !AutoPauseOff[player];
    if (pauses) HoldHeadWorld();
    StartMessage(stream, id);
    stream.WriteByte(static_cast<uint8_t>(player | (pauses ? PauseMark : 0)));
    stream.WriteUInt32(static_cast<uint32_t>(number));
    return true;
}

void WritePlace(BitStream& stream, float x, float y) {
    stream.WriteFloat(x);
    stream.WriteFloat(y);
}

// ---- Decoded: int1 the player, flag the mark, int0 the code, int2 the value, point2 the place ----

uint32_t ReadWord(BitStream& stream) {
    uint32_t word = 0;
    stream.ReadUInt32(word);
    return word;
}

GlobePoint ReadPlace(BitStream& stream) {
    float x = 0, y = 0;
    stream.ReadFloat(x);
    stream.ReadFloat(y);
    return std::isfinite(x) && std::isfinite(y) ? GlobePoint(x, y) : GlobePoint();
}

Unit* FindUnit(uint32_t uid) { return uid ? FindUnitByUID(uid) : nullptr; }

void DecodeHead(GameMessage& message, BitStream& stream) {
    uint8_t player = 0;
    stream.ReadByte(player);
    message.flag = player & PauseMark;
    message.int1 = player & ~PauseMark;
    message.valid = message.int1 < PlayerCount;
    stream.ReadInt32(message.int0);
}

void DecodeOfUnits(GameMessage& message, BitStream& stream) {
    DecodeHead(message, stream);
    message.unit2 = FindUnit(ReadWord(stream));
    if (uint32_t second = ReadWord(stream)) {
        if (Unit* unit = FindUnit(second)) message.unitRefs.push_back({unit});
        message.point = ReadPlace(stream);
    }
    stream.ReadInt32(message.int2);
    message.point2 = ReadPlace(stream);
}

void DecodeOfType(GameMessage& message, BitStream& stream) {
    DecodeHead(message, stream);
    if (uint32_t id = ReadWord(stream)) message.unitType = FindUnitTypeById(static_cast<int32_t>(id));
    stream.ReadInt32(message.int2);
    message.point2 = ReadPlace(stream);
}

void DecodeOfCity(GameMessage& message, BitStream& stream) {
    DecodeHead(message, stream);
    message.target = FindCityByUID(ReadWord(stream));
    stream.ReadInt32(message.int2);
    if (message.target) return;
    message.unitType = CityUnitType;
    message.int2 = 0;
}

void DecodeOfTechnology(GameMessage& message, BitStream& stream) {
    DecodeHead(message, stream);
    stream.ReadString(message.text);
    if (Technology* technology = FindTechnologyByName(message.text, false))
        message.technologies.push_back({technology});
    stream.ReadInt32(message.int2);
}

bool PostToMonitor(const GameMessage& message) {
    const EventParams params{.unit = message.unit2,
                             .unit2 = message.unitRefs.empty() ? nullptr : message.unitRefs[0].unit,
                             .unitType = message.unitType,
                             .city = static_cast<City*>(message.target),
                             .technology = message.technologies.empty() ? nullptr : message.technologies[0].technology,
                             .value = message.int2};
    if (params.technology) Happened.technologyBecameAvailable(*params.technology);
    return PostEvent(message.int0, message.point2, params);
}

void ApplyEvent(GameMessage& message) {
    const bool paused = message.int1 == LocalPlayer && PostToMonitor(message);
    if (message.flag && !paused) SetPlayerPause(true, message.int1, true);
}

// ---- A client's choices, which the host's simulation goes by ----

void SetFilter(int player, int number, bool pause, bool ignore) {
    EventCode* code = FindEventCode(number);
    if (!code || player < 0 || player >= MaxPlayers) return;
    code->pause[player] = pause;
    code->ignore[player] = ignore;
}

int ChoosingPlayer(BitStream& stream) {
    stream.SetReadPosition(8);
    return static_cast<int>(std::min<uint32_t>(ReadWord(stream), MaxPlayers));
}

void TakeFilter(BitStream& stream, const MessageSender&) {
    const int player = ChoosingPlayer(stream), code = static_cast<int>(ReadWord(stream));
    const bool pause = stream.ReadBit(), ignore = stream.ReadBit();
    if (!stream.Exhausted()) SetFilter(player, code, pause, ignore);
}

void TakeAutopause(BitStream& stream, const MessageSender&) {
    const int player = ChoosingPlayer(stream);
    const bool off = stream.ReadBit();
    if (!stream.Exhausted() && player < MaxPlayers) AutoPauseOff[player] = off;
}

constexpr MessageKind Notification(GameMessageId id, const char* name, void (*decode)(GameMessage&, BitStream&)) {
    return {.id = id, .name = name, .flags = AuthorityMessage, .decode = decode, .apply = ApplyEvent};
}

constexpr MessageKind EventKinds[] = {
    Notification(ID_EVENT_NOTIFY, "ID_EVENT_NOTIFY", DecodeOfUnits),
    Notification(ID_EVENT_NOTIFY_TYPE, "ID_EVENT_NOTIFY_TYPE", DecodeOfType),
    Notification(ID_EVENT_NOTIFY_CITY, "ID_EVENT_NOTIFY_CITY", DecodeOfCity),
    Notification(ID_EVENT_NOTIFY_TECH, "ID_EVENT_NOTIFY_TECH", DecodeOfTechnology),
    {.id = ID_EVENT_FILTER, .name = "ID_EVENT_FILTER", .onHost = TakeFilter, .speaker = ChoosingPlayer},
    {.id = ID_EVENT_AUTOPAUSE, .name = "ID_EVENT_AUTOPAUSE", .onHost = TakeAutopause, .speaker = ChoosingPlayer},
};

}  // namespace

constexpr MessageFamily EventMessages = EventKinds;

void SendEventNotify(int player, int code, float x, float y, Unit* unit, Unit* unit2, int value) {
    BitStream stream;
    if (!StartEvent(stream, ID_EVENT_NOTIFY, player, code)) return;
    stream.WriteUInt32(GetUnitUIDOrZero(unit));
    stream.WriteUInt32(GetUnitUIDOrZero(unit2));
    if (GetUnitUIDOrZero(unit2)) {
        const GlobePoint& seen = GetSeenPosition(*unit2, player);
        WritePlace(stream, seen.mapX, seen.mapY);
    }
    stream.WriteUInt32(static_cast<uint32_t>(value));
    WritePlace(stream, x, y);
    BroadcastMessage(stream);
}

void SendEventNotifyType(int player, int code, UnitType* unitType, MissileType* missileType, bool noAutoPause,
                         int value) {
    BitStream stream;
    if (!StartEvent(stream, ID_EVENT_NOTIFY_TYPE, player, code, !noAutoPause)) return;
    stream.WriteUInt32(static_cast<uint32_t>(unitType ? unitType->Id : missileType ? missileType->Id : 0));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    WritePlace(stream, 0, 0);
    BroadcastMessage(stream);
}

void SendEventNotifyCity(int player, int code, City* city, int value) {
    BitStream stream;
    if (!StartEvent(stream, ID_EVENT_NOTIFY_CITY, player, code)) return;
    stream.WriteUInt32(city ? city->UID : 0);
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

void SendEventNotifyTech(int player, int code, Technology* technology, int value) {
    BitStream stream;
    if (!StartEvent(stream, ID_EVENT_NOTIFY_TECH, player, code)) return;
    stream.WriteString(technology ? technology->name : "");
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

void SendEventFilter(int player, int code, bool pause, bool ignore) {
    SetFilter(player, code, pause, ignore);
    if (headWorld) return;
    BitStream stream;
    stream.WriteByte(ID_EVENT_FILTER);
    stream.WriteUInt32(static_cast<uint32_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(code));
    stream.WriteBit(pause);
    stream.WriteBit(ignore);
    SendToHost(stream);
}

void TellPauseChoices() {
    if (LocalPlayer < 0) return;
    for (const EventCode& code : EventCodes())
        SendEventFilter(LocalPlayer, code.code, code.pause[LocalPlayer], code.ignore[LocalPlayer]);
    SendEventAutopause(LocalPlayer, AutoPauseOff[LocalPlayer]);
}

void SendEventAutopause(int player, bool off) {
    if (LocalPlayer < 0) return;
    AutoPauseOff[player] = off;
    if (headWorld) return;
    BitStream stream;
    stream.WriteByte(ID_EVENT_AUTOPAUSE);
    stream.WriteUInt32(static_cast<uint32_t>(LocalPlayer));
    stream.WriteBit(off);
    SendToHost(stream);
}

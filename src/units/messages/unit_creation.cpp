#include "net/messages/unit_creation.h"

#include <algorithm>
#include <ranges>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/messages/reserve.h"
#include "net/network_session.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/scripts.h"
#include "seams/units.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/displays.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

std::vector<Unit*> RecentlyCreatedUnits;
Unit* LastCreatedGroupLeader = nullptr;

namespace {

enum BoardingReason { BoardingAsBuilt = 3, BoardingOnRequest = 5, BoardingInHeadWorld = 111 };

void EnterWorld(Unit& unit) {
    StartActivationDelays(unit);
    AddUnitToWorldList(unit);
}

// The unit waits for the message's tick.
Unit* DecodeNewUnit(GameMessage& message, BitStream& stream, Unit* leader) {
    Unit* unit = ResolveDummyUnit(ReadUnitMessageBits(stream, TickOfKey(message.stamp), leader));
    if (!unit) {
        message.valid = false;
        return nullptr;
    }
    PendingCreatedUnits.Add(unit, message.stamp);
    RecentlyCreatedUnits.push_back(unit);
    return unit;
}

// A message that turns out useless leaves no units behind.
void DropNewUnits(GameMessage& message) {
    message.valid = false;
    auto drop = [](Unit* unit) {
        if (!unit) return;
        PendingCreatedUnits.Remove(unit);
        std::erase(RecentlyCreatedUnits, unit);
        FreeUnit(unit);
    };
    drop(message.unit);
    for (const UnitRefNode& companion : message.unitList) drop(companion.unit);
    message.unit = nullptr;
    message.unitList.clear();
}

// The player took the unit from a reserve that had none left: it doesn't appear.
bool UseReserveCredit(const Unit& unit) {
    NetPeer* peer = FindPeerOfSlot(unit.Owner);
    return peer && RemoveUnitTypeCount(peer->reserveCredits, unit.Type, 1);
}

void KeepToHangarRoom(Unit& unit) {
    DismissExcessGuests(unit);
    for (const HostedEntry& guest : unit.Hosted) KeepToHangarRoom(*guest.unit);
}

// Another player's program places what it has taken from the reserve, with what the hangars hold.
bool MayCreate(Unit& unit, const MessageSender& sender) {
    if (!sender.remote) return true;
    if (unit.Owner != sender.slot || unit.MissileType) return false;
    const auto isOwn = [&](const Unit* held) { return held->Owner == sender.slot; };
    if (GetCurrentWorld()->units.size() >= MostUnits || std::ranges::count_if(DummyUnits[1], isOwn) >= MostHeldBack)
        return false;
    NetPeer* peer = FindPeerOfSlot(sender.slot);
    if (!peer || !RemoveUnitTypeCount(peer->unitsToPlace, unit.Type, 1)) return false;
    KeepToHangarRoom(unit);
    HoldToRules(unit, unit.CurrentOrder);
    const float usual = GetElevation(*unit.Type, unit.Owner);
    const float lowest = unit.Type->UnitClass == SatelliteClass ? GetMinElevation(*unit.Type, unit.Owner) : 0;
    unit.Position.height = std::clamp(unit.Position.height, std::min(lowest, usual), std::max(lowest, usual));
    return true;
}

// On land of his side, or aboard.
bool MayAppear(const Unit& unit, const Unit* host, const MessageSender& sender) {
    if (!sender.remote) return true;
    return host ? CanHostUnit(*host, unit) : MayHaveBeenPlacedAt(*unit.Type, unit.Position, unit.Owner);
}

void ReturnToReserve(Unit& unit, const MessageSender& sender) {
    if (!UseReserveCredit(unit)) {
        AddUnitTypeCountAtCurrentTick(GetCurrentWorld()->players[unit.Owner].AvailableUnits, unit.Type, 1);
        SendReserveChange(unit.Owner, unit.Type, nullptr, 1, false);
    }
    NoteRefusal(ID_CREATE_UNIT, sender);
    FreeUnit(&unit);
}

// Null for one that is refused.
Unit* ReadRequestedUnit(BitStream& stream, const MessageSender& sender, Unit* leader) {
    Unit* unit = ReadUnitMessageBits(stream, CurrentWorldTick(), leader);
    if (unit && !stream.Exhausted() && MayCreate(*unit, sender)) return ResolveDummyUnit(unit);
    FreeUnit(unit);
    return nullptr;
}

void HoldBack(Unit& unit) { DummyUnits[1].push_back(&unit); }

bool IsLocal(const Unit& unit) { return unit.Owner >= 0 && unit.Owner == LocalPlayer; }

void TellDeployed(Unit& unit, bool script) {
    Happened.unitDeployed(unit);
    if (script) PostUnitEvent(unit.Owner, ScriptEventUnitDeployed, unit);
}

void PutOnMap(Unit& unit, const GameMessage& message) {
    unit.OnMap = true;
    unit.Withdrawn = false;
    unit.Position = message.point;
    unit.HeadingNormal = message.vec;
    unit.TargetHeadingNormal = message.vec2;
    ResetPlaceCache(unit);
    EnterWorld(unit);
    std::erase(GetCurrentWorld()->players[unit.Owner].DisassembledUnits, &unit);
}

// What the player has placed is selected, with the formation that it joined.
void ShowNewUnit(Unit& unit, bool regroup) {
    if (!unit.Selected) return;
    if (!IsLocal(unit)) {
        unit.Selected = false;
        return;
    }
    if (regroup) RebuildUnitGroups(LocalPlayer);
    Happened.ownUnitPlaced(unit, regroup);
}

// ---- One unit ----

void DecodeCreateUnit(GameMessage& message, BitStream& stream) {
    message.flag = stream.ReadBit();
    message.unit = DecodeNewUnit(message, stream, nullptr);
    uint32_t host = 0;
    stream.ReadUInt32(host);
    if (host) message.unit2 = FindMessageUnit(message, host, message.id);
    if (!message.valid || stream.Exhausted()) DropNewUnits(message);
}

void ApplyCreateUnit(GameMessage& message) {
    Unit& unit = *message.unit;
    if (message.flag && unit.Owner >= 0) {
        PendingRequestCounters& counters = PlayerTable[unit.Owner].WarPlanCounters;
        counters.PendingCreates = std::max(0, counters.PendingCreates - 1);
        counters.PendingAge = 0;
    }
    PendingCreatedUnits.Remove(&unit);
    EquipNewUnit(unit);
    if (Unit* host = message.unit2) {
        SetHost(unit, host);
        EnterHost(*host, unit, false, BoardingAsBuilt);
        RemoveUnitTypeCount(host->PendingHostedRequests, unit.Type, 1);
        HashUnit(*GetCurrentWorld(), &unit);
        return;
    }
    Happened.unitCreated(unit);
    if (!unit.RangeDisplays) RebuildRangeDisplays(unit);
    EnterWorld(unit);
    ShowNewUnit(unit, !unit.CurrentOrder.empty() && unit.CurrentOrder.front().kind == otFollow);
}

void HandleCreateUnitRequest(BitStream& stream, const MessageSender& sender) {
    uint8_t id = 0;
    int64_t key = 0;
    stream.ReadByte(id);
    stream.ReadInt64(key);
    bool counted = stream.ReadBit();
    Unit* unit = ReadRequestedUnit(stream, sender, nullptr);
    uint32_t hostUid = 0;
    if (!unit || !stream.ReadUInt32(hostUid)) {
        LogWarning("ID_CREATE_UNIT from player %d refused\n", sender.slot);
        FreeUnit(unit);
        return;
    }
    Unit* host = hostUid ? FindMessageUnit(hostUid, ID_CREATE_UNIT) : nullptr;
    if (host && sender.remote && host->Owner != unit->Owner) host = nullptr;
    if (hostUid && !host) LogWarning("Unit not found in HandleCreateUnitRequest %d\n", static_cast<int>(hostUid));
    if (!MayAppear(*unit, host, sender)) return ReturnToReserve(*unit, sender);
    if (UseReserveCredit(*unit)) {
        HoldBack(*unit);
        return;
    }
    SendCreateUnit(*unit, host, counted, false);
    EquipNewUnit(*unit);
    if (host) {
        SetHost(*unit, host);
        EnterHost(*host, *unit, true, BoardingOnRequest);
        HashUnit(*headWorld, unit);
    } else {
        EnterWorld(*unit);
    }
}

// ---- A unit with others that follow it ----

void DecodeCreateUnitGroup(GameMessage& message, BitStream& stream) {
    message.unit = DecodeNewUnit(message, stream, nullptr);
    uint16_t count = 0;
    stream.ReadUInt16(count);
    for (int i = 0; i < count && message.valid && !stream.Exhausted(); i++)
        if (Unit* companion = DecodeNewUnit(message, stream, message.unit))
            message.unitList.push_back({.unit = companion, .value = 0, .uid = 0});
    if (!message.valid || stream.Exhausted()) DropNewUnits(message);
}

void ApplyCreateUnitGroup(GameMessage& message) {
    auto enter = [](Unit& unit) {
        PendingCreatedUnits.Remove(&unit);
        EquipNewUnit(unit);
        EnterWorld(unit);
        Happened.unitCreated(unit);
    };
    enter(*message.unit);
    for (const UnitRefNode& companion : message.unitList) enter(*companion.unit);
    ShowNewUnit(*message.unit, !message.unitList.empty());
}

void HandleCreateUnitGroupRequest(BitStream& stream, const MessageSender& sender) {
    stream.SetReadPosition(72);
    std::vector<Unit*> units;
    auto read = [&](Unit* leader) {
        Unit* unit = ReadRequestedUnit(stream, sender, leader);
        if (unit) units.push_back(unit);
        return unit != nullptr;
    };
    uint16_t count = 0;
    bool complete = read(nullptr) && stream.ReadUInt16(count);
    for (int i = 0; i < count && complete; i++) complete = read(units.front());
    if (!complete) {
        LogWarning("ID_CREATE_UNIT_GROUP from player %d refused\n", sender.slot);
        for (Unit* unit : units) FreeUnit(unit);
        return;
    }
    if (!MayAppear(*units.front(), nullptr, sender)) {
        for (Unit* unit : units | std::views::reverse) ReturnToReserve(*unit, sender);  // they follow the first one
        return;
    }
    std::erase_if(units, [&](Unit* unit) {
        if (MayAppear(*unit, nullptr, sender)) return false;
        ReturnToReserve(*unit, sender);
        return true;
    });
    LastCreatedGroupLeader = units.front();
    for (Unit*& unit : units) {
        if (UseReserveCredit(*unit)) {
            HoldBack(*unit);
            unit = nullptr;
        } else {
            EquipNewUnit(*unit);
            EnterWorld(*unit);
        }
    }
    std::erase(units, nullptr);
    if (!units.empty()) SendCreateUnitGroup(*units.front(), {units.begin() + 1, units.end()}, false);
}

// ---- Back on the map ----

void DecodeUnitDeploy(GameMessage& message, BitStream& stream) {
    Vec3 position{1, 0, 0};
    message.unit = ReadMessageUnit(message, stream);
    stream.ReadVec3(position);
    message.point.SetFromVector(position);
    stream.ReadVec3(message.vec);
    stream.ReadVec3(message.vec2);
}

bool IsInReserve(const Unit& unit) {
    return unit.Owner >= 0 && std::ranges::count(GetCurrentWorld()->players[unit.Owner].DisassembledUnits, &unit);
}

void ApplyUnitDeploy(GameMessage& message) {
    if (!IsInReserve(*message.unit)) return;
    PutOnMap(*message.unit, message);
    if (IsLocal(*message.unit))
        Happened.ownUnitDeployed(*message.unit);
    else
        message.unit->Selected = false;
}

bool MayDeploy(GameMessage& message, int player) {
    return MayHaveBeenPlacedAt(*message.unit->Type, message.point, player);
}

void HandleUnitDeployRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || !IsInReserve(*message->unit)) return;
    PutOnMap(*message->unit, *message);
    SendUnitDeploy(*message->unit, false);
}

constexpr MessageKind UnitCreationKinds[] = {
    {.id = ID_CREATE_UNIT,
     .name = "ID_CREATE_UNIT",
     .flags = BlockingMessage,
     .decode = DecodeCreateUnit,
     .apply = ApplyCreateUnit,
     .onHost = HandleCreateUnitRequest,
     .speaker = [](BitStream& stream) { return ReadMessageOwner(stream, PayloadBit + 1); }},
    {.id = ID_CREATE_UNIT_GROUP,
     .name = "ID_CREATE_UNIT_GROUP",
     .flags = BlockingMessage,
     .decode = DecodeCreateUnitGroup,
     .apply = ApplyCreateUnitGroup,
     .onHost = HandleCreateUnitGroupRequest,
     .speaker = [](BitStream& stream) { return ReadMessageOwner(stream, PayloadBit); }},
    {.id = ID_UNIT_DEPLOY,
     .name = "ID_UNIT_DEPLOY",
     .decode = DecodeUnitDeploy,
     .apply = ApplyUnitDeploy,
     .onHost = HandleUnitDeployRequest,
     .speaker = OwnerOfFirstUnit,
     .allows = MayDeploy},
};

}  // namespace

constexpr MessageFamily UnitCreationMessages = UnitCreationKinds;

void RequestCreate(Unit& unit, Unit* host, bool counted) {
    if (GetCurrentWorld()->isHead) {
        SendCreateUnit(unit, host, counted, false);
        EquipNewUnit(unit);
        if (host) {
            EnterHost(*host, unit, true, BoardingInHeadWorld);
            HashUnit(*headWorld, &unit);
        } else {
            EnterWorld(unit);
        }
        return;
    }
    if (host) AddUnitTypeCount(host->PendingHostedRequests, unit.Type, 1);
    if (counted && LocalPlayer >= 0) {
        PlayerTable[LocalPlayer].WarPlanCounters.PendingCreates++;
        PlayerTable[LocalPlayer].WarPlanCounters.PendingAge = 0;
    }
    unit.Selected = true;
    SendCreateUnit(unit, host, counted, true);
}

void RequestCreateGroup(Unit& leader, const std::vector<Unit*>& companions) {
    bool isHead = GetCurrentWorld()->isHead;
    auto prepare = [&](Unit& unit) {
        if (!isHead) {
            unit.Selected = true;
            return;
        }
        EquipNewUnit(unit);
        EnterWorld(unit);
    };
    prepare(leader);
    for (Unit* companion : companions) prepare(*companion);
    SendCreateUnitGroup(leader, companions, !isHead);
}

void RequestDeploy(Unit& unit) { SendUnitDeploy(unit, !GetCurrentWorld()->isHead); }

void SendCreateUnit(Unit& unit, Unit* host, bool counted, bool request) {
    BitStream stream;
    StartMessage(stream, ID_CREATE_UNIT);
    stream.WriteBit(counted);
    WriteMessageBits(unit, stream);
    stream.WriteUInt32(GetUnitUIDOrZero(host));
    DeliverMessage(stream, request);
    if (!request && headWorld) TellDeployed(unit, true);
}

void SendCreateUnitGroup(Unit& leader, const std::vector<Unit*>& companions, bool request) {
    BitStream stream;
    StartMessage(stream, ID_CREATE_UNIT_GROUP);
    WriteMessageBits(leader, stream);
    stream.WriteUInt16(static_cast<uint16_t>(companions.size()));
    for (const Unit* companion : companions) WriteMessageBits(*companion, stream);
    DeliverMessage(stream, request);
    if (request || !headWorld) return;
    TellDeployed(leader, true);
    for (Unit* companion : companions) TellDeployed(*companion, companion == companions.front());
}

void SendUnitDeploy(Unit& unit, bool request) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_DEPLOY);
    stream.WriteUInt32(unit.UID);
    stream.WriteVec3(unit.Position.vector);
    stream.WriteVec3(unit.HeadingNormal);
    stream.WriteVec3(unit.TargetHeadingNormal);
    DeliverMessage(stream, request);
}

#include "net/messages/unit_states.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "effects/effect_steps.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/visibility_records.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/launch.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/unit_copy.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

void StartUnitMessage(BitStream& stream, GameMessageId id, const Unit& unit) {
    StartMessage(stream, id);
    stream.WriteUInt32(unit.UID);
}

MissileType* ReadMissileType(BitStream& stream) {
    int32_t id = 0;
    return stream.ReadInt32(id) && id ? FindMissileTypeById(id) : nullptr;
}

void ComeOntoMap(Unit& unit) {
    unit.OnMap = true;
    StartActivationDelays(unit);
    AddUnitToWorldList(unit);
}

// ---- Destroyed ----

void DecodeDestroy(GameMessage& message, BitStream& stream) {
    message.unit2 = ReadMessageUnit(message, stream);
    uint32_t destroyer = 0;
    if (stream.ReadUInt32(destroyer) && destroyer) message.unit = FindUnitByUID(destroyer);
}

bool IsAirTarget(const Unit& unit) {
    int unitClass = unit.Type->UnitClass;
    return unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass;
}

// A computer player learns what shoots its aircraft and missiles down.
void ReportUnitLossToAI(const Unit& lost, const Unit* destroyer) {
    if (!destroyer || lost.Owner < 0 || !PlayerTable[lost.Owner].AI || !PlayerTable[lost.Owner].AIStrategy) return;
    if (!IsAirTarget(lost) || IsPermanentAllyOf(lost.Owner, destroyer->Owner)) return;
    RecordDefenceKill(lost.Owner, *destroyer, lost);
}

void ApplyDestroy(GameMessage& message) {
    Unit& unit = *message.unit2;
    ReportUnitLossToAI(unit, message.unit);
    unit.power = -1;
    ResetDerivedState(unit, false);
    for (const HostedEntry& guest : unit.Hosted) {
        guest.unit->power = -1;
        ResetDerivedState(*guest.unit, true);
    }
}

// The unit's own end in the head world tells the others.
void HandleDestroyRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    message->unit2->KillFlags |= EndsByOrder;
    Explode(*message->unit2, false, {}, nullptr);
}

// ---- Aboard and away ----

void DecodeLeaveHost(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.unit2 = ReadMessageUnit(message, stream);
    Vec3 position{1, 0, 0};
    stream.ReadVec3(position);
    message.point.SetFromVector(position);
    stream.ReadVec3(message.vec);
    stream.ReadVec3(message.vec2);
    uint8_t number = 0;
    stream.ReadByte(number);
    message.int0 = number;
}

void ApplyLeaveHost(GameMessage& message) {
    Unit &host = *message.unit, &unit = *message.unit2;
    RemoveHosted(host, unit);
    auto& configs = unit.Type->WeaponConfigs;
    if (message.int0 >= 1 && message.int0 <= std::ssize(configs)) {
        SetWeaponConfig(unit, &configs[size_t(message.int0) - 1], true, true);
    } else {
        RefillRange(unit, true);
        RefillWeapons(unit, false);
    }
    int slot = GetHangarSlotOfType(host, *unit.Type);
    if (slot == host.Type->CarrySlot) {
        unit.Host = nullptr;
        if (!GetCurrentWorld()->isHead) Happened.guestLaunched(host, unit);
    } else {
        if (unit.power > 0) unit.power = GetPowerForUnit(*unit.Type, unit);
        AddLaunchedHosted(host, unit);
    }
    if (slot >= 0 && slot < UnitType::MaxHostingSlots)
        host.Delays.insert(host.Delays.begin(),
                           {WeaponDelay::HostingKey(slot),
                            GlobalAircraftLaunchDelayModifier * host.Type->SlotTime[slot], WeaponDelay::NoLaunchPoint});
    unit.Owner = host.Owner;
    unit.Position = message.point;
    unit.HeadingNormal = message.vec;
    unit.TargetHeadingNormal = message.vec2;
    unit.Tilt = 0;
    unit.SatelliteTraverseProgress = host.SatelliteTraverseProgress;
    unit.SatelliteTraverseVector = host.SatelliteTraverseVector;
    ResetPlaceCache(unit);
    ComeOntoMap(unit);
}

void DecodeEnterHost(GameMessage& message, BitStream& stream) {
    message.unit2 = ReadMessageUnit(message, stream);
    message.unit = ReadMessageUnit(message, stream);
}

void ApplyEnterHost(GameMessage& message) {
    constexpr int BoardingByMessage = 4;
    EnterHost(*message.unit2, *message.unit, GetCurrentWorld()->isHead, BoardingByMessage);
}

void DecodeChangeHost(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint32_t host = 0;
    stream.ReadUInt32(host);
    if (host)
        message.unit2 = FindMessageUnit(message, host, message.id);
    else
        message.int0 = stream.ReadBit();
}

void ApplyChangeHost(GameMessage& message) {
    Unit& unit = *message.unit;
    Unit* old = unit.Host;
    if (old) {
        RemoveLaunchedHosted(*old, unit);
        RemoveHosted(*old, unit);
    }
    SetHost(unit, message.unit2);
    if (unit.Host) {
        AddLaunchedHosted(*unit.Host, unit);
        return;
    }
    if (unit.OnMap) return;  // an aircraft whose base is gone flies on
    // It appears where the first carrier stands that is still there.
    while (old && old->Host && !IsOperational(*old)) old = old->Host;
    if (old) unit.Position = old->Position;
    ResetPlaceCache(unit);
    if (message.int0) ComeOntoMap(unit);
}

// ---- Who sees it ----

// ---- Weapons ----

void DecodeDelays(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint8_t count = 0;
    stream.ReadByte(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++) message.delays.push_back(ReadDelayBits(stream));
}

void DecodeLastAttacked(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint16_t count = 0;
    stream.ReadUInt16(count);
    for (int i = 0; i < count && !stream.Exhausted(); i++) {
        uint32_t uid = 0;
        stream.ReadUInt32(uid);
        const int64_t tick = ReadMessageTick(stream);
        if (Unit* attacker = FindUnitByUID(uid))
            message.unitRefs.push_back({.unit = attacker, .value = tick, .uid = 0});
    }
}

void ApplyLastAttacked(GameMessage& message) { message.unit->LastAttacked = std::move(message.unitRefs); }

bool RemembersLittle(GameMessage& message, int) { return message.unitRefs.size() <= MostRemembered; }

void HandleLastAttackedRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyLastAttacked(*message);
    SendLastAttacked(*message->unit, false);
}

constexpr uint8_t None = 255;

void DecodeFire(GameMessage& message, BitStream& stream) {
    uint8_t index = 0, variant = 0, launchPoint = 0;
    stream.ReadByte(index);
    stream.ReadByte(variant);
    stream.ReadByte(launchPoint);
    message.int0 = index;
    message.int1 = static_cast<int8_t>(variant);
    Unit* missile = ReadUnitMessageBits(stream, TickOfKey(message.stamp));
    if (missile) missile = ResolveDummyUnit(missile);
    if (!missile || !missile->MissileType || !missile->Host || stream.Exhausted()) {
        message.valid = false;
        if (missile) FreeUnit(missile);
        return;
    }
    message.unit2 = missile;
    message.unit = missile->Host;
    PendingLaunchedMissiles.Add(missile, message.stamp);
    if (variant != None || launchPoint != None)
        RecordLaunchFromOrder(*message.unit, TickOfKey(message.stamp), *missile);
}

void CountLaunch(const Unit& launcher, const Unit& missile) {
    const MissileType& type = *missile.MissileType;
    int owner = launcher.Owner;
    if (owner < 0) return;
    if (GetProjectedValue(type, ProductionCostProperty, owner) <= 0)
        return Happened.warheadsSpent(launcher, missile, 0);
    int heads = std::max(1, static_cast<int>(GetProjectedValueForUnit(type, HeadsProperty, &launcher)));
    PlayerStats& stats = PlayerTable[owner].Stats;
    stats.launched += heads;
    Happened.warheadsSpent(launcher, missile, heads);
    int unitClass = launcher.Type->UnitClass;
    if (unitClass != NavalClass && unitClass != SubwaterClass) stats.achievementFlags[0] = true;
    if (unitClass != GroundClass || GetVirtualSpeed(*launcher.Type, owner) <= 0) stats.achievementFlags[1] = true;
    if (unitClass == AirborneClass && launcher.Host && IsAlive(*launcher.Host) &&
        !CanReachAndReturnWithExtra(launcher, 0))
        stats.achievementCounts[0]++;
}

void ApplyFire(GameMessage& message) {
    Unit &launcher = *message.unit, &missile = *message.unit2;
    WorldState& world = *GetCurrentWorld();
    EquipNewUnit(missile);
    BuildLaunchTrajectory(missile, message.int1);
    PendingLaunchedMissiles.Remove(&missile);
    world.missiles.push_front({&missile, 0});
    HashMissile(world, &missile);
    // The view that follows a missile goes on with its first warhead.
    if (launcher.MissileType && CurrentMap->CameraFollowMeUnitUID == int32_t(launcher.UID))
        CurrentMap->CameraFollowMeUnitUID = int32_t(missile.UID);
    Unit* target = missile.CurrentOrder.empty() ? nullptr : missile.CurrentOrder.front().target;
    Happened.missileFired(missile, target);
    ApplyWeaponLaunch(launcher, message.int0, target);
    if (target) {
        if (launcher.Type->UnitClass != GroundClass)
            SpreadAttackNotice(launcher, *target, target);
        else if (!target->MissileType)
            NoteAttacker(*target, launcher, nullptr);
    }
    if (missile.MissileType->SmokeSizeMult > 0)
        CreateLaunchSmoke(missile.Position, missile.HeadingNormal, launcher, *missile.MissileType);
    CountLaunch(launcher, missile);
}

void DecodeBeamStart(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint32_t target = 0;
    stream.ReadUInt32(target);
    if (target) {
        message.unit2 = FindMessageUnit(message, target, message.id);
    } else {
        float x = 0, y = 0;
        stream.ReadFloat(x);
        stream.ReadFloat(y);
        message.point.SetFromMapCoords(x, y);
    }
    message.missileType = ReadMissileType(stream);
    if (!message.missileType) message.valid = false;
    uint8_t parameter = 0;
    stream.ReadInt32(message.int0);
    if (message.int0 < 0 || message.int0 > UINT8_MAX) message.valid = false;  // which of its weapons it is
    stream.ReadFloat(message.real0);
    stream.ReadByte(parameter);
    message.int1 = parameter;
    if (message.unit && message.unit2)
        RecordLaunchAtPoint(*message.unit, TickOfKey(message.stamp), message.unit2->Position);
}

void ApplyBeamStart(GameMessage& message) {
    AddBeam(*message.missileType, *message.unit, message.unit2, message.point);
    WeaponDelayList& delays = message.unit->Delays;
    delays.insert(delays.begin(),
                  {WeaponDelay::WeaponKey(message.int0), message.real0, static_cast<int8_t>(message.int1)});
}

// ---- What a player knows of a place ----

void DecodeKnownPosition(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.int0 = ReadMessagePlayer(message, stream);
    float x = 0, y = 0;
    stream.ReadFloat(x);
    stream.ReadFloat(y);
    message.point.SetFromMapCoords(x, y);
}

void ApplyKnownPosition(GameMessage& message) {
    LearnsOf(message.int0, *message.unit);
    VisibilityRecord& record = message.unit->Visibility[message.int0];
    record.ghost = record.know_exists = true;
    record.pos = message.point;
}

void HandleKnownPositionRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || message->unit->Visibility[message->int0].ghost) return;
    ApplyKnownPosition(*message);
    SendKnownPosition(*message->unit, message->int0, message->point, false);
}

// ---- In range, besieged ----

void DecodeInRange(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    stream.ReadInt32(message.int0);
    stream.ReadInt32(message.int1);
}

void ApplyInRange(GameMessage& message) {
    message.unit->InRangeBitscale = message.int0;
    message.unit->InRangeBitscaleAllies = message.int1;
}

void DecodeBlocker(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    uint32_t blocker = 0;
    stream.ReadUInt32(blocker);
    message.unit2 = FindUnitByUID(blocker);
    message.int0 = stream.ReadBit();
}

void ApplyBlocker(GameMessage& message) {
    Unit& unit = *message.unit;
    if (!message.unit2) return;
    if (!message.int0)
        RemoveUnitFromList(unit.PotentialBlockers, *message.unit2);
    else if (IsOperational(unit) && IsOperational(*message.unit2))
        PrependUnitRefUnique(unit.PotentialBlockers, *message.unit2);
}

// ---- Health and settings ----

constexpr float FullPower = 2147483648.0f;

void DecodeHealth(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.real0 = FullPower;
    if (!stream.ReadBit()) stream.ReadFloat(message.real0);
}

void ApplyHealth(GameMessage& message) {
    message.unit->power = std::min(GetPowerForUnit(*message.unit->Type, *message.unit), message.real0);
}

void DecodeMissileSetting(GameMessage& message, BitStream& stream) {
    message.unit = ReadMessageUnit(message, stream);
    message.missileType = ReadMissileType(stream);
    stream.ReadInt32(message.int0);
}

void ApplyMissileSetting(GameMessage& message) {
    for (MissileLoadEntry& entry : message.unit->Missiles)
        if (entry.type == message.missileType) entry.AutoEngage = message.int0;
}

constexpr MessageKind UnitStateKinds[] = {
    {.id = ID_UNIT_DESTROY,
     .name = "ID_UNIT_DESTROY",
     .decode = DecodeDestroy,
     .apply = ApplyDestroy,
     .onHost = HandleDestroyRequest,
     .speaker = OwnerOfFirstUnit},
    {.id = ID_UNIT_LEAVE_HOST,
     .name = "ID_UNIT_LEAVE_HOST",
     .flags = AuthorityMessage,
     .decode = DecodeLeaveHost,
     .apply = ApplyLeaveHost},
    {.id = ID_UNIT_ENTER_HOST,
     .name = "ID_UNIT_ENTER_HOST",
     .flags = AuthorityMessage,
     .decode = DecodeEnterHost,
     .apply = ApplyEnterHost},
    {.id = ID_UNIT_UPDATE_DELAYS,
     .name = "ID_UNIT_UPDATE_DELAYS",
     .flags = AuthorityMessage,
     .decode = DecodeDelays,
     .apply = [](GameMessage& message) { message.unit->Delays = std::move(message.delays); }},
    {.id = ID_UNIT_UPDATE_LAST_ATTACKED,
     .name = "ID_UNIT_UPDATE_LAST_ATTACKED",
     .decode = DecodeLastAttacked,
     .apply = ApplyLastAttacked,
     .onHost = HandleLastAttackedRequest,
     .speaker = OwnerOfFirstUnit,
     .allows = RemembersLittle},
    {.id = ID_UNIT_FIRE, .name = "ID_UNIT_FIRE", .flags = AuthorityMessage, .decode = DecodeFire, .apply = ApplyFire},
    {.id = ID_BEAM_START,
     .name = "ID_BEAM_START",
     .flags = AuthorityMessage,
     .decode = DecodeBeamStart,
     .apply = ApplyBeamStart},
    {.id = ID_UNIT_CHANGE_HOST,
     .name = "ID_UNIT_CHANGE_HOST",
     .flags = AuthorityMessage,
     .decode = DecodeChangeHost,
     .apply = ApplyChangeHost},
    {.id = ID_UNIT_SET_KNOWN_POSITION,
     .name = "ID_UNIT_SET_KNOWN_POSITION",
     .flags = AuthorityMessage,
     .decode = DecodeKnownPosition,
     .apply = ApplyKnownPosition,
     .onHost = HandleKnownPositionRequest},
    {.id = ID_IN_RANGE_CHANGE,
     .name = "ID_IN_RANGE_CHANGE",
     .flags = AuthorityMessage,
     .decode = DecodeInRange,
     .apply = ApplyInRange},
    {.id = ID_BLOCKER_CHANGE,
     .name = "ID_BLOCKER_CHANGE",
     .flags = AuthorityMessage,
     .decode = DecodeBlocker,
     .apply = ApplyBlocker},
    {.id = ID_UNIT_UPDATE_HEALTH,
     .name = "ID_UNIT_UPDATE_HEALTH",
     .flags = AuthorityMessage,
     .decode = DecodeHealth,
     .apply = ApplyHealth},
    {.id = ID_UNIT_MISSILE_SETTING,
     .name = "ID_UNIT_MISSILE_SETTING",
     .flags = AuthorityMessage,
     .decode = DecodeMissileSetting,
     .apply = ApplyMissileSetting},
};

}  // namespace

constexpr MessageFamily UnitStateMessages = UnitStateKinds;

void RequestDestroy(Unit& unit) {
    if (GetCurrentWorld()->isHead) return SendUnitDestroy(unit, false);
    if (unit.Owner >= 0) {
        VisibilityRecord& own = unit.Visibility[unit.Owner];
        RememberPlace(own, unit);
        own.vis = 0;
        own.ghost = false;
    }
    unit.Selected = false;
    SendUnitDestroy(unit, true);
}

void SendUnitDestroy(Unit& unit, bool request) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_DESTROY, unit);
    stream.WriteUInt32(GetUnitUIDOrZero(unit.DestroyedByThisUnit));
    DeliverMessage(stream, request);
}

void SendUnitLeaveHost(Unit& host, Unit& unit, WeaponConfig* config) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_LEAVE_HOST, host);
    stream.WriteUInt32(unit.UID);
    stream.WriteVec3(unit.Position.vector);
    stream.WriteVec3(unit.HeadingNormal);
    stream.WriteVec3(unit.TargetHeadingNormal);
    const auto& configs = unit.Type->WeaponConfigs;
    size_t number = config ? static_cast<size_t>(config - configs.data()) + 1 : 0;
    stream.WriteByte(static_cast<uint8_t>(number <= configs.size() ? number : 0));
    BroadcastMessage(stream);
}

void SendUnitEnterHost(Unit& host, Unit& unit) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_ENTER_HOST, host);
    stream.WriteUInt32(unit.UID);
    BroadcastMessage(stream);
}

void SendUnitChangeHost(Unit& unit, Unit* newHost, bool keepPlace) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_CHANGE_HOST, unit);
    stream.WriteUInt32(GetUnitUIDOrZero(newHost));
    if (!newHost) stream.WriteBit(keepPlace);
    BroadcastMessage(stream);
}

void SendDelays(Unit& unit) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_UPDATE_DELAYS, unit);
    size_t count = std::min<size_t>(unit.Delays.size(), UINT8_MAX);
    stream.WriteByte(static_cast<uint8_t>(count));
    for (size_t i = 0; i < count; i++) WriteDelayBits(unit.Delays[i], stream);
    BroadcastMessage(stream);
}

void PublishLastAttacked(Unit& unit) {
    const WorldState& world = *GetCurrentWorld();
    if (world.isHead && world.tickInProgress)
        unit.NotifyFlags |= NotifyLastAttacked;
    else
        SendLastAttacked(unit, !world.isHead);
}

void SendLastAttacked(Unit& unit, bool request) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_UPDATE_LAST_ATTACKED, unit);
    size_t count = std::min<size_t>(unit.LastAttacked.size(), UINT16_MAX);
    stream.WriteUInt16(static_cast<uint16_t>(count));
    for (size_t i = 0; i < count; i++) {
        stream.WriteUInt32(GetUnitUIDOrZero(unit.LastAttacked[i].unit));
        stream.WriteInt64(unit.LastAttacked[i].value);
    }
    DeliverMessage(stream, request);
}

void SendUnitFire(Unit&, Unit& missile, int missileIndex, int trajectoryVariant, int launchPoint) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_FIRE);
    stream.WriteByte(static_cast<uint8_t>(missileIndex));
    stream.WriteByte(static_cast<uint8_t>(trajectoryVariant));
    stream.WriteByte(static_cast<uint8_t>(launchPoint));
    WriteMessageBits(missile, stream);
    BroadcastMessage(stream);
}

void SendBeamStart(MissileType& type, Unit& source, Unit* target, const GlobePoint& point, int slot, float duration,
                   int parameter) {
    BitStream stream;
    StartUnitMessage(stream, ID_BEAM_START, source);
    stream.WriteUInt32(GetUnitUIDOrZero(target));
    if (!target) {
        stream.WriteFloat(point.mapX);
        stream.WriteFloat(point.mapY);
    }
    stream.WriteUInt32(static_cast<uint32_t>(type.Id));
    stream.WriteUInt32(static_cast<uint32_t>(slot));
    stream.WriteFloat(duration);
    stream.WriteByte(static_cast<uint8_t>(parameter));
    BroadcastMessage(stream);
}

void RequestKnownPosition(Unit& unit, int player, const GlobePoint& point) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::ChangeKnownPosition;
        command.flag = static_cast<uint8_t>(player);
        command.orders.push_back(InitMoveOrder(point));
        AddDeferredCommand(std::move(command));
        return;
    }
    SendKnownPosition(unit, player, point, !GetCurrentWorld()->isHead);
}

void SendKnownPosition(Unit& unit, int player, const GlobePoint& point, bool request) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_SET_KNOWN_POSITION, unit);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteFloat(point.mapX);
    stream.WriteFloat(point.mapY);
    DeliverMessage(stream, request);
}

void SendInRangeChange(Unit& unit, int32_t inRange, int32_t inRangeAllies) {
    BitStream stream;
    StartUnitMessage(stream, ID_IN_RANGE_CHANGE, unit);
    stream.WriteUInt32(static_cast<uint32_t>(inRange));
    stream.WriteUInt32(static_cast<uint32_t>(inRangeAllies));
    BroadcastMessage(stream);
}

void SendBlockerChange(Unit& unit, Unit& blocker, bool add) {
    BitStream stream;
    StartUnitMessage(stream, ID_BLOCKER_CHANGE, unit);
    stream.WriteUInt32(blocker.UID);
    stream.WriteBit(add);
    BroadcastMessage(stream);
}

void SendHealth(Unit& unit) {
    bool full = unit.power == GetPowerForUnit(*unit.Type, unit);
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_UPDATE_HEALTH, unit);
    stream.WriteBit(full);
    if (!full) stream.WriteFloat(unit.power);
    BroadcastMessage(stream);
}

void SendUnitMissileSetting(Unit& unit, MissileType& type, int value) {
    BitStream stream;
    StartUnitMessage(stream, ID_UNIT_MISSILE_SETTING, unit);
    stream.WriteUInt32(static_cast<uint32_t>(type.Id));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

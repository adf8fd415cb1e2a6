#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>

#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "net/messages/peer_forms.h"
#include "net/messages/sight.h"
#include "net/messages/unit_orders.h"
#include "rules/missiles/missile_list.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "seams/units.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/snapshot_version.h"
#include "state/units/guest_changes.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/schedule.h"
#include "units/contacts/visibility_records.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/orders/forms.h"
#include "units/ranges/rings.h"
#include "units/stand_ins.h"
#include "units/unit_forms.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

// What differs from the usual and therefore follows. Guests have the low byte alone.
enum StreamFlag : uint16_t {
    OwnerBits = 0x000F,
    OtherConfig = 0x0010,
    OtherWeapons = 0x0020,
    HasGuests = 0x0040,
    HasLaunchedGuests = 0x0080,
    HasPatrols = 0x0100,
    OtherPower = 0x0200,
    HasStoredWeapons = 0x0400,
    HasGuestConfigs = 0x0800,
    HasDelays = 0x1000,
    HasLaunchIndexes = 0x2000,
    OtherAutoFlags = 0x4000,
    HasPatrolPoints = 0x8000,
};
constexpr int DeepestNesting = 8;  // of guests in guests
constexpr uint8_t OwnerHasHost = 0x80;

struct FreeUnitLater {
    void operator()(Unit* unit) const { FreeUnit(unit); }
};
using NewUnitPtr = std::unique_ptr<Unit, FreeUnitLater>;

// The items that the count has room for.
template <class Count, class List, class Exchange>
void ExchangeList(BitExchange& form, List& list, Exchange exchange) {
    Count count = Count(std::min<size_t>(list.size(), std::numeric_limits<Count>::max()));
    form(count);
    if (!form.Writing()) {
        if (form.Stream().BitsLeft() < count) count = 0;
        list.clear();
        list.resize(count);
    }
    for (auto item = list.begin(); count > 0 && !form.Failed(); ++item, --count) exchange(*item);
}

// A value behind a bit that says whether it is there.
template <class T>
void ExchangeOptional(BitExchange& form, T& value, T usual = T()) {
    bool present = value != usual;
    form.Bit(present);
    if (present) form(value);
}

void ExchangeName(BitExchange& form, PooledString& name) {
    bool present = bool(name);
    form.Bit(present);
    if (present) form(name);
    if (present && !form.Writing()) name = TakeLine(name.View(), LongestPeerText);
}

void ExchangeType(BitExchange& form, UnitType*& type) {
    int32_t id = type ? type->Id : 0;
    form(id);
    if (!form.Writing()) type = FindUnitTypeById(id);
}

void ExchangeType(BitExchange& form, MissileType*& type) {
    int32_t id = type ? type->Id : 0;
    form(id);
    if (!form.Writing()) type = FindMissileTypeById(id);
}

// Units and missiles alike; false when it is neither, or of no known type.
bool ExchangeIdentity(BitExchange& form, Unit& unit) {
    form(unit.UID);
    if (!IsUnitId(unit.UID) && !IsMissileId(unit.UID)) return false;
    if (IsMissileId(unit.UID)) {
        ExchangeType(form, unit.MissileType);
        if (!form.Writing()) unit.Type = unit.MissileType ? unit.MissileType->CompanionUnitType : nullptr;
    } else {
        ExchangeType(form, unit.Type);
    }
    return unit.Type && !(unit.Type->CompanionMissile && !unit.MissileType) && unit.Type != CityUnitType;
}

void ExchangeMissileCount(BitExchange& form, MissileLoadEntry& entry) {
    MissileType* type = entry.type;
    uint16_t count = uint16_t(std::clamp(entry.Count, 0, 0xFFFF));
    ExchangeType(form, type);
    form(count);
    if (form.Writing()) return;
    if (!type) form.Stream().Fail();
    entry = MissileLoadEntry(type, count);
}

template <class Number>
void ExchangeGuestConfigs(BitExchange& form, Unit& unit) {
    ExchangeList<uint8_t>(form, unit.HostedConfigs, [&](GuestConfig& guests) {
        ExchangeType(form, guests.type);
        Number number = guests.type ? Number(GetWeaponConfigNumber(*guests.type, guests.config)) : 0;
        form(number);
        if (!form.Writing() && guests.type) guests.config = GetWeaponConfigByNumber(*guests.type, number);
    });
    if (!form.Writing()) std::erase_if(unit.HostedConfigs, [](const GuestConfig& guests) { return !guests.type; });
}

void ExchangeDelay(BitExchange& form, WeaponDelay& delay) {
    form(delay.key);
    form(delay.time);
    form.As<uint8_t>(delay.O);
}

// Who is named by UID until the references are resolved.
void ExchangeUID(BitExchange& form, const Unit* unit, uint32_t& readUID) {
    uint32_t uid = GetUnitUIDOrZero(unit);
    form(uid);
    if (!form.Writing()) readUID = uid;
}

template <class Count>
void ExchangeReferences(BitExchange& form, UnitRefList& list) {
    ExchangeList<Count>(form, list, [&](UnitRefNode& node) { ExchangeUID(form, node.unit, node.uid); });
}

void ExchangeOwner(BitExchange& form, Unit& unit) {
    uint8_t owner = uint8_t(unit.Owner);
    form(owner);
    if (!form.Writing()) unit.Owner = int8_t(owner);
}
bool HasValidOwner(const Unit& unit) { return unit.Owner >= -1 && unit.Owner < MaxPlayers; }

// ---- Weapons: what differs from the configuration's ----

const MissileList& GetConfigWeapons(const Unit& unit) {
    static const MissileList none;
    return unit.ConfigUsed ? GetMissilesForPlayer(*unit.ConfigUsed, unit.Owner) : none;
}

bool HasType(const MissileList& list, const MissileType* type) {
    return std::ranges::count(list, type, &MissileLoadEntry::type) > 0;
}

// Where other types are loaded than usual, or in another order, all of them: launches name their weapons by the place.
MissileList ListWeaponDifferences(const Unit& unit) {
    MissileList differences;
    const MissileList& usual = GetConfigWeapons(unit);
    const bool all = !std::ranges::equal(unit.Missiles, usual, {}, &MissileLoadEntry::type, &MissileLoadEntry::type);
    for (const MissileLoadEntry& entry : unit.Missiles)
        if (all || std::ranges::none_of(usual, [&](const MissileLoadEntry& other) {
                return other.type == entry.type && other.Count == entry.Count;
            }))
            differences.push_back(entry);
    // The banned ones too: whoever reads it loads all that isn't named.
    for (const MissileLoadEntry& entry : usual)
        if (!HasType(unit.Missiles, entry.type)) differences.push_back({entry.type, 0});
    return differences;
}

MissileList ApplyWeaponDifferences(const MissileList& usual, const MissileList& differences) {
    const bool all =
        std::ranges::all_of(usual, [&](const MissileLoadEntry& entry) { return HasType(differences, entry.type); });
    MissileList weapons = all ? differences : usual;
    for (MissileLoadEntry& weapon : weapons) {
        const auto setting = std::ranges::find(usual, weapon.type, &MissileLoadEntry::type);
        const auto difference = std::ranges::find(differences, weapon.type, &MissileLoadEntry::type);
        const int32_t count = all || difference == differences.end() ? weapon.Count : difference->Count;
        if (setting != usual.end()) weapon = *setting;
        weapon.Count = count;
    }
    return weapons;
}

void ExchangeWeapons(BitExchange& form, Unit& unit, uint16_t flags, MissileList& differences) {
    uint8_t number = unit.ConfigUsed ? uint8_t(GetWeaponConfigNumber(*unit.Type, unit.ConfigUsed)) : 0;
    if (flags & OtherConfig) form(number);
    if (flags & OtherWeapons)
        ExchangeList<uint8_t>(form, differences, [&](MissileLoadEntry& entry) { ExchangeMissileCount(form, entry); });
    if (form.Writing()) return;

    SetWeaponConfig(unit,
                    flags & OtherConfig ? GetWeaponConfigByNumber(*unit.Type, number)
                                        : GetPreferredWeaponConfig(*unit.Type, unit.Owner, nullptr),
                    false, false);
    unit.Missiles = ApplyWeaponDifferences(GetConfigWeapons(unit), differences);
    RebuildRangeDisplays(unit);
}

// ---- Units of a snapshot ----

uint16_t GetStreamFlags(const Unit& unit, const MissileList& weaponDifferences, bool brief) {
    const bool configured = unit.ConfigUsed;
    uint16_t flags = unit.Owner & OwnerBits;
    auto add = [&](uint16_t flag, bool set) { flags |= set ? flag : 0; };
    // Which one is preferred may depend on bans, which a reader learns of behind the units.
    add(OtherConfig, configured);
    add(OtherWeapons, configured && !weaponDifferences.empty());
    add(HasGuests, !unit.Hosted.empty());
    if (brief) return flags;
    add(HasLaunchedGuests, !unit.LaunchedHosted.empty());
    add(HasPatrols, unit.PatrolEnabledBitscale);
    add(OtherPower, unit.power != GetPowerForUnit(*unit.Type, unit));
    add(HasStoredWeapons, !unit.StoredMissiles.empty());
    add(HasGuestConfigs, !unit.HostedConfigs.empty());
    add(HasDelays, !unit.Delays.empty());
    add(HasLaunchIndexes, unit.AircraftLaunchIndex || unit.MissileLaunchIndex);
    add(OtherAutoFlags, unit.AutoFlags != AllAutoFlags);
    add(HasPatrolPoints, !unit.PatrolPoints.empty());
    return flags;
}

void ExchangeMovement(BitExchange& form, Unit& unit) {
    if (form.Writing())
        WriteMovementState(unit, form.Stream(), unit.Type->Range > 0, GetAttackDelayForUnit(*unit.Type, unit) > 0,
                           false);
    else
        ReadMovementState(unit, form.Stream(), false, CurrentWorldTick());
    ExchangeOptional(form, unit.Tilt);
}

void ExchangeKnowledge(BitExchange& form, Unit& unit) {
    if (!form.Writing()) {
        ShowToOwner(unit);
        unit.KnownTo = SlimPlayerSet::Everybody;
        unit.MayBeMisjudged = true;
    }
    for (int player = 0; player < PlayerCount; player++) {
        if (player == unit.Owner) continue;
        if (form.Writing())
            WriteVisibilityStream(unit.Visibility[player], form.Stream(), unit);
        else
            ReadVisibilityStream(unit.Visibility[player], form.Stream(), unit);
    }
    bool inRange = unit.InRangeBitscale || unit.InRangeBitscaleAllies;
    form.Bit(inRange);
    if (!inRange) return;
    form(unit.InRangeBitscale);
    form(unit.InRangeBitscaleAllies);
}

void DropUnread(HostedList& guests) {
    erase_if(guests, [](const HostedEntry& hosted) { return !hosted.unit; });
}

bool ExchangeUnit(BitExchange& form, Unit& unit, bool brief, int depth);

// They begin again when they are launched: what they were about to do stays behind.
bool ExchangeGuests(BitExchange& form, Unit& unit, int depth) {
    bool whole = depth < DeepestNesting;
    ExchangeList<uint8_t>(form, unit.Hosted, [&](HostedEntry& hosted) {
        if (form.Writing()) {
            ExchangeUnit(form, *hosted.unit, true, depth + 1);
            return;
        }
        if (!whole) return;
        NewUnitPtr guest(NewBareUnit());
        AttachContactSchedule(*guest);
        whole = ExchangeUnit(form, *guest, true, depth + 1);
        if (!whole) return;
        guest->Host = &unit;
        NoteGuestChange();
        guest->HostUID = unit.UID;
        hosted.unit = ResolveDummyUnit(guest.release());
    });
    if (!form.Writing()) DropUnread(unit.Hosted);
    return whole;
}

// Neither is sent: a missile is whole until it is destroyed.
void MakeMissileWhole(Unit& missile) {
    missile.power = GetPower(*missile.Type, missile.Owner);
    missile.RangeLeft = GetRangeForUnit(*missile.Type, missile);
}

bool ExchangeMissileInFlight(BitExchange& form, Unit& missile) {
    ExchangeUID(form, missile.Host, missile.HostUID);
    ExchangeOwner(form, missile);
    if (!HasValidOwner(missile)) return false;
    if (!form.Writing()) MakeMissileWhole(missile);
    GlobePoint place = missile.Position;
    form(place.mapX);
    form(place.mapY);
    form(place.height);
    place.UpdateVector();
    if (!form.Writing()) missile.Position = place;
    ExchangeMovement(form, missile);
    // The movement may have set it back onto its route, or to where its fall began.
    if (!form.Writing() && (place.height > 0 || missile.MissileType->Ballistic)) missile.Position = place;
    ExchangeKnowledge(form, missile);
    return !form.Failed();
}

void ExchangeFlags(BitExchange& form, Unit& unit, uint16_t& flags, bool brief) {
    if (brief)
        form.As<uint8_t>(flags);
    else
        form(flags);
    if (!form.Writing()) unit.Owner = (flags & OwnerBits) == OwnerBits ? -1 : flags & OwnerBits;
}

// Between the weapons and the guests.
void ExchangeStores(BitExchange& form, Unit& unit, uint16_t flags) {
    if (flags & HasStoredWeapons) {
        ExchangeList<uint8_t>(form, unit.StoredMissiles,
                              [&](MissileLoadEntry& entry) { ExchangeMissileCount(form, entry); });
    }
    if (flags & HasGuestConfigs) ExchangeGuestConfigs<uint16_t>(form, unit);
}

// Behind the guests.
void ExchangeActivity(BitExchange& form, Unit& unit, uint16_t flags) {
    if (flags & HasDelays)
        ExchangeList<uint8_t>(form, unit.Delays, [&](WeaponDelay& delay) { ExchangeDelay(form, delay); });
    if (flags & HasLaunchIndexes) {
        if (AbsentSnapshotFields[SnapshotTwoLaunchIndexes]) {
            form.As<uint32_t>(unit.AircraftLaunchIndex);
        } else {
            form(unit.AircraftLaunchIndex);
            form(unit.MissileLaunchIndex);
        }
    }
    if (GetAutoOnMoveOrder(*unit.Type) != otNone) form(unit.InactiveTime);
    form.Bit(unit.LaunchedNuke);
    if (flags & HasPatrolPoints)
        ExchangeList<uint16_t>(form, unit.PatrolPoints, [&](PatrolPoint& point) {
            if (form.Writing())
                WritePatrolPointBits(point, form.Stream());
            else
                point = ReadPatrolPointBits(form.Stream());
        });
    bool besieged = !unit.PotentialBlockers.empty();
    form.Bit(besieged);
    if (!besieged) return;
    form(unit.BesiegedSince);
    ExchangeReferences<uint16_t>(form, unit.PotentialBlockers);
}

bool ExchangeUnit(BitExchange& form, Unit& unit, bool brief, int depth) {
    const bool writing = form.Writing();
    if (!writing) unit.OnMap = !brief;
    if (!ExchangeIdentity(form, unit)) return false;
    if (!writing) RaiseSerialCounterPast(unit.UID);
    if (unit.MissileType) return !brief && ExchangeMissileInFlight(form, unit);

    ExchangeName(form, unit.OwnName);
    MissileList differences = writing ? ListWeaponDifferences(unit) : MissileList();
    uint16_t flags = writing ? GetStreamFlags(unit, differences, brief) : 0;
    ExchangeFlags(form, unit, flags, brief);
    if (!HasValidOwner(unit)) return false;
    const float fullPower = GetPowerForUnit(*unit.Type, unit);
    if (!writing) {
        unit.power = fullPower;
        unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    }
    bool hasHost = unit.Host;
    if (brief) {
        constexpr float WorthTelling = 10;
        bool damaged = fullPower > WorthTelling && unit.power != fullPower;
        form.Bit(damaged);
        if (damaged) form(unit.power);
    } else {
        form.Bit(hasHost);
        if (flags & HasPatrols) form(unit.PatrolEnabledBitscale);
        if (flags & OtherAutoFlags && !AbsentSnapshotFields[SnapshotUnitAutoFlags]) form(unit.AutoFlags);
        ExchangeMovement(form, unit);
        if (flags & OtherPower) form(unit.power);
    }
    ExchangeWeapons(form, unit, flags, differences);
    if (!brief) ExchangeStores(form, unit, flags);
    if (flags & HasGuests && !ExchangeGuests(form, unit, depth)) return false;
    if (flags & HasLaunchedGuests) {
        if (AbsentSnapshotFields[SnapshotWideLaunchedCount])
            ExchangeReferences<uint8_t>(form, unit.LaunchedHosted);
        else
            ExchangeReferences<uint16_t>(form, unit.LaunchedHosted);
    }
    if (!brief) {
        if (hasHost) ExchangeUID(form, unit.Host, unit.HostUID);
        ExchangeKnowledge(form, unit);
        ExchangeActivity(form, unit, flags);
    }
    if (!writing) {
        unit.RequestedPatrolBitscale = unit.PatrolEnabledBitscale;
        unit.RequestedAutoFlags = unit.AutoFlags;
    }
    return !form.Failed();
}

// ---- What that form leaves out ----

struct UnitRest {
    struct Weapon {
        int32_t type = 0, count = 0, launch = 1, autoEngage = 0;
        float time = 1;
        uint8_t launchPoint = 0;
        bool on = true;
    };
    uint32_t uid = 0;
    float power = 0;
    uint8_t config = 0, patrols = 0, autoFlags = AllAutoFlags;
    bool suspended = false;
    std::vector<Weapon> weapons, stored;
    std::vector<SightChange> sights;  // of a guest, by player

    void Exchange(BitExchange& form) {
        form(uid);
        form(power);
        for (uint8_t* value : {&config, &patrols, &autoFlags}) form(*value);
        form.Bit(suspended);
        constexpr size_t Bits = 145;
        for (std::vector<Weapon>* list : {&weapons, &stored})
            form.List(
                *list,
                [](BitExchange& form, Weapon& weapon) {
                    form(weapon.type);
                    form(weapon.count);
                    form(weapon.launch);
                    form.As<uint8_t>(weapon.autoEngage);
                    form(weapon.time);
                    form(weapon.launchPoint);
                    form.Bit(weapon.on);
                },
                Bits);
        form.List(sights, [](BitExchange& form, SightChange& sight) {
            form(sight.player);
            form(sight.vis);
            form(sight.precise);
            form.Bit(sight.ghost);
            form.Bit(sight.know_exists);
        });
    }
};

std::vector<SightChange> ListSights(const Unit& guest) {
    std::vector<SightChange> sights;
    for (int player = 0; player < PlayerCount; player++)
        if (const VisibilityRecord& record = guest.Visibility[player];
            player != guest.Owner && (record.vis || record.ghost || record.precise || record.know_exists))
            sights.push_back({.vis = record.vis,
                              .player = uint8_t(player),
                              .precise = record.precise,
                              .ghost = record.ghost,
                              .know_exists = record.know_exists});
    return sights;
}

std::vector<UnitRest::Weapon> ListWeapons(const MissileList& weapons) {
    std::vector<UnitRest::Weapon> list;
    for (const MissileLoadEntry& entry : weapons)
        list.push_back({.type = entry.type->Id,
                        .count = entry.Count,
                        .launch = entry.Launch,
                        .autoEngage = entry.AutoEngage,
                        .time = entry.Time,
                        .launchPoint = entry.LaunchPoint,
                        .on = entry.Enabled});
    return list;
}

// Messages name weapons by their place in the list, and those that launch otherwise than wanted are exchanged.
MissileList MakeWeapons(const std::vector<UnitRest::Weapon>& list, const MissileList& usual) {
    MissileList weapons;
    for (const UnitRest::Weapon& weapon : list) {
        MissileType* type = FindMissileTypeById(weapon.type);
        if (!type) continue;
        const auto known = std::ranges::find(usual, type, &MissileLoadEntry::type);
        MissileLoadEntry& entry = weapons.emplace_back(known == usual.end() ? MissileLoadEntry(type, 0) : *known);
        entry.Count = weapon.count;
        entry.Launch = weapon.launch;
        entry.AutoEngage = weapon.autoEngage;
        entry.Time = weapon.time;
        entry.LaunchPoint = weapon.launchPoint;
        entry.Enabled = weapon.on;
    }
    return weapons;
}

bool IsToldWhole(const Unit& unit) {
    const auto isSame = [](const MissileLoadEntry& a, const MissileLoadEntry& b) {
        return EntriesMatch(a, b) && a.Count == b.Count && a.AutoEngage == b.AutoEngage && a.Enabled == b.Enabled;
    };
    // The reader learns last which weapons are disabled, and so may have taken another configuration.
    const auto isDisabled = [&](const MissileType* type) {
        return SlimPlayerSet(type->DisabledForPlayers[CurrentWorldHalf()]).Has(unit.Owner);
    };
    const bool isGuest = !unit.OnMap;
    return !unit.AISuspended && std::ranges::none_of(MissileTypes(), isDisabled) &&
           (!unit.ConfigUsed ||
            std::ranges::equal(unit.Missiles,
                               ApplyWeaponDifferences(GetConfigWeapons(unit), ListWeaponDifferences(unit)), isSame)) &&
           !(isGuest && (unit.power != GetPowerForUnit(*unit.Type, unit) || unit.AutoFlags != AllAutoFlags ||
                         unit.PatrolEnabledBitscale || !unit.StoredMissiles.empty() || !ListSights(unit).empty()));
}

void ListRests(const Unit& unit, std::vector<UnitRest>& rests) {
    if (!IsToldWhole(unit))
        rests.push_back({.uid = unit.UID,
                         .power = unit.power,
                         .config = uint8_t(unit.ConfigUsed ? GetWeaponConfigNumber(*unit.Type, unit.ConfigUsed) : 0),
                         .patrols = unit.PatrolEnabledBitscale,
                         .autoFlags = unit.AutoFlags,
                         .suspended = unit.AISuspended,
                         .weapons = ListWeapons(unit.Missiles),
                         .stored = ListWeapons(unit.StoredMissiles),
                         .sights = unit.OnMap ? std::vector<SightChange>() : ListSights(unit)});
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) ListRests(*guest.unit, rests);
}

void Apply(const UnitRest& rest, Unit& unit) {
    SetWeaponConfig(unit, GetWeaponConfigByNumber(*unit.Type, rest.config), false, false);
    unit.Missiles = MakeWeapons(rest.weapons, GetConfigWeapons(unit));
    unit.StoredMissiles = MakeWeapons(rest.stored, {});
    unit.power = rest.power;
    unit.AISuspended = rest.suspended;
    unit.PatrolEnabledBitscale = unit.RequestedPatrolBitscale = rest.patrols;
    unit.AutoFlags = unit.RequestedAutoFlags = rest.autoFlags;
    for (const SightChange& sight : rest.sights) {
        if (sight.player >= PlayerCount) continue;
        VisibilityRecord& record = unit.Visibility[sight.player];
        record.vis = sight.vis;
        record.precise = sight.precise;
        record.ghost = sight.ghost;
        record.know_exists = sight.know_exists;
    }
    RebuildRangeDisplays(unit);
}

// Where a player, maybe its owner, saw a guest last before it went aboard.
struct PlaceSeen {
    uint32_t uid = 0;
    uint8_t player = 0;
    GlobePoint point;
    Vec3 heading{0, 0, 1};

    void Exchange(BitExchange& form) {
        form(uid);
        form(player);
        form(point.vector);
        form(point.height);
        form(heading);
        if (!form.Writing()) point.UpdateMapCoords();
    }
};

void ListPlacesSeen(const Unit& host, std::vector<PlaceSeen>& places) {
    for (const HostedEntry& hosted : host.Hosted) {
        const Unit& guest = *hosted.unit;
        for (int player = 0; player < PlayerCount; player++)
            if (const VisibilityRecord& record = guest.Visibility[player]; record.ghost)
                places.push_back({guest.UID, uint8_t(player), GetSeenPosition(guest, record),
                                  record.vis ? guest.HeadingNormal : record.head});
        ListPlacesSeen(guest, places);
    }
}

// The curve of a ballistic missile begins where it was launched.
struct FlightRest {
    uint32_t uid = 0;
    FlightCurve curve;

    void Exchange(BitExchange& form) {
        form(uid);
        for (GlobePoint& point : curve.points) {
            for (float* value : {&point.mapX, &point.mapY, &point.height}) form(*value);
            if (!form.Writing()) point.SetFromMapCoords(point.mapX, point.mapY);
        }
        for (FlightCurve::Height& height : curve.heights)
            for (float* value : {&height.t, &height.height}) form(*value);
    }
};

// ---- Units of a message ----

struct MessageContext {
    int64_t tick = 0;
    Unit* leader = nullptr;
    size_t carried = 0;
};

void ExchangeOrder(BitExchange& form, UnitOrder& order, const MessageContext& context) {
    if (form.Writing())
        WriteOrderBits(order, form.Stream());
    else
        order = ReadOrderBits(form.Stream(), context.leader, context.tick, true);
}

// The head world knows every unit that there is.
void TakeHost(const BitExchange& form, Unit& unit) {
    if (!form.Writing() && !form.Failed() && unit.HostUID)
        SetHost(unit, FindUnitOrStandIn(std::exchange(unit.HostUID, 0), !InHeadWorld()));
}

void ExchangePlace(BitExchange& form, Unit& unit) {
    form(unit.Position.vector);
    if (!form.Writing()) {
        if (!IsUnitVector(unit.Position.vector)) form.Stream().Fail();  // not on the globe
        unit.Position.UpdateMapCoords();
    }
    form(unit.Position.height);
    form(unit.HeadingNormal);
    ExchangeOptional(form, unit.Tilt);
    if (unit.Type->UnitClass == SatelliteClass) {
        form(unit.SatelliteTraverseProgress);
        form(unit.SatelliteTraverseVector);
    }
    if (!form.Writing()) {
        unit.TargetHeadingNormal = unit.HeadingNormal;
        ShowToOwner(unit);
    }
    for (int player = 0; player < PlayerCount; player++)
        if (player != unit.Owner) form.Bit(unit.Visibility[player].know_exists);
}

// Older streams know only all of them or none.
void ExchangeAutoFlags(BitExchange& form, Unit& unit) {
    if (!AbsentSnapshotFields[SnapshotUnitAutoFlags]) return form(unit.AutoFlags);
    bool all = unit.AutoFlags == AllAutoFlags;
    form.Bit(all);
    if (!form.Writing()) unit.AutoFlags = all ? AllAutoFlags : 0;
}

// The head world numbers what others ask for; they take over its numbers.
void TakeMessageUID(Unit& unit) {
    if (!InHeadWorld())
        RaiseSerialCounterPast(unit.UID);
    else
        unit.UID = unit.MissileType ? MakeMissileUID(unit.MissileType->Id) : MakeUnitUID(unit.Type->Id);
}

bool ExchangeMessageUnit(BitExchange& form, Unit& unit, bool nested, MessageContext& context, int depth) {
    const bool writing = form.Writing();
    if (!ExchangeIdentity(form, unit)) return false;
    if (!writing) TakeMessageUID(unit);
    if (!unit.MissileType) ExchangeName(form, unit.OwnName);
    if (!nested) {
        ExchangeOwner(form, unit);
        if (!HasValidOwner(unit)) return false;
        ExchangePlace(form, unit);
    }
    if (unit.MissileType) {
        if (nested) return false;
        ExchangeUID(form, unit.Host, unit.HostUID);
        TakeHost(form, unit);
        if (!writing) {
            MakeMissileWhole(unit);
            unit.CurrentOrder.resize(1);
        }
        if (!unit.CurrentOrder.empty()) ExchangeOrder(form, unit.CurrentOrder.front(), context);
        return !form.Failed();
    }

    uint8_t config = unit.ConfigUsed ? uint8_t(GetWeaponConfigNumber(*unit.Type, unit.ConfigUsed)) : 0;
    form(config);
    if (!nested) {
        bool hasHost = unit.Host;
        form.Bit(hasHost);
        if (hasHost) ExchangeUID(form, unit.Host, unit.HostUID);
        form.Bit(unit.Selected);
    }
    bool hasGuests = !unit.Hosted.empty();
    form.Bit(hasGuests);
    if (!writing) SetWeaponConfig(unit, GetWeaponConfigByNumber(*unit.Type, config), false, false);
    if (!nested) {
        form(unit.PatrolEnabledBitscale);
        ExchangeAutoFlags(form, unit);
        ExchangeList<uint8_t>(form, unit.CurrentOrder, [&](UnitOrder& order) { ExchangeOrder(form, order, context); });
    }
    if (form.Failed()) return false;
    if (!writing) {
        unit.RequestedPatrolBitscale = unit.PatrolEnabledBitscale;
        unit.RequestedAutoFlags = unit.AutoFlags;
        // Alive while it waits for EquipNewUnit.
        unit.power = GetPowerForUnit(*unit.Type, unit);
        unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    }
    if (!nested) ExchangeGuestConfigs<uint8_t>(form, unit);

    bool whole = !hasGuests || depth < DeepestNesting;
    auto exchangeGuest = [&](HostedEntry& hosted) {
        if (writing) {
            ExchangeMessageUnit(form, *hosted.unit, true, context, depth + 1);
            return;
        }
        whole = whole && ++context.carried <= MostCarried;
        if (!whole) return;
        NewUnitPtr guest(NewBareUnit());
        AttachContactSchedule(*guest);
        guest->OnMap = false;
        guest->Owner = unit.Owner;
        guest->Host = &unit;
        NoteGuestChange();
        whole = ExchangeMessageUnit(form, *guest, true, context, depth + 1);
        if (whole) hosted.unit = ResolveDummyUnit(guest.release());
    };
    if (hasGuests) ExchangeList<uint8_t>(form, unit.Hosted, exchangeGuest);
    if (!writing) DropUnread(unit.Hosted);
    if (!nested) TakeHost(form, unit);  // not before the guests: it can be none of them
    return whole && !form.Failed();
}

}  // namespace

void WriteBits(Unit& unit, BitStream& stream, bool brief) {
    BitExchange form = BitExchange::Writer(stream);
    ExchangeUnit(form, unit, brief, 0);
}

void ExchangeRestOfUnits(BitExchange& form) {
    std::vector<UnitRest> rests;
    std::vector<FlightRest> flights;
    const WorldState& world = *GetCurrentWorld();
    if (form.Writing()) {
        for (const UnitNode& node : world.units) ListRests(*node.unit, rests);
        for (const UnitNode& node : world.missiles)
            if (node.unit->BBez) flights.push_back({node.unit->UID, *node.unit->BBez});
    }
    constexpr size_t Bits = 153;
    const auto exchange = [](BitExchange& form, auto& rest) { rest.Exchange(form); };
    form.List(rests, exchange, Bits);
    form.List(flights, exchange, Bits);
    if (form.Writing() || form.Failed()) return;
    for (const UnitRest& rest : rests)
        if (Unit* unit = FindUnitByUID(rest.uid); unit && !unit->MissileType) Apply(rest, *unit);
    for (const FlightRest& flight : flights)
        if (Unit* missile = FindUnitByUID(flight.uid); missile && missile->MissileType)
            missile->BBez = MakeDeep<FlightCurve>(flight.curve);
}

void ExchangePlacesSeen(BitExchange& form) {
    std::vector<PlaceSeen> places;
    if (form.Writing())
        for (const UnitNode& node : GetCurrentWorld()->units) ListPlacesSeen(*node.unit, places);
    constexpr size_t Bits = 264;
    form.List(
        places, [](BitExchange& form, PlaceSeen& place) { place.Exchange(form); }, Bits);
    if (form.Writing() || form.Failed()) return;
    for (const PlaceSeen& place : places) {
        Unit* guest = place.player < PlayerCount ? FindUnitByUID(place.uid) : nullptr;
        if (!guest) continue;
        guest->Visibility[place.player].pos = place.point;
        guest->Visibility[place.player].head = place.heading;
        if (place.player != guest->Owner) continue;
        ShowToOwner(*guest);
        guest->Position = place.point;
        guest->HeadingNormal = place.heading;
        ResetPlaceCache(*guest);
    }
}

// The reader has the same units by now, in the same order.
void ExchangeMemoriesOfUnits(BitExchange& form) {
    const WorldState& world = *GetCurrentWorld();
    for (const UnitList* list : {&world.units, &world.missiles})
        for (const UnitNode& node : *list) {
            ExchangeOptional(form, node.unit->AttackedByNukeCutoffTime, -1);
            bool isAwaited = std::ranges::any_of(node.unit->Visibility, IsAwaited);
            form.Bit(isAwaited);
            for (VisibilityRecord& record : node.unit->Visibility) {
                if (node.unit->MissileType) ExchangeOptional(form, record.ftseen, VisibilityRecord::NeverSeen);
                if (!isAwaited) continue;
                for (UnitRefList* waiting : {&record.rattack, &record.rfollow})
                    ExchangeList<uint16_t>(form, *waiting, [&](UnitRefNode& other) {
                        ExchangeUID(form, other.unit, other.uid);
                        form(other.value);
                        if (!form.Writing()) other = {FindUnitByUID(other.uid), other.value};
                    });
            }
        }
}

Unit* ReadUnitBits(BitStream& stream, bool brief) {
    NewUnitPtr unit(NewBareUnit());
    AttachContactSchedule(*unit);
    BitExchange form = BitExchange::Reader(stream);
    return ExchangeUnit(form, *unit, brief, 0) ? unit.release() : nullptr;
}

void WriteHeaderBits(const Unit& unit, BitStream& stream) {
    stream.WriteUInt32(unit.UID);
    stream.WriteUInt32(unit.MissileType ? unit.MissileType->Id : unit.Type->Id);
    stream.WriteByte(uint8_t(unit.Owner & ~OwnerHasHost) | (unit.Host ? OwnerHasHost : 0));
    if (unit.Host) stream.WriteUInt32(unit.Host->UID);
}

void WriteMessageBits(const Unit& unit, BitStream& stream) {
    BitExchange form = BitExchange::Writer(stream);
    MessageContext unused;
    ExchangeMessageUnit(form, const_cast<Unit&>(unit), false, unused, 0);  // a writer changes nothing
}

void EquipNewUnit(Unit& unit) {
    if (unit.MissileType) return MakeMissileWhole(unit);
    unit.power = GetPowerForUnit(*unit.Type, unit);
    unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    // The guests draw on the stores, so these come first.
    HostedList guests = std::exchange(unit.Hosted, {});
    unit.Missiles.clear();  // no message tells the others of them
    unit.StoredMissiles.clear();
    RefillWeapons(unit, false);
    RefillStoredMissiles(unit, false);
    unit.Hosted = std::move(guests);
    for (const HostedEntry& guest : unit.Hosted) EquipNewUnit(*guest.unit);
    RebuildRangeDisplays(unit);
}

Unit* ReadUnitMessageBits(BitStream& stream, int64_t tick, Unit* leader) {
    NewUnitPtr unit(NewBareUnit());
    AttachContactSchedule(*unit);
    BitExchange form = BitExchange::Reader(stream);
    MessageContext context{tick, leader};
    return ExchangeMessageUnit(form, *unit, false, context, 0) ? unit.release() : nullptr;
}

int ReadMessageOwner(BitStream& stream, size_t bit) {
    stream.SetReadPosition(bit);
    BitExchange form = BitExchange::Reader(stream);
    Unit unit;
    if (!ExchangeIdentity(form, unit)) return -1;
    if (!unit.MissileType) ExchangeName(form, unit.OwnName);
    ExchangeOwner(form, unit);
    return form.Failed() ? -1 : unit.Owner;
}

void WriteDelayBits(const WeaponDelay& delay, BitStream& stream) {
    WeaponDelay written = delay;
    BitExchange form = BitExchange::Writer(stream);
    ExchangeDelay(form, written);
}

WeaponDelay ReadDelayBits(BitStream& stream) {
    WeaponDelay delay;
    BitExchange form = BitExchange::Reader(stream);
    ExchangeDelay(form, delay);
    return delay;
}

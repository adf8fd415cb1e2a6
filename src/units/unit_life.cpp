#include "units/unit_life.h"

#include <algorithm>

#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/values.h"
#include "seams/journal.h"
#include "seams/units.h"
#include "state/map/city.h"
#include "state/map/map_highlight.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/ranges/rings.h"
#include "units/selection_group.h"
#include "units/tick/step_tools.h"
#include "units/units_on_map.h"

UnitCounts TheUnitCounts;

namespace {

template <class... Source>
Unit* MakeUnit(WorldHalf half, const Source&... source) {
    Unit* unit = new (PoolAllocator<Unit>().allocate(1)) Unit(source...);
    unit->MadeInHeadWorld = half == WorldHalf::Head;
    TheUnitCounts.live++;
    TheUnitCounts.made++;
    return unit;
}

void ChooseConfigsOfGuests(Unit& unit) {
    for (int slot = 0; slot < unit.Type->HostingSlotCount; slot++)
        for (const UnitTypeCountNode& entry : unit.Type->HostingLists[slot])
            if (entry.type) {
                WeaponConfig* config = GetPreferredWeaponConfig(*entry.type, unit.Owner, nullptr);
                unit.HostedConfigs.push_back({entry.type, config});
            }
}

}  // namespace

void ShowToOwner(Unit& unit) {
    if (unit.Owner < 0 || unit.Owner >= MaxPlayers) return;
    LearnsOf(unit.Owner, unit);
    VisibilityRecord& own = unit.Visibility[unit.Owner];
    own.vis = -1;
    own.ghost = own.know_exists = true;
    own.precise |= 1;
}

Unit* NewBareUnit() { return MakeUnit(CurrentWorldHalf()); }
Unit* NewUnitLike(const Unit& source) { return MakeUnit(CurrentWorldHalf(), source); }

Unit* NewUnit(UnitType* type, int owner, Unit* host, const UnitSetUp& setUp) {
    Unit* unit = MakeUnit(CurrentWorldHalf());
    if (setUp.contacts) AttachContactSchedule(*unit);
    unit->UID = MakeUnitUID(type->Id);
    unit->Type = type;
    unit->Owner = owner;
    unit->Host = host;
    if (IsComputerPlayer(owner)) unit->PatrolEnabledBitscale = unit->RequestedPatrolBitscale = type->AIAutoPatrol;

    WeaponConfig* config = setUp.config ? setUp.config : GetPreferredWeaponConfig(*type, owner, nullptr);
    SetWeaponConfig(*unit, config, false, setUp.ranges);
    ChooseConfigsOfGuests(*unit);
    unit->power = GetPower(*type, owner);
    unit->RangeLeft = GetRange(*type, owner);
    if (setUp.ranges) RebuildRangeDisplays(*unit);
    if (setUp.refill) {
        const StockpileCopy stockpile(owner);
        unit->RangeLeft = GetRangeForUnit(*type, *unit);
        RefillWeapons(*unit, false);
        HostedFilling filling;
        filling.direct = true;
        filling.ranges = setUp.ranges;
        filling.contacts = setUp.contacts;
        FillHostedUnits(*unit, filling);
        RefillStoredMissiles(*unit, false);
    }
    ShowToOwner(*unit);
    return unit;
}

Unit* ConstructMissile(MissileType* type, Unit* launcher, int launchIndex, const GlobePoint& point, Unit* target,
                       Unit* subject, const UnitOrder* order) {
    Unit* missile = MakeUnit(CurrentWorldHalf());
    if (!order) {
        AttachContactSchedule(*missile);
        missile->UID = MakeMissileUID(type->Id);
    }
    missile->Host = launcher;
    missile->MissileType = type;
    missile->Type = type->CompanionUnitType;
    missile->Owner = launcher ? launcher->Owner : 0;
    if (launcher) {
        missile->Position = launcher->Position;
        missile->HeadingNormal = launcher->HeadingNormal;
        GetLaunchPoint(*launcher, launchIndex, point, missile->Position);
    }
    missile->TargetHeadingNormal = missile->HeadingNormal;
    missile->power = GetPower(*missile->Type, missile->Owner);
    missile->RangeLeft = GetRangeForUnit(*missile->Type, *missile);

    UnitOrder flight = order ? *order : InitUnitOrder(otAttack, point, target);
    flight.opt.beyondReturnRange = true;
    if (subject != target) flight.subject = subject;
    missile->CurrentOrder.push_back(flight);
    ShowToOwner(*missile);
    return missile;
}

Unit* NewCityUnit(City& city, WorldHalf half) {
    Unit* unit = MakeUnit(half);
    AttachContactSchedule(*unit, half);
    unit->UID = city.UID;
    unit->Type = CityUnitType;
    unit->City = &city;
    unit->Position = city.Position;
    unit->Owner = city.Owner;
    unit->power = 1;
    if (unit->Type) RebuildRangeDisplays(*unit);
    return unit;
}

static void ForgetUnit(const Unit& unit) {
    Happened.unitFreed(unit);
    if (unit.MadeInHeadWorld) return;
    ForgetUnitInLog(unit);
    if (CurrentMap)
        std::erase_if(CurrentMap->Highlights, [&](const MapHighlight& highlight) { return highlight.unit == &unit; });
    ForgetUnitInSelectionGroups(unit);
}

void FreeUnit(Unit* unit) {
    if (!unit) return;
    TheUnitCounts.live--;
    TheUnitCounts.destroyed++;
    ForgetOwnedUnits();
    unit->OnMap = false;
    if (unit->power > 0) unit->power = -1;
    if (IsMainThread()) ForgetUnit(*unit);
    ReleaseContactSchedules(*unit);
    for (const HostedEntry& hosted : unit->Hosted)
        if (hosted.unit && hosted.unit->Host == unit) FreeUnit(hosted.unit);
    unit->~Unit();
    PoolAllocator<Unit>().deallocate(unit, 1);
}

void ReleaseContactSchedules(Unit& unit) {
    if (unit.ContactSchedule) DetachContactSchedule(unit);
    for (HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) ReleaseContactSchedules(*hosted.unit);
}

void AgeKilledList(UnitList& list, int64_t maximumAge, int64_t releaseAge) {
    constexpr int64_t OldestAge = 20;
    for (auto node = list.begin(); node != list.end();) {
        node->count = std::min(node->count + 1, OldestAge);
        if (node->count > maximumAge) {
            FreeUnit(node->unit);
            node = list.erase(node);
            continue;
        }
        if (node->count >= releaseAge && node->unit->ContactSchedule) ReleaseContactSchedules(*node->unit);
        ++node;
    }
}

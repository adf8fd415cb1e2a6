#include "units/unit_place.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <mutex>

#include "core/threads/world_slot.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/owners.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"
#include "world/access.h"

namespace {

const PlayerWorldState* GetOwnerState(const Unit& unit) {
    const WorldState* world = GetCurrentWorld();
    return world && unit.Owner >= 0 ? &world->players[unit.Owner] : nullptr;
}

bool HasCeaseFireWith(const Unit& unit, int player) {
    const PlayerWorldState* state = GetOwnerState(unit);
    return state && GetCeaseFireMask(*state).Has(player);
}

// Mostly there is no cease-fire, and no need to ask whose land it is.
bool IsLandOfCeaseFire(const Unit& unit, const GlobePoint& point) {
    const PlayerWorldState* state = GetOwnerState(unit);
    return state && GetCeaseFireMask(*state) && HasCeaseFireWith(unit, GetTerritoryOwnerAt(point.mapX, point.mapY));
}

}  // namespace

void ResetPlaceCache(Unit& unit) {
    unit.Place = {};
    if (unit.OnMap && !unit.MissileType) ForgetNeighbours();
}

int GetTerritoryOwner(const Unit& unit) {
    Relaxed<int16_t>& cached = unit.Place.territoryOwner;
    if (cached == UnitPlaceCache::NotLookedUp)
        cached = CurrentMap ? static_cast<int16_t>(unit.Territory.GetOwnerAt(CurrentMap->OwnershipRaster,
                                                                             unit.Position.mapX, unit.Position.mapY))
                            : int16_t(0);
    if (cached != NoOwner || !Besieges(unit) || IsPeaceTimerActive()) return cached;
    // Those who can take land see whose land it is even where the raster shows nobody, as on a coast.
    const Region* region = GetRegion(unit);
    if (!region || !region->IsOwned()) return NoOwner;
    return region->Owner == unit.Owner || !HasCeaseFireWith(unit, region->Owner) ? region->Owner : NoOwner;
}

int GetRegionIndex(const Unit& unit) {
    Relaxed<int16_t>& cached = unit.Place.regionIndex;
    if (cached == UnitPlaceCache::NotLookedUp)
        cached = unit.City ? unit.City->RegionIndex : GetRegionIndexAt(unit.Position.mapX, unit.Position.mapY);
    return cached;
}

Region* GetRegion(const Unit& unit) { return GetRegionByIndex(GetRegionIndex(unit)); }

bool IsInOwnTerritory(const Unit& unit) {
    return unit.Owner >= 0 && CanBuildOnTerritoryOf(unit.Owner, GetTerritoryOwner(unit));
}

bool Contains(PlayerZoneList& zones, const GlobePoint& point) {
    std::lock_guard hold(zones.lock);
    return std::ranges::any_of(zones.live,
                               [&](const ZoneCircle& zone) { return zone.centre.DistanceTo(point) <= zone.range; });
}

bool IsInSupplyArea(const Unit& unit) {
    const Unit& place = GetTopCarrier(unit);  // guests stay where they came aboard
    if (IsInOwnTerritory(place)) return true;
    WorldState* world = GetCurrentWorld();
    return world && unit.Owner >= 0 && Contains(world->resupplyCoverage[unit.Owner], place.Position);
}

bool IsSupplied(int player, const GlobePoint& place) {
    return player >= 0 && (CanBuildOnTerritoryOf(player, GetTerritoryOwnerAt(place.mapX, place.mapY)) ||
                           Contains(GetCurrentWorld()->resupplyCoverage[player], place));
}

bool IsInTerritoryAccessibleTo(const Unit& unit, int player) {
    int owner = GetTerritoryOwner(unit);
    if (!IsPlayer(owner) || !IsPlayer(player)) return false;
    if (owner == player || IsPermanentAllyOf(player, owner)) return true;
    int alliance = GetAllianceIndex(owner);
    if (IsAlliedWith(owner, player) && alliance >= 0) return AllianceHasPolicy(owner, PolicyMutualDefence);
    const Region* region = GetRegion(unit);
    return region && region->SharedLandOwnerMask.Has(player);
}

Closure FindClosure(const Unit& unit, const GlobePoint& point) {
    const bool isFirstPeace = IsPeaceTimerActive();
    if (!isFirstPeace && IsLandOfCeaseFire(unit, point)) return Closure::Treaty;
    if (!isFirstPeace && unit.Type->CanCrossBorder) return Closure::Open;
    if (CanPlayerEnterTerritoryAt(unit.Owner, point.mapX, point.mapY)) return Closure::Open;
    return isFirstPeace ? Closure::FirstPeace : Closure::NotOurs;
}

bool CanEnterTerritoryAt(const Unit& unit, const GlobePoint& point, const UnitType& type) {
    const Closure closure = FindClosure(unit, point);
    return (closure == Closure::Open || closure == Closure::NotOurs) && SuitsTerrainAt(point.mapX, point.mapY, type);
}

bool UnitCanEnterTerritoryHere(const Unit& unit, const UnitType& type) {
    return CanEnterTerritoryAt(unit, unit.Position, type);
}

bool CanOperateAsType(const Unit& unit, const UnitType& type) {
    if (!IsAvailableToPlayer(type, unit.Owner)) return false;
    int from = unit.Type->UnitClass;
    if (from == type.UnitClass) return true;
    if (IsFlyingClass(from) && unit.Position.height > 0 && !IsFlyingClass(type.UnitClass)) return false;
    switch (type.UnitClass) {
        case GroundClass:
            return !IsOnWater(unit.Position);
        case NavalClass:
            return from == SubwaterClass || IsOnWater(unit.Position);
        case SubwaterClass:
            return from == NavalClass || IsOnWater(unit.Position);
        case SatelliteClass:
            return GetMinElevation(type, unit.Owner) <= unit.Position.height;
        case AirborneClass:
        case AbstractPositionClass:
            return true;
        default:
            return false;
    }
}

static bool IsBlockedByOccupier(const Unit& unit, const GlobePoint& from, const GlobePoint& to) {
    if (!Besieges(unit) || unit.IsAmongFriends) return false;
    return std::ranges::any_of(unit.PotentialBlockers, [&](const UnitRefNode& node) {
        const Unit* blocker = node.unit;
        if (!blocker || !IsOperational(*blocker) || IsAlliedWith(unit.Owner, blocker->Owner)) return false;
        float after = DistanceKmToLocation(*blocker, to);
        float reach = (unit.Type->OccupationRadius + blocker->Type->OccupationRadius) / 2;
        return after < reach && DistanceKmToLocation(*blocker, from) > after &&
               GetTerritoryOwner(*blocker) == GetTerritoryOwner(unit);
    });
}

// A treaty stops no computer player.
static bool StopsAtBorders(const Unit& unit) {
    return !unit.Type->CanCrossBorder || IsPeaceTimerActive() || IsHuman(unit.Owner);
}

bool MayBeStopped(const Unit& unit) {
    if (unit.Type->CanCrossBorderDuringPeaceTime || IsFlyingClass(unit.Type->UnitClass)) return false;
    return StopsAtBorders(unit) || (Besieges(unit) && !unit.IsAmongFriends && !unit.PotentialBlockers.empty());
}

static bool IsClosedTo(const Unit& unit, const GlobePoint& point) {
    return StopsAtBorders(unit) && FindClosure(unit, point) != Closure::Open;
}

static bool IsDeepInClosedLand(const Unit& unit, const GlobePoint& point) {
    constexpr float Cell = 1.0f / 4096;
    for (float east : {-Cell, 0.0f, Cell})
        for (float south : {-2 * Cell, 0.0f, 2 * Cell})
            if (!IsClosedTo(unit, GlobePoint(point.mapX + east, point.mapY + south))) return false;
    return true;
}

// The raster is coarser than the ways: one over open land may lead through cells beyond the border, and soon back.
static bool OnlyTouchesBorder(const Unit& unit) {
    constexpr float StepKm = 4;
    for (float km = StepKm; IsUnderway(unit) && km < unit.Route->total * KmPerRadian; km += StepKm) {
        Vec3 ahead;
        unit.Route->PointAtLength(km * RadiansPerKm, ahead);
        const GlobePoint point(ahead);
        if (!IsClosedTo(unit, point)) return true;
        if (IsDeepInClosedLand(unit, point)) return false;
    }
    return false;
}

bool TouchesClosedBorder(const Unit& unit) {
    return FindClosure(unit, unit.Position) == Closure::FirstPeace && OnlyTouchesBorder(unit);
}

// Nobody enters closed land unless his way soon leads out again. Ground troops whom it closes on move on inside; those
// in its outermost cells may only be passing, and go deeper on their way to open land alone.
static bool IsLandClosed(const Unit& unit, const GlobePoint& from, const GlobePoint& to) {
    if (!IsClosedTo(unit, to)) return false;
    const bool isInside = IsClosedTo(unit, from);
    if (unit.Type->UnitClass != GroundClass) return !isInside || FindClosure(unit, to) != Closure::Treaty;
    const bool leadsOut = IsUnderway(unit) && !IsClosedTo(unit, unit.Route->end);
    return !(isInside && (leadsOut || IsDeepInClosedLand(unit, from))) && !OnlyTouchesBorder(unit);
}

bool IsMoveBlocked(const Unit& unit, const GlobePoint& from, const GlobePoint& to) {
    return IsLandClosed(unit, from, to) || IsBlockedByOccupier(unit, from, to);
}

int GetHangarSlotOfType(const Unit& unit, UnitType& type) {
    const UnitType* base = GetBaseStateType(type);
    for (int slot = 0; slot < unit.Type->HostingSlotCount; slot++)
        for (const UnitTypeCountNode& entry : unit.Type->HostingLists[slot])
            if (entry.type == base) return slot;
    return 0;
}

float GetAltitudeFraction(const Unit& unit) {
    float usual = GetElevation(*unit.Type, unit.Owner);
    if (unit.Position.height <= usual / 2) return 0;
    return std::min(1.0f, (unit.Position.height / usual - 0.5f) * 2);
}

static int32_t MakeDrawSortKey(UnitType& type, int unitClass) {
    static constexpr std::array<int32_t, UnitClassCount> classRanks = {
        0x4000000, 0x5000000, 0x7000000, 0x3000000, 0x2000000, 0x1000000, 0x7000000, 0, 0x6000000, 0x6000000};
    const UnitType& base = *GetBaseStateType(type);
    return base.DrawOrder * 0x10000 + classRanks[unitClass] + int32_t(base.DrawSize);
}

int32_t GetDrawSortKey(const Unit& unit) { return MakeDrawSortKey(*unit.Type, GetEffectiveClass(unit)); }

int32_t GetLowestDrawSortKey(UnitType& type) {
    return std::min(MakeDrawSortKey(type, type.UnitClass),
                    MakeDrawSortKey(type, ResolveStateForSituation(type, AttackShift)->UnitClass));
}

bool IsUnitOwnedByLocalPlayer(const Unit& unit) { return unit.Owner == LocalPlayer; }

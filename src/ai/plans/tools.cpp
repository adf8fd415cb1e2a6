#include "ai/plans/tools.h"

#include "ai/diplomacy/offer_outcomes.h"
#include "ai/groups/support_sizing.h"
#include "ai/plans/plan.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "rules/units/availability.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/alliance.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/orders/approach.h"
#include "units/placement.h"
#include "units/unit_queries.h"

bool MustKeepPeace(int player, int owner) {
    if (!IsPlayer(player) || !IsPlayer(owner) || player == owner) return false;
    return IsCeaseFireActive(player, owner) || AwaitsAnswer(player, owner);
}

// For some time, unless he goes to war or sets out to.
static bool KeepsPromiseToLeave(int player, int owner) {
    const int64_t left = StateOf(player).ForceWithdrawTick[owner];
    if (left < 0 || CurrentWorldTick() >= left + CurrentMap->CeasefireTimeout || IsAtWarWith(player, owner))
        return false;
    return std::ranges::none_of(CurrentMap->Regions, [&](const auto& region) {
        return region->Owner == owner && IsRegionApproved(StrategyOf(player), region->Index);
    });
}

bool MaySendTroopsTo(int player, int owner) {
    if (!IsPlayer(owner) || CanBuildOnTerritoryOf(player, owner)) return true;
    return !MustKeepPeace(player, owner) && !KeepsPromiseToLeave(player, owner);
}

bool MaySendTo(const GlobePoint& point, int player, const UnitType& type) {
    const bool overhead = IsFlyingClass(type.UnitClass) && type.UnitClass != AirborneClass;
    const bool passes = IsShip(type) && type.CanCrossBorder && type.OccupationRadius <= 0;
    return overhead || passes || type.CanCrossBorderDuringPeaceTime ||
           MaySendTroopsTo(player, GetTerritoryOwnerAt(point.mapX, point.mapY));
}

bool IsAlliedOwner(int player, int owner) { return IsPlayer(owner) && IsAlliedWith(player, owner); }

// ---- Units ----

bool IsShip(const UnitType& type) { return IsShipClass(type.UnitClass); }
bool IsSeaworthy(const UnitType& type) { return IsShip(type) && IsMobile(type); }
bool IsGround(const Unit& unit) { return unit.Type->UnitClass == GroundClass; }
bool IsMainForce(const UnitType& type) { return ServesSupportType(type, MainForce); }
bool ServesSupportType(const UnitType& type, int supportType) { return type.SupportType.any >> supportType & 1; }
float MainStrength(const std::vector<Unit*>& units) { return SumSupportValues(MainForce, units, false); }
bool NeedsProducerNearby(const UnitType& type) { return type.ProducedByAnotherUnit && !HasProducer(type); }

bool IsSeenBy(int player, const Unit& unit) { return !IsPlayer(player) || unit.Visibility[player].vis != 0; }

float GetAttackRangeAgainst(const Unit& unit, const Unit& target, bool withHosted, bool loadedOnly) {
    return EvaluateWeaponRange(unit, &target, {.withHosted = withHosted, .loadedOnly = loadedOnly});
}

std::vector<Unit*> ListHosted(const Unit& unit) {
    std::vector<Unit*> units;
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) units.push_back(hosted.unit);
    return units;
}

std::vector<Unit*> ListLaunched(const Unit& unit) {
    std::vector<Unit*> units;
    for (const UnitRefNode& launched : unit.LaunchedHosted)
        if (launched.unit) units.push_back(launched.unit);
    return units;
}

std::vector<Unit*> ListHostedAndLaunched(const Unit& unit) {
    std::vector<Unit*> units = ListHosted(unit);
    Append(units, ListLaunched(unit));
    return units;
}

std::vector<UnitType*> ListHostedTypes(const UnitType& type) {
    std::vector<UnitType*> types;
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot]) types.push_back(node.type);
    }
    return types;
}

std::vector<Unit*> ListUnitsOf(int player) {
    std::vector<Unit*> units;
    for (Unit& unit : FetchFronts(GetCurrentWorld()->units))
        if (unit.Owner == player) units.push_back(&unit);
    return units;
}

Unit* GetCityUnit(const City& city) { return city.CityUnit[CurrentWorldHalf()]; }

float EstimateTravelTime(float km, UnitType& type, int player) {
    const float speed = GetMovementSpeed(type, player);
    return speed > 0 ? km / speed : NoEstimate;
}

float EstimateProductionTime(const UnitType& type, int player) {
    const RatePreview whileBuilding(ProductionAlways);
    const int ticks = EstimateTicksForPoints(player, ProductionPoints, GetTotalProductionCost(type, player));
    return ticks >= 0 ? float(ticks) * TickTime : NoEstimate;
}

// ---- Places ----

static int IndexOrNone(int region) { return GetRegionByIndex(region) ? region : -1; }

int RegionIndexOf(const Unit& unit) { return IndexOrNone(GetRegionIndex(unit)); }
int RegionIndexAt(const GlobePoint& point) { return IndexOrNone(GetRegionIndexAtPoint(point)); }

GlobePoint DestinationOf(const Unit& unit) {
    GlobePoint point;
    GetDestination(unit, point);
    return point;
}

GlobePoint ToGlobePoint(const LandingStructWater& place) { return {place.x, place.y}; }

int GetAreaFor(const UnitType& type, const GlobePoint& point) {
    return GetConnectionAreaAtForType(point.mapX, point.mapY, type);
}

bool IsNeighbour(const Region& region, const Region* other) {
    return std::ranges::find(region.Links, other, &RegionLink::Region) != region.Links.end();
}

GlobePoint PlaceInRing(const GlobePoint& centre, float innerKm, float widthKm, const UnitType& type, int owner,
                       int region) {
    GlobePoint point;
    bool found =
        FindRandomPlacementPoint(centre, innerKm / MapWidthKm, widthKm / MapWidthKm, &type, owner, region, point);
    return found ? GlobePoint(point.mapX, point.mapY) : centre;
}

GlobePoint PlaceInOccupationRange(const UnitType& type, const GlobePoint& centre, int owner) {
    GlobePoint point;
    return FindPlacementPoint(type, centre, owner, point) ? GlobePoint(point.mapX, point.mapY) : centre;
}

GlobePoint PlaceInOccupationRangeOfRegion(const UnitType& type, const GlobePoint& centre, int region) {
    std::vector<GlobePoint> points;
    FillPlacementPoints(type, centre, 1, region, -1, -1, -1, points, IsShip(type) ? TerrainWater : TerrainLand);
    return points.front();
}

// ---- Orders ----

void OrderMove(Unit& unit, const GlobePoint& point) { GiveOrder(unit, InitMoveOrder(point), true); }

void OrderFollow(Unit& unit, Unit& leader, const GlobePoint& point) {
    GiveOrder(unit, InitUnitOrder(otFollow, point, &leader), true);
}

void OrderStateSwitch(Unit& unit, OrderKind kind) {
    if (kind == otNone || HasOrderOfKind(unit, kind)) return;
    UnitOrder order = InitUnitOrder(kind, unit.Position);
    order.compl_ = GetStateSwitchTime(*unit.Type, kind);
    GiveOrder(unit, order, true);
}

void DropOrdersOfKind(Unit& unit, OrderKind kind) {
    if (HasOrderOfKind(unit, kind)) RequestOrderRemoval(unit, kind);
}

#include "units/tick/reactions.h"

#include <algorithm>
#include <array>

#include "core/random.h"
#include "nav/path_search.h"
#include "net/messages/events.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "seams/land.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/schedule.h"
#include "state/units/unit_class.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/owners.h"
#include "units/placement.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

constexpr int NoticeGuestsComplete = 2157, NoticeMissilesComplete = 2158;

UnitOrder MakeAutomatic(UnitOrder order, OrderOptions options = {}) {
    order.automatic = true;
    order.opt = options;
    return order;
}

// ---- Readiness and evacuation ----

bool ChangeAttackState(Unit& unit) {
    if (!unit.CurrentOrder.empty() && unit.CurrentOrder.front().kind == otChangeAttackState) return false;
    uint8_t asked = unit.KillFlags & ReadyForAttack ? ReadyForAttack : unit.KillFlags & CoolDown;
    if (!asked) return false;
    UnitOrder order =
        MakeAutomatic(InitUnitOrder(otChangeAttackState, unit.Position), {.standsDown = asked == CoolDown});
    order.compl_ = unit.AttackReadiness;
    GiveOrder(unit, order, false);
    unit.KillFlags &= ~asked;
    return true;
}

bool LaunchGuestsTo(Unit& carrier, const GlobePoint& point) {
    CancelOrders(carrier, false);
    bool any = false;
    for (const HostedEntry& entry : HostedList(carrier.Hosted)) {
        if (!entry.unit || !CanCarryType(*carrier.Type, *entry.unit->Type)) continue;
        GiveOrder(carrier, MakeAutomatic(InitTargetOrder(point, entry.unit, nullptr), {.nested = true}), false);
        any = true;
    }
    return any;
}

bool EvacuateGuests(Unit& unit) {
    if (!(unit.KillFlags & Evacuate)) return false;
    unit.KillFlags &= ~Evacuate;
    if (unit.Hosted.empty() || !unit.Hosted.front().unit) return false;
    const Unit& first = *unit.Hosted.front().unit;
    int unitClass = unit.Type->UnitClass;
    GlobePoint point = unit.Position;
    if (IsShipClass(unitClass)) {
        const LandingPair* pair = nullptr;
        if (!CurrentMap || CurrentMap->FindNearestLandingPairForUnit(unit, true, pair) < 0 || !pair) return false;
        point = GlobePoint(pair->land.x, pair->land.y);
        if (DistanceKmToLocation(unit, point) > GetMapSettings().BOARD_TOLERANCE) return false;
    } else if (!IsFlyingClass(unitClass)) {
        return false;
    }
    return CanEnterTerritoryAt(unit, point, *first.Type) && LaunchGuestsTo(unit, point);
}

// ---- Waiting for supplies ----

void EndWayToSupplies(Unit& unit) {
    if (unit.CurrentOrder.empty()) return;
    const UnitOrder& order = unit.CurrentOrder.front();
    if (order.kind != otGoto || !order.opt.toBase) return;
    if (!HasOrderOfKind(unit, otFollow)) return CancelOrders(unit, false);
    unit.CurrentOrder.remove_if([](const UnitOrder& other) { return other.kind != otFollow; });
    unit.NotifyFlags |= NotifyOrders;
    StopWhereItIs(unit);
}

void EndWait(Unit& unit, uint8_t bit, uint8_t otherBit, int notice) {
    unit.State &= ~bit;
    RequestStateUpdate(unit);
    SendEventNotify(unit.Owner, notice, unit.Position.mapX, unit.Position.mapY, &unit, nullptr, 0);
    if (!(unit.State & otherBit)) EndWayToSupplies(unit);
}

// Its way or its leader led it elsewhere, or the base has fallen, maybe before it came there: nothing would ever come.
void GiveUpSupplyWaits(Unit& unit) {
    const uint8_t vain =
        (MayDrawOnReserve(unit) ? 0 : WaitsForGuests) | (CanReachWeaponStockpile(unit) ? 0 : WaitsForMissiles);
    auto bringsNothing = [&](const UnitOrder& order) {
        const bool isWayToSupplies = order.kind == otGoto && order.opt.toBase && !order.target;
        return order.kind == otFollow || (isWayToSupplies && !IsSupplied(unit.Owner, order.point));
    };
    if (!(unit.State & vain) || !std::ranges::all_of(unit.CurrentOrder, bringsNothing)) return;
    unit.State &= ~vain;
    RequestStateUpdate(unit);
    SendEventNotify(unit.Owner, OrdersDoneEvent, unit.Position.mapX, unit.Position.mapY, &unit, nullptr,
                    NoSuppliesThere);
    EndWayToSupplies(unit);
}

void EndSupplyWaits(Unit& unit) {
    if ((unit.State & WaitsForGuests) && !HasFreeHangarSpace(unit))
        EndWait(unit, WaitsForGuests, WaitsForMissiles, NoticeGuestsComplete);
    if ((unit.State & WaitsForMissiles) && !NeedsResupply(unit))
        EndWait(unit, WaitsForMissiles, WaitsForGuests, NoticeMissilesComplete);
    if (unit.State & (WaitsForGuests | WaitsForMissiles)) GiveUpSupplyWaits(unit);
}

// ---- Ammunition ----

bool LacksAmmunition(const Unit& unit) {
    MissileList missing;
    ListMissingLoadedMissiles(unit, nullptr, missing, false);
    return std::ranges::any_of(missing,
                               [&](const MissileLoadEntry& entry) { return !IsCostly(*entry.type, unit.Owner); });
}

bool IsTimeToReload(const Unit& unit) {
    constexpr int64_t period = 600;
    return !unit.MissileType && unit.Type->UnitClass <= SubwaterClass && (CurrentWorldTick() + unit.UID) % period == 0;
}

// What isn't built comes with the supplies. Ships and troops go without landing anywhere that would load them.
void ReloadAmmunition(Unit& unit) {
    if (!IsTimeToReload(unit)) return;
    if (!IsInSupplyArea(unit) || !LacksAmmunition(unit)) return;
    RefillWeapons(unit, true);
    Tell(RefillUnit{&unit, true, false});
}

// ---- Patrol points: round the cycle, from the one after the nearest to the one before it ----

// A truck that has made ready to fire keeps its patrol for when it drives again.
bool HasPatrolToWalk(const Unit& unit) {
    return unit.CurrentOrder.empty() && unit.PatrolPoints.size() >= 2 &&
           (MovesByItself(*unit.Type) || GetDisassembleTime(*unit.Type, unit.Owner) > 0);
}

bool WalkPatrolPoints(Unit& unit) {
    if (!HasPatrolToWalk(unit)) return false;
    const size_t count = unit.PatrolPoints.size();
    auto nearest = std::ranges::min_element(
        unit.PatrolPoints, {}, [&](const PatrolPoint& patrol) { return DistanceKmToLocation(unit, patrol.point); });
    size_t first = size_t(nearest - unit.PatrolPoints.begin());
    for (size_t i = 1; i < count; i++) {
        const PatrolPoint& point = unit.PatrolPoints[(first + i) % count];
        UnitOrder order = MovesByItself(*unit.Type)
                              ? InitMoveOrder(point.point)
                              : MakeRedeployOrder(unit, unit.PatrolPoints[(first + i - 1) % count].point, point);
        order.opt.queued = true;
        unit.CurrentOrder.push_back(order);
    }
    unit.NotifyFlags |= NotifyOrders;
    return true;
}

// ---- Aircraft ----

void FindNewHost(Unit& unit) {
    if (!unit.Host || !CanHostUnit(*unit.Host, unit, true)) return ChooseHome(unit);
    if (IsOperational(*unit.Host)) return;
    auto endsWithHost = [](const UnitOrder& order) {
        return order.kind == otPatrolPoint || order.kind == otWait || order.kind == otAttack || order.kind == otFollow;
    };
    if (unit.CurrentOrder.remove_if(endsWithHost)) unit.NotifyFlags |= NotifyOrders;
}

void AppendWayHome(Unit& unit) {
    const Unit* home = GetOperationalHost(unit);
    if (!home) return;
    bool leadsHome = std::ranges::any_of(unit.CurrentOrder, [&](const UnitOrder& order) {
        return order.kind == otPatrolPoint || order.kind == otWait ||
               (order.kind == otAttack && order.opt.beyondReturnRange) ||
               (order.kind == otGoto && (order.target == home || order.opt.beyondReturnRange));
    });
    if (leadsHome) return;
    ChooseHome(unit);
    home = GetOperationalHost(unit);
    if (!home) return;
    unit.CurrentOrder.push_back(MakeAutomatic(InitUnitOrder(otGoto, home->Position, const_cast<Unit*>(home)),
                                              {.beyondReturnRange = !CanReachAndReturnWithExtra(unit, 0)}));
    unit.NotifyFlags |= NotifyOrders;
}

Unit* FindTargetInFlightRange(const Unit& unit) {
    TargetChoice choice;
    float flight = GetUsableFlightRange(unit);
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& other = *node.unit;
        if (unit.Owner < 0 || !IsAtWarWith(unit.Owner, other.Owner) || !other.Visibility[unit.Owner].vis) continue;
        float range = EvaluateWeaponRange(unit, &other, ReadyWeapons);
        if (range > 0 && DistanceKmToUnit(unit, &other) < flight + range) ConsiderTarget(unit, other, {}, choice);
    }
    return choice.unit;
}

// Without anything to do it attacks what enemy it can, or flies on.
void KeepFlying(Unit& unit) {
    Unit* target = nullptr;
    if (IsEmpty(unit.ContactSchedule->queues[UnitsInRange])) {
        target = FindTargetInFlightRange(unit);
    } else {
        std::vector<Unit*> enemies = ListUnitsInRange(*unit.ContactSchedule);
        // An attack without a weapon would end at once, and hold it in the air until the next one.
        std::erase_if(enemies, [&](const Unit* other) {
            return !IsAtWarWith(unit.Owner, other->Owner) || EvaluateWeaponRange(unit, other, ReadyWeapons) < 0;
        });
        target = FindNearestAirIntruder(unit, enemies, true);
        if (!target) target = FindBestTargetInList(unit, enemies, {}, true);
    }
    GlobePoint ahead(PerpendicularAxis(unit.HeadingNormal, unit.Position.vector));
    unit.CurrentOrder = {
        MakeAutomatic(target ? InitUnitOrder(otAttack, target->Position, target) : InitMoveOrder(ahead))};
    unit.NotifyFlags |= NotifyOrders;
}

void AttackIntruders(Unit& unit) {
    constexpr int phase = 4;
    if (!IsTickOfPhase(phase) || (unit.State & CalledBack)) return;
    if (HasOrderOfKind(unit, otAttack) || unit.CurrentOrder.front().opt.beyondReturnRange) return;
    std::vector<Unit*> intruders = ListUnitsInRange(*unit.ContactSchedule);
    // From abroad it might fire at anybody over its own land, and be at war.
    std::erase_if(intruders, [&](const Unit* other) {
        return other->Type->UnitClass != AirborneClass || !MayAttackUnit(unit, *other);
    });
    Unit* target = FindNearestAirIntruder(unit, intruders, true);
    if (target) AttackUnasked(unit, *target, {.queued = true});
}

void ReactAsAircraft(Unit& unit) {
    FindNewHost(unit);
    AppendWayHome(unit);
    if (!unit.ContactSchedule) return;
    unit.CurrentOrder.empty() ? KeepFlying(unit) : AttackIntruders(unit);
}

}  // namespace

void ChooseHome(Unit& unit) {
    Unit *before = unit.Host, *home = FindLandingPlace(unit);
    if (home == before) return;
    if (before) {
        unit.CurrentOrder.remove_if(
            [&](const UnitOrder& order) { return order.kind == otGoto && order.target == before; });
        RemoveLaunchedHosted(*before, unit);
        RemoveHosted(*before, unit);
    } else {  // it has only kept flying
        unit.CurrentOrder.remove_if(
            [](const UnitOrder& order) { return order.kind == otGoto && order.automatic && !order.target; });
    }
    SetHost(unit, home);
    if (home) AddLaunchedHosted(*home, unit);
    KeepPatrolInPlace(unit, GetPatrolBase(unit, before), GetPatrolBase(unit, home));
    Tell(MoveToHost{&unit, home, true});
    unit.NotifyFlags |= NotifyRoute;  // where the old one still stood in this step it has gone on towards it
}

void LaunchPatrolsAtTimes(Unit& unit) {
    constexpr int odds = 50, draw = 11;
    const int unitClass = unit.Type->UnitClass;
    if ((unitClass == GroundClass || unitClass == NavalClass) && RandomShort() % odds == draw) LaunchPatrols(unit);
}

bool LeavesAllAsItIs(const Unit& unit) {
    constexpr uint8_t due = ReadyForAttack | CoolDown | Evacuate;
    return unit.Type->UnitClass <= SubwaterClass && !(unit.KillFlags & due) &&
           !(unit.State & (WaitsForGuests | WaitsForMissiles)) && !IsTimeToReload(unit) && !HasPatrolToWalk(unit);
}

void RunAutomaticReactions(Unit& unit) {
    if (ChangeAttackState(unit) || EvacuateGuests(unit)) return;
    EndSupplyWaits(unit);
    ReloadAmmunition(unit);
    if (WalkPatrolPoints(unit)) return;
    switch (unit.Type->UnitClass) {
        case GroundClass:
        case NavalClass:
            LaunchPatrolsAtTimes(unit);
            break;
        case AirborneClass:
            ReactAsAircraft(unit);
            break;
        case MissileClass:
        case HighMissileClass:
        case SubwaterMissileClass:
            if (unit.CurrentOrder.empty()) Explode(unit, true, {}, nullptr);
            break;
        default:
            break;
    }
}

// ---- Missiles that lost their target ----

bool RetargetMissile(Unit& missile, UnitOrder& flight) {
    if (!missile.MissileType) return false;
    const MissileType& type = *missile.MissileType;
    constexpr float share = 0.75f;
    float reach = share * AngleToPoint(missile, flight.point.vector);
    std::vector<Unit*> candidates;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& other = *node.unit;
        if (!IsOperational(other) || other.Owner == missile.Owner) continue;
        if (missile.Owner >= 0) {
            const VisibilityRecord& record = other.Visibility[missile.Owner];
            if (!record.vis || (type.RequiresPreciseTargeting && !record.precise)) continue;
            if (!IsAtWarWith(missile.Owner, other.Owner)) continue;
        }
        if (AngularDistance(other.Position.vector, flight.point.vector) < reach &&
            DistanceKmToUnit(missile, &other) < missile.RangeLeft && CanBeUsedAgainstUnit(type, missile, &other))
            candidates.push_back(&other);
    }
    if (candidates.empty()) return false;
    Unit* target = candidates[candidates.size() - 1 - size_t(RandomShort()) % candidates.size()];
    flight.target = target;
    flight.point = GetSeenPosition(*target, missile.Owner);
    missile.NotifyFlags |= NotifyOrders | NotifyRoute;
    return true;
}

// ---- Leaving the land of those with whom there is peace ----

namespace {

std::vector<const City*> FindHavens(const Unit& unit) {
    constexpr size_t most = 3;
    std::vector<const City*> havens;
    if (!CurrentMap) return havens;
    auto distance = [&](const City* city) { return DistanceKmToLocation(unit, city->Position); };
    int area = GetConnectionAreaId(unit);
    for (const auto& city : CurrentMap->Cities) {
        if (city->Owner != unit.Owner || city->LandArea != area ||
            GetTerritoryOwnerAt(city->Position.mapX, city->Position.mapY) != unit.Owner)
            continue;
        havens.push_back(city.get());
        std::ranges::stable_sort(havens, {}, distance);
        if (havens.size() > most) havens.pop_back();
    }
    return havens;
}

// It would lead the unit back there as soon as it is home.
void EndPatrol(Unit& unit) {
    if (unit.PatrolPoints.empty()) return;
    unit.PatrolPoints.clear();
    RequestPatrolPoints(unit, nullptr);
}

bool GoToHaven(Unit& unit) {
    if (!IsMobile(*unit.Type)) return false;
    std::vector<const City*> havens = FindHavens(unit);
    if (havens.empty()) return false;
    const City& haven = *havens[size_t(RandomShort()) % havens.size()];
    GlobePoint point;
    FindPlacementPoint(*unit.Type, haven.Position, unit.Owner, point);  // the city itself where no place is free
    Route way;
    if (!FindPathForUnit(way, *CurrentMap, unit.Position, point, &unit, true, true)) return false;
    CancelOrders(unit, false);
    if (MovesByItself(*unit.Type)) UseRoute(unit) = way;
    GiveOrder(unit, InitMoveOrder(point), false);
    EndPatrol(unit);
    return true;
}

// Under a treaty it stops at the border by itself.
void EndWayThere(Unit& unit) {
    if (!RemoveOrdersOfKind(unit, otGoto)) return;  // it follows another
    EndPatrol(unit);
    unit.NotifyFlags |= NotifyOrders;
    if (IsHuman(unit.Owner))
        SendEventNotify(unit.Owner, OrdersDoneEvent, unit.Position.mapX, unit.Position.mapY, &unit, nullptr,
                        StoppedByPeace);
}

}  // namespace

void WithdrawFromTerritory(Unit& unit, PlayerSet players) {
    if (const PlayerSet enemies = players & GetEnemyMask(unit.Owner)) {
        if (!(unit.KillFlags & LeavesGivenLand)) players = players - enemies;
        unit.KillFlags &= ~LeavesGivenLand;
    }
    if (unit.Type->UnitClass != GroundClass || HasOrderOfKind(unit, otSelfDestruct)) return;
    auto isClosed = [&](int landlord) { return landlord != unit.Owner && players.Has(landlord); };
    // The treaty that closes the land may also give it away, which takes a while.
    auto mustLeave = [&](int landlord, const Region* region) {
        return isClosed(landlord) && (!region || isClosed(FindNextOwner(region->Index).value_or(landlord)));
    };
    const int goal = GetDestinationTerritoryOwner(unit);
    if (!mustLeave(goal, GetDestinationRegion(unit))) return;
    if (!mustLeave(GetTerritoryOwner(unit), GetRegion(unit))) {
        if (IsWithdrawingFrom(unit.Owner, goal)) EndWayThere(unit);
        return;
    }
    const bool goes = GoToHaven(unit);
    if (IsHuman(unit.Owner))
        SendEventNotify(unit.Owner, OrdersDoneEvent, unit.Position.mapX, unit.Position.mapY, &unit, nullptr,
                        goes ? SentHomeByPeace : GivenUpByPeace);
    if (goes) return;
    UnitOrder end = InitUnitOrder(otSelfDestruct, unit.Position);
    end.opt.disbands = true;
    end.compl_ = unit.Type->SelfDestructTime;
    GiveOrder(unit, end, false);
}

static bool LeadsOverLandOf(const Route& route, int landlord) {
    constexpr float StepKm = 5;
    for (float way = 0; way < route.total; way += StepKm * RadiansPerKm) {
        Vec3 place;
        route.PointAtLength(way, place);
        const GlobePoint point(place);
        if (GetTerritoryOwnerAt(point.mapX, point.mapY) == landlord) return true;
    }
    return false;
}

// At the border it is too late: who stands close to it finds no way round. Who is inside goes on.
void LookForWayRound(Unit& unit, int landlord) {
    if (unit.Type->UnitClass != GroundClass || !IsHuman(unit.Owner) || !IsUnderway(unit)) return;
    if (GetTerritoryOwner(unit) == landlord || GetDestinationTerritoryOwner(unit) == landlord) return;
    if (LeadsOverLandOf(*unit.Route, landlord)) unit.KillFlags |= SeeksWayRound;
}

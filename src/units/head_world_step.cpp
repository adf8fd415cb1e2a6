/*
 * Advances one unit by a single tick of length dt in the world that decides. Run lets Begin age
 * the timers and note how things stood, then walks the order list from front to back, and then
 * lets a unit that is still operational act by itself. Orders steer one another through heldBack:
 * one that has its turn can bar kinds of order behind it for the rest of the tick. What the walk
 * learns, such as the unit attacked or a strike to follow up, stays in members until ActByItself
 * uses it.
 */
#include <algorithm>
#include <optional>
#include <utility>

#include "menus/tutorial.h"
#include "net/event_messages.h"
#include "net/unit_supply_messages.h"
#include "players/player.h"
#include "rules/unit_states.h"
#include "script/script_events.h"
#include "units/contact_schedule.h"
#include "units/firing.h"
#include "units/hosting.h"
#include "units/motion.h"
#include "units/order_steps.h"
#include "units/orders.h"
#include "units/reactions.h"
#include "units/siege.h"
#include "units/step_tools.h"
#include "units/unit_damage.h"
#include "units/unit_group.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_reach.h"
#include "units/unit_stock.h"
#include "units/unit_tick.h"
#include "units/weapon_choice.h"
#include "units/weapon_ranges.h"
#include "world/terrain_type_map.h"

// One tick of a unit in the world that decides.

namespace {

constexpr int NoticeMoveDone = 2110, NoticeOrdersDone = 2111, NoticeTargetOutOfReach = 2156;

// The owner can be negative for a unit that belongs to nobody, so the range is tested before the
// table is read.
bool IsHumanPlayer(int owner) { return owner >= 0 && owner < PlayerCount && !PlayerTable[owner].AI; }

void Notify(const Unit& unit, int text, Unit* about) {
    SendEventNotify(unit.Owner, text, unit.Position.mapX, unit.Position.mapY, const_cast<Unit*>(&unit), about, 0);
}

// Whether it has arrived, alone or with its group.
bool IsSettled(const Unit& unit) {
    if (unit.CurrentOrder.empty()) return true;
    constexpr float nearby = 100 * RadiansPerKm;
    // Route is read only for a unit underway, so one that stands still counts as there without a
    // route.
    auto isNearlyThere = [&](const Unit& other) { return !IsUnderway(other) || other.Route->total <= nearby; };
    // A follower can be settled with its order still in the list: it and its leader must each
    // stand still or have at most 100 km of route left. Without a route, a group or a leader it
    // isn't settled.
    return unit.CurrentOrder.front().kind == otFollow && unit.Route && isNearlyThere(unit) && unit.Group &&
           unit.Group->leader && isNearlyThere(*unit.Group->leader);
}

// Leaves only a flag, because RunOrders is walking the list at that moment; ChangeStateAsNeeded
// makes an order of it later in the tick. NoStateSwitch matches neither case and leaves nothing.
void RequestStateOrder(Unit& unit, int order) {
    if (order == ToLowStateOrder) unit.NotifyFlags |= NotifyStateDown;
    if (order == ToHighStateOrder) unit.NotifyFlags |= NotifyStateUp;
}

// A switch already in the list is left alone, so asking again on later ticks doesn't start its
// time afresh. The time goes into compl_, which RunStateSwitch counts down.
void GiveStateOrder(Unit& unit, const UnitType& type, int kind) {
    if (HasOrderOfKind(unit, kind)) return;
    UnitOrder order = InitUnitOrder(kind, unit.Position);
    order.compl_ = GetStateSwitchTime(type, kind);
    GiveOrder(unit, order, false);
}

// OrderUnitTravels sends RunChangeAttackState into the branch that counts AttackReadiness down to
// zero.
void GiveCoolDownOrder(Unit& unit) {
    UnitOrder order = InitUnitOrder(otChangeAttackState, unit.Position);
    order.opt = OrderUnitTravels;
    order.automatic = true;
    order.compl_ = unit.AttackReadiness;
    GiveOrder(unit, order, false);
}

bool IsAutomatic(const UnitOrder& order) { return order.automatic || order.wp; }

// Made anew for each call of HeadWorldStep, so the flags and notes below last one tick and need no
// resetting. The unit's Type can change during the step, so read it from the unit again after
// orders have run.
class HeadStep {
  public:
    HeadStep(Unit& unit, float dt) : unit(unit), dt(dt), m_readiness(unit) {}
    void Run();

  private:
    void Begin();
    void RunOrders();
    bool RunOrder(OrderPosition order);
    bool RunGoto(UnitOrder& order);
    bool RunAttack(OrderPosition order);
    bool TryConfigSwitch(UnitOrder& order);
    void HoldBackDuringAttack(const UnitOrder& order, bool withinRange);
    bool RunLaunch(OrderPosition order);
    bool RunStateSwitch(UnitOrder& order);
    bool RunDisassemble(UnitOrder& order);
    bool RunChangeAttackState(UnitOrder& order);

    void ActByItself();
    void LaunchFollowUp();
    void ChangeStateAsNeeded();
    void RunOutOfRange();
    void FollowTerrain();
    void ReportOrdersDone();
    void Rest();

    // Adds bars and lifts none: the kind that is spared stays barred if an earlier order barred
    // it. With otNone, where the loop ends, no kind is spared.
    void HoldBackAllBut(int kind) {
        for (int other = 0; other < otNone; other++)
            if (other != kind) heldBack[other] = true;
    }
    void HoldBackStateOrders() { heldBack[otStateUp] = heldBack[otStateDown] = true; }
    // Needs a list that isn't empty. Its callers keep to that, since their own order is still in
    // it while they run.
    bool LeadsWithAttack() const { return unit.CurrentOrder.front().kind == otAttack; }

    Unit& unit;
    const float dt;
    ReadinessOfStep m_readiness;
    // Kinds of order that get no turn for the rest of the tick. RunOrders asks before each order,
    // and StepLaunch and StepBoard are handed the table too.
    HeldBackOrders heldBack{};
    int mainKind = otNone;  // of the first order that counts as something to do
    bool automaticHead = false;
    bool wasSettled = false;
    int terrainBefore = 0;
    bool listChanged = false;

    bool attacked = false;  // an attack order had its turn
    bool retreatsAfter = false;
    // Null after an attack on a place or a city.
    Unit* attackedUnit = nullptr;
    bool ledLanding = false;
    // Kept until the walk over the orders is finished, since the next launch means giving a new
    // order.
    struct FollowUp {
        GlobePoint point;
        Unit* target;
        UnitType* type;
    };
    std::optional<FollowUp> followUp;
};

// mainKind and the first look at the head come before DropInvalidOrders, so a unit whose last
// order is dropped here can still report that it is done.
void HeadStep::Begin() {
    for (const UnitOrder& order : unit.CurrentOrder) {
        bool counts = order.kind == otGoto || order.kind == otAttack || order.kind == otDisassemble ||
                      order.kind == otPatrolPoint || order.kind == otBoard ||
                      (order.kind == otLaunchAircraft && (order.opt & OrderUnitTravels));
        if (!counts) continue;
        mainKind = order.kind;
        break;
    }
    automaticHead = !unit.CurrentOrder.empty() && IsAutomatic(unit.CurrentOrder.front());
    terrainBefore = GetTerrainType(unit);

    auto sensorsWait = [&] {
        return std::ranges::any_of(unit.Delays,
                                   [](const WeaponDelay& delay) { return delay.key == WeaponDelay::SensorsKey; });
    };
    // Asked before and after the delays advance, to catch the very tick in which the sensors'
    // delay runs out and request a new scan then.
    bool sensorsWaited = sensorsWait();
    DropInvalidOrders(unit);
    AdvanceWeaponDelays(unit.Delays, dt);
    ApplyLastingExplosionEffects(unit, dt, 1);
    StepHeadingTurn(unit, dt);
    TidyHostedLists(unit);
    if (sensorsWaited && !sensorsWait() && unit.ContactSchedule) unit.ContactSchedule->RescanRequested = true;
    // Dropping orders may have brought an automatic one to the front.
    if (!automaticHead) automaticHead = !unit.CurrentOrder.empty() && IsAutomatic(unit.CurrentOrder.front());

    // The rate is taken per tick and not multiplied by dt. The cap matters for a negative rate:
    // power 99 with rate -2 would become 101, but stays at 100 if GetPowerForUnit gives 100.
    if (unit.Type->DecayRate != 0)
        unit.power = std::min(unit.power - unit.Type->DecayRate, GetPowerForUnit(*unit.Type, unit));
}

// ---- Orders ----

void HeadStep::RunOrders() {
    OrderList& orders = unit.CurrentOrder;
    for (auto order = orders.begin(); order != orders.end() && IsOperational(unit);) {
        // The address serves as the order's identity, to see afterwards whether it is still in the
        // list.
        const UnitOrder* running = &*order;
        bool done = !heldBack[order->kind] && RunOrder(order);
        // Called for orders that were held back as well.
        m_readiness.AfterOrder();
        // What an order does may end the others too: the unit dies, or goes aboard another one.
        if (std::ranges::none_of(orders, [&](const UnitOrder& other) { return &other == running; })) {
            // The iterator of a vanished order may be neither erased nor advanced, so the walk
            // ends here.
            listChanged = true;
            break;
        }
        order = done ? orders.erase(order) : std::next(order);
        listChanged |= done;
    }
}

// True when the order is finished, upon which RunOrders erases it. An attack by anything but a
// missile returns early, because HoldBackDuringAttack decides about state switches itself; after
// the other kinds they are barred for this tick.
bool HeadStep::RunOrder(OrderPosition order) {
    bool isMissile = unit.MissileType != nullptr;
    if (order->kind == otAttack && !isMissile) return RunAttack(order);
    bool done = false;
    bool wasUnderway = IsUnderway(unit);
    // Sets the three flags either way, so it can also lift a bar. A move that arrives in this tick
    // still bars the next one through wasUnderway, so the unit doesn't travel twice in one tick.
    auto holdBackMoves = [&] {
        heldBack[otGoto] = heldBack[otAttack] = heldBack[otFollow] = wasUnderway || IsUnderway(unit);
    };
    switch (order->kind) {
        case otGoto:
            done = RunGoto(*order);
            holdBackMoves();
            break;
        case otAttack:
            done = StepMissileFlight(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otFollow:
            done = !unit.Group || StepFollow(unit, *order, dt);
            holdBackMoves();
            break;
        case otLaunchAircraft:
            done = RunLaunch(order);
            break;
        case otStateUp:
        case otStateDown:
            done = RunStateSwitch(*order);
            break;
        case otDisassemble:
            done = RunDisassemble(*order);
            break;
        case otPatrolPoint:
            // A patrol leg is a move too, so it waits when an earlier order has moved the unit.
            if (heldBack[otGoto]) break;
            done = StepPatrol(unit, *order, dt);
            heldBack[otGoto] = true;
            break;
        case otLaunchAircraftModDestination:
            done = !(order->opt & OrderQueued);
            break;
        case otWait:
            done = StepWait(unit, *order, dt);
            // Also when the wait has just ended: the orders behind it start on the next tick.
            HoldBackAllBut(otNone);
            break;
        case otBoard:
            done = StepBoard(unit, *order, dt, heldBack);
            break;
        case otChangeAttackState:
            done = RunChangeAttackState(*order);
            break;
        case otSelfDestruct:
            done = StepSelfDestruct(unit, *order, dt);
            break;
        default:
            break;
    }
    HoldBackStateOrders();
    return done;
}

// A goto with a target is also a meeting, in which either unit may take the other aboard. Without
// a target it ends on arrival.
bool HeadStep::RunGoto(UnitOrder& order) {
    constexpr int64_t computerPeriod = 360;
    bool computerPlayer = unit.Owner >= 0 && PlayerTable[unit.Owner].AI;
    if ((unit.State & WaitsForMissiles) || (computerPlayer && IsWorldTick(computerPeriod, 1)))
        RequestStateOrder(unit, GetStateSwitchOrder(*unit.Type, RetreatShift));
    bool arrived = StepMove(unit, order, dt);
    Unit* other = order.target;
    if (!other) return arrived;
    bool takesIn = CanHostUnit(unit, *other), enters = CanHostUnit(*other, unit);
    // Neither can take the other, so the order ends at once, even short of the target.
    if (!takesIn && !enters) return true;
    if (DistanceKmToUnit(unit, other) > GetMapSettings().HOST_TOLERANCE) return arrived;
    // The unit takes the other in only once it has arrived, but goes aboard itself already within
    // the tolerance when its range is used up.
    if (takesIn && arrived) EnterHost(unit, *other, true, -1);
    if (!enters || (!arrived && unit.RangeLeft > 0)) return arrived;
    // If the unit has just taken the other in, this call is refused, since a host can't board what
    // it carries. The order ends whether or not boarding succeeds.
    EnterHost(*other, unit, true, 1);
    return true;
}

// True when the order asks for weapons that the unit can't get here.
bool HeadStep::TryConfigSwitch(UnitOrder& order) {
    UnitType& type = *unit.Type;
    // ConfigID counts from 1, so 2 means WeaponConfigs[1]; the caller makes sure it isn't 0. It is
    // cleared on reading, so the switch is tried once and the attack itself starts on a later
    // tick.
    size_t number = std::exchange(order.ConfigID, uint8_t(0));
    if (number > type.WeaponConfigs.size()) return false;
    WeaponConfig* config = &type.WeaponConfigs[number - 1];
    if (config == unit.ConfigUsed) return false;
    bool suppliedHere = type.UnitClass <= SubwaterClass && IsInSupplyArea(unit);
    // Ends the attack order, as the unit has neither access to the stockpile nor supplies at this
    // place.
    if (!type.CanAccessWeaponStockpile && !suppliedHere) return true;
    SetWeaponConfig(unit, config, true, false);
    RequestUnitWeaponConfig(unit, nullptr, config);
    return false;
}

// Called while the attack goes on. A standing unit leaves room for the move orders behind the
// attack, but doesn't follow its group away once the target is within range. One underway is
// moving for the attack, so other moves must wait.
void HeadStep::HoldBackDuringAttack(const UnitOrder& order, bool withinRange) {
    heldBack[otDisassemble] = true;
    if (!IsUnderway(unit)) {
        heldBack[otGoto] = heldBack[otAttack] = heldBack[otPatrolPoint] = false;
        heldBack[otFollow] = withinRange;
        return;
    }
    heldBack[otGoto] = heldBack[otAttack] = heldBack[otFollow] = heldBack[otPatrolPoint] = true;
    if (!IsWithinReachOfSiege(unit, order.target)) HoldBackStateOrders();
}

bool HeadStep::RunAttack(OrderPosition order) {
    bool done = false, withinRange = false;
    if (order->ConfigID && !order->HostedTypeID) {
        // One attack order has already had its turn in this tick; changing weapons for the next
        // one waits.
        if (attacked) return false;
        done = TryConfigSwitch(*order);
    } else {
        float weaponRange = 0;
        // A city is attacked as a place, though it is a unit too.
        bool isUnit = order->target && !order->target->City;
        done = isUnit ? StepAttackOnUnit(unit, *order, dt, withinRange, weaponRange)
                      : StepAttackOnPlace(unit, *order, dt, withinRange, weaponRange);
        attackedUnit = isUnit ? order->target : nullptr;
    }
    attacked = true;
    retreatsAfter = order->opt & OrderRetreatsAfter;
    if (!done) {
        HoldBackDuringAttack(*order, withinRange);
        return false;
    }
    StopWhereItIs(unit);
    auto next = std::next(order);
    // The finished order is still in the list here, so its successor can be looked up. A negative
    // weapon range means that the target can't be reached, which only a human player is told.
    bool nextIsCity = next != unit.CurrentOrder.end() && next->kind == otAttack && next->target && next->target->City;
    if (nextIsCity && IsHumanPlayer(unit.Owner) && EvaluateWeaponRange(unit, next->target, {}) < 0)
        Notify(unit, NoticeTargetOutOfReach, next->target);
    return true;
}

bool HeadStep::RunLaunch(OrderPosition order) {
    Unit* guest = order->subject;
    // Nothing left to launch: the guest is gone, dead or already out.
    if (!guest || !IsAlive(*guest) || guest->OnMap) return true;
    // Waypoints stay in the list as long as an order with OrderUnitTravels ahead of them had its
    // turn in this tick. Without one they are dropped.
    if (order->opt & OrderLaunchWaypoint) return !ledLanding;
    if (order->opt & OrderUnitTravels) ledLanding = true;
    Unit* target = order->target;
    int guestClass = guest->Type->UnitClass;
    bool strikes = (order->opt & OrderExact) &&
                   (guestClass == AirborneClass || guestClass == MissileClass || guestClass == HighMissileClass);
    // The point and the type are copied before StepLaunch, after which neither the order nor the
    // guest is read again.
    GlobePoint point = order->point;
    UnitType* type = guest->Type;
    if (!StepLaunch(unit, order, dt, heldBack)) return false;
    if (strikes && target && IsOperational(*target)) {
        // A target that the owner doesn't see is sought at the ordered point, so the next aircraft
        // doesn't give away its true position.
        bool seen = unit.Owner < 0 || target->Visibility[unit.Owner].vis;
        followUp = FollowUp{seen ? target->Position : point, target, type};
    }
    return true;
}

bool HeadStep::RunStateSwitch(UnitOrder& order) {
    UnitType* next = order.kind == otStateUp ? unit.Type->HighState : unit.Type->LowState;
    // A unit that is to board must be able to get there, so a switch into a state that can't move
    // by itself is dropped.
    if (!unit.Type->SpecialState && (!next || !MovesByItself(*next)) && HasOrderOfKind(unit, otBoard)) return true;
    order.compl_ -= dt;
    // The time must fall below zero, not just reach it: 1 second with a dt of 0.5 goes to 0.5, 0
    // and -0.5, and the switch comes on the third tick.
    if (order.compl_ < 0) {
        order.compl_ = 0;
        if (next) ChangeType(unit, next);
        return true;
    }
    bool moves = MovesByItself(*unit.Type) && HasAttackOnMove(*unit.Type, unit.Owner);
    HoldBackAllBut(moves ? otGoto : otNone);
    return false;
}

bool HeadStep::RunDisassemble(UnitOrder& order) {
    // Readiness has to run down before the order's own time does, and neither moves while an
    // attack leads the list. With 1 second each and a dt of 0.5, readiness reaches 0 on the second
    // tick, which already takes 0.5 off the order, and the third tick moves the unit.
    if (!LeadsWithAttack()) {
        unit.AttackReadiness -= dt;
        if (unit.AttackReadiness <= 0) {
            unit.AttackReadiness = 0;
            order.compl_ -= dt;
        }
    }
    if (order.compl_ > 0) {
        heldBack[otDisassemble] = true;
        return false;
    }
    // Needs the old position, so it must come before the unit is put at the new point.
    unit.HeadingNormal = unit.TargetHeadingNormal = PerpendicularAxis(unit.Position.vector, order.point.vector);
    unit.Tilt = unit.SatelliteTraverseProgress = 0;
    float height = unit.Position.height;
    unit.Position = order.point;
    // The order's point brings a height of its own, which must not replace the unit's.
    unit.Position.height = height;
    ResetPlaceCache(unit);
    StopWhereItIs(unit);
    ResetContacts(unit);
    return true;
}

bool HeadStep::RunChangeAttackState(UnitOrder& order) {
    bool done;
    if (!(order.opt & OrderUnitTravels)) {
        done = StepAttackReadiness(unit, dt, nullptr, true);
    } else {
        if (!LeadsWithAttack()) unit.AttackReadiness = std::max(0.0f, unit.AttackReadiness - dt);
        done = unit.AttackReadiness <= 0;
    }
    // A unit that can't attack on the move does nothing but attack while its readiness changes.
    if (!HasAttackOnMove(*unit.Type, unit.Owner)) HoldBackAllBut(otAttack);
    return done;
}

// ---- What it does without being told ----

// The next aircraft follows the one that has left.
void HeadStep::LaunchFollowUp() {
    if (!followUp) return;
    // Chosen by the type that left, not by the unit. OrderExact lets RunLaunch see the new launch
    // as a strike as well, so departures can go on as long as a capable guest is found.
    Unit* guest = FindHostedUnitOfType(unit, *followUp->type, true);
    if (!guest || !FindStrikeCapableType(*guest, followUp->target, followUp->point, {})) return;
    UnitOrder order = InitTargetOrder(followUp->point, guest, followUp->target);
    order.opt = OrderExact;
    GiveOrder(unit, order, false);
    unit.NotifyFlags |= NotifyOrders;
}

void HeadStep::ChangeStateAsNeeded() {
    // Going down wins if both were asked for.
    if (unit.NotifyFlags & NotifyStateDown)
        GiveStateOrder(unit, *unit.Type, otStateDown);
    else if (unit.NotifyFlags & NotifyStateUp)
        GiveStateOrder(unit, *unit.Type, otStateUp);
    // Retreat is considered only after an attack had its turn, and then only if no orders remain
    // or the attack asked for it. As long as a weapon reaches the target, the unit stays in its
    // state.
    if (!attacked || (!unit.CurrentOrder.empty() && !retreatsAfter)) return;
    const UnitType& later = *GetTypeAfterStateOrders(unit);
    int retreat = GetStateSwitchOrder(later, RetreatShift);
    if (retreat != NoStateSwitch && EvaluateWeaponRange(unit, attackedUnit, {}) < 0)
        GiveStateOrder(unit, later, retreat);
}

void HeadStep::RunOutOfRange() {
    int unitClass = unit.Type->UnitClass;
    bool flies = unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass ||
                 unitClass == SubwaterMissileClass;
    // A type that doesn't fly and has no Range isn't bound by fuel at all.
    if (unit.RangeLeft > 0 || (!flies && unit.Type->Range <= 0)) return;
    // With a host within tolerance the unit tries to go aboard. If that fails or the host is too
    // far, a computer player's unit is spared. Missiles and units without a host go straight to
    // the explosion, whoever owns them.
    if (!unit.MissileType && unit.Host) {
        constexpr int outOfFuel = 2;
        if (DistanceKmToUnit(unit, unit.Host) <= GetMapSettings().HOST_TOLERANCE &&
            EnterHost(*unit.Host, unit, true, outOfFuel))
            return;
        if (unit.Owner >= 0 && PlayerTable[unit.Owner].AI) return;
    }
    ResolveExplosionDamage(unit, nullptr);
}

void HeadStep::FollowTerrain() {
    int terrain = GetTerrainType(unit);
    if (terrain == terrainBefore || !CurrentMap || !CurrentMap->TerrainTypeMap) return;
    const std::vector<TerrainType>& types = CurrentMap->TerrainTypeMap->Types;
    // Terrain numbers count from 1, so 3 reads types[2], and 0 or less means none. Leaving such
    // terrain matters as much as entering it.
    auto matters = [&](int type) { return type > 0 && size_t(type) <= types.size() && types[type - 1].Used; };
    if (matters(terrain) || matters(terrainBefore)) ResetContacts(unit);
}

void HeadStep::ReportOrdersDone() {
    if (unit.MissileType || mainKind == otNone) return;
    if (!unit.CurrentOrder.empty()) {
        // The player's own orders have ended and an automatic one has taken over, which scripts
        // hear as done although the list isn't empty.
        if (unit.Type->UnitClass == AirborneClass && !automaticHead && unit.CurrentOrder.front().automatic)
            PostUnitEvent(unit.Owner, ScriptEventOrdersDone, unit);
        return;
    }
    RaiseTutorialEvent("ORDERS COMPLETED", int(unit.UID));
    RaiseTutorialEventText("ORDERS COMPLETED", unit.Type->Name, int(unit.UID));
    RaiseTutorialEventInt("ORDERS COMPLETED", unit.UID, int(unit.UID));
    PostUnitEvent(unit.Owner, ScriptEventOrdersDone, unit);
    // Human players aren't told about orders that the unit gave itself. Nor is a finished move
    // announced while the unit still waits for guests or missiles.
    if (automaticHead || !IsHumanPlayer(unit.Owner)) return;
    if (mainKind != otGoto)
        Notify(unit, NoticeOrdersDone, nullptr);
    else if (!(unit.State & (WaitsForGuests | WaitsForMissiles)))
        Notify(unit, NoticeMoveDone, nullptr);
}

void HeadStep::Rest() {
    // Settled both before and after the orders; otherwise the time starts again from zero.
    if (!wasSettled || !IsSettled(unit)) {
        unit.InactiveTime = 0;
        return;
    }
    unit.InactiveTime += dt;
    const UnitType& later = *GetTypeAfterStateOrders(unit);
    int rest = GetAutoOnRestOrder(later);
    bool cools = unit.AttackReadiness > 0;
    // When the switch to the resting state is due, cooling down starts along with it and doesn't
    // wait for its own delay.
    if (rest != NoStateSwitch && unit.InactiveTime > later.AutoOnRestDelay)
        GiveStateOrder(unit, later, rest);
    else
        cools = cools && unit.InactiveTime > unit.Type->AutoCoolDownDelay;
    if (cools && !HasOrderOfKind(unit, otChangeAttackState)) GiveCoolDownOrder(unit);
}

// The order matters. FollowTerrain comes after StepOrbit has moved a satellite. ReportOrdersDone
// must precede Rest, whose own orders would fill the list and hide that the others are done.
void HeadStep::ActByItself() {
    if (unit.Type->UnitClass == SatelliteClass) StepOrbit(unit, dt);
    LaunchFollowUp();
    ChangeStateAsNeeded();
    EngageAutomatically(unit);
    TidyLastAttacked(unit);
    SiegeTick(unit, true);
    RunAutomaticReactions(unit);
    RunOutOfRange();
    FollowTerrain();
    ReportOrdersDone();
    Rest();
    // Counts ticks, not seconds.
    if (unit.PatrolCountdown > 0) unit.PatrolCountdown--;
}

bool MustEnd(const Unit& unit) {
    constexpr uint8_t diesNow = 1;
    if (unit.KillFlags & diesNow) return true;
    // A surrendered owner takes along only the types marked for it. An inactive player whose
    // SurrenderTick is still -1 hasn't surrendered, and his units remain.
    if (unit.Owner < 0 || !unit.Type->DestroyOnFactionSurrender) return false;
    const Player& owner = PlayerTable[unit.Owner];
    return !owner.Active && owner.SurrenderTick != -1;
}

void HeadStep::Run() {
    Begin();
    FuelOfStep fuel(unit, dt);
    wasSettled = IsSettled(unit);
    // An occupied unit keeps its orders but runs them only if its type may; OccupiedSince is
    // negative while nobody occupies it.
    if (unit.OccupiedSince < 0 || unit.Type->ExecuteOrdersWhenBesieged) RunOrders();
    // Orders new since the last step count as a change, even if none could run.
    for (UnitOrder& order : unit.CurrentOrder) listChanged |= std::exchange(order.fresh, false);
    if (listChanged) unit.NotifyFlags |= NotifyOrders;
    // Must come before ActByItself, where RunOutOfRange judges by RangeLeft.
    fuel.Settle();
    if (IsOperational(unit))
        ActByItself();
    else
        ResetPlaceCache(unit);
    // Comes after ActByItself, which may have given a new order to move.
    if (unit.CurrentOrder.empty() && IsUnderway(unit)) StopWhereItIs(unit);
    // Asked again, since a unit that has died during this step must not explode once more.
    if (IsOperational(unit) && MustEnd(unit)) Explode(unit, true, {}, nullptr);
}

}  // namespace

void HeadWorldStep(Unit& unit, float dt) { HeadStep(unit, dt).Run(); }

/*
 * Carries a unit through one tick in the deciding world. HeadWorldStep sends it one of two ways: a
 * short one for units at rest, or a HeadStep, which notes the state beforehand, has StepOrders
 * carry out the orders and then, while the unit is operational, lets it act unasked. What others
 * must learn gathers in NotifyFlags. IsAtRest and OnlyFlies tell who may be spared the full step,
 * so whatever is added to that step needs a matching condition there.
 */
#include <algorithm>

#include "net/messages/events.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "seams/scripts.h"
#include "state/map/terrain_type_map.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit_group.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/outlook.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_step.h"
#include "units/tick/unit_tick.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// One tick of a unit in the world that decides: the step that both worlds share, and what the unit does unasked.

namespace {

constexpr int NoticeMoveDone = 2110;

void PostNotice(Unit& unit, int text, int value) {
    SendEventNotify(unit.Owner, text, unit.Position.mapX, unit.Position.mapY, &unit, nullptr, value);
}

// A change of form goes on behind attacks, while all other orders make it wait and may wait for it themselves.
void GiveStateOrder(Unit& unit, OrderKind kind) {
    // Attack orders in front are passed over: with attack, attack, otStateUp in the list, asking
    // for otStateUp again adds nothing, so callers may ask tick after tick.
    const OrderList& orders = unit.CurrentOrder;
    const auto next = std::ranges::find_if(orders, [](const UnitOrder& order) { return order.kind != otAttack; });
    if (next == orders.end() || next->kind != kind) GiveOrder(unit, InitUnitOrder(kind, unit.Position), false);
}

void GiveCoolDownOrder(Unit& unit) {
    UnitOrder order = InitUnitOrder(otChangeAttackState, unit.Position);
    // Being automatic, the order is passed over by GoesByItself when finished orders are reported.
    order.opt.standsDown = true;
    order.automatic = true;
    order.compl_ = unit.AttackReadiness;
    GiveOrder(unit, order, false);
}

bool AwaitsSensors(const Unit& unit) {
    return std::ranges::any_of(unit.Delays,
                               [](const WeaponDelay& delay) { return delay.key == WeaponDelay::SensorsKey; });
}

// One full step of one unit, made for a single Run. The fields keep what was true before the
// orders were carried out, because the later parts compare it with what is left.
class HeadStep {
  public:
    HeadStep(Unit& unit, const StepOutlook& outlook, float dt) : unit(unit), outlook(outlook), dt(dt) {}
    void Run();

  private:
    void Begin();
    void ActByItself();
    void LaunchFollowUp();
    void ChangeStateAsNeeded();
    void RunOutOfRange();
    void FollowTerrain();
    void ReportOrdersDone();
    void Rest();

    Unit& unit;
    const StepOutlook& outlook;
    const float dt;
    OrderKind mainKind = otNone;  // of the first order that counts as something to do
    bool automaticHead = false;
    bool wasSettled = false;
    bool awaitedSupplies = false;
    bool mayMove = false;
    int terrainBefore = 0;
    OrdersOutcome outcome;
};

// Attackers are forgotten in time, and those near it may besiege it.
void DealWithOthersAround(Unit& unit, const StepOutlook& outlook) {
    TidyLastAttacked(unit);
    // BesiegedSince is -1 while there is no siege. A running siege gets its tick in any case;
    // otherwise only a change among the neighbours calls for one.
    const bool mayBeBesieged = unit.BesiegedSince != -1 || !KeepsNeighbours(unit, outlook);
    if (mayBeBesieged && !unit.MissileType) SiegeTick(unit);
}

void HeadStep::Begin() {
    // The first order of a counting kind decides: with otChangeAttackState before otGoto, mainKind
    // becomes otGoto. If none counts it stays otNone, and no completed orders are reported to
    // scripts.
    for (const UnitOrder& order : unit.CurrentOrder) {
        bool counts = order.kind == otGoto || order.kind == otAttack || order.kind == otDisassemble ||
                      order.kind == otPatrolPoint || order.kind == otBoard ||
                      (order.kind == otLaunchAircraft && order.opt.leadsLanding);
        if (!counts) continue;
        mainKind = order.kind;
        break;
    }
    automaticHead = !unit.CurrentOrder.empty() && IsUnasked(unit.CurrentOrder.front());
    awaitedSupplies = unit.State & (WaitsForGuests | WaitsForMissiles);
    mayMove = !unit.CurrentOrder.empty();
    // Read before the unit moves, for FollowTerrain to compare with the ground it ends on.
    if (mayMove && !unit.MissileType) terrainBefore = GetTerrainType(unit);

    // The upkeep may end the wait for the sensors. Asking before and after it catches just the
    // tick in which that happens, so the rescan is requested once.
    const bool sensorsWaited = AwaitsSensors(unit);
    StepUpkeep(unit, dt);
    if (sensorsWaited && !AwaitsSensors(unit) && unit.ContactSchedule) unit.ContactSchedule->RescanRequested = true;
    // The upkeep may have changed which order stands first. Once set, the mark stays.
    if (!automaticHead) automaticHead = !unit.CurrentOrder.empty() && IsUnasked(unit.CurrentOrder.front());
    wasSettled = IsSettled(unit);
}

// ---- What it does without being told ----

// The next aircraft follows the one that has left.
void HeadStep::LaunchFollowUp() {
    if (!outcome.strike) return;
    const auto& [point, target, type] = *outcome.strike;
    // The next guest has to be of the same type as the one that left and able to strike the same
    // target. Where none is found, the series ends.
    Unit* guest = FindHostedUnitOfType(unit, *type, true);
    if (!guest || !FindStrikeCapableType(*guest, target, point, {})) return;
    UnitOrder order = InitTargetOrder(point, guest, target);
    order.opt.keepsStriking = true;
    GiveOrder(unit, order, false);
    unit.NotifyFlags |= NotifyOrders;
}

void HeadStep::ChangeStateAsNeeded() {
    // Where both flags are set, going down wins.
    if (unit.NotifyFlags & NotifyStateDown)
        GiveStateOrder(unit, otStateDown);
    else if (unit.NotifyFlags & NotifyStateUp)
        GiveStateOrder(unit, otStateUp);
    // After an attack the unit changes form only if it has nothing left to do or the outcome
    // itself asks for the retreat.
    if (!outcome.attacked || (!unit.CurrentOrder.empty() && !outcome.retreatsAfter)) return;
    // The switch is looked up for the form that the unit will have after the state orders already
    // waiting, not for its present one.
    const UnitType& later = *GetTypeAfterStateOrders(unit);
    const OrderKind retreat = GetStateSwitchOrder(later, RetreatShift);
    if (retreat != otNone && EvaluateWeaponRange(unit, outcome.attackedUnit, ReadyWeapons) < 0)
        GiveStateOrder(unit, retreat);
}

void HeadStep::RunOutOfRange() {
    int unitClass = unit.Type->UnitClass;
    bool flies = unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass ||
                 unitClass == SubwaterMissileClass;
    // A Range of zero or less means that a unit on the ground or at sea needs no fuel, while the
    // flying classes listed above run out regardless of it.
    if (unit.RangeLeft > 0 || (!flies && unit.Type->Range <= 0)) return;
    // A host near enough takes the unit in and saves it. If that fails, a computer player's unit
    // with a host is spared, while all others go on to the damage below. Missiles skip the host
    // altogether.
    if (!unit.MissileType && unit.Host) {
        constexpr int outOfFuel = 2;
        if (DistanceKmToUnit(unit, unit.Host) <= GetMapSettings().HOST_TOLERANCE &&
            EnterHost(*unit.Host, unit, true, outOfFuel))
            return;
        if (IsComputerPlayer(unit.Owner)) return;
    }
    ResolveExplosionDamage(unit, nullptr);
}

void HeadStep::FollowTerrain() {
    int terrain = GetTerrainType(unit);
    if (terrain == terrainBefore || !CurrentMap || !CurrentMap->TerrainTypeMap) return;
    const std::vector<TerrainType>& types = CurrentMap->TerrainTypeMap->Types;
    // Types count from 1, so type 3 is types[2]. Zero and numbers beyond the list don't matter.
    auto matters = [&](int type) { return type > 0 && size_t(type) <= types.size() && types[type - 1].Used; };
    // Leaving a used terrain type counts as much as entering one, hence both are asked.
    if (matters(terrain) || matters(terrainBefore)) ResetContacts(unit);
}

// An aircraft's way home, or a step ashore of a guest that stays aboard.
bool GoesByItself(const UnitOrder& order) {
    return order.automatic || order.kind == otLaunchAircraftModDestination || order.opt.landingPoint;
}

void HeadStep::ReportOrdersDone() {
    if (unit.MissileType) return;
    const OrderList& left = unit.CurrentOrder;
    if (mainKind != otNone) {
        if (left.empty()) Happened.ordersCompleted(unit);
        // An aircraft that has only its automatic way home left counts as done for the script
        // event, though its list isn't empty. Happened.ordersCompleted waits for an empty list.
        const bool turnsHome = unit.Type->UnitClass == AirborneClass && !automaticHead;
        if (left.empty() || (turnsHome && left.front().automatic))
            PostUnitEvent(unit.Owner, ScriptEventOrdersDone, unit);
    }
    if (automaticHead || !IsHuman(unit.Owner)) return;
    // A strike of aircraft ends when they have nothing left.
    if (outcome.end != CarriedOut && !(unit.Type->AutoReturn && outcome.end == OutOfAmmunition)) {
        // Orders that ended otherwise are reported once nothing but self-given ones is left. An
        // empty list passes too, since all_of holds for it.
        if (std::ranges::all_of(left, GoesByItself)) PostNotice(unit, OrdersDoneEvent, outcome.end);
    } else if (left.empty() && mainKind != otNone && (mainKind != otGoto || !awaitedSupplies)) {
        // A move that ended while the unit had been waiting for guests or missiles gets no notice.
        PostNotice(unit, mainKind == otGoto ? NoticeMoveDone : OrdersDoneEvent, CarriedOut);
    }
}

void HeadStep::Rest() {
    if (!StepRest(unit, wasSettled, dt)) return;
    const UnitType& later = *GetTypeAfterStateOrders(unit);
    const OrderKind rest = GetAutoOnRestOrder(later);
    bool cools = unit.AttackReadiness > 0;
    // A change of form at rest lets the cooling start at once; without one it waits for its own
    // delay. With AutoOnRestDelay 30, AutoCoolDownDelay 60 and InactiveTime 40, a unit that has a
    // rest order cools now, and one without waits until past 60.
    if (rest != otNone && unit.InactiveTime > later.AutoOnRestDelay)
        GiveStateOrder(unit, rest);
    else
        cools = cools && unit.InactiveTime > unit.Type->AutoCoolDownDelay;
    if (cools && !HasOrderOfKind(unit, otChangeAttackState)) GiveCoolDownOrder(unit);
}

// The order of these calls matters. Whatever may cut orders short or add to them comes before
// ReportOrdersDone, and Rest comes after it, so that the orders it gives aren't mistaken for ones
// still to be done.
void HeadStep::ActByItself() {
    LaunchFollowUp();
    ChangeStateAsNeeded();
    // Asked before engaging, which may remove the order to relocate.
    const bool relocates = HasOrderOfKind(unit, otDisassemble);
    if (!unit.MissileType && EngageAutomatically(unit) && relocates) outcome.end = StoppedToFire;
    DealWithOthersAround(unit, outcome.changed ? StepOutlook() : outlook);  // it may have become something else
    RunAutomaticReactions(unit);
    RunOutOfRange();
    if (mayMove && !unit.MissileType) FollowTerrain();
    ReportOrdersDone();
    Rest();
    if (unit.PatrolCountdown > 0) unit.PatrolCountdown--;
}

bool MustEnd(const Unit& unit) {
    if (unit.KillFlags & EndsByOrder) return true;
    // Units without an owner leave here, before the owner serves as an index into PlayerTable.
    if (unit.Owner < 0 || !unit.Type->DestroyOnFactionSurrender) return false;
    const Player& owner = PlayerTable[unit.Owner];
    // An inactive player whose SurrenderTick is still -1 hasn't surrendered, and his units stay.
    return !owner.Active && owner.SurrenderTick != -1;
}

void HeadStep::Run() {
    Begin();
    unit.IsAmongFriends = IsAmongFriends(outlook);
    // Begin noted mainKind before the upkeep. If the list is empty now, the upkeep has removed
    // that order, which means that the partner or host is gone. The reason is written only after
    // StepOrders, whose result would overwrite it.
    const bool hasLostPartner = mainKind == otBoard && unit.CurrentOrder.empty();
    const bool hasLostHost = mainKind == otGoto && unit.CurrentOrder.empty();
    // Not before: until now its way may have told where it goes.
    if (unit.KillFlags & SeeksWayRound) {
        unit.KillFlags &= ~SeeksWayRound;
        StopWhereItIs(unit);
    }
    outcome = StepOrders(unit, dt);
    if (hasLostPartner) outcome.end = PartnerMissing;
    if (hasLostHost) outcome.end = HostLost;
    // The mark holds only while the orders are carried out.
    unit.IsAmongFriends = false;
    if (outcome.changed) unit.NotifyFlags |= NotifyOrders;
    if (IsOperational(unit)) ActByItself();
    if (unit.CurrentOrder.empty() && IsUnderway(unit)) StopWhereItIs(unit);
    // Asked again, because acting by itself may already have ended the unit.
    if (IsOperational(unit) && MustEnd(unit)) Explode(unit, true, {}, nullptr);
}

}  // namespace

// ---- Units at rest: in a great war half of them ----

// What others may change until its step comes. It stands in the front of the record.
static bool IsLeftInPeace(const Unit& unit) {
    return unit.CurrentOrder.empty() && !unit.NotifyFlags && unit.BesiegedSince == -1 && unit.EngageCountdown > 0 &&
           unit.AffectedByExplosion.list.empty() && !unit.KillFlags && IsOperational(unit) && !MustEnd(unit);
}

static bool MayHost(const Unit& unit) { return unit.Type->HostingSlotCount > 0; }

bool IsAtRest(const Unit& unit) {
    if (!IsLeftInPeace(unit) || !LeavesAllAsItIs(unit)) return false;
    const UnitType& type = *unit.Type;
    // To its next look for targets; missiles are dealt with at once.
    const bool countsDown = unit.ContactSchedule && !unit.HasMissilesInRange && !IsPeaceTimerActive();
    // Readiness that has yet to cool, or a base that isn't level with it, is a change to come and
    // needs the full step.
    const bool changes = type.DecayTimer != 0 || GetAutoOnRestOrder(type) != otNone || unit.AttackReadiness > 0 ||
                         unit.AttackReadiness != unit.AttackReadinessBase;
    const bool moves = IsUnderway(unit) || unit.HeadingNormal != unit.TargetHeadingNormal;
    const bool hasFuel = unit.RangeLeft > 0 || type.Range <= 0;
    // StepAtRest tidies hosted lists only for types with slots, so guests of other types' units
    // call for the full step.
    const bool hasStrayGuests = !MayHost(unit) && (!unit.Hosted.empty() || !unit.LaunchedHosted.empty());
    return countsDown && !changes && !moves && hasFuel && !hasStrayGuests && !AwaitsSensors(unit);
}

static void StepAtRest(Unit& unit, const StepOutlook& outlook, float dt) {
    if (!unit.Delays.empty()) AdvanceWeaponDelays(unit.Delays, dt);
    if (MayHost(unit)) TidyHostedLists(unit);
    // IsLeftInPeace makes sure that this was above zero. When it goes from 1 to 0, the next tick
    // takes the full step, which looks for targets.
    unit.EngageCountdown--;
    DealWithOthersAround(unit, outlook);
    LaunchPatrolsAtTimes(unit);
    // The result can be ignored: units with a rest order or with readiness to cool don't come this
    // way.
    StepRest(unit, true, dt);
    if (unit.PatrolCountdown > 0) unit.PatrolCountdown--;
}

// ---- Missiles in flight ----

bool OnlyFlies(const Unit& missile) {
    // The sizes checked here also let the code below, and FlightState, take the front order and
    // the only route step without asking.
    if (!IsOperational(missile) || missile.KillFlags || missile.State || missile.TargetedCount > 0 ||
        missile.CurrentOrder.size() != 1 || !missile.Route || missile.Route->steps.size() != 1 || MustEnd(missile))
        return false;
    const UnitOrder& order = missile.CurrentOrder.front();
    // A target that is itself a missile is refused, since it may move in the same pass. An order
    // without a target will do.
    const bool leadsOn = order.kind == otAttack && !order.fresh &&
                         (!order.target || (IsOperational(*order.target) && !order.target->MissileType));
    const bool isBusy = missile.NotifyFlags || missile.BesiegedSince != -1 || missile.InactiveTime != 0 ||
                        missile.PatrolCountdown > 0 || missile.AttackReadiness != 0 ||
                        missile.AttackReadinessBase != 0 || missile.MissileAnimationData;
    const bool hasOthers = !missile.LastAttacked.empty() || !missile.Hosted.empty() || !missile.LaunchedHosted.empty();
    const bool lasts = missile.Delays.empty() && missile.AffectedByExplosion.list.empty();
    const UnitType& type = *missile.Type;
    return leadsOn && !isBusy && !hasOthers && lasts && type.DecayTimer == 0 && !type.CanHangInTheAir &&
           IsFlyingClass(type.UnitClass);
}

void HeadWorldStep(Unit& unit, const StepOutlook& outlook, float dt) {
    // The outlook was made earlier, and since then other units' steps may have hit this one or
    // given it orders. So the part that others can change is asked again.
    if (outlook.isAtRest && IsLeftInPeace(unit))
        StepAtRest(unit, outlook, dt);
    else
        HeadStep(unit, outlook, dt).Run();
}

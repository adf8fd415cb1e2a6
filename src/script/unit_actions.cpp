#include <algorithm>
#include <map>
#include <set>

#include "core/random.h"
#include "net/senders.h"
#include "rules/missiles/targeting.h"
#include "rules/modifiers/projected_property.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "script/operand_selection.h"
#include "script/script_runtime.h"
#include "script/statement_actions.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/tick/reactions.h"
#include "units/unit_queries.h"
#include "warplan/bucket_sort.h"

namespace {

using Kind = ScriptValueKind;
using Units = std::vector<Unit*>;

constexpr uint8_t AutoAttackPatrolBit = 0x80;

Units SelectOwn(const ScriptStatement& statement, const ScriptValue& units) {
    return SelectUnits(statement, units, Kind::Me);
}

Units Operational(Units units) {
    std::erase_if(units, [](const Unit* unit) { return !IsOperational(*unit); });
    return units;
}

// False for a value that is no place.
bool ResolvePositions(const ScriptValue& value, std::vector<GlobePoint>& points) {
    const ExprValue given = value.Is(Kind::Coordinates) ? ExprValue::OfPoint(value.Point) : value.Evaluate();
    const ExprValue set = given.ConvertTo(ScriptVariableType::Set);
    if (set.elementType != ScriptVariableType::Coord) return false;
    for (const ExprValue& element : set.elements) points.emplace_back(element.point.x, element.point.y);
    return true;
}

struct Pair {
    Unit* unit;
    Unit* other;
    float score;
};
float Closeness(const Unit& a, const Unit& b) { return 2 * Pi - AngleToLocation(a, b.Position); }

// To look at a pair takes a part of a step, to look for a way some thousand.
bool MayPair(const Units& units, const Units& others) { return MayScriptHandle(units.size() * others.size() * 4); }
bool MayLookForWay() { return MayScriptHandle(2000 * BytesOfAStep); }

// ---- MOVE ----

// Whenever the unit has arrived, it goes on to another of the points.
void RepeatOnArrival(const ScriptStatement& statement) {
    StatementList again{statement};
    ScriptStatement& copy = again.front();
    copy.TriggerState = ScriptStatement::Waiting;
    copy.Prepared = false;
    copy.Trigger = {};
    copy.Trigger.EventType = ScriptEventOrdersDone;
    copy.Trigger.Params[0] = statement.Subject;
    copy.Trigger.Params[0].Bits = 0;
    ScriptRuntime.context->Splice(std::move(again));
}

void Move(const ScriptStatement& statement) {
    Unit* unit = statement.Subject.GetUnit();
    std::vector<GlobePoint> points;
    if (!unit || !IsOperational(*unit) || unit->City || !ResolvePositions(statement.Param(0), points) || points.empty())
        return;
    const bool looped = statement.Subject.Bits & ScriptValue::Looped;
    if (statement.Subject.Bits & ScriptValue::Random) {
        GiveScriptOrders(*unit, {InitMoveOrder(points[RandomUInt32() % points.size()])});
        if (looped) RepeatOnArrival(statement);
        return;
    }
    for (const GlobePoint& point : points) {
        UnitOrder order = InitMoveOrder(point);
        order.opt.queued = true;
        GiveOrder(*unit, order, false);
    }
    FlushNotifications(*unit);
    if (!looped || points.size() < 2) return;
    SetPatrolPointsFromOrders(*unit, points[0].vector);
    RequestPatrolPoints(*unit, &points[0]);
}

// ---- ATTACK ----

float GetRangeWithWeapon(const Unit& attacker, const Unit& target, const ScriptValue& weapon) {
    if (weapon.Is(Kind::Anything))
        return EvaluateWeaponRange(attacker, &target, {.withHosted = true, .withLaunched = true});
    float range = -1;
    for (const WeaponConfig& config : attacker.Type->WeaponConfigs)
        for (const MissileLoadEntry& entry : GetMissilesForUnit(config, attacker))
            if (SelectsMissileType(weapon, *entry.type))
                range = std::max(range, GetValueAgainstTarget(*entry.type, RangeProperty, attacker, &target, true));
    return range;
}

bool MayAttack(const Unit& attacker, const Unit& target, const ScriptValue& weapon) {
    if (attacker.Owner < 0 || !target.Visibility[attacker.Owner].vis) return false;
    if (target.Owner >= 0 && target.Owner < PlayerCount &&
        (IsAttackBlockedWith(attacker.Owner, target.Owner) || IsCeaseFireActive(attacker.Owner, target.Owner)))
        return false;
    if (!IsMobile(*attacker.Type))
        return DistanceKmToUnit(attacker, &target) <= GetRangeWithWeapon(attacker, target, weapon);
    return !weapon.MissileType || CanBeUsedAgainstType(*weapon.MissileType, target.Type);
}

void OrderAttack(Unit& attacker, Unit& target) {
    const VisibilityRecord& known = target.Visibility[attacker.Owner];
    GiveOrder(attacker,
              InitUnitOrder(otAttack, known.ghost ? GetSeenPosition(target, known) : target.Position, &target), false);
    OrderList change;
    const OrderKind kind = GetStateSwitchOrder(*attacker.Type, AttackShift);
    if (kind != otNone && !HasOrderOfKind(attacker, kind)) {
        change.push_back(InitUnitOrder(kind, attacker.Position));
        change.back().compl_ = GetStateSwitchTime(*attacker.Type, kind);
    }
    GiveScriptOrders(attacker, change);
}

// The attackers spread evenly: no target gets another one before all have had theirs.
void Attack(const ScriptStatement& statement) {
    const Units attackers = Operational(SelectOwn(statement, statement.Subject));
    const Units targets = Operational(SelectUnits(statement, statement.Param(0), statement.Param(1)));
    if (!MayPair(attackers, targets)) return;
    std::vector<Pair> pairs;
    for (Unit* target : targets)
        for (Unit* attacker : attackers)
            if (MayAttack(*attacker, *target, statement.Param(2)))
                pairs.push_back({attacker, target,
                                 target->City ? float(target->City->Population.head) : Closeness(*target, *attacker)});
    BucketSortScoredListSqrt(std::span(pairs), &Pair::score);
    while (!pairs.empty()) {
        std::set<const Unit*> busy, served;
        for (const Pair& pair : pairs) {
            if (busy.contains(pair.unit) || !served.insert(pair.other).second) continue;
            busy.insert(pair.unit);
            OrderAttack(*pair.unit, *pair.other);
        }
        std::erase_if(pairs, [&](const Pair& pair) { return busy.contains(pair.unit); });
    }
}

// ---- BOARD, LAUNCH, FOLLOW ----

void CollectOrderTargets(const Unit& unit, PlannedBoarders& boarders) {
    for (const UnitOrder& order : unit.CurrentOrder)
        if (order.kind == otBoard && order.target &&
            !std::ranges::count(boarders, order.target, &PlannedBoarders::value_type::first))
            boarders.emplace_back(order.target, 1);
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) CollectOrderTargets(*guest.unit, boarders);
}

void Board(const ScriptStatement& statement) {
    const Units boarders = Operational(SelectOwn(statement, statement.Subject)),
                hosts = Operational(SelectOwn(statement, statement.Param(0)));
    if (!MayPair(boarders, hosts)) return;
    std::map<const Unit*, PlannedBoarders> bound;
    std::vector<Pair> pairs;
    for (Unit* host : hosts) {
        CollectOrderTargets(*host, bound[host]);
        for (Unit* boarder : boarders)
            if (!boarder->City && boarder != host) pairs.push_back({boarder, host, Closeness(*boarder, *host)});
    }
    BucketSortScoredList(std::span(pairs), &Pair::score);
    std::set<const Unit*> placed;
    for (const auto& [boarder, host, score] : pairs) {
        if (placed.contains(boarder) || !CanHostUnit(*host, *boarder, false, &bound[host])) continue;
        if (!MayLookForWay()) return;
        Route route;
        OrderList plan = BuildRendezvousOrder(*boarder, *host, route);
        if (plan.empty()) continue;
        GiveOrderToUnitOrHost(*boarder, std::move(plan), false);
        for (Unit* party : {boarder, host}) FlushNotifications(*party);
        bound[host].emplace_back(boarder, 1);
        placed.insert(boarder);
    }
}

// The outermost carrier launches its own guest, which may in turn carry the unit.
void LaunchFromHost(Unit& unit, const GlobePoint& point, Unit* target) {
    Unit* guest = &unit;
    while (!IsOperational(*guest->Host) && guest->Host->Host) guest = guest->Host;
    Unit& carrier = *guest->Host;
    OrderList orders{InitTargetOrder(point, guest, target)};
    orders.front().opt.nested = guest != &unit && guest->Type->HangarMaxLoad > 0;
    Route route;
    const bool farFromShore =
        IsNavalAgainstGround(carrier, *guest) && DistanceKmToLocation(carrier, point) > CurrentMap->BOARD_TOLERANCE;
    if (const LandingPair* landing = farFromShore ? LandingChoice(carrier, point, *guest, route) : nullptr) {
        orders.front().opt.landingPoint = true;
        orders.push_front(InitTargetOrder({landing->land.x, landing->land.y}, guest, nullptr));
        orders.front().opt.landingPoint = true;
        orders.push_front(InitTargetOrder({landing->water.x, landing->water.y}, guest, nullptr));
        orders.front().opt.leadsLanding = true;
    }
    GiveScriptOrders(carrier, orders);
}

Units ListUnitsToLaunch(const ScriptStatement& statement) {
    Units candidates;
    for (const Unit* carrier : SelectOwn(statement, statement.Subject))
        for (const HostedEntry& guest : carrier->Hosted)
            if (guest.unit && !HasOrderOfKindWithSubject(*carrier, otLaunchAircraft, guest.unit))
                candidates.push_back(guest.unit);
    Units launched = SelectUnitsAmong(statement, statement.Param(0), Kind::Me, candidates);
    std::erase_if(launched, [](const Unit* unit) { return !unit->Host || IsOperational(*unit) || !IsAlive(*unit); });
    return launched;
}

// One unit for each place; with fewer places than carriers, one from each carrier.
void Launch(const ScriptStatement& statement) {
    const Units launched = ListUnitsToLaunch(statement);
    std::vector<GlobePoint> points;
    Units targets;
    if (!ResolvePositions(statement.Param(1), points)) targets = SelectOwn(statement, statement.Param(1));
    for (const Unit* target : targets) points.push_back(target->Position);
    std::set<const Unit*> carriers;
    for (const Unit* unit : launched) carriers.insert(&GetTopCarrier(*unit));
    const bool oneEach = points.size() < carriers.size();

    size_t used = 0;
    for (Unit* unit : launched) {
        if (points.empty() || (!oneEach && used == points.size())) return;
        if (oneEach && !carriers.erase(&GetTopCarrier(*unit))) continue;
        const size_t place = used++ % points.size();
        LaunchFromHost(*unit, points[place], targets.empty() ? nullptr : targets[place]);
    }
}

void Follow(const ScriptStatement& statement) {
    const Units leaders = Operational(SelectOwn(statement, statement.Param(0))),
                followers = Operational(SelectOwn(statement, statement.Subject));
    if (!MayPair(followers, leaders)) return;
    for (Unit* follower : followers) {
        Units others = leaders;
        std::erase(others, follower);
        if (others.empty()) continue;
        Unit* leader =
            std::ranges::min(others, {}, [&](const Unit* other) { return DistanceKmToUnit(*follower, other); });
        RemoveOrdersOfKind(*follower, otFollow);
        GiveScriptOrders(*follower, {InitUnitOrder(otFollow, leader->Position, leader)});
    }
}

// ---- Weapons ----

void SetWeaponUse(const ScriptStatement& statement) {
    const auto mode = int32_t(statement.Param(1).Bits);
    for (Unit* unit : SelectOwn(statement, statement.Subject))
        for (MissileLoadEntry& entry : unit->Missiles) {
            if (entry.AutoEngage == mode || !NamesMissileType(statement.Param(0), *entry.type)) continue;
            entry.AutoEngage = mode;
            Tell(MissileEngagement{unit, entry.type, mode});
        }
}

void SetDefaultMissiles(UnitType& type, const ScriptValue& weapon, bool on) {
    std::set<const MissileType*> handled;
    auto set = [&](const MissileList& weapons) {
        for (const MissileLoadEntry& entry : weapons)
            if (entry.type->Switchable && NamesMissileType(weapon, *entry.type) && handled.insert(entry.type).second)
                RequestDefaultMissile(GetScriptPlayer(), type, *entry.type, on);
    };
    for (const WeaponConfig& config : type.WeaponConfigs) {
        set(config.Missiles);
        for (const WeaponConfigVariant& variant : config.Variants) set(variant.weapons);
    }
}

void SwitchWeapons(const ScriptStatement& statement) {
    const ScriptValue& weapon = statement.Param(0);
    const bool on = statement.Param(1).Bits;
    if (statement.Params.size() > 2) {
        for (const ExprValue& name : statement.Subject.EvaluateList())
            if (UnitType* type = FindUnitTypeByName(name.GetString(), false)) SetDefaultMissiles(*type, weapon, on);
        return;
    }
    if (PlayerTable[GetScriptPlayer()].AI) return;
    for (Unit* unit : SelectOwn(statement, statement.Subject))
        for (MissileLoadEntry& entry : unit->Missiles) {
            if (entry.Enabled == on || !entry.type->Switchable || !NamesMissileType(weapon, *entry.type)) continue;
            entry.Enabled = on;
            ResetContacts(*unit);
            TellOrAsk(EnableMissile{unit, entry.type, on});
        }
}

void SetAutoAttack(const ScriptStatement& statement) {
    const bool on = statement.Param(0).Bits;
    for (Unit* unit : SelectUnits(statement, statement.Params.size() > 1 ? statement.Params[1] : Kind::Anything,
                                  statement.Subject)) {
        if (bool(unit->PatrolEnabledBitscale & AutoAttackPatrolBit) == on) continue;
        unit->RequestedPatrolBitscale = unit->PatrolEnabledBitscale ^= AutoAttackPatrolBit;
        RequestPatrolEnabled(*unit, unit->PatrolEnabledBitscale);
    }
}

// ---- BUILD ----

// A missile type is named by its companion.
void AddToStock(UnitType* type, int count) {
    const int player = GetScriptPlayer();
    if (!type) return;
    if (type->CompanionMissile) return ChangeMissileReserve(player, *type->CompanionMissile, count);
    AddUnitTypeCount(GetCurrentWorld()->players[player].AvailableUnits, type, count);
    ChangeUnitReserve(player, *type, count);
}

void Build(const ScriptStatement& statement) {
    const ScriptValue& what = statement.Subject;
    const auto count =
        int(std::min<int64_t>(statement.Params.empty() ? 1 : statement.Params[0].GetInteger(), INT32_MAX));
    if (count < 1) return;
    if (what.MissileType) ChangeMissileReserve(GetScriptPlayer(), *what.MissileType, count);
    AddToStock(what.UnitType, count);
    for (const ExprValue& name : what.EvaluateList()) AddToStock(FindUnitTypeByName(name.GetString(), false), count);
}

}  // namespace

void GiveScriptOrders(Unit& unit, const OrderList& orders) {
    GiveOrder(unit, orders, false);
    FlushNotifications(unit);
}

void ExecuteUnitAction(ScriptStatement& statement) {
    using enum ScriptAction;
    const ScriptAction action = statement.Action;
    const bool defers = action == Move || action == DeleteOrders || action == MakeVisible || action == Follow ||
                        action == AutoAttack || action == Build;
    const auto deferring = DeferScriptEvents(defers || ScriptRuntime.actionInProgress);
    switch (action) {
        case Move:
            return ::Move(statement);
        case Attack:
            return ::Attack(statement);
        case DeleteOrders:
            for (Unit* unit : SelectOwn(statement, statement.Subject)) {
                CancelOrders(*unit, false);
                FlushNotifications(*unit);
            }
            return;
        case MakeVisible:
            for (Unit* unit : SelectOwn(statement, statement.Subject))
                unit->ForceRevealNextTurn |= ResolveFactionMask(statement, statement.Param(0));
            return;
        case Board:
            return ::Board(statement);
        case Launch:
            return ::Launch(statement);
        case Follow:
            return ::Follow(statement);
        case WeaponUse:
            return SetWeaponUse(statement);
        case WeaponSwitch:
            return SwitchWeapons(statement);
        case AutoAttack:
            return SetAutoAttack(statement);
        default:
            return ::Build(statement);
    }
}

/*
 * Turns the result of a strike computation, or an invasion, into orders for a sub-plan's
 * attackers, and finds the reason to show when nothing can be done. In ApplyComputation the
 * selection fills the Assignments in each unit's WarPlanState, these become PlannedOrders, the
 * obstacle is judged from them, and then the orders are timed and completed. SendPlannedOrders
 * later takes the lists out and requests them. The steps share WarPlanState and build on one
 * another, so their order matters.
 */
#include "warplan/plan_orders.h"

#include <algorithm>
#include <optional>
#include <set>

#include "ai/missions/distribution.h"
#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "rules/missiles/targeting.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"
#include "warplan/launch_selection.h"
#include "warplan/plan_timing.h"
#include "warplan/plan_weapons.h"
#include "warplan/strategic_plan.h"
#include "warplan/strike_computation.h"

namespace {

// A unit that roams moves on once it has given itself away.
std::optional<UnitOrder> MakeGetaway(const Unit& unit, const PlanAssignment& strike) {
    const PatrolPoint* next = GetNextPatrolPoint(unit);
    if (!next) return std::nullopt;
    UnitOrder order;
    // Two kinds of unit get away: those with a virtual speed redeploy from where they stand to the
    // next patrol point, and mobile ground units drive on, but only if the strike made them leave
    // their place. With a range of 50 and a target at 80 a ground unit has to approach and gets
    // the move; with the target at 40 it gets none.
    if (GetVirtualSpeedForUnit(*unit.Type, unit) > 0) {
        order = MakeRedeployOrder(unit, unit.Position, *next);
    } else if (unit.Type->UnitClass == GroundClass && IsMobile(*unit.Type) &&
               ChooseLongestRangeWeapon(unit, unit.Missiles, strike.target).range < strike.distance) {
        // A move that is already under way keeps its destination; the patrol point serves only
        // when there is none.
        const UnitOrder* move = FindOrderOfKind(unit, otGoto);
        order = InitMoveOrder(move ? move->point : next->point);
    } else {
        return std::nullopt;
    }
    order.automatic = true;
    return order;
}

UnitOrder MakeStrikeOrder(const Unit& attacker, const PlanAssignment& strike, bool rebuildWarhead) {
    // The place is where the local player sees the target, which need not be where it is.
    const GlobePoint& place = GetSeenPosition(*strike.target, LocalPlayer);
    // Either the attacker fires itself, or it is the carrier and the order names the guest aboard
    // that is to strike.
    const bool own = strike.shooter == &attacker;
    UnitOrder order =
        own ? InitUnitOrder(otAttack, place, strike.target) : InitTargetOrder(place, strike.shooter, strike.target);
    order.wp = own;
    order.opt.beyondReturnRange = !own;
    order.opt.rebuildsMissile = rebuildWarhead;
    if (strike.config) order.ConfigID = uint8_t(GetWeaponConfigNumber(*strike.shooter->Type, strike.config));
    return order;
}

// The farthest target is attacked first.
void BuildAttackOrders(Unit& attacker, bool rebuildWarhead) {
    // Sorted by rising distance and then pushed to the front one by one, which turns the order
    // round: 10, 30, 20 is sorted to 10, 20, 30 and ends as 30, 20, 10.
    UnitWarPlanState& state = *attacker.WarPlanState;
    std::ranges::stable_sort(state.Assignments, {}, &PlanAssignment::distance);
    OrderList& orders = state.PlannedOrders;
    orders.clear();
    for (const PlanAssignment& strike : state.Assignments) {
        // Put in just before the unit's first own attack is pushed, so it ends up behind all of
        // its own attacks. That first one is the nearest, and so the last to be carried out.
        if (strike.shooter == &attacker && !HasOrderOfKind(orders, otAttack))
            if (const auto getaway = MakeGetaway(attacker, strike)) orders.push_front(*getaway);
        orders.push_front(MakeStrikeOrder(attacker, strike, rebuildWarhead));
    }
}

// The unit takes the form in which it fights, before its first order of a kind. What it has begun goes on.
void AddWarStateOrder(Unit& unit, OrderKind before) {
    OrderList& orders = unit.WarPlanState->PlannedOrders;
    const OrderKind kind = GetStateSwitchOrder(*unit.Type, AttackShift);
    const auto place = std::ranges::find(orders, before, &UnitOrder::kind);
    // Nothing to add when the type has no such switch, when no order of the wanted kind is
    // planned, or when the switch is in the list already.
    if (kind == otNone || place == orders.end() || HasOrderOfKind(orders, kind)) return;
    const UnitOrder* underWay = FindOrderOfKind(unit, kind);
    // A switch under way hands over its compl_, so that planning anew doesn't start it from the
    // beginning; otherwise the full switch time is set.
    orders.insert(place, InitUnitOrder(kind, unit.Position))->compl_ =
        underWay ? underWay->compl_ : GetStateSwitchTime(*unit.Type, kind);
}

// What a base or a ship carries flies when that is chosen.
bool AreAttackersAboard(const PlayerAISubPlan& subPlan) {
    // Searches guests at any depth. The lambda gets itself as an argument because it can't name
    // itself. Ownership is tested only for the outermost host.
    const TypePriorities attackers(subPlan.Attackers.AllowedTypes);
    auto carriesOne = [&](auto& self, const Unit& host) -> bool {
        return std::ranges::any_of(host.Hosted, [&](const HostedEntry& guest) {
            return guest.unit &&
                   (attackers.Of(*guest.unit->Type) != TypePriorities::NotListed || self(self, *guest.unit));
        });
    };
    return std::ranges::any_of(GetCurrentWorld()->units, [&](const UnitNode& node) {
        return node.unit->Owner == LocalPlayer && carriesOne(carriesOne, *node.unit);
    });
}

// Those that it would have serve a plan that runs, maybe its own, or the player has left them out.
StrikeObstacle ExplainNoAttackers(PlayerAISubPlan& subPlan) {
    // The reasons are tried from the most specific to the most general, and the first that fits is
    // returned. A plan that holds the wanted units comes before units left out, then a lost group,
    // then units aboard.
    const GatheredUnits wanted = subPlan.GatherAttackerPreview();
    auto isWanted = [&](const Unit* unit) {
        return std::ranges::find(wanted, unit, &GatheredUnit::unit) != wanted.end();
    };
    // Stays at this value if no listed plan contains the sub-plan. The loop has to finish before
    // isLeftOut uses the slot.
    int slot = PlanSlotCount;
    for (const StrategicPlan* plan : ThePlans.List())
        for (const auto& other : plan->SubPlans) {
            if (other.get() == &subPlan) {
                slot = GetPlanSlotIndex(*plan);
            } else if (other->Started && std::ranges::any_of(other->Attacker, isWanted)) {
                if (plan->Has(&subPlan)) return StrikeObstacle::AttackersInOtherPart;
                // Kept with the sub-plan so that the reason can name the plan that has the units.
                subPlan.HolderName = plan->GetDisplayName();
                return StrikeObstacle::AttackersTaken;
            }
        }
    auto isLeftOut = [&](const GatheredUnit& entry) {
        // Tests the bit of this plan's slot: a mask of 4 leaves the unit out of slot 2, as 4 >> 2
        // & 1 is 1, but not out of slot 1, where 2 & 1 is 0.
        return IsOperational(*entry.unit) && entry.unit->ExcludedFromStrikePlan >> slot & 1;
    };
    if (std::ranges::any_of(wanted, isLeftOut)) return StrikeObstacle::AttackersLeftOut;
    auto isGroupGone = [](const PlayerAIGroupArea& area) {
        return area.IsGroup() && !FindSelectionGroup(LocalPlayer, area.Group);
    };
    if (std::ranges::any_of(subPlan.Attackers.Areas, isGroupGone)) return StrikeObstacle::GroupGone;
    return AreAttackersAboard(subPlan) ? StrikeObstacle::AttackersAboard : StrikeObstacle::NoAttackers;
}

// A treaty, or the first time without nuclear arms, keeps all that it could fire aboard.
bool IsBanned(const PlanAssignment& strike) {
    return AreWeaponsBanned(*strike.shooter, GetWeapons(*strike.shooter, strike.config), strike.target);
}

// Counts only strikes on cities with a missile that can't affect them. A strike on anything else,
// or one for which no missile is found, is not harmless, and a single one of these makes
// AreAllStrikes false.
bool IsHarmless(const PlanAssignment& strike) {
    const Unit& shooter = *strike.shooter;
    const MissileType* missile =
        ChooseLongestRangeWeapon(shooter, GetWeapons(shooter, strike.config), strike.target).Missile();
    return strike.target->City && missile && !CanAffectUnit(*missile, strike.target);
}

// Also true when there is nothing to test: attackers without a state or without assignments don't
// count against it. FindObstacle therefore asks only once some attacker has orders.
bool AreAllStrikes(const PlayerAISubPlan& subPlan, bool (&isSo)(const PlanAssignment&)) {
    return std::ranges::all_of(subPlan.Attacker, [&](const Unit* unit) {
        return !unit->WarPlanState || std::ranges::all_of(unit->WarPlanState->Assignments, isSo);
    });
}

StrikeObstacle ExplainNoTargets(const SubPlanSettings& settings) {
    // Somebody is aimed at, but nobody is left in the mask of those who may be struck.
    const bool spared = settings.GetPlayersAimedAt() && !settings.GetTargetPlayerMask();
    return spared ? StrikeObstacle::TargetsUnderTreaty : StrikeObstacle::NoTargets;
}

// Each test relies on the ones before it having found nothing, so their order decides which reason
// is shown. It needs a WarPlanState on every attacker, which ApplyComputation ensures by removing
// the others first.
StrikeObstacle FindObstacle(PlayerAISubPlan& subPlan, const StrikeComputation& strikes) {
    const auto hasOrders = [](const Unit* unit) { return !unit->WarPlanState->PlannedOrders.empty(); };
    if (std::ranges::any_of(subPlan.Attacker, hasOrders)) {
        if (AreStrikesBanned(subPlan)) return StrikeObstacle::WeaponsBanned;
        return AreAllStrikes(subPlan, IsHarmless) ? StrikeObstacle::HarmlessShells : StrikeObstacle::None;
    }
    if (subPlan.Attacker.empty()) return ExplainNoAttackers(subPlan);
    if (strikes.targets.empty()) {
        // No target is left over, yet some are being attacked already, so the plan isn't idle for
        // want of targets.
        if (!subPlan.CurrentTarget.empty()) return StrikeObstacle::AllUnderAttack;
        return strikes.sparesBesieged ? StrikeObstacle::TargetsBesieged : ExplainNoTargets(subPlan);
    }
    if (strikes.ArmedSnapshots.empty() && strikes.CarrierSnapshots.empty())
        return strikes.otherWeaponsWouldDo ? StrikeObstacle::OtherWeapons : StrikeObstacle::NoWeapons;
    if (strikes.weaponsBanned) return StrikeObstacle::WeaponsBanned;
    // Strikes were ranked, or failed only for lack of missiles, but none became an order. Distance
    // is thus not the reason.
    const bool inReach =
        strikes.lacksMissiles || !strikes.FirstAssignments.empty() || !strikes.SecondAssignments.empty();
    if (inReach) return StrikeObstacle::NoMissiles;
    return strikes.tooNear ? StrikeObstacle::TooNear : StrikeObstacle::OutOfReach;
}

// An invasion takes what lies in its regions and areas, as far as troops can drive there.
StrikeObstacle FindObstacle(PlayerAISubPlan& invasion) {
    const PlayerAIGroupCollection& targets = invasion.Targets;
    // Only an occupation needs a map that allows conquest and a named area or unit; other plan
    // types that come here skip both tests.
    const bool takesLand = invasion.PlanType == OccupationPlan;
    if (takesLand && !CurrentMap->AllowsConquest()) return StrikeObstacle::LandStays;
    if (takesLand && targets.Areas.empty() && targets.Units.empty()) return StrikeObstacle::NoRegion;
    if (invasion.Attacker.empty()) return ExplainNoAttackers(invasion);
    if (invasion.Target.empty()) return ExplainNoTargets(invasion);
    if (std::ranges::none_of(invasion.Target, &Unit::City)) return StrikeObstacle::NoCities;
    // Compares the connected areas in which both sides stand. Attackers in areas 3 and 5 reach a
    // target in 5; if all targets lie in 7, the answer is OutOfReach. One pair that matches is
    // enough.
    std::set<int> lands;
    for (const Unit* unit : invasion.Attacker) lands.insert(GetConnectionAreaId(*unit));
    const bool inReach = std::ranges::any_of(
        invasion.Target, [&](const Unit* target) { return lands.contains(GetConnectionAreaId(*target)); });
    return inReach ? StrikeObstacle::None : StrikeObstacle::OutOfReach;
}

// SendPlannedOrders leaves such a unit alone, so that a new order doesn't break off the
// redeployment it has begun.
bool IsRedeployingOnPatrol(const Unit& unit) {
    if (unit.PatrolPoints.empty() || unit.CurrentOrder.empty()) return false;
    return unit.CurrentOrder.front().kind == otDisassemble && unit.CurrentOrder.front().automatic;
}

}  // namespace

// Only cities are given to the distribution, each weighted by its population; other targets are
// passed over. Without a city or an attacker nothing happens.
void PlanOccupation(const PlayerAISubPlan& subPlan) {
    std::vector<GuardedPosition> cities;
    for (Unit* target : subPlan.Target)
        if (target->City) cities.push_back({target, float(target->City->Population.reference)});
    if (!cities.empty() && !subPlan.Attacker.empty()) DistributeForces(cities, subPlan.Attacker, {.warPlanner = true});
}

bool AreStrikesBanned(const PlayerAISubPlan& subPlan) { return AreAllStrikes(subPlan, IsBanned); }

void ApplyComputation(PlayerAISubPlan& subPlan) {
    std::vector<Unit*>& attackers = subPlan.Attacker;
    // The steps below use WarPlanState without a test, so units that lack it or are no longer
    // operational must go first.
    std::erase_if(attackers, [](const Unit* unit) { return !IsOperational(*unit) || !unit->WarPlanState; });
    // Moved out of the sub-plan, so that a result is applied only once. Without one the sub-plan
    // is treated as an invasion.
    const std::shared_ptr<StrikeComputation> strikes = std::move(subPlan.Computation);
    if (strikes) {
        SelectLaunches(subPlan, *strikes);
        // Adds to the same Assignments as the launches, so both selections must be done before the
        // orders are built from them.
        SelectMoveStrikes(subPlan, strikes->SecondAssignments);
        for (Unit* unit : attackers) BuildAttackOrders(*unit, subPlan.RebuildWarhead);
        subPlan.Obstacle = FindObstacle(subPlan, *strikes);
    } else {
        subPlan.Obstacle = FindObstacle(subPlan);
    }
    // SimultaneousDestruction counts only together with InternalSync; alone it leads to the
    // ordinary call with false.
    subPlan.Duration = subPlan.InternalSync && subPlan.SimultaneousDestruction
                           ? SyncSimultaneousStrike(attackers)
                           : SyncPlannedOrders(attackers, subPlan.InternalSync);
    for (Unit* unit : attackers) {
        InsertWaits(*unit);
        // Strikers take their fighting form before the first attack, invaders before the first
        // move.
        AddWarStateOrder(*unit, strikes ? otAttack : otGoto);
    }
}

void SendPlannedOrders(const PlayerAISubPlan& subPlan) {
    for (Unit* unit : subPlan.Attacker) {
        // Skipped before the orders are taken out, so a unit that is redeploying keeps them for a
        // later call.
        if (!unit->WarPlanState || IsRedeployingOnPatrol(*unit)) continue;
        // Leaves an empty list behind, so that calling this again doesn't send the same orders
        // twice.
        OrderList orders = std::exchange(unit->WarPlanState->PlannedOrders, {});
        // Orders equal to the latest ones the unit has are not requested again. They are gone from
        // PlannedOrders all the same.
        if (orders.empty() || !IsAlive(*unit) || AreOrderChainsEqual(orders, GetLatestOrders(*unit))) continue;
        RequestUnitOrder(*unit, orders, true);
    }
}

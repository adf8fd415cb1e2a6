// With which units a sub-plan goes into its next wave.
#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/traversal.h"
#include "units/unit_queries.h"
#include "warplan/plan_weapons.h"
#include "warplan/strategic_plan.h"
#include "warplan/strike_computation.h"

namespace {

// The walk is taken as const although it collects marks, so callers can keep theirs const and
// still share them between several calls.
void MarkAll(const UnitWalk& walk, const std::vector<Unit*>& units) {
    for (const Unit* unit : units) walk.Mark(*unit);
}

// ---- Targets ----

// A target stays under attack while a missile, or a unit that was launched at it, is on its way.
void RefreshCurrentTargets(PlayerAISubPlan& subPlan) {
    if (subPlan.CurrentTarget.empty()) return;
    // The marks are collected over the whole world first and the list is filtered once at the end,
    // so no target needs its own search through the orders.
    const UnitWalk aimedAt;
    const WorldState& world = *GetCurrentWorld();
    for (const UnitList* list : {&world.units, &world.missiles})
        for (const UnitNode& node : *list) {
            const Unit& unit = *node.unit;
            if (unit.Owner != LocalPlayer || !(unit.MissileType || unit.Type->Slave)) continue;
            for (const UnitOrder& order : unit.CurrentOrder) {
                if (order.kind != otAttack) continue;
                if (order.target) aimedAt.Mark(*order.target);
                // For a missile, the subject of the order counts as aimed at as well as the
                // target, so either one keeps a target on the list.
                if (order.subject && unit.MissileType) aimedAt.Mark(*order.subject);
            }
        }
    // A target that is no longer operational goes even while something still flies at it.
    std::erase_if(subPlan.CurrentTarget,
                  [&](const Unit* unit) { return !IsOperational(*unit) || !aimedAt.IsMarked(*unit); });
}

// Own or allied forces lay siege to it.
bool IsAlliedBlocked(const Unit& unit) {
    return unit.Type->TimeToOccupyMult > 0 &&
           std::ranges::any_of(unit.PotentialBlockers, [](const UnitRefNode& blocker) {
               // The reference can be empty, and a negative owner is ruled out before IsAlliedWith
               // gets it as a player number.
               return blocker.unit && blocker.unit->Owner >= 0 && IsAlliedWith(LocalPlayer, blocker.unit->Owner);
           });
}

// True when some are left out because our side besieges them.
bool GatherTargets(PlayerAISubPlan& subPlan) {
    const PlayerSet enemies = subPlan.GetTargetPlayerMask();
    const bool strikes = subPlan.PlanType == StrikePlan;
    auto isGone = [&](const Unit* unit) { return !IsOperational(*unit) || !IsOwnedByOneOf(*unit, enemies); };
    auto isSpared = [&](const Unit* unit) { return strikes && IsAlliedBlocked(*unit); };
    // Targets.Units loses only what is gone. Target also loses units whose place is unknown and,
    // in a strike, those that our side besieges.
    std::erase_if(subPlan.Targets.Units, isGone);
    std::erase_if(subPlan.Target,
                  [&](const Unit* unit) { return isGone(unit) || !IsPlaceKnown(*unit) || isSpared(unit); });

    const GatheredUnits candidates = subPlan.GatherTargetPreview();
    const UnitWalk listed;
    // The order of these three steps matters. Current targets are marked first, so that a strike
    // drops them from Target and doesn't take them in again below. Marking Target before the erase
    // would make a strike drop its whole list.
    MarkAll(listed, subPlan.CurrentTarget);
    if (strikes) std::erase_if(subPlan.Target, [&](const Unit* unit) { return listed.IsMarked(*unit); });
    MarkAll(listed, subPlan.Target);
    bool spares = false;
    for (const auto& [unit, priority] : candidates) {
        if (!IsOperational(*unit)) continue;
        if (isSpared(unit))
            spares = true;
        else if (listed.Visit(*unit))
            subPlan.Target.insert(subPlan.Target.begin(), unit);
    }
    return spares;
}

// ---- Attackers ----

// Marks the units of the running sub-plans that have the older claim, and of other plans that are about to start; gives
// the slot of this one's plan.
int MarkClaimedUnits(const PlayerAISubPlan& subPlan, const UnitWalk& claimed) {
    // The slot doubles as a flag: while it is still PlanSlotCount, this sub-plan hasn't been met,
    // so the others met so far stand before it. It keeps that value when no listed plan holds the
    // sub-plan.
    int ownSlot = PlanSlotCount;
    for (const StrategicPlan* plan : ThePlans.List())
        for (const auto& other : plan->SubPlans) {
            const bool standsBefore = ownSlot == PlanSlotCount;
            if (other.get() == &subPlan)
                ownSlot = GetPlanSlotIndex(*plan);
            else if (other->Started ? !subPlan.Started || other->StartTick < subPlan.StartTick + standsBefore
                                    : other->IsAboutToStart() && !plan->Has(&subPlan))
                MarkAll(claimed, other->Attacker);
        }
    return ownSlot;
}

// What a plan at rest is still working out for these units would get among their new orders. It begins anew.
void CallOffOtherPlanning(const PlayerAISubPlan& subPlan) {
    // This reads the sub-plan's Attacker list, so GatherAttackers must have run before. One shared
    // unit is enough to call off the other's planning; idle sub-plans and running plans are left
    // alone.
    const UnitWalk taken;
    MarkAll(taken, subPlan.Attacker);
    for (StrategicPlan* plan : ThePlans.List()) {
        if (plan->IsRunning() || plan->Has(&subPlan)) continue;
        for (const auto& other : plan->SubPlans) {
            if (other->ComputeState == PlayerAISubPlan::Idle ||
                std::ranges::none_of(other->Attacker, [&](const Unit* unit) { return taken.IsMarked(*unit); }))
                continue;
            other->ResetRun();
            plan->ReplanCountdown = 0;
        }
    }
}

void GatherAttackers(PlayerAISubPlan& subPlan) {
    const GatheredUnits candidates = subPlan.GatherAttackerPreview();
    const UnitWalk taken;
    const int slot = MarkClaimedUnits(subPlan, taken);
    auto isUnfit = [&](const Unit* unit) {
        // The shift binds tighter than the mask, so this tests the bit of this plan's slot: for
        // slot 2 it is the bit worth 4.
        return !IsOperational(*unit) || unit->Owner != LocalPlayer || unit->ExcludedFromStrikePlan >> slot & 1;
    };
    std::erase_if(subPlan.Attackers.Units, isUnfit);
    // Visit succeeds once per unit, so one set of marks keeps out units claimed elsewhere,
    // repeated entries and, below, candidates that are already listed. The unfit test comes first,
    // so a unit refused here isn't marked.
    std::erase_if(subPlan.Attacker, [&](const Unit* unit) { return isUnfit(unit) || !taken.Visit(*unit); });
    for (const auto& [unit, priority] : candidates)
        if (!isUnfit(unit) && taken.Visit(*unit)) subPlan.Attacker.insert(subPlan.Attacker.begin(), unit);
}

// Who can fire at some target with the weapons that the sub-plan allows.
class ArmsCheck {
  public:
    ArmsCheck(const SubPlanSettings& settings, const std::vector<Unit*>& targets) : m_settings(settings) {
        // One target stands for all of its type, which keeps the check short for long target
        // lists: 40 targets of 3 types leave 3 samples. With no targets there are no samples, and
        // nobody counts as armed.
        const HeldVisitStamps types;
        for (const Unit* target : targets)
            if (types->TestAndMarkUnitType(target->Type)) m_samples.push_back(target);
    }

    bool IsArmed(const Unit& unit) const {
        const EngagementRules rules{.requireStock = false,
                                    .nuclear = m_settings.AllowNuclear,
                                    .chemicalOrBiological = m_settings.AllowSpecial,
                                    .tryOtherConfigs = m_settings.SelectBestConfig};
        // This has to be a named local, since a temporary would be gone before the targets are
        // tested.
        const AssumeAttackState attacks(unit);
        return AreWeaponsAllowed(unit) && std::ranges::any_of(m_samples, [&](const Unit* target) {
                   return CanEngageTarget(unit, *target, rules);
               });
    }

  private:
    bool HasAllowedWeaponConfig(const Unit& unit) const {
        return std::ranges::any_of(unit.Type->WeaponConfigs, [&](const WeaponConfig& config) {
            return m_settings.AllowsWeapons(config) && HasAvailableMissiles(config, LocalPlayer);
        });
    }

    bool AreWeaponsAllowed(const Unit& unit) const {
        // A unit without a configuration in use has nothing that the settings could forbid. One
        // with forbidden weapons passes only if the sub-plan may pick configurations, the unit can
        // change weapons and an allowed configuration has missiles available.
        if (!unit.ConfigUsed || m_settings.AllowsWeapons(*unit.ConfigUsed)) return true;
        return m_settings.SelectBestConfig && CanChangeWeapons(unit) && HasAllowedWeaponConfig(unit);
    }

    // Kept by reference, so the settings must outlive the check.
    const SubPlanSettings& m_settings;
    std::vector<const Unit*> m_samples;  // a target of each type
};

bool MayMoveToTarget(const Unit& unit) {
    // A unit already under way by a goto or follow order isn't offered for moving.
    return unit.Type->MoveToTargetInWarPlan && IsMobile(*unit.Type) && !HasOrderOfKind(unit, otGoto) &&
           !HasOrderOfKind(unit, otFollow);
}

bool CouldStrikeWithOtherWeapons(const PlayerAISubPlan& subPlan) {
    // Only the settings part of the sub-plan is copied, so the trial with free choice of weapons
    // leaves the sub-plan itself as it is.
    SubPlanSettings settings = subPlan;
    settings.SelectBestConfig = true;
    const ArmsCheck check(settings, subPlan.Target);
    auto isArmed = [&](const Unit& unit) { return check.IsArmed(unit); };
    return std::ranges::any_of(subPlan.Attacker, [&](const Unit* unit) {
        return isArmed(*unit) || !BuildLaunchWaves(*unit, isArmed).empty();
    });
}

std::shared_ptr<StrikeComputation> TakeSnapshots(const PlayerAISubPlan& subPlan) {
    auto computation = std::make_shared<StrikeComputation>();
    computation->settings = subPlan;
    computation->targets = subPlan.Target;
    const ArmsCheck check(subPlan, subPlan.Target);
    auto isArmed = [&](const Unit& guest) { return check.IsArmed(guest); };
    // An armed unit takes its launch waves along in its own handle. An unarmed one is kept only as
    // a carrier, when some guest can launch; one with neither is left out.
    for (Unit* unit : subPlan.Attacker) {
        WaveHandle handle{unit, unit->Missiles, BuildLaunchWaves(*unit, isArmed), MayMoveToTarget(*unit)};
        if (isArmed(*unit))
            computation->ArmedSnapshots.push_back(std::move(handle));
        else if (!handle.waves.empty())
            computation->CarrierSnapshots.push_back(std::move(handle));
    }
    if (computation->ArmedSnapshots.empty() && computation->CarrierSnapshots.empty())
        computation->otherWeaponsWouldDo = !subPlan.SelectBestConfig && CouldStrikeWithOtherWeapons(subPlan);
    return computation;
}

}  // namespace

void PlayerAISubPlan::Prepare() {
    // The current targets must be up to date before GatherTargets marks them, and the attackers
    // must be settled before other planning is called off and JoinWarPlan gives each of them a
    // fresh state.
    RefreshCurrentTargets(*this);
    GatherAttackers(*this);
    const bool sparesBesieged = GatherTargets(*this);
    CallOffOtherPlanning(*this);
    for (Unit* unit : Attacker) JoinWarPlan(*unit, *this);
    // Only a strike gets a Computation here, and DispatchPlanning goes by its presence.
    if (PlanType == StrikePlan) {
        Computation = TakeSnapshots(*this);
        Computation->sparesBesieged = sparesBesieged;
    }
    ComputeState = Requested;
}

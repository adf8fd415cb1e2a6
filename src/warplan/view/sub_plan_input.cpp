// What clicks change in a plan's sub-plans.
#include <utility>

#include "core/usage_counters.h"
#include "menus/tutorial/tutorial.h"
#include "rules/units/unit_type.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"

using namespace hudkit;

namespace {

void SetPickMode(SubPlanPanelState& state, SubPlanPanelState::PickMode mode) {
    state.pickMode = mode;
    state.placing.reset();
    state.regionList.hovered = state.areaList.hovered = state.groupList.hovered = false;
}

void OpenEditor(SubPlanPanelState& state, PlanSide side) {
    SetPickMode(state, SubPlanPanelState::NoPicking);
    state.editor = side;
    state.regionList = state.areaList = state.groupList = {};
}

bool PressButton(SubPlanPanelState& state) {
    const PlanButton button = state.hover.button;
    if (button == EditAttackersButton || button == EditTargetsButton) {
        const bool attackers = button == EditAttackersButton;
        if (state.hover.row) state.selected = state.hover.row;
        if (state.selected) OpenEditor(state, attackers ? PlanSide::Attackers : PlanSide::Targets);
        RaiseTutorialEvent(attackers ? "EDIT ATTACKERS" : "EDIT TARGETS");
    } else if (button == PickRegionsButton || button == PickAreasButton) {
        SetPickMode(state, button == PickRegionsButton ? SubPlanPanelState::PickRegions : SubPlanPanelState::PickAreas);
    } else {
        return false;
    }
    return true;
}

void SwitchPlanType(PlayerAISubPlan& subPlan) {
    subPlan.ResetRun();  // its units have been chosen for the other kind of work
    subPlan.PlanType = subPlan.PlanType == StrikePlan ? OccupationPlan : StrikePlan;
    if (subPlan.PlanType == OccupationPlan) RaiseTutorialEvent("SP INVASION");
    subPlan.ApplyPlanType(false);
}

bool ClickList(StrategicPlan& plan) {
    SubPlanPanelState& state = GetPanelState(plan);
    const PlanPanelHover& hover = state.hover;
    if (hover.deleteIcon) {
        if (hover.row == state.selected) SelectSubPlan(state, nullptr);
        std::erase_if(plan.SubPlans, [&](const auto& subPlan) { return subPlan.get() == hover.row; });
    } else if (hover.addButton) {
        PlayerAISubPlan& added = *plan.SubPlans.emplace_back(std::make_unique<PlayerAISubPlan>());
        SelectSubPlan(state, &added);
        RaiseTutorialEvent("PLAN ELEMENT ADDED");
    } else if (hover.planType) {
        SwitchPlanType(*hover.row);
    } else if (hover.row && hover.row != state.selected) {
        SelectSubPlan(state, hover.row);
    } else {
        return false;
    }
    return true;
}

void ChooseUnitType(SubPlanSettings& subPlan, const PlanPanelHover& hover, bool rightButton) {
    const bool target = hover.side == PlanSide::Targets;
    GetCollection(subPlan, hover.side).ToggleUnitType(hover.unitType, target && !rightButton);
    RaiseTutorialEventText(target ? "SP_TARGET" : "SP_ATTACKER", hover.unitType->Name, hover.unitType->Id);
    Play(SwitchSound);
}

bool ClickEditor(SubPlanPanelState& state) {
    const PlanPanelHover& hover = state.hover;
    if (state.editor == PlanSide::Neither || hover.row) return false;
    PlayerAIGroupCollection& collection = GetCollection(*state.selected, state.editor);
    if (hover.unitType) {
        ChooseUnitType(*state.selected, hover, false);
    } else if (hover.region) {
        collection.ToggleRegion(*hover.region);
        const Region* region = GetRegionByIndex(*hover.region);
        if (state.editor == PlanSide::Targets)
            RaiseTutorialEventText("TARGET REGION", region ? region->Name : "", *hover.region);
    } else if (hover.group >= 0) {
        collection.ToggleSelectionGroup(hover.group);
    } else if (hover.area) {
        collection.RemoveArea(hover.area);
    } else {
        return false;
    }
    return true;
}

// What the player sees ticked is what is struck, also when an ally that isn't listed leaves him.
void ChoosePlayers(SubPlanSettings& subPlan, int hovered) {
    const bool ticksEnemies = std::exchange(subPlan.IncludeEnemies, false);
    if (hovered == PlayerChooser::Enemies) {
        subPlan.EnemyBitscale = {};
        subPlan.IncludeEnemies = !ticksEnemies;
        return;
    }
    if (ticksEnemies) subPlan.EnemyBitscale |= GetEnemyMask(LocalPlayer);
    if (subPlan.ExcludeAllies) subPlan.EnemyBitscale -= GetAllyMask(LocalPlayer);
    MakeTargetPlayerChooser(subPlan).Apply(hovered, subPlan.EnemyBitscale);
}

bool ClickOption(SubPlanSettings& subPlan, const PlanPanelHover& hover) {
    if (hover.checkBox) {
        subPlan.*hover.checkBox ^= true;
        if (hover.checkBox == &SubPlanSettings::SimultaneousDestruction)
            subPlan.InternalSync |= subPlan.SimultaneousDestruction;  // it needs that
    } else if (hover.player == PlayerChooser::ShowAllies) {
        subPlan.ExcludeAllies ^= true;
    } else if (hover.player != PlayerChooser::Nothing) {
        ChoosePlayers(subPlan, hover.player);
    } else {
        return false;
    }
    Play(SwitchSound);
    return true;
}

// From the summary in the list, and circles from the map too.
bool RemoveHovered(SubPlanSettings& subPlan, const PlanPanelHover& hover) {
    if (hover.area && (hover.row || hover.preview)) {
        CountUsage(UsageCounter::RightClickRemovePoint);
        subPlan.Attackers.RemoveArea(hover.area);
        subPlan.Targets.RemoveArea(hover.area);
    } else if (hover.row && hover.region) {
        CountUsage(UsageCounter::RightClickRemoveRegion);
        GetCollection(subPlan, hover.side).ToggleRegion(*hover.region);
    } else if (hover.row && hover.unitType) {
        CountUsage(UsageCounter::RightClickRemoveUT);
        GetCollection(subPlan, hover.side).ToggleUnitType(hover.unitType, false);
        Play(SwitchSound);
    } else {
        return false;
    }
    return true;
}

bool Click(StrategicPlan& plan, bool rightButton) {
    SubPlanPanelState& state = GetPanelState(plan);
    if (!plan.DetailedView && state.hover.unitType) {
        ChooseUnitType(*state.selected, state.hover, rightButton);
        return true;
    }
    if (rightButton) return state.selected && RemoveHovered(*state.selected, state.hover);
    if (state.placing) {
        GetCollection(*state.selected, state.editor).Areas.push_back(*std::exchange(state.placing, {}));
        return true;
    }
    return PressButton(state) || ClickList(plan) || ClickEditor(state) ||
           (state.selected && ClickOption(*state.selected, state.hover));
}

}  // namespace

bool HandleSubPlanPanelClick(StrategicPlan& plan, bool rightButton) {
    if (!Click(plan, rightButton)) return false;
    plan.ReplanCountdown = 0;  // the maps show at once what has changed
    return true;
}

void SelectSubPlan(SubPlanPanelState& state, PlayerAISubPlan* subPlan) {
    if (std::exchange(state.selected, subPlan) != subPlan) OpenEditor(state, PlanSide::Neither);
}

bool StepBackSubPlanPanel(SubPlanPanelState& state) {
    if (state.editor == PlanSide::Neither) return false;
    if (state.pickMode != SubPlanPanelState::NoPicking)
        SetPickMode(state, SubPlanPanelState::NoPicking);
    else
        OpenEditor(state, PlanSide::Neither);
    return true;
}

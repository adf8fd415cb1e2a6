#pragma once

#include <string>
#include <vector>

#include "warplan/view/plan_editing.h"

struct InputRecord;
struct StrategicPlan;
struct UnitType;

// The war planner's part of the HUD: the strip of round buttons, and the editor of the open plan.

float DrawPlanStrip(float x, float radius);  // gives how far it gave way upwards
float DrawPlanMenu();                        // of the hovered plan, over whatever else stands there; gives its top
void ForgetPlanHover();                      // in the frames in which neither strip nor editor is drawn
bool IsPlanStripHovered();                   // one of its buttons, or the editor
void DrawOpenPlan();
void NoteMouseOverOpenPlan();  // before what lies under it is drawn
bool IsMouseOverOpenPlan();
// Why it does nothing now, and what to know before it is started.
std::string DescribePlan(const StrategicPlan& plan);

// Each tells whether the planner used the event; they are asked while a plan is open or the strip is hovered.
bool HandlePlanStripInput(bool press, bool click, bool rightClick);
bool HandleOpenPlanKey(const InputRecord& event);
bool ForwardWheelToOpenPlan(float delta);

// A plan that uses units of some type.
struct PlanBadge {
    int slot = 0;  // its bit in Unit::ExcludedFromStrikePlan
    int icon = 0;  // from Planner_Icon_Nuclear on
    std::string name;
};
std::vector<PlanBadge> ListPlansUsingType(const UnitType& type);  // in any of its forms; the last slot first
void ApplyPlanExclusions();                                       // a unit was left out of one, or taken back

void ShowPlanFileDialog(bool save);  // for the open plan

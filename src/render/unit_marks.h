#pragma once

#include "core/color.h"
#include "render/unit_view.h"
#include "rules/visit_stamps.h"

class PicturePairs;

// The small marks on a unit's rectangle.

// The plan that the war planner shows, with the unit types that take part in it.
struct ShownPlan {
    ShownPlan();
    bool Uses(const Unit& unit) const { return slot >= 0 && types->IsUnitTypeMarked(unit.Type); }

    HeldVisitStamps types;
    int slot;  // -1 for none
};

// They pulse around the unit whose panel is shown, and are dim around the others.
void DrawSelectionBrackets(const Box& box, bool secondary);
// What makes a unit readable on any ground.
void AddMarkerDisc(PicturePairs& discs, const Unit& unit, float strength, const Color& color);
// Its state, what it waits for or lacks, and what it carries. Null for no plan.
void DrawLabelMarks(const Unit& unit, const Box& box, const ShownPlan* plan);

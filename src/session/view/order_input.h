#pragma once

#include <list>
#include <optional>
#include <string>

#include "state/units/order.h"
#include "state/units/route.h"

struct HudPanelToggles;
struct Unit;

// What the mouse means for the selected units. Main thread, while it may touch the worlds.

std::optional<GlobePoint> GetMapPointAtMouse();

// What a click orders.
struct OrderPreview {
    Unit* unit = nullptr;
    OrderList orders;  // never empty
    Route route;
    float attackTime = 0;     // until one that attacks alone strikes
    bool simpleMove = false;  // of one among several, which spread out around the point
    std::string refusal;      // why the click won't order it; its way shows all the same
};
bool IsStrike(const OrderPreview& preview);        // by what is launched
bool CannotReturn(const OrderPreview& preview);    // for lack of fuel
bool TurnsBackOnTheWay(const OrderPreview& move);  // likewise
std::list<OrderPreview>& GetOrderPreviews();       // of a left click, the leading unit's first
std::string ExplainNoPreview();                    // why a left click orders nothing; empty when it does, or isn't to
void BuildOrderPreview();
void ClearOrderPreview();
void ForgetUnitInPreviews(const Unit& unit);
void DrawOrderPreviewRoute(const Unit& unit);

void OrderByLeftClick();  // what is previewed
void OrderByRightClick();

// The command that sets down something that the unit carries, 0 without one. `deeper`: a guest's guest.
int ChooseHostedSlotForOrder(const Unit& unit, bool& deeper);

int GetArmedCommand(const HudPanelToggles& toggles);  // of the buttons under the panel of the unit; -1 for none
inline bool IsAnyHudToolOpen(const HudPanelToggles& toggles) { return GetArmedCommand(toggles) >= 0; }

void ClearUnitSelection();
extern bool ArrivalIsSelected;  // a unit that nobody chose: the selection went to it as it came

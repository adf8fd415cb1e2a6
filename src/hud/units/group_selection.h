#pragma once

struct Unit;
struct UnitGroup;

// What the player selects on the map, one by one and by the groups that he has made.

void Select(Unit& unit, bool refill);
void SelectMembers(const UnitGroup& group);
bool SelectAllUnits();
int AssignSelectionGroup(int number);   // of the selected units; -1: the lowest free number. Gives the number
bool SelectSelectionGroup(int number);  // twice in a moment: the map goes there

float DrawSelectionGroupList(float left, float bottomOffset);  // from the HUD's lower edge; gives the list's top

#pragma once

struct Unit;

bool RemoveDeadUnits();           // true when one of them belonged to a group
bool SweepUnreferencedObjects();  // true when the sweep was due
void AddUnitToWorldList(Unit& unit);
// The object that stands for an arriving unit from now on: itself, or the stand-in that others refer to.
Unit* ResolveDummyUnit(Unit* unit);
void ChangeOwner(Unit& unit, int owner, Unit* host);
void Deselect(Unit& unit);
void ReleaseLastAttackedAndBlockers(Unit& unit);

#pragma once

#include <vector>

struct Unit;
struct UnitGroup;

// A unit refers to others and is referred to, so it leaves the game in steps: out of the world's lists, then, once
// nobody names it any more, out of memory.
struct LostMember {
    Unit* unit = nullptr;
    UnitGroup* group = nullptr;  // which it belonged to
};
std::vector<LostMember> RemoveDeadUnits();
void SweepUnreferencedObjects();  // of the reference world, once in 60 ticks

// The object that stands for an arriving unit from now on: itself, or the stand-in that others refer to.
Unit* ResolveDummyUnit(Unit* unit);
void ChangeOwner(Unit& unit, int owner, Unit* host);
void Deselect(Unit& unit);

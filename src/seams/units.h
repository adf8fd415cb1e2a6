#pragma once

// "units" answers. A map makes the objects that stand for its cities, and messages bring units that may never enter a
// world: who drops one of them frees it here.

struct City;
struct Unit;

// The object that stands for a city in one of the worlds, so that it can be targeted, seen and taken.
Unit* NewCityUnit(City& city, bool headWorld);
// With the guests that it carries. Null is allowed.
void FreeUnit(Unit* unit);

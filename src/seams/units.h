#pragma once

// "units" answers. A map makes the objects that stand for its cities, and messages bring units that may never enter a
// world: who drops one of them frees it here.

#include "core/memory/by_world.h"

struct City;
struct Unit;

// The object that stands for a city in one of the worlds, so that it can be targeted, seen and taken.
Unit* NewCityUnit(City& city, WorldHalf half);
// With the guests that it carries. Null is allowed.
void FreeUnit(Unit* unit);

#pragma once

struct City;
struct Unit;

// The object that stands for a city in one of the worlds, so that it can be targeted, seen and occupied.
Unit* NewCityUnit(City& city, bool headWorld);

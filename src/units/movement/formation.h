#pragma once

#include <vector>

struct Unit;
struct UnitGroup;

// The groups of all players, as follow orders make them in each tick. Who comes by all units may ask them on the way,
// and tells of each on the map whether it does; nobody has without a list.
void KeepUnitGroups(const std::vector<char>& followers);
bool FollowsOrCarriesFollowers(const Unit& unit);

// The places of a group around its leader. They follow the leader; who takes which is decided anew when the group
// changes, and now and then.
void UpdateFormation(UnitGroup& group);
void MeasureFormation(UnitGroup& group);  // speed, radius and counts

// Starts a group with the new units, around the existing one if there is one.
void FormUnitGroup(Unit* existing, Unit& leader, const std::vector<Unit*>& units, bool respectBorders);

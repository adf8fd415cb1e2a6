#pragma once

struct UnitGroup;

// The places of a group around its leader. They follow the leader; who takes which is decided anew when the group
// changes, and now and then.
void UpdateFormation(UnitGroup& group);
void MeasureFormation(UnitGroup& group);  // speed, radius and counts

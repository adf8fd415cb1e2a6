#pragma once

#include <string_view>
#include <vector>

struct BorderSet;
struct LabelPathPoint;

// Names along curved lines through the middle of their territory. Label coordinates are x as on the map and half the
// map's y, so that lengths agree.

// Lays a name into each piece of a territory that has room for it; set.LabelLayouts has the letters then, in map
// coordinates. Without edges or name there are none. Main thread.
void LayoutRegionLabel(BorderSet& set, std::string_view name);

// The lines: one for each piece of territory, from one end to the other, with the distance to its outline.
std::vector<std::vector<LabelPathPoint>> FindLabelPaths(const BorderSet& set);

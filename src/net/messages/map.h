#pragma once

#include <utility>
#include <vector>

// Regions change hands: announced to all, built by each process, shown by all at one tick.
void SendRegionOwnerChange(int region, int owner);
void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool alsoOriginal);
void SendOwnershipMapReady();
void SendMapRebuild();

#pragma once

#include <cstdint>
#include <utility>
#include <vector>

// Regions that change hands: every process builds the new map of owners in the background, all switch to it at one
// tick.

void QueueRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool replaceAll,
                             bool alsoOriginal);

void StepOwnershipMapJobs();  // simulation thread, after a batch
// Where the game is decided: which processes have built it.
void AddOwnershipAck(uint64_t steamId);
void RemoveOwnershipAck(uint64_t steamId);

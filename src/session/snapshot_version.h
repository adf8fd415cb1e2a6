#pragma once

#include <bitset>

// Fields that the snapshot being read does not have yet, because an older version of the game wrote it. All clear
// outside a load.
enum SnapshotField {
    SnapshotLastingMinHealth = 11,   // of explosion effects
    SnapshotWideRegionIndexes = 22,  // 16 bits instead of 8
};
extern std::bitset<32> AbsentSnapshotFields;

void SetSnapshotVersionFlags(int version);
void ClearSnapshotVersionFlags();

#include "core/unbuilt.h"

#include "nav/occupation_areas.h"
#include "nav/ownership_jobs.h"
#include "net/map_messages.h"

bool HasOccupationAreas(int) {
    UNBUILT();
    return false;
}
void DrawOccupationAreas(const MapStruct&, int) { UNBUILT(); }

void StepOwnershipMapJobs() { UNBUILT(); }
void AddOwnershipAck(uint64_t) { UNBUILT(); }
void RemoveOwnershipAck(uint64_t) { UNBUILT(); }
void QueueRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool, bool alsoOriginal) {
    UNBUILT();
    SendRegionOwnerChanges(regionsAndOwners, alsoOriginal);
}

#include "core/unbuilt.h"

#include "nav/occupation_areas.h"

bool HasOccupationAreas(int) {
    UNBUILT();
    return false;
}
void DrawOccupationAreas(const MapStruct&, int) { UNBUILT(); }

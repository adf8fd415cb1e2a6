// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "world/region.h"

float GetWorldPopulationRatio() {
    UNBUILT();
    return 1;
}

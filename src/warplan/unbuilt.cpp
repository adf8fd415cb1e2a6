#include "core/unbuilt.h"

#include "warplan/automatic_actions.h"

bool PlayerHasAutoProductionUnit(int) {
    UNBUILT();
    return false;
}
bool PlayerHasAutoRefillUnit(int) {
    UNBUILT();
    return false;
}

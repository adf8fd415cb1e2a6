#include "core/unbuilt.h"

#include "players/economy.h"

float EstimateCityStrikeValueForPlayer(const City&, int, MissileType*, int) {
    UNBUILT();
    return 0;
}

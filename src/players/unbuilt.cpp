/*
 * Neither estimate calculates anything: the first yields 0, the second hands back its cap.
 */
#include "core/unbuilt.h"

#include "players/economy.h"

float EstimateCityStrikeValueForPlayer(const City&, int, MissileType*, int) {
    UNBUILT();
    return 0;
}
float EstimateCityStrikeDamage(int, const City&, const MissileType*, const Unit*, int, int cap) {
    UNBUILT();
    return float(cap);
}

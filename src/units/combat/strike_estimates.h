#pragma once

struct City;
struct MissileType;
struct Unit;

// What a strike would do to the city's people, of whom it reaches `cap`, and to the player's score. Without a missile:
// `cap`, or all people. -1 warheads: as many as the launcher, or the player, puts on the missile.
int EstimateCityPopulationLoss(const City& city, const MissileType* missile, const Unit& launcher, int cap);
float EstimateCityStrikeDamage(int player, const City& city, const MissileType* missile, const Unit* launcher,
                               int warheads, int cap);
float EstimateCityStrikeValueForPlayer(const City& city, int player, const MissileType* missile, int warheads);

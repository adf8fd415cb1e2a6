#pragma once

struct MissileType;
struct Unit;

// What a player's strategy learns from the war. Players without one learn nothing.
void RegisterNuclearAttacker(int player, int attacker, bool postEvent, int region);
void RecordDefenceKill(int player, const Unit& killer, const Unit& lost);
void RecordSightedDefence(int player, const Unit& unit);

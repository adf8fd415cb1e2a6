#pragma once

#include <cstdint>

struct GlobePoint;
struct MissileType;
struct Unit;

// What players make of strikes against them.

// A strike of `attacker` at the place in the player's land, on its way or done. `target`: whom it is aimed at, or null.
void AnswerNuclearStrike(int player, int attacker, const GlobePoint& place, const Unit* target);
// An ally who attacks: everybody turns on him.
void PunishTreason(int attacker, int victim);
bool IsHostileStrikePossible(int player, int attacker);  // neither permanent allies nor kept from attacking
// A blast of that kind has hit the player's land. By itself it begins no war.
void NoteBlastOnLand(int player, int attacker, const GlobePoint& place, const Unit* target);

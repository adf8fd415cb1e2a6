#pragma once

#include <cstdint>

struct MissileType;
struct Unit;
struct UnitGroup;
struct UnitOrder;

// What units do by themselves.
void RunAutomaticReactions(Unit& unit);
bool RetargetMissile(Unit& missile, UnitOrder& flight);  // true with a new target
void WithdrawFromTerritory(Unit& unit, uint32_t players);

// Who attacks whom.
void RegisterAttacks(Unit& unit, bool propagate, UnitGroup* group, Unit* source, int slot, int64_t stamp);
void RegisterAttacker(Unit& target, Unit& attacker, Unit* source);
void NoteAttacker(Unit& unit, Unit& attacker, Unit* source);
void SpreadAttackNotice(Unit& attacker, Unit& target, MissileType* weapon);

// Sends what the unit's step changed, as its NotifyFlags say.
void FlushNotifications(Unit& unit);

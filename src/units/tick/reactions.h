#pragma once

#include <cstdint>

#include "core/memory/player_set.h"

class UnitWalk;
struct Unit;
struct UnitOrder;

// Bits of Unit::KillFlags: an end that its owner has ordered, and reactions that are due.
enum KillFlag : uint8_t {
    EndsByOrder = 1,
    ReadyForAttack = 2,
    CoolDown = 4,
    Evacuate = 8,
    Disbands = 16,
    LeavesGivenLand = 32,  // which its owner has just ceded
    SeeksWayRound = 64,
    ChangesHands = 128,  // and lives on as another's
};

// What units do by themselves.
void RunAutomaticReactions(Unit& unit);
// Whether no reaction is due to a unit without orders but its patrols.
bool LeavesAllAsItIs(const Unit& unit);
void LaunchPatrolsAtTimes(Unit& unit);
void ChooseHome(Unit& aircraft);                         // where it finds a place to land
bool RetargetMissile(Unit& missile, UnitOrder& flight);  // true with a new target
void WithdrawFromTerritory(Unit& unit, PlayerSet players);
void LookForWayRound(Unit& unit, int landlord);  // with its next step, when its way leads over land that closes

// Who attacks whom. The source notes even an attacker that its owner doesn't know of.
void RegisterAttacks(Unit& unit, const UnitWalk& registered);  // marks those whose attacks it has dealt with
void RegisterAttacker(Unit& target, Unit& attacker, Unit* source);
void NoteAttacker(Unit& unit, Unit& attacker, Unit* source);
void SpreadAttackNotice(Unit& attacker, Unit& target, Unit* source);

// Sends what the unit's step changed, as its NotifyFlags say.
void FlushNotifications(Unit& unit);

#pragma once

#include <vector>

struct Unit;
struct UnitGroup;
struct UnitOrder;

void RebuildUnitGroups(int player);  // from follow orders; -1 for all players
void FormGroupFromFollowOrder(Unit& unit);
void AttackWithGroup(Unit& unit, Unit& target, const UnitOrder& order, bool request);
void LeaveGroup(Unit& unit);
void BreakFollowCycle(Unit& followed, Unit& follower, bool request);

bool AreFollowersAboard(const Unit& host);

bool AllSelected(const UnitGroup& group);
std::vector<Unit*> ListOperationalMembers(const UnitGroup& group);  // newest first, then the leader
void RegisterAttacker(UnitGroup& group, Unit& attacker, Unit* source);

#pragma once

#include <cstdint>
#include <vector>

struct Unit;
struct UnitOrder;

struct UnitGroupMember {
    Unit* unit = nullptr;
    int32_t mark = 0;  // -1: keeps its place during placement
};

// Units that follow a leader in formation.
struct UnitGroup {
    Unit* escorted = nullptr;  // a unit of another player that the group follows
    Unit* leader = nullptr;
    std::vector<UnitGroupMember> members;
    float speed = 0;
    float formationRadius = 0;  // great-circle angle
    int32_t groundCount = 0;    // members that are not airborne
    int32_t airCount = 0;
};

void RebuildUnitGroups(int player);  // from follow orders; -1 for all players
void FormGroupFromFollowOrder(Unit& unit);
// Starts a group with the new units, around the existing one if there is one.
void FormUnitGroup(Unit* existing, Unit& leader, const std::vector<Unit*>& units, bool respectBorders);
void AttackWithGroup(Unit& unit, Unit& target, const UnitOrder& order, bool request);
void LeaveGroup(Unit& unit);
void BreakFollowCycle(Unit& followed, Unit& follower, bool request);

bool AreFollowersAboard(const Unit& host);

bool AllSelected(const UnitGroup& group);
std::vector<Unit*> ListOperationalMembers(const UnitGroup& group);  // newest first, then the leader
void RegisterAttacker(UnitGroup& group, Unit& attacker, Unit* source);

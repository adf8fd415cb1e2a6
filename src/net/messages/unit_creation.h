#pragma once

#include <vector>

struct Unit;

// New units. In the head world the unit itself enters; elsewhere a copy of it comes back with the message.
// A counted request is one of those in flight of the player.
void RequestCreate(Unit& unit, Unit* host, bool counted);
void RequestCreateGroup(Unit& leader, const std::vector<Unit*>& companions);
void RequestDeploy(Unit& unit);  // puts one that was taken apart back on the map

void SendCreateUnit(Unit& unit, Unit* host, bool counted, bool request);
void SendCreateUnitGroup(Unit& leader, const std::vector<Unit*>& companions, bool request);
void SendUnitDeploy(Unit& unit, bool request);

// Came with messages since somebody last looked; whoever asked for a unit takes it from here.
extern std::vector<Unit*> RecentlyCreatedUnits;
// The leader of the last group that entered the head world.
extern Unit* LastCreatedGroupLeader;

#pragma once

#include <cstddef>
#include <vector>

#include "state/world_state.h"

struct GlobePoint;
struct StepOutlook;
struct Unit;

// In the order in which units are drawn. Does nothing for a unit that is there.
void AddUnitToWorldList(Unit& unit);
// The place is the one in ListUnitsOnMap. Gives the node behind.
UnitList::iterator TakeUnitFromWorldList(UnitList::iterator node, size_t place);
// Whether the player has anything on the map so near the point.
bool HasUnitsNear(int player, const GlobePoint& point, float km);
void ForgetNeighbours();  // when a unit is put elsewhere
// Those of the calling thread's world in the order of its list. It follows who comes and goes.
const std::vector<Unit*>& ListUnitsOnMap();
const std::vector<Unit*>& ListHostsOnMap();    // of them those whose type can have guests
const std::vector<Unit*>& ListServersOnMap();  // and those whose type may resupply or repair others
// Who may have others near than friends, as the last contacts told. Whoever came later is among them.
std::vector<Unit*> ListUnitsNearStrangers();
void NoteWhoIsAmongFriends(const std::vector<StepOutlook>& outlooks);  // of all on the map, in the order of the list
void ForgetOwnedUnits();  // before a unit is freed, and when one has another type
// False once the world's lists are known to hold nobody twice: then only a whole new list can.
bool MayHoldDoubles();
void NoteWithoutDoubles();

// A war of so many is worth preparations.
inline size_t ManyUnits = 500;
bool HasManyUnits();  // the calling thread's world

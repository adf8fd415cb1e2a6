#pragma once

#include <cstddef>
#include <vector>

struct GlobePoint;
struct StepOutlook;
struct Unit;
struct UnitGroup;

// A unit refers to others and is referred to, so it leaves the game in steps: out of the world's lists, then, once
// nobody names it any more, out of memory.
struct LostMember {
    Unit* unit = nullptr;
    UnitGroup* group = nullptr;  // which it belonged to
};
std::vector<LostMember> RemoveDeadUnits();
void SweepUnreferencedObjects();  // of the reference world, once in 60 ticks

// In the order in which units are drawn. Does nothing for a unit that is there.
void AddUnitToWorldList(Unit& unit);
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
// The object that stands for an arriving unit from now on: itself, or the stand-in that others refer to.
Unit* ResolveDummyUnit(Unit* unit);
void ChangeOwner(Unit& unit, int owner, Unit* host);
void Deselect(Unit& unit);

// A war of so many is worth preparations.
inline size_t ManyUnits = 500;
bool HasManyUnits();  // the calling thread's world

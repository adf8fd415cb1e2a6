#pragma once

#include <cstdint>

#include "state/missile_list.h"

class BitStream;
struct MissileType;
struct Unit;
struct UnitType;

// Same type, launch count, launch time and launch point.
bool EntriesMatch(const MissileLoadEntry& a, const MissileLoadEntry& b);

// Adds to the first entry of the type, or appends one. The result is valid until the list changes.
MissileLoadEntry* AddMissilesToList(MissileList& list, MissileType* type, int32_t count);
void AddMissileListCounts(MissileList& list, const MissileList& counts);
// From the first entry of the type, which goes when nothing is left of it. Gives how many there were to take.
int32_t RemoveMissilesFromList(MissileList& list, const MissileType* type, int32_t count);
// Types and counts alone.
MissileList CopyTypeCountListToMissileList(const MissileList& list);

// What `a` has more than `b`, and the other way round.
void DiffMissileLists(const MissileList& a, const MissileList& b, MissileList& added, MissileList& removed);
bool MissileListCovers(const MissileList& a, const MissileList& b);
bool MissileListsEqual(const MissileList& a, const MissileList& b);

// Keeps a weapon list in order of falling usable range.
void InsertWeaponEntryByRange(MissileList& list, const MissileLoadEntry& entry);

// Launch count and interval as modifiers change them; launcher and target may be null.
int32_t GetLaunchCount(const MissileLoadEntry& entry, const Unit* launcher, const Unit* target);
int32_t GetLaunchCountForTypes(const MissileLoadEntry& entry, const UnitType* type, int player,
                               const UnitType* targetType, int targetPlayer);
float GetLaunchTime(const MissileLoadEntry& entry, const Unit* launcher, const Unit* target);
float GetLaunchTimeForTypes(const MissileLoadEntry& entry, const UnitType* type, int player, const UnitType* targetType,
                            int targetPlayer);

void Write(const MissileLoadEntry& entry, BitStream& stream);

#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "state/missile_list.h"

struct HostedEntry;
struct MissileType;
struct Unit;
struct UnitType;
struct WeaponConfig;

// What a unit carries: guests, weapons and stores.
struct HostedTypeCount {
    UnitType* type = nullptr;
    int32_t count = 0;
    int32_t capacity = 0;
};
// Who is to fly from the host must have been researched; cargo may come from others.
bool IsOfUseAboard(const Unit& host, const UnitType& guest);
std::vector<HostedTypeCount> ListHostedUnitTypes(const Unit& unit, size_t max, bool excludeLaunching, bool onlyPresent);
std::vector<HostedTypeCount> ListHostingSlots(const Unit& unit, size_t max);
std::vector<HostedTypeCount> CollectReportedHostedTypes(const Unit& unit, size_t max);
std::vector<Unit*> GroupHostedForDisplay(const Unit& unit);
std::vector<Unit*> GroupHostedOfType(const Unit& unit, const UnitType& type);
bool IsSlotBusy(const Unit& host, int slot);  // with as many launches as it allows at once
std::vector<Unit*> ListLaunchableHosted(const Unit& unit);

Unit* GetPreferredHosted(const Unit& unit);
void SetPreferredHosted(Unit& host, const Unit& guest);  // launches before others of its type
Unit* FindHostedUnitOfType(const Unit& unit, const UnitType& type, bool skipLaunchSubjects);

int32_t GetFreeHangarSpace(const Unit& unit);
bool HasFreeHangarSpace(const Unit& unit);
int32_t GetMissileCapacity(const Unit& unit, const MissileType& missile);
MissileType* FindHostedConfigMissile(const Unit& unit);
void ListMissingLoadedMissiles(const Unit& unit, const WeaponConfig* config, MissileList& missing, bool onlyBuildable);
void ListMissingStoredMissiles(const Unit& unit, MissileList& missing, bool onlyBuildable);
bool IsFullyLoaded(const Unit& unit, bool costlyOnly);
void CollectMissingCostlyMissiles(const Unit& unit, MissileList& missing);  // with guests
void CollectMissingStock(const Unit& unit, MissileList& missing);
int32_t CountCarriedWarheads(const Unit& unit);
bool HasStorageRoom(const Unit& unit);
bool NeedsResupply(const Unit& unit);

bool IsPendingHostedLaunch(const Unit& unit);

#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "rules/construction_item.h"

struct City;
struct MissileType;
struct Technology;
struct Unit;
struct UnitType;
struct WeaponConfig;

// Messages that change the game for everybody. As a request a change goes to whoever decides; without, the head world
// tells all that it has happened.

// A connection to other players exists.
bool IsNetworkGame();
void ProcessNetworkFrame();   // once in each frame of every screen
void PumpNetworkCallbacks();  // while something long is shown or loaded

void SendConstructionQueue(int player, const ConstructionQueue& items, bool answer, bool request);
// One of the two types; a count below 0 takes away.
void SendReserveChange(int player, UnitType* unitType, MissileType* missileType, int count, bool request);
void SendTakeReserveUnit(int player, UnitType* type, bool taken, bool request);
void SendResearchUpdate(int player, const std::vector<Technology*>& technologies, bool request);
// With a source, else -1, the receiver learns what that player knows of the target.
void SendIntelligenceUpdate(int receiver, int target, int kind, UnitType* type, Technology* technology, int source,
                            bool request);
void RequestUnitWeaponConfig(Unit& unit, UnitType* hostedType, WeaponConfig* config);
void SendUnitVisibility(Unit& unit, int player);

// Entries of the event log; the code is the number of the text.
void SendEventNotify(int player, int code, float x, float y, Unit* unit, Unit* unit2, int value);
void SendEventNotifyType(int player, int code, UnitType* unitType, MissileType* missileType, bool noAutoPause,
                         int value);
void SendEventNotifyCity(int player, int code, City* city, int value);
void SendEventNotifyTech(int player, int code, Technology* technology, int value);

void SendRegionOwnerChange(int region, int owner);
void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool alsoOriginal);
void SendOwnershipMapReady();
void SendMapRebuild();
void RequestForceWithdraw(int player, int other);

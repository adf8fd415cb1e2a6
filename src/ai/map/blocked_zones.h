#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

class BitExchange;
class FileStruct;
class Parser;
struct AIStrategy;
struct Unit;
struct UnitType;
struct WeaponConfig;

// Where an enemy defence stands, and how dangerous it has proved.
struct BlockedZone {
    GlobePoint position;
    float radius = 0;  // radians
    Unit* unit = nullptr;
    uint32_t unitId = 0;       // names the unit while a game is being read
    UnitType* type = nullptr;  // that fires
    uint8_t unitKills = 0;
    uint8_t missileKills = 0;
    uint32_t zoneTypes = 0;  // of what it destroyed; bit n stands for number n + 1
    bool known = true;
    bool confirmed = false;  // it has destroyed something
};
using BlockedZoneList = std::vector<BlockedZone>;  // newest first

// Drops the zones of defences that are gone, and follows those in sight.
void UpdateBlockedZones(AIStrategy& strategy);
void WriteBlockedZones(const AIStrategy& strategy, FileStruct& file);
void ReadBlockedZones(AIStrategy& strategy, Parser& reader);
void ExchangeBlockedZones(AIStrategy& strategy, BitExchange& form);
void ResolveBlockedZones(AIStrategy& strategy);  // once all units are read

// A loadout, and the type that carries it.
struct WeaponChoice {
    WeaponConfig* config = nullptr;
    UnitType* type = nullptr;
};
// Without a loadout when none suits. `attackTypes` are those of a group's target rule.
WeaponChoice ChooseWeapon(const std::vector<WeaponChoice>& weapons, int player, uint8_t attackTypes,
                          const Unit& target);
constexpr int MostDefencesOnPath = 4;  // an attack through more is not made
// The kills of the enemies' defences on the way. Where they are too many, the choice may be replaced by one of the
// alternatives that strikes from farther away.
int CountDefencesOnPath(AIStrategy& strategy, const Unit& attacker, const UnitType& weaponType, const Unit& target,
                        uint8_t attackTypes, PlayerSet enemies, const std::vector<WeaponChoice>* alternatives,
                        WeaponChoice* choice);

#pragma once

struct City;
struct MissileType;
struct Technology;
struct Unit;
struct UnitType;

// Entries of the event log; the code is the number of the text.
void SendEventNotify(int player, int code, float x, float y, Unit* unit, Unit* unit2, int value);
void SendEventNotifyType(int player, int code, UnitType* unitType, MissileType* missileType, bool noAutoPause,
                         int value);
void SendEventNotifyCity(int player, int code, City* city, int value);
void SendEventNotifyTech(int player, int code, Technology* technology, int value);

// Of each ally a player hears this once.
constexpr int AllyFiresFromTerritoryEvent = 2149;

// Which events stop the game for the player, or don't interest it.
void SendEventFilter(int player, int code, bool pause, bool ignore);
void SendEventAutopause(int player, bool off);
void TellPauseChoices();  // the local player's, to a new host

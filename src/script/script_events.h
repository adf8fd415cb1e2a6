#pragma once

#include <initializer_list>
#include <string>

class Parser;
struct Explosion;
struct MissileType;
struct ScriptValue;
struct Technology;
struct Unit;

enum ScriptEventType {
    ScriptEventMission = 1,
    ScriptEventUnitDestroyed = 6,
    ScriptEventUnitLost = 7,
    ScriptEventUnitDestroyedByPlayer = 8,
    ScriptEventContact = 10,
    ScriptEventTechnologyResearched = 11,
    ScriptEventTechnologyAvailable = 12,
    ScriptEventMissileLaunch = 17,
    ScriptEventOrdersDone = 19,
    ScriptEventUnitBoarded = 20,
    ScriptEventUnitDeployed = 21,
    ScriptEventUnitLaunched = 26,
    ScriptEventBesieged = 27,
    ScriptEventSiegeEnded = 28,
    ScriptEventUnitChangedOwner = 29,
    ScriptEventRegionOccupied = 30,
    ScriptEventRegionDestroyed = 33,
    ScriptEventUnitEnteredHost = 35,
    ScriptEventWarStarted = 36,
    ScriptEventCeaseFire = 37,
    ScriptEventAllianceFormed = 38,
};

// Tells the scenario's scripts that something happened to a player, or to all with -1.
void PostScriptEvent(int player, int type, std::initializer_list<const ScriptValue*> values = {},
                     Unit* actor = nullptr);
// With a technology and a player as values.
void PostTechnologyEvent(int player, int type, Technology* technology, int otherPlayer);
// To all, with the two players between whom it happened.
void PostRelationEvent(int type, int player, int other);
void PostCasualtiesEvent(int player, Unit& cityUnit, int killed, int attacker);
// To all whose scripts run: the attacker struck the player's region.
void PostNuclearAttackEvent(int player, int attacker, int region);
void PostUnitEvent(int player, int type, Unit& unit);  // about the unit, which also acts
// With the mission's name and kind, and its outcome.
void PostMissionEvent(const std::string& mission, bool primary, bool completed, int failureType);

// What a unit shot at a target or, without one, at the missile's aim.
void PostLaunchEvent(Unit& launcher, const Unit& missile, const Unit* target);
// Who was hit, and by whom; the missile type is null when something else blew up.
void PostDamageEvent(Unit& hit, Unit& attacker, const MissileType* weapon);
// To all players that see the explosion.
void PostExplodedEvents(Unit& exploded, const MissileType* weapon, const Explosion& explosion);

void InitPropertySlotTypes();
void ResetScriptVariables();
// Lets map files write names of events and actions where numbers are expected.
void RegisterScriptKeywords(Parser& reader);

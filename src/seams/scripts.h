#pragma once

// "script" answers. Scripts wait for whatever happens in a war, and hear of it in the head world, at once and in order.

#include <array>
#include <cstdint>
#include <string>

class Parser;
struct Explosion;
struct MissileType;
struct ScriptValue;
struct Technology;
struct Unit;
struct UnitType;

// What a script can wait for. The numbers are stored and sent.
enum ScriptEventType : int32_t {
    ScriptEventNone = 0,  // a condition that is met
    ScriptEventMission,
    ScriptEventTime,
    ScriptEventTick,  // becomes a time when its clock starts
    ScriptEventAttacked,
    ScriptEventDamaged,
    ScriptEventDestroyed,
    ScriptEventDestroyedInactive,  // with its host
    ScriptEventDestroyedOf,
    ScriptEventCasualties,
    ScriptEventVisible,
    ScriptEventTechnologyResearched,
    ScriptEventTechnologyAvailable,
    ScriptEventGlobalWar,
    ScriptEventNuclearAttack,
    ScriptEventCustom,
    ScriptEventCustomBool,
    ScriptEventLaunched,
    ScriptEventExploded,
    ScriptEventOrdersDone,
    ScriptEventInactive,
    ScriptEventUnitDeployed,
    ScriptEventBuilt,
    ScriptEventUnused,
    ScriptEventBlocked,
    ScriptEventPopulation,
    ScriptEventLaunchedHosted,
    ScriptEventBesieged,
    ScriptEventDeoccupied,
    ScriptEventOccupied,
    ScriptEventRegionOccupied,
    ScriptEventRegionInvaded,
    ScriptEventRegionLiberated,
    ScriptEventRegionDestroyed,
    ScriptEventSurrendered,
    ScriptEventBoarded,
    ScriptEventWarStarted,
    ScriptEventCeaseFire,
    ScriptEventAllianceFormed,
    ScriptEventGameFinished,
    // No events: they mark the sort keys of a selection.
    ScriptSortAscending,
    ScriptSortDescending,
    ScriptEventTypeCount
};

// Any thread may tell the scenario's scripts that something happened to a player, or to all with -1. They hear of it in
// the head world's next script pass; what scripts cause themselves they mostly hear at once.
constexpr int AllScriptPlayers = -1;
void PostScriptEvent(int player, int type);
void PostScriptEvent(int player, int type, std::array<ScriptValue, 3> values, const Unit* actor = nullptr);

void PostTechnologyEvent(int player, int type, Technology* technology, int otherPlayer);
// To all, with the two players between whom it happened.
void PostRelationEvent(int type, int player, int other);
void PostPopulationEvent(int player, int percent);  // what is left of its people
void PostSurrenderEvent(int player);
// With the region's owner, the former one after a change, and who took or invaded it; -1 for nobody.
void PostRegionEvent(int player, int type, int region, int owner, int other = -1);
void PostCasualtiesEvent(int player, Unit& cityUnit, int killed, int attacker);
// To all whose scripts run: the attacker struck the player's region.
void PostNuclearAttackEvent(int player, int attacker, int region);
// With the mission's name and kind, and its outcome.
void PostMissionEvent(const std::string& mission, bool primary, bool completed, int failureType);

void PostUnitEvent(int player, int type, const Unit& unit);  // about the unit, which also acts
void PostBuiltEvent(int player, UnitType& type);             // the unit waits in the reserve
// The unit went aboard the other, was launched by it or seen by it.
void PostUnitPairEvent(int player, int type, const Unit& unit, const Unit* other);
// The unit is besieged, free again or taken by the other player.
void PostSiegeEvent(int player, int type, const Unit& unit, int other);
void PostDestroyedEvents(const Unit& unit);                  // also for all that it carried
void StampScriptUnits(int player, int slot, int64_t stamp);  // marks those that its scripts refer to

// What a unit shot at a target or, without one, at the point.
void PostLaunchEvent(Unit& launcher, const Unit& missile, const Unit* target, float mapX, float mapY);
// Who was hit, and by what that blew up.
void PostDamageEvent(const Unit& hit, const Unit& attacker, const Unit& exploded);
// To all players that see the explosion.
void PostExplodedEvents(const Unit& attacker, const MissileType* weapon, const Explosion& explosion);

// Gives the names in expressions their meaning; before the first script is read.
void InstallScriptNames();

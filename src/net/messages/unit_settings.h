#pragma once

#include <cstdint>

struct GlobePoint;
struct Unit;

void RequestPatrolEnabled(Unit& unit, uint8_t patrols);
void RequestPatrolPoints(Unit& unit, const GlobePoint* point);  // null takes them away
void RequestAutoState(Unit& unit, uint8_t flags);
void RequestStateUpdate(Unit& unit);  // the state that it has in the current world
void RequestSetName(Unit& unit);      // likewise its name

void SendPatrolEnabled(Unit& unit, uint8_t patrols, bool request);
void SendPatrolPoints(Unit& unit, const GlobePoint* point, bool request);
void SendAutoState(Unit& unit, uint8_t flags, bool request);
void SendUnitState(Unit& unit, bool request);
void SendUnitName(Unit& unit, bool request);
void SendUnitChangeType(Unit& unit);  // from the head world

#pragma once

#include <span>
#include <vector>

#include "core/memory/player_set.h"
#include "script/script_statement.h"

// Whom and what the operands of a statement name, for the player whose script runs.

// Whether a filter of players that is no expression names the other one.
bool StandsToPlayerAs(const ScriptValue& filter, int player, int other);
PlayerSet GetPlayersOf(const ExprValue& value);  // by their ids or numbers
PlayerSet ResolveFactionMask(const ScriptStatement& statement, const ScriptValue& faction);

// A filter looks at the faction's units among the candidates, and into those that it doesn't take.
std::vector<Unit*> SelectUnits(const ScriptStatement& statement, const ScriptValue& units, const ScriptValue& faction);
std::vector<Unit*> SelectUnitsAmong(const ScriptStatement& statement, const ScriptValue& units,
                                    const ScriptValue& faction, std::span<Unit* const> candidates);
// At random, of those that the player sees.
Unit* PickOneUnit(const ScriptStatement& statement, const ScriptValue& units, const ScriptValue& faction);
std::vector<Unit*> GetUnitsOf(const ExprValue& value);  // without those that are gone

// By itself, its category or its name. Classes of weapons name none.
bool NamesMissileType(const ScriptValue& filter, const MissileType& type);
// With the classes.
bool SelectsMissileType(const ScriptValue& filter, const MissileType& type);

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "script/script_statement.h"

// Whom and what the operands of a statement name, for the player whose script runs. Players come as masks.

// Whether a filter of players that is no expression names the other one.
bool StandsToPlayerAs(const ScriptValue& filter, int player, int other);
uint32_t GetPlayersOf(const ExprValue& value);  // by their ids or numbers
uint32_t ResolveFactionMask(const ScriptStatement& statement, const ScriptValue& faction);

template <class Action>
void ForEachPlayerOf(uint32_t players, const Action& action) {
    for (int player = 0; players >> player && player < 32; player++)
        if (players >> player & 1) action(player);
}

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

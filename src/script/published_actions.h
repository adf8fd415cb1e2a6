#pragma once

#include <string>

#include "core/memory/player_set.h"

struct MissileType;

// What scripts of the head world did, as every process carries it out in the current world.

// The parameter is the kind of the statement's value. False without such a mission.
bool ApplyScriptMissionAction(const std::string& mission, int parameter, int value);
// An empty text takes the shown message away.
void ApplyScriptMessageAction(const std::string& text, bool dim, bool noOK, int position, int justify,
                              const std::string& portrait);
void ApplyScriptAIAction(int action, int player, int value, int second);

// The activity is the kind of the statement's value, 0 for the whole computer player.
void SuspendPlayers(PlayerSet players, int activity, bool suspend);
bool ChangesWhatIsPaidFor(PlayerSet players, int activity, bool suspend);
void SuspendUnitsOf(PlayerSet players, bool suspend);
void DropQueuedTransports(PlayerSet players);                                     // while the computer players rest
bool SetMissileTypeDisabled(MissileType& type, PlayerSet players, bool disable);  // false when it was so already

#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/player_set.h"

// Whom a player's forces attack, and where they land and defend, whatever its strategy thinks. Every change is told to
// all processes. Players are masks but for the first one, whose strategy it is.

void ChangeBlockedAttack(int player, PlayerSet players, bool block);
void ChangeBlockedInvasion(int player, PlayerSet players, bool block);
void SetLimitedAttack(int player, PlayerSet players);
void AddForceGlobalAttack(int player, PlayerSet players);
void ClearForceGlobalAttack(int player, PlayerSet players);
void SetDisabledWeapons(int player, int index, uint32_t categories);

// Region -1 empties the list.
void SetForcedInvasionRegion(int player, int region, bool remove);
void SetForcedDefenceRegion(int player, int region, bool remove);
void EditRegionList(std::vector<int32_t>& regions, int region, bool remove);

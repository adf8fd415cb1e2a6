#pragma once

#include <cstdint>
#include <vector>

// Whom a player's forces attack, and where they land and defend, whatever its strategy thinks. Every change is told to
// all processes. Players are masks but for the first one, whose strategy it is.

void ChangeBlockedAttack(int player, uint32_t players, bool block);
void ChangeBlockedInvasion(int player, uint32_t players, bool block);
void SetLimitedAttack(int player, uint32_t players);
void AddForceGlobalAttack(int player, uint32_t players);
void ClearForceGlobalAttack(int player, uint32_t players);
void SetDisabledWeapons(int player, int index, uint32_t categories);

// Region -1 empties the list.
void SetForcedInvasionRegion(int player, int region, bool remove);
void SetForcedDefenceRegion(int player, int region, bool remove);
void EditRegionList(std::vector<int32_t>& regions, int region, bool remove);

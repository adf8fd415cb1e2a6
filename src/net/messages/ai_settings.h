#pragma once

#include <cstdint>

// Whom computer players attack, and where they land and defend.
enum AIForceSetting { GlobalAttackSetting = 0, InvasionRegionSetting = 1 };

void SendAIDisabledWeapons(int player, int index, int32_t categories);
void SendAIAttackers(int player, int32_t players);
void SendAIForceSetting(int player, AIForceSetting kind, int32_t value, bool remove);
void SendAILimitedAttack(int player, int32_t players);
void SendAIBlocked(int player, int32_t blockedAttack, int32_t blockedInvasion);
void SendAIForcedDefenceRegion(int player, int region, bool remove);

#pragma once

#include <cstdint>

// The local player's statistics and unlocked achievements, which last from game to game. Main thread.

enum StatSlot {
    StatGamesWon = 4,
    StatMultiplayerGamesPlayed = 5,
    StatWinAsFactionBits = 6,
    StatWinAsFaction = 7,  // the number of those bits
    StatTutorialBits = 8,
    StatTutorial = 9,  // missions made available
};

void OpenStats();
void ReleaseStats();
// Until they are, nothing is unlocked or set, and every statistic is -1.
bool AreStatsReady();

bool IsAchievementUnlocked(int achievement);
bool UnlockAchievement(int achievement, bool store);  // false when it was unlocked before
int32_t GetIntStat(int slot);
void SetIntStat(int slot, int32_t value, bool store);
bool StoreStats();

#pragma once

#include <cstdint>

// What the local player's achievements count, by achievement.
void AddAchievementProgress(int achievement, int64_t amount);
void SetAchievementProgress(int achievement, int64_t value);
void InitAchievementProgress(int achievement, int64_t value);  // unless something was set already
void MarkAchievementSet(int achievement);                      // the value stays
void ClearAchievementProgress(int achievement);
int64_t GetAchievementValue(int achievement);

// Adds to what an achievement counts within a window of time; player -1: the local one.
void AccumulateAchievementWindow(int achievement, int goal, int windowTicks, int amount, int player);
void UpdateAchievements();  // after each tick of the reference world

bool IsAchievementSet(int achievement);
// Counts up to a threshold, for one key or, with -1, for all.
void AddAchievementTrigger(int achievement, int key, int64_t threshold, int64_t deadline);
void AddToAchievementTrigger(int achievement, int key, int64_t amount);
void AccumulateAchievementTrigger(int achievement, int key, int64_t threshold, int64_t amount);

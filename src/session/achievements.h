#pragma once

#include <cstdint>

class FileStruct;
class Parser;

// How far the local player has come towards each achievement in this game. Any thread may feed it; a number that no
// achievement has is ignored.

void AddAchievementProgress(int achievement, int64_t amount);
void SetAchievementProgress(int achievement, int64_t value);
void InitAchievementProgress(int achievement, int64_t value);   // unless something was set already
void LowerAchievementProgress(int achievement, int64_t value);  // keeps the smallest that isn't negative
void MarkAchievementSet(int achievement);                       // the value stays
void ClearAchievementProgress(int achievement);
int64_t GetAchievementValue(int achievement);
bool IsAchievementSet(int achievement);

// One achievement keeps three counters in its value; each stops at its maximum.
struct PackedAchievementCounters {
    int64_t a = 0, b = 0, c = 0;
};
int64_t AddPackedAchievementCounters(int64_t a, int64_t b, int64_t c);  // gives the new b
PackedAchievementCounters GetPackedAchievementCounters();

// A trigger counts up to a threshold, until a tick or, with -1, for ever. Looking for key -1 finds any.
void AddAchievementTrigger(int achievement, int key, int64_t threshold, int64_t deadline);
void AddAchievementCountdown(int achievement, int64_t value,
                             int64_t deadline);  // grants the value unless it is removed
void AddToAchievementTrigger(int achievement, int key, int64_t amount);
void AccumulateAchievementTrigger(int achievement, int key, int64_t threshold, int64_t amount);  // adds one if need be
void RemoveAchievementTrigger(int achievement, int key);                                         // exactly this key
bool FindAchievementTriggerThreshold(int achievement, int key, int64_t& threshold);              // the highest

// Adds to what an achievement counts within a window of time.
void AccumulateAchievementWindow(int achievement, int64_t threshold, int64_t windowTicks, int64_t amount, int key);

void UpdateAchievements();  // after each tick of the reference world
void ResetAchievementState();

// The last section of a saved game's text.
void WriteAchievementSection(FileStruct& file);
void ReadAchievementSection(Parser& reader);
// A player who comes back into a network game gets the progress back from "reconnect.ach".
void WriteReconnectAchievements(bool force);
void ReadReconnectAchievements();

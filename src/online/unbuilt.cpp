#include "core/unbuilt.h"

#include "online/achievements.h"

void AccumulateAchievementWindow(int, int, int, int, int) { UNBUILT(); }

void UpdateAchievements() { UNBUILT(); }
bool IsAchievementSet(int) {
    UNBUILT();
    return true;
}
void AddAchievementTrigger(int, int, int64_t, int64_t) { UNBUILT(); }
void AddToAchievementTrigger(int, int, int64_t) { UNBUILT(); }
void AccumulateAchievementTrigger(int, int, int64_t, int64_t) { UNBUILT(); }
void AddAchievementProgress(int, int64_t) { UNBUILT(); }
void SetAchievementProgress(int, int64_t) { UNBUILT(); }
void InitAchievementProgress(int, int64_t) { UNBUILT(); }
void MarkAchievementSet(int) { UNBUILT(); }
void ClearAchievementProgress(int) { UNBUILT(); }
int64_t GetAchievementValue(int) {
    UNBUILT();
    return 0;
}

#include "core/unbuilt.h"

#include "online/achievements.h"

void AccumulateAchievementWindow(int, int, int, int, int) { UNBUILT(); }
void AddAchievementProgress(int, int64_t) { UNBUILT(); }
void SetAchievementProgress(int, int64_t) { UNBUILT(); }
void InitAchievementProgress(int, int64_t) { UNBUILT(); }
void MarkAchievementSet(int) { UNBUILT(); }
void ClearAchievementProgress(int) { UNBUILT(); }
int64_t GetAchievementValue(int) {
    UNBUILT();
    return {};
}

/*
 * Turns achievement numbers into API names and back. Two digits, so 7 gives ACH_07; numbers must
 * stay below 100.
 */
#include "online/achievement_names.h"

std::string GetAchievementApiName(int index) {
    if (index < 0 || index >= AchievementCount) return {};
    return {'A', 'C', 'H', '_', static_cast<char>('0' + index / 10), static_cast<char>('0' + index % 10)};
}

int FindAchievementIndex(std::string_view apiName) {
    for (int i = 0; i < AchievementCount; i++)
        if (GetAchievementApiName(i) == apiName) return i;
    return -1;
}

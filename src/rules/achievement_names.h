#pragma once

#include <string>
#include <string_view>

constexpr int AchievementCount = 82;

// "ACH_00" to "ACH_81", as definition files and the online service name them; empty for another index.
std::string GetAchievementApiName(int index);
int FindAchievementIndex(std::string_view apiName);  // -1 for none
const char* GetAchievementDisplayName(int index);

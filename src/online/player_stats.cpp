#include "online/player_stats.h"

#include <array>
#include <bitset>
#include <filesystem>
#include <optional>
#include <sstream>

#include "core/files/folders.h"
#include "core/log.h"
#include "platform/whole_file.h"
#include "rules/achievement_names.h"

namespace {

// A line for each: its name and its number, which is 1 for an achievement that is unlocked.
constexpr char StatsFile[] = "statistics.txt";
constexpr size_t LargestStatsFile = 65536;

constexpr std::array StatNames = {"stat_Dummy0",
                                  "stat_Dummy1",
                                  "stat_Dummy2",
                                  "stat_Dummy4",
                                  "stat_GAMES_WON",
                                  "stat_MP_GAMES_PLAYED",
                                  "stat_WIN_AS_FACTION_BITSCALE",
                                  "stat_WIN_AS_FACTION",
                                  "stat_TUTORIAL_BITSCALE",
                                  "stat_TUTORIAL",
                                  "stat_Dummy10",
                                  "stat_Dummy11",
                                  "stat_DLC_1"};
constexpr int StatCount = StatNames.size();

struct StatsAndAchievements {
    std::array<int32_t, StatCount> stats{};
    std::bitset<AchievementCount> unlocked;
};
std::optional<StatsAndAchievements> SteamStats;

std::optional<StatsAndAchievements> ParseStats(const std::string& text) {
    StatsAndAchievements read;
    std::istringstream lines(text);
    for (std::string name; lines >> name;) {
        int32_t value = 0;
        if (!(lines >> value)) return std::nullopt;
        if (int achievement = FindAchievementIndex(name); achievement != -1) read.unlocked[achievement] = value;
        for (int slot = 0; slot < StatCount; slot++)
            if (name == StatNames[slot]) read.stats[slot] = value;
    }
    return read;
}

bool IsAchievement(int index) { return index >= 0 && index < AchievementCount; }

}  // namespace

// A file that can't be read stays as it is, for its owner to mend.
void OpenSteamStats() {
    std::error_code error;
    std::string path = UserPath(StatsFile);
    std::optional<std::string> text = std::filesystem::exists(path, error) ? ReadSmallFile(path, LargestStatsFile) : "";
    SteamStats = text ? ParseStats(*text) : std::nullopt;
    if (!SteamStats) LogWarning("%s is damaged: nothing is counted or unlocked\n", StatsFile);
}

void ReleaseSteamStats() { SteamStats.reset(); }
bool AreSteamStatsReady() { return SteamStats.has_value(); }

bool IsSteamAchievementUnlocked(int achievement) {
    return SteamStats && IsAchievement(achievement) && SteamStats->unlocked[achievement];
}

bool UnlockSteamAchievement(int achievement, bool store) {
    if (!SteamStats || !IsAchievement(achievement) || SteamStats->unlocked[achievement]) return false;
    SteamStats->unlocked[achievement] = true;
    LogInfo("Achievement unlocked: %s\n", GetAchievementDisplayName(achievement));
    return !store || StoreSteamStats();
}

int32_t GetSteamIntStat(int slot) { return SteamStats && slot > 0 && slot < StatCount ? SteamStats->stats[slot] : -1; }

void SetSteamIntStat(int slot, int32_t value, bool store) {
    if (!SteamStats || slot < StatGamesWon || slot >= StatCount) return;
    SteamStats->stats[slot] = value;
    if (store) StoreSteamStats();
}

bool StoreSteamStats() {
    if (!SteamStats) return false;
    std::string text;
    for (int slot = 0; slot < StatCount; slot++)
        text += std::string(StatNames[slot]) + " " + std::to_string(SteamStats->stats[slot]) + "\n";
    for (int i = 0; i < AchievementCount; i++)
        if (SteamStats->unlocked[i]) text += GetAchievementApiName(i) + " 1\n";
    bool stored = ReplaceSmallFile(UserPath(StatsFile), text);
    if (!stored) LogWarning("%s can't be written\n", StatsFile);
    return stored;
}

/*
 * Loads the statistics and achievements from a text file into KeptStats, answers from there and
 * writes the whole file back when asked. OpenStats comes first: while KeptStats is empty, reads
 * give -1 or false and changes and writes do nothing, which also keeps a damaged file from being
 * overwritten. Changes made without `store` stay in memory until the next StoreStats.
 */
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

// The position is the slot, so the order must agree with StatSlot: "stat_GAMES_WON" is at index 4,
// like StatGamesWon. The names are also what the file holds; after a renaming the old line is no
// longer recognised.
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
std::optional<StatsAndAchievements> KeptStats;

// Reads pairs of words, so "stat_GAMES_WON 12" puts 12 into slot 4. Empty text gives all zeros, an
// unknown name is skipped and the last of two equal names counts. A name without a number that
// fits 32 bits spoils the whole text.
std::optional<StatsAndAchievements> ParseStats(const std::string& text) {
    StatsAndAchievements read;
    std::istringstream lines(text);
    for (std::string name; lines >> name;) {
        int32_t value = 0;
        if (!(lines >> value)) return std::nullopt;
        // Any number but 0 unlocks.
        if (int achievement = FindAchievementIndex(name); achievement != -1) read.unlocked[achievement] = value;
        for (int slot = 0; slot < StatCount; slot++)
            if (name == StatNames[slot]) read.stats[slot] = value;
    }
    return read;
}

bool IsAchievement(int index) { return index >= 0 && index < AchievementCount; }

}  // namespace

// A file that can't be read stays as it is, for its owner to mend.
void OpenStats() {
    std::error_code error;
    std::string path = UserPath(StatsFile);
    // A missing file counts as empty text, for a fresh start; one that is there but can't be read
    // gives no value and leaves KeptStats empty.
    std::optional<std::string> text = std::filesystem::exists(path, error) ? ReadSmallFile(path, LargestStatsFile) : "";
    KeptStats = text ? ParseStats(*text) : std::nullopt;
    if (!KeptStats) LogWarning("%s is damaged: nothing is counted or unlocked\n", StatsFile);
}

void ReleaseStats() { KeptStats.reset(); }
bool AreStatsReady() { return KeptStats.has_value(); }

bool IsAchievementUnlocked(int achievement) {
    return KeptStats && IsAchievement(achievement) && KeptStats->unlocked[achievement];
}

// With `store`, false can also mean that the write failed; the achievement then stays unlocked in
// memory.
bool UnlockAchievement(int achievement, bool store) {
    if (!KeptStats || !IsAchievement(achievement) || KeptStats->unlocked[achievement]) return false;
    KeptStats->unlocked[achievement] = true;
    LogInfo("Achievement unlocked: %s\n", GetAchievementDisplayName(achievement));
    return !store || StoreStats();
}

int32_t GetIntStat(int slot) { return KeptStats && slot > 0 && slot < StatCount ? KeptStats->stats[slot] : -1; }

// Slots below StatGamesWon can't be set and keep what the file held.
void SetIntStat(int slot, int32_t value, bool store) {
    if (!KeptStats || slot < StatGamesWon || slot >= StatCount) return;
    KeptStats->stats[slot] = value;
    if (store) StoreStats();
}

// Writes every slot, zeros included, but an achievement only once it is unlocked: a missing line
// means locked. Names that ParseStats skipped are lost here.
bool StoreStats() {
    if (!KeptStats) return false;
    std::string text;
    for (int slot = 0; slot < StatCount; slot++)
        text += std::string(StatNames[slot]) + " " + std::to_string(KeptStats->stats[slot]) + "\n";
    for (int i = 0; i < AchievementCount; i++)
        if (KeptStats->unlocked[i]) text += GetAchievementApiName(i) + " 1\n";
    bool stored = ReplaceSmallFile(UserPath(StatsFile), text);
    if (!stored) LogWarning("%s can't be written\n", StatsFile);
    return stored;
}

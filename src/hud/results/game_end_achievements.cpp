// What the end of a game earns the local player.

#include "core/files/mods.h"
#include "hud/hud_parts.h"
#include "hud/results/results_pages.h"
#include "net/network_session.h"
#include "online/achievement_conditions.h"
#include "online/player_stats.h"
#include "session/achievements.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

namespace {

enum Achievement {
    CampaignBattleWon = 39,
    CampaignWon = 40,
    FullGamesPlayed = 44,
    MultiplayerGamesPlayed = 64,
    WonAsEveryNation = 81,
};
// Their conditions are looked at whatever happened during the game.
constexpr int JudgedAtTheEnd[] = {6, 7, 11, 14, 16, 19, 27, 36, 37, 43, 47, 50, 55, 60, 68, 70};
constexpr int CampaignNameText = 6277;
constexpr int HardDifficulty = 3;

// It wasn't given up right after its start.
bool WasFoughtOut() {
    constexpr int64_t ThreeHours = 648000;
    return CurrentMap->GlobalPollution > 0.6f ||
           (CurrentMap->ScoringMode == ScoringConquest && displayWorld->tick > ThreeHours);
}

int CountNations() {
    int count = 0;
    for (int player = 0; player < PlayerCount; player++) count += TookPart(player);
    return count;
}

void CountGame(StatSlot slot, Achievement achievement) {
    const int32_t games = GetIntStat(slot) + 1;
    SetIntStat(slot, games, false);
    SetAchievementProgress(achievement, games);
}

void NoteVictoryAsNation(int player) {
    const int achievement = PlayerTable[player].Achievement;
    auto nations = PlayerSet::FromBits(uint32_t(GetIntStat(StatWinAsFactionBits)));
    if (achievement < 0 || nations.Has(player)) return;
    nations.Add(player);
    SetIntStat(StatWinAsFactionBits, int32_t(nations.bits), false);
    MarkAchievementSet(achievement);
    const int count = (nations & PlayerSet::Everybody).Count();
    if (count <= GetIntStat(StatWinAsFaction)) return;
    SetIntStat(StatWinAsFaction, count, false);
    SetAchievementProgress(WonAsEveryNation, count);
}

}  // namespace

void EvaluateGameEndAchievements(int player, bool victory) {
    if (!ModsAllowAchievements() || !AreStatsReady()) return;
    ScenarioInfo* scenario = CurrentMap->ScenarioInfo.get();
    if (IsNetworkGame() && WasFoughtOut()) CountGame(StatMultiplayerGamesPlayed, MultiplayerGamesPlayed);
    if (CountNations() == MaxPlayers && !scenario) {
        if (WasFoughtOut()) CountGame(StatGamesWon, FullGamesPlayed);
        if (victory && !IsNetworkGame() && GetGameDifficulty() > HardDifficulty) NoteVictoryAsNation(player);
    }
    if (scenario && CurrentMap->NameTextId == CampaignNameText) {
        if (scenario->GetMissionState() == OutcomeSuccess) MarkAchievementSet(CampaignBattleWon);
        if (scenario->GetMissionState() == OutcomeFinalSuccess) MarkAchievementSet(CampaignWon);
    }
    for (int achievement : JudgedAtTheEnd) MarkAchievementSet(achievement);
    UnlockEarnedAchievements(player, victory, scenario, IsNetworkGame());
}

/*
 * Gives online functions a body that only calls UNBUILT() and, where a result is due, returns an
 * empty value. Callers can therefore link and go on as if nobody were signed in. Some of the
 * names, such as IsOnlineLoggedIn and PlayerAvatar, are also defined by
 * online/user_management.cpp, so one program can link only one of the two.
 */
#include "core/unbuilt.h"

#include "online/achievement_conditions.h"
#include "online/chat_panel.h"
#include "online/game_room.h"
#include "online/leaderboard.h"
#include "online/multiplayer.h"
#include "online/player_rating.h"
#include "online/player_stats.h"
#include "online/tournament_games.h"
#include "online/user_management.h"

// Expands to two statements with the last semicolon included, so it has to stand inside braces of
// its own. The empty braces give false for bool and 0 for int and float.
#define NOTHING \
    UNBUILT();  \
    return {};

bool IsAchievementConditionMet(int){NOTHING} AchievementScope GetAchievementScope(int) { NOTHING }
void UnlockEarnedAchievements(bool, bool, bool) { UNBUILT(); }

bool AreSteamStatsReady() { NOTHING }
bool IsSteamAchievementUnlocked(int) { NOTHING }
bool UnlockSteamAchievement(int, bool){NOTHING} int32_t GetSteamIntStat(int) { NOTHING }
void SetSteamIntStat(int, int32_t, bool) { UNBUILT(); }
bool StoreSteamStats(){NOTHING}

std::string OnlinePlayerName = "Player",
            LatestVersionText, PendingMessageText, PendingAchievementGrants;
// Starts with width and height 0 and no pixels, and no function here fills it.
AvatarImage PlayerAvatar;
int PendingOnlineNotice;
bool IsOnlineLoggedIn() { NOTHING }
// This and the next both answer false. They aren't opposites: online/user_management.cpp gives the
// same pair when a sign-in has failed and the statistics aren't ready.
bool IsOnlineProfileAvailable() { NOTHING }
bool IsProfileUnavailable() { NOTHING }
void ShowPendingOnlineNotice() { UNBUILT(); }
void ApplyPendingAchievementGrants() { UNBUILT(); }

int GetPlayerRating() { NOTHING }
int GetGamesPlayed() { NOTHING }
void SendPlayerRating(int, int) { UNBUILT(); }
int GetRankPoints() { NOTHING }
int GetRankLevel() { NOTHING }
int GetRankThreshold(int) { NOTHING }

void RefreshLeaderboard() { UNBUILT(); }
int GetOwnLeaderboardRank() { NOTHING }
void RunLeaderboardScreen() { UNBUILT(); }

bool HasCurrentTournament() { NOTHING }
void RunTournamentScreen() { UNBUILT(); }
void StartTournamentMatch() { UNBUILT(); }
void RecordTournamentResult() { UNBUILT(); }

void HostMultiplayerGame(int) { UNBUILT(); }
void FindGame(bool) { UNBUILT(); }
void LoadMultiplayerSave() { UNBUILT(); }
bool IsReconnectAvailable() { NOTHING }
void ForgetReconnectState() { UNBUILT(); }
void MarkReconnectUnavailable() { UNBUILT(); }
bool ReconnectToGame() { NOTHING }
// The callback is dropped without being called.
bool ReconnectDuringGame(bool, std::function<void()>) { NOTHING }
void RunGameRoom(GameParameters&) { UNBUILT(); }

bool IsChatPanelOpen() { NOTHING }
bool IsChatPanelShown() { NOTHING }
int ToggleChatPanel() { NOTHING }
void CloseChatPanel() { UNBUILT(); }
void ResetChatInput(bool) { UNBUILT(); }
void SetChatChannel(int) { UNBUILT(); }
void DrawChatPanel(float, float, float, float, bool, bool) { UNBUILT(); }
int ChatPanelHitTest(bool) { NOTHING }
bool HandleChatPanelMouse(bool) { NOTHING }
void SendChatMessage() { UNBUILT(); }
float ScrollChatLog(float) { NOTHING }
bool HandleChatKey(const InputRecord&) { NOTHING }

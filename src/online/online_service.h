#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/account_store.h"

// The accounts of the local player and of those he has met. Requests are answered at once from what this computer
// keeps, on any thread; while nobody is logged in they fail.

bool LoginToOnlineService(const Identity& own, const std::string& name);
void LogOutOfOnlineService();
std::string GetOnlinePlayerId();  // empty while nobody is logged in

// For the multiplayer screens alone: nothing else may use the network.
void OfferAccountsToLan();
void FetchAccountsFromLan();  // takes half a second

// What whoever runs the game announces, in "Online/TitleData.json".
std::optional<std::string> GetOnlineTitleData(const char* key);

std::optional<std::string> GetOnlineUserData(const std::string& playerId, const char* key);
bool SetOnlineUserData(const char* key, const std::string& value);

inline constexpr char RatingStatistic[] = "Rating", GamesStatistic[] = "Games", TournamentStatistic[] = "Tournament",
                      TournamentWinnersStatistic[] = "TournamentWinners";
std::optional<int32_t> GetOwnStatistic(const char* statistic);
bool PostStatistic(const char* statistic, int32_t value);
std::vector<RankedAccount> GetOnlineRanking(const char* statistic);  // the highest first

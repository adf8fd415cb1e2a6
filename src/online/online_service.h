#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/account_store.h"

// Requests about the accounts of the local player and of those he has met. Any thread may make them; they fail while
// nobody is signed in.

// ---- Requests whose answer comes later ----

struct OnlineError {
    std::string name, report;
    std::string Describe() const { return report + " - " + name; }
};

// One of the two runs, inside the pump of the thread that asked.
template <class Result>
struct OnlineHandlers {
    std::function<void(const Result&)> onResult;
    std::function<void(const OnlineError&)> onError = nullptr;
};
using Ranking = std::vector<RankedAccount>;  // the highest first

// Runs the handlers of the calling thread's finished requests. True while it has others open.
bool PumpOnlineService();
// Pumps until none is open, or the program is exiting.
void AwaitOnlineRequests();

// A ticket shows that its maker holds the identity's key. Empty when none can be made.
std::string MakeSessionTicket(const Identity& own);
// Signs in to the account that belongs to the key, and makes it when there is none. With a ticket the account is linked
// to that identity.
void RequestLogin(const Identity& key, std::optional<std::string> ticket, OnlineHandlers<Account> handlers);
void RequestOwnAccount(OnlineHandlers<Account> handlers);
void RequestDisplayName(const std::string& name, OnlineHandlers<Account> handlers);

// With `fresh`, the others on the network are asked for their accounts first, if that is allowed by now.
void RequestLeaderboard(const char* statistic, int count, bool fresh, OnlineHandlers<Ranking> handlers);
void RequestLeaderboardAroundPlayer(const char* statistic, int count, bool fresh, OnlineHandlers<Ranking> handlers);

// ---- Requests that wait for their answer ----

// What whoever runs the game announces, in "Online/TitleData.json". It needs no account.
std::optional<std::string> GetOnlineTitleData(const char* key);

// With a version, nothing unless the account has changed since.
std::optional<std::string> GetOnlineUserData(const std::string& playerId, const char* key, int64_t knownVersion = 0);
bool SetOnlineUserData(const char* key, const std::string& value);
bool RemoveOnlineUserData(const char* key);

inline constexpr char RatingStatistic[] = "Rating", GamesStatistic[] = "Games", TournamentStatistic[] = "Tournament",
                      TournamentWinnersStatistic[] = "TournamentWinners";
inline constexpr char GamesPlayedKey[] = "GamesPlayed", TournamentStateKey[] = "TournamentState",
                      LinkedIdentityKey[] = "Identity";
bool PostStatistic(const char* statistic, int32_t value);
Ranking GetOnlineRanking(const char* statistic, bool fresh = false);  // all of it

inline bool SetTournamentState(const std::string& text) { return SetOnlineUserData(TournamentStateKey, text); }
inline bool PostTournamentWinners(int32_t tournament) { return PostStatistic(TournamentWinnersStatistic, tournament); }

// Asks the others on the network, if that is allowed by now, until the accounts tell of it under the key; gives up
// after a while. Nobody waits for it. Whoever has an account hands it on, also when its player is gone.
void GatherAccounts(const std::vector<std::string>& ids, const char* key, const std::string& word);

// These stay known, whatever strangers offer.
void TreasureAccounts(const std::vector<std::string>& ids);

// ---- The service itself ----

std::string GetAccountFolder();
std::string GetOnlinePlayerId();  // empty while nobody is signed in
// From now on the program hands its accounts to those who ask, and asks for theirs. For the multiplayer screens, and
// for who has registered for a tournament: before it the network isn't touched.
void OfferAccountsToLan();
void LogOutOfOnlineService();  // when no other thread makes requests any more

// "Thu, 01 Jan 1970 00:00:00 GMT", in units of 100 nanoseconds since 1970.
std::optional<int64_t> ParseHttpDate(const std::string& text);

/*
 * Keeps the player's rating and number of games in ThisAccount, posts new values on a thread and
 * derives the rank from the games alone. SendPlayerRating leaves the newest values in a single
 * pending slot, which the posting thread empties until it finds nothing and ends.
 * FinishPostingRating has to come before the logout, which allows no other thread to make
 * requests.
 */
#include "online/player_rating.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <utility>

#include "core/log.h"
#include "net/messages/ratings.h"
#include "net/own_account.h"
#include "online/online_service.h"
#include "online/user_management.h"

namespace {

constexpr int PointsOfAGame = 500;
// Must ascend, as the binary search in GetRankLevel relies on it.
constexpr std::array<int, RankLevelCount> RankThresholds = {
    0,      1000,   2500,   4500,   7500,   11500,  16000,  21000,  27000,  34000,  41500,
    49500,  58500,  68500,  79000,  90000,  102000, 115000, 128500, 142500, 157500, 173500,
    190000, 207000, 225000, 244000, 263500, 283500, 304500, 326500, 349000};

struct Standing {
    int rating, games;
};
std::mutex PostLock;
std::optional<Standing> PendingStanding;
bool RatingPostBusy = false;
std::jthread PostingThread;

void PostGamesStatistic() { PostStatistic(GamesStatistic, ThisAccount.games); }

bool PostRating(int rating) {
    if (!IsOnlineLoggedIn()) return false;
    const bool posted = PostStatistic(RatingStatistic, rating);
    if (IsAccountWithoutTicket()) PostGamesStatistic();
    return posted;
}

bool PostGamesPlayed(int count) { return SetOnlineUserData(GamesPlayedKey, std::to_string(count)); }

// The flag falls under the same lock that finds the slot empty, so new values are either taken by
// this thread or start another.
std::optional<Standing> TakePendingStanding() {
    std::lock_guard hold(PostLock);
    RatingPostBusy = PendingStanding.has_value();
    return std::exchange(PendingStanding, std::nullopt);
}

// Values that come while it is busy are posted next: they may be the last of the game.
void PostPendingStandings() {
    // When the rating can't be posted, the games aren't tried either.
    while (const std::optional<Standing> standing = TakePendingStanding())
        if (!PostRating(standing->rating) || !PostGamesPlayed(standing->games))
            LogWarning("The new rating can't be kept\n");
}

// Values not yet taken are replaced. Assigning the new thread joins the old one; that can't
// deadlock, because a thread that has cleared the flag doesn't take the lock again.
void StartPosting(Standing standing) {
    std::lock_guard hold(PostLock);
    PendingStanding = standing;
    if (!std::exchange(RatingPostBusy, true)) PostingThread = std::jthread(PostPendingStandings);
}

}  // namespace

void SetPlayerStanding(int rating, int games) {
    ThisAccount.rating = rating;
    ThisAccount.games = games;
}

int GetPlayerRating() { return ThisAccount.rating; }
int GetGamesPlayed() { return ThisAccount.games; }

void SendPlayerRating(int rating, int games) {
    if (IsOnlineLoggedIn()) {
        SetPlayerStanding(rating, games);
        StartPosting({rating, games});
    }
    AnnounceOwnRating(rating);
}

// Assigning an empty jthread joins the running one.
void FinishPostingRating() { PostingThread = {}; }

int GetRankPoints() { return GetGamesPlayed() * PointsOfAGame; }

int GetRankLevel() {
    // Three games give 1500 points; the first threshold above is 2500 at index 2, so the level is
    // 1. The search skips index 0, which keeps the level from falling below 0, and a threshold met
    // exactly counts as reached.
    auto next = std::upper_bound(RankThresholds.begin() + 1, RankThresholds.end(), GetRankPoints());
    return static_cast<int>(next - RankThresholds.begin()) - 1;
}

int GetRankThreshold(int level) { return RankThresholds[std::clamp(level, 0, RankLevelCount - 1)]; }

#include "online/player_rating.h"

#include <algorithm>
#include <array>
#include <string>

#include "core/log.h"
#include "core/relaxed.h"
#include "net/rating_messages.h"
#include "online/online_service.h"

namespace {

constexpr int PointsOfAGame = 500;
constexpr std::array<int, RankLevelCount> RankThresholds = {
    0,      1000,   2500,   4500,   7500,   11500,  16000,  21000,  27000,  34000,  41500,
    49500,  58500,  68500,  79000,  90000,  102000, 115000, 128500, 142500, 157500, 173500,
    190000, 207000, 225000, 244000, 263500, 283500, 304500, 326500, 349000};

Relaxed<int> RatingValue, GamesPlayedValue;

}  // namespace

void ReadPlayerRating() {
    RatingValue = GetOwnStatistic(RatingStatistic).value_or(0);
    GamesPlayedValue = GetOwnStatistic(GamesStatistic).value_or(0);
}

int GetPlayerRating() { return RatingValue; }
int GetGamesPlayed() { return GamesPlayedValue; }

void SendPlayerRating(int rating, int games) {
    RatingValue = rating;
    GamesPlayedValue = games;
    if (!PostStatistic(RatingStatistic, rating) || !PostStatistic(GamesStatistic, games) ||
        !SetOnlineUserData("GamesPlayed", std::to_string(games)))
        LogWarning("The new rating can't be kept\n");
    AnnounceOwnRating(rating);
}

int GetRankPoints() { return GetGamesPlayed() * PointsOfAGame; }

int GetRankLevel() {
    auto next = std::upper_bound(RankThresholds.begin() + 1, RankThresholds.end(), GetRankPoints());
    return static_cast<int>(next - RankThresholds.begin()) - 1;
}

int GetRankThreshold(int level) { return RankThresholds[std::clamp(level, 0, RankLevelCount - 1)]; }

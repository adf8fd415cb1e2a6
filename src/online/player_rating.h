#pragma once

// Ratings are kept as the difference from this and shown with it.
constexpr int ShownRatingBase = 500;

void ReadPlayerRating();  // from the account, after the login
int GetPlayerRating();
int GetGamesPlayed();
// New values after a rated game: the account keeps them and the other players hear of the rating.
void SendPlayerRating(int rating, int games);

constexpr int RankLevelCount = 31;
int GetRankPoints();
int GetRankLevel();
int GetRankThreshold(int level);  // the points at which it begins

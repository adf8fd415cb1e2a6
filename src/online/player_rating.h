#pragma once

// Ratings are kept as the difference from this and shown with it.
constexpr int ShownRatingBase = 500;

void SetPlayerStanding(int rating, int games);  // as the sign-in has found them
int GetPlayerRating();
int GetGamesPlayed();
// New values after a rated game: the other players hear of the rating, and a thread posts both to the account.
void SendPlayerRating(int rating, int games);
void FinishPostingRating();  // waits for it

constexpr int RankLevelCount = 31;
int GetRankPoints();
int GetRankLevel();
int GetRankThreshold(int level);  // the points at which it begins

#pragma once

#include <string>
#include <vector>

struct LeaderboardEntry {
    bool own = false;
    int rank = 0;  // from 1
    int value = 0;
    std::string name;
    bool shown = false;
    bool gapBefore = false;
};

// Asks for the top of the table and for the players around the local one. The answers come with the service's pump.
void RefreshLeaderboard();
bool IsLeaderboardPending();
const std::vector<LeaderboardEntry>& GetLeaderboard();  // the best first
int GetOwnLeaderboardRank();                            // -1 for none
// Marks the rows that the screen has room for.
void ChooseLeaderboardRows(std::vector<LeaderboardEntry>& entries);

void RunLeaderboardScreen();

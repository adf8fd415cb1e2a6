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

// From the accounts that this computer knows: the top of the table and the players around the local one.
void RefreshLeaderboard();
int GetOwnLeaderboardRank();  // -1 for none
// Marks the rows that the screen has room for.
void ChooseLeaderboardRows(std::vector<LeaderboardEntry>& entries);

// Also asks the players on the local network for their accounts.
void RunLeaderboardScreen();

#pragma once

#include <cstdint>
#include <ctime>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// A tournament has no server. Its description comes with the title data, who has registered from the accounts'
// statistics, and each player's account holds that player's matches.

struct TournamentMatch {
    struct Entry {
        int slot = -1;  // -1: somebody who isn't registered
        int value = 0;
    };
    static constexpr int MostEntries = 10;

    std::string name;            // who hosted it, and the round
    int round = 0;               // from 1; where each meets all, the player's own
    std::vector<Entry> entries;  // the best first

    int PositionOf(int slot) const;  // -1 for none
};

struct TournamentSlot {
    static constexpr char Dropped[] = "!";

    std::string playerId;  // empty while the slot is
    std::string displayName;
    std::vector<TournamentMatch> matches;  // the oldest first
    bool inProgress = false;               // the newest is being played
    int notifications = 0;
    std::time_t updated = 0, registered = 0;

    bool IsActive() const { return !playerId.empty() && playerId != Dropped; }
    int MatchCount() const { return static_cast<int>(matches.size()); }
    // His account may lack rounds that he got through without a game.
    int Round() const { return matches.empty() ? 0 : matches.back().round; }
    int CompletedRounds() const { return Round() - inProgress; }
    const TournamentMatch* FindMatchOfRound(int round) const;
};

struct Tournament {
    std::string name, map, shownMap, info;
    int id = -1;
    int rounds = 0;   // of a knock-out, whose last match takes all who have reached it
    int winners = 1;  // of each match
    int playersPerRound = 2;
    bool roundRobin = false;
    int inactivityTimeoutHours = 596523;
    std::time_t minStart = 0, maxStart = 0;  // the earliest start, the end of registration
    std::vector<TournamentSlot> slots;

    int Players() const { return static_cast<int>(slots.size()); }
    bool HasEmptySlot() const;
};
extern std::unique_ptr<Tournament> CurrentTournament;

// Null for a description of no tournament that can be played.
std::unique_ptr<Tournament> ParseTournamentDescription(std::string_view text);
void ReadTournamentDescription(std::string_view text);  // makes it the current one
int ReadTournamentId(std::string_view description);     // -1 for none
void ReleaseTournament();

enum class TournamentPhase { Open, NotBegun, RegistrationClosed };
TournamentPhase GetTournamentPhase(const Tournament& tournament, std::time_t now = std::time(nullptr));

// Slots by their number; -1 for none.
int FindTournamentSlot(const Tournament& tournament, std::string_view playerId);
int FindLocalTournamentSlot(const Tournament& tournament);
int FindTournamentChampion(const Tournament& tournament);
bool MayMeet(const Tournament& tournament, int slot, int other);  // in the next match of both
bool LostNewestMatch(const Tournament& tournament, int slot);
bool IsSlotStillInTournament(const Tournament& tournament, int slot);
// In the local player's next game; -1 while others may still come to the last round.
int CountExpectedTournamentPlayers(const Tournament& tournament);

// Descriptions and states are items "key=value;". Reading ends at the first that isn't one.
struct TournamentItem {
    std::string key, value;
    int Number() const;
};
std::vector<TournamentItem> SplitTournamentItems(std::string_view text);
std::time_t ParseTournamentDate(std::string_view text);  // "2000/01/31 18:30", universal time
std::string FormatTournamentDate(std::time_t time, bool localTime);

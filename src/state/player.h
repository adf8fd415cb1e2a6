#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/color.h"
#include "core/memory/by_player.h"
#include "core/memory/deep_ptr.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"
#include "state/technology.h"
#include "state/war_stat.h"

class LazyImage;
struct AIStrategy;

struct PlayerStats {
    int64_t kills = 0;
    float kills_percent = 0;
    int32_t warheads = 0;
    int32_t launched = 0;
    int32_t megatons = 0;
    int32_t units = 0;  // saves have it, and nothing counts it
    // Kept for the achievements; stored together under one key.
    std::array<uint16_t, 4> achievementCounts{};
    int32_t achievementValue = 0;
    uint16_t achievementCount = 0;
    std::array<bool, 3> achievementFlags{};
};

struct HistoryPoint {
    int64_t tick = 0;
    int32_t value = 0;
};

// Requests of the war planner that are on their way.
struct PendingRequestCounters {
    int32_t PendingConstructionAppends = 0;
    int32_t PendingCreates = 0;
    int32_t PendingWeaponRequests = 0;
    int32_t AutoActionBlock = 0;  // no automatic action while above 0
    int32_t PendingAge = 0;       // upkeep steps since the last change
};

// A nation, without what a rollback of the world must restore: that is its PlayerWorldState in each world.
struct Player {
    enum Surrender { MaySurrender = 0, NeverSurrenders = 1, SurrendersByOrder = 2 };
    static constexpr int HistorySeries = 9;
    static constexpr size_t MaxNameLength = 63;

    int32_t SlotIndex = -1;
    ::Color Color{0, 0, 0, 0};
    ::Color CurrentColor{0, 0, 0, 0};  // as drawn: the own colour or that of slot ColorRemap
    int32_t LabelColorClass = 0;       // 0 until worked out
    std::string InitialName;           // LocalizedName as the player was read; goes with the colour to another slot
    std::string Name;                  // the nation's name key
    std::string LocalizedName;
    int32_t ColorRemap = -1;
    std::string Id;            // in maps and saves; letter case counts
    std::string ResolvedName;  // in texts
    std::string SecondName;    // of the peer who commands the nation
    std::string DisplayName = "noname";
    LazyImage* Icon = nullptr;
    LazyImage* Portrait = nullptr;

    int32_t ReferencePopulation = 0;  // losses are measured against it; 0 unknown
    float ProductionBoost = 1;
    float ScienceBoost = 1;
    float EspionageBoost = 1;
    float Score = 0;
    float ScoreExtra = 0;
    PlayerStats Stats;
    ByPlayer<int32_t> b_c{};                                       // kept by the computer players, by other slot
    std::array<std::vector<HistoryPoint>, HistorySeries> History;  // oldest first

    bool Active = true;  // neither eliminated nor surrendered
    Relaxed<bool> AI = true;
    bool Suspended = false;  // the computer player rests
    int32_t NoSurrender = MaySurrender;
    bool ExecuteEventsForNonActive = false;
    bool AIProductionSuspended = false;
    bool AIScienceSuspended = false;
    bool AIEspionageSuspended = false;
    bool AIDiplomacySuspended = false;
    bool AITransportSuspended = false;
    DeepPtr<::AIStrategy> AIStrategy;
    // What it has in mind, for everybody who asks. Without a strategy they are empty.
    PlayerSet PreferredEnemyBitscale;
    PlayerSet AttackersBitscale;  // who have attacked
    PlayerSet BlockedAttackBitscale;
    PendingRequestCounters WarPlanCounters;

    int64_t SurrenderTick = -1;  // UI tick at which the surrender has been shown long enough
    ByPlayer<WarStat> WarStats;  // by other slot
    std::vector<TechnologyLink> ResearchSeeds;
    float TechLevel = -1;
    int32_t Achievement = -1;
    std::string ModelPrefix;  // of the faction's models and images
};

extern ByPlayer<Player> PlayerTable;
// Between games, and before a player is read. The slot, the colours and the nation's names stay.
void ResetPlayer(Player& player);
extern int32_t PlayerCount;  // the first so many of the table take part
extern int32_t LocalPlayer;  // -1 for a spectator

// Those who take part and pass the test.
template <class Test>
PlayerSet PlayersWhere(Test&& test) {
    PlayerSet players;
    for (int player = 0; player < PlayerCount; player++)
        if (test(player)) players.Add(player);
    return players;
}

// Who takes part and is active.
PlayerSet GetActivePlayerMask();
PlayerSet GetActiveAIPlayerMask();
int CountActivePlayers();
// -1 for an unknown id. With mustExist that is fatal, or the first player while a map tolerates missing names.
int GetPlayerIndexById(std::string_view id, bool mustExist);
// The lowest active one of the players, -1 for none.
int FirstPlayerOfMask(PlayerSet players);

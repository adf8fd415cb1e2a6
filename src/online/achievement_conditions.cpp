/*
 * Decides at the end of a game which achievements a player has earned. The Rules table pairs each
 * achievement number with a predicate and a scope. UnlockEarnedAchievements walks the table, drops
 * what the scope shuts out and asks IsAchievementConditionMet about the rest. That one refuses
 * achievements that aren't set and hands the predicate a Progress with the recorded value. Some
 * predicates judge that value alone, others look at the world, the map or the statistics as they
 * stand, so all this must run while the ended game is still loaded.
 */
#include "online/achievement_conditions.h"

#include <algorithm>
#include <cstdint>

#include "net/network_game.h"
#include "online/player_stats.h"
#include "players/economy/statistics.h"
#include "rules/achievement_names.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "session/achievements.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"

namespace {

// 60 ticks a second times 3600 seconds.
constexpr int64_t Hour = 216000;  // ticks

// What value means depends on the rule: a count, the number of a player, the tick at which
// something began, or a mask with a bit for each player.
struct Progress {
    int achievement;
    int64_t value;
    int player;
};

// Someone who has surrendered still counts as a participant; SurrenderTick is -1 for a player who
// never did.
bool TakesPart(int player) { return PlayerTable[player].Active || PlayerTable[player].SurrenderTick != -1; }
bool HasBit(int64_t value, int bit) { return value >> bit & 1; }

template <class Test>
bool AnyOtherPlayer(int own, Test test) {
    for (int i = 0; i < PlayerCount; i++)
        if (i != own && test(i)) return true;
    return false;
}

template <class Test>
bool EveryOtherParticipant(int own, Test test) {
    // Holds when there is no other participant at all, since then nobody can fail the test.
    return !AnyOtherPlayer(own, [&](int player) { return TakesPart(player) && !test(player); });
}

template <class Test>
int64_t CountUnits(Test test) {
    return std::ranges::count_if(GetCurrentWorld()->units, [&](const UnitNode& node) { return test(*node.unit); });
}

// ---- The rules ----

bool CannotHappen(Progress) { return false; }
// Needs no test of its own: IsAchievementConditionMet has already refused an achievement that
// isn't set.
bool WhenSet(Progress) { return true; }
// For achievements whose value is the number of a player, such as the first victim. The feeds
// record it with InitAchievementProgress, so later events don't replace it.
bool NamesThePlayer(Progress progress) { return progress.value == progress.player; }
template <int64_t Least>
bool AtLeast(Progress progress) {
    // The bound itself is enough: AtLeast<51> fails at 50 and holds at 51.
    return progress.value >= Least;
}
template <int64_t Most>
bool AtMost(Progress progress) {
    return progress.value <= Most;
}

// Looks at the technologies that list this achievement in their properties and lets others pass.
// With true the player must have researched each marked one, with false none of them.
template <bool Researched>
bool MarkedTechnologiesAre(Progress progress) {
    return std::ranges::all_of(Technologies.all, [&](const Technology* technology) {
        return !std::ranges::count(technology->achievementProperties, progress.achievement) ||
               IsTechnologyResearched(*technology, progress.player) == Researched;
    });
}

// The value is a tick. The gap must exceed 432000 ticks, so exactly two hours isn't enough.
bool LastedTwoHours(Progress since) { return CurrentWorldTick() - since.value > 2 * Hour; }

bool CountdownRanOut(Progress) {
    return referenceWorld->EndGameCountdown != -1 && referenceWorld->tick >= referenceWorld->EndGameCountdown;
}

bool EndedByPollution(Progress progress) {
    // An alliance of all or a countdown that has run out would explain the end as well, so both
    // are ruled out before the pollution counts.
    return !AreAllPlayersAllied(true) && !CountdownRanOut(progress) && CurrentMap->GlobalPollution >= 1;
}

bool EndedInAlliance(Progress) { return AreAllPlayersAllied(!IsNetworkGame()); }

// Unowned regions and those of players who don't take part are no obstacle, but a region of an
// ally is.
bool OwnsEveryRegion(Progress progress) {
    return std::ranges::none_of(CurrentMap->Regions, [&](const auto& region) {
        return region->IsOwned() && region->Owner != progress.player && TakesPart(region->Owner);
    });
}

bool SpiedAndTradedWithAll(Progress deals) {
    // The value holds two marks for each player, written by CountKnowledgeTraded: for player 3,
    // bit 3 says that he was given knowledge and bit 35 that he gave some.
    constexpr int Espionage = 2, SecondMark = 32;
    float output = ReferenceStatistics().ownerOutputs[Espionage][deals.player];
    // With a boost of 1, an output share of 0.03 gives 3 and passes, while 0.02 gives 2 and fails.
    return output * 100 * PlayerTable[deals.player].EspionageBoost >= 2.5f &&
           EveryOtherParticipant(deals.player, [&](int other) {
               return HasBit(deals.value, other) && HasBit(deals.value, other + SecondMark);
           });
}

bool UsedOldTechnology(Progress progress) {
    return std::ranges::none_of(Technologies.all, [&](const Technology* technology) {
        // A single researched technology of level 3 or higher spoils it.
        return technology->techLevel > 2 && IsTechnologyResearched(*technology, progress.player);
    });
}

bool SurvivedWithFewestKills(Progress progress) {
    return CurrentMap->ScoringMode == ScoringSurvival && EveryOtherParticipant(progress.player, [&](int other) {
               // A tie is good enough: nobody else may have fewer kills than the player.
               return PlayerTable[other].Stats.kills >= PlayerTable[progress.player].Stats.kills;
           });
}

// The hour runs from the recorded tick, for achievement 29 that of the player's first blast. Only
// Active is asked here, not TakesPart, so a surrendered side that is no longer active doesn't
// stand in the way.
bool AloneWithinAnHour(Progress since) {
    return CurrentWorldTick() <= since.value + Hour &&
           !AnyOtherPlayer(since.player, [](int other) { return PlayerTable[other].Active; });
}

// The marks are the bits that CountTreason sets for those who struck the local player as his
// allies. One of them having surrendered is enough.
bool MarkedPlayerSurrendered(Progress marks) {
    return AnyOtherPlayer(marks.player, [&](int other) { return HasBit(marks.value, other) && HasSurrendered(other); });
}

bool OwnsFiveMarkedUnits(Progress progress) {
    return CountUnits([&](const Unit& unit) {
               return unit.Owner == progress.player &&
                      HasAchievementProperty(*unit.Type, progress.achievement, progress.player);
           }) >= 5;
}

// Takes at least five satellites of the player's own and none in orbit whose owner isn't his ally.
bool RulesTheOrbit(Progress progress) {
    auto isSatellite = [](const Unit& unit) { return unit.Type->UnitClass == SatelliteClass; };
    return CountUnits([&](const Unit& unit) { return isSatellite(unit) && unit.Owner == progress.player; }) > 4 &&
           !CountUnits(
               [&](const Unit& unit) { return isSatellite(unit) && !IsAlliedWith(progress.player, unit.Owner); });
}

bool PlayedOnInsane(Progress) { return GetGameDifficulty() >= 5; }

bool KeptItsPeople(Progress progress) {
    const StatisticsTable& table = ReferenceStatistics();
    // More than nine tenths must be left: of 1000 people at the start, 900 fail and 901 pass.
    return table.originInitialPopulation[progress.player] * 9 / 10 < table.originPopulation[progress.player];
}

bool FilledAllCounters(Progress) {
    PackedAchievementCounters counters = GetPackedAchievementCounters();
    return counters.a >= 200000 && counters.b >= 300 && counters.c >= 20000;
}

// Who surrendered late has no trigger any more.
bool EnemySurrenderedQuickly(Progress progress) {
    return AnyOtherPlayer(progress.player, [&](int other) {
        int64_t struck = 0;
        // The trigger's mere existence decides. CountSurrender has removed it if the last strike
        // was too long ago, so the threshold read into struck isn't used.
        return HasSurrendered(other) && FindAchievementTriggerThreshold(progress.achievement, other, struck);
    });
}

// CountPartnership marks both sides of every alliance, so this holds for a player who never allied
// while all other participants did.
bool AllButSelfMarked(Progress marks) {
    return !HasBit(marks.value, marks.player) &&
           EveryOtherParticipant(marks.player, [&](int other) { return HasBit(marks.value, other); });
}

bool WorldIsEmptied(Progress) {
    const StatisticsTable& table = ReferenceStatistics();
    int64_t initial = 0, left = 0;
    for (int i = 0; i < PlayerCount; i++) {
        if (!TakesPart(i)) continue;
        initial += table.ownerInitialPopulation[i];
        left += table.ownerPopulation[i];
    }
    // With 1000 people at the start, fewer than 300 may be left. The first test keeps a game
    // without any population from counting as emptied.
    return initial > 0 && left < initial * 3 / 10;
}

bool QuickStandoff(Progress) { return CurrentWorldTick() < 3 * Hour && GetGameModeText() == StandoffMode; }

// ---- The achievements ----

constexpr AchievementScope Anywhere{}, FreeGame{.nonScenario = true};
constexpr AchievementScope FreeVictory{.victoryOnly = true, .nonScenario = true};
// The values are given by position: victoryOnly, nonScenario, mode.
constexpr AchievementScope SoloVictory{true, true, AchievementScope::SinglePlayer};
constexpr AchievementScope WithOthers{.mode = AchievementScope::Multiplayer};

// A row that names no scope can be earned in any game, won or lost.
struct AchievementRule {
    int achievement;
    bool (*holds)(Progress);
    AchievementScope scope = Anywhere;
};

// Indexed by achievement number, so the rows must stay in order without gaps. Several limits
// appear again as goals in achievement_feeds.cpp, such as 10 for achievement 9 and 200 for 30;
// change both together.
constexpr AchievementRule Rules[AchievementCount] = {
    {0, CannotHappen},
    {1, NamesThePlayer},
    {2, LastedTwoHours},
    {3, WhenSet},
    {4, AtMost<600>},
    {5, AtLeast<51>},
    {6, EndedByPollution, FreeGame},
    {7, CountdownRanOut, FreeVictory},
    {8, NamesThePlayer},
    {9, AtLeast<10>},
    {10, AtLeast<50'000'000>},
    {11, EndedInAlliance, FreeVictory},
    {12, AtLeast<500>},
    {13, AtLeast<5>},
    {14, OwnsEveryRegion, FreeVictory},
    {15, MarkedTechnologiesAre<true>, FreeGame},
    {16, MarkedTechnologiesAre<true>, FreeGame},
    {17, AtLeast<1'000'000>},
    {18, SpiedAndTradedWithAll, FreeGame},
    {19, UsedOldTechnology, FreeVictory},
    {20, MarkedTechnologiesAre<true>, FreeGame},
    {21, AtLeast<100>},
    {22, AtLeast<20'000'000>},
    {23, WhenSet},
    {24, AtLeast<3>},
    {25, AtLeast<10>},
    {26, AtLeast<100'000>},
    {27, SurvivedWithFewestKills, FreeVictory},
    {28, WhenSet},
    {29, AloneWithinAnHour, FreeVictory},
    {30, AtLeast<200>},
    {31, AtLeast<10'000'000>},
    {32, AtLeast<108'000>},
    {33, AtLeast<100>},
    {34, AtLeast<2'000'000>},
    {35, MarkedPlayerSurrendered},
    {36, OwnsFiveMarkedUnits, FreeGame},
    {37, RulesTheOrbit, FreeGame},
    {38, AtLeast<108'000>},
    {39, WhenSet},
    {40, WhenSet},
    {41, WhenSet},
    {42, AtLeast<200>},
    {43, PlayedOnInsane, SoloVictory},
    {44, AtLeast<50>},
    {45, AtLeast<1'000'000>},
    {46, AtLeast<19'000'000>},
    {47, KeptItsPeople, FreeVictory},
    {48, AtLeast<20>},
    {49, AtLeast<20>},
    {50, MarkedTechnologiesAre<true>, FreeGame},
    {51, FilledAllCounters},
    {52, EnemySurrenderedQuickly},
    {53, AtLeast<20>},
    {54, AtLeast<10>},
    {55, MarkedTechnologiesAre<false>, FreeVictory},
    {56, AllButSelfMarked, FreeGame},
    {57, AtLeast<25>},
    {58, AtMost<0>, FreeVictory},
    {59, AtLeast<100'000'000>},
    {60, WorldIsEmptied, FreeGame},
    {61, AtLeast<8>},
    {62, AtLeast<10'000'000>},
    {63, WhenSet},
    {64, AtLeast<13>, WithOthers},
    {65, AtLeast<8>},
    {66, AtLeast<50>},
    {67, AtLeast<150>},
    {68, QuickStandoff, FreeVictory},
    {69, AtLeast<20>},
    {70, MarkedTechnologiesAre<false>, FreeVictory},
    {71, WhenSet, SoloVictory},
    {72, WhenSet, SoloVictory},
    {73, WhenSet, SoloVictory},
    {74, WhenSet, SoloVictory},
    {75, WhenSet, SoloVictory},
    {76, WhenSet, SoloVictory},
    {77, WhenSet, SoloVictory},
    {78, WhenSet, SoloVictory},
    {79, WhenSet, SoloVictory},
    {80, WhenSet, SoloVictory},
    {81, AtLeast<10>, SoloVictory},
};
// Stops the build when a row is misplaced or missing. A row left out at the end would be zeroed,
// claim number 0 and so fail the comparison.
static_assert(std::ranges::all_of(Rules,
                                  [](const AchievementRule& rule) { return &rule == Rules + rule.achievement; }));

}  // namespace

bool IsAchievementConditionMet(int achievement, int player) {
    // The rules use referenceWorld and CurrentMap without asking again, and index tables by the
    // player, so all three are checked here.
    if (!IsAchievementSet(achievement) || player == -1 || !referenceWorld || !CurrentMap) return false;
    return Rules[achievement].holds({achievement, GetAchievementValue(achievement), player});
}

AchievementScope GetAchievementScope(int achievement) {
    // A number outside the table gets the widest scope instead of reading past its end.
    return achievement >= 0 && achievement < AchievementCount ? Rules[achievement].scope : Anywhere;
}

void UnlockEarnedAchievements(int player, bool victory, bool scenario, bool multiplayer) {
    auto mode = multiplayer ? AchievementScope::Multiplayer : AchievementScope::SinglePlayer;
    for (int i = 0; i < AchievementCount; i++) {
        AchievementScope scope = GetAchievementScope(i);
        // A lost single-player game outside a scenario, for instance, admits Anywhere and FreeGame
        // but neither FreeVictory, SoloVictory nor WithOthers.
        bool admitted = (victory || !scope.victoryOnly) && !(scenario && scope.nonScenario) &&
                        (scope.mode == AchievementScope::AnyGame || scope.mode == mode);
        if (admitted && IsAchievementConditionMet(i, player)) UnlockAchievement(i, false);
    }
    // Runs once after the loop, even if nothing was unlocked.
    StoreStats();
}

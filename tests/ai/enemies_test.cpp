#include "ai/strategy/enemies.h"

#include <gtest/gtest.h>

#include "ai/diplomacy/war_course.h"
#include "ai/missions/mission.h"
#include "ai/missions/mission_set.h"
#include "ai/strategy/war_assessment.h"
#include "state/war_stat.h"

// Player 0 among five; 1 and 2 are its neighbours.
TEST(AIEnemies, MissionsConcernTheNearestRingOfPlayersThatIsNotEmpty) {
    constexpr PlayerSet Self(0), A(1), B(2), Far(3), Farther(4), None;
    const struct {
        const char* situation;
        PlayerStandings standings;
        MissionMasks masks;
    } cases[] = {
        {"rivals next door", {.rivals = A | B, .weakRivals = B}, {A | B, None, A | B}},
        {"an easy game spares humans", {.humans = A, .rivals = A | B, .sparesHumans = true}, {B, None, B}},
        {"a war comes first", {.enemies = A, .rivals = B}, {A, B, A}},
        {"a weak rival may be invaded beside it", {.enemies = A, .rivals = B, .weakRivals = B}, {A, B, A | B}},
        {"against a human the computers' quarrels rest", {.humans = A, .enemies = A, .rivals = B}, {A, None, A}},
        {"an approved invasion", {.enemies = A | Far, .prey = B, .intruders = A}, {A | B, A | Far, A | B | Far}},
        {"cease-fires are only watched", {.ceaseFire = A | B}, {None, A | B, None}},
        {"one that ends is watched beside a rival", {.ceaseFire = A, .ceaseFireEnding = A, .rivals = B}, {B, A, B}},
        {"a strong partner when nobody else is near", {.partners = A | B, .doubtful = A}, {A, None, A}},
        {"strangers overseas", {.partners = A | B, .permanent = A | B, .untouchable = Farther}, {Far, None, Far}},
        {"at last the partners next door", {.partners = A | B | Far | Farther, .permanent = B}, {None, A, None}},
    };
    for (auto [situation, standings, expected] : cases) {
        standings.self = Self;
        standings.everybody = Self | A | B | Far | Farther;
        standings.neighbours = A | B;
        standings.partners |= Self;
        standings.permanent |= Self;
        const MissionMasks masks = ChooseMissionMasks(standings);
        EXPECT_EQ(masks.target.bits, expected.target.bits) << situation;
        EXPECT_EQ(masks.secondary.bits, expected.secondary.bits) << situation;
        EXPECT_EQ(masks.hostile.bits, expected.hostile.bits) << situation;
    }
}

TEST(AIEnemies, AWarIsEndedPressedOnOrBegunAsItsFrontsStand) {
    constexpr int Opponent = 1;
    enum Decision { Nothing, Stop, Press, Open };
    const struct {
        const char* situation;
        bool atWar;
        int trend;
        float forces, balance;  // the own share
        int lostRegions, heldDefences, failingAttacks;
        bool hasAim, isHostile;
        Decision decision;
    } cases[] = {
        {"no answer to the other's missiles", true, WarIsSteady, 0.9f, 0, 0, 0, 0, true, true, Stop},
        {"the weaker side loses fast", true, WarTurnsAgainstFast, 0.3f, 0.5f, 0, 0, 0, true, true, Stop},
        {"the stronger side loses fast", true, WarTurnsAgainstFast, 0.6f, 0.5f, 0, 0, 0, true, true, Press},
        {"the weaker side wins", true, WarTurnsFor, 0.3f, 0.5f, 0, 0, 0, true, true, Press},
        {"lost land is fought for", true, WarIsSteady, 0.5f, 0.5f, 1, 0, 0, true, true, Nothing},
        {"lost land that a weak side can't keep", true, WarTurnsAgainst, 0.3f, 0.5f, 1, 0, 0, true, true, Stop},
        {"attacks fail and the war turns", true, WarTurnsAgainst, 0.5f, 0.5f, 0, 1, 2, false, true, Stop},
        {"nothing to win any more", true, WarIsSteady, 0.5f, 0.5f, 0, 0, 0, false, true, Stop},
        {"nothing to win, but much the stronger", true, WarIsSteady, 0.9f, 0.5f, 0, 0, 0, false, true, Nothing},
        {"peace, and an aim in an enemy's land", false, WarTrendUnknown, 0.5f, 0.5f, 0, 0, 0, true, true, Press},
        {"peace, and an aim elsewhere", false, WarTrendUnknown, 0.5f, 0.5f, 0, 0, 0, true, false, Open},
        {"peace without an aim", false, WarTrendUnknown, 0.5f, 0.5f, 0, 0, 0, false, false, Nothing},
    };
    const AIRegionMission aim;
    for (const auto& test : cases) {
        WarAssessment war;
        war.player = 0;
        war.opponent = Opponent;
        war.warTrend = test.trend;
        war.forceRatio = test.forces;
        war.balance = test.balance;
        war.lostOwn = test.lostRegions;
        war.winningDefences = test.heldDefences;
        war.losingAttacks = test.failingAttacks;
        war.keyMission = test.hasAim ? &aim : nullptr;
        AIMissionSet set;
        if (test.isHostile) set.HostileMask.Add(Opponent);
        JudgeFronts(war, set, test.atWar);
        EXPECT_EQ(war.stopWar     ? Stop
                  : war.pressOn   ? Press
                  : war.openFront ? Open
                                  : Nothing,
                  test.decision)
            << test.situation;
    }
}

#include "ai/strategy/enemies.h"

#include <gtest/gtest.h>

// Player 0 among five; 1 and 2 are its neighbours.
TEST(AIEnemies, MissionsConcernTheNearestRingOfPlayersThatIsNotEmpty) {
    constexpr uint32_t Self = 1, A = 2, B = 4, Far = 8, Farther = 16;
    const struct {
        const char* situation;
        PlayerStandings standings;
        MissionMasks masks;
    } cases[] = {
        {"rivals next door", {.rivals = A | B, .weakRivals = B}, {A | B, 0, A | B}},
        {"an easy game spares humans", {.humans = A, .rivals = A | B, .sparesHumans = true}, {B, 0, B}},
        {"a war comes first", {.enemies = A, .rivals = B}, {A, B, A}},
        {"a weak rival may be invaded beside it", {.enemies = A, .rivals = B, .weakRivals = B}, {A, B, A | B}},
        {"against a human the computers' quarrels rest", {.humans = A, .enemies = A, .rivals = B}, {A, 0, A}},
        {"an approved invasion", {.enemies = A | Far, .prey = B, .intruders = A}, {A | B, A | Far, A | B | Far}},
        {"cease-fires are only watched", {.ceaseFire = A | B}, {0, A | B, 0}},
        {"one that ends is watched beside a rival", {.ceaseFire = A, .ceaseFireEnding = A, .rivals = B}, {B, A, B}},
        {"a strong partner when nobody else is near", {.partners = A | B, .doubtful = A}, {A, 0, A}},
        {"strangers overseas", {.partners = A | B, .permanent = A | B, .untouchable = Farther}, {Far, 0, Far}},
        {"at last the partners next door", {.partners = A | B | Far | Farther, .permanent = B}, {0, A, 0}},
    };
    for (auto [situation, standings, expected] : cases) {
        standings.self = Self;
        standings.everybody = Self | A | B | Far | Farther;
        standings.neighbours = A | B;
        standings.partners |= Self;
        standings.permanent |= Self;
        const MissionMasks masks = ChooseMissionMasks(standings);
        EXPECT_EQ(masks.target, expected.target) << situation;
        EXPECT_EQ(masks.secondary, expected.secondary) << situation;
        EXPECT_EQ(masks.hostile, expected.hostile) << situation;
    }
}

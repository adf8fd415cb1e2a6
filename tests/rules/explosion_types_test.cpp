/*
 * Loads explosion types from short mod texts and checks what follows from their keys: limits,
 * categories, units of time, variants and the order of the list. RuleData puts each text after the
 * game's own file, so the entries here add to the game's types or replace them. The last test
 * loads nothing and works out by hand how a blast is shared over a target.
 */
#include "damage.h"
#include "rule_data.h"
#include "rules/explosions/explosion_type.h"

TEST(ExplosionTypes, VariantsAndCategoriesFollowFromTheKeys) {
    RuleData data;
    data.Mod("Units/explosion.txt", R"(
        [EXPLOSION] "Plain" Range 3 FullEffectRange 5 Damage 0
        [EXPLOSION] "Casualties" Damage 0 MinCasualties 10
        [EXPLOSION] "Dirty" Damage 5 PollutionSize 2 InstantFlashDuration 0.25
          Variant Water InstantFlashDuration 0.01
          Variant Space Damage 9
        [EXPLOSION] "Sick" LastingEffect 200 LastingDamage 3 MinHealthPercentage 0.5
        [EXPLOSION] "Loud" Kilotons 100
        [EXPLOSION] "small_arms" Damage 77
    )");
    // The lookups below are dereferenced, so a failed load has to end the test here.
    ASSERT_EQ(data.Load(), "");
    const ExplosionType& plain = *FindExplosionTypeByName("Plain");
    // The text asks for 5, but the full effect cannot reach beyond the Range of 3.
    EXPECT_EQ(plain.FullEffectRange, 3);
    EXPECT_EQ(plain.Type, ExplosionEMP);
    EXPECT_EQ(FindExplosionTypeByName("Casualties")->Type, ExplosionOther);

    const ExplosionType& dirty = *FindExplosionTypeByName("Dirty");
    EXPECT_EQ(dirty.Type, ExplosionNuclear);
    EXPECT_TRUE(dirty.TriggerResponse);
    EXPECT_EQ(dirty.scorchSize, 2);
    // Seconds become ticks, 60 to the second: 0.25 gives 15. The water variant's 0.01 would be 0.6
    // and comes out as 1.
    EXPECT_EQ(dirty.InstantFlashDuration, 15);
    const ExplosionType& space = *FindExplosionTypeByName("Dirty_3");
    EXPECT_EQ(dirty.variants[SpaceVariant].get(), &space);
    EXPECT_EQ(space.Damage, 9);
    // A variant starts from the defaults and not from its parent, so the pollution of 2 is not
    // passed on. Likewise the water variant has Damage 1, not 5.
    EXPECT_EQ(space.PollutionSize, 0);
    EXPECT_EQ(FindExplosionTypeById(space.id), &space);
    EXPECT_EQ(dirty.variants[WaterVariant]->InstantFlashDuration, 1);
    EXPECT_EQ(dirty.variants[WaterVariant]->Damage, 1);

    const ExplosionType& sick = *FindExplosionTypeByName("Sick");
    EXPECT_EQ(sick.Type, ExplosionBiological);
    EXPECT_EQ(GetProjectedValue(sick, LastingEffectProperty, 0), 1);
    EXPECT_TRUE(FindExplosionTypeByName("Loud")->TriggerNuclearAttackAlert);

    // In place of the first of the file, and all else of it gone.
    const ExplosionType& first = *ExplosionTypes().front();
    EXPECT_EQ(first.name, "small_arms");
    EXPECT_EQ(first.Damage, 77);
    EXPECT_EQ(first.Range, 1);
}

TEST(ExplosionTypes, AShapeWithAMissingMovieEndsTheLoad) {
    RuleData data;
    data.Mod("Units/explosion.txt", R"([EXPLOSION] "Odd" Emulated "odd.txt")");
    // Written after Mod, which empties the folder first. The stream is a temporary and closes at
    // the end of the statement, so the text is on disk before the rescan.
    std::ofstream(UserFolder() + "MODS/Test/odd.txt") << R"([HAT] ImageMov "nowhere.midx")";
    RescanMods();
    EXPECT_NE(data.Load().find("nowhere.midx"), std::string::npos);
}

TEST(ExplosionTypes, DamageProfileSplitsTheTargetIntoZones) {
    ExplosionType type;
    type.Damage = 50;
    type.FullEffectRange = 10;
    type.Range = 30;
    // The distance is to the target's centre. At 2 with radius 3 the target ends at 5, wholly
    // inside the full range of 10. At 40 with radius 5 it begins at 35, beyond the range of 30.
    const auto profile = [&](float distance, float radius) {
        return GetDamageProfile(type, nullptr, nullptr, distance, radius);
    };
    EXPECT_FLOAT_EQ(profile(2, 3).fullFraction, 1);
    EXPECT_NEAR(profile(2, 3).ringFraction, 0, 1e-5);
    EXPECT_EQ(profile(40, 5).fullFraction, 0);
    EXPECT_EQ(profile(40, 5).ringFraction, 0);
    // Wholly in the ring, from 15 to 25 km: the fade is the square of the mean of 3/4 and 1/4.
    EXPECT_FLOAT_EQ(profile(20, 5).ringFraction, 1);
    EXPECT_FLOAT_EQ(profile(20, 5).ringDamage, 50 * 0.25f);
    // A city much larger than the blast, and a point.
    EXPECT_NEAR(profile(0, 100).fullFraction, 0.01, 1e-4);
    // Shares of the city's area: the full zone has 10² / 100² = 0.01, the ring (30² - 10²) / 100²
    // = 0.08.
    EXPECT_NEAR(profile(0, 100).ringFraction, 0.08, 1e-4);
    // A point has no area to divide by, yet must count as wholly hit.
    EXPECT_FLOAT_EQ(profile(0, 0).fullFraction, 1);
}

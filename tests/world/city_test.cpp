/*
 * Checks how cities count their people, are found by distance, get thinned out and evened up on
 * loading, and survive a snapshot. Most tests build a small map from text lines of name, people, x
 * and y, then look at the cities that result. The last two change a map's state, disturb it and
 * restore it, from a stream or by replaying the list of modifications.
 */
#include <gmock/gmock.h>

#include "core/memory/bit_stream.h"
#include "rules/explosions/explosion_type.h"
#include "small_map.h"
#include "state/units/unit.h"
#include "units/damage/city_strikes.h"
#include "units/unit_queries.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Each unit must belong to a city, since the name is read through its City pointer.
static std::vector<std::string> Names(const std::vector<Unit*>& units) {
    std::vector<std::string> names;
    for (const Unit* unit : units) names.push_back(unit->City->Name);
    return names;
}

TEST(Cities, PopulationRules) {
    City city("City", 0, 0, 0.5f, 0.5f, false);
    EXPECT_EQ(city.CityUnit.reference, nullptr);
    // The scale does not rise steadily: 12500000 people give 1.625, 15000000 give 1.5, and a
    // single person more gives 1.75.
    struct {
        int people;
        float scale;
    } cases[] = {{0, 1.0625f},       {1000000, 1},     {5000000, 1},     {7500000, 1.375f},
                 {12500000, 1.625f}, {15000000, 1.5f}, {15000001, 1.75f}};
    for (const auto& c : cases) {
        city.Population.reference = c.people;
        EXPECT_FLOAT_EQ(GetPopulationScale(city.Population.reference), c.scale) << c.people;
    }
    EXPECT_FLOAT_EQ(PopulationLossCurve(10), 0.1f);
    EXPECT_FLOAT_EQ(PopulationLossCurve(100), 0.2f);
    EXPECT_FLOAT_EQ(PopulationLossCurve(11000), 1);
    EXPECT_EQ(ComputePopulationLoss(1000, 0.5f, 100, 0.25f, 1000), 200);

    city.OriginalPopulation = 1000;
    city.Population.reference = 990;
    EXPECT_EQ(city.GetDestructionLevel(), 1);
    city.Population.reference = 0;
    EXPECT_EQ(city.GetDestructionLevel(), 6);
}

TEST(Cities, TheNearOnesAreFoundAcrossTheDateLineAndNearThePoles) {
    SmallMap map(SmallMap::Text("",
                                "Absolute\nWest;1;0.995;0.5\nEast;1;0.005;0.5\nNorth;1;0.2;0.03\n"
                                "Far;1;0.6;0.03\nSouth;1;0.2;0.97\nEND\n"),
                 false);
    auto near = [&](float x, float y, float range) {
        return Names(map->CollectUnitsNear(GlobePoint(x, y), range, PlayerSet(0)));
    };
    // x wraps from 1 to 0, so East is only 0.015 of a turn away from 0.99. The shorter range below
    // leaves out West, which is equally far from 0.01.
    EXPECT_THAT(near(0.99f, 0.5f, 900), UnorderedElementsAre("West", "East"));
    EXPECT_THAT(near(0.01f, 0.5f, 300), UnorderedElementsAre("East"));
    // Both cities are a fifth of a turn away, but circles of latitude are short near a pole, so
    // 1200 is enough.
    EXPECT_THAT(near(0.4f, 0.03f, 1200), UnorderedElementsAre("North", "Far"));
    EXPECT_THAT(near(0.2f, 0.9f, 30000), testing::SizeIs(5));
    // North stands exactly on this point, so the empty result comes from the player set and not
    // from the range.
    EXPECT_THAT(Names(map->CollectUnitsNear(GlobePoint(0.2f, 0.03f), 100, PlayerSet(1))), ElementsAre());
}

TEST(Cities, OfTooManyTheOneThatStandsNearestToAnotherGoes) {
    // One and Two are 0.05 apart, Two and Three 0.07, so Two is the one dropped to meet the limit
    // of 2. Blue counts for another player and stays.
    SmallMap map(SmallMap::Text("",
                                "MaxPerPlayer 2 Absolute\nOne;100;0.3;0.4\nTwo;100;0.35;0.4\nThree;100;0.42;0.4\n"
                                "Blue;100;0.7;0.4\nEND\n"));
    std::vector<std::string> names;
    for (const auto& city : map->Cities) names.push_back(city->Name);
    EXPECT_THAT(names, ElementsAre("One", "Three", "Blue"));
}

TEST(Cities, SidesCanStartWithAsManyPeople) {
    auto equalise = [](uint32_t sides) {
        SmallMap map("", true, false);
        // The setup must be complete before Read, which works out the head counts checked below.
        map.setup.EqualizePopulation = true;
        map.setup.SidesInGame.bits = sides;
        map.Read(SmallMap::Text("", "Absolute\nOne;100;0.3;0.4\nBlue;100;0.7;0.4\nAzure;200;0.6;0.4\nEND\n"));
        std::vector<int> people;
        for (const auto& city : map->Cities) people.push_back(city->Population.head);
        return people;
    };
    // The sides hold 100 and 300 people, so each gets 200. Blue and Azure share theirs one to two
    // as before: 66.7 and 133.3, rounded to 67 and 133.
    EXPECT_THAT(equalise(0b11), ElementsAre(200, 67, 133));
    EXPECT_THAT(equalise(0b01), ElementsAre(100)) << "who doesn't take part takes no people away";
}

TEST(Cities, TheirStateTravelsInSnapshots) {
    SmallMap map;
    City& ada = *map->Cities[0];
    ada.Population.reference = 55;
    ada.StrikeLoad.reference = 1.5f;
    ada.ToldAsTaken.reference = true;
    ada.CityUnit.reference->BesiegedSince = 77;
    ada.CityUnit.reference->PotentialBlockers.push_back({map->Cities[1]->CityUnit.reference});
    map->Modifications = {{60000, 2, 1, 50000, 1}};
    BitStream stream;
    map->WriteCityChanges(stream);

    // These changes come after writing, so the old values can only return from the stream.
    ada.Population.reference = 1;
    ada.CityUnit.reference->PotentialBlockers.clear();
    map->Cities[2]->Population.reference = 2;  // not in the snapshot: whole again
    map->Modifications.clear();
    map->ReadSnapshotState(stream);
    // The test assigns only reference, so reading must bring the value into head as well.
    EXPECT_EQ(ada.Population.head, 55);
    EXPECT_EQ(ada.StrikeLoad.head, 1.5f);
    EXPECT_TRUE(ada.ToldAsTaken.reference);
    EXPECT_EQ(ada.CityUnit.reference->BesiegedSince, 77);
    ASSERT_EQ(ada.CityUnit.reference->PotentialBlockers.size(), 1u);
    EXPECT_EQ(ada.CityUnit.reference->PotentialBlockers[0].unit->City->Name, "Bea");
    EXPECT_EQ(map->Cities[2]->Population.reference, 3000000);
    ASSERT_EQ(map->Modifications.size(), 1u);
    // 60000 and the area 50000 exceed 32767, so a signed 16-bit field would not bring them back.
    EXPECT_EQ(map->Modifications[0].column, 60000);
    EXPECT_EQ(map->Modifications[0].area, 50000);
    // Snapshots cut off at every fifth byte, starting with an empty one, must be read without an
    // exception escaping. The map is reused, so each read starts from what the previous one left.
    for (size_t bytes = 0; bytes < stream.ByteCount(); bytes += 5) {
        BitStream cut(stream.Data(), bytes);
        map->ReadSnapshotState(cut);
    }
}

TEST(Cities, TerrainEditsKeepTheOwnerAndCanBeRepeated) {
    SmallMap map;
    PublishedRaster& layer = map->MovementRasters[LandLayer];
    layer.Edit([](EncodedMapRaster& raster) { raster.SetCell({0, 0}, EncodeCellOwner(raster.SampleCell(0, 0), 300)); });
    // Taken after the owner is set but before the modification, so publishing this copy later
    // undoes the terrain edit alone. The map's list still holds the edit, and ApplyModifications
    // has to make it again.
    auto before = layer.Copy();
    int width = before->Width();
    map->AddModification(width / 2, width / 4, 0, 0, LandLayer);
    int32_t cell = 0;
    map->SampleRasterCell(0, 0, LandLayer, cell);
    EXPECT_EQ(DecodeCellOwner(cell), 300);
    EXPECT_EQ(DecodeCellTerrainClass(cell), TerrainLand);
    EXPECT_EQ(DecodeCellConnectionArea(cell), 1);
    layer.Publish(std::move(before));
    map->ApplyModifications();
    map->SampleRasterCell(0, 0, LandLayer, cell);
    EXPECT_EQ(DecodeCellConnectionArea(cell), 1);
}

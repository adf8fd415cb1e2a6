#include <gmock/gmock.h>

#include "graph/pixels.h"
#include "small_map.h"
#include "ui/message_popup.h"
#include "world/nearest_ground.h"
#include "world/outlines.h"

using testing::ElementsAre;
using testing::HasSubstr;

static std::vector<std::string> CityNames(const MapStruct& map) {
    std::vector<std::string> names;
    for (const auto& city : map.Cities) names.push_back(city->Name);
    return names;
}

TEST(MapFile, BringsRegionsPlayersAndCities) {
    SmallMap map;
    EXPECT_EQ(map->Name, "Small");
    EXPECT_EQ(map->MaxScale, 12);
    ASSERT_EQ(PlayerCount, 2);
    EXPECT_EQ(PlayerTable[0].Id, "RED");
    EXPECT_FALSE(PlayerTable[0].AI);

    ASSERT_EQ(map->Regions.size(), 4u);  // one without lines is none
    const Region& beta = *map->Regions[1];
    EXPECT_EQ(beta.Name, "Beta");
    EXPECT_EQ(beta.Owner, 1);
    EXPECT_FLOAT_EQ(beta.Production, 0.4f);
    EXPECT_FLOAT_EQ(beta.Science, 0.2f);
    EXPECT_EQ(beta.Espionage, 0);
    EXPECT_EQ(map->Regions[2]->DisplayName, "New Gamma");
    EXPECT_EQ(map->Regions[3]->Owner, -1);
    EXPECT_EQ(map->RegionVariants.size(), 2u);

    EXPECT_EQ(GetRegionIndexAt(0.3f, 0.3f), 0);
    EXPECT_EQ(GetRegionIndexAt(0.1f, 0.1f), NoRegion);
    EXPECT_EQ(GetTerritoryOwnerAt(0.3f, 0.7f), 0);
    EXPECT_EQ(GetTerritoryOwnerAt(0.7f, 0.3f), 1);
    EXPECT_EQ(GetTerritoryOwnerAt(0.7f, 0.7f), NoOwner);
    EXPECT_EQ(GetTerritoryOwnerAt(0.5f, 0.3f), NoOwner);  // shared by both
    EXPECT_EQ(GetTerritoryOwnerAt(0.3f, 0.5f), 0);        // shared by two of Red's
    EXPECT_EQ(map->GetRegionOwnerMaskAt(0.5f, 0.3f).bits, 3u);

    EXPECT_THAT(CityNames(*map.map), ElementsAre("Ada", "Bea", "Cay", "Eve"));  // Dot's region is nobody's
    const City& cay = *map->Cities[2];
    EXPECT_EQ(cay.UID, 34u);
    EXPECT_EQ(cay.Owner, 0);
    EXPECT_EQ(cay.RegionIndex, 2);
    EXPECT_EQ(cay.LandArea, 1);
    EXPECT_EQ(map->PlayerBorderSets[0]->Lines.size(), 2u);
}

TEST(MapFile, TheSetUpReadLeavesTheHeavyThingsOut) {
    SmallMap map("", true, false);
    map.Put("Maps/small.txt", SmallMap::Text("TimeToFinish 5000"));
    OwnerGrid grid;
    map.map = std::make_unique<MapStruct>("Maps/small.txt", grid, &map.setup, true);
    EXPECT_EQ(map->Name, "Small");
    EXPECT_EQ(map->TimeToFinish, 5000);
    EXPECT_TRUE(map->TimeToFinish.Given);
    EXPECT_FALSE(map->CeasefireTimeout.Given);
    EXPECT_EQ(map.setup.Regions.size(), 4u);  // the set-up goes on with them
    EXPECT_EQ(map->Cities.size(), 5u);
    EXPECT_EQ(map->Cities[0]->CityUnit.reference, nullptr);
    EXPECT_FALSE(map->MovementRasters[WaterLayer]);
}

TEST(MapFile, KeysMayComeInAnyOrder) {
    SmallMap map(SmallMap::Text(R"(UseAtmoGlow false GlobalPollution 2.5 DrawInternalBorders 3.5 MapScale 3
        DynamicBorderScaling -1 SpecularColor RGB 51 102 255 MIN_SHORE_DIST 4.000000
        Modifications mod 3 4 1 77 mod 5 6 2 40000 wmap 2
        UnitFilter FilterBitscale 7 FactionBitscale 3 UTStamper 5 exclude 3 7 900 UTStamper_end PeaceTimer 600)"));
    EXPECT_FALSE(map->UseAtmoGlow);
    EXPECT_EQ(map->GlobalPollution, 2.5f);
    EXPECT_EQ(map->DrawInternalBorders, 2);
    EXPECT_EQ(map->DynamicBorderScaling, 0);
    EXPECT_EQ(map->SpecularColor, Rgb(51, 102, 255));
    EXPECT_EQ(map->MIN_SHORE_DIST, 4);
    EXPECT_EQ(map->Modifications.size(), 2u);
    EXPECT_EQ(map->Modifications[1].area, 40000);
    EXPECT_EQ(map->UnitFilter->Allowed.count(), 798u);
    EXPECT_EQ(map->PeaceTimer, 600);
}

TEST(MapFile, ABadFileIsOneMessageAndNoMap) {
    struct {
        const char* further;
        const char* message;
    } cases[] = {
        {"WaterMap \"Maps/missing\"", "Maps/missing"},
        {"Cities FromFile \"a\" Generate From \"missing.txt\"", "File does not exists: missing.txt"},
        {"LandingPairs \"missing\"", "missing"},
        {"Cities\nSomewhere;12x;0.5;0.5\nEND", "Number expected"},
        {"Cities\nSomewhere;12;48 51 24 X;2 21 3 E\nEND", ") Wrong coordinates: 48 51 24 X"},
    };
    for (const auto& c : cases) {
        SmallMap map("", true, false);
        try {
            map.Read(SmallMap::Text(c.further));
            ADD_FAILURE() << c.further;
        } catch (const DataError& error) {
            EXPECT_THAT(error.what(), HasSubstr(c.message));
        }
        EXPECT_EQ(CurrentMap, nullptr);
        EXPECT_EQ(GetGameDifficulty(), 2);
    }
}

TEST(MapFile, NoMapWritesOverWhatIsThePlayersOrTheGames) {
    SmallMap map("", true, false);
    map.Put("Maps/towns.txt", SmallMap::DefaultCities);
    map.Put("Units/Units.txt", "the game's");
    map.Put("Maps/earth_8.txt", "the game's");
    auto writes = [&](const std::string& name) {
        map.Read(SmallMap::Text("", "FromFile \"" + name + "\" Generate From \"Maps/towns.txt\""));
        return std::filesystem::exists(map.folders.User() + name);
    };
    for (int time = 0; time < 2; time++) EXPECT_TRUE(writes("Maps/made.txt"));
    const std::string own = map.folders.User() + "Maps/my_own.txt";
    TestFolders::Put(own, "MAP Name \"Mine\"");
    EXPECT_THROW(writes("Maps/my_own.txt"), DataError);
    EXPECT_EQ(TestFolders::Text(own), "MAP Name \"Mine\"");
    for (const char* name : {"VARN.CFG", "identity.key", "Saves/1/world.txt", "SAVES_MP/1/network.bin",
                             "WarPlanner/save1.wp", "units/units.txt", "Maps/earth_8.txt", "Maps/earth_8.txt1.bin",
                             "Maps/earth_8.txt1.distibution", "Maps/earth_8.txt.result"}) {
        EXPECT_THROW(writes(name), DataError) << name;
        EXPECT_FALSE(std::filesystem::exists(map.folders.User() + name)) << name;
    }
}

TEST(MapFile, AnUnknownKeyEndsTheReadingButNotTheLoad) {
    InterfaceReady = true;
    SmallMap map(SmallMap::Text("CityScaling 7\nMapScall 2\nUnitScaling 7"));
    InterfaceReady = false;
    EXPECT_THAT(MessagePopupState.text, HasSubstr("Maps/small.txt, formatting error line"));
    CloseMessagePopup();
    EXPECT_EQ(map->CityScaling, 7);
    EXPECT_NE(map->UnitScaling, 7);
    EXPECT_EQ(FindCityByName("Bea", true)->Owner, 1);
}

TEST(MapFile, TenPlayersFitAndElevenDoNot) {
    std::string players;
    for (int i = 0; i < 8; i++) players += "Player \"P" + std::to_string(i) + "\" ";
    std::string text = SmallMap::Text();
    text.insert(text.find("Cities"), players);
    SmallMap map(text);
    EXPECT_EQ(PlayerCount, 10);
    text.insert(text.find("Cities"), "Player \"TOO_MANY\" ");
    EXPECT_THROW(map.Read(text), DataError);
}

TEST(MapFile, CitiesOfDegreesStandWhereTheyShould) {
    SmallMap map(SmallMap::Text("", "\nParis;2000000;48 51 24 N;2 21 3 E\nLima;-5;12 3 0 S;77 2 0 W\nEND;;;\n"), false);
    ASSERT_EQ(map->Cities.size(), 2u);
    EXPECT_NEAR(map->Cities[0]->Position.mapY, 0.5 - 48.8567 / 180, 1e-5);
    EXPECT_NEAR(map->Cities[0]->Position.mapX, 0.5 + 2.3508 / 360, 1e-5);
    EXPECT_GT(map->Cities[1]->Position.mapY, 0.5f);
    EXPECT_LT(map->Cities[1]->Position.mapX, 0.5f);
    EXPECT_EQ(map->Cities[1]->Population.reference, 0);
}

TEST(MapFile, CountriesMayComeFromAPicture) {
    SmallMap map("", true, false);
    Pixels picture(128, 64);
    for (int y = 16; y < 48; y++)
        for (int x = 0; x < 128; x++) {
            bool red = x < 20 || x >= 108, blue = x >= 20 && x < 20 + y;
            if (!red && !blue) continue;
            uint8_t* pixel = &picture.data[(y * 128 + x) * 4];
            pixel[red ? 0 : 2] = pixel[3] = 255;
        }
    picture.data[(30 * 128 + 5) * 4] = 0;  // too small a hole
    std::vector<uint8_t> png = EncodePng(picture);
    map.Put("Maps/owners.png", std::string(png.begin(), png.end()));

    std::string text = SmallMap::Text();
    size_t from = text.find("MultiCountry"), player = text.find("Player"), cities = text.find("Cities");
    std::string players = text.substr(player, cities - player);
    for (const char* generate : {"Generate from \"Maps/owners.png\" filter 1000\n", ""}) {  // then from its files
        map.Read(text.substr(0, from) + players + generate + text.substr(cities));
        struct {
            float x, y;
            int owner;
        } places[] = {{0.99f, 0.5f, 0}, {0.01f, 0.5f, 0},      {5.5f / 128, 30.5f / 64, 0}, {0.2f, 0.3f, 1},
                      {0.45f, 0.7f, 1}, {0.5f, 0.3f, NoOwner}, {0.99f, 0.1f, NoOwner},      {0.7f, 0.5f, NoOwner}};
        for (const auto& place : places) {
            int32_t cell = 0;
            map->SampleOwnershipRaster(place.x, place.y, cell);
            EXPECT_EQ(DecodeCellOwner(cell), place.owner) << place.x << " " << place.y;
            for (int owner : {0, 1})
                EXPECT_EQ(map->PlayerBorderSets[owner]->ContainsPoint(place.x, place.y, true), place.owner == owner)
                    << place.x << " " << place.y;
        }
    }
}

TEST(MapFile, CitiesInTheWaterMoveAshore) {
    SmallMap map(SmallMap::Text("", "Absolute\nAda;1000000;0.3;0.3\nWet;1000000;0.3;0.3\nEND\n"));
    map->RegionRaster.Publish(nullptr);
    map->Cities[1]->MoveTo(0.2f, 0.4f);
    MoveCitiesOntoLand(*CurrentMap);
    EXPECT_FALSE(map->Cities[0]->Relocated);
    EXPECT_TRUE(map->Cities[1]->Relocated);
    EXPECT_NEAR(map->Cities[1]->Position.mapX, 0.29f, 0.04f);
    EXPECT_NEAR(map->Cities[1]->Position.mapY, 0.4f, 0.04f);

    // A ship that ran aground from the west: the sea behind it is nearer than the one ahead.
    RasterReader sea = map->MovementRasters[WaterLayer].Read();
    EXPECT_GE(FindNearestWaterPoint(*sea, {0.27f, 0.5f}, Vec2{0.26f, 0.5f})->x, 0.26f);
}

// Writes the section as a save does and reads it again.
static std::string Save(SmallMap& map) {
    FileStruct file;
    file.Open("SAVES/world.txt", "wt", true);
    map->WriteMapSection(file, "SAVES/world.txt.remap.txt");
    file.Printf("UID UnitCounter 1  MissileCounter 1\n");
    file.Close();
    return TestFolders::Text(map.folders.User() + "SAVES/world.txt");
}

TEST(MapFile, ASaveBringsBackTheGame) {
    SmallMap map(SmallMap::Text("TimeToAutoDeploy 123 Modifications mod 40 20 2 9 wmap 1"));
    // Names with quotes, a city in a region that was lost to nobody, and one on land that two players share.
    map->Name = "The \"small\" map";
    map->Regions[1]->Owner = -1;
    map->Regions[2]->Owner = 1;
    map->Regions[2]->OccupiedSince = 5000000000;
    map->RegionRenames.insert(map->RegionRenames.begin(), {"Alpha", "A \"quoted\" name"});
    City& bea = *map->Cities[1];
    bea.Population.reference = 17;
    bea.ToldAsTaken.reference = true;
    bea.DisplayName = "Bee";
    map->Cities[3]->MoveTo(0.3f, 0.5f);
    map.world.peaceTimer = 6000000000;
    std::vector<uint32_t> ids;
    for (const auto& city : map->Cities) ids.push_back(city->UID);
    std::string first = Save(map);

    auto load = [&] {
        map.map.reset();
        GuardedLoad guard;
        Parser reader;
        ASSERT_TRUE(reader.OpenFile("SAVES/world.txt"));
        map.map = std::make_unique<MapStruct>(reader, nullptr, false);
        EXPECT_TRUE(reader.MatchKeyword("UID"));
    };
    load();
    EXPECT_EQ(map->Name, "The \"small\" map");
    EXPECT_EQ(map->TimeToAutoDeploy, 123);
    EXPECT_EQ(map->PeaceTimer, 6000000000);
    EXPECT_EQ(map->Regions[0]->DisplayName, "A \"quoted\" name");
    EXPECT_EQ(map->Regions[1]->Owner, -1);
    EXPECT_EQ(map->Regions[2]->OriginalOwner, 0);
    EXPECT_EQ(map->Regions[2]->OccupiedSince, 5000000000);
    ASSERT_EQ(map->Cities.size(), 4u);
    for (size_t i = 0; i < 4; i++) EXPECT_EQ(map->Cities[i]->UID, ids[i]);
    EXPECT_EQ(map->Cities[1]->Owner, 1) << "its last one";
    EXPECT_EQ(map->Cities[1]->Population.reference, 17);
    EXPECT_EQ(map->Cities[1]->OriginalPopulation, 2000000);
    EXPECT_TRUE(map->Cities[1]->ToldAsTaken.head);
    EXPECT_EQ(map->Cities[1]->DisplayName, "Bee");
    EXPECT_EQ(map->Cities[2]->Owner, 1);
    EXPECT_EQ(map->Cities[3]->Owner, 1);  // its region's

    // From then on a save reads back as it was written.
    map.world.peaceTimer = 6000000000;
    std::string second = Save(map);
    load();
    map.world.peaceTimer = 6000000000;
    EXPECT_EQ(Save(map), second);
}

#include <memory>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "build_folders.h"
#include "core/failure.h"
#include "core/files/folders.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "nav/layer_graph.h"
#include "nav/path_search.h"
#include "players/land/region_links.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/route.h"
#include "state/world_state.h"

// A map of the data folder as a new game has it.
struct LoadedMap {
    explicit LoadedMap(const char* name) {
        EXPECT_TRUE(al_init() && al_init_font_addon() && al_init_ttf_addon());  // names are measured
        SetDataFolder(BuiltDataFolder);
        SetThreadWorldState(&world);
        GuardedLoad guard;
        Parser reader;
        EXPECT_TRUE(reader.OpenFile(name));
        map = std::make_unique<MapStruct>(reader, &setup, true);
        BuildRegionLinks();
    }
    ~LoadedMap() {
        map.reset();
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
        SetDataFolder("");
    }
    WorldState world;
    GameParameters setup;
    std::unique_ptr<MapStruct> map;
};

class EarthMap : public testing::Test {
  protected:
    static void SetUpTestSuite() { loaded = std::make_unique<LoadedMap>("Maps/earth_8.txt"); }
    static void TearDownTestSuite() { loaded.reset(); }

    static GlobePoint At(float latitude, float longitude) {
        return GlobePoint(0.5f + longitude / 360, 0.5f - latitude / 180);
    }
    // How many kilometres the way from one place to the other has; 0 when there is none.
    float Way(int layer, GlobePoint from, GlobePoint to) {
        Route route;
        bool found = SearchGeneral(route, *map->CPGraphSlots[layer], *map->MovementRasters[layer].Read(), from, to);
        return found ? route.total * KmPerRadian : 0;
    }
    static inline std::unique_ptr<LoadedMap> loaded;
    MapStruct* map = loaded->map.get();
};

TEST_F(EarthMap, IsReadyForTenNations) {
    EXPECT_EQ(PlayerCount, 10);
    EXPECT_EQ(map->Regions.size(), 60u);
    for (int layer : {WaterLayer, LandLayer, SubmergedLayer}) EXPECT_LT(map->CPGraphSlots[layer]->commonNodes, 1200u);
    size_t links = 0;
    for (const auto& region : map->Regions) {
        EXPECT_TRUE(!region->IsOwned() || region->Cities.size() >= 3) << region->Name;
        for (const City* city : region->Cities) EXPECT_GE(city->LandArea, 1) << city->Name;
        links += region->Links.size();
        for (const RegionLink& link : region->Links)
            EXPECT_FALSE(link.Pairs.empty()) << region->Name << " to " << link.Region->Name;
    }
    EXPECT_EQ(links, 192u);  // 96 borders on land
}

TEST_F(EarthMap, StraitsAreOpenToThoseWhoPassThem) {
    constexpr int ships = 1 << WaterLayer, ground = 1 << LandLayer;
    struct {
        const char* name;
        float latitude, longitude;
        int movers;
    } straits[] = {
        {"Suez", 30.6f, 32.4f, ships | ground},
        {"Panama", 9.1f, -79.7f, ships | ground},
        {"Bosporus", 41.0f, 29.0f, ships | ground},
        {"Great Belt", 55.4f, 11.0f, ships | ground},
        {"Gibraltar", 36.0f, -5.6f, ships},
        {"Dover", 51.0f, 1.4f, ships},
        {"North Channel", 55.0f, -5.5f, ships},
        {"Kattegat", 57.8f, 11.0f, ships},
        {"Dardanelles", 40.1f, 26.4f, ships},
        {"Kerch", 45.2f, 36.6f, ships},
        {"White Sea", 67.0f, 41.4f, ships},
        {"Bab el-Mandeb", 12.6f, 43.3f, ships},
        {"Hormuz", 26.6f, 56.5f, ships},
        {"Malacca", 1.2f, 103.6f, ships},
        {"Sunda", -5.9f, 105.8f, ships},
        {"Lombok", -8.4f, 115.9f, ships},
        {"Torres", -10.3f, 142.3f, ships},
        {"Korea", 34.7f, 129.2f, ships},
        {"Tsugaru", 41.5f, 140.6f, ships},
        {"La Perouse", 45.8f, 142.1f, ships},
        {"Tatar", 52.2f, 141.6f, ships},
        {"Cook", -41.2f, 174.5f, ships},
        {"Juan de Fuca", 48.2f, -123.8f, ships},
        {"Messina", 38.2f, 15.6f, ground},
        {"Kanmon", 34.0f, 130.9f, ground},
        {"Seto", 34.4f, 133.8f, ground},
        {"Johor", 1.4f, 103.8f, ground},
        {"Öresund", 55.6f, 12.9f, ground},
        {"Little Belt", 55.5f, 9.8f, ground},
        {"Bahrain", 26.1f, 50.4f, ground},
        {"Perekop", 46.1f, 33.7f, ground},
        {"Kiel", 54.2f, 9.5f, ground},
        {"Magellan", -53.3f, -70.5f, ground},
        {"Maracaibo", 11.0f, -71.6f, ground},
        {"Palk", 9.2f, 79.6f, 0},
        {"Caspian", 42.0f, 50.5f, 0},
    };
    for (const auto& strait : straits) {
        GlobePoint place = At(strait.latitude, strait.longitude);
        int32_t water = 0, land = 0;
        map->SampleRaster(place.mapX, place.mapY, WaterLayer, water);
        map->SampleRaster(place.mapX, place.mapY, LandLayer, land);
        EXPECT_EQ(DecodeCellTerrainClass(water) == TerrainWater, (strait.movers & ships) != 0) << strait.name;
        EXPECT_EQ(DecodeCellTerrainClass(land) == TerrainLand, (strait.movers & ground) != 0) << strait.name;
    }
}

TEST_F(EarthMap, WaysLeadWhereTheyDoOnEarth) {
    GlobePoint mediterranean = At(33, 30), redSea = At(20, 38.5f), blackSea = At(43, 34), baltic = At(58, 20);
    GlobePoint caribbean = At(14, -76), pacific = At(5, -82), paris = At(48.8f, 2.4f), london = At(51.5f, -0.5f);
    GlobePoint peking = At(39.9f, 116), cairo = At(30, 31), capeTown = At(-33, 20);
    struct {
        const char* name;
        int layer;
        GlobePoint from, to;
        float shortest, longest;  // in kilometres
    } ways[] = {
        {"through Suez", WaterLayer, mediterranean, redSea, 1500, 2500},
        {"through Panama", WaterLayer, caribbean, pacific, 1000, 2200},
        {"round Europe", WaterLayer, blackSea, baltic, 8000, 13000},
        {"over Asia", LandLayer, paris, peking, 8000, 11000},
        {"along Africa", LandLayer, cairo, capeTown, 6500, 9500},
        {"over the Channel", LandLayer, london, paris, 0, 0},
    };
    for (const auto& way : ways) {
        float length = Way(way.layer, way.from, way.to);
        EXPECT_GE(length, way.shortest) << way.name;
        EXPECT_LE(length, way.longest) << way.name;
    }
}

TEST(MiddleSeaMap, IsReadyForFourNations) {
    LoadedMap loaded("Maps/middle_sea.txt");
    EXPECT_EQ(PlayerCount, 4);
    for (const auto& region : loaded.map->Regions) {
        EXPECT_EQ(region->IsOwned(), region->Cities.size() >= 3) << region->Name;
        for (const RegionLink& link : region->Links)
            EXPECT_FALSE(link.Pairs.empty()) << region->Name << " to " << link.Region->Name;
    }
}

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/folders.h"
#include "core/parser.h"
#include "core/world_slot.h"
#include "menus/game_parameters.h"
#include "players/player.h"
#include "session/world_state.h"
#include "world/map_struct.h"

// The starter map as the data folder holds it.
class EarthMap : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        ASSERT_TRUE(al_init() && al_init_font_addon() && al_init_ttf_addon());  // names are measured
        SetDataFolder(DATA_FOLDER);
        SetThreadWorldState(&world);
        GuardedLoad guard;
        Parser reader;
        ASSERT_TRUE(reader.OpenFile("Maps/earth_8.txt"));
        map = new MapStruct(reader, &setup, true);
    }
    static void TearDownTestSuite() {
        delete map;
        map = nullptr;
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
        SetDataFolder("");
    }
    static inline WorldState world;
    static inline GameParameters setup;
    static inline MapStruct* map = nullptr;
};

TEST_F(EarthMap, HasItsNationsRegionsAndCities) {
    EXPECT_EQ(PlayerCount, 10);
    EXPECT_EQ(map->Regions.size(), 60u);
    EXPECT_GT(map->Cities.size(), 300u);
    for (const auto& city : map->Cities) {
        int32_t cell = 0;
        map->SampleRaster(city->Position.mapX, city->Position.mapY, LandLayer, cell);
        EXPECT_EQ(DecodeCellTerrainClass(cell), TerrainLand) << city->Name;
    }
}

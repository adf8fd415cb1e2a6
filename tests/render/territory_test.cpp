#include <algorithm>

#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/parser.h"
#include "core/world_slot.h"
#include "menus/game_parameters.h"
#include "nav/border_set.h"
#include "players/player.h"
#include "render/map_overlays.h"
#include "render/territory_drawing.h"
#include "session/world_state.h"
#include "test_display.h"
#include "world/map_struct.h"

// The small starter map on a black screen.
class Territories : public testing::Test {
  protected:
    Territories() {
        SetThreadWorldState(&world);
        GuardedLoad guard;
        Parser reader;
        EXPECT_TRUE(reader.OpenFile("Maps/middle_sea.txt"));
        map = std::make_unique<MapStruct>(reader, &setup, true);
        CurrentMap = map.get();
        LocalPlayer = -1;
    }
    ~Territories() override {
        map.reset();
        CurrentMap = nullptr;
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
    }

    // How many pixels hold more than this much light.
    int Draw(float scale, int light, const char* name) {
        map->MapScale = scale;
        map->UpdateView();
        map->MapShiftX = 640 - 0.5458f * map->FlatMapWidth;
        map->MapShiftY = 360 - 0.2778f * map->FlatMapHeight - map->FlatMapOffsetY;
        map->UpdateView();
        al_clear_to_color(al_map_rgb(0, 0, 0));
        DrawPlayerBorders(*map, true);
        Pixels screen = TestDisplay::Screen(name);
        int count = 0;
        for (int y = 0; y < screen.height; y++)
            for (int x = 0; x < screen.width; x++) {
                const uint8_t* pixel = screen.At(x, y);
                count += std::max({pixel[0], pixel[1], pixel[2]}) > light;
            }
        return count;
    }

    TestDisplay display;
    WorldState world;
    GameParameters setup;
    std::unique_ptr<MapStruct> map;
};

TEST_F(Territories, NamesAndTintsShowFromAfarOnly) {
    map->MinDiscolorZoom = 5;
    map->MaxDiscolorZoom = 6;
    int far = Draw(5, 8, "territories_far"), close = Draw(6, 8, "territories_close");
    EXPECT_GT(close, 1000);  // borders stay
    EXPECT_GT(far, 3 * close);
    EXPECT_FALSE(map->PlayerBorderSets[0]->LabelLayouts.empty());
}

TEST_F(Territories, OwnLandIsTinted) {
    map->MinDiscolorZoom = -1;
    map->MaxDiscolorZoom = 0;
    int strange = Draw(5, 8, "territories_strange");
    LocalPlayer = 0;
    EXPECT_GT(Draw(5, 8, "territories_own"), strange + 10000);
}

TEST_F(Territories, ValuesOfRegionsNeedValues) {
    map->DrawOwnershipOverlay = ~0u;
    al_clear_to_color(al_map_rgb(0, 0, 0));
    DrawRegionValueOverlay(*map, true, 0);  // no statistics yet: all 0
    Pixels screen = TestDisplay::Screen();
    EXPECT_TRUE(std::ranges::all_of(screen.data, [](uint8_t part) { return part == 0 || part == 255; }));
}

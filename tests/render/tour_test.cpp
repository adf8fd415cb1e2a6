/*
 * Flies the map camera to a row of places on an earth map, flat and as a globe, and fails where
 * the background shows through the map. At each stop FlyTo draws unseen frames until the tiles
 * have arrived, a named picture is taken, and CountHoles draws the same view on two backgrounds
 * and compares them. The world, the player table and the UI clock are globals, so the fixture sets
 * them up and clears them again.
 */
#include <memory>

#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/gpu_queue.h"
#include "graph/text.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/tile_streaming.h"
#include "render/water.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"
#include "test_display.h"
#include "ui/hud_skin.h"

namespace {

struct Stop {
    const char* name;
    bool globe;
    float scale, x, y;
};

// One flight over the real Earth, with everything that a frame draws.
class Tour : public testing::Test {
  protected:
    Tour() {
        LoadHudSkin("UI/UI.txt");
        InitWater();
        StartBigTextureStreaming();
        SetThreadWorldState(&world);
        displayWorld = &world;
        GuardedLoad guard;
        Parser reader;
        EXPECT_TRUE(reader.OpenFile("Maps/earth_8.txt"));
        map = std::make_unique<MapStruct>(reader, &setup, true);
        LocalPlayer = -1;
    }
    // The map goes first, while the world and the tile streaming it was drawn with are still
    // there. Left to the member's own destructor it would outlive both.
    ~Tour() override {
        map.reset();
        StopBigTextureStreaming();
        ReleaseWaterResources();
        displayWorld = nullptr;
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
    }

    void Frame(ALLEGRO_COLOR background) {
        UITick++;
        UITickAdvanced = true;
        al_clear_to_color(background);
        RunGpuQueue();
        DrawWorld(*map, false);
        FlushAllTextLayers();
    }

    void FlyTo(const Stop& stop) {
        map->GlobeView = stop.globe;
        // Scale and target are set alike, so no zoom is left under way. UpdateView has to take in
        // the scale before the shift for the point is worked out.
        map->MapScale = map->TargetMapScale = stop.scale;
        UpdateView(*map);
        ShiftForMapPoint(*map, stop.x, stop.y, map->MapShiftX, map->MapShiftY);
        NormaliseView(*map);
        constexpr int framesToFadeIn = 32;
        TestDisplay::Unseen([&] {
            // At least 32 frames, then more for as long as tiles are waiting.
            for (int frame = 0; frame < framesToFadeIn || CountWaitingTiles() > 0; frame++) Frame({});
        });
        Frame(al_map_rgb(10, 18, 24));
    }

    // Pixels of the map through which the background shows.
    int CountHoles() {
        // An opaque pixel looks the same on both backgrounds, while a hole has red 0 on black and
        // 255 on magenta. The limit of 100 lets small differences between the two frames pass.
        Frame(al_map_rgb(0, 0, 0));
        const Pixels onBlack = TestDisplay::Screen();
        Frame(al_map_rgb(255, 0, 255));
        const Pixels onMagenta = TestDisplay::Screen();
        auto isOnMap = [&](int column, int row) {
            float x, y;
            return ScreenToMapInView(*map, float(column), float(row), x, y) && y > 0 && y < 1;
        };
        // A pixel counts only if the points three pixels away on all four diagonals are on the map
        // too, which leaves out the soft edge of the globe.
        constexpr int rim = 3;
        int holes = 0;
        for (int y = 0; y < onBlack.height; y++)
            for (int x = 0; x < onBlack.width; x++)
                holes += onMagenta.At(x, y)[0] - onBlack.At(x, y)[0] > 100 && isOnMap(x - rim, y - rim) &&
                         isOnMap(x + rim, y + rim) && isOnMap(x - rim, y + rim) && isOnMap(x + rim, y - rim);
        return holes;
    }

    // Members are built in this order and destroyed in reverse, so the display is there before the
    // skin loads and outlasts the map.
    TestDisplay display;
    WorldState world;
    GameParameters setup;
    std::unique_ptr<MapStruct> map;
};

}  // namespace

TEST_F(Tour, TheEarthHasNoHoles) {
    const Stop stops[] = {
        {"tour_0_whole_map", false, 1, 0.5f, 0.5f},         {"tour_1_date_line", false, 6, 0.999f, 0.17f},
        {"tour_2_north_pole", true, 5, 0.3f, 0.001f},       {"tour_3_south_pole", true, 5, 0.6f, 0.999f},
        {"tour_4_close", false, 9, 0.54f, 0.25f},           {"tour_5_closest", false, 24, 0.535f, 0.27f},
        {"tour_6_globe_africa", true, 1.4f, 0.55f, 0.4f},   {"tour_7_globe_asia", true, 1.4f, 0.8f, 0.4f},
        {"tour_8_globe_date_line", true, 1.4f, 0.0f, 0.4f}, {"tour_9_globe_america", true, 1.4f, 0.28f, 0.4f},
        {"tour_north_edge", false, 24, 0.3f, 0.02f},        {"tour_tilted_north", true, 6.6f, 0.4f, 0.056f},
        {"tour_tilted_pole", true, 20, 0.3f, 0.001f},
    };
    for (const Stop& stop : stops) {
        FlyTo(stop);
        // The picture is taken before CountHoles draws over the screen.
        TestDisplay::Screen(stop.name);
        EXPECT_EQ(CountHoles(), 0) << stop.name;
    }
}

/*
 * Checks that streamed ground tiles appear at the right place and level, flat, on the globe and
 * tilted, and that streaming survives being cut short. The painted pictures carry their own map
 * position and level in their colours, so CheckPlaces() can compare the screen with what the
 * camera says about each pixel. The constructor writes the pictures before it opens the set; a
 * test then aims with Look() and draws once or until no tile is waiting. Streaming is stopped
 * before the display and the map are destroyed.
 */
#include <cmath>
#include <memory>

#include <gtest/gtest.h>

#include "core/memory/bit_stream.h"
#include "core/stop_hooks.h"
#include "core/threads/parallel.h"
#include "graph/display.h"
#include "render/big_texture.h"
#include "render/globe.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/scene.h"
#include "render/terrain.h"
#include "render/tile_store.h"
#include "render/tile_streaming.h"
#include "state/map/map_struct.h"
#include "test_display.h"

namespace {

// A world whose colours tell the place: red grows to the east, green to the south. Blue tells the level, 0 is the
// picture of the whole map.
Pixels Paint(int width, int height, double west, double east, double north, double south, int blue) {
    Pixels pixels(width, height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            uint8_t* pixel = pixels.At(x, y);
            // The half is for the centre of the pixel. A tile at column 3 of 8 starts at 0.375, so
            // its leftmost red is 95.
            pixel[0] = uint8_t(255 * (west + (x + 0.5) / width * (east - west)));
            pixel[1] = uint8_t(255 * (north + (y + 0.5) / height * (south - north)));
            pixel[2] = uint8_t(blue);
            pixel[3] = 255;
        }
    return pixels;
}

class Ground : public testing::Test {
  protected:
    Ground() {
        display.PutPicture("Ground/default.png", Paint(1024, 512, 0, 1, 0, 1, 0));
        // The levels have 4, 8 and 16 tiles across and as many rows. The last one lacks its four
        // top and bottom rows, so nearer the poles coarser levels must do.
        PutRows(0, 0, 4);
        PutRows(1, 0, 8);
        PutRows(2, 4, 12);  // around the equator
        StartBigTextureStreaming();
        map->Texture = OpenBigTexture("Ground", false);
        map->TextureImage = map->Texture->Image;
        // Without highlights and glow the colours on the screen stay those that were painted.
        map->SpecularColor = {0, 0, 0, 1};
        map->UseAtmoGlow = false;
    }
    ~Ground() override { StopBigTextureStreaming(); }

    void PutRows(int level, int first, int last) {
        int across = 4 << level;

        // One number stands for column and row. At level 2 the rows 4 to 12 are the tiles 64 to
        // 191, and tile 70 is column 6 in row 4.
        ParallelFor(size_t(first * across), size_t(last * across), 1, [&](size_t from, size_t to) {
            for (size_t tile = from; tile < to; tile++) {
                int column = int(tile) % across, row = int(tile) / across;
                display.PutPicture(
                    GetTileFileName("Ground", ".png", TileFile::Colour, level, column, row, 2048 << level),
                    Paint(512, 256, double(column) / across, double(column + 1) / across, double(row) / across,
                          double(row + 1) / across, 40 + 40 * level));
            }
        });
    }

    // Level ground, but drawn as relief: close by, the view tilts.
    void PutRelief() {
        HeightMesh mesh = MakeTileGrid(8, 4);
        HeightMeshForm packing;
        packing.counts = {int32_t(mesh.vertices.size()), int32_t(mesh.indices.size())};
        BitStream stream;
        BitExchange form = BitExchange::Writer(stream);
        Exchange(form, mesh, packing);
        std::string bytes(reinterpret_cast<const char*>(stream.Data()), stream.ByteCount()), list;
        // All 16 * 16 tiles of level 2 share one mesh. They go column by column here, and the list
        // gets the counts in that same order.
        for (int tile = 0; tile < 256; tile++) {
            display.Put(GetTileFileName("Ground", ".png", TileFile::Relief, 2, tile / 16, tile % 16, 8192), bytes);
            list.append(reinterpret_cast<const char*>(&packing.counts), sizeof packing.counts);
        }
        display.Put("Ground/HEIGHT_MESH/2/meshinfo.bin", list);
        // Opened again now that the relief files are there.
        map->Texture = OpenBigTexture("Ground", false);
    }

    void Look(bool globe, float scale, float x, float y) {
        map->GlobeView = globe;
        // The target is set along with the scale, so no zoom is under way.
        map->MapScale = map->TargetMapScale = scale;
        // The shift for a map point depends on the scale, so the view is brought up to date first.
        UpdateView(*map);
        ShiftForMapPoint(*map, x, y, map->MapShiftX, map->MapShiftY);
        NormaliseView(*map);
    }

    void Draw() {
        al_clear_to_color(al_map_rgb(0, 0, 0));
        map->GlobeView ? UpdateGlobeTerrain(*map) : UpdateFlatTerrain(*map);
        // The projection of the screen is set again after the terrain update and before the ground
        // is drawn.
        RestoreScreenProjection();
        map->GlobeView ? DrawGlobe(*map) : DrawFlatGround(*map);
    }
    void DrawUntilComplete() {
        // A drawn frame can ask for further tiles, so one count of 0 isn't enough. It takes five
        // in a row, and a waiting tile starts the count anew.
        for (int quiet = 0; quiet < 5; quiet = CountWaitingTiles() ? 0 : quiet + 1) Draw();
    }

    // Compares what every seventh pixel shows with the place it stands for, and gives the most frequent blue.
    int CheckPlaces(const char* name) {
        Pixels screen = TestDisplay::Screen(name);
        int wrong = 0, seen = 0, blues[256] = {};
        for (int sy = 3; sy < screen.height; sy += 7)
            for (int sx = 3; sx < screen.width; sx += 7) {
                float x, y;
                // Skips what lies off the map, and the strip at the date line, where red jumps
                // from 255 to 0 and neighbouring pixels blend.
                if (!ScreenToMapInView(*map, float(sx) + 0.5f, float(sy) + 0.5f, x, y) || x < 0.02f || x > 0.98f)
                    continue;
                const uint8_t* pixel = screen.At(sx, sy);
                seen++;
                // A difference of 4 in 255 is about 1.6 percent of the map.
                wrong += std::fabs(float(pixel[0]) - x * 255) > 4 || std::fabs(float(pixel[1]) - y * 255) > 4;
                blues[pixel[2]]++;
            }
        // Keeps the check from passing on a screen that shows hardly any ground.
        EXPECT_GT(seen, 1000) << name;
        EXPECT_LT(wrong, seen / 25) << name;  // the globe's grid lies on some
        // If two are equally frequent, the lower one is given.
        return int(std::max_element(blues, blues + 256) - blues);
    }

    TestDisplay display;
    std::unique_ptr<MapStruct> map = std::make_unique<MapStruct>();
};

}  // namespace

// Blue names the level expected once all is loaded: 40, 80 and 120 for levels 0 to 2, and 0 where
// the globe is far enough away for the picture of the whole map.
TEST_F(Ground, EveryPixelShowsItsPlace) {
    const struct {
        const char* name;
        bool globe;
        float scale, x, y;
        int blue;
    } views[] = {
        {"flat_whole", false, 1, 0.5f, 0.5f, 40},  {"flat_date_line", false, 1.6f, 0.98f, 0.4f, 40},
        {"flat_near", false, 3, 0.01f, 0.45f, 80}, {"flat_nearest", false, 9, 0.3f, 0.55f, 120},
        {"globe_whole", true, 1, 0.2f, 0.4f, 0},   {"globe_pole", true, 1.5f, 0.6f, 0.02f, 0},
        {"globe_near", true, 5, 0.4f, 0.5f, 120},
    };
    for (const auto& view : views) {
        Look(view.globe, view.scale, view.x, view.y);
        Draw();
        CheckPlaces("first");  // other levels and the whole map stand in
        DrawUntilComplete();
        EXPECT_EQ(CheckPlaces(view.name), view.blue) << view.name;
    }
}

TEST_F(Ground, SoItDoesWhenTheViewTilts) {
    PutRelief();
    for (bool globe : {false, true})
        for (float scale : {5.0f, 9.5f}) {
            Look(globe, scale, 0.4f, 0.5f);
            // Without the tilt this would merely repeat the test above.
            ASSERT_TRUE(map->TerrainView);
            DrawUntilComplete();
            std::string name = (globe ? "tilted_globe_" : "tilted_flat_") + std::to_string(int(scale));
            EXPECT_EQ(CheckPlaces(name.c_str()), 120) << name;
        }
}

TEST_F(Ground, TheGlobeDoesWithoutNarrowedTiles) {
    // Adds the northern rows that the fixture left out. The view at 0.14 is in row 2, as 0.14 * 16
    // = 2.24, so level 2 has to show there.
    PutRows(2, 0, 4);
    map->Texture = OpenBigTexture("Ground", false);
    Look(true, 5, 0.4f, 0.14f);
    DrawUntilComplete();
    EXPECT_EQ(CheckPlaces("globe_north"), 120);
}

TEST_F(Ground, StreamingEndsAtAnyMoment) {
    Look(false, 9, 0.3f, 0.5f);
    Draw();
    // Makes sure that the abort comes while tiles are still on their way.
    EXPECT_GT(CountWaitingTiles(), 0);
    EXPECT_TRUE(AbortBigTextureCycle());
    // Another set takes the place of one whose tiles are on their way.
    Draw();
    map->Texture = OpenBigTexture("Ground", false);
    Draw();
    RunStopHooks();
    EXPECT_TRUE(AbortBigTextureCycle());
    // Drawing has to go on after the hooks and a second abort; there is no picture to compare.
    Draw();
}

TEST_F(Ground, TilesComeBackAfterTheCardLostThem) {
    Look(false, 3, 0.3f, 0.5f);
    DrawUntilComplete();
    ReleaseGraphicsForDeviceReset();
    Draw();
    // The first frame after the loss has just the picture of the whole map, and level 1 returns
    // once its tiles are loaded again.
    EXPECT_EQ(CheckPlaces("after_loss"), 0);
    DrawUntilComplete();
    EXPECT_EQ(CheckPlaces("after_loss"), 80);
}

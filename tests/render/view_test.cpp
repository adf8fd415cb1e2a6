/*
 * Checks the arithmetic of the map camera without drawing anything: from screen to map and back,
 * zooming, flights and the limits of the view. The fixture only sets a display size and holds a
 * bare map. Look then puts one of four views, flat or globe and with or without relief, over the
 * point 0.3, 0.45. Map coordinates run from 0 to 1, and x wraps around, so comparisons have to
 * allow for the seam.
 */
#include <random>

#include <gtest/gtest.h>

#include "core/ui_clock.h"
#include "graph/display.h"
#include "render/big_texture.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

namespace {

struct ViewTest : testing::Test {
    ViewTest() {
        DisplaySize = {1920, 1080};
        relief.Levels = {{2048, false}, {8192, true}};
        UITick = 1000;
    }
    ~ViewTest() override { DisplaySize = {}; }

    void Look(bool globe, bool terrain, float scale) {
        map->Texture = terrain ? &relief : nullptr;
        map->GlobeView = globe;
        map->MapScale = scale;
        // The first update gives the view its size at this scale, from which the shift is worked
        // out. The second takes in that shift.
        UpdateView(*map);
        ShiftForMapPoint(*map, 0.3f, 0.45f, map->MapShiftX, map->MapShiftY);
        UpdateView(*map);
        // TerrainView is not set here but follows from the update, so this makes sure that the
        // test gets the view it asked for.
        ASSERT_EQ(map->TerrainView, terrain);
    }

    std::unique_ptr<MapStruct> map = std::make_unique<MapStruct>();
    BigTexture relief;
};

// The shorter way around.
float DistanceInX(float a, float b) {
    // Both values must lie between 0 and 1. For 0.98 and 0.03 the plain difference is 0.95, and
    // the way across the seam 0.05.
    float d = std::fabs(a - b);
    return std::min(d, 1 - d);
}

}  // namespace

TEST_F(ViewTest, EveryPointOnScreenComesBackInAllFourViews) {
    // A fixed seed gives the same points on each run.
    std::mt19937 random(1);
    for (bool globe : {false, true})
        for (bool terrain : {false, true})
            for (float scale : {1.0f, 2.5f, 6.0f, 9.5f}) {
                // Scale 1 runs without relief and the other three with it, which makes eight of
                // the sixteen combinations.
                if (terrain != (scale > 2)) continue;
                Look(globe, terrain, scale);
                int inside = 0;
                for (int i = 0; i < 2000; i++) {
                    float sx = random() % 1920, sy = random() % 1080, x, y, px, py, depth;
                    if (!ScreenToMapInView(*map, sx, sy, x, y)) continue;
                    inside++;
                    ASSERT_GE(x, 0);
                    ASSERT_LT(x, 1);
                    SurfaceToScreen(*map, x, y, px, py, depth);
                    if (terrain && !globe) {
                        // The relief is drawn through the camera.
                        Vec3 pixel = ProjectToScreen(*map, {px, py, 0});
                        px = pixel.x;
                        py = pixel.y;
                    }
                    if (terrain && globe) continue;  // compared below, on the globe itself
                    // The flat map repeats sideways, so the point may come back on another copy, a
                    // whole number of map widths away. On a map 1920 wide, sx 1900 and px -20 give
                    // a seam of 1920, and the two agree.
                    float seam = globe ? 0 : std::round((sx - px) / map->FlatMapWidth) * map->FlatMapWidth;
                    ASSERT_NEAR(px + seam, sx, 1) << globe << terrain << scale << " " << x << " " << y;
                    ASSERT_NEAR(py, sy, 1) << globe << terrain << scale << " " << x << " " << y;
                }
                // Points beside the map are skipped above, so without this the test could pass
                // having compared next to nothing.
                ASSERT_GT(inside, 200);
            }
}

TEST_F(ViewTest, TheCloseGlobeIsPickedWhereItIsDrawn) {
    Look(true, true, 8);
    for (float sx : {200.0f, 960.0f, 1700.0f})
        for (float sy : {100.0f, 540.0f, 1000.0f}) {
            float x, y;
            ASSERT_TRUE(ScreenToMapInView(*map, sx, sy, x, y));
            Vec3 point = MapCoordsToYUpVector(x, y) * map->GlobeRadius;
            // As the renderer does: the model's transform, then the camera and its perspective.
            Vec3 model{-point.x, point.y, -point.z};
            Mat4 all = map->ViewProjection;
            al_transform_coordinates_3d_projective(&all, &model.x, &model.y, &model.z);
            // After the perspective division the window runs from -1 to 1, with y upwards while
            // rows count downwards. So x 0 is column 960, and y 0.5 is row 270.
            EXPECT_NEAR((model.x + 1) * 960, sx, 1);
            EXPECT_NEAR((1 - model.y) * 540, sy, 1);
        }
}

TEST_F(ViewTest, RowsBesideTheMapAreNotOnIt) {
    Look(false, false, 1);
    float x, y;
    EXPECT_FALSE(ScreenToMap(*map, 100, map->FlatMapOffsetY + map->MapShiftY - 5, false, x, y));
    // Though the answer is false, y is still written and held just inside the map: 1/2048 above it
    // and 1 - 1/4096 = 0.99975586 below it.
    EXPECT_FLOAT_EQ(y, 1.0f / 2048);
    EXPECT_FALSE(ScreenToMap(*map, 100, map->FlatMapOffsetY + map->MapShiftY + map->FlatMapHeight + 5, false, x, y));
    EXPECT_FLOAT_EQ(y, 0.99975586f);
    Look(true, false, 1);
    EXPECT_FALSE(ScreenToMap(*map, 5, 540, false, x, y));
}

TEST_F(ViewTest, RaisedPointsAreDrawnAtTheNearestCopyOfTheMap) {
    Look(false, false, 1);
    map->MapShiftX = 900;  // the map's left edge is in the middle of the screen
    float sx, sy, depth;
    // On a map as wide as the window, x 0.9 would fall near 900 + 1728 = 2628, out of sight. The
    // copy one width to the left is near 708.
    WorldToScreen(*map, 0.9f, 0.5f, 500, sx, sy, depth);
    EXPECT_LT(sx, 960);
    GlobePoint from(0.99f, 0.5f), to(0.01f, 0.5f);
    from.height = to.height = 10;
    Vec3 start, end;
    ProjectSegmentContinuous(*map, from, to, start, end);
    // The segment crosses the seam from 0.99 to 0.01. Its end must come 0.02 of the map to the
    // right of its start, not 0.98 to the left.
    EXPECT_NEAR(end.x - start.x, 0.02f * map->FlatMapWidth, 3);
    Look(true, false, 1);
    // A quarter turn from the centre the ground is about at the globe's rim.
    WorldToScreen(*map, 0.3f + 0.25f, 0.45f, 2000, sx, sy, depth);
    EXPECT_EQ(depth, 1);
}

TEST_F(ViewTest, ZoomingInKeepsThePointUnderTheMouseAndOutTheCentre) {
    Look(false, false, 3);
    float x, y, nowX, nowY;
    ScreenToMap(*map, 1200, 500, false, x, y);
    ZoomAt(*map, 1.5f, 1200, 500);
    ScreenToMap(*map, 1200, 500, false, nowX, nowY);
    EXPECT_NEAR(nowX, x, 1e-4f);
    EXPECT_NEAR(nowY, y, 1e-4f);
    ScreenToMap(*map, 960, 540, false, x, y);
    ZoomAt(*map, 0.5f, 1200, 500);
    ScreenToMap(*map, 960, 540, false, nowX, nowY);
    EXPECT_NEAR(nowX, x, 1e-4f);
    EXPECT_NEAR(nowY, y, 1e-4f);
    // Far below the smallest scale, so the zoom stops at 1.
    ZoomAt(*map, 0.01f, 0, 0);
    EXPECT_EQ(map->MapScale, 1);

    Look(true, false, 2);
    ASSERT_TRUE(ScreenToMap(*map, 1100, 400, false, x, y));
    ZoomAt(*map, 1.2f, 1100, 400);
    ScreenToMap(*map, 1100, 400, false, nowX, nowY);
    EXPECT_LT(DistanceInX(nowX, x), 2e-3f);
    EXPECT_NEAR(nowY, y, 2e-3f);

    for (const bool globe : {false, true}) {
        Look(globe, true, 8);
        ASSERT_TRUE(ScreenToMapInView(*map, 1500, 200, x, y));
        // Ten small steps make 1.03^10, about 1.34, and take the scale from 8 to some 10.8. An
        // error in each step would add up, and all ten together may move the point by no more than
        // 5 pixels.
        for (int i = 0; i < 10; i++) ZoomAt(*map, 1.03f, 1500, 200);
        ScreenToMapInView(*map, 1500, 200, nowX, nowY);
        EXPECT_LT(DistanceInX(nowX, x) * map->FlatMapWidth, 5) << globe;
        EXPECT_NEAR(nowY * map->FlatMapHeight, y * map->FlatMapHeight, 5) << globe;
    }
}

TEST_F(ViewTest, TheGlobeAndTheFlatMapShowTheSamePlace) {
    Look(false, false, 3);
    ToggleGlobeView(*map);
    EXPECT_NEAR(map->ViewCentre.mapX, 0.3f, 1e-3f);
    EXPECT_NEAR(map->ViewCentre.mapY, 0.45f, 1e-3f);
    // Going there and back must not shift the place either.
    ToggleGlobeView(*map);
    EXPECT_NEAR(map->ViewCentre.mapX, 0.3f, 1e-3f);
    EXPECT_NEAR(map->ViewCentre.mapY, 0.45f, 1e-3f);
}

TEST_F(ViewTest, FlightsTakeTheShortWayAndEase) {
    LastFrameTime = 1.0 / 60;
    for (bool globe : {false, true}) {
        Look(globe, false, 3);
        ShiftForMapPoint(*map, 0.95f, 0.5f, map->MapShiftX, map->MapShiftY);
        NormaliseView(*map);
        map->CameraFlight.Start(*map, 100, 0.05f, 0.5f);
        struct {
            int tick;
            float x;
        } steps[] = {{25, 0.9625f}, {50, 0}, {75, 0.0375f}, {100, 0.05f}};
        // The short way from 0.95 to 0.05 is 0.1 across the seam. The flight covers an eighth of
        // it in the first quarter of the time (0.95 + 0.0125 = 0.9625), half by the middle and
        // seven eighths after three quarters.
        for (const auto& step : steps) {
            UITick = 1000 + step.tick;
            map->CameraFlight.Update(*map);
            EXPECT_LT(DistanceInX(map->ViewCentre.mapX, step.x), 2e-3f) << globe << " " << step.tick;
        }
        EXPECT_FALSE(map->CameraFlight.Active);
        // The second round starts its flight at this tick again.
        UITick = 1000;
    }
}

TEST_F(ViewTest, RestrictionsHoldTheView) {
    // The view is held to 0.1 on either side of 0.6, from 0.5 to 0.7 in x.
    map->ShiftX = 0.1f;
    map->ShiftY = 0.3f;
    map->CenterX = 0.6f;
    map->CenterY = 0.4f;
    auto waitForDrift = [&] {
        // The view drifts back over many frames instead of jumping, so it gets 300 of them.
        for (int i = 0; i < 300; i++) {
            map->CameraFlight.Update(*map);
            NormaliseView(*map);
        }
    };
    for (bool globe : {false, true}) {
        // Narrower than the screen: centred.
        Look(globe, false, 2);
        waitForDrift();
        EXPECT_NEAR(map->ViewCentre.mapX, 0.6f, 2e-3f);
        // Wider: the view comes back until its edge meets the window's.
        Look(globe, false, 9);
        waitForDrift();
        // At scale 9 the window takes 1/9 of the map, less than the 0.2 allowed. Coming from 0.3,
        // the view stops with its left edge at 0.5, so its centre is at 0.5 + 0.5 / 9, about
        // 0.556. At scale 2 the window takes half of the map and can only be centred.
        EXPECT_NEAR(map->ViewCentre.mapX, 0.5f + 0.5f / 9, 5e-3f) << globe;
    }
}

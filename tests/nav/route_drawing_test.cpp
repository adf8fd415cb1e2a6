/*
 * Draws a sea route with one landing leg over yellow coasts, first on the flat map and then on the
 * globe, and counts the screen columns in which each leg's colour appears. Display and skin are
 * set up before anything is drawn.
 */
#include <algorithm>

#include "earth_layers.h"
#include "graph/batch2d.h"
#include "nav/path_search.h"
#include "render/coast_drawing.h"
#include "render/map_camera.h"
#include "state/units/route.h"
#include "test_display.h"
#include "ui/hud_skin.h"

// A voyage over the date line, with a landing, on both views of the Earth.
TEST(RouteDrawing, ShowsTheWholeWayOnBothSidesOfTheSeam) {
    TestDisplay display(1280, 640);
    LoadHudSkin("UI/UI.txt");
    MapStruct map;
    const MadeLayer& sea = EarthLayer(WaterLayer);
    Route route;
    // Map places run from 0 to 1, with east longitude / 360 added to 0.5 and north latitude / 180
    // taken from it. So 141.5 east gives 0.893, column 1143 of 1280, and 78 west gives 0.283,
    // column 362.
    GlobePoint tokyo(0.5f + 141.5f / 360, 0.5f - 35.0f / 180), lima(0.5f - 78.0f / 360, 0.5f + 12.0f / 180);
    ASSERT_TRUE(SearchGeneral(route, *sea.graph, *sea.raster, tokyo, lima));
    route.AppendStep(lima, GlobePoint(0.5f - 65.0f / 360, 0.5f + 12.0f / 180), 1);
    const RouteStyle voyage{Rgb(0, 255, 0), nullptr, 2}, landing{Rgb(255, 0, 0), nullptr, 2};

    auto columnsOf = [](const Pixels& screen, int component) {
        std::vector<bool> columns(screen.width);
        for (int y = 0; y < screen.height; y++)
            for (int x = 0; x < screen.width; x++) {
                const uint8_t* pixel = screen.At(x, y);
                // 1 - component is the other of red and green. The coast has both at 255 and so
                // counts for neither leg.
                if (pixel[component] > 200 && pixel[1 - component] < 50 && pixel[2] < 50) columns[x] = true;
            }
        return columns;
    };
    for (bool globe : {false, true}) {
        SCOPED_TRACE(globe);
        map.GlobeView = globe;
        map.MapScale = 1;
        if (globe) map.MapShiftX = map.FlatMapWidth / 2;  // the date line faces the viewer
        UpdateView(map);
        if (!globe) map.MapShiftX = 0;
        al_clear_to_color(al_map_rgb(0, 0, 0));
        DrawCoastSegments(map, sea.coast, false, Rgb(255, 255, 0));
        route.DrawLegs(map, voyage, landing, {.marker = true});
        // Batched drawing has to reach the target before the screen is read.
        FlushSpriteBatch();
        Pixels screen = display.Screen(globe ? "route_globe" : "route_flat");
        std::vector<bool> green = columnsOf(screen, 1), red = columnsOf(screen, 0);
        auto count = [](const std::vector<bool>& columns, int first, int end) {
            return std::count(columns.begin() + first, columns.begin() + end, true);
        };
        if (globe) {
            EXPECT_GT(count(green, 500, 780), 250);
        } else {
            EXPECT_GT(count(green, 1150, 1280), 120);
            EXPECT_GT(count(green, 0, 350), 330);
            // The way leaves at the right edge and returns at the left; a line drawn straight
            // across the map would show up here.
            EXPECT_EQ(count(green, 400, 1100), 0);
            EXPECT_GT(count(red, 350, 420), 30);
        }
    }
}

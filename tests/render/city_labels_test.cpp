/*
 * Checks which city dots and names show for a given camera, how they fade, and how shapes repeat
 * with the map. Draw() takes the same path each time: the font size is picked first, the cities
 * are placed for it, the labels are laid out and drawn, and the text is flushed. The tests then
 * read the state left in the cities or the pixels on the screen. The fixture hooks its own map
 * into the globals and unhooks it at the end.
 */
#include "render/city_labels.h"

#include <gtest/gtest.h>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/text.h"
#include "render/city_placement.h"
#include "render/map_camera.h"
#include "render/map_overlays.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "test_display.h"
#include "ui/hud_skin.h"

// A flat map at zoom 8 whose cities stand in its middle, given in pixels from the screen's.
class CityLabels : public testing::Test {
  protected:
    CityLabels() {
        LoadHudSkin("UI/UI.txt");
        CurrentMap = &map;
        PlayerCount = 1;
        map.Regions.push_back(std::make_unique<Region>());
        map.Regions[0]->Owner = 0;
        map.MapScale = 8;
        map.MaxScale = 24;
        // This first call works out the size of the flat map, from which the shifts below are
        // taken. The second one applies those shifts.
        UpdateView(map);
        map.MapShiftX = 640 - map.FlatMapWidth / 2;
        map.MapShiftY = 360 - map.FlatMapHeight / 2 - map.FlatMapOffsetY;
        UpdateView(map);
        // Lets each Draw() move the fades on as a new tick would.
        UITickAdvanced = true;
    }
    ~CityLabels() override {
        // The cities go while CurrentMap still points to their map.
        map.Cities.clear();
        CurrentMap = nullptr;
        PlayerCount = 0;
        UITickAdvanced = false;
    }

    // The offsets are pixels and become fractions of the map: x = 0 gives 0.5, the middle.
    City& Add(const char* name, float x, float y) {
        map.Cities.push_back(
            std::make_unique<City>(name, 2000000, 0, 0.5f + x / map.FlatMapWidth, 0.5f + y / map.FlatMapHeight, true));
        map.Cities.back()->RegionIndex = 0;
        return *map.Cities.back();
    }
    void Draw() {
        float scale;
        int size = PickCityLabelFontSize(map, scale);
        PlaceCities(map, size);
        LayOutCityLabels(map, size, scale);
        DrawCityNames(map, size, scale);
        FlushAllTextLayers();
    }

    TestDisplay display;
    MapStruct map;
};

TEST_F(CityLabels, NameGivesWayToDotsButNotToNames) {
    City& first = Add("Constantinople", 0, 0);
    City& under = Add("Ur", 60, 0);  // its dot lies where the first name goes
    // Only 9 pixels above the next city, so their names overlap, and yet both stay.
    City& below = Add("Carthage", 5, 200);
    City& near = Add("Alexandria", 0, 209);
    City& far = Add("Thule", 5000, 0);
    Draw();
    EXPECT_FALSE(first.Marker.LabelVisible);
    EXPECT_TRUE(under.Marker.LabelVisible);
    EXPECT_TRUE(below.Marker.LabelVisible && near.Marker.LabelVisible);
    EXPECT_FALSE(far.Marker.LabelVisible);  // beside the screen
}

TEST_F(CityLabels, NamesFadeInUpCloseAndOutFarAway) {
    City& city = Add("Rome", 0, 0);
    // The scale is 8, just a quarter of 32. With 33 the quarter is 8.25, and the names go.
    map.ZoomFadeLimit = 32;
    // More draws than the 30 or so steps of a full fade.
    for (int i = 0; i < 40; i++) Draw();
    EXPECT_GE(city.Marker.LabelFade, 30);
    EXPECT_LE(city.Marker.LabelFade, 31);
    map.ZoomFadeLimit = 33;  // names begin at a quarter of it
    for (int i = 0; i < 40; i++) Draw();
    EXPECT_EQ(city.Marker.LabelFade, 0);
}

TEST_F(CityLabels, FarSideOfTheGlobeHidesCities) {
    City& city = Add("Quito", 0, 0);
    map.GlobeView = true;
    // A quarter turn, 0.25, brings the city to the rim: at 0.2 it still shows, at 0.3 it is
    // behind.
    for (auto [turn, visible] : {std::pair(0.0f, true), {0.2f, true}, {0.3f, false}, {0.5f, false}}) {
        map.MapShiftX = turn * map.FlatMapWidth;
        map.MapShiftY = 0;
        UpdateView(map);
        Draw();
        EXPECT_EQ(city.CityUnit.reference->DrawState.drawn, visible) << turn;
    }
}

TEST_F(CityLabels, DotsTurnIntoModelsOnTheWayDown) {
    float end = GetMaxUsefulScale(map);
    map.ZoomFadeLimit = 10;
    // Full at the fade limit, gone past the largest useful scale, and half way between them one
    // half.
    for (auto [scale, alpha] : {std::pair(10.0f, 1.0f), {(10 + end) / 2, 0.5f}, {end + 1, 0.0f}}) {
        map.MapScale = scale;
        EXPECT_FLOAT_EQ(GetCityLabelAlpha(map), alpha) << scale;
    }
}

TEST_F(CityLabels, ShapesShowOnEveryCopyOfTheMap) {
    map.MapScale = 0.5f;
    UpdateView(map);
    // At scale 0.5 the map repeats every 640 pixels, so the spot at 330 has to appear at 970 too.
    map.MapShiftX = 320;
    DrawWrappedGlowSpot(map, 330, 100, 0.1f, 6, Rgb(255, 0, 0));
    DrawWrappedGlowSpot(map, 330, 200, 0.07f, 6, Rgb(255, 0, 0));  // behind the globe's rim
    FlushSpriteBatch();
    Pixels screen = TestDisplay::Screen();
    EXPECT_GT(screen.At(330, 100)[0], 200);
    EXPECT_GT(screen.At(970, 100)[0], 200);
    EXPECT_EQ(screen.At(330, 200)[0], 0);
}

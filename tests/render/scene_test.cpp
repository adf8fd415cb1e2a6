/*
 * Compares pictures of the drawn map before and after one thing changes: a unit, the city list, a
 * setting, a shader or an explosion. The tests aim the view, take pictures, and count differing
 * pixels around a point or add up the light in a small patch. Explosions go through the game's own
 * code, and their marks are then looked for on the ground. Display settings are globals shared by
 * the tests, so a test that switches one off turns it on again at its end.
 */
#include "core/memory/bit_stream.h"
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "game_on_screen.h"
#include "graph/shader.h"
#include "render/light_damage.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/shadow_passes.h"
#include "render/unit_display.h"
#include "rules/explosions/explosion_type.h"
#include "session/files/saved_games.h"
#include "state/explosion.h"
#include "state/map/city.h"

namespace {

class Scene : public GameOnScreen {
  protected:
    Scene() { StartBigTextureStreaming(); }

    const City& FindCity(const std::string& name) const {
        return **std::ranges::find(map.Cities, name, [](const auto& city) { return city->Name; });
    }
    // What the setting adds to the picture, within so many pixels of the point.
    int CountEffectOf(auto& setting, Vec2 point, int reach) {
        // The clock goes back to zero before both pictures, so what moves with it stands the same
        // in both and the difference comes from the setting. The setting has to be on beforehand,
        // as it is left on.
        UITick = 0;
        const Pixels with = Picture();
        setting = false;
        UITick = 0;
        const Pixels without = Picture();
        setting = true;
        return CountChanges(without, with, point, reach);
    }
    static void Detonate(const char* type, const GlobePoint& point) {
        CreateExplosion(0, point.mapX, point.mapY, 0, FindExplosionTypeByName(type), GroundVariant);
    }
};

// Near a corner, where the tilt moves things most.
TEST_F(Scene, InTheTiltedViewThingsAreShownWhereThePointerFindsThem) {
    const City& rome = FindCity("Rome");
    Unit& ship = Put("Cruiser", 0, Place(0, 0));
    for (auto [globe, zoom] : {std::pair{false, 12.0f}, {true, 12.0f}, {false, 24.0f}, {true, 24.0f}}) {
        SCOPED_TRACE(testing::Message() << globe << " " << zoom);
        // Dividing by the zoom keeps the offset roughly alike in pixels: the view centre is 9.2
        // degrees west and 5 south of the aimed point at zoom 12, and half of that at zoom 24.
        LookAt(Place(12.5f - 110 / zoom, 42 - 60 / zoom), zoom, globe);
        ASSERT_TRUE(map.TerrainView);
        Settle();
        const Vec2 point{1080, 705};
        float x, y;
        ASSERT_TRUE(ScreenToMapInView(map, point.x, point.y, x, y));
        const Pixels without = Picture();
        ship.Position = {x, y};
        EXPECT_GT(CountChanges(without, Picture(), point, 5), 40);
        EXPECT_TRUE(HitTestLabel(ship, point.x, point.y));
        // The ship leaves the view again so that the next round's first picture is without it.
        ship.Position = Place(0, 0);

        const Vec2 city = OnScreen(rome.Position);
        EXPECT_TRUE(HitTestLabel(*rome.CityUnit.reference, city.x, city.y));
    }
}

TEST_F(Scene, CitiesAreSeenAndFoundWithoutShadowsAndNames) {
    DrawNameplates = false;
    DrawShadows = false;
    const City& rome = FindCity("Rome");
    for (bool globe : {false, true})
        for (float zoom : {6.0f, 24.0f}) {
            SCOPED_TRACE(testing::Message() << globe << " " << zoom);
            LookAt(Place(10, 42), zoom, globe);
            Settle();
            const Vec2 city = OnScreen(rome.Position);
            EXPECT_TRUE(HitTestLabel(*rome.CityUnit.reference, city.x, city.y));
            const Pixels with = Picture("city_without_name");
            // The list holds pointers, so moving it out leaves the cities themselves in place, and
            // rome stays valid for the next round.
            CityList cities = std::exchange(map.Cities, {});
            EXPECT_GT(CountChanges(Picture(), with, city, 4), 12);
            map.Cities = std::move(cities);
        }
    DrawNameplates = true;
    DrawShadows = true;
}

TEST_F(Scene, MountainsCitiesAndShipsThrowShadows) {
    const GlobePoint sea = Place(6, 39);
    Unit& carrier = Put("Carrier", 0, sea);
    for (bool globe : {false, true})
        for (auto [place, reach] : {std::pair{Place(8, 46), 100}, {FindCity("Cairo").Position, 40}, {sea, 40}}) {
            SCOPED_TRACE(testing::Message() << globe << " " << place.mapX);
            LookAt(place, map.MaxScale, globe);
            Settle();
            EXPECT_GT(CountEffectOf(DrawShadows, OnScreen(place), reach), 50);
        }
    // Open water 150 pixels beside the ship has to look the same with and without shadows, which
    // shows that the counts above come from what throws them.
    EXPECT_EQ(CountEffectOf(DrawShadows, OnScreen(sea) + Vec2{-150, 0}, 40), 0);
    carrier.Position = Place(3.5f, 39);  // the shadow goes with it, though the view stands still
    EXPECT_EQ(CountEffectOf(DrawShadows, OnScreen(sea), 40), 0);
}

TEST_F(Scene, AMapsOwnShaderReadsTheMasks) {
    const std::string folder = UserFolder() + "SHADERS/GLSL/";
    std::filesystem::create_directories(folder);
    // Positions run over a tile of 512 by 256 and become a share from 0 to 1 before vertex_shift
    // places them. The same place also goes through the mask's matrix, so the pixel shader can
    // look up the mask there.
    std::ofstream(folder + "own_v.glsl") << R"(
        attribute vec4 al_pos;
        uniform mat4 al_projview_matrix, g_mWorldViewMark_0;
        uniform vec4 vertex_shift;
        varying vec4 mark;
        void main() {
            vec4 place = vec4(vertex_shift.xy + al_pos.xy / vec2(512.0, 256.0) * vertex_shift.zw, 0.0, 1.0);
            mark = g_mWorldViewMark_0 * place;
            gl_Position = al_projview_matrix * place;
        })";
    // Dividing by w and mapping -1 to 1 onto 0 to 1 gives the texture coordinate; the red output
    // is the mask value itself.
    std::ofstream(folder + "own_f.glsl") << R"(
        uniform sampler2D ShadowMaskTexture_0;
        varying vec4 mark;
        void main() { gl_FragColor = vec4(texture2D(ShadowMaskTexture_0, mark.xy / mark.w * 0.5 + 0.5).r, 0, 0, 1); })";
    map.MapShaderNames.Vertex = "own_v";
    map.MapShaderNames.Pixel = "own_f";
    CreateShaders(map);
    const GlobePoint desert = Place(3, 31);
    Detonate("nuke_1000", desert);
    UITick += 100;
    UpdateExplosions(40);
    LookAt(Place(12, 36), 5);
    const Pixels screen = Picture();
    const Vec2 hit = OnScreen(desert);
    EXPECT_GT(screen.At(int(hit.x), int(hit.y))[0], 128);
    EXPECT_LT(screen.At(int(hit.x) + 100, int(hit.y))[0], 40);
}

TEST_F(Scene, AMapThatNamesTheUsualShadersLooksLikeOneThatNamesNone) {
    const GlobePoint hit = Place(3, 47);
    Detonate("nuke_1000", hit);
    UITick += 100;
    UpdateExplosions(40);
    for (float zoom : {5.0f, 12.0f}) {
        LookAt(Place(5, 46), zoom);
        auto show = [&](const char* vertex, const char* flat, const char* tilted) {
            map.MapShaderNames = {vertex, flat};
            map.TerrainShaderNames = {vertex, tilted};
            CreateShaders(map);
            Settle();
            // Both pictures need the same clock, because the comparison below allows no differing
            // pixel.
            UITick = 1000;
            return Picture();
        };
        const Pixels usual = show("", "", ""), named = show("ext_vertex", "map_normal", "map_normal_lights");
        EXPECT_EQ(CountChanges(usual, named, OnScreen(hit), 100), 0) << zoom;
    }
}

TEST_F(Scene, LightsGoOutWhereTheyWereHitAndComeBackWithAnEarlierState) {
    // The whole map's lights, and those of a tile.
    const GlobePoint cairo = FindCity("Cairo").Position;
    auto measure = [&] {
        std::array<int, 2> light{};
        for (bool globe : {false, true}) {
            LookAt(cairo, globe ? 2.5f : 6, globe);
            Settle();
            const Pixels screen = Picture();
            // Adds up red over the 5 by 5 pixels around 640, 360, so a sum can reach 25 * 255 =
            // 6375.
            for (int i = 0; i < 25; i++) light[globe] += screen.At(638 + i % 5, 358 + i / 5)[0];
        }
        return light;
    };
    DrawNameplates = false;
    map.CityScaling = 0;  // no dots over the lights
    const std::array<int, 2> whole = measure();
    BitStream earlier;
    WriteGameSnapshot(earlier);

    const int64_t copied = map.Texture->copiedLightPixels;
    Detonate("nuke_1000", cairo);
    // With the blasts, clouds and fallout gone, the darker patch has to come from the lights.
    referenceWorld->blasts.clear();
    referenceWorld->pollutionClouds.clear();
    referenceWorld->settledFallout.clear();
    const std::array<int, 2> hit = measure();
    for (size_t i : {0u, 1u}) EXPECT_LT(hit[i], whole[i] * 9 / 10) << i;
    // The limit equals an area of 100 by 100 pixels, so copying much of the light picture again
    // for one hit fails.
    EXPECT_LT(map.Texture->copiedLightPixels - copied, 10000);

    ASSERT_TRUE(ReadGameSnapshot(earlier));
    EXPECT_TRUE(map.Lights.AffectedAreas.empty());
    // An update that went by the number of areas alone would see no change here and leave Cairo
    // dark.
    Detonate("nuke_1000", Place(-40, 0));  // as many areas as before
    const std::array<int, 2> again = measure();
    for (size_t i : {0u, 1u}) EXPECT_NEAR(again[i], whole[i], 50) << i;
    DrawNameplates = true;
}

TEST_F(Scene, WhatChangesOnTheGroundIsSeenWhileTheViewStandsStill) {
    DrawNameplates = false;
    map.CityScaling = 0;
    // The whole map's lights, and those of a tile.
    for (auto [name, zoom, globe] : {std::tuple{"Cairo", 6.0f, false}, {"Rome", 2.5f, true}}) {
        const GlobePoint city = FindCity(name).Position;
        LookAt(city, zoom, globe);
        Settle();
        auto measure = [&] {
            int light = 0;
            const Pixels screen = Picture();
            for (int i = 0; i < 25; i++) light += screen.At(638 + i % 5, 358 + i / 5)[0];
            return light;
        };
        const int whole = measure();
        // Shows first that the patch is steady, to one step per pixel on average, so the later
        // drop comes from the hit.
        EXPECT_NEAR(measure(), whole, 25) << name;
        Detonate("nuke_1000", city);
        referenceWorld->blasts.clear();
        referenceWorld->pollutionClouds.clear();
        referenceWorld->settledFallout.clear();
        Settle();
        EXPECT_LT(measure(), whole * 9 / 10) << name;
    }
    DrawNameplates = true;
}

TEST_F(Scene, ScorchedGroundIsDrawnOnceWhileNothingChanges) {
    DrawPollution = false;  // it flickers as it falls
    DrawNameplates = false;
    map.CityScaling = 0;
    for (bool globe : {false, true}) {
        SCOPED_TRACE(globe);
        const GlobePoint hit = Place(3, 47);
        Detonate("nuke_1000", hit);
        UITick += 100;
        UpdateExplosions(40);
        referenceWorld->blasts.clear();
        LookAt(Place(5, 46), globe ? 2.5f : 5, globe);
        Settle();
        const auto drawn = GetMaskAndShadowVersions();
        const Pixels kept = Picture();
        EXPECT_EQ(GetMaskAndShadowVersions(), drawn);

        auto countChanges = [&] { return CountChanges(kept, Picture(), OnScreen(hit), 100); };
        // Looking elsewhere and back makes the masks follow the view; the first picture after the
        // return, with no Settle, has to match the kept one exactly.
        LookAt(hit, 8, globe);
        Draw();
        LookAt(Place(5, 46), globe ? 2.5f : 5, globe);
        EXPECT_EQ(countChanges(), 0);
        Settle();
        // Removing the clouds and fallout takes their marks off the ground, and a mask kept from
        // before must not hide that.
        referenceWorld->pollutionClouds.clear();
        referenceWorld->settledFallout.clear();
        EXPECT_GT(countChanges(), 50);
    }
    DrawPollution = true;
    DrawNameplates = true;
}

}  // namespace

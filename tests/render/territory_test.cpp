/*
 * Checks how the land of nations is shown: borders, names and tints on the flat map, the preview
 * of a map being set up, and owners read from a picture. The fixture loads the starter map into a
 * world state of its own and makes it the current map. A test then sets zoom limits or the local
 * player, draws onto a black screen and counts or compares light. Two tests write changed copies
 * of the map file and load those instead.
 */
#include <algorithm>

#include <gtest/gtest.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "nav/border_set.h"
#include "render/big_texture.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/map_overlays.h"
#include "render/map_preview.h"
#include "render/territory_drawing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"
#include "test_display.h"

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
        // The map goes while its world state is still the thread's own, and the player table is
        // emptied so that the next test does not load onto this one's nations.
        map.reset();
        CurrentMap = nullptr;
        SetThreadWorldState(nullptr);
        for (Player& player : PlayerTable) ResetPlayer(player);
        PlayerCount = 0;
    }

    // How many pixels hold more than this much light.
    int Draw(float scale, int light, const char* name) {
        map->MapScale = scale;
        // The first update gives the map's size at this scale, which the shifts need; the second
        // takes the shifts in. They put the point at 0.5458 of the width and 0.2778 of the height
        // onto pixel 640, 360.
        UpdateView(*map);
        map->MapShiftX = 640 - 0.5458f * map->FlatMapWidth;
        map->MapShiftY = 360 - 0.2778f * map->FlatMapHeight - map->FlatMapOffsetY;
        UpdateView(*map);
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
    // Tints fade out between the two limits: the picture at scale 5 still has them, the one at 6
    // has lost them.
    map->MaxDiscolorZoom = 6;
    int far = Draw(5, 8, "territories_far"), close = Draw(6, 8, "territories_close");
    EXPECT_GT(close, 1000);  // borders stay
    EXPECT_GT(far, 3 * close);
    EXPECT_FALSE(map->PlayerBorderSets[0]->LabelLayouts.empty());
}

TEST_F(Territories, OwnLandIsTinted) {
    map->MinDiscolorZoom = -1;
    // Scale 5 lies beyond both limits, so the tints seen from afar are off and the extra light has
    // to come from the local player's land.
    map->MaxDiscolorZoom = 0;
    const int strange = Draw(5, 8, "territories_strange");
    // Repeated frames have to agree within 2 percent, which shows that the later gain comes from
    // LocalPlayer and not from drawing again.
    for (int frame = 0; frame < 3; frame++) EXPECT_NEAR(Draw(5, 8, nullptr), strange, strange / 50);
    LocalPlayer = 0;
    EXPECT_GT(Draw(5, 8, "territories_own"), strange + 10000);
}

TEST_F(Territories, ValuesOfRegionsNeedValues) {
    map->DrawOwnershipOverlay = ~0u;
    al_clear_to_color(al_map_rgb(0, 0, 0));
    DrawRegionValueOverlay(*map, true, 0);  // no statistics yet: all 0
    Pixels screen = TestDisplay::Screen();
    // The black screen has colour bytes of 0 and an alpha of 255; a value in between would mean
    // that a region was shaded.
    EXPECT_TRUE(std::ranges::all_of(screen.data, [](uint8_t part) { return part == 0 || part == 255; }));
}

TEST_F(Territories, TheMapSaysHowItsLightsGoOut) {
    std::vector<uint8_t> bytes;
    ASSERT_TRUE(ReadWholeFile("Maps/middle_sea.txt", bytes));
    std::string text(bytes.begin(), bytes.end());
    const std::string picture = "\"Maps/Earth\"";
    display.Put("Maps/dim.txt",
                text.insert(text.find(picture) + picture.size(), " LightBlendAlpha 1 LightBlendPower 3"));
    map.reset();
    Parser reader;
    ASSERT_TRUE(reader.OpenFile("Maps/dim.txt"));
    map = std::make_unique<MapStruct>(reader, &setup, true);
    EXPECT_TRUE(map->Texture->LightBlendAlpha);
    EXPECT_EQ(map->Texture->LightBlendPower, 3);
}

// The first nation has the west of the Mediterranean, the second one its east.
TEST_F(Territories, OfAMapMadeFromAPictureShowAsAPicture) {
    Pixels picture(512, 256);
    for (int y = 50; y < 90; y++)
        for (int x = 260; x < 340; x++) {
            const Color& color = PlayerTable[x < 300 ? 0 : 1].Color;
            for (size_t c = 0; c < 4; c++) picture.At(x, y)[c] = uint8_t(std::lround((&color.r)[c] * 255));
        }
    display.PutPicture("Maps/owners.png", picture);
    std::vector<uint8_t> bytes;
    ASSERT_TRUE(ReadWholeFile("Maps/middle_sea.txt", bytes));
    std::string text(bytes.begin(), bytes.end());
    text.insert(text.find("Cities FromFile"), "Generate from \"Maps/owners.png\" ");
    // Both positions are taken after the insertion above, which would have shifted them. What
    // stands from OwnershipMap up to the first player gives way to a reference to Maps/drawn.
    const size_t section = text.find("OwnershipMap"), players = text.find("Player \"");
    display.Put("Maps/drawn.txt", text.replace(section, players - section, "OwnershipMap \"Maps/drawn\" "));
    map.reset();
    OwnerGrid owners;
    const MapPreview preview{100, 100, 1024, 512};
    // Centres of picture pixels 280 and 320, one on either side of the division at 300.
    const Vec2 west{280.5f / 512, 70.5f / 256}, east{320.5f / 512, 70.5f / 256};

    GuardedLoad guard;
    auto light = [](const Pixels& screen, Vec2 point) {
        const uint8_t* pixel = screen.At(int(point.x), int(point.y));
        return pixel[0] + pixel[1] + pixel[2];
    };
    {
        MapStruct setUp("Maps/drawn.txt", owners, &setup, true);
        auto show = [&](const PreviewMarks& marks) {
            al_clear_to_color(al_map_rgb(0, 0, 0));
            UITick = 60;
            DrawMapPreview(setUp, preview, owners, marks);
            return TestDisplay::Screen("preview");
        };
        const Pixels plain = show({}), first = show({.player = 0}), second = show({.player = 1});
        for (Vec2 place : {west, east}) {
            const Vec2 point = preview.ToScreen(place.x, place.y);
            // Marking one nation must brighten its own land and leave the other's exactly as it
            // was; the fixed clock keeps the three pictures comparable.
            EXPECT_GT(light(place.x == west.x ? first : second, point), light(plain, point) + 20);
            EXPECT_EQ(light(place.x == west.x ? second : first, point), light(plain, point));
        }
    }

    Parser reader;
    ASSERT_TRUE(reader.OpenFile("Maps/drawn.txt"));
    map = std::make_unique<MapStruct>(reader, &setup, true);
    CurrentMap = map.get();
    LocalPlayer = 0;
    DrawNameplates = false;
    for (bool globe : {false, true}) {
        SCOPED_TRACE(globe);
        map->GlobeView = globe;
        map->MapScale = map->TargetMapScale = 4;
        UpdateView(*map);
        ShiftForMapPoint(*map, 300.0f / 512, west.y, map->MapShiftX, map->MapShiftY);
        auto show = [&](bool placing, bool overlay) {
            map->OtherPlacement = placing;
            map->DrawOwnershipOverlay = overlay ? ~0u : 0x3ff;
            al_clear_to_color(al_map_rgb(0, 0, 0));
            DrawWorld(*map, false);
            return TestDisplay::Screen(globe ? "generated_globe" : "generated");
        };
        const Pixels everybody = show(false, true), own = show(true, true);
        for (Vec2 place : {west, east}) {
            Vec3 point;
            SurfaceToScreen(*map, place.x, place.y, point.x, point.y, point.z);
            const int change = light(everybody, {point.x, point.y}) - light(own, {point.x, point.y});
            // While placing, the other nation's tint goes: the east has to lose more than 10 of
            // light and the west must not.
            EXPECT_EQ(change > 10, place.x == east.x) << change;
        }
    }
    DrawNameplates = true;
}

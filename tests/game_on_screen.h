#pragma once

#include <algorithm>

#include "headless_game.h"
#include "net/messages/unit_creation.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/path_images.h"
#include "render/scene.h"
#include "render/tile_streaming.h"
#include "rules/units/pictures.h"
#include "test_display.h"
#include "ui/hud_skin.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

// A game on the small starter map whose frames are drawn. The local player is 0.
class GameOnScreen : public testing::Test {
  protected:
    explicit GameOnScreen(int width = 1280, int height = 720, const char* mapFile = "Maps/middle_sea.txt")
        : display(width, height), game(mapFile) {
        LoadHudSkin("UI/UI.txt");
        LoadPathImages();
        displayWorld = referenceWorld;
        map.ShiftX = 2;  // the view may go anywhere
        LookAt(Place(12, 40), 10);
    }

    ~GameOnScreen() override { StopBigTextureStreaming(); }

    static GlobePoint Place(float east, float north) { return {0.5f + east / 360, 0.5f - north / 180}; }
    void LookAt(const GlobePoint& point, float zoom, bool globe = false) {
        map.GlobeView = globe;
        map.MapScale = map.TargetMapScale = zoom;
        UpdateView(map);
        ShiftForMapPoint(map, point.mapX, point.mapY, map.MapShiftX, map.MapShiftY);
        UpdateView(map);
    }
    Vec2 OnScreen(const GlobePoint& point) const {
        Vec3 place;
        ProjectRecordToScreen(map, point.mapX, point.mapY, place.x, place.y, place.z);
        if (const float altitude = LiftOntoRelief(map, point.mapX, point.mapY, 0); altitude > 0)
            WorldToScreen(map, point.mapX, point.mapY, altitude, place.x, place.y, place.z);
        return ViewPoint(map, place).screen;
    }

    static void KnowEverything(int player) {
        for (Technology* technology : Technologies.all)
            SetTechnologyProgress(*technology, player, float(technology->points));
        RecomputeProjectedValues(player);
    }
    // In the shown world alone, for as long as no tick runs. Everybody sees it.
    Unit& Put(const char* type, int owner, const GlobePoint& point) {
        Unit* unit = NewUnit(FindUnitTypeByName(type, true), owner, nullptr);
        unit->Position = point;
        unit->HeadingNormal = PerpendicularAxis(point.vector, {0, 1, 0});
        for (VisibilityRecord& record : unit->Visibility) record.vis = 1, record.ghost = true, record.pos = point;
        referenceWorld->units.push_back({unit, 0});
        HashUnit(*referenceWorld, unit);
        return *unit;
    }

    void Draw(int frames = 1) {
        for (int i = 0; i < frames; i++) {
            FrameCounter++;
            UITick++;
            UITickAdvanced = true;
            al_clear_to_color(al_map_rgb(0, 0, 0));
            DrawWorld(map, false);
        }
    }
    // Until the tiles are there, and names and models have faded in.
    void Settle() {
        TestDisplay::Unseen([&] {
            for (int frame = 0; frame < 32 || CountWaitingTiles() > 0; frame++) Draw();
        });
    }
    Pixels Picture(const char* name = nullptr) {
        Draw();
        return TestDisplay::Screen(name);
    }
    // How many pixels differ plainly within so many of the point.
    static int CountChanges(const Pixels& before, const Pixels& after, Vec2 point, int reach) {
        int count = 0;
        for (int y = std::max(0, int(point.y) - reach); y <= std::min(after.height - 1, int(point.y) + reach); y++)
            for (int x = std::max(0, int(point.x) - reach); x <= std::min(after.width - 1, int(point.x) + reach); x++)
                count += !std::equal(before.At(x, y), before.At(x, y) + 3, after.At(x, y),
                                     [](int a, int b) { return std::abs(a - b) < 12; });
        return count;
    }

    TestDisplay display;
    HeadlessGame game;
    MapStruct& map = *game.map;
};

/*
 * Sets up scenes of a war on an earth map and looks at each from several zooms, on the flat map
 * and on the globe. A test puts units, missiles or explosions in place, lists in sights the points
 * where something must show, and then calls Visit or VisitBoth. Visit draws the view with the
 * world and without it and expects a clear difference at each of those points. Time passes only
 * where a test moves it on, by Pass or by stepping the world.
 */
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "game_on_screen.h"
#include "render/water.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "units/combat/beams.h"
#include "units/hosting/launch.h"
#include "units/movement/launch_animation.h"
#include "units/ranges/rings.h"
#include "units/tick/unit_tick.h"

namespace {

// What a war looks like on the real Earth: on the flat map, in the tilted view and on the globe.
class WarTour : public GameOnScreen {
  protected:
    WarTour() : GameOnScreen(1280, 720, "Maps/earth_8.txt") {
        InitWater();
        StartBigTextureStreaming();
        KnowEverything(0);
    }
    // Runs before the base class is torn down, so the water goes first.
    ~WarTour() override { ReleaseWaterResources(); }

    // Each of the sights must show.
    void Visit(const std::string& name, const GlobePoint& point, float zoom, bool globe) {
        // The zoom is cut to a whole number, as in "tour_forces_globe_24". Zooms that differ only
        // after the point would share a name.
        const std::string view = "tour_" + name + (globe ? "_globe_" : "_map_") + std::to_string(int(zoom));
        LookAt(point, zoom, globe);
        Settle();
        const Pixels war = Picture(view.c_str());
        // Without a world only the map is drawn. The world has to come back before the next visit,
        // or that one would compare two empty maps.
        displayWorld = nullptr;
        const Pixels peace = Picture();
        displayWorld = referenceWorld;
        for (const GlobePoint& sight : sights) EXPECT_GT(CountChanges(peace, war, OnScreen(sight), 8), 30) << view;
    }
    void VisitBoth(const std::string& name, const GlobePoint& point, std::initializer_list<float> zooms) {
        for (bool globe : {false, true})
            for (float zoom : zooms) Visit(name, point, zoom, globe);
    }

    static void Detonate(const char* type, const GlobePoint& point) {
        CreateExplosion(0, point.mapX, point.mapY, 0, FindExplosionTypeByName(type), GroundVariant);
    }
    static void Pass(float time) {
        // The UI clock jumps once, while the explosions move on in steps of 0.05: Pass(2) makes
        // about 40 of them.
        UITick += 100;  // flashes are over
        for (; time > 0; time -= 0.05f) UpdateExplosions(0.05f);
    }
    static Unit& Fire(Unit& launcher, const char* type, const GlobePoint& target) {
        launcher.AttackReadiness = 1000;
        Unit& missile =
            *LaunchMissile(&launcher, FindMissileTypeByName(type, true), target, nullptr, nullptr, 2000, 0, 0);
        // Every player gets to see the missile, so its picture does not depend on who has detected
        // it.
        for (VisibilityRecord& record : missile.Visibility) record.vis = 1, record.ghost = true;
        return missile;
    }

    std::vector<GlobePoint> sights;
};

TEST_F(WarTour, Forces) {
    Put("Tank", 0, Place(8.3f, 46.5f));
    Unit& tank = Put("Tank", 0, Place(3.5f, 46.8f));
    tank.CurrentOrder = {InitUnitOrder(otAttack, Place(13, 47))};
    tank.Selected = true;
    // Selected is set directly here, so the rings have to be rebuilt by hand.
    RebuildWeaponRangeDisplay(tank);
    for (int i = 0; i < 3; i++) Put("Artillery", 0, Place(5 + 0.3f * float(i), 48.5f));
    Put("AirBase", 0, Place(11, 48.8f));
    Put("MissileTruckReady", 0, Place(1.5f, 45.3f));
    Unit& cruiser = Put("Cruiser", 0, Place(5.5f, 42.4f));
    cruiser.Selected = true;
    RebuildWeaponRangeDisplay(cruiser);
    Put("Carrier", 0, Place(8.3f, 43.3f));
    Put("Frigate", 3, Place(14, 43.6f));
    // Out of player 0's sight from the start, so it can show only as a ghost.
    Put("Destroyer", 3, Place(10.5f, 42.3f)).Visibility[0].vis = 0;
    Unit& bomber = Put("Bomber", 0, Place(12, 45.6f));
    bomber.Position.height = 10;
    bomber.Selected = true;
    bomber.CurrentOrder = {InitUnitOrder(otGoto, Place(15, 48))};
    Put("Destroyer", 0, Place(4, 41.5f)).CurrentOrder = {InitUnitOrder(otFollow, Place(5.5f, 42.4f))};
    // A follow order needs its target as well as a place. The destroyer was put last, so it is at
    // the back of the list, and nothing may be put in between these two lines.
    referenceWorld->units.back().unit->CurrentOrder.front().target = &cruiser;
    sights = {tank.Position, cruiser.Position, Place(8.3f, 46.5f)};
    VisitBoth("forces", Place(8, 45.5f), {4, 24});
    // Switched on only now, so that the visits above show the forces without the coverage.
    map.DrawRadarCoverage = true;
    map.CoverageBitScale = 8;
    VisitBoth("forces", Place(8, 45.5f), {9});
}

TEST_F(WarTour, Missiles) {
    Unit& flying = Fire(Put("MissileSilo", 0, Place(-1, 47)), "IntercontinentalMissile", Place(30, 50));
    for (int tick = 0; tick < 500; tick++) ReferenceWorldStep(flying, TickTime);
    Put("MissileSubmarine", 0, Place(-8, 46));
    for (auto [type, missile, place] : {std::tuple{"MissileSubmarineSurfaced", "SubmarineMissile", Place(-5, 45.5f)},
                                        {"MissileTruckReady", "TacticalMissile", Place(1, 45.3f)}}) {
        // Stepped until two fifths of the launch are over, so that the pictures catch the missile
        // while it rises.
        Unit& rising = Fire(Put(type, 0, place), missile, Place(12, 50));
        while (GetLaunchFraction(rising, 0) < 0.4f) ReferenceWorldStep(rising, TickTime);
    }
    Unit& satellite = Put("KillerSatellite", 0, Place(-7, 48));
    satellite.Position.height = 400;
    AddBeam(*FindMissileTypeByName("OrbitalLaser", true), satellite, &Put("Frigate", 3, Place(-3, 44.3f)), {});
    sights = {Place(-5, 45.5f), Place(1, 45.3f), Place(-3, 44.3f)};
    VisitBoth("missiles", Place(-2, 46.5f), {5, 24});
}

TEST_F(WarTour, Blasts) {
    Detonate("nuke_1000", Place(4, 47));
    Detonate("nuke_100", Place(12, 48));
    Detonate("nuke_1000", Place(14.5f, 46));  // on a border
    // Seen from 8 east, 40 north, where the globe is visited at zoom 2, these lie some 68 to 78
    // degrees away, near its rim. They are not among the sights.
    for (Vec2 rim : {Vec2{-70, 5}, {92, 25}, {22, -32}, {-100, 50}, {130, 62}, {-48, -12}})
        Detonate("nuke_1000", Place(rim.x, rim.y));
    Pass(2);
    sights = {Place(4, 47), Place(12, 48)};
    VisitBoth("blasts", Place(8, 47), {5, 24});
    Visit("blasts", Place(8, 40), 2, true);
    Pass(410);
    // After the long wait only the larger blast at 4 east, 47 north still has to show.
    sights.pop_back();
    VisitBoth("fallout", Place(8, 47), {4, 20});
}

}  // namespace

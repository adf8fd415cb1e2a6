// What a war looks like on the map. Time stands still, and what there is to see is put into the shown world.

#include "core/files/settings.h"
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "game_tour.h"
#include "render/light_damage.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "state/map/city.h"
#include "state/world_events.h"
#include "units/combat/beams.h"
#include "units/hosting/launch.h"
#include "units/movement/launch_animation.h"
#include "units/orders/new_orders.h"
#include "units/ranges/rings.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"

namespace {

GlobePoint At(float east, float north) { return {0.5f + east / 360, 0.5f - north / 180}; }

// Everybody sees it.
Unit& Show(const char* type, int owner, const GlobePoint& place) {
    Unit* unit = NewUnit(FindUnitTypeByName(type, true), owner, nullptr);
    unit->Position = place;
    unit->HeadingNormal = PerpendicularAxis(place.vector, {0, 1, 0});
    for (VisibilityRecord& record : unit->Visibility) record.vis = 1, record.ghost = true, record.pos = place;
    referenceWorld->units.push_back({unit, 0});
    HashUnit(*referenceWorld, unit);
    return *unit;
}
Unit& Fire(Unit& launcher, const char* type, const GlobePoint& target) {
    launcher.AttackReadiness = 1000;
    Unit& missile = *LaunchMissile(&launcher, FindMissileTypeByName(type, true), target, nullptr, nullptr, 2000, 0, 0);
    for (VisibilityRecord& record : missile.Visibility) record.vis = 1, record.ghost = true;
    return missile;
}
void Select(Unit& unit) {
    unit.Selected = true;
    RebuildWeaponRangeDisplay(unit);
}

void ShowForces() {
    for (Technology* technology : Technologies.all) SetTechnologyProgress(*technology, LocalPlayer, technology->points);
    RecomputeProjectedValues(LocalPlayer);
    Unit& tank = Show("Tank", LocalPlayer, At(3.5f, 46.8f));
    tank.CurrentOrder = {InitUnitOrder(otAttack, At(8, 47))};
    Select(tank);
    for (float aside : {0.0f, 0.05f, 0.1f}) Show("Artillery", LocalPlayer, At(5 + aside, 45.5f));
    Show("AirBase", LocalPlayer, At(1, 46.8f));
    Unit& cruiser = Show("Cruiser", LocalPlayer, At(5.5f, 42.4f));
    Select(cruiser);
    Show("Destroyer", LocalPlayer, At(4, 41.5f)).CurrentOrder = {InitUnitOrder(otFollow, At(5.5f, 42.4f))};
    Unit& bomber = Show("Bomber", LocalPlayer, At(6, 44));
    bomber.Position.height = 10;
    bomber.CurrentOrder = {InitUnitOrder(otGoto, At(9, 48)), InitUnitOrder(otGoto, At(5, 43))};
    Select(bomber);
    Show("Frigate", 1, At(9, 42.6f));
    Show("Tank", 1, At(9, 45));
    Show("MissileSubmarine", 1, At(7.2f, 41.5f)).Visibility[LocalPlayer].vis = 0;  // known from before
    Show("Tank", 2, At(3.7f, 46.9f)).power /= 3;
}

// What units are about to do, drawn along their ways.
void ShowOrders() {
    const auto give = [](Unit& unit, std::initializer_list<std::pair<OrderKind, GlobePoint>> orders,
                         OrderOptions options = {}) {
        for (const auto& [kind, place] : orders) unit.CurrentOrder.push_back(InitUnitOrder(kind, place));
        for (UnitOrder& order : unit.CurrentOrder) order.opt = options;
        unit.Selected = true;
    };
    const GlobePoint loop[] = {At(2, 47.5f), At(4, 48), At(3, 46)};
    Unit& helicopter = Show("Helicopter", LocalPlayer, loop[0]);
    for (const GlobePoint& point : loop) helicopter.PatrolPoints.push_back({point});
    give(helicopter, {{otGoto, loop[1]}, {otGoto, loop[2]}, {otGoto, loop[0]}});
    give(Show("Fighter", LocalPlayer, At(0, 45)), {{otPatrolPoint, At(2, 44)}});
    give(Show("Bomber", LocalPlayer, At(0, 44)), {{otGoto, At(5, 43.5f)}}, {.wayBlocked = true});
    give(Show("SpySatellite", LocalPlayer, At(3, 45)), {{otTraverse, At(3, 45)}});
    give(Show("MissileTruck", LocalPlayer, At(1.5f, 46)),
         {{otDisassemble, At(2.5f, 46.5f)}, {otDisassemble, At(3, 45)}});
    Unit& ship = Show("LandingShip", LocalPlayer, At(4.5f, 42.6f));
    Unit& troops = Show("Infantry", LocalPlayer, At(4, 43.7f));
    troops.CurrentOrder = {InitUnitOrder(otBoard, ship.Position, &ship)};
    Unit& lost = Show("Tank", 1, At(6, 47));
    give(Show("Artillery", LocalPlayer, At(5, 47)), {{otAttack, At(6, 46)}, {otAttack, lost.Position}});
}

void ShowMissiles() {
    Unit& flying = Fire(Show("MissileSilo", LocalPlayer, At(-1, 45)), "IntercontinentalMissile", At(30, 40));
    for (int tick = 0; tick < 500; tick++) ReferenceWorldStep(flying, TickTime);
    for (auto [type, missile, place] : {std::tuple{"MissileSubmarineSurfaced", "SubmarineMissile", At(5, 43)},
                                        {"MissileTruckReady", "TacticalMissile", At(3, 45.3f)}}) {
        Unit& rising = Fire(Show(type, LocalPlayer, place), missile, At(12, 44));
        while (GetLaunchFraction(rising, 0) < 0.4f) ReferenceWorldStep(rising, TickTime);
    }
    Unit& satellite = Show("KillerSatellite", LocalPlayer, At(4, 46));
    satellite.Position.height = 400;
    AddBeam(*FindMissileTypeByName("OrbitalLaser", true), satellite, &Show("Frigate", 3, At(7, 42.8f)), {});
}

void Detonate(const char* type, const GlobePoint& place, float height = 0) {
    CreateExplosion(0, place.mapX, place.mapY, height, FindExplosionTypeByName(type), GroundVariant);
}
void LetPass(float seconds) {
    for (; seconds > 0; seconds -= 0.05f) UpdateExplosions(0.05f);
}

void Strike() {
    Detonate("nuke_1000", At(2.35f, 48.85f));
    Detonate("nuke_100", At(4.8f, 45.7f));
    Detonate("nuke_1000", At(9.2f, 45.5f));
    Detonate("nuke_100", At(5, 42));  // at sea
    Detonate("nuke_100", At(12, 38), 300);
}
void EmptyCities() {
    float left = 1;
    for (const auto& city : CurrentMap->Cities)
        for (int32_t& people : city->Population)
            people = int32_t(float(people) * (left = left < 0.05f ? 1 : left / 1.7f));
}

// Where the lights of cities are out: how many places of a grid over the map, and their middle.
std::vector<LightDamageArea> DarkAreas;
void TellLights(ScreenTour& tour) {
    TileDamage damage;
    damage.areas = DarkAreas;
    ApplyDamageAreas(damage, {0.48f, 0.54f, 0.22f, 0.28f}, 0.5f);
    int64_t dark = 0, across = 0, down = 0;
    for (size_t i = 0; damage.lightLeft && i < damage.lightLeft->size(); i++) {
        const int64_t lost = 255 - (*damage.lightLeft)[i];
        dark += lost;
        across += lost * int64_t(i % BigTextureTile::Width);
        down += lost * int64_t(i / BigTextureTile::Width);
    }
    const int64_t all = std::max<int64_t>(dark, 1);
    tour.Say("lights: out " + std::to_string(dark / 2550) + ", across " + std::to_string(across / all) + ", down " +
             std::to_string(down / all));
}

KNOWN_SCREEN(AWarInSight) {
    GameTour tour("war");
    Happened.lightsWentOut.Tell([](MapStruct&, const LightDamageArea& area) { DarkAreas.push_back(area); });
    const auto lookAround = [&](const std::string& what, std::function<void()> scene) {
        tour.Then(std::move(scene));
        const struct {
            const char* name;
            float east, north, zoom;
            bool globe;
        } views[] = {{"from afar", 7, 44, 4, false},
                     {"near", 4, 45, 16, false},
                     {"over the date line", -140, 30, 1, false},
                     {"globe", 8, 40, 1.4f, true},
                     {"tilted", 4, 45, 16, true}};
        for (const auto& [name, east, north, zoom, globe] : views) {
            tour.Then([=] {
                const GlobePoint place = At(east, north);
                LookAtPlace(place.mapX, place.mapY, zoom, globe);
            });
            tour.Wait(35);  // names and models fade in
            tour.Tell(what + ", " + name, 30);
        }
    };
    lookAround("peace", [] {});
    lookAround("forces", ShowForces);
    lookAround("orders", ShowOrders);
    lookAround("missiles", ShowMissiles);
    lookAround("with other marks", [] {
        for (Setting<bool>* setting : {&ShowUnitFaction, &ShowRangesForAllSelectedUnits}) *setting = true;
        for (Setting<bool>* setting : {&AutoGroupUnitsOnZoom, &DrawNameplates}) *setting = false;
        CurrentMap->DrawRadarCoverage = CurrentMap->DrawRadarCoverageForAllies = true;
    });
    lookAround("a strike", [] { Strike(), LetPass(2); });
    lookAround("later", [] { LetPass(60), EmptyCities(); });
    lookAround("after it", [] { LetPass(400); });
    tour.Then([&] { TellLights(tour); });
    tour.Run();
}

}  // namespace

/*
 * Puts units on a map, draws them and checks what the player gets to see: the units themselves,
 * ghosts, grouped markers, nameplates, order lines and warning signs. Most tests take a picture
 * before and after a single change and count the pixels that differ around a point. Others read
 * the DrawState that drawing leaves in each unit, or ask what the mouse would hit. Hovering and
 * grouping are worked out while drawing, so a change to the input or to a unit counts only after
 * the next Draw.
 */
#include "game_on_screen.h"
#include "graph/drawing_events.h"
#include "render/marker_groups.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "ui/input.h"
#include "units/orders/new_orders.h"

using UnitsOnScreen = GameOnScreen;

TEST_F(UnitsOnScreen, AUnitIsDrawnAndPickedWhereItStands) {
    const GlobePoint place = Place(6, 39);
    struct {
        // The unit stands at 6 degrees east. Seen from -170 it is 176 degrees away, yet the flat
        // map at zoom 1 still shows it. From -160 it is 166 degrees away, which on the globe is
        // the far side, so it must be neither drawn nor picked.
        float east, zoom;
        bool globe, seen;
    } views[] = {{8, 10, false, true}, {-170, 1, false, true}, {20, 2, true, true}, {-160, 2, true, false}};
    Unit& ship = Put("Cruiser", 0, place);
    for (auto [east, zoom, globe, seen] : views) {
        SCOPED_TRACE(east);
        LookAt(Place(east, 39), zoom, globe);
        // The unit is sent near the south pole rather than removed, so that the two pictures
        // differ by nothing but its place.
        ship.Position = Place(6, -89);
        Pixels without = Picture();
        ship.Position = place;
        Pixels with = Picture();
        Vec2 point = OnScreen(place);
        EXPECT_EQ(CountChanges(without, with, point, 5) > 20, seen);
        EXPECT_EQ(HitTestLabel(ship, point.x, point.y), seen);
        EXPECT_FALSE(HitTestLabel(ship, point.x + 80, point.y));
    }
}

// Those that stand close together make room for one another.
TEST_F(UnitsOnScreen, AStepAsideLeadsNobodyAwayWhenThePlayerLooksFromAfarInBetween) {
    // At Far a pixel covers about twelve times as much ground as at Close. A step aside kept from
    // the far look would put the tanks far from where they stand once the player is close again.
    constexpr float Close = 24, Far = 2;
    std::vector<const Unit*> tanks;
    for (int i = 0; i < 8; i++) tanks.push_back(&Put("Tank", 0, Place(12 + 0.1f * float(i), 40)));
    for (const float zoom : {Close, Far, Close}) {
        LookAt(Place(12, 40), zoom);
        Draw(40);
    }
    for (const Unit* tank : tanks) {
        EXPECT_TRUE(tank->DrawState.modelShown);
        // The distance comes as an angle, so KmPerRadian turns it into kilometres. The whole row
        // is only about 60 km long.
        EXPECT_LT(tank->DrawState.place.DistanceTo(tank->Position) * KmPerRadian, 100);
    }
}

TEST_F(UnitsOnScreen, AnEnemyShowsOnlyWhereThePlayerKnowsItToBe) {
    const GlobePoint seenAt = Place(5, 39), now = Place(18, 36);
    Pixels empty = Picture();
    Unit& enemy = Put("Frigate", 1, seenAt);
    // The enemy moves out of sight, so the player's knowledge stays at the old place: a ghost must
    // show there and nothing at the new one.
    enemy.Position = now;
    enemy.Visibility[0].vis = 0;
    UITick = 90;  // the ghost is at its brightest
    Pixels ghost = Picture();
    EXPECT_GT(CountChanges(empty, ghost, OnScreen(seenAt), 20), 50);
    EXPECT_EQ(CountChanges(empty, ghost, OnScreen(now), 20), 0);

    enemy.Visibility[0].ghost = false;
    EXPECT_EQ(CountChanges(empty, Picture(), OnScreen(seenAt), 20), 0);
    EXPECT_FALSE(enemy.DrawState.drawn);

    // With no local player the same enemy is picked at its true place, though player 0 still
    // cannot see it.
    LocalPlayer = -1;
    Draw();
    EXPECT_TRUE(HitTestLabel(enemy, OnScreen(now).x, OnScreen(now).y));
}

TEST_F(UnitsOnScreen, MarkersOfOneKindAndOwnerGather) {
    const GlobePoint place = Place(5, 39), beside = Place(5.2f, 39);
    Unit &first = Put("Frigate", 0, place), &second = Put("Frigate", 0, beside);
    // These two stand exactly on the first frigate, so only their kind or owner can keep them out
    // of its group.
    Unit &otherKind = Put("Destroyer", 0, place), &otherOwner = Put("Frigate", 1, place);
    Unit& farAway = Put("Frigate", 0, Place(18, 36));
    Vec2 point = OnScreen(place);
    Input.mouse = {int(point.x), int(point.y)};
    Draw();
    EXPECT_FALSE(first.DrawState.drawn || second.DrawState.drawn);
    EXPECT_TRUE(otherKind.DrawState.drawn && otherOwner.DrawState.drawn && farAway.DrawState.drawn);
    EXPECT_EQ(FindGroupedUnitsInBox(0, 0, 1280, 720).size(), 2u);
    EXPECT_TRUE(FindGroupedUnitsInBox(point.x + 200, 0, 1280, 720).empty());

    // Each click takes the next one of the row.
    EXPECT_EQ(HoveredMarkerUnit, &first);
    first.Selected = true;
    Draw();
    EXPECT_EQ(HoveredMarkerUnit, &second);

    // The group goes with the map.
    map.MapShiftX += 100;
    Draw();
    EXPECT_EQ(HoveredMarkerUnit, nullptr);
    // The mouse follows the map by the same 100 pixels and so meets the group again.
    Input.mouse.x += 100;
    Draw();
    EXPECT_EQ(HoveredMarkerUnit, &second);

    Input.mouse = {};
    AutoGroupUnitsOnZoom = false;
    Draw();
    // The switch is global, so it is set back at once for the tests that follow.
    AutoGroupUnitsOnZoom = true;
    EXPECT_TRUE(first.DrawState.drawn && second.DrawState.drawn);
    EXPECT_EQ(HoveredMarkerUnit, nullptr);
}

TEST_F(UnitsOnScreen, NameplatesFadeInOnOwnUnitsAndLeaveMarkersFree) {
    Unit &free = Put("Frigate", 0, Place(5, 39)), &foreign = Put("Frigate", 1, Place(12, 39));
    Unit& covering = Put("Cruiser", 0, Place(18, 35));
    Draw();
    // Puts a destroyer nine tenths of a marker's height north of the cruiser, where the cruiser's
    // nameplate would cover it. The flat map's height stands for 180 degrees: with a marker of 40
    // pixels on a map of 1440, that is 36 / 1440 * 180 = 4.5 degrees. The Draw before this has to
    // fill in the height.
    Put("Destroyer", 0, Place(18, 35 + 0.9f * covering.DrawState.height / map.FlatMapHeight * 180));
    Draw(6);
    EXPECT_GT(free.DrawState.plateFade, 4);
    EXPECT_EQ(covering.DrawState.plateFade, 0);
    EXPECT_EQ(foreign.DrawState.plateFade, 0);
}

TEST_F(UnitsOnScreen, OnlyThePlayersOwnOrdersAreDrawn) {
    Unit& plane = Put("Bomber", 1, Place(4, 38));
    // The plane is at 4 degrees east and its orders lead to 8, so at 6 there is nothing but the
    // line of the order.
    const Vec2 halfWay = OnScreen(Place(6, 38));
    Pixels idle = Picture();
    for (OrderKind kind : {otGoto, otAttack, otDisassemble, otPatrolPoint}) {
        SCOPED_TRACE(kind);
        plane.CurrentOrder = {InitUnitOrder(kind, Place(8, 38))};
        plane.Owner = 1;
        EXPECT_EQ(CountChanges(idle, Picture(), halfWay, 12), 0);
        plane.Owner = 0;
        EXPECT_GT(CountChanges(idle, Picture(), halfWay, 12), 5);
    }
}

// Its missiles against satellites stop no warhead.
TEST_F(UnitsOnScreen, ASiteWithoutInterceptorsIsMarkedWhateverElseItHas) {
    // Static, because the callback captures nothing and could not reach a local variable.
    static int signs = 0;
    Drawn.picture.Tell([](const AtlasSprite& sprite, float, float, float, float, const Color&) {
        signs += &sprite == SkinSpriteTable[Signal_NoWarheads];
    });
    KnowEverything(0);
    Unit& site = Put("InterceptorSite", 0, Place(5, 39));
    for (const char* spent : {"AntiSatelliteMissile", "AbmInterceptor"}) {
        // The full load comes back each round, so that just one of the two kinds is spent at a
        // time.
        site.Missiles = site.ConfigUsed->Missiles;
        std::ranges::find(site.Missiles, FindMissileTypeByName(spent, true), &MissileLoadEntry::type)->Count = 0;
        signs = 0;
        Draw();
        EXPECT_EQ(signs > 0, spent == std::string("AbmInterceptor")) << spent;
    }
}

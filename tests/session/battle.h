/*
 * Sets up a session on the middle sea map with two nations at war, and can fill it with units that
 * move, follow and fight. The constructor sets the rules, changes the relation inside the head
 * world and then lets time run until the war is seen, so tests start from a settled state. Begin
 * then places units around Madrid and gives them orders; Pause stops the clock.
 */
#pragma once

#include "headless_game.h"
#include "net/messages/diplomacy.h"
#include "running_game.h"
#include "seams/turns.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "units/orders/new_orders.h"

constexpr char MiddleSea[] = "Maps/middle_sea.txt";

// Map coordinates are fractions of a map 40960 km wide and 20480 km high: 4096 km east adds 0.1 to
// mapX. Negative values lead west and north.
inline GlobePoint Near(const char* city, float eastKm = 0, float southKm = 0) {
    const GlobePoint& place = FindCityByName(city, true)->Position;
    return {place.mapX + eastKm / 40960, place.mapY + southKm / 20480};
}

// The player leads the first nation, and is at war with the second.
class Battle : public RunningGame {
  public:
    explicit Battle(const std::function<void(GameParameters&)>& setUp = {})
        : RunningGame(MiddleSea, 0, [&](GameParameters& setup) {
              setup.TechLevel = 3;
              if (setUp) setUp(setup);
          }) {
        {
            HeadWorldScope scope;
            ChangeRelation(0, 1, RelationWar, 0);
        }
        EXPECT_TRUE(RunUntil([] { return IsAtWarWith(0, 1); }, 20));
    }

    Unit* Add(const char* type, int owner, const GlobePoint& at) { return AddUnit(type, owner, at.mapX, at.mapY); }

    // Units of all kinds, under way and under fire.
    void Begin() {
        Unit* tank = Add("Tank", 0, Near("Madrid", -50, 130));
        Unit* guns = Add("Artillery", 0, Near("Madrid", -90, 130));
        Add("Tank", 1, Near("Madrid", 60, 130));
        Add("Infantry", 1, Near("Madrid", 20, 150));
        Unit* base = Add("AirBase", 0, Near("Madrid", 0, -150));
        Unit* ship = Add("Destroyer", 0, Near("Madrid", 600, 200));
        GiveOrder(*tank, InitMoveOrder(Near("Madrid", 200, 130)), true);
        GiveOrder(*guns, InitUnitOrder(otFollow, tank->Position, tank), true);
        GiveOrder(*ship, InitMoveOrder(Near("Madrid", 1500, 200)), true);
        GiveOrder(*base, InitUnitOrder(otAttack, Near("Madrid", 60, 130)), true);
        RunTicks(400);
    }

    void Pause() {
        SetSpeed(0);
        Frames(3);
    }
};
